/*
 * Builds the list of everything on sale and keeps the gear the player has on. The fixed rows of
 * TABLE and one generated card per kind of pitch are joined once, on the first call of items(),
 * and find() searches that joined list. Apart from it stands the process-wide pair worn and
 * worn_options, which activate_gear() replaces and active_gear() and active_gear_options() hand
 * out. The two halves meet only through item ids: a loadout holds ids, and a reader calls find()
 * to get the row behind one.
 */
#include "scripts/profile/shop_catalog.h"

#include <algorithm>

#include "scripts/ball/pitch_physics.h"
#include "scripts/profile/balance_rules.h"

namespace shop_catalog {

namespace {

// Values stand in the order of ShopItem's fields, and a row that stops early takes the defaults,
// so bat_natural has no colour or rarity and lands in the group "bat_glove". Only the id tells
// rows apart: cleats_mid and cleats_burgundy share the value "cleats_mid" and differ in tint, and
// "normal" is the value of both a catcher set and a character. The rows priced 0 are the same
// seven that STARTER lists, so a change to one needs a look at the other.
constexpr ShopItem TABLE[] = {
    {"bat_maple_01", "클래식 메이플", "equipment", "bat", "bat_maple_01", 200, "촘촘한 메이플 결 · 표준 배럴",
     "bat_glove", "", "normal"},
    {"bat_ash_02", "블랙 애시", "equipment", "bat", "bat_ash_02", 200, "블랙 스테인 · 가는 손잡이", "bat_glove", "",
     "normal"},
    {"bat_birch_03", "스모크 버치", "equipment", "bat", "bat_birch_03", 200, "훈연색 버치 · 플레어 노브", "bat_glove",
     "", "normal"},
    {"bat_walnut_04", "월넛 프로", "equipment", "bat", "bat_walnut_04", 350, "월넛 투톤 · 촘촘한 그립", "bat_glove", "",
     "rare"},
    {"bat_royal_05", "로열 메이플", "equipment", "bat", "bat_royal_05", 600, "블랙·아이보리 · 브라스 각인", "bat_glove",
     "", "epic"},
    {"glove_sand_01", "샌드 I웹", "equipment", "glove", "glove_sand_01", 200, "샌드 가죽 · 간결한 I웹", "bat_glove", "",
     "normal"},
    {"glove_choco_02", "초코 H웹", "equipment", "glove", "glove_choco_02", 200, "초콜릿 가죽 · 오픈 H웹", "bat_glove",
     "", "normal"},
    {"glove_black_03", "블랙 바스켓", "equipment", "glove", "glove_black_03", 200, "블랙 가죽 · 바스켓 웹", "bat_glove",
     "", "normal"},
    {"glove_navy_04", "네이비 크로스", "equipment", "glove", "glove_navy_04", 350, "네이비·탄 투톤 · 크로스 웹",
     "bat_glove", "", "rare"},
    {"glove_burgundy_05", "버건디 마스터", "equipment", "glove", "glove_burgundy_05", 600,
     "버건디 가죽 · 트라페즈 웹 · 이중 레이싱", "bat_glove", "", "epic"},
    {"catcher_set_normal", "포수 장비 · 노말", "equipment", "catcher_set", "normal", 200,
     "마스크·가슴 보호대·양쪽 렉가드", "catcher"},
    {"catcher_set_rare", "포수 장비 · 레어", "equipment", "catcher_set", "rare", 350, "블루 보호 장비 세트 · 외형 전용",
     "catcher"},
    {"bat_natural", "내추럴 우드 배트", "equipment", "bat", "Natural", 0, "천연목 질감"},
    {"bat_brown", "브라운 우드 배트", "equipment", "bat", "Brown", 200, "우드 / 브라운"},
    {"bat_orange", "오렌지 배트", "equipment", "bat", "Orange", 200, "우드 / 오렌지"},
    {"glove_default", "기본 글러브", "equipment", "glove", "default", 0, "포지션별 기본 장비"},
    {"glove_kesto", "케스토 글러브", "equipment", "glove", "kesto", 250, "야수용 글러브"},
    {"batting_gloves_black", "블랙 타격장갑", "equipment", "batting_gloves", "batting_gloves", 120,
     "양손 세트 · 손목 스트랩", "batting", "#242831"},
    {"batting_gloves_ivory", "아이보리 타격장갑", "equipment", "batting_gloves", "batting_gloves", 120,
     "양손 세트 · 손목 스트랩", "batting", "#d9d5c7"},
    {"batting_gloves_burgundy", "버건디 타격장갑", "equipment", "batting_gloves", "batting_gloves", 120,
     "양손 세트 · 손목 스트랩", "batting", "#71313b"},
    {"sliding_mitt_black", "블랙 슬라이딩 미트", "equipment", "sliding_mitt", "sliding_mitt", 120,
     "주루 시 착용 · 왼손/오른손 선택", "running", "#242831"},
    {"sliding_mitt_navy", "네이비 슬라이딩 미트", "equipment", "sliding_mitt", "sliding_mitt", 120,
     "주루 시 착용 · 왼손/오른손 선택", "running", "#293b52"},
    {"elbow_compact", "컴팩트 팔꿈치 가드", "equipment", "elbow_guard", "elbow_compact", 150, "타격 시 앞팔에 착용",
     "batting", "#282d35"},
    {"elbow_wrap", "일체형 팔꿈치 가드", "equipment", "elbow_guard", "elbow_wrap", 150, "긴 패드와 이중 스트랩",
     "batting", "#dedbd2"},
    {"leg_guard_black", "블랙 정강이·발등 가드", "equipment", "leg_guard", "shin_guard", 150,
     "타격용 세트 · 좌타/우타 자동 전환", "batting", "#252a32"},
    {"leg_guard_navy", "네이비 정강이·발등 가드", "equipment", "leg_guard", "shin_guard", 150,
     "타격용 세트 · 좌타/우타 자동 전환", "batting", "#293b52"},
    {"sunglasses_wrap", "랩어라운드 선글라스", "equipment", "eyewear", "sunglasses", 150,
     "짙은 렌즈 · 프로필 초상화 반영", "accessory", "#20252b"},
    {"wrist_short", "숏 손목 밴드", "equipment", "wristwear", "wrist_short", 80, "양손 착용 · 외형 전용", "accessory",
     "#293b52"},
    {"wrist_long", "롱 손목 밴드", "equipment", "wristwear", "wrist_long", 80, "양손 착용 · 외형 전용", "accessory",
     "#242831"},
    {"wrist_tape", "손목 테이핑", "equipment", "wristwear", "wrist_tape", 80, "양손 착용 · 외형 전용", "accessory",
     "#d9d5c7"},
    {"cleats_low", "로우컷 스파이크", "equipment", "cleats", "cleats_low", 180, "낮은 발목 · 금속 스터드", "accessory",
     "#dad8ce"},
    {"cleats_mid", "미드컷 스파이크", "equipment", "cleats", "cleats_mid", 180, "발목 칼라 · 금속 스터드", "accessory",
     "#282d35"},
    {"sleeve_black", "블랙 컴프레션 팔토시", "equipment", "arm_sleeve", "arm_sleeve", 0, "기존 기본 장비 · 양팔 착용",
     "accessory", "#242831"},
    {"sleeve_navy", "네이비 컴프레션 팔토시", "equipment", "arm_sleeve", "arm_sleeve", 80, "밀착형 디자인 · 양팔 착용",
     "accessory", "#293b52"},
    {"necklace_steel", "스틸 스포츠 목걸이", "equipment", "necklace", "Necklace", 0, "기존 기본 장비 · 탈부착",
     "accessory", "#888f94"},
    {"sleeve_burgundy", "버건디 팔토시", "equipment", "arm_sleeve", "arm_sleeve", 80, "외형 전용 · 능력치 변화 없음",
     "accessory", "#71313b"},
    {"batting_gloves_navy", "네이비 타격장갑", "equipment", "batting_gloves", "batting_gloves", 120,
     "외형 전용 · 양손 세트", "batting", "#293b52"},
    {"cleats_burgundy", "버건디 스파이크", "equipment", "cleats", "cleats_mid", 180, "외형 전용 · 미드컷", "accessory",
     "#71313b"},
    {"char_veteran_catcher", "안방마님", "character", "character", "veteran_catcher", balance_rules::CHARACTER_PRICE,
     "C · 송구·파워 우세 / 주루 약점"},
    {"char_pitcher", "투수", "character", "character", "pitcher", 0, "주포지션 P · 제구 시너지 +3%"},
    {"char_catcher", "포수", "character", "character", "catcher", 0, "주포지션 C · 송구 시너지 +3%"},
    {"char_normal", "남자 선수", "character", "character", "normal", 0, "균형형"},
    {"char_five_tool", "파이브툴", "character", "character", "five_tool", balance_rules::CHARACTER_PRICE,
     "CF · 컨택·주루 우세 / 파워 약점"},
    {"char_power_slugger", "거포", "character", "character", "power_slugger", balance_rules::CHARACTER_PRICE,
     "1B · 파워 우세 / 컨택·주루 약점"},
};

// Makes the shop row for one kind of pitch. The kind indexes TYPES and both string arrays without
// a check, so it must lie from 0 to KINDS - 1, as the loop in items() ensures.
ShopItem pitch_card(int kind) {
    // ShopItem holds only views, so the texts put together here need an owner that outlives the
    // card. These static arrays keep one id and one name per kind; with local strings the views
    // would dangle as soon as the function returned.
    static PerPitch<std::string> ids, names;
    const PitchKind& pitch = pitch_physics::TYPES[size_t(kind)];
    const bool basic = pitch_physics::basic(kind);
    // The inner assignment runs first: the text is stored in the static array, and the view is
    // then taken from the stored string, not from the temporary. Kind 2, for example, gets the id
    // "pitch_card_2". A basic pitch costs 0 and any other 300, and the basic test also comes first
    // for the detail text, so a basic pitch that is side_only would still be shown as basic.
    ShopItem card{.id = ids[size_t(kind)] = "pitch_card_" + std::to_string(kind),
                  .name = names[size_t(kind)] = std::string(pitch.name) + " 카드",
                  .category = "pitch",
                  .slot = "pitch_card",
                  .value = "",
                  .price = basic ? 0 : 300,
                  .detail = basic             ? "기본 구종 · 영구 보유"
                            : pitch.side_only ? "사이드암·언더핸드 전용 · 영구 해금"
                                              : "구종 영구 해금 · 4구종 슬롯에 편성"};
    // Leads from a card back to its pitch, since value is empty for cards. Rows of TABLE keep the
    // default -1, which must not be used as an index.
    card.pitch_kind = kind;
    return card;
}

}  // namespace

// The list is built on the first call and never changed afterwards, so the span, and the pointers
// that find() returns, stay good until the process ends.
std::span<const ShopItem> items() {
    static const std::vector<ShopItem> all = [] {
        std::vector<ShopItem> made(std::begin(TABLE), std::end(TABLE));
        // Cards follow the fixed rows in order of kind, so a new kind of pitch gets its card
        // without a row in TABLE.
        for (int kind = 0; kind < pitch_physics::KINDS; ++kind) made.push_back(pitch_card(kind));
        return made;
    }();
    return all;
}

// A linear search for the exact id, over fixed rows and pitch cards alike. The result points into
// the static list of items(), so it may be kept but not freed.
const ShopItem* find(std::string_view id) {
    const auto found = std::ranges::find(items(), id, &ShopItem::id);
    return found == items().end() ? nullptr : &*found;
}

// Knows only the ten ids of GEAR_SLOTS. "bat" and "glove" are slots of items too, yet give nullptr
// here, because they are published through active_bat and active_glove and not through a loadout.
const GearSlot* gear_slot(std::string_view id) {
    const auto found =
        std::find_if(GEAR_SLOTS.begin(), GEAR_SLOTS.end(), [&](const GearSlot& slot) { return slot.id == id; });
    return found == GEAR_SLOTS.end() ? nullptr : &*found;
}

// Both pieces are priced 0 and belong to STARTER, so the default never puts on something the
// player would have to buy. Slots that are absent from the map have nothing on.
GearLoadout default_gear() { return {{"arm_sleeve", "sleeve_black"}, {"necklace", "necklace_steel"}}; }

// Set while the program starts, so code that runs in another file's static initialiser must not
// count on it being filled yet.
static GearLoadout worn = default_gear();
static GearOptions worn_options;

// Both getters return the live objects: a reference kept across activate_gear() shows the new
// gear, so copy it to compare old with new.
const GearLoadout& active_gear() { return worn; }
const GearOptions& active_gear_options() { return worn_options; }

// Compares whole maps, so the same slots and ids in any order of insertion count as no change.
// Slots and ids are stored as given, without a lookup in the table. The bat and glove are not part
// of the answer: a change of active_bat alone still yields false.
bool activate_gear(const GearLoadout& loadout, const GearOptions& options) {
    if (loadout == worn && options == worn_options) return false;
    worn = loadout;
    worn_options = options;
    return true;
}

}  // namespace shop_catalog
