/*
 * Plays one player's part in a match by reading the match state and answering with looks, steps
 * and button presses through `_hands`. `step` takes one frame: his habits may claim it, then the
 * start or end of a play is noticed, then the user mode picks one routine. In the field he chases
 * a loose ball, holds and throws it, or covers a base. `_intent` carries plans, reaction times and
 * the aiming error from frame to frame and is replaced when a play begins.
 */
#include "scripts/match/scripted_player.h"

#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/runner_role.h"
#include "scripts/platform/control_preferences.h"

using namespace engine;
using Pressed = PlayerHands::Button;

namespace {

constexpr double PIXEL = 0.0026;                           // rad that the view turns
constexpr double RUN = 5.2, GETTING_AWAY = 0.15;           // m/s, s
constexpr double ARMS = 0.55;                              // m before his feet that the glove meets a ball
constexpr double THINKS_AGAIN = 0.15;                      // s
constexpr double GLOVE_EARLY = 0.5;                        // s before the ball
constexpr float STANDS = 0.8;                              // m: one who tosses lets the ball come to him
constexpr double EASY_HEIGHT = 2.1;                        // m: above it he would have to jump

Vec3 bag(int base) { return Vec3(BAGS[size_t(base)]); }

}  // namespace

// Every initialiser reads the parameters and not other members, so the order of the fields does
// not matter. The one seed feeds both the habits and his own draws.
ScriptedPlayer::ScriptedPlayer(DemoMatch& match, int64_t seed, const Skill& skill, std::unique_ptr<PlayerHands> hands)
    : _match(match), _hands(hands ? std::move(hands) : std::make_unique<PlayerHands>(match)), _skill(skill),
      _habits(skill.habit, seed), _tricks(match, skill.trick), _random(uint64_t(seed)) {}

// A level other than the first and third in LEVELS, a misspelt one included, gets the defaults of
// Skill; fields left out of the two lists keep their defaults as well.
ScriptedPlayer::Skill ScriptedPlayer::skill_at(std::string_view level) {
    if (level == LEVELS[0])
        return {.reaction = 0.35, .turn = 4, .aim_error = 0.05, .timing_error = 0.07, .eye = 0.12, .chases = 0.32};
    if (level == LEVELS[2])
        return {.reaction = 0.18, .turn = 8, .aim_error = 0.02, .timing_error = 0.018, .eye = 0.035, .chases = 0.1};
    return {};
}

void ScriptedPlayer::step(double dt) {
    // On a frame that his habits take, `_in_play` stays as it was, so a play that begins meanwhile
    // is noticed on the next frame he plays, and his reaction time counts from there.
    if (!_habits.plays(dt, *_hands, _match.mode)) {
        doing = "something else";
        _intent.glove_up = false;
        return;
    }
    const bool live = _match.phase == MatchPhase::live;
    // `_in_play` still holds the last frame's value here; it may be set only after both tests, or
    // the start and the end of a play would go unnoticed.
    if (live && !_in_play) _begin_play();
    if (!live && _in_play) {
        _glove(false);
        _hands->let_go(Pressed::throw_ball, true);
    }
    _in_play = live;
    switch (_match.mode) {
        case UserMode::fielding: return _field(dt);
        case UserMode::catching:
            _call_pitch();
            return _catch(dt);
        case UserMode::pitching: return _pitch();
        case UserMode::batting: return _bat(dt);
        case UserMode::running:
        case UserMode::dugout: return _run(dt);
        default: return _hands->walk(Vec2(0.0f));
    }
}

void ScriptedPlayer::_begin_play() {
    // The whole intent is replaced, so the dive, the meeting and the aiming error of the last play
    // are gone. At age 12.0 with a reaction of 0.35 he first acts at 12.35.
    _intent = {.acts_at = _match.age + _skill.reaction};
    _intent.idle = _random.uniform() < _skill.idleness;
}

// --- in the field

