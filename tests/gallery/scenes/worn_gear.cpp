// Everything that the shop sells to wear, on the user's own man: a sheet for each part that he plays, build and outfit.
// From outside, close to head, hands and feet, and through his own eye. GEAR=stocky_other: that sheet alone, and large.
#include <cstdlib>

#include "engine/physics/static_shapes.h"
#include "gallery/strip.h"
#include "game/characters/batter_box.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/player.h"
#include "scripts/practice/catching.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"
#include "scripts/profile/character_appearance.h"
#include "scripts/profile/shop_catalog.h"
#include "support/base_run.h"

using namespace gallery;

namespace {

constexpr double DT = 1 / 60.0;

// What is worn and how, handed as a pair to activate_gear(). The second number in each pair of
// Wardrobe::each() is an index into OUTFITS.
struct Outfit {
    GearLoadout gear;
    GearOptions options;
};
// In step with NAMES in Wardrobe::each(): a full set, another set that slides with the other hand,
// and nothing at all. A new outfit needs a suffix there too.
const Outfit OUTFITS[] = {
    {{{"arm_sleeve", "sleeve_burgundy"},
      {"batting_gloves", "batting_gloves_ivory"},
      {"sliding_mitt", "sliding_mitt_navy"},
      {"wristwear", "wrist_short"},
      {"elbow_guard", "elbow_compact"},
      {"eyewear", "sunglasses_wrap"},
      {"necklace", "necklace_steel"},
      {"cleats", "cleats_burgundy"},
      {"leg_guard", "leg_guard_navy"},
      {"catcher_set", "catcher_set_rare"}},
     {.sliding_hand = "R"}},
    {{{"batting_gloves", "batting_gloves_burgundy"},
      {"sliding_mitt", "sliding_mitt_black"},
      {"wristwear", "wrist_long"},
      {"elbow_guard", "elbow_wrap"},
      {"cleats", "cleats_low"},
      {"leg_guard", "leg_guard_black"},
      {"catcher_set", "catcher_set_normal"}},
     {.sliding_hand = "L"}},
    {},
};

// Dresses a man for each sheet and takes the pictures.
class Wardrobe {
public:
    // The floor box is 2 high with its middle at -1, so its top meets the lawn at height 0. The
    // lawn is for the eye, the box for physics.
    explicit Wardrobe(Stage& stage) : _stage(stage), _outside(stage.view.make<Camera>("Outside")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(400, 400), Color::hex("#5d7a3c"), {0, 0, 0});
        stage.view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
    }
    // The active gear is set through a free function and outlasts this object, so the default goes
    // back on for whatever runs next.
    ~Wardrobe() { shop_catalog::activate_gear(shop_catalog::default_gear(), {}); }

