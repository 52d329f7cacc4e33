// A person on the rubber without a picture: how his pitches leave the hand, where they go, and that nothing leaps from
// the windup until he has the ball back.
#include "scripts/practice/pitching.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/physics/static_shapes.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/characters/practice_catcher.h"
#include "support/checkout.h"
#include "support/patience.h"

using namespace engine;

namespace {

// Throws pitches with the rig alone and checks their timing, their aim and the movement of the
// body. Mound builds walker, catcher and ball, and pitch() takes one delivery from ready to the
// step in which advance() hands back the release. What was thrown is in that result, while
// rig->delivery keeps timing and aim for later reading. A new pitch needs a rig that is ready, so
// a test runs finish() or starts the rig again in between.
constexpr double DT = 1.0 / 60;

struct Mound : testing::Test {
    Tree tree;
    View& view = tree.root().make<View>("View");
    Player* walker;
    PracticeCatcher* catcher;
    Baseball* ball;
    Pitching* rig;

    Mound() {
        // Must come before the figures are made, as they load from this folder.
        files::set_resource_root(checkout::folder());
        walker = &view.make<Player>("Walker");
        walker->finish_loading();
        catcher = &view.make<PracticeCatcher>("Catcher");
        // The catcher takes the hand frames from the walker's arms, so the walker has to be loaded
        // by now.
        catcher->setup(walker->fp_arms()->hand_frames);
        catcher->set_transform({turn_y(PI), {0, 0, 0.9f}});
        ball = &view.make<Baseball>("Ball");
        rig = &view.add(std::make_unique<Pitching>());
        rig->setup(*walker);
        rig->start(*ball, *catcher);
        rig->rng.reseed(5);
    }
    // From ready to the moment the ball is away; lets go that much beside the ideal moment, or not at all.
    PitchRelease pitch(std::optional<double> off, double dt = DT) {
        EXPECT_TRUE(rig->begin());
        // Two simulated seconds at whatever step is given, 120 turns at DT. Even a pitch that is
        // never let go leaves well before that.
        for (int i = 0; i < 2 / dt; ++i) {
            // Finds the step that would pass the wanted moment and cuts it in two there. If 0.003
            // of a 0.0167 step is left, the rig goes on by 0.003, is told to let go, and then goes
            // on by 0.0137. release_at is finite from then on, so this happens once in a pitch.
            if (off && rig->clock + dt > Pitching::RELEASE + *off && !std::isfinite(rig->delivery.release_at)) {
                const double due = Pitching::RELEASE + *off - rig->clock;
                rig->advance(due);
                // During a windup begin() is the letting go. It returns false because no new pitch
                // begins.
                EXPECT_FALSE(rig->begin());
                // The ball needn't leave in this same step: one let go far too early waits for its
                // launch, and a later plain step returns it.
                if (const auto thrown = rig->advance(dt - due)) return *thrown;
            } else if (const auto thrown = rig->advance(dt)) {
                return *thrown;
            }
        }
        // A plain failure and an empty release, as an ASSERT can't be used in a function that
        // returns a value.
        ADD_FAILURE() << "never let go";
        return {};
    }
    void finish() {
        for (Patience wait; wait(rig->phase != Pitching::Phase::ready);) rig->advance(DT);
    }
    static DVec2 at_plate(const PitchRelease& thrown) {
        // Keeps x and y of the crossing point, the two numbers an aim has.
        return DVec2(pitch_physics::crossing(thrown.origin, thrown.velocity, thrown.kind).point);
    }
};

}  // namespace

TEST_F(Mound, LetsGoWhenHeIsTold) {
    // From -0.02 to 0.1 the launch is 1.52 plus the offset. Sooner than that it stays at 1.46, and
    // without letting go it comes at 1.63. The two slow rows fit a loss of 0.35 for each second
    // beyond 0.09: 0.1 leaves 0.9965 of the pace and 0.16 leaves 0.9755.
    const struct {
        std::optional<double> off;
        double timing, launch;
        Timing word;
        double pace;
    } cases[] = {
        {-0.32, -0.32, 1.46, Timing::early, 1},
        {-0.08, -0.08, 1.46, Timing::accurate, 1},
        {-0.02, -0.02, 1.50, Timing::perfect, 1.015},
        {0.05, 0.05, 1.57, Timing::accurate, 1},
        {0.1, 0.1, 1.62, Timing::late, 1 - 0.35 * 0.01},
        {{}, 0.16, 1.63, Timing::never_pressed, 0.9755},
    };
    for (const auto& [off, timing, launch, word, pace] : cases) {
        SCOPED_TRACE(words_for(word));
        // The pace below is reckoned for full strength, so what the last pitch cost is given back.
        rig->stamina = 100;
        const PitchRelease thrown = pitch(off);
        EXPECT_NEAR(rig->delivery.timing, timing, 1e-6);
        EXPECT_NEAR(rig->delivery.launch_clock, launch, 1e-6);
        // The launch falls inside a step, and flown is the part of that step the ball has already
        // been in the air.
        EXPECT_NEAR(thrown.flown, rig->clock - launch, 1e-6);
        EXPECT_EQ(rig->release_timing(), word);
        EXPECT_NEAR(glm::length(thrown.velocity), pitch_physics::speed(0, false, 100) * pace, 1e-3);
        finish();
    }
    ASSERT_TRUE(rig->begin());
    for (Patience wait; wait(rig->clock < 0.9);) rig->advance(DT);
    rig->begin();
    EXPECT_GT(rig->input_hint, 1.3);  // too early, and he may try again
    EXPECT_EQ(rig->release_timing(), Timing::none);
    // Breaks the windup off at once, with no ball thrown and none to wait for.
    rig->cancel();
    EXPECT_EQ(rig->phase, Pitching::Phase::ready);
}

