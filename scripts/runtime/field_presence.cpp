/*
 * Turns the movement of one walker into footprints, dust and step sounds, or into streaks while he
 * dives. Each frame, frame_step asks for the state of the world, measures how far he went and
 * hands over to _dive_marks or _step, which both draw through stamp and puff. Marks and dust
 * bursts come from fixed pools used in a circle, so the oldest gives way to the newest. Nothing
 * happens until setup has given it a walker and a source for the world.
 */
#include "scripts/runtime/field_presence.h"

#include <algorithm>

#include "scripts/ball/ball_physics.h"
#include "scripts/characters/player.h"
#include "scripts/platform/sfx.h"

using namespace engine;

namespace {

constexpr double FULL_SPEED = 6;             // m/s from which strides and steps grow no more
constexpr double TELEPORT = 2;               // m in one frame
constexpr double SLIDE_MARK_SPACING = 0.35;  // m

bool on_dirt(const Vec3& at) { return is_finite(at) && ball_physics::is_dirt(at.x, at.z); }

}  // namespace

FieldPresence::FieldPresence() : Node("FieldPresence") {
    set_frame_priority(110);  // once everyone else has moved
    set_frame_steps(true);

    _mark_material = std::make_shared<ShaderMaterial>("field_mark");
    _mark_material->blend = Blend::alpha;
    _mark_material->cull = Cull::none;
    Surface plane = shapes::flat_quad(1, 1);
    plane.material = _mark_material;
    _marks = &make<MultiMesh>("Marks");
    _marks->mesh = Mesh::of(std::move(plane));
    _marks->shadows = ShadowMode::off;
    // All marks exist from the start, parked 20 m below the ground, and stamping only rewrites one
    // of them.
    _marks->set_instances(std::vector<MultiMesh::Instance>(MARK_COUNT, {Transform(Vec3(0, -20, 0)), Vec4(1), Vec4(0)}));
    _marks->fixed_bounds = Aabb{{-130, -1, -130}, {130, 1, 60}};

    auto cloud = std::make_shared<StandardMaterial>();
    cloud->albedo = {0.4f, 0.29f, 0.18f, 0.45f};
    cloud->albedo_texture = Texture::of(radial_gradient(32, {{0, {1, 1, 1, 0.22f}}, {1, {1, 1, 1, 0}}}));
    cloud->unshaded = true;
    cloud->vertex_color = true;
    cloud->blend = Blend::alpha;
    cloud->billboard = Material::Billboard::full;
    Surface card = shapes::upright_quad(0.23f, 0.23f);
    card.material = cloud;
    const auto mesh = Mesh::of(std::move(card));
    for (ParticleBurst*& burst : _dust) {
        burst = &make<ParticleBurst>("Dust");
        burst->mesh = mesh;
        burst->shadows = ShadowMode::off;
        burst->amount = 12;
        burst->lifetime = 0.62;
        burst->spread = 55;
        burst->gravity = {0, -0.35f, 0};
        burst->speed_low = 0.22f;
        burst->scale_low = 0.3f;
        burst->scale_high = 0.8f;
        burst->color_at_birth = {1, 1, 1, 0.8f};
    }

    _steps = &make<SoundPlayer3D>("Footsteps");
    _steps->unit_size = 2;
    _steps->max_distance = 10;
    for (const bool dirt : {false, true}) {
        for (int variant = 0; variant < 3; ++variant) _sounds[dirt][size_t(variant)] = sfx::footstep(dirt, variant);
    }
}

void FieldPresence::setup(Player& walker, std::function<World()> world) {
    _walker = walker;
    _world = std::move(world);
}

// Puts the custom values back to the zeros that the marks began with; their places stay as they
// are. Forgetting the previous position keeps the next frame from counting a jump as walking.
void FieldPresence::clear_tracks() {
    previous.reset();
    last_slide_mark.reset();
    travelled = 0;
    last_dive = false;
    for (int i = 0; i < MARK_COUNT; ++i) {
        MultiMesh::Instance mark = _marks->instances()[size_t(i)];
        mark.custom = Vec4(0);
        _marks->set_instance(i, mark);
    }
    for (ParticleBurst* burst : _dust) burst->stop();
}

