// The scripted player while his team bats: he picks his pitches, runs by what he sees of the defence, and walks home.
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"

using namespace engine;
using Pressed = PlayerHands::Button;

namespace {

constexpr double BUNTS = 0.03, GUESSES = 0.3, STEALS = 0.06;  // of the pitches
constexpr double STEAL_AT = 0.65;                          // s of the windup
constexpr double RUN = 8;                                  // m/s
constexpr double SURE = 0.5;                               // s that he wants to be there before the ball
constexpr float BRAKES = 2.5f;                             // m before the bag where he stays
constexpr float LOOKS_AHEAD = 2.5f;                        // m
constexpr float ON_HIS_WAY = 2;                            // m
constexpr float SLIDES_FROM = 4.2f, DIVES_HOME_FROM = 5.8f, PAST_FIRST = 2.5f;  // m
constexpr Vec2 TO_THE_PLATE{0.65f, 0.8f};                  // of a sliding runner's hand

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }

}  // namespace

// While the pitch is awaited he makes his choices once; after the launch he reads the pitch once
// and fixes the moment of his swing, and later frames only compare the clock with it.
void ScriptedPlayer::_bat(double dt) {
    Batting& rig = _match.stage.batting;
    doing = "at bat";
    _look_at({0, 1.5f, -18}, dt);
    if (_match.phase == MatchPhase::ready) {
        if (_at_bat.awaited) return;
        _at_bat = {.awaited = true};
        if (rig.swing_strength != _skill.strength) _hands->choose_strength(_skill.strength);
        if (_random.uniform() < GUESSES)
            _hands->guess(int(_random.integer(0, pitch_physics::KINDS - 1)));
        if (_random.uniform() < BUNTS || _tricks.bunts()) _hands->press(Pressed::bunt);
        return;
    }
    _at_bat.awaited = false;
    if (!rig.pitch.launched || !rig.can_swing()) return;
    if (!_at_bat.read) {
        _at_bat.read = true;
        const double eye = _skill.eye;
        const DVec3 seen = rig.pitch.expected + DVec3{_random.normal(0, eye), _random.normal(0, eye), 0};
        const bool swings = pitch_physics::strike(seen, 0) || _random.uniform() < _skill.chases;
        // The bat needs this long from the load to the contact. If it is 0.15 s and the ball
        // arrives at 1.10, he starts at 0.95, give or take his timing error; INFINITY means that
        // he lets it go.
        const double lead = (BattingSwing::CONTACT - BattingSwing::LOAD) / rig.stroke.nominal_rate();
        _at_bat.swing_at = swings ? rig.pitch.arrival_clock - lead + _random.normal(0, _skill.timing_error) : INFINITY;
    }
    // Half a frame ahead picks the frame nearest to the moment instead of the first one after it.
    if (rig.clock + dt / 2 >= _at_bat.swing_at) _hands->press(Pressed::swing);
}

