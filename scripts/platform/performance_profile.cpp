/*
 * Loads the saved graphics choices on entering the tree, applies one of four tiers to view, sun
 * and air, and then steers the 3D scale by the measured frame times. A tier sets the ceiling and
 * floor of the scale; frame_step smooths the frame times and moves the scale between the two,
 * while the frame policy may change the target rate. Any change of tier, window or rate starts the
 * measuring afresh with a cooldown, so that old frames do not judge new settings.
 */
#include "scripts/platform/performance_profile.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/platform/settings_store.h"

using namespace engine;

namespace {

constexpr const char* SECTION = "graphics";
constexpr const char* LEVEL = "quality_v042";  // key of the tier that the player has chosen
constexpr size_t RING = 1800;
constexpr double REPORT_EVERY = 10;  // s

// Longer side of the 3D picture, pixels.
constexpr std::array<double, 4> PIXEL_EDGE{1080, 1440, 1920, 2560}, FLOOR_EDGE{800, 960, 1200, 1440};
constexpr std::array<double, 4> WEB_EDGE{1080, 1280, 1440, 1600}, WEB_FLOOR_EDGE{720, 900, 1080, 1200};

// What a tier hands to the view's shadows and to the contrast of the air; the row is picked by
// level, so level has to stay within 0 to 3.
struct Tier {
    int splits;
    bool blend_splits;
    float shadow_distance;  // m
    int shadow_filter;
    float contrast;
};
constexpr std::array<Tier, 4> TIERS{
    {{2, false, 28, 0, 1.03f}, {2, false, 28, 0, 1.03f}, {2, false, 36, 1, 1.05f}, {4, true, 42, 2, 1.05f}}};

double rounded(double value, double steps) { return std::round(value * steps) / steps; }

}  // namespace

PerformanceProfile::PerformanceProfile(const ControlPreferences& preferences)
    : Node("PerformanceProfile"), _preferences(preferences) {
    const CommandLine& line = command_line();
    _web_mobile = device().is_mobile_web() || (device().is_web() && line.has("--web-mobile"));
    _mobile_safe = device().is_web() || device().is_android() || line.has("--mobile-safe");
    // Runs driven by a script or at fixed frame times are still measured, but they set no frame
    // cap, do not adapt and write no report file.
    _automated =
        line.engine_has("--script") || line.engine_has("--fixed-fps") || !line.engine_value("--fixed-fps").empty();
    // Starting values on the web; a saved choice read in on_enter_tree can still replace them.
    if (device().is_web()) {
        level = 0;
        target_fps = 30;
    }
    set_frame_steps(true);
}

void PerformanceProfile::on_enter_tree() {
    SettingsFile file;
    if (file.load(settings_store::path()) == Error::ok) {
        // The present value is the fallback for a missing key, and the clamp keeps a damaged file
        // from indexing past the tier tables.
        level = int(clamp<int64_t>(file.whole(SECTION, LEVEL, level), 0, 3));
        target_fps = _valid_fps(int(clamp<int64_t>(file.whole(SECTION, "target_fps", target_fps), 0, 1000)));
        battery_saver = file.boolean(SECTION, "battery_saver", false);
        auto_frame_rate = file.boolean(SECTION, "auto_frame_rate", true);
    }
    // The order matters: automatic rate overrides the saved one, and mobile web or battery saver
    // overrides both. The results are applied without saving, so the player's stored choices
    // survive being overruled.
    if (auto_frame_rate) target_fps = _web_mobile ? 30 : 60;
    if (_web_mobile || battery_saver) {
        level = 0;
        target_fps = 30;
    }
    tree()->view_resized.connect(*this, [this] { resize_budget(); });
    select_quality(level, false);
    select_frame_rate(target_fps, false);
}

void PerformanceProfile::_save(const char* key, Json value) {
    settings_store::update([&](SettingsFile& file) { file.set(SECTION, key, std::move(value)); });
}

int PerformanceProfile::_valid_fps(int rate) const {
    // 120 needs a native build and a screen of at least 119 Hz. Of the rest only 30 stays as it
    // is: 120 on a 60 Hz screen becomes 60, and so does 45.
    if (!device().is_web() && rate >= 120 && device().refresh_rate >= 119) return 120;
    return rate == 30 ? 30 : 60;
}

