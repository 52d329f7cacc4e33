/*
 * Loads the real typefaces and checks them from the file up to broken lines: which font supplies a
 * glyph, how wide text is, where the caret stands, how a glyph is drawn and where lines end.
 * Shaping is the common step, and its glyphs name the font they came from, which is how the
 * fallback cases are judged. Expected values are mostly relations between two measurements, so few
 * depend on exact typeface figures.
 */
#include "engine/text/text_layout.h"

#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "support/checkout.h"

namespace engine {

class FontTest : public ::testing::Test {
protected:
    void SetUp() override {
        // Set again for each test, because one of them moves the root to another folder.
        files::set_resource_root(checkout::folder());
        bold = Font::load("assets/ui_bold.otf");
        display = Font::load("assets/ui_display.ttf");
        far_east = Font::load("assets/locale/cjk_fallback.otf");
        ASSERT_TRUE(bold && display && far_east);
    }
    std::shared_ptr<Font> bold, display, far_east;
};

TEST_F(FontTest, missing_and_damaged_files_are_no_fonts) {
    LogCapture log;
    EXPECT_EQ(Font::load("assets/no_such_font.otf"), nullptr);
    EXPECT_EQ(Font::read(Bytes{1, 2, 3}), nullptr);
    // The same pointer as in SetUp: loading a name twice shares one font while it is in use.
    EXPECT_EQ(Font::load("assets/ui_bold.otf"), bold);
}

TEST_F(FontTest, faces_have_what_the_screens_show) {
    // The Korean faces carry Hangul and the signs; two signs come with the program, the far east from its own face.
    for (const char* name : {"assets/ui_font.otf", "assets/ui_bold.otf", "assets/ui_black.otf"}) {
        const auto font = Font::load(name);
        // Split into code points first, since each of these signs takes several bytes in UTF-8.
        for (const char32_t c : to_utf32("가뷁힣AZaz09Ⅱ▶▲▼●◎♥★✓›‹·…→←↑↓↖↗↙↘°−–—×≤‘’")) {
            EXPECT_TRUE(font->has_character(c)) << name << " " << to_utf8(std::u32string(1, c));
        }
    }
    for (const char32_t c : to_utf32("💎🔒→")) EXPECT_TRUE(Font::built_in()->has_character(c));
    for (const char32_t c : to_utf32("日本語投球モード简体中文垒繁體中文壘")) EXPECT_TRUE(far_east->has_character(c));
}

TEST_F(FontTest, missing_letters_come_from_the_chain_and_its_chains) {
    const auto used = [](const Font& font, const char* text) { return font.shape(text)->glyphs.front().font; };
    // Also what was shaped before the chain grew.
    const auto title = Font::read(*files::read_resource("assets/ui_display.ttf"));
    // Read from bytes, so the chain built here does not hang on the font that load shares under
    // this name.
    const auto heavy = Font::read(*files::read_resource("assets/ui_black.otf"));
    // With no font in the chain to help, the title font answers with its own glyph for missing
    // letters. The same letter is asked again below, so a remembered answer would show.
    EXPECT_EQ(used(*title, "語"), title.get());
    title->add_fallback(heavy);
    heavy->add_fallback(far_east);
    EXPECT_EQ(used(*title, "A"), title.get());
    EXPECT_EQ(used(*title, "가"), heavy.get());
    // Two links deep: title lacks the letter, heavy lacks it too, and far_east is known only to
    // heavy.
    EXPECT_EQ(used(*title, "語"), far_east.get());
    EXPECT_EQ(used(*title, "💎"), Font::built_in().get());
    far_east->add_fallback(title);  // a ring of fonts ends all the same
    // No font has this code point, so the search runs through the whole ring and must come back to
    // where it began.
    EXPECT_EQ(used(*title, "\U0010FFFF"), title.get());
}

TEST_F(FontTest, a_large_face_is_read_when_a_letter_needs_it) {
    int read = 0;
    files::resource_read = [&read](std::string_view, const Bytes&) { ++read; };
    const auto title = Font::read(*files::read_resource("assets/ui_display.ttf"));
    // Reading the title font was counted as well; only the late face matters from here.
    read = 0;
    files::set_resource_root(checkout::folder() + "/assets");  // a name that no other test has loaded
    // The range lets the font tell without opening the file that a letter cannot be there. "가" is
    // U+AC00 and lies inside; "A" (U+0041) and the gem (U+1F48E) lie outside, so neither causes a
    // read.
    title->add_fallback(Font::when_needed("ui_black.otf", 0x2e80, 0xffef));
    const auto used = [&](const char* text) { return title->shape(text)->glyphs.front().font; };
    EXPECT_EQ(used("A"), title.get());
    EXPECT_EQ(used("💎"), Font::built_in().get());
    EXPECT_EQ(read, 0);
    EXPECT_EQ(used("가"), title->fallbacks().front().get());
    EXPECT_EQ(used("나"), title->fallbacks().front().get());
    EXPECT_EQ(read, 1);
    // The hook refers to a local counter and would outlive it.
    files::resource_read = {};
}

TEST_F(FontTest, chinese_characters_take_the_forms_of_the_language) {
    const auto form = [&](const char* language, const char* text) {
        // The language belongs to all fonts together, so it has to be set before each shaping.
        Font::set_language(language);
        return far_east->shape(text)->glyphs.front().id;
    };
    const uint32_t simplified = form("zh_CN", "骨"), japanese = form("ja", "骨"), traditional = form("zh_TW", "骨");
    EXPECT_NE(simplified, japanese);
    EXPECT_NE(simplified, traditional);
    EXPECT_EQ(form("ko", "骨"), simplified);
    EXPECT_EQ(form("ja", "一"), form("ko", "一"));
}

TEST_F(FontTest, width_grows_with_size_and_sums_up) {
    const float width = bold->width("투구 연습 3-2", 20);
    EXPECT_GT(width, 60);
    // From size 20 to 50 is a factor of 2.5.
    EXPECT_NEAR(bold->width("투구 연습 3-2", 50), width * 2.5f, 0.01f);
    EXPECT_NEAR(bold->width("투구", 20) + bold->width(" 연습 3-2", 20), width, 0.5f);
    EXPECT_EQ(bold->width("", 20), 0);
}

TEST_F(FontTest, caret_positions_go_up_and_back) {
    const auto shaped = bold->shape("홈런 AV12💎!");
    // Two syllables, a blank, four Latin characters, the gem and the mark make nine, hence ten
    // caret positions from 0 to 9.
    ASSERT_EQ(shaped->characters, 9u);
    EXPECT_EQ(shaped->position_of(0), 0);
    EXPECT_FLOAT_EQ(shaped->position_of(9), shaped->width);
    for (size_t i = 1; i <= 9; ++i) {
        EXPECT_GT(shaped->position_of(i), shaped->position_of(i - 1));
        // The small step keeps rounding from landing just before the boundary.
        EXPECT_EQ(shaped->character_at(shaped->position_of(i) + 0.01f), i);
    }
}

TEST_F(FontTest, drawn_glyph_lies_on_the_baseline_and_its_outline_around_it) {
    const uint32_t glyph = bold->shape("H")->glyphs.front().id;
    const GlyphPicture plain = bold->draw_glyph(glyph, 100), outlined = bold->draw_glyph(glyph, 100, 0, 10);
    // Heights count downward from the baseline, so the top of a capital is negative and its bottom
    // is near 0.
    EXPECT_NEAR(-plain.top, bold->cap_height(100), 1);
    EXPECT_NEAR(plain.top + plain.height, 0, 1);
    // An outline of 10 lies half outside the shape: 5 more on each side, thus 10 wider and 5
    // further left.
    EXPECT_NEAR(outlined.width - plain.width, 10, 2);
    EXPECT_NEAR(outlined.left, plain.left - 5, 1);
    // Filled behind the letter: its middle bar has no hole.
    EXPECT_EQ(outlined.cover[size_t(outlined.height / 2) * size_t(outlined.width) + size_t(outlined.width / 2)], 255);
    // A blank has an empty picture, which is a valid result.
    EXPECT_EQ(bold->draw_glyph(bold->shape(" ")->glyphs.front().id, 100).width, 0);
}

TEST_F(FontTest, lines_break_at_blanks_and_keep_every_character) {
    const std::string text = "공이 떨어지는 곳으로 먼저 달려가세요.\n\n조이스틱을 놓으면 멈춥니다. 아주아주아주긴낱말하나";
    for (const float width : {60.0f, 130.0f, 400.0f, 2000.0f}) {
        SCOPED_TRACE(width);
        const std::u32string all = to_utf32(text);
        size_t shown_to = 0;
        for (const TextLine& line : break_lines(*bold, text, 22, width)) {
            EXPECT_LE(line.width, width + 0.1f);
            EXPECT_EQ(to_utf8(all.substr(line.first, character_count(line.text))), line.text);
            // Nothing but blanks and line ends lies between two lines.
            for (size_t i = shown_to; i < line.first; ++i) EXPECT_TRUE(all[i] == ' ' || all[i] == '\n') << i;
            shown_to = line.first + character_count(line.text);
        }
        EXPECT_EQ(shown_to, all.size());
    }
    // With no width given only the two line ends break the text, and the empty line between them
    // counts.
    EXPECT_EQ(break_lines(*bold, text, 22).size(), 3u);
    EXPECT_EQ(break_lines(*bold, "", 22, 100).size(), 1u);
    // A line exactly as wide as its room must not break.
    EXPECT_EQ(break_lines(*bold, "가나 다라", 22, bold->width("가나 다라", 22)).size(), 1u);
    // Chinese breaks between characters, but a comma never begins a line.
    for (const TextLine& line : break_lines(*far_east, "投手准备投球，跑垒员离垒，投手准备投球，跑垒员离垒", 20, 121)) {
        EXPECT_FALSE(line.text.starts_with("，"));
        EXPECT_LE(line.width, 121.1f);
    }
}

TEST_F(FontTest, cut_text_fits_with_dots) {
    EXPECT_EQ(cut_to_width(*bold, "선수 등록", 22, 500), "선수 등록");
    const std::string cut = cut_to_width(*bold, "아주 긴 선수 이름입니다", 22, 120);
    EXPECT_TRUE(cut.ends_with("…"));
    EXPECT_TRUE(cut.starts_with("아주 긴"));
    EXPECT_LE(bold->width(cut, 22), 120);
    // When not even one letter fits, the dots stay, though they are wider than the room.
    EXPECT_EQ(cut_to_width(*bold, "가", 22, 1), "…");
}

}  // namespace engine
