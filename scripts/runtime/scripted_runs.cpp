/*
 * Chooses an unattended run by the command line and carries it out as a coroutine on the finished
 * park. A capture arranges the stadium for one shot after another, lets it settle and saves the
 * window through Pictures; the smoke run compares measures and counts with what they should be.
 * Both quit the application, with 1 for a failure. The shots share one walker, so each has to undo
 * what the one before left behind, mostly by goto_view(0).
 */
#include "scripts/runtime/scripted_runs.h"

#include <array>

#include "engine/app/application.h"
#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/hud.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

namespace scripted_runs {

namespace {

// The name serves as the picture's file name and in the log; arrange runs just before the picture
// is taken, not when the list is made.
struct Shot {
    const char* name;
    std::function<void(Stadium&)> arrange;
};

void stand(Stadium& stadium, const Vec3& place, const Vec3& target) {
    // Brings back the walker's own camera, body and physics after a shot from outside or from the
    // stands; set_view then replaces the place it chose.
    stadium.goto_view(0);
    stadium.walker->set_view(place, target);
}

void look_down(Stadium& stadium, double pitch) {
    stadium.goto_view(0);
    stadium.walker->set_pitch(pitch);
}

// The body from outside, halted at a moment of a clip.
void freeze(Stadium& stadium, const char* clip, double time) {
    Player& walker = *stadium.walker;
    // The walker's own steps would move the pose on. The animation is active just long enough to
    // take the clip to its moment, and switched off it stays there. capture turns the frame steps
    // on again for the next shot.
    walker.set_frame_steps(false);
    AnimationPlayer& animation = *walker.avatar_animation();
    animation.set_active(true);
    animation.set_manual(true);
    animation.play(clip);
    animation.seek(time);
    animation.set_active(false);
}

std::vector<Shot> park_shots() {
    constexpr float BASE = BAG_OFFSET, FLOOR = 0.08f;
    // Both helpers take their arguments by value, as the shots are called after this function has
    // returned.
    const auto view = [](int index) { return [index](Stadium& stadium) { stadium.goto_view(index); }; };
    const auto from = [](Vec3 place, Vec3 target) {
        return [place, target](Stadium& stadium) { stand(stadium, place, target); };
    };
    return {{"overview", view(3)},
            {"shortstop", view(0)},
            {"home", view(1)},
            {"outfield", view(2)},
            {"first_base", from({23.5f, FLOOR, -BASE}, {0, 0.4f, -BASE})},
            {"third_base", from({-23.5f, FLOOR, -BASE}, {0, 0.4f, -BASE})},
            {"base_detail", from({20.1f, FLOOR, -18.8f}, {19.397f, 0.04f, -19.397f})},
            {"grass_detail", from({0, FLOOR, -11}, {0, 0, -13})},
            {"home_detail", from({0, FLOOR, 2}, {0, 0, -0.6f})},
            {"fence_detail",
             [](Stadium& stadium) { stand(stadium, stadium.at_edge(25, -6, FLOOR), stadium.at_edge(37, 0, 6)); }}};
}

std::vector<Shot> character_shots() {
    const auto whole = [](Stadium& stadium) {
        // View 4 shows the body where it stands, so view 0 first puts it at a known place.
        stadium.goto_view(0);
        stadium.goto_view(4);
    };
    return {{"player_full", whole},
            {"player_lookdown", [](Stadium& stadium) { look_down(stadium, -1.1); }},
            {"player_firstperson", [](Stadium& stadium) { stadium.goto_view(0); }},
            {"player_face", [whole](Stadium& stadium) {
                 Player& walker = *stadium.walker;
                 whole(stadium);
                 walker.stand(Player::Stance::upright);
                 // One second, stepped by hand: the few frames that capture waits would show him
                 // half risen. The camera is set after that, from where he then stands.
                 for (int i = 0; i < 60; ++i) walker.frame_step(1.0 / 60);  // up from the crouch
                 stadium.character_camera->set_position(walker.to_world({0.38f, 1.73f, -1}));
                 stadium.character_camera->look_at(walker.world_position() + Vec3(0, 1.64f, 0));
             }}};
}

std::vector<Shot> motion_shots() {
    std::vector<Shot> shots;
    const auto clip_of = [](CatchKind kind) { return catch_facts(kind).clip; };
    const std::tuple<const char*, const char*, double> moments[] = {
        {"walk_a", "Walk", 0.17},        {"walk_b", "Walk", 0.7}, {"run_a", "Run", 0.12},
        {"run_b", "Run", 0.38},          {"catch", clip_of(CatchKind::plain), 0.8},
        {"catch_low", clip_of(CatchKind::low), 0.8},  {"catch_jump", clip_of(CatchKind::jump), 0.9}};
    for (const auto& [name, clip, time] : moments) {
        shots.push_back({name, [clip, time](Stadium& stadium) {
                             stadium.goto_view(0);
                             stadium.goto_view(4);
                             freeze(stadium, clip, time);
                         }});
    }
    return shots;
}

std::vector<Shot> catch_eye_shots() {
    std::vector<Shot> shots;
    constexpr std::pair<const char*, CatchKind> kinds[] = {
        {"catch_eye", CatchKind::plain}, {"low_eye", CatchKind::low}, {"jump_eye", CatchKind::jump}};
    for (const auto& [name, kind] : kinds) {
        shots.push_back({name, [kind](Stadium& stadium) {
                             look_down(stadium, -0.8);
                             Player& walker = *stadium.walker;
                             // Without physics he stays where he is while the catch is stepped for
                             // 0.8 seconds. The camera then gets a second of its own to come to
                             // rest, and stopping the frame steps holds the catch while capture
                             // waits. The next shot's goto_view(0) brings physics back.
                             walker.set_physics_steps(false);
                             walker.play_catch(kind);
                             for (double t = 0; t < 0.8; t += 1.0 / 60) walker.frame_step(1.0 / 60);
                             for (int i = 0; i < 60; ++i) walker.update_camera(1.0 / 60);
                             walker.set_frame_steps(false);
                         }});
    }
    return shots;
}

// The first switch that fits wins, in this order. With none of them the park's pictures come first
// and the fielder's after them.
std::vector<Shot> chosen_shots() {
    if (command_line().has("--capture-catch-eye")) return catch_eye_shots();
    if (command_line().has("--capture-motion")) return motion_shots();
    std::vector<Shot> shots = character_shots();
    if (command_line().has("--capture-character")) return shots;
    std::vector<Shot> park = park_shots();
    park.insert(park.end(), shots.begin(), shots.end());
    return park;
}

// The folder is taken by value, since the coroutine lives on over many frames after the call.
Task<void> capture(Stadium& stadium, std::filesystem::path folder) {
    Pictures pictures(folder);
    View& window = Application::current()->view();
    if (!command_line().has("--capture-ui")) stadium.hud->set_visible(false);
    for (const Shot& shot : chosen_shots()) {
        // A frozen clip or a catch of the shot before leaves these off.
        stadium.walker->set_frame_steps(true);
        shot.arrange(stadium);
        window.draws_3d = false;  // until the body has settled
        co_await stadium.tree()->wait_frames(7);
        window.draws_3d = true;
        // One frame with the park in it, and then the next that is really drawn, so that the
        // picture does not show the shot before.
        co_await stadium.tree()->wait_frames(1);
        co_await stadium.tree()->next_drawn();
        // The number is the Error of the save. A picture that fails does not end the run; it shows
        // in the exit code.
        log_info(format("CAPTURE %s %d", shot.name, int(pictures.save(shot.name))));
    }
    log_info(format("CAPTURE_DONE seats=%d crowd=%d", stadium.seat_count, stadium.crowd_count));
    device().quit(pictures.exit_code());
}

Task<void> smoke(Stadium& stadium) {
    // Twelve ticks let the fielder settle. Whether he stands on the floor is printed at the end
    // but decides nothing.
    co_await stadium.tree()->wait_ticks(12);
    const auto near = [](double value, double wanted, double by) { return std::abs(value - wanted) <= by; };
    // The base path is 90 feet, 27.432 metres: 27.4325 passes, 27.434 does not. The 6 has to grow
    // with every check added.
    const std::array<std::pair<const char*, bool>, 6> checks{
        {{"base path", near(glm::distance(BAGS[1], BAGS[2]), 27.432, 0.001)},
         {"centre field", near(stadium.wall_radius(0), 122, 0.01)},
         {"foul lines", near(stadium.wall_radius(45), 100, 0.01)},
         {"seats", stadium.seat_count > 5000},
         {"crowd", stadium.crowd_count > 100},
         {"the fielder's eye", stadium.walker->camera() != nullptr}}};
    int failed = 0;
    // Goes through all of them, so that one run names everything that fails.
    for (const auto& [name, holds] : checks) {
        if (holds) continue;
        log_error(std::string("smoke test: ") + name);
        ++failed;
    }
    if (failed == 0) {
        log_info(format("STADIUM_SMOKE_OK seats=%d crowd=%d static_triangles=%d player_floor=%s", stadium.seat_count,
                        stadium.crowd_count, stadium.static_triangles, stadium.walker->on_floor() ? "true" : "false"));
    }
    device().quit(failed ? 1 : 0);
}

}  // namespace

// The argument has been moved away when the body runs, which is why it uses _folder.
Pictures::Pictures(std::filesystem::path folder) : _folder(std::move(folder)) {
    files::make_folders(_folder);
    if (Renderer* renderer = Application::current()->renderer()) renderer->set_live(false);  // each shows all there is
}

Error Pictures::save(const std::string& name) {
    const std::filesystem::path path = _folder / files::path_of(name + ".png");
    const Error saved = Application::current()->screenshot().save_png(path);
    if (saved != Error::ok) {
        ++_lost;
        log_error("cannot save the picture " + path.string());
    }
    return saved;
}

// A beginning is enough for most of these, so --demo-seed=5 alone also keeps the lobby shut,
// though run starts nothing for it.
bool wanted() {
    const CommandLine& line = command_line();
    for (const std::string& argument : line.game) {
        if (argument.starts_with("--capture-dir=") || argument.starts_with("--fungo-") ||
            argument.starts_with("--demo") || argument.starts_with("--match=") || argument == "--smoke" ||
            argument == "--catch-probe") {
            return true;
        }
    }
    return line.engine_has("--script");
}

Task<void> run(Stadium& stadium) {
    // All after the first equals sign: "--match=SS" gives "SS".
    const auto value = [](const std::string& argument) { return argument.substr(argument.find('=') + 1); };
    // Their order on the command line decides, not the order of the cases here.
    for (const std::string& argument : command_line().game) {  // the first of these
        if (argument == "--catch-probe") {
            co_await catch_probe(stadium);
            co_return;
        }
        if (argument.starts_with("--fungo-test=")) {
            // Text that is no number counts as 0.
            co_await fungo_test(stadium, std::atoi(value(argument).c_str()));
            co_return;
        }
        if (argument.starts_with("--match=")) {
            co_await match(stadium, value(argument));
            co_return;
        }
        if (argument.starts_with("--demo-capture=")) {
            co_await demo_capture(stadium, files::path_of(value(argument)));
            co_return;
        }
    }
    const std::string folder = command_line().value("--capture-dir");
    // Smoke goes before a capture folder. With neither, as for --script alone, this ends and the
    // game goes on.
    if (command_line().has("--smoke")) {
        co_await smoke(stadium);
    } else if (!folder.empty()) {
        co_await capture(stadium, files::path_of(folder));
    }
}

}  // namespace scripted_runs
