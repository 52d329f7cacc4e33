// How every ball of the game moves: flight under gravity and drag, bounce, roll, walls and roof of the active park.
// Stateless: the live ball and every forecast step a BallState of their own. Never allocates.
//
// World frame of the ballpark, metres, seconds.
#pragma once

#include <array>
#include <limits>
#include <string_view>
#include <vector>

#include "engine/core/math.h"

struct BallState {
    engine::DVec3 p{0.0};  // m, centre of the ball
    engine::DVec3 v{0.0};  // m/s
    bool rolling = false;
    bool stopped = false;  // at rest: stepping does nothing more
    int bounces = 0;
    engine::DVec3 last_bounce{std::numeric_limits<double>::infinity()};  // centre of the ball then

    // A pitch's movement, none for any other ball. It fades with the square of the speed.
    engine::DVec3 pitch_acceleration{0.0};  // m/s² at the reference speed
    double pitch_reference_speed = 36.0;    // m/s, at launch
    double pitch_wobble = 0.0;              // m/s², of a knuckleball

    // Set when the ball crosses the wall line above the wall. From then on no wall stops it. Whoever catches it up
    // there clears the flag and moves p.
    bool out_of_play = false;
    engine::DVec3 boundary_point{0.0};  // where it crossed; only with out_of_play
};

struct BallEvent {
    enum Kind { bounce, roof, wall };
    Kind kind;
    bool dirt;         // a bounce on dirt
    engine::DVec3 at;  // centre of the ball
    double speed;      // m/s into the ground, the roof or the wall
};

// What happened in one step, in order. Holds more than a ball can do in a tenth of a second; later events are dropped.
class BallEvents {
public:
    static constexpr int CAPACITY = 24;
    void add(const BallEvent& event) {
        if (_count < CAPACITY) _events[size_t(_count++)] = event;
    }
    int size() const { return _count; }
    bool empty() const { return _count == 0; }
    const BallEvent& operator[](int i) const { return _events[size_t(i)]; }
    const BallEvent* begin() const { return _events.data(); }
    const BallEvent* end() const { return _events.data() + _count; }

private:
    int _count = 0;
    std::array<BallEvent, CAPACITY> _events;
};

namespace ball_physics {

inline constexpr double RADIUS = 0.0366;            // m
inline constexpr double GRAVITY = 9.81;             // m/s²
inline constexpr double DRAG = 0.0055;              // 1/m: drag is -DRAG |v| v
inline constexpr double STEP = 1.0 / 240.0;         // s, longest sub-step
inline constexpr engine::DVec2 MOUND{0.0, -17.9832};  // x, z of its centre

BallState make_state(const engine::DVec3& position, const engine::DVec3& velocity);
// Advances in place by any dt, in sub-steps of at most STEP.
BallEvents step(BallState& state, double dt);
// Forecast path: the position itself, then one point per interval until the duration is covered or the ball rests.
std::vector<engine::DVec3> simulate(const engine::DVec3& position, const engine::DVec3& velocity, double duration,
                                    double interval = 1.0 / 60.0);
// Launch velocity that carries a ball to the target in the given time (s), through air without ground, walls or roof.
engine::DVec3 solve_launch(const engine::DVec3& from, const engine::DVec3& target, double time, int iterations = 6);

double ground_height(double x, double z);  // m: 0 but for the mound
bool is_dirt(double x, double z);          // grass otherwise

// Makes the park the active one. Once, before the ballpark is built.
void configure_stadium(std::string_view id);
double wall_radius(double x, double z);
double wall_height(double x, double z);
const std::vector<double>& foul_outline();

}  // namespace ball_physics
