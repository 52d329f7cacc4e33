// The bat after a hit of the human batter: it stays in his hand while he swings out, then he drops it. After a big hit
// he runs with it and may toss it away. The match owns one, offers it every ball that he hits, and steps it. It moves
// the bat and the runner's right arm, and decides nothing.
//
// World frame: m, y up. Speeds in m/s.
#pragma once

#include <optional>
#include <vector>

#include "engine/visual/visual_nodes.h"
#include "scripts/players/player_bones.h"

class BatFlip : public engine::Node3D {
public:
    static constexpr double WINDOW = 2;      // s that he may carry it after a big hit,
    static constexpr double SWINGS_OUT = 0.36;  // and after any other
    static constexpr double RELEASE = 0.24;  // s from the wish to the toss
    // The batter's bat in its own space, m.
    static constexpr engine::Vec3 KNOB{-0.6707f, 0.9991f, 0.1787f}, TIP{-0.0543f, 1.2528f, 0.6369f};
    static constexpr engine::Vec3 MIDDLE = (KNOB + TIP) * 0.5f;  // this node's origin

    BatFlip();

    // The human on the bases in this step.
    struct Runner {
        engine::Skeleton* skeleton = nullptr;  // already posed
        engine::Vec3 position{0.0f}, velocity{0.0f};
        double yaw = 0;                        // rad, he looks along its -z
        bool active = false, sliding = false;
        std::optional<engine::Transform> grip; // of the bat on his right hand, while he swings out
    };

    static bool big_hit(const engine::Vec3& launch);
    // The ball has left the bat. True: he may toss it. The bat and the skeleton are the batter's at that moment.
    bool offer(const engine::Vec3& launch, const Runner& runner, const engine::MeshInstance& bat,
               const engine::Skeleton& batter);
    bool available() const { return state == State::held && _big && remaining > 0 && !used; }
    bool trigger();  // the toss; false where it is not available
    // allow: the ball is in play and not caught, and he runs.
    void advance(double dt, const Runner& runner, bool allow);
    void clear();

    enum class State : uint8_t { idle, held, windup, flying, rest } state = State::idle;
    double remaining = 0;  // s
    double clock = 0;      // s in this state
    bool used = false;
    engine::Vec3 velocity{0.0f}, spin{0.0f};  // spin: axis times rad/s

private:
    void _enter(State next);
    void _carry(const Runner& runner);
    void _lift(const Runner& runner);
    void _let_go(const Runner& runner, bool tossed);
    void _relax_arm(double dt, const Runner& runner);
    void _fly(double dt);
    void _lie_down();
    engine::Vec3 _axis() const;            // knob to tip, unit
    double _clearance() const;             // m of air under the lower end

    engine::MeshInstance* _bat;
    PlayerBones _bones;                    // of the runner
    engine::Transform _grip;               // of this node on his hand
    double _since_hit = 0;                 // s
    bool _big = false;
    std::vector<engine::Quat> _fingers;    // the batter's
    struct Held {
        int bone;
        engine::Quat rotation;
    };
    std::vector<Held> _held;               // arm and fingers as they held it last
    double _recovery = 0;                  // s until the arm is the runner's own again
    engine::Basis _fallen{1.0f};           // as it came to rest; it topples from there
    engine::Quat _topple{1, 0, 0, 0};
    double _topple_time = 0;               // s
};
