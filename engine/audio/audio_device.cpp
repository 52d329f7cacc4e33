/*
 * Plays sounds through OpenAL, to the speakers or into memory, and records from a microphone. The
 * AudioDevice owns a shared State with device, context and buffers; each Voice holds it only
 * weakly, so a voice can tell that its output was replaced and leaves the old handles alone. Short
 * sounds share one buffer per sound, while long and fed ones pass through a queue of small buffers
 * owned by the voice. The update of the device must be called regularly: it follows changes of
 * output, prepares waiting sounds, refills long ones and renders where the output is memory.
 */
#include "engine/audio/audio_device.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <map>
#include <utility>

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include "engine/audio/ogg_reader.h"
#include "engine/audio/ready_sounds.h"
#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/os/device.h"

namespace engine {

constexpr int OUTPUT_RATE = 44100;
constexpr double PIECE = 0.25;  // s of a long sound that are unpacked at a time
constexpr double OUTPUT_ASKED = 2;  // s after which it is asked whether it is still there

// Of newer versions of OpenAL Soft than the headers.
constexpr ALCenum PLAYBACK_DEVICE = 0x19D4, DEFAULT_DEVICE_CHANGED = 0x19D6;
using Reopen = ALCboolean (*)(ALCdevice*, const ALCchar* name, const ALCint* attributes);
using Listener = void (*)(ALCenum event, ALCenum kind, ALCdevice*, ALCsizei, const ALCchar* text, void*);
using Listen = void (*)(Listener, void*);
using ListenFor = ALCboolean (*)(ALCsizei count, const ALCenum* events, ALCboolean on);
template <class Function> static Function find_function(const char* name, const char* extension) {
    // The extension is asked for first, so a missing one gives nullptr, which callers have to test
    // before they call.
    const bool there = alcIsExtensionPresent(nullptr, extension);
    return there ? reinterpret_cast<Function>(alcGetProcAddress(nullptr, name)) : nullptr;
}

// OpenAL may call back on a thread of its own, hence the atomic. The listener sets it and
// _follow_output takes it back.
static std::atomic<bool> other_default = false;  // the player has plugged one in, or chosen it

struct AudioDevice::State {
    ALCdevice* device = nullptr;
    ALCcontext* context = nullptr;
    LPALCRENDERSAMPLESSOFT render = nullptr;  // set where the output is memory
    bool filters = false;
    double owed = 0;                          // samples of a fraction left over by the last update
    // By the id of the sound. The weak pointer shows when a sound is gone and its buffer can be
    // dropped, without keeping the sound alive.
    std::map<uint64_t, std::pair<std::weak_ptr<Sound>, ALuint>> buffers;
    // The key is the address of the voice's state, which takes its entry out again in drop().
    std::map<const void*, std::function<void()>> refills;  // of the voices that play a long sound

    ~State() {
        // A context has to be released before it is destroyed, and it goes before its device. When
        // the output is replaced, the new context is already current, so the comparison leaves
        // that one alone.
        if (alcGetCurrentContext() == context) alcMakeContextCurrent(nullptr);
        if (context) alcDestroyContext(context);
        if (device) alcCloseDevice(device);
    }

    static std::shared_ptr<State> open(Output output);  // nullptr: there is none
    bool connected() const {  // to speakers
        // Memory answers 0 from the start. Speakers count as connected unless the extension can
        // say otherwise.
        ALCint yes = !render;
        if (yes && alcIsExtensionPresent(device, "ALC_EXT_disconnect")) alcGetIntegerv(device, ALC_CONNECTED, 1, &yes);
        return yes;
    }
    // What plays, plays on there.
    bool move_to_default() {
        const auto reopen = render ? nullptr : find_function<Reopen>("alcReopenDeviceSOFT", "ALC_SOFT_reopen_device");
        // A null name means the system's default output, and no attributes leave the format to
        // OpenAL.
        return reopen && reopen(device, nullptr, nullptr);
    }

