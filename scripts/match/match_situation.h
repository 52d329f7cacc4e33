// Ten set pieces to practise: a double play, a home run to rob, the last out with the bases full, a duel at home plate.
// Sets the match up for one ball and says whether it was mastered. The match asks it at each turn that a practised play
// takes otherwise; in an ordinary match it has no part.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/math.h"
#include "engine/core/object.h"
#include "scripts/referee/match_summary.h"

class DemoMatch;

class MatchSituation : public engine::Object {
public:
    struct Setup {
        std::string_view id, role, label;                 // label as shown,
        const char* goal = "";                            // and what is asked for
        enum class Kind : uint8_t {
            play,                                         // one batted ball
            clutch,                                       // the same: ninth inning, two out, bases full, one run ahead
            run_home, tag_home,                           // a duel in which the user runs, or catches
        } kind = Kind::play;
        int runner_on = 0;                                // base, 0 none
        std::optional<engine::Vec3> user_at, second_baseman_at;
        engine::DVec3 velocity{0.0};                      // m/s, of the ball; or
        std::optional<engine::DVec3> target;              // where it comes down
        double flight = 0;                                // s until then
        int throw_base = 2;                               // that is his at first
        int outs = 1;                                     // that he is to get
        double batter_speed = INFINITY;                   // m/s
    };
    static std::span<const Setup> all();
    static const Setup* find(std::string_view id);        // nullptr: no such
    static constexpr double LONGEST = 35.0;               // s of a live ball

    explicit MatchSituation(DemoMatch& match);
    void begin(const Setup& setup);                       // the match has just been started for it
    void launch();                                        // the ball comes, in place of a pitch
    void watch();                                         // after each live step: gives up after LONGEST
    // --- the play is over
    bool in_the_air() const;                              // he has yet to come down from the wall
    void play_ended(int outs, int runs, const std::string& notice);
    void land();                                          // in each step until he has
    void go_on(double dt);                                // ball and fielders, while its result stands
    // How it went is in it already: success, runs, highlights, and of a duel what only that knows.
    void finish(MatchSummary summary);

private:
    void _set_rules();
    void _finish_play();
    bool _mastered() const;
    DemoMatch& _match;
    const Setup* _setup = nullptr;
    struct Tries {                                        // of the user, in this one
        int barehand = 0, wall = 0;
        double started_at = 0;                            // s of the match clock
        std::optional<double> ended_at;                   // likewise, where only the catch counts
        bool timeout = false;
        int outs = 0, runs = 0;                           // when the play ended
        std::string notice;
    } _tries;
};
