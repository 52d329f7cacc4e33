/*
 * Works out where fielders go during play: who covers a base, who relays, who backs up and who
 * holds his place. Planner hands out duties greedily; whoever gets one is marked busy and drops
 * out of the later steps, so the order in plan() is the order of importance. The primary fielder,
 * the holder, the receiver and those listed as people are busy from the start. person_covers()
 * decides whether a person already looks after a base, and measures him against the free fielders
 * with a second Planner that is not asked to plan.
 */
#include "scripts/defence/support_plan.h"

#include <algorithm>
#include <vector>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/defence/cover_places.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/referee/slots.h"

using engine::DVec3;

namespace support_plan {
namespace {

using Task = SupportPlan::Task;
using namespace slots;

const DVec3& bag(int base) { return BAGS[size_t(base)]; }

// From a point on, away from where the line comes from.
DVec3 beyond(const DVec3& from, const DVec3& point, double distance, const DVec3& otherwise) {
    // Up to 0.1 m the line has no usable direction, so the given unit vector is used. From (0, 0,
    // 0) past (0, 0, -10) by 4 gives (0, 0, -14).
    const DVec3 line = flat(point - from);
    const double length = glm::length(line);
    return flat(point) + (length > 0.1 ? line / length : otherwise) * distance;
}

// Runners come to a bag, and somebody covers it: who has nothing to do there stays on the side of the mound.
DVec3 beside_bags(const DVec3& point) {
    constexpr double BESIDE = 2.5;  // m
    for (int base = 1; base <= 3; ++base) {
        if (flat_distance(point, bag(base)) < BESIDE) return bag(base) + glm::normalize(RUBBER - bag(base)) * BESIDE;
    }
    return point;
}

// Indexed by slot: two slots belong to second base, and 0 stands for no base.
int own_base(int slot) {
    constexpr std::array<int, COUNT> BASES = {0, HOME, 1, 2, 3, 2, 0, 0, 0};
    return BASES[size_t(slot)];
}

class Planner {
public:
    explicit Planner(const SupportScene& where) : _scene(where) {
        for (const int slot : {_scene.primary, _scene.holder, _scene.receiving}) {
            if (slot >= 0) _busy[size_t(slot)] = true;
        }
        for (const SupportScene::Person& person : _scene.people) _busy[size_t(person.slot)] = true;
    }

    // Assumes they start from a standstill. With nobody free the answer is infinity, so a person's
    // arrival is then early enough.
    double soonest_at(int base) const {  // of those who are free
        double soonest = INFINITY;
        for (int slot = 0; slot < COUNT; ++slot) {
            if (!_free(slot)) continue;
            soonest = std::min(soonest, defense_assignments::arrival_time(_at(slot), DVec3(0.0), bag(base)));
        }
        return soonest;
    }

    // Works once per Planner, since _busy and _plan are not reset. The catcher and pitcher come
    // before the general loop, which then skips the bases they took.
    SupportPlan plan() {
        _note_covered();
        _order_bases();
        _send_catcher();
        _send_pitcher();
        for (const int base : _order) {
            if (_open(base)) _cover(base);
        }
        _send_relay();
        _send_backup();
        for (int slot = 0; slot < COUNT; ++slot) {
            if (_free(slot)) _send(slot, Task::hold, READY_PLACES[size_t(slot)]);
        }
        return _plan;
    }

private:
    const DVec3& _at(int slot) const { return _scene.positions[size_t(slot)]; }
    bool _free(int slot) const { return !_busy[size_t(slot)]; }
    bool _open(int base) const { return _plan.covers[size_t(base)] < 0; }
    bool _wanted(int base) const { return std::ranges::find(_order, base) != _order.end() && _open(base); }
    // A player who moves himself here: nobody can count on what he does next.
    bool _own_master(int slot) const {
        return std::ranges::any_of(_scene.people, [&](const SupportScene::Person& person) {
            return person.moves_here && person.slot == slot;
        });
    }
    bool _computer(int slot) const { return slot >= 0 && !_own_master(slot); }
    // Distance matters for persons who move here; for a computer's fielder the answer is false
    // however far he is. An untrusted person counts as strayed even on his base.
    bool _strayed(int slot, double distance) const {
        return std::ranges::any_of(_scene.people, [&](const SupportScene::Person& person) {
            const bool far = flat_distance(_at(slot), bag(own_base(slot))) > distance;
            return person.moves_here && person.slot == slot && (far || !person.trusted);
        });
    }