    // For each build and outfit: puts the gear on, empties the sheet, lets show() make its man and
    // take pictures through man() and eye(), then saves. show() has to free what it made, or the
    // next man would share the stage with it.
    template <class Show> void each(const Show& show) {
        static constexpr const char* NAMES[] = {"", "_other", "_plain"};
        // The number picks both outfit and suffix: {"normal", 1} is saved as normal_other,
        // {"female", 2} as female_plain.
        for (const auto& [kind, outfit] :
             {std::pair("normal", 0), {"normal", 1}, {"thin", 0}, {"stocky", 1}, {"five_tool", 1}, {"power_slugger", 0},
              {"veteran_catcher", 1}, {"female", 0}, {"female", 2}, {"photo_174_90", 1}, {"photo_174_90", 2}}) {
            const std::string name = std::string(kind) + NAMES[outfit];
            // The whole name must match. With GEAR=stocky_other the other ten are skipped before
            // they change any gear; a name that is not in the list draws nothing.
            if (const char* only = std::getenv("GEAR")) {
                if (name != only) continue;
                _sheet.size = {620, 620};
                _sheet.columns = 3;
            }
            shop_catalog::activate_gear(OUTFITS[outfit].gear, OUTFITS[outfit].options);
            character_appearance::raise_revision();
            // One empty row, not none: Sheet::add() and Sheet::save() both look at rows.back().
            _sheet.rows = {{}};
            show(std::string("custom:") + kind);
            _sheet.save(name);
        }
    }
    // From outside.
    void man(const Skeleton& rig) {
        // World position of a bone in the pose as drawn, so the cameras follow the man's present
        // stance and not his rest pose.
        const auto at = [&](const char* bone) {
            return rig.world_transform() * rig.drawn_pose(rig.find_bone(bone)).origin;
        };
        // The man's own axes, taken from his hips, since each scene stands him differently. With
        // the left thigh towards -x of the right one, front comes out as -z and left as -x.
        const Vec3 across = at("Thigh.L") - at("Thigh.R"),
                   front = glm::normalize(glm::cross(Vec3(across.x, 0, across.z), Vec3(0, 1, 0))),
                   left = glm::cross(Vec3(0, 1, 0), front);
        // from is an offset from the target in those axes: x to his left, y up, z to his front. So
        // {0.9, 0.4, 3.2} stands before him, a little to his left.
        const auto look = [&](const Vec3& from, const Vec3& to, float fov) {
            _outside.set_position(to + from.x * left + Vec3(0, from.y, 0) + from.z * front);
            _outside.look_at(to);
            _outside.fov = fov;
            eye(_outside);
        };
        // Halfway between the head and the mean of both feet, which keeps the whole body in the
        // picture even when the feet are apart.
        const Vec3 middle = 0.5f * (at("Head") + 0.5f * (at("Foot.L") + at("Foot.R")));
        look({0.9f, 0.4f, 3.2f}, middle, 36);
        look({-0.9f, 0.4f, -3.2f}, middle, 36);
        look({0.35f, 0.1f, 0.8f}, at("Head") - Vec3(0, 0.02f, 0), 30);
        // Two pictures an arm: the forearm from its outer side, then the hand from the inner side.
        // The sign of x turns with the side, so left and right mirror each other.
        for (const char* side : {"L", "R"}) {
            const Vec3 hand = at((std::string("Hand.") + side).c_str()),
                       elbow = at((std::string("Forearm.") + side).c_str());
            look({side[0] == 'L' ? 0.75f : -0.75f, 0.2f, 0.45f}, 0.5f * (hand + elbow), 36);
            look({side[0] == 'L' ? -0.5f : 0.5f, 0.5f, 0.75f}, hand, 26);
        }
        for (const char* side : {"L", "R"}) {
            const Vec3 foot = at((std::string("Foot.") + side).c_str()),
                       knee = at((std::string("Shin.") + side).c_str());
            look({side[0] == 'L' ? 0.8f : -0.8f, 0.3f, 0.7f}, 0.5f * (foot + knee), 36);
        }
    }
    // Takes one picture through the given camera and leaves that camera current. man() uses it for
    // the outside views, the scenes for the man's own eye.
    void eye(Camera& camera) {
        camera.make_current();
        _sheet.add();
    }

private:
    // Must stay above _sheet, whose initializer reads it: members are set up in the order of their
    // declaration.
    Stage& _stage;
    Sheet _sheet{.stage = _stage, .size = {300, 300}, .columns = 6};
    Camera& _outside;
};