void ScriptedPlayer::_field(double dt) {
    if (!_in_play || _intent.idle) return _wait(dt);
    // `_hold_ball` moves `acts_at` forward too, so this gate also gives the pause between getting
    // the ball and throwing it.
    if (_match.age < _intent.acts_at) return;
    const FieldPlay& defence = _match.field->play;
    const int self = _match.user_position;
    if (defence.possession == self) return _hold_ball(dt);
    _intent.had_ball = false;
    const bool loose = defence.possession < 0 && !defence.throwing;
    const bool for_him = defence.throwing && defence.receiver == self;
    if (loose) {
        // A plan costs seven simulated seconds of flight, so it is kept for 0.15 s and `_chase`
        // takes the time gone by off its eta.
        if (!_intent.meeting || _match.age >= _intent.thought_at + THINKS_AGAIN) {
            _intent.meeting = _meeting();
            _intent.thought_at = _match.age;
        }
        if (_is_his(*_intent.meeting)) return _chase(dt);
    }
    _intent.meeting.reset();
    if (!for_him) _glove(false);
    _cover(dt);
}

// Tries every second sample of the ball's path, a thirtieth of a second apart, and takes the first
// point he reaches in time, or else the one where he is least late.
ScriptedPlayer::Meeting ScriptedPlayer::_meeting() const {
    const BallState& ball = _match.active_ball->state;
    const Vec3 self = _place_now();
    const std::vector<DVec3> path = ball_physics::simulate(ball.p, ball.v, 7.0);
    Meeting best;
    best.late = INFINITY;
    for (size_t i = 0; i < path.size(); i += 2) {
        const Vec3 point(path[i]);
        if (point.y > EASY_HEIGHT || (_skill.tosses && flat_distance(self, point) > STANDS)) continue;
        // Less than 2 cm in a thirtieth of a second is about 0.6 m/s: such a ball hardly has a
        // direction, so he stands on his own side of it.
        const Vec3 way = i + 2 < path.size() ? flat(Vec3(path[i + 2]) - point) : Vec3(0.0f);
        const Vec3 travel =
            glm::length(way) > 0.02f ? glm::normalize(way) : normalized_or(flat(self - point), Vec3(0.0f));
        const Vec3 feet = flat(point + travel * float(ARMS));
        const double fence = ball_physics::wall_radius(point.x, point.z) - 0.35;
        Meeting here{.point = point, .feet = limit_length(feet, fence), .eta = double(i) / 60};
        // For a ball due in 2.0 s at a spot 7.8 m away: 7.8 / 5.2 + 0.15 - 2.0 = -0.35, so he is
        // there early and the search ends.
        here.late = flat_distance(self, here.feet) / RUN + GETTING_AWAY - here.eta;
        if (here.late < best.late) best = here;
        if (best.late < 0) break;
    }
    return best;
}

// Nobody else is much nearer.
bool ScriptedPlayer::_is_his(const Meeting& meeting) const {
    // If he is 12 m away, another at 7 m takes the ball (7 + 4 < 12) but one at 9 m does not, so
    // two may go for the same ball.
    constexpr float GRACE = 4;  // m
    const float own = flat_distance(_place_now(), meeting.point);
    for (int slot = 0; slot < 9; ++slot) {
        if (slot == _match.user_position) continue;
        if (flat_distance(_match.field->position(slot), meeting.point) + GRACE < own) return false;
    }
    return true;
}

void ScriptedPlayer::_chase(double dt) {
    doing = "after the ball";
    const Meeting& meeting = *_intent.meeting;
    const Vec3 ball = _match.active_ball->world_position(), self = _place_now();
    _look_at(ball, dt);
    _walk_to(meeting.feet, 0.05);
    const double eta = meeting.eta - (_match.age - _intent.thought_at);
    if (_skill.bare_handed && _match.controls->can_barehand()) return void(_hands->press(Pressed::bare_hand));
    _glove(eta < GLOVE_EARLY || glm::distance(ball, self) < 2.5f);
    _stretch_for(ball);
}

