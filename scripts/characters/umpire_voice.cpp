#include "scripts/characters/umpire_voice.h"

UmpireVoice::UmpireVoice() : SoundPlayer3D("VerdictVoice") {
    unit_size = 22;
    max_distance = 180;
    panning = 0.35;
    low_pass = 0.9;  // a shout over the field loses only what lies above 12 kHz
    set_volume_db(-7);
}

void UmpireVoice::say(Verdict call) {
    const bool strike = call == Verdict::strike || call == Verdict::strikeout;
    const char* clip = strike                  ? "strike"
                       : call == Verdict::ball ? "ball"
                       : call == Verdict::out  ? "out"
                       : call == Verdict::safe ? "safe"
                                               : nullptr;
    if (!clip) return;
    sound = engine::Sound::load(std::string("assets/audio/umpire/") + clip + ".wav");
    if (sound) play();
}
