/*
 * Picks the clip for a verdict and plays it from the umpire's place, a strikeout sounding like a
 * strike.
 */
#include "scripts/characters/umpire_voice.h"

#include "engine/audio/ready_sounds.h"
#include "engine/os/arrival.h"

static std::shared_ptr<engine::Sound> shout(const char* clip) {
    return engine::Sound::load(std::string("assets/audio/umpire/") + clip + ".wav");
}

UmpireVoice::UmpireVoice() : SoundPlayer3D("VerdictVoice") {
    unit_size = 22;
    max_distance = 180;
    panning = 0.35;
    low_pass = 0.9;  // a shout over the field loses only what lies above 12 kHz
    set_volume_db(-7);
    engine::arrival::then(*this, [] {
        // The same four names that say can choose; one missing here would first be loaded at the
        // moment of the shout.
        for (const char* clip : {"strike", "ball", "out", "safe"}) engine::make_ready(shout(clip));
    });
}

void UmpireVoice::say(Verdict call) {
    const bool strike = call == Verdict::strike || call == Verdict::strikeout;
    const char* clip = strike                  ? "strike"
                       : call == Verdict::ball ? "ball"
                       : call == Verdict::out  ? "out"
                       : call == Verdict::safe ? "safe"
                                               : nullptr;
    // A verdict without a clip returns before sound is touched, so a shout still sounding goes on.
    if (!clip) return;
    sound = shout(clip);
    if (sound) play();
}
