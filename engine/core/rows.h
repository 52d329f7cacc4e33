// Tables with a row for each value of an enum, in its order, so that a value finds its row by itself. Who adds a value
// and forgets the row is told by static_assert(one_each(ROWS, &Row::value), "what to do").
#pragma once

#include <array>
#include <cstddef>

namespace engine {

template <class Row, size_t COUNT, class Value>
consteval bool one_each(const std::array<Row, COUNT>& rows, Value Row::*value) {
    for (size_t i = 0; i < COUNT; ++i) {
        if (size_t(rows[i].*value) != i) return false;
    }
    return true;
}

}  // namespace engine
