// Looks at the user's own body in a match, in every step and whatever his role: through his eye and from outside.
// Counts the catches at which he sees his glove, and notes joints that leap and a ball that is not where his hands are.
#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "engine/anim/skeleton.h"
#include "scripts/match/demo_match.h"

class OwnBody {
public:
    static constexpr float MOST_MOVE = 0.25f;  // m of a joint in 1/60 s
    static constexpr float MOST_THROWN =
        0.46f;  // of the hand that throws, from outside: the ball leaves it at 20 to 30 m/s
    static constexpr float IN_HAND = 0.01f;    // m from where a held ball sits
    static constexpr std::array<float, 3> SHAPES = {16 / 9.0f, 20 / 9.0f,
                                                    4 / 3.0f};  // a wide screen, a phone, an old one

    explicit OwnBody(DemoMatch& match) : _match(match) {}
    void begin(int64_t seed);                  // a match has just begun
    void after_step();

    int catches = 0;
    std::array<int, 3> seen{};                 // the glove at these, by shape
    std::vector<std::string> unseen;           // when it was in none
    struct Leap {
        float size = 0;                        // m
        std::string when;
    };
    std::map<std::string, Leap> leaps;         // the widest of each joint
    std::vector<Leap> all;                     // too wide; one a joint and half a second
    Leap ball_off;

private:
    struct Joint {
        const char* name;
        engine::Vec3 own, world;               // in his skeleton's frame, and not
    };
    void _caught(const engine::Vec3& pocket);
    void _add(std::vector<Joint>& to, const engine::Skeleton& skeleton, const char* const (&names)[4],
              const int (&bones)[4]);
    std::string _when() const;

    DemoMatch& _match;
    std::vector<Joint> _last;
    std::map<std::string, double> _told;       // s of the match clock
    int64_t _seed = 0;
    int _pitches_caught = 0;
};
