// A snapshot as text. Bodies are most of it: their bones' turns are packed closely, the rest is a keyed record.
#include <algorithm>

#include "engine/io/codecs.h"
#include "engine/io/record.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/coop/match_snapshot.h"
#include "scripts/coop/spoken_names.h"
#include "scripts/referee/match_rules_record.h"

using namespace engine;

namespace {

// decode_snapshot refuses any other number.
constexpr int64_t VERSION = 1;
// LONGEST_TEXT allows about 67500 bytes of gzip, which could unpack to many times that; gunzip is
// held to this.
constexpr size_t LARGEST = 512000;                       // bytes, unpacked
constexpr size_t MOST_RUNNERS = 12, LONGEST_MESSAGE = 400;
constexpr double FARTHEST = 1000, FASTEST = 200, LONGEST_TIME = 1e6;  // m, m/s, s
constexpr float LARGEST_SCALE = 4;

// --- a turn in six bytes: the three smaller numbers of the quaternion, and which one is left out

constexpr float SMALL = 0.70710678f;                     // none of the three is larger
// Fifteen bits for each number, so that the lowest bit of its two bytes is free to help tell which
// part is left out.
constexpr int STEPS = (1 << 15) - 1;

// Low byte first, whatever the order of the machine.
void put(std::string& out, uint16_t number) {
    out += char(number & 0xff);
    out += char(number >> 8);
}
// Through uint8_t, because a char may be signed and a byte above 127 would then fill the upper
// bits with ones.
uint16_t number_at(std::string_view from, size_t at) {
    return uint16_t(uint8_t(from[at]) | uint8_t(from[at + 1]) << 8);
}

// For the turn (0, 0, 0, 1) w is left out, index 3, so the spare bits are 1, 1, 0. Each zero has
// share 0.5, which rounds to 16384, and the numbers written are 32769, 32769 and 32768.
void put(std::string& out, const Quat& turn) {
    const std::array<float, 4> parts{turn.x, turn.y, turn.z, turn.w};
    const size_t largest = size_t(std::ranges::max_element(parts, {}, [](float v) { return std::abs(v); }) -
                                  parts.begin());
    // A quaternion and its negative are the same turn. The signs are flipped so that the part left
    // out is positive, as turn_at takes the positive root for it.
    const float sign = parts[largest] < 0 ? -1 : 1;
    uint16_t spare[3] = {uint16_t(largest & 1), uint16_t(largest >> 1), 0};
    for (size_t i = 0, at = 0; i < 4; ++i) {
        if (i == largest) continue;
        const float share = clamp(sign * parts[i] / SMALL, -1.0f, 1.0f) * 0.5f + 0.5f;
        put(out, uint16_t(uint16_t(std::lround(share * STEPS)) << 1 | spare[at++]));
    }
}

// The part left out follows from the length of 1. Steps are coarse: a zero comes back as about
// 0.00002, which the normalizing at the end evens out.
Quat turn_at(std::string_view from, size_t at) {
    std::array<float, 4> parts{};
    const size_t largest = (number_at(from, at) & 1u) | (number_at(from, at + 2) & 1u) << 1;
    float rest = 1;
    for (size_t i = 0; i < 4; ++i) {
        if (i == largest) continue;
        parts[i] = (float(number_at(from, at) >> 1) / STEPS * 2 - 1) * SMALL;
        rest -= parts[i] * parts[i];
        // Moves on only past a part that was stored, as the one left out takes no bytes.
        at += 2;
    }
    // Bytes from elsewhere may hold three parts of 0.707 each, whose squares add up to 1.5.
    // Without the floor of 0 the root would be a NaN.
    parts[largest] = std::sqrt(std::max(rest, 0.0f));
    return glm::normalize(Quat(parts[3], parts[0], parts[1], parts[2]));
}

// In 16 signed bits this reaches 3.2767 m either way; pack() cuts off what lies farther.
constexpr float FINEST = 0.0001f;                        // m, of a bone's place
// One for the bone, two for each of x, y and z.
constexpr size_t SHIFT = 7;                              // bytes

// One byte counts the turns, then come six for each turn and SHIFT for each shift: 60 bones with 2
// shifts make 1 + 360 + 14 = 375 bytes. Count and bone number have a byte each, so a body may have
// no more than 255 bones.
std::string pack(const MatchSnapshot::Body& body) {
    std::string out(1, char(body.turns.size()));
    for (const Quat& turn : body.turns) put(out, turn);
    for (const auto& [bone, position] : body.shifts) {
        out += char(bone);
        for (int i = 0; i < 3; ++i)
            put(out, uint16_t(int16_t(std::lround(clamp(position[i] / FINEST, -32767.0f, 32767.0f)))));
    }
    return out;
}

// The number of shifts is not written; it follows from the bytes left over, which must divide by
// SHIFT. Of 375 bytes with 60 bones 14 remain, hence two. An empty string fails, as even a body
// without bones has its count byte.
bool unpack(const std::string& packed, MatchSnapshot::Body& body) {
    const size_t bones = packed.empty() ? 0 : uint8_t(packed[0]), shifts = 1 + 6 * bones;
    if (packed.size() < shifts || (packed.size() - shifts) % SHIFT != 0) return false;
    for (size_t bone = 0; bone < bones; ++bone) body.turns.push_back(turn_at(packed, 1 + 6 * bone));
    for (size_t at = shifts; at < packed.size(); at += SHIFT) {
        const size_t bone = uint8_t(packed[at]);
        // A shift must belong to a bone that has a turn, or whoever applies it would reach past
        // the end of turns.
        if (bone >= bones) return false;
        const auto place = [&](size_t axis) { return FINEST * float(int16_t(number_at(packed, at + 1 + 2 * axis))); };
        body.shifts.push_back({bone, {place(0), place(1), place(2)}});
    }
    return true;
}

// By position, without keys: Reader::read for a Body takes the four in this same order.
Value row(const MatchSnapshot::Body& body) { return List{body.node, body.model, pack(body), body.visible}; }

// --- reading: once something is wrong, nothing of it holds

struct Reader {
    bool sound = true;