    // The first call for a sound uploads it, later ones find the buffer. The search for expired
    // sounds runs only on a miss, so replaying a known sound costs one lookup.
    ALuint buffer_of(const std::shared_ptr<Sound>& sound) {
        if (const auto at = buffers.find(sound->id()); at != buffers.end()) return at->second.second;
        // Sounds made on the spot come and go: drop what nobody can play again.
        for (auto at = buffers.begin(); at != buffers.end();) {
            if (at->second.first.expired()) {
                alDeleteBuffers(1, &at->second.second);
                at = alGetError() == AL_NO_ERROR ? buffers.erase(at) : std::next(at);  // a source may still hold it
            } else {
                ++at;
            }
        }
        // The samples are needed only during the upload: alBufferData copies them, and they may go
        // directly after it.
        sound->fetch_samples();
        ALuint buffer = 0;
        alGenBuffers(1, &buffer);
        alBufferData(buffer, sound->channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, sound->samples.data(),
                     ALsizei(sound->samples.size() * 2), sound->rate);
        sound->let_samples_go();
        buffers[sound->id()] = {sound, buffer};
        return buffer;
    }
};

static AudioDevice* current_device = nullptr;
AudioDevice* AudioDevice::current() { return current_device; }

std::shared_ptr<AudioDevice::State> AudioDevice::State::open(Output output) {
    auto state = std::make_shared<State>();
    if (output == Output::speakers) {
#ifdef __GLIBC__  // where OpenAL is the system's, and reads this as it is first asked; the player's own choice holds
        setenv("ALSOFT_CONF", (files::resource_root() / "assets/config/sound_output.conf").c_str(), 0);
#endif
        state->device = alcOpenDevice(nullptr);
        if (state->device) state->context = alcCreateContext(state->device, nullptr);
    } else {
        constexpr const char* MEMORY = "ALC_SOFT_loopback";
        const auto open_memory = find_function<LPALCLOOPBACKOPENDEVICESOFT>("alcLoopbackOpenDeviceSOFT", MEMORY);
        if (open_memory) state->device = open_memory(nullptr);
        state->render = find_function<LPALCRENDERSAMPLESSOFT>("alcRenderSamplesSOFT", MEMORY);
        // Pairs of name and value, ended by 0. update() relies on this format: two 16-bit samples
        // for every frame, at OUTPUT_RATE.
        const ALCint format[] = {ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,
                                 ALC_FREQUENCY, OUTPUT_RATE, 0};
        if (state->device) state->context = alcCreateContext(state->device, format);
    }
    // On failure the State dies here, and its destructor frees whatever had been opened.
    if (!state->context || !alcMakeContextCurrent(state->context)) return nullptr;
    alDistanceModel(AL_NONE);  // the players work out how loud they are
    state->filters = alcIsExtensionPresent(state->device, "ALC_EXT_EFX");
    return state;
}

std::unique_ptr<AudioDevice> AudioDevice::open(Output output) {
    std::unique_ptr<AudioDevice> opened(new AudioDevice());
    // Keeps what was asked for, not what was got: after a fall back to memory, update() still
    // follows the speakers.
    opened->_output = output;
    opened->_state = State::open(output);
    if (!opened->_state && output == Output::speakers) {
        log_warning("no sound output; playing into memory");
        opened->_state = State::open(Output::memory);
    }
    if (!opened->_state) {
        log_error("sound cannot be opened");
        return nullptr;
    }
    constexpr const char* EVENTS = "ALC_SOFT_system_events";
    const auto listen = find_function<Listen>("alcEventCallbackSOFT", EVENTS);
    const auto listen_for = find_function<ListenFor>("alcEventControlSOFT", EVENTS);
    if (output == Output::speakers && listen && listen_for) {
        // It captures nothing, so that it can serve as a plain function pointer, and it only sets
        // the flag; the work is left to the next update.
        const Listener note = [](ALCenum, ALCenum kind, auto...) {
            if (kind == PLAYBACK_DEVICE) other_default = true;
        };
        listen(note, nullptr);
        listen_for(1, &DEFAULT_DEVICE_CHANGED, ALC_TRUE);
    }
    current_device = opened.get();
    return opened;
}

// Headsets come and go. Where OpenAL cannot take along what plays, players find it ended and begin anew.
void AudioDevice::_follow_output() {
    const bool connected = _state->connected();
    // Once set, it stays until an output is found, so a failed attempt is repeated at the next
    // call. Playing into memory does not count as a loss by itself.
    _lost |= !connected && !_state->render;
    // Reads and clears the flag in one step, so a change told in between is kept for the next
    // call.
    if (!other_default.exchange(false) && !_lost) return;
    _lost = false;
    // Nothing more is needed if the device moved, or if only the default changed and the old
    // output still works.
    if (_state->move_to_default() || connected) return;
    auto next = State::open(Output::speakers);
    _lost = !next;
    // Memory stands in for speakers that are gone; if the present output is memory already, it is
    // kept.
    if (!next && !_state->render) next = State::open(Output::memory);
    if (!next) return;
    _state = std::move(next);
    // The loudness belongs to the listener of a context, so the new one has to be told again.
    set_master(_master_db, _muted);
}

void AudioDevice::set_master(double db, bool muted) {
    _master_db = db;
    _muted = muted;
    // From decibels to a factor: 0 gives 1, -6 about 0.5 and -20 gives 0.1. The level is
    // remembered even when muted, for the next output.
    alListenerf(AL_GAIN, muted ? 0.0f : float(std::pow(10.0, db / 20.0)));
}

// Weak, so that waiting alone keeps no sound alive.
static std::vector<std::weak_ptr<Sound>> awaited;  // to be made ready by the current device
void make_ready(const std::shared_ptr<Sound>& sound) {
    if (current_device) awaited.push_back(sound);
}

AudioDevice::~AudioDevice() {
    // If a newer device has become the current one, it and the waiting sounds are left as they
    // are.
    if (current_device != this) return;
    current_device = nullptr;
    awaited.clear();
}

void AudioDevice::update(double dt, std::vector<int16_t>* heard) {
    if (_output == Output::speakers && (_unasked += dt) > OUTPUT_ASKED) {
        _unasked = 0;
        _follow_output();
    }
    if (!awaited.empty()) {
        // At most one sound a call, the last one added first, so that many uploads do not fall
        // into one frame. One that has died is just taken off the list.
        if (const auto sound = awaited.back().lock()) _state->buffer_of(sound);
        awaited.pop_back();
    }
    const auto refill = [this] {
        // The refills must not add or take out entries while this loop runs; State::refill touches
        // only its own queue.
        for (const auto& [voice, act] : _state->refills) act();
    };
    refill();
    if (!_state->render) return;
    // The fraction is carried on: 0.0167 s are 736.47 frames, of which 736 are rendered now and
    // 0.47 wait. One call renders at most 10 s, and the rest stays owed.
    _state->owed += dt * OUTPUT_RATE;
    int count = int(std::min(_state->owed, double(OUTPUT_RATE) * 10));
    _state->owed -= count;
    while (count > 0) {
        // Pieces of at most 11025 frames, with a refill after each, so that long sounds do not run
        // dry within one long step.
        const int now = std::min(count, int(PIECE * OUTPUT_RATE));
        std::vector<int16_t> samples(size_t(now) * 2);
        _state->render(_state->device, samples.data(), now);
        if (heard) heard->insert(heard->end(), samples.begin(), samples.end());
        count -= now;
        refill();
    }
}

struct Voice::State {
    std::weak_ptr<AudioDevice::State> device;
    ALuint source = 0, filter = 0;
    std::shared_ptr<Sound> sound;
    double gain = 1, pitch = 1, highs = 1;
    std::optional<Vec3> direction;
    struct Heard {  // what the source was told: a browser takes its time over each word
        // No real gain or pitch is negative and the place is empty, so the first apply() on a new
        // source sends all three.
        float gain = -1, pitch = -1;
        std::optional<Vec3> at;
    } heard;
    bool paused = false;
    // Above 0 only for a voice that is fed from outside; it then owns the buffers in its queue.
    int feed_rate = 0;
    size_t fed = 0;  // samples in the source's queue, played ones among them
    std::unique_ptr<OggReader> long_one;  // of a sound that is unpacked while it plays
    double passed = 0;                    // s of it before the queue
    bool at_end = false;                  // all of it is in the queue
    // Without a device, time alone goes on.
    bool silent = false;
    double silent_since = 0, silent_from = 0;

