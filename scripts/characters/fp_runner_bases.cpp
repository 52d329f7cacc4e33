// When the runner is on a bag: the way of every point of his shoes (and hands, in a slide) against the bags, at each
// step.
#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/characters/home_contact.h"
#include "scripts/platform/haptics.h"

using namespace engine;

static constexpr double AT_HOME = 1.5;                              // m from the plate
static constexpr double STANDS_NEAR = base_contact::BAG_HALF + 0.38;  // m from the bag, of one who was on it
static constexpr double STANDS_SPEED = 2.6;                         // m/s, below which he has not left it
static constexpr double FELT_AGAIN = 0.3;                           // s
static constexpr double TRIES_FOR_SECOND = 0.3;                     // m past first

static double away_from(const Vec3& at, int base) {
    const Vec3 bag(BAGS[size_t(base)]);
    return glm::length(Vec2(at.x - bag.x, at.z - bag.z));
}

std::vector<Vec3> FpRunner::contact_points() const {
    if (!skeleton) return {};
    std::vector<Vec3> points = base_contact::points(*skeleton, sliding && !home_sliding ? _soles_and_hands : _soles);
    if (home_sliding) {
        const std::vector<Vec3> hands = home_contact::hands(*skeleton, bones);
        points.insert(points.end(), hands.begin(), hands.end());
    }
    return points;
}

std::array<Vec3, 12> FpRunner::tag_points() const {
    const BodyPoints at = body_points(*skeleton, bones);
    return {at[PELVIS],    at[CHEST],     at[THIGH_L], at[THIGH_R], at[SHIN_L], at[SHIN_R],
            at[FOREARM_L], at[FOREARM_R], at[HAND_L],  at[HAND_R],  at[FOOT_L], at[FOOT_R]};
}

Vec3 FpRunner::tag_point(const Vec3& glove) const {
    if (!skeleton) return world_position() + Vec3(0, 0.65f, 0);
    const auto points = tag_points();
    return *std::ranges::min_element(points, {}, [&](const Vec3& point) { return glm::distance(point, glove); });
}

// Who runs through first may come back unharmed, until he tries for second.
void FpRunner::_watch_first_base(const Vec3& wish) {
    if (!first_base_overrun_protected || glm::length(wish) < 0.3f) return;
    const Vec3 first(BAGS[1]), to_second = glm::normalize(Vec3(BAGS[2]) - first);
    if (glm::dot(glm::normalize(wish), to_second) > 0.55f &&
        glm::dot(world_position() - first, to_second) > TRIES_FOR_SECOND) {
        first_base_overrun_protected = false;
    }
}

void FpRunner::_touch_bases() {
    const std::vector<Vec3> points = contact_points();
    const Vec3 at = world_position();
    if (away_from(at, HOME) > AT_HOME && !_first_base_next) _home_ignored = false;  // no base for who bats
    if (points.size() != _points_before.size()) _points_before = points;  // a slide began or ended: others are asked
    const std::vector<Vec3> before = std::exchange(_points_before, points);

    struct Passage {
        double first = 1, last = 0;  // shares of this step
        bool touched = false, left = false;
    };
    std::array<Passage, 5> passages;
    active_base = -1;
    for (int base = 1; base <= 4; ++base) {
        const Vec3 bag(BAGS[size_t(base)]);
        const bool was_on = std::exchange(_on_base[size_t(base)], false);
        if (base == HOME && _home_ignored) continue;
        Passage& passage = passages[size_t(base)];
        const auto contacts = base_contact::contacts(before, points, bag, base);
        for (const auto& contact : contacts) {
            passage.first = std::min(passage.first, contact.enter);
            passage.last = std::max(passage.last, contact.exit);
        }
        const bool stands = was_on && away_from(at, base) <= STANDS_NEAR && speed < STANDS_SPEED;
        // A slide ends on the bag that it touches, though the foot may not be down yet.
        const bool first_in_slide = _stops_at(base) && slide_contact_base < 0 && !contacts.empty();
        const bool lies = _stops_at(base) && slide_contact_base == base;
        const bool on = stands || first_in_slide || lies || base_contact::current(points, bag, base);
        passage.touched = !contacts.empty() && !was_on;
        passage.left = !on && (was_on || passage.touched);
        _on_base[size_t(base)] = on;
        if (on) active_base = base;
    }
    const uint64_t run = _run;
    for (int base = 1; base <= 4 && run == _run; ++base) {  // a handler may end the run
        const Passage& passage = passages[size_t(base)];
        if (passage.touched) _touch(base, passage.first);
        if (!passage.left || run != _run) continue;
        base_event_fraction = clamp(_step_start + passage.last * _step_span, 0.0, 1.0);
        base_left.emit(base);
    }
}

void FpRunner::_touch(int base, double fraction) {
    if (_stops_at(base) && slide_contact_base < 0) {
        slide_contact_base = base;
        slide_contact_age = slide_age;
        velocity = Vec3(0.0f);
        speed = 0;
    }
    last_touched_base = base;
    first_base_overrun_protected = base == 1 && (_first_base_next || first_base_overrun_protected);
    _first_base_next = false;
    _feel_touch(base);
    base_event_fraction = clamp(_step_start + fraction * _step_span, 0.0, 1.0);
    base_touched.emit(base);
}

void FpRunner::_feel_touch(int base) {
    double& felt = _felt_at[size_t(base)];
    if (felt >= 0 && clock - felt < FELT_AGAIN) return;
    felt = clock;
    feedback_strength = 1;
    if (audio_enabled) _bag_sound->play();
    if (haptics) haptics::pulse(35);
}
