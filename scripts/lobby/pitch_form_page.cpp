// Where the player designs his own pitching delivery: a draft of one of three forms, thrown over and over beside it.
#include <algorithm>

#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"

using namespace engine;

namespace {

using Forms = PitchFormProfile;
// A key is 8 lower than its row, which leaves the gap between rows.
constexpr float ROW = 61, KEY = 53;            // from one row to the next; high

// Shows how far a value stands from neutral.
class FormSlider : public Slider {
public:
    explicit FormSlider(double value) {
        // Neutral is the middle of this range, 0.5. Draw relies on that when it puts the neutral
        // mark at half the track.
        set_range(0, 1, 0.05);
        set_value(value);
    }
    void draw(Canvas& canvas) override {
        // The pad at both ends keeps the knob inside the control at 0 and 1. With a pad of 10 and
        // a width of 220 the room is 200: a value of 0.75 puts the knob at 160 and neutral at 110,
        // and the red bar fills the 50 between them.
        const float middle = size().y / 2, pad = std::min(size().y, font_size() * 1.2f) / 2, room = size().x - 2 * pad,
                    knob = pad + room * float(value()), neutral = pad + room / 2, thick = std::max(4.0f, 0.36f * pad);
        canvas.line({pad, middle}, {pad + room, middle}, game_ui::LINE, thick);
        canvas.line({neutral, middle - 0.6f * pad}, {neutral, middle + 0.6f * pad}, game_ui::MUTED, 2);
        canvas.line({neutral, middle}, {knob, middle}, game_ui::RED, thick);
        canvas.circle({knob, middle}, 0.82f * pad, game_ui::RED);
        canvas.circle({knob, middle}, 0.36f * pad, game_ui::TEXT);
    }
};

// What the parts of the page share while it is written. The editor is a local of pitch_form and
// gone before anything is pressed, so handlers must capture the menu, form and pitcher it refers
// to, never the editor itself.
struct Editor {
    PageSheet& page;
    DemoMenu& menu;
    LobbyState::FormEditor& form;
    PitchFormPreview& pitcher;
    // Null until pitch_form has made the label. The sliders copy this pointer, so it has to be set
    // before detail() runs.
    Label* effect = nullptr;

