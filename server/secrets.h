// Tokens and codes that nobody can guess, and how they are kept: never themselves, only their hashes.
#pragma once

#include <string>
#include <string_view>

namespace server {

std::string random_token(size_t characters);  // lower-case hex
std::string random_code(size_t characters);   // capitals and digits that nobody mistakes for one another
std::string hash_of(std::string_view token);  // what is stored and compared
// A text that its maker knows again without having kept it, as long as only he has the key.
inline constexpr size_t SEAL_DIGITS = 32;  // at its end
std::string sealed(const std::string& text, std::string_view key);
bool is_sealed(std::string_view text, std::string_view key);
bool same_secret(std::string_view a, std::string_view b);  // takes as long wherever they differ

}  // namespace server
