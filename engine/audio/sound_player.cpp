/*
 * Carries volume, pitch and place over to a Voice. The gain is set twice: first from the volume
 * alone, then by place_voice(), which for a 3D player sets it again with the falloff over
 * distance. frame_step() repeats that while the voice plays, so the sound follows both the
 * listener and its node.
 */
#include "engine/audio/sound_player.h"

#include <algorithm>

namespace engine {

double db_to_gain(double db) { return std::pow(10.0, db / 20.0); }
double gain_to_db(double gain) { return 20.0 * std::log10(std::max(gain, 0.0001)); }

void Playback::play(double from_seconds) {
    // Under a Hush this leaves before anything is touched, so a voice that already plays goes on.
    if (!sound || Hush::now()) return;
    _paused = false;
    _voice.set_pitch(_pitch);
    apply_gain(1);
    place_voice();
    _voice.start(sound, from_seconds);
}

void Playback::stop() {
    _voice.stop();
    _paused = false;
}

void Playback::set_paused(bool paused) {
    _paused = paused;
    _voice.set_paused(paused);
}

void Playback::set_volume_db(double db) {
    _volume_db = db;
    apply_gain(1);
    place_voice();
}

void Playback::set_pitch(double factor) {
    _pitch = factor;
    _voice.set_pitch(factor);
}

// The same way, but only so far to the side: still before or behind, above or below.
static Vec3 narrowed(const Vec3& way, float side) {
    // Takes a unit vector and gives one back: what x loses goes to y and z in their old
    // proportion. Straight from the side, (1, 0, 0) with side 0.6 becomes (0.6, 0, -0.8), which is
    // ahead.
    const float across = way.x * side, along = std::hypot(way.y, way.z), rest = std::sqrt(1 - across * across);
    return along > 0.001f ? Vec3(across, way.y / along * rest, way.z / along * rest) : Vec3(across, 0, -rest);
}

void SoundPlayer3D::place_voice() {
    constexpr double AT_HAND = 5;  // m: what is nearer reaches both ears, wherever it is
    const AudioDevice* device = AudioDevice::current();
    const Vec3 at = device ? device->listener().inverse() * world_position() : Vec3(0.0f);
    const double distance = glm::length(at);
    // With a unit_size of 10, 20 m give a gain of 0.5; 2 m would give 5, but a max_db of 3 holds
    // it at about 1.41.
    const double near = std::min(unit_size / std::max(distance, 0.001), db_to_gain(max_db));
    apply_gain(max_distance > 0 && distance > max_distance ? 0 : near);
    const float side = float(panning * std::min(1.0, distance / AT_HAND));
    _voice.set_direction(distance > 0.01 ? std::optional(narrowed(at / float(distance), std::min(side, 1.0f)))
                                         : std::nullopt);
    _voice.set_low_pass(low_pass);
}

void SoundPlayer3D::frame_step(double) {
    if (_voice.playing()) place_voice();
}

}  // namespace engine
