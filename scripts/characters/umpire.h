// One official on the field: he crouches while he watches, stands up to make a call, shows it with his arms and shouts
// it. Posed from a few points, without clips. The umpire director owns, places and steps the four of them; he decides
// nothing himself.
//
// Points are in his own frame: m, x to his left, y up, z ahead.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/visual/visual_nodes.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/umpire_voice.h"

class Umpire : public engine::Node3D {
public:
    using Node3D::Node3D;
    static constexpr Sided<engine::Vec3> FEET{{0.255f, 0.075f, 0.035f}, {-0.255f, 0.075f, -0.045f}};  // ankles

    // Once. Behind the plate he wears a mask and carries balls. Not to be seen before set_active.
    void setup(const HandFrames& hand_frames, bool behind_plate = true);
    void set_active(bool on);  // shown, and stepping himself; an owner who calls advance switches that off again

    // False, and nothing happens, where the call is shown already: that of the same event, or without an event (below
    // 0) the same one a moment ago.
    bool judge(Verdict call, int64_t event_id = -1, bool play_voice = true);
    void reset_call();
    void set_observing(bool on) { observing = on; }
    void face(const engine::Vec3& world_point);  // nearer than 0.1 m changes nothing
    void set_close_shadows(bool on);             // thrown by the sun; else only the soft spots under his feet
    bool close_shadows() const { return _close_shadows; }

    void advance(double dt);  // s, of any length; more than 0.1 counts as that
    void frame_step(double dt) override { advance(dt); }

    engine::Node3D* model = nullptr;
    std::unique_ptr<PitchPose> rig;
    UmpireVoice* voice = nullptr;
    bool plate_umpire = false;
    bool observing = false;    // a pitch or a play: deeper
    double crouch = 0;         // 0..1
    Verdict call_kind = Verdict::none;
    double call_age = 10;      // s
    int64_t last_event = -1;

private:
    void _wear_body(const HandFrames& hand_frames);
    struct Hand {
        engine::Vec3 place, pole, along, normal;  // wrist, towards the elbow, fingers, out of the palm
    };
    struct Gesture {
        Sided<Hand> hands;
        double fist = 0;                      // 0..1, the right hand
    };
    void _pose(double dt);
    void _stand();
    Gesture _gesture() const;
    void _clench(double amount);

    double _clock = 0;                        // s, for his breath
    std::vector<engine::MeshInstance*> _meshes;
    Sided<engine::MeshInstance*> _foot_shadows{};
    std::optional<Gesture> _shown;            // follows the wanted one softly
    bool _close_shadows = false;
};
