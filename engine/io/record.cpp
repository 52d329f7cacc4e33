/*
 * Holds values whose kind is known only at run time, with records as small ordered maps, and turns
 * them into bytes and back. encode() lets a Writer put down the form byte and then walk the value,
 * lists and records calling value() again for what they hold. decode() lets a Reader follow the
 * same layout, so both must change together. Reader does not stop at each fault: it clears one
 * flag, `sound`, which decode() looks at before it hands anything out.
 */
#include "engine/io/record.h"

#include <algorithm>
#include <bit>
#include <cfloat>

namespace engine {

Record::Record(std::vector<Entry> entries) : _entries(std::move(entries)) {}

// A linear search, meant for few keys. The reference holds until another key is added or erased,
// since the entries may move. The whole number 1 and the text "1" are different keys.
Value& Record::operator[](const Key& key) {
    const auto found =
        std::find_if(_entries.begin(), _entries.end(), [&](const auto& entry) { return entry.first == key; });
    return found != _entries.end() ? found->second : _entries.emplace_back(key, Value()).second;
}

// The pointer goes stale as soon as entries are added or erased.
const Value* Record::find(const Key& key) const {
    const auto found =
        std::find_if(_entries.begin(), _entries.end(), [&](const auto& entry) { return entry.first == key; });
    return found != _entries.end() ? &found->second : nullptr;
}

const Value& Record::at(const Key& key) const {
    static const Value none;
    const Value* value = find(key);
    return value ? *value : none;
}

void Record::erase(const Key& key) {
    // Later entries move up and keep their order; a missing key changes nothing.
    std::erase_if(_entries, [&](const auto& entry) { return entry.first == key; });
}

// Only a real boolean counts; the whole number 1 gives the fallback.
bool Value::boolean(bool fallback) const { return is<bool>() ? *as<bool>() : fallback; }

double Value::real(double fallback) const {
    if (is<double>()) return *as<double>();
    // Beyond 2^53 a whole number may be rounded here.
    return is<int64_t>() ? double(*as<int64_t>()) : fallback;
}

int64_t Value::whole(int64_t fallback) const {
    if (is<int64_t>()) return *as<int64_t>();
    return is<double>() ? to_int(*as<double>()) : fallback;
}

std::string Value::text(const std::string& fallback) const { return is<std::string>() ? *as<std::string>() : fallback; }
DVec3 Value::vector(const DVec3& fallback) const { return is<DVec3>() ? *as<DVec3>() : fallback; }

// Answers by reference, so a caller can loop over any value without a copy or a check of its kind;
// the reference must not outlive the value.
const List& Value::list() const {
    static const List none;
    return is<List>() ? *as<List>() : none;
}
const Record& Value::record() const {
    static const Record none;
    return is<Record>() ? *as<Record>() : none;
}

// ---------------------------------------------------------------- binary form
// A mark of the form, then one value: its kind in one byte, then its content. Whole numbers and counts take seven bits
// a byte, lowest first; reals are little-endian and take half the room where nothing is lost.

namespace {

// decode() refuses bytes that begin with anything else.
constexpr uint8_t FORM = 1;
constexpr int DEPTH_LIMIT = 64;

// These numbers stand in the encoded bytes. Moving or removing one would give existing data
// another meaning.
enum Kind : uint8_t { NONE, NO, YES, WHOLE, REAL, SHORT_REAL, TEXT, VECTOR, SHORT_VECTOR, FRAME, LIST, RECORD };

bool fits_short(double value) {
    // 0.5 comes back unchanged from a float, 0.1 does not. The bound is tested before the cast
    // because a double beyond a float's range must not be cast. NaN fails it and so keeps its full
    // eight bytes.
    return std::isinf(value) || (std::abs(value) <= FLT_MAX && double(float(value)) == value);
}

class Writer {
public:
    Bytes out{FORM};

