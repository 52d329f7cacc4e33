/*
 * Loads, checks, changes and saves the preferences, and lays out clusters of touch buttons by
 * them. Two tables tie the file's keys to the numeric and the on/off fields, and loading, changing
 * and saving all walk them. Values from the file and from change pass through assign, which clamps
 * numbers and refuses wrong kinds. change and reset_controls prepare a copy and hand it to
 * _replace, which saves it or restores the old values.
 */
#include "scripts/platform/control_preferences.h"

#include <utility>

#include "scripts/platform/settings_store.h"

namespace json = engine::json;
using engine::Error;
using engine::Json;

static constexpr const char* SECTION = "play_preferences";

namespace {

// A numeric preference with the range that assign clamps to: a sensitivity of 5 is stored as 2.
struct Number {
    const char* key;
    double PlayPreferences::*field;
    double low, high;
};
constexpr Number NUMERIC[] = {
    {"sensitivity", &PlayPreferences::sensitivity, 0.5, 2.0},
    {"button_scale", &PlayPreferences::button_scale, 0.85, 1.15},
    {"opacity", &PlayPreferences::opacity, 0.4, 1.0},
    {"offset_x", &PlayPreferences::offset_x, -100.0, 60.0},
    {"offset_y", &PlayPreferences::offset_y, -100.0, 60.0},
    {"move_speed", &PlayPreferences::move_speed, 0.6, 1.2},
};

struct Switch {
    const char* key;
    bool PlayPreferences::*field;
};
constexpr Switch SWITCHES[] = {
    {"adaptive_quality", &PlayPreferences::adaptive_quality}, {"waiting_zoom", &PlayPreferences::waiting_zoom},
    {"ground_view", &PlayPreferences::ground_view},           {"caster", &PlayPreferences::caster},
    {"caster_voice", &PlayPreferences::caster_voice},         {"auto_sprint", &PlayPreferences::auto_sprint},
    {"ball_highlight", &PlayPreferences::ball_highlight},     {"caption_low", &PlayPreferences::caption_low},
    {"bat_left", &PlayPreferences::bat_left},                 {"catch_ring", &PlayPreferences::catch_ring},
    {"throw_lock", &PlayPreferences::throw_lock},             {"fielding_focus", &PlayPreferences::fielding_focus},
};

ButtonPlace read_place(std::string_view slot, const Json& entry) {
    // Two controls do not rest in the middle.
    const ButtonPlace usual = slot == "joystick" ? ButtonPlace{0.1, 0.8}
                              : slot == "swing"  ? ButtonPlace{0.8, 0.8}
                                                 : ButtonPlace();
    return {engine::clamp(json::real(json::at(entry, "x"), usual.x), 0.0, 1.0),
            engine::clamp(json::real(json::at(entry, "y"), usual.y), 0.0, 1.0),
            engine::clamp(json::real(json::at(entry, "s"), usual.s), 0.7, 1.5)};
}

// False for a key that is none, and for a value of the wrong kind.
bool assign(PlayPreferences& values, std::string_view key, const Json& value) {
    for (const Number& item : NUMERIC) {
        if (key != item.key) continue;
        if (!json::is_number(value)) return false;
        values.*item.field = engine::clamp(json::real(value), item.low, item.high);
        return true;
    }
    for (const Switch& item : SWITCHES) {
        if (key != item.key) continue;
        // A number is accepted as a switch too, and anything but 0 is on.
        if (!value.is_boolean() && !json::is_number(value)) return false;
        values.*item.field = value.is_boolean() ? json::is_true(value) : json::real(value) != 0.0;
        return true;
    }
    if (key == "match_style" && (value == "quick" || value == "standard")) {
        values.match_style = json::text(value);
        return true;
    }
    if (key == "custom_layout" && value.is_object()) {
        // The new layout replaces the old one as a whole. Entries that are no objects are skipped
        // without making the call fail.
        values.custom_layout.clear();
        for (const auto& [slot, entry] : value.items()) {
            if (entry.is_object()) values.custom_layout[slot] = read_place(slot, entry);
        }
        return true;
    }
    return false;
}

}  // namespace

