/*
 * Lets the user play a fielder with the first-person body of the stage: it prepares and steps that
 * body, judges whether his glove meets the ball, and carries his throws and tags into the match. A
 * play runs from begin through repeated advance calls to stop, while the defence asks for his
 * position, his reach and his time to a ball. A catch fills the record and may earn a quicker
 * throw. A throw asked for during a dive waits until the dive is over, and the ball's leaving is
 * handled when the body signals it.
 */
#include "scripts/match/fielder_role.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/defence/defense_assignments.h"
#include "scripts/defence/match_field.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/elbow_room.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr float TELEPORT = 1.2f;                            // m: a glove that moved farther in one step was put there
constexpr double BAREHAND_RADIUS = 0.2;                     // m
constexpr double ROLLING = 8, KNEE_HIGH = 0.65;             // m/s, m: what a bare hand may take
constexpr float LIES = 0.3f;                                // m/s: a slower ball comes to nobody
// m: his body stretches farther than the glove that he sees, down to a ball that rolls and up at the wall.
constexpr double ON_THE_GROUND = 0.2, LAST_BEND = 0.12, OVER_THE_WALL = 0.24;
constexpr double TAG_RANGE = 4;                             // m from home plate
constexpr float TAG_REACH = 1.6f, TAG_AHEAD = 0.2f;         // m from his glove to a runner, and before his feet

}  // namespace

FielderRole::FielderRole(DemoMatch& match) : _match(match), _body(match.stage.walker) {
    _body.throw_released.connect(*this, [this](const Vec3& hand, const Vec3&) { _threw(hand); });
    _soles = base_contact::markers(*_body.avatar(), *_body.avatar_skeleton());
}

// fields() stays true while the match is frozen; what he does by himself asks this one, which does
// not.
bool FielderRole::_plays() const { return fields() && !_match.frozen; }
bool FielderRole::_has_ball() const { return _match.field->holds(_match.user_position); }
bool FielderRole::_chases() const { return _plays() && !_has_ball() && _match.active_ball->live; }

// --- the body

void FielderRole::prepare() {
    // With no position the index falls back to 0, since a negative one would run outside the
    // array.
    _body.set_equipment_role(MatchScene::POSITIONS[size_t(std::max(0, _match.user_position))]);
    character_shape::apply(_body.avatar(), _match.stats.body_kind);
    _body.refresh_motion_settings();
    _body.step_from_outside(true);
    _body.begin_anew();
    catch_timing.reset();
    quick_throw = false;
    _marked_play = _told_play = -1;
    // Leaves the body hidden; begin shows it again.
    stop();
}

// Without a place he goes on from where he stands. With one, held input and a running throw are
// ended before the body is put there, so neither carries over to the new spot.
void FielderRole::begin(std::optional<Vec3> at) {
    _body.visible = true;
    _body.set_paused(_match.frozen);
    _body.set_inspection(false);
    new_plate();
    if (at) {
        _body.clear_input();
        _body.end_throw();
        _body.set_view(*at + Vec3(0, 0.08f, 0), {0, 1.2f, 0});
        _body.reset_first_person_pose();
    }
    _body.camera()->make_current();
}

// Also drops a throw still waiting for the end of a dive, which would otherwise leave in the next
// play.
void FielderRole::new_plate() {
    _body.new_play();
    _after_dive.reset();
}

void FielderRole::stop() {
    clear_input();
    new_plate();
    _body.clear_base_stretch();
    _body.guide(Vec2(0.0f));
    _body.visible = false;
}

void FielderRole::give_back() {
    // Has to come first, because stop hides the body that the next line shows.
    stop();
    _body.visible = true;
    _body.set_paused(false);
    _body.step_from_outside(false);
}

// The reaches and a waiting throw are settled before the body steps, so that this step already
// acts on them. Giving way comes last, from where the step has brought him.
void FielderRole::advance(double dt) {
    _stretch_to_base();
    _reach_for_runner();
    _reach_for_ball();
    _show_landing();
    _time_catch(dt);
    _tell_miss();
    _throw_after_dive();
    _body.physics_step(dt);
    _body.frame_step(dt);
    if (_body.catching().jump.over_wall) return;
    // In a dive the eyes stand in for the feet: elbow_room then sees no lean and keeps its circle
    // around his head.
    const Vec3 eye = camera()->world_position(), feet = _body.is_diving() ? eye : position();
    const Batting& plate = _match.stage.batting;
    const Vec3 aside = _keep_foot_on_bag(elbow_room(*_match.field, feet, eye, _body.velocity, dt,
                                                    {plate.body, plate.catcher, plate.pitcher}));
    if (aside != Vec3(0.0f)) _body.set_world_position(position() + aside);
}

