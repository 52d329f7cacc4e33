// The values that messages between two friends call by their names. Only these enums can be sent: so devices that know
// other values also tell each other another revision (play_records.h).
#pragma once

#include <concepts>
#include <string>

#include "engine/core/enum_names.h"
#include "scripts/match/match_partner.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/referee/match_rules.h"
#include "scripts/referee/match_scene.h"

template <class... ENUMS> struct SpokenEnums {
    template <class T> static constexpr bool has = (std::same_as<T, ENUMS> || ...);
    static std::string all_names() {
        std::string names;
        const auto add = [&](const auto& of_one) {
            for (const std::string_view name : of_one) (names += name) += ' ';
        };
        (add(engine::enum_names::all<ENUMS>), ...);
        return names;
    }
};
using Spoken =
    SpokenEnums<MatchPhase, Verdict, Ruling, OutReason, Catching::Phase, Batting::Phase, MatchPartner::Event>;

template <class T>
    requires Spoken::has<T>
std::string spoken(T value) {
    return std::string(engine::enum_names::of(value));
}
