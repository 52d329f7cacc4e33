// Characters of the profile: who is played, how strong he is, what more strength costs.
#include <algorithm>
#include <numeric>
#include <tuple>

#include "scripts/profile/demo_profile.h"
#include "scripts/profile/position_affinity.h"

using balance_rules::CHARACTERS;

// Keeps the order of CHARACTERS, whose first PLAYABLE rows are the playable ones; best_player
// settles ties by this order.
std::vector<std::string_view> DemoProfile::playable_character_ids() {
    std::vector<std::string_view> ids;
    for (size_t i = 0; i < balance_rules::PLAYABLE; ++i) ids.push_back(CHARACTERS[i].id);
    return ids;
}

// A stored choice that is not playable counts as "normal", so callers can use the answer as an
// index into CHARACTERS without checking it.
std::string DemoProfile::gameplay_character_id() const {
    return balance_rules::is_playable(selected_character) ? selected_character : "normal";
}

std::string_view DemoProfile::primary_position() const { return position_affinity::primary(gameplay_character_id()); }

bool DemoProfile::can_play_position(std::string_view position) const {
    return position_affinity::allows(gameplay_character_id(), position);
}

std::string_view DemoProfile::best_player(std::string_view position) const {
    std::string_view best = "normal";
    // Compared by total levels first, then by whether the position is the character's primary one:
    // (3, true) beats (3, false) but loses to (4, false). The start at -1 lets an untrained
    // character win; if nobody qualifies, "normal" stays.
    std::tuple<int, bool> most{-1, false};
    for (const std::string_view id : playable_character_ids()) {
        if (!_owns_character(id) || !position_affinity::allows(id, position)) continue;
        const auto& levels = upgrades[size_t(balance_rules::character_index(id))];
        const std::tuple trained(std::accumulate(levels.begin(), levels.end(), 0),
                                 position_affinity::primary(id) == position);
        if (trained < most) continue;  // of equals the dearer one stands behind
        most = trained;
        best = id;
    }
    return best;
}

int DemoProfile::level(std::string_view stat, std::string_view character) const {
    const int row = balance_rules::character_index(character.empty() ? gameplay_character_id() : character);
    const int column = balance_rules::stat_index(stat);
    // An unknown character or stat reads as level 0, so upgrade_cost has to check the stat
    // separately.
    return row < 0 || column < 0 ? 0 : upgrades[size_t(row)][size_t(column)];
}

int64_t DemoProfile::upgrade_cost(std::string_view stat, std::string_view character) const {
    const std::string id = character.empty() ? gameplay_character_id() : std::string(character);
    const int now = level(stat, id);
    if (balance_rules::stat_index(stat) < 0 || now >= balance_rules::MAX_LEVEL) return -1;
    if (stat == "control" && position_affinity::primary(id) != "P") return -1;
    // Level 0 costs 60 coins, level 3 costs 180.
    return 60 + 40 * now;
}

ProfileStats DemoProfile::stats(std::string_view character, bool include_growth) const {
    const std::string played = gameplay_character_id();
    // An unknown id falls back to the first row, and from here on id is that row's own.
    const int row = std::max(balance_rules::character_index(character.empty() ? played : character), 0);
    const balance_rules::Character& archetype = CHARACTERS[size_t(row)];
    const std::string id(archetype.id);

    ProfileStats out;
    out.character_id = id;
    out.name = archetype.name;
    // Without growth the levels stay at zero, so the formula below leaves the base rating as it
    // is.
    if (include_growth) out.levels = upgrades[size_t(row)];
    Ratings looks;
    out.body_kind = id;
    if (modular_equipment::is_kind(id)) {
        out.body_kind = "custom:" + id;
    } else if (id == played && (custom_appearance.enabled || !equipped_skin.empty())) {
        out.body_kind = "custom:" + (modular_equipment::is_kind(custom_appearance.base) ? custom_appearance.base : id);
        // Looks touch the ratings of the played character only, and not those of a modular kind,
        // which the branch above has already taken.
        looks = character_appearance::stat_modifiers(custom_appearance);
    }
    for (size_t i = 0; i < balance_rules::RATINGS.size(); ++i) {
        const auto rating = balance_rules::RATINGS[i];
        // levels[i] belongs to RATINGS[i]: both lists must keep the same order, or training would
        // raise the wrong rating.
        out.*rating = archetype.base.*rating * (1.0 + out.levels[i] * balance_rules::GROWTH_PER_LEVEL) * looks.*rating;
    }
    return out;
}

// A competitive match leaves trained levels out unless COMPETITIVE_GROWTH_ENABLED is set. The
// position is applied last, on the finished ratings.
ProfileStats DemoProfile::match_stats(std::string_view position, std::string_view character, bool competitive) const {
    const std::string id = character.empty() ? gameplay_character_id() : std::string(character);
    return position_affinity::apply(stats(id, !competitive || balance_rules::COMPETITIVE_GROWTH_ENABLED), id, position);
}

ProfileResult DemoProfile::select_character(std::string_view character) {
    const std::string id(character);
    if (!balance_rules::is_playable(id)) return _refuse("곧 합류");
    // These three need no purchase. Any other character counts as owned through its shop item or
    // through the owned list; either is enough.
    const bool built_in = id == "normal" || id == "pitcher" || id == "catcher";
    if (!built_in && !_owns_character(id) && std::find(owned.begin(), owned.end(), id) == owned.end()) {
        return _refuse("보유한 선수를 선택해 주세요");
    }
    return _change("선수 교체!", [&] {
        selected_character = id;
        // The personal look follows the new character, replacing the base chosen before; its
        // equipment stays.
        custom_appearance.base = id;
        custom_appearance.enabled = true;
    });
}

ProfileResult DemoProfile::upgrade(std::string_view stat) {
    // Asked before the cost, because upgrade_cost answers -1 here as well and the player would be
    // told that the level is at its maximum.
    if (stat == "control" && primary_position() != "P") return _refuse("제구 강화는 투수 전용입니다");
    const int64_t cost = upgrade_cost(stat);
    if (cost < 0) return _refuse("최대 강화");
    if (gold < cost) return _refuse("코인 부족");
    return _change("강화 성공!", [&] {
        gold -= cost;
        // Both indices are valid: a cost of 0 or more means the stat is known, and the played
        // character is a playable one.
        ++upgrades[size_t(balance_rules::character_index(gameplay_character_id()))]
                  [size_t(balance_rules::stat_index(stat))];
    });
}

ProfileResult DemoProfile::buy_character(std::string_view character) {
    if (!balance_rules::is_playable(character)) return _refuse("선수를 찾을 수 없습니다");
    return shop_buy("char_" + std::string(character));
}

ProfileResult DemoProfile::sell_character(std::string_view character) {
    // Only characters outside the playable rows can be sold, and the last entry of owned has to
    // stay.
    if (balance_rules::is_playable(character)) return _refuse("영입한 선수는 계속 보유합니다");
    const auto found = std::find(owned.begin(), owned.end(), character);
    if (found == owned.end()) return _refuse("없는 선수");
    if (owned.size() == 1) return _refuse("마지막 선수는 못 팝니다");
    const int64_t price = CHARACTERS[size_t(balance_rules::character_index(character))].sell;
    // Refused as a whole, unlike _pay_coins, which would pay a part: the character would be gone
    // for less than his price.
    if (gold + price > GOLD_LIMIT) return _refuse("코인 한도 초과");
    return _change("판매 완료", [&] {
        gold += price;
        // The iterator is still valid, because _change only copies the record before it runs this.
        owned.erase(found);
    });
}