// Who holds a bag gives way with his body: so far his foot reaches back.
Vec3 FielderRole::_keep_foot_on_bag(const Vec3& aside) const {
    constexpr float LEG = 0.7f;  // m
    const int base = aside == Vec3(0.0f) ? 0 : _match.field->contacts.base_of(_match.user_position);
    if (base == 0) return aside;
    const Vec3 off = flat(position() - Vec3(BAGS[size_t(base)]));
    // Standing 0.5 m from the bag and pushed 0.4 m outwards, he would be 0.9 m off; the limit of
    // 0.7 leaves a step of 0.2 m. If he is already farther than LEG, his present distance is the
    // limit: he is not pulled in, but gets no farther away.
    return limit_length(off + aside, std::max(LEG, glm::length(off))) - off;
}

Camera* FielderRole::camera() const { return _body.camera(); }
void FielderRole::move(const Vec2& stick) { _body.steer(limit_length(stick, 1.0f)); }
void FielderRole::look(const Vec2& delta) { _body.look(delta); }

void FielderRole::set_view(const Vec3& rotation) {
    _body.set_basis(turn_y(rotation.y));
    // Yaw turns the whole body, pitch is kept apart and limited: 80 degrees becomes 65. The z of
    // rotation is not used.
    _body.set_pitch(clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0)));
    _body.reset_first_person_pose();
}

void FielderRole::clear_input() {
    _body.clear_input();
    _body.release_catch();
    _body.reach_for_runner({});
}

// --- as the defence sees him

bool FielderRole::fields() const {
    return _match.active && _match.mode == UserMode::fielding && _match.phase == MatchPhase::live;
}

Vec3 FielderRole::position() const { return _body.world_position(); }
std::vector<Vec3> FielderRole::soles() const { return base_contact::points(*_body.avatar_skeleton(), _soles); }
Vec3 FielderRole::pocket() const { return fielding_receive::pocket(_body); }
Vec3 FielderRole::ball_seat() const { return _body.throw_ball_seat(fielding_receive::seated_pocket(_body)); }

// Gives the share of this step, up to 1, at which the ball enters the sphere around the glove, or
// nothing if it does not.
std::optional<double> FielderRole::catches(const Vec3& ball_before, const Vec3& ball, const Vec3& pocket_before) const {
    if (!_body.can_receive()) return std::nullopt;
    const bool bare = _body.catching().bare;
    // A bare hand takes only a ball that has touched the ground, is no faster than ROLLING and no
    // higher than KNEE_HIGH.
    const bool easy = _match.play.ground_touched && glm::length(_match.active_ball->velocity()) <= ROLLING &&
                      ball.y <= KNEE_HIGH;
    if (bare && !easy) return std::nullopt;
    const bool rolls = _match.play.ground_touched && ball.y < ON_THE_GROUND;
    const double stretch = rolls ? LAST_BEND : robs_wall() ? OVER_THE_WALL : 0;
    // A bare hand on a rolling ball gets 0.2 + 0.12 = 0.32 m. The clamp below holds every sum
    // between 0.18 and 0.64 m, whatever the bonuses add.
    const double radius =
        stretch + (bare ? BAREHAND_RADIUS : _body.catch_assist_radius() + catch_timing.radius_bonus());
    // A glove that was put elsewhere has swept no path, so its old place is replaced by the new
    // one; else it could catch a ball along the jump.
    const Vec3 now = pocket(), before = glm::distance(now, pocket_before) > TELEPORT ? now : pocket_before;
    // Ball minus glove at both ends gives the path as the glove sees it, so a quick ball cannot
    // slip through between two steps.
    const double share = base_contact::sphere_entry(ball_before - before, ball - now, clamp(radius, 0.18, 0.64));
    return share <= 1 ? std::optional(share) : std::nullopt;
}

// He counts on a ball that he goes for, or that comes to his raised glove. The others leave it to him then.
double FielderRole::time_to(const Vec3& point, double play_age) const {
    // INFINITY means that he makes no claim to the ball. Height is ignored, and the last 0.55 m
    // need no running.
    const Vec3 way(point.x - position().x, 0, point.z - position().z);
    const double distance = std::max(0.0, glm::length(way) - 0.55);
    const double towards = glm::dot(normalized_or(way, Vec3(0.0f)), _body.velocity);
    const bool comes = glm::length(_match.active_ball->velocity()) > LIES;
    const bool prepared = comes && _body.catching().held && distance < 1.4;
    // Early in a play he counts even standing still: 2.05 m away at 0.5 s leaves 1.5 m to run,
    // plus 0.2 s for his start if the glove is down. At 1.2 s the same man gives INFINITY.
    const bool surprised = play_age < 1.1 && distance < 2.0;
    if (towards < 0.2 && !prepared && !surprised) return INFINITY;
    if (distance < 0.08) return 0;
    // Holding the glove low slows him to 2.8 m/s at most.
    const double top = _body.catching().kind == CatchKind::low ? std::min(_body.WALK_SPEED, 2.8) : _body.WALK_SPEED;
    const double run = defense_assignments::run_time(distance, std::max(0.0, towards), top, MatchFielder::ACCELERATION);
    return run + (surprised && !prepared && towards < 0.2 ? 0.2 : 0.0);
}

