#include "scripts/hud/controls_card.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "engine/core/text.h"
#include "scripts/platform/game_ui.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

enum { MOVE, LOOK, HURRY, SWING, CATCH, THROW, BASE, GO_ON, COUNT };
struct Step {
    const char *title, *by_touch, *by_keys;
    std::vector<GameKey> keys;
};
const std::array<Step, COUNT> STEPS = {{
    {"이동", "왼쪽 스틱을 밀어 움직입니다. 놓으면 멈춥니다.", "{} 키로 움직입니다. 놓으면 멈춥니다.", {GameKey::walk}},
    {"시점", "화면 오른쪽을 끌어 둘러봅니다. 버튼을 누른 손가락으로도 시점이 움직입니다.",
     "화면을 클릭한 뒤 마우스로 둘러봅니다. Esc를 누르면 마우스가 풀립니다."},
    {"빠른 이동", "스틱을 끝까지 밀면 빨라지고, 살짝 밀면 조금씩 움직입니다.", "계속 누르면 빨라지고, 톡톡 누르면 조금씩 움직입니다."},
    {"타격", "내 타석에서 스윙 버튼을 누릅니다. 맞히면 오른쪽 1루를 보고 스틱을 밉니다.",
     "내 타석에서 {} 키로 스윙합니다. 맞히면 오른쪽 1루를 보고 {} 키로 달립니다.", {GameKey::act, GameKey::forward}},
    {"포구", "공을 보며 포구 버튼을 계속 누릅니다. 글러브가 시선을 따라갑니다.",
     "공을 보며 {} 키를 계속 누릅니다. 글러브가 시선을 따라갑니다.", {GameKey::catch_ball}},
    {"송구 게이지", "베이스를 고르고 송구 버튼을 누른 채, 게이지에 맞춰 놓습니다.",
     "던질 베이스를 보며 {} 키를 누르고, 게이지에 맞춰 놓습니다.", {GameKey::throw_ball}},
    {"베이스", "공을 쥐고 베이스를 밟으면 포스 아웃입니다. 그 밖에는 주자를 태그합니다.",
     "공을 쥐고 베이스를 밟으면 포스 아웃입니다. 그 밖에는 주자를 태그합니다."},
    {"경기 진행", "아웃되면 덕아웃으로 갑니다. 버튼 하나로 내 차례까지 빨리 넘깁니다.",
     "아웃되면 덕아웃으로 갑니다. {} 키로 내 차례까지 빨리 넘깁니다.", {GameKey::go_on}},
}};

constexpr float WALKED = 0.65f, HURRIED = 3;   // m
constexpr float TURNED = 0.09f;                // rad
constexpr float LEAP = 0.5f, JERK = 0.3f;      // m and rad in a frame: another camera, not he

}  // namespace

ControlsCard::ControlsCard(DemoProfile& profile, std::function<std::optional<HandsSeen>()> hands)
    : FittedScreen("ControlsCard"), _profile(profile), _hands(std::move(hands)) {
    pointer_use = PointerUse::ignore;
    set_visible(false);
    set_input(true);
    const auto text = [this](const char* name, float size, const Color& color) {
        Label& made = make<Label>(name);
        made.set_font_size(size);
        made.set_text_color(color);
        return &made;
    };
    _count = text("Count", 22, game_ui::RED);
    _title = text("Title", 28, game_ui::TEXT);
    _title->set_font(ui_kit::bold());
    _text = text("Text", 22, game_ui::TEXT);
    _text->set_fit(Label::Fit::wrap);
    skip = &make<Button>("Skip", "건너뛰기");
    forward = &make<Button>("Next", "다음");
    game_ui::skin(*skip, "row");
    game_ui::skin(*forward, "primary");
    for (Button* const button : {skip, forward}) button->set_font_size(21);
    skip->pressed.connect(*this, [this] { dismiss(); });
    forward->pressed.connect(*this, [this] { next(); });
}

