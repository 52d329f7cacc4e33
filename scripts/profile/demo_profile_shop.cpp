// The shop side of the profile: what is owned for good, and what of it is worn.
#include <algorithm>

#include "scripts/profile/demo_profile.h"

// A pitch card counts as owned when its pitch kind is unlocked, however that came about; other
// items go by their id. An unknown id is simply not owned.
bool DemoProfile::shop_owns(std::string_view id) const {
    const ShopItem* item = shop_catalog::find(id);
    return item && (item->slot == "pitch_card" ? is_pitch_unlocked(item->pitch_kind) : _owns_item(id));
}

// Each slot keeps what is worn in its own place, so each is compared in its own way: a card counts
// as worn if its kind stands anywhere in the loadout, and gear is looked up by slot.
bool DemoProfile::shop_is_equipped(std::string_view id) const {
    const ShopItem* item = shop_catalog::find(id);
    if (!item) return false;
    if (item->slot == "pitch_card")
        return std::find(pitch_loadout.begin(), pitch_loadout.end(), item->pitch_kind) != pitch_loadout.end();
    if (item->slot == "bat") return id == equipped_bat;
    if (item->slot == "glove") return id == equipped_glove;
    // Compared by the item's value, not its id, as the appearance stores the value.
    if (item->slot == "character") return item->value == custom_appearance.base;
    const auto worn = equipped_gear.find(item->slot);
    return worn != equipped_gear.end() && worn->second == id;
}

// The id makes no difference: one purse of diamonds pays for every item.
int64_t DemoProfile::shop_balance(std::string_view) const { return diamonds; }

// The first check that fails decides the message, and nothing is touched before _change. A balance
// equal to the price is enough: 300 diamonds buy an item at 300 and leave 0.
ProfileResult DemoProfile::shop_buy(std::string_view id) {
    const ShopItem* item = shop_catalog::find(id);
    if (!item) return _refuse("상품을 찾을 수 없습니다");
    if (shop_owns(id)) return _refuse("이미 보유한 상품");
    // A negative price would pass the balance check and add diamonds in the subtraction below.
    if (item->price < 0) return _refuse("상품 가격을 확인해 주세요");
    if (shop_balance(id) < item->price) return _refuse(std::string(shop_catalog::CURRENCY_NAME).append("가 부족합니다"));
    return _change(std::string(item->name) + " 구매 완료", [&] {
        diamonds -= item->price;
        // A card's id can be listed already while its kind is still locked, as shop_owns looks
        // only at the lock for cards; the id must not be entered twice.
        if (!_owns_item(id)) shop_owned.emplace_back(id);
        // shop_owns reads this flag for cards. Without it a bought card would still be on sale.
        if (item->slot == "pitch_card") pitch_unlocks[size_t(item->pitch_kind)] = true;
        if (item->slot == "character" && std::find(owned.begin(), owned.end(), item->value) == owned.end())
            owned.emplace_back(item->value);
    });
}

ProfileResult DemoProfile::shop_equip(std::string_view id) {
    const ShopItem* item = shop_catalog::find(id);
    if (!item || !_owns_item(id)) return _refuse("먼저 구매해 주세요");
    const bool is_gear = shop_catalog::gear_slot(item->slot);
    if (!is_gear && item->slot != "bat" && item->slot != "glove" && item->slot != "character")
        return _refuse("장비 슬롯을 확인해 주세요");
    return _change(std::string(item->name) + " 적용", [&] {
        if (item->slot == "bat") {
            equipped_bat = id;
        } else if (item->slot == "glove") {
            equipped_glove = id;
            if (modular_equipment::is_kind(custom_appearance.base)) custom_appearance.equipment.glove = true;
        } else if (item->slot == "character") {
            custom_appearance.enabled = true;
            custom_appearance.base = selected_character = item->value;
            character_creation_completed = true;
        } else {
            // Replaces whatever the slot held, so a slot never has two items.
            equipped_gear[std::string(item->slot)] = id;
            custom_appearance.enabled = true;
            if (item->slot == "cleats") custom_appearance.equipment.shoes = true;
        }
    });
}

// Takes a slot, not an item id. Erasing a slot that holds nothing does no harm.
ProfileResult DemoProfile::shop_unequip(std::string_view slot) {
    const shop_catalog::GearSlot* gear = shop_catalog::gear_slot(slot);
    if (!gear) return _refuse("해제할 수 없는 슬롯");
    return _change(std::string(gear->name) + " 해제", [&] {
        equipped_gear.erase(std::string(slot));
        custom_appearance.enabled = true;
    });
}
