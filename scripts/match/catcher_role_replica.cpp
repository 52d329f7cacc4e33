// The catcher of a person whose match is played on a friend's device. What he does with his hands is seen at once; what
// becomes of it comes from there, up to a second later, and must not pull him back.
#include <algorithm>

#include "scripts/ball/flat.h"
#include "scripts/characters/catcher_actions.h"
#include "scripts/match/catcher_role.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

using Phase = Catching::Phase;

constexpr double ANSWERED = 1.0;    // s: by then the other device has said what it makes of his hands
constexpr double DRAWN_IN = 0.2;    // s, to where he is,
constexpr double FASTEST = 8;       // m/s, and no faster

}  // namespace

CatcherRole::Deeds CatcherRole::deeds() const {
    return {.place = position(),
            .phase = rig.phase,
            .phase_time = rig.phase_time,
            .throw_sample = rig.snap.sample,
            .ball_from = rig.snap.from,
            .throw_target = rig.snap.target,
            .caught = rig.caught};
}

void CatcherRole::follow(const Deeds& there) {
    _follow_place(there.place);
    const bool news = there.phase != _there.phase, caught = there.caught > _there.caught;
    const bool unlike = rig.phase != there.phase && rig.phase_time > ANSWERED;
    _there = there;
    if (caught && there.phase != Phase::ready) rig.receive();
    if (there.phase == Phase::transfer || there.phase == Phase::throwing) return _follow_throw(there);
    if ((!news && !unlike) || rig.phase == there.phase) return;
    if (there.phase == Phase::ready) rig.new_pitch();
    if (there.phase == Phase::loose && _batting.phase == Batting::Phase::batted) rig.body->begin_mask_removal();
    rig.enter_phase(there.phase);
}

// He was there a moment ago, or should have been: the rest of his way stays as it was.
void CatcherRole::_follow_place(const Vec3& there) {
    if (_way.empty()) return;
    const Vec3 nearest = *std::ranges::min_element(_way, {}, [&](const Vec3& at) { return flat_distance(at, there); });
    _astray = flat(there - nearest);
}

void CatcherRole::_glide(double dt) {
    const Vec3 moved = limit_length(_astray * float(ease_fraction(1 / DRAWN_IN, dt)), FASTEST * dt);
    rig.body->set_world_position(position() + moved);
    for (Vec3& at : _way) at += moved;
    _astray -= moved;
}

// His arm goes back as he wants it, waits there, and goes through with the one that throws.
void CatcherRole::_follow_throw(const Deeds& there) {
    const bool over = rig.phase == Phase::loose && there.phase == Phase::throwing && rig.phase_time < ANSWERED;
    if (over) return;
    if (!rig.throws()) {
        rig.enter_phase(Phase::transfer);
        rig.snap = {.hold = true, .from = there.ball_from};
    }
    rig.snap.target = there.throw_target;
    rig.snap.clock = 0;  // it never lets go by itself
    rig.snap.hold = there.throw_sample <= catcher_actions::COCK;
    rig.snap.sample = std::max(rig.snap.sample, there.throw_sample);
}
