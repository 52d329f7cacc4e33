// An umpire's shouts, heard from where he stands. Child of its umpire, who says when.
#pragma once

#include "engine/audio/sound_player.h"
#include "scripts/referee/verdict.h"

class UmpireVoice : public engine::SoundPlayer3D {
public:
    UmpireVoice();
    void say(Verdict call);  // ball, strike, out and safe; all others are silent
};
