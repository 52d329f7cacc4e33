// Reads a compressed sound piece by piece.
#pragma once

#include <memory>

#include <vorbis/vorbisfile.h>

#include "engine/audio/sound.h"

namespace engine {

class OggReader {
public:
    static std::unique_ptr<OggReader> open(const Bytes& file);  // which outlives it; nothing where it is damaged
    ~OggReader() { ov_clear(&_stream); }
    OggReader(const OggReader&) = delete;

    int channels = 0, rate = 0;
    size_t length();  // samples, of all channels
    void seek(double seconds);
    // Interleaved; adds so many samples, fewer at the end. False: the file is damaged there.
    bool read(size_t count, std::vector<int16_t>& into);

private:
    explicit OggReader(const Bytes& file) : _file(file) {}
    static size_t _read(void* into, size_t size, size_t count, void* reader);
    static int _seek(void* reader, ogg_int64_t offset, int whence);
    static long _tell(void* reader);

    const Bytes& _file;
    size_t _at = 0;
    OggVorbis_File _stream{};
};

// A long sound stays packed, and is unpacked while it plays: at once, a minute of music would stop a phone's page for
// more than a second, and fill 30 MB there.
class LongSound : public Sound {
public:
    Bytes file;
};

}  // namespace engine
