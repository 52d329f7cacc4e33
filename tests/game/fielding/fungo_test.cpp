// Fungo practice on a bare field: where each kind of ball goes, how balls and throws are judged, what the autopilot
// makes of them.
#include <gtest/gtest.h>

#include <map>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/fielding/fungo_coach.h"
#include "support/checkout.h"
#include "support/patience.h"

using namespace engine;
using Phase = Fungo::Phase;

// Drives a Fungo session and a Player on a bare floor by direct calls, without screen or input
// events, and checks the outcomes that the session reports. Practice is built anew for each test
// and collects the judged and relayed signals in vectors, which tests read after run() or until()
// has moved the simulation on. Throwing adds the way from a catch to a released throw, and
// Assisted adds a FielderAi that helps the player. Limits are counted in ticks of DT, not in real
// time.
static constexpr double DT = 1.0 / 60;
// About 37 m from the origin, near which the balls are hit. The aiming ranges below hold for a
// fielder standing here.
static constexpr Vec3 SHORTSTOP{-18, 0, -32};

struct Practice : testing::Test {
    Tree tree;
    View* view;
    Player* fielder;
    Fungo* fungo;
    std::vector<std::string> outcomes, messages, relays;

    Practice() {
        files::set_resource_root(checkout::folder());
        view = &tree.root().make<View>("View");
        // The box is 2 high and centred at -1, so its top is the ground at height 0.
        view->make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        fielder = &view->make<Player>("Walker");
        fielder->finish_loading();
        fielder->set_view(SHORTSTOP, {0, 1.6f, 0});
        fungo = &view->make<Fungo>("FungoSession");
        fungo->setup(*fielder);
        // Connected before the first ball, so the vectors hold each outcome in order. Tests can
        // therefore wait for the next one by the size of the vector.
        fungo->judged.connect([this](const std::string& outcome, const std::string& message) {
            outcomes.push_back(outcome);
            messages.push_back(message);
        });
        fungo->relayed.connect([this](const std::string& result, const std::string&) { relays.push_back(result); });
        run(0.2);
    }
    void step() {
        tree.physics_tick(DT);
        tree.frame(DT);
    }
    // Rounds up to whole ticks: 0.42 s takes 26 of them, about 0.433 s.
    void run(double seconds) {
        for (double t = 0; t < seconds; t += DT) step();
    }
    // The condition is checked before each step, so one that already holds costs no time, and on
    // success the state is still that of the moment it came true. Returns false when the limit
    // runs out.
    template <class Holds> bool until(Holds&& holds, double limit = 20) {
        for (double t = 0; t < limit; t += DT) {
            if (holds()) return true;
            step();
        }
        return false;
    }
    // A ball of that kind has just left the bat.
    void hit(const std::string& kind) {
        fungo->stop();
        // Stopping the session does not free the arm at once, so a throw still under way is waited
        // out before he is moved.
        until([&] { return !fielder->throwing(); });
        fielder->set_view(SHORTSTOP, {0, 1.6f, 0});
        fungo->current = kind;
        // Puts the session where a finished swing would have left it, so the ball can be launched
        // without waiting for the coach.
        fungo->phase = Phase::swing;
        fungo->launch({-0.3f, 0.9f, -0.4f});
    }
    // A straight ball past the fielder, his glove side negative; the session takes it for a liner.
    void pass_by(const Vec3& from_feet, float speed = 20) {
        hit("liner");
        const Vec3 way = fielder->transform().basis * Vec3(0, 0, 1), place = fielder->to_world(from_feet);
        // The ball starts 8 m in front of the place and reaches it after 8 / speed seconds. The
        // upward part makes up for gravity on the way: at 20 m/s it is 1.96 m/s, which lifts the
        // ball 0.78 m in 0.4 s, just what the fall takes away. It therefore passes at about the
        // height asked for.
        fungo->ball->launch(DVec3(place - way * 8.0f), DVec3(way * speed + Vec3(0, 9.81f * 4 / speed, 0)));
        fungo->live_time = 0.4;
    }
};

