// The referee of a match: the whole state of a game under the rules of baseball, and every consequence of the facts it
// is told. Owned by the match controller (and by the home-plate duel and the practice situations), who see the field
// and report facts with their time. It never looks at positions; a fact that does not apply changes nothing and says
// why.
//
// Team 0 is away and bats in the top half, team 1 home. Bases are 1 to 3; 0 is the batter at home, 4 home as a run.
// Times are seconds of the caller's match clock and are only compared.
#pragma once

#include <array>
#include <deque>
#include <limits>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/core/signal.h"
#include "scripts/referee/verdict.h"

// What an event was, and what a reported fact came to.
enum class Ruling {
    play_ball,
    batter,         // a new batter comes to the plate
    pickoff,
    ball,
    strike,
    foul,
    walk,
    hit_by_pitch,
    dropped_third,  // third strike not caught: the batter may run
    ball_in_play,
    base_left,
    retouch,        // of the base already held
    base_touch,
    home_touch,
    fly_out,
    infield_fly,
    out,
    home_run,
    base_award,
    run,            // counted, when the play ends
    walkoff,
    game_over,
    half_inning,
    // Answers only, never logged:
    strikeout,
    ignored,
    not_forced,
    protected_runner,
    no_appeal,
    unknown_pitch,
};
std::string_view ruling_name(Ruling ruling);
std::optional<Ruling> ruling_from(std::string_view name);

enum class OutReason {
    strikeout,
    fly,
    infield_fly,
    tag,
    force,
    batter_before_first,
    appeal_tagup,
    appeal_missed,
    out_of_baseline,
};
std::string_view out_reason_name(OutReason reason);
std::optional<OutReason> out_reason_from(std::string_view name);

enum class PitchCall { ball, strike, swing, hbp, unknown };
PitchCall pitch_call_from(std::string_view name);  // in any case

struct RunnerRecord {
    int id = -1;  // also his key
    int team = 0;
    int slot = 0;                 // 0..8 of the batting order
    int base = 0;                 // last base reached; 0 batter at home, 4 scored
    int start_base = 0;           // when the play began
    bool on_base = false;         // standing on it; never at home
    bool out = false;
    bool scored = false;
    bool retouch_required = false;  // left too early on a caught fly: back to tagup_base
    int force_target = 0;         // base he is forced to, 0 none
    std::vector<int> missed;      // bases passed without touching them
    bool first_touched = false;
    bool overrun_protected = false;  // may not be tagged while overrunning first
    double last_touch_time = -1.0;
    double departure_time = -1.0;
    int tagup_base = 0;
    double tagup_departure = std::numeric_limits<double>::infinity();    // when he left tagup_base in this play
    double tagup_last_touch = -std::numeric_limits<double>::infinity();
    bool live_runner = false;     // no longer a batter
    double score_time = std::numeric_limits<double>::infinity();

    bool running() const { return live_runner && !out && !scored; }
    bool operator==(const RunnerRecord&) const = default;
};
using RunnerMap = std::map<int, RunnerRecord>;

struct OutRecord {
    int runner = -1;
    OutReason reason = OutReason::tag;
    int base = 0;
    double time = 0.0;
    bool force = false;                // a force play
    bool batter_before_first = false;
    int number = 0;                    // outs after this one
    bool fourth_out_appeal = false;    // made when three were out already
    bool operator==(const OutRecord&) const = default;
};

struct RulesEvent {
    Ruling event = Ruling::play_ball;
    int inning = 1, half = 0, play = 0;
    // Each kind fills in those that it has.
    int runner = -1;
    int slot = -1;
    int base = 0;
    int count = 0;  // bases awarded
    int team = -1;
    double time = -1.0;
    OutRecord out{};  // of Ruling::out
    bool operator==(const RulesEvent&) const = default;
};

struct PendingRun {
    int runner = -1;
    double time = 0.0;
    bool operator==(const PendingRun&) const = default;
};

// The game as everyone may see it.
struct GameState {
    int regulation_innings = 3;
    int inning = 1;  // from 1
    int half = 0;    // 0 top, 1 bottom
    std::array<int, 2> score{};
    std::array<std::vector<int>, 2> line_score{std::vector<int>{0}, std::vector<int>{0}};  // runs by inning
    int outs = 0, balls = 0, strikes = 0;
    std::array<int, 2> batting_order{};    // slot due to bat, 0..8
    RunnerMap runners;                     // of this half-inning, by id
    std::array<int, 3> bases{-1, -1, -1};  // id of the runner who holds first, second, third; -1 empty
    int active_batter = -1;
    bool plate_complete = false;
    bool live = false;  // a play is under way
    bool finished = false;
    int winner = -1;    // -1 none yet, or a tie
    Ruling last_event = Ruling::play_ball;
    int completed_plates = 0;
    int half_serial = 0;  // half-innings begun after the first
    int play_serial = 0;
    bool operator==(const GameState&) const = default;
};

