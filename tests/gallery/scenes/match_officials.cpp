// The umpires during a match: each kind of call as it falls, half a second into the gesture.
#include <set>

#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/fungo.h"
#include "scripts/match/match_officials.h"
#include "support/bare_match.h"

using namespace gallery;

// Match and umpires are moved by hand in the same loop and by the same DT, so a gesture keeps pace
// with the play that caused it. The umpires read the match through a function whenever they need
// it, and listen ties them to what happens in it.
SCENE(match_officials) {
    constexpr double DT = 1.0 / 60;
    build_park(stage);
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    Fungo& fungo = stage.view.make<Fungo>("Fungo");
    fungo.setup(match.stage.walker);
    UmpireDirector& officials = stage.view.add(std::make_unique<UmpireDirector>());
    officials.setup(match.stage.walker, fungo,
                    [&] { return UmpireDirector::Game{.ready = true, .match = match_officials::seen(&match)}; });
    match_officials::listen(officials, match);
    officials.set_frame_steps(false);

    Sheet sheet{.stage = stage, .size = {480, 360}, .columns = 4};
    // Umpire and call together are the key: the same call by another umpire gets its own picture.
    std::set<std::pair<Umpire*, Verdict>> shown;
    match.seed = 1;
    match.start_match("");
    match.set_physics_steps(false);
    match.stage.walker.visible = false;
    while (match.phase != MatchPhase::finished && shown.size() < 12) {
        match.advance(DT);
        officials.frame_step(DT);
        for (Umpire* official : {officials.plate, officials.base, officials.second, officials.third}) {
            // The window of 0.1 s is about six steps wide, so no gesture that lasts slips through
            // between two looks.
            const bool in_gesture = official->call_kind != Verdict::none && official->call_age > 0.6 &&
                                    official->call_age < 0.7;
            if (!in_gesture || !shown.insert({official, official->call_kind}).second) continue;
            stage.tree.frame(DT);
            const Vec3 feet = official->world_position(), ahead = official->world_transform().basis[2];
            // A quarter turn from ahead on the ground: (0, 0, 1) becomes (1, 0, 0).
            const Vec3 aside(ahead.z, 0, -ahead.x);
            stage.look(feet + ahead * 4.2f + aside * 2.4f + Vec3(0, 1.7f, 0), feet + Vec3(0, 1.05f, 0), 40);
            sheet.add();
        }
    }
    sheet.save();
}
