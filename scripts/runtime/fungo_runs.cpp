// The unattended runs of fungo practice.
#include <algorithm>
#include <map>
#include <set>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/visual/view.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fungo_coach.h"
#include "scripts/fielding/hud.h"
#include "scripts/runtime/scripted_runs.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

namespace scripted_runs {

static constexpr Vec3 SHORTSTOP{-18, 0.08f, -32}, HOME{0, 1.6f, 0};

static std::string tuple(const Vec3& v) { return format("(%.2f,%.2f,%.2f)", v.x, v.y, v.z); }

// Measured over the ground; height is left out.
static float away_from_shortstop(const Player& walker) {
    const Vec3 off = walker.world_position() - SHORTSTOP;
    return glm::length(Vec2(off.x, off.z));
}

// The switch's value, or the fallback, cut at the commas. An empty text gives an empty list.
static std::vector<std::string> list(std::string_view game_switch, const char* fallback = "") {
    const std::string text = command_line().value(game_switch, fallback);
    return text.empty() ? std::vector<std::string>() : split(text, ",");
}

// Text that is no number becomes 0, which matches no play, since plays are counted from 1.
static std::set<int> numbers(std::string_view game_switch) {
    std::set<int> found;
    for (const std::string& text : list(game_switch)) found.insert(std::atoi(text.c_str()));
    return found;
}

static void play_alone(Stadium& stadium) {
    stadium.make<FielderAi>("Autopilot").setup(*stadium.walker, *stadium.fungo);
    stadium.fungo->auto_throw = true;
}

// Plays until count balls have been judged, logs each one and then the totals, and quits with 0.
// The fixed seed makes the random draws start from the same point in every run.
Task<void> fungo_test(Stadium& stadium, int count) {
    Fungo& fungo = *stadium.fungo;
    Player& walker = *stadium.walker;
    play_alone(stadium);
    fungo.rng.reseed(99);
    fungo.scripted = list("--fungo-plan");
    int balls = 0;
    std::map<std::string, int> outcomes, kinds;
    // The handler writes to this coroutine's own variables, which stay alive while it waits in the
    // loop below. It is connected before start(), so that no judgement is missed.
    fungo.judged.connect(stadium, [&](const std::string& outcome, const std::string&) {
        // More balls may be judged before the loop below wakes up; they must not change the
        // totals.
        if (balls >= count) return;
        ++outcomes[outcome];
        ++kinds[fungo.current + ":" + outcome];
        log_info(format("FUNGO_BALL %d type=%s result=%s press=%s lead=%.2f nearest=%.2f pos=%s", ++balls,
                        fungo.current.c_str(), outcome.c_str(), catch_facts(fungo.press_kind).clip, fungo.press_lead,
                        fungo.nearest, tuple(walker.world_position()).c_str()));
    });
    fungo.start();
    while (balls < count) co_await stadium.tree()->next_tick();
    // The maps are sorted by name, so the summary lists its entries in the same order from run to
    // run.
    const auto shown = [](const std::map<std::string, int>& counts) {
        std::vector<std::string> parts;
        for (const auto& [name, number] : counts) parts.push_back(format("%s: %d", name.c_str(), number));
        return "{" + join(parts, ", ") + "}";
    };
    log_info("FUNGO_SUMMARY " + shown(outcomes) + " " + shown(kinds));
    device().quit(0);
}

Task<void> catch_probe(Stadium& stadium) {
    Tree& tree = *stadium.tree();
    FungoCoach& coach = *stadium.fungo->coach;
    std::string line = "PROBE_SWING";
    const auto sample = [](double time, const Vec3& at) { return format(" t%.2f", time) + tuple(at); };
    // The swing is sampled at every drawn frame, so the number of samples depends on the frame
    // rate.
    coach.swing();
    while (coach.swinging) {
        co_await tree.next_frame();
        line += sample(coach.swing_time, coach.barrel_point());
    }
    log_info(line);

    Player& walker = *stadium.walker;
    for (const CatchFacts& kind : all_catches()) {
        // Each catch starts from the same place and view, with 20 ticks to settle, so that the
        // lines can be compared.
        walker.set_view(SHORTSTOP, HOME);
        co_await tree.wait_ticks(20);
        // With no predicted ball the catch has nothing to reach for, which is what target=none in
        // the line says.
        walker.clear_ball_prediction();
        walker.play_catch(kind.kind);
        line = format("PROBE %s target=none :", kind.clip);
        while (walker.catching()) {
            co_await tree.next_tick();
            // Time is turned into sixtieths of a second and every third one is kept, a sample each
            // 0.05 s: 0.10 s gives 6 and is logged, 0.117 s gives 7 and is skipped.
            if (std::lround(walker.catching().time * 60) % 3 != 0) continue;
            // Taken relative to the walker, so where he stands does not matter.
            line += sample(walker.catching().time, walker.to_local(stadium.fungo->pocket_world()));
        }
        log_info(line);
    }
    walker.clear_ball_prediction();
    device().quit(0);
}

namespace {

// Pictures of one play after the other, each at its telling moments.
struct Demo {
    Stadium& stadium;
    Pictures pictures;
    bool third = false;     // the present play is seen from outside
    // Filled by the handlers in demo_capture and emptied by play() before each ball. Empty means
    // that it has not been decided yet, and the loops below wait on that.
    std::string outcome, relay;

