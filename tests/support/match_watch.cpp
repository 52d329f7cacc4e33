#include "support/match_watch.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/player.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pace.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/runner_role.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double FASTEST = 18;          // m/s that anybody can move: 0.3 m in a sixtieth
constexpr double HARDEST = 60;          // m/s of a ball
constexpr double INTO_A_GLOVE = 1.5;    // m that it may change its place beside, from hand to glove or off a bat
constexpr double LONGEST_PHASE = 90;    // s,
constexpr double LONGEST_TURN = 600;    // s where the pitch is the user's: he may even stroll about
constexpr double LONGEST_STILL = 8;     // s that a runner may stand on his way, or everybody around a loose ball
constexpr double LONGEST_STANDING = 15; // s that nothing at all may happen
constexpr double MOVES = 0.5;           // m/s: more than one who waits shifts about
constexpr double SLOW = 0.1;            // m/s: he stands
constexpr int RUNNERS = 100;            // added to a runner's id
constexpr double LINER = 10, FLY = 25;  // degrees from which a hit is one
constexpr double PAUSE = 5;             // s: what is shorter belongs to what he does

const char* const HITS[] = {"", "grounder", "liner", "fly"};

}  // namespace

MatchWatch::MatchWatch(DemoMatch& match, const match_run::Order& order) 
    : _match(match), _order(order), _people(match, [this](const std::string& what) { _fault(what); }) {
    _log = match.rules.recorded.connect([this](const RulesEvent& event) { _logged(event); });
    _contact = match.stage.batting.ball_struck.connect([this](const Batting::Struck& hit) {
        ++report.tally.contacts;
        ++report.tally.launches[size_t(std::lround(hit.launch_angle) + 90)];
    });
    _end = match.match_finished.connect([this](const MatchSummary& summary) {
        report.summary = summary;
        if (summary.runs != _own_runs) _fault(format("summary: the user ran home %d times", _own_runs));
    });
    report.fingerprint = 2166136261u;
}

MatchWatch::~MatchWatch() {
    _match.rules.recorded.disconnect(_log);
    _match.match_finished.disconnect(_end);
    _match.stage.batting.ball_struck.disconnect(_contact);
}

void MatchWatch::_fault(const std::string& what) {
    const std::string kind = what.substr(0, what.find(':'));
    ++report.tally.faults;
    if (++_said[kind] > 3) return;
    const std::string line = format("seed %lld at %.2f: ", static_cast<long long>(_order.seed), _match.age) + what;
    report.faults.push_back(line);
    if (_order.told) _order.told("!! " + line);
}

// --- what the referee logs

void MatchWatch::_logged(const RulesEvent& event) {
    const auto mix = [&](int64_t value) { report.fingerprint = (report.fingerprint ^ uint32_t(value)) * 16777619u; };
    for (const int64_t value : {int64_t(event.event), int64_t(event.runner), int64_t(event.base),
                                int64_t(std::llround(event.time * 1e6))}) {
        mix(value);
    }
    _follow_runners(event);
    match_run::Tally& tally = report.tally;
    const auto note = [&](const std::string& text) { _play.text += text; };
    switch (event.event) {
        case Ruling::run:
            ++_runs[size_t(event.half)];
            _own_runs += _match.own_runner(*_match.rules.runner(event.runner));
            note(" run");
            break;
        case Ruling::out: {
            if (!event.out.fourth_out_appeal) ++_outs;
            if (event.out.reason == OutReason::strikeout) ++tally.strikeouts;
            else ++tally.outs;
            const bool stealing =
                _match.play.origin == PlayFacts::Origin::pitch && _match.pitch.steals.contains(event.runner);
            tally.caught_stealing += stealing && event.out.reason == OutReason::tag;
            note(format(" OUT(%s%s)", std::string(out_reason_name(event.out.reason)).c_str(),
                        event.base > 0 ? format(" at %d", event.base).c_str() : ""));
            break;
        }
        case Ruling::foul:
            ++tally.fouls;
            _play.foul = true;
            _outs = _match.rules.outs;  // an infield fly was none
            note(" foul");
            break;
        case Ruling::dropped_third: ++tally.strikeouts; break;
        case Ruling::walk:
        case Ruling::hit_by_pitch:
            ++(event.event == Ruling::walk ? tally.walks : tally.hit_batters);
            _own_walks += _match.human_batting();
            break;
        case Ruling::home_run:
            ++tally.home_runs[size_t(event.half)];
            note(" HOME RUN");
            break;
        case Ruling::base_award:
            ++tally.dead_balls;
            note(format(" dead ball, %d bases", event.count));
            break;
        case Ruling::half_inning:
            if (_outs != 3) _fault(format("outs: a half-inning ended with %d", _outs));
            _outs = 0;
            break;
        default: break;
    }
}

