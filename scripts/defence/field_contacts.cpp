#include "scripts/defence/field_contacts.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/batting_physics.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/base_contact.h"
#include "scripts/defence/match_field.h"

using engine::Vec3;

namespace {

constexpr double REACH = 1.6, TRIED = 1.25;  // m from his glove: he reaches for the runner; it counts as a try
constexpr double COMES = 6;                  // m: a person may wait for him
constexpr double TOUCH = 0.31;               // m between glove and body, away from home
constexpr double NEAR_HOME = 5.5;            // m: there the bodies themselves decide
constexpr double WAY_WIDTH = 0.9144;         // m to either side: three feet
constexpr double EPSILON = 0.000001;         // s

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }

}  // namespace

void FieldContacts::begin() {
    _ways.clear();
    _bodies.clear();
    _reported.clear();
}

void FieldContacts::begin_step() {
    _reported.clear();
    _bodies.clear();
    const bool pickoff = _field.scene.play.origin == PlayFacts::Origin::pickoff;
    for (const auto& [id, runner] : _field.scene.rules.runners) {
        const auto where = runner.running() ? _field.runners.where(id) : std::nullopt;
        if (!where || (!pickoff && glm::length(flat(where->position)) > NEAR_HOME)) continue;
        if (Body body = _field.runners.body(id); !body.empty()) _bodies[id] = std::move(body);
    }
}

// --- bases

std::vector<Vec3> FieldContacts::_soles(int slot) const {
    const HumanFielder* person = _field.person(slot);
    return person ? person->soles() : _field.actors[size_t(slot)]->sole_points();
}

int FieldContacts::base_of(int slot) const {
    const std::vector<Vec3> soles = _soles(slot);
    for (int base = 1; base <= HOME; ++base) {
        if (base_contact::current(soles, bag(base), base)) return base;
    }
    return 0;
}

double FieldContacts::_held_from(int slot) const {
    const double step_start = _field.scene.instant(0);
    const CatchRecord& caught = _field.play.last_catch;
    return caught.actor == slot ? std::max(caught.time, step_start) : step_start;
}

void FieldContacts::check_bases(int slot) {
    for (int base = 1; base <= HOME; ++base) check_base(slot, base);
}

// The first instant at which he had both the ball and a foot on the bag.
void FieldContacts::check_base(int slot, int base) {
    if (!_field.holds(slot)) return;
    const std::vector<Vec3>& before = _field.actors[size_t(slot)]->soles_before();
    const double held_from = _held_from(slot);
    double earliest = INFINITY;
    for (const auto& contact : base_contact::contacts(before, _soles(slot), bag(base), base)) {
        const double at = std::max(_field.scene.instant(contact.enter), held_from);
        if (at <= _field.scene.instant(contact.exit) + EPSILON) earliest = std::min(earliest, at);
    }
    if (earliest == INFINITY) return;
    _field.scene.facts.report({.kind = FieldFact::Kind::base_possession, .time = earliest, .base = base,
                               .fielder = slot, .held_since = _field.play.last_catch.time});
}

// --- tags

bool FieldContacts::try_tag(int slot, double dt) {
    const std::vector<int> exposed = _exposed(slot);  // a ruling may end the play and its runners
    MatchFielder& fielder = *_field.actors[size_t(slot)];
    const std::optional<Vec3> nearest = _nearest(slot, exposed, fielder.person ? COMES : REACH);
    if (fielder.person) fielder.person->lead_tag(nearest);
    else if (nearest) fielder.reach_tag(*nearest, dt, _bodies.contains(exposed.front()));
    else fielder.leave_tag(dt);
    return std::ranges::any_of(exposed, [&](int id) { return _tag(slot, id); });
}

std::optional<Vec3> FieldContacts::comes_to(int slot) const { return _nearest(slot, _exposed(slot), COMES); }

std::vector<int> FieldContacts::_exposed(int slot) const {
    std::vector<int> exposed;
    for (const auto& [id, runner] : _field.scene.rules.runners) {
        if (_field.scene.facts.exposed(id) && _field.runners.where(id)) exposed.push_back(id);
    }
    // From where his glove was: he has not reached out yet in this step.
    const Vec3 glove = _field.actors[size_t(slot)]->pocket_before();
    std::ranges::stable_sort(exposed, {},
                             [&](int id) { return glm::distance(glove, _field.runners.tag_point(id, glove)); });
    return exposed;
}

std::optional<Vec3> FieldContacts::_nearest(int slot, const std::vector<int>& exposed, double within) const {
    if (exposed.empty()) return {};
    const Vec3 glove = _field.actors[size_t(slot)]->pocket_before();
    const Vec3 nearest = _field.runners.tag_point(exposed.front(), glove);
    return glm::distance(glove, nearest) <= within ? std::optional(nearest) : std::nullopt;
}

