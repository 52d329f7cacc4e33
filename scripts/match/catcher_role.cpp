#include "scripts/match/catcher_role.h"

#include "scripts/ball/flat.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/throw_lock.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/elbow_room.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

using Phase = Catching::Phase;

constexpr Vec3 PLACE{0, 0, 1.2f};                         // behind the plate
constexpr float NEAR_PLACE = 1.7f;                        // m: from there he can catch the next pitch
constexpr double BLOCKING = 0.9, WALK_HOME = 3.2;  // m/s
constexpr double STEPS_OVER = 0.25, THERE = 0.08;         // m from his spot: he gets up for more; he is there
constexpr float WAITING = 0.72f;                          // m that the mitt is up
constexpr double IDLE = 0.05;                             // of the stick
constexpr double NEXT_NEWS = 0.15;                        // s in which a friend is where he was last said to be
constexpr double LONGEST_WAY = 1;                         // s: then something is in it
constexpr double PIXEL = 0.0026, TURNS = 8;                // rad, rad/s
constexpr double MITT_RADIUS = 0.27, TELEPORT = 1.2;      // m
constexpr double BY_HIMSELF = 0.95, SLOW = 4.5, LOW = 0.6;  // m, m/s, m: a ball for which he goes down unasked
constexpr double HIT_ON = 8;                              // m/s: a faster one is for those out there
constexpr double TAG_RANGE = 4;                           // m from home plate
constexpr float TAG_REACH = 0.95f;                        // m from his feet
constexpr float AT_PLATE = 0.45f, NEAR_PLATE = 2.5f, STEPS_UP = 3;  // m, m, m/s: to a runner who comes home
constexpr double FORESEEN = 0.7;                          // s
constexpr Vec3 SHOULDERS{0, 1.35f, 0};
constexpr float REACH = 0.85f;                            // m from there
// A throw that he began as he had the ball, by his own eyes: the arm makes up for the way of the news.
constexpr double LATE_HANDS = 0.9, HURRY = 1.6;           // s
constexpr size_t REMEMBERED = 90;                         // steps of his way
constexpr float DRAWN = 0.16f;                            // m that a mitt from afar comes to meet a pitch

}  // namespace

CatcherRole::CatcherRole(MatchField& field, Batting& batting, Catching& catching)
    : rig(catching), _field(field), _batting(batting) {
    _soles = base_contact::markers(*rig.body->model, *rig.body->skeleton);
}

bool CatcherRole::_has_ball() const { return _field.holds(slots::CATCHER); }
bool CatcherRole::_behind_plate() const { return glm::distance(flat(position()), PLACE) < NEAR_PLACE; }

// --- a plate

void CatcherRole::begin(bool keep_place) {
    Baseball& ball = *_field.scene.active_ball;
    if (!keep_place || !rig.active) {
        if (_dressed != ratings.body_kind) character_shape::apply(rig.body, _dressed = ratings.body_kind);
        rig.recovery = {.speed = 3.6, .reach = 0.28, .patience = 1.0, .settled_reach = 0.75};
        if (replica) rig.recovery.reach = rig.recovery.settled_reach = 0;  // whether he has it he is told
        rig.start(ball, Catching::HOME_SPOT);
        rig.aim = {0, WAITING};
        _way.clear();
        _astray = Vec3(0.0f);
    } else if (!rig.throws()) {
        rig.enter_phase(Phase::loose);
        if (_behind_plate()) _wait_for_pitch();
    }
    if (rig.camera->visible) rig.camera->make_current();
    _led_to.reset();
    _set_age = 0;
    _batting.catcher_is = Batting::Catcher::person;
    _batting.catcher->visible = false;
}

void CatcherRole::_wait_for_pitch() {
    rig.new_pitch();
    rig.enter_phase(Phase::ready);
}

void CatcherRole::stop() {
    clear_input();
    rig.stop();
    _batting.catcher_is = Batting::Catcher::own;
    _batting.catcher->visible = true;
}