void MatchWatch::_follow_runners(const RulesEvent& event) {
    const bool touches = event.event == Ruling::base_touch || event.event == Ruling::home_touch;
    if (_match.phase != MatchPhase::live || (!touches && event.event != Ruling::out)) return;
    if (touches) _play.reached[event.runner] = std::max(_play.reached[event.runner], event.base);
    const bool forced = event.event == Ruling::out && event.out.reason == OutReason::force && event.base == 2;
    _play.forced |= forced && slots::outfield(_play.first_holder);
    _play.advanced |= touches && !_match.pitch.steals.contains(event.runner);
}

// --- the play under way

void MatchWatch::after_step(double dt) {
    ++report.tally.steps;
    report.tally.seconds += dt;
    const bool live = _match.phase == MatchPhase::live, was_live = _phase == MatchPhase::live;
    if (live && !was_live) _begin_play();
    if (live) _follow_play();
    if (was_live && !live) _end_play();
    if (_match.phase != _phase && _match.phase != MatchPhase::live) _check_score();
    if (_match.plate.batter != std::exchange(_batter, _match.plate.batter)) ++report.tally.batters;
    if (_match.user_position >= 0) _follow_user(dt);
    _check_places(dt);
    _check_progress(dt);
    _check_standing(dt);
    _check_eye();
    _people.advance(dt);
    _phase = _match.phase;
    _phase_age = _match.phase_age;
}

// How long he waits as he feels it: then time flies.
void MatchWatch::_follow_user(double dt) {
    if (_has_to_do()) {
        if (_waits >= PAUSE) ++report.tally.waits[std::min(size_t(_waits), report.tally.waits.size() - 1)];
        _waits = 0;
    } else if (_waits >= 0) {
        _waits += dt / _match.pace->speed();
    }
}

bool MatchWatch::_has_to_do() const {
    const FieldPlay& defence = _match.field->play;
    const int self = _match.user_position;
    const bool live = _match.phase == MatchPhase::live;
    switch (_match.mode) {
        case UserMode::batting:  // he makes up his mind
        case UserMode::pitching:
        case UserMode::catching: return _match.phase == MatchPhase::ready || _match.phase == MatchPhase::pitch || live;
        case UserMode::running: return live;
        case UserMode::fielding:
            return live && (defence.possession == self || defence.is_for(self));
        default: return false;
    }
}

void MatchWatch::_begin_play() {
    _play = {.began = _match.age, .outs = _match.play.outs_before};
    _sense.begin();
    ++report.tally.plays;
    std::string on = "---";
    for (const auto& [id, man] : _match.rules.runners_at_start()) {
        if (man.base < 1 || man.base > 3) continue;
        on[size_t(man.base) - 1] = char('0' + man.base);
        _play.began_on[id] = man.base;
        _play.for_two |= man.base == 1 && _play.outs < 2;
    }
    _play.text =
        format("%d%s %d out %s ", _match.rules.inning, _match.rules.half == 0 ? "t" : "b", _play.outs, on.c_str());
    if (!_match.batted()) {
        const bool pitch = _match.play.origin == PlayFacts::Origin::pitch;
        _play.passed = pitch && _match.field->play.possession < 0;
        _play.text += _play.passed ? "passed ball" : pitch ? "pitch" : "pick-off";
        return;
    }
    const double angle = _match.play.launch_angle;
    _play.hit = angle < LINER ? Hit::grounder : angle < FLY ? Hit::liner : Hit::fly;
    const DVec3 v = _match.active_ball->velocity();
    _play.text += format("%s %.0f km/h %.0f up %.0f right", HITS[size_t(_play.hit)], glm::length(v) * 3.6, angle,
                         glm::degrees(std::atan2(v.x, -v.z)));
}

