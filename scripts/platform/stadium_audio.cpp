#include "scripts/platform/stadium_audio.h"

#include <algorithm>

#include "scripts/platform/settings_store.h"

namespace {

constexpr double FADE = 18;  // dB a second, of the bed

struct Reaction {
    bool cheer;
    double level;     // dB
    double lasts;     // s
    double from;      // s into the recording
    double cooldown;  // s
};
// By favourable and big.
constexpr Reaction REACTIONS[2][2] = {{{false, -17, 1.4, 0, 2.5}, {false, -17, 1.4, 0, 4.5}},
                                      {{true, -12, 1.6, 2.0, 2.5}, {true, -3, 4.0, 0, 4.5}}};

}  // namespace

void StadiumAudio::setup(ReadStadium stadium) {
    _stadium = std::move(stadium);
    const auto crowd = engine::Sound::load("assets/audio/stadium/crowd_loop.ogg");
    _cheer = engine::Sound::load("assets/audio/stadium/cheer.ogg");
    _murmur = crowd->copy(false);
    bed = &make<engine::SoundPlayer>("BallparkCrowd");
    bed->sound = crowd->copy(true);
    bed->set_volume_db(-8);
    reaction = &make<engine::SoundPlayer>("CrowdReaction");
    reaction->sound = _cheer;
    reaction->set_volume_db(-7);
    enabled = settings_store::read().boolean("audio", "crowd", true);
    set_frame_steps(true);
}

void StadiumAudio::set_enabled(bool on) {
    enabled = on;
    if (!on) stop();
}

void StadiumAudio::stop() {
    if (bed) bed->stop();
    if (reaction) reaction->stop();
    cooldown = reaction_time = 0;
}

void StadiumAudio::frame_step(double dt) {
    const StadiumState now = _stadium();
    if (!now.runtime_ready) return;
    if (!enabled || (!now.match && !now.field_practice)) return stop();
    const bool paused = now.match ? now.match_frozen : now.practice_frozen;
    bed->set_paused(paused);
    reaction->set_paused(paused);
    if (paused) return;

    cooldown = std::max(0.0, cooldown - dt);
    if (reaction_time > 0) {
        reaction_time = std::max(0.0, reaction_time - dt);
        if (reaction_time == 0) reaction->stop();
    }
    if (!bed->playing()) {
        bed->set_volume_db(-35);
        bed->play();
    }
    const double target = !now.match ? -17 : now.match_pitching ? -11 : -9;
    bed->set_volume_db(engine::move_toward(bed->volume_db(), target, FADE * dt));
}

void StadiumAudio::out_called() { respond(false, !_stadium().user_at_bat); }

void StadiumAudio::respond(bool big, bool favourable) {
    const StadiumState now = _stadium();
    if (!enabled || !now.match || now.match_frozen || (!big && cooldown > 0)) return;
    const Reaction& how = REACTIONS[favourable][big];
    reaction->sound = how.cheer ? _cheer : _murmur;
    reaction->set_volume_db(how.level);
    reaction->play(how.from);
    reaction_time = how.lasts;
    cooldown = how.cooldown;
}