    // Gives the state so far, not just this answer: after the first failure it is false for good,
    // and later values are not stored even if they are right. So the readers may go on without
    // asking each time.
    bool need(bool so) { return sound = sound && so; }
    void read(const Value& from, bool& into) { need(from.is<bool>()) ? void(into = from.boolean()) : void(); }
    void read(const Value& from, int64_t& into) { need(from.is<int64_t>()) ? void(into = from.whole()) : void(); }
    void read(const Value& from, int& into, int64_t low, int64_t high) {
        int64_t whole = 0;
        read(from, whole);
        if (need(whole >= low && whole <= high)) into = int(whole);
    }
    // A whole number is taken too, for instance a time of 0 written without a fraction.
    void read(const Value& from, double& into) {
        const bool number = from.is<double>() || from.is<int64_t>();
        if (need(number && std::abs(from.real()) <= LONGEST_TIME)) into = from.real();  // not so of a NaN
    }
    // What is not a vector becomes NaN, which fails each comparison, so type and range are tested
    // at once.
    void read(const Value& from, DVec3& into, double most) {
        const DVec3 v = from.vector(DVec3(NAN));
        if (need(std::abs(v.x) <= most && std::abs(v.y) <= most && std::abs(v.z) <= most)) into = v;
    }
    void read(const Value& from, Vec3& into) {
        DVec3 v{0.0};
        read(from, v, FARTHEST);
        into = Vec3(v);
    }
    template <class T>
        requires Spoken::has<T>
    void read(const Value& from, T& into) {
        // Enums travel by name, so a name that is unknown here spoils the picture instead of
        // becoming some other value.
        const std::optional<T> found = enum_names::find<T>(from.text());
        if (need(found.has_value())) into = *found;
    }
    void read(const Value& from, Transform& into) {
        const Transform* place = from.as<Transform>();
        if (!need(place)) return;
        const auto within = [](const Vec3& v, float most) {
            return std::abs(v.x) <= most && std::abs(v.y) <= most && std::abs(v.z) <= most;
        };
        const Basis& basis = place->basis;
        const bool possible = within(place->origin, float(FARTHEST)) && within(basis[0], LARGEST_SCALE) &&
                              within(basis[1], LARGEST_SCALE) && within(basis[2], LARGEST_SCALE);
        // A basis that is pressed flat has no inverse. A scale of 0.2 on all axes gives 0.008 and
        // passes, 0.05 gives 0.000125 and does not. A mirrored one passes, as the sign is ignored.
        if (need(possible && std::abs(glm::determinant(basis)) > 1e-3f)) into = *place;
    }
    void read(const Value& from, MatchSnapshot::Body& into) {
        const List& parts = from.list();
        if (!need(parts.size() == 4 && parts[2].is<std::string>())) return;
        read(parts[0], into.node);
        read(parts[1], into.model);
        // A failed unpack may leave some turns in the body; that does no harm, since the whole
        // picture is then dropped.
        need(unpack(parts[2].text(), into));
        read(parts[3], into.visible);
    }
};

Record deeds_record(const CatcherRole::Deeds& from) {
    Record out;
    out["p"] = from.place;
    out["phase"] = spoken(from.phase);
    out["time"] = from.phase_time;
    out["sample"] = from.throw_sample;
    out["from"] = from.ball_from;
    out["target"] = from.throw_target;
    out["caught"] = from.caught;
    return out;
}

// Takes the keys of deeds_record; the two must change together.
void read_deeds(Reader& reader, const Record& from, CatcherRole::Deeds& into) {
    reader.read(from.at("p"), into.place);
    reader.read(from.at("phase"), into.phase);
    reader.read(from.at("time"), into.phase_time);
    reader.read(from.at("sample"), into.throw_sample);
    reader.read(from.at("from"), into.ball_from);
    reader.read(from.at("target"), into.throw_target);
    reader.read(from.at("caught"), into.caught, 0, INT32_MAX);
}

// The read_ functions below look for these keys and, in the lists, for these positions. A new or
// renamed key also changes gameplay_revision(), which hashes an encoded example of this record.
Record record_of(const MatchSnapshot& from) {
    Record out;
    out["v"] = VERSION;
    out["gameplay_revision"] = from.gameplay_revision;
    out["stadium_id"] = from.stadium_id;
    out["tick"] = from.tick;
    out["age"] = from.age;
    out["phase"] = spoken(from.phase);
    out["phase_age"] = from.phase_age;
    out["rules"] = snapshot_record(from.rules);
    List actors;
    for (const MatchSnapshot::Body& body : from.actors) actors.push_back(row(body));
    out["actors"] = std::move(actors);
    Record runners;
    // The key is a 64-bit whole number, which is the one kind that read_bodies accepts.
    for (const auto& [id, body] : from.runners) runners[int64_t(id)] = row(body);
    out["runners"] = std::move(runners);
    out["batter"] = row(from.batter);
    out["ball"] = List{from.ball.position, from.ball.velocity, from.ball.visible, from.ball.live};
    out["possession"] = from.possession;
    out["throwing"] = from.throwing;
    out["ground"] = from.ground_touched;
    out["message"] = from.message;
    out["message_time"] = from.message_time;
    out["call"] = List{spoken(from.call.verdict), from.call.base, from.call.serial};
    out["pitch_count"] = from.pitch_count;
    out["catcher"] = deeds_record(from.catcher);
    out["pitch"] = List{spoken(from.plate), from.clock, from.swing_age, from.swung, from.pitch_kind};
    out["kinds"] = List(from.kinds.begin(), from.kinds.end());
    out["confirmed"] = from.confirmed;
    return out;
}

// Needs into.rules to be filled already, because the runners are checked against it.
void read_bodies(Reader& reader, const Record& from, MatchSnapshot& into) {
    const List& actors = from.at("actors").list();
    if (!reader.need(actors.size() == into.actors.size())) return;
    for (size_t slot = 0; slot < actors.size(); ++slot) reader.read(actors[slot], into.actors[slot]);
    reader.read(from.at("batter"), into.batter);
    const Value& runners = from.at("runners");
    if (!reader.need(runners.is<Record>() && runners.record().size() <= MOST_RUNNERS)) return;
    for (const auto& [key, body] : runners.record()) {
        const int64_t* id = std::get_if<int64_t>(&key);
        // Each body must belong to a runner whom the rules know, so the two parts of a picture
        // can't contradict each other by an extra man.
        if (!reader.need(id && into.rules.runners.contains(int(*id)))) return;
        reader.read(body, into.runners[int(*id)]);
    }
}

void read_ball(Reader& reader, const Record& from, MatchSnapshot& into) {
    const List& ball = from.at("ball").list();
    if (!reader.need(ball.size() == 4)) return;
    reader.read(ball[0], into.ball.position, FARTHEST);
    reader.read(ball[1], into.ball.velocity, FASTEST);
    reader.read(ball[2], into.ball.visible);
    reader.read(ball[3], into.ball.live);
    // -1 is nobody, 0 to 8 are the slots of the nine actors.
    reader.read(from.at("possession"), into.possession, -1, 8);
    reader.read(from.at("throwing"), into.throwing);
    reader.read(from.at("ground"), into.ground_touched);
}

void read_said(Reader& reader, const Record& from, MatchSnapshot& into) {
    into.message = from.at("message").text();
    // Measured in bytes, so a message in letters that take more than one byte may have fewer than
    // 400 of them.
    reader.need(from.at("message").is<std::string>() && into.message.size() <= LONGEST_MESSAGE);
    reader.read(from.at("message_time"), into.message_time);
    const List& call = from.at("call").list();
    if (!reader.need(call.size() == 3)) return;
    reader.read(call[0], into.call.verdict);
    reader.read(call[1], into.call.base, 0, 4);
    reader.read(call[2], into.call.serial);
    reader.read(from.at("pitch_count"), into.pitch_count);
}

void read_pitch(Reader& reader, const Record& from, MatchSnapshot& into) {
    const List& pitch = from.at("pitch").list();
    if (!reader.need(pitch.size() == 5)) return;
    reader.read(pitch[0], into.plate);
    reader.read(pitch[1], into.clock);
    reader.read(pitch[2], into.swing_age);
    reader.read(pitch[3], into.swung);
    reader.read(pitch[4], into.pitch_kind, 0, pitch_physics::KINDS - 1);
    const List& kinds = from.at("kinds").list();
    // At least one kind, and no more than there are; the loop below then holds each to the range
    // of pitch_kind.
    if (!reader.need(!kinds.empty() && kinds.size() <= size_t(pitch_physics::KINDS))) return;
    for (const Value& kind : kinds) reader.read(kind, into.kinds.emplace_back(), 0, pitch_physics::KINDS - 1);
    reader.read(from.at("confirmed"), into.confirmed);
}

}  // namespace

