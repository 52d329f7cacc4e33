// The user on the rubber in a match, through his controls alone: where his pitches go, what happens when he does it
// wrong, how he comes off the rubber and back, and his throws over to a base.
#include "scripts/match/pitcher_role.h"

#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "support/bare_match.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;

// Puts the user on the mound and offers the steps the tests share. match comes before rig and
// body, which refer into its stage and are set up in the order of declaration.
struct OnTheMound : testing::Test {
    BareMatch bare;
    DemoMatch& match = bare.match();
    MatchControls* controls = nullptr;
    Pitching& rig = match.stage.pitching;
    Player& body = match.stage.walker;

    void SetUp() override { start(5); }
    void start(int64_t seed) {
        match.seed = seed;
        match.start_match("P");
        // Taken anew after each start, so no pointer from an earlier match is used.
        controls = match.controls.get();
    }
    // Advances the match until the condition holds or the time is up. It looks before each step
    // and once more at the end, so a condition already met costs no step. With a condition that is
    // always false it simply lets the time pass.
    bool until(double seconds, const std::function<bool()>& there) {
        for (double t = 0; t < seconds; t += DT) {
            if (there()) return true;
            match.advance(DT);
        }
        return there();
    }
    // Waits up to 30 s until he may pitch: he is on the rubber, play has been called for more than
    // a second and the rig is ready. As in any helper, a failed ASSERT leaves only the helper; the
    // test itself goes on.
    void settle() {
        ASSERT_TRUE(until(30,
                          [&] {
                              return match.mode == UserMode::pitching && match.phase == MatchPhase::ready &&
                                     match.plate.play_ball_called && match.plate.play_ball_age > 1 &&
                                     rig.phase == Pitching::Phase::ready;
                          }))
            << "phase " << int(match.phase) << " mode " << int(match.mode);
    }
    // Lets go so many s beside the ideal moment.
    void pitch(double off = 0) {
        controls->pitch_begin();
        ASSERT_EQ(match.phase, MatchPhase::pitch);
        // The clock is a sum of small steps, so a millionth of a second is allowed for rounding.
        // Otherwise the release could slip by a whole step. A negative off lets go early.
        ASSERT_TRUE(until(3, [&] { return rig.clock >= Pitching::RELEASE + off - 1e-6; }));
        controls->pitch_release();
    }
    // Puts a runner on base without playing for it. The record and the base's entry have to name
    // the same id, and bases count from zero: for first base that is id 901, batting slot 7,
    // bases[0]. sync() comes last, so that the runners follow the finished record.
    void put_on(int base) {
        MatchRules& rules = match.rules;
        RunnerRecord man;
        man.id = 900 + base;
        man.team = rules.half;
        man.slot = 8 - base;
        man.base = man.start_base = base;
        man.on_base = man.live_runner = true;
        rules.runners[man.id] = man;
        rules.bases[size_t(base) - 1] = man.id;
        match.runners->sync();
    }
};

}  // namespace

// Aim and timing decide where they go, whatever he throws and however he winds up.
TEST_F(OnTheMound, SendsHisPitchesWhereHeAimsThem) {
    // The empty entry stands for no form of his own; the presets follow it.
    std::vector<std::optional<PitchForm>> forms = {{}};
    for (const auto& preset : PitchFormProfile::PRESETS) forms.push_back(preset.form);
    Random random(7);
    DVec2 on_time(0.0), early(0.0), late(0.0);
    double worst = 0;
    for (int i = 0; i < 100; ++i) {
        start(i);
        settle();
        rig.custom_form = forms[size_t(i) % forms.size()];
        // Form, style and kind change at different paces, so that they meet in many pairs. The
        // style changes after six pitches: 0 to 5 have one, 6 to 11 the other.
        rig.delivery_style = i / 6 % 2;
        const int kind = rig.available_kinds[size_t(i) % rig.available_kinds.size()];
        controls->select_pitch(kind);
        controls->pitch_aim({random.range(-0.3, 0.3), random.range(0.5, 1.2)});
        // Read back from the rig, since the pitch is to be judged by the aim that was taken up.
        const DVec2 aimed = rig.aim;
        // Of each four pitches one is early, one late and two on time. A hundred pitches give 25,
        // 25 and 50, the divisors that turn the sums below into means.
        const double off = i % 4 == 0 ? -0.085 : i % 4 == 1 ? 0.085 : 0;
        pitch(off);
        ASSERT_TRUE(until(3, [&] { return match.stage.batting.pitch.launched; }));
        const PitchRelease& thrown = match.stage.batting.pitch.release;
        EXPECT_EQ(thrown.kind, kind);
        // Where the pitch crosses is worked out from its release alone, so the batter cannot spoil
        // the measurement.
        const DVec2 missed = DVec2(pitch_physics::crossing(thrown.origin, thrown.velocity, thrown.kind).point) - aimed;
        (off < 0 ? early : off > 0 ? late : on_time) += missed / (off == 0 ? 50.0 : 25.0);
        if (off == 0) worst = std::max(worst, glm::length(missed));
    }
    // The mean shows a lean to one side, which single misses would hide; the worst pitch is held
    // to a wider bound.
    EXPECT_LT(glm::length(on_time), 0.02);
    EXPECT_LT(worst, 0.12);
    EXPECT_GT(early.y, late.y + 0.2);  // let go early they sail, late they dive
}

