// The match's screen over real matches: each kind of moment that a pitcher, a catcher and two fielders come to, the
// open wheel of pitches, the pause; and both sides of a duel at home.
#include <cstdio>
#include <cstdlib>
#include <set>

#include "screens/screens.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/caster.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting_hud.h"
#include "support/bare_match.h"
#include "support/match_moment.h"

static constexpr double DT = 1.0 / 30, LONGEST = 400;  // s; of each match
static constexpr int SETTLED = 3;                      // steps that a moment has stood

static void open_wheel(screens::Stage& stage, const MatchHud& screen) {
    constexpr int FINGER = 5;
    const engine::Vec2 at = screen.button(MatchButton::pitch_kind).global_rect().centre();
    const auto send = [&](engine::InputEvent event) { stage.tree.send(event); };
    send(engine::InputEvent::touch(FINGER, at, true));
    send(engine::InputEvent::touch(FINGER, at, false));
    stage.state("P_wheel");
    send(engine::InputEvent::key_press(engine::Key::escape));
}

// position: or a set piece.
static void show_match(screens::Stage& stage, const std::string& position) {
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    engine::CanvasLayer& layer = stage.view.make<engine::CanvasLayer>("Layer", 7);
    MatchHud& screen = layer.add(std::make_unique<MatchHud>(&match, stage.preferences));
    layer.add(std::make_unique<BattingHud>(match.stage.batting, stage.preferences,
                                           [&match] { return match.mode == UserMode::batting; }));
    match.seed = 1;
    const bool set_piece = match.start_situation(position);
    if (!set_piece) match.start_match(position);
    match.set_physics_steps(false);
    match.set_frame_steps(false);  // or it opens a highlight over the screen
    const auto look = [&](const std::string& state) {
        stage.state(state);
        if (screen.visible_in_tree()) return;
        std::printf("match_hud, %s: something hides the match\n", state.c_str());
        std::exit(1);
    };
    ScriptedPlayer player(match, 1, {});
    std::set<std::string> seen;
    std::string last;
    for (int stood = 0; match.age < LONGEST && match.phase != MatchPhase::finished;) {
        player.step(DT);
        match.advance(DT);
        match.caster->frame_step(DT);
        const std::string now = match_moment(match_view(match));
        stood = now == last ? stood + 1 : 0;
        last = now;
        if (stood != SETTLED || !seen.insert(now).second) continue;
        look(position + "_" + now);
        if ((set_piece || match_view(match).replay_ready) && seen.insert("paused").second) {  // with all that it offers
            match.toggle_pause();
            look(position + "_paused");
            match.toggle_pause();
        }
        if (now != "pitching_ready") continue;
        open_wheel(stage, screen);
        match.pitchcom->signs.authority = PitchSigns::Authority::catcher;
        look("P_led");
        match.pitchcom->signs.authority = PitchSigns::Authority::pitcher;
    }
    layer.free();
}

SCREEN(match_hud) {
    stage.letters = 8;  // in play there is no time to look twice
    for (const char* position : {"P", "C", "SS", "CF", "home_escape", "home_tag"}) show_match(stage, position);
}
