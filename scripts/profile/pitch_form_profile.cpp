/*
 * Brings any form, edited or stored, within its ranges, works out four factors from it and keeps
 * three forms in a settings file. Tables of member pointers drive checking, reading and writing
 * alike, so these treat the same fields. What is loaded, saved or used for effects passes through
 * sanitize first. The default constructor takes its forms from a copy in memory, which save_form
 * renews after a successful write to the same path.
 */
#include "scripts/profile/pitch_form_profile.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/core/math.h"
#include "engine/core/text.h"
#include "engine/io/settings_file.h"

namespace json = engine::json;
using engine::clamp;
using engine::Error;
using engine::Json;

static constexpr const char* SECTION = "forms";

// The keys are also the names in the saved file: after renaming one, stored values are no longer
// found and the default is taken. This table must stay above PRESETS, whose forms pass through
// sanitize, which reads it, while they are being built.
const std::array<PitchFormProfile::Slider, 10> PitchFormProfile::SLIDERS = {{
    {"무릎 높이", "knee_height", &PitchForm::knee_height},
    {"다리 뻗기", "kick_reach", &PitchForm::kick_reach},
    {"멈춤 시간", "hold_time", &PitchForm::hold_time},
    {"테이크백", "takeback", &PitchForm::takeback},
    {"팔 스윙 속도", "arm_speed", &PitchForm::arm_speed},
    {"릴리스 높이", "release_height", &PitchForm::release_height},
    {"릴리스 앞뒤", "release_front", &PitchForm::release_front},
    {"보폭", "stride", &PitchForm::stride},
    {"발 디딤 방향", "landing", &PitchForm::landing},
    {"피니시", "finish", &PitchForm::finish},
}};

// Sets no style, as sanitize derives it from the arm slot: the preset with slot 3 gets style 1.
// Fields without a parameter keep their defaults.
static PitchForm preset(int arm_slot, int windup, int kick, int tempo, int glove, double twist, double leg_lift,
                        double arm_angle) {
    PitchForm form;
    form.arm_slot = arm_slot;
    form.windup = windup;
    form.kick = kick;
    form.tempo = tempo;
    form.glove = glove;
    form.twist = twist;
    form.leg_lift = leg_lift;
    form.arm_angle = arm_angle;
    return PitchFormProfile::sanitize(form);
}

const std::array<PitchFormProfile::Preset, 5> PitchFormProfile::PRESETS = {{
    {"토네이도", preset(0, 0, 1, 1, 1, 1.0, 1.35, 0.0)},
    {"잠수함", preset(3, 1, 2, 0, 2, 0.2, 0.85, 0.0)},
    {"멈칫맨", preset(1, 2, 3, 2, 0, 0.4, 1.15, -4.0)},
    {"사이드 스핀", preset(2, 2, 0, 1, 0, 0.6, 1.0, 0.0)},
    {"하이킥 파이어", preset(0, 0, 1, 0, 1, 0.0, 1.45, 6.0)},
}};

namespace {

// last is the highest index allowed, not the count: four arm slots give 3. A longer list of
// choices needs a new last here and, where the choice has one, a new row in effects.
struct Choice {
    const char* key;
    int PitchForm::*field;
    int last;
};
constexpr Choice CHOICES[] = {
    {"arm_slot", &PitchForm::arm_slot, 3}, {"windup", &PitchForm::windup, 2}, {"kick", &PitchForm::kick, 3},
    {"tempo", &PitchForm::tempo, 2},       {"glove", &PitchForm::glove, 2},   {"routine", &PitchForm::routine, 3},
};

struct Measure {
    const char* key;
    double PitchForm::*field;
    double low, high;
};
constexpr Measure MEASURES[] = {{"arm_angle", &PitchForm::arm_angle, -12.0, 12.0},
                                {"leg_lift", &PitchForm::leg_lift, 0.7, 1.45},
                                {"twist", &PitchForm::twist, 0.0, 1.0}};

// NaN compares false with both bounds, so a clamp alone could let it through. Infinities take the
// fallback too, not the nearest bound.
double finite_within(double value, double low, double high, double fallback) {
    return std::isfinite(value) ? clamp(value, low, high) : fallback;
}

Json to_json(const PitchForm& form) {
    Json out = Json::object();
    for (const Choice& item : CHOICES) out[item.key] = form.*item.field;
    out["style"] = form.style;
    for (const Measure& item : MEASURES) out[item.key] = form.*item.field;
    for (const auto& slider : PitchFormProfile::SLIDERS) out[slider.key] = form.*slider.field;
    return out;
}

}  // namespace

