// Traces of the player's own walking and sliding: footprints and streaks in the clay, dust, and the sound of steps.
// Child of the stadium root; follows the first-person fielder alone.
#pragma once

#include <array>
#include <optional>

#include "engine/audio/sound_player.h"
#include "engine/visual/particle_burst.h"

class Player;

class FieldPresence : public engine::Node {
public:
    static constexpr int MARK_COUNT = 96;

    FieldPresence();
    // world: what the root knows, read each frame.
    struct World {
        bool ready = false;       // runtime_ready
        bool replaying = false;   // a match's replay is on screen
        int quality = 1;          // tier
    };
    void setup(Player& walker, std::function<World()> world);
    void clear_tracks();

    void stamp(const engine::Vec3& at, double yaw, bool slide = false);
    void puff(const engine::Vec3& at, bool strong = false);

    double clock = 0;             // s
    std::optional<engine::Vec3> previous;
    double travelled = 0;         // m since the last step
    bool step_left = false;       // which foot lands next: the first is the left one
    bool last_dive = false;
    std::optional<engine::Vec3> last_slide_mark;
    int step_number = 0, footprint_index = 0, dust_index = 0;

    void frame_step(double dt) override;

private:
    void _dive_marks(const Player& walker);
    void _step(const Player& walker, double speed);

    engine::Handle<Player> _walker;
    std::function<World()> _world;
    World _now;
    engine::MultiMesh* _marks;
    std::shared_ptr<engine::ShaderMaterial> _mark_material;
    std::array<engine::ParticleBurst*, 6> _dust;
    engine::SoundPlayer3D* _steps;
    std::array<std::array<std::shared_ptr<engine::Sound>, 3>, 2> _sounds;  // grass, dirt
};