// Twelve pitches with all that he has, wide of the plate so that nobody is out.
TEST_F(OnTheMound, TiresFromPitchToPitch) {
    std::vector<double> pace;  // m/s
    for (int thrown = 1; thrown <= 12; ++thrown) {
        SCOPED_TRACE(thrown);
        settle();
        ASSERT_EQ(match.rules.half, 0);
        controls->select_pitch(0);
        // This is a switch, so it is pressed only when it is off; pressed each time, it would turn
        // every second pitch down.
        if (!rig.full) controls->toggle_effort();
        controls->pitch_aim({-0.6, 0.3});
        // Read right before the pitch, so that whatever the wait did to his stamina stays out of
        // the cost.
        const double before = match.pitcher_book->stamina;
        pitch();
        ASSERT_TRUE(until(3, [&] { return match.stage.batting.pitch.launched; }));
        pace.push_back(glm::length(match.stage.batting.pitch.release.velocity));
        EXPECT_LT(match.pitcher_book->stamina, before - 2.5);
    }
    EXPECT_LT(match.pitcher_book->stamina, 70);
    // The last pitch has to leave his hand at least 0.4 m/s slower than the first.
    EXPECT_LT(pace.back(), pace.front() - 0.4);
}

// From the rubber into the field and back, over many plays: his eye and every joint go on as they moved.
TEST_F(OnTheMound, ComesOffTheRubberAndBackWithoutALeap) {
    settle();
    // Everything that could leap, in a fixed order: the eye at index 0, then the bones of his
    // body, then those of the arms he sees himself.
    const auto joints = [&] {
        std::vector<Vec3> at = {body.camera()->world_position()};
        for (const Skeleton* one : {body.avatar_skeleton(), body.fp_arms()->skeleton}) {
            for (int bone = 0; bone < one->bone_count(); ++bone) at.push_back(one->world_pose(bone).origin);
        }
        return at;
    };
    std::vector<Vec3> before = joints(), last = before;
    Vec3 look(0.0f);
    UserMode mode = match.mode;
    int changes = 0;
    // since counts the steps after a change. It starts at 100, so nothing is measured before the
    // first one.
    for (int since = 100; changes < 12 && match.age < 400; ++since) {
        const bool set = match.phase == MatchPhase::ready && rig.phase == Pitching::Phase::ready;
        if (match.mode == UserMode::pitching && set && match.phase_age > 1) controls->pitch_begin();
        if (match.phase == MatchPhase::pitch && rig.clock >= Pitching::RELEASE) controls->pitch_release();
        match.advance(DT);
        // Only the way between rubber and field counts. Going in to bat is another matter and may
        // move him at once.
        const bool his = match.mode == UserMode::pitching || match.mode == UserMode::fielding;
        if (match.mode != mode && his && (mode == UserMode::pitching || mode == UserMode::fielding)) {
            since = 0;
            ++changes;
        }
        mode = match.mode;
        const std::vector<Vec3> now = joints();
        const Vec3 looks = -body.camera()->world_transform().basis[2];
        // Twenty steps, a third of a second, are watched from the change on, including the step
        // that brings it.
        if (since < 20) {
            SCOPED_TRACE(format("at %.3f, mode %d", match.age, int(mode)));
            // The change of speed between two steps, not the way itself. Positions 1.0, 1.1 and
            // 1.2 give 0, so steady motion of any speed passes; 1.0, 1.1 and 1.5 give 0.3, a leap.
            EXPECT_LT(glm::length(now[0] - 2.0f * last[0] + before[0]), 0.035f);
            EXPECT_LT(glm::distance(look, looks), 0.03f);
            for (size_t i = 1; i < now.size(); ++i)
                ASSERT_LT(glm::length(now[i] - 2.0f * last[i] + before[i]), 0.2f) << i;
        }
        // Done in every step, watched or not, so that two earlier positions are at hand when a
        // change comes.
        before = std::exchange(last, now);
        look = looks;
    }
    EXPECT_EQ(changes, 12);
}