bool FielderRole::robs_wall() const { return _body.catching().jump.over_wall && _body.catching().jump.started; }

void FielderRole::take(CatchRecord& record) {
    const Vec3 ball = _match.active_ball->world_position(), feet = position();
    // Where the wall is 100 m out, the ball must be more than 98.4 m from home.
    const bool at_wall = std::hypot(ball.x, ball.z) > ball_physics::wall_radius(feet.x, feet.z) - 1.6;
    const bool dived = _body.is_diving() && _body.catching().time >= 0.07 && _body.catching().time <= 1.2;
    record.barehand = _body.catching().bare;
    record.wall_robbery = _body.catching().jump.over_wall && record.fly && at_wall && ball.y > 2.85f;
    record.spectacular = record.wall_robbery || dived;

    _body.take_ball(record.barehand);
    _match.field->throws.cancel_request();
    if (_match.stage.impact_feel) {
        _match.stage.impact_feel->catch_kick(record.incoming_speed, pocket().y - feet.y);
    }
    // The rest is the reward for a well-timed catch; other catches end here.
    if (!catch_timing.caught()) return;
    quick_throw = true;
    haptics::pulse(38);
}

// --- his throw

double FielderRole::arm() const {
    // A toss gets no extra speed, even after a well-timed catch.
    const bool quick = quick_throw && !_body.throwing().tosses();
    return _match.stats.arm * (quick ? CatchTiming::QUICK_SPEED : 1.0);
}

// True means accepted, not thrown: during a dive only the target is kept. Otherwise the arm is
// held back until release_throw.
bool FielderRole::begin_throw(const Vec3& target) {
    if (_body.throwing()) return false;
    if (_body.dive_busy()) {
        _after_dive = {target};
        return true;
    }
    const double rate = quick_throw ? CatchTiming::QUICK_RATE : ThrowStyle::RATE;
    return _body.play_throw(target, {.turns = false, .held = true, .rate = rate});  // he looks where he likes
}

void FielderRole::_throw_after_dive() {
    if (!_after_dive || _body.dive_busy()) return;
    // Emptied before the calls below, because release_throw would find it still filled and merely
    // store the target again. let_go tells that the release was already asked for during the dive;
    // without it he goes on holding the throw.
    const auto [target, let_go] = *std::exchange(_after_dive, std::nullopt);
    if (begin_throw(target) && let_go) release_throw(target);
}

bool FielderRole::release_throw(const Vec3& target) {
    if (_after_dive) {
        // The newest aim replaces the one given at the start of the throw.
        _after_dive = {target, true};
        return true;
    }
    _body.release_throw(target);
    return true;
}

void FielderRole::cancel_throw() {
    _after_dive.reset();
    _body.cancel_throw();
}

bool FielderRole::toss(int base) { return _body.play_glove_toss(Vec3(BAGS[size_t(base)]) + Vec3(0, 1.3f, 0)); }

void FielderRole::_threw(const Vec3& hand) {
    // The ball's return is asked first, even outside live play; then the pickoff, and only a throw
    // that neither claims goes to thrown. The field must still count him as holder here. The body
    // loses the ball in each case.
    if (!_match.ball_return->left_hand(hand) && _plays() && _has_ball()) {
        if (_match.stage.impact_feel) _match.stage.impact_feel->throw_kick();
        if (!_match.pickoff->released(hand) && thrown) thrown(hand);
    }
    _body.lose_ball();
}

// --- the glove to a runner at home

bool FielderRole::can_reach_home() const {
    const bool throws = _body.throwing().style.held || _match.controls->throwing.committed;
    return _plays() && _has_ball() && flat_distance(position(), Vec3(0.0f)) <= TAG_RANGE && !throws;
}

// Elsewhere the glove goes down to the runner by itself, as every fielder's does.
void FielderRole::_reach_for_runner() {
    // Leaves before the reach is cleared, so that a reach the user steers at home is not undone in
    // every step.
    if (can_reach_home()) return;
    _body.reach_for_runner({});
    if (!_plays() || !_has_ball() || _body.throwing() || _body.is_diving()) return;
    const Vec3 glove = pocket();
    const int id = _match.runners->nearest_exposed(position());
    // A negative id means that no runner is exposed.
    if (id < 0) return;
    const Vec3 runner = _match.runners->tag_point(id, glove);
    // Forward is negative z in his own frame: a runner at -0.5 counts, one at -0.1 is too close
    // beside him. The reach is then measured from the glove, not from his body.
    const bool ahead = _body.to_local(runner).z < -TAG_AHEAD;  // behind him he would have to wring himself
    if (ahead && glm::distance(glove, runner) <= TAG_REACH) _body.reach_for_runner(runner);
}

void FielderRole::reach_home(const Vec2& aim, bool held) { _body.reach_home(aim, held); }
