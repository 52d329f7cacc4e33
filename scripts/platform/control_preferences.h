// How the player likes to play: twenty values of the settings pages. The stadium root keeps one object for the whole
// run; consumers read its values, only change and reset_controls write them, and each saves at once.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/math.h"
#include "engine/core/result.h"
#include "engine/io/json_fwd.h"

// Where the player has put a touch control of a match, in shares of the safe area, and how large.
struct ButtonPlace {
    double x = 0.5, y = 0.5;  // of its centre, 0 to 1
    double s = 1.0;           // factor on its size, 0.7 to 1.5
    bool operator==(const ButtonPlace&) const = default;
};

struct PlayPreferences {
    double sensitivity = 1.0;   // factor on looking, 0.5 to 2
    double button_scale = 1.0;  // of the action buttons, 0.85 to 1.15
    double opacity = 0.85;      // of the action buttons, 0.4 to 1
    double offset_x = 0.0;      // layout units, -100 to 60
    double offset_y = 0.0;
    double move_speed = 0.88;  // factor, 0.6 to 1.2

    bool adaptive_quality = true;
    bool waiting_zoom = true;
    bool ground_view = true;
    bool caster = true;        // captions of the commentary
    bool caster_voice = true;
    bool auto_sprint = false;
    bool ball_highlight = false;
    bool caption_low = true;
    bool bat_left = false;
    bool catch_ring = true;
    bool throw_lock = true;
    bool fielding_focus = false;

    std::string match_style = "quick";  // or "standard"
    std::map<std::string, ButtonPlace, std::less<>> custom_layout;  // by slot, as the layout editor names them
    bool operator==(const PlayPreferences&) const = default;
};

class ControlPreferences {
public:
    static constexpr int REALTIME_REVISION = 26;

    PlayPreferences values;

    ControlPreferences();  // loads

    // invalid_parameter for an unknown key or a value of the wrong kind; else what saving says. Failure changes
    // nothing.
    engine::Error change(std::string_view key, const engine::Json& value);
    engine::Error reset_controls();
    engine::Error save() const;

    engine::Vec2 look_delta(const engine::Vec2& delta) const { return delta * float(values.sensitivity); }
    // Sizes a cluster of buttons about the anchor and shifts it, within the safe rectangle. unit: pixels per layout
    // unit. The opacity is the caller's to set.
    void layout_group(std::span<engine::Rect> buttons, const engine::Vec2& anchor, double unit,
                      const engine::Rect& safe) const;

private:
    engine::Error _replace(PlayPreferences next);
};
