// A person behind the plate as he sees it himself, and from the side: pitches, a blocked ball, the throw to second, a
// bunt, a runner who comes home.
#include <cstdio>
#include <cstdlib>
#include <functional>

#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/catching.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

// Films a catcher's work by stepping the simulation by hand, 60 steps to the second, and copying
// the view into sheets of pictures. In the first scene OwnCatch moves one rig and one ball, while
// Play runs a setup and takes a row of pictures at given times. Several rows have no setup of
// their own and carry on from the state the row before left, so their order matters. The second
// scene lets a scripted player play seeded matches, searches them for a moment, then replays that
// seed to film around it.
constexpr double DT = 1.0 / 60;
constexpr Vec3 SECOND{0, 1.3f, -38.8f};

struct OwnCatch {
    Stage& stage;
    Baseball& ball;
    Catching& rig;
    Camera& beside;
    std::optional<Vec3> thrown{};

    explicit OwnCatch(Stage& s)
        : stage(s), ball(s.view.make<Baseball>("Ball")), rig(s.view.add(std::make_unique<Catching>())),
          beside(s.view.make<Camera>("Beside")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
        stage.put(shapes::flat_quad(9, 9), Color::hex("#a9744c"), {0, 0.01f, 0});
        stage.put(shapes::box({0.43f, 0.02f, 0.43f}), Color::hex("#f4f1e6"), {0, 0.01f, -0.22f});
        stage.put(shapes::box({0.5f, 1.8f, 0.4f}), Color::hex("#39588a"), {0, 1.15f, -18.4f});
        rig.recovery = {3.6, 0.28, 1.0, 0.75};
    }
    void start() {
        rig.start(ball, {0, 0, 1.2f});
        ball.hide_ball();
        wait(0.5);
    }
    // The old ball position is kept before anything moves, so that the rig can meet the ball on
    // its path during the step and not just at its end. A ball launched in this step isn't
    // advanced until the next one.
    void step() {
        const Vec3 before = ball.world_position();
        thrown = rig.advance(DT);
        if (thrown) ball.launch(*thrown, {0, 3.5, -30});
        else if (ball.live) ball.advance(DT);
        rig.meet(before);
        stage.tree.frame(DT);
    }
    void wait(double seconds) {
        // Rounded, not truncated: 0.35 - 0.2 comes out just under 0.15 in floating point, and
        // truncation would give 8 steps where 9 are meant. A span of zero makes no step.
        for (int i = 0; i < int(std::lround(seconds / DT)); ++i) step();
    }
    // Needs start() first, which hands the ball to the rig. From z = -16.6 to the target plane at
    // z = 0 takes about 16.6 / 38 = 0.44 s at the default speed, hence the close pictures around
    // 0.43 in the rows below.
    void pitch(const DVec3& to, double speed = 38) {
        const DVec3 from(-0.5, 1.9, -16.6);
        rig.enter_phase(Catching::Phase::incoming);
        ball.launch(from, pitch_physics::aim_velocity(from, to, speed, 0));
        // Built from the velocity the ball really has after launch().
        ball.state = pitch_physics::state(from, ball.velocity(), 0);
    }
    // From the side.
    Image watch(const IVec2& size) {
        const Vec3 at = rig.body->world_position();
        // The view is shared with the catcher's own pictures, so its size and current camera are
        // changed just for this drawing and put back afterwards.
        const IVec2 own = stage.view.size;
        beside.set_position(at + Vec3(3.4f, 1.3f, -1.2f));
        beside.look_at(at + Vec3(0, 0.85f, -0.1f));
        beside.fov = 42;
        beside.make_current();
        stage.view.size = size;
        stage.renderer.draw(stage.view);
        Image picture = stage.renderer.read_back(stage.view);
        stage.view.size = own;
        rig.camera->make_current();
        return picture;
    }
};

struct Play {
    OwnCatch& own;
    Sheet& eye;
    // Null when no side view is wanted.
    Sheet* side;
    void shot() {
        eye.add();
        if (side) side->add(own.watch(side->size));
    }
    // The times are seconds after begin() has returned and must ascend. Only the difference is
    // waited for: {0, 0.2, 0.35} makes 0, 12 and 9 steps, and the first picture shows the state as
    // begin() left it.
    void row(auto&& begin, std::initializer_list<double> times) {
        begin();
        double now = 0;
        for (const double time : times) {
            own.wait(time - now);
            now = time;
            shot();
        }
        eye.end_row();
        if (side) side->end_row();
    }
};

}  // namespace

