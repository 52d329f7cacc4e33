/*
 * Keeps bodies on the field for the runners in the referee's rules. Bodies come from a pool and
 * are either resting and hidden, assigned to a runner's id, or trotting off. sync() compares the
 * assignments with the rules, takes back what is finished and fills what is missing; the user's
 * own runner is a separate object that replaces a pooled body. The queries at the end ask for the
 * user's runner first and then look among the assigned bodies, so men who are trotting off are not
 * found.
 */
#include "scripts/defence/match_runners.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"
#include "scripts/referee/runner_spacing.h"

using namespace engine;

MatchRunners::MatchRunners(MatchScene& scene) : Node3D("MatchRunners"), _scene(scene) {
    constexpr int AT_ONCE = 4;  // three on base and the batter: a frame in which a ball is hit has no time to make them
    for (int i = 0; i < AT_ONCE; ++i) _make_body();
}

// --- bodies for the referee's runners

void MatchRunners::sync() {
    // remove() erases from ai_runners, so the ids are gathered first and the map is not changed
    // while it is walked.
    std::vector<int> gone;
    for (const auto& [id, computer] : ai_runners) {
        const RunnerRecord* man = _scene.rules.runner(id);
        if (!man || man->out || man->scored) gone.push_back(id);
    }
    for (const int id : gone) remove(id);
    if (const RunnerRecord* man = _scene.rules.runner(human_runner_id); runner && (!man || man->out || man->scored)) {
        if (human_runner_id >= 0) runner->stop();
        human_runner_id = -1;
    }
    for (const auto& [id, man] : _scene.rules.runners) {
        if (!man.running() || man.base == 0) continue;
        if (runner && _scene.own_runner(man)) {
            if (human_runner_id == id) continue;
            stand_user(man);
        } else if (!ai_runners.contains(id)) {
            spawn(id, Vec3(BAGS[size_t(man.base)])).body->stand_on(man.base);
        }
    }
}

void MatchRunners::stand_user(const RunnerRecord& man) {
    // A pooled body with this id has to go first, or the man would stand there twice.
    remove(man.id);
    human_runner_id = man.id;
    RunnerStats his = stats;
    his.starting_base = man.base;
    runner->start(Vec3(BAGS[size_t(man.base)]), 0, his);
    runner->set_physics_steps(false);  // the match steps him
}

MatchRunners::Computer& MatchRunners::spawn(int id, const Vec3& at) {
    // A known runner keeps his body, base and place; the position passed in is then ignored.
    if (const auto known = ai_runners.find(id); known != ai_runners.end()) return known->second;
    if (_resting.empty()) _make_body();
    MatchRunner& body = *_resting.back();
    _resting.pop_back();
    const RunnerRecord* man = _scene.rules.runner(id);
    // During an award the base he started from counts, not his current one in the rules. Without a
    // record he begins at 0 and is dressed as an opponent.
    const int base = !man ? 0 : _scene.phase == MatchPhase::award ? man->start_base : man->base;
    body.begin(base, at);
    body.top_speed = 7.5 + _scene.rng.range(-0.35, 0.35);
    // Shifts the idle motion by id so that neighbours do not move in step: id 1 starts at 1.37 s,
    // id 6 at 8.22 - 8 = 0.22 s.
    body.loco.idle_time = std::fmod(id * 1.37, 8.0);
    const bool opponent = !man || man->team != MatchScene::TEAM;
    team_appearance::apply(&body, opponent);
    shirt_number::wear(&body, shirt_number::of(opponent, man ? man->slot : 0));
    physical_bases[id] = base;
    return ai_runners[id] = {&body, 0};
}

void MatchRunners::_make_body() {
    _resting.push_back(&make<MatchRunner>("MatchRunner"));
    _resting.back()->visible = false;
}

void MatchRunners::remove(int id) {
    const auto gone = ai_runners.find(id);
    if (gone == ai_runners.end()) return;
    gone->second.body->visible = false;
    _resting.push_back(gone->second.body);
    ai_runners.erase(gone);
    physical_bases.erase(id);
}

// Lets him trot off instead of vanishing, and moves him to a separate list that sync() does not
// touch. A hidden body goes straight back to the pool.
void MatchRunners::send_off(int id) {
    const auto gone = ai_runners.find(id);
    if (gone == ai_runners.end() || !gone->second.body->visible) return remove(id);
    const RunnerRecord* man = _scene.rules.runner(id);
    const Vec3 dugout = dugouts[size_t(man ? man->team : 1 - _scene.rules.half)];
    gone->second.body->leave(dugout);
    // His base is noted before the entry is erased below, because call_back() needs it to restore
    // him.
    _leaving.push_back({gone->second.body, dugout, id, physical_bases[id]});
    ai_runners.erase(gone);
    physical_bases.erase(id);
}

