#include "scripts/match/user_chances.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/fielding/fielding_opportunities.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pace.h"
#include "scripts/match/pitcher_book.h"

using namespace engine;

namespace {

// s that he watches before a hit is for him, by chance: more with all that is left out between. Who is spared waits
// longer, most of all one who learns.
constexpr double SOONEST = 3, LATEST = 9, SPARED = 26, SPARED_LEARNER = 40;
constexpr int MOST_MISSED = 2;  // balls in a half-inning: the next ones are for others
constexpr int BAD_DAY = 3;      // balls missed in a row

// How a ball comes to him.
struct Way {
    double aside;              // rad from him, at most
    double fastest, airborne;  // to an infielder: m/s of a grounder; share of those that are none
    double depth, hang;        // to an outfielder, at least: share of his distance from home; s
};
constexpr Way EASY{0.12, 32, 0, 0.88, 4};     // so high that another can still come for it
constexpr Way ANY{0.22, 40, 0.2, 0.62, 1.7};  // hard ones, to either side, singles in front of him

// One for that fielder, if it flew forwards at all. An infielder gets a grounder as it was hit, if it was one.
DVec3 sent_to(const DVec3& fielder, const Way& way, const DVec3& point, const DVec3& velocity, Random& random) {
    constexpr double FORWARDS = 1.7, LINE = 0.76, INFIELD = 50;  // rad from centre field; m from home
    constexpr double LINER = 30, HIGHEST = 4.8, DOWN = -0.04;    // m/s over the ground, s, rad
    const double speed = glm::length(velocity), far = std::hypot(fielder.x, fielder.z);
    if (std::abs(std::atan2(velocity.x, -velocity.z)) > FORWARDS) return velocity;
    const double aside = (random.range(-way.aside, way.aside) + random.range(-way.aside, way.aside)) / 2;
    const double aim = std::atan2(fielder.x, -fielder.z) + aside, foul = std::max(0.0, std::abs(aim) - LINE);
    const double spray = aim - std::copysign(2 * foul, aim);  // as far on the other side of the line
    const DVec3 there(std::sin(spray), 0, -std::cos(spray));
    if (far > INFIELD) {
        const double hang = random.range(way.hang, HIGHEST);
        const double depth = far * random.range(way.depth, 1.06);
        return ball_physics::solve_launch(point, there * std::min(depth, LINER * hang), hang);
    }
    if (random.uniform() < way.airborne) {
        const bool high = random.uniform() < 0.5;
        const double time = high ? random.range(3.2, HIGHEST) : far / random.range(26, LINER);
        const double height = random.range(0.3, 2.2);
        return ball_physics::solve_launch(point, there * far + DVec3(0, height, 0), time);
    }
    const double rise = std::asin(velocity.y / std::max(speed, 1e-6));
    const double down = rise < DOWN ? rise : random.range(-0.3, DOWN);
    const double pace = speed < way.fastest ? speed : way.fastest * random.range(0.75, 1);
    return pace * (there * std::cos(down) + DVec3(0, std::sin(down), 0));
}

}  // namespace

void UserChances::advance(double dt) {
    const FieldPlay& defence = _match.field->play;
    const int slot = _match.user_position;
    if (slot < 0) return;
    const bool for_him = _match.phase == MatchPhase::live && (defence.possession == slot || defence.is_for(slot));
    if (for_him && !std::exchange(_play.had, true)) _half.had += _play.sent;
    _play.held |= for_him && defence.possession == slot;
    if (_match.mode == UserMode::batting || _match.mode == UserMode::running || for_him) _idle = 0;
    else _idle += _match.pace->waits() || _match.mode != UserMode::fielding ? dt / Bench::FAST_STEPS : dt;
    if (_match.phase != MatchPhase::ready) return;
    if (_play.on) _judge_play();
    _match.half.spares_user = _spares();
}

