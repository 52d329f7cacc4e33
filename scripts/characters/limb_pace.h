// Keeps a limb from moving faster than a man can, whatever the layers of his pose have made of it. One for each limb;
// it comes last in the frame. Skeleton space, metres, seconds.
#pragma once

#include <optional>

#include "engine/anim/skeleton.h"
#include "scripts/players/player_bones.h"

class LimbPace {
public:
    struct Speed {
        double middle, end;  // m/s against the body: elbow and hand, knee and foot
    };
    static constexpr Speed FASTEST{12, 12}, THROWING{14, 27};  // a ball leaves no slower hand

    bool follow(engine::Skeleton& skeleton, const Limb& limb, double dt, const Speed& most = FASTEST);  // true: slowed
    void note(const engine::Skeleton& skeleton, const Limb& limb);  // somebody has moved it since
    void forget() { _last.reset(); }
    engine::Vec3 middle() const { return _last ? _last->middle : engine::Vec3(0.0f); }

private:
    struct Bent {
        engine::Vec3 middle, end;
    };
    std::optional<Bent> _last;
};
