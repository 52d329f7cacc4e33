// The batter: the common player with a bat in both hands and a guard on his lead shin. His owner stands him in the box,
// poses him anew in every step and reads from him where the bat is. He knows nothing of pitch, ball or rules.
//
// The swing was recorded left-handed; a right-hander is its mirror image. Whole body for others' eyes, arms alone for
// his own.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "scripts/characters/baked_motion.h"
#include "scripts/characters/computer_body.h"
#include "scripts/players/gear_owner.h"

struct BattingEquipment {
    bool shin_guard = true;
    std::string bat_color = "Natural";  // or a bat of the shop
};

class BatterActor : public ComputerBody, public GearOwner {
public:
    // The bat's axis in its own space, m.
    static constexpr engine::Vec3 KNOB{-0.6707f, 0.9991f, 0.1787f}, TIP{-0.0543f, 1.2528f, 0.6369f};

    static constexpr double CONTACT = 0.66;     // s into the swing: the bat meets the ball,
    static constexpr double SWEET_SPOT = 0.74;  // here between knob and tip
    // How far he has left the swing for the run, so many s after the hit; 0..1.
    static double into_run(double since_hit) { return engine::smoothstep(0.1, 0.42, since_hit); }

    BatterActor() : ComputerBody("Batter") {}
    void on_enter_tree() override;

    // Made when the node enters the tree.
    engine::Skeleton* fp_skeleton = nullptr;  // of the arms before his own eye
    std::vector<engine::MeshInstance*> fp_meshes;
    engine::MeshInstance* bat = nullptr;      // his child, unless someone took it away; then it is left alone
    engine::Transform bat_local;              // of the bat, skeleton space
    HandFrames hand_frames;

    // --- set by the owner
    // Puts him there, the middle of his feet over the point, the pitcher at -z. Answers where his sweet spot meets a
    // ball that he need not reach for, with the grip that he has now; world.
    engine::Vec3 stand(bool right, const engine::Vec3& feet);
    bool right_handed = false;  // the node is turned with it: pi/2 about y, a left-hander -pi/2
    double drop_scale = 1;      // how much of a reach downwards the body shares, of the usual
    bool bunts = false;         // holds the bat level, his upper hand at the barrel
    double let_go = 0;          // 0..1: of that hand's way back to the other, after a bunt
    double barrel_speed = 1;    // at the ball, of a usual swing's
    void set_grip_mode(std::string_view mode);  // "short": further up the handle; any other long
    double grip_offset = 0;                     // m up the handle
    void set_batting_equipment(const BattingEquipment& options);

    // --- one pose; all that follows tells of the last one
    // t: s into the swing; swinging false: waits for the pitch, `age` s already. The hands reach by world_offset (m,
    // world).
    void pose(double t, bool swinging, const engine::Vec3& world_offset, double age = 0);
    engine::Vec3 point(double share) const;  // world, on the bat's axis: 0 the knob, 1 the tip
    engine::Vec3 head_world() const;
    Side guard_side() const override { return right_handed ? Side::L : Side::R; }  // the lead leg
    engine::Vec3 handle_in(Side side) const;  // skeleton space: where one lies in that palm
    // Closes the fingers round a handle: its end and (unit) direction, skeleton space.
    void close_fingers(Side side, const engine::Vec3& knob, const engine::Vec3& axis);

    // --- shin guard
    engine::Node3D* shin_guard = nullptr;
    engine::Node3D* own_shin_guard() const override { return shin_guard; }
    bool shin_guard_equipped = true;
    bool guard_attached = true;  // false: someone else moves it
    void update_batting_guard();

    // --- who sees what of him
    Play gear_play() const override { return Play::batting; }
    bool sees_own_gear() const override { return first_person_enabled; }
    bool first_person_enabled = true;
    void set_first_person(bool enabled);       // false: a plain body for every camera
    void set_award_fp_culling(bool enabled);   // his own eye sees his clothes too
    void fit_fp();                             // after each pose, for his own eye

private:
    using Vec3 = engine::Vec3;

    void _take_bat(const engine::MeshInstance& built_in);
    void _sample(double t, bool swinging, double age);
    void _mirror();
    // Palm frames where the hands hold the bat, which is laid there too.
    Sided<engine::Transform> _hold(const Vec3& offset, double t);
    void _shift(const Sided<engine::Transform>& hands, double t);
    void _lean(const Sided<engine::Transform>& hands);

    Side _bottom() const { return guard_side(); }  // the hand next to the knob

    std::unique_ptr<BatterMotion> _motion;
    engine::Transform _bat_bind;              // of the bat on the right hand
    std::vector<int> _twins;                  // each bone's on the other side
    std::vector<engine::BonePose> _idle, _ready;  // first of the idle motion; last one of the stance
    struct Barrel {                               // as recorded, with his present grip; skeleton space
        Vec3 sweet_spot{0.0f};
        double yaw = 0;                           // rad, towards the pitcher
    } _now;                                       // of the last pose
    std::optional<Barrel> _contact;               // where it meets the ball; known once he has stood in a box
    struct Swung {                                // out of his last swing he eases back into the stance
        std::vector<engine::BonePose> poses;
        engine::Vec3 offset{0.0f};
        double until = -1;                        // age of the stance then
    } _swung;
    double _back_in_stance(double age) const;     // 0..1
    std::optional<std::pair<bool, bool>> _award_key;
};
