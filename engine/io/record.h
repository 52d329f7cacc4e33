// A value of a kind known only at run time, for what JSON cannot hold: whole and real numbers apart, infinities,
// records with text and whole-number keys, 3-vectors, frames. Saved in a compact binary form of our own that also
// crosses the network: the decoder believes nothing it reads.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "engine/core/math.h"
#include "engine/io/files.h"

namespace engine {

class Value;
using List = std::vector<Value>;

// Keys in the order of their first writing.
class Record {
public:
    using Key = std::variant<int64_t, std::string>;
    using Entry = std::pair<Key, Value>;
    Record() = default;
    explicit Record(std::vector<Entry> entries);       // of different keys
    Value& operator[](const Key& key);                 // made where missing
    const Value* find(const Key& key) const;
    const Value& at(const Key& key) const;             // a shared empty value where missing
    bool has(const Key& key) const { return find(key) != nullptr; }
    void erase(const Key& key);
    size_t size() const;
    bool empty() const { return size() == 0; }
    const Entry* begin() const;
    const Entry* end() const;
    bool operator==(const Record& other) const;

private:
    std::vector<Entry> _entries;
};

class Value {
public:
    using Held = std::variant<std::monostate, bool, int64_t, double, std::string, DVec3, Transform, List, Record>;

    Value() = default;
    Value(bool v) : _held(v) {}
    Value(int v) : _held(int64_t(v)) {}
    Value(int64_t v) : _held(v) {}
    Value(double v) : _held(v) {}
    Value(const char* v) : _held(std::string(v)) {}
    Value(std::string v) : _held(std::move(v)) {}
    Value(const DVec3& v) : _held(v) {}
    Value(const Vec3& v) : _held(DVec3(v)) {}
    Value(const Transform& v) : _held(v) {}
    Value(List v) : _held(std::move(v)) {}
    Value(Record v) : _held(std::move(v)) {}

    template <class T> bool is() const { return std::holds_alternative<T>(_held); }
    template <class T> const T* as() const { return std::get_if<T>(&_held); }
    template <class T> T* as() { return std::get_if<T>(&_held); }
    bool empty() const { return is<std::monostate>(); }

    // Readers with a fallback for the wrong kind. real() and whole() take both kinds of number.
    bool boolean(bool fallback = false) const;
    double real(double fallback = 0.0) const;
    int64_t whole(int64_t fallback = 0) const;
    std::string text(const std::string& fallback = "") const;
    DVec3 vector(const DVec3& fallback = DVec3(0.0)) const;
    const List& list() const;      // empty for the wrong kind
    const Record& record() const;  // empty for the wrong kind

    const Held& held() const { return _held; }
    bool operator==(const Value& other) const { return _held == other._held; }

private:
    Held _held;
};

// What needs to know how large an entry is.
inline size_t Record::size() const { return _entries.size(); }
inline const Record::Entry* Record::begin() const { return _entries.data(); }
inline const Record::Entry* Record::end() const { return _entries.data() + _entries.size(); }
inline bool Record::operator==(const Record& other) const { return _entries == other._entries; }

Bytes encode(const Value& value);
// Nothing for damaged or cut bytes, for trailing rubbish and for nesting over 64 levels. Never allocates more than the
// bytes justify.
std::optional<Value> decode(const Bytes& bytes);

}  // namespace engine
