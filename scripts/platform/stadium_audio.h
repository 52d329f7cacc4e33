// The crowd: a bed of voices under every match and field practice, which ebbs and flows, and answers to outs and runs,
// which swell and die away. Owned by the stadium root. Follows the modes' own pauses.
#pragma once

#include <array>

#include "engine/audio/sound_player.h"
#include "scripts/platform/stadium_state.h"

class StadiumAudio : public engine::Node {
public:
    StadiumAudio() : Node("StadiumAudio") {}

    void setup(ReadStadium stadium);  // makes the players, reads the player's switch
    void set_enabled(bool on);
    void stop();
    void turn_away();                 // from a match that was left, whatever comes next
    void out_called();                // of either team
    // favourable: for the user's team. A small answer soon after another one is dropped, a big one never.
    void respond(bool big = false, bool favourable = true);

    void frame_step(double dt) override;

    bool enabled = true;
    double cooldown = 0;        // s until a small answer may come
    engine::SoundPlayer* bed = nullptr;

private:
    void _fall_silent(double dt);                         // the mode has been left
    struct Manner {
        double level;           // dB
        double from;            // s into the recording
        double swells, lasts;   // s until it is at its level, and from then until it dies away
        double cooldown;        // s
    };
    static const Manner MANNERS[2][2];                    // by favourable and big
    struct Answer {
        engine::SoundPlayer* player = nullptr;
        const Manner* manner = nullptr;                   // none: nothing to say
        double age = 0;                                   // s; below 0 it has not sunk in yet
        double dies = 0;                                  // dB a second, in the end
        void end();                                       // it begins to die away
        void advance(double dt);
    };
    ReadStadium _stadium;
    std::shared_ptr<engine::Sound> _cheer, _groan;
    std::array<Answer, 2> _answers;                       // the last one, and the one before it that dies away
    double _clock = 0;                                    // s
};
