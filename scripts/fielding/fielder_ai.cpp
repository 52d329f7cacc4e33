/*
 * Turns the session's ball forecast into a place for the feet and a moment to press. physics_step
 * first updates the fielder's own place, then _plan searches the path for a point he can reach in
 * time, runs him there and presses at the catch's lead. Without such a point it tries a dive, a
 * late catch or a chase. The button handlers leave their wishes for a live ball in the queued and
 * dive fields, which the plan and _serve_player use up.
 */
#include "scripts/fielding/fielder_ai.h"

#include <algorithm>

#include "engine/scene/tree.h"

using namespace engine;

static constexpr double REACTION = 0.16;                   // s
static constexpr double ACCEL = 14, TOP_SPEED = 6.6;       // m/s², m/s
static constexpr double DIVE_WAIT = 0.25;                  // s that a dive may be held back
static constexpr double LOW_BALL = 0.85;                   // m above the feet
static constexpr double NOD_TIME = 0.8;                    // s before a low ball, from when the view follows it down
static constexpr double LONGEST_RETURN = 6;                // s that the coach waits for him, who may be held up
static constexpr double CHARGE_SPEED = 1.6;                // m/s from which a low ball is taken on the run

// Speeds up at ACCEL to the top speed of that direction, then holds it. Straight ahead from rest,
// 5 m take 1.56 m and 0.47 s of speeding up, then 3.44 m at 6.6 m/s: 0.99 s in all. A direction
// shorter than 0.01 counts as straight ahead.
double FielderAi::run_time(double distance, double speed, const Vec2& direction) {
    const float length = glm::length(direction);
    const Vec2 way = length < 0.01f ? Vec2(0.0f) : direction / length;
    const double top = TOP_SPEED * (1 - (1 - Player::SPRINT_SCALE_SIDE) * std::abs(way.x) -
                                    (1 - Player::SPRINT_SCALE_BACK) * std::max(way.y, 0.0f));
    const double start = clamp(speed, 0.0, top), speeding_up = (top * top - start * start) / (2 * ACCEL);
    if (distance <= speeding_up) return (std::sqrt(start * start + 2 * ACCEL * distance) - start) / ACCEL;
    return (top - start) / ACCEL + (distance - speeding_up) / top;
}

FielderAi::FielderAi() : Node("FielderAi") {
    set_physics_priority(-10);
    set_physics_steps(true);
}

void FielderAi::setup(Player& fielder, Fungo& session) {
    walker = &fielder;
    fungo = &session;
}

void FielderAi::on_enter_tree() { _random.reseed(4242); }

// --- the player's buttons

void FielderAi::request(CatchKind kind, bool hold, bool chosen) {
    // A catch under way keeps its kind: a held button is passed on to it as a hold, a plain press
    // is dropped.
    if (walker->catching()) {
        if (hold) walker->hold_catch(walker->catching().kind);
        return;
    }
    // With a ball in play the wish is only stored, and a later press replaces it.
    if (fungo->ball_live()) {
        queued_kind = kind;
        queued_explicit = chosen;
        queued_hold = hold;
        return;
    }
    const CatchKind now = chosen ? kind : fungo->auto_kind();
    hold ? walker->hold_catch(now) : walker->play_catch(now);
}

void FielderAi::request_dive(CatchKind kind, double turn) {
    queued_kind = CatchKind::none;
    // How much too soon the dive was asked for. With a lead of 0.3 s and the ball 0.45 s away it
    // is 0.15 s early and waits; at 0.7 s it is beyond DIVE_WAIT and starts at once.
    const double early = fungo->dive_eta - catch_facts(kind).lead;
    if (fungo->ball_live() && fungo->dive_soon == kind && early > 0.03 && early <= DIVE_WAIT) {
        dive_kind = kind;
        dive_aim = turn;
        dive_time = _clock;
        return;
    }
    walker->start_dive(kind, turn);
}

void FielderAi::release() {
    queued_hold = false;
    walker->release_catch();
}

void FielderAi::_serve_player() {
    if (dive_kind != CatchKind::none) {
        // Due when the hint changes, its moment comes, the wait runs out or the ball is dead. The
        // kind is cleared before the start, so one request gives one dive.
        const bool due = fungo->dive_soon != dive_kind || fungo->dive_eta <= catch_facts(dive_kind).lead + 0.01 ||
                         _clock - dive_time >= DIVE_WAIT || !fungo->ball_live();
        if (due) {
            const CatchKind kind = std::exchange(dive_kind, CatchKind::none);
            if (fungo->ball_live() || !walker->catching()) walker->start_dive(kind, dive_aim);
        }
    }
    const bool waits = queued_kind != CatchKind::none && !walker->catching();
    // Last call for a press that the plan has not used up.
    if (waits && fungo->ball_live() && fungo->intercept_time < 0.12) {
        _press(queued_explicit ? queued_kind : fungo->auto_kind());
        pressed = true;
    }
}

