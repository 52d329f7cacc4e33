// What is foretold of the ball in play, and how it is judged.
#include <algorithm>
#include <span>

#include "scripts/characters/fp_arms.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/fielding/fungo.h"

using namespace engine;
using fielding_receive::distance_to_segment;

static constexpr double LOW_BALL = 0.35;       // m: lower ones are taken at a dive's low reach

// --- the path ahead

std::span<const Vec3> Fungo::_next_samples(size_t count) const {
    // The small addend keeps rounding from choosing the sample before: at 0.5 s the index has to
    // be 30, not 29. The limit to the size gives an empty span once the path has run out.
    const size_t from = std::min(size_t(live_time * SAMPLE_RATE + 1e-6), samples.size());
    return std::span(samples).subspan(from, std::min(count, samples.size() - from));
}

// The index comes from the address, so the sample must be a reference into samples, never a copy.
// For sample 45 at a live_time of 0.5 s this gives 0.25 s. The first of the next samples may lie
// up to a tick of the path in the past, with a time just below zero.
double Fungo::_time_of(const Vec3& sample) const { return double(&sample - samples.data()) / SAMPLE_RATE - live_time; }

std::vector<Fungo::Ahead> Fungo::trajectory_from_now() const {
    std::vector<Ahead> path;
    const auto rest = _next_samples(samples.size());
    path.reserve(rest.size());
    for (const Vec3& point : rest) path.push_back({point, _time_of(point)});
    return path;
}

// On a tie the earlier sample stays. Null when no path or no place is left to compare.
const Vec3* Fungo::_nearest_sample(size_t count, const std::vector<Vec3>& places) const {
    const Vec3* best = nullptr;
    float nearest_yet = INFINITY;
    for (const Vec3& point : _next_samples(count)) {
        for (const Vec3& place : places) {
            const float distance = glm::distance(point, place);
            if (distance >= nearest_yet) continue;
            nearest_yet = distance;
            best = &point;
        }
    }
    return best;
}

void Fungo::_update_intercept() {
    if (resolved) return;
    // In a dive the next 2 s are compared with both places the glove can reach. intercept_time is
    // left as it was, and without samples the old intercept stays too.
    if (fielder->is_diving()) {
        const auto [reach, low] = fielder->dive_reach();
        if (const Vec3* at = _nearest_sample(120, {reach, low})) {
            intercept = *at;
            fielder->set_predicted_landing_point(*at);
        }
        return;
    }
    const Vec3* at = _nearest_sample(240, {pocket_world()});
    if (!at) return;
    intercept = *at;
    intercept_time = _time_of(*at);
    if (intercept_time < 2.2) fielder->set_predicted_landing_point(_receive_point());
}

// Where the body's glove should meet the ball: before the eyes, or ahead of the feet.
Fungo::Vec3 Fungo::_receive_point() const {
    // Follows the ball only while it comes nearer to the eye and takes its entry into the sphere
    // before it. Failing that, a high intercept is used as it is, and for a low one the first low
    // point no more than 0.62 m ahead. The intercept must be set before the call.
    constexpr float BEFORE_EYE = 0.5f, AHEAD = 0.62f, LOW = 0.8f;  // m
    const Vec3 eye = fielder->camera()->world_position();
    const float feet = fielder->world_position().y;
    const Vec3* previous = nullptr;
    for (const Vec3& point : _next_samples(240)) {
        const float distance = glm::distance(point, eye);
        if (previous && distance > glm::distance(*previous, eye) + 0.001f) break;
        if (distance <= BEFORE_EYE && point.y - feet > LOW) {
            if (!previous) return point;
            // Where the way from the one before enters the sphere.
            const Vec3 way = point - *previous, from = *previous - eye;
            const float a = glm::dot(way, way), b = glm::dot(from, way),
                        c = glm::dot(from, from) - BEFORE_EYE * BEFORE_EYE;
            const float root = b * b - a * c;
            if (c <= 0 || a <= 0 || root < 0) return point;
            // The smaller root is the entry. From 0.8 m to 0.3 m straight at the eye: a = 0.25, b
            // = -0.4, c = 0.39, root = 0.0625, so the share is 0.6 and the point lies 0.5 m away.
            return *previous + way * clamp((-b - std::sqrt(root)) / a, 0.0f, 1.0f);
        }
        previous = &point;
    }
    if (intercept->y - feet >= LOW) return *intercept;
    for (const Vec3& point : _next_samples(240)) {
        if (point.y - feet < LOW && -fielder->to_local(point).z <= AHEAD) return point;
    }
    return *intercept;
}

void Fungo::_update_view_intercept() {
    if (manual_controls) {
        fielder->set_receive_hint(fielding_receive::approach_hint(*fielder, ball));
        fielder->lead_glove(fielding_receive::target(*fielder, *ball));
        fielder->set_ball_flight(ball->world_position(), Vec3(ball->velocity()), ball_physics::GRAVITY, 0);
        return;
    }
    // While he inspects something, the glove gets no point to go to.
    fielder->lead_glove(fielder->inspecting() ? std::nullopt : _point_before_eye());
}