bool FieldContacts::_tag(int slot, int id) {
    const Vec3 glove = _field.pocket(slot);
    if (glm::distance(glove, _field.runners.tag_point(id, glove)) <= TRIED && !_ways.contains(id)) {
        _ways[id] = {_field.runners.where(id)->position, _field.runners.heading_for(id)};
    }
    const auto body = _bodies.find(id);
    const bool exact = body != _bodies.end();
    const auto touched = _touched_at(slot, id, exact ? body->second : Body{});
    if (!touched) return false;
    const bool pickoff = _field.scene.play.origin == PlayFacts::Origin::pickoff;
    const int base = !exact ? 0 : pickoff ? _field.scene.rules.runner(id)->base : 4;
    return _report_out({.kind = FieldFact::Kind::out, .time = *touched, .runner = id, .base = base}, slot);
}

// Near home the glove's way is swept against the body's; elsewhere it is enough to be close.
std::optional<double> FieldContacts::_touched_at(int slot, int id, const Body& before) const {
    const Vec3 glove = _field.pocket(slot);
    const MatchScene& scene = _field.scene;
    if (before.empty()) {
        const bool close = glm::distance(glove, _field.runners.tag_point(id, glove)) <= TOUCH;
        return close ? std::optional(scene.age) : std::nullopt;
    }
    const double possessed = scene.step > 0 ? (_held_from(slot) - scene.instant(0)) / scene.step : 0.0;
    const double share = home_contact::tag_fraction(_field.actors[size_t(slot)]->pocket_before(), glove, before,
                                                    _field.runners.body(id), engine::clamp(possessed, 0.0, 1.0));
    return std::isfinite(share) ? std::optional(scene.instant(share)) : std::nullopt;
}

bool FieldContacts::_report_out(FieldFact fact, int slot) {
    const std::pair key(fact.runner, fact.base);
    if (std::ranges::count(_reported, key) > 0) return false;
    _reported.push_back(key);
    fact.fielder = slot;
    fact.held_since = _field.play.last_catch.time;
    _field.scene.facts.report(fact);
    return true;
}

void FieldContacts::check_ways() {
    const MatchRules& rules = _field.scene.rules;
    const int holder = _field.play.possession;
    std::erase_if(_ways, [&](const auto& entry) {
        const RunnerRecord* runner = rules.runner(entry.first);
        return holder < 0 || !runner || !runner->running() || rules.entitled_to_base(entry.first) ||
               !_field.runners.where(entry.first);
    });
    std::vector<int> left;
    for (auto& [id, way] : _ways) {
        const int base = _field.runners.heading_for(id);
        if (base != way.base) way = {_field.runners.where(id)->position, base};
        else if (_out_of_way(id, way)) left.push_back(id);
    }
    for (const int id : left) {
        const int base = _ways.extract(id).mapped().base;
        _report_out({.kind = FieldFact::Kind::out, .time = _field.scene.age, .runner = id, .base = base,
                     .reason = OutReason::out_of_baseline}, holder);
    }
}

bool FieldContacts::_out_of_way(int id, const Way& way) const {
    const Vec3 glove = _field.pocket(_field.play.possession), line = flat(bag(way.base) - way.origin);
    const float length = glm::length(line);
    if (length < 0.25f || glm::distance(glove, _field.runners.tag_point(id, glove)) > 3.5f) return false;
    const Vec3 off = _field.runners.where(id)->position - way.origin;
    return std::abs(off.x * line.z - off.z * line.x) / length > WAY_WIDTH;
}

// --- the wall

bool FieldContacts::try_wall_catch(const Vec3& ball_before, const Vec3& ball) {
    const MatchScene& scene = _field.scene;
    const FieldPlay& play = _field.play;
    const int slot = scene.user_position;
    HumanFielder* person = scene.is_user_defender(slot) ? _field.person(slot) : nullptr;
    if (!_field.active || !person || !person->fields() || !person->robs_wall() || play.possession >= 0 ||
        play.throwing || play.touched || scene.play.ground_touched) return false;
    const auto inside = [](const Vec3& point) {
        return glm::length(engine::Vec2(point.x, point.z)) < ball_physics::wall_radius(point.x, point.z);
    };
    if (ball.y < 2.65f || !batting_physics::fair(ball) || !inside(ball_before)) return false;
    const Vec3& glove_before = _field.actors[size_t(slot)]->pocket_before();
    const std::optional<double> share = person->catches(ball_before, ball, glove_before);
    if (!share) return false;
    const Vec3 at = engine::lerp(ball_before, ball, *share);
    if (!inside(at)) return false;
    BallState& state = scene.active_ball->state;
    state.p = at;
    state.out_of_play = false;
    scene.active_ball->set_position(at);
    _field.receive(slot, true, *share);
    return true;
}
