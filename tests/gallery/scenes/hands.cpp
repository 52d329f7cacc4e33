// The hands of the posing rig, close: grips by kind of pitch, the glove open and closed, the ball going from one to the
// other.
#include "gallery/gallery.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/pitch_pose.h"

using namespace gallery;

SCENE(hands) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {640, 480};
    FirstBaseman& player = stage.view.make<FirstBaseman>("Player");
    // The player's own frame steps are off so that the pose stays as the rig leaves it.
    player.set_frame_steps(false);
    player.model->set_rotation({0, 0, 0});
    PitchPose rig(*player.skeleton, hand_frames(*player.skeleton));
    MeshInstance& ball = stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), {0, 0, 0});

    // The camera place is given relative to the point looked at, so one offset serves wherever the
    // rig has put the ball.
    const auto close = [&](const std::string& name, const Vec3& at, const Vec3& from) {
        stage.look(at + from, at, 30);
        stage.save(name);
    };
    const auto stand = [&] { rig.root_at({0, 0.995f, 0}, {0, 0, 0}); };
    for (int kind = 0; kind < 4; ++kind) {
        stand();
        rig.pitch_kind = kind;
        rig.arm(Side::R, {-0.35f, 1.45f, 0.3f}, {-0.7f, 1.1f, 0}, {0, 1, 0.2f}, {0, 0, 1});
        rig.grip(1);
        // The ball's place is asked for only after the arm and the grip are set, because it
        // follows from both.
        ball.set_position(rig.ball_point());
        close("grip_" + std::to_string(kind), rig.ball_point(), {0.1f, 0.1f, 0.6f});
        if (kind == 0) close("grip_back", rig.ball_point(), {-0.35f, 0.1f, -0.5f});
    }
    for (const double closed : {0.0, 0.5, 1.0}) {
        stand();
        rig.pocket_at({0.2f, 1.4f, 0.5f}, {0.6f, 1.0f, 0.2f});
        rig.close_glove(closed);
        ball.set_position(rig.pocket_world());
        // Ten times the closing makes the name: glove_0, glove_5 and glove_10.
        close("glove_" + std::to_string(int(closed * 10)), rig.pocket_world(), {0.3f, 0.15f, 0.9f});
    }
    for (const double time : {0.0, 0.66, 1.52, 5.0, rig.TRANSFER_PICKUP, 5.45}) {
        rig.pitch_kind = 0;
        rig.delivery(time, time > 3);
        // The exact comparison holds because both sides are the same literal. At this one moment
        // the ball is shown in the pocket; at the others it is at the throwing hand's ball point.
        const bool in_glove = time == 5.0;
        const Vec3 at = in_glove ? rig.pocket_world() : rig.ball_point();
        ball.set_position(at);
        // Hundredths of a second name the picture, so 5.0 gives pitch_500.
        close("pitch_" + std::to_string(int(time * 100)), at,
              time < 1 ? Vec3(-1.1f, 0.3f, 0.7f) : Vec3(-0.5f, 0.35f, 1.2f));
    }
}