// The style is set last, from the arm slot already clamped, so the two can't disagree: slot 7
// becomes 3 and gives style 1, whatever style came in.
PitchForm PitchFormProfile::sanitize(const PitchForm& edited) {
    const PitchForm neutral;
    PitchForm form = edited;
    for (const Choice& item : CHOICES) form.*item.field = clamp(edited.*item.field, 0, item.last);
    for (const Measure& item : MEASURES)
        form.*item.field = finite_within(edited.*item.field, item.low, item.high, neutral.*item.field);
    for (const Slider& slider : SLIDERS) form.*slider.field = finite_within(edited.*slider.field, 0.0, 1.0, 0.5);
    form.style = form.arm_slot == 3 ? 1 : 0;
    return form;
}

// Starts from the defaults, so each missing key keeps its own, then hands over to the other
// sanitize for ranges and style.
PitchForm PitchFormProfile::sanitize(const Json& stored) {
    PitchForm form;
    // A form without an arm slot says by its style whether it throws from below.
    if (json::whole(json::at(stored, "style")) == 1) form.arm_slot = 3;
    for (const Choice& item : CHOICES) {
        // Clamped while still 64 bits wide. Narrowed first, a huge stored number could wrap round
        // to a valid index.
        form.*item.field = int(clamp<int64_t>(json::whole(json::at(stored, item.key), form.*item.field), 0, item.last));
    }
    for (const Measure& item : MEASURES) form.*item.field = json::real(json::at(stored, item.key), form.*item.field);
    for (const Slider& slider : SLIDERS)
        form.*slider.field = json::real(json::at(stored, slider.key), form.*slider.field);
    return sanitize(form);
}

// Multiplies one row for each choice, then twist, leg lift and sliders, and clamps at the end.
// With slot 0, windup 0, kick 1, tempo 1, twist 1, leg lift 1.35 and neutral sliders, speed is
// 1.02 * 1.01 * 1.0175, about 1.048, and is cut to 1.04; control is 0.96 * 1.07 * 1.05, about
// 1.079.
PitchFormEffects PitchFormProfile::effects(const PitchForm& edited) {
    const PitchForm form = sanitize(edited);
    // One row a choice: speed, control, deception, steal.
    static constexpr PitchFormEffects SLOT[] = {{1, 0.96, 1, 1}, {}, {0.985, 1.04, 1.08, 1}, {0.97, 1.07, 1.15, 1}};
    static constexpr PitchFormEffects KICK[] = {{}, {1.02, 1.07, 1, 1.25}, {0.99, 1, 1, 0.65}, {1, 1.05, 1.1, 1}};
    static constexpr PitchFormEffects WINDUP[] = {{1.01, 1, 1, 1.1}, {}, {1, 0.97, 1, 1}};
    static constexpr PitchFormEffects TEMPO[] = {{1, 1, 0.97, 0.88}, {}, {1, 1.04, 1.1, 1}};
    PitchFormEffects total;
    // The choices index the tables unchecked; the sanitize above is what keeps them inside. An
    // empty row is all ones and changes nothing.
    for (const PitchFormEffects& row : {SLOT[form.arm_slot], KICK[form.kick], WINDUP[form.windup], TEMPO[form.tempo]}) {
        total.speed *= row.speed;
        total.control *= row.control;
        total.deception *= row.deception;
        total.steal *= row.steal;
    }
    // Runs from -0.5 to 0.5, so a slider left in the middle has no effect.
    const auto off = [&](double PitchForm::*slider) { return form.*slider - 0.5; };
    total.deception *= 1.0 + 0.08 * form.twist;
    total.control *= 1.0 + 0.05 * form.twist;
    // Neutral at 1.0, not at 0.5 as the sliders are: a leg lift of 0.7 costs 1.5% of speed.
    total.speed *= 1.0 + 0.05 * (form.leg_lift - 1.0);
    total.speed *= 1.0 + 0.02 * off(&PitchForm::knee_height) + 0.02 * off(&PitchForm::takeback) +
                   0.03 * off(&PitchForm::arm_speed) + 0.02 * off(&PitchForm::stride) + 0.01 * off(&PitchForm::finish);
    // Above 1 the spread grows, so a longer takeback or stride costs accuracy. Landing counts by
    // its distance from the middle: 0 and 1 both add 0.02.
    total.control *= 1.0 + 0.04 * off(&PitchForm::takeback) + 0.03 * off(&PitchForm::stride) +
                     0.04 * std::abs(off(&PitchForm::landing));
    // Only a hold longer than neutral counts, up to 0.05; a shorter one loses nothing. The release
    // height adds up to 0.02 either way.
    total.deception *=
        1.0 + 0.1 * std::max(0.0, off(&PitchForm::hold_time)) + 0.04 * std::abs(off(&PitchForm::release_height));
    return {clamp(total.speed, 0.95, 1.04), clamp(total.control, 0.9, 1.2), clamp(total.deception, 1.0, 1.35),
            clamp(total.steal, 0.6, 1.4)};
}

