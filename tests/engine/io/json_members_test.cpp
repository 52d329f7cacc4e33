/*
 * Holds json::members, which splits an object without reading its values, against the full reader:
 * both must accept the same texts, at the same depth of 32.
 */
#include "engine/io/json_members.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "support/mutants.h"

using namespace engine;

// Another reader judges the same texts: what is passed on unread must be sound for everybody.
TEST(JsonMembers, TakesExactlyWhatTheJsonReaderTakes) {
    const std::vector<std::string> samples = {
        R"({"frame":"e30=","aim":[0.5,-1.25e-3],"run":{"on":true,"name":"한빛 \ud83d\ude00\n","x":null}})",
        R"({ "a" : [ ] , "b" : { } , "c":[[1],[-0,2E+9]], "é😀":"\"\\\/\b\f\r\t" })"};
    // A fixed seed gives the same mutants in each run.
    Random random(7);
    int sound = 0;
    for (int i = 0; i < 100'000; ++i) {
        const std::string text = test_support::mutant(random, samples);
        const auto expected = json::parse(text, 32);
        const auto members = json::members(text, 32);
        // The one difference allowed: a sound text that is no object, such as a list, has no
        // members.
        ASSERT_EQ(members.has_value(), expected && expected->is_object()) << text;
        if (!members) continue;
        ++sound;
        for (const json::Member& member : *members) ASSERT_TRUE(json::parse(member.value)) << text;
    }
    // Guards against a test that passes because hardly a mutant was sound.
    EXPECT_GT(sound, 1000);
}

TEST(JsonMembers, GivesEachValueAsItIsWritten) {
    const auto members = json::members(R"( {"a" : 1.50 ,"b":{"c": [ ]}} )", 32);
    ASSERT_TRUE(members);
    ASSERT_EQ(members->size(), 2u);
    EXPECT_EQ(members->at(0).name, "a");
    // The digits stay as written, with the last zero that a number would lose; blanks around a
    // value are dropped, those inside it stay.
    EXPECT_EQ(members->at(0).value, "1.50");
    EXPECT_EQ(members->at(1).value, R"({"c": [ ]})");
}