// The inner encode is the engine's, for a Value; gzip and base64 then make it short and fit for
// JSON. decode_snapshot undoes the three in reverse.
std::string encode(const MatchSnapshot& snapshot) { return base64(gzip(encode(Value(record_of(snapshot))))); }

std::optional<MatchSnapshot> decode_snapshot(const std::string& text) {
    // Asked before anything is unpacked, so that an overlong text costs no work.
    if (text.empty() || text.size() > MatchSnapshot::LONGEST_TEXT) return {};
    const std::optional<Bytes> packed = from_base64(text);
    // Each stage runs only if the one before gave something; a failure in any of them ends at the
    // test of value.
    const std::optional<Bytes> bytes = packed ? gunzip(*packed, LARGEST) : std::nullopt;
    const std::optional<Value> value = bytes ? decode(*bytes) : std::nullopt;
    if (!value) return {};
    const Record& from = value->record();
    std::optional<RulesSnapshot> rules = snapshot_from_record(from.at("rules"));
    if (from.at("v").whole() != VERSION || !rules) return {};

    MatchSnapshot read;
    Reader reader;
    // Before read_bodies, which looks up the runners in it.
    read.rules = std::move(*rules);
    // Read, but not compared here with this device's own.
    reader.read(from.at("gameplay_revision"), read.gameplay_revision);
    read.stadium_id = from.at("stadium_id").text();
    reader.read(from.at("tick"), read.tick);
    reader.read(from.at("age"), read.age);
    reader.read(from.at("phase"), read.phase);
    reader.read(from.at("phase_age"), read.phase_age);
    read_bodies(reader, from, read);
    read_ball(reader, from, read);
    read_said(reader, from, read);
    read_pitch(reader, from, read);
    read_deeds(reader, from.at("catcher").record(), read.catcher);
    // One wrong value anywhere gives nothing at all, so a caller never sees a picture that is half
    // filled.
    return reader.sound ? std::optional(std::move(read)) : std::nullopt;
}