SCENE(own_catch) {
    OwnCatch own(stage);
    Catching& rig = own.rig;
    for (const auto& [name, size] :
         {std::pair("wide", IVec2(400, 225)), {"phone", IVec2(400, 180)}, {"old", IVec2(320, 240)}}) {
        const bool wide = size.y == 225;
        stage.view.size = size;
        Sheet eye{stage, size}, side{stage, {300, 225}};
        Play play{own, eye, wide ? &side : nullptr};
        // Gives back a function, so that the rig is restarted when the row begins and not when its
        // arguments are made. The glove aims at the given point and the ball 0.08 higher: (0, 0.8)
        // sends it towards y = 0.88.
        const auto pitch = [&](const Vec2& to) {
            return [&own, &rig, to] {
                own.start();
                rig.aim = {to.x, to.y};
                own.pitch({to.x, to.y + 0.08, 0});
            };
        };
        for (const Vec2 to : {Vec2(0, 0.8f), Vec2(0.45f, 0.85f), Vec2(-0.45f, 0.85f), Vec2(0, 1.3f), Vec2(0.1f, 0.4f)})
            play.row(pitch(to), {0, 0.2, 0.35, 0.43, 0.5, 0.7});
        play.row([&] {
            own.start();
            rig.block_pressed = true;
            own.pitch({0.1, 0.25, 0});
        }, {0.2, 0.4, 0.5, 0.6, 0.8, 1.0});
        // Held through the whole row above, and cleared before the rig has to get up and go after
        // the ball.
        rig.block_pressed = false;
        play.row([&] {  // a step towards it, and down
            rig.standing = true;
            // No start() here: the ball lies where the block left it. recover() is tried before
            // each step forward until it succeeds or the ball counts as lost.
            while (!rig.recover() && !rig.lost()) {
                rig.walk({0, 0, -3}, DT);
                own.step();
            }
        }, {0.1, 0.2, 0.3, 0.4, 0.6, 0.9});
        play.row([&] {
            pitch({0, 0.8f})();
            // Long enough for the pitch to arrive, at about 0.44 s, before the throw is begun. The
            // next row releases this same throw, 0.7 s after its beginning.
            own.wait(0.6);
            rig.begin_throw(SECOND);
        }, {0.1, 0.2, 0.3, 0.45, 0.6, 0.7});
        play.row([&] { rig.release_throw(); }, {0.1, 0.2, 0.3, 0.4, 0.6, 1.0});
        // A bunt to the right: out to it, down, up with it.
        const auto walk_to = [&](const Vec3& to, double seconds) {
            for (int i = 0; i < int(seconds / DT); ++i) {
                const Vec3 way = to - rig.body->world_position();
                // Full speed of 4 from 1 m away, then in proportion: 2 at half a metre, so he
                // slows down instead of overrunning the point. Height is left out of the way.
                rig.walk(limit_length(Vec3(way.x, 0, way.z) * 4.0f, 4.0f), DT);
                own.step();
            }
        };
        own.start();
        rig.enter_phase(Catching::Phase::loose);
        rig.standing = true;
        own.ball.launch({0.4, 0.6, -0.4}, {0.7, 0.8, -1.6});
        for (int i = 0; i < 12; ++i) {
            const Vec3 at = own.ball.world_position(), way = at - rig.body->world_position();
            // Turns the eye to the ball: straight ahead along -z gives 0, and a ball equally far
            // ahead and to the right gives -45 degrees.
            rig.view = {-std::atan2(way.x, -way.z), -0.4f};
            if (rig.loose_ball_gap() < 1 && rig.phase == Catching::Phase::loose) rig.recover();
            // The target is fixed for 0.15 s and taken afresh from the rolling ball on the next
            // turn. Once the phase is no longer loose, time just passes.
            if (rig.phase == Catching::Phase::loose) walk_to(at, 0.15);
            else own.wait(0.15);
            play.shot();
            // Six pictures to a row, like the rows that Play makes.
            if (i == 5) eye.end_row(), side.end_row();
        }
        eye.end_row(), side.end_row();
        // Home again, a throw comes in, the tag.
        own.start();
        rig.enter_phase(Catching::Phase::loose);
        rig.standing = true;
        own.wait(0.5);
        rig.coming = Vec3(0.2f, 1.2f, 0.7f);
        own.ball.launch({9, 1.6, -14}, {-9.4, 3.2, 15.4});
        for (int i = 0; i < 12; ++i) {
            own.wait(0.1);
            // This is 1.0 s after the launch. Without drag the ball needs 14.7 / 15.4, about 0.95
            // s, to come level with the awaited point in z.
            if (i == 9) rig.receive();
            play.shot();
            if (i == 5) eye.end_row(), side.end_row();
        }
        eye.end_row(), side.end_row();
        rig.home_tag.set_input({-0.3f, 0.8f}, true);
        rig.home_tag.command(rig.body->world_position(), {0, 0, -1}, {1, 0, 0});
        rig.view.y = -0.6f;
        play.row([] {}, {0.1, 0.2, 0.3, 0.5, 0.7, 0.9});
        eye.save(name);
        if (wide) side.save("side");
    }
}

