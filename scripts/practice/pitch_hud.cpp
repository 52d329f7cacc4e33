#include "scripts/practice/pitch_hud.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/ui/containers.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/pitching_practice.h"

using namespace engine;
using Phase = Pitching::Phase;

namespace {

constexpr Color BAND(0.03f, 0.05f, 0.08f, 0.62f);
constexpr float EDGE = 20, GAP = 8, COLUMN = 306, BAND_HEIGHT = 91, FINGER = 48;  // units; the last: window pixels
constexpr Vec2 RESULT{700, 104}, SUMMARY{700, 168};   // the second once the challenge is over
constexpr double NOT_CAUGHT = 2.5;                    // s of the clock

}  // namespace

PitchHud::PitchHud(PitchingPractice& practice, PerformanceProfile& quality)
    : PlayScreen("PitchHud", {1280, 720}), _practice(practice), _quality(quality) {
    view_pad = &make<DragPad>("View");
    view_pad->moved.connect(*this, [this](const Touch& touch) { _practice.look(touch.by); });
    aim = &add(std::make_unique<PitchAim>());
    aim->aimed.connect(*this, [this](const DVec2& course) { _practice.rig.set_aim(course); });

    _title = &add_label("Title", 26, Align::begin, "투구 연습");
    _title->set_font(ui_kit::black());
    _note = &add_label("Note", 18, Align::begin);
    _result = &add_label("Result", 32, Align::middle);
    _result->set_font(ui_kit::black());
    _detail = &add_label("Detail", 19, Align::middle);
    _by_kind = &add_label("ByKind", 19, Align::middle);
    _stamina = &add_label("Stamina", 19, Align::begin);
    _instruction = &add_label("Instruction", 18, Align::end);

    Row& row = make<Row>("Row");
    _row = &row;
    row.set_gap(GAP);
    row.set_align(Align::end);
    const auto in_row = [&](const char* text) { return &add_choice(row, text, 18); };
    view = in_row("시점:1인칭");
    challenge = in_row("10구 도전");
    rest = in_row("휴식");
    next_quality = in_row("화질");
    exit = in_row("훈련");
    view->pressed.connect(*this, [this] { _practice.toggle_view(); });
    challenge->pressed.connect(*this, [this] { _practice.toggle_challenge(); });
    rest->pressed.connect(*this, [this] { _practice.toggle_rest(); });
    next_quality->pressed.connect(*this, [this] { _quality.next_quality(); });
    exit->pressed.connect(*this, [this] { _practice.exit_requested.emit(); });

    style = &add_button("투구폼: 오버핸드", "pill");
    style->pressed.connect(*this, [this] { _practice.rig.cycle_style(); });
    for (int kind = 0; kind < int(kinds.size()); ++kind) {
        kinds[size_t(kind)] = &add_button(std::string(pitch_physics::TYPES[size_t(kind)].name), "pill");
        kinds[size_t(kind)]->pressed.connect(*this, [this, kind] { _practice.rig.select_kind(kind); });
    }
    normal = &add_button("보통", "pill");
    power = &add_button("전력", "pill");
    normal->pressed.connect(*this, [this] { _practice.rig.select_effort(false); });
    power->pressed.connect(*this, [this] { _practice.rig.select_effort(true); });
    pitch = &add_button("투구", "primary");
    pitch->down = [this] { return _practice.begin(); };
    pitch->up = [this](const Touch& touch) {
        if (touch.cancelled) _practice.rig.cancel();
        else _practice.rig.release_button();
    };
    key_rules = {{GameKey::act, {pitch}}};
}

void PitchHud::input(InputEvent& event) {
    if (event.kind == InputEvent::Kind::key && event.pressed && !event.repeat && visible_in_tree() && has_keyboard()) {
        const std::vector<int>& known = _practice.rig.available_kinds;
        const int number = int(event.key) - int(Key::digit_1);
        PlayButton* pressed = nullptr;
        if (event.key == game_keys::of(GameKey::full_effort)) pressed = _practice.rig.full ? normal : power;
        else if (number >= 0 && number < std::min(9, int(known.size()))) pressed = kinds[size_t(known[size_t(number)])];
        if (pressed && pressed->usable()) pressed->fire();
        event.handled = pressed;
    }
    if (!event.handled) PlayScreen::input(event);
}

// --- what it shows

