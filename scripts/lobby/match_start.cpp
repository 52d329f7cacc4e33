/*
 * Leads from a chosen match to its start. begin() opens the pitch page for position "P" and the
 * matching page otherwise, and leaves the match in menu.state.next_match; the pitch page hands on
 * to matching when its four pitches are saved. There Countdown adds up menu.state.waited, then
 * takes the match out of the slot and leaves the menu with it. The pitch page also serves for
 * editing alone: next_match is then empty, and saving goes back instead of on. Picks are made in
 * menu.state.loadout, a draft that reaches the profile only through save_loadout().
 */
#include "scripts/lobby/match_start.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/formation.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/platform/i18n.h"
#include "scripts/profile/played_difficulty.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"

using namespace engine;

// Without a confirmed identity only the identity page opens. The match is not kept for later, so
// begin() has to be called again.
void match_start::begin(DemoMenu& menu, const Destination& match) {
    if (!menu.links.profile.identity_confirmed) return menu.open_page("identity");
    // The match is copied into both closures because they may run after the caller's reference is
    // gone; the menu is only referred to and has to outlive them.
    const auto go_on = [&menu, match] {
        arrival::wait(menu, [&menu, match] {  // or the page would turn later, and begin without the match
            menu.open_page(menu.state.position == "P" ? PageId("pitch_loadout") : "matching");
            // Set after the page is opened, since begin_loadout() empties next_match; the other
            // way round a pitcher would lose his match.
            menu.state.next_match = match;
        });
    };
    // With a checkpoint left, go_on is handed to the question instead of being called, so no page
    // is opened and no match set before the answer.
    if (!MatchCheckpoint::read()) return go_on();
    menu.put_question("이어할 경기가 남아 있습니다. 새 경기를 시작하면 그 경기는 사라집니다.", "새 경기", "취소", go_on);
}

// Names the level that was chosen, not the raised one; the suffix tells of the raise. The choice
// is an index into DIFFICULTIES and is not checked here.
std::string match_start::difficulty_text(const DemoMenu& menu, int chosen) {
    const bool harder = played_difficulty(menu.links.profile, &menu.links.career, chosen) > chosen;
    return std::string(DIFFICULTIES[size_t(chosen)]) + (harder ? " · 1군 +1" : "");
}

const char* match_start::way_on(const MatchCheckpoint& left) {
    return left.rules.finished ? "경기 결과 저장" : "경기 이어하기";
}

// --- a pitcher's four pitches. The order is the catcher's sign for each: one to four fingers.