void PerformanceProfile::select_frame_rate(int rate, bool save) {
    target_fps = _valid_fps(rate);
    if (!_automated) {
        if (device().set_frame_cap) device().set_frame_cap(target_fps);
        // Physics stays at 60 steps a second when the picture aims at 30.
        if (device().set_physics_rate) device().set_physics_rate(target_fps == 120 ? 120 : 60);
    }
    slow_seconds = fast_seconds = 0;
    cooldown = 3;
    // The average restarts exactly at the target, 33.3 ms for 30 fps, so the first frames count as
    // neither slow nor fast.
    smoothed_ms = 1000.0 / target_fps;
    if (save) _save("target_fps", target_fps);
}

void PerformanceProfile::select_quality(int tier, bool save) {
    level = clamp(tier, 0, 3);
    _apply_tier();
    resize_budget();
    if (save) _save(LEVEL, level);
}

void PerformanceProfile::_apply_tier() {
    const Tier& tier = TIERS[size_t(level)];
    if (View* view = View::of(*this)) {
        // Multisampling is for the two upper tiers on devices not marked mobile safe; the others
        // smooth edges instead, unless the renderer is the simple one.
        view->samples = level >= 2 && !_mobile_safe ? 2 : 1;
        view->smooth_edges = !device().simple_renderer && (level < 2 || _mobile_safe);
        view->shadow_settings.splits = tier.splits;
        view->shadow_settings.blend_splits = tier.blend_splits;
        view->shadow_settings.distance = tier.shadow_distance;
        view->shadow_settings.filter = tier.shadow_filter;
    }
    if (sun) sun->shadows = level > 0;
    if (air) {
        air->glow = level == 3 && !_web_mobile && !battery_saver;
        air->adjust = level > 0;
        air->contrast = tier.contrast;
        air->saturation = 0.96f;
        air->brightness = 1;
    }
    _tell();
}

void PerformanceProfile::_tell() {
    // The regular telling counts its second from the last one, whatever caused that.
    _since_told = 0;
    chosen.emit();
}

void PerformanceProfile::resize_budget() {
    // The tables are in pixels and the view wants a share of the window's longer side. At 2560
    // pixels, tier 1 gets a ceiling of 1440 / 2560 = 0.5625 and a floor of 960 / 2560 = 0.375. The
    // least edge of 1 keeps an empty window from dividing by zero.
    const double edge = std::max({double(tree()->window_size.x), double(tree()->window_size.y), 1.0});
    const auto share = [edge](double pixels) { return clamp(pixels / edge, 0.25, 1.0); };
    const size_t tier = size_t(level);
    scale_ceiling = share(PIXEL_EDGE[tier]);
    if (battery_saver || _web_mobile) scale_ceiling = std::min(scale_ceiling, share(820));
    // Taken from the ceiling after it was lowered, so the floor cannot lie above it and the clamp
    // in _adapt keeps a valid range.
    scale_floor = std::min(scale_ceiling, share(FLOOR_EDGE[tier]));
    if (device().is_web()) {
        scale_ceiling = std::min(scale_ceiling, share(_web_mobile ? 820 : WEB_EDGE[tier]));
        scale_floor = std::min(scale_ceiling, share(_web_mobile ? 640 : WEB_FLOOR_EDGE[tier]));
    }
    _set_render_scale(scale_ceiling);
    slow_seconds = fast_seconds = 0;
    cooldown = 3;
}

double PerformanceProfile::render_scale() const {
    const View* view = View::of(*this);
    return view ? double(view->scale_3d) : 1.0;
}
void PerformanceProfile::_set_render_scale(double scale) {
    if (View* view = View::of(*this)) view->scale_3d = float(scale);
}

void PerformanceProfile::set_battery_saver(bool on) {
    // Set before the tier is chosen, because the glow and the scale ceiling depend on it.
    // Switching it off goes to tier 2 and 60 fps, not back to what was chosen before.
    battery_saver = on;
    _save("battery_saver", on);
    select_quality(on ? 0 : 2);
    select_frame_rate(on ? 30 : 60);
    resize_budget();
}

void PerformanceProfile::set_auto_frame_rate(bool on) {
    auto_frame_rate = on;
    frame_policy.reset();
    _save("auto_frame_rate", on);
    // Switching it off leaves the present rate standing.
    if (on) select_frame_rate(_web_mobile || battery_saver ? 30 : 60, false);
}

