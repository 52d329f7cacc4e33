/*
 * Throws a set of particles from the node's place and shows them as instances of one mesh until
 * the last has died. restart draws every birth time, velocity and size at once; frame_step then
 * only moves the clock on, and place_particles works out each place from it. An _age below 0 means
 * that nothing runs.
 */
#include "engine/visual/particle_burst.h"

namespace engine {

ParticleBurst::ParticleBurst() {
    shadows = ShadowMode::off;
    _random.seed_from_system();
}

void ParticleBurst::restart() {
    _particles.clear();
    const Vec3 origin = world_position(), ahead = normalized_or(direction, {0, 1, 0}), side = any_perpendicular(ahead);
    for (int i = 0; i < amount; ++i) {
        // Tilts the direction by up to spread, then turns it round itself.
        const double off = glm::radians(double(spread)) * _random.uniform(), round = _random.range(0, TAU);
        const Vec3 way = turn_about(ahead, round) * (turn_about(side, off) * ahead);
        const auto speed = float(_random.range(speed_low, speed_high)),
                   scale = float(_random.range(scale_low, scale_high));
        // By default 0.6 * 0.06 * i / 12: one every 0.003 s, the last at 0.033 s.
        _particles.push_back({lifetime * (1 - explosiveness) * i / std::max(amount, 1), origin, way * speed, scale});
    }
    _age = 0;
    set_frame_steps(true);
    place_particles();
}

void ParticleBurst::stop() {
    _age = -1;
    set_frame_steps(false);
    set_instances({});
}

void ParticleBurst::frame_step(double dt) {
    if (!active()) return;
    _age += dt;
    // Births ascend, so the last particle is also the last to die.
    if (_particles.empty() || _age > _particles.back().born + lifetime) return stop();
    place_particles();
}

void ParticleBurst::place_particles() {
    // Undoes the node's own transform, so that the particles stay put in the world.
    const Transform to_node = world_transform().inverse();
    std::vector<Instance> shown;
    for (const Particle& particle : _particles) {
        const double age = _age - particle.born;
        if (age < 0 || age > lifetime) continue;
        const auto t = float(age);
        const Vec3 place = particle.origin + particle.velocity * t + gravity * (t * t * 0.5f);
        const Color color = lerp(color_at_birth, color_at_death, age / lifetime);
        shown.push_back({to_node * Transform(Basis(particle.scale), place), color.vec4(), Vec4(0.0f)});
    }
    set_instances(std::move(shown));
}

}  // namespace engine
