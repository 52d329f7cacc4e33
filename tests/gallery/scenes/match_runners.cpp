// The computer's runners at their bags, seen from the side: over first and back, a stop, a slide and the getting up, a
// bag rounded, two who share one.
#include "gallery/strip.h"
#include "scripts/ball/bags.h"
#include "scripts/defence/match_runner.h"

using namespace gallery;

// One batter runs through nearly all the rows: for each he is put back on a bag, given his orders
// and moved by hand until he is near enough for the first picture.
SCENE(match_runners) {
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#a5683f"), {0, 0, 0});
    for (int base = 1; base <= 3; ++base) {
        // The bag is 0.098 high and is raised by half of that, so it lies on the ground.
        stage
            .put(shapes::box({0.46f, 0.098f, 0.46f}), Color::hex("#f4f1e6"),
                 Vec3(BAGS[size_t(base)]) + Vec3(0, 0.049f, 0))
            .set_rotation({0, PI / 4, 0});
    }
    stage.view.samples = 2;
    Sheet sheet{stage, {240, 190}, 10};
    Camera& beside = stage.view.make<Camera>("Beside");
    beside.make_current();
    beside.fov = 36;

    const auto watch = [&](int base, const Vec3& from) {
        beside.set_position(Vec3(BAGS[size_t(base)]) + from);
        beside.look_at(Vec3(BAGS[size_t(base)]) + Vec3(0, 0.75f, 0));
    };
    // From `from` s before he is at the bag, so many pictures, `every` s.
    const auto shoot = [&](std::vector<MatchRunner*> runners, double near, double every, int pictures, auto&& each) {
        // The extra order goes to a runner only in a step where his advance returns true.
        const auto step = [&] {
            for (MatchRunner* runner : runners) {
                if (runner->advance(1.0 / 60)) each(*runner);
            }
        };
        // Waits until no more than `near` is left to the bag, for 600 steps (10 s) at most. The
        // rows that pass 100 want no wait: they go on from where he is.
        for (int i = 0; i < 600 && runners[0]->bag_distance - runners[0]->travelled > near; ++i) step();
        for (int picture = 0; picture < pictures; ++picture) {
            sheet.add();
            // Rounded to whole steps: 0.08 s is 4.8 steps and becomes 5.
            for (int i = 0; i < int(every * 60 + 0.5); ++i) step();
        }
    };
    const auto nothing = [](MatchRunner&) {};
    const auto runner = [&](int base) -> MatchRunner& {
        MatchRunner& made = stage.view.make<MatchRunner>("Runner");
        made.stand_on(base);
        return made;
    };

    MatchRunner& batter = runner(4);
    batter.accel = 7.2;
    batter.run_to(1, false);
    watch(1, {2.7f, 1.1f, 2.7f});
    shoot({&batter}, 1.2, 0.05, 10, nothing);
    shoot({&batter}, 100, 0.25, 20, nothing);

    watch(2, {-2.7f, 1.1f, 2.7f});
    for (const bool threat : {false, true}) {
        batter.stand_on(1);
        batter.run_to(2, true);
        batter.threatened = threat;
        // Under threat the pictures begin farther from the bag, 4.4 instead of 2, and the 20 that
        // follow are for that case alone.
        shoot({&batter}, threat ? 4.4 : 2, 0.1, 10, nothing);
        shoot({&batter}, 100, 0.2, threat ? 20 : 0, nothing);
    }
    batter.threatened = false;
    batter.stand_on(1);
    batter.run_to(2, true);
    batter.rounds = true;
    // He is sent on to third only when he reports from second; ordered at the start, he would have
    // no second base to round.
    shoot({&batter}, 2.5, 0.08, 10, [](MatchRunner& who) {
        if (who.bag() == 2) who.run_to(3, true);
    });

    MatchRunner& leader = runner(2);
    batter.stand_on(1);
    batter.run_to(2, true);
    batter.shares = true;
    // Four seconds for him to reach the bag where the leader already stands, before the first
    // picture.
    for (int i = 0; i < 240; ++i) batter.advance(1.0 / 60);
    for (int picture = 0; picture < 10; ++picture) {
        sheet.add();
        for (int i = 0; i < 7; ++i) batter.advance(1.0 / 60, INFINITY, {0.42f, 0, -0.42f});
    }
    leader.visible = false;

    // Out at first: he turns away to his dugout.
    batter.begin(0, {-0.9f, 0, 0});
    batter.run_to(1, false);
    watch(1, {9, 3.5f, 9});
    // No pictures: this only brings him to within 1.2 of first, where he is told to leave.
    shoot({&batter}, 1.2, 0, 0, nothing);
    batter.leave({23, 0, 10});
    shoot({&batter}, 100, 0.3, 10, nothing);
    sheet.save();
}
