// How much picture the device can carry: four quality tiers, a 3D resolution that follows the frame times, and the
// frame rate to aim at. Made by the stadium root, which lets bodies and screens follow; also measures and reports.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "engine/io/json_fwd.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/platform/adaptive_frame_rate.h"
#include "scripts/platform/control_preferences.h"

class PerformanceProfile : public engine::Node {
public:
    static constexpr std::array<const char*, 4> NAMES{"성능", "균형", "고화질", "초고화질"};
    explicit PerformanceProfile(const ControlPreferences& preferences);

    // --- set before it enters the tree
    engine::Light* sun = nullptr;
    engine::Environment* air = nullptr;
    std::function<bool()> playing;  // only then frames count; none: always
    engine::Signal<> chosen;        // the tier; also once a second, for who may have changed his looks

    int level = 1;             // of quality, 0 to 3
    int target_fps = 60;       // 30, 60, 120
    bool auto_frame_rate = true, battery_saver = false;
    AdaptiveFrameRate frame_policy;
    double scale_ceiling = 1, scale_floor = 0.5;  // of the 3D picture
    double slow_seconds = 0, fast_seconds = 0, cooldown = 0;
    double smoothed_ms = 16.67, elapsed = 0;
    std::vector<float> frame_ms;                  // the last 1800
    int stalls = 0;                               // frames over 50 ms

    void select_quality(int tier, bool save = true);
    void next_quality() { select_quality((level + 1) % int(NAMES.size())); }  // after the best the first
    std::string quality_text() const { return std::string("화질:") + NAMES[size_t(level)]; }
    void select_frame_rate(int rate, bool save = true);
    void set_battery_saver(bool on);
    void set_auto_frame_rate(bool on);
    void resize_budget();

    engine::Json report() const;
    std::string readable_report() const;

    void on_enter_tree() override;
    void frame_step(double dt) override;

private:
    int _valid_fps(int rate) const;
    void _apply_tier();
    void _tell();
    void _adapt(double dt);
    double render_scale() const;
    void _set_render_scale(double scale);
    void _save(const char* key, engine::Json value);

    const ControlPreferences& _preferences;
    bool _web_mobile, _mobile_safe, _automated;
    size_t _next_frame = 0;
    double _since_told = 0, _report_timer = 0;
};