// A ball that passes him by or above him: a dive or a jump may still get it.
void ScriptedPlayer::_stretch_for(const Vec3& ball) {
    constexpr double DIVE = 0.5, WALL_JUMP = 0.48;  // s from the press until the glove is there
    const Vec3 self = _match.fielder->position();
    if (_intent.dived || glm::distance(ball, self) > 28) return;
    const BallState& state = _match.active_ball->state;
    // 0.7 s is enough, since the latest press is for a ball 0.55 s away.
    const std::vector<DVec3> path = ball_physics::simulate(state.p, state.v, 0.7);
    const auto nearest =
        std::ranges::min_element(path, {}, [&](const DVec3& at) { return flat_distance(Vec3(at), self); });
    const Vec3 passes(*nearest);
    const double time = double(nearest - path.begin()) / 60, aside = flat_distance(passes, self);
    const double height = passes.y - self.y;
    const bool may_jump = _match.controls->wall_jump_available();  // nowhere else is there a button for it
    if (may_jump && aside < 1.1 && height > EASY_HEIGHT && height < 4.1 && std::abs(time - WALL_JUMP) < 0.03) {
        _intent.dived = true;
        doing = "jumping";
        _hands->press(Pressed::jump_catch);
    } else if (aside > 1.3 && aside < 2.8 && height < 1.4 && std::abs(time - DIVE) < 0.05) {
        _intent.dived = true;
        doing = "diving";
        const Basis& eye = _match.fielder->camera()->world_transform().basis;
        const Vec3 way = normalized_or(flat(passes - self), Vec3(0.0f));
        // The stick is measured in the view: x to its right, y towards its back, so a ball
        // straight ahead gives (0, -1).
        _hands->dive({glm::dot(way, eye[0]), glm::dot(way, normalized_or(flat(eye[2]), {0, 0, 1}))});
    }
}

// Bases count from 1, and 0 means that he has none. Positions 3 and 5 share base 2 by the ball's
// side: at x = -10 position 3 goes and 5 keeps his place, at x = 10 the other way round.
int ScriptedPlayer::_own_base() const {
    const float side = _match.active_ball->world_position().x;
    switch (_match.user_position) {
        case 1: return 4;
        case 2: return 1;
        case 3: return side < 0 ? 2 : 0;
        case 4: return 3;
        case 5: return side > 0 ? 2 : 0;
        default: return 0;
    }
}

// Where he is wanted while another has the ball; and ready for a throw to him.
void ScriptedPlayer::_cover(double dt) {
    doing = "covering";
    const FieldPlay& defence = _match.field->play;
    _look_at(_match.active_ball->world_position(), dt);
    if (const int base = _own_base()) _walk_to(bag(base), 0.1);
    else _walk_to(_place(), 1);
    if (!defence.throwing || defence.receiver != _match.user_position) return;
    if (defence.throw_base == 0) _walk_to(defence.throw_target, 0.6);
    _glove(defence.throw_duration - defence.throw_time < GLOVE_EARLY);
}

void ScriptedPlayer::_hold_ball(double dt) {
    _glove(false);
    if (!_intent.had_ball) {
        _intent.had_ball = true;
        _intent.acts_at = _match.age + 0.5 * _skill.reaction;  // he knew already what he would do
        _intent.base = 0;
        _intent.throws_to = _habits.stubborn() ? int(_random.integer(1, HOME)) : _skill.throws_to;
        // Drawn once for each time he gets the ball, so he aims steadily beside the goal instead
        // of trembling about it.
        _intent.miss = Vec2{_random.normal(0, _skill.aim_error), _random.normal(0, _skill.aim_error)};
        return;
    }
    ThrowChoice choice = _match.field->throws.choose();
    if (_intent.throws_to > 0) choice = {.base = _intent.throws_to};
    MatchControls& controls = *_match.controls;
    if (controls.throwing.committed) return _walk_to(_place_now());
    if (choice.base > 0 && choice.receiver == _match.user_position) {
        doing = "running to the base";
        _hands->let_go(Pressed::throw_ball, true);
        // With a force or an appeal the bag is enough; otherwise he goes to the runner himself,
        // and to the bag if no position is known for him.
        const auto runner = choice.forced || choice.appeal ? std::nullopt : _match.runners->where(choice.runner);
        const Vec3 goal = runner ? runner->position : bag(choice.base);
        _look_at(goal + Vec3(0, 1, 0), dt);
        return _walk_to(goal, 0.05);
    }
    // Once the throw button is down the base stays fixed, so a new choice cannot turn a throw that
    // is half drawn.
    if (choice.base > 0 && !controls.throwing.throw_holding) _intent.base = choice.base;
    if (_intent.base > 0 && !_match.pickoff->holds_throw()) return _throw(dt);
    doing = "holding the ball";
    _walk_to(_place_now());
    if (controls.can_call_time()) _hands->press(Pressed::call_time);
}