// --- what it does with the body

bool FielderAi::_press(CatchKind kind) {
    if (!assist) {
        walker->play_catch(kind);
        return true;
    }
    // The assist adds no catch of its own: without a waiting press nothing starts. The press is
    // used up even if no catch comes of it, and the answer tells whether one runs.
    if (queued_kind == CatchKind::none) return false;
    const CatchKind chosen = queued_explicit ? queued_kind : kind;
    queued_hold ? walker->hold_catch(chosen) : walker->play_catch(chosen);
    queued_kind = CatchKind::none;
    return bool(walker->catching());
}

bool FielderAi::_press_hinted_dive() {
    if (assist || !fungo->dive_due()) return false;
    // From here on true means that a dive was tried, which settles the tick; whether it began is
    // kept in pressed.
    if (fungo->dive_eta > catch_facts(fungo->dive_soon).lead + timing_error + 0.02) return false;
    pressed = walker->start_dive(fungo->dive_soon, fungo->dive_soon_turn);
    return true;
}

void FielderAi::_steer(const Vec2& stick) {
    if (!assist) {
        walker->steer(stick);
    } else {
        walker->guide(move_assist ? stick : Vec2(0.0f));
    }
}

void FielderAi::_look_at(const Vec3& point, double rate, double dt) {
    if (assist) return;
    const Vec3 way = point - walker->camera()->world_position();
    // The share of the remaining angle closed in this tick: at rate 10 and 1/60 s a sixth. The cap
    // at 1 keeps a long tick from overshooting.
    const double level = glm::length(Vec2(way.x, way.z)), share = std::min(1.0, dt * rate);
    if (level < 0.4) return;
    const Vec3 from_feet = point - walker->world_position();
    // The body stops turning once the ball is within 3 m or 0.9 s. The spot for the feet is worked
    // out from the body's basis, so a late turn would shift it.
    if (glm::length(Vec2(from_feet.x, from_feet.z)) > 3 && (!fungo->ball_live() || fungo->intercept_time > 0.9)) {
        walker->set_basis(turn_y(lerp_angle(walker->yaw(), yaw_of(way.x, way.z), share)));
    }
    if (walker->has_looked()) return;  // somebody else nods for him
    walker->set_pitch(lerp(walker->pitch(), _elevation(point), share));
}

double FielderAi::_elevation(const Vec3& point) const {
    const Vec3 way = point - walker->camera()->world_position();
    return clamp(double(std::atan2(way.y, glm::length(Vec2(way.x, way.z)))), Player::MIN_PITCH, Player::MAX_PITCH);
}

// The glove goes where the eye looks. Whoever asks for a low ball and leaves his view alone sees it into the glove, and
// then what he saw before.
void FielderAi::_nod_for_player(double dt) {
    if (walker->has_looked() || walker->is_diving()) return _players_pitch.reset();
    const bool asked = queued_kind != CatchKind::none || walker->catching();
    const bool low = fungo->intercept && fungo->intercept->y - walker->world_position().y < LOW_BALL;
    if (fungo->ball_live() && asked && low && fungo->intercept_time < NOD_TIME) {
        if (!_players_pitch) _players_pitch = walker->pitch();
        const double down = _elevation(fungo->ball->world_position());
        // The minimum lets the nod only lower the view; a ball above his gaze leaves it where it
        // is.
        walker->set_pitch(std::min(walker->pitch(), lerp(walker->pitch(), down, ease_fraction(10, dt))));
    } else if (_players_pitch && !fungo->ball_live()) {
        walker->set_pitch(lerp(walker->pitch(), *_players_pitch, ease_fraction(5, dt)));
        if (std::abs(walker->pitch() - *_players_pitch) < 0.01) _players_pitch.reset();
    }
}

FielderAi::Vec2 FielderAi::_local_way(const Vec3& to) const {
    // A vector times a rotation matrix applies the inverse, here world to body. Ahead is negative
    // in the result's y.
    const Vec3 local = (to - walker->world_position()) * walker->transform().basis;
    return {local.x, local.z};
}

