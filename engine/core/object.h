// What others may point at without owning it. An id is never used twice, so it serves as a cache key;
// a Handle can be asked whether its object still lives.
#pragma once

#include <any>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

namespace engine {

// Small named values that one component leaves on another's object. They are copied in and out.
class Marks {
public:
    bool has(std::string_view name) const { return _values.find(name) != _values.end(); }
    template <class T> T get(std::string_view name, T fallback = {}) const {
        const auto at = _values.find(name);
        const T* held = at == _values.end() ? nullptr : std::any_cast<T>(&at->second);
        return held ? *held : fallback;
    }
    template <class T> void set(std::string_view name, T value) { _values[std::string(name)] = std::move(value); }
    void remove(std::string_view name) {
        if (const auto at = _values.find(name); at != _values.end()) _values.erase(at);
    }

private:
    std::map<std::string, std::any, std::less<>> _values;
};

class Object {
public:
    Object() : _id(next_id()), _life(std::make_shared<bool>(true)) {}
    virtual ~Object() { end_life(); }
    Object& operator=(const Object&) = delete;

    uint64_t id() const { return _id; }
    Marks marks;

protected:
    // A copy has the same marks and is another object: with an id of its own, and nobody points at it yet.
    Object(const Object& other) : Object() { marks = other.marks; }
    // From here on every handle reads as empty. The destructor does it in any case; who tears down in steps does it
    // first.
    void end_life() { *_life = false; }

private:
    template <class T> friend class Handle;
    static uint64_t next_id();
    uint64_t _id;
    std::shared_ptr<bool> _life;
};

// Weak: never keeps its object alive.
template <class T> class Handle {
public:
    Handle() = default;
    Handle(std::nullptr_t) {}
    Handle(T* object) : _object(object) {
        if (object) _life = static_cast<const Object*>(object)->_life;
    }
    Handle(T& object) : Handle(&object) {}
    template <class U>
        requires std::is_convertible_v<U*, T*>
    Handle(const Handle<U>& other) : Handle(static_cast<T*>(other.get())) {}

    T* get() const { return _life && *_life ? _object : nullptr; }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    bool operator==(const T* other) const { return get() == other; }

private:
    T* _object = nullptr;
    std::shared_ptr<const bool> _life;
};

}  // namespace engine