// Works over several frames: press first, hold while the power grows, and let go once the view,
// the shown base and the power all agree.
void ScriptedPlayer::_throw(double dt) {
    doing = "throwing";
    MatchControls& controls = *_match.controls;
    const Vec3 goal = bag(_intent.base) + Vec3(0.1f, 1.32f, -0.25f);
    _walk_to(_place_now());
    const bool aims = _look_at(goal, dt);
    const bool near = _skill.tosses && controls.nearest_toss_base() == _intent.base;
    if (!controls.throwing.throw_holding) return void(_hands->press(near ? Pressed::glove_toss : Pressed::throw_ball));
    if (near && controls.throwing.throw_power > 0.25) _hands->let_go(Pressed::glove_toss);
    if (near) return;                                       // it finds its way
    const double far = flat_distance(_place_now(), goal);
    // At 20 m he needs (20 - 5) / 25 = 0.6 of full power; up to 7.5 m it is 0.1, from 30 m on 1.
    const double power = clamp((far - 5) / 25, 0.1, 1.0);
    const bool shown = controls.throwing.aim_state().base == _intent.base;  // it takes a moment to follow his look
    // Another base lies in the same line.
    if (aims && !shown && controls.throwing.throw_power >= 1) _hands->choose_base(_intent.base);
    if (aims && shown && controls.throwing.throw_power >= power) _hands->let_go(Pressed::throw_ball);
}

// Between the plays he goes back to his place and looks home.
void ScriptedPlayer::_wait(double dt) {
    doing = "waiting";
    _look_at({0, 1.2f, 0}, dt);
    _walk_to(_match.kind == MatchKind::situation ? _place_now() : _place(), 0.3);  // in a set piece he stands right
}

// --- his hands

Vec3 ScriptedPlayer::_place_now() const {
    const bool runs = _match.mode == UserMode::running || _match.mode == UserMode::dugout;
    return runs ? _match.runner->carrier().position : _match.field->position(_match.user_position);
}
Vec3 ScriptedPlayer::_place() const { return _match.field->actors[size_t(_match.user_position)]->home(); }

void ScriptedPlayer::_glove(bool up, bool high) {
    if (up == _intent.glove_up || _match.mode == UserMode::catching) return;  // a catcher's mitt is always up
    const Pressed button = high ? Pressed::jump_catch : Pressed::catch_ball;
    if (!up) _hands->let_go(button);
    // Counts as up only when the press returned true; otherwise the next call tries again.
    _intent.glove_up = up && _hands->press(button);
}

// Turns towards the point by at most `turn * dt` and tells whether the view was on it before this
// turn. The aiming error shifts the point itself, so on target can mean beside the goal.
bool ScriptedPlayer::_look_at(const Vec3& point, double dt) {
    const Camera& eye = *_match.role()->camera();
    const Vec3 way = point - eye.world_position(), look = -eye.world_transform().basis[2];
    const auto height = [](const Vec3& v) { return std::atan2(v.y, glm::length(Vec2(v.x, v.z))); };
    const double aside = wrap_angle(yaw_of(way.x, way.z) - yaw_of(look.x, look.z)) + _intent.miss.x;
    const double up = clamp(double(height(way)), -1.0, 1.2) - height(look) + _intent.miss.y;
    const double most = _skill.turn * dt;
    const double scale = PIXEL * _match.stage.preferences.values.sensitivity;
    _hands->look(Vec2(-clamp(aside, -most, most), -clamp(up, -most, most)) / float(scale));
    return std::abs(aside) < 0.05 && std::abs(up) < 0.1;
}

void ScriptedPlayer::_walk_to(const Vec3& point, double within, float slows_from) {
    const Vec3 way = flat(point - _place_now());
    const float distance = glm::length(way);
    if (distance <= within) return _hands->walk(Vec2(0.0f));
    const Basis& eye = _match.role()->camera()->world_transform().basis;
    const Vec3 right = normalized_or(flat(eye[0]), {1, 0, 0}), back(-right.z, 0, right.x);
    // Slowing from 2.5 m, he is at 0.4 of the stick with 1 m to go; the floor of 0.07 is what
    // 0.175 m would give, so the last steps do not creep.
    const Vec3 stick = way / distance * clamp(distance / slows_from, 0.175f / slows_from, 1.0f);
    _hands->walk({glm::dot(stick, right), glm::dot(stick, back)});
}
