// A batter in his box with the swing that moves him, for tests and pictures: what the batting node does, without
// pitcher or screen.
#pragma once

#include "engine/scene/tree.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/practice/batting_swing.h"

struct BatterBox {
    static_assert(BatterActor::CONTACT == BattingSwing::CONTACT);
    static constexpr engine::Vec3 FEET{-0.91f, 0, -0.25f};  // of a right-hander

    BatterBox(BatterActor& actor, bool right, bool short_grip = false) : batter(actor) {
        swing.batter.right = right;
        swing.batter.short_grip = short_grip;
        batter.set_grip_mode(short_grip ? "short" : "long");
        swing.nominal_contact = batter.stand(right, FEET * engine::Vec3(right ? 1 : -1, 1, 1));
    }

    void pose() {
        const double time = swing.pose_time(clock);
        batter.drop_scale = swing.drop_scale();
        batter.bunts = swing.bunt_active;
        batter.barrel_speed = swing.barrel_speed();
        batter.pose(time, true, engine::Vec3(swing.hand_offset(aim)));
        batter.fit_fp();
    }
    void wait(double age) { batter.pose(0, false, {0, 0.12f, -0.1f}, age); }
    BattingSwing::Bat bat() const { return {engine::DVec3(batter.point(0)), engine::DVec3(batter.point(1))}; }

    // A pitch that crosses the contact plane there, `away` seconds from it.
    void pitch(const engine::DVec2& target, double away, int kind = 0) {
        const engine::DVec3 from(-0.43, 1.75, -16.7);
        const double pace = pitch_physics::speed(kind, false, 100);
        ball = pitch_physics::state(from, pitch_physics::aim_velocity(from, {target, 0}, pace, kind), kind);
        arrival = pitch_physics::crossing_state(ball, BattingSwing::PLANE).time;
        clock = 1.52;
        hit.reset();
        swing.reset();
        run(arrival - away);
        arrival += 1.52;
    }
    void begin_swing() { swing.swing(clock, aim, &ball, arrival, {}); }
    // Swing and ball go on; the contact is kept, the ball stays there.
    void run(double time) {
        while (time > 1e-9) {
            const double dt = std::min(time, BattingSwing::LONGEST_STEP);
            const BattingSwing::Bat before = bat();
            const engine::DVec3 ball_before = ball.p;
            time -= dt;
            clock += dt;
            swing.advance(dt);
            swing.follow_bunt(ball, dt);
            pose();
            if (hit) continue;
            ball_physics::step(ball, dt);
            hit = swing.meet(ball_before, ball.p, before, bat(), dt);
            if (hit) ball.p = hit->point;
        }
    }

    BatterActor& batter;
    BattingSwing swing;
    BallState ball;
    std::optional<BatContact> hit;
    double clock = 0, arrival = 0;
    engine::DVec2 aim{0, 0.95};
};