void UserChances::_judge_play() {
    const Play play = std::exchange(_play, {});
    const bool foul = _match.plate.batter == play.batter, out = _match.rules.outs > play.outs;
    if (!(play.had || play.sent) || foul) return;
    const bool cost = _match.rules.score[1 - MatchScene::TEAM] > play.score;
    const bool missed = !out && (_match.learns() || cost || !play.held);  // who stops a single has done his part
    _missed_in_a_row = out && play.held ? 0 : _missed_in_a_row + missed;
    if (_half.serial != _match.half.serial) return;
    _half.missed += missed;
    _half.costly += cost;
}

// Who has just missed one gets the next where it brings no runner home, on a bad day where a miss costs least.
bool UserChances::_spares() const {
    if (_half.serial == _match.half.serial && _half.missed >= MOST_MISSED) return true;
    const bool runners = std::ranges::any_of(_match.rules.bases, [](int runner) { return runner >= 0; });
    return (_missed_in_a_row > 0 && runners) || (_missed_in_a_row >= BAD_DAY && _match.rules.outs < 2);
}

int UserChances::_need() const {
    if (_half.had > 0) return _half.had == 1 ? 1 : 0;
    return _match.rules.outs == 2 ? 3 : 2;
}

// Who stands beside the user and nearest to where the ball goes.
int UserChances::_neighbour(const DVec3& velocity) const {
    const auto bearing = [](double x, double z) { return std::atan2(x, -z); };
    const bool outfield = slots::outfield(_match.user_position);
    int nearest = -1;
    double least = INFINITY;
    for (int slot = outfield ? slots::LEFT : slots::FIRST; slot <= (outfield ? slots::RIGHT : slots::SHORT); ++slot) {
        const Vec3 at = _match.field->position(slot);
        const double off = std::abs(bearing(at.x, at.z) - bearing(velocity.x, velocity.z));
        if (slot != _match.user_position && off < least) nearest = slot, least = off;
    }
    return nearest;
}

// The same pitch to the same batter always steers alike, whatever else draws numbers.
DVec3 UserChances::steer(const DVec3& point, const DVec3& velocity) {
    using fielding_opportunities::launch_velocity, fielding_opportunities::toward;
    const int slot = _match.user_position;
    const bool user_fields = slot >= slots::FIRST && _match.is_user_defender(slot);
    if (!user_fields || !_match.ordinary() || _match.phase != MatchPhase::pitch) return velocity;
    if (_half.serial != _match.half.serial) _half = {.serial = _match.half.serial};
    const std::string occasion = format("%lld:%d:%d", static_cast<long long>(_match.rng.state()),
                                        _match.pitcher_book->release_serial, _match.plate.batter);
    Random random(text_hash(occasion.c_str()));
    _play = {.on = true, .batter = _match.plate.batter, .outs = _match.rules.outs,
             .score = _match.rules.score[1 - MatchScene::TEAM]};
    const bool spared = _match.half.spares_user;
    const double spare = _match.learns() ? SPARED_LEARNER : SPARED;
    const bool waited = _idle > (spared ? spare : random.range(SOONEST, LATEST)) && _half.costly < MOST_MISSED;
    const DVec3 user(_match.field->position(slot));
    if (spared && !waited) {
        const bool struggles = _match.learns() || _half.missed >= MOST_MISSED || _missed_in_a_row >= MOST_MISSED;
        if (!struggles && !toward(point, velocity, user)) return velocity;
        return sent_to(DVec3(_match.field->position(_neighbour(velocity))), EASY, point, velocity, random);
    }
    const bool due = waited || (_match.learns() && _without_him > _half.missed);
    const Way& way = _match.learns() || _missed_in_a_row > 0 ? EASY : ANY;
    const DVec3 steered = due ? sent_to(user, way, point, velocity, random)
                              : launch_velocity(point, velocity, user, MatchScene::POSITIONS[size_t(slot)],
                                                _match.difficulty, random, _need());
    _play.sent = steered != velocity || toward(point, velocity, user);
    _without_him = _play.sent ? 0 : _without_him + 1;
    return steered;
}