    // Whatever changes the draft starts the delivery anew.
    template <class Change> PageSheet::Do changes(Change change) const {
        // Sanitizing comes after the change, so a change may overshoot a limit and need not check
        // it. The pitcher is only rewound here; he gets the new draft from pitch_form when the
        // page is written again.
        return [&menu = menu, &form = form, &pitcher = pitcher, change] {
            change(form.draft);
            form.draft = Forms::sanitize(form.draft);
            pitcher.restart();
            menu.rebuild();
        };
    }
    // One key for each name, a_row of them side by side. The index of a name is what the field
    // stores, so the order of the names must match the values of the field.
    template <size_t N> void choices(const std::array<std::string_view, N>& names, int PitchForm::*field,
                                     const Rect& place, size_t a_row = N, float size = 20) const {
        // The 8 added to the width is the gap that the last key does not need, so the row ends
        // flush. A width of 392 with four keys gives steps of 100 and keys of 92, the last from
        // 300 to 392.
        const float each = (place.size.x + 8) / float(a_row);
        for (size_t i = 0; i < N; ++i) {
            const Rect key(place.position + Vec2(each * float(i % a_row), ROW * float(i / a_row)), Vec2(each - 8, KEY));
            page.choice(std::string(names[i]), key, form.draft.*field == int(i),
                        changes([field, i](PitchForm& draft) { draft.*field = int(i); }))
                .set_font_size(size);
        }
    }
    void basic(const Rect& room) const;
    void detail(const Rect& room) const;
    void slider(size_t which, const Vec2& at, float width) const;
};

void Editor::basic(const Rect& room) const {
    constexpr float CAPTION = 124;
    const float x = room.position.x, keys = x + CAPTION, width = room.size.x - CAPTION;
    float y = room.position.y;
    page.label("개성 폼", {x, y, CAPTION - 12, KEY}, 22, game_ui::RED);
    const float each = (width + 8) / float(Forms::PRESETS.size());
    for (size_t i = 0; i < Forms::PRESETS.size(); ++i) {
        const Forms::Preset& preset = Forms::PRESETS[i];
        // A preset replaces the whole draft, the values on the detail tab included. The handler
        // may keep a reference to it because the presets are a static table.
        page.button(std::string(preset.name), {keys + each * float(i), y, each - 8, KEY},
                    [apply = changes([&preset](PitchForm& draft) { draft = preset.form; }), &menu = menu, &preset] {
                        apply();
                        menu.show_toast(std::string(preset.name) + " 폼!");
                    })
            .set_font_size(18);
    }
    // Moves down before it writes, so the first call lands under the presets and y is left at the
    // last row written. The cells below count on from there.
    const auto row = [&](const char* caption, const auto& names, int PitchForm::*field) {
        y += ROW;
        page.label(caption, {x, y, CAPTION - 12, KEY}, 22);
        choices(names, field, {keys, y, width, KEY});
    };
    row("팔 높이", Forms::ARM_SLOTS, &PitchForm::arm_slot);
    row("준비 동작", Forms::WINDUPS, &PitchForm::windup);
    row("키킹", Forms::KICKS, &PitchForm::kick);
    row("템포", Forms::TEMPOS, &PitchForm::tempo);
    row("글러브", Forms::GLOVES, &PitchForm::glove);

    struct Step {
        std::string text;
        double PitchForm::*field, by;
    };
    const PitchForm& draft = form.draft;
    // The texts are made from the draft as it is now; they change only when the page is written
    // again. The last number is what one press adds or takes away, in the unit of the field: 0.25
    // shows as 25%.
    const Step steps[] = {{format("몸 비틀기 %.0f%%", draft.twist * 100), &PitchForm::twist, 0.25},
                          {format("다리 높이 %.0f%%", draft.leg_lift * 100), &PitchForm::leg_lift, 0.1},
                          {format("팔 각도 %+.0f°", draft.arm_angle), &PitchForm::arm_angle, 3}};
    const float half = (room.size.x - 16) / 2;
    // Two cells to a row, below the last row of choices: 0 and 1 are at y + 61, 2 and 3 at y +
    // 122. Three go to the steps, and the fourth is left for the reset.
    const auto cell = [&](size_t i) { return Vec2(x + (half + 16) * float(i % 2), y + ROW * float(1 + i / 2)); };
    for (size_t i = 0; i < std::size(steps); ++i) {
        const Vec2 at = cell(i);
        const auto stepped = [&](double sign) {
            // Field and amount are copied, as the array of steps is gone by the time the button is
            // pressed.
            return changes(
                [field = steps[i].field, by = sign * steps[i].by](PitchForm& edited) { edited.*field += by; });
        };
        page.button("−", {at, Vec2(72, KEY)}, stepped(-1));
        page.label(steps[i].text, {at + Vec2(80, 0), Vec2(half - 160, KEY)}, 22, game_ui::TEXT, Align::middle);
        page.button("+", {at + Vec2(half - 72, 0), Vec2(72, KEY)}, stepped(1));
    }
    page.button("초기화", {cell(3), Vec2(half, KEY)}, changes([](PitchForm& edited) { edited = Forms::defaults(); }));
}

// The two ends in ENDS are matched to the profile's sliders by index alone, so a slider added or
// moved there needs the same here.
void Editor::slider(size_t which, const Vec2& at, float width) const {
    static constexpr const char* ENDS[] = {"낮게 · 높게", "몸쪽 · 멀리", "짧게 · 길게", "작게 · 크게", "부드럽게 · 채찍",
                                           "낮게 · 높게", "뒤에서 · 앞에서", "좁게 · 넓게", "닫고 · 열고", "서서 · 넘어지며"};
    const Forms::Slider& row = Forms::SLIDERS[which];
    page.label(std::string(row.label), {at, Vec2(width * 0.5f, 28)}, 20);
    page.muted(ENDS[which], {at + Vec2(width * 0.5f, 0), Vec2(width * 0.5f, 28)}, 17, Align::end);
    auto& slider = page.paper.add(std::make_unique<FormSlider>(form.draft.*row.field));
    slider.set_rect({at + Vec2(0, 22), Vec2(width, 48)});
    slider.accessible_name = row.label;
    // During a drag the page must not be rebuilt, as that would drop the slider being held. So the
    // value goes straight to the draft, the pitcher and the effect text, and the delivery goes on
    // from where it is.
    slider.changed.connect([&form = form, &pitcher = pitcher, effect = effect, field = row.field](double value) {
        form.draft.*field = value;
        pitcher.form = form.draft;
        effect->set_text(Forms::effect_text(form.draft));
    });
    // Once the slider is let go, the delivery starts over in the finished form and the page can be
    // written again.
    slider.drag_ended.connect([&menu = menu, &pitcher = pitcher] {
        pitcher.restart();
        menu.rebuild();
    });
}

void Editor::detail(const Rect& room) const {
    constexpr float GAP = 28, SLIDER = 67, HEAD = 36;
    const float width = (room.size.x - GAP) / 2, right = room.position.x + width + GAP;
    // Writes a heading and the sliders from first up to, but not including, end, and returns where
    // the next group may begin. Three sliders take 36 + 3 * 67 + 6 = 243.
    const auto group = [&](const char* name, float x, float y, size_t first, size_t end) {
        page.label(name, {x, y, width, HEAD}, 21, game_ui::RED);
        y += HEAD;
        for (size_t i = first; i < end; ++i, y += SLIDER) slider(i, {x, y}, width);
        return y + 6;
    };
    // The groups follow the screen, not the table: 0 to 2 and 7 to 9 on the left, 3 to 6 on the
    // right. Together they cover all ten.
    const float below = group("키킹", room.position.x, room.position.y, 0, 3);
    group("스트라이드 · 피니시", room.position.x, below, 7, 10);
    const float routines = group("팔 동작", right, room.position.y, 3, 7);
    page.label("투구 전 루틴", {right, routines, width, HEAD}, 21, game_ui::RED);
    choices(Forms::ROUTINES, &PitchForm::routine, {right, routines + HEAD + 4, width, KEY}, 2, 19);
}

}  // namespace