void FielderAi::_run_to(const Vec3& spot, double from) {
    const Vec2 way = _local_way(spot);
    const double distance = glm::length(way);
    // Full stick down to 0.55 m, half at 0.275 m, and no less than 0.2 until he is within from.
    // Stopping there also keeps a distance of zero out of the division.
    _steer(distance > from ? way * float(clamp(distance / 0.55, 0.2, 1.0) / distance) : Vec2(0.0f));
}

// Running after a ball is no choice of a place, however long he goes on with it.
void FielderAi::_keep_place() {
    const bool walks = assist && glm::length(walker->own_input()) >= 0.05f;
    const bool between = !fungo->ball_live() && !fungo->throw_goes_on();
    // Judged only on the tick in which a walk begins, so one begun during a play does not become a
    // choice when the ball is dead.
    if (walks && !_walks) _chooses_place = between;
    if (!walks && (!between || walker->ground_speed() < 0.3)) _chooses_place = false;  // he has come to rest
    _walks = walks;
    if (!place || _chooses_place) place = walker->world_position();
}

void FielderAi::_return(double dt) {
    _run_to(*place, 0.3);
    // He counts as back at 0.5 m although he runs on to 0.3 m, so the coach does not wait for the
    // last steps.
    const bool away = (!assist || move_assist) && glm::length(_local_way(*place)) > 0.5f;
    _return_time = away ? _return_time + dt : 0;
    if (away && _return_time < LONGEST_RETURN) fungo->wait_for_fielder();
}

// --- the plan

std::optional<FielderAi::Pick> FielderAi::_reachable(const Fungo::Ahead& at, double reaction) const {
    const float height = at.point.y - walker->world_position().y;
    const CatchKind kind = select_catch({0, height, 0}, 0);
    // Where the feet must be for the pose's glove pocket to lie on the ball's point.
    Vec3 spot = at.point - walker->transform().basis * Vec3(catch_facts(kind).pocket);
    spot.y = walker->world_position().y;
    const Vec2 way = _local_way(spot);
    const double distance = std::max(0.0, glm::length(way) - 0.1);
    // From rest, 3 m straight ahead with 0.16 s of reaction and a lead of 0.3 s: 0.16 + 0.675 +
    // 0.15, so the sample must be at least 0.985 s away.
    const double needed = reaction + run_time(distance, walker->ground_speed(), way) + catch_facts(kind).lead / 2;
    if (needed > at.time) return {};
    return Pick{spot, at.time, kind};
}

std::optional<FielderAi::Pick> FielderAi::_pick(const std::vector<Fungo::Ahead>& path) const {
    // Time in flight uses up the reaction: 0.1 s after the launch 0.06 s are left, after 0.16 s
    // none.
    const double reaction = std::max(0.0, REACTION - fungo->live_time), feet = walker->world_position().y;
    // Who holds his glove before his eyes and looks level has it there, not over his head.
    const bool glove_waits = walker->catching().follows && walker->catching().kind != CatchKind::overhead;
    for (int stage = 0; stage < 3; ++stage) {  // easy heights first, a jump last
        for (size_t i = 0; i < path.size(); ++i) {
            const double height = path[i].point.y - feet;
            if (path[i].time < 0.06 || height > (stage == 2 ? 2.55 : 2.25)) continue;
            if (glove_waits && stage < 2 && height > 1.85) continue;
            const double rise = i + 1 < path.size() ? (path[i + 1].point.y - path[i].point.y) * Fungo::SAMPLE_RATE : 0;
            // The first pass takes a point above 1.85 m only if the ball falls faster than 7 m/s
            // there. The second drops that condition, the third raises the limit from 2.25 to 2.55
            // m. Within a pass the first reachable sample wins.
            if (stage == 0 && height > 1.85 && rise >= -7) continue;
            if (const auto pick = _reachable(path[i], reaction)) return pick;
        }
    }
    return {};
}

bool FielderAi::_caught_after_bounce(const Pick& pick, const std::vector<Fungo::Ahead>& path) const {
    return std::ranges::any_of(path,
                               [&](const Fungo::Ahead& at) { return at.time < pick.arrive && at.point.y < 0.06f; });
}