    void _send(int slot, Task task, const DVec3& goal) {
        _busy[size_t(slot)] = true;
        _plan.duties[size_t(slot)] = {task, goal};
    }
    void _send_to_cover(int slot, int base) {
        // He steps up to the plate for a throw. Until then it is the runner's, who comes over it at full speed.
        const bool steps_back = base == HOME && _scene.throw_base != HOME;
        const DVec3 away = steps_back ? DVec3(-0.4, 0, 0.4) : DVec3(0.0);
        _send(slot, Task::cover, cover_places::PLACES[size_t(base)].feet + away);
        _plan.covers[size_t(base)] = slot;
    }
    bool _had(int slot, Task task) const { return _scene.before && _scene.before->duties[size_t(slot)].task == task; }
    // Of the free ones from one slot to another, for a task; infielders are preferred by so many metres.
    int _nearest(const DVec3& point, Task task, int first, int last, double infield_lead = 0.0) const {
        // Whoever had the task in the plan before counts as 3 m nearer, so two men at like
        // distances do not swap with each new plan: at 12 m he counts as 9, and a rival must be
        // nearer than that. With a lead of 18 an outfielder at 10 m counts as 28 and loses to an
        // infielder at 25.
        constexpr double MUCH_NEARER = 3;  // m
        int nearest = -1;
        double least = INFINITY;
        for (int slot = first; slot <= last; ++slot) {
            const double distance = flat_distance(_at(slot), point) + (outfield(slot) ? infield_lead : 0.0) -
                                    (_had(slot, task) ? MUCH_NEARER : 0.0);
            if (_free(slot) && distance < least) {
                least = distance;
                nearest = slot;
            }
        }
        return nearest;
    }

    void _note_covered() {
        if (_scene.receiving >= 0 && _scene.throw_base > 0) {
            _plan.covers[size_t(_scene.throw_base)] = _scene.receiving;
        }
        for (const SupportScene::Person& person : _scene.people) {
            for (int base = 1; base <= HOME; ++base) {
                // A person who moves himself here is considered for threatened bases, the others
                // for each base still open. The receiver was entered before them and keeps his
                // base.
                const bool asked = !person.moves_here || std::ranges::count(_scene.threatened, base) > 0;
                if (asked && _open(base) && person_covers(base, person, _scene)) {
                    _plan.covers[size_t(base)] = person.slot;
                }
            }
        }
    }

    void _order_bases() {
        _order.assign(_scene.threatened.begin(), _scene.threatened.end());
        // A base already listed keeps its place; a new one goes to the front. Threatened {2}, a
        // throw to 3 and an absent catcher give HOME, 3, 2.
        const auto first = [&](int base) {
            if (std::ranges::find(_order, base) == _order.end()) _order.insert(_order.begin(), base);
        };
        if (_scene.throw_base > 0) first(_scene.throw_base);
        _catcher_away = !_scene.pitch_in_flight && (_scene.primary == CATCHER || _strayed(CATCHER, 3.0));
        if (_catcher_away) first(HOME);
    }

    void _send_catcher() {
        if (!_free(CATCHER)) return;
        if (_wanted(HOME)) _send_to_cover(CATCHER, HOME);
        else _send(CATCHER, Task::hold, READY_PLACES[CATCHER]);
    }

    void _send_pitcher() {
        if (!_free(PITCHER)) return;
        const bool first_left = _scene.primary == FIRST || (_computer(_scene.holder) && _scene.holder == FIRST) ||
                                _strayed(FIRST, 3.5);
        if (first_left && _wanted(1)) return _send_to_cover(PITCHER, 1);
        if (_catcher_away && _open(HOME)) return _send_to_cover(PITCHER, HOME);
        if (_computer(_scene.receiving) && _scene.throw_base == HOME) {
            return _send(PITCHER, Task::backup, beyond(_scene.throw_origin, bag(HOME), 4.5, {0.0, 0.0, 1.0}));
        }
        _send(PITCHER, Task::hold, READY_PLACES[PITCHER]);
    }

    void _cover(int base) {
        const int preferred = keeper(base, _scene.primary);
        // The keeper goes if he is free. Otherwise the nearest man does, without the pitcher, who
        // has his duty by now.
        const int slot = _free(preferred) ? preferred : _nearest(bag(base), Task::cover, CATCHER, RIGHT, 18.0);
        if (slot >= 0) _send_to_cover(slot, base);
    }