    // These three are read from stadium, so it must stay declared before them.
    Fungo& fungo = *stadium.fungo;
    Player& walker = *stadium.walker;
    Camera& camera = *stadium.character_camera;

    // One frame, the camera beside the fielder kept up with him.
    Task<void> frame() {
        co_await stadium.tree()->next_frame();
        if (third) follow(0.2f);
    }
    Task<void> frames(int count) {
        for (int i = 0; i < count; ++i) co_await frame();
    }

    // Share is the part of the remaining way that the camera covers in this call: 1 jumps there at
    // once, while 0.2 leaves about a third of the distance after five frames.
    void follow(float share) {
        const Vec3 place = walker.world_position();
        // The direction to home plate along the ground. A fielder standing on the origin has none,
        // so a fixed one stands in.
        const Vec3 home = normalized_or({-place.x, 0, -place.z}, {0, 0, 1}), side = glm::cross(home, Vec3(0, 1, 0));
        const Vec3 wanted = place + home * 1.6f + side * 3.4f + Vec3(0, 1.25f, 0);
        camera.set_position(lerp(camera.position(), wanted, share));
        Vec3 target = place + Vec3(0, 0.95f, 0);
        const Vec3 ball = fungo.ball->world_position();
        // A live ball within 9 m draws the aim three tenths of the way towards itself, which keeps
        // the fielder in the picture too.
        if (fungo.ball->live && glm::distance(ball, place) < 9) target = lerp(target, ball, 0.3);
        camera.look_at(target);
    }

    // Looks over the fielder's shoulder: 2.6 m behind him on the line to the first baseman, with
    // the aim 62 percent of the way there.
    void look_to_first() {
        const Vec3 place = walker.world_position(), base = fungo.first_baseman->world_position();
        const Vec3 way = normalized_or({base.x - place.x, 0, base.z - place.z}, {1, 0, 0}),
                   side = glm::cross(way, Vec3(0, 1, 0));
        camera.set_position(place - way * 2.6f + side * 1.1f + Vec3(0, 1.9f, 0));
        camera.look_at(lerp(place, base, 0.62) + Vec3(0, 1, 0));
    }

    Task<void> save(std::string label) {
        Application& application = *Application::current();
        if (command_line().has("--fast-capture")) {
            // In a fast capture the 3D picture is drawn only for the shots. It is switched on,
            // drawn twice on the spot without waiting for a frame of the game, and switched off
            // again.
            application.view().draws_3d = true;
            stadium.hud->request_redraw();
            for (int i = 0; i < 2; ++i) application.draw_now();
            application.view().draws_3d = false;  // until the next picture
        } else {
            // Waits for a drawn frame, so that the picture shows the present state.
            co_await stadium.tree()->next_drawn();
        }
        // A picture that could not be saved gets no line in the log; the play goes on regardless.
        if (pictures.save(label) != Error::ok) co_return;
        const Baseball& ball = *fungo.ball;
        const Vec3 at = ball.world_position();
        const Camera* eye = View::of(stadium)->camera();
        const auto* mesh = ball.find_first<MeshInstance>();
        const Vec2 screen = eye ? eye->to_screen(at) : Vec2(0.0f);
        log_info(format("DEMO_FRAME %s ball=%s visible=%s mesh=%s behind=%s screen=(%.0f,%.0f) dist=%.1f",
                        label.c_str(), tuple(at).c_str(), ball.visible ? "true" : "false",
                        mesh && mesh->visible ? "true" : "false", eye && eye->is_behind(at) ? "true" : "false",
                        screen.x, screen.y, eye ? glm::distance(eye->world_position(), at) : 0));
    }

    Task<void> coach_shot(std::string number) {
        camera.set_position({-2.4f, 1.25f, -5.2f});
        camera.look_at({0.6f, 0.95f, -0.3f});
        camera.make_current();
        // The outside view is put aside for the moment, since frame() would otherwise pull the
        // camera away from the coach.
        const bool follows = std::exchange(third, false);
        while (!fungo.coach->contact_sent || !fungo.coach->swinging) co_await frame();
        co_await save(number + "_coach_swing");
        co_await frames(5);
        co_await save(number + "_coach_follow");
        // With the outside view back on, frame() glides the same camera to the fielder again.
        // Without it, the fielder's own camera has to be made current.
        third = follows;
        if (!third) walker.camera()->make_current();
    }

