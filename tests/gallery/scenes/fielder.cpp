// The fielder that the human plays: what his own eye sees, and what others see of him.
#include "engine/physics/static_shapes.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"

using namespace gallery;

namespace {

// Plays the human's fielder step by step and pictures him, through his own eyes in the first two
// scenes and as rows of copies in the other three. They share Fielder, which puts him on a floor
// and moves him by hand through run(), so that he can be stopped at the very moment of a catch.
// The own-eye scenes save a named picture at such a moment; the others duplicate the avatar in its
// present pose, set the copy in a row and save the strip at the end.
constexpr double DT = 1.0 / 60;

// On a floor, and moved here and now, out of the tree's own steps.
struct Fielder {
    Stage& stage;
    Player& body;
    // The floor is a box 2 m high with its centre at -1, so its top is at y = 0. The Environment
    // is looked for once, here: a scene that wants the player's own view has to have one before it
    // makes a Fielder, or the body is hidden and the view left without a camera.
    explicit Fielder(Stage& s) : stage(s), body(s.view.make<Player>("Walker")) {
        stage.view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        body.step_from_outside(true);
        body.finish_loading();
        if (!stage.view.find_first<Environment>()) {  // only copies of it are to be seen, from outside
            body.visible = false;
            stage.view.set_camera(nullptr);
        }
        place();
    }
    // Turns him to look along -z, level from 1.7 m, and runs 0.6 s, or 36 steps, so that he has
    // settled before anything is asked of him.
    void place(const Vec3& where = Vec3(0.0f)) {
        body.set_view(where, where + Vec3(0, 1.7f, -10));
        run(0.6);
    }
    // Rounds to whole steps: 0.19 s is 11.4 steps and becomes 11, and less than half a step does
    // nothing. The physics go first, so the frame step sees the body where it has just been moved.
    void run(double seconds) {
        for (int i = 0; i < int(std::lround(seconds / DT)); ++i) {
            body.physics_step(DT);
            body.frame_step(DT);
        }
    }
    Vec3 pocket() const { return body.avatar_skeleton()->world_pose(body.bones().pocket).origin; }
};

MeshInstance& ball(Stage& stage, const Vec3& place) {
    return stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"), place);
}

}  // namespace

SCENE(own_eyes) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {960, 540};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Fielder fielder(stage);
    Player& body = fielder.body;
    for (const auto& [name, pitch] :
         {std::pair("level", 0.0), {"low", -0.45}, {"down", -0.8}, {"feet", -1.25}, {"up", 0.5}}) {
        // The 0.8 s after a new pitch let the body come to rest in it before the picture.
        body.set_pitch(pitch);
        fielder.run(0.8);
        stage.save(name);
    }
    body.stand(Player::Stance::upright);
    for (const auto& [name, pitch] : {std::pair("standing_low", -0.5), {"standing_feet", -1.25}}) {
        body.set_pitch(pitch);
        fielder.run(0.8);
        stage.save(name);
    }
    // The stick stays forward through both pictures, so he runs on between them, in the upright
    // stance set above.
    body.steer({0, -1});
    for (const auto& [name, pitch] : {std::pair("running_low", -0.5), {"running_feet", -1.25}}) {
        body.set_pitch(pitch);
        fielder.run(0.8);
        stage.save(name);
    }
}

// The same eyes when the glove meets the ball, wherever that is from him: pressed on time, or held until it comes.
SCENE(own_catches) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {640, 360};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Fielder fielder(stage);
    Player& body = fielder.body;
    MeshInstance& shown = ball(stage, {});
    // Takes a place in the player's own space and pictures the moment at which the ball is there.
    // The old catch is ended first, and the pitch is set after place(), which sets the view anew.
    // The press comes before the contact time is worked out, because kind and duration are those
    // of the catch it starts.
    const auto meet = [&](const char* name, const Vec3& at, double pitch, bool held, auto&& press) {
        body.release_catch();
        body.end_catch();
        fielder.place();
        body.set_pitch(pitch);
        const Vec3 place = body.to_world(at);
        press(place);
        // The contact is a share of the clip's length: a share of 0.5 in a jump, taken as 1.2 s
        // long, would be 0.6 s.
        const double contact = catch_facts(body.catching().kind).contact *
                               (body.catching().kind == CatchKind::jump ? 1.2 : body.catching().duration);
        for (double t = 0; t < (held ? 0.5 : contact); t += DT) {
            // A held glove has no contact time of its own, so it gets half a second, and the hint
            // and the lead are given again before each step.
            if (held) {
                body.set_receive_hint(at);
                body.lead_glove(place);
            }
            fielder.run(DT);
        }
        shown.set_position(place);
        stage.save(name);
        body.lead_glove({});
    };
    const struct {
        const char* name;
        Vec3 at;
        double pitch;
    } balls[] = {{"chest", {-0.1f, 1.35f, -0.55f}, 0}, {"left", {-0.6f, 1.4f, -0.45f}, 0},
                 {"right", {0.4f, 1.0f, -0.5f}, -0.2}, {"low", {-0.1f, 0.15f, -0.8f}, -0.6},
                 {"high", {-0.2f, 2.0f, -0.35f}, 0.6}, {"over", {-0.15f, 2.4f, -0.3f}, 0.8}};
    for (const auto& [name, at, pitch] : balls) {
        meet(name, at, pitch, false, [&](const Vec3& place) { body.play_catch(select_catch(at, 0), place); });
        // The joined name lives until the call is over, which is long enough because meet() saves
        // the picture before it returns.
        meet((std::string("held_") + name).c_str(), at, pitch, true,
             [&](const Vec3&) { body.hold_catch(CatchKind::plain); });
    }
    for (const auto& [kind, at] : {std::pair(CatchKind::dive_glove, Vec3(-2.6f, 0.5f, -0.2f)),
                                   {CatchKind::dive_backhand, {2.6f, 0.5f, -0.3f}},
                                   {CatchKind::dive_forward, {0, 0.4f, -2.6f}},
                                   {CatchKind::slide, {-0.3f, 0.4f, -1.9f}}}) {
        meet(catch_facts(kind).clip, at, -0.2, false, [&](const Vec3& place) {
            body.start_dive(kind, 0);
            body.set_dive_target(place);
        });
    }
}

