#include "scripts/defence/match_runner.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/bag_feet.h"

using namespace engine;

namespace {

constexpr double LONGEST_CALL = 0.25, LONGEST_STEP = 1.0 / 60;  // s
constexpr double BRAKE = 6.5, STOP = 7.5;                       // m/s²
constexpr double LAST_STEP = 0.08;                              // m before the bag: he arrives at a walk
constexpr double BEYOND = 7;                                    // m of way behind a bag that he runs over
constexpr double WALK = 1.25, JOG_BACK = 2.6;                   // m/s
constexpr double WIDEST_LANE = 0.72, LANE_SPEED = 1.8;          // m, m/s
constexpr double SLIDE_FROM = 4.4, LEAST_SLIDE_SPEED = 2.4;     // m, m/s
constexpr double SLIDE_BRAKE = 5;                               // m/s²
constexpr double LONGEST_SLIDE = 1.75, ON_THE_BAG = 0.7;        // s
constexpr double STAND_LENGTH = 3.9666667, GET_UP_PACE = 1.65;  // s of the motion; of its own pace
constexpr double NEAR = 2.6;                                    // m from a bag: a body that lies may touch it

// Where a runner aims: home plate reaches from its back point towards the field.
Vec3 middle(int base) { return Vec3(BAGS[size_t(base)]) - Vec3(0, 0, base == HOME ? 0.216f : 0); }

}  // namespace

MatchRunner::MatchRunner() {
    name = "MatchRunner";
    set_frame_steps(false);
}

void MatchRunner::on_enter_tree() {
    BatterRunner::on_enter_tree();
    if (!model || !_soles.empty()) return;
    _soles = base_contact::markers(*model, *skeleton);
    _soles_and_hands = base_contact::markers(*model, *skeleton, true);
}

void MatchRunner::_enter(Stage next) {
    _stage = next;
    _age = 0;
}

// The left foot on the bag, his face towards home.
Vec3 MatchRunner::_standing_place() const {
    if (glm::length(_planted_lane) > 0.1f) return middle(_base) + _planted_lane;
    const Vec3 home = normalized_or(-middle(_base), {0, 0, 1});
    return middle(_base) + Vec3(-home.z, 0, home.x) * 0.22f;
}

void MatchRunner::begin(int base, const Vec3& at) {
    _base = base;
    _lain_on = 0;
    _dugout.reset();
    _planted_lane = _lane = Vec3(0.0f);
    _enter(Stage::stand);
    stop();
    visible = slide_enabled = true;
    clock = 0;
    sliding = threatened = reached_bag = false;
    accel = 5.6;
    pace = INFINITY;
    _raised = _planted = _stride_rate = 0;
    _heading = {0, 0, -1};
    loco.begin_anew();
    skeleton->reset_poses();
    set_world_position(at);
}

void MatchRunner::stand_on(int base) {
    begin(base, middle(base));
    reached_bag = true;
    set_world_position(_standing_place());
    face({0, 0, 0});
    _planted = 1;
    if (skeleton) _walk(0);
}

void MatchRunner::stop() {
    running = false;
    speed = 0;
    _velocity = Vec3(0.0f);
    rounds = false;
    if (!lies()) _enter(Stage::stand);
}

void MatchRunner::settle() {
    if (_stage != Stage::stand || !reached_bag || _base < 1 || _base > 3) return;
    _planted_lane = Vec3(0.0f);
    const Vec3 at = world_position(), home = normalized_or(-middle(_base), {0, 0, 1});
    const double aside = wrap_angle(yaw_of(home.x, home.z) - rotation().y);
    if (std::abs(aside) > 0.1 || glm::distance(flat(at), _standing_place()) > 0.05f) _enter(Stage::step_up);
}

void MatchRunner::lead_off(double distance) {
    if (!waits() || _base < 1 || _base > 3) return;
    _lead_distance = distance;
    _enter(Stage::lead);
}

void MatchRunner::leave(const Vec3& dugout) {
    _dugout = flat(dugout);
    running = threatened = false;
    if (glm::length(_velocity) > 0.5f) _heading = glm::normalize(flat(_velocity));
    if (!lies()) _enter(Stage::leave);
}