// Where the glove before the eye can meet the ball: half a metre ahead, or where it comes nearest to that.
std::optional<Vec3> Fungo::_point_before_eye() const {
    constexpr float AHEAD = 0.5f, REACH = 1.0f, LOW_REACH = 1.6f;  // m
    constexpr Vec3 WAITING(-0.1f, -0.1f, -AHEAD);
    constexpr double SOON = 0.6;                 // s: no arm is in the picture before it has to be
    constexpr float LOW = 0.85f;                 // m above the feet: to a low ball he gets down in time
    const Camera& eye = *fielder->camera();
    std::optional<Vec3> best, before, passing;
    double time = 0;
    for (const Vec3& sample : _next_samples(180)) {
        const Vec3 point = eye.to_local(sample);
        if (!best || glm::distance(point, WAITING) < glm::distance(*best, WAITING)) {
            best = point;
            time = _time_of(sample);
        }
        // Share of the step at which the ball crosses the plane half a metre ahead: from z = -0.8
        // to -0.3 it is 0.6. The two conditions keep the divisor above zero.
        if (before && before->z < -AHEAD && point.z >= -AHEAD)
            passing = lerp(*before, point, (-AHEAD - before->z) / (point.z - before->z));
        before = point;
    }
    if (!best) return {};
    const bool low = eye.to_world(*best).y - fielder->world_position().y < LOW;
    if (glm::distance(*best, WAITING) > (low ? LOW_REACH : REACH)) return {};
    // A low ball skips the wait for SOON, as getting down takes time, and has the longer reach.
    if (low) return eye.to_world(*best);
    if (time > SOON) return {};
    // The crossing is finer than the samples, but it counts only if it belongs to the same
    // approach, within 0.5 m of the best point.
    if (passing && glm::distance(*passing, *best) < REACH / 2) best = passing;
    return eye.to_world(*best);
}

// Tries each dive against each point of the next 1.6 s and keeps the pair with the lowest score.
// The hints are cleared first, so every early return leaves none.
void Fungo::_update_dive_hint() {
    dive_eta = 0;
    dive_soon = CatchKind::none;
    if (resolved || fielder->is_diving() || fielder->throwing() || !fielder->on_floor()) return;

    // A vector times the basis is the turn into his own frame, where running forward is -z.
    const Vec3 run = Vec3(fielder->velocity.x, 0, fielder->velocity.z) * fielder->transform().basis;
    const double lying = ball_physics::RADIUS + 0.01;
    bool bounced = ball_bounced;
    CatchKind best = CatchKind::none;
    double best_score = INFINITY, turn = 0, eta = 0;
    for (const Vec3& point : _next_samples(96)) {
        const double time = _time_of(point);
        const bool bounced_before = bounced;
        bounced = bounced || (time > 0 && point.y <= ball_physics::ground_height(point.x, point.z) + lying);
        if (time < 0.04) continue;
        const Vec3 at = fielder->to_local(point);
        const bool within_reach = std::abs(at.x) < 1.2f && at.y < 2.35f && at.z > -1.35f && at.z < 0.7f;
        // Gives up the dives found for earlier points as well. A ball that has yet to bounce
        // before it gets to him does not count here, since a dive may still take it in the air.
        if (within_reach && (ball_bounced || !bounced_before)) return;  // he gets it standing
        for (const CatchFacts& dive : all_catches()) {
            if (!is_dive(dive.kind)) continue;
            const MotionFacts& motion = motion_facts(dive.kind);
            const bool slide = dive.kind == CatchKind::slide, low = motion.reach_low && at.y < LOW_BALL;
            if (slide && (run.z > -2.6f || bounced_before)) continue;
            const Vec3 reach = low ? *motion.reach_low : motion.reach.value_or(Vec3(0.0f));
            const double contact = low ? LOW_DIVE_LEAD : dive.lead;
            // The run carries him on until the glove is there, so the ball is measured from that
            // later place. A slide is reckoned without it.
            const Vec3 carry = slide ? Vec3(0.0f) : run * float(dive_carry(contact));
            const Vec2 off(at.x - carry.x, at.z - carry.z), to(reach.x, reach.z);
            const double angle = wrap_angle(std::atan2(off.y, off.x) - std::atan2(to.y, to.x));
            const double beyond = glm::length(off) - glm::length(to);
            if (std::abs(angle) >= (slide ? 0.35 : 0.85) || beyond <= -1.1 || beyond >= 0.55) continue;
            if (at.y >= (slide ? 0.95f : 1.4f)) continue;
            // Weighs seconds, metres and radians together: being 0.1 s off costs as much as 0.25 m
            // too far.
            const double score =
                2.5 * std::abs(time - contact) + std::abs(beyond) + std::abs(at.y - reach.y) + 0.4 * std::abs(angle);
            if (score >= best_score) continue;
            best_score = score;
            best = dive.kind;
            // The angle grows from x towards z, which is against a turn about the y axis, hence
            // the sign.
            turn = -angle;
            // Shifted so that dive_eta minus the dive's lead is the moment to start, for the low
            // reach too. Without the low reach it is simply the time of the ball.
            eta = time - contact + dive.lead;
        }
    }
    if (best == CatchKind::none) return;
    dive_eta = eta;
    if (eta < 1.3) {
        dive_soon = best;
        dive_soon_turn = turn;
    }
}