void PitchHud::refresh() {
    const Pitching& rig = _practice.rig;
    if (_placed_kinds != rig.available_kinds) _place_kinds();
    _refresh_buttons();
    aim->show(view_of(_practice.rig, _practice.resting()));

    const PitchChallenge& drill = _practice.drill;
    _note->set_text(
        drill.active ? format("10구 제구 도전   %02d / 10    %d점", std::min(drill.index + 1, 10), drill.total_score())
                     : "투구");
    _stamina->set_text(format("체력 %d%%   /   %d구   스트라이크 %d", int(std::lround(rig.stamina)), _practice.total,
                              _practice.strikes));
    _instruction->set_text(drill.finished             ? "상단 ‘다시 도전’으로 재시작"
                           : _practice.from_outside() ? "드래그: 캐릭터 둘러보기"
                                                      : "표적 드래그 → 투구 → 릴리스 탭");
    const Words words = _words();
    pitch->show({.shown = true, .enabled = _practice.can_pitch(), .text = words.button});
    _result->set_text(words.result);
    _detail->set_text(words.detail);
    _by_kind->set_text(words.by_kind);
    for (Label* line : {_result, _detail, _by_kind}) line->set_visible(!aim->held());
    _detail->set_rect({_result->position() + Vec2(0, 48), {RESULT.x, drill.finished ? 60.0f : 34.0f}});
}

void PitchHud::_refresh_buttons() {
    const Pitching& rig = _practice.rig;
    const PitchChallenge& drill = _practice.drill;
    const bool ready = _practice.ready(), waits = rig.phase == Phase::ready, free = !drill.active && !drill.finished;
    exit->show({.shown = true, .text = _practice.exit_text});
    next_quality->show({.shown = true, .text = _quality.quality_text()});
    rest->show({.shown = true,
                .enabled = waits,
                .text = drill.finished ? "자유 연습" : _practice.resting() ? "휴식 끝" : "휴식"});
    challenge->show({.shown = true,
                     .enabled = waits,
                     .text = drill.active ? "자유 연습" : drill.finished ? "다시 도전" : "10구 도전"});
    view->show({.shown = true, .text = _practice.from_outside() ? "시점:3인칭" : "", .chosen = _practice.from_outside()});
    style->show({.shown = waits, .enabled = ready, .text = rig.delivery_style == 1 ? "투구폼: 언더핸드" : ""});
    for (int kind = 0; kind < int(kinds.size()); ++kind) {
        const bool known = std::ranges::count(rig.available_kinds, kind);
        kinds[size_t(kind)]->show({.shown = waits && known, .enabled = ready && free, .chosen = kind == rig.kind});
    }
    const bool chooses = ready && !drill.finished;
    normal->show({.shown = true, .enabled = chooses, .chosen = !rig.full});
    power->show({.shown = true, .enabled = chooses, .chosen = rig.full});
}

PitchHud::Words PitchHud::_words() const {
    const PitchChallenge& drill = _practice.drill;
    if (drill.finished) {
        return {"도전 완료", format("10구 완료   %d / 1000", drill.total_score()), drill.summary(),
                drill.kind_summary()};
    }
    if (_practice.rig.phase == Phase::windup) return _words_in_windup();
    if (_practice.resting()) return {"휴식 중", "휴식", "체력 회복 중"};
    return _words_after();
}

PitchHud::Words PitchHud::_words_in_windup() const {
    const Pitching& rig = _practice.rig;
    if (rig.release_timing() != Timing::none) {
        const std::string word = words_for(rig.release_timing());
        return {"릴리스  " + word, "릴리스 " + word, ""};
    }
    if (rig.input_hint > 0) return {"손에서 떠날 때 탭", "아직 일러요", "링이 선에 닿을 때 한 번 더 탭"};
    return {rig.in_release_window() ? "지금!" : "손에서 떠날 때 탭", "", ""};
}