// Each catch as the ball meets the glove: where the clip has it, and with the ball 0.3 m off to each side, above and
// below.
SCENE(fielder_catches) {
    Strip strip{stage};
    strip.columns = 11;
    Fielder fielder(stage);
    Player& body = fielder.body;
    body.set_inspection(true);
    for (const Vec3& off : {Vec3(0.0f), Vec3(0.3f, 0, 0), Vec3(-0.3f, 0, 0), Vec3(0, 0.3f, 0), Vec3(0, -0.3f, 0)}) {
        for (int column = 0; column < strip.columns; ++column) {
            const CatchFacts& kind = all_catches()[size_t(column)];
            // Plays the catch from a fresh start up to the contact. It is called once without a
            // target to learn where the clip itself brings the pocket, then again with the ball
            // 0.3 m off that place; the first row has no offset and needs no second run.
            const auto contact = [&](std::optional<Vec3> target) {
                fielder.place();
                if (is_dive(kind.kind)) body.start_dive(kind.kind, 0);
                else body.play_catch(kind.kind, target);
                if (target && body.is_diving()) body.set_dive_target(*target);
                const double length = kind.kind == CatchKind::jump ? 1.2 : body.catching().duration;
                fielder.run(kind.contact * length);
            };
            contact({});
            const Vec3 target = fielder.pocket() + off;
            if (off != Vec3(0.0f)) contact(target);
            strip.copy(*body.avatar(), column, PI + 0.6);
            // Columns are centred: with 11 of them, column 0 is five spacings to the left and
            // column 10 five to the right. The ball goes through the player's own space and is
            // turned like the copy, so it keeps its place beside the glove.
            const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, 0,
                             -strip.row_depth * float(strip.row));
            ball(stage, place + turn_y(PI + 0.6) * body.to_local(target));
        }
        ++strip.row;
    }
    strip.save();
}

// In true places, from the side: a low catch on the run, a jump, a throw, and dives that end on the ground and get up.
SCENE(fielder_plays) {
    Strip strip{stage};
    strip.columns = 13;
    Fielder fielder(stage);
    Player& body = fielder.body;
    body.set_inspection(true);
    struct Play {
        CatchKind kind;  // none: a throw
        float speed;         // m/s at the start
        double turn, apart;  // rad, s between the copies
        float spread;        // m between the copies besides the way made
        bool aimed = false;  // by the player, not by itself
    };
    for (const Play& play : {Play{CatchKind::slide, 5.2f, 0, 0.125, 0.7f},
                             {CatchKind::dive_backhand, 0, 0, 0.19, 1.1f},
                             {CatchKind::dive_glove, 0, 0, 0.19, 1.1f},
                             {CatchKind::dive_forward, 5.2f, 0, 0.19, 0.75f},
                             {CatchKind::none, 0, 0, 0.1, 1.1f},
                             {CatchKind::none, 0, 0, 0.1, 1.1f, true},
                             {CatchKind::none, 5.2f, 0, 0.1, 0.75f},
                             {CatchKind::jump, 0, 0, 0.1, 1.1f},
                             {CatchKind::low, 5.2f, 0, 0.08, 0.75f}}) {
        body.end_catch();
        body.end_throw();
        fielder.place();
        // Only whether the speed is above zero counts here: 5.2 means full stick ahead, and the
        // 0.7 s after it let him get going.
        body.steer({0, play.speed > 0 ? -1.0f : 0.0f});
        fielder.run(0.7);
        const Vec3 start = body.position();
        const CatchKind kind = play.kind;
        // The low catch aims 2.9 m ahead of the start, because he covers ground before the ball is
        // met.
        if (kind == CatchKind::none) body.play_throw(start + Vec3(0, 1.3f, -30), {.turns = !play.aimed});
        else if (is_dive(kind)) body.start_dive(kind, play.turn);
        else if (kind == CatchKind::low) body.play_catch(kind, start + Vec3(-0.1f, 0.2f, -2.9f));
        else body.play_catch(kind);
        // Lets go of the stick, which would otherwise still be held when the dive is over.
        if (is_dive(kind)) body.clear_input();
        for (int column = 0; column < strip.columns; ++column) {
            auto twin = models::duplicate(*body.avatar());
            const Vec3 place(float(column) * play.spread - 6.9f, 0, -strip.row_depth * float(strip.row));
            Transform there = body.transform();
            // Taking the start away leaves only the way made since the play began. The turn below
            // lays that way along the row, from left to right, so the copies of a runner stand
            // further apart than spread alone.
            there.origin -= start;
            twin->set_transform(Transform(turn_y(-PI / 2), place) * there * body.avatar()->transform());
            stage.view.add(std::move(twin));
            fielder.run(play.apart);
        }
        ++strip.row;
    }
    strip.save();
}