// Both batting scenes: nine pictures from outside while he waits, then five through his eye during
// a swing.
void bat(Stage& stage, bool right) {
    Wardrobe wardrobe(stage);
    wardrobe.each([&](const std::string& kind) {
        BatterActor& batter = stage.view.make<BatterActor>("Batter");
        BatterBox box(batter, right);
        character_shape::apply(&batter, kind);
        batter.set_first_person(false);
        box.wait(0);
        // man() reads the drawn pose, so a frame runs after the box has set the stance.
        stage.tree.frame(DT);
        wardrobe.man(*batter.skeleton);
        batter.set_first_person(true);
        Camera& eye = stage.view.make<Camera>("Eye");
        eye.fov = 72;
        eye.near_plane = 0.03f;
        eye.sees = layers::world | layers::first_person;
        // Worked out once, before the pitch. The camera then stays where it is while the body
        // swings beneath it.
        const Vec3 head = batter.head_world() + Vec3(0, 0.055f, -0.035f);
        eye.set_position(head);
        eye.look_at({0, head.y - 1.5f, -18.4f});
        box.pitch({0, 0.875}, 0.133);
        box.begin_swing();
        // Steps, not moments: handed to box.run() one after another they add up to 0.03, 0.09,
        // 0.12, 0.15 and 0.25 seconds since begin_swing().
        for (const double later : {0.03, 0.06, 0.03, 0.03, 0.1}) {  // of the swing
            box.run(later);
            stage.tree.frame(DT);
            wardrobe.eye(eye);
        }
        eye.free();
        batter.free();
    });
}

}  // namespace

SCENE(worn_bat_right) { bat(stage, true); }
SCENE(worn_bat_left) { bat(stage, false); }

SCENE(worn_field) {
    Wardrobe wardrobe(stage);
    wardrobe.each([&](const std::string& kind) {
        Player& player = stage.view.make<Player>("Walker");
        player.finish_loading();
        character_shape::apply(player.avatar(), kind);
        player.set_view({0, 0, 0}, {0, 1.7f, -10});
        player.set_inspection(true);
        // A second of frames in inspection before the outside pictures. Below, each pitch gets 40
        // frames, two thirds of a second, before its picture.
        for (int i = 0; i < 60; ++i) stage.tree.frame(DT);
        wardrobe.man(*player.avatar_skeleton());
        player.set_inspection(false);
        for (const double pitch : {-0.1, -0.6, -1.25}) {
            player.set_pitch(pitch);
            for (int i = 0; i < 40; ++i) stage.tree.frame(DT);
            wardrobe.eye(*player.camera());
        }
        player.free();
    });
}

SCENE(worn_run) {
    Wardrobe wardrobe(stage);
    wardrobe.each([&](const std::string& kind) {
        FpRunner& runner = stage.view.make<FpRunner>("Runner");
        // The runner's own frame and physics steps are both switched off, so that the loop below
        // sets the pace: run.step() moves him and update_camera() follows.
        runner.set_frame_steps(false);
        runner.audio_enabled = false;
        RunnerStats stats;
        // The build goes in with the stats here, before start(), and not through
        // character_shape::apply() as in the other scenes.
        stats.body_kind = kind;
        runner.start({0, 0, 0}, 0, stats);
        runner.set_physics_steps(false);
        BaseRun run{runner, {}};
        const Vec3 ahead(0, 0, -60);
        run.run_to(ahead, 52);
        runner.set_first_person(false);
        stage.tree.frame(DT);
        wardrobe.man(*runner.skeleton);
        runner.set_first_person(true);
        for (const double pitch : {-0.1, -0.7, -1.04}) {
            runner.look_pitch = pitch;
            for (int i = 0; i < 20; ++i) {
                run.step();
                runner.update_camera(DT);
            }
            stage.tree.frame(DT);
            wardrobe.eye(*runner.camera);
        }
        runner.free();
    });
}

SCENE(worn_catch) {
    Wardrobe wardrobe(stage);
    wardrobe.each([&](const std::string& kind) {
        Baseball& ball = stage.view.make<Baseball>("Ball");
        Catching& rig = stage.view.add(std::make_unique<Catching>());
        character_shape::apply(rig.body, kind);
        rig.start(ball, Catching::HOME_SPOT);
        ball.hide_ball();
        // Half a second in which the rig is advanced by hand along with the tree. Called before
        // the outside pictures and again before the one through the eye.
        const auto wait = [&] {
            for (int i = 0; i < 30; ++i) {
                rig.advance(DT);
                stage.tree.frame(DT);
            }
        };
        wait();
        wardrobe.man(*rig.body->skeleton);
        wait();
        wardrobe.eye(*rig.camera);
        // The rig was started with this ball, so it goes first.
        rig.free();
        ball.free();
    });
}
