#include "scripts/hud/match_buttons.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/play_replay.h"

using engine::Vec2;
using enum MatchButton;
using enum UserMode;

// --- what they do

namespace {

using Tap = std::function<void(DemoMatch&, const Vec2&)>;

// A call of MatchControls that needs nothing else.
Tap calls(void (MatchControls::*what)()) {
    return [what](DemoMatch& match, const Vec2&) { (*match.controls.*what)(); };
}
Tap calls(void (MatchControls::*what)(int), int base) {
    return [what, base](DemoMatch& match, const Vec2&) { (*match.controls.*what)(base); };
}
Tap calls(void (MatchControls::*what)(const Vec2&)) {
    return [what](DemoMatch& match, const Vec2& way) { (*match.controls.*what)(way); };
}

void pause(DemoMatch& match, const Vec2&) { match.toggle_pause(); }
void leave(DemoMatch& match, const Vec2&) { match.request_exit(); }
void replay(DemoMatch& match, const Vec2&) { match.stage.replay.open(); }

bool catches(DemoMatch& match, CatchKind kind) {
    match.controls->catch_press(kind);
    return true;
}
void end_catch(DemoMatch& match, bool) { match.controls->catch_release(); }

// A throw is held only once the arm has gone back.
bool loads(DemoMatch& match, void (MatchControls::*begin)()) {
    ThrowControl& throwing = match.controls->throwing;
    if (!throwing.can_throw() && !throwing.can_load_early()) return false;
    (*match.controls.*begin)();
    return throwing.throw_holding;
}
void end_throw(DemoMatch& match, bool cancelled) {
    if (cancelled) match.controls->throw_cancel();
    else match.controls->throw_release();
}

bool reaches(DemoMatch& match) {
    match.controls->begin_home_control();
    return match.controls->home_control_held();
}

// A second press lets go of the ball.
bool pitches(DemoMatch& match) {
    match.controls->pitch_begin();
    return true;
}
void end_pitch(DemoMatch& match, bool cancelled) {
    if (cancelled) match.controls->clear();
    else match.controls->pitch_release();
}

std::vector<MatchButtonRow> make_rows() {
    using C = MatchControls;
    return {
        {.button = pause_match, .text = "Ⅱ", .look = "ghost", .tap = pause},
        {.button = resume_match, .text = "경기 계속", .look = "primary", .tap = pause},
        {.button = watch_replay, .text = "직전 플레이", .look = "row", .tap = replay},
        {.button = leave_match, .text = "로비로", .look = "row", .tap = leave},
        {.button = next_quality, .text = "화질", .look = "row"},
        {.button = fast_forward, .text = "내 차례까지 ▶▶", .look = "primary", .tap = calls(&C::skip_to_next)},

        {.button = slide_to_base, .text = "슬라이딩", .look = "hero",
         .down = [](DemoMatch& match) { return match.controls->slide_press(), true; },
         .up = [](DemoMatch& match, bool) { match.controls->slide_release(); }},
        {.button = reach_home, .text = "손 뻗기", .look = "action", .down = reaches,
         .up = [](DemoMatch& match, bool) { match.controls->end_home_control(); }},
        {.button = flip_bat, .text = "빠던", .look = "round", .tap = calls(&C::flip_bat)},
        {.button = hold_base, .text = "진루 포기", .look = "pill", .tap = calls(&C::hold_base)},

        {.button = catch_ball, .text = "포구", .look = "hero",
         .down = [](DemoMatch& match) { return catches(match, CatchKind::plain); }, .up = end_catch, .turns_view = true,
         .not_with = jump_catch},
        {.button = dive, .text = "다이빙", .look = "round", .tap = calls(&C::dive)},
        {.button = slide_catch, .text = "슬라이딩", .look = "round", .tap = calls(&C::slide_catch)},
        {.button = jump_catch, .text = "점프\n포구", .look = "round",
         .down = [](DemoMatch& match) { return catches(match, CatchKind::jump); }, .up = end_catch, .turns_view = true,
         .not_with = catch_ball},
        {.button = bare_hand, .text = "맨손", .look = "round",
         .down = [](DemoMatch& match) { return match.controls->barehand_begin(), true; }, .up = end_catch,
         .turns_view = true},
        {.button = glove_toss, .text = "글러브\n토스", .look = "round",
         .down = [](DemoMatch& match) { return loads(match, &C::glove_toss_begin); }, .up = end_throw,
         .turns_view = true},
        {.button = ask_for_ball, .text = "공 요청", .look = "pill", .tap = calls(&C::request_ball)},
        {.button = call_time, .text = "타임", .look = "pill", .tap = calls(&C::call_time)},

        {.button = throw_ball, .text = "송구", .look = "hero",
         .down = [](DemoMatch& match) { return loads(match, &C::throw_begin); }, .up = end_throw, .turns_view = true},
        {.button = to_first, .text = "1루", .look = "pill", .tap = calls(&C::select_throw_base, 1)},
        {.button = to_second, .text = "2루", .look = "pill", .tap = calls(&C::select_throw_base, 2)},
        {.button = to_third, .text = "3루", .look = "pill", .tap = calls(&C::select_throw_base, 3)},
        {.button = to_home, .text = "홈", .look = "pill", .tap = calls(&C::select_throw_base, HOME)},

        {.button = pitch, .text = "투구", .look = "hero", .down = pitches, .up = end_pitch},
        {.button = pitch_kind, .text = "직구", .look = "round"},
        {.button = full_effort, .text = "전력", .look = "round", .tap = calls(&C::toggle_effort)},
        {.button = pick_off_first, .text = "1루\n견제", .look = "round", .tap = calls(&C::pickoff, 1)},
        {.button = pick_off_second, .text = "2루\n견제", .look = "round", .tap = calls(&C::pickoff, 2)},
        {.button = pick_off_third, .text = "3루\n견제", .look = "round", .tap = calls(&C::pickoff, 3)},

        {.button = block, .text = "블로킹", .look = "action",
         .down = [](DemoMatch& match) { return match.controls->block(true), true; },
         .up = [](DemoMatch& match, bool) { match.controls->block(false); }},
        {.button = pick_up_ball, .text = "공 회수", .look = "round", .tap = calls(&C::recover)},
    };
}

}  // namespace

