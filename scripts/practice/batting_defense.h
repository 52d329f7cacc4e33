// The few who field in batting practice: five fielders, a first baseman, and the runner who races their throw. Owned by
// batting practice, which moves the ball and hears how the play ended. A match has a defence of its own.
#pragma once

#include <array>

#include "engine/audio/sound_player.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"

class BattingDefense : public engine::Node3D {
public:
    explicit BattingDefense(Baseball& ball);
    void on_enter_tree() override;

    BatterRunner* runner = nullptr;
    void reset();                                  // everybody at home, nobody runs
    void start();                                  // the ball was just hit
    // One step, after the ball has moved. A verdict ends the play; "" goes on.
    struct Verdict {
        bool out = false;
        const char* why = "";                      // as shown
    };
    Verdict advance(double dt, const engine::Vec3& ball_before, bool grounded);
    bool touched() const { return _play.touched; }  // a glove has had the ball

private:
    using Vec3 = engine::Vec3;
    struct Fielder {
        FirstBaseman* body = nullptr;
        Locomotion gait;
        double speed = 0;                          // m/s
        bool acted = false;                        // comes out of a catch or a throw
    };
    struct Play {                                  // begun anew with each
        bool active = false, touched = false, throwing = false;
        int chaser = -1;
        Vec3 planned{0.0f};
        double age = 0, gather = -1;               // s; s with the ball, below 0: he has none
    };
    void _plan();
    void _run(Fielder& fielder, double dt, bool chases);
    void _walk(Fielder& fielder, double dt);
    bool _catch(FirstBaseman& body, const Vec3& ball_before);
    void _receive(Fielder& fielder, double dt);
    void _throw_to_first(Fielder& fielder, double dt);
    Baseball& _ball;
    std::array<Fielder, 5> _fielders;
    FirstBaseman* _first = nullptr;
    engine::SoundPlayer3D* _pop = nullptr;
    Play _play;
};