void MatchRunner::run_to(int base, bool may_slide) {
    _from_home = _base == 0 || _base == HOME;
    _base = base;
    const Vec3 at = flat(world_position()), to = middle(base);
    std::vector<Vec3> bent = {at};
    // Who is fast already bends his way round the bag.
    const Vec3 way = normalized_or(to - at, _heading);
    if (const double swing = 0.5 * speed * (1 - glm::dot(way, _heading)); speed > 2 && swing > 0.3 && !lies()) {
        const Vec3 corner = at + _heading * float(std::min(swing, 0.25 * double(glm::distance(at, to))));
        for (double t = 0.1; t < 0.95; t += 0.1) bent.push_back(lerp(lerp(at, corner, t), lerp(corner, to, t), t));
    }
    bent.push_back(to);
    _follow(std::move(bent));
    first_base = to;
    clock = 0;
    bag_time = INFINITY;
    reached_bag = rounds = shares = startled = _swings = false;
    stop_mode = Stop::none;
    _dugout.reset();
    slide_enabled = may_slide;
    running = true;
    _lane = _planted_lane = Vec3(0.0f);
    if (lies()) _enter(Stage::get_up);
    else _enter(Stage::run);
}

void MatchRunner::_follow(std::vector<Vec3> way) {
    const Vec3 to = way.back(), over = normalized_or(to - way[way.size() - 2], _heading);
    bag_distance = travelled = 0;
    for (size_t i = 0; i + 1 < way.size(); ++i) bag_distance += glm::distance(way[i], way[i + 1]);
    way.push_back(to + over * float(BEYOND));
    path_length = bag_distance + BEYOND;
    path = std::move(way);
}

void MatchRunner::swing_wide() {
    constexpr double FIRST = 17, LAST = 9;  // m before the bag
    constexpr float TURNED = 1;             // of the way to the next one, over the bag
    const double left = bag_distance - travelled;
    if (_swings || _stage != Stage::run || left > FIRST || left < LAST) return;
    _swings = true;
    const Vec3 at = flat(world_position()) - _lane, to = middle(_base);
    const Vec3 over = glm::normalize(_heading + TURNED * glm::normalize(middle(_base + 1) - to));
    const Vec3 leaves = at + _heading * float(left / 3), arrives = to - over * float(left / 3);
    std::vector<Vec3> way;
    for (double t = 0; t < 0.95; t += 0.1) {
        const Vec3 outside = lerp(leaves, arrives, t);
        way.push_back(lerp(lerp(lerp(at, leaves, t), outside, t), lerp(outside, lerp(arrives, to, t), t), t));
    }
    way.push_back(to);
    _follow(std::move(way));
}

std::optional<double> MatchRunner::advance(double dt, double max_distance, const Vec3& lane) {
    _touched_at.reset();
    if (!skeleton || dt <= 0) return {};
    _budget = std::max(0.0, max_distance);
    _elapsed = 0;
    _wanted_lane = reached_bag ? _planted_lane : limit_length(flat(lane), WIDEST_LANE);
    const double whole = std::min(dt, LONGEST_CALL);
    const int steps = std::max(1, int(std::ceil(whole / LONGEST_STEP - 1e-6)));
    for (int i = 0; i < steps; ++i) _step(whole / steps);
    return _touched_at;
}

void MatchRunner::_step(double dt) {
    const bool near =
        !reached_bag && _stage != Stage::stand && glm::distance(flat(world_position()), middle(_base)) < NEAR;
    const std::vector<Vec3> before = near ? _points() : std::vector<Vec3>();
    const Vec3 from = world_position();
    clock += dt;
    _age += dt;
    switch (_stage) {
        case Stage::stand: _walk(dt); break;
        case Stage::lead: _lead(dt); break;
        case Stage::run: _run(dt); break;
        case Stage::run_out: _run_out(dt); break;
        case Stage::step_up: _step_up(dt); break;
        case Stage::slide: _slide(dt); break;
        case Stage::get_up: _get_up(dt); break;
        case Stage::leave: _leave(dt); break;
    }
    _velocity = (world_position() - from) / float(dt);
    if (near) _touch(before, dt);
    _elapsed += dt;
}

// Sideways, his eyes on the pitcher; he never quite stands still.
void MatchRunner::_lead(double dt) {
    constexpr double SWAY = 0.32, SWAY_RATE = 0.85;             // m, rad/s
    constexpr double SHUFFLES = 2.6, SLOWS = 2, SLOWEST = 0.3;  // m/s, 1/s, m/s
    constexpr float OFF_THE_LINE = 0.9f;                        // m
    const Vec3 at = world_position(), next = glm::normalize(middle(_base + 1) - middle(_base));
    const double lead = _lead_distance + _widened + SWAY * std::sin(SWAY_RATE * _age);
    // Off third he keeps to foul ground: a batted ball that hits him there puts nobody out, and his guard stands inside.
    const Vec3 aside = _base == 3 ? Vec3(-next.z, 0, next.x) * OFF_THE_LINE : Vec3(0.0f);
    const Vec3 way = flat(middle(_base) + next * float(lead) + aside - at);
    const double wanted = clamp(SLOWS * glm::length(way), SLOWEST, SHUFFLES);
    const Vec3 moved = limit_length(way, std::min(wanted, speed + accel * dt) * dt);
    set_world_position(at + moved);
    _velocity = moved / float(dt);
    speed = glm::length(_velocity);
    const double turned = rotation().y;
    face(Vec3(RUBBER), dt / 3);
    _walk(dt, wrap_angle(rotation().y - turned) / dt);
}