// Aim and timing decide where they go: of every kind, from every slot, with either arm's swing.
TEST_F(Mound, SendsEveryPitchWhereItWasAimed) {
    // The first entry is empty and stands for no form of his own; the presets follow.
    std::vector<std::optional<PitchForm>> forms = {{}};
    for (const auto& preset : PitchFormProfile::PRESETS) forms.push_back(preset.form);
    std::vector<int> kinds;
    for (int kind = 0; kind < pitch_physics::KINDS; ++kind) kinds.push_back(kind);
    rig->set_available_pitch_types(kinds);
    Random random(11);
    for (const int kind : kinds) {
        DVec2 middle(0.0), early(0.0), late(0.0);
        double worst = 0;
        for (int i = 0; i < 100; ++i) {
            rig->stamina = 100;
            rig->custom_form = forms[size_t(i) % forms.size()];
            // Even pitches take style 0 and odd ones style 1, so the well-timed half comes from
            // both.
            if (i % 2 != rig->delivery_style) rig->cycle_style();
            rig->select_kind(kind);
            rig->set_aim({random.range(-0.3, 0.3), random.range(0.5, 1.3)});
            // Of each four pitches one is early, one late and two are on time. That makes 25, 25
            // and 50 of a hundred, the numbers the sums below are divided by.
            const double off = i % 4 == 0 ? -0.085 : i % 4 == 1 ? 0.085 : 0;
            // Twice the usual step; the cut in pitch() still puts the letting go at the exact
            // moment.
            const PitchRelease thrown = pitch(off, 1.0 / 30);
            const DVec2 missed = at_plate(thrown) - rig->delivery.aim;
            (off < 0 ? early : off > 0 ? late : middle) += missed / (off == 0 ? 50.0 : 25.0);
            if (off == 0) worst = std::max(worst, glm::length(missed));
            // Starts afresh and so spares the wait for the ball to come back.
            rig->start(*ball, *catcher);
        }
        const double spread = pitch_physics::control_spread(kind, false, 100);
        SCOPED_TRACE(pitch_physics::TYPES[size_t(kind)].name);
        // Chance misses cancel out over fifty pitches, so a mean beyond half the spread would be a
        // steady error. A single pitch has more room, about 2.1 times the spread and 0.01.
        EXPECT_LT(glm::length(middle), spread * 0.5);
        EXPECT_LT(worst, spread * 2.7 * std::numbers::sqrt2 * 0.5 * 1.1 + 0.01);
        // Letting go early sends the ball higher and towards smaller x, letting go late does the
        // opposite.
        EXPECT_GT(early.y, late.y);
        EXPECT_LT(early.x, late.x);
    }
}

