// Batter, pitcher, catcher and ball together: one pitch from the windup on, through his own eye and from outside.
#include "gallery/strip.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/practice/batting.h"
#include "scripts/profile/shop_catalog.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 120;

// Every scene here drives the batting rig through step() and run_to(), which work on the rig's own
// clock. A scene sets swing_at before the pitch, and step() then swings for it at the right
// moment.
struct Plate {
    explicit Plate(Stage& s) : stage(s), rig(s.view.make<Batting>("Batting")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(200, 200), Color::hex("#5d7a3c"), {0, 0, 0});
        // Each layer lies a centimetre above the one beneath, as surfaces at the same height would
        // flicker through one another.
        stage.put(shapes::flat_quad(8, 8), Color::hex("#a9744c"), {0, 0.01f, 0});
        stage.put(shapes::flat_quad(5, 5), Color::hex("#a9744c"), {0, 0.01f, -18});
        stage.put(shapes::flat_quad(0.43f, 0.43f), Color::hex("#f4f1e6"), {0, 0.02f, -0.2f});
        // The rubber lies on the raised mound, so its height is asked from the ground there, plus
        // half a centimetre to keep it visible.
        stage.put(shapes::flat_quad(0.6f, 0.15f), Color::hex("#f4f1e6"),
                  {0, float(ball_physics::ground_height(0, RUBBER.z)) + 0.005f, RUBBER.z});
        rig.start();
    }
    // Does nothing if the clock is already past the given time. The tiny slack keeps a rounding
    // error from adding one more step.
    void run_to(double clock) {
        while (rig.clock < clock - 1e-6) step();
    }
    void step() {
        // Counts back from the arrival: with swing_at 0.135 he swings in the first step that
        // begins no more than 0.135 s before the ball is there. Checked before the rig advances,
        // so the swing counts from this very step.
        if (swing_at > 0 && rig.phase == Batting::Phase::incoming && rig.clock >= rig.pitch.arrival_clock - swing_at)
            rig.swing();
        rig.advance(DT);
        stage.tree.frame(DT);
    }
    Stage& stage;
    Batting& rig;
    double swing_at = 0;  // s before the ball is there; 0: he lets it go
};

void own_eye(Stage& stage, const IVec2& size, bool right) {
    Plate plate(stage);
    Batting& rig = plate.rig;
    rig.next_batter({.right = right});
    rig.camera->make_current();
    plate.swing_at = 0.135;
    Sheet sheet{stage, size, 4};
    // One step before the first picture puts the new batter and his camera in place; the pitch is
    // thrown only after it, so that picture shows him waiting.
    rig.advance(DT);
    sheet.add();
    rig.throw_pitch({0, {0.05, 0.85}, 0.9});
    for (const double time : {0.6, 1.2, 1.5, 1.55, 1.7, 1.85, 1.95}) {
        plate.run_to(time);
        sheet.add();
    }
    while (rig.phase == Batting::Phase::incoming) plate.step();
    // Taken in the step in which the pitch stops being incoming, whenever that is, as a fixed time
    // could miss it.
    sheet.add();
    // Each wait counts from where the last one ended, so these pictures are 0.03, 0.13 and 0.43 s
    // after that moment.
    for (const double later : {0.03, 0.1, 0.3}) {
        plate.run_to(rig.clock + later);
        sheet.add();
    }
    sheet.save();
}

}  // namespace

SCENE(plate_eye_wide) { own_eye(stage, {640, 360}, true); }
// The narrow screen also shows the left-handed batter, so the two scenes cover both sides.
SCENE(plate_eye_narrow) { own_eye(stage, {480, 360}, false); }

SCENE(plate_side) {
    Plate plate(stage);
    Batting& rig = plate.rig;
    plate.swing_at = 0.135;
    Sheet sheet{stage, {640, 300}, 3};
    // Looks across the line between mound and plate from halfway along it, so that pitcher, ball
    // and batter fit into one picture.
    stage.look({17, 2.2f, -9}, {0, 1.1f, -9}, 36);
    rig.next_batter({.right = true});
    rig.throw_pitch({0, {0.05, 0.85}, 0.9});
    for (const double time : {0.05, 0.6, 1.0, 1.3, 1.48, 1.515, 1.56, 1.8}) {
        plate.run_to(time);
        sheet.add();
    }
    while (rig.phase == Batting::Phase::incoming) plate.step();
    sheet.add();
    sheet.save();
}

// He lets it go: the catcher has it, high, low, inside, outside.
SCENE(plate_receive) {
    Plate plate(stage);
    Batting& rig = plate.rig;
    Sheet sheet{stage, {320, 300}, 6};
    rig.next_batter({.right = true});
    stage.look({3.2f, 1.5f, -2.4f}, {0, 0.8f, 0.5f}, 42);
    // Each target gives six pictures: two on the way, one as it ends, and three after, 0.05, 0.35
    // and 1.35 s later.
    for (const DVec2 target : {DVec2(0, 0.85), DVec2(0.3, 1.25), DVec2(-0.3, 0.6), DVec2(0.1, 0.3)}) {
        // Needed before every further pitch. The times below count from that pitch; on a clock
        // still running from the last one, run_to() would return at once.
        rig.ready();
        rig.throw_pitch({1, target, 0.9});
        plate.run_to(1.7);
        sheet.add();
        plate.run_to(1.95);
        sheet.add();
        while (rig.phase == Batting::Phase::incoming) plate.step();
        sheet.add();
        for (const double later : {0.05, 0.3, 1.0}) {
            plate.run_to(rig.clock + later);
            sheet.add();
        }
    }
    sheet.save();
}