TEST_F(Practice, EachKindOfBallGoesWhereItIsAimed) {
    // Forward runs along the ground from the point of the hit to the fielder. Side is square to
    // it, with the glove's side positive, the opposite sign to that in pass_by.
    const Vec3 forward = glm::normalize(Vec3(SHORTSTOP.x + 0.3f, 0, SHORTSTOP.z + 0.4f)),
               side = glm::cross(forward, Vec3(0, 1, 0));
    struct Range {
        double low, high;
    };
    // Where the path crosses the fielder's distance (for a sinker: where it lands): metres to his glove's side, and up.
    const std::tuple<const char*, Range, Range> kinds[] = {
        {"liner", {-0.9, 0.9}, {0.9, 1.5}},          {"high_liner", {-0.45, 0.45}, {2.25, 2.6}},
        {"dive_liner_g", {5.3, 6.0}, {0.4, 1.1}},    {"dive_liner_b", {-6.0, -5.3}, {0.4, 1.1}},
        {"dive_grounder_g", {5.8, 6.7}, {0.03, 1}},  {"dive_grounder_b", {-5.9, -5.1}, {0.03, 1}},
        {"grounder", {-2.6, 2.6}, {0.03, 1.5}},      {"sinker", {-0.35, 0.35}, {0.0, 0.2}}};
    for (const auto& [name, across, up] : kinds) {
        // Twelve balls of each kind, so that the whole spread is tested and not a single draw.
        for (int i = 0; i < 12; ++i) {
            fungo->stop();
            fungo->scripted = {name};
            fungo->start();
            // He is put back after each start, since the ball before may have moved him and the
            // ranges are measured from this spot.
            fielder->set_view(SHORTSTOP, {0, 1.6f, 0});
            ASSERT_TRUE(until([&] { return fungo->phase == Phase::live; }));
            // Distance along the line of the hit at which the path is measured. A sinker is taken
            // 6.85 m short of the fielder, where it lands.
            const float wanted = glm::dot(SHORTSTOP, forward) - (std::string_view(name) == "sinker" ? 6.85f : 0.0f);
            // Takes the recorded point nearest to that distance, with no interpolation between
            // points.
            const auto at = std::ranges::min_element(
                fungo->samples, {}, [&](const Vec3& p) { return std::abs(glm::dot(p, forward) - wanted); });
            const double aside = glm::dot(*at - SHORTSTOP, side);
            EXPECT_TRUE(aside > across.low && aside < across.high) << name << " aside " << aside;
            EXPECT_TRUE(at->y > up.low && at->y < up.high) << name << " height " << at->y;
        }
    }
}

TEST_F(Practice, MarksWhereAFlyComesDown) {
    std::optional<Vec3> marked, landed;
    bool met_him = false;
    fungo->ball->bounced.connect(*fungo, [&](const Vec3& at, double, bool) {
        // Keeps only the first bounce. The exchange returns the old value, which is empty just
        // once, and that is when it is noted whether the ball had already been judged. Later
        // bounces write the same place back.
        if (!std::exchange(landed, landed.value_or(at))) met_him = fungo->resolved;
    });
    int free = 0;
    for (int i = 0; i < 20; ++i) {
        landed.reset();
        hit("fly");
        marked = fungo->ball->marker();
        ASSERT_TRUE(marked);
        ASSERT_TRUE(until([&] { return landed.has_value(); }));
        // A ball judged before it landed may have been turned off its path by the fielder, so its
        // landing says nothing about the mark.
        if (met_him) continue;
        EXPECT_LT(std::hypot(marked->x - landed->x, marked->z - landed->z), 0.5f) << "fly " << i;
        ++free;
    }
    // Guards against a test that passes because nearly every fly was skipped.
    EXPECT_GT(free, 5);
}