// What the scoreboard shows. A match partner's device takes it over: static_cast<GameState&>(rules) = snapshot.
struct RulesSnapshot : GameState {
    std::array<int, 2> projected_score{};  // with this play's runs as they would count now
};

// A pitch that touched the batter.
struct BodyPitchAnswer {
    Ruling event = Ruling::ignored;
    Verdict call = Verdict::none;
    bool award_first = false;
};

struct BodyPitch {
    bool swung = false;
    bool in_zone = false;
    int bounces = 0;
    bool attempt_to_avoid = true;
};

struct PlayEnd {
    bool half_changed = false;
    int runs_scored = 0;
    std::vector<int> scored_runner_ids;  // in the order of their runs
};

// Everything that a game is made of: copy it and the copy goes on alike. Fields with an underscore are the referee's
// own.
struct MatchState : GameState {
    std::deque<RulesEvent> events;  // the newest MatchRules::EVENT_LIMIT

    int _next_id = 1;
    std::vector<PendingRun> _pending_runs;  // touched home in this play
    std::vector<OutRecord> _play_outs;
    RunnerMap _play_start;               // every runner as the play began
    std::optional<OutRecord> _third_out;
    bool _fly_caught = false;
    bool _infield_fly = false;
    bool _home_run_award = false;
    bool _pitch_first_occupied = false;
    int _pitch_outs = 0;

    bool operator==(const MatchState&) const = default;
};

class MatchRules : public MatchState {
public:
    static constexpr int GUARANTEED_WINDOW = 2;
    static constexpr size_t EVENT_LIMIT = 2048;

    // Set by the owner after every reset, which leaves them alone.
    int guaranteed_team = -1;  // whose chosen slot bats early in every half-inning, -1 none
    int guaranteed_slot = -1;
    int max_innings = 0;       // a tie after it ends the game, 0 never

    // Told of every event as it is logged.
    engine::Signal<const RulesEvent&> recorded;

    MatchRules() { reset(); }
    void reset(int regulation = 3);

    // --- the course of a game
    int begin_plate();     // id of the batter; -1 when nobody can bat
    bool begin_pitch();
    void take_back_pitch();  // he never threw it: everybody has his base again
    bool begin_pickoff();
    PlayEnd end_play();

    // --- facts
    Ruling pitch(PitchCall call, bool caught, double time);
    BodyPitchAnswer resolve_body_pitch(const BodyPitch& contact, double time);
    int start_live_ball();  // the batter hit it: his id, -1 when he cannot
    bool leave_base(int id, double time);
    void set_overrun_protection(int id, bool is_protected);
    Ruling touch_base(int id, int base, double time);
    Ruling caught_fly(double time);
    bool declare_infield_fly(double time);  // of a fair fly that an infielder can catch with ordinary effort
    Ruling foul_ball(double time);     // not caught
    Ruling retire(int id, OutReason reason, int base, double time);
    Ruling home_run(double time);
    // Ball out of play: count bases for everyone, from his origin if given, else from his base at the pitch or now.
    Ruling award_bases(int count, double time, bool from_pitch = true, const std::map<int, int>& origins = {});

    // --- questions
    const RunnerRecord* runner(int id) const;  // nullptr for an unknown one
    const RunnerMap& runners_at_start() const { return _play_start; }  // of this play
    int runs_in_play() const { return int(_pending_runs.size()); }     // touched home; may still not count
    int force_target(int id) const;
    bool entitled_to_base(int id) const;
    bool forced_out() const;  // in this play: who reached first by it has no hit
    std::array<int, 2> projected_score() const;
    RulesSnapshot snapshot() const;

private:
    bool _closed() const { return finished || outs >= 3; }
    int _body_touch_play = -1;  // play whose pitch touched the batter

    RunnerRecord* _runner(int id);
    void _begin_play();
    void _forget_play();
    void _restore_play_start();
    void _update_forces();
    void _update_bases();
    bool _entitled(const RunnerRecord& runner) const;
    Ruling _apply_pitch(PitchCall call, bool caught, double time);
    void _award_first(Ruling kind, double time);
    std::vector<PendingRun> _legal_runs(const std::optional<OutRecord>& third_out) const;
    void _begin_half();
    void _finish(int who, Ruling kind);
    void _log(RulesEvent event);
};
