// A puff of small pictures that fly off and fade, like dust: all born within a moment. They keep their places in the
// world when the node moves on. Its mesh is one particle; its material should turn to the eye and blend.
#pragma once

#include "engine/core/random.h"
#include "engine/visual/visual_nodes.h"

namespace engine {

class ParticleBurst : public MultiMesh {
public:
    ParticleBurst();
    int amount = 12;
    double lifetime = 0.6;                   // s of each particle
    double explosiveness = 0.94;             // 1: all at once, 0: spread over the lifetime
    Vec3 direction{0, 1, 0};                 // world
    float spread = 45;                       // degrees off the direction
    float speed_low = 0.2f, speed_high = 0.7f;  // m/s at birth
    Vec3 gravity{0.0f};                      // m/s^2
    float scale_low = 1, scale_high = 1;
    Color color_at_birth{1, 1, 1, 1}, color_at_death{1, 1, 1, 0};

    void restart();                          // once, from where the node stands now
    void stop();                             // nothing is left
    bool active() const { return _age >= 0; }

    void frame_step(double dt) override;

private:
    struct Particle {
        double born;                         // s after the restart
        Vec3 origin, velocity;               // world
        float scale;
    };
    void place_particles();
    std::vector<Particle> _particles;
    double _age = -1;
    Random _random;
};

}  // namespace engine
