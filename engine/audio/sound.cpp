/*
 * Turns WAV and Ogg Vorbis files into interleaved 16-bit samples, with the decoder chosen by the
 * first four bytes. load() shares one Sound for each name and puts a tenth of a second of silence
 * where a file can't be read. A sound that came from a resource may drop its samples with
 * let_samples_go() and decode them anew in fetch_samples(); the remembered count keeps length()
 * right in between.
 */
#include "engine/audio/sound.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <mutex>

#include <vorbis/vorbisfile.h>

#include "engine/core/log.h"

namespace engine {

namespace {

constexpr size_t MOST_SAMPLES = 44100 * 2 * 600;  // ten minutes; longer files are damaged or hostile

// Copies instead of casting, since a field may lie at an address that is not aligned for T. The
// bytes are taken in the machine's own order, so it has to be little-endian as WAV is.
template <class T> T little(const uint8_t* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

// Walks the chunks that follow the 12-byte header and skips those it doesn't know. The format must
// come before the data, because bits stays 0 until it has been read.
Error decode_wav(const Bytes& file, Sound& out) {
    size_t at = 12;
    int bits = 0;
    while (at + 8 <= file.size()) {
        const uint32_t size = little<uint32_t>(&file[at + 4]);
        // A chunk may claim more than the file holds; it is cut at the end of the file, so a
        // shortened recording still plays as far as it goes.
        const size_t body = at + 8, end = body + std::min<size_t>(size, file.size() - body);
        if (std::memcmp(&file[at], "fmt ", 4) == 0 && end - body >= 16) {
            const int format = little<uint16_t>(&file[body]);
            out.channels = little<uint16_t>(&file[body + 2]);
            out.rate = int(little<uint32_t>(&file[body + 4]));
            bits = little<uint16_t>(&file[body + 14]);
            if ((format != 1 && format != 0xfffe) || bits != 16 || out.channels < 1 || out.channels > 2 ||
                out.rate < 4000 || out.rate > 192000) {
                return Error::corrupt;
            }
        } else if (std::memcmp(&file[at], "data", 4) == 0 && bits == 16) {
            // Only whole frames count: 10 bytes of stereo are 2 frames, so 4 samples, and the last
            // 2 bytes are dropped.
            const size_t count = (end - body) / (2 * size_t(out.channels)) * size_t(out.channels);
            if (count == 0 || count > MOST_SAMPLES) return Error::corrupt;
            out.samples.resize(count);
            std::memcpy(out.samples.data(), &file[body], count * 2);
            return Error::ok;
        }
        // Chunks are padded to an even length that their size leaves out: after a size of 5 the
        // next one begins 6 bytes on.
        at = end + (size & 1);
    }
    return Error::corrupt;
}

struct Reader {
    const Bytes* file;
    size_t at = 0;
};

size_t read_some(void* into, size_t size, size_t count, void* source) {
    auto& reader = *static_cast<Reader*>(source);
    const size_t bytes = std::min(size * count, reader.file->size() - reader.at);
    std::memcpy(into, reader.file->data() + reader.at, bytes);
    reader.at += bytes;
    return size ? bytes / size : 0;
}
int seek_to(void* source, ogg_int64_t offset, int whence) {
    auto& reader = *static_cast<Reader*>(source);
    const int64_t base = whence == SEEK_SET   ? 0
                         : whence == SEEK_CUR ? int64_t(reader.at)
                                              : int64_t(reader.file->size());
    const int64_t to = base + offset;
    if (to < 0 || to > int64_t(reader.file->size())) return -1;
    reader.at = size_t(to);
    return 0;
}
long tell(void* source) { return long(static_cast<Reader*>(source)->at); }

Error decode_ogg(const Bytes& file, Sound& out) {
    Reader reader{&file};
    OggVorbis_File stream;
    if (ov_open_callbacks(&reader, &stream, nullptr, 0, {read_some, seek_to, nullptr, tell}) != 0)
        return Error::corrupt;
    const vorbis_info* info = ov_info(&stream, -1);
    out.channels = info ? info->channels : 0;
    out.rate = info ? int(info->rate) : 0;
    Error error =
        out.channels < 1 || out.channels > 2 || out.rate < 4000 || out.rate > 192000 ? Error::corrupt : Error::ok;
    // Room for all of it at once: growing would take three times as much. What a damaged file claims is not believed.
    const ogg_int64_t length = ov_pcm_total(&stream, -1);
    // At most 32 samples are reserved for each byte of the file: 1000 bytes that claim a million
    // samples get room for 32000. Should there really be more, the vector grows as usual.
    if (error == Error::ok && length > 0)
        out.samples.reserve(std::min(size_t(length) * size_t(out.channels), file.size() * 32));
    char piece[8192];
    int section = 0;
    while (error == Error::ok) {
        const long got = ov_read(&stream, piece, sizeof piece, 0, 2, 1, &section);
        if (got == 0) break;
        const vorbis_info* now = ov_info(&stream, -1);  // a chained file may change its kind in the middle
        if (got < 0 || !now || now->channels != out.channels || out.samples.size() > MOST_SAMPLES) {
            error = Error::corrupt;
            break;
        }
        const size_t old = out.samples.size();
        out.samples.resize(old + size_t(got) / 2);
        std::memcpy(&out.samples[old], piece, size_t(got) / 2 * 2);
    }
    ov_clear(&stream);
    // Gives back what the reservation had too much.
    out.samples.shrink_to_fit();
    return out.samples.empty() ? Error::corrupt : error;
}

}  // namespace

// Writes only samples, rate and channels, so fetch_samples() can decode into a living sound
// without losing its loop flag or its resource name. A failed decode may leave rate and channels
// changed.
Error Sound::decode(const Bytes& file, Sound& out) {
    out.samples.clear();
    if (file.size() > 12 && std::memcmp(file.data(), "RIFF", 4) == 0) return decode_wav(file, out);
    if (file.size() > 4 && std::memcmp(file.data(), "OggS", 4) == 0) return decode_ogg(file, out);
    return Error::corrupt;
}

std::shared_ptr<Sound> Sound::copy(bool looping) const {
    auto other = std::make_shared<Sound>(*this);
    other->loop = looping;
    return other;
}

std::shared_ptr<Sound> Sound::load(const std::string& resource_name) {
    static std::map<std::string, std::shared_ptr<Sound>> cache;
    static std::mutex mutex;  // loading threads come here as well
    {
        // Held for the lookup only, so that a slow decode doesn't keep other threads waiting.
        const std::lock_guard lock(mutex);
        if (const auto at = cache.find(resource_name); at != cache.end()) return at->second;
    }
    auto sound = std::make_shared<Sound>();
    const auto file = files::read_resource(resource_name);
    const Error error = file ? decode(*file, *sound) : Error::not_found;
    if (error != Error::ok) {
        log_warning("sound " + resource_name + ": " + error_name(error));
        // The failed decode may have left its own rate and channels. The silence is cached like
        // any sound, so the file is not tried again, and without a resource name it is never let
        // go.
        sound->rate = 44100;
        sound->channels = 1;
        sound->samples.assign(4410, 0);
    } else {
        sound->_resource = resource_name;
    }
    const std::lock_guard lock(mutex);
    // Two threads may have decoded the same file meanwhile. The first to arrive stays in the cache
    // and both get that one; the other copy is dropped.
    return cache.try_emplace(resource_name, sound).first->second;
}

void Sound::fetch_samples() {
    if (!samples.empty() || _let_go == 0) return;
    const auto file = files::read_resource(_resource);
    // If the file can't be read any more, silence with the old number of samples takes its place.
    if (!file || decode(*file, *this) != Error::ok) samples.assign(_let_go, 0);
}

void Sound::let_samples_go() {
    // A sound made at run time has no file to come back from, so it keeps its samples.
    if (_resource.empty() || samples.empty()) return;
    _let_go = samples.size();
    // clear() would keep the memory; the temporary takes it along and frees it.
    std::vector<int16_t>().swap(samples);
}

std::shared_ptr<Sound> Sound::of(const std::vector<double>& samples, int rate) {
    auto sound = std::make_shared<Sound>();
    sound->rate = rate;
    sound->samples.reserve(samples.size());
    // 0.5 becomes 16383 and -1 becomes -32767, so both signs have the same reach.
    for (const double sample : samples) sound->samples.push_back(int16_t(std::clamp(sample, -1.0, 1.0) * 32767.0));
    return sound;
}

}  // namespace engine
