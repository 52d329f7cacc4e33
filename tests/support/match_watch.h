// Looks at a match after each of its steps: counts what happens, writes a line a play, and notes what must never be.
// Changes nothing. Lives as long as one match_run.
#pragma once

#include <map>

#include "engine/core/math.h"
#include "support/match_run.h"
#include "support/people_watch.h"
#include "support/play_watch.h"
#include "scripts/referee/match_scene.h"

class MatchWatch {
public:
    MatchWatch(DemoMatch& match, const match_run::Order& order);
    ~MatchWatch();
    MatchWatch(const MatchWatch&) = delete;
    MatchWatch& operator=(const MatchWatch&) = delete;

    void after_step(double dt);
    void finish();
    bool stuck = false;                                   // it would go on for ever
    match_run::Report report;

private:
    static constexpr double IN_THE_EYE = 0.3;             // m to the middle of another's body
    enum class Hit : uint8_t { none, grounder, liner, fly };
    struct Play {                                         // begun anew with each live ball
        Hit hit = Hit::none;
        std::string text;                                 // what was hit, and who had the ball
        double began = 0;                                 // s of the match clock
        int outs = 0;
        int holder = -1, first_holder = -1;               // slots
        bool thrown = false, foul = false;
        bool for_two = false;                             // a man on first, less than two out
        std::map<int, int> began_on, reached;             // bases by runner, who has touched one: the farthest
        bool forced = false;                              // at second, on a ball that fell before an outfielder
        bool passed = false, advanced = false;            // the pitch got away; somebody came further
    };
    void _logged(const RulesEvent& event);
    void _begin_play();
    void _follow_play();
    void _follow_runners(const RulesEvent& event);
    void _end_play();
    void _follow_user(double dt);
    bool _has_to_do() const;
    void _check_places(double dt);
    void _check_place(int who, const char* what, const engine::Vec3& at, double dt);
    void _check_progress(double dt);
    void _check_score();
    void _check_standing(double dt);
    void _check_eye();
    void _leaves_eye();
    void _fault(const std::string& what);

    DemoMatch& _match;
    const match_run::Order& _order;
    engine::Connection _log = 0, _end = 0, _contact = 0;
    Play _play;
    PeopleWatch _people;
    PlayWatch _sense{_match, report.tally, [this](const std::string& what) {
                         if (_order.told) _order.told("?? " + what);
                     }};
    MatchPhase _phase = MatchPhase::idle;
    double _phase_age = 0;                                // s, at the last step
    std::map<int, engine::Vec3> _places;                  // fielders by slot, runners by 100 + id
    std::map<int, double> _still;                         // s that one has stood who should run
    std::array<int, 2> _runs{};                           // in the log
    int _own_runs = 0, _own_walks = 0;                    // of the user himself, in the log
    int _batter = -1;                                     // the rules' id of him
    double _waits = -1;                                   // s that the user has had nothing to do; -1: he has never had
    int _outs = 0;                                        // in this half, by the log
    double _loose = 0;                                    // s that a ball has lain while nobody moved
    double _standing = 0;                                 // s that a match has stood which waits for nobody
    engine::Vec3 _ball{0.0f};                             // at the last step
    struct InEye {
        double distance = IN_THE_EYE;                     // m
        std::string what;
    } _in_eye;                                            // the body that is there now, as near as it came
    std::map<std::string, int> _said;                     // the same fault is told once
};