TEST_F(Practice, AGlovePassedCloselyBobblesAndAnIdleOneMisses) {
    // Passes on the glove side while he does nothing, so it counts as missed and not as a bobble.
    pass_by({-1.15f, 1.4f, -0.5f});
    ASSERT_TRUE(until([&] { return !outcomes.empty(); }, 3));
    EXPECT_EQ(outcomes.back(), "missed");
    EXPECT_EQ(messages.back(), "놓쳤어요  포구 버튼을 눌러요");

    pass_by({-0.8f, 1.4f, -0.5f});
    // The prediction is cleared so that the catch goes to the point given below and not to the
    // ball. That point lies about 0.7 m from the path, near enough for a bobble but not for a
    // catch.
    fielder->clear_ball_prediction();
    fielder->play_catch(CatchKind::plain, fielder->to_world({-0.1f, 1.5f, -0.5f}));
    ASSERT_TRUE(until([&] { return outcomes.size() == 2; }, 3));
    EXPECT_EQ(outcomes.back(), "bobble") << "nearest " << fungo->nearest;

    pass_by({0, 1.2f, -0.1f});
    ASSERT_TRUE(until([&] { return outcomes.size() == 3; }, 3));
    EXPECT_EQ(outcomes.back(), "body");
    // The ball came at about 20 m/s, so a body hit has to take most of its speed.
    EXPECT_LT(glm::length(fungo->ball->velocity()), 6);

    hit("fly");
    // Replaces the fly with a ball let go at rest, 6 m up and 5 m in front of him. He does not
    // move, so it comes down untouched.
    fungo->ball->launch(DVec3(fielder->to_world({0, 6, -5})), DVec3(0, 0, 0));
    ASSERT_TRUE(until([&] { return outcomes.size() == 4; }, 8));
    EXPECT_EQ(outcomes.back(), "dropped");
    EXPECT_EQ(fungo->stats.total, 4);
    // None of the four was caught, so no streak was begun.
    EXPECT_EQ(fungo->stats.best, 0);
}

TEST_F(Practice, TheAutopilotFieldsEveryKindAndThrowsRunnersOut) {
    view->make<FielderAi>("Autopilot").setup(*fielder, *fungo);
    fungo->auto_throw = true;
    // A fixed seed makes the counts below repeatable.
    fungo->rng.reseed(99);
    fungo->scripted = {"grounder", "liner", "fly", "high_liner", "dive_liner_g", "dive_grounder_b", "sinker"};
    fungo->start();
    const size_t balls = 30;
    for (Patience wait; wait(relays.size() < balls);) {
        // A caught ball ends in a relay, while a missed one adds only an outcome. The loop
        // therefore also stops once more than 30 balls have been judged, or misses would keep it
        // waiting for relays that do not come.
        const size_t before = relays.size();
        ASSERT_TRUE(until([&] { return relays.size() > before || outcomes.size() > balls; }, 20)) << "a play hangs";
        ASSERT_TRUE(is_finite(fungo->ball->world_position()) && is_finite(fielder->world_position()));
        if (outcomes.size() > balls) break;
    }
    // Asks for at least 26 catches.
    EXPECT_GE(fungo->stats.caught, int(balls) - 4);
    EXPECT_GE(std::ranges::count(relays, "out"), 5);
    EXPECT_LE(std::ranges::count(relays, "wild"), 2);
    // Somewhere in the run three catches in a row must have been announced.
    const auto streak = std::ranges::find_if(
        messages, [](const std::string& text) { return text.find("3연속 포구!") != std::string::npos; });
    EXPECT_NE(streak, messages.end());
}

struct Throwing : Practice {
    void catch_grounder() {
        hit("grounder");
        // The ball is swapped below for one that never touches the ground. Without this mark it
        // would count as caught in the air, which is an out already and leaves no runner to throw
        // out.
        fungo->ball_bounced = true;
        fielder->play_catch(CatchKind::low);
        ASSERT_TRUE(until([&] { return fielder->catching().time > 0.3; }));
        // Once the catch is 0.3 s old the ball is let go right in the pocket, nearly at rest, so
        // that the catch does not depend on how the grounder bounced.
        fungo->ball->launch(DVec3(fungo->view_pocket_world(false)), DVec3(0, -0.1, 0));
        ASSERT_TRUE(until([&] { return fungo->can_throw(); }, 2));
    }
    // From a catch to the moment at which the ball has left the hand, the throw charged for so long.
    void throw_after(double charge, const Vec3& look_at) {
        // An ASSERT inside a helper leaves only that helper. This wrapper ends throw_after too, so
        // no throw is tried without a ball.
        ASSERT_NO_FATAL_FAILURE(catch_grounder());
        // The catch is ended before he is turned towards the target, and the aim is set before the
        // charge begins.
        fielder->end_catch();
        fielder->set_view(SHORTSTOP, look_at);
        fungo->begin_charge();
        run(charge);
        fungo->release_throw();
        ASSERT_TRUE(until([&] { return fungo->phase == Phase::relay; }, 4));
    }
};

