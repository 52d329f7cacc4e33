// The last play shown again, in the middle of a match: its three views, on three shapes of screen.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "engine/ui/control.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/caster.h"
#include "scripts/match/play_replay.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

// Plays scripted matches until a wanted moment comes, then photographs the replay or the
// commentator's line. play_grounder searches seed after seed for a play in which the user's throw
// led to an out at first, and leaves that match paused with the play as its last recording. The
// replay scenes then open this recording, move through it by fractions of its length and switch
// views. Matches and replays are driven by hand in fixed steps.
constexpr double DT = 1.0 / 60;

// One unit per pixel. The signal comes last, so that its listeners read the new sizes.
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
    // The result points into the recording's events, so it is good only as long as these stay
    // unchanged.
    return found == play.events().end() ? nullptr : &*found;
}

// Until the user, at short, has thrown somebody out.
const PlayRecording::Event& play_grounder(DemoMatch& match) {
    const PlayRecording& last = match.stage.replay.last();
    for (match.seed = 1;; match.seed = match.seed.value_or(0) + 1) {
        // Kept aside because the loop's own step reads match.seed again. Line by line the search
        // goes 1, 2, 3 and has no upper limit.
        const int64_t seed = *match.seed;
        match.start_match("SS");
        ScriptedPlayer user(match, seed, {});
        bool threw = false;
        while (match.phase != MatchPhase::finished) {
            user.step(DT);
            match.advance(DT);
            // A throw counts for its own play only, so the flag is cleared before each pitch and
            // then held through the live phase, even if somebody else throws later.
            if (match.phase == MatchPhase::ready) threw = false;
            threw |= match.phase == MatchPhase::live && match.field->play.last_thrower == match.user_position;
            // Judged between plays, when the recording is complete: the user threw, his team was
            // in the field, and there was an out at first.
            if (match.phase != MatchPhase::between || !threw || match.user_team_bats() || !out_at_first(last)) continue;
            // Holds the match here, so that no later play replaces the recording the caller is
            // about to show.
            match.toggle_pause();
            return *out_at_first(last);
        }
        // Restores the seed just tried. Were it left empty by the start, value_or(0) + 1 would try
        // seed 1 again and again.
        match.seed = seed;
    }
}

}  // namespace

SCENE(replay) {
    build_park(stage);
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    PlayReplay& replay = match.stage.replay;
    const double decided = play_grounder(match).time;
    replay.open();
    for (const IVec2& pixels : {IVec2(1600, 900), IVec2(2400, 1080), IVec2(1600, 1200)}) {
        shape_view(stage, pixels);
        const std::string shape = std::to_string(pixels.x) + "x" + std::to_string(pixels.y);
        // The names only label the files; next_view does the switching. Their order must match the
        // replay's, and three switches must lead back to the first view for the next screen shape.
        for (const char* view : {"judgement", "overview", "player"}) {
            // The judgement is shown 0.08 seconds before the out, the other views 0.05 after it.
            const double at = decided + (view[0] == 'j' ? -0.08 : 0.05);
            // move_to takes a share of the recording: in one from 10 to 14 seconds, the moment 12
            // is (12 - 10) / 4 = 0.5.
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
SCENE(replay_user) {
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#a8714c"), {0, 0, 0});
    BareMatch bare(&stage.view);
    PlayReplay& replay = bare.match().stage.replay;
    Sheet sheet{.stage = stage, .size = {320, 400}, .columns = 10};
    play_grounder(bare.match());
    replay.open();
    replay.next_view();
    replay.next_view();
    for (int i = 0; i < 40; ++i) {
        replay.move_to(i / 40.0);
        const Transform eye = replay.camera->world_transform();
        // A camera looks along its negative z axis, so this is the point 4.6 ahead of the replay's
        // camera, where the player is taken to be.
        const Vec3 man = eye.origin - eye.basis[2] * 4.6f;
        // From 3 beyond him and 2 to the side, looking back, so he is seen from the side opposite
        // the replay's camera. Heights are fixed, and basis[2] is flattened, so that the camera's
        // tilt does not matter.
        stage.look(Vec3(man.x, 1.4f, man.z) - eye.basis[0] * 2.0f - Vec3(eye.basis[2].x, 0, eye.basis[2].z) * 3.0f,
                   Vec3(man.x, 0.95f, man.z), 38);
        replay.find_first<Control>("ReplayHud")->set_visible(false);
        sheet.add();
    }
    sheet.save();
}

SCENE(replay_strip) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park.build_field("classic");
    stage.afternoon();
    BareMatch bare(&stage.view);
    PlayReplay& replay = bare.match().stage.replay;
    Sheet sheet{.stage = stage, .size = {480, 270}, .columns = 5};
    play_grounder(bare.match());
    replay.open();
    // Ten moments from 0.05 to 0.95 in five columns give two rows for each view.
    for (int view = 0; view < 3; ++view, replay.next_view()) {
        for (int i = 0; i < 10; ++i) {
            replay.move_to(0.05 + i * 0.1);
            stage.tree.frame(DT);
            sheet.add();
        }
    }
    sheet.save();
}

// What the commentator says, over the game.
SCENE(match_caster) {
    build_park(stage);
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    stage.view.make<CanvasLayer>("MatchScreen", 4).add(std::make_unique<MatchHud>(&match, match.stage.preferences));
    shape_view(stage, {1600, 900});
    match.seed = 1;
    match.start_match("SS");
    // The match moves by the advance calls below alone; steps from the tree would come on top of
    // them.
    match.set_physics_steps(false);
    ScriptedPlayer user(match, 1, {});
    for (const char* key : {"hit_fly", "ground_out_1"}) {
        // Waits until the line has been up for a while and at most 1.3 seconds of it remain. The
        // match is not restarted between the keys, so with this seed hit_fly has to be spoken
        // before ground_out_1.
        while (match.caster->last_key != key || match.caster->time_left > 1.3) {
            user.step(DT);
            match.advance(DT);
            match.caster->frame_step(DT);
        }
        stage.tree.frame(DT);
        stage.save(key);
    }
}
