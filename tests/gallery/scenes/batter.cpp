// The batter at work, as strips from outside and through his own eye, and his hands on the handle, close.
#include "game/characters/batter_box.h"
#include "gallery/strip.h"
#include "scripts/ball/bags.h"

using namespace gallery;

namespace {

// Puts a live batter through waiting, swinging and bunting, and saves pictures of the poses.
// Motion holds one hidden batter with the box that drives him, and copies his present pose into a
// cell of a strip; Field shows the batter himself on a lawn with a ball. A swing goes in a fixed
// order: pitch, begin_swing, then run in steps chosen by the scene. Pictures are taken between
// steps, so they show the pose that the last step left behind.
struct Motion {
    Motion(Stage& shown, bool right, bool short_grip = false)
        : stage(shown),
          batter(shown.view.make<BatterActor>("Batter")),
          box(batter, right, short_grip),
          side(right ? 1 : -1) {
        batter.visible = false;
    }
    // A copy in the strip, seen from the given side.
    void copy(Strip& strip, int column, double yaw) {
        auto twin = std::make_unique<Node3D>();
        auto body = models::duplicate(*batter.model);
        for (MeshInstance* mesh : body->all<MeshInstance>()) {
            if (mesh->name.ends_with("_BatFP")) mesh->free();
        }
        // Moves the feet to the origin first, so that the yaw turns him on the spot. The x part is
        // mirrored by side, because the two boxes lie on opposite sides of the plate.
        const Transform home = Transform(-BatterBox::FEET * Vec3(side, 1, 1));
        // Columns are centred on x = 0: with 12 columns at 1.35, column 0 stands at -5.5 * 1.35 =
        // -7.425 and column 11 at +7.425. Later rows go further back.
        const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, 0,
                         -strip.row_depth * float(strip.row));
        twin->set_transform(Transform(turn_y(yaw), place) * home);
        // The copies hang under the twin and not under the batter, so the batter's own transform
        // has to be multiplied in for body, guard and bat alike.
        body->set_transform(batter.transform() * batter.model->transform());
        auto guard = models::duplicate(*batter.shin_guard);
        guard->set_transform(batter.transform() * batter.shin_guard->transform());
        auto& bat = twin->make<MeshInstance>("Bat", batter.bat->mesh);
        bat.set_transform(batter.transform() * batter.bat->transform());
        twin->add(std::move(body));
        twin->add(std::move(guard));
        stage.view.add(std::move(twin));
    }
    Stage& stage;
    // Must stay declared above box: members are initialised in this order, and box is built from
    // batter.
    BatterActor& batter;
    BatterBox box;
    float side;
};

void swing_strip(Stage& stage, bool right, bool short_grip) {
    Strip strip{stage, 12, 1.35f};
    Motion motion(stage, right, short_grip);
    // From the pitcher's side, then from across the plate.
    for (const double yaw : {0.0, right ? -PI / 2 : PI / 2}) {
        BatterBox& box = motion.box;
        // Both rows use the same batter, so clock and swing are put back here; otherwise the
        // second row would start from the end of the first row's swing.
        box.clock = 0;
        box.swing.reset();
        box.wait(0);
        motion.copy(strip, 0, yaw);
        const double times[] = {0.3, 0.7, 1.2};
        for (int i = 0; i < 3; ++i) {
            box.clock = times[i];
            box.pose();
            motion.copy(strip, i + 1, yaw);
        }
        box.pitch({0, 0.875}, 0.133);
        box.begin_swing();
        for (int column = 4; column < strip.columns; ++column) {
            // Five fine steps, then coarse ones for the follow-through. Four steps of 0.0334 come
            // to 0.1336, so column 7 lies just past the 0.133 given to pitch.
            box.run(column < 9 ? 0.0334 : column < 10 ? 0.1 : 0.25);
            motion.copy(strip, column, yaw);
        }
        ++strip.row;
    }
    strip.save();
}

// A lawn with plate and mound, the batter himself and the ball.
struct Field : Motion {
    Field(Stage& shown, bool right, bool short_grip = false) : Motion(shown, right, short_grip) {
        // The Motion constructor has already run and hidden him, so he has to be shown again.
        batter.visible = true;
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(200, 200), Color::hex("#5d7a3c"), {0, 0, 0});
        // The flat pieces lie at heights 0, 0.01 and 0.02, as surfaces in one plane would flicker
        // through each other.
        stage.put(shapes::flat_quad(8, 8), Color::hex("#a9744c"), {0, 0.01f, 0});
        stage.put(shapes::flat_quad(5, 5), Color::hex("#a9744c"), {0, 0.01f, -18});
        stage.put(shapes::flat_quad(0.43f, 0.43f), Color::hex("#f4f1e6"), {0, 0.02f, -0.2f});
        ball = &stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), {0, 0, 0});
    }
    void place_ball() { ball->set_position(Vec3(box.ball.p)); }
    MeshInstance* ball;
};