void CatcherRole::advance(double dt) {
    if (!replica) _follow_match();
    if (from_afar()) _draw_mitt();
    if (from_afar() && !_has_ball()) lead_tag({});
    _walk(dt);
    const double behind = rig.since_catch() - rig.snap.sample;
    rig.hurry = remote && behind > dt && behind < LATE_HANDS ? HURRY : 1;
    if (replica) {
        _glide(dt);
        _way.push_back(position());
        if (_way.size() > REMEMBERED) _way.pop_front();
    }
    rig.coming = _coming();
    const bool bent = rig.phase == Phase::recover;
    const std::optional<Vec3> hand = rig.advance(dt);
    if (hand && !remote && rig.impact_feel) rig.impact_feel->throw_kick();
    const bool still = rig.up < 0.05 && glm::length(rig.velocity) < 0.15 && !_steered();
    _set_age = still && settled() && _behind_plate() ? _set_age + dt : 0;
    if (!from_afar()) _step_aside(dt);
    if (replica || !fields()) return;
    if (hand && _has_ball() && thrown) {
        rig.hint = "송구 중";
        thrown(*hand);
    }
    if (bent && rig.phase == Phase::held && !_has_ball()) _field.receive(slots::CATCHER, _field.in_flight());
    const Baseball& ball = *_field.scene.active_ball;
    const Vec3 at = ball.world_position();
    const bool easy = rig.loose_ball_gap() < BY_HIMSELF && glm::length(ball.velocity()) < SLOW &&
                      at.y - ball_physics::ground_height(at.x, at.z) < LOW;
    if (rig.phase == Phase::loose && !_has_ball() && !_field.play.throwing && easy) rig.recover();
}

void CatcherRole::_follow_match() {
    const MatchScene& scene = _field.scene;
    const bool waits = rig.phase == Phase::ready || rig.phase == Phase::windup || rig.phase == Phase::incoming;
    if (scene.phase == MatchPhase::pitch && waits) {
        const Phase now = scene.active_ball->live ? Phase::incoming : Phase::windup;
        if (rig.phase != now) rig.enter_phase(now);
    } else if (scene.phase == MatchPhase::live && waits) {
        rig.enter_phase(Phase::loose);
        rig.aim = {0, WAITING};
        if (scene.batted()) rig.body->begin_mask_removal();
    } else if (rig.phase == Phase::held && !scene.active_ball->holder) {
        rig.enter_phase(Phase::loose);  // the play is over
    }
}

// Placing the mitt still counts: nobody catches for him what goes elsewhere, or bounces first.
void CatcherRole::_draw_mitt() {
    const BallState& ball = _field.scene.active_ball->state;
    const double plane = position().z - Catching::MITT_AHEAD;
    if (rig.phase != Phase::incoming || rig.block_pressed) rig.drawn = Vec2(0.0f);
    else if (ball.p.z < plane) {
        const PitchCrossing meets = pitch_physics::crossing_state(ball, plane);
        const Vec2 off = Vec2(meets.point.x - position().x, meets.point.y) - rig.aim;
        rig.drawn = meets.bounces > 0 ? Vec2(0.0f) : limit_length(off, DRAWN);
    }
}

// --- on his feet

bool CatcherRole::_steered() const { return can_walk() && (_led_to || glm::length(move_input) > IDLE); }

// Full stick runs, half of it walks.
Vec3 CatcherRole::_steered_velocity() const {
    const double fastest = std::min(RUN * ratings.run, rig.block_pressed ? BLOCKING : INFINITY);
    if (_led_to) return limit_length(flat(*_led_to - position()) / float(NEXT_NEWS), fastest);
    const double speed = std::min(fastest, RUN * ratings.run * std::pow(std::min(glm::length(move_input), 1.0f), 1.6));
    return turn_y(rig.view.x) * glm::normalize(Vec3(move_input.x, 0, move_input.y)) * float(speed);
}

void CatcherRole::lead_to(const Vec2& stick, const Vec2& place) {
    const bool went = glm::length(move_input) > IDLE, goes = glm::length(stick) > IDLE;
    move_input = stick;
    if (!went && !goes) return;
    _led_to = Vec3(place.x, 0, place.y);
    _led_for = 0;
}

void CatcherRole::_walk(double dt) {
    const MatchPhase phase = _field.scene.phase;
    _led_for += dt;
    const bool arrived = _led_to && (flat_distance(*_led_to, position()) < THERE || _led_for > LONGEST_WAY);
    if (arrived && glm::length(move_input) <= IDLE) _led_to.reset();
    const bool moves = _steered();
    const bool between = phase == MatchPhase::ready || phase == MatchPhase::between;
    if (!moves && between && settled()) return _go_home(dt);
    if (phase == MatchPhase::pitch && !moves) rig.standing = false;
    // Once he is up he stays up until the play is over.
    const bool squats_on = !_meets && (rig.phase == Phase::held || rig.phase == Phase::transfer);
    if (moves || (phase == MatchPhase::live && !squats_on)) rig.standing = true;
    if (!moves) return _meet_runner(dt);
    if (rig.phase != Phase::recover) rig.walk(_steered_velocity(), dt);
}

