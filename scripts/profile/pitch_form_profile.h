// The player's own pitching forms: what can be set, what it does to the pitch, and three saved ones. A store is made,
// used and dropped: whoever makes a new one sees the latest save, and reads no file for it once one has. Poses nothing.
#pragma once

#include <array>
#include <filesystem>
#include <string>
#include <string_view>

#include "engine/core/result.h"
#include "engine/io/json_fwd.h"

struct PitchForm {
    int arm_slot = 0;        // index into ARM_SLOTS
    int style = 0;           // 1 exactly for the underhand slot
    double arm_angle = 0.0;  // degrees, -12 to 12
    double leg_lift = 1.0;   // 0.7 to 1.45
    int windup = 0;          // indices into the lists of the same names
    int kick = 0;
    int tempo = 1;
    int glove = 0;
    double twist = 0.0;  // 0 to 1
    int routine = 0;

    // 0 to 1, 0.5 neutral.
    double knee_height = 0.5;
    double kick_reach = 0.5;
    double hold_time = 0.5;
    double takeback = 0.5;
    double arm_speed = 0.5;
    double release_height = 0.5;
    double release_front = 0.5;
    double stride = 0.5;
    double landing = 0.5;
    double finish = 0.5;
    bool operator==(const PitchForm&) const = default;
};

// Factors.
struct PitchFormEffects {
    double speed = 1.0;      // of the pitch
    double control = 1.0;    // on the spread: above 1 is worse
    double deception = 1.0;  // on the batter's timing error
    double steal = 1.0;      // on the runners' wish to steal
};

class PitchFormProfile {
public:
    static constexpr std::array<std::string_view, 4> ARM_SLOTS = {"오버핸드", "스리쿼터", "사이드암", "언더핸드"};
    static constexpr std::array<std::string_view, 3> WINDUPS = {"와인드업", "세트", "노와인드업"};
    static constexpr std::array<std::string_view, 4> KICKS = {"보통", "하이킥", "슬라이드스텝", "이중키킹"};
    static constexpr std::array<std::string_view, 3> TEMPOS = {"빠르게", "보통", "멈칫"};
    static constexpr std::array<std::string_view, 3> GLOVES = {"가슴", "머리 위", "허리"};
    static constexpr std::array<std::string_view, 4> ROUTINES = {"없음", "모자 만지기", "글러브 툭툭", "고개 끄덕"};

    struct Slider {
        std::string_view label;  // as shown
        const char* key;
        double PitchForm::*field;
    };
    static const std::array<Slider, 10> SLIDERS;
    struct Preset {
        std::string_view name;  // as shown
        PitchForm form;
    };
    static const std::array<Preset, 5> PRESETS;

    static PitchForm defaults() { return {}; }
    static PitchForm sanitize(const PitchForm& edited);
    static PitchForm sanitize(const engine::Json& stored);  // of any value
    static PitchFormEffects effects(const PitchForm& form);
    static std::string effect_text(const PitchForm& form);

    std::array<PitchForm, 3> slots;
    int active_slot = 0;

    PitchFormProfile();  // the player's
    explicit PitchFormProfile(const std::filesystem::path& path);
    void load_forms(const std::filesystem::path& path);
    const PitchForm& active_form() const { return slots[size_t(active_slot)]; }
    // The saved slot becomes the active one. A damaged file is set aside first, never written over.
    engine::Error save_form(int slot, const PitchForm& form);
    engine::Error save_form(int slot, const PitchForm& form, const std::filesystem::path& path);
};