// The batter's own view of a swing.
void eye_sheet(Stage& stage, bool right) {
    Field field(stage, right);
    BatterBox& box = field.box;
    Sheet sheet{stage, {480, 270}, 4};
    const Vec3 shift(0, 0.055f, -0.035f);
    box.wait(0);
    const Vec3 home = field.batter.head_world() + shift;
    // The target has the height of the eye, which keeps the gaze level. Later only the position is
    // changed, so the direction stays as set here.
    Camera& eye = stage.look(home, {0, home.y, RUBBER.z}, 72);
    eye.near_plane = 0.03f;
    eye.sees = layers::world | layers::first_person;
    const auto show = [&] {
        // The eye follows the head, but at most 0.08 from where it was while waiting: a head that
        // moves 0.2 shifts the picture by 0.08 in the same direction.
        eye.set_position(home + limit_length(field.batter.head_world() + shift - home, 0.08f));
        field.place_ball();
        sheet.add();
    };
    field.batter.fit_fp();
    show();
    for (const double time : {0.6, 1.2}) {
        box.clock = time;
        box.pose();
        show();
    }
    box.pitch({0, 0.875}, 0.133);
    box.begin_swing();
    // The first three steps add up to 0.13, just short of the 0.133 given to pitch. Five steps of
    // 0.015 then show the bat's passage closely, and the growing ones after them cover the rest.
    for (const double step : {0.05, 0.05, 0.03, 0.015, 0.015, 0.015, 0.015, 0.015, 0.02, 0.03, 0.05, 0.1, 0.3}) {
        box.run(step);
        show();
    }
    sheet.save(right ? "batter_eye_right" : "batter_eye_left");
}

// Both hands from four sides, at telling moments.
void hands_sheet(Stage& stage, bool right, bool short_grip) {
    Field field(stage, right, short_grip);
    BatterBox& box = field.box;
    Sheet sheet{stage, {480, 400}, 4};
    const auto show = [&] {
        // Worked out anew at each moment, so the cameras stay on the hands while the bat moves.
        const Vec3 at = field.batter.point((0.14 + box.batter.grip_offset) / 0.809);
        for (const Vec3& from :
             {Vec3(0.7f, 0.1f, 0), Vec3(0, 0.1f, -0.7f), Vec3(-0.7f, 0.1f, 0.1f), Vec3(0.1f, 0.65f, 0.3f)}) {
            stage.look(at + from, at, 23);
            sheet.add();
        }
    };
    box.wait(0);
    show();
    box.clock = 1.2;
    box.pose();
    show();
    box.pitch({0, 0.875}, 0.133);
    box.begin_swing();
    box.run(0.133);
    show();
    box.run(0.25);
    show();
    sheet.save(std::string("batter_hands_") + (right ? "right" : "left") + (short_grip ? "_short" : ""));
}

// The bat at the ball in the middle and the corners of the zone.
void corners(Stage& stage, bool right) {
    Field field(stage, right);
    BatterBox& box = field.box;
    Sheet sheet{stage, {320, 400}, 5};
    for (const Vec3& from : {Vec3(1, 1.3f, -5), Vec3(right ? 5.0f : -5.0f, 1.2f, 0)}) {
        for (const DVec2& target :
             {DVec2(-0.2, 1.15), DVec2(0.2, 1.15), DVec2(0, 0.875), DVec2(-0.2, 0.58), DVec2(0.2, 0.58)}) {
            box.pitch(target, 0.133);
            box.begin_swing();
            // Stops at the hit, or after 40 steps, a third of a second, so that a swing without a
            // hit still ends and gets its picture.
            for (int i = 0; i < 40 && !box.hit; ++i) box.run(1.0 / 120);
            field.place_ball();
            stage.look(from, {0, 0.9f, -0.2f}, 24);
            sheet.add();
        }
    }
    sheet.save(right ? "batter_corners_right" : "batter_corners_left");
}

}  // namespace

SCENE(batter_right) { swing_strip(stage, true, false); }
// The short grip is shown with the left-handed batter, here and in the hands sheet; the
// right-handed scenes keep the usual one.
SCENE(batter_left) { swing_strip(stage, false, true); }
SCENE(batter_eye_right) { eye_sheet(stage, true); }
SCENE(batter_eye_left) { eye_sheet(stage, false); }
SCENE(batter_hands_right) { hands_sheet(stage, true, false); }
SCENE(batter_hands_left) { hands_sheet(stage, false, true); }
SCENE(batter_corners_right) { corners(stage, true); }
SCENE(batter_corners_left) { corners(stage, false); }

// Squares to bunt, high and low.
SCENE(batter_bunt) {
    Strip strip{stage, 8, 1.5f};
    Motion motion(stage, true);
    for (const double height : {1.1, 0.6}) {
        BatterBox& box = motion.box;
        box.pitch({0.1, height}, 0.44);
        for (int column = 0; column < strip.columns; ++column) {
            if (column == 1) box.swing.bunt(box.clock);
            // Copied before the step, so column n shows n * 0.066 s after the pitch: column 7
            // stands at 0.462, just past the 0.44 given to pitch. The bunt is called one step into
            // the row.
            motion.copy(strip, column, -0.5);
            box.run(0.066);
        }
        ++strip.row;
    }
    strip.save();
}
