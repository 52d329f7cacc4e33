// The field drills, played by a simple player who does what a person can do: walks, looks, presses.
#include "scripts/practice/field_practice.h"

#include <gtest/gtest.h>

#include "engine/io/settings_file.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/profile/demo_profile.h"
#include "support/checkout.h"
#include "support/drill_player.h"
#include "support/patience.h"
#include "support/saved_file.h"
#include "support/temporary_folder.h"

using namespace engine;
using Phase = FieldPractice::Phase;

// Plays the field drills on a bare floor with one walker, one ball session and the practice that
// drives both. start() sets the choice, enters the practice and makes a new DrillPlayer. until()
// then alternates one act of that player with one step of the tree, while step() by itself lets
// time pass with nobody playing. The tests read the result from the practice's phase, run counts
// and note, and from the records file.
struct FieldDrill : testing::Test {
    static constexpr double DT = 1.0 / 60;
    // Declared first, so it is made before the tree, profile and preferences and destroyed after
    // them.
    TemporaryFolder folder;
    Tree tree;
    DemoProfile profile;
    ControlPreferences preferences;
    Player* fielder;
    Fungo* fungo;
    FieldPractice* practice;
    // Empty until start() fills it, so until() must not be called before start().
    std::optional<DrillPlayer> player;

    FieldDrill() {
        files::set_resource_root(checkout::folder());
        Ui::of(tree);
        View& view = tree.root().make<View>("View");
        view.units = tree.view_size = tree.window_size = {1600, 900};
        // The box is 2 high and centred 1 below zero, so its top lies at height 0.
        view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        fielder = &view.make<Player>("Walker");
        fielder->finish_loading();
        fungo = &view.make<Fungo>("FungoSession");
        fungo->setup(*fielder);
        practice = &view.add(std::make_unique<FieldPractice>(*fielder, *fungo, profile, preferences));
        step();
    }
    void step() {
        tree.physics_tick(DT);
        tree.frame(DT);
    }
    void start(const DrillChoice& choice) {
        practice->choice = choice;
        practice->enter();
        player.emplace(*practice, *fielder, *fungo);
    }
    // The condition is tried before each act, so one that already holds costs no step. The limit
    // counts simulated seconds: 400 is about 24000 steps. The last call asks again, so a condition
    // met by the final step still counts.
    bool until(const std::function<bool()>& holds, double limit = 400) {
        for (double t = 0; t < limit && !holds(); t += DT) {
            player->act();
            step();
        }
        return holds();
    }
};

TEST_F(FieldDrill, TenBallsAreCaughtThrownAndCounted) {
    constexpr DrillChoice RELAY{.kind = DrillKind::relay, .ten_balls = true};
    for (const DrillChoice& choice :
         {DrillChoice{.ten_balls = true}, {DrillPosition::CF, DrillKind::fly, true}, RELAY}) {
        start(choice);
        const char* const drill = DRILL_KINDS[size_t(choice.kind)].name;
        ASSERT_TRUE(until([&] { return practice->phase == Phase::complete; })) << drill << ": " << practice->note();
        EXPECT_EQ(practice->run.balls, 10);
        EXPECT_GE(practice->run.caught, 9) << drill;
        EXPECT_GE(practice->run.delivered, 8) << drill;
        EXPECT_TRUE(practice->note().ends_with("최고 기록")) << practice->note();
        practice->leave();
    }
    SettingsFile kept;
    ASSERT_EQ(kept.load(files::user_path("field_practice_records.cfg")), Error::ok);
    // The sections stand in the order the drills were played, each named by position and kind.
    EXPECT_EQ(kept.sections(), (std::vector<std::string>{"SS_mixed", "CF_fly", "SS_relay"}));

    start(RELAY);
    // Taken before the worse run, from what the three finished drills saved.
    const int64_t best = kept.whole("SS_relay", "delivered", 0);
    // Skips ten balls without the player: a press gets each one out of prepare, the skip ends it.
    // Nothing is caught or delivered, so this run can't beat the saved one.
    for (Patience wait; wait(practice->phase != Phase::complete);) {
        if (practice->phase == Phase::prepare) practice->press();
        practice->skip_ball();
        step();
    }
    EXPECT_EQ(practice->note(), "10구 완료  0점  포구 0 / 10  송구 0 / 10");
    // Loads again, because kept still holds the values from before the second relay.
    kept.load(files::user_path("field_practice_records.cfg"));
    EXPECT_EQ(kept.whole("SS_relay", "delivered", 0), best) << "a worse run is not kept";
}

