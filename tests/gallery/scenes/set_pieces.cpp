// A practised play as the user's own eye sees it, and from beside home plate: SITUATION="home_escape 0.7 2.4 4 400",
// the seconds of the match clock, steps between two pictures, their width.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/match/scripted_player.h"
#include "scripts/match/user_role.h"
#include "support/bare_match.h"

using namespace gallery;

// Plays one practised situation with a scripted player and takes pictures between two times of the
// match clock. Each chosen step is drawn through the user's camera and, for situations whose name
// begins with home_, once more from a fixed camera beside the plate. Both sheets thus show the
// same moments.
static constexpr double DT = 1.0 / 60;

SCENE(set_pieces) {
    build_park(stage);
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    const char* wanted = std::getenv("SITUATION");
    char id[24] = "home_escape";
    double from = 0.7, to = 2.4;
    int apart = 6, width = 400, idle = 0;
    // What is left out keeps its default, and reading stops at the first value that does not fit.
    // The width 23 leaves room for the closing zero in id. A sixth number sets the player's
    // idleness.
    if (wanted) std::sscanf(wanted, "%23s %lf %lf %d %d %d", id, &from, &to, &apart, &width, &idle);

    Sheet eye{.stage = stage, .size = {width, 225}, .columns = 6}, outside = eye;
    Camera& beside = stage.view.make<Camera>("Beside");
    beside.fov = 40;
    beside.set_position({-2.6f, 1.5f, 2.6f});
    beside.look_at({-0.3f, 0.5f, -0.3f});
    match.seed = 1;
    match.start_situation(id);
    match.set_physics_steps(false);
    ScriptedPlayer player(match, 1, {.idleness = double(idle)});
    const bool at_home = std::string_view(id).starts_with("home_");
    for (int step = 0; match.age < to && match.active; ++step) {
        player.step(DT);
        match.advance(DT);
        // Skipped steps are still played. They count from the start of the situation, not from
        // from; 6 apart means ten pictures a second.
        if (match.age < from || step % apart != 0) continue;
        stage.tree.frame(DT);
        eye.add();
        if (!at_home) continue;
        Camera* const own = match.role()->camera();
        beside.make_current();
        outside.add();
        // Given back at once, or the next picture for the eye sheet would come from beside the
        // plate.
        own->make_current();
    }
    eye.save(std::string(id) + "_eye");
    if (at_home) outside.save(std::string(id) + "_outside");
}