// In an upper corner: the middle of the sky belongs to the ball. At bat it is the left one, below the clock of the
// guess, as the strike zone has the other.
void ControlsCard::place_all() {
    constexpr float EDGE = 28, UNDER = 12, PAD = 14;
    const float finger = 48 * pixel(), button = clamp(finger, 54.0f, 80.0f);
    const float width = std::min(540.0f, size().x / 2 - 88);
    const bool left = _step == SWING;
    const float above = 24 + (left ? std::max(150.0f, finger) : std::max(56.0f, finger));  // that, or the pause button
    _card = {left ? EDGE : size().x - EDGE - width, above + UNDER, width, button + 2 * PAD + 70};
    const Vec2 at = _card.position + Vec2(20, PAD);
    forward->set_rect({_card.end().x - PAD - 112, at.y, 112, button});
    skip->set_rect({_card.end().x - PAD - 242, at.y, 122, button});
    _count->set_rect({at, Vec2(58, button)});
    _title->set_rect({at + Vec2(58, 0), Vec2(width - 340, button)});
    _text->set_rect({at + Vec2(0, button + 6), Vec2(width - 40, 66)});
    request_redraw();
}

void ControlsCard::draw(Canvas& canvas) {
    ui_kit::rounded(canvas, _card, ui_kit::rgb(0x17202b, 0.9f), 6, game_ui::LINE, 1);
}

// --- his way through it

void ControlsCard::begin() {
    if (_profile.onboarding_seen()) return;
    _done = 0;
    set_frame_steps(true);
    _turn_to(0);
}

void ControlsCard::stop() {
    _step = -1;
    set_frame_steps(false);
    set_visible(false);
}

void ControlsCard::next() {
    if (_step < 0) return;
    if (std::popcount(_done) + 1 == COUNT) return _finish();
    _done |= 1u << _step;
    _turn_to(_first([](int) { return true; }));
}

int ControlsCard::_first(const std::function<bool(int step)>& fits) const {
    for (int step = 0; step < COUNT; ++step) {
        if (!(_done >> step & 1) && fits(step)) return step;
    }
    return -1;
}

void ControlsCard::_turn_to(int step) {
    _step = step;
    _write();
}

void ControlsCard::dismiss() { _finish(); }

void ControlsCard::_finish() {
    if (_profile.mark_onboarding_seen()) stop();
    else _text->set_text("저장하지 못했습니다. 다시 눌러 주세요");
}

void ControlsCard::_write() {
    const Step& step = STEPS[size_t(_step)];
    _before.reset();
    _walked = Vec2(0.0f);
    _turned = Vec3(0.0f);
    _waited = false;
    const int number = std::popcount(_done) + 1;
    _count->set_text(format("%d / %d", number, int(COUNT)));
    _title->set_text(step.title);
    _tell();
    forward->set_text(number == COUNT ? "완료" : "다음");
    place_all();
}

void ControlsCard::_tell() {
    const Step& step = STEPS[size_t(_step)];
    _text->set_text(_used.keys() ? game_keys::fill(step.by_keys, step.keys) : step.by_touch);
}

void ControlsCard::input(InputEvent& event) {
    if (_used.see(event) && _step >= 0) _tell();
}

void ControlsCard::frame_step(double) {
    std::optional<HandsSeen> now = _hands();
    const int can = now ? _first([&](int step) { return _can(step, *now); }) : -1;
    if (can < 0) now.reset();
    else if (can != _step) _turn_to(can);
    set_visible(now.has_value());
    const std::optional<HandsSeen> before = std::exchange(_before, now);
    if (now && before && _does(*before, *now)) next();
}

bool ControlsCard::_can(int step, const HandsSeen& now) const {
    switch (step) {
        case MOVE: case LOOK: case HURRY: return now.on_foot;
        case SWING: return now.bats;
        case CATCH: case THROW: case BASE: return now.fields;
        default: return std::popcount(_done) + 1 == COUNT && (now.on_foot || now.waits);  // it sums up
    }
}

bool ControlsCard::_does(const HandsSeen& before, const HandsSeen& now) {
    const Vec3 walked = now.eye - before.eye, turned = now.look - before.look;
    if (glm::length(walked) < LEAP) _walked += Vec2(walked.x, walked.z);
    if (glm::length(turned) < JERK) _turned += turned;
    switch (_step) {
        case MOVE: return glm::length(_walked) > WALKED;
        case LOOK: return glm::length(_turned) > TURNED;
        case HURRY: return glm::length(_walked) > HURRIED;
        case SWING: return now.swings > before.swings;
        case CATCH: return now.catching && !before.catching;
        case THROW: return now.throwing && !before.throwing;
        case BASE: return now.base > 0 && now.base != before.base;
        case GO_ON: return std::exchange(_waited, now.waits) && !now.waits;
        default: return false;
    }
}