    ~State() { drop(); }
    // If the device has expired, its context and sources went with it and only the fields are
    // reset. Gain, pitch, highs and direction stay, so a voice can be set up before it starts.
    void drop() {
        if (source && !device.expired()) {
            // Stopping marks all queued buffers as played, and only such can be taken out of the
            // queue.
            alSourceStop(source);
            ALint queued = 0;
            alGetSourcei(source, AL_BUFFERS_QUEUED, &queued);
            // The entry calls back into this object, so it must be gone before the object is.
            device.lock()->refills.erase(this);
            // Only fed and long sounds own their buffers. The buffer of a whole sound belongs to
            // the device and may serve other voices.
            if (feed_rate || long_one) {
                std::vector<ALuint> buffers(static_cast<size_t>(queued));
                alSourceUnqueueBuffers(source, queued, buffers.data());
                alDeleteBuffers(queued, buffers.data());
            }
            alDeleteSources(1, &source);
            if (filter) alDeleteFilters(1, &filter);
        }
        source = filter = 0;
        long_one.reset();
        feed_rate = 0;
        fed = 0;
        paused = silent = false;
        sound.reset();
    }
    bool open() {
        AudioDevice* to = AudioDevice::current();
        // A browser takes its time to make a source: one that has played a whole sound serves again.
        if (to && source && device.lock() == to->_state && !feed_rate && !long_one) {
            // The same source keeps its gain, pitch and place, so heard stays as it is and apply()
            // sends only what differs.
            alSourceStop(source);
            alSourcei(source, AL_BUFFER, 0);
            alSourcei(source, AL_LOOPING, AL_FALSE);
            paused = silent = false;
            return true;
        }
        drop();
        if (!to) return false;
        device = to->_state;
        heard = {};
        // Clears an older error, so that the check below speaks of alGenSources alone.
        alGetError();
        alGenSources(1, &source);
        if (alGetError() != AL_NO_ERROR) source = 0;  // more voices than there are ears for
        if (!source) return false;
        // The same limit as in apply(); by default OpenAL would cap the gain at 1.
        alSourcef(source, AL_MAX_GAIN, 4.0f);
        // The place is measured from the listener, so a direction in the ear's frame can be used
        // as it is, and zero means no direction.
        alSourcei(source, AL_SOURCE_RELATIVE, AL_TRUE);
        return true;
    }
    bool start_long(double from_seconds);  // false: it is played whole
    void refill(int at_once = 2);         // pieces
};

Voice::Voice() : _state(std::make_unique<State>()) {}
Voice::~Voice() = default;

// The samples of what has been played, which leaves the queue.
static size_t drop_played(ALuint source) {
    ALint done = 0;
    size_t samples = 0;
    alGetSourcei(source, AL_BUFFERS_PROCESSED, &done);
    for (; done > 0; --done) {
        ALuint old = 0;
        alSourceUnqueueBuffers(source, 1, &old);
        ALint bytes = 0;
        alGetBufferi(old, AL_SIZE, &bytes);
        // Two bytes a sample, with both channels counted: a quarter second of stereo at 44100 has
        // 44100 bytes and gives 22050.
        samples += size_t(bytes) / 2;
        alDeleteBuffers(1, &old);
    }
    return samples;
}

// The new buffer belongs to the queue; drop_played() deletes it once played, or drop() when the
// voice ends.
static void queue(ALuint source, const int16_t* samples, size_t count, int channels, int rate) {
    ALuint buffer = 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16, samples, ALsizei(count * 2), rate);
    alSourceQueueBuffers(source, 1, &buffer);
}

