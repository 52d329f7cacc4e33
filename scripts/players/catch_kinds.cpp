/*
 * Holds one row of facts for each kind of catch, chooses the kind that suits a ball or a dive, and
 * tells how far a dive carries. Rows are found by the number of their kind, so the table and
 * CatchKind must keep one order.
 */
#include "scripts/players/catch_kinds.h"

#include <array>

#include "engine/core/rows.h"

using enum CatchKind;

static constexpr std::array<CatchFacts, 12> FACTS = {{
    {none, "", 0, none, 0, 0, 0, 0, {0, 0, 0}},
    {plain, "Catch", 0.34, plain, 0.28, 0.3, 0.1, 0.62, {-0.12, 1.43, -0.48}},
    {low, "CatchLow", 0.34, low, 0.34, 0.36, 0.14, 0.7, {-0.11, 0.41, -0.72}},
    {jump, "CatchJump", 0.34, jump, 0.24, 0.38, 0.16, 0.8, {-0.17, 2.5, -0.3}},
    {overhead, "CatchOverhead", 0.24, jump, 0.24, 0.45, 0.25, 0.9, {-0.4, 2.02, -0.22}},
    {forehand, "CatchForehand", 0.31, plain, 0.28, 0.42, 0.2, 0.75, {-0.62, 1.15, -0.42}},
    {backhand, "CatchBackhand", 0.44, plain, 0.28, 0.52, 0.3, 0.8, {0.42, 0.75, -0.52}},
    {charge, "CatchCharge", 0.47, low, 0.34, 0.58, 0.35, 0.8, {-0.08, 0.32, -0.66}},
    {dive_glove, "DiveGlove", 0.18, plain, 0.28, 0.48, 0.22, 1.0, {-1.05, 0.61, -0.17}},
    {dive_backhand, "DiveBackhand", 0.18, plain, 0.28, 0.48, 0.22, 1.0, {1.0, 0.65, -0.26}},
    {dive_forward, "DiveForward", 0.18, plain, 0.28, 0.48, 0.22, 1.0, {0.17, 0.61, -0.94}},
    {slide, "SlideCatch", 0.2, low, 0.34, 0.32, 0.12, 0.8, {-0.3, 0.39, -0.58}},
}};
static_assert(engine::one_each(FACTS, &CatchFacts::kind), "give the new catch its row here, in the order of CatchKind");

const CatchFacts& catch_facts(CatchKind kind) { return FACTS[size_t(kind)]; }

std::span<const CatchFacts> all_catches() { return std::span(FACTS).subspan(1); }

// The tests run from high to low and the first that fits wins. With x 0.3, y 0.5 and 2 m/s ahead
// the ball is a backhand, since that test stands before the one for charge.
CatchKind select_catch(const engine::Vec3& ball, double forward_speed) {
    if (ball.y > 2.25f) return jump;
    if (ball.y > 1.85f) return overhead;
    if (ball.y < 1.15f && ball.x > 0.28f) return backhand;
    if (ball.y < 0.85f) return forward_speed > 1.6 && std::abs(ball.x) < 0.42f ? charge : low;
    return ball.x < -0.4f ? forehand : plain;
}

// A zero way gives dive_forward, as 0 >= 0 holds.
CatchKind dive_towards(const engine::Vec2& way) {
    return -way.y >= 0.8f * std::abs(way.x) ? dive_forward : way.x < 0 ? dive_glove : dive_backhand;
}

// Sum over time of a speed that falls as e^(-t / 0.3): 0.19 after 0.3 s, and never above 0.3.
double dive_carry(double seconds) { return DIVE_FADE * (1 - std::exp(-seconds / DIVE_FADE)); }