TEST_F(Throwing, PowerDecidesHowHardItFlies) {
    const Vec3 first = fungo->first_baseman->catch_point();
    // The rows must stay in order of charge, because each throw has to be faster than the one
    // before. The factor 1.04 leaves 4 % above the nominal speed: 1.04 * 22 allows 22.88 m/s. Only
    // the weakest and the strongest earn a note.
    const std::tuple<double, double, const char*> throws[] = {
        // charge s, most m/s, note
        {0.1, 1.04 * 22, "약해요 - 밝은 노랑 칸에서 떼요"},
        {0.275, 1.04 * 32.2, ""},
        {0.42, 1.04 * 37, ""},
        {0.8, 1.04 * 39, "너무 세요 - 밝은 노랑 칸에서 떼요"}};
    double slower = 0;
    for (const auto& [charge, most, note] : throws) {
        throw_after(charge, first);
        const double speed = glm::length(fungo->ball->velocity());
        EXPECT_LE(speed, most) << charge;
        EXPECT_GT(speed, slower) << charge;
        EXPECT_EQ(fungo->throw_note, note) << charge;
        slower = speed;
    }
    // The charge is good but the aim is 16 m off first base, so the note is about direction and
    // not about power.
    throw_after(0.42, first + Vec3(0, 0, -16));
    EXPECT_EQ(fungo->throw_note, "빗나갔어요 - 1루수를 보고 던져요");
    ASSERT_TRUE(until([&] { return !relays.empty() && fungo->phase == Phase::result; }, 6));
    EXPECT_EQ(relays.back(), "wild");
}

TEST_F(Throwing, StoppingWhileAThrowIsLoadedSetsTheArmFree) {
    ASSERT_NO_FATAL_FAILURE(catch_grounder());
    fungo->begin_charge();
    // The session enters its throwing phase while the charge is held. The throw is never released,
    // so the arm is still loaded when the session stops.
    ASSERT_TRUE(until([&] { return fungo->phase == Phase::throwing; }, 4));
    fungo->stop();
    EXPECT_TRUE(until([&] { return !fielder->throwing(); }, 4));
    // A play that was broken off reports no result.
    EXPECT_TRUE(relays.empty());
}

TEST_F(Throwing, WhoKeepsTheBallLosesThePlay) {
    ASSERT_NO_FATAL_FAILURE(catch_grounder());
    // After 9.8 s he may still throw. At 10.3 s the play has been given up as wild and the ball
    // taken from him, so the limit lies between the two.
    run(9.8);
    EXPECT_TRUE(fungo->can_throw());
    run(0.5);
    EXPECT_EQ(relays, std::vector<std::string>{"wild"});
    EXPECT_FALSE(fielder->holds_ball());
}

TEST_F(Practice, ABallCaughtInTheAirIsAnOutWhateverTheThrow) {
    view->make<FielderAi>("Autopilot").setup(*fielder, *fungo);
    std::string told;
    fungo->relayed.connect([&](const std::string&, const std::string& message) { told = message; });
    const Vec3 first = fungo->first_baseman->catch_point();
    // A good throw, one 16 m wide and none at all. Each ends in the same result, "back", and only
    // the message differs.
    const std::pair<std::optional<Vec3>, const char*> throws[] = {
        {first, "1루 송구  플라이 아웃"}, {first - Vec3(0, 0, 16), "플라이 아웃  송구는 빗나갔어요"}, {{}, ""}};
    for (const auto& [aim, message] : throws) {
        fungo->stop();
        fielder->set_view(SHORTSTOP, {0, 1.6f, 0});
        fungo->scripted = {"liner"};
        fungo->start();
        outcomes.clear();
        relays.clear();
        ASSERT_TRUE(until([&] { return !outcomes.empty(); }));
        EXPECT_TRUE(messages.back().starts_with("라이너 아웃!"));
        EXPECT_TRUE(fungo->can_throw() && fielder->holds_ball());
        if (aim) {
            fielder->end_catch();
            fielder->set_view(SHORTSTOP, *aim);
            fungo->begin_charge();
            run(0.42);
            fungo->release_throw();
        }
        ASSERT_TRUE(until([&] { return !relays.empty(); }));
        // Comparing the whole vector also proves that a ball is relayed only once.
        EXPECT_EQ(relays, std::vector<std::string>{"back"});
        EXPECT_EQ(told, message);
        // After an air catch the wait is cut to about 3 s, against the roughly 10 s allowed with a
        // grounder in hand.
        EXPECT_LT(fungo->hold_elapsed, 3.1);  // who has no need to throw is not kept waiting
    }
    // Throws after an air out count neither as safe nor as outs.
    EXPECT_EQ(fungo->stats_throw.safe + fungo->stats_throw.outs, 0);
}