namespace {

// What he does before he goes, from the pitcher's side and through his own eye.
void award(Stage& stage, AwardPresentation::Kind kind, bool right) {
    Plate plate(stage);
    Batting& rig = plate.rig;
    Sheet sheet{stage, {340, 340}, 8};
    rig.next_batter({.right = right});
    // Aimed at the side on which he stands: negative x for a right-handed batter, positive for a
    // left-handed one.
    rig.throw_pitch({0, {right ? -0.35 : 0.35, 1.0}, 0.9});
    while (rig.phase != Batting::Phase::result) plate.step();
    // Read from the chest bone at the moment of the result, and shifted a little up and towards
    // the pitcher. The award begins 30 steps later but still gets this point, not where his chest
    // has moved to by then.
    const Vec3 ribs = rig.body->skeleton->world_pose(rig.body->bones.chest).origin + Vec3(0, 0.05f, -0.12f);
    for (int i = 0; i < 30; ++i) plate.step();
    rig.award->begin(kind, ribs);
    // Place and camera are mirrored for a left-handed batter, so both are seen from the same side
    // of the body.
    const Vec3 at(right ? -0.8f : 0.8f, 0.85f, -0.25f);
    Camera& outside = stage.look(at + Vec3(right ? 3.0f : -3.0f, 0.8f, -3.2f), at, 30);
    Sheet own{stage, {640, 360}, 4};
    // 16 moments, 25 steps or about 0.21 s apart, cover some 3.1 s from first to last. His own eye
    // gets every second one, eight in all.
    for (int i = 0; i < 16; ++i) {
        // Both sheets are taken from the same stage, so the right camera must be made current
        // before each picture.
        outside.make_current();
        sheet.add();
        rig.camera->make_current();
        if (i % 2 == 0) own.add();
        for (int step = 0; step < 25; ++step) plate.step();
    }
    sheet.save();
    own.save("eye");
}

}  // namespace

SCENE(plate_walk) { award(stage, AwardPresentation::Kind::walk, true); }
SCENE(plate_hit_by_pitch) { award(stage, AwardPresentation::Kind::hit_by_pitch, false); }

// Misses, and stands ready again; below, lets it go.
SCENE(plate_again) {
    Plate plate(stage);
    Batting& rig = plate.rig;
    Sheet sheet{stage, {230, 300}, 12};
    rig.next_batter({.right = true});
    const Vec3 at(-0.8f, 0.95f, -0.25f);
    stage.look(at + Vec3(3.0f, 0.6f, -3.2f), at, 32);
    // Swinging 0.3 s ahead, instead of the 0.135 s used for a hit, makes him miss; at 0 he doesn't
    // swing at all.
    for (const double swing_at : {0.3, 0.0}) {
        plate.swing_at = swing_at;
        rig.ready();
        rig.throw_pitch({0, {0, 0.85}, 0.9});
        plate.run_to(1.9);
        for (int i = 0; i < 24; ++i) {
            if (i == 16) rig.ready();
            sheet.add();
            // The first 14 pictures are 0.1 s apart, the rest 0.05 s, so that the return to his
            // stance, begun at picture 16, is seen more closely. He has then had 1.5 s since the
            // first picture.
            for (int step = 0; step < (i < 14 ? 12 : 6); ++step) plate.step();
        }
    }
    sheet.save();
}

// The user's own man with what he has bought: bat, gloves, guards; from outside and after the contact through his eye.
SCENE(plate_own_man) {
    // Bat and gear are settings shared by the whole program, not by this rig, so they are chosen
    // before the rig and the batter are made.
    shop_catalog::active_bat = "Orange";
    shop_catalog::activate_gear({{"batting_gloves", "batting_gloves_burgundy"},
                                 {"elbow_guard", "elbow_compact"},
                                 {"leg_guard", "leg_guard_navy"}},
                                {});
    Plate plate(stage);
    Batting& rig = plate.rig;
    rig.next_batter({.right = true}, "custom:stocky");
    plate.swing_at = 0.135;
    Sheet sheet{stage, {480, 400}, 3};
    const Vec3 at(-0.8f, 0.95f, -0.25f);
    Camera& outside = stage.look(at + Vec3(3.0f, 0.6f, -3.2f), at, 32);
    rig.throw_pitch({0, {0, 0.85}, 0.9});
    for (const double time : {0.5, 1.9, 2.1}) {
        plate.run_to(time);
        outside.make_current();
        sheet.add();
    }
    // No step is made in between, so this shows the same moment as the last picture from outside,
    // at 2.1 s.
    rig.camera->make_current();
    sheet.add();
    outside.make_current();
    rig.ready();
    rig.award->begin(AwardPresentation::Kind::walk);  // he takes his guard off
    for (const double seconds : {1.2, 1.0}) {
        // Goes past plate.step(), at 60 steps a second instead of 120, as there is no pitch to
        // swing at. The comma makes both calls the body of the loop; without it the frame would
        // run only once, after the loop. The pictures fall about 1.2 and 2.2 s into the award.
        for (double t = 0; t < seconds; t += 1 / 60.0) rig.advance(1 / 60.0), stage.tree.frame(1 / 60.0);
        sheet.add();
    }
    sheet.save();
}
