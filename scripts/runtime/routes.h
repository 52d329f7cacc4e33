// The ways between lobby, match and free roam. One of them has the field at a time: going somewhere first ends what is
// there. Owned by the stadium root, whose parts it leads; no mode knows of another.
#pragma once

#include <string_view>

#include "engine/ui/controls.h"
#include "scripts/lobby/destinations.h"
#include "scripts/referee/match_summary.h"

class Stadium;

class Routes {
public:
    explicit Routes(Stadium& stadium) : _stadium(stadium) {}

    void go(const Destination& to);
    void home();                                     // to the lobby, from anywhere
    void match_finished(MatchSummary summary);       // season and career, then the results page

    // The device's back button, and Escape: the first that is open or has the field answers it, and nobody else.
    void back();
    engine::Handle<engine::ConfirmDialog> quit_dialog;

private:
    void _clear_field();                             // nothing is played, and the user's fielder is gone
    void _hand_over_fielder();                       // to whoever plays next
    void _start(const destination::Match& match);
    void _start(const destination::SeasonMatch& match);
    void _start(const destination::SavedMatch&);
    void _start(const destination::Situation& situation);
    void _start(const destination::FreeRoam& roam);
    engine::Task<void> _show_results(MatchSummary summary);
    void _ask_to_quit();
    Stadium& _stadium;
};