bool Voice::State::start_long(double from_seconds) {
    const auto* packed = dynamic_cast<const LongSound*>(sound.get());
    // Also null if the file cannot be opened; start() then tries the sound as a whole one.
    long_one = packed ? OggReader::open(packed->file) : nullptr;
    if (!long_one) return false;
    long_one->seek(from_seconds);
    passed = from_seconds;
    at_end = false;
    // From here on every update of the device refills this voice, until drop() takes the entry
    // out.
    device.lock()->refills[this] = [this] { refill(); };
    // Two pieces are half a second, six are one and a half.
    refill(engine::device().is_web() ? 2 : 6);  // while a game loads its frames are long; a page has no time to spare
    return true;
}

void Voice::State::refill(int at_once) {
    constexpr int AHEAD = 16;  // pieces
    const auto second = double(long_one->rate * long_one->channels);
    const double played = double(drop_played(source)) / second;
    // OpenAL counts its offset from the start of the queue, so what leaves the queue is added here
    // and the position does not jump back.
    passed += played;
    ALint queued = 0, now = 0;
    bool longer = false;
    // Twice what was played since the last refill: after 1 s these are 2 * 1 / 0.25 = 8 pieces
    // instead of 2. AHEAD still limits the queue, to 4 s.
    at_once = std::max(at_once, int(2 * played / PIECE));  // after a long frame, another one may follow
    alGetSourcei(source, AL_BUFFERS_QUEUED, &queued);
    for (int i = 0; i < at_once && queued < AHEAD && !at_end; ++i, ++queued) {
        std::vector<int16_t> samples;
        // A failed read counts as the end. A looping sound then goes back to its start and reads
        // on in the next turn; another one is finished.
        if (!long_one->read(size_t(PIECE * long_one->rate) * size_t(long_one->channels), samples)) samples.clear();
        if (!samples.empty()) queue(source, samples.data(), samples.size(), long_one->channels, long_one->rate);
        else if (sound->loop) long_one->seek(0);
        else at_end = true;
        longer |= !samples.empty();
    }
    alGetSourcei(source, AL_SOURCE_STATE, &now);
    // Restarted only if something new was queued, so a sound that has ended stays ended. A fresh
    // source is not yet stopped but in its initial state; start() sets it going.
    if (now == AL_STOPPED && longer && !paused) alSourcePlay(source);  // a long frame had let it run dry
}