    void _send_relay() {
        const bool held = _computer(_scene.holder);
        const DVec3 origin = held ? _at(_scene.holder) : _scene.ball;
        const bool far_out = outfield(_scene.primary) || (held && outfield(_scene.holder));
        // Two limits keep the relay from flickering: with the ball 25 m from second base no new
        // relay is begun, but one in the previous plan is renewed.
        const double near = _scene.before && _scene.before->relay >= 0 ? 22.0 : 28.0;  // who is on his way goes on
        if (!far_out || flat_distance(origin, bag(2)) <= near) return;
        const DVec3 destination = bag(_scene.throw_base >= 2 ? _scene.throw_base : 2);
        const double distance = flat_distance(origin, destination);
        const double from_base = baserunning_read::relay_place(distance);
        // The place lies from_base metres from the destination on the line to the origin: 30 of 75
        // m scales the line by 0.4.
        const DVec3 goal = beside_bags(destination + flat(origin - destination) * (from_base / distance));
        _plan.relay = _nearest(goal, Task::relay, FIRST, SHORT);
        if (_plan.relay >= 0) _send(_plan.relay, Task::relay, goal);
    }

    void _send_backup() {
        // Nobody is wanted behind a man who has the ball, only behind the base to which he will throw it.
        const bool held = _scene.holder >= 0, thrown_next = !_scene.threatened.empty() && _scene.throw_base > 0;
        if (_plan.duties[PITCHER].task == Task::backup || _scene.pitch_in_flight || _scene.loose_pitch ||
            (held && !thrown_next)) return;
        const int slot = _nearest(_backup_place(), Task::backup, CATCHER, RIGHT);
        if (slot >= 0) _send(slot, Task::backup, _backup_place());
    }

    DVec3 _backup_place() const {
        if (_scene.throw_base > 0 && (_computer(_scene.receiving) || _scene.holder >= 0)) {
            const DVec3& from = _scene.holder >= 0 ? _at(_scene.holder) : _scene.throw_origin;
            return beyond(from, bag(_scene.throw_base), 4.0, {0.0, 0.0, 1.0});
        }
        const DVec3 speed = flat(_scene.velocity);
        // 0.2 is a squared speed, about 0.45 m/s. A ball at x = 10 rolling at 3 m/s along x is
        // backed up at x = 14.5; a slower one is backed up on the line out from the plate.
        const bool moves = glm::dot(speed, speed) >= 0.2;
        return beyond(moves ? _scene.ball - speed : bag(HOME), _scene.ball, 4.5, {0.0, 0.0, -1.0});
    }

    const SupportScene& _scene;
    SupportPlan _plan;
    std::array<bool, COUNT> _busy{};
    std::vector<int> _order;  // of the bases to be covered
    bool _catcher_away = false;
};

}  // namespace

int keeper(int base, int busy) {
    const std::array<int, 5> keepers = {-1, FIRST, busy == SECOND ? SHORT : SECOND, THIRD, CATCHER};
    return keepers[size_t(base)];
}

SupportPlan plan(const SupportScene& scene) { return Planner(scene).plan(); }

bool person_covers(int base, const SupportScene::Person& person, const SupportScene& scene) {
    if (person.on_base[size_t(base)]) return true;
    if (!person.moves_here || !person.trusted || own_base(person.slot) != base) return false;
    const DVec3& position = scene.positions[size_t(person.slot)];
    const double distance = flat_distance(position, bag(base));
    // Speed towards the bag in m/s, negative when he moves away; the guard avoids a division by
    // zero on the bag itself.
    const double along = distance < 0.01 ? 0.0 : glm::dot(person.velocity, flat(bag(base) - position)) / distance;
    if (along < -0.75 && glm::length(flat(person.velocity)) > 1.1) return false;  // he runs away
    if (distance > 3.5 && along < 0.75) return false;                             // he does not come
    const double arrival = defense_assignments::arrival_time(position, person.velocity, bag(base));
    // He may be up to 0.12 s later than the best free fielder: 1.00 s against 0.90 s still counts,
    // 1.05 s does not.
    return arrival <= Planner(scene).soonest_at(base) + 0.12;
}

}  // namespace support_plan
