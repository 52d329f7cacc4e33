#include "scripts/hud/match_layout.h"

#include <algorithm>

#include "scripts/platform/ui_safe_area.h"

using namespace engine;
using enum MatchButton;

namespace {

constexpr float FINGER = 48;                          // window pixels
constexpr Vec2 MAIN{158, 152};  // leftwards and upwards from the lower right corner, as the others:
constexpr Vec2 BESIDE{352, 122}, ABOVE{318, 262}, TOP{214, 346}, FAR{430, 300};

// Sized about the main button, faded and shifted as the player likes it.
constexpr MatchButton CLUSTER[] = {reach_home, glove_toss, slide_to_base, flip_bat, catch_ball, bare_hand,
                                   jump_catch, dive,        slide_catch, pick_up_ball,  pitch,           throw_ball,
                                   pitch_kind, full_effort, pick_off_first, pick_off_second, pick_off_third};

Rect circle(const Vec2& centre, float width) { return {centre - width / 2, Vec2(width)}; }

struct Maker {
    const Vec2 size;
    const float pixel;
    const ControlPreferences& preferences;
    MatchLayout layout;

    Rect& rect(MatchButton button) { return layout.buttons[size_t(button)].rect; }
    void put(MatchButton button, const Rect& place, float font) { layout.buttons[size_t(button)] = {place, font}; }
    void put(MatchButton button, const Vec2& from_corner, float width, float font) {
        put(button, circle(size - from_corner, width), font);
    }

    void place_buttons();
    void place_panels();
    void group();
    void take_custom();
    void keep_for_thumbs();
};

void Maker::place_buttons() {
    const float w = size.x, h = size.y;
    put(resume_match, {w / 2 - 238, h / 2 - 71, 476, 76}, 28);
    put(watch_replay, {w / 2 - 238, h / 2 + 104, 476, 60}, 22);
    put(leave_match, {w / 2 + 10, h / 2 + 20, 228, 66}, 22);
    put(next_quality, {w / 2 - 238, h / 2 + 20, 228, 66}, 22);
    put(fast_forward, {w / 2 - 260, h - 150, 520, 86}, 26);

    put(slide_to_base, MAIN, 196, 30);
    put(reach_home, {470, 200}, 150, 25);
    put(flip_bat, BESIDE, 108, 22);
    const float pill = clamp(FINGER * pixel, 46.0f, 80.0f), pill_top = h - 316 - pill;
    put(hold_base, {w - 190, pill_top, 150, pill}, 20);

    const float small = clamp(42 * pixel, 84.0f, 112.0f);  // of the smallest discs
    put(catch_ball, MAIN, 196, 34);
    put(dive, BESIDE, 104, 21);
    put(slide_catch, ABOVE, std::max(96.0f, small), 19);
    put(jump_catch, TOP, 92, 19);
    put(bare_hand, FAR, std::max(88.0f, small), 19);
    put(glove_toss, FAR, std::max(88.0f, small), 17);
    put(ask_for_ball, {w - 160, pill_top, 120, pill}, 18);
    put(call_time, {w - 160, pill_top, 120, pill}, 20);

    put(throw_ball, MAIN, 196, 34);
    const float tall = std::max(64.0f, pill);
    for (int base = 1; base <= 4; ++base)
        put(throw_to(base), {w / 2 - 320 + 108 * float(base), h - 78 - tall, 100, tall}, 24);

    put(pitch, MAIN, 200, 40);
    put(pitch_kind, {356, 122}, clamp(56 * pixel, 112.0f, 148.0f), 19);
    put(full_effort, ABOVE, 92, 20);
    put(pick_off_first, TOP, small, 16);
    put(pick_off_second, {94, 344}, small, 16);
    put(pick_off_third, FAR, small, 16);

    put(block, circle({190, h - 392}, 138), 24);
    put(pick_up_ball, {490, 350}, 124, 22);

    layout.throw_catching = {circle(size - Vec2(190, 432), 170), 30};
    layout.tag = {{w - 575, h - 275, 150, 150}, 25};
    layout.stick = {190, h - 200};
}

void Maker::place_panels() {
    const float w = size.x, h = size.y;
    layout.score = {{28, 24}, glm::max(Vec2(468, 84), Vec2(260, 48) * pixel)};
    layout.pitcher_line = {28, layout.score.end().y + 8, 0, 15 + std::max(15.0f, std::ceil(11 * pixel))};
    layout.call_card = {28, std::max(176.0f, layout.pitcher_line.end().y + 8)};
    layout.pause_panel = {w / 2 - 280, h / 2 - 190, 560, 430};
    layout.on_base = {28, layout.score.end().y + 16, 176, 42};
    layout.pitcher_card = {648, h - 136, 238, 58};
    layout.mitt = {w - 325, h - 335, 270, 270};
    layout.throw_panel = {w - 488, h - 556, 456, 132};
    layout.throw_panel_catching = layout.throw_panel;
    layout.throw_panel_catching.position.x -= 253;    // clear of the button that stands there
    layout.status = {w / 2 - 460, preferences.values.caption_low ? h - 330 : 0.3f * h - 40, 920, 80};
}

// The blocking button stands far off on the left: it grows where it is and is only shifted with the others.
void Maker::group() {
    std::vector<Rect> places;
    for (const MatchButton button : CLUSTER) places.push_back(rect(button));
    const Vec2 anchor = size - MAIN;
    const Rect safe{{0, 0}, size};
    preferences.layout_group(places, anchor, 1, safe);
    const float scale = float(preferences.values.button_scale), opacity = float(preferences.values.opacity);
    const auto take = [&](MatchButton button, const Rect& place) {
        MatchLayout::Place& now = layout.buttons[size_t(button)];
        now = {place, std::round(now.font * scale), opacity};
    };
    for (size_t i = 0; i < places.size(); ++i) take(CLUSTER[i], places[i]);
    const Vec2 shift = rect(catch_ball).centre() - anchor, grown = rect(block).size * scale;
    const Vec2 corner = rect(block).centre() + shift - grown / 2.0f;
    take(block, {ui_safe_area::clamp_control(corner, grown, safe.grown(-16)), grown});
}

void Maker::take_custom() {
    const Rect safe{{0, 0}, size};
    const auto& custom = preferences.values.custom_layout;
    const auto centre = [&](const ButtonPlace& place) {
        return size * Vec2(clamp(place.x, 0.0, 1.0), clamp(place.y, 0.0, 1.0));
    };
    for (const LayoutSlot& slot : layout_slots()) {
        const auto chosen = custom.find(slot.id);
        if (chosen == custom.end()) continue;
        const float factor = float(clamp(chosen->second.s, 0.7, 1.5));
        for (const MatchButton button : slot.buttons) {
            const Vec2 grown = rect(button).size * factor;
            rect(button) = {ui_safe_area::clamp_control(centre(chosen->second) - grown / 2.0f, grown, safe), grown};
        }
        if (slot.form != LayoutSlot::Form::stick) continue;
        layout.stick_radius *= factor;
        layout.stick = ui_safe_area::clamp_center(centre(chosen->second), Vec2(layout.stick_radius), safe);
    }
    const bool asks_elsewhere = custom.contains("request");
    const MatchLayout::Place& ask = layout.buttons[size_t(ask_for_ball)];
    const float height = std::max(50.0f, ask.rect.size.y);
    layout.ask_catching =
        asks_elsewhere ? ask : MatchLayout::Place{{size.x - 240, size.y - 560 - height, 150, height}, ask.font};
}

void Maker::keep_for_thumbs() {
    const Vec2 pause = glm::max(Vec2(56), Vec2(FINGER * pixel));
    put(pause_match, {{size.x - 28 - pause.x, 24}, pause}, std::max(24.0f, std::ceil(20 * pixel)));
}

}  // namespace

