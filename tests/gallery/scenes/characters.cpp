// Computer-controlled bodies at work, as strips: one body, copied into the picture every few frames.
#include "gallery/strip.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/home_tag.h"

using namespace gallery;

namespace {

// Poses one hidden body by hand and copies it into the cells of a strip, so that a row reads as a
// movement in time. The scenes themselves advance gait, animation, runner or tag between two
// copies, and the number and length of those updates set the time between pictures. Each scene
// also moves the strip on to its next row.
constexpr double DT = 1.0 / 60;

// A fielder that is moved here and now, out of the tree's own steps.
template <class Body> Body& body(Stage& stage) {
    Body& made = stage.view.make<Body>("Body");
    // Body and animation must stand still unless a scene moves them, or the tree's frames would
    // add to the counted steps. The body is hidden because its copies are what is shown.
    made.set_frame_steps(false);
    if (made.animation) made.animation->set_manual(true);
    made.visible = false;
    return made;
}

}  // namespace

SCENE(gaits) {
    Strip strip{stage};
    FirstBaseman& fielder = body<FirstBaseman>(stage);
    const struct {
        Vec3 velocity;
        // Seconds between two columns, and the turn given to the copy; faster gaits have shorter
        // gaps.
        double apart, yaw;
    } shown[] = {{{0, 0, -1.5f}, 0.107, -PI / 2}, {{0, 0, -3}, 0.077, -PI / 2},     {{0, 0, -5}, 0.067, -PI / 2},
                 {{0, 0, -7.2f}, 0.053, -PI / 2}, {{0, 0, 1.2f}, 0.11, -PI / 2},    {{0, 0, 2.6f}, 0.075, -PI / 2},
                 {{2, 0, 0}, 0.07, PI},           {{1.5f, 0, -1.5f}, 0.09, -PI / 2}};
    for (const auto& [velocity, apart, yaw] : shown) {
        Locomotion gait;
        gait.setup(*fielder.skeleton, *fielder.animation);
        // One second at the final velocity, so that the first column shows the settled gait and
        // not its start.
        for (int i = 0; i < 60; ++i) gait.update(DT, velocity, false, 0);
        for (int column = 0; column < strip.columns; ++column) {
            gait.update(apart, velocity, false, 0);
            fielder.model->set_rotation({0, PI + gait.body_yaw, 0});
            strip.copy(*fielder.model, column, yaw);
        }
        ++strip.row;
    }
    strip.save();
}

// Starts, runs, stops, turns round on the spot and settles.
SCENE(stop_and_turn) {
    Strip strip{stage};
    FirstBaseman& fielder = body<FirstBaseman>(stage);
    Locomotion gait;
    gait.setup(*fielder.skeleton, *fielder.animation);
    double speed = 0, heading = 0;
    for (int step = 0; step < 30; ++step) {
        for (int i = 0; i < 6; ++i) {
            // The 30 pictures are 6 steps apart, 3 s in all. Speed reaches 5 after about 0.56 s,
            // falls from 1.1 s and is zero near 1.66 s. The turn from 1.9 to 2.6 s at 3 rad/s
            // makes about 2.1 rad.
            const double t = (step * 6 + i) * DT, turning = t > 1.9 && t < 2.6 ? 3.0 : 0.0;
            speed = move_toward(speed, t < 1.1 ? 5 : 0, 9 * DT);
            heading += turning * DT;
            gait.update(DT, {0, 0, -speed}, t > 1.6, turning);
        }
        fielder.model->set_rotation({0, PI + gait.body_yaw, 0});
        // The model's own rotation holds only the gait's yaw, so the heading is added to the copy.
        strip.copy(*fielder.model, step % 10, heading - PI / 2);
        if (step % 10 == 9) ++strip.row;
    }
    strip.save();
}

SCENE(fielder_catch) {
    Strip strip{stage};
    FirstBaseman& fielder = body<FirstBaseman>(stage);
    const auto show = [&](CatchKind kind, const Vec3& off) {
        fielder.reset();
        fielder.animation->play(fielder.idle_name, 0, true);
        fielder.choose_catch(kind);
        // Asked for after the kind of catch is chosen, then shifted by the offset to make him
        // reach.
        const Vec3 ball = fielder.catch_point() + off;
        fielder.receive(ball, 0.55);
        for (int column = 0; column < strip.columns; ++column) {
            strip.copy(*fielder.model, column, PI + 0.5);
            // A straight approach that ends at the contact time: at clock 0 the ball is 3.3 m out
            // and 0.275 m higher, at 0.55 s it is at the catch point. From 0.56 s it is drawn in
            // the glove's pocket instead.
            const Vec3 from = ball + Vec3(0, 0.5f, -6) * float(std::max(0.0, 0.55 - fielder.clock));
            // The middle of the cell, with ten columns centred on zero, so that the ball stands
            // beside the copy it belongs to.
            const Vec3 place((float(column) - 4.5f) * strip.spacing, 0, -strip.row_depth * float(strip.row));
            stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"),
                      place + turn_y(PI + 0.5) * (fielder.clock < 0.56 ? from : fielder.pocket_world()));
            // Coarse steps first, fine ones around the contact: column 2 is at 18 steps and column
            // 6 at 34, just after the 33 steps that make 0.55 s.
            for (int i = 0; i < (column < 2 ? 9 : column < 8 ? 4 : 12); ++i) {
                fielder.animation->advance(DT);
                fielder.frame_step(DT);
            }
        }
        ++strip.row;
    };
    show(CatchKind::plain, {0, 0, 0});
    show(CatchKind::plain, {-0.8f, 0.1f, 0});
    show(CatchKind::low, {0, -0.95f, -0.2f});
    show(CatchKind::overhead, {0.1f, 0.6f, 0.2f});
    strip.save();
}

