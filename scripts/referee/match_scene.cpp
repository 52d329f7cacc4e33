#include "scripts/referee/match_scene.h"

std::string_view verdict_name(Verdict verdict) {
    static constexpr std::array<std::string_view, 13> NAMES = {
        "", "ball", "strike", "strikeout", "walk", "fair", "foul", "out", "safe",
        "hit_by_pitch", "dead_ball_strike", "dead_ball_ball", "dead_ball_walk"};
    return NAMES[size_t(verdict)];
}