namespace {

constexpr size_t PITCHES = 4;

// Taking out comes before the checks, so a pitch in the draft can be dropped even if it is locked
// or does not suit the form. Later pitches then move up a sign: of 0, 3, 5, 6 without 3, pitch 5
// goes from sign 3 to sign 2, and 3 picked again comes last.
void toggle(DemoMenu& menu, int kind) {
    std::vector<int>& draft = menu.state.loadout;
    const DemoProfile& profile = menu.links.profile;
    if (std::erase(draft, kind) > 0) return menu.rebuild();
    if (!profile.is_pitch_unlocked(kind)) return menu.show_toast("상점의 구종 카드로 해금해 주세요");
    if (!profile.pitch_allowed(kind)) return menu.show_toast("사이드암·언더핸드 폼에서만 던질 수 있어요");
    if (draft.size() == PITCHES) return menu.show_toast("구종은 4개까지예요");
    draft.push_back(kind);
    menu.rebuild();
}

// The profile may refuse the draft: its message is shown, and the draft and next_match stay as
// they are for another try.
void save_loadout(DemoMenu& menu) {
    const ProfileResult saved = menu.links.profile.set_pitch_loadout(menu.state.loadout);
    if (!saved.ok) return menu.show_toast(saved.message);
    if (menu.state.next_match) return menu.swap_page("matching");
    menu.show_toast(saved.message);
    menu.handle_back();
}

// The kind is both the index into TYPES and the value kept in the draft. A locked card is faded
// but can still be pressed, so that toggle() can say how to unlock it.
void pitch_card(PageSheet& page, int kind, const Rect& place) {
    DemoMenu& menu = page.lobby;
    const PitchKind& pitch = pitch_physics::TYPES[size_t(kind)];
    const auto& draft = menu.state.loadout;
    const auto chosen = std::ranges::find(draft, kind);
    const bool unlocked = menu.links.profile.is_pitch_unlocked(kind), taken = chosen != draft.end();
    Button& card = page.button("", place, [&menu, kind] { toggle(menu, kind); }, taken ? "primary" : "row");
    // The button's own text is empty, as the words are labels laid on it; without this it would
    // have no name to be read out.
    card.accessible_name = pitch.name;
    if (!unlocked) card.set_opacity(0.55f);

    PageSheet inner(menu, card);
    const float room = inner.w - 40;
    inner.label(std::string(pitch.name), {20, 46, room, 44}, 27);
    if (taken) {
        // The place in the draft, counted from one: the pitch at index 2 gets sign 3.
        const int sign = int(chosen - draft.begin()) + 1;
        inner.label(format("사인 %d", sign), {20, 12, room, 32}, 21, game_ui::TEXT, Align::end);
    }
    if (unlocked) {
        // From metres per second: 40 becomes 144 km/h.
        const std::string speed = format("%d km/h", int(std::lround(pitch.speed * 3.6)));
        inner.label(speed + (pitch.side_only ? "  · 사이드 전용" : ""), {20, inner.h - 56, room, 36}, 21,
                    taken ? game_ui::TEXT : game_ui::MUTED);
    } else {
        inner.glyph("lock", {20, inner.h - 52, 26, 26}, game_ui::MUTED);
        inner.muted("상점 구종 카드", {54, inner.h - 56, room - 34, 36}, 21);
    }
}

// His best pitch is one of the four; it grows with each strikeout of a match.
void choose_signature(DemoMenu& menu) {
    const auto& draft = menu.state.loadout;
    // front() below needs at least one pitch.
    if (draft.empty()) return;
    const auto now = std::ranges::find(draft, menu.links.profile.signature_pitch);
    // Steps through the draft in its order and round again: with 2, 0, 5, 7 the pitch after 5 is
    // 7, and after 7 it is 2. One that is not in the draft gives way to the first. The test for
    // the end has to come first, as now + 1 is not valid there.
    const int next = now == draft.end() || now + 1 == draft.end() ? draft.front() : *(now + 1);
    menu.transact(menu.links.profile.set_signature_pitch(next));
}

void choose_caller(DemoMenu& menu) {
    DemoProfile& profile = menu.links.profile;
    menu.transact(profile.set_pitchcom_mode(profile.pitchcom_mode == "catcher" ? "pitcher" : "catcher"));
}

}  // namespace

// The draft starts as a copy of the saved pitches, so leaving the page without saving changes
// nothing in the profile.
void lobby_pages::begin_loadout(DemoMenu& menu) {
    const auto& saved = menu.links.profile.pitch_loadout;
    menu.state.loadout.assign(saved.begin(), saved.end());
    menu.state.next_match.reset();  // unless a match is being started
}

void lobby_pages::pitch_loadout(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    page.label("경기에 가져갈 구종 4개", {64, 126, page.w - 128, 48}, 31);
    page.muted("고른 순서가 포수 사인(손가락 1~4개)입니다. 기본 4구종 외에는 상점의 구종 카드로 해금합니다.",
               {64, 174, page.w - 128, 36}, 21);

    // Rounded up, so a last row that is not full still counts: 11 kinds would take 3 rows.
    constexpr int columns = 5, rows = (pitch_physics::KINDS + columns - 1) / columns;
    constexpr float gap = 14, top = 230;
    // Cards shrink when the page is low, so that the rows stay above the 150 units kept for the
    // bar below. With three rows, a page 1080 high has room for 219 and keeps to 164; one 720 high
    // gives 99.
    const float high = std::min(164.0f, (page.h - top - 150) / rows - gap);
    const Vec2 card((page.w - 128 - gap * (columns - 1)) / columns, high);
    for (int kind = 0; kind < pitch_physics::KINDS; ++kind) {
        // Filled row by row: kind 7 stands in column 2 of row 1, both counted from zero.
        const Vec2 at(float(kind % columns), float(kind / columns));
        pitch_card(page, kind, {Vec2(64, top) + at * (card + gap), card});
    }

    const size_t picked = menu.state.loadout.size();
    const DemoProfile& profile = menu.links.profile;
    page.label(format("선택 %d/4", int(picked)), {64, page.h - 116, 200, 76}, 30);
    // Two equal buttons between the count and the save button. On a page 1920 wide each is 581,
    // and the second ends at 1456, 20 short of the save button at 1476.
    const float x = 280, width = (page.w - 464 - x - gap) / 2;
    page.button("결정구 · " + std::string(pitch_physics::TYPES[size_t(profile.signature_pitch)].name),
                {x, page.h - 116, width, 76}, [&menu] { choose_signature(menu); });
    page.button(std::string("피치컴 · ") + (profile.pitchcom_mode == "catcher" ? "포수 주도" : "투수 주도"),
                {x + width + gap, page.h - 116, width, 76}, [&menu] { choose_caller(menu); });
    // The same test as in save_loadout(), so the caption tells what the press will do. It takes
    // exactly four pitches to press it.
    page.button(menu.state.next_match ? "경기 시작" : "저장", {page.w - 444, page.h - 116, 380, 76},
                [&menu] { save_loadout(menu); }, "primary")
        .set_disabled(picked != PITCHES);
}