    Task<void> play(int number, std::string kind, bool with_coach) {
        // The number has two digits, so that files sort in order of play: the third ball, a fly,
        // gives 03_fly.
        const std::string count = format("%02d", number), name = count + "_" + kind;
        outcome.clear();
        relay.clear();
        if (third) {
            stadium.goto_view(4);
            // Switched on after the change of view, so that he goes on playing while he is seen
            // from outside.
            walker.set_physics_steps(true);
            follow(1);
        }
        // Small drifts are left alone; only a fielder more than 2.5 m off is put back.
        if (away_from_shortstop(walker) > 2.5f) walker.set_view(SHORTSTOP, HOME);
        while (fungo.phase == Fungo::Phase::wait && fungo.phase_time > 0.35) co_await frame();
        if (!third) co_await save(name + "_0ready");
        if (with_coach) co_await coach_shot(count);
        while (fungo.phase != Fungo::Phase::live && outcome.empty()) co_await frame();

        // Each flag lets its picture be taken once. A ball judged early, or one without an
        // intercept, leaves out the pictures it never came to.
        bool flight = false, incoming = false;
        while (outcome.empty()) {
            // A fly is given 1.6 s before the flight picture, other kinds 0.45 s.
            if (!flight && fungo.live_time > (kind == "fly" ? 1.6 : 0.45)) {
                flight = true;
                co_await save(name + "_1flight");
            }
            if (!incoming && fungo.intercept && fungo.intercept_time < 0.4) {
                incoming = true;
                co_await save(name + "_2incoming");
            }
            co_await frame();
        }
        co_await frames(third ? 4 : 2);
        co_await save(name + "_3" + outcome);
        co_await frames(10);
        co_await save(name + "_4popup");
        co_await throw_shots(name);
        if (!third) co_return;
        // Remembered before the view changes and given back afterwards, so that he stays where the
        // play ended.
        const Vec3 place = walker.world_position();
        stadium.goto_view(0);
        walker.set_view(place, {0, 1.4f, 0});
    }

    Task<void> throw_shots(std::string name) {
        using Phase = Fungo::Phase;
        bool thrown = false, relayed = false, arrived = false;
        while (fungo.throw_goes_on() || fungo.phase == Phase::result) {
            // Not frame(), which would follow the fielder all the time: here the camera follows
            // him only until the throw is away, so that it can then stay on first base.
            co_await stadium.tree()->next_frame();
            if (third && (fungo.phase == Phase::transfer || fungo.phase == Phase::throwing)) follow(0.2f);
            // Begins 0.12 s before the release, while the ball is still in his hand.
            if (!thrown && walker.throwing() && walker.throwing().time >= walker.throwing().release - 0.12) {
                thrown = true;
                co_await save(name + "_5throw");
            }
            // A little past halfway: with an expected 1.2 s of flight, after 0.66 s.
            if (!relayed && fungo.phase == Phase::relay && fungo.relay_time > 0.55 * fungo.relay_eta) {
                relayed = true;
                if (third) look_to_first();
                co_await save(name + "_6relay");
            }
            if (!arrived && !relay.empty()) {
                arrived = true;
                co_await stadium.tree()->wait_frames(3);
                if (third) look_to_first();
                co_await save(name + "_7first_" + relay);
            }
        }
    }
};

}  // namespace

Task<void> demo_capture(Stadium& stadium, std::filesystem::path folder) {
    Fungo& fungo = *stadium.fungo;
    play_alone(stadium);
    const std::vector<std::string> plan = list("--demo-plan", "grounder,liner,fly,high_liner,grounder");
    const std::set<int> third = numbers("--demo-third"), coach = numbers("--demo-coach");
    if (const std::string seed = command_line().value("--demo-seed"); !seed.empty())
        fungo.rng.reseed(std::atoll(seed.c_str()));
    // The same list drives the balls and the loop below, so picture names match the kinds of ball.
    fungo.scripted = plan;
    Demo demo{stadium, Pictures(folder)};
    // Off from the start in a fast capture; save() switches it on for each picture.
    Application::current()->view().draws_3d = !command_line().has("--fast-capture");
    fungo.judged.connect(stadium, [&](const std::string& how, const std::string&) { demo.outcome = how; });
    fungo.relayed.connect(stadium, [&](const std::string& how, const std::string&) { demo.relay = how; });
    fungo.start();
    // Counted from 1, as in the switches for the outside view and the coach, hence the minus one
    // for the list.
    for (int number = 1; number <= int(plan.size()); ++number) {
        demo.third = third.contains(number);
        co_await demo.play(number, plan[size_t(number - 1)], coach.contains(number));
    }
    const Fungo::Stats& stats = fungo.stats;
    log_info(format("DEMO_DONE {caught: %d, total: %d, streak: %d, best: %d}", stats.caught, stats.total, stats.streak,
                    stats.best));
    // The exit code comes from the pictures, not from how the balls were played.
    device().quit(demo.pictures.exit_code());
}

}  // namespace scripted_runs
