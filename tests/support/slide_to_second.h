// A man from first slides into second, past the user's shortstop, who waits beside his way with the ball in his glove.
#pragma once

#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/demo_match.h"
#include "support/patience.h"

inline void slide_to_second(DemoMatch& match) {
    constexpr double DT = 1.0 / 60;
    match.seed = 3;
    match.start_situation("double_play");
    match.set_physics_steps(false);
    match.set_frame_steps(false);
    for (Patience wait; wait(match.phase != MatchPhase::live);) match.advance(DT);
    const auto comes = [&] {
        const auto runner = match.runners->where(match.runners->nearest_exposed({0, 0, -38.8f}));
        return runner && runner->position.x < 6;
    };
    for (Patience wait; wait(match.phase == MatchPhase::live && !comes());) {  // a ball on the ground that nobody gets
        match.active_ball->launch({-40, 0.05, -70}, {0, -2, -0.5});
        match.advance(DT);
    }
    match.stage.walker.set_view({0.3f, 0.05f, -36.4f}, {7, 0.6f, -31.8f});
    match.field->receive(match.user_position, false);
}