    void value(const Value& v) {
        // The type held picks the add() below, and each add() writes its own kind byte first.
        std::visit([&](const auto& held) { add(held); }, v.held());
    }

private:
    void count(uint64_t n) {
        // The high bit says that more follows: 300 becomes AC 02, the low seven bits 2C with the
        // mark and then 2.
        for (; n >= 0x80; n >>= 7) out.push_back(uint8_t(n | 0x80));
        out.push_back(uint8_t(n));
    }
    template <class Bits> void bits(Bits n) {
        // Shifts give the same bytes on every machine, whatever its own byte order.
        for (size_t i = 0; i < sizeof n; ++i) out.push_back(uint8_t(n >> (8 * i)));
    }
    void number(double v, bool is_short) {
        if (is_short) bits(std::bit_cast<uint32_t>(float(v)));
        else bits(std::bit_cast<uint64_t>(v));
    }
    void text(const std::string& v) {
        count(v.size());
        out.insert(out.end(), v.begin(), v.end());
    }

    void add(std::monostate) { out.push_back(NONE); }
    // The kind byte is the whole value; no content follows.
    void add(bool v) { out.push_back(v ? YES : NO); }
    void add(int64_t v) {
        out.push_back(WHOLE);
        // 0, -1, 1, -2 become 0, 1, 2, 3. Written as it is, -1 would fill all 64 bits and take ten
        // bytes.
        count(uint64_t(v) << 1 ^ uint64_t(v >> 63));  // small negative numbers stay short
    }
    void add(double v) {
        out.push_back(fits_short(v) ? SHORT_REAL : REAL);
        number(v, fits_short(v));
    }
    void add(const std::string& v) {
        out.push_back(TEXT);
        text(v);
    }
    void add(const DVec3& v) {
        // One kind covers all three numbers, so a single one that needs a double makes all of them
        // long: 25 bytes in place of 13.
        const bool is_short = fits_short(v.x) && fits_short(v.y) && fits_short(v.z);
        out.push_back(is_short ? SHORT_VECTOR : VECTOR);
        for (int i = 0; i < 3; ++i) number(v[i], is_short);
    }
    void add(const Transform& v) {
        out.push_back(FRAME);
        // Always short, 48 bytes after the kind; Reader takes the columns and the origin in this
        // order.
        for (const Vec3& column : {v.basis[0], v.basis[1], v.basis[2], v.origin}) {
            for (int i = 0; i < 3; ++i) number(column[i], true);
        }
    }
    void add(const List& v) {
        out.push_back(LIST);
        count(v.size());
        for (const Value& item : v) value(item);
    }
    void add(const Record& v) {
        out.push_back(RECORD);
        count(v.size());
        for (const auto& [key, item] : v) {
            // Keys go through add() and so carry a kind byte, by which Reader tells text from
            // whole numbers.
            if (const auto* name = std::get_if<std::string>(&key)) add(*name);
            else add(std::get<int64_t>(key));
            value(item);
        }
    }
};

// Once something does not fit, everything after it reads as nothing and sound stays false.
class Reader {
public:
    Reader(const Bytes& bytes) : _at(bytes.data()), _end(bytes.data() + bytes.size()) {}
    bool sound = true;

    bool at_end() const { return _at == _end; }
    // The 0 of a failed read equals NONE, so value() then ends at once with nothing.
    uint8_t byte() { return take(1) ? _at[-1] : 0; }

