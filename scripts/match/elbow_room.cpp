/*
 * Works out one small sideways step that keeps a person clear of the fielders, the runners and the
 * men at the plate. Each visible body near him is tested at its closest approach within the next
 * moment, and the pushes of those that come too close are summed. The sum is then cut to what he
 * can walk in dt.
 */
#include "scripts/match/elbow_room.h"

#include "scripts/ball/flat.h"
#include "scripts/defence/match_field.h"

using namespace engine;

Vec3 elbow_room(const MatchField& field, const Vec3& feet, const Vec3& eye, const Vec3& velocity, double dt,
                std::initializer_list<const Node3D*> at_the_plate) {
    constexpr float ROOM = 0.62f, SEES = 0.2f, NEAR = 3;  // m, s ahead, m
    constexpr double STEPS_ASIDE = 2.5;                   // m/s
    // The circle is centred halfway between feet and eyes and grows by the same half: eyes 0.4 m
    // ahead give a radius of 0.82 m.
    const Vec3 leans = flat(eye - feet) / 2.0f, middle = feet + leans;
    const float room = ROOM + glm::length(leans);
    Vec3 aside(0.0f);
    float pace = glm::length(velocity);
    const auto avoid = [&](const Vec3& other, const Vec3& runs) {
        const Vec3 gap = flat(middle - other), way = flat(velocity - runs);
        if (glm::length(gap) > NEAR) return;
        // At 1 m and closing at 2 m/s the approach would take 0.5 s, cut to 0.2; the gap is then
        // 0.6 m, so an upright man lacks 0.02 m. The floor of 0.01 avoids dividing by zero when
        // neither moves.
        const float soonest = clamp(-glm::dot(gap, way) / std::max(glm::dot(way, way), 0.01f), 0.0f, SEES);
        const Vec3 nearest = gap + way * soonest;
        const float lacks = room - glm::length(nearest);
        if (lacks <= 0) return;
        // Two bodies on the same spot have no direction between them, so x is taken.
        aside += normalized_or(nearest, Vec3(1, 0, 0)) * lacks;
        pace = std::max(pace, glm::length(runs));
    };
    for (const MatchFielder* fielder : field.actors) {
        if (fielder->visible) avoid(fielder->world_position(), fielder->velocity);
    }
    for (const Node3D* man : at_the_plate) {
        if (man->visible) avoid(man->world_position(), Vec3(0.0f));
    }
    const auto avoid_runner = [&](const MatchRunner& body) {
        if (body.visible && !body.slides()) avoid(body.world_position(), body.velocity());
    };
    for (const auto& [id, runner] : field.runners.ai_runners) avoid_runner(*runner.body);
    for (const MatchRunners::Leaving& man : field.runners.leaving()) avoid_runner(*man.body);
    return limit_length(aside, (STEPS_ASIDE + pace) * dt);  // nobody runs into another
}
