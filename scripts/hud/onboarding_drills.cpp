#include "scripts/hud/onboarding_drills.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "scripts/fielding/border_mark.h"
#include "scripts/platform/game_ui.h"
#include "scripts/platform/i18n.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

static constexpr double BETWEEN_SAVES = 1;         // s
static constexpr float BAND = 144;

OnboardingDrills::OnboardingDrills(DemoProfile& profile, std::vector<CourseDrill> drills)
    : PlayScreen("OnboardingDrills", {1280, 720}), _profile(profile), _drills(std::move(drills)) {
    set_visible(false);
    const auto hands = [this](auto what) {  // of the drill that has them
        return [this, what](const auto& how) {
            if (active() && _runs()) (_drill().hands.*what)(how);
        };
    };
    view_pad = &make<DragPad>("View");
    view_pad->moved.connect([look = hands(&CourseDrill::Hands::look)](const Touch& touch) { look(touch.by); });
    stick = &make<MoveStick>("Stick");
    stick->rules.radius = 91;
    stick->rules.reach = 120;
    stick->rules.floats = false;
    stick->moved.connect(hands(&CourseDrill::Hands::move));

    _band = &make<Panel>("Band", ui_kit::panel(Color(0.015f, 0.025f, 0.04f, 0.86f), 0));  // also takes what lands on it
    const auto label = [this](const char* name, float font) {
        Label& made = make<Label>(name);
        made.set_font(ui_kit::bold());
        made.set_font_size(font);
        made.set_text_color(game_ui::TEXT);
        return &made;
    };
    _title = label("Title", 26);
    _title->set_translate(false);
    _text = label("Text", 22);
    _text->set_align(Align::begin, Align::begin);
    _text->set_fit(Label::Fit::wrap);

    next = &add_button("다음 훈련", "hero");
    next->pressed.connect(*this, [this] { _advance(); });
    later = &add_button("나중에", "row");
    later->pressed.connect(*this, [this] { skip(); });
    again = &add_button("주루 다시", "row");
    again->pressed.connect(*this, [this] {
        release_all();
        _drill().hands.again();
    });
    slide = &add_button("슬라이딩\n누르고 있기", "hero");
    slide->down = [held = hands(&CourseDrill::Hands::slide)] { return held(true), true; };
    slide->up = [held = hands(&CourseDrill::Hands::slide)](const Touch&) { held(false); };
    key_rules = {{GameKey::slide, {slide}}, {GameKey::act, {slide}}, {GameKey::go_on, {next}}};
}

bool OnboardingDrills::completed() const {
    return std::ranges::all_of(_drills, [this](const CourseDrill& drill) { return _profile.tutorial_seen(drill.key); });
}

// --- the course

void OnboardingDrills::start(std::function<void()> after, bool replay) {
    stop();
    _after = std::move(after);
    stage = 0;
    while (!replay && stage < int(_drills.size()) && _profile.tutorial_seen(_drill().key)) ++stage;
    if (stage == int(_drills.size())) return _finish();
    _begin_stage();
}

void OnboardingDrills::_begin_stage() {
    release_all();
    passed = _done = false;
    _save_again = 0;
    _entered = true;
    _drill().begin();
    set_visible(true);
    place_all();
    refresh();                                     // its first picture comes before the next frame
}

void OnboardingDrills::_end_stage() {
    release_all();
    if (!std::exchange(_entered, false)) return;
    if (_drill().make_room) _drill().make_room(0);
    if (_drill().leave_mouse) _drill().leave_mouse(false);
    if (_drill().end) _drill().end();
}

void OnboardingDrills::_advance() {
    if (!active() || !passed) return;
    _end_stage();
    if (++stage == int(_drills.size())) _finish();
    else _begin_stage();
}

void OnboardingDrills::stop() {
    if (!active()) return;
    _end_stage();
    set_visible(false);
}

void OnboardingDrills::skip() {
    const std::function<void()> after = std::exchange(_after, {});
    bypassed = true;
    stop();
    ended.emit();
    if (after) after();
}

void OnboardingDrills::_finish() {
    if (completed()) _profile.mark_onboarding_seen();
    stage = 0;
    skip();
}

void OnboardingDrills::frame_step(double dt) {
    if (active() && !passed) {
        _done = _done || _drill().done(dt);
        _save_again -= dt;
        if (_done && _save_again <= 0) {
            passed = _profile.mark_tutorial_seen(_drill().key);
            _save_again = BETWEEN_SAVES;
            if (passed) release_all();
            if (passed && _drill().leave_mouse) _drill().leave_mouse(true);
        }
    }
    PlayScreen::frame_step(dt);
}

void OnboardingDrills::input(InputEvent& event) {
    _used.see(event);
    PlayScreen::input(event);
}

// --- its screen

std::string OnboardingDrills::_instruction() const {
    const std::string told(_drill().told(_used.keys()));
    const std::optional<double> left = _drill().countdown ? _drill().countdown() : std::nullopt;
    return left ? format("%s  ·  %d초", told.c_str(), std::max(0, int(std::ceil(*left)))) : told;
}

void OnboardingDrills::refresh() {
    const CourseDrill& drill = _drill();
    const int count = int(_drills.size());
    const bool last = stage + 1 == count, runs = _runs();
    _title->set_text(format("%d / %d   %s", stage + 1, count, i18n::translated(drill.title).c_str()));
    if (passed) {
        _text->set_text(_used.keys() ? game_keys::fill("성공! {} 키를 누르면 계속합니다.", {GameKey::go_on})
                                     : "성공! 실제 동작을 완료했습니다.");
    } else if (_done) {
        _text->set_text("진행 상황을 저장하지 못했습니다. 다시 시도해 주세요.");
    } else {
        _text->set_text(_instruction());
    }
    const bool hides = !passed && drill.watched && drill.watched();
    for (Control* const one : std::initializer_list<Control*>{_band, _title, _text}) one->set_visible(!hides);
    next->show({.shown = passed, .text = !last ? "다음 훈련" : _after ? "경기로 이동" : "훈련 완료"});
    slide->show({.shown = runs});
    again->show({.shown = runs});
    stick->set_visible(runs);
    view_pad->set_visible(runs);
}

void OnboardingDrills::draw(Canvas& canvas) {
    const Camera* const eye = camera();
    if (!eye || passed || !_drill().goal) return;
    const Vec3 goal = _drill().goal(), way = goal - eye->eye().origin;
    const BorderMark mark = border_mark::of(goal + Vec3(0, 0.5f, 0), *eye, *this, 40);
    const long left = std::lround(std::hypot(way.x, way.z));
    if (mark.inside) border_mark::pin(canvas, mark.point, format("%ld m", left), ui_kit::STRIKE);
}

void OnboardingDrills::place_all() {
    const float w = size().x, h = size().y;
    if (_entered && _drill().make_room) _drill().make_room(BAND / h);
    const Rect whole = whole_view();
    view_pad->set_rect(whole);
    _band->set_rect({whole.position, {whole.size.x, BAND - whole.position.y}});
    _title->set_rect({28, 16, w - 300, 40});
    _text->set_rect({28, 60, w - 230, 80});     // few words where the next button stands below
    later->put({w - 180, 20, 150, 54}, 22);
    next->put({w - 330, 82, 300, 54}, 22);  // in the band: the practice has its own words below
    slide->put({w - 244, h - 216, 212, 170}, 22);
    again->put({w - 220, 156, 190, 52}, 22);
    stick->rest = {150, h - 135};
    stick->set_rect({30, h - 240, 240, 210});
}