// Plays of whole matches, as he sees them and from beside him: the first of each kind, from any seed on. Or
// PLAY="8 19.5 26 20": seed, from, to, steps between two pictures.
SCENE(own_catch_match) {
    constexpr int MATCHES = 12;  // that are searched
    build_park(stage);
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    Catching& rig = match.stage.catching;
    Camera& beside = stage.view.make<Camera>("Beside");
    beside.fov = 46;
    std::unique_ptr<ScriptedPlayer> player;
    const auto start = [&](int seed) {
        // The match's own stepping is switched off, so only the step function below moves it.
        // Match and player both get the seed, because film() relies on a second run going the same
        // way as the search.
        match.seed = seed;
        match.start_match("C");
        match.set_physics_steps(false);
        match.set_frame_steps(false);
        player = std::make_unique<ScriptedPlayer>(match, seed, ScriptedPlayer::Skill{});
    };
    const auto step = [&] {
        player->step(DT);
        match.advance(DT);
    };
    // Plays from the very beginning, since a match can't be entered midway, and takes pictures
    // only from the wanted age on. The counter runs over steps, not pictures, and apart has to be
    // at least 1 as it is a divisor.
    const auto film = [&](const std::string& name, int seed, double from, double to, int apart) {
        Sheet eye{.stage = stage, .size = {400, 225}, .columns = 8}, outside = eye;
        start(seed);
        for (int taken = 0; match.age < to; ++taken) {
            step();
            if (match.age < from || taken % apart != 0) continue;
            stage.tree.frame(DT);
            eye.add();
            const Vec3 at = rig.body->world_position();
            beside.set_position(at + Vec3(3.2f, 1.5f, -1.6f));
            beside.look_at(at + Vec3(0, 0.9f, 0));
            beside.make_current();
            outside.add();
            rig.camera->make_current();
        }
        eye.save(name + "_eye");
        outside.save(name + "_outside");
    };
    if (const char* wanted = std::getenv("PLAY")) {
        int seed = 1, apart = 6;
        double from = 0, to = 1;
        // Fields that are left out keep the values above.
        std::sscanf(wanted, "%d %lf %lf %d", &seed, &from, &to, &apart);
        return film("asked", seed, from, to, apart);
    }
    const auto catches = [&] { return match.mode == UserMode::catching && match.phase == MatchPhase::live; };
    const auto caught = [&] { return catches() && match.batted() && match.field->holds(match.user_position); };
    struct Moment {
        const char* name;
        std::function<bool()> comes;
        double before, after;    // s about it
        int apart;               // steps between two pictures
    };
    const Moment moments[] = {
        {"steal", [&] { return catches() && !match.batted() && rig.snap.released; }, 3, 3.5, 20},
        {"thrown_home", [&] { return caught() && match.field->play.throw_count > 0; }, 5, 5, 30}};
    for (const Moment& moment : moments) {
        bool comes = false;
        int seed = 0;
        // The seed is raised before each start, so after the loop it still names the match in
        // which the moment came. Seeds 1 to 12 are tried, each to the end of its match.
        while (!comes && seed < MATCHES) {
            start(++seed);
            while (!comes && match.phase != MatchPhase::finished) {
                step();
                comes = moment.comes();
            }
        }
        if (comes) std::printf("%s: seed %d at %.2f\n", moment.name, seed, match.age);
        else std::printf("%s: not in %d matches\n", moment.name, MATCHES);
        std::fflush(stdout);
        // The ages are worked out before film() restarts the match and with it the clock. A steal
        // found at 20 s is filmed from 17 to 23.5.
        if (comes) film(moment.name, seed, match.age - moment.before, match.age + moment.after, moment.apart);
    }
}