void MatchWatch::_follow_play() {
    _sense.step();
    const FieldPlay& defence = _match.field->play;
    if (defence.throwing && !_play.thrown) {
        ++report.tally.throws;
        _play.text += format(" >%s", defence.throw_base > 0 ? std::to_string(defence.throw_base).c_str() : "");
    }
    if (!defence.throwing && _play.thrown && defence.possession < 0) {
        ++report.tally.wild_throws;
        _play.text += " (missed)";
        if (_order.told) _order.told(format("?? %.1f: a throw that nobody caught", _match.age));
    }
    _play.thrown = defence.throwing;
    if (defence.possession != _play.holder && defence.possession >= 0) {
        const std::string_view name = MatchScene::POSITIONS[size_t(defence.possession)];
        const Vec3 at = _match.active_ball->world_position();
        _play.text += format(" %s@%.1f", std::string(name).c_str(), _match.age - _play.began);
        if (_play.first_holder < 0) _play.first_holder = defence.possession;
        if (_play.holder < 0 && defence.throw_count == 0) _play.text += format("(%.0f,%.0f)", at.x, at.z);
    }
    _play.holder = defence.possession;
}

void MatchWatch::_end_play() {
    match_run::Tally& tally = report.tally;
    const int outs = _match.phase == MatchPhase::between || _match.phase == MatchPhase::finished
                         ? (_outs == 0 && _play.outs > 0 ? 3 : _outs) - _play.outs : _outs - _play.outs;
    const bool caught = _match.play.fly_caught;
    if (!_play.foul) {
        if (_play.hit != Hit::none) ++tally.in_play[size_t(std::lround(_match.play.launch_angle) + 90)];
        tally.grounders += _play.hit == Hit::grounder && !caught;
        tally.grounder_outs += _play.hit == Hit::grounder && !caught && outs > 0;
        tally.liners += _play.hit == Hit::liner;
        tally.liners_caught += _play.hit == Hit::liner && caught;
        tally.flies += _play.hit == Hit::fly;
        tally.flies_caught += _play.hit == Hit::fly && caught;
    }
    tally.double_plays += outs >= 2;
    const bool for_two = _play.for_two && _play.hit == Hit::grounder && !_play.foul && !caught;
    tally.grounders_for_two += for_two;
    tally.turned_two += for_two && outs >= 2;
    tally.forced_on_hits += _play.forced && !caught;
    const bool hit = _match.pitcher_book->hits.contains(_match.plate.batter);
    _sense.end(_play.reached[_match.plate.batter], hit);
    for (const auto& [id, base] : _play.began_on) {
        if (!hit || base > 2 || _play.reached[_match.plate.batter] != 1) continue;
        ++tally.singles[size_t(base)];
        tally.two_bases[size_t(base)] += _play.reached[id] >= base + 2;
    }
    tally.passed += _play.passed;
    tally.passed_advances += _play.passed && _play.advanced;
    const bool cut = _match.play.result == PlayResult::time_called;
    tally.cut_long += cut && _phase_age > 21.9;
    tally.cut_idle += cut && _phase_age <= 21.9;
    if (!_order.told) return;
    _order.told(format("%7.1f  ", _play.began) + _play.text + format("  [%.1f s] %s", _match.age - _play.began,
                                                                      _match.message.c_str()));
}

// --- what must never be

void MatchWatch::_check_score() {
    const MatchRules& rules = _match.rules;
    for (size_t team : {0, 1}) {
        int line = 0;
        for (const int runs : rules.line_score[team]) line += runs;
        if (rules.score[team] != line || rules.score[team] != _runs[team]) {
            _fault(format("score: %d, by inning %d, in the log %d", rules.score[team], line, _runs[team]));
        }
    }
    if (_match.phase != MatchPhase::pitch) return;
    for (int base = 1; base <= 3; ++base) {
        const int id = rules.bases[size_t(base) - 1];
        if (id < 0) continue;
        const std::optional<MatchRunners::Where> man = _match.runners->where(id);
        const double off = man ? flat_distance(man->position, BAGS[size_t(base)]) : 0;
        if (!man) _fault(format("bases: nobody stands on %d for runner %d", base, id));
        else if (off > 6) _fault(format("bases: runner %d is %.1f m from his base %d", id, off, base));
    }
    for (const auto& [id, computer] : _match.runners->ai_runners) {
        if (!rules.runner(id)) _fault(format("bases: a body runs for nobody, %d", id));
    }
}

