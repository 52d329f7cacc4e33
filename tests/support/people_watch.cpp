/*
 * Every tenth of a second advance() gathers the visible bodies inside the wall, gives each the
 * role that the match has for it, and compares them in pairs. A body without a role is a stranger,
 * and two bodies with one role are one person shown twice. Counts of looks in a row are carried
 * from one look to the next, so that a lasting fault is told once and a short touch is not told.
 */
#include "support/people_watch.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/batting_physics.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/characters/player.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/on_deck.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/umpire_director.h"

using namespace engine;

namespace {

constexpr double LOOKS_EVERY = 0.1;                 // s
constexpr int TOO_LONG = 6;                         // looks in a row: half a second lies between the first and the last
constexpr double IN_EACH_OTHER = 0.25;              // m between the middles of two trunks
constexpr float LYING = 0.3f;                       // m that a head is above the hips
constexpr float PLATE = 1.5f;                       // m around it, where a play may crowd them

bool is_drawn(const Node& node) {
    const auto* mesh = dynamic_cast<const MeshInstance*>(&node);
    return mesh && mesh->visible && mesh->mesh && (mesh->layers & (layers::world | layers::third_person));
}

// Below the node, but for worlds of their own.
void find_people(const Node& node, std::vector<const Skeleton*>& found) {
    // A hidden node hides all below it, so its whole branch is left out.
    if (!node.visible_self()) return;
    const auto* body = dynamic_cast<const Skeleton*>(&node);
    if (body && body->find_bone("Pelvis") >= 0) {
        // A skeleton may stay in the tree with no visible mesh; such a body is nobody. Only its
        // direct children are asked.
        if (std::ranges::any_of(body->children(), [](const auto& part) { return is_drawn(*part); }))
            found.push_back(body);
        // Nothing below a body is searched, so a skeleton that hangs on it is no second person.
        return;
    }
    for (const auto& child : node.children()) {
        const auto* view = dynamic_cast<const View*>(child.get());
        if (!view || !view->own_world) find_people(*child, found);
    }
}

}  // namespace

PeopleWatch::PeopleWatch(DemoMatch& match, std::function<void(const std::string&)> fault)
    : _match(match), _fault(std::move(fault)) {}

// Maps bodies to roles. Later lines overwrite earlier ones for the same skeleton, so their order
// decides who a shared body is. A role is compared as text: two bodies that get the same text
// count as one person twice.
PeopleWatch::Roles PeopleWatch::_roles() const {
    Roles roles;
    const auto fielder = [](int slot) { return std::string(MatchScene::POSITIONS[size_t(slot)]); };
    const auto runner = [](int id) { return format("runner %d", id); };
    const MatchStage& stage = _match.stage;
    for (const MatchFielder* man : _match.field->actors) roles[man->skeleton] = fielder(man->slot);
    roles[stage.batting.pitcher->skeleton] = fielder(slots::PITCHER);
    roles[stage.batting.catcher->skeleton] = fielder(slots::CATCHER);
    // The batter is named like a runner, so his body at the plate and a runner's body with the
    // same id are found as a pair if both are visible.
    roles[stage.batting.body->skeleton] = runner(_match.plate.batter);
    for (const auto& [id, man] : _match.runners->ai_runners) roles[man.body->skeleton] = runner(id);
    int left = 0;
    // Numbered, so that two men on their way off never share a role.
    for (const MatchRunners::Leaving& man : _match.runners->leaving())
        roles[man.body->skeleton] = format("on his way off %d", ++left);
    // The user's own body has a role only in the modes that use it; if it is visible in another,
    // it is a stranger.
    if (_match.mode == UserMode::fielding || _match.mode == UserMode::pitching)
        roles[stage.walker.avatar_skeleton()] = fielder(_match.user_position);
    if (stage.catching.active) roles[stage.catching.body->skeleton] = fielder(slots::CATCHER);
    if (_match.mode == UserMode::running || _match.mode == UserMode::dugout || _match.home_duel->active())
        roles[_match.runners->runner->skeleton] = runner(_match.runners->human_runner_id);
    if (const UmpireDirector* officials = stage.officials.get()) {
        for (const Umpire* umpire : {officials->plate, officials->base, officials->second, officials->third})
            roles[umpire->rig->skeleton.get()] = umpire->name;
    }
    return roles;
}