// Has to run before pitch_form, which reads the saved profile without asking whether there is one.
// It starts from the active slot and so drops a draft that was not saved; the chosen tab is left
// as it was.
void lobby_pages::begin_pitch_form(DemoMenu& menu) {
    LobbyState::FormEditor& form = menu.state.form;
    form.saved.emplace();
    form.slot = form.saved->active_slot;
    form.draft = Forms::sanitize(form.saved->active_form());
}

void lobby_pages::pitch_form(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    LobbyState::FormEditor& form = menu.state.form;
    PitchFormPreview& pitcher = menu.previews->delivery(menu.links.profile.gameplay_character_id());
    // This is how a change made by a button reaches the pitcher, as each such change ends in a
    // rebuild.
    pitcher.form = form.draft;
    Editor editor{page, menu, form, pitcher};

    const float left = 0.4f * page.w, x = 0.45f * page.w, width = page.w - x - 64, foot = page.h - 92;
    const Rect stage(64, 128, left - 64, foot - 128 - 20);
    page.show(pitcher, stage);
    // Lies over the lowest 76 of the stage, so it is written after the pitcher.
    const Rect strip(stage.position.x, stage.end().y - 76, stage.size.x, 76);
    page.panel(strip, Color(0.02f, 0.035f, 0.05f, 0.7f));
    editor.effect = &page.label(Forms::effect_text(form.draft), strip.grown(-8), 20, game_ui::TEXT, Align::middle);
    editor.effect->set_fit(Label::Fit::wrap);

    const float third = (width + 12) / 3, half = (width + 12) / 2;
    for (int i = 0; i < 3; ++i) {
        // Two different marks: the tick is on the slot that is active in the profile, the red on
        // the one being edited. They part as soon as another slot is opened without saving.
        page.choice(format("폼 %d%s", i + 1, i == form.saved->active_slot ? " ✓" : ""),
                    {x + third * float(i), 128, third - 12, KEY}, i == form.slot, [&menu, &form, i] {
                        form.slot = i;
                        // Opening a slot, even the same one again, replaces the draft with what is
                        // saved there.
                        form.draft = Forms::sanitize(form.saved->slots[size_t(i)]);
                        menu.rebuild();
                    });
    }
    for (const bool detail : {false, true}) {
        page.tab(detail ? "세부 조절" : "기본 폼", {x + (detail ? half : 0), 128 + ROW, half - 12, KEY}, form.detail == detail,
                 [&menu, &form, detail] {
                     form.detail = detail;
                     menu.rebuild();
                 });
    }
    // Begins under the row of slots and the row of tabs and ends at the foot. On a page 900 high
    // that is from 258 to 808.
    const Rect room(x, 128 + 2 * ROW + 8, width, foot - 128 - 2 * ROW - 8);
    if (form.detail) editor.detail(room);
    else editor.basic(room);

    page.link("훈련", {64, foot, 220, 68}, "practice");
    // The basic tab has its own reset among the steps; here the sliders leave no such cell, so it
    // goes to the foot.
    if (form.detail)
        page.button("초기화", {page.w - 64 - 300 - 16 - 180, foot, 180, 68},
                    editor.changes([](PitchForm& edited) { edited = Forms::defaults(); }));
    page.button("저장하고 적용", {page.w - 64 - 300, foot, 300, 68}, [&menu, &form] {
        // A failed save leaves the draft in place, so the player can press again. Slots count from
        // 0 but are shown from 1.
        const bool saved = form.saved->save_form(form.slot, form.draft) == Error::ok;
        menu.show_toast(saved ? format("투구폼 %d 저장", form.slot + 1) : "저장하지 못했습니다. 다시 시도해 주세요.", 3);
        menu.rebuild();
    }, "primary");
}