MatchLayout MatchLayout::make(const Vec2& size, float pixel, const ControlPreferences& preferences) {
    Maker maker{size, pixel, preferences, {}};
    maker.place_buttons();
    maker.place_panels();
    maker.group();
    maker.take_custom();
    maker.keep_for_thumbs();
    return maker.layout;
}

const MatchLayout::Place& MatchLayout::of(MatchButton button, const MatchView& view) const {
    const bool catches = view.mode == UserMode::catching;
    if ((button == ask_for_ball || button == call_time) && catches) return ask_catching;
    if (button == throw_ball && catches) return throw_catching;
    if (button == reach_home) return view.mode == UserMode::running || view.duel ? buttons[size_t(slide_to_base)] : tag;
    return buttons[size_t(button)];
}

std::span<const LayoutSlot> layout_slots() {
    using enum LayoutSlot::Form;
    static const std::vector<LayoutSlot> slots = {
        {"main", "포구/송구", round, 196, {slide_to_base, catch_ball, throw_ball, pitch}},
        {"dive", "다이빙", round, 104, {dive}},
        {"slide_catch", "슬라이딩", round, 96, {slide_catch}},
        {"jump", "점프", round, 92, {jump_catch}},
        {"low", "낮게", round, 88, {bare_hand, glove_toss}},
        {"sprint", "전력질주", round, 96, {}},
        {"request", "공 요청", pill, 120, {ask_for_ball}},
        {"joystick", "이동 스틱", stick, 208, {}},
        {"swing", "스윙(타석)", round, 188, {}},
    };
    return slots;
}
