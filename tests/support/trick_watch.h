// Counts in a match what tricks bring a user: runners whom he threw over to, bases that he ran for with a pitch, bunts.
// Changes nothing. Lives as long as one match_run.
#pragma once

#include <array>
#include <set>
#include <string>

#include "scripts/match/demo_match.h"

// May be added up, and handed from process to process.
struct TrickTally {
    int throws_over = 0, thrown_at = 0, picked_off = 0;   // thrown at: runners, each once
    std::array<int, 5> safe{}, out{};                     // by the base to which the user ran with a pitch
    int turned_back = 0;                                  // and was back in time
    int bunts = 0, bunted_fouls = 0;                      // balls that met his bat
    int plates = 0, on_base = 0;                          // of the user; by a hit, a walk or a ball that hit him
    TrickTally& operator+=(const TrickTally& other);
};
std::string table(const TrickTally& tally);

class TrickWatch {
public:
    explicit TrickWatch(DemoMatch& match);
    ~TrickWatch();
    TrickWatch(const TrickWatch&) = delete;
    TrickWatch& operator=(const TrickWatch&) = delete;

    void after_step();
    bool ran() const;                                     // the user, with a pitch, and it is decided
    TrickTally finish();

private:
    void _logged(const RulesEvent& event);
    void _follow_runner();

    DemoMatch& _match;
    engine::Connection _log = 0, _contact = 0;
    TrickTally _tally;
    std::set<int> _thrown_at;                             // runners
    bool _throws_over = false, _bunted = false;           // in this play
    struct Run {                                          // with the pitch under way
        int runner = -1, from = 0;
        bool gone = false;
    } _run;
};
