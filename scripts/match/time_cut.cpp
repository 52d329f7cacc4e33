#include "scripts/match/time_cut.h"

using namespace engine;

static constexpr double PATIENCE = 0.05;  // s between two ticks, at least
static constexpr double FADE = 0.3;       // s

TimeCut::TimeCut(View& still) : Picture(still.texture(), Fit::stretch), _still(still) {
    still.update = View::Update::never;
    set_visible(false);
}

void TimeCut::on_enter_tree() {
    fill_parent();
    set_frame_steps(true);
}

bool TimeCut::covers() {
    _wanted = PATIENCE;
    return _phase == Phase::taken || _phase == Phase::stands;
}

// Drawn with this frame, seen from the next one on.
void TimeCut::_take() {
    const View& seen = *View::of(*this);
    _still.set_camera(seen.camera());
    _still.size = IVec2(Vec2(seen.size) * seen.scale_3d);
    _still.samples = seen.samples;
    _still.smooth_edges = seen.smooth_edges;
    _still.shadow_settings = seen.shadow_settings;
    _still.update = View::Update::always;  // once would wait for every picture to be unpacked
}

void TimeCut::frame_step(double dt) {
    using enum Phase;
    const bool wanted = _wanted > 0;
    _wanted -= dt;
    switch (_phase) {
        case open:
            if (!wanted) return;
            _phase = taken;
            return _take();
        case taken:
            _still.update = View::Update::never;
            _phase = wanted ? stands : open;
            set_opacity(1);
            return set_visible(wanted);
        case stands:
            if (wanted) return;
            _phase = fades;
            [[fallthrough]];
        case fades:
            set_opacity(opacity() - float(dt / FADE));
            if (opacity() > 0) return;
            set_visible(false);
            _phase = open;
    }
}