void PerformanceProfile::frame_step(double dt) {
    // Frames outside play or without focus are left out altogether, so pauses neither lower the
    // quality nor spoil the report.
    if ((playing && !playing()) || !device().focused) return;
    elapsed += dt;
    const float ms = float(dt * 1000);
    if (frame_ms.size() < RING) {
        frame_ms.push_back(ms);
    } else {
        // Once full, the list is overwritten from its oldest entry on; the order is lost, which
        // does no harm as report sorts a copy.
        frame_ms[_next_frame++ % RING] = ms;
    }
    stalls += ms > 50;
    _since_told += dt;
    if (_since_told >= 1) _tell();
    if (_automated) return;
    // The first three counted seconds are left out of the judgement.
    if (elapsed > 3) _adapt(dt);
    _report_timer += dt;
    if (_report_timer >= REPORT_EVERY && !device().is_web()) {
        _report_timer = 0;
        files::write_whole(files::user_path("performance_last.json"), json::write(report()), {.flush_to_disk = false});
    }
}

void PerformanceProfile::_adapt(double dt) {
    if (!_preferences.values.adaptive_quality) return;
    smoothed_ms = lerp(smoothed_ms, dt * 1000, ease_fraction(1 / 0.75, dt));
    cooldown = std::max(0.0, cooldown - dt);
    // A target of 120 is judged by the budget of 60, 16.7 ms. There, slow means above 21.5 ms and
    // fast below 17.2 ms. Slow time drains at double speed, while fast time is lost at the first
    // frame that is not fast.
    const double budget = 1000.0 / std::min(target_fps, 60);
    slow_seconds = smoothed_ms > 1.29 * budget ? slow_seconds + dt : std::max(0.0, slow_seconds - 2 * dt);
    fast_seconds = smoothed_ms < 1.032 * budget ? fast_seconds + dt : 0;

    const double scale = render_scale();
    if (auto_frame_rate && !battery_saver && !_web_mobile) {
        // The policy is asked even during the cooldown, and learns whether the scale has
        // practically reached its floor. A new rate ends this step, since select_frame_rate has
        // just reset the timers used below.
        const int wanted = frame_policy.step(dt, smoothed_ms, scale <= scale_floor + 0.015, target_fps);
        if (wanted != target_fps) return select_frame_rate(wanted, false);
    }
    if (cooldown > 0) return;
    const auto change = [&](double by, double pause) {
        _set_render_scale(clamp(scale + by, scale_floor, scale_ceiling));
        cooldown = pause;
        fast_seconds = 0;
    };
    // The margin of 0.01 absorbs rounding, as the view keeps the scale as a float.
    const bool may_fall = scale > scale_floor + 0.01;
    // Falls are quick and rises slow, which keeps the scale from swinging. At 60 fps a smoothed
    // time above 28.3 ms drops it by 0.12 at once, two slow seconds by 0.05, and ten fast seconds
    // raise it by only 0.025.
    if (smoothed_ms > 1.7 * budget && may_fall) {
        change(-0.12, 1.5);
        slow_seconds = 0;
    } else if (slow_seconds > 2 && may_fall) {
        change(-0.05, 3);
        slow_seconds = 0;
    } else if (fast_seconds > 10 && scale < scale_ceiling - 0.01) {
        change(0.025, 5);
    }
}

Json PerformanceProfile::report() const {
    std::vector<float> sorted = frame_ms;
    std::sort(sorted.begin(), sorted.end());
    double sum = 0;
    for (const float ms : sorted) sum += double(ms);
    const size_t count = sorted.size();
    // The index is capped at the last entry: ten frames give 9, the slowest. Without frames the
    // result is 0.
    const double slow = count ? double(sorted[std::min(size_t(0.95 * double(count)), count - 1)]) : 0.0;
    const Vec2 window = tree() ? tree()->window_size : Vec2(0.0f);
    return {{"version", device().version},
            {"renderer", device().renderer},
            {"preset", NAMES[size_t(level)]},
            {"target_fps", target_fps},
            {"auto_frame_rate", auto_frame_rate},
            {"seconds", rounded(elapsed, 10)},
            {"average_fps", count ? rounded(1000 / std::max(sum / double(count), 0.001), 10) : 0.0},
            {"p95_frame_ms", slow},
            {"stalls_over_50ms", stalls},
            {"render_scale", rounded(render_scale(), 100)},
            {"window", format("(%d, %d)", int(window.x), int(window.y))}};
}

std::string PerformanceProfile::readable_report() const {
    const Json now = report();
    return format("측정 %.0f초  %s\n", now["seconds"].get<double>(), NAMES[size_t(level)]) +
           format("최근 평균 %.1f FPS\n", now["average_fps"].get<double>()) +
           format("느린 프레임(95%%) %.1fms\n", now["p95_frame_ms"].get<double>()) + format("50ms 이상 끊김 %d회\n", stalls) +
           format("3D 해상도 %d%%  %s", int(std::round(render_scale() * 100)), device().renderer.c_str());
}
