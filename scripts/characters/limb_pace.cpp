/*
 * Measures how far the middle and end of a limb have gone since the last remembered pose, and
 * where either is too fast for the time passed, bends the limb back towards that pose. The limb is
 * then read again after solving, so the next step starts from what the skeleton really holds and
 * not from what was asked for.
 */
#include "scripts/characters/limb_pace.h"

#include "scripts/characters/bone_ik.h"

using namespace engine;

void LimbPace::note(const Skeleton& skeleton, const Limb& limb) {
    _last = Bent{skeleton.global_pose(limb.lower).origin, skeleton.global_pose(limb.end).origin};
}

bool LimbPace::follow(Skeleton& skeleton, const Limb& limb, double dt, const Speed& most) {
    const auto turned = [](const Vec3& from, const Vec3& to, double share) {
        const Vec3 end = normalized_or(to, {0, -1, 0});
        return slerp(normalized_or(from, end), end, share) * glm::length(to);
    };
    const Vec3 root = skeleton.global_pose(limb.upper).origin;
    const Bent wanted{skeleton.global_pose(limb.lower).origin, skeleton.global_pose(limb.end).origin};
    const auto too_fast = [&](const Bent& now) {
        return glm::distance(now.middle, _last->middle) > most.middle * dt ||
               glm::distance(now.end, _last->end) > most.end * dt;
    };
    // Without a remembered pose or any time passed there is nothing to measure against, and _last
    // is not read.
    const bool slowed = _last && dt > 0 && too_fast(wanted);
    if (slowed) {
        // Upper and lower half turn as far as there is time for: the middle of a folded limb would leap otherwise.
        Bent now = wanted;
        // Each pass takes nine tenths of the share before, 0.9, 0.81, 0.729 and so on, until both
        // joints keep their limit; at 12 m/s and 1/60 s that is 0.2 m.
        for (double share = 0.9; too_fast(now) && share > 0.01; share *= 0.9) {
            now.middle = root + turned(_last->middle - root, wanted.middle - root, share);
            now.end = now.middle + turned(_last->end - now.middle, wanted.end - wanted.middle, share);
        }
        bone_ik::solve(skeleton, limb, now.end, now.middle);
    }
    note(skeleton, limb);
    return slowed;
}
