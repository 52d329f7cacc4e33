// Coins and diamonds of the profile: pay for matches, quests and coming by; exchange.
#include <algorithm>

#include "engine/core/text.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/monetization_catalog.h"

using engine::clamp;
using engine::format;

// Changes the coin and diamond balances and keeps the records that stop a reward from being paid
// twice. The earning and spending methods check first and refuse without touching a balance. They
// then copy the ProfileRecord part, change the members and hand copy, message and amounts to
// _commit, or pass the change to _change as a lambda. Matches feed quest progress, which
// claim_quest turns into pay. Club deals are entered by begin_club_deal and settled later by
// end_club_deal, which moves the diamonds.
ProfileResult DemoProfile::record_match(std::string_view outcome, const std::string& match_id, int64_t hits,
                                        int64_t runs) {
    if (outcome != "win" && outcome != "draw" && outcome != "loss") return _refuse("끝까지 해야 보상");
    if (match_id.empty()) return _refuse("경기 기록을 확인할 수 없습니다");
    if (finished_matches.contains(match_id)) {
        ProfileResult result = _refuse("이미 받은 보상");
        result.duplicate = true;
        return result;
    }
    // Copied before _advance_day, so the change of day and the payment belong to the same commit.
    const ProfileRecord before = *this;
    _advance_day();  // the first match after midnight counts for the new day

    ProfileResult paid;
    paid.reward = _pay_coins(outcome == "win"    ? balance_rules::WIN_COINS
                             : outcome == "draw" ? balance_rules::DRAW_COINS
                                                 : balance_rules::LOSS_COINS);
    // The count goes up with each paid match whatever _pay_diamonds returns, so it limits matches
    // per day and not diamonds.
    if (match_diamond_count < balance_rules::DAILY_MATCH_DIAMONDS) {
        paid.diamonds = _pay_diamonds(balance_rules::MATCH_DIAMOND_REWARD);
        ++match_diamond_count;
    }
    ++games;
    wins += outcome == "win";
    // The id blocks a second payment. The day stored with it lets _repair_days count the day's
    // matches when a file has no match_diamond_count.
    finished_matches[match_id] = day;
    // Matched to QUESTS by position: one match, its hits, its runs. A change in the order or
    // number of QUESTS needs the same change here. Progress stops at the target: with a target of
    // 3, progress 2 and 4 hits give 3.
    const std::array<int64_t, 3> counted = {1, clamp<int64_t>(hits, 0, 999),
                                            clamp<int64_t>(runs, 0, 999)};  // by QUESTS
    for (size_t i = 0; i < QUESTS.size(); ++i)
        quest_progress[i] = std::min(quest_progress[i] + counted[i], QUESTS[i].target);
    return _commit(before, format("경기 보상 +%d 코인 · 다이아 +%d", int(paid.reward), int(paid.diamonds)), paid);
}

// Finds the quest by id and gives nothing for an unknown one. It reads progress as it stands and
// does not move the day on, so claim_quest refreshes the day first.
std::optional<QuestState> DemoProfile::quest_state(std::string_view quest) const {
    for (size_t i = 0; i < QUESTS.size(); ++i) {
        if (QUESTS[i].id != quest) continue;
        return QuestState{QUESTS[i], quest_progress[i], quest_claimed[i],
                          quest_progress[i] >= QUESTS[i].target && !quest_claimed[i]};
    }
    return {};
}

ProfileResult DemoProfile::claim_quest(std::string_view quest) {
    refresh_day();
    const auto state = quest_state(quest);
    if (!state) return _refuse("퀘스트를 찾을 수 없습니다");
    if (state->claimed) return _refuse("이미 받은 보상");
    if (!state->ready) return _refuse("아직 미완료");
    const ProfileRecord before = *this;
    ProfileResult paid;
    paid.reward = _pay_coins(state->reward);
    paid.diamonds = _pay_diamonds(balance_rules::QUEST_DIAMONDS);
    // Sets only the flag of this quest; the others keep theirs, since an earlier claim stays true
    // through the or.
    for (size_t i = 0; i < QUESTS.size(); ++i) quest_claimed[i] = quest_claimed[i] || QUESTS[i].id == quest;
    return _commit(before, format("퀘스트 보상 +%d 코인 · 다이아 +%d", int(paid.reward), int(paid.diamonds)), paid);
}

// Worked out anew at each call from the stored state, today's date and whether the skin is already
// unlocked; nothing is changed.
Attendance DemoProfile::attendance() const {
    return attendance_rewards::state(attendance_state, today(), cosmetic_unlocks.contains(attendance_rewards::SKIN));
}