TEST_F(OnTheMound, HasTheBallInHisFingersThenInHisGlove) {
    settle();
    const Baseball& ball = *match.active_ball;
    const auto hand = [&] { return body.throw_hand_world(); };
    // How the ball lies in his hand at rest. Later only the length is compared, because the
    // direction turns with the hand.
    Vec3 held = ball.world_position() - hand();
    int returned = 0;
    for (int i = 0; i < 60 * 60 && returned < 2; ++i) {
        if (match.phase == MatchPhase::ready && rig.phase == Pitching::Phase::ready) {
            controls->pitch_aim({0.6, 1.5});  // nobody swings at that
            controls->pitch_begin();
        }
        if (rig.clock >= Pitching::RELEASE) controls->pitch_release();
        match.advance(DT);
        if (match.mode != UserMode::pitching) continue;
        ASSERT_TRUE(ball.visible) << rig.clock;
        // Until the ball flies it keeps its distance from the hand. After the return it lies in
        // the glove's pocket until he reaches for it, with one step left out at either end of that
        // span.
        if (rig.phase != Pitching::Phase::flight) {
            EXPECT_LT(std::abs(glm::distance(ball.world_position(), hand()) - glm::length(held)), 0.01f) << rig.clock;
        } else if (rig.clock > PitchPose::RETURN_CONTACT + DT && rig.clock < PitchPose::TRANSFER_PICKUP - DT) {
            EXPECT_LT(glm::distance(ball.world_position(), body.glove_pocket_world()), 0.01f) << rig.clock;
            if (rig.clock > PitchPose::TRANSFER_PICKUP - 2.5 * DT) ++returned;
        }
    }
    EXPECT_GE(returned, 2);
}

// Whatever he does wrong, the match goes on.
TEST_F(OnTheMound, IsNeverStuck) {
    settle();
    const int pitches = match.pitcher_book->pitch_count;
    controls->pitch_begin();  // and never lets go
    // Nobody releases, so the pitch can only be counted because the delivery finishes by itself.
    ASSERT_TRUE(until(3, [&] { return match.pitcher_book->pitch_count > pitches; }));
    EXPECT_TRUE(rig.delivery.automatic);

    settle();
    controls->pitch_begin();
    until(0.3, [] { return false; });
    controls->pitch_release();  // a tap
    until(0.4, [] { return false; });
    controls->pitch_begin();    // far too early
    // A second press during the windup earns him a hint and does not begin another delivery: the
    // count rises by one for both presses together.
    EXPECT_GT(rig.input_hint, 0);
    ASSERT_TRUE(until(3, [&] { return match.pitcher_book->pitch_count > pitches + 1; }));

    settle();
    const int balls = match.rules.balls, strikes = match.rules.strikes;
    // Two ways to break off a windup after one second: a pause, and clear(true). Either must bring
    // match and rig back to ready.
    for (const bool looks_away : {false, true}) {
        controls->pitch_begin();
        until(1.0, [] { return false; });
        ASSERT_EQ(match.phase, MatchPhase::pitch);
        if (looks_away) {
            controls->clear(true);
        } else {
            match.toggle_pause();
            match.toggle_pause();
        }
        EXPECT_EQ(match.phase, MatchPhase::ready);
        EXPECT_EQ(rig.phase, Pitching::Phase::ready);
        until(0.5, [] { return false; });
    }
    // Neither of the two broken deliveries was a pitch: count and book stand where they stood
    // after the first two.
    EXPECT_EQ(std::pair(match.rules.balls, match.rules.strikes), std::pair(balls, strikes));
    EXPECT_EQ(match.pitcher_book->pitch_count, pitches + 2);

    controls->set_move({0.3f, 1});  // off the rubber, and left alone there
    until(1.5, [] { return false; });
    EXPECT_EQ(match.mode, UserMode::fielding);
    EXPECT_GT(glm::distance(body.world_position(), Vec3(RUBBER)), 2);
    controls->set_move({0, 0});
    // For 0.4 s after the stick is let go he is left where he is. Then he has to walk back by
    // himself, within 8 s, and be able to pitch at once.
    EXPECT_FALSE(until(0.4, [&] { return match.pitcher->returning; }));
    ASSERT_TRUE(until(8, [&] { return match.mode == UserMode::pitching; }));
    controls->pitch_begin();
    EXPECT_EQ(match.phase, MatchPhase::pitch);
}

// The stick held down for ever, up to the wall: the others wait for a while.
TEST_F(OnTheMound, IsPutBackWhenHeStraysWithoutEnd) {
    settle();
    controls->set_move({0.3f, -1});
    // The stick is never let go, so only the match itself can end this. He must be back on the
    // rubber within 15 s.
    ASSERT_TRUE(until(1, [&] { return match.mode == UserMode::fielding; }));
    ASSERT_TRUE(until(15, [&] { return match.mode == UserMode::pitching; }));
    EXPECT_LT(flat_distance(body.world_position(), Vec3(RUBBER)), 0.5);
    until(1, [] { return false; });
    pitch();
}

