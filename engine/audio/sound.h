// Recorded and made sounds: 16-bit samples, shared. A missing or damaged file gives a short silence, never a crash.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/result.h"
#include "engine/io/files.h"

namespace engine {

class Sound : public Object {
public:
    int rate = 44100;
    int channels = 1;                          // 1, 2; only single-channel sounds have a place in space
    std::vector<int16_t> samples;              // interleaved; none while the device alone holds them
    bool loop = false;
    double length() const { return double(std::max(samples.size(), _let_go)) / channels / rate; }  // s
    std::shared_ptr<Sound> copy(bool looping) const;  // with a loop flag of its own

    static std::shared_ptr<Sound> load(const std::string& resource_name);  // .wav, .ogg; cached by name
    static Error decode(const Bytes& file, Sound& out);                    // by content
    // Reals in -1..1, clamped; cut towards zero.
    static std::shared_ptr<Sound> of(const std::vector<double>& samples, int rate);

    // A device that has its copy of a sound from a file needs no second one here. Another device reads the file again.
    void fetch_samples();
    void let_samples_go();

private:
    std::string _resource;                     // none: made at run time
    size_t _let_go = 0;                        // samples
};

}  // namespace engine
