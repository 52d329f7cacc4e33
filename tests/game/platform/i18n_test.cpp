/*
 * Checks how the language is chosen and how a text is found in it. The Language tests work on the
 * global i18n state, fed by the locale of the device and by the settings file, and go through
 * setup() and shutdown() as a start and an end of the game would. The Translation tests build an
 * I18nTranslation from a small table and check its order of search, its filling of places and its
 * bounded memory. The last one reads the table of strings that belongs to the game and checks that
 * it is complete.
 */
#include "scripts/platform/i18n.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "scripts/platform/i18n_translation.h"
#include "scripts/platform/settings_store.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

namespace {

class Language : public testing::Test {
protected:
    // setup() needs the real table of strings, which is read from the checkout.
    Language() { engine::files::set_resource_root(checkout::folder()); }
    ~Language() override {
        i18n::shutdown();
        // The device is shared with later tests, which must not inherit a locale from here.
        engine::device().locale = "ko_KR";
    }
    static std::string_view chosen() { return i18n::LOCALES[size_t(i18n::current_index())]; }
    static std::string saved() { return settings_store::read().text("ui", "language"); }
    const TemporaryFolder folder;
};

// The table must be valid JSON, as the result of parse() is dereferenced at once.
I18nTranslation english(const char* table) {
    I18nTranslation translation;
    translation.setup("en", *engine::json::parse(table));
    return translation;
}

}  // namespace

TEST_F(Language, Follows_the_system_until_the_player_chooses) {
    // Hong Kong, Taiwan and any locale marked Hant get traditional characters, Singapore
    // simplified ones. A language that is not offered, or no locale at all, gives English.
    const std::pair<const char*, const char*> cases[] = {
        {"zh_HK", "zh_TW"}, {"zh_TW", "zh_TW"}, {"zh_Hant_MO", "zh_TW"}, {"zh_SG", "zh_CN"},
        {"ja_JP", "ja"},    {"ko_KR", "ko"},    {"pt_BR", "en"},         {"", "en"}};
    for (const auto& [locale, language] : cases) {
        engine::device().locale = locale;
        i18n::setup();
        EXPECT_EQ(chosen(), language) << locale;
        i18n::shutdown();
    }
    // Following the system must not be saved as a choice, or a later change of the system language
    // would have no effect.
    EXPECT_EQ(saved(), "");
}

TEST_F(Language, Chosen_one_shows_at_once_and_stays) {
    i18n::setup();
    i18n::set_language(7);
    EXPECT_EQ(chosen(), "zh_TW");
    EXPECT_EQ(i18n::translated("설치 완료"), "安裝完成");
    i18n::shutdown();
    // After shutdown() a text comes back as it went in, so the next check can only pass if setup()
    // reads the saved choice.
    EXPECT_EQ(i18n::translated("설치 완료"), "설치 완료");
    i18n::setup();
    EXPECT_EQ(chosen(), "zh_TW");
}

TEST_F(Language, Unknown_saved_one_is_Korean) {
    engine::device().locale = "ja_JP";
    settings_store::update([](engine::SettingsFile& file) { file.set("ui", "language", "fr"); });
    i18n::setup();
    // Neither the Japanese of the system nor English: a saved value that is not offered leads to
    // the first language.
    EXPECT_EQ(i18n::current_index(), 0);
    EXPECT_EQ(i18n::translated("설치 완료"), "설치 완료");
}

TEST(Translation, Finds_whole_texts_then_patterns_then_words) {
    const I18nTranslation translation = english(R"table({
        "투수": {"en": "Pitcher"}, "포수": {"en": "Catcher"}, "수비수": {"ja": "野手"},
        "도루": {"en": "Steals"}, "도루 저지": {"en": "Holding runners"},
        "{} 대 {}": {"en": "{} against {}"}, "{} 대 {} 무승부": {"en": "{} and {} drew"},
        "{}점 (최고 {}점)": {"en": "{} points, best {}"},
        "{}: {} 회": {"en": "{}"},
        "더 {}": {"en": "{} more, {}"},
        "a.b{}": {"en": "dot {}"},
        "<{}{}>": {"en": "{}|{}"}})table");
    // Parts caught by a pattern are translated only if the whole part is in the table. So "투수 ·
    // 포수" stays as it is in front of " 대 ", though on its own it is translated word by word. A dot
    // in a pattern is only a dot, and a part takes whole characters, since 가 is several bytes long
    // in UTF-8.
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"투수", "Pitcher"},
        {"수비수", "수비수"},                              // not in this language
        {"투수 대 포수", "Pitcher against Catcher"},
        {"투수 대 포수 무승부", "Pitcher and Catcher drew"},  // by the pattern that says most
        {"가 대 나 대 다", "가 against 나 대 다"},          // the first part is the shortest
        {"투수 · 포수 대 {}", "투수 · 포수 against {}"},    // only whole parts are translated; no part is filled again
        {"12점 (최고 30점)", "12 points, best 30"},
        {"안타: 3 회", "안타"},                            // fewer places than parts
        {"더 5", "5 more, {}"},                            // and more
        {"더 ", "더 "},                                    // no part is empty
        {"더 5\n6", "더 5\n6"},                            // or longer than a line
        {"a.b1", "dot 1"},
        {"axb1", "axb1"},
        {"<가나다>", "가|나다"},                           // whole characters
        {"투수 · 포수", "Pitcher · Catcher"},
        {"투수  3명\n포수", "Pitcher  3명\nCatcher"},
        {"모르는 말", "모르는 말"},
        {"도루 저지 +5%   도루 3", "Holding runners +5%   Steals 3"},  // a phrase before its words
    };
    // The second round meets texts that were already asked for, so remembered answers must equal
    // those worked out.
    for (int again = 0; again < 2; ++again) {
        for (const auto& [source, shown] : cases) EXPECT_EQ(translation.message(source), shown) << source;
    }
}

TEST(Translation, Remembers_a_bounded_number_of_texts) {
    const I18nTranslation translation = english(R"({"{}점": {"en": "{} points"}})");
    for (int i = 0; i < 10000; ++i) {
        ASSERT_EQ(translation.message(std::to_string(i) + "점"), std::to_string(i) + " points");
        // Each text is new, so without a limit the memory would grow to 10000. The translations
        // must stay right while old ones are dropped.
        ASSERT_LE(translation.cached(), I18nTranslation::MOST_CACHED + 1);
    }
}

// A text that lacks a language or a place for a number shows it on screen.
TEST(Translation, Table_is_whole) {
    engine::files::set_resource_root(checkout::folder());
    const auto file = engine::files::read_resource_text("assets/locale/strings.json");
    const auto table = engine::json::parse(file.value_or(""));
    // An empty or missing table would let the loop below pass without checking anything.
    ASSERT_TRUE(table && table->size() > 100);
    const auto places = [](const std::string& text) {
        size_t count = 0;
        // Moves on by the two characters of the pair, so "{}점 (최고 {}점)" counts as 2.
        for (size_t at = 0; (at = text.find("{}", at)) != std::string::npos; at += 2) ++count;
        return count;
    };
    for (const auto& [korean, languages] : table->items()) {
        for (const std::string_view code : {"en", "ja", "zh_CN", "zh_TW"}) {
            const std::string text = engine::json::text(engine::json::at(languages, code));
            EXPECT_FALSE(text.empty()) << korean << " " << code;
            // With fewer places a value would vanish from the text, and with more a bare {} would
            // be shown.
            EXPECT_EQ(places(text), places(korean)) << korean << " " << code;
        }
    }
}