SCENE(runner_slide) {
    Strip strip{stage, 10, 1.7f};
    BatterRunner& runner = body<BatterRunner>(stage);
    runner.slide_enabled = true;
    runner.go();
    runner.set_tag_threat(true);
    while (runner.bag_distance - runner.travelled > 5.5) runner.frame_step(DT);
    // The copy is shown at a fixed side angle, so what lies around the runner is turned by the
    // difference from his real heading.
    const double yaw = -PI / 2 - runner.rotation().y;
    for (int step = 0; step < 30; ++step) {
        strip.copy(*runner.model, step % 10, -PI / 2);
        const Vec3 bag = turn_y(yaw) * (runner.first_base - runner.world_position());
        const Vec3 place((float(step % 10) - 4.5f) * strip.spacing, 0.04f, -strip.row_depth * float(strip.row));
        // While still far away the base would be drawn among the other figures of the row.
        if (glm::length(bag) < 1.4f) stage.put(shapes::box({0.38f, 0.08f, 0.38f}), Color::hex("#f4f1e6"), place + bag);
        // Close pictures for the slide down to the base, wider gaps for what follows.
        const int frames = step < 14 ? 5 : step < 17 ? 18 : 14;
        for (int i = 0; i < frames; ++i) runner.frame_step(DT);
        if (step % 10 == 9) ++strip.row;
    }
    strip.save();
}

SCENE(sweep_tag) {
    Strip strip{stage};
    FirstBaseman& fielder = body<FirstBaseman>(stage);
    const HandFrames frames = hand_frames(*fielder.skeleton);
    PitchPose crouch(*fielder.skeleton, frames);
    for (const int from : {0, 1, 2}) {  // upright, ready, behind the plate
        fielder.animation->play(from == 0 ? "Idle" : "FieldStance", 0, true);
        HomeTag tag;
        tag.held = true;
        tag.target = Vec3(-0.35f, 0.15f, -0.75f);
        for (int column = 0; column < strip.columns; ++column) {
            for (int i = 0; i < 4; ++i) {
                // The basic pose is set anew before the tag is laid over it in each step.
                if (from < 2) fielder.animation->advance(DT);
                else crouch.catcher({0, 0.9f, 0.5f});
                tag.apply(*fielder.skeleton, frames, DT);
            }
            strip.copy(*fielder.model, column, PI + 0.7);
            // Held for 7 columns of 4 steps, about 0.47 s; the last three show the arm going back.
            if (column == 6) tag.held = false;
        }
        ++strip.row;
    }
    strip.save();
}

// Side view of the throw, both ways, then the return of the ball.
SCENE(delivery) {
    Strip strip{stage, 10, 1.5f};
    FirstBaseman& pitcher = body<FirstBaseman>(stage);
    PitchPose rig(*pitcher.skeleton, hand_frames(*pitcher.skeleton));
    // The times are moments of the movement itself: the pose is set directly for each, with
    // nothing stepped in between.
    const auto show = [&](std::array<double, 10> times, double turned, bool returned) {
        for (int column = 0; column < strip.columns; ++column) {
            rig.delivery(times[size_t(column)], returned);
            strip.copy(*pitcher.model, column, turned);
            const Vec3 place((float(column) - 4.5f) * strip.spacing, 0, -strip.row_depth * float(strip.row));
            // The ball is in the hand up to the release and again from the pickup out of the
            // glove. Between contact and pickup it is in the glove, if a return is shown, and at
            // other times it isn't drawn.
            const bool in_hand = times[size_t(column)] <= rig.RELEASE || times[size_t(column)] >= rig.TRANSFER_PICKUP;
            const bool in_glove = returned && !in_hand && times[size_t(column)] >= rig.RETURN_CONTACT;
            if (!in_hand && !in_glove) continue;
            stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"),
                      place + turn_y(turned) * (in_hand ? rig.ball_point() : rig.pocket_world()));
        }
        ++strip.row;
    };
    const std::array<double, 10> throwing = {0, 0.4, 0.66, 1.0, 1.27, 1.4, 1.52, 1.7, 2.12, 2.7};
    show(throwing, -PI / 2, false);
    // Stays set for the return row as well.
    rig.delivery_style = 1;
    show(throwing, -PI / 2, false);
    show({3.4, 3.9, 4.4, 4.78, 4.9, 5.1, 5.28, 5.45, 5.7, 5.9}, PI, true);
    strip.save();
}
