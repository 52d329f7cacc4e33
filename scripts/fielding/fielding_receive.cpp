/*
 * Judges catches by geometry in the world and in the fielder's frame. target and approach_hint run
 * the ball's flight ahead and choose the sample closest to glove or body, while contact looks back
 * at the step just made. All of them leave out a fielder who cannot take a ball at the moment, and
 * answer empty or false.
 */
#include "scripts/fielding/fielding_receive.h"

#include "scripts/characters/fp_arms.h"

using namespace engine;

namespace fielding_receive {

static constexpr double BAREHAND_REACH = 0.5;           // m, for both limits
static constexpr double CEILING = 2.3, HIGH_CEILING = 2.7;  // m above the feet
static constexpr float TELEPORT = 1.2f;                 // m: a glove that moved farther in one step was put there
static constexpr double DROP_RADIUS = 0.34;             // m

Vec3 pocket(const Player& fielder) {
    return fielder.bare_handed() ? fielder.throw_hand_world() : fielder.glove_pocket_world();
}

Vec3 seated_pocket(const Player& fielder) {
    if (fielder.bare_handed()) return fielder.throw_hand_world();
    const Skeleton& body = fielder.inspecting() ? *fielder.avatar_skeleton() : *fielder.fp_arms()->skeleton;
    const int hand = (fielder.inspecting() ? fielder.bones() : fielder.fp_arms()->bones).arm.left.end;
    // Orthonormalizing takes any scale out of the bone's basis, so the ball is lifted 2 cm off the
    // palm whatever the size of the rig.
    const Vec3 normal = orthonormalized(body.world_pose(hand).basis) * fielder.fp_arms()->hand_frames.left[2];
    return pocket(fielder) + normal * 0.02f;
}

std::optional<Vec3> target(const Player& fielder, const Baseball& ball) {
    const Catch& now = fielder.catching();
    if (!now.follows || !now.held || now.dives() || fielder.holds_ball() || !ball.live) return {};
    const bool high = now.kind == CatchKind::overhead, bare = now.bare;
    const double from_reference = bare ? BAREHAND_REACH : high ? HIGH_REFERENCE_LIMIT : REFERENCE_LIMIT;
    const bool low = now.kind == CatchKind::low;
    const double from_glove = bare ? BAREHAND_REACH : high ? HIGH_MAX_REACH : low ? LOW_MAX_REACH : MAX_REACH;
    const Vec3 glove = pocket(fielder), reference = fielder.manual_receive_reference();
    std::optional<Vec3> best;
    // Starting at the limit makes the search for the nearest sample reject those out of reach as
    // well.
    double nearest = from_glove;
    for (const DVec3& place : ball_physics::simulate(ball.state.p, ball.state.v, 0.7)) {
        const Vec3 point(place);
        if (glm::distance(point, reference) > from_reference) continue;
        const Vec3 local = fielder.to_local(point);
        // The point must lie at least 15 cm in front of him, not much below his feet and under the
        // ceiling.
        if (local.y < -0.12f || local.y > float(high ? HIGH_CEILING : CEILING) || local.z > -0.15f) continue;
        const double distance = glm::distance(point, glove);
        if (distance > nearest) continue;
        nearest = distance;
        best = point;
    }
    return best;
}

std::optional<Vec3> approach_hint(const Player& fielder, const Baseball* ball) {
    if (!ball || !ball->live || fielder.holds_ball()) return {};
    std::optional<Vec3> best;
    float nearest = 1.8f;
    for (const DVec3& place : ball_physics::simulate(ball->state.p, ball->state.v, 1.0)) {
        const Vec3 local = fielder.to_local(Vec3(place));
        const float distance = glm::length(Vec2(local.x, local.z));
        if (local.z > 0.35f || distance > nearest) continue;
        nearest = distance;
        best = local;
    }
    return best;
}

bool contact(const Player& fielder, const Vec3& ball_before, const Vec3& ball, std::optional<Vec3> pocket_before) {
    if (!fielder.can_receive()) return false;
    const Vec3 now = pocket(fielder);
    // After a jump of the glove its present place serves for both ends, or the sweep would catch
    // balls along the way it never travelled.
    const Vec3 before = pocket_before && glm::distance(*pocket_before, now) <= TELEPORT ? *pocket_before : now;
    const double radius = clamp(fielder.catch_assist_radius(), 0.27, 0.45);
    // Measured relative to the glove, so the movement of both counts. At 40 m/s a ball covers 0.67
    // m in 1/60 s and could skip a glove tested only at the step's end.
    if (distance_to_segment(Vec3(0.0f), ball_before - before, ball - now) < radius) return true;

    // A ball that falls steeply into the glove.
    const float drop = ball_before.y - ball.y,
                travel = glm::length(Vec2(ball.x - ball_before.x, ball.z - ball_before.z));
    if (drop <= 0 || drop <= 1.5f * travel || now.y < ball.y - 0.25f || now.y > ball_before.y + 0.1f) return false;
    // Where the ball crosses the pocket's height: falling from 1.5 to 1.1 m past a pocket at 1.2
    // m, three quarters of the way. The check above has ruled out a drop of zero.
    const Vec3 at = lerp(ball_before, ball, clamp((ball_before.y - now.y) / drop, 0.0f, 1.0f));
    return glm::length(Vec2(at.x - now.x, at.z - now.z)) < DROP_RADIUS;
}

double distance_to_segment(const Vec3& point, const Vec3& from, const Vec3& to) {
    const Vec3 way = to - from;
    const float length2 = glm::dot(way, way);
    const float share = length2 < 1e-7f ? 0 : clamp(glm::dot(point - from, way) / length2, 0.0f, 1.0f);
    return glm::distance(point, from + way * share);
}

}  // namespace fielding_receive