    Value value(int depth = 0) {
        const uint8_t kind = byte();
        switch (kind) {
            case NONE: return {};
            case NO: return false;
            case YES: return true;
            case WHOLE: return whole();
            case REAL: return number(false);
            case SHORT_REAL: return number(true);
            case TEXT: return text();
            case VECTOR:
            case SHORT_VECTOR: return vector(kind == SHORT_VECTOR);
            case FRAME: {
                // Declarators of one statement run from left to right. As arguments of one call
                // the reads could come in another order.
                const Vec3 x(vector(true)), y(vector(true)), z(vector(true)), origin(vector(true));
                return Transform(Basis(x, y, z), origin);
            }
            case LIST:
                // The outermost value has depth 0, so 64 lists within each other pass and the 65th
                // falls through to the failure below, as unknown kinds do.
                if (depth < DEPTH_LIMIT) return list(depth);
                break;
            case RECORD:
                if (depth < DEPTH_LIMIT) return record(depth);
                break;
        }
        sound = false;
        return {};
    }

private:
    bool take(uint64_t count) {
        // Compared with the bytes left before the pointer moves, so a huge count cannot carry it
        // past the end. Once false, sound never becomes true again.
        sound = sound && count <= uint64_t(_end - _at);
        // What was taken now lies behind _at, so the callers look backwards for it.
        if (sound) _at += count;
        return sound;
    }
    uint64_t count() {
        uint64_t n = 0;
        // Ten bytes at most; if the tenth still announces another, the number is refused.
        for (int shift = 0; shift < 64; shift += 7) {
            const uint8_t next = byte();
            n |= uint64_t(next & 0x7f) << shift;
            if (!(next & 0x80)) return n;
        }
        sound = false;
        return 0;
    }
    int64_t whole() {
        const uint64_t n = count();
        // Undoes the folding in Writer: 3 is 1 with all bits flipped, which is -2.
        return int64_t(n >> 1 ^ (0 - (n & 1)));
    }
    template <class Bits> Bits bits() {
        Bits n = 0;
        if (!take(sizeof n)) return n;
        const uint8_t* const taken = _at - sizeof n;
        for (size_t i = 0; i < sizeof n; ++i) n |= Bits(taken[i]) << (8 * i);
        return n;
    }
    double number(bool is_short) {
        return is_short ? double(std::bit_cast<float>(bits<uint32_t>())) : std::bit_cast<double>(bits<uint64_t>());
    }
    DVec3 vector(bool is_short) {
        const double x = number(is_short), y = number(is_short), z = number(is_short);
        return {x, y, z};
    }
    std::string text() {
        const uint64_t length = count();
        // The length is checked before the string is made, so a false one allocates nothing.
        return take(length) ? std::string(reinterpret_cast<const char*>(_at - length), length) : std::string();
    }
    List list(int depth) {
        List out;
        // No room is reserved by the count, which may be a lie. Each item needs at least one byte,
        // so the loop ends soon after the bytes do.
        for (uint64_t left = count(); left > 0 && sound; --left) out.push_back(value(depth + 1));
        return out;
    }
    Record record(int depth) {
        std::vector<Record::Entry> entries;
        for (uint64_t left = count(); left > 0 && sound; --left) {
            const uint8_t kind = byte();
            Record::Key key;
            if (kind == TEXT) key = text();
            else if (kind == WHOLE) key = whole();
            else sound = false;
            // After a bad key this still runs, but with sound false value() comes back empty and
            // the loop ends.
            entries.emplace_back(std::move(key), value(depth + 1));
        }
        // Record relies on different keys without checking them itself.
        sound = sound && all_differ(entries);
        return Record(std::move(entries));
    }
    // By sorting: a peer may send a hundred thousand keys.
    static bool all_differ(const std::vector<Record::Entry>& entries) {
        std::vector<const Record::Key*> keys;
        for (const auto& entry : entries) keys.push_back(&entry.first);
        // Whole numbers sort before texts, and equal keys end up side by side, where
        // adjacent_find() sees them.
        std::sort(keys.begin(), keys.end(), [](auto* a, auto* b) { return *a < *b; });
        return std::adjacent_find(keys.begin(), keys.end(), [](auto* a, auto* b) { return *a == *b; }) == keys.end();
    }

    const uint8_t* _at;
    const uint8_t* _end;
};

}  // namespace

Bytes encode(const Value& value) {
    Writer writer;
    writer.value(value);
    return std::move(writer.out);
}

std::optional<Value> decode(const Bytes& bytes) {
    Reader reader(bytes);
    // Empty input ends here too, as byte() then gives 0.
    if (reader.byte() != FORM) return {};
    Value value = reader.value();
    // Both are needed: a sound value may still have bytes left behind it.
    if (!reader.sound || !reader.at_end()) return {};
    return value;
}

}  // namespace engine