TEST_F(Practice, TheCoachSendsOneContactASwing) {
    int contacts = 0;
    fungo->coach->contact.connect([&](const Vec3& barrel) {
        ++contacts;
        EXPECT_GT(barrel.y, 0.3f);
        EXPECT_LT(barrel.y, 1.6f);
    });
    fungo->coach->swing();
    run(0.5);
    // Asked for while the first swing is still running, so it must not start or queue another. The
    // single contact at the end shows that.
    fungo->coach->swing();
    run(0.5);
    EXPECT_EQ(contacts, 0);
    run(4);
    EXPECT_EQ(contacts, 1);
    EXPECT_FALSE(fungo->coach->swinging);
}

// The glove against balls of the player's own catches.
TEST_F(Practice, AHeldGloveTakesWhatPassesWithinItsReach) {
    fielder->hold_catch(CatchKind::plain);
    // Gives the glove time to come up, since can_receive() is required before its reach is
    // measured.
    run(0.6);
    ASSERT_TRUE(fielder->can_receive());
    const Vec3 glove = fielding_receive::pocket(*fielder), aside = fielder->transform().basis[0];
    const auto flies_by = [&](float off, std::optional<Vec3> before = {}) {
        const Vec3 at = glove + aside * off, way = fielder->transform().basis[2];
        // The ball's step is 2 m long, from in front of the glove to behind it, and passes it
        // sideways by the given offset. The limit of the reach lies between 0.38 and 0.42 m.
        return fielding_receive::contact(*fielder, at - way, at + way, before);
    };
    EXPECT_TRUE(flies_by(0.38f));
    EXPECT_FALSE(flies_by(0.42f));
    EXPECT_TRUE(flies_by(0.0f, glove + aside * 3.0f)) << "a glove that jumped is judged where it is now";
    // Straight down beside it.
    EXPECT_TRUE(fielding_receive::contact(*fielder, glove + aside * 0.33f + Vec3(0, 0.6f, 0),
                                          glove + aside * 0.33f + Vec3(0, 0.3f, 0), {}) ||
                fielding_receive::contact(*fielder, glove + aside * 0.33f + Vec3(0, 0.3f, 0),
                                          glove + aside * 0.33f - Vec3(0, 0.1f, 0), {}));
    fielder->release_catch();
    run(2);
    // Even a ball through the middle of the pocket is not taken once the glove has been let down.
    EXPECT_FALSE(flies_by(0));
}

struct Assisted : Practice {
    // Built after the Practice constructor has run, so view, fielder and fungo exist by then.
    FielderAi& assist = view->make<FielderAi>("Assist");
    Assisted() {
        assist.setup(*fielder, *fungo);
        // With this set the FielderAi helps with the player's own catches; the Autopilot tests
        // leave it unset, and it fields by itself.
        assist.assist = true;
    }
    // s before the ball's arrival at which a catch that was asked for 0.3 s after the bat begins
    double lead_of(CatchKind kind, bool chosen) {
        hit("liner");
        run(0.3);
        EXPECT_TRUE(fungo->ball_live());
        assist.request(kind, true, chosen);
        // The request is only kept at this point, and the catch must start later by itself.
        EXPECT_FALSE(fielder->catching()) << "too early";
        EXPECT_TRUE(until([&] { return bool(fielder->catching()); }, 2));
        // Read on the tick in which the catch began, so it is the time that the ball still needs.
        return fungo->intercept_time;
    }
};

