// What a sly player tries pitch after pitch instead of playing well. None of it may bring more than honest play: a
// scripted player who has one of these measures it (play_matches --trick). Belongs to him.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

class DemoMatch;
struct RunnerRecord;

class PlayerTricks {
public:
    enum class Kind : uint8_t {
        none,
        throw_over,      // to a base that is held, again and again, always after the same time
        throw_at_lean,   // likewise, but in the moment in which the runner moves away from his bag
        throw_by_turns,  // once before every pitch
        steal,           // with every windup
        feint,           // likewise; goes back when the catcher has the ball, and on when he throws it
        dance,           // back and forth between two bases, always away from the ball
        bunt,            // every pitch
    };
    static constexpr std::array<std::string_view, 8> NAMES = {
        "none", "throw-over", "throw-at-lean", "throw-by-turns", "steal", "feint", "dance", "bunt"};
    static std::optional<Kind> find(std::string_view name) {
        const auto found = std::ranges::find(NAMES, name);
        return found == NAMES.end() ? std::nullopt : std::optional(Kind(found - NAMES.begin()));
    }

    static constexpr bool throws(Kind kind) { return kind >= Kind::throw_over && kind <= Kind::throw_by_turns; }

    PlayerTricks(const DemoMatch& match, Kind kind) : _match(match), _kind(kind) {}

    // On the rubber, once he could pitch: what he does now.
    struct Throw {
        bool waits = false;                               // for his moment
        int base = 0;                                     // to which he throws over; 0: he pitches
    };
    Throw throws_over(double since);                      // s that he could
    std::optional<int> runs_to(const RunnerRecord& self); // base; none: as any player would
    bool bunts() const { return _kind == Kind::bunt; }

private:
    int _farthest_off() const;                            // base whose runner is

    const DemoMatch& _match;
    const Kind _kind;
    int _thrown = 0;                                      // since the last pitch
};
