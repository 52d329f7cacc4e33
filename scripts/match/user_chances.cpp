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

// s that he watches before a hit is for him, by chance: more with all that is left out between.
constexpr double SOONEST = 3, LATEST = 11, SPARED = 40;
constexpr int MOST_MISSED = 2;  // balls in a half-inning: the next ones are for others
constexpr int BAD_DAY = 3;      // balls missed in a row

// Of a ball to an outfielder, at least.
struct Flight {
    double depth, hang;                          // share of his distance from home; s
};
constexpr Flight EASY{0.88, 4.4}, ANY{0.8, 2.4};  // so high that another can still come for it; liners, too

// One for that fielder, if it flew forwards at all: to an infielder a grounder that is not too hard.
DVec3 sent_to(const DVec3& fielder, const Flight& least, const DVec3& point, const DVec3& velocity, Random& random) {
    constexpr double FORWARDS = 1.7, LINE = 0.72, ASIDE = 0.1;  // rad from centre field; from him
    constexpr double INFIELD = 50, HARD = 32, DOWN = -0.08;     // m from home, m/s, rad
    const double speed = glm::length(velocity), far = std::hypot(fielder.x, fielder.z);
    if (std::abs(std::atan2(velocity.x, -velocity.z)) > FORWARDS) return velocity;
    const double aim = std::atan2(fielder.x, -fielder.z) + random.range(-ASIDE, ASIDE), spray = clamp(aim, -LINE, LINE);
    const DVec3 way(std::sin(spray), 0, -std::cos(spray));
    if (far > INFIELD) {
        const double depth = far * random.range(least.depth, 1.06);
        return ball_physics::solve_launch(point, way * depth, random.range(least.hang, 5.6));
    }
    const double rise = std::min(std::asin(velocity.y / std::max(speed, 1e-6)), DOWN);
    return std::min(speed, HARD) * (way * std::cos(rise) + DVec3(0, std::sin(rise), 0));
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
    _missed_in_a_row = out && play.held ? 0 : _missed_in_a_row + !out;
    if (_half.serial != _match.half.serial) return;
    _half.missed += !out;
    _half.costly += _match.rules.score[1 - MatchScene::TEAM] > play.score;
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
    const bool waited = _idle > (spared ? SPARED : random.range(SOONEST, LATEST)) && _half.costly < MOST_MISSED;
    const DVec3 user(_match.field->position(slot));
    if (spared && !waited) {
        const bool struggles = _match.learns() || _half.missed >= MOST_MISSED || _missed_in_a_row >= MOST_MISSED;
        if (!struggles && !toward(point, velocity, user)) return velocity;
        return sent_to(DVec3(_match.field->position(_neighbour(velocity))), EASY, point, velocity, random);
    }
    const bool due = waited || (_match.learns() && _without_him > _half.missed);
    const Flight& flight = _match.learns() || _missed_in_a_row > 0 ? EASY : ANY;
    const DVec3 steered = due ? sent_to(user, flight, point, velocity, random)
                              : launch_velocity(point, velocity, user, MatchScene::POSITIONS[size_t(slot)],
                                                _match.difficulty, random, _need());
    _play.sent = steered != velocity || toward(point, velocity, user);
    _without_him = _play.sent ? 0 : _without_him + 1;
    return steered;
}
