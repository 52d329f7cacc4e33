// The coach beside home plate who hits the practice balls. His owner says when to swing and gets the moment and the
// place at which the bat meets the ball; the ball itself is the owner's.
#pragma once

#include "scripts/characters/computer_body.h"

class FungoCoach : public ComputerBody {
public:
    static constexpr double CONTACT_TIME = 0.62;  // s into the swing

    FungoCoach();
    void on_enter_tree() override;

    bool swinging = false, contact_sent = false;
    double swing_time = 0;                 // s
    engine::Signal<engine::Vec3> contact;  // once a swing; where the barrel is, world

    void swing(double yaw = 0);  // the yaw is not used: he always hits the same way
    engine::Vec3 bat_point(double share) const;  // world; 0 the knob, 1 the tip. Without a bat, the right hand
    engine::Vec3 barrel_point() const { return bat_point(0.72); }
    void frame_step(double dt) override;

private:
    void _dress();
    void _grip();
    std::string _swing_clip, _stance_clip;
    double _swing_length = 0;                     // s
    std::optional<engine::Transform> _bat_bind;   // of the bat on the right hand
};