// As far as the plate: behind it he would come too late.
void CatcherRole::_meet_runner(double dt) {
    const Vec3 way = flat(-position());
    const float left = glm::length(way);
    if (_meets && left > AT_PLATE && left < NEAR_PLATE) rig.walk(way / left * STEPS_UP, dt);
}

// Runners who come home and fielders who cover it do not end in his eyes, nor does who bats.
void CatcherRole::_step_aside(double dt) {
    const Vec3 eye = rig.camera->world_position();
    const Vec3 aside = elbow_room(_field, position(), eye, rig.velocity, dt, {_batting.body});
    if (aside != Vec3(0.0f)) rig.body->set_world_position(position() + aside);
}

// Nobody steers him: he goes back for the next pitch.
void CatcherRole::_go_home(double dt) {
    const Vec3 way = flat(Catching::HOME_SPOT - position());
    const double gap = glm::length(way);
    rig.standing = gap > (rig.standing ? THERE : STEPS_OVER);
    if (rig.standing) rig.walk(way * float(std::min(WALK_HOME, 5 * gap) / gap), dt);
    else if (rig.phase == Phase::loose && _field.scene.phase == MatchPhase::ready) _wait_for_pitch();
}

bool CatcherRole::can_walk() const {
    using enum MatchPhase;
    const MatchScene& scene = _field.scene;
    const bool time = scene.phase == ready || scene.phase == pitch || scene.phase == live || scene.phase == between ||
                      scene.phase == award;
    return scene.active && !scene.frozen && !scene.user_team_bats() && time;
}

void CatcherRole::move(const Vec2& stick) {
    const MatchPhase phase = _field.scene.phase;
    const bool squats = !replica && (phase == MatchPhase::ready || phase == MatchPhase::pitch);
    move_input = squats ? Vec2(0.0f) : stick;
    rig.set_stance(squats ? stick : Vec2(0.0f));
}

void CatcherRole::look(const Vec2& delta) {
    set_view({rig.view.y - float(PIXEL) * delta.y, rig.view.x - float(PIXEL) * delta.x, 0});
}

void CatcherRole::set_view(const Vec3& rotation) {
    rig.view = {wrap_angle(rotation.y), clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0))};
}

void CatcherRole::turn_to(const Vec3& point, double dt) {
    const Vec2 turn = limit_length(ThrowLock::offset_to(*rig.camera, point), TURNS * dt);
    set_view({rig.view.y + turn.y, rig.view.x + turn.x, 0});
}

void CatcherRole::clear_input() {
    move_input = Vec2(0.0f);
    _led_to.reset();
    rig.block_pressed = rig.home_tag.held = false;
    rig.set_stance(Vec2(0.0f));
    rig.cancel_throw();
}

bool CatcherRole::ball_to_fetch() const {
    const FieldPlay& play = _field.play;
    const Baseball& ball = *_field.scene.active_ball;
    if (!fields() || rig.phase != Phase::loose || !ball.live || play.possession >= 0 || play.throwing) return false;
    if (rig.can_recover()) return true;
    const bool flies = !_field.scene.play.ground_touched || glm::length(ball.velocity()) > HIT_ON;
    if (_field.scene.batted() && flies) return false;
    const auto gap = [&](int slot) { return glm::length(flat(_field.position(slot) - ball.world_position())); };
    for (int slot = 0; slot < slots::COUNT; ++slot) {
        if (gap(slot) < gap(slots::CATCHER)) return false;
    }
    return true;
}

// --- a runner at home

bool CatcherRole::can_reach_home() const {
    return fields() && _has_ball() && glm::length(flat(position())) <= TAG_RANGE && !rig.throws() && !from_afar();
}

void CatcherRole::lead_tag(const std::optional<Vec3>& runner) {
    if (!from_afar()) return;
    _meets = runner;
    rig.home_tag.held = runner && !rig.throws();
    if (!runner) return;
    const Vec3 reached = position() + limit_length(flat(*runner - position()), TAG_REACH);
    rig.home_tag.target = Vec3(reached.x, runner->y, reached.z);
}