std::string PitchFormProfile::effect_text(const PitchForm& form) {
    const PitchFormEffects effect = effects(form);
    // A better control and a harder steal read as a plus.
    const std::pair<const char*, double> parts[] = {{"구속", effect.speed - 1.0},
                                                    {"제구", 1.0 - effect.control},
                                                    {"타이밍 뺏기", effect.deception - 1.0},
                                                    {"도루 저지", 1.0 - effect.steal}};
    std::vector<std::string> shown;
    for (const auto& [label, share] : parts) {
        // Whole percents, so a share that rounds to 0 is not shown at all. A control of 1.07 reads
        // as -7%.
        const int percent = int(engine::round_half_away(share * 100.0));
        if (percent) shown.push_back(engine::format("%s %+d%%", label, percent));
    }
    return shown.empty() ? "특별한 장단점 없음" : engine::join(shown, "   ");
}

static std::filesystem::path players_file() { return engine::files::user_path("pitch_forms.cfg"); }

// The player's file as it was last read or saved: play asks for his form in every frame.
struct KeptForms {
    std::filesystem::path path;
    std::array<PitchForm, 3> slots;
    int active_slot = 0;
};
// Starts with an empty path, which matches no real one, so the first default-made profile reads
// the file.
static KeptForms kept;

PitchFormProfile::PitchFormProfile() {
    // The path is compared each time, so a changed user folder brings a fresh read.
    if (const auto path = players_file(); kept.path != path) {
        load_forms(path);
        kept = {path, slots, active_slot};
    }
    slots = kept.slots;
    active_slot = kept.active_slot;
}
// Reads its file each time and leaves the kept copy alone.
PitchFormProfile::PitchFormProfile(const std::filesystem::path& path) { load_forms(path); }

static std::string slot_key(size_t slot) { return "slot_" + std::to_string(slot); }

void PitchFormProfile::load_forms(const std::filesystem::path& path) {
    engine::SettingsFile file;
    file.load(path);  // nothing usable there: three default forms
    // A stored 7 becomes slot 2, so active_form can index without a check.
    active_slot = int(clamp<int64_t>(json::whole(file.get(SECTION, "active")), 0, int64_t(slots.size()) - 1));
    for (size_t i = 0; i < slots.size(); ++i) slots[i] = sanitize(file.get(SECTION, slot_key(i)));
}

Error PitchFormProfile::save_form(int slot, const PitchForm& form) { return save_form(slot, form, players_file()); }

Error PitchFormProfile::save_form(int slot, const PitchForm& form, const std::filesystem::path& path) {
    if (slot < 0 || slot >= int(slots.size())) return Error::invalid_parameter;
    engine::SettingsFile file;
    const Error found = file.load(path);
    // No file is the normal case of a first save. After any other error the old file must be moved
    // away before writing; if that fails, the save stops and the file stays as it is.
    if (found != Error::ok && found != Error::not_found) {
        const Error error = engine::files::set_aside(path);
        if (error != Error::ok) return error;
    }
    // Changed on a copy, so that a failed write leaves the forms and the active slot in memory as
    // they were.
    auto next = slots;
    next[size_t(slot)] = sanitize(form);
    // Built from nothing: all three slots come from this object, and none of what was loaded above
    // is carried over.
    engine::SettingsFile image;
    image.set(SECTION, "version", 1);
    image.set(SECTION, "active", slot);
    for (size_t i = 0; i < next.size(); ++i) image.set(SECTION, slot_key(i), to_json(next[i]));
    const Error error = image.save(path);
    if (error == Error::ok) {
        slots = next;
        active_slot = slot;
        // Without this, the next default-made profile would still show the forms from before the
        // save. A write to some other path must not replace them.
        if (path == kept.path) kept = {path, slots, active_slot};
    }
    return error;
}
