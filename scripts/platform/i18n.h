// The language of the game. All texts are written in Korean and translated when they are shown; this module reads the
// table, chooses the language and hands the lookup to the engine. Only the player's own choice is ever saved.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace i18n {

inline constexpr std::array<std::string_view, 5> LOCALES{"ko", "en", "ja", "zh_CN", "zh_TW"};

void setup();                  // before anything is shown; once a run, later calls do nothing
void shutdown();               // texts are shown as written from here on
int current_index();           // into LOCALES
bool in_chinese_characters();  // the language is written with them
void set_language(int index);  // clamped; shown at once and saved

// For texts that are put together by hand. Controls and ui_kit::text translate by themselves.
std::string translated(std::string_view text);
// The name that a player typed, for a text that is shown: no language changes it. The game's own name for whoever typed
// none is a word like others.
std::string name(std::string_view typed);

}  // namespace i18n