// Undoes send_off() while he is still on his way, with the same body and base but with goal 0.
// Once advance_leaving() has put the body away this does nothing.
void MatchRunners::call_back(int id) {
    const auto found = std::ranges::find(_leaving, id, &Leaving::id);
    if (found == _leaving.end()) return;
    ai_runners[id] = {found->body, 0};
    physical_bases[id] = found->base;
    _leaving.erase(found);
}

void MatchRunners::send_off_all() {
    while (!ai_runners.empty()) send_off(ai_runners.begin()->first);
}

// Another one trots off just before him.
bool MatchRunners::_follows(const Leaving& man) const {
    constexpr float ROOM = 1.2f;  // m
    // The man himself is in the list too, but his offset is zero, so the dot product is not above
    // 0. Of two in a file only the rear one yields: with the other 1 m ahead the product is
    // positive, while for the front man it is negative.
    return std::ranges::any_of(_leaving, [&](const Leaving& other) {
        const Vec3 way = other.body->world_position() - man.body->world_position();
        return glm::length(way) < ROOM && glm::dot(way, man.body->velocity()) > 0;
    });
}

void MatchRunners::advance_leaving(double dt) {
    constexpr double THERE = 2, BOXES = 1.5;  // m
    constexpr double FALLS_BACK = 2.5;        // m/s
    for (const Leaving& man : _leaving) {
        man.body->pace = _follows(man) ? FALLS_BACK : INFINITY;
        man.body->advance(dt);
        const Vec3 at = man.body->world_position();
        const bool next_bats = _scene.phase == MatchPhase::ready && glm::length(at) < BOXES;
        const bool in_the_way = _scene.phase == MatchPhase::pitch || next_bats;
        if (!in_the_way && glm::distance(at, man.dugout) > THERE) continue;
        man.body->visible = false;
        _resting.push_back(man.body);
    }
    // Hidden bodies are already in the pool; dropping them after the loop keeps the iteration
    // valid.
    std::erase_if(_leaving, [](const Leaving& man) { return !man.body->visible; });
}

void MatchRunners::clear() {
    while (!ai_runners.empty()) remove(ai_runners.begin()->first);
    for (const Leaving& man : _leaving) {
        man.body->visible = false;
        _resting.push_back(man.body);
    }
    _leaving.clear();
}

// --- where one is

const MatchRunner* MatchRunners::_computer(int id) const {
    const auto known = ai_runners.find(id);
    return known == ai_runners.end() ? nullptr : known->second.body;
}

std::optional<MatchRunners::Where> MatchRunners::where(int id) const {
    if (const FpRunner* human = _human(id)) {
        return Where{human->world_position(), human->velocity, human->speed, runner_spacing::HUMAN_TOP_SPEED};
    }
    const MatchRunner* body = _computer(id);
    if (!body) return {};
    return Where{body->world_position(), body->velocity(), body->speed, std::min(body->top_speed, body->pace)};
}

Vec3 MatchRunners::tag_point(int id, const Vec3& glove) const {
    if (const FpRunner* human = _human(id)) return human->tag_point(glove);
    const MatchRunner* body = _computer(id);
    return body ? body->tag_point(glove) : glove;
}

std::vector<home_contact::Sample> MatchRunners::body(int id) const {
    if (const FpRunner* human = _human(id)) return home_contact::body(*human->skeleton, human->bones);
    const MatchRunner* body = _computer(id);
    return body ? home_contact::body(*body->skeleton, body->bones) : std::vector<home_contact::Sample>();
}

bool MatchRunners::on_bag(int id, int base) const {
    if (const FpRunner* human = _human(id)) return human->active_base == base;
    const MatchRunner* body = _computer(id);
    return body && body->on_bag(base);
}

int MatchRunners::heading_for(int id) const {
    if (const FpRunner* human = _human(id)) {
        return runner_spacing::human_goal(DVec3(human->world_position()), DVec3(human->velocity));
    }
    const auto known = ai_runners.find(id);
    return known == ai_runners.end() ? 0 : known->second.goal;
}

// Gives -1 when no exposed runner has a body: a missing one counts as infinitely far, which is not
// less than the initial infinity.
int MatchRunners::nearest_exposed(const Vec3& point) const {
    int nearest = -1;
    double least = INFINITY;
    for (const auto& [id, man] : _scene.rules.runners) {
        if (!_scene.facts.exposed(id)) continue;
        const auto at = where(id);
        if (const double distance = at ? glm::distance(at->position, point) : INFINITY; distance < least) {
            nearest = id;
            least = distance;
        }
    }
    return nearest;
}
