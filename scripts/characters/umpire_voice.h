// An umpire's shouts, heard from where he stands. Child of its umpire, who says when.
#pragma once

#include "engine/audio/sound_player.h"

enum class UmpireCall : uint8_t {
    none,
    hit_by_pitch, dead_strike, dead_ball, dead_walk,  // time first, then what the dead ball counts as
    walk, foul, fair, out, safe, strike, ball, play
};

class UmpireVoice : public engine::SoundPlayer3D {
public:
    UmpireVoice();
    void verdict(UmpireCall call);  // ball, strike, out and safe; all others are silent
};