// Stances and the rarer plays, one after the other in each row: ready, under a fly ball, a split step and three speeds;
// the bare hand; the toss out of the glove; a foot on the bag for a high and a low ball; over the fence.
SCENE(fielder_stances) {
    Strip strip{stage};
    Fielder fielder(stage);
    Player& body = fielder.body;
    body.set_inspection(true);
    int column = 0;
    // Adds a copy of the present pose in the next free place, and goes to a new row when this one
    // is full. The body's height is kept, so a jump shows, but its way over the ground is not. The
    // returned place is that of the copy just made, for a ball or a bag to be set beside it.
    const auto show = [&](double yaw = PI / 2 + 0.6) {
        auto twin = models::duplicate(*body.avatar());
        const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, body.position().y,
                         -strip.row_depth * float(strip.row));
        twin->set_transform(Transform(turn_y(yaw), place) * body.avatar()->transform());
        stage.view.add(std::move(twin));
        if (++column == strip.columns) {
            column = 0;
            ++strip.row;
        }
        return place;
    };
    // Undoes what an earlier play may have left, such as a throw, a ball in hand, the stick, a
    // stretch or a led glove, before he is placed again.
    const auto start = [&](const Vec3& where = Vec3(0.0f)) {
        body.end_throw();
        body.lose_ball();
        body.clear_input();
        body.clear_base_stretch();
        body.lead_glove({});
        fielder.place(where);
    };
    show();
    body.stand(Player::Stance::under_fly);
    fielder.run(1);
    show();
    body.stand(Player::Stance::upright);
    fielder.run(1);
    body.split_step();
    for (const double after : {0.08, 0.24}) {
        fielder.run(after);
        show();
    }
    for (const float stick : {0.5f, 0.75f, 1.0f}) {
        body.steer({0, -stick});
        fielder.run(1.3);
        // Two copies 0.18 s apart show two moments of the stride at the same speed.
        show(-PI / 2);
        fielder.run(0.18);
        show(-PI / 2);
    }

    start();
    const Vec3 lies = body.to_world({0.25f, 0.1f, -0.7f});
    body.lead_glove(lies);
    body.begin_barehand();
    // The times add up: the copies are at 0.1, 0.25 and 0.55 s after the reach began.
    for (const double after : {0.1, 0.15, 0.3}) {
        fielder.run(after);
        const Vec3 place = show();
        ball(stage, place + turn_y(PI / 2 + 0.6) * body.to_local(lies));
    }
    body.take_ball(true);
    fielder.run(0.3);
    show();
    start();
    body.take_ball();
    body.play_glove_toss({0, 1.3f, -6});
    for (int i = 0; i < 6; ++i) {
        // The ball leaves after the first copy, 0.1 s into the toss, so the other five show the
        // follow-through.
        if (i == 1) body.release_throw();
        fielder.run(0.1);
        show();
    }

    for (const Vec3& ball_from : {Vec3(-0.5f, 1.8f, -3), Vec3(0.3f, 0.3f, -3)}) {
        start();
        const Vec3 bag(0.25f, 0, 0.1f);
        body.lead_glove(body.to_world({-0.1f, ball_from.y, -0.9f}));
        body.hold_catch(CatchKind::plain);
        for (int i = 0; i < 5; ++i) {
            // Six single steps make 0.1 s; they are not one run() because the stretch is asked for
            // anew before each of them.
            for (int step = 0; step < 6; ++step) {
                body.set_base_stretch(bag, ball_from);
                fielder.run(DT);
            }
            // The bag is turned by the same angle as the copy, so it lies under his foot as in
            // play; 0.04 m is half its height and sets it on the ground.
            stage.put(shapes::box({0.38f, 0.08f, 0.38f}), Color::hex("#f4f1e6"),
                      show(PI / 2 + 0.3) + turn_y(PI / 2 + 0.3) * bag + Vec3(0, 0.04f, 0));
        }
    }

    start({0, 0, -120.5f});
    body.play_catch(CatchKind::jump);
    // Ten copies at 0.12 s, which is 7 steps each, follow the jump for nearly 1.2 s.
    for (int i = 0; i < 10; ++i) {
        fielder.run(0.12);
        show();
    }
    strip.save();
}
