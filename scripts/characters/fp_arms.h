// The arms and the glove that a player sees before his own eye. A child of that eye's camera; the camera's parent, an
// FpArmsOwner, poses them once in every frame. They touch neither the whole body nor the ball, and decide nothing.
//
// Points and directions are in camera space: m, x right, y up, -z ahead. What is called level turns with the eye to the
// sides but not up and down: there, too, x is right and -z ahead.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/anim/animation_player.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/players/fp_arms_owner.h"
#include "scripts/players/glove_visual_bounds.h"
#include "scripts/players/player_bones.h"

class FpArms : public engine::Node3D {
public:
    static constexpr uint32_t FP_LAYER = engine::layers::first_person;

    FpArms() : Node3D("FPArms") {}
    void on_enter_tree() override;  // below the camera, once the owner has its body

    engine::Camera* camera = nullptr;
    engine::Node3D* model = nullptr;
    engine::Skeleton* skeleton = nullptr;
    engine::AnimationPlayer* animation = nullptr;  // never runs
    PlayerBones bones;
    HandFrames hand_frames;

    void begin_anew();                             // the view jumped: nothing fades or glides from the last pose
    void forget();                                 // the same, for another player: he breathes anew, too
    void ease(double seconds) { _least_fade = seconds; }  // somebody else posed them: the next pose fades in slowly

    // --- once a frame: the time step, one of the poses, then follow_body
    double pose_delta = 1.0 / 60;  // s since the last pose
    // Reaches for the ball: plain, low or jump, the ball being in the glove at the kind's arms_contact. Any other kind
    // stands ready. Elapsed and duration in s; the prediction is where the ball will be, world.
    void update_pose(CatchKind kind, double elapsed, double duration, std::optional<engine::Vec3> prediction = {});
    void update_throw(double elapsed, double duration, double release);  // s; the ball leaves the hand at the release
    void update_glove_toss(double elapsed, double release);                     // s
    void update_barehand(const engine::Vec3& target, bool held);  // takes the ball there (world), or shows it
    void pose_hold(double time);                                                // s that the ball has been in the glove
    void pose_pitch_ready();  // the pitcher before and after his delivery
    void follow_body(double weight);                                            // 1: the arms of the whole body

    // --- what the pose gives
    engine::Vec3 right_hand_world() const;                                      // where the bare hand holds a ball
    engine::Vec3 bone_camera(int bone) const { return _to_camera * skeleton->global_pose(bone).origin; }
    engine::Vec3 clamp_to_view(const engine::Vec3& point) const;
    static engine::Vec3 toss_path(double time);  // level, of the tossing glove; s from the release

    // --- the fit: a waiting glove's top stands at 0.76 of the picture's height, whatever screen and glove
    double idle_y = -0.39;  // m, level height of its pocket
    void fit_ready();
    void refit_if_due();    // screen, lens or glove are others than at the last fit

    // Level, from the eye, m.
    Sided<std::optional<engine::Vec3>> shoulder_offset;

private:
    using Vec3 = engine::Vec3;
    using Basis = engine::Basis;
    // Waiting hands, level: fingers and palm of the glove; the bare hand, from the pocket.
    static constexpr Vec3 READY_LONG{0.1f, 0.42f, -0.9f}, READY_NORMAL{0.12f, 0.1f, -0.99f};
    static constexpr Vec3 READY_R_OFFSET{0.16f, -0.06f, 0.02f};
    static constexpr Vec3 READY_R_LONG{-0.05f, -0.35f, -0.94f}, READY_R_NORMAL{-0.95f, 0.1f, -0.25f};
    struct Part {
        int bone;
        const engine::Track* track;
        bool finger;  // else of the glove
    };
    struct Fit {  // what the ready pose was fitted to
        engine::Vec2 screen{0.0f};
        float fov = 0;
        uint64_t glove = 0;
        bool operator==(const Fit&) const = default;
    };
    struct Grip {
        std::shared_ptr<const engine::Clip> clip;
        std::vector<Part> parts;
    };

