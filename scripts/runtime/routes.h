// The ways between lobby, match and free roam. One of them has the field at a time: going somewhere first ends what is
// there. Owned by the stadium root, whose parts it leads; no mode knows of another.
#pragma once

#include <optional>
#include <string_view>

#include "engine/core/task.h"
#include "scripts/lobby/destinations.h"
#include "scripts/profile/match_ledger.h"
#include "scripts/runtime/kept_roam.h"

class SkillPractice;
class Stadium;
class TrainingPause;

class Routes {
public:
    explicit Routes(Stadium& stadium) : _stadium(stadium) {}

    void go(const Destination& to);
    void from_lobby(const Destination& to);          // a first match leads through the drill course
    void empty_field();                              // for a body that is none of the modes'
    void home();                                     // to the lobby, from anywhere
    void match_finished(MatchSummary summary);       // into the player's records, then the results page
    bool show_left_result();                         // of a match that not all of them have yet; false: none
    void practise(destination::SkillPractice::Kind kind);  // out of free roam, which goes on afterwards
    void leave_practice();                           // to free roam, if he came from there; else to the training page

    // The device's back button: the first that is open or has the field answers it, and nobody else. It pauses play and
    // never goes on with it: a thumb strokes it by accident, and is not at the controls then.
    void back();
    void escape();                                   // a computer's key: the same, and it goes on from a pause
    engine::Handle<TrainingPause> training_pause;

private:
    void _clear_field();                             // nothing is played, and the user's fielder is gone
    void _hand_over_fielder();                       // to whoever plays next
    void _open_free_roam();
    void _close_free_roam();                         // if it has the field
    void _start(const destination::Match& match);
    void _start(const destination::SeasonMatch& match);
    void _start(const destination::SavedMatch&);
    void _start(const destination::Situation& situation);
    void _start(const destination::FreeRoam& roam);
    void _start(const destination::SkillPractice& practice);
    void _start(const destination::FieldDrill& drill);
    void _start(const destination::DrillCourse&);
    void _start(const destination::BatteryCoop&);
    void _pause(SkillPractice& practice);
    bool _go_on();                                   // false: nothing is paused
    MatchLedger _ledger() const;
    engine::Task<void> _show_results(MatchSummary summary);
    void _ask_to_quit();
    Stadium& _stadium;
    std::optional<KeptRoam> _left_roam;              // for a practice
};
