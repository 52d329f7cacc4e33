// Where shown texts go through before they are shown. Controls do it by themselves; who draws text calls translated().
// The game sets the function, and set_language() or refresh() when its answers have changed.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace engine::translation {

void set(std::function<std::string(std::string_view)> function);  // empty: texts are shown as written
void refresh();          // everything shown asks again
// "ko", "en", "ja", "zh_CN", "zh_TW": Chinese characters take that country's forms.
void set_language(std::string_view code);
uint32_t version();      // grows with set() and refresh()
std::string translated(std::string_view text);
// What somebody typed, to be part of a text that is shown: it stays as it is in every language. Only translated() may
// show what this answers.
std::string as_typed(std::string_view words);

}  // namespace engine::translation