ControlPreferences::ControlPreferences() {
    engine::SettingsFile file;
    const Error error = file.load(settings_store::path());
    // The result is ignored on purpose of loading: a refused value leaves its default in place and
    // the other keys are still read.
    for (const std::string& key : file.keys(SECTION)) assign(values, key, *file.find(SECTION, key));

    // A file without this revision says nothing of catch slow motion: it is off until the player asks for it.
    if (file.whole(SECTION, "realtime_revision", 0) >= REALTIME_REVISION) return;
    values.fielding_focus = false;
    // After any other load error the switch is off in memory only, and the file is left as it is.
    if (error != Error::ok && error != Error::not_found) return;
    // save writes no revision, so it has to be stored here. Without it the player's later choice
    // would be turned off again at each start.
    settings_store::update([](engine::SettingsFile& stored) {
        stored.set(SECTION, "fielding_focus", false);
        stored.set(SECTION, "realtime_revision", REALTIME_REVISION);
    });
}

// Writes all the preferences, not just a changed one. The match style and the layout stand in
// neither table, so a further value of that sort needs a line here and a case in assign.
Error ControlPreferences::save() const {
    return settings_store::update([this](engine::SettingsFile& file) {
        for (const Number& item : NUMERIC) file.set(SECTION, item.key, values.*item.field);
        for (const Switch& item : SWITCHES) file.set(SECTION, item.key, values.*item.field);
        file.set(SECTION, "match_style", values.match_style);
        Json layout = Json::object();
        for (const auto& [slot, place] : values.custom_layout)
            layout[slot] = {{"x", place.x}, {"y", place.y}, {"s", place.s}};
        file.set(SECTION, "custom_layout", std::move(layout));
    });
}

Error ControlPreferences::_replace(PlayPreferences next) {
    // save writes from values, so the new ones must be in place first; next then holds the old
    // ones for the way back.
    std::swap(values, next);
    const Error error = save();
    if (error != Error::ok) values = std::move(next);
    return error;
}

Error ControlPreferences::change(std::string_view key, const Json& value) {
    // assign works on the copy, so a refused value leaves the current ones untouched.
    PlayPreferences next = values;
    return assign(next, key, value) ? _replace(std::move(next)) : Error::invalid_parameter;
}

Error ControlPreferences::reset_controls() {
    PlayPreferences next = values;
    const PlayPreferences defaults;
    // Only the numbers and the layout go back to their defaults; switches and match style stay as
    // chosen.
    for (const Number& item : NUMERIC) next.*item.field = defaults.*item.field;
    next.custom_layout = defaults.custom_layout;
    return _replace(std::move(next));
}

// Shift that brings [low, high] moved by it inside the room; a cluster larger than the room is centred.
static float fitted_shift(float shift, float low, float high, float room_low, float room_high) {
    // Buttons from 100 to 300 in a room from 0 to 250 may shift by -100 to -50, so a wish of 0
    // becomes -50. Buttons from 0 to 300 do not fit: 0 and -50 average to -25, which leaves 25
    // over on both sides.
    const float least = room_low - low, most = room_high - high;
    return least > most ? (least + most) / 2 : engine::clamp(shift, least, most);
}

void ControlPreferences::layout_group(std::span<engine::Rect> buttons, const engine::Vec2& anchor, double unit,
                                      const engine::Rect& safe) const {
    if (buttons.empty()) return;
    const float scale = float(values.button_scale);
    engine::Rect bounds;
    for (engine::Rect& button : buttons) {
        // Centres move with the size: at a scale of 1.15 a button 100 away from the anchor ends
        // 115 away, so the gaps grow in proportion.
        const engine::Vec2 centre = anchor + (button.centre() - anchor) * scale, size = button.size * scale;
        button = engine::Rect(centre - size / 2.0f, size);
        // The first button replaces the bounds, so the default rectangle takes no part in them.
        bounds = &button == &buttons.front() ? button : bounds.merged(button);
    }
    const engine::Rect room = safe.grown(float(-16.0 * unit));
    const engine::Vec2 shift(
        fitted_shift(float(values.offset_x * unit), bounds.position.x, bounds.end().x, room.position.x, room.end().x),
        fitted_shift(float(values.offset_y * unit), bounds.position.y, bounds.end().y, room.position.y, room.end().y));
    // One shift for all keeps the arrangement; fitting each button alone could push them onto each
    // other.
    for (engine::Rect& button : buttons) button.position += shift;
}
