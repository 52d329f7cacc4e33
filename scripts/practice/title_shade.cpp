#include "scripts/practice/title_shade.h"

using namespace engine;

void shade_behind(Label& title) {
    constexpr float HIGH = 100, BESIDE = 400, BEYOND = 4000;  // units; from edge to edge of any screen
    constexpr Color NIGHT(0.02f, 0.035f, 0.05f);
    auto& ramp = title.make<Gradient>("Shade", NIGHT.with_alpha(0.62f), NIGHT.with_alpha(0), false);
    ramp.set_behind_parent(true);
    ramp.set_rect({-BESIDE, -14, BEYOND, HIGH});
}
