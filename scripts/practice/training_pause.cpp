#include "scripts/practice/training_pause.h"

#include <algorithm>

#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/platform/game_ui.h"
#include "scripts/practice/skill_practice.h"

using namespace engine;

static constexpr Color SHADE(0.015f, 0.025f, 0.04f, 0.83f);

TrainingPause::TrainingPause() : FittedScreen("TrainingPause", {1280, 720}) {
    covers = true;
    _heading = &make<Label>("Heading", "훈련 일시정지");
    _heading->set_font(ui_kit::bold());
    _heading->set_font_size(30);
    _heading->set_align(Align::middle);
    _heading->set_text_color(game_ui::TEXT);
    const auto button = [this](const char* text, const char* look, bool leaves) {
        Button& made = make<Button>(text, text);
        game_ui::skin(made, look);
        made.set_font_size(24);
        made.pressed.connect(*this, [this, leaves] { _end(leaves); });
        return &made;
    };
    resume = button("계속 훈련", "hero", false);
    finish = button("훈련장으로 나가기", "row", true);
    set_visible(false);
}

void TrainingPause::open(SkillPractice& practice) {
    if (is_open()) return;
    _practice = practice;
    practice.pause(true);
    set_visible(true);
    Ui::of(*tree()).open_modal(*this, [this] { _end(false); });
}

void TrainingPause::close() {
    if (!is_open()) return;
    Ui::of(*tree()).close_modal(*this);
    set_visible(false);
    if (const Handle<SkillPractice> practice = std::exchange(_practice, {})) practice->pause(false);
}

void TrainingPause::_end(bool leaves) {
    const Handle<SkillPractice> practice = _practice;
    close();
    if (leaves && practice) practice->exit_requested.emit();
    closed.emit();
}

void TrainingPause::place_all() {
    const float width = std::min(520.0f, size().x - 40), x = (size().x - width) / 2, y = size().y / 2 - 120;
    _heading->set_rect({x, y, width, 54});
    resume->set_rect({x, y + 78, width, 72});
    finish->set_rect({x, y + 166, width, 72});
}

void TrainingPause::draw(Canvas& canvas) { canvas.rect(whole_view(), SHADE); }
