// Looks at one play after the other for what people who know baseball shake their heads at, counts it, and names it
// with the instant. Also tells how many bases a hit was good for. Changes nothing.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>

#include "scripts/defence/support_plan.h"
#include "support/match_run.h"

class DemoMatch;

class PlayWatch {
public:
    using Told = std::function<void(const std::string& what)>;
    PlayWatch(DemoMatch& match, match_run::Tally& tally, Told told)
        : _match(match), _tally(tally), _told(std::move(told)) {}

    void begin() { _play = {}; }
    void step();                                          // of a live ball
    void end(int batter_reached, bool hit);               // the base that he touched last

private:
    struct Play {
        int throws = 0, holder = -1;
        int good_for = 4;                                 // bases of the batter; the rest he owes to a throw elsewhere
        std::array<SupportPlan::Task, slots::COUNT> tasks{};
        std::array<double, slots::COUNT> since{};         // instants at which they got them, and had a reason to
        std::array<int, slots::COUNT> hasty{};            // so often one got another task at once
    };
    void _thrown();
    void _odd(int& count, const std::string& what);

    DemoMatch& _match;
    match_run::Tally& _tally;
    Told _told;
    Play _play;
};
