/*
 * Plays the crowd from the state that it asks for in each frame. The bed glides towards a level
 * set by the mode, while respond() starts an answer whose volume advance() works out from its age.
 * Two answers can sound at once: the newest in the first slot and the one before it, dying away,
 * in the second. setup() has to come first, since it makes the players and stores the function
 * that supplies the state.
 */
#include "scripts/platform/stadium_audio.h"

#include <algorithm>
#include <utility>

#include "engine/audio/ready_sounds.h"
#include "engine/os/arrival.h"
#include "scripts/platform/settings_store.h"

using engine::TAU;

namespace {

constexpr double FADE = 18, LEAVES = 120;  // dB a second, of the bed; of what belongs to a mode that was left
constexpr double SINKS_IN = 0.3;         // s from a play to the crowd's answer
constexpr double DIES_AWAY = 14;         // dB a second, of an answer
constexpr double SILENCE = -50;          // dB below its level

// Talk rises and falls without a cause. The two waves never meet in the same way during a match.
double ebb(double clock) { return 2 * std::sin(TAU * clock / 31) + 1.5 * std::sin(TAU * clock / 11.3); }  // dB

}  // namespace

// The first row is the groan, the second the cheer, and in each the small answer comes before the
// big one. A small cheer starts 1.5 s into its recording, swells for 0.35 s and holds for 1.3 s.
const StadiumAudio::Manner StadiumAudio::MANNERS[2][2] = {{{-9, 0, 0.1, 4, 2.5}, {-5, 0, 0.1, 4, 4.5}},
                                                          {{-12, 1.5, 0.35, 1.3, 2.5}, {-3, 0, 0.1, 9, 4.5}}};

void StadiumAudio::setup(ReadStadium stadium) {
    _stadium = std::move(stadium);
    bed = &make<engine::SoundPlayer>("BallparkCrowd");
    engine::arrival::then(*this, [this] {
        _cheer = engine::Sound::load("assets/audio/stadium/cheer.ogg");
        _groan = engine::Sound::load("assets/audio/stadium/groan.ogg");
        bed->sound = engine::Sound::load("assets/audio/stadium/crowd_loop.ogg");  // played by nobody else
        bed->sound->loop = true;
    });
    for (Answer& answer : _answers) answer.player = &make<engine::SoundPlayer>("CrowdReaction");
    enabled = settings_store::read().boolean("audio", "crowd", true);
    set_frame_steps(true);
}

void StadiumAudio::set_enabled(bool on) {
    enabled = on;
    if (!on) stop();
}

void StadiumAudio::stop() {
    if (bed) bed->stop();
    for (Answer& answer : _answers) {
        if (answer.player) answer.player->stop();
        answer.manner = nullptr;
    }
    cooldown = 0;
}

// Both answers skip to their end and fall at 120 dB a second, so they are gone in less than half a
// second. The bed is left to frame_step().
void StadiumAudio::turn_away() {
    cooldown = 0;
    for (Answer& answer : _answers) {
        answer.dies = LEAVES;
        answer.end();
    }
}

void StadiumAudio::frame_step(double dt) {
    const StadiumState now = _stadium();
    if (!now.runtime_ready) return;
    if (!enabled) return stop();
    if (!now.match && !now.field_practice) return _fall_silent(dt);
    // A pause returns before the clocks move on, so ebb, cooldown and answers resume where they
    // stood.
    const bool paused = now.match ? now.match_frozen : now.practice_frozen;
    bed->set_paused(paused);
    for (Answer& answer : _answers) answer.player->set_paused(paused);
    if (paused) return;

    _clock += dt;
    cooldown = std::max(0.0, cooldown - dt);
    for (Answer& answer : _answers) answer.advance(dt);
    if (!bed->playing()) {
        // Starts low and climbs at FADE: from -35 to -9 dB takes about 1.4 s.
        bed->set_volume_db(-35);
        bed->play();
        engine::make_ready(_cheer);
        engine::make_ready(_groan);
    }
    const double level = !now.match ? -17 : now.match_pitching ? -11 : -9;
    bed->set_volume_db(engine::move_toward(bed->volume_db(), level + ebb(_clock), FADE * dt));
}

void StadiumAudio::_fall_silent(double dt) {
    if (!bed->playing()) return;
    // The answers are not advanced here; their volume is lowered directly along with the bed's,
    // and once the bed is below SILENCE all three stop.
    for (engine::SoundPlayer* player : {bed, _answers[0].player, _answers[1].player})
        player->set_volume_db(player->volume_db() - LEAVES * dt);
    if (bed->volume_db() < SILENCE) stop();
}

void StadiumAudio::Answer::end() {
    // The maximum keeps an answer that is already dying from jumping back. One that has not begun
    // yet skips its start and is never heard.
    if (manner) age = std::max(age, manner->swells + manner->lasts);
}

void StadiumAudio::Answer::advance(double dt) {
    if (!manner) return;
    // True only in the step in which the age crosses zero, so the recording starts once.
    const bool begins = age < 0 && age + dt >= 0;
    age += dt;
    const double swell = engine::gain_to_db(std::clamp(age / manner->swells, 0.0, 1.0));
    const double fall = dies * std::max(0.0, age - manner->swells - manner->lasts);
    // The volume is set before play(), so no old level is heard. The floor also catches the start
    // of the swell, where the gain is zero.
    player->set_volume_db(manner->level + std::max(SILENCE, swell - fall));
    if (begins) player->play(manner->from);
    // At 14 dB a second an answer is ended about 3.6 s after its hold, or sooner if the recording
    // runs out.
    if (age < 0 || (player->playing() && fall < -SILENCE)) return;
    player->stop();
    manner = nullptr;
}

// An out pleases the user's crowd only while the other team bats.
void StadiumAudio::out_called() { respond(false, !_stadium().user_at_bat); }

void StadiumAudio::respond(bool big, bool favourable) {
    const StadiumState now = _stadium();
    if (!enabled || !now.match || now.match_frozen || (!big && cooldown > 0) || engine::Hush::now()) return;
    _answers[0].end();
    // The former answer moves to the second slot to die away. What was still fading there is cut
    // off, and its player serves the new answer.
    std::swap(_answers[0], _answers[1]);
    _answers[0].player->stop();
    _answers[0].player->sound = favourable ? _cheer : _groan;
    _answers[0].manner = &MANNERS[favourable][big];
    _answers[0].age = -SINKS_IN;
    _answers[0].dies = DIES_AWAY;
    cooldown = _answers[0].manner->cooldown;
}