std::span<const MatchButtonRow> match_buttons() {
    static const std::vector<MatchButtonRow> rows = make_rows();
    return rows;
}

// --- what they show

static std::string hint(const MatchView& now) {
    const bool to_dugout = now.way && now.way->base == 0;
    if (now.duel && now.mode == catching) return now.has_ball ? "태그 누르고 주자한테 갖다 대라!" : "공 받는다! 주자 확인";
    if (now.place == MatchView::Place::returning) return "마운드 복귀 중";
    if (now.place == MatchView::Place::away) return now.mode == catching ? "포수 자리로!" : "스틱 놓으면 마운드로";
    if (to_dugout) return engine::format("덕아웃으로!   %.0f m", now.way->distance);
    if (now.mode == fielding) {
        if (now.has_ball) return "꾹 눌러 힘 모으고, 보는 쪽으로 던져라";
        return now.ball_for_him ? "내 공이다! 공을 보며 포구를 꾹 눌러라" : "";
    }
    if (now.mode == catching) {
        if (now.has_ball) return "꾹 눌러 힘 모으고, 떼면 송구";
        if (now.ball_loose) return "공이 흘렀다! 다가가서 주워라";
        if (now.plays_ball) return "";
        return now.call.open && !now.call.sent ? "구종과 코스를 고르고 사인을 보내라" : "미트로 받아라! 낮으면 블로킹";
    }
    if (now.mode == running) {
        if (now.sliding_home) return "손 패드로 뻗어라! 좌우로 손 바꾸기";
        if (now.slide_now) return "홈 앞 슬라이딩! 태그 피해라";
        if (now.duel) return now.way ? "홈까지 달려라!" : "";
        if (now.on_base == 0) return "베이스 밟아!";
        return now.phase == MatchPhase::live ? "더 갈 수 있으면 달려라!" : "타구가 나오면 다음 베이스로!";
    }
    if (now.mode != pitching) return "";
    if (now.pitcher.too_early) return "아직 일러요";
    if (now.phase != MatchPhase::ready) return "손에서 떠날 때 탭 · 그 순간 코스 확정";
    if (now.with_friend && !now.call.sent) return "사인 기다리는 중";
    if (now.catcher_moves) return "포수가 자리 잡는 중";
    if (now.runners_move) return "주자 기다리는 중";
    if (now.with_friend) return "사인 확인! 탭하고 손에서 떠날 때 한 번 더";
    return now.call.by_catcher ? "투구 → 릴리스 탭" : "표적 드래그 → 투구 → 릴리스 탭";
}