std::optional<FielderAi::Vec3> FielderAi::_chase_goal(const std::vector<Fungo::Ahead>& path) const {
    std::optional<Vec3> goal, ground;
    float nearest = INFINITY;
    for (const Fungo::Ahead& at : path) {
        const float distance = glm::length(_local_way(at.point));
        if (at.time >= 0.05 && at.point.y - walker->world_position().y < 1.6f && distance < nearest) {
            nearest = distance;
            goal = at.point;
        }
        if (!ground && at.point.y < 0.06f) ground = at.point;
    }
    // A ball still in the air that comes down more than 1 m ahead is met where it lands, not at
    // the sample nearest to him.
    if (!fungo->ball_bounced && ground && _local_way(*ground).y < -1) return ground;
    return goal;
}

// Nothing on the path can be reached standing. True when that settles the tick.
bool FielderAi::_without_pick(const std::vector<Fungo::Ahead>& path, double dt) {
    if (_press_hinted_dive()) {
        _watch_ball(dt);
        return true;
    }
    const bool dive_considered = !assist && fungo->dive_due();
    const CatchKind kind = fungo->auto_kind();
    if (!dive_considered && fungo->intercept && glm::distance(*fungo->intercept, fungo->pocket_world()) < 1.1f &&
        fungo->intercept_time < catch_facts(kind).lead + 0.02) {
        pressed = _press(kind);
        _watch_ball(dt);
        return true;
    }
    const auto goal = _chase_goal(path);
    // Within 1 m there is nothing to chase and the plan goes on to its last resort. The limit also
    // keeps a zero vector from being normalized.
    if (!goal || glm::length(_local_way(*goal)) <= 1) return false;
    _steer(glm::normalize(_local_way(*goal)));
    _watch_ball(dt);
    return true;
}

void FielderAi::_plan(double dt) {
    const bool live = fungo->ball_live();
    if (!live) {
        last_arrive = INFINITY;
        // A press left over from this ball must not start a catch for the next.
        if (assist) queued_kind = CatchKind::none;
    }
    if (walker->throwing()) {
        if (assist) _steer(Vec2(0.0f));
        return;
    }
    if (fungo->throw_goes_on()) {
        _steer(Vec2(0.0f));
        return _look_at(fungo->ball->world_position(), 6, dt);
    }
    if (!live) {
        _return(dt);
        pressed = false;
        // Drawn anew in each tick that gets here; the last value holds for the coming ball. Skill
        // 0 gives up to 0.03 s either way, skill 1 up to 0.009 s.
        timing_error = assist ? 0 : _random.range(-0.03, 0.03) * (1 - 0.7 * skill);
        return _look_at(home_look, 3, dt);
    }

    const std::vector<Fungo::Ahead> path = fungo->trajectory_from_now();
    std::optional<Pick> pick = _pick(path);
    const bool idle = !pressed && !walker->catching();
    // A point behind the first bounce is given up here, so that a dive or a run to the landing
    // point gets its turn.
    if (pick && idle && !fungo->ball_bounced && fungo->current != "grounder" && _caught_after_bounce(*pick, path))
        pick.reset();
    if (!pick && idle && _without_pick(path, dt)) return;
    if (!pick) {
        // The point he ran for has just dropped out of the forecast: he still tries the catch last
        // planned.
        if (idle && last_arrive < 0.6) pressed = _press(last_kind);
        _steer(Vec2(0.0f));
        return _watch_ball(dt);
    }
    if (!idle) {
        walker->is_diving() ? _steer(Vec2(0.0f)) : _run_to(pick->spot, 0.15);
        return _watch_ball(dt);
    }

    const double speed = walker->ground_speed();
    const CatchKind kind = pick->kind == CatchKind::low && speed > CHARGE_SPEED ? CatchKind::charge : pick->kind;
    last_arrive = pick->arrive;
    last_kind = kind;
    _run_to(pick->spot, 0.06);
    _watch_ball(dt);
    // Too far to arrive even at 85 % of his speed with 0.6 m to spare. At 6 m/s and 0.4 s that
    // allows 2.64 m. While short he holds the press back until 0.22 s before the ball.
    const bool short_of = glm::length(_local_way(pick->spot)) > 0.6 + pick->arrive * speed * 0.85;
    if (short_of && _press_hinted_dive()) return;
    if (short_of && pick->arrive > 0.22) return;
    if (pick->arrive <= catch_facts(kind).lead + timing_error) pressed = _press(kind);
}

void FielderAi::physics_step(double dt) {
    _clock += dt;
    // Forgetting the place makes him take the spot where he stands when he is enabled again.
    if (!enabled) return place.reset();
    if (!walker || !fungo || walker->paused()) return;
    // Has to come before the plan, which runs him back to the place and relies on there being one.
    _keep_place();
    _plan(dt);
    if (!assist) return;
    _serve_player();
    _nod_for_player(dt);
}
