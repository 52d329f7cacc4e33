/*
 * Fills the frame's block with everything that lights and hazes a scene. place_lights() must come
 * first, because Air::place() reads the sun from the same block, both for the sky and for the
 * light the ground throws back. Air keeps one sky light for each environment id, has it refreshed
 * from a list of the values it depends on, and mixes its colours with the even ambient light.
 * drop_dead() removes the entries whose environment is gone.
 */
#include "engine/render/air.h"

#include <algorithm>

namespace engine {

namespace {

Vec4 light_of(const Light& light, float share = 1) { return Vec4(light.color.linear() * light.energy * share, 0); }
// Points from the scene to the light, along the light's own z axis, not the way its rays travel.
Vec4 towards(const Light& light) { return Vec4(normalized_or(light.world_transform().basis[2], {0, 1, 0}), 0); }

// 1 near by, 0 where a lamp has gone out.
float lamp_share(const Light& lamp, float distance) {
    // A fade_from of 0 or less means that the lamp never fades with distance.
    if (lamp.fade_from <= 0) return 1;
    // With fade_from 20 and fade_length 10, a lamp 25 m away keeps half its light. The least
    // length avoids a division by zero and makes a hard edge.
    return 1 - clamp((distance - lamp.fade_from) / std::max(lamp.fade_length, 1e-3f), 0.0f, 1.0f);
}

// Everything that the sky's light depends on.
std::vector<float> looks_of(const Environment& air, const FrameBlock& frame) {
    // Whatever draw_sky() or the even fill comes to read from the environment or the frame belongs
    // in this list too.
    std::vector<float> looks{float(air.background), float(air.sky_reflections), air.sky.curve, air.sky.sun_size,
                             air.ambient_energy};
    const Environment::Sky& sky = air.sky;
    for (const Color& c : {air.ambient_color, sky.top, sky.horizon, sky.ground_bottom, sky.ground_horizon}) {
        looks.insert(looks.end(), {c.r, c.g, c.b});
    }
    for (int i = 0; i < 3; ++i) looks.insert(looks.end(), {frame.sun_light[i], frame.sun_direction[i]});
    if (!air.sky_material) return looks;
    for (const auto& [name, value] : air.sky_material->parameters) {
        const auto* texture = std::get_if<std::shared_ptr<Texture>>(&value);
        // A texture is told by its id and version, not by its contents; empty ones are skipped.
        if (texture && *texture) looks.insert(looks.end(), {float((*texture)->id()), float((*texture)->version)});
    }
    return looks;
}

}  // namespace

// Returns the light chosen as sun, or nullptr without a directional one. Fields for which no light
// is found stay as the caller left them.
const Light* place_lights(const WorldContents& world, FrameBlock& frame) {
    std::vector<const Light*> suns;
    std::vector<std::pair<float, const Light*>> lamps;
    for (const Light* light : world.lights) {
        if (light->energy <= 0) continue;
        if (light->kind == Light::Kind::directional) {
            suns.push_back(light);
            continue;
        }
        // Measured from the eye, so the choice of lamps can change as the camera moves.
        const float distance = glm::length(light->world_position() - Vec3(frame.eye));
        if (lamp_share(*light, distance) > 0) lamps.emplace_back(distance, light);
    }
    // The one with shadows is the sun, else the strongest.
    std::stable_sort(suns.begin(), suns.end(), [](const Light* a, const Light* b) {
        // Shadows outweigh energy: a weak light with them goes before a strong one without. Equals
        // keep the world's order, so the choice does not jump between frames.
        return a->shadows != b->shadows ? a->shadows : a->energy > b->energy;
    });
    // Nearest first, as only the first two lamps get a place.
    std::sort(lamps.begin(), lamps.end());
    if (suns.size() > 0) frame.sun_direction = towards(*suns[0]), frame.sun_light = light_of(*suns[0]);
    if (suns.size() > 1) frame.fill_direction = towards(*suns[1]), frame.fill_light = light_of(*suns[1]);
    for (size_t i = 0; i < std::min<size_t>(lamps.size(), 2); ++i) {
        const auto& [distance, lamp] = lamps[i];
        // The fourth number is one over the range, with the range held at 0.01 or more to keep it
        // finite.
        frame.lamp_place[i] = Vec4(lamp->world_position(), 1 / std::max(lamp->range, 0.01f));
        frame.lamp_light[i] = light_of(*lamp, lamp_share(*lamp, distance) * 4);
    }
    return suns.empty() ? nullptr : suns[0];
}

// The material is used only if panorama is set; otherwise the built-in sky shader gets its colours
// and curve from the environment.
void Air::draw_sky(const Environment& air, const glm::mat4& rays, bool panorama, SurfacePainter& painter) {
    const ShaderMaterial* picture = panorama ? air.sky_material.get() : nullptr;
    const Program& sky = painter.use(picture ? picture->shader : "sky");
    painter.set_parameters(sky, picture);
    if (!picture) {
        sky.set("top", Vec4(air.sky.top.linear(), 0));
        sky.set("horizon", Vec4(air.sky.horizon.linear(), 0));
        sky.set("ground_bottom", Vec4(air.sky.ground_bottom.linear(), 0));
        sky.set("ground_horizon", Vec4(air.sky.ground_horizon.linear(), 0));
        sky.set("curve", air.sky.curve);
        sky.set("sun_size", glm::radians(air.sky.sun_size));
    }
    sky.set("sky_rays", rays);
    gl::turn(GL_CULL_FACE, false);
    painter.draw_whole_picture();
}

void Air::place(const Environment& air, FrameBlock& frame, SurfacePainter& painter) {
    Known& known = _skies[air.id()];
    known.air = &air;
    SkyLight& sky = known.light;
    const bool panorama = air.sky_material != nullptr;
    // With no sky to reflect, the cube is filled with the even ambient colour instead, so what
    // reads reflections still finds a fitting light there.
    const bool none = !air.sky_reflections || (air.background == Environment::Background::color && !panorama);
    const Vec3 even = air.ambient_color.linear() * air.ambient_energy;
    gl::turn(GL_DEPTH_TEST, false);
    gl::turn(GL_BLEND, false);
    // Unbound while the cube may be redrawn, since OpenGL leaves reading a texture that is being
    // drawn into undefined; it is bound again at the end.
    gl::bind_texture(units::reflections, GL_TEXTURE_CUBE_MAP, 0);
    sky.refresh(looks_of(air, frame), [&](const glm::mat4& rays) {
        if (!none) return draw_sky(air, rays, panorama, painter);
        glClearColor(even.r, even.g, even.b, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    });
    // A sky share of 0.75 at energy 2 gives from_sky 1.5 and rest 0.25. The energy is not applied
    // to rest, because even already contains it.
    const float from_sky = air.ambient_energy * air.ambient_sky_share, rest = 1 - air.ambient_sky_share;
    // Also an even light comes a little more from above: forms stay readable in the shade.
    frame.sky_light = Vec4(even * (rest * 1.08f) + sky.above * from_sky, 0);
    // The lower the sun, the less light the ground throws up; below the horizon it is none.
    const Vec3 thrown_up = air.ground_color.linear() * Vec3(frame.sun_light) * std::max(frame.sun_direction.y, 0.0f);
    frame.ground_light = Vec4(even * (rest * 0.86f) + sky.below * from_sky + thrown_up, 0);
    const Vec3 haze = lerp(air.fog_color.linear(), sky.horizon, double(air.fog_sky_share));
    // Fog that is off becomes a density of 0, while the haze colour is still set.
    frame.fog = Vec4(haze, air.fog ? air.fog_density : 0.0f);
    const Environment::Floodlight& lamps = air.floodlight;
    // Keeps the end at least 0.01 beyond the start, so the span is never empty or reversed.
    frame.floodlight = Vec4(lamps.from, std::max(lamps.to, lamps.from + 0.01f), lamps.spill, 0);
    frame.eye_back.w = float(SkyLight::LEVELS - 1);
    gl::bind_texture(units::reflections, GL_TEXTURE_CUBE_MAP, sky.reflections());
}

void Air::drop_dead() {
    // Entries stay after their environment has gone until this is called.
    std::erase_if(_skies, [](const auto& entry) { return !entry.second.air; });
}

}  // namespace engine