MatchFaces match_faces(const MatchView& now, std::string_view quality) {
    MatchFaces faces;
    const auto show = [&](MatchButton button, bool shown, bool enabled = true, std::string text = {}) -> ButtonFace& {
        return faces[button] = {.shown = shown, .enabled = enabled, .text = std::move(text)};
    };
    show(pause_match, true, !now.paused || now.can_go_on, now.paused ? "▶" : "Ⅱ");
    if (now.paused) {
        show(resume_match, true, now.can_go_on);
        show(leave_match, true);
        show(watch_replay, now.replay_ready);
        show(next_quality, true, true, "화질 " + std::string(quality));
        return faces;
    }
    faces.hint = hint(now);
    const bool to_dugout = now.way && now.way->base == 0;
    const bool asked = now.request == MatchView::Request::pending;
    const bool ready = now.phase == MatchPhase::ready;

    const bool rests = now.mode == bench && !to_dugout && now.phase != MatchPhase::finished;
    const char* skips = now.played_elsewhere ? "빨리 감는 중…" : "빨리 감는 중… 눌러서 보기";
    show(fast_forward, rests && (now.fast_forward || !now.played_elsewhere), !now.played_elsewhere,
         now.fast_forward ? skips : "");
    const char* hand = !now.hand ? "" : *now.hand < -0.12 ? "왼손" : "오른손";
    show(reach_home, now.can_reach, true, now.mode == running ? hand : "태그");
    show(slide_to_base, now.mode == running && !now.can_reach && !to_dugout);
    show(flip_bat, now.can_flip_bat && !to_dugout);
    show(hold_base, now.can_hold_base);

    const bool waits = now.mode == fielding && !now.has_ball;
    show(catch_ball, waits);
    show(dive, waits && !asked, now.can_dive);
    show(slide_catch, waits && !asked, now.can_dive);
    show(jump_catch, now.can_jump, !now.jumping);
    show(bare_hand, now.can_barehand);
    show(glove_toss, now.can_toss);

    const bool fields = now.mode == fielding || now.mode == catching, duel = now.duel && now.mode == catching;
    const bool may_end = fields && now.can_call_time;
    show(call_time, may_end);
    show(ask_for_ball, fields && !duel && !may_end && !now.played_elsewhere, now.request == MatchView::Request::possible,
         asked ? "요청 중" : "");
    const char* release = now.mode == catching ? (now.steal ? "도루\n저지" : "") : now.throwing.loading ? "놓기" : "";
    show(throw_ball, fields && (now.has_ball || now.throwing.early) && !duel,
         now.throwing.possible || now.throwing.loading, release);
    for (int base = 1; base <= 4; ++base)
        show(throw_to(base), fields && now.has_ball && !duel, !now.throwing.committed).chosen =
            now.throwing.chosen_base == base;

    show(pitch, now.mode == pitching, now.can_pitch, now.pitcher.now ? "지금!" : ready ? "" : "…");
    show(pitch_kind, now.mode == pitching, ready && !now.with_friend,
         "구종 ◎\n" + std::string(pitch_physics::TYPES[size_t(now.kind)].name));
    show(full_effort, now.mode == pitching, ready, now.at_full_effort ? "전력\n▲" : "");
    if (now.at_full_effort) faces[full_effort].tint = {1, 0.86f, 0.55f};
    for (int base = 1; base <= 3; ++base)
        show(pick_off(base), now.mode == pitching && ready && now.game.bases[size_t(base - 1)] >= 0,
             now.can_pick_off[size_t(base - 1)]);

    show(block, now.mode == catching && !now.has_ball && !now.plays_ball && !duel, now.can_block);
    show(pick_up_ball, now.ball_loose && !duel, now.can_pick_up);
    return faces;
}