void MatchWatch::_check_places(double dt) {
    // Everybody is put in his place for a new plate.
    if (_match.phase == MatchPhase::ready && _phase != MatchPhase::ready) _places.clear();
    for (const MatchFielder* fielder : _match.field->actors) {
        if (fielder->visible) _check_place(fielder->slot, "fielder", fielder->world_position(), dt);
        else _places.erase(fielder->slot);
    }
    for (const auto& [id, computer] : _match.runners->ai_runners) {
        _check_place(RUNNERS + id, "runner", computer.body->world_position(), dt);
    }
    std::erase_if(_places, [&](const auto& entry) {
        return entry.first >= RUNNERS && !_match.runners->ai_runners.contains(entry.first - RUNNERS);
    });
    const Vec3 ball = _match.active_ball->world_position();
    if (!std::isfinite(ball.x + ball.y + ball.z)) _fault("place: the ball is nowhere");
}

void MatchWatch::_check_place(int who, const char* what, const Vec3& at, double dt) {
    const int name = who >= RUNNERS ? who - RUNNERS : who;
    if (!std::isfinite(at.x + at.y + at.z)) _fault(format("place: %s %d is nowhere", what, name));
    const auto [before, is_new] = _places.try_emplace(who, at);
    const double moved = glm::length(at - before->second);
    if (!is_new && moved > FASTEST * dt) {
        _fault(format("leap of a %s: %d went %.2f m in a step, from %.1f,%.1f to %.1f,%.1f", what, name, moved,
                      before->second.x, before->second.z, at.x, at.z));
    }
    // One who is on his way must get somewhere, unless the user stays on that base.
    const auto runner = who >= RUNNERS ? _match.runners->ai_runners.find(name) : _match.runners->ai_runners.end();
    const bool on_his_way = runner != _match.runners->ai_runners.end() && runner->second.goal > 0 &&
                            !_match.runners->on_bag(_match.runners->human_runner_id, runner->second.goal);
    double& still = _still[who];
    still = on_his_way && _match.phase == MatchPhase::live && moved < SLOW * dt ? still + dt : 0;
    if (still > LONGEST_STILL && still - dt <= LONGEST_STILL) {
        _fault(format("standstill: runner %d on his way to %d", name, runner->second.goal));
    }
    before->second = at;
}

void MatchWatch::_check_progress(double dt) {
    const FieldPlay& defence = _match.field->play;
    const bool loose = _match.phase == MatchPhase::live && defence.possession < 0 && !defence.throwing;
    const bool anybody = std::ranges::any_of(_match.field->actors, [](const MatchFielder* fielder) {
        return fielder->speed() > SLOW;
    });
    _loose = loose && !anybody ? _loose + dt : 0;
    if (_loose > LONGEST_STILL && _loose - dt <= LONGEST_STILL)
        _fault("standstill: a ball lies there, and nobody goes");
    const bool battery = _match.is_user_defender(slots::PITCHER) || _match.is_user_defender(slots::CATCHER);
    if (_match.phase_age > (battery && _match.phase == MatchPhase::ready ? LONGEST_TURN : LONGEST_PHASE)) {
        _fault(format("endless: phase %d, %s", int(_match.phase), _play.text.c_str()));
        stuck = true;
    }
    if (_match.age > _order.longest) {
        _fault("endless: the match");
        stuck = true;
    }
}

