#include "scripts/match/player_tricks.h"

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"

using namespace engine;

namespace {

constexpr int MOST_THROWS = 4;                            // before a pitch
constexpr double LEANS = 0.15, LONGEST_WAIT = 6;          // m/s from his bag, s
constexpr double DANCES = 7;                              // m from his bag, until the ball is thrown

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }

}  // namespace

int PlayerTricks::_farthest_off() const {
    int farthest = 0;
    float most = 0.5f;                                    // m: he has no lead yet
    for (int base = 1; base <= 3; ++base) {
        const int id = _match.rules.bases[size_t(base) - 1];
        const auto at = _match.runners->where(id);
        if (!at || !_match.controls->can_pickoff(base) || flat_distance(at->position, bag(base)) < most) continue;
        farthest = base;
        most = flat_distance(at->position, bag(base));
    }
    return farthest;
}

PlayerTricks::Throw PlayerTricks::throws_over(double since) {
    const int most = _kind == Kind::throw_by_turns ? 1 : MOST_THROWS, base = _farthest_off();
    if (!throws(_kind) || _thrown >= most || base == 0) {
        _thrown = 0;
        return {};
    }
    if (_kind == Kind::throw_at_lean && since < LONGEST_WAIT) {
        const auto at = _match.runners->where(_match.rules.bases[size_t(base) - 1]);
        const Vec3 off = normalized_or(flat(at->position - bag(base)), Vec3(0.0f));
        if (glm::dot(at->velocity, off) < LEANS) return {.waits = true};
    }
    ++_thrown;
    return {.base = base};
}

std::optional<int> PlayerTricks::runs_to(const RunnerRecord& self) {
    const bool runs = _kind == Kind::steal || _kind == Kind::feint || _kind == Kind::dance;
    const bool pitched = _match.phase == MatchPhase::pitch ||
                         (_match.phase == MatchPhase::live && _match.play.origin == PlayFacts::Origin::pitch);
    if (!runs || !pitched || self.base < 1 || self.base != self.start_base) return {};
    const int next = self.base + 1;
    const bool free = next == HOME || _match.rules.bases[size_t(next) - 1] < 0;
    if (!free || (_kind == Kind::steal && next == HOME)) return {};
    if (_kind == Kind::steal) return next;
    const FieldPlay& defence = _match.field->play;
    const bool live = _match.phase == MatchPhase::live;
    if (_kind == Kind::feint) return live && defence.possession >= 0 ? self.base : next;

    const Vec3 at = _match.runners->where(self.id)->position;
    if (!live) return flat_distance(at, bag(self.base)) < DANCES ? next : self.base;
    if (defence.throwing) return defence.throw_base == next ? self.base : next;
    if (defence.possession < 0) return next;
    const Vec3 ball = _match.field->position(defence.possession);
    return flat_distance(ball, bag(next)) > flat_distance(ball, bag(self.base)) ? next : self.base;
}