void FieldPresence::stamp(const Vec3& at, double yaw, bool slide) {
    if (!on_dirt(at)) return;
    const Basis turned = turn_y(yaw);
    const Vec2 size = slide ? Vec2(0.25f, 0.72f) : Vec2(0.12f, 0.3f);
    // Raised by 9 mm, so that the mark does not flicker against the ground it lies on.
    const Vec3 place(at.x, float(ball_physics::ground_height(at.x, at.z)) + 0.009f, at.z);
    // The first custom value is the time of birth on the same clock that frame_step hands to the
    // material.
    _marks->set_instance(footprint_index, {{Basis(turned[0] * size.x, turned[1], turned[2] * size.y), place}, Vec4(1),
                                           {float(clock), slide ? 0.65f : 0.0f, 0, 1}});
    // After mark 95 comes mark 0 again.
    footprint_index = (footprint_index + 1) % MARK_COUNT;
}

void FieldPresence::puff(const Vec3& at, bool strong) {
    // The quality is the one read in the latest frame step; tier 0 has no dust.
    if (_now.quality == 0 || !on_dirt(at)) return;
    ParticleBurst& burst = *_dust[size_t(dust_index)];
    dust_index = (dust_index + 1) % int(_dust.size());
    burst.set_position({at.x, float(ball_physics::ground_height(at.x, at.z)) + 0.04f, at.z});
    burst.speed_high = strong ? 1.1f : 0.5f;
    burst.restart();
}

void FieldPresence::frame_step(double dt) {
    if (!_world || !_walker) return;
    _now = _world();
    if (!_now.ready) return;
    _marks->visible = !_now.replaying;  // they tell of the play's end, not of what is shown
    const Player& walker = *_walker;
    // Whatever he does in the meantime must not count as a stride, so the measuring starts afresh
    // afterwards.
    if (!walker.visible_in_tree() || walker.paused() || !walker.stepped_by_physics() || _now.replaying) {
        previous.reset();
        travelled = 0;
        return;
    }
    // The cap keeps a long hitch from ageing the marks: a frame of 2 s adds 0.1 s.
    clock += std::min(dt, 0.1);
    _mark_material->set("clock", float(clock));
    const Vec3 at = walker.world_position();
    // With no previous position both are the same, so the first frame measures no movement.
    const Vec3 before = std::exchange(previous, at).value_or(at);
    const double moved = std::hypot(at.x - before.x, at.z - before.z);
    if (moved > TELEPORT) {
        travelled = 0;
        return;
    }
    const Catch& now = walker.catching();
    // Marks belong to the middle of the dive: one that lasts 1.5 s leaves them between 0.25 and
    // 0.9 s.
    if (now.dives() && now.time > 0.25 && now.time < now.duration - 0.6) {
        _dive_marks(walker);
        return;
    }
    last_dive = false;
    last_slide_mark.reset();
    if (!walker.on_floor() || moved < 0.0001) return;
    travelled += moved;
    const double speed = std::hypot(walker.velocity.x, walker.velocity.z);
    // The faster he goes, the longer the stride: 0.96 m at 3 m/s, and 1.5 m from 6 m/s on.
    const double stride = lerp(0.42, 1.5, clamp(speed / FULL_SPEED, 0.0, 1.0));
    if (travelled < stride) return;
    // The rest is carried over to keep the rhythm even: 1.02 m with a stride of 0.96 leaves 0.06.
    travelled = std::fmod(travelled, stride);
    _step(walker, speed);
}

void FieldPresence::_dive_marks(const Player& walker) {
    const Vec3 at = walker.world_position();
    if (last_slide_mark && glm::distance(*last_slide_mark, at) <= float(SLIDE_MARK_SPACING)) return;
    // Dust rises only with the first mark of a dive; frame_step clears the flag once the dive's
    // middle is over.
    if (!last_dive) puff(at, true);
    last_dive = true;
    last_slide_mark = at;
    stamp(at, walker.yaw(), true);
}

void FieldPresence::_step(const Player& walker, double speed) {
    step_left = !step_left;
    Vec3 foot = walker.world_position();
    // Without a skeleton or the bone, the step lands at the walker's own position.
    if (const Skeleton* body = walker.avatar_skeleton()) {
        if (const int bone = body->find_bone(step_left ? "Foot.L" : "Foot.R"); bone >= 0)
            foot = body->world_pose(bone).origin;
    }
    // The print points where he moves, not where he looks.
    stamp(foot, yaw_of(walker.velocity.x, walker.velocity.z));
    if (speed > 4) puff(foot);

    const int variant = step_number++ % 3;
    _steps->set_world_position(foot);
    _steps->sound = _sounds[on_dirt(foot)][size_t(variant)];
    _steps->set_volume_db(lerp(-22, -14, clamp(speed / FULL_SPEED, 0.0, 1.0)));
    // The three variants play at 0.955, 1 and 1.045 of the normal pitch.
    _steps->set_pitch(1 + (variant - 1) * 0.045);
    _steps->play();
}
