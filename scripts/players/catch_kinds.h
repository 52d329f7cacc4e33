// The ways in which a fielder catches, and all that is known of each of them: who poses, times or judges a catch reads
// its row.
#pragma once

#include <span>

#include "engine/core/math.h"

enum class CatchKind {
    none,
    plain,  // before the chest; held, it follows the ball
    low,
    jump,
    overhead,
    forehand,
    backhand,
    charge,      // low, on the run
    dive_glove,  // to the glove's side; from here on the catch carries the body along
    dive_backhand,
    dive_forward,
    slide,  // feet first
};

struct CatchFacts {
    CatchKind kind;
    const char* clip;      // of the models, and in their table of motions
    double contact;        // share of the clip at which the glove meets the ball
    CatchKind arms;        // what the arms before the eye play: plain, low or jump
    double arms_contact;   // s of theirs until the ball is in the glove
    double lead;           // s from a press to a ball that is met well
    double from, to;       // s of the catch in which fungo practice lets the glove take the ball
    engine::DVec3 pocket;  // of the glove at contact, from the feet, without what a dive travels; body frame, m
};
const CatchFacts& catch_facts(CatchKind kind);
std::span<const CatchFacts> all_catches();  // without none; the dives last

// The one that suits a ball. Its place in the body's frame; m/s ahead.
CatchKind select_catch(const engine::Vec3& ball, double forward_speed);

CatchKind dive_towards(const engine::Vec2& way);  // x right, y back

constexpr bool is_dive(CatchKind kind) { return kind >= CatchKind::dive_glove; }

// A low ball is met later in a dive, at the low reach of its motion.
constexpr double LOW_DIVE_LEAD = 0.6;  // s
constexpr double DIVE_FADE = 0.3;      // s in which the speed before a dive falls to 1/e
// Way that this speed carries a diver, as seconds of it.
double dive_carry(double seconds);
