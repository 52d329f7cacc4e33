// What a test or a tool has heard, to be listened to.
#pragma once

#include <cstdint>
#include <fstream>
#include <initializer_list>
#include <string>
#include <vector>

// Stereo.
inline bool write_wav(const std::string& path, const std::vector<int16_t>& samples, uint32_t rate) {
    std::ofstream file(path, std::ios::binary);
    const auto number = [&](uint32_t value, int bytes) {
        // Lowest byte first, as the format wants: 44100 is 0xAC44 and goes out as 44 AC 00 00.
        for (int i = 0; i < bytes; ++i) file.put(char(value >> 8 * i & 255));
    };
    const uint32_t size = uint32_t(samples.size() * 2);
    file << "RIFF";
    // 36 is what follows this number before the samples: 4 for WAVE, 24 for the fmt part, 8 for
    // the head of data.
    number(36 + size, 4);
    file << "WAVEfmt ";
    for (const auto& [value, bytes] : std::initializer_list<std::pair<uint32_t, int>>{
             {16, 4}, {1, 2}, {2, 2}, {rate, 4}, {rate * 4, 4}, {4, 2}, {16, 2}}) {
        number(value, bytes);
    }
    file << "data";
    number(size, 4);
    file.write(reinterpret_cast<const char*>(samples.data()), std::streamsize(size));
    // Flushed first, so that a write that fails late still counts.
    return file.flush().good();
}
