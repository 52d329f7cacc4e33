// The ear of the game: plays voices on the machine's sound output, or into memory, where time goes on just the same.
// Owned by the application; nodes find it through current().
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/audio/sound.h"
#include "engine/core/math.h"

namespace engine {

class AudioDevice {
public:
    enum class Output { speakers, memory };
    // Speakers fall back to memory while the machine has none, and follow the player from one to another.
    static std::unique_ptr<AudioDevice> open(Output output);
    ~AudioDevice();
    AudioDevice(const AudioDevice&) = delete;
    AudioDevice& operator=(const AudioDevice&) = delete;
    static AudioDevice* current();  // the last one opened that lives

    void set_master(double db, bool muted);
    double master_db() const { return _master_db; }
    bool muted() const { return _muted; }
    void set_listener(const Transform& ear) { _ear = ear; }
    const Transform& listener() const { return _ear; }

    // Once a frame. Moves time on where the output is memory, and returns what was heard (stereo, 44100 Hz) if asked
    // for.
    void update(double dt, std::vector<int16_t>* heard = nullptr);

private:
    friend class Voice;
    AudioDevice() = default;
    struct State;
    void _follow_output();
    std::shared_ptr<State> _state;  // voices may outlive the device
    Output _output = Output::memory;
    double _unasked = 0;  // s
    bool _lost = false;   // it had speakers
    Transform _ear;
    double _master_db = 0;
    bool _muted = false;
};

// What would begin to sound while one of these lives is never heard: time that is only caught up with.
class Hush {
public:
    Hush() { ++_depth; }
    ~Hush() { --_depth; }
    Hush(const Hush&) = delete;
    Hush& operator=(const Hush&) = delete;
    static bool now() { return _depth > 0; }

private:
    inline static int _depth = 0;
};

// One sound being played. Without a device it plays in silence and never ends before its time.
class Voice {
public:
    Voice();
    ~Voice();
    Voice(const Voice&) = delete;
    Voice& operator=(const Voice&) = delete;

    void start(const std::shared_ptr<Sound>& sound, double from_seconds);
    void stop();
    void set_paused(bool paused);
    void set_gain(double linear);
    void set_pitch(double factor);
    void set_direction(std::optional<Vec3> in_ear_frame);  // none: from everywhere
    void set_low_pass(double share_of_highs);               // 1: untouched
    bool playing() const;                                   // a paused voice counts
    double position() const;                                // s

    // --- a voice that is fed bit by bit, for speech that comes over the network
    void start_feed(int rate);
    bool feed(const int16_t* samples, size_t count);        // false when it is full
    double fed_seconds() const;                             // still to be heard

private:
    void apply();
    struct State;
    std::unique_ptr<State> _state;
};

// Where spoken sound comes from: the machine's microphone, or numbers from a test.
class Microphone {
public:
    virtual ~Microphone() = default;
    virtual int rate() const = 0;
    virtual bool start() = 0;  // false: there is none, or it is not allowed
    virtual void stop() = 0;
    virtual size_t take(int16_t* into, size_t most) = 0;  // what was heard since the last call, one channel
    static std::unique_ptr<Microphone> open();
};

}  // namespace engine
