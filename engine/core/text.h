// Texts are UTF-8. Lengths and cuts count characters (code points), never bytes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Damaged bytes come out as U+FFFD, one each.
std::u32string to_utf32(std::string_view text);
std::string to_utf8(std::u32string_view text);
size_t character_count(std::string_view text);
std::string first_characters(std::string_view text, size_t count);

std::string trimmed(std::string_view text);  // of blanks, tabs, line ends
std::vector<std::string> split(std::string_view text, std::string_view mark);
std::string join(const std::vector<std::string>& parts, std::string_view mark);
std::string replaced(std::string text, std::string_view what, std::string_view by);
std::string repeated(std::string_view text, int times);
std::string upper_ascii(std::string text);
std::string lower_ascii(std::string text);
// As printf. Always with a point in reals, whatever the locale.
std::string format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

}  // namespace engine
