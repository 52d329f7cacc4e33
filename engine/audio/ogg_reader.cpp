/*
 * Decodes Vorbis audio held in memory a piece at a time: vorbisfile pulls bytes through callbacks
 * that move a cursor over a borrowed buffer. open() lets through only one or two channels at 4000
 * to 192000 Hz, and read() appends 16-bit samples from wherever decoding or the last seek() left
 * off. The stream keeps the reader's address as its source, so a reader must stay where it was
 * allocated.
 */
#include "engine/audio/ogg_reader.h"

#include <algorithm>
#include <cstring>

namespace engine {

size_t OggReader::_read(void* into, size_t size, size_t count, void* reader) {
    auto& self = *static_cast<OggReader*>(reader);
    const size_t bytes = std::min(size * count, self._file.size() - self._at);
    std::memcpy(into, self._file.data() + self._at, bytes);
    self._at += bytes;
    return size ? bytes / size : 0;
}

int OggReader::_seek(void* reader, ogg_int64_t offset, int whence) {
    auto& self = *static_cast<OggReader*>(reader);
    const int64_t base = whence == SEEK_SET   ? 0
                         : whence == SEEK_CUR ? int64_t(self._at)
                                              : int64_t(self._file.size());
    const int64_t to = base + offset;
    // The end itself is a valid place: vorbisfile goes there to learn the file's size.
    if (to < 0 || to > int64_t(self._file.size())) return -1;
    self._at = size_t(to);
    return 0;
}

long OggReader::_tell(void* reader) { return long(static_cast<OggReader*>(reader)->_at); }

std::unique_ptr<OggReader> OggReader::open(const Bytes& file) {
    std::unique_ptr<OggReader> reader(new OggReader(file));
    if (ov_open_callbacks(reader.get(), &reader->_stream, nullptr, 0, {_read, _seek, nullptr, _tell}) != 0)
        return nullptr;
    if (const vorbis_info* info = ov_info(&reader->_stream, -1)) {
        reader->channels = info->channels;
        reader->rate = int(info->rate);
    }
    const bool sound =
        reader->channels >= 1 && reader->channels <= 2 && reader->rate >= 4000 && reader->rate <= 192000;
    return sound ? std::move(reader) : nullptr;
}

// The library counts per channel and reports an error as a negative number: 1000 in stereo give
// 2000 here, an error gives 0.
size_t OggReader::length() { return size_t(std::max<ogg_int64_t>(ov_pcm_total(&_stream, -1), 0)) * size_t(channels); }

void OggReader::seek(double seconds) { ov_time_seek(&_stream, seconds); }

bool OggReader::read(size_t count, std::vector<int16_t>& into) {
    const size_t end = into.size() + count;
    while (into.size() < end) {
        char piece[8192];
        int section = 0;
        // A sample is two bytes, so 100 still wanted ask for at most 200 and nothing is decoded
        // past count. One call may give less, hence the loop.
        const size_t bytes = std::min(sizeof piece, (end - into.size()) * 2);
        const long got = ov_read(&_stream, piece, int(bytes), 0, 2, 1, &section);
        if (got == 0) return true;
        const vorbis_info* now = ov_info(&_stream, -1);  // a chained file may change its kind in the middle
        if (got < 0 || !now || now->channels != channels) return false;
        const size_t old = into.size();
        into.resize(old + size_t(got) / 2);
        std::memcpy(&into[old], piece, size_t(got) / 2 * 2);
    }
    return true;
}

}  // namespace engine
