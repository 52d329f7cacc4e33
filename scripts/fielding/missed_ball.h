// Why a ball got past the player's glove, in one line for him. Told of the ball in each step while it comes.
#pragma once

#include <cmath>

#include "engine/core/math.h"

struct MissedBall {
    double closest = INFINITY;  // m from the glove
    double aside = 0;           // m of these over the ground,
    double height = 0;          // and above it
    bool held = false;          // the catch button was, while it came

    void watch(const engine::Vec3& from_glove, bool catching) {
        const double distance = glm::length(from_glove);
        if (distance < closest) {
            closest = distance;
            aside = std::hypot(from_glove.x, from_glove.z);
            height = from_glove.y;
        }
        held = held || catching;
    }
    const char* reason() const {
        if (!held) return "포구 버튼을 누른 채 받아 보세요";
        if (aside > 0.85) return "공 쪽으로 한 발 더 이동하세요";
        if (height < -0.2) return "공을 끝까지 내려다보세요";  // the glove goes where he looks
        if (height > 0.2) return "글러브 높이를 맞춰 보세요";
        return "공을 글러브 가운데로 받아 보세요";
    }
};
