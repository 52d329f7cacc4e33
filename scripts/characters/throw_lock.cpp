/*
 * Picks the base that the camera looks at while the throw is held, and marks it with a disc and a
 * beam of light. In each frame advance() scores the candidates by their angle from the line of
 * sight, takes, switches or releases the base, moves this node there and lets _show() fade the
 * light. A base of 0 means none. Taking is immediate; switching and releasing wait for their
 * timers, so a short glance aside changes nothing.
 */
#include "scripts/characters/throw_lock.h"

#include <algorithm>

#include "scripts/platform/haptics.h"

using namespace engine;

namespace {

constexpr float degrees(double angle) { return float(angle * PI / 180); }
// Switching asks for a straighter look than taking, and RELEASE_YAW is far wider than both: a base
// taken at 20 degrees aside stays while the look wanders as far as 58.
const Vec2 ACQUIRE{degrees(22), degrees(17)}, SWITCH{degrees(13), degrees(12)};  // aside, up
constexpr float RELEASE_YAW = degrees(58);
constexpr float HEIGHT = 0.035f;  // m above the ground
constexpr float WITHIN = 3;       // m: who stands so near would look out of the column

Color chalk(float alpha) { return Color::hex("#f1ede3").with_alpha(alpha); }
Color clay(float alpha) { return Color::hex("#d9773f").with_alpha(alpha); }

MeshInstance& add_light(Node3D& parent, const char* name, Surface surface, Image picture, bool upright) {
    auto material = std::make_shared<StandardMaterial>();
    material->unshaded = true;
    material->blend = Blend::alpha;
    material->cull = Cull::none;
    material->priority = 2;
    material->receives_shadows = false;
    if (upright) material->billboard = Material::Billboard::upright;
    material->albedo_texture = Texture::of(std::move(picture));
    material->albedo_texture->repeat = false;
    surface.material = std::move(material);
    MeshInstance& light = parent.make<MeshInstance>(name, Mesh::of(std::move(surface)));
    light.shadows = ShadowMode::off;
    return light;
}

}  // namespace

void ThrowLock::on_enter_tree() {
    visible = false;
    // The node may enter the tree again; its lights are made once.
    if (disc) return;
    const std::vector<ColorStop> ring = {
        {0, chalk(0.1f)}, {0.42f, chalk(0.2f)}, {0.78f, clay(0.75f)}, {0.9f, chalk(0.95f)}, {1, chalk(0)}};
    disc = &add_light(*this, "Disc", shapes::flat_quad(4.4f, 4.4f), radial_gradient(128, ring), false);
    beam = &add_light(*this, "Beam", shapes::upright_quad(1.5f, 5.5f),
                      linear_gradient(8, 64, {{0, chalk(0)}, {0.55f, chalk(0.16f)}, {1, chalk(0.62f)}}, true), true);
    beam->set_position({0, 2.75f, 0});
}

Vec2 ThrowLock::offset_to(const Camera& camera, const Vec3& point) {
    const Vec3 look = -camera.world_transform().basis[2], way = point - camera.world_position();
    const auto height = [](const Vec3& v) { return std::atan2(v.y, glm::length(Vec2(v.x, v.z))); };
    return {wrap_angle(yaw_of(way.x, way.z) - yaw_of(look.x, look.z)), height(way) - height(look)};
}

const ThrowCandidate* ThrowLock::nearest(const Camera& camera, std::span<const ThrowCandidate> candidates,
                                         const Vec2& limits, bool only_within) {
    const ThrowCandidate* found = nullptr;
    float best = INFINITY;
    for (const ThrowCandidate& candidate : candidates) {
        // Each angle counts as a share of its limit. With ACQUIRE, 11 degrees aside and 8.5 up
        // give 0.5 and 0.5, a score of 0.5, which beats 16.5 aside and level at 0.5625. On a tie
        // the earlier candidate stays.
        const Vec2 share = glm::abs(offset_to(camera, candidate.point)) / limits;
        if (only_within && (share.x >= 1 || share.y >= 1)) continue;
        if (const float score = glm::dot(share, share); score < best) found = &candidate, best = score;
    }
    return found;
}

int ThrowLock::advance(double dt, const Camera* camera, std::span<const ThrowCandidate> candidates, bool holding) {
    if (!holding || !camera) {
        clear();
        return 0;
    }
    const auto locked = [&] { return std::ranges::find(candidates, base, &ThrowCandidate::base); };
    const ThrowCandidate* seen = nearest(*camera, candidates, base ? SWITCH : ACQUIRE, true);
    const int looked_at = seen ? seen->base : 0;
    if (base == 0) {
        if (looked_at > 0) _take(looked_at);
    } else {
        const auto now = locked();
        // A base that has dropped out of the candidates counts as away too. Only yaw matters here:
        // looking up or down does not release it.
        const bool away = now == candidates.end() || std::abs(offset_to(*camera, now->point).x) > RELEASE_YAW;
        away_age = away ? away_age + dt : 0;
        if (looked_at > 0 && looked_at != base) {
            // Another base starts again from 0, so the time must be spent on one base without a
            // break.
            switch_age = looked_at == switch_to ? switch_age + dt : 0;
            switch_to = looked_at;
            if (switch_age >= SWITCH_SECONDS) _take(looked_at);
        } else {
            switch_to = 0;
            switch_age = 0;
        }
        if (away_age >= RELEASE_SECONDS) base = 0, away_age = 0;
    }
    // When the base is released or missing from the candidates, the light keeps its last place and
    // can fade out there.
    if (const auto now = locked(); base && now != candidates.end()) {
        set_world_position({now->point.x, HEIGHT, now->point.z});
        const Vec3 eye = camera->world_position();
        if (beam) beam->visible = std::hypot(eye.x - now->point.x, eye.z - now->point.z) > WITHIN;
    }
    _show(dt);
    return base;
}

void ThrowLock::_take(int new_base) {
    base = new_base;
    switch_to = 0;
    // Zeroing shown makes the light grow in anew at a switch; zeroing away_age keeps the release
    // check that follows in advance() from dropping the new base.
    switch_age = away_age = shown = 0;
    haptics::pulse(9);
}

void ThrowLock::_show(double dt) {
    // A full fade takes 1/7 s, during which the disc shrinks from 1.5 times its size to its own.
    shown = move_toward(shown, base ? 1 : 0, 7 * dt);
    pulse += dt;
    visible = shown > 0.01;
    if (!visible || !disc) return;
    disc->set_scale(Vec3(lerp(1.5, 1, shown) * (1 + 0.05 * std::sin(5.2 * pulse))));
    disc->transparency = float(1 - shown);
    beam->transparency = float(1 - 0.9 * shown);
}

// Unlike a release by looking away, this hides the light at once, without a fade.
void ThrowLock::clear() {
    base = switch_to = 0;
    switch_age = away_age = shown = 0;
    visible = false;
}
