// What a fielder sees of his own arms: each play at its telling instant, on three screens, looking level, up and down,
// with each role's glove.
#include "gallery/gallery.h"
#include "scripts/characters/throw_lock.h"
#include "scripts/players/zentrofal_equipment.h"
#include "support/standing_fielder.h"

using namespace gallery;

namespace {

using Fielder = StandingFielder;

// One still: how the arms are posed and where the ball is drawn with them. The lambdas capture
// nothing, so plain function pointers can hold them.
struct Play {
    const char* name;
    void (*pose)(Fielder&);
    enum class Ball { none, glove, hand } ball = Ball::none;
};

// The time counts from the moment the arms meet the ball, so 0 is the catch itself for each kind,
// however long its reach takes.
void catch_ball(Fielder& fielder, CatchKind kind, double after_contact) {
    fielder.catch_ball(kind, catch_facts(kind).arms_contact + after_contact);
}

// Other scenes pick entries by index: 0, 1 and 2 for the gloves, 0 as the start of the films, 1
// for the throw lock. Keep these in place when adding plays. The throw lasts 1.74 s and lets go at
// 1.1, so 0.86 is before the release and 1.32 after it, where no ball is drawn.
const Play PLAYS[] = {
    {"ready", [](Fielder& f) { f.arms->update_pose(CatchKind::none, 0, 0); }},
    {"hold", [](Fielder& f) { f.arms->pose_hold(0); }, Play::Ball::glove},
    {"catch", [](Fielder& f) { catch_ball(f, CatchKind::plain, 0); }, Play::Ball::glove},
    {"catch_covered", [](Fielder& f) { catch_ball(f, CatchKind::plain, 0.3); }, Play::Ball::glove},
    {"catch_low", [](Fielder& f) { catch_ball(f, CatchKind::low, 0); }, Play::Ball::glove},
    {"throw_take", [](Fielder& f) { f.arms->update_throw(0.3, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_cocked", [](Fielder& f) { f.arms->update_throw(0.86, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_release", [](Fielder& f) { f.arms->update_throw(1.1, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_through", [](Fielder& f) { f.arms->update_throw(1.32, 1.74, 1.1); }},
    {"toss", [](Fielder& f) { f.arms->update_glove_toss(0.36, 0.36); }, Play::Ball::glove},
    {"pick_up", [](Fielder& f) { f.arms->update_barehand(f.eye->to_world({0.1f, -0.2f, -0.5f}), false); },
     Play::Ball::hand},
    {"bare_hold", [](Fielder& f) { f.arms->update_barehand({}, true); }, Play::Ball::hand},
    {"pitch_ready", [](Fielder& f) { f.arms->pose_pitch_ready(); }, Play::Ball::glove},
};

// The fielder, the ground and one ball that is moved from play to play. It holds references into
// the stage's tree and must not outlive the stage.
struct Set {
    explicit Set(Stage& s) : stage(s), fielder(s.view.make<Fielder>("Fielder")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(200, 200), Color::hex("#5d7a3c"), {0, 0, 0});
        // The clay lies 0.01 above the grass; at the same height the two would flicker through
        // each other.
        stage.put(shapes::flat_quad(26, 12), Color::hex("#a9744c"), {0, 0.01f, -4});
        ball = &stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), {0, 0, 0});
    }
    void show(const Play& play) {
        fielder.arms->pose_delta = 1;  // no fade is left
        play.pose(fielder);
        play.pose(fielder);
        // The ball comes after the posing, because its place is read from the glove or hand as
        // just posed.
        ball->visible = play.ball != Play::Ball::none;
        const auto& arms = *fielder.arms;
        if (play.ball == Play::Ball::glove) ball->set_position(arms.skeleton->world_pose(arms.bones.pocket).origin);
        if (play.ball == Play::Ball::hand) ball->set_position(arms.right_hand_world());
    }
    void picture(const Play& play, IVec2 size, const std::string& name) {
        stage.view.size = size;
        show(play);
        stage.save(name);
    }
    Stage& stage;
    Fielder& fielder;
    MeshInstance* ball = nullptr;
};

}  // namespace

SCENE(arms) {
    Set set(stage);
    for (const Play& play : PLAYS) set.picture(play, {960, 540}, play.name);
}

SCENE(arms_screens) {
    Set set(stage);
    // Both are 540 high, like the pictures of the scene arms, so only the width of the screen
    // differs.
    for (const auto& [shape, size] : {std::pair("4_3", IVec2(720, 540)), std::pair("20_9", IVec2(1200, 540))}) {
        for (const Play& play : PLAYS) set.picture(play, size, std::string(shape) + "_" + play.name);
    }
}

SCENE(arms_up_down) {
    Set set(stage);
    for (const auto& [look, angle] : {std::pair("up", 0.8), std::pair("down", -0.8)}) {
        set.fielder.look_up(angle);
        for (const Play& play : PLAYS) set.picture(play, {960, 540}, std::string(look) + "_" + play.name);
    }
}

SCENE(arms_gloves) {
    Set set(stage);
    // One fielder serves all three roles; only the glove on his model is changed before he is
    // posed again.
    for (const char* role : {"P", "1B", "SS"}) {
        zentrofal_equipment::set_glove(set.fielder.arms->model, role);
        for (const int play : {0, 1, 2})
            set.picture(PLAYS[play], {960, 540}, std::string(role) + "_" + PLAYS[play].name);
    }
}

// Film strips: twelve pictures of each play as it runs, from the waiting hands on.
SCENE(arms_motion) {
    Set set(stage);
    FpArms& arms = *set.fielder.arms;
    // The ball sits in the glove before in_hand and in the right hand after it. It shows until
    // in_glove_until, and again from in_hand to 1.1 s. A throw changes hands at 0.24 and loses the
    // ball at 1.1; a toss loses it at 0.36. The 9 lies beyond the end of a film, so that moment
    // does not come.
    struct Film {
        const char* name;
        double length;  // s
        void (*pose)(Fielder&, double);
        double in_hand, in_glove_until;  // s: where the ball is shown
    };
    const Film films[] = {
        {"throw", 1.74, [](Fielder& f, double t) { f.arms->update_throw(t, 1.74, 1.1); }, 0.24, 0.24},
        {"catch", 1.1, [](Fielder& f, double t) { f.catch_ball(CatchKind::plain, t); }, 9, 9},
        {"toss", 0.84, [](Fielder& f, double t) { f.arms->update_glove_toss(t, 0.36); }, 9, 0.36},
    };
    stage.view.size = {480, 270};
    for (const Film& film : films) {
        // Starts each film from the ready pose with no fade left; the smaller pose_delta set next
        // lets the arms blend as they do in play.
        set.show(PLAYS[0]);
        arms.pose_delta = 1.0 / 120;
        int shot = 0;
        for (double t = 0; t < film.length; t += arms.pose_delta) {
            // Each step is posed, also those without a picture, since a pose blends on from the
            // step before.
            film.pose(set.fielder, t);
            // Pictures are due at shot / 11.99 of the length. For the throw the second is due at
            // 0.145 s and taken at the next step, 0.15. A thirteenth would be due just past the
            // end, so there are twelve.
            if (t < film.length * shot / 11.99) continue;
            set.ball->visible = t < film.in_glove_until || (t > film.in_hand && t < 1.1);
            set.ball->set_position(t < film.in_hand ? arms.skeleton->world_pose(arms.bones.pocket).origin
                                                    : arms.right_hand_world());
            // The zero before one digit keeps the files in order when sorted by name.
            stage.save(std::string(film.name) + (shot < 10 ? "_0" : "_") + std::to_string(shot));
            ++shot;
        }
    }
}

// The ring on the base that the thrower looks at, from the infield and from far out.
SCENE(throw_lock) {
    Set set(stage);
    // The hands without a ring, to compare with; this also sets the size and pose for the pictures
    // that follow.
    set.picture(PLAYS[1], {960, 540}, "none");
    ThrowLock& lock = stage.view.make<ThrowLock>("ThrowLock");
    for (const auto& [name, away] : {std::pair("near", 9.0f), std::pair("base", 20.0f), std::pair("far", 60.0f)}) {
        const ThrowCandidate second{2, 4, {2, 1.32f, -away}};
        lock.clear();
        // Half a second in steps of 1/60 s lets the ring build up. Clearing the lock first keeps
        // one distance from starting where the last one ended.
        for (int step = 0; step < 30; ++step) lock.advance(1.0 / 60, set.fielder.eye, {&second, 1}, true);
        stage.save(name);
    }
}
