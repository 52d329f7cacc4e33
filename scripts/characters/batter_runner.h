// Body of every computer runner: runs along a path, through its bag or into it, slides when a tag comes, stands up
// again. In practice it runs itself; in a match its owner moves the same fields with the operations below.
#pragma once

#include <array>
#include <limits>

#include "scripts/characters/baked_motion.h"
#include "scripts/characters/computer_body.h"
#include "scripts/characters/locomotion.h"

class BatterRunner : public ComputerBody {
public:
    static constexpr engine::Vec3 START{-0.95f, 0, -0.1f};  // beside the plate

    BatterRunner();
    void on_enter_tree() override;

    double top_speed = 7.7;                              // m/s
    double accel = 5.6;                                  // m/s^2
    engine::Vec3 first_base{18.75f, 0, -19.75f};         // the bag at which this run ends: any bag

    // Made when the node enters the tree.
    Locomotion loco;
    std::unique_ptr<ActionMotion> slide_motion;

    bool running = false;
    double clock = 0;                // s since the start of the run
    double speed = 0;                // m/s along the path
    double travelled = 0;            // m along the path
    std::vector<engine::Vec3> path;  // world
    double path_length = 0;          // m
    double bag_distance = 0;         // m along the path
    bool reached_bag = false;
    double bag_time = std::numeric_limits<double>::infinity();  // s of the clock
    enum class Stop { none, out, done } stop_mode = Stop::none;  // out: eases off

    bool slide_enabled = false;      // may slide, and then stops on the bag
    bool threatened = false;         // a tag is coming
    bool sliding = false;
    double slide_age = 0;            // s
    double slide_start_speed = 0;    // m/s
    std::vector<engine::BonePose> slide_pose;  // when the slide began
    int touched_bone = -1;           // that touched the bag in a slide
    double slide_stop = 0;           // slide_age at the touch
    std::array<engine::Vec3, 4> previous_contact{};  // hands and feet at the last step, world

    void reset();     // waits at START with the default path to first_base
    void go();
    void ease_off();  // after an out
    void set_tag_threat(bool coming) { threatened = coming; }
    std::array<engine::Vec3, 12> tag_points() const;            // world
    engine::Vec3 tag_point(const engine::Vec3& glove) const;    // the nearest of them

    struct Place {
        engine::Vec3 point, direction;
    };
    Place point_at(double distance) const;
    void face(const engine::Vec3& world_point, double dt = 0);  // with dt as quickly as a runner turns, else at once
    void begin_slide();
    // The slide's pose at slide_age, and the getting up laid over it from recovery >= 0 on (s).
    void pose_slide(double recovery = -1);
    void frame_step(double dt) override;

private:
    void _run(double dt);
    void _slide(double dt);
    void _touch_bag();
    std::array<int, 4> _contact_bones() const;
};
