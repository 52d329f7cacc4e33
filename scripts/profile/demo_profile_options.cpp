// The player's choices in the profile: pitches, options, name, tutorials, looks; and the pitcher's career.
#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/pitch_form_profile.h"

// Checks what the player chooses and stores it in the profile, along with the running totals of
// the pitcher. Each setter refuses a poor value with a message and otherwise passes its change to
// _change as a lambda, so members that belong together change in one step. Pitch choices rest on
// two tests: is_pitch_unlocked looks only at the profile, while pitch_allowed also looks at the
// active pitching form. Names, careers and looks go through the cleaning functions that loading
// uses too.
template <class List> static bool holds(const List& list, std::string_view value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

// ---------------------------------------------------------------- pitches

bool DemoProfile::is_pitch_unlocked(int kind) const {
    // The test for existence comes first because it guards the index into pitch_unlocks; callers
    // may pass any number. Basic kinds count as unlocked whatever the array says.
    return pitch_physics::exists(kind) && (pitch_unlocks[size_t(kind)] || pitch_physics::basic(kind));
}

// A side_only kind also needs an arm slot of 2 or more in the active form. That form is read anew
// at each call, so the answer can change while the profile stays the same.
bool DemoProfile::pitch_allowed(int kind) const {
    return is_pitch_unlocked(kind) &&
           (!pitch_physics::TYPES[size_t(kind)].side_only || PitchFormProfile().active_form().arm_slot >= 2);
}

// The loadout may hold kinds that the present form rules out, so it is filtered at each call: with
// one side_only kind and a low arm slot three remain. If none remain the base kinds are returned,
// and the stored loadout is left alone.
std::vector<int> DemoProfile::available_pitch_types() const {
    std::vector<int> kinds;
    std::copy_if(pitch_loadout.begin(), pitch_loadout.end(), std::back_inserter(kinds),
                 [&](int kind) { return pitch_allowed(kind); });
    if (kinds.empty()) kinds.assign(pitch_physics::BASE_KINDS.begin(), pitch_physics::BASE_KINDS.end());
    return kinds;
}

ProfileResult DemoProfile::set_pitch_loadout(std::span<const int> kinds) {
    if (kinds.size() != pitch_loadout.size()) return _refuse("구종 4개를 고르세요");
    for (size_t i = 0; i < kinds.size(); ++i) {
        // Compares each kind with those before it, which is enough to find any repeat.
        const auto earlier = kinds.first(i);
        if (!pitch_physics::exists(kinds[i]) || std::find(earlier.begin(), earlier.end(), kinds[i]) != earlier.end()) {
            return _refuse("서로 다른 구종 4개를 골라 주세요");
        }
    }
    for (int kind : kinds) {
        // Runs after the loop above has proved that each kind exists, since TYPES is indexed for
        // the name in the message.
        if (!pitch_allowed(kind)) return _refuse(std::string(pitch_physics::TYPES[size_t(kind)].name) + "은(는) 쓸 수 없어요");
    }
    // Four different unlocked kinds pass through _set_loadout unchanged and in order, so no base
    // kind is filled in here.
    return _change("구종 저장", [&] { pitch_loadout = _set_loadout(kinds); });
}

ProfileResult DemoProfile::set_signature_pitch(int kind) {
    // Asks only for an unlocked kind, not for one the present form allows; _repair_pitches applies
    // the same test on loading.
    if (!is_pitch_unlocked(kind)) return _refuse("쓸 수 있는 결정구를 고르세요");
    return _change("결정구 장착!", [&] { signature_pitch = kind; });
}

// Takes the running career after the match, not the numbers of one game: it replaces the stored
// career and is not added to it.
ProfileResult DemoProfile::record_pitcher_game(const std::string& match_id, const PitcherStats& career) {
    if (match_id.empty() || engine::character_count(match_id) > 200) return _refuse("경기 기록을 확인할 수 없습니다");
    if (pitcher_recorded_games.contains(match_id)) {
        ProfileResult result = _refuse("이미 저장한 투수 기록입니다");
        result.duplicate = true;
        return result;
    }
    // Sent through JSON and back to meet the rules for loading, so a career that would be thrown
    // away at the next start is refused now.
    const auto next = _clean_pitcher_career(career_to_json(career));
    if (!next) return _refuse("투수 기록을 확인할 수 없습니다");
    // Totals can only grow. With 120 pitches stored, a career of 110 is refused; equal counts
    // pass.
    if (counts_less(*next, pitcher_career)) return _refuse("이전 경기보다 오래된 투수 기록입니다");
    return _change("투수 기록을 저장했습니다", [&] {
        // The career and the id change together, so a recorded match and its numbers cannot part.
        pitcher_career = *next;
        pitcher_recorded_games.insert(match_id);
    });
}

// ---------------------------------------------------------------- options

ProfileResult DemoProfile::set_pitchcom_mode(std::string_view mode) {
    // An unknown mode is refused here, while _repair_pitches would turn it into "pitcher".
    if (mode != "pitcher" && mode != "catcher") return _refuse("피치컴 콜 선택");
    return _change("피치컴 콜 변경!", [&] { pitchcom_mode = mode; });
}

ProfileResult DemoProfile::set_grip_mode(std::string_view mode) {
    if (mode != "long" && mode != "short") return _refuse("그립 선택");
    return _change("그립 변경!", [&] { grip_mode = mode; });
}

ProfileResult DemoProfile::set_difficulty(int value) {
    // The same range of 0 to 2 that _repair clamps to.
    if (value < 0 || value > 2) return _refuse("난이도 선택");
    return _change("난이도 변경!", [&] { difficulty = value; });
}

ProfileResult DemoProfile::set_stadium(std::string_view id) {
    if (!holds(stadium_definitions::IDS, id)) return _refuse("구장을 선택해 주세요");
    return _change("홈구장 변경", [&] { stadium_id = id; });
}

ProfileResult DemoProfile::set_identity(std::string_view nickname, std::string_view team, std::string_view country,
                                        std::string_view band) {
    // Cleaned before the checks, so a name of spaces or hidden marks alone counts as empty.
    const std::string player = _clean_team_name(nickname), club = _clean_team_name(team);
    if (player.empty()) return _refuse("선수 닉네임을 입력해 주세요");
    if (club.empty()) return _refuse("팀 이름을 입력해 주세요");
    if (!holds(AGE_BANDS, band)) return _refuse("연령대를 선택해 주세요");
    return _change("프로필 저장", [&] {
        player_name = player;
        team_name = club;
        // The country is the one entry that is not refused: a poor code becomes "KR".
        country_code = _clean_country(country);
        age_band = band;
        identity_confirmed = character_creation_completed = true;
    });
}

// ---------------------------------------------------------------- tutorials

bool DemoProfile::tutorial_seen(std::string_view tutorial) const { return tutorials_seen.contains(tutorial); }

bool DemoProfile::mark_tutorial_seen(std::string_view tutorial) {
    if (!holds(TUTORIALS, tutorial)) return false;
    // A tutorial already seen gives true without another change; otherwise the answer is whether
    // the change succeeded.
    return tutorial_seen(tutorial) || _change("", [&] { tutorials_seen.emplace(tutorial); }).ok;
}

bool DemoProfile::mark_onboarding_seen() {
    // The flag is tested first and set in the same change as the payment, so the diamonds come
    // only once.
    return onboarding_completed || _change("", [&] {
        onboarding_completed = true;
        _pay_diamonds(balance_rules::ONBOARDING_DIAMONDS);
    }).ok;
}

// ---------------------------------------------------------------- looks

ProfileResult DemoProfile::cycle_sliding_hand() {
    return _change("슬라이딩 미트 착용 손 변경",
                   [&] { gear_options.sliding_hand = gear_options.sliding_hand == "L" ? "R" : "L"; });
}

ProfileResult DemoProfile::set_custom_appearance(const Appearance& appearance) {
    // The character must be owned before its look is saved, because the base also becomes the
    // selected character below.
    if (!_owns_character(appearance.base)) return _refuse("캐릭터 상점에서 먼저 영입해 주세요");
    return _change("의상·장비 저장", [&] {
        custom_appearance = character_appearance::sanitize(appearance);
        // Tested on the sanitized look, not on the one passed in: without shoes the cleats leave
        // their gear slot as well.
        if (!custom_appearance.equipment.shoes) equipped_gear.erase("cleats");
        selected_character = custom_appearance.base;
        character_creation_completed = true;
    });
}

ProfileResult DemoProfile::equip_skin(std::string_view skin) {
    // An empty name takes the skin off and needs no unlock.
    if (!skin.empty() && !cosmetic_unlocks.contains(skin)) return _refuse("아직 획득하지 않은 장비입니다");
    return _change("장비 색상 적용", [&] { equipped_skin = skin; });
}
