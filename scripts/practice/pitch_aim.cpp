#include "scripts/practice/pitch_aim.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/practice/pitching.h"

using namespace engine;

static constexpr double RELEASE_STANDS = 0.9;  // s after the ball has left

PitcherView view_of(Pitching& rig, bool resting) {
    using Phase = Pitching::Phase;
    const bool ready = rig.phase == Phase::ready, winds_up = rig.phase == Phase::windup;
    const Pitching::Delivery& delivery = rig.delivery;
    const bool tapped = !ready && std::isfinite(delivery.timing);
    PitcherView view{.shows = ready || winds_up || resting,
                     .can_aim = ready && !rig.frozen,
                     .aim = rig.aim,
                     .swayed = ready ? rig.effective_aim() : delivery.aim,
                     .stamina = rig.stamina,
                     .control_radius = rig.control_radius()};
    if (!resting) {
        for (const DVec3& point : rig.preview_trajectory()) view.path.emplace_back(point);
    }
    PitcherView::Release& release = view.release;
    const double since_launch = rig.released() ? rig.clock - delivery.launch_clock : 0;
    release.shown = ready || winds_up || since_launch < RELEASE_STANDS;
    release.winding_up = winds_up;
    release.tapped = tapped;
    release.countdown = ready    ? Pitching::RELEASE
                        : tapped ? Pitching::RELEASE - delivery.release_at
                                 : Pitching::RELEASE - rig.clock;
    release.window = pitch_physics::timing_window(ready ? rig.full : delivery.full);
    if (tapped) release.word = rig.release_feedback();
    release.age = tapped ? rig.clock - delivery.release_at : since_launch;
    return view;
}

PitchAim::PitchAim() = default;
void PitchAim::show(PitcherView view) { _view = std::move(view); }
void PitchAim::draw(Canvas&) {}