void MatchRunner::_run(double dt) {
    const double left = bag_distance - travelled, before = speed;
    double top = std::min(top_speed, pace);
    const bool brakes = shares || (!threatened && !rounds && !_runs_out());
    if (brakes) top = std::min(top, std::sqrt(2 * BRAKE * std::max(LAST_STEP, left)));
    speed = move_toward(speed, top, (speed < top ? accel : BRAKE) * dt);
    _move_along((before + speed) / 2 * dt, dt);
    _walk(dt);
    const double slides = bag_feet::LYING + speed * speed / (2 * SLIDE_BRAKE);  // so far: not short of the bag
    const bool in_reach = left > 0 && left <= (startled ? SLIDE_FROM : std::min(SLIDE_FROM, slides));
    if (slide_enabled && threatened && !shares && speed > LEAST_SLIDE_SPEED && in_reach) {
        begin_slide();
        _lain_on = 0;
        _enter(Stage::slide);
    } else if (travelled >= bag_distance + (_runs_out() || rounds ? 0.6 : 0)) {
        _enter(speed > WALK ? Stage::run_out : Stage::step_up);  // no foot came down on it
    }
}

void MatchRunner::_run_out(double dt) {
    const double before = speed;
    speed = move_toward(speed, 0, (reached_bag && !_runs_out() ? STOP : BRAKE) * dt);
    _move_along((before + speed) / 2 * dt, dt);
    _walk(dt);
    if (speed > 0.3) return;
    speed = 0;
    _enter(reached_bag && (_base == HOME || on_bag(_base)) ? Stage::stand : Stage::step_up);
}

void MatchRunner::_step_up(double dt) {
    const Vec3 at = world_position(), goal = reached_bag ? _standing_place() : middle(_base) + _wanted_lane;
    const Vec3 way = flat(goal - at);
    const double left = glm::length(way), wanted = clamp(1.6 * left, reached_bag ? 0.4 : WALK, JOG_BACK);
    speed = move_toward(speed, wanted, accel * dt);
    const double step = std::min({speed * dt, left, _budget});
    _budget -= step;
    const double turned = rotation().y;
    if (left > 0.65) face(at + way, dt);
    else if (reached_bag) face({0, 0, 0}, dt / 3);
    if (left > 0.001) set_world_position(at + way * float(step / left));
    speed = step / dt;
    _velocity = way * float(step / dt / std::max(left, 0.001));
    const double turn = wrap_angle(rotation().y - turned) / dt;
    _walk(dt, turn);
    if (left - step > 0.01 || (reached_bag && std::abs(turn) > 0.1)) return;
    speed = 0;
    running = false;
    _velocity = Vec3(0.0f);
    if (reached_bag) _enter(Stage::stand);
}

void MatchRunner::_slide(double dt) {
    slide_age += dt;
    if (reached_bag) {
        speed = 0;
        _lie_against_bag(dt);
    } else {
        const double before = speed;
        speed = std::max(0.0, slide_start_speed - SLIDE_BRAKE * slide_age);
        _move_along(std::min((before + speed) / 2 * dt, std::max(0.0, bag_distance - travelled)), dt);
    }
    pose_slide();
    bag_feet::lift(*model, *skeleton, bones, _soles, _raised, speed < 1, dt);
    if (slide_age > (reached_bag ? slide_stop + ON_THE_BAG : LONGEST_SLIDE)) {
        speed = 0;
        _enter(Stage::get_up);
    }
}

// The bag holds the foot that was stretched to it; he gets up over it.
void MatchRunner::_lie_against_bag(double dt) {
    constexpr double SLIP = 2.5;  // m/s
    if (_lain_on == 0) return;
    const double risen = _stage == Stage::get_up ? bag_feet::get_up(*skeleton, bones, GET_UP_PACE * _age) : 0;
    const Vec3 way = middle(_lain_on) - world_position();
    const double short_of = glm::dot(way, _heading) - (bag_feet::LYING - risen);
    if (short_of > 0) set_world_position(world_position() + _heading * float(std::min(short_of, SLIP * dt)));
}

