/*
 * Checks how UTF-8 is counted, cut, decoded and trimmed.
 */
#include "engine/core/text.h"

#include <gtest/gtest.h>

using namespace engine;

TEST(Text, CountsAndCutsCharactersNotBytes) {
    EXPECT_EQ(character_count("투수 P·1"), 6u);
    EXPECT_EQ(first_characters("한국야구", 2), "한국");
    // The ball is two code points, the sign and its variation selector; a limit beyond the end
    // gives the whole text.
    EXPECT_EQ(first_characters("⚾️", 9), "⚾️");
}

TEST(Text, DamagedBytesBecomeReplacementSignsOneEach) {
    // In the last one "a" stays and the three bytes of the broken sign give three replacements:
    // four in, four out.
    for (const char* damaged : {"\xff", "\xc3", "\xe0\x80", "\xed\xa0\x80", "a\xf0\x9f\x92"}) {
        const std::u32string text = to_utf32(damaged);
        EXPECT_EQ(text.size(), std::string(damaged).size()) << damaged;
        EXPECT_NE(text.find(U'\ufffd'), std::u32string::npos);
    }
}

TEST(Text, BlanksOfEveryWidthAreTrimmed) {
    EXPECT_EQ(trimmed(" \u3000\t한 국\u3000 \n"), "한 국");
    EXPECT_EQ(trimmed("\u3000\u3000\u200b"), "");
    // The full stop shares its first two bytes with the wide blank U+3000, so trimming byte by
    // byte would damage it.
    EXPECT_EQ(trimmed("。"), "。");
}
