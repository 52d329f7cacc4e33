/*
 * Chooses the language and answers the engine's requests for translated text. setup() reads the
 * table, registers from_active() as the lookup, extends the fonts and activates the saved or the
 * system language. The index in the shared state then decides which translation from_active()
 * asks; set_language() moves it and writes the choice to the settings.
 */
#include "scripts/platform/i18n.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/core/log.h"
#include "engine/os/device.h"
#include "engine/text/font.h"
#include "engine/ui/translation.h"
#include "scripts/platform/i18n_translation.h"
#include "scripts/platform/settings_store.h"

namespace i18n {

namespace {

struct State {
    bool ready = false;
    int index = 0;
    std::vector<std::unique_ptr<I18nTranslation>> translations;  // of all languages but Korean, in their order
};
State state;

// For Korean the index is 0 and the subtraction wraps to the largest size_t, which is no valid
// place, so the text comes back as written. The same check covers a table that could not be read.
// For zh_CN, index 3 leads to place 2.
std::string from_active(std::string_view text) {
    const size_t place = size_t(state.index) - 1;  // Korean is none of them
    return place < state.translations.size() ? state.translations[place]->message(text) : std::string(text);
}

void read_table() {
    const auto file = engine::files::read_resource_text("assets/locale/strings.json");
    const auto table = file ? engine::json::parse(*file) : std::nullopt;
    if (!table || !table->is_object()) {
        engine::log_warning("no table of translations: all texts stay Korean");
        return;
    }
    // Starts at 1 to leave out Korean, so the translation for LOCALES[i] lies at i - 1, as
    // from_active() expects.
    for (size_t i = 1; i < LOCALES.size(); ++i) {
        state.translations.push_back(std::make_unique<I18nTranslation>());
        state.translations.back()->setup(LOCALES[i], *table);
    }
}

void add_cjk_fallback() {
    constexpr char32_t FIRST_RADICAL = 0x2e80, LAST_BROAD_FORM = 0xffef;
    const auto fallback = engine::Font::when_needed("assets/locale/cjk_fallback.otf", FIRST_RADICAL, LAST_BROAD_FORM);
    std::vector<std::shared_ptr<engine::Font>> faces{engine::Font::built_in()};
    for (const char* name : {"assets/ui_font.otf", "assets/ui_bold.otf", "assets/ui_black.otf"}) {
        if (engine::files::resource_exists(name)) faces.push_back(engine::Font::load(name));
    }
    for (const auto& face : faces) {
        // A face that already has this fallback is passed over, so it is not added twice.
        if (face && std::ranges::find(face->fallbacks(), fallback) == face->fallbacks().end()) {
            face->add_fallback(fallback);
        }
    }
}

// The first fitting beginning wins, so plain "zh" must come after the longer ones: "zh_Hant_HK"
// gives zh_TW, while "zh_Hans" falls through to zh_CN. Whatever fits none, an empty locale
// included, gives English.
std::string_view language_of(std::string_view system_locale) {
    constexpr std::pair<std::string_view, std::string_view> BEGINNINGS[] = {
        {"zh_TW", "zh_TW"}, {"zh_HK", "zh_TW"}, {"zh_Hant", "zh_TW"}, {"zh", "zh_CN"}, {"ja", "ja"}, {"ko", "ko"}};
    for (const auto& [beginning, code] : BEGINNINGS) {
        if (system_locale.starts_with(beginning)) return code;
    }
    return "en";
}

// An unknown code, perhaps from the settings file, falls back to index 0, Korean.
void activate(std::string_view code) {
    const auto found = std::ranges::find(LOCALES, code);
    state.index = found == LOCALES.end() ? 0 : int(found - LOCALES.begin());
    engine::translation::set_language(LOCALES[size_t(state.index)]);
}

}  // namespace

void setup() {
    if (state.ready) return;
    state.ready = true;
    read_table();
    engine::translation::set(from_active);
    add_cjk_fallback();
    const std::string saved = settings_store::read().text("ui", "language");
    // The language taken from the system is not written to the settings, so it is looked up afresh
    // at each start until the player chooses one.
    activate(saved.empty() ? language_of(engine::device().locale) : saved);
}

void shutdown() {
    engine::translation::set({});
    // Clears ready as well, so setup() can run again afterwards.
    state = {};
}

int current_index() { return state.index; }

// An index of 9 is taken as 4, zh_TW. The language is switched before it is saved, so a failed
// write costs only a warning and the choice holds for this run.
void set_language(int index) {
    const std::string_view code = LOCALES[size_t(std::clamp(index, 0, int(LOCALES.size()) - 1))];
    activate(code);
    const engine::Error error =
        settings_store::update([&](engine::SettingsFile& file) { file.set("ui", "language", std::string(code)); });
    if (error == engine::Error::ok) return;
    engine::log_warning(std::string("language not saved: ") + engine::error_name(error));
}

bool in_chinese_characters() {
    const std::string_view language = LOCALES[size_t(state.index)];
    return language == "ja" || language.starts_with("zh");
}

std::string translated(std::string_view text) { return engine::translation::translated(text); }

// as_typed() keeps a player's own name out of translation. The default team name goes back plain,
// so the lookup can still translate it.
std::string name(std::string_view typed) {
    constexpr std::string_view TEAM_WITHOUT_NAME = "우리 팀";
    return typed == TEAM_WITHOUT_NAME ? std::string(typed) : engine::translation::as_typed(typed);
}

}  // namespace i18n