// --- the moment before

namespace {

constexpr double WAIT = 2;  // s, while the player looks on

// A turning ring and a bar that fills.
class Countdown : public Control {
public:
    explicit Countdown(DemoMenu& menu) : _menu(menu) {
        pointer_use = PointerUse::ignore;
        set_frame_steps(true);
    }
    void frame_step(double dt) override {
        // Time stands still while the window has no focus or the menu is hidden, so no match
        // begins unseen. The sum is kept in the menu's state, so a rebuilt page goes on counting
        // where it was.
        if (!device().focused || !_menu.visible()) return;
        double& waited = _menu.state.waited;
        waited += dt;
        request_redraw();
        // The slot is emptied before leave() is called, so a further frame finds no match and
        // cannot leave twice. Without a match the count just runs on.
        if (waited >= WAIT && _menu.state.next_match) _menu.leave(*std::exchange(_menu.state.next_match, {}));
    }
    void draw(Canvas& canvas) override {
        const Vec2 size = canvas.size();
        const double waited = _menu.state.waited;
        // The arc is three quarters of a circle and turns 4 radians a second. The bar is clamped
        // because the count can pass WAIT; after 1 s it is half full, 210 of 420 units.
        const float from = 4 * float(waited), filled = float(clamp(waited / WAIT, 0.0, 1.0));
        canvas.arc({size.x / 2, 0.36f * size.y}, 27, from, from + 1.5f * float(PI), game_ui::RED, 3, 40);
        const Rect bar(size.x / 2 - 210, 0.73f * size.y, 420, 4);
        canvas.rect(bar, game_ui::LINE);
        canvas.rect({bar.position, {bar.size.x * filled, bar.size.y}}, game_ui::RED);
    }

private:
    DemoMenu& _menu;
};

}  // namespace

// The count of the last match is still there; left as it was, the next match would begin at once.
void lobby_pages::begin_matching(DemoMenu& menu) { menu.state.waited = 0; }

void lobby_pages::matching(PageSheet& page) {
    const DemoMenu& menu = page.lobby;
    const DemoProfile& profile = menu.links.profile;
    const auto& match = menu.state.next_match;
    // The slot may be empty, as Countdown takes the match out, so it is tested before it is read.
    const bool in_season = match && std::holds_alternative<destination::SeasonMatch>(*match);
    const std::string opponent = in_season ? menu.links.season.opponent() : "AI";
    const float width = page.w - 180, y = 0.44f * page.h;
    const Rect whole = menu.whole_view(), shown(whole.position.x, 104, whole.size.x, whole.end().y - 104);
    Control& window = page.paper.make<Control>("Park");
    window.pointer_use = PointerUse::ignore;
    window.set_clips(true);
    window.set_rect(shown);
    // The square is as wide as the longer edge and stands on the window's bottom: in a window of
    // 1920 by 976 it starts at -944, and the clipping cuts off that upper part.
    const float side = std::max(shown.size.x, shown.size.y);  // of the square picture, whose lower part is the field
    PageSheet field(page.lobby, window);
    field.art("assets/menu/parks/" + stadium_definitions::active_id() + ".jpg",
              {0, shown.size.y - side, side, side}, 0.6f);
    // So near that the page's edge cuts him off: nobody asks what he stands on.
    const Vec2 near_by(0.3f * page.w, 0.61f * page.w);
    page.show(menu.previews->player(profile.gameplay_character_id()),
              {{0, page.h - 0.75f * near_by.y}, near_by});
    page.label("경기 준비", {90, y, width, 72}, 43, game_ui::TEXT, Align::middle);
    page.label(i18n::name(profile.team_name) + "  vs  " + opponent, {90, y + 88, width, 46}, 29, game_ui::TEXT,
               Align::middle);
    const std::string position(formation::name_of(menu.state.position));
    page.muted(position + "  ·  " + match_start::difficulty_text(menu, profile.difficulty), {90, y + 140, width, 36}, 22,
               Align::middle);
    page.muted(menu.links.preferences.values.match_style == "quick" ? "빠른 경기  매 이닝 내 타석" : "정규 타순",
               {90, y + 176, width, 36}, 20, Align::middle);
    page.paper.make<Countdown>("Countdown", page.lobby).set_rect({0, 0, page.w, page.h});
}
