// A match that plays itself through its screen.
#include <cstdlib>
#include <map>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/scripted_player.h"
#include "scripts/runtime/screen_hands.h"
#include "scripts/runtime/scripted_runs.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

namespace scripted_runs {

namespace {

constexpr double LONGEST = 3600;                      // s of the match clock
constexpr int SETTLED = 20;                           // frames of a moment until it is shown
constexpr int DRAWN = 3;                              // the last of them, for pictures that come sharper

class Seat : public Node {                            // before the match in each tick
public:
    Seat(DemoMatch& match, int64_t seed, const std::string& what, std::unique_ptr<PlayerHands> hands)
        : _player(match, seed, ScriptedPlayer::skill_for(what), std::move(hands)) {
        set_physics_steps(true);
        set_physics_priority(-1);
    }
    void physics_step(double dt) override { _player.step(dt); }

private:
    ScriptedPlayer _player;
};

// One picture of each moment that has buttons of its own.
std::string moment(const MatchView& view) {
    // Both arrays are indexed by the enum values, so their order must match UserMode and
    // MatchPhase.
    constexpr std::array MODES = {"bench", "batting", "running", "dugout", "fielding", "catching", "pitching"};
    constexpr std::array PHASES = {"idle", "ready", "pitch", "live", "award", "between", "recovery", "finished"};
    // While batting during a pitch this gives "batting_pitch"; a ball in hand and a base or ball
    // in reach add their endings, the ball first.
    std::string name = format("%s_%s", MODES[size_t(view.mode)], PHASES[size_t(view.phase)]);
    if (view.has_ball) name += view.throwing.loading ? "_loading" : "_ball";
    if (view.can_reach) name += "_reach";
    return name;
}

}  // namespace

// position: or the id of a set piece.
Task<void> match(Stadium& stadium, std::string position) {
    const CommandLine& line = command_line();
    const std::string hands = line.value("--hands"), folder = line.value("--match-pictures");
    const int64_t seed = std::atoll(line.value("--match-seed").c_str());
    DemoMatch& match = *stadium.demo_match;
    // The seed has to be in place before the route below starts the match.
    if (!hands.empty()) match.seed = seed;
    const bool one_play = MatchSituation::find(position);
    stadium.routes.go(one_play ? Destination(destination::Situation{position}) : destination::Match{position});
    // Without scripted hands the match is merely started and left to whoever plays.
    if (hands.empty()) co_return;

    std::unique_ptr<ScreenHands> own;
    if (hands == "touch") own = std::make_unique<TouchHands>(match, *stadium.match_hud, *stadium.batting_hud);
    else own = std::make_unique<KeyHands>(match, *stadium.match_hud, *stadium.batting_hud);
    // The reference stays valid after the move below: only ownership passes to the seat's player,
    // while the object keeps its address. The counts are read from it at the end.
    const ScreenHands& told = *own;
    stadium.add(std::make_unique<Seat>(match, seed, position, std::move(own)));
    std::optional<Pictures> pictures;
    if (!folder.empty()) pictures.emplace(folder);
    std::map<std::string, int> seen;
    View& window = Application::current()->view();
    const std::string seconds = line.value("--match-seconds");
    const double longest = seconds.empty() ? LONGEST : std::atof(seconds.c_str());
    // Stops when the match is left, finishes or reaches the limit on its own clock, whichever
    // comes first.
    while (match.active && match.phase != MatchPhase::finished && match.age < longest) {
        co_await stadium.tree()->next_frame();
        if (!pictures) continue;
        const std::string now = moment(stadium.match_hud->view());
        // Frames add up per name over the whole match, not per visit, so a moment that comes in
        // short pieces still reaches its picture.
        const int frames = ++seen[now];
        // With pictures on, the 3D scene is drawn only at counts 18, 19 and 20 of a moment, which
        // spares the work for the frames in between.
        window.draws_3d = frames > SETTLED - DRAWN && frames <= SETTLED;
        // The count passes this value once per name, so each moment is saved at most once.
        if (frames != SETTLED) continue;
        // The picture must wait until this frame has really been drawn.
        co_await stadium.tree()->next_drawn();
        pictures->save(now);
    }
    const bool finished = match.phase == MatchPhase::finished;
    if (one_play && finished) log_info("SET_PIECE " + position + ": " + match.message);
    // The loop may have left 3D drawing off.
    window.draws_3d = true;
    log_info(format("MATCH_%s %d:%d in %d innings, %.0f s, %d presses", finished ? "DONE" : "STANDS",
                    match.rules.score[0], match.rules.score[1], match.rules.inning, match.age, told.presses));
    if (!finished) log_info("MATCH_STANDS_AT " + moment(stadium.match_hud->view()) + " " + match.message);
    for (const auto& [name, times] : told.missing) log_info(format("MATCH_MISSED %s %d", name.c_str(), times));
    // An unfinished match counts as failure only under the full limit: with --match-seconds 600 it
    // still exits with 0, while without the option it exits with 1.
    device().quit(finished || longest < LONGEST ? 0 : 1);
}

}  // namespace scripted_runs
