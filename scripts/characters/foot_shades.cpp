/*
 * Rebuilds one list of dark spots in every frame, from the ankle bones of the visible players and
 * the fixed feet of the visible umpires. Each spot lies just over the ground below its foot and
 * fades as the foot rises. The bodies must have moved before this runs, or the spots trail behind
 * them.
 */
#include "scripts/characters/foot_shades.h"

#include "engine/scene/tree.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/computer_body.h"
#include "scripts/characters/umpire.h"

using namespace engine;

static constexpr float SIZE = 0.95f;       // m across; most of it is a faint rim
static constexpr float ANKLE = 0.09f;      // m over the sole
static constexpr float GONE = 0.7f;        // m over the ground at which a foot darkens it no more

FootShades::FootShades() {
    name = "FootShades";
    set_frame_priority(110);  // once everyone has moved
    set_frame_steps(true);
    auto shade = std::make_shared<ShaderMaterial>("foot_shade");
    shade->blend = Blend::alpha;
    shade->cull = Cull::none;
    Surface spot = shapes::flat_quad(1, 1);
    spot.material = std::move(shade);
    mesh = Mesh::of(std::move(spot));
    shadows = ShadowMode::off;
}

void FootShades::frame_step(double) {
    std::vector<Instance> spots;
    const auto darken = [&](const Vec3& foot, bool throws_shadow) {
        const float ground = float(ball_physics::ground_height(foot.x, foot.z));
        // Full while the ankle is no more than 0.09 m over the ground; at 0.44 m it is 1 - 0.35 /
        // 0.7 = 0.5, and from 0.79 m there is no spot.
        const float strength = 1 - clamp((foot.y - ground - ANKLE) / GONE, 0.0f, 1.0f);
        if (strength <= 0) return;
        const Basis size(Vec3(SIZE, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, SIZE));
        spots.push_back({Transform(size, {foot.x, ground + 0.03f, foot.z}), Vec4(1),
                         Vec4(strength, throws_shadow ? 0 : 1, 0, 0)});
    };
    for (const Node* node : tree()->group("players")) {
        // The cast is unchecked, so whatever joins this group must be a ComputerBody.
        const auto& body = static_cast<const ComputerBody&>(*node);
        if (!body.skeleton || !body.model->visible_in_tree()) continue;
        for (const Side side : BOTH_SIDES) {
            const int bone = body.bones.leg[side].end;
            if (bone < 0) continue;
            darken(body.skeleton->world_transform() * body.skeleton->global_pose(bone).origin, true);
        }
    }
    for (const Node* node : tree()->group("umpires")) {
        const auto& umpire = static_cast<const Umpire&>(*node);
        if (!umpire.visible_in_tree()) continue;
        for (const Side side : BOTH_SIDES) darken(umpire.to_world(Umpire::FEET[side]), umpire.close_shadows());
    }
    // An empty list is still handed over once after spots were shown, to clear them; after that
    // nothing is set until a foot is near the ground.
    if (!spots.empty() || !instances().empty()) set_instances(std::move(spots));
}
