// The crowd: a bed of voices under every match and field practice, and short answers to outs and runs. Owned by the
// stadium root. Follows the modes' own pauses.
#pragma once

#include "engine/audio/sound_player.h"
#include "scripts/platform/stadium_state.h"

class StadiumAudio : public engine::Node {
public:
    StadiumAudio() : Node("StadiumAudio") {}

    void setup(ReadStadium stadium);  // makes the players, reads the player's switch
    void set_enabled(bool on);
    void stop();
    void out_called();                // of either team
    // favourable: for the user's team. A small answer soon after another one is dropped, a big one never.
    void respond(bool big = false, bool favourable = true);

    void frame_step(double dt) override;

    bool enabled = true;
    double cooldown = 0;        // s until a small answer may come
    double reaction_time = 0;   // s left of the current one
    engine::SoundPlayer* bed = nullptr;
    engine::SoundPlayer* reaction = nullptr;

private:
    ReadStadium _stadium;
    std::shared_ptr<engine::Sound> _cheer, _murmur;
};