TEST_F(Assisted, AnEarlyPressWaitsForItsMoment) {
    // The tolerance of 0.06 s is between three and four ticks.
    EXPECT_NEAR(lead_of(CatchKind::plain, false), catch_facts(CatchKind::plain).lead, 0.06);
    EXPECT_EQ(fielder->catching().kind, CatchKind::plain);
    ASSERT_TRUE(until([&] { return !outcomes.empty(); }, 2));
    EXPECT_EQ(outcomes.back(), "caught");

    lead_of(CatchKind::low, true);  // his own choice stands, however wrong
    EXPECT_EQ(fielder->catching().kind, CatchKind::low);
}

TEST_F(Assisted, RunsForThePlayerUntilHeTakesTheStick) {
    hit("fly");
    run(0.8);
    EXPECT_GT(fielder->ground_speed(), 1);
    assist.move_assist = false;
    run(0.5);
    // Exactly zero: with the help off and no stick pushed, nothing may keep him moving.
    EXPECT_EQ(fielder->ground_speed(), 0);
}

TEST_F(Assisted, HisPlaceIsWhereThePlayerWalkedBetweenTheBallsNotWhereHeChasedOne) {
    fielder->steer({1, 0});
    run(1);
    // He stands still for a second with no ball in play, so the spot he walked to becomes his
    // place.
    fielder->steer({0, 0});
    run(1);
    const Vec3 chosen = fielder->world_position();
    EXPECT_GT(glm::distance(chosen, SHORTSTOP), 3);

    hit("fly");  // which puts him to shortstop
    fielder->steer({0, -1});
    run(1.5);
    // The stick is still pushed after the stop, so for half a second more the assist must not pull
    // him back.
    fungo->stop();
    run(0.5);
    EXPECT_GT(glm::distance(fielder->world_position(), chosen), 6) << "his own stick wins";
    fielder->steer({0, 0});
    // With the stick free he has 6 s to walk back to the place he chose, not to where the chase
    // ended or to shortstop.
    run(6);
    EXPECT_LT(glm::distance(fielder->world_position(), chosen), 0.5);
}

TEST_F(Assisted, ADiveAskedForALittleEarlyStartsOnTime) {
    fungo->scripted = {"dive_liner_g"};
    fungo->start();
    const CatchFacts& dive = catch_facts(CatchKind::dive_glove);
    // Asks up to 0.2 s before the dive has to start. Its turn is read from the session at that
    // same moment.
    ASSERT_TRUE(until([&] { return fungo->dive_soon == dive.kind && fungo->dive_eta < dive.lead + 0.2; }));
    assist.request_dive(dive.kind, fungo->dive_soon_turn);
    EXPECT_FALSE(fielder->is_diving());
    // 0.3 s covers the early 0.2 s with a little to spare, so a dive that starts late fails.
    ASSERT_TRUE(until([&] { return fielder->is_diving(); }, 0.3));
    ASSERT_TRUE(until([&] { return !outcomes.empty(); }, 2));
    EXPECT_EQ(outcomes.back(), "caught");
}

// With the glove in his own hands, the button held and the eyes on the ball, the player gets everything within his
// reach.
TEST_F(Assisted, AHeldGloveFollowsTheBallThatIsWatched) {
    fungo->manual_controls = true;
    const std::vector<std::string> kinds{"grounder", "liner", "fly", "high_liner", "sinker"};
    for (const std::string& kind : kinds) {
        fungo->stop();
        fielder->set_view(SHORTSTOP, {0, 1.6f, 0});
        fungo->scripted = {kind};
        fungo->start();
        ASSERT_TRUE(until([&] { return fungo->ball_live() && fungo->live_time > 0.3; }));
        fielder->hold_catch(CatchKind::plain);
        // Outcomes add up over the kinds, so each ball waits for one more than there were before
        // it.
        const size_t before = outcomes.size();
        until([&] {
            const Vec3 way = fungo->ball->world_position() - fielder->camera()->world_position();
            const double up = std::atan2(way.y, glm::length(Vec2(way.x, way.z)));
            // Only the pitch follows the ball, kept within the limits of the player's view. The
            // heading stays as set_view left it.
            fielder->set_pitch(clamp(up, Player::MIN_PITCH, Player::MAX_PITCH));
            return outcomes.size() > before;
        });
        fielder->release_catch();
        EXPECT_EQ(outcomes.back(), "caught") << kind;
    }
}
