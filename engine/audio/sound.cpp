#include "engine/audio/sound.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <mutex>

#include "engine/audio/ogg_reader.h"
#include "engine/core/log.h"

namespace engine {

namespace {

constexpr size_t MOST_SAMPLES = 44100 * 2 * 600;  // ten minutes; longer files are damaged or hostile
constexpr double LONG = 30;                       // s

template <class T> T little(const uint8_t* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

Error decode_wav(const Bytes& file, Sound& out) {
    size_t at = 12;
    int bits = 0;
    while (at + 8 <= file.size()) {
        const uint32_t size = little<uint32_t>(&file[at + 4]);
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
            const size_t count = (end - body) / (2 * size_t(out.channels)) * size_t(out.channels);
            if (count == 0 || count > MOST_SAMPLES) return Error::corrupt;
            out.samples.resize(count);
            std::memcpy(out.samples.data(), &file[body], count * 2);
            return Error::ok;
        }
        at = end + (size & 1);
    }
    return Error::corrupt;
}

Error decode_ogg(const Bytes& file, Sound& out) {
    const auto reader = OggReader::open(file);
    if (!reader) return Error::corrupt;
    out.channels = reader->channels;
    out.rate = reader->rate;
    // Room for all of it at once: growing would take three times as much. What a damaged file claims is not believed.
    out.samples.reserve(std::min(reader->length(), file.size() * 32));
    const bool sound = reader->read(MOST_SAMPLES, out.samples);
    out.samples.shrink_to_fit();
    return !sound || out.samples.empty() || out.samples.size() >= MOST_SAMPLES ? Error::corrupt : Error::ok;
}

}  // namespace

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
        const std::lock_guard lock(mutex);
        if (const auto at = cache.find(resource_name); at != cache.end()) return at->second;
    }
    auto sound = std::make_shared<Sound>();
    auto file = files::read_resource(resource_name);
    Error error = Error::not_found;
    if (const auto reader = file && resource_name.ends_with(".ogg") ? OggReader::open(*file) : nullptr;
        reader && double(reader->length()) > LONG * reader->rate * reader->channels) {
        const auto packed = std::make_shared<LongSound>();
        packed->rate = reader->rate;
        packed->channels = reader->channels;
        packed->_let_go = reader->length();
        packed->file = *file;
        sound = packed;
        error = Error::ok;
    } else if (file) {
        error = decode(*file, *sound);
    }
    if (error != Error::ok) {
        log_warning("sound " + resource_name + ": " + error_name(error));
        sound->rate = 44100;
        sound->channels = 1;
        sound->samples.assign(4410, 0);
    } else {
        sound->_resource = resource_name;
    }
    const std::lock_guard lock(mutex);
    return cache.try_emplace(resource_name, sound).first->second;
}

void Sound::fetch_samples() {
    if (!samples.empty() || _let_go == 0) return;
    const auto file = files::read_resource(_resource);
    if (!file || decode(*file, *this) != Error::ok) samples.assign(_let_go, 0);
}

void Sound::let_samples_go() {
    if (_resource.empty() || samples.empty()) return;
    _let_go = samples.size();
    std::vector<int16_t>().swap(samples);
}

std::shared_ptr<Sound> Sound::of(const std::vector<double>& samples, int rate) {
    auto sound = std::make_shared<Sound>();
    sound->rate = rate;
    sound->samples.reserve(samples.size());
    for (const double sample : samples) sound->samples.push_back(int16_t(std::clamp(sample, -1.0, 1.0) * 32767.0));
    return sound;
}

}  // namespace engine