void ScriptedPlayer::_run(double dt) {
    if (_match.home_duel->active()) return _run_home(dt);
    if (_match.mode == UserMode::dugout) {
        doing = "walking to the dugout";
        const Vec3 way_in = _match.runner->dugout_navigation_target();
        _look_at(way_in + Vec3(0, 1.5f, 0), dt);
        return _walk_to(way_in);
    }
    const RunnerRecord* self = _match.rules.runner(_match.runners->human_runner_id);
    const bool called_home = _match.awards->routes.contains(_match.runners->human_runner_id);
    if (!self || !(self->running() || called_home)) return _walk_to(_place_now());
    const int goal = _base_to_run_to(*self);
    doing = goal > self->base ? "running on" : "on his base";
    // The batter aims 2.5 m past first on a live ball, so the braking in `_walk_to` does not slow
    // him before the bag.
    const bool runs_through = goal == 1 && self->base == 0 && _match.phase == MatchPhase::live;
    const Vec3 target = bag(goal) + (runs_through ? glm::normalize(bag(1)) * PAST_FIRST : Vec3(0.0f));
    const bool stays = goal == self->base && _match.runners->on_bag(self->id, goal);
    const float left = flat_distance(_place_now(), bag(goal));
    // On the bag he watches the ball, farther off than 2.5 m he faces his goal; in between the
    // view is left alone, as the near bag would swing it about.
    if (stays) _look_at(_match.active_ball->world_position() + Vec3(0, 0.5f, 0), dt);
    else if (left > LOOKS_AHEAD) _look_at(target + Vec3(0, 0.3f, 0), dt);
    _walk_to(target, 0.15, goal == HOME ? 0.5f : BRAKES);
    if (_match.phase != MatchPhase::live) return;

    MatchControls& controls = *_match.controls;
    if (controls.can_bat_flip() && _match.phase_age > 2 * _skill.reaction) _hands->press(Pressed::flip_bat);
    const FieldPlay& defence = _match.field->play;
    const bool contested = defence.throwing && defence.throw_base == goal;
    const float slides_from = goal == HOME ? DIVES_HOME_FROM : SLIDES_FROM;
    // Only for a throw to the same base, and never at first: into second he slides from 4.2 down
    // to 2 m before the bag, into home from 5.8 m.
    if (goal > 1 && goal > self->base && left < slides_from && left > 2 && contested) _hands->press(Pressed::slide);
    if (self->on_base) _hands->let_go(Pressed::slide);
    if (controls.can_home_control()) _hands->reach_home(TO_THE_PLATE);
    if (self->on_base && goal == self->base && controls.can_hold_base()) _hands->press(Pressed::hold_base);
}

// Where he wants to be; his own base when he is content.
int ScriptedPlayer::_base_to_run_to(const RunnerRecord& self) {
    // The tests stand in order of rank and the first that applies decides, so moving one changes
    // how he runs.
    if (_match.phase == MatchPhase::award) {
        const auto route = _match.awards->routes.find(self.id);
        return route == _match.awards->routes.end() ? std::max(1, self.base) : route->second.front();
    }
    if (_habits.stubborn()) return std::min(self.base + 1, HOME);
    // Back one base at a time: with base 3 behind him and base 1 to touch again, he heads for 2
    // first.
    if (self.retouch_required) return std::max(self.tagup_base, self.base - 1);
    if (const auto base = _tricks.runs_to(self)) return *base;
    if (_match.phase == MatchPhase::pitch) {
        const double pitch = _match.pitch.started_at;
        // One draw for each pitch, known by its start time; drawn every frame, a chance of 0.06
        // would soon come true.
        if (_at_bat.pitch != pitch) _at_bat = {.pitch = pitch, .steals = _random.uniform() < STEALS};
        // `bases` counts from 0, so the index of his own base is the entry of the next one.
        const bool free = self.base < 3 && _match.rules.bases[size_t(self.base)] < 0;
        return _at_bat.steals && free && _match.stage.batting.clock > STEAL_AT ? self.base + 1 : self.base;
    }
    if (_match.age < _intent.acts_at) return std::max(1, self.base);
    if (self.base == 0) return 1;
    const bool in_the_air = _match.batted() && !_match.play.ground_touched && !_match.play.fly_caught;
    // Stands before the force: with fewer than two outs a caught fly would leave him off his base.
    if (in_the_air && _match.rules.outs < 2) return self.base;
    if (self.force_target > 0) return self.force_target;
    const int next = self.base + 1;
    // A runner on the next base blocks it unless he himself is heading beyond it; home is never
    // blocked.
    const auto taken = [&](const auto& entry) {
        const RunnerRecord& other = entry.second;
        return entry.first != self.id && other.running() && next < HOME && other.base == next &&
               _match.runners->heading_for(entry.first) <= next;
    };
    if (std::ranges::any_of(_match.rules.runners, taken)) return self.base;
    const auto at = _match.runners->where(self.id);
    const double run = baserunning_read::runner_eta(DVec3(at->position), at->speed, BAGS[size_t(next)], RUN);
    // Once on his way he turns only for a ball that is there long before him.
    const double margin = flat_distance(at->position, bag(self.base)) > ON_HIS_WAY ? -0.4 : SURE;
    // With 2.0 s to run he leaves the base only if the ball is due after 2.5 s; more than 2 m off
    // it, after 1.6 s will do, so he does not dither.
    return run + margin < _match.field->throws.arrival_time(next) ? next : self.base;
}
