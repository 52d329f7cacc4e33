// Recorded and made sounds: 16-bit samples, shared. A missing or damaged file gives a short silence, never a crash.
#pragma once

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
    std::vector<int16_t> samples;              // interleaved
    bool loop = false;
    double length() const { return double(samples.size()) / channels / rate; }  // s
    std::shared_ptr<Sound> copy(bool looping) const;  // with a loop flag of its own

    static std::shared_ptr<Sound> load(const std::string& resource_name);  // .wav, .ogg; cached by name
    static Error decode(const Bytes& file, Sound& out);                    // by content
    // Reals in -1..1, clamped; cut towards zero.
    static std::shared_ptr<Sound> of(const std::vector<double>& samples, int rate);
};

}  // namespace engine
