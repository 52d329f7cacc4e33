// What the commentator says of whole matches, which word stands over which, and that it is understood abroad.
#include "scripts/match/commentary.h"

#include <set>

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/match/bench.h"
#include "scripts/match/scripted_player.h"
#include "scripts/platform/i18n.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

// The rows are one running conversation with a single caster, so each depends on what the rows
// before it left standing, and a row added or moved changes those after it. A word replaces one of
// equal or lower level and is refused while a heavier one still stands.
TEST(Caster, LetsTheWeightierWordStand) {
    Tree tree;
    Caster& caster = tree.root().add(std::make_unique<Caster>());
    struct Case {
        const char* key;
        int level;
        double wait;      // s before it
        bool said;
    };
    // After strikeout_us at level 2, walk at level 1 is still refused some 2.5 s later, while
    // single_them gets through 0.2 s after that because the strikeout has run out. The last row
    // waits 9 s, so that nothing heavy stands and the refusal comes from the unknown key.
    for (const auto& [key, level, wait, said] : std::initializer_list<Case>{{"hit_fly", 1, 0, true},
                                                                            {"fly_out", 1, 0.1, true},
                                                                            {"strikeout_us", 2, 0, true},
                                                                            {"walk", 1, 2.5, false},
                                                                            {"single_them", 1, 0.2, true},
                                                                            {"win", 4, 0, true},
                                                                            {"double_play", 3, 1, false},
                                                                            {"lose", 4, 0, true},
                                                                            {"no such word", 4, 9, false}}) {
        SCOPED_TRACE(key);
        for (double t = 0; t < wait; t += 0.1) caster.frame_step(0.1);
        EXPECT_EQ(caster.say(key, level, Caster::LASTS, {{"pos", "유격수"}}), said);
        EXPECT_EQ(caster.last_key == key, said);
        EXPECT_EQ(caster.text.find('{'), std::string::npos);
    }
    EXPECT_TRUE(caster.text.empty());
    caster.enabled = false;
    EXPECT_FALSE(caster.say("win", 4));
}

TEST(Commentary, SpeaksOfEveryPlayInEveryLanguage) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    std::set<std::string> keys, texts;
    for (const auto& [role, seed] : {std::pair("SS", 1), {"", 3}, {"", 4}}) {
        match.seed = seed;
        match.start_match(role);
        match.bench->auto_skip = false;
        ScriptedPlayer user(match, seed, {});
        for (int score = 0; match.phase != MatchPhase::finished;) {
            if (*role) user.step(1.0 / 60);
            match.advance(1.0 / 60);
            match.caster->frame_step(1.0 / 60);
            keys.insert(match.caster->last_key);
            texts.insert(match.caster->text);
            if (std::exchange(score, match.rules.score[0] + match.rules.score[1]) == score) continue;
            static const std::set<std::string> WORTH_A_RUN = {"score_us",    "score_them", "homerun_us", "homerun_them",
                                                              "double_play", "win",        "walkoff",    "lose"};
            EXPECT_TRUE(WORTH_A_RUN.contains(match.caster->last_key)) << match.caster->last_key << " at " << match.age;
        }
        EXPECT_EQ(match.caster->level, 4);
        // A word of level 4 left standing would outweigh the opening words of the next match,
        // which is played on the same match object.
        match.caster->hush();
    }
    // These have to turn up in the three matches taken together, so a change to the play under
    // seeds 1, 3 and 4 can lose one of them though the commentary itself has not changed.
    for (const char* key : {"play_ball", "inning_us", "inning_them", "hit_ground", "hit_fly", "hit_liner", "fly_out",
                            "ground_out_1", "strikeout_them", "walk", "single_us", "single_them", "score_us"}) {
        EXPECT_TRUE(keys.contains(key)) << key;
    }

    i18n::setup();
    for (const int language : {1, 2, 3, 4}) {
        i18n::set_language(language);
        for (const std::string& text : texts) {
            // A text that comes back unchanged counts as untranslated. The empty text is gathered
            // in frames when nothing is being said.
            EXPECT_TRUE(text.empty() || i18n::translated(text) != text) << text;
        }
    }
    i18n::set_language(1);
    // The sentence arrives with position and base already filled in, so the translation has to
    // find them inside it and carry them over.
    EXPECT_EQ(i18n::translated("유격수 잡아서… 1루 아웃!"), "Shortstop has it… out at first!");
    EXPECT_EQ(i18n::translated("3회말, 우리 팀 공격입니다."), "Inning 3, bottom: our team comes to bat.");
    i18n::shutdown();
}

// At the crack of his bat the user knows that it is gone, and only then.
TEST(Commentary, TellsAHomeRunFromALongOut) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("SS");
    ScriptedPlayer user(match, 1, {});
    for (Patience wait; wait(match.mode != UserMode::batting);) {
        user.step(1.0 / 60);
        match.advance(1.0 / 60);
    }
    const double park = ball_physics::wall_radius(0, -1);
    for (const double speed : {30.0, 36.0, 40.0, 44.0, 48.0, 53.0}) {
        // The launch is 0.5 rad, about 29 degrees, straight to centre: at 40 m/s that is 19.2 up
        // and 35.1 outward.
        const DVec3 from(0, 1, -0.3), velocity = speed * DVec3(0, std::sin(0.5), -std::cos(0.5));
        const std::vector<DVec3> flight = ball_physics::simulate(from, velocity, 8);
        // Gone means that some point of the flight is more than 1 m beyond the wall and still
        // above 1 m.
        const bool gone = std::ranges::any_of(flight, [&](const DVec3& at) { return -at.z > park + 1 && at.y > 1; });
        // Otherwise the word for the previous speed could still stand over this one.
        match.caster->hush();
        match.commentary->contact(from, velocity);
        EXPECT_EQ(match.caster->last_key == "homerun_us", gone) << speed;
    }
    // The fastest ball must be a home run, or the loop could pass with no ball gone at all.
    EXPECT_EQ(match.caster->last_key, "homerun_us");
    match.commentary->home_run();
    EXPECT_TRUE(match.caster->text.starts_with("담장 밖으로")) << match.caster->text;
}