// Whatever a person does or leaves: only on the rubber and for a sign may he take his time.
void MatchWatch::_check_standing(double dt) {
    const Vec3 ball = std::exchange(_ball, _match.active_ball->world_position()) - _ball;
    const bool his_turn = _match.phase == MatchPhase::ready && (_match.mode == UserMode::pitching ||
                                                                _match.mode == UserMode::catching);
    const auto runs = [](const auto& entry) { return glm::length(entry.second.body->velocity()) > MOVES; };
    const auto fields = [](const MatchFielder* fielder) { return fielder->speed() > MOVES; };
    const double leap = glm::length(ball);
    if (_match.phase == MatchPhase::live && _phase == MatchPhase::live && leap > HARDEST * dt + INTO_A_GLOVE)
        _fault(format("leap of the ball: %.1f m in a step, %s", leap, _play.text.c_str()));
    const bool moves = leap > MOVES * dt || _match.runners->runner->speed > MOVES ||
                       std::ranges::any_of(_match.runners->ai_runners, runs) ||
                       std::ranges::any_of(_match.field->actors, fields);
    _standing = moves || his_turn || _match.phase == MatchPhase::finished ? 0 : _standing + dt;
    if (_standing > LONGEST_STANDING && _standing - dt <= LONGEST_STANDING) {
        _fault(format("standstill: phase %d, user %d, %s", int(_match.phase), int(_match.mode), _play.text.c_str()));
    }
}

void MatchWatch::_check_eye() {
    const UserRole* user = _match.role();
    if (!user || _match.mode == UserMode::bench || !user->camera()) return;
    const Vec3 eye = user->camera()->world_position();
    double nearest = INFINITY;
    const char* what = "";
    int who = 0;
    const auto look = [&](const ComputerBody& body, const char* kind, int name) {
        if (!body.visible || !body.skeleton || flat_distance(body.world_position(), eye) > 2) return;
        const Vec3 hips = body.skeleton->world_pose(body.bones.pelvis).origin;
        const Vec3 trunk = body.skeleton->world_pose(body.bones.head).origin - hips;
        const float share = clamp(glm::dot(eye - hips, trunk) / glm::dot(trunk, trunk), 0.0f, 1.0f);
        const double distance = glm::distance(eye, hips + share * trunk);
        if (distance >= nearest) return;
        nearest = distance;
        what = kind;
        who = name;
    };
    for (const MatchFielder* fielder : _match.field->actors) look(*fielder, "fielder", fielder->slot);
    for (const auto& [id, computer] : _match.runners->ai_runners) look(*computer.body, "runner", id);
    report.tally.nearest = std::min(report.tally.nearest, nearest);
    if (nearest < _in_eye.distance) {
        const bool lies = _match.mode == UserMode::running ? _match.runners->runner->sliding
                                                           : _match.stage.walker.is_diving();
        _in_eye = {nearest, format("%s %d came to %.2f m of the user's eye at %.2f, phase %d, user %d%s", what, who,
                                   nearest, _match.age, int(_match.phase), int(_match.mode), lies ? " lies" : "")};
    } else if (nearest >= IN_THE_EYE && !_in_eye.what.empty()) {
        _leaves_eye();
    }
}

void MatchWatch::_leaves_eye() {
    ++report.tally.in_the_eye;
    if (_order.told) _order.told(_in_eye.what);
    _in_eye = {};
}

void MatchWatch::finish() {
    match_run::Tally& tally = report.tally;
    if (!_in_eye.what.empty()) _leaves_eye();
    const MatchRules& rules = _match.rules;
    tally.matches = 1;
    tally.halves = rules.half_serial + 1;
    tally.pitches = _match.pitcher_book->pitch_count;
    for (size_t team : {0, 1}) {
        tally.runs[team] = rules.score[team];
        const PitcherState& against = _match.pitcher_book->states[1 - team];
        tally.hits[team] = int(against.hits_allowed);
        tally.steals += int(against.stolen_bases_allowed);
    }
    const UserTotals& user = _match.user;
    tally.user_bats = user.plate_appearances - _own_walks;
    tally.user_hits = user.hits;
    tally.user_hit_matches = user.hits > 0;
    tally.user_home_runs = user.home_runs;
    tally.user_wins = report.summary.outcome == "win";
    if (!stuck && !rules.finished) _fault("end: the match is over, the game is not");
    _match.leave();
}