    // --- fp_arms.cpp: the rig
    void _learn_frames();
    void _learn_body();
    // Another presentation, or catch, fades in within so many seconds.
    void _begin(std::string_view presentation, double fade, CatchKind catching = CatchKind::none, bool low = false);
    void _end();
    void _fade();
    void _restore();
    void _move_shoulder(Side side, const Vec3& to);
    void _clear_eye(Side side);
    double _wall_weight() const;
    Vec3 _level(const Vec3& direction) const { return _tilt * direction; }
    double _up() const { return engine::smoothstep(0.45, 0.95, _pitch); }  // 1: he looks for a fly ball
    // Of hands that wait: level, but they turn up as soon as a look to the sky lifts them.
    Vec3 _resting(const Vec3& direction) const {
        return engine::lerp(_level(direction), direction, engine::smoothstep(0.08, 0.5, _pitch));
    }
    Vec3 _to_view(const Vec3& world) const;
    Vec3 _visible_pocket(const Vec3& point, bool resting = false) const;
    Vec3 _ready_pocket(const Vec3& sway = Vec3(0.0f)) const;
    Vec3 _above_ground(const Vec3& point, float least) const;  // m over the body's feet; a lying man's hands are low
    // The hand to the point, fingers along `along`, palm towards `normal`. Cover lifts the elbow, 0..1.
    void _solve_arm(Side side, const Vec3& point, const Vec3& along, const Vec3& normal, double cover,
                    std::optional<Vec3> elbow = {});
    void _solve_glove(const Vec3& pocket, const Vec3& along, const Vec3& normal, double elbow_up = 0,
                      std::optional<Vec3> elbow = {});
    static Vec3 _elbow_hint(Side side, double cover);  // level, from the shoulder
    void _solve_ball_hand(const Vec3& ball, const Vec3& along, const Vec3& normal, double cover);
    // Fingers and glove towards the grip of that kind at that share of its length, by weight.
    void _close(CatchKind kind, double share, double fingers, double glove = 0);
    void _pose_ready();
    void _solve_ready();
    Fit _present_fit() const;
    engine::Vec2 _half_view() const;  // tangents of the half angles, across and up

    // --- fp_arm_actions.cpp
    Vec3 _default_target(CatchKind kind);
    Vec3 _catch_target(CatchKind kind, const std::optional<Vec3>& prediction);
    Vec3 _into_picture(const Vec3& ball) const;
    void _turn_shoulders(const Vec3& torso);

    engine::Node3D* _body = nullptr;  // the camera's parent
    FpArmsOwner* _owner = nullptr;    // the same
    engine::Transform _to_camera, _from_camera;  // from and to skeleton space
    Basis _tilt{1.0f};                // of level directions into camera space
    double _pitch = 0;                // rad, of the camera
    engine::Vec2 _view{1.0f};         // _half_view() at the present pose

    std::vector<engine::BonePose> _base_poses;  // the ready clip's
    Sided<Basis> _upper_frames, _fore_frames;   // like hand_frames, of the bones before the hand
    std::map<CatchKind, Grip> _grips;

    std::vector<engine::BonePose> _hung, _thrown;  // of a throw: before it was solved, and after

    std::string _presentation;
    CatchKind _catching = CatchKind::none;
    bool _low = false;
    PoseTransition _transition;
    double _least_fade = 0;  // s, of the next one
    struct Bent {
        Vec3 elbow, hand;  // skeleton space
    };
    Sided<Bent> _bent() const;
    Sided<Bent> _fading;                 // where the transition began
    void _calm_elbow(const Limb& arm, const std::optional<Vec3>& last);
    Sided<std::optional<Vec3>> _elbows;  // of the last pose, skeleton space
    Sided<std::optional<Vec3>> _following_elbows;  // likewise, once they have followed the body
    double _breath_time = 0;   // s
    double _raised = 0;        // 0..1: the arms, to catch
    double _elapsed = 0;       // s of the catch, at the last pose
    double _low_wrist = 0;     // 0..1: more bend that the last catch left to the glove's wrist
    double _ready_wrist = 0;   // 1 while the ready pose is solved
    bool _fitting = false;
    std::optional<Vec3> _view_target;   // that an adaptive catch glides from
    std::optional<Vec3> _carried_target;  // the same for a predicted ball: from the eye, in the world's axes

    std::vector<glove_visual_bounds::Row> _glove;
    Fit _fit;
    uint64_t _known_body = 0;                        // id of the skeleton that the next ones belong to
    Sided<int> _body_shoulders{-1, -1};
    int _body_pocket = -1;
    struct Follow {
        int here, there;  // bones of the arms and of the whole body
        engine::Transform wanted;
    };
    Sided<std::vector<Follow>> _follow;
    Sided<double> _spared;  // 0..1: how far a hand keeps from the eye instead of following
};
