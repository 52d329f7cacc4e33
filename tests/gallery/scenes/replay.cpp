// The last play shown again, in the middle of a match: its three views, on three shapes of screen.
#include "gallery/strip.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/match/play_replay.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

void shape_view(Stage& stage, const IVec2& pixels) {
    stage.view.size = pixels;
    stage.view.units = stage.tree.view_size = Vec2(pixels);
    stage.tree.window_size = Vec2(pixels);
    stage.tree.view_resized.emit();
}

// The call at first base, if the play had one.
const PlayRecording::Event* out_at_first(const PlayRecording& play) {
    const auto found = std::ranges::find_if(play.events(), [](const PlayRecording::Event& event) {
        return event.kind == PlayRecording::Mark::out && event.base == 1;
    });
    return found == play.events().end() ? nullptr : &*found;
}

// Until the user, at short, has thrown somebody out.
const PlayRecording::Event& play_grounder(DemoMatch& match, int64_t seed) {
    match.seed = seed;
    match.start_match("SS");
    ScriptedPlayer user(match, seed, {});
    const PlayRecording& last = match.stage.replay.last();
    int thrower = -1;
    while (match.phase != MatchPhase::finished) {
        user.step(DT);
        match.advance(DT);
        if (match.phase == MatchPhase::live) thrower = match.field->play.last_thrower;
        if (match.phase == MatchPhase::between && thrower == match.user_position && !match.user_team_bats() && out_at_first(last)) break;
    }
    match.toggle_pause();
    return *out_at_first(last);
}

}  // namespace

SCENE(replay) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park._build_field("classic");
    park._build_venue();
    stage.view.samples = 2;
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    PlayReplay& replay = match.stage.replay;
    const double decided = play_grounder(match, 1).time;
    replay.open();
    for (const IVec2& pixels : {IVec2(1600, 900), IVec2(2400, 1080), IVec2(1600, 1200)}) {
        shape_view(stage, pixels);
        const std::string shape = std::to_string(pixels.x) + "x" + std::to_string(pixels.y);
        for (const char* view : {"judgement", "overview", "player"}) {
            const double at = decided + (view[0] == 'j' ? -0.08 : 0.05);
            replay.move_to((at - replay.last().begin()) / (replay.last().end() - replay.last().begin()));
            stage.tree.frame(DT);
            stage.save(shape + "_" + view);
            replay.next_view();
        }
    }
    replay.close();
    replay.open_highlight("몸을 날립니다… 잡았어요! 호수비!");
    shape_view(stage, {1600, 900});
    for (int i = 0; i < 90; ++i) stage.tree.frame(DT);
    stage.save("highlight");
}

// From ball off the bat to the end of the play, from the side on which it was decided.
SCENE(replay_strip) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park._build_field("classic");
    stage.afternoon();
    BareMatch bare(&stage.view);
    PlayReplay& replay = bare.match().stage.replay;
    Sheet sheet{.stage = stage, .size = {480, 270}, .columns = 5};
    play_grounder(bare.match(), 1);
    replay.open();
    for (int view = 0; view < 3; ++view, replay.next_view()) {
        for (int i = 0; i < 10; ++i) {
            replay.move_to(0.05 + i * 0.1);
            stage.tree.frame(DT);
            sheet.add();
        }
    }
    sheet.save();
}
