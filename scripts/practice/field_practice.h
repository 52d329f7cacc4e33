// The field drills: at short or in centre field the player asks for a ball, catches it, throws it to a base, and reads
// in one line what went wrong. Endless, or ten balls for points, whose best run is kept on the device. Plays with the
// coach, ball and first baseman of free roam. Made by the stadium root.
#pragma once

#include <string>
#include <vector>

#include "scripts/fielding/fungo.h"
#include "scripts/fielding/missed_ball.h"
#include "scripts/practice/drill_choice.h"
#include "scripts/practice/skill_practice.h"

class ControlPreferences;
class DemoProfile;

class FieldPractice : public SkillPractice {
public:
    FieldPractice(Player& walker, Fungo& fungo, const DemoProfile& profile, const ControlPreferences& preferences);
    DrillChoice choice;                                  // for the next enter()

    enum class Phase : uint8_t { prepare, countdown, feed, receive, throwing, complete } phase = Phase::prepare;
    bool relayed() const { return choice.kind == DrillKind::relay; }  // sent in by an outfielder, not by the coach
    const char* target_name() const;                     // of the base to throw to
    std::optional<engine::Vec3> sent_from() const;       // where the next ball comes from, until it flies; world

    struct Run {                                         // begun anew with each start
        int limit = 0;                                   // balls; 0: endless
        int balls = 0, caught = 0, delivered = 0, streak = 0;
        double clock = 0;                                // s that balls were played
        std::vector<double> transfers;                   // s from each catch to its release
        int points() const { return 40 * caught + 60 * delivered; }
        double transfer() const;                         // s, of all
    } run;
    std::string note() const;                            // what to do, or what was wrong with the last ball
    std::string feedback() const { return _feedback_left > 0 ? _feedback : ""; }  // only that

    // --- what the player asks for. Each does nothing when it does not apply
    bool press();                                        // for a ball; a catch; to load a throw, as it comes
    void release();
    void cancel();                                       // what is held; nothing is thrown
    bool throws() const { return _fungo.can_throw() || _fungo.charging; }
    void dive(bool feet_first);
    bool can_change_target() const;
    void next_target();
    bool can_skip() const { return phase == Phase::feed || phase == Phase::receive || phase == Phase::throwing; }
    void skip_ball();
    void again();                                        // the ten balls once more

    // They see the coach's plays.
    std::optional<UmpireDirector::Practice> seen_by_umpires() const override { return {}; }

protected:
    void open() override;
    void close() override;
    void advance(double dt) override;
    void freeze(bool on) override;

private:
    void _begin();                                       // a run
    void _next_ball();
    const char* _next_kind() const;                      // as the coach names it
    void _feed();
    void _send_in(double dt);
    void _watch();
    void _judged(const std::string& outcome);
    void _thrown();
    std::string _throw_told(bool delivered) const;
    void _tell(std::string text, double seconds);
    void _place_receiver();
    void _finish();
    bool _keep_best() const;                             // false: it could not be saved
    bool _is_best() const;
    std::string _section() const;                        // of the file of the best runs

    struct Ball {                                        // begun anew with each
        double age = 0;                                  // s since it was asked for or fed
        MissedBall missed;
        double caught_at = 0;                            // s of the run's clock
        bool let_go = false, judged = false;             // the throw
        double power = 0, aim_error = 0;                 // 0..1; 1 is the edge of what still goes to the base
        bool sent = false;                               // out of the feeder's hand
    } _ball;
    Player& _walker;
    Fungo& _fungo;
    const DemoProfile& _profile;
    FirstBaseman* _feeder = nullptr;
    int _target = 0;
    bool _pressed = false;                               // the button is held
    std::string _status, _feedback;
    double _feedback_left = 0, _feeder_clock = 0;        // s
};