PitchHud::Words PitchHud::_words_after() const {
    using enum Pitching::BallAt;
    const Pitching& rig = _practice.rig;
    const bool ready = rig.phase == Phase::ready;
    const auto& last = _practice.last_result;
    const Pitching::BallAt ball = rig.delivery.ball;
    Words words{.button = ready                        ? "탭해서 투구"
                          : !last                      ? "투구 중"
                          : !rig.delivery.returned     ? "다음 공 준비 중"
                          : ball == returning          ? "반환구 받는 중"
                          : ball == glove || ball == hand ? "공을 오른손으로 옮기는 중"
                                                       : "포수에게 돌려받는 중"};
    if (last) {
        words.result = words_for(last->strike ? PlayResult::strike : PlayResult::ball);
        words.detail = format("%s   %.0f km/h    릴리스 %s", std::string(last->kind).c_str(), last->speed_kph,
                              words_for(rig.release_timing()));
        if (last->blocked) words.detail += "   블로킹";
        else if (!last->caught && !ready && rig.clock > NOT_CAUGHT) words.detail += "   포구 실패";
    } else if (ready && _practice.drill.active) {
        words.result = "지정 코스에 던지세요";
        words.detail = "흰 원 사인, 노란 원 조준";
    } else if (ready) {
        words.result = "첫 투구를 준비하세요";
        words.detail = "포수 앞 표적을 드래그해 코스를 정하세요";
    }
    return words;
}

// --- places

void PitchHud::place_all() {
    const float w = size().x, h = size().y, finger = std::max(46.0f, FINGER * pixel());
    view_pad->set_rect(whole_view());
    aim->set_rect({{0, 0}, size()});
    _title->set_rect({EDGE, 12, 240, 36});
    _note->set_rect({EDGE, 50, 420, 28});
    _row->set_rect({EDGE + 240, 16, w - 2 * EDGE - 240, std::max(52.0f, finger)});
    const Vec2 result = _result_panel().position;
    _result->set_rect({result + Vec2(0, 8), {RESULT.x, 48}});
    _by_kind->set_rect({result + Vec2(0, 122), {RESULT.x, 32}});
    _stamina->set_rect({EDGE, h - 46, 460, 30});

    const float x = w - EDGE - COLUMN, half = (COLUMN - GAP) / 2;
    float bottom = h - 46;
    _instruction->set_rect({w - EDGE - 560, bottom + 8, 560, 30});
    pitch->put({x, bottom -= 96, COLUMN, 96}, 28);
    bottom -= GAP + finger;
    normal->put({x, bottom, half, finger}, 20);
    power->put({x + half + GAP, bottom, half, finger}, 20);
    _kinds_room = {x, BAND_HEIGHT + 10, COLUMN, bottom - GAP - BAND_HEIGHT - 10};
    _place_kinds();
}

// Three to a row from the bottom up, and the way he throws above them.
void PitchHud::_place_kinds() {
    constexpr int COLUMNS = 3;
    _placed_kinds = _practice.rig.available_kinds;
    std::ranges::sort(_placed_kinds);
    const int rows = (int(_placed_kinds.size()) + COLUMNS - 1) / COLUMNS;
    const Vec2 room = _kinds_room.size;
    const Vec2 cell((room.x - (COLUMNS - 1) * GAP) / COLUMNS,
                    std::min(std::max(46.0f, FINGER * pixel()), room.y / float(rows + 1) - GAP));
    const float top = _kinds_room.end().y - float(rows) * (cell.y + GAP) + GAP;
    for (int i = 0; i < int(_placed_kinds.size()); ++i) {
        const Vec2 at = Vec2(_kinds_room.position.x, top) + Vec2(i % COLUMNS, i / COLUMNS) * (cell + GAP);
        kinds[size_t(_placed_kinds[size_t(i)])]->put({at, cell}, 17);
    }
    style->put({_kinds_room.position.x, top - GAP - cell.y, room.x, cell.y}, 18);
    _placed_kinds = _practice.rig.available_kinds;
}

Rect PitchHud::_result_panel() const {
    const Vec2 room = _practice.drill.finished ? SUMMARY : RESULT;
    return {{(size().x - room.x) / 2, BAND_HEIGHT + 10}, room};
}

void PitchHud::draw(Canvas& canvas) {
    const Rect whole = whole_view();
    const float height = BAND_HEIGHT - whole.position.y;
    canvas.rect({whole.position, {whole.size.x, height}}, BAND);
    canvas.rect({whole.position + Vec2(0, height), {whole.size.x, 1}}, ui_kit::white(0.18f));
    if (_result->visible() && !_result->text().empty()) canvas.rounded(_result_panel(), BAND, 14);
    const auto target =
        _practice.drill.active && _practice.ready() ? aim->seen_at(_practice.drill.target()) : std::nullopt;
    if (target) canvas.ring(*target, 18, ui_kit::WHITE, 2);
}