CatchKind Fungo::auto_kind() const {
    if (!ball_live() || !intercept) return CatchKind::plain;
    return select_catch(fielder->to_local(*intercept), -(fielder->velocity * fielder->transform().basis).z);
}

// --- judging

void Fungo::_judge() {
    // The glove goes before the body and the body before a pass, so one tick gives one judgement
    // at most. The first try at a catch is noted before that, as the result may end the play.
    if (resolved) return;
    const Vec3 from = ball->previous_position, to = ball->world_position();
    if (fielder->catching() && !press_seen) {
        press_seen = true;
        press_kind = fielder->catching().kind;
        press_lead = intercept_time;
    }
    if (_judge_glove(from, to)) {
        _resolve("caught");
    } else if (_hits_body(from, to)) {
        const DVec3 v = ball->velocity();
        // Drawn one after the other in statements of their own: the order of draws has to stay
        // fixed for a seed to repeat a session.
        const double x = rng.range(-1, 1), z = rng.range(-1, 1);
        ball->deflect({-0.18 * v.x + x, 0.18, -0.18 * v.z + z});
        _resolve("body");
    } else {
        _judge_passing(to);
    }
}

bool Fungo::_judge_glove(const Vec3& from, const Vec3& to) {
    if (manual_controls) {
        const Vec3 glove = view_pocket_world(false);
        const bool taken = fielding_receive::contact(*fielder, from, to, _last_pocket);
        // Stored after the contact test, which needs the pocket of the tick before.
        _last_pocket = glove;
        if (fielder->can_receive()) nearest = std::min(nearest, distance_to_segment(glove, from, to));
        return taken;
    }
    if (!fielder->catching()) return false;
    const CatchFacts& facts = catch_facts(fielder->catching().kind);
    if (fielder->catching().time < facts.from || fielder->catching().time > facts.to) return false;
    const Vec3 glove = fielder->is_diving() ? pocket_world() : view_pocket_world(false);
    const double distance = distance_to_segment(glove, from, to), now = glm::distance(to, glove);
    nearest = std::min(nearest, distance);
    const bool armed = std::isfinite(_armed_distance);
    if (distance > CATCH_RADIUS) return armed;
    // Taken when it comes no nearer any more.
    if (armed && (now >= _armed_distance || now < 0.06)) return true;
    // Within reach the ball is first only armed, then taken once it stops coming nearer, is under
    // 6 cm away, or has left the radius again. With 0.42, 0.20 and 0.31 m in three ticks it is
    // taken in the third.
    _armed_distance = now;
    return false;
}

bool Fungo::_hits_body(const Vec3& from, const Vec3& to) {
    const Vec3 feet = fielder->world_position();
    if (fielder->catching() || to.y - feet.y >= 1.8f) return false;
    // Heights are pressed into the body's range, so the test is about the distance from an upright
    // axis through the feet.
    const auto beside_body = [&](const Vec3& p) { return Vec3(p.x, clamp(p.y, feet.y + 0.1f, feet.y + 1.75f), p.z); };
    const Vec3 now = beside_body(to);
    return distance_to_segment({feet.x, now.y, feet.z}, beside_body(from), now) < 0.22;
}

// A ball that nobody stopped.
void Fungo::_judge_passing(const Vec3& at) {
    const DVec3 v = ball->velocity();
    const Vec3 away = at - (fielder->is_diving() ? pocket_world() : fielder->world_position());
    // Past him means moving away on the ground plane and more than 1.1 m off. An armed ball and
    // the first 0.3 s of a dive are exempt, as the glove may still get it.
    const bool leaving = away.x * v.x + away.z * v.z > 0 && glm::length(Vec2(away.x, away.z)) > 1.1f;
    const bool dive_begins = fielder->is_diving() && fielder->catching().time < 0.3;
    if (leaving && !std::isfinite(_armed_distance) && !dive_begins && live_time > 0.3) {
        // nearest stays infinite if no glove was ready, so a ball that he did not try for is
        // missed, not bobbled.
        if (nearest > BOBBLE_RADIUS) return _resolve("missed");
        const double x = rng.range(-1.5, 1.5), up = rng.range(1.0, 2.4), z = rng.range(-1.5, 1.5);
        ball->deflect({-0.15 * v.x + x, up, -0.15 * v.z + z});
        _pop->set_world_position(at);
        _pop->play();
        return _resolve("bobble");
    }
    if (current == "fly" && ball->state.bounces > 0) return _resolve("dropped");
    if (ball->state.stopped || live_time > FLIGHT) _resolve("missed");
}
