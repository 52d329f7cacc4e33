// The names of an enum's values as the code writes them, for records that are read elsewhere. Its values count from 0
// without a gap. Who adds one has its name here by itself.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>
#include <utility>

namespace engine::enum_names {

// "" where the enum has no such value: compilers then write it as a number.
template <auto VALUE> constexpr std::string_view of_value() {
    std::string_view told = __PRETTY_FUNCTION__;
    constexpr std::string_view BEFORE = "VALUE = ";
    told.remove_prefix(told.find(BEFORE) + BEFORE.size());
    told = told.substr(0, told.find_first_of(";]"));
    const size_t scope = told.rfind("::");
    return told.find('(') != told.npos || scope == told.npos ? "" : told.substr(scope + 2);
}

template <class T> constexpr auto make() {
    constexpr size_t MOST = 64;
    constexpr auto possible = []<size_t... INDEX>(std::index_sequence<INDEX...>) {
        return std::array{of_value<T(INDEX)>()...};
    }(std::make_index_sequence<MOST>());
    constexpr size_t count = size_t(std::ranges::find(possible, "") - possible.begin());
    static_assert(count > 0 && count < MOST, "values count from 0 without a gap, and there are fewer than MOST");
    std::array<std::string_view, count> names;
    std::copy_n(possible.begin(), count, names.begin());
    return names;
}
template <class T> inline constexpr auto all = make<T>();

template <class T> constexpr std::string_view of(T value) { return all<T>[size_t(value)]; }

template <class T> constexpr std::optional<T> find(std::string_view name) {
    const auto found = std::ranges::find(all<T>, name);
    return found == all<T>.end() ? std::nullopt : std::optional(T(found - all<T>.begin()));
}

}  // namespace engine::enum_names