void MatchRunner::_get_up(double dt) {
    const double recovery = GET_UP_PACE * _age;
    speed = 0;
    pose_slide(recovery);
    _lie_against_bag(dt);
    bag_feet::lift(*model, *skeleton, bones, _soles, _raised, true, dt);
    if (recovery < STAND_LENGTH) return;
    sliding = false;
    _lain_on = 0;
    loco.stand_still();
    loco.resume_from_current_pose(0.25);
    _enter(_dugout ? Stage::leave : Stage::step_up);
    if (!reached_bag && !_dugout) run_to(_base, slide_enabled);  // from where he is now
}

void MatchRunner::_leave(double dt) {
    constexpr double TROT = 4.2, GRIP = 7;  // m/s, m/s² sideways: so sharp can he turn
    const double wanted = std::min(TROT, pace);
    speed = move_toward(speed, wanted, (speed > wanted ? BRAKE : 2.5) * dt);
    const Vec3 way = *_dugout - flat(world_position());
    const double now = yaw_of(_heading.x, _heading.z);
    const double yaw = move_toward_angle(now, yaw_of(way.x, way.z), GRIP / std::max(speed, 2.0) * dt);
    _heading = {-std::sin(yaw), 0, -std::cos(yaw)};
    _velocity = _heading * float(speed);
    set_world_position(world_position() + _velocity * float(dt));
    face(world_position() + _heading, dt);
    _walk(dt);
}

void MatchRunner::_move_along(double distance, double dt) {
    const double usable = std::min(distance, _budget);
    const Vec3 aside = limit_length(_wanted_lane - _lane, std::min(LANE_SPEED * dt, usable));
    const double side = glm::length(aside);
    travelled = std::min(travelled + std::sqrt(std::max(0.0, usable * usable - side * side)), path_length);
    _lane += aside;
    _budget -= usable;
    if (usable < distance) speed = usable / dt;
    const Place place = point_at(travelled);
    _heading = flat(place.direction);
    _velocity = _heading * float(speed);
    set_world_position(place.point + _lane);
    if (!sliding) face(world_position() + _heading, dt);
}

void MatchRunner::_walk(double dt, double turned) {
    bag_feet::time_stride(loco, world_position(), _velocity, _stride_rate, dt);
    const double stride = loco.cycle + loco.phase;
    loco.update(dt, turn_y(-rotation().y) * _velocity, false, turned);
    if (dt > 0) _stride_rate = (loco.cycle + loco.phase - stride) / dt;
    model->set_rotation({0, float(PI + loco.body_yaw), 0});
    _plant_foot(dt);
    bag_feet::lift(*model, *skeleton, bones, _soles, _raised, speed < 1, dt);
}

// A foot on the bag by which he stands; two may share one.
void MatchRunner::_plant_foot(double dt) {
    constexpr double FARTHEST = 0.27, WIDE_STEP = 0.42;  // m
    const Vec3 bag = middle(_base) + Vec3(0, 0.08f, 0);
    const bool beside = glm::length(_wanted_lane) > 0.1f, passes = _stage == Stage::run && beside;
    const bool reaches = reached_bag ? speed <= 0.1 : (_stage == Stage::step_up && beside) || passes;
    if (!reaches || _base == HOME || glm::distance(flat(world_position()), flat(bag)) > (passes ? 1.3f : 0.9f)) {
        _planted = 0;
        return;
    }
    _planted += dt;
    bag_feet::plant(*skeleton, bones, _soles, bag, passes ? WIDE_STEP : FARTHEST, smoothstep(0, 0.18, _planted));
}

std::vector<Vec3> MatchRunner::_points() const {
    return base_contact::points(*skeleton, lies() ? _soles_and_hands : _soles);
}

bool MatchRunner::on_bag(int base) const {
    return skeleton && base >= 1 && base <= 4 && base_contact::current(_points(), Vec3(BAGS[size_t(base)]), base);
}

void MatchRunner::_touch(const std::vector<Vec3>& before, double dt) {
    const std::vector<Vec3> after = _points();
    const auto contacts = base_contact::contacts(before, after, Vec3(BAGS[size_t(_base)]), _base);
    const auto first = std::ranges::min_element(contacts, {}, &base_contact::Contact::enter);
    if (first == contacts.end()) return;
    reached_bag = true;
    running = false;
    stop_mode = Stop::done;
    bag_time = clock - dt + first->enter * dt;
    _touched_at = _elapsed + first->enter * dt;
    touched_bone = _soles_and_hands[size_t(first->marker)].bone;
    _planted_lane = _wanted_lane;
    if (lies()) {
        slide_stop = slide_age;
        _lain_on = _base;
        speed = 0;
    } else if (_stage == Stage::run) {
        _enter(Stage::run_out);  // else he has run past it, and is back
    }
}