TEST_F(FieldDrill, ARecordTakesAThrowAndIsToldThoughItCannotBeSaved) {
    start({.kind = DrillKind::grounder, .ten_balls = true});
    // Goes on while balls are missing and also while the last one can still be skipped, so the run
    // has settled when it returns.
    const auto skip_to = [&](int balls) {
        for (Patience wait; wait(practice->run.balls < balls || practice->can_skip());) {
            if (practice->phase == Phase::prepare) practice->press();
            practice->skip_ball();
            step();
        }
    };
    skip_to(10);
    // Ten balls without one delivered throw get no word of a record, unlike the run below.
    EXPECT_EQ(practice->note(), "10구 완료  0점  포구 0 / 10  송구 0 / 10");
    practice->again();
    ASSERT_TRUE(until([&] { return practice->run.delivered == 1; })) << practice->note();
    // Blocks the file until the test ends. The one delivered throw comes first, and the other
    // balls are skipped, so this run is a record with nowhere to go.
    const BlockedSave blocked(files::user_path("field_practice_records.cfg"));
    skip_to(10);
    EXPECT_TRUE(practice->note().ends_with("최고 기록  기록 저장 실패")) << practice->note();
}

TEST_F(FieldDrill, TellsWhatWentWrongAndGoesOn) {
    start({.kind = DrillKind::grounder});
    // Must follow start(), which replaces the player and with him this setting.
    player->catches = false;
    // Waits for prepare as well as the count, as the note is read once the next ball is being made
    // ready.
    ASSERT_TRUE(until([&] { return practice->run.balls == 1 && practice->phase == Phase::prepare; }));
    EXPECT_EQ(practice->note(), "포구 버튼을 누른 채 받아 보세요");
    EXPECT_TRUE(practice->sent_from()) << "he may look elsewhere, and finds the coach by this";
    player->catches = true;
    ASSERT_TRUE(until([&] { return practice->throws(); }));
    const auto lent = fungo->first_baseman->position();
    // One figure serves both targets: choosing the next one moves the first baseman away from
    // where he stood.
    practice->next_target();
    EXPECT_STREQ(practice->target_name(), "2루");
    EXPECT_NE(fungo->first_baseman->position(), lent);
    ASSERT_TRUE(until([&] { return practice->run.delivered == 1; })) << practice->note();
    EXPECT_TRUE(practice->note().starts_with("2루 송구 성공")) << practice->note();
}

TEST_F(FieldDrill, ThePauseThrowsNothingAndLeavingGivesAllBack) {
    // Taken before start(), because the practice moves him while it runs.
    const Transform first = fungo->first_baseman->transform();
    start({.position = DrillPosition::CF});
    ASSERT_TRUE(until([&] { return fungo->charging; }));
    practice->pause(true);
    const double clock = practice->run.clock;
    // Two seconds of steps with nobody acting; the clock must be exactly as it was.
    for (int i = 0; i < 120; ++i) step();
    EXPECT_EQ(practice->run.clock, clock);
    EXPECT_TRUE(fungo->can_throw() && !fungo->charging);
    practice->pause(false);
    // A new player, so that nothing the old one was holding or waiting for before the pause
    // carries over.
    player.emplace(*practice, *fielder, *fungo);
    ASSERT_TRUE(until([&] { return practice->run.delivered + practice->run.streak > 0 || practice->run.balls > 1; }));
    practice->leave();
    EXPECT_EQ(fungo->first_baseman->position(), first.origin);
    EXPECT_TRUE(fungo->phase == Fungo::Phase::idle && !fungo->manual_controls && fungo->difficulty == 1);
}
