// Looks at the user's own body in a match, in every step and whatever his role: through his eye and from outside.
// Counts when he sees his glove, his bat and his hands, and notes what of him hides the glove or the ball that comes
// to it, dives that are cut short, joints that leap and a ball that is not where his hands are.
#pragma once

#include <array>
#include <map>
#include <span>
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
    static const char* what_came(const CatchRecord& record, const BallState& ball);  // to a fielder who has it now

    struct Seen {
        int of = 0;
        std::array<int, 3> in{};               // of these, by shape
    };
    Seen catches;                              // the glove
    Seen hits;                                 // the bat, after the ball has left it
    Seen runs, chases;                         // a hand, in steps of 1/60 s at full run: on the bases, and in the field
    int dives = 0, dives_ended = 0;            // the latter on the ground, and not cut short by a throw
    std::vector<std::string> unseen;           // catches and hits on a wide screen
    static constexpr double ARRIVAL = 0.3;     // s before a catch in the field, in which he looks at ball and glove
    std::vector<std::string> arrivals;         // catches in the field: what came, how he took it and when
    std::vector<std::string> glove_hidden, ball_hidden;  // of these, by his own body: what of it, how long and when
    static constexpr int LAST_BLINK = 4;       // steps of these in which he need not see the ball: it is as good as in
    std::vector<std::string> lost;             // balls that he saw less of: behind what, or beyond the picture
    static constexpr double SHOWN = 0.5;       // s after a catch in which he is to see the ball in his glove
    std::vector<std::string> never_shown;      // of these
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
    using InView = std::array<bool, 3>;
    InView _in_view(std::span<const engine::Vec3> points) const;  // any of them
    void _count(Seen& seen, const InView& in, const char* what = nullptr);
    void _caught(const engine::Vec3& pocket);
    struct Arrival {                           // a step in which the ball was near
        double at = 0;                         // s of the match clock
        std::string before_glove, before_ball;  // meshes
        std::string unseen;                    // the ball, for whatever reason
    };
    std::string _before_ball(const engine::Node& body) const;
    void _watch_arrival();
    void _tell(std::string Arrival::*what, std::vector<std::string>& to, int allowed = 0);
    void _tell_arrival(const CatchRecord& record);
    void _watch_kept();
    void _watch_hit();
    void _watch_hands();
    void _watch_dive();
    void _add(std::vector<Joint>& to, const engine::Skeleton& skeleton, const char* const (&names)[4],
              const int (&bones)[4]);
    std::string _when() const;

    DemoMatch& _match;
    std::vector<Joint> _last;
    std::map<std::string, double> _told;       // s of the match clock
    int64_t _seed = 0;
    int _pitches_caught = 0;
    std::vector<Arrival> _arrivals;
    struct Kept {                              // the ball that he has just caught
        double since = -1;                     // s of the match clock; below 0: none
        int seen = 0;                          // steps
        std::string when;
    } _kept;
    struct Hit {
        double at = -1;                        // s of the match clock
        bool watched = false;
        InView bat{};
    } _hit;
    bool _dives = false, _lies = false;        // at the last step
};