// --- throws over to a base

TEST_F(OnTheMound, ThrowsOverToABase) {
    // Right after the start the match is not ready yet, so no throw over is offered.
    EXPECT_FALSE(controls->can_pickoff(1));
    settle();
    EXPECT_FALSE(controls->can_pickoff(1));  // nobody there
    put_on(1);
    until(4, [] { return false; });          // he takes his lead
    const int runner = match.rules.bases[0];
    ASSERT_TRUE(controls->can_pickoff(1));
    EXPECT_FALSE(controls->can_pickoff(2));
    // Unless he is clearly off the bag, the throw could prove nothing.
    EXPECT_GT(glm::distance(match.runners->where(runner)->position, Vec3(BAGS[1])), 0.9f);
    const int balls = match.rules.balls, strikes = match.rules.strikes;
    const double began = match.age;
    controls->pickoff(1);
    EXPECT_EQ(match.message, "1루 견제");
    // While one throw over is under way, no second may begin.
    EXPECT_FALSE(controls->can_pickoff(1));
    ASSERT_TRUE(until(2, [&] { return match.pickoff->stage == MatchPickoff::Stage::flight; }));
    // From the press to the ball's flight it takes about 0.76 s, give or take some two steps.
    EXPECT_NEAR(match.age - began, 0.76, 0.04);
    EXPECT_NEAR(glm::length(match.active_ball->velocity()), 29 * match.stats.arm, 2.5);
    ASSERT_TRUE(until(5, [&] { return match.phase == MatchPhase::between; }));
    // Both ends are allowed here, but the message has to fit the outs.
    EXPECT_EQ(match.message, match.rules.outs > 0 ? "견제 아웃" : "귀루, 세이프!");
    // A throw over is no pitch, so balls and strikes stay.
    EXPECT_EQ(std::pair(match.rules.balls, match.rules.strikes), std::pair(balls, strikes));
    settle();
}

// He sways a little while he waits, and is back in time from either side.
TEST_F(OnTheMound, CatchesNobodyByWatchingHimSway) {
    // Once while he sways towards second, once while he sways back. Each pass starts the same
    // match over.
    for (const bool out : {true, false}) {
        start(5);
        settle();
        put_on(1);
        const int id = match.rules.bases[0];
        MatchRunner& runner = *match.runners->ai_runners.at(id).body;
        // Whatever he was doing is stopped first, so that he takes exactly the lead asked for.
        runner.stop();
        runner.lead_off(2.8);
        // A vector of length 1 from first to second: the product with it gives his lead in metres,
        // or his speed along the line, positive towards second.
        const Vec3 way = glm::normalize(Vec3(BAGS[2]) - Vec3(BAGS[1]));
        ASSERT_TRUE(until(15, [&] {
            const float lead = glm::dot(runner.world_position() - Vec3(BAGS[1]), way);
            // He must be more than 2.6 m off and moving at over 0.15 m/s. The factor 1 or -1 turns
            // the sign, so one comparison serves both directions.
            return lead > 2.6f && glm::dot(runner.velocity(), way) * (out ? 1 : -1) > 0.15f;
        }));
        controls->pickoff(1);
        ASSERT_TRUE(until(12, [&] { return match.phase == MatchPhase::between; }));
        EXPECT_EQ(match.rules.outs, 0);
        EXPECT_EQ(match.message, "귀루, 세이프!");
    }
}

// --- the sign

TEST_F(OnTheMound, TakesOrRefusesTheSign) {
    settle();
    // The called sign is already set, both kind and target, before he touches anything.
    EXPECT_EQ(rig.kind, match.pitchcom->signs.called.kind);
    EXPECT_EQ(rig.aim, match.pitchcom->signs.called.target);
    EXPECT_GT(match.pitchcom->signs.sign_fingers(rig.available_kinds), 0);

    match.pitchcom->signs.authority = PitchSigns::Authority::catcher;
    // With the catcher in charge his own aim is not taken: the target stays the one that was
    // called.
    controls->pitch_aim({0.5, 1.4});
    EXPECT_EQ(rig.aim, match.pitchcom->signs.called.target);
    // Any kind but the present one. If that is the first of the list the second is taken,
    // otherwise the first, so he needs at least two.
    const int other = rig.available_kinds[rig.kind == rig.available_kinds[0] ? 1 : 0];
    controls->select_pitch(other);
    EXPECT_EQ(match.message, "고개 저음 · 새 사인");
    controls->pitch_begin();
    // The delivery has to use the kind he chose, not the one he refused, and beginning it uses up
    // the sign.
    EXPECT_EQ(rig.delivery.kind, other);
    EXPECT_TRUE(match.pitchcom->signs.consumed);
}