ProfileResult DemoProfile::claim_attendance() {
    // Read before advance() changes attendance_state, because the pay below is that of the state
    // before the claim.
    const Attendance now = attendance();
    if (!now.ready) return _refuse("오늘 출석 보상을 받았습니다");
    const ProfileRecord before = *this;
    attendance_state = attendance_rewards::advance(attendance_state, today());
    ProfileResult paid;
    paid.reward = _pay_coins(now.gold);
    paid.diamonds = _pay_diamonds(now.diamonds);
    paid.skin = now.skin;
    std::string message = format("출석 보상 +%d 코인", int(paid.reward));
    if (paid.diamonds > 0) message += format(" · 다이아 +%d", int(paid.diamonds));
    // Only a reward with a skin gets here: it is unlocked and put on at once, replacing the skin
    // worn so far.
    if (!paid.skin.empty()) {
        cosmetic_unlocks.insert(paid.skin);
        equipped_skin = paid.skin;
        _activate_appearance();
        message += " · 네이비 글러브 획득";
    }
    return _commit(before, message, paid);
}

ProfileResult DemoProfile::add_diamonds(int64_t amount, std::string_view message) {
    // Nothing to add counts as success without a commit. reconcile_economy uses add_diamonds(0)
    // for its "nothing to do" answer.
    if (amount <= 0) {
        ProfileResult nothing = _refuse("");
        nothing.ok = true;
        return nothing;
    }
    const ProfileRecord before = *this;
    _pay_diamonds(amount);
    return _commit(before, std::string(message));
}

ProfileResult DemoProfile::spend_diamonds(int64_t amount) {
    // Must stay: a negative amount would pass the balance check below and raise the balance when
    // subtracted.
    if (amount <= 0) return _refuse("사용할 다이아 수량을 확인해 주세요");
    if (amount > diamonds) return _refuse("다이아가 부족해요");
    const ProfileRecord before = *this;
    diamonds -= amount;
    return _commit(before, "");
}

// One at a club server that is gone for good is never answered: the oldest give way.
ProfileResult DemoProfile::begin_club_deal(const ClubDeal& deal) {
    constexpr size_t MOST = 20;
    return _change("", [&] {
        // New deals go to the end, so the front is the oldest. With 20 entered, the next one
        // pushes out the first.
        if (club_deals.size() >= MOST) club_deals.erase(club_deals.begin());
        club_deals.push_back(deal);
    });
}

// Closes an entered deal. With a value in brought the price is taken and that many diamonds are
// paid; without one the deal is just struck off. A deal no longer in the list is answered as a
// duplicate, so a repeated answer moves no diamonds.
ProfileResult DemoProfile::end_club_deal(const ClubDeal& deal, std::optional<int64_t> brought) {
    const auto open = std::ranges::find(club_deals, deal);
    if (open == club_deals.end()) {
        ProfileResult entered = _refuse("");
        entered.duplicate = true;
        return entered;
    }
    // begin_club_deal sets nothing aside, so the balance may have fallen since. On refusal the
    // deal stays in the list.
    if (brought && deal.price > diamonds) {
        return _refuse(format("다이아가 부족해요 (%d 필요)", int(deal.price)));
    }
    return _change(brought ? deal.message : "", [&] {
        club_deals.erase(open);
        if (!brought) return;
        diamonds -= deal.price;
        _pay_diamonds(*brought);
    });
}

ProfileResult DemoProfile::exchange_diamonds_for_coins(std::string_view id) {
    const monetization_catalog::CoinPack* pack = monetization_catalog::coin_pack(id);
    if (!pack) return _refuse("교환 상품을 찾을 수 없습니다");
    if (diamonds < pack->diamonds) return _refuse("다이아가 부족합니다");
    // A pack is exchanged whole or not at all: coins above the limit lead to a refusal before
    // diamonds are taken.
    if (gold + pack->coins > GOLD_LIMIT) return _refuse("코인 보유 한도를 초과합니다");
    const ProfileRecord before = *this;
    diamonds -= pack->diamonds;
    gold += pack->coins;
    ProfileResult exchanged;
    exchanged.coins = pack->coins;
    exchanged.diamonds_spent = pack->diamonds;
    return _commit(before, format("%d 다이아 → %d 코인 교환 완료", int(pack->diamonds), int(pack->coins)), exchanged);
}

// Works in two commits: first the version mark, then the bonus for the first promotion, paid once.
// An older record that arrives with 2 promotions is marked as claimed and gets nothing; one that
// arrives with 0 can still earn the bonus at a later call.
ProfileResult DemoProfile::reconcile_economy(int64_t promotions) {
    if (read_only) return _refuse("");
    if (economy_version < balance_rules::ECONOMY_VERSION) {
        // Promotions that a file without this version brings along earn no bonus.
        const ProfileRecord before = *this;
        economy_version = balance_rules::ECONOMY_VERSION;
        first_promotion_bonus_claimed = promotions > 0;
        const ProfileResult marked = _commit(before, "");
        // Without the mark no bonus may follow, so a failed commit ends here.
        if (!marked.ok) return marked;
    }
    if (promotions <= 0 || first_promotion_bonus_claimed) return add_diamonds(0);
    const ProfileRecord before = *this;
    first_promotion_bonus_claimed = true;
    ProfileResult paid;
    paid.diamonds = _pay_diamonds(balance_rules::FIRST_PROMOTION_DIAMONDS);
    return _commit(before, format("첫 1군 콜업 · 다이아 +%d", int(paid.diamonds)), paid);
}