void Voice::start(const std::shared_ptr<Sound>& sound, double from_seconds) {
    // Opened before the sound is set, because drop() inside it lets go of the sound.
    const bool heard = _state->open();
    _state->sound = sound;
    if (!heard) {
        // Without a source the clock stands in, so that playing() and position() still answer and
        // whoever waits for the end gets there.
        _state->silent = true;
        _state->silent_since = clocks::seconds();
        _state->silent_from = from_seconds;
        return;
    }
    if (!_state->start_long(from_seconds)) {
        alSourcei(_state->source, AL_BUFFER, ALint(_state->device.lock()->buffer_of(sound)));
        alSourcei(_state->source, AL_LOOPING, sound->loop);
        // The offset needs the buffer in place, and it may not lie beyond the sound's end.
        if (from_seconds > 0) alSourcef(_state->source, AL_SEC_OFFSET, float(std::min(from_seconds, sound->length())));
    }
    // Before playing, so that no moment is heard with old loudness or direction.
    apply();
    alSourcePlay(_state->source);
}

void Voice::apply() {
    State& state = *_state;
    if (!state.source || state.device.expired()) return;
    const float gain = float(clamp(state.gain, 0.0, 4.0)), pitch = float(clamp(state.pitch, 0.05, 8.0));
    const Vec3 at = state.direction.value_or(Vec3(0.0f));
    // Each value is sent only if it differs from the one sent last, as voices may be set every
    // frame.
    if (std::exchange(state.heard.gain, gain) != gain) alSourcef(state.source, AL_GAIN, gain);
    if (std::exchange(state.heard.pitch, pitch) != pitch) alSourcef(state.source, AL_PITCH, pitch);
    if (std::exchange(state.heard.at, at) != at) alSource3f(state.source, AL_POSITION, at.x, at.y, at.z);
    // The filter is made when first needed. Once there, it is always updated, or the highs could
    // not come back to 1.
    if ((state.filter || state.highs < 0.999) && state.device.lock()->filters) {
        if (!state.filter) {
            alGenFilters(1, &state.filter);
            alFilteri(state.filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
        }
        alFilterf(state.filter, AL_LOWPASS_GAINHF, float(clamp(state.highs, 0.0, 1.0)));
        // A source takes over the filter's values at the moment it is attached, so it is attached
        // again after every change.
        alSourcei(state.source, AL_DIRECT_FILTER, ALint(state.filter));
    }
}

void Voice::stop() { _state->drop(); }

void Voice::set_paused(bool paused) {
    if (paused == _state->paused) return;
    if (_state->silent) {
        if (paused) {
            // Asked while paused is still false, because position() no longer adds the running
            // time afterwards. Going on again starts the clock anew from this place.
            _state->silent_from = position();
        } else {
            _state->silent_since = clocks::seconds();
        }
    }
    _state->paused = paused;
    if (!_state->source || _state->device.expired()) return;
    if (paused) return alSourcePause(_state->source);
    ALint now = 0;
    alGetSourcei(_state->source, AL_SOURCE_STATE, &now);
    if (now == AL_PAUSED) alSourcePlay(_state->source);  // what has ended would begin anew
}

// This and the three setters below keep their value even without a source; apply() sends it once
// there is one.
void Voice::set_gain(double linear) {
    _state->gain = linear;
    apply();
}
void Voice::set_pitch(double factor) {
    _state->pitch = factor;
    apply();
}
void Voice::set_direction(std::optional<Vec3> in_ear_frame) {
    _state->direction = in_ear_frame;
    apply();
}
void Voice::set_low_pass(double share_of_highs) {
    _state->highs = share_of_highs;
    apply();
}

bool Voice::playing() const {
    if (_state->silent) return _state->sound->loop || position() < _state->sound->length();
    if (!_state->source || _state->device.expired()) return false;
    // A long sound may run dry for a moment, yet it has not ended while pieces are still to come.
    if (_state->long_one && !_state->at_end) return true;
    ALint now = 0;
    alGetSourcei(_state->source, AL_SOURCE_STATE, &now);
    // A paused voice counts as playing, for it has not come to its end.
    return now == AL_PLAYING || now == AL_PAUSED;
}

double Voice::position() const {
    if (_state->silent) {
        // Begun at 3 s and running for 4 s at pitch 1.5, it stands at 9 s. In a sound of 8 s this
        // gives 1 if it loops, otherwise 8.
        const double gone = _state->paused ? 0 : (clocks::seconds() - _state->silent_since) * _state->pitch;
        const double at = _state->silent_from + gone, length = _state->sound->length();
        return _state->sound->loop ? positive_mod(at, length) : std::min(at, length);
    }
    ALfloat seconds = 0;
    if (_state->source && !_state->device.expired()) alGetSourcef(_state->source, AL_SEC_OFFSET, &seconds);
    return _state->long_one ? positive_mod(_state->passed + seconds, _state->sound->length()) : seconds;
}

// Nothing plays yet; the first call of feed() starts the source.
void Voice::start_feed(int rate) {
    if (!_state->open()) return;
    _state->feed_rate = rate;
    apply();
}

// One channel of samples at the rate given to start_feed(). False means that nothing was taken,
// also when more than 16 buffers still wait, so the caller keeps the samples.
bool Voice::feed(const int16_t* samples, size_t count) {
    if (!_state->feed_rate || _state->device.expired() || count == 0) return false;
    // Played buffers leave both count and queue, so fed goes on matching what the queue holds.
    _state->fed -= drop_played(_state->source);
    ALint queued = 0;
    alGetSourcei(_state->source, AL_BUFFERS_QUEUED, &queued);
    if (queued > 16) return false;
    queue(_state->source, samples, count, 1, _state->feed_rate);
    _state->fed += count;
    ALint now = 0;
    alGetSourcei(_state->source, AL_SOURCE_STATE, &now);
    // Starts the first buffer, and starts again after the queue has run dry.
    if (now != AL_PLAYING) alSourcePlay(_state->source);
    return true;
}

double Voice::fed_seconds() const {
    if (!_state->feed_rate || _state->device.expired()) return 0;
    // A stopped source gives 0 as its offset, and the whole queue would seem to lie ahead.
    if (!playing()) return 0;  // it ran dry
    // Both are counted from the start of the queue: 4410 samples at 44100 are 0.1 s, and at
    // position 0.04 there are 0.06 s left.
    return std::max(0.0, double(_state->fed) / _state->feed_rate - position());
}

namespace {

class SystemMicrophone : public Microphone {
public:
    ~SystemMicrophone() override { stop(); }
    int rate() const override { return OUTPUT_RATE; }
    bool start() override {
        // OpenAL keeps a third of a second, 14700 samples, so take() has to be called more often
        // than that.
        if (!_device) _device = alcCaptureOpenDevice(nullptr, OUTPUT_RATE, AL_FORMAT_MONO16, OUTPUT_RATE / 3);
        if (_device) alcCaptureStart(_device);
        return _device != nullptr;
    }
    void stop() override {
        if (!_device) return;
        alcCaptureStop(_device);
        alcCaptureCloseDevice(_device);
        // Stopping closes the device altogether. The null lets a second stop() do nothing and the
        // next start() open it anew.
        _device = nullptr;
    }
    size_t take(int16_t* into, size_t most) override {
        if (!_device) return 0;
        ALCint ready = 0;
        alcGetIntegerv(_device, ALC_CAPTURE_SAMPLES, 1, &ready);
        // Never more than is ready or than fits into the caller's array; asking for more than is
        // ready would be an error in OpenAL.
        const size_t count = std::min(size_t(std::max(ready, 0)), most);
        if (count) alcCaptureSamples(_device, into, ALCsizei(count));
        return count;
    }

private:
    ALCdevice* _device = nullptr;
};

}  // namespace

// Only makes the object; the system's microphone is first opened by start(), which tells whether
// there is one.
std::unique_ptr<Microphone> Microphone::open() { return std::make_unique<SystemMicrophone>(); }

}  // namespace engine
