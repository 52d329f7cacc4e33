#include "scripts/referee/pitch_signs.h"

#include <algorithm>
#include <vector>

using engine::DVec2;

namespace {

constexpr int FASTBALL = 0;
constexpr DVec2 LOWEST{-0.6, 0.25}, HIGHEST{0.6, 1.5};  // courses that can be called
constexpr double MIDDLE = 0.085;                         // m aside
constexpr double HIGH = 1.05, LOW = 0.72;                // m

}  // namespace

void PitchSigns::reset_plate(Authority who) {
    authority = who;
    called = {};
    kind_selected = target_selected = confirmed = consumed = false;
}

void PitchSigns::plan(int balls, int strikes, std::span<const int> kinds, engine::Random& random) {
    const auto any_but = [&](int unwanted) {
        std::vector<int> choice;
        std::ranges::remove_copy(kinds, std::back_inserter(choice), unwanted);
        if (choice.empty()) choice.assign(kinds.begin(), kinds.end());
        return choice[size_t(random.integer(0, int64_t(choice.size()) - 1))];
    };
    if (balls == 3) {
        called.kind = FASTBALL;
        called.target.x = random.range(-0.12, 0.12);
        called.target.y = random.range(0.72, 1.05);
    } else if (strikes == 2) {
        called.kind = any_but(FASTBALL);
        called.target.x = random.range(-0.3, 0.3);
        called.target.y = random.range(0.48, 0.67);
    } else {
        called.kind = any_but(_last_kind);
        const double side = random.uniform() < 0.5 ? -1 : 1;
        called.target.x = side * random.range(0.09, 0.2);
        called.target.y = random.range(0.64, 1.1);
    }
    _last_kind = called.kind;
    kind_selected = target_selected = confirmed = true;
    ++call_serial;
}

void PitchSigns::choose_kind(int kind) {
    called.kind = kind;
    kind_selected = true;
    confirmed = false;
}

void PitchSigns::choose_target(const DVec2& course) {
    called.target = glm::clamp(course, LOWEST, HIGHEST);
    target_selected = true;
    confirmed = false;
}

bool PitchSigns::confirm_call() {
    if (!kind_selected || !target_selected) return false;
    confirmed = true;
    ++call_serial;
    return true;
}

bool PitchSigns::shake_off(int kind) {
    if (kind == called.kind) return false;
    called.kind = _last_kind = kind;
    ++call_serial;
    return true;
}

int PitchSigns::sign_fingers(std::span<const int> kinds) const {
    const auto found = std::ranges::find(kinds, called.kind);
    return found == kinds.end() ? 0 : int(found - kinds.begin()) + 1;
}

engine::IVec2 PitchSigns::sign_place() const {
    const double aside = called.target.x, height = called.target.y;
    return {std::abs(aside) < MIDDLE ? 0 : aside < 0 ? -1 : 1, height > HIGH ? 1 : height < LOW ? -1 : 0};
}

std::string PitchSigns::sign_direction(double batter_x) const {
    const engine::IVec2 place = sign_place();
    const std::string side = place.x == 0 ? "가운데" : place.x * batter_x > 0 ? "몸쪽" : "바깥쪽";
    return side + (place.y > 0 ? " 높게" : place.y < 0 ? " 낮게" : "");
}