std::vector<PeopleWatch::Person> PeopleWatch::_on_field() const {
    View* const view = View::of(_match);
    std::vector<const Skeleton*> bodies;
    find_people(view ? view->world() : _match.tree()->root(), bodies);
    const Roles roles = _roles();
    std::vector<Person> people;
    for (const Skeleton* body : bodies) {
        const Vec3 hips = body->world_pose(body->find_bone("Pelvis")).origin;
        // The wall's distance depends on the direction, hence both coordinates. Whoever is beyond
        // it is not looked at.
        if (std::hypot(hips.x, hips.z) > ball_physics::wall_radius(hips.x, hips.z)) continue;
        const auto known = roles.find(body);
        const auto* runner = body->ancestor<MatchRunner>();
        const Vec3 head = body->world_pose(body->find_bone("Head")).origin;
        people.push_back({.body = body,
                          .role = known != roles.end() ? known->second : body->ancestor<OnDeck>() ? "on deck" : "",
                          .hips = hips,
                          .head = head,
                          .lies = head.y - hips.y < LYING || (runner && runner->lies())});
    }
    return people;
}

// m between two trunks.
double PeopleWatch::_apart(const Person& one, const Person& other) {
    // Takes the hips, the middle and the head of one trunk, finds the nearest point of the other's
    // line from hips to head, and keeps the least distance. It measures both ways, since an end of
    // one may be close to a spot of the other that is not among its three points.
    double least = INFINITY;
    const auto measure = [&](const Person& from, const Person& to) {
        for (const float up : {0.0f, 0.5f, 1.0f}) {
            const DVec3 at(lerp(from.hips, from.head, up));
            least = std::min(least, glm::distance(at, batting_physics::closest(at, DVec3(to.hips), DVec3(to.head)).p));
        }
    };
    measure(one, other);
    measure(other, one);
    return least;
}

bool PeopleWatch::_collide(const Person& one, const Person& other) const {
    // The cheap test comes first: with hips more than 1 m apart the trunks are not measured.
    if (flat_distance(one.hips, other.hips) > 1 || one.lies || other.lies) return false;
    const bool pitch = _match.phase == MatchPhase::ready || _match.phase == MatchPhase::pitch;
    // The plate is the origin of the field. During ready and pitch no crowd is expected there, so
    // the exception does not hold then.
    if (!pitch && glm::length(flat(one.hips)) < PLATE) return false;
    return _apart(one, other) < IN_EACH_OTHER;
}

void PeopleWatch::advance(double dt) {
    _since += dt;
    // Six steps of 1/60 s may add up to a hair less than 0.1; without the margin the look would
    // come a step late.
    if (_since < LOOKS_EVERY - 1e-6) return;
    _since = 0;
    const std::vector<Person> people = _on_field();
    std::map<Pair, int> together;
    const auto looks = [&](const Person& man, const Person& other) {
        const auto before = _together.find({man.body, other.body});
        // Counts on from the last look only. A pair that was not wrong then is missing in
        // _together and starts at 1 again.
        return together[{man.body, other.body}] = before == _together.end() ? 1 : before->second + 1;
    };
    const auto place = [](const Person& man) { return format(" at %.1f,%.1f", man.hips.x, man.hips.z); };
    for (const Person& man : people) {
        if (man.role.empty()) {
            const Node* owner = man.body;
            while (owner->parent() && owner->parent()->node3d() && owner->parent() != &_match) owner = owner->parent();
            // A stranger is paired with himself, and told at the first look of a row only.
            if (looks(man, man) == 1)
                _fault("stranger: the match knows nobody" + place(man) + ", below " + owner->name);
            continue;
        }
        for (const Person& other : people) {
            // Only those before him are compared, so each pair comes up once and nobody meets
            // himself.
            if (&other == &man) break;
            if (man.role == other.role) {
                if (looks(man, other) == 1)
                    _fault("twice on the field: " + man.role + place(man) + " and" + place(other));
            } else if (_collide(man, other) && looks(man, other) == TOO_LONG) {
                _fault("in each other: " + man.role + " and " + other.role + place(man));
            }
        }
    }
    // Pairs that were not wrong in this look drop out here, which ends their row.
    _together = std::move(together);
}