TEST_F(Mound, HoldsTheBallAndNeverLeaps) {
    Random random(3);
    // The longest way any watched joint goes in one step, over all four pitches; when tells which
    // joint and at what clock.
    float moved = 0;
    std::string when;
    for (const int style : {0, 1}) {
        // Once the catcher gets the ball and once nobody does; the rig must come back to ready in
        // both cases.
        for (const bool returned : {true, false}) {
            if (rig->delivery_style != style) rig->cycle_style();
            // Half a second to settle into the other style. That change isn't measured, because
            // last starts empty.
            for (int i = 0; i < 30; ++i) rig->advance(DT);
            ASSERT_TRUE(rig->begin());
            std::vector<Vec3> last;
            do {
                const auto thrown = rig->advance(DT);
                if (thrown) {
                    ball->launch(thrown->origin, thrown->velocity);
                    ball->hide_ball();
                }
                // The flight isn't played: from clock 2 on the ball is simply put into the mitt,
                // and returned keeps this from happening again.
                if (returned && rig->clock > 2 && !rig->delivery.returned) {
                    catcher->receive();
                    ball->hold([this] { return catcher->pocket_world(); });
                    rig->received();
                }
                std::vector<Vec3> now;
                for (const auto& [skeleton, bones] : {std::pair(walker->avatar_skeleton(), &walker->bones()),
                                                      {walker->fp_arms()->skeleton, &walker->fp_arms()->bones}}) {
                    for (const Side side : BOTH_SIDES) {
                        for (const int bone : {bones->arm[side].lower, bones->arm[side].end, bones->leg[side].lower,
                                               bones->leg[side].end}) {
                            // A skeleton may lack some of these bones. The missing ones are the
                            // same in each step, so an index means the same joint in now and in
                            // last.
                            if (bone >= 0) now.push_back(skeleton->world_pose(bone).origin);
                        }
                    }
                }
                for (size_t i = 0; i < now.size() && i < last.size(); ++i) {
                    // Around the release the limbs are meant to be fast, so those steps don't
                    // count as leaps.
                    const bool throws = rig->clock > 1.2 && rig->clock < 1.9;
                    if (const float way = glm::distance(now[i], last[i]); !throws && way > moved) {
                        moved = way;
                        when = std::to_string(i) + " at " + std::to_string(rig->clock) + (style ? " underhand" : "");
                    }
                }
                last = std::move(now);
                // Until the release the ball has to lie in the hand the player sees, within a
                // hundredth.
                if (!rig->released()) {
                    const PitchPose seen(*walker->fp_arms()->skeleton, walker->fp_arms()->hand_frames),
                        whole(*walker->avatar_skeleton(), walker->fp_arms()->hand_frames);
                    EXPECT_LT(glm::distance(ball->world_position(), seen.ball_point()), 0.01f) << rig->clock;
                    // On its way to the release both hands are one.
                    if (rig->clock > 1.1) {
                        EXPECT_LT(glm::distance(ball->world_position(), whole.ball_point()), 0.01f) << rig->clock;
                    }
                }
            } while (rig->phase != Pitching::Phase::ready);
        }
    }
    // A quarter in one step of DT is a speed of 15 a second.
    EXPECT_LT(moved, 0.25f) << when;
}

// Hit back, or called away, he is a fielder where the pitch has carried him; and walks back to the rubber as one.
TEST_F(Mound, BecomesAFielderAndAPitcherAgainWithoutALeap) {
    std::vector<Vec3> last;
    float moved = 0;
    std::string when;
    // Compares the camera and the joints with the watch before. Index 0 is the camera, and the
    // first call has nothing to compare with.
    const auto watch = [&](const std::string& what) {
        std::vector<Vec3> now = {walker->camera()->world_position()};
        const PlayerBones& bones = walker->bones();
        for (const Side side : BOTH_SIDES) {
            for (const int bone : {bones.arm[side].end, bones.leg[side].lower, bones.leg[side].end})
                now.push_back(walker->avatar_skeleton()->world_pose(bone).origin);
        }
        for (size_t i = 0; i < now.size() && i < last.size(); ++i) {
            const float way = glm::distance(now[i], last[i]);
            if (way > moved) moved = way, when = what + std::to_string(i);
        }
        last = std::move(now);
    };
    // Here the walker moves by his own steps and the rig stands still, as when he fields.
    const auto field = [&](double seconds, const std::string& what) {
        for (double t = 0; t < seconds; t += DT) {
            walker->physics_step(DT);
            walker->frame_step(DT);
            watch(what + std::to_string(t) + " ");
        }
    };
    // The floor's top is put at the height of the ground at -18, so he doesn't drop or rise when
    // his own steps take over.
    const float mound = float(ball_physics::ground_height(0, -18));
    view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, mound - 1, 0});
    walker->step_from_outside(true);
    pitch(0);
    for (Patience wait; wait(rig->clock < 2);) rig->advance(DT);
    // The pose just before the stop, against which the next watch measures.
    watch("");
    rig->stop();
    watch("stop ");
    // The pitch has carried him forward, and stopping must leave him there and not set him back.
    EXPECT_GT(walker->world_position().z, -17.6f);
    field(1, "fields ");
    rig->start(*ball, *catcher, true);
    // Watched before the rig advances, since being put straight back on the rubber would show
    // right here.
    watch("start ");
    for (int i = 0; i < 60; ++i) {
        rig->advance(DT);
        watch("pitches " + std::to_string(i) + " ");
    }
    EXPECT_LT(moved, 0.25f) << when;
}