void CatcherRole::reach_home(const Vec2& aim, bool held) {
    rig.home_tag.set_input(aim, held);
    const Basis& eye = rig.camera->world_transform().basis;
    if (held) rig.home_tag.command(position(), -eye[2], eye[0]);
}

// --- as the defence sees him

bool CatcherRole::fields() const {
    const MatchScene& scene = _field.scene;
    return rig.active && scene.active && scene.phase == MatchPhase::live && !scene.user_team_bats();
}

std::vector<Vec3> CatcherRole::soles() const { return base_contact::points(*rig.body->skeleton, _soles); }

Vec3 CatcherRole::ball_seat() const {
    return rig.phase == Phase::transfer && rig.snap.transferred ? rig.body->hand_world() : pocket();
}

void CatcherRole::after_ball(const Vec3& ball_before) {
    const bool pitched = _field.scene.phase == MatchPhase::pitch && _batting.phase == Batting::Phase::incoming;
    if (!rig.active || !pitched || replica) return;
    const Catching::Meeting met = rig.meet(ball_before);
    if (met == Catching::Meeting::caught) rig.hint = "잡았다! 어디로 던질까";
    if (met != Catching::Meeting::none) _batting.end_pitch(met == Catching::Meeting::caught);
}

std::optional<double> CatcherRole::catches(const Vec3& ball_before, const Vec3& ball, const Vec3& pocket_before) const {
    if (rig.body->blocking || !settled()) return {};
    const Vec3 now = pocket(), before = glm::distance(now, pocket_before) > TELEPORT ? now : pocket_before;
    const double share = base_contact::sphere_entry(ball_before - before, ball - now, MITT_RADIUS);
    return share <= 1 ? std::optional(share) : std::nullopt;
}

// Where a ball in the air passes within his reach: there his mitt waits for it.
std::optional<Vec3> CatcherRole::_coming() const {
    const Baseball& ball = *_field.scene.active_ball;
    if (!fields() || _has_ball() || !ball.live || !settled() || rig.up < 0.5) return {};
    const Vec3 shoulders = position() + SHOULDERS;
    if (glm::distance(Vec3(ball.state.p), shoulders) > 1.5 + FORESEEN * glm::length(ball.velocity())) return {};
    BallState ahead = ball.state;
    Vec3 nearest(ahead.p);
    for (double t = 0; t < FORESEEN && ahead.bounces == ball.state.bounces; t += 1.0 / 60) {
        if (glm::distance(Vec3(ahead.p), shoulders) < glm::distance(nearest, shoulders)) nearest = Vec3(ahead.p);
        ball_physics::step(ahead, 1.0 / 60);
    }
    const Vec3 way = nearest - shoulders;
    if (glm::length(way) > 1.3f * REACH || nearest.y < 0.35f) return {};
    // Before him, where he sees it.
    const Vec3 ahead_of_him = rig.body->transform().basis[2] * 0.35f;
    return shoulders + limit_length(glm::length(way) < 0.35f ? way + ahead_of_him : way, REACH);
}

double CatcherRole::time_to(const Vec3& point, double) const {
    if (point.y > 1.5f) return INFINITY;
    const Vec3 way = flat(point - position());
    const double distance = glm::length(way);
    if (rig.phase == Phase::recover && distance < 1.3) return 0.12;
    const double speed = glm::dot(rig.velocity, normalized_or(way, Vec3(0.0f)));
    return speed < 0.2 ? INFINITY : std::max(0.0, distance - 0.6) / std::max(speed, 3.0) + 0.12;
}

void CatcherRole::take(CatchRecord&) {
    if (rig.phase != Phase::held) rig.receive();
    rig.hint = "잡았다! 어디로 던질까";
    _field.throws.cancel_request();
}

bool CatcherRole::begin_throw(const Vec3& target) { return rig.begin_throw(target) || replica; }

// When he lets go does not spoil a throw of a match.
bool CatcherRole::release_throw(const Vec3& target) {
    rig.snap.target = target;
    if (replica) return true;  // his arm waits until it goes through there
    rig.release_throw();
    if (rig.phase != Phase::transfer) return false;
    rig.snap.timing = 0;
    return true;
}
