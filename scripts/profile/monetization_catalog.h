// What diamonds buy and what they will cost. The diamond packs are a price list: nothing here takes money.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace monetization_catalog {

// The paid part of each diamond pack follows this rate: 3000 * 11 = 33000. The bonus comes on top
// and is left out.
inline constexpr int64_t BASE_KRW_PER_DIAMOND = 11;
// Each coin pack keeps to this rate, with no rebate for size: 50 * 20 = 1000 and 600 * 20 = 12000.
inline constexpr int64_t COINS_PER_DIAMOND = 20;

struct CoinPack {
    std::string_view id;
    int64_t diamonds, coins;
};
inline constexpr std::array<CoinPack, 3> COIN_PACKS = {
    {{"coins_1000", 50, 1000}, {"coins_5000", 250, 5000}, {"coins_12000", 600, 12000}}};

struct DiamondPack {
    std::string_view id;
    int64_t krw, paid, bonus;
};
inline constexpr std::array<DiamondPack, 6> DIAMOND_PACKS = {{{"diamonds_100", 1100, 100, 0},
                                                              {"diamonds_500", 5500, 500, 20},
                                                              {"diamonds_1000", 11000, 1000, 100},
                                                              {"diamonds_3000", 33000, 3000, 450},
                                                              {"diamonds_5000", 55000, 5000, 1000},
                                                              {"diamonds_10000", 110000, 10000, 2500}}};

// Takes the list by reference, so the pointer returned leads into the constant array itself and
// stays valid as long as the program runs. Ids are compared exactly.
template <class Packs>
constexpr auto _find(const Packs& packs, std::string_view id) -> const typename Packs::value_type* {
    for (const auto& pack : packs) {
        if (pack.id == id) return &pack;
    }
    return nullptr;
}
// nullptr for any other id.
constexpr const CoinPack* coin_pack(std::string_view id) { return _find(COIN_PACKS, id); }
constexpr const DiamondPack* diamond_pack(std::string_view id) { return _find(DIAMOND_PACKS, id); }
// Values diamonds at the base rate, without any bonus: 50 come to 550.
constexpr int64_t reference_krw(int64_t diamonds) { return diamonds * BASE_KRW_PER_DIAMOND; }

}  // namespace monetization_catalog
