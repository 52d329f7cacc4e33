// How near a press came to its moment.
#pragma once

#include <array>
#include <cstdint>

enum class Timing : uint8_t { none, early, accurate, perfect, late, never_pressed };

constexpr const char* words_for(Timing timing) {
    constexpr std::array WORDS = {"", "빠름", "정확", "퍼펙트", "늦음", "놓는 입력 없음"};
    return WORDS[size_t(timing)];
}
