/*
 * Turns JSON text into a value tree and back into text, and reads single values out of such a tree
 * without throwing. parse() first scans the raw text for nesting and zero bytes, then lets the
 * library's event parser drive Builder, which fills the tree in place. If a number is too large
 * for a double, the text is rewritten with null in its place and parsed a second time. The small
 * readers after that take a value of whatever kind, and at() answers with a null for a missing
 * member, so that calls can be nested.
 */
#include "engine/io/json.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <unordered_map>

#include "engine/core/math.h"
#include "engine/io/json_members.h"

namespace engine::json {

// The library writes and copies values by recursion, so depth is refused before it grows.
static bool is_too_deep(std::string_view text, int limit) {
    int depth = 0;
    bool in_text = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (in_text) {
            // The character behind a backslash is skipped, so an escaped quote does not end the
            // text; c is still the backslash, so in_text stays true.
            if (c == '\\') ++i;
            in_text = c != '"';
        } else if (c == '"') {
            in_text = true;
        } else if (c == '[' || c == '{') {
            // With limit 2, "[[1]]" passes and "[[[" stops at its third bracket.
            if (++depth > limit) return true;
        } else if (c == ']' || c == '}') {
            --depth;
        }
    }
    return false;
}

namespace {

// Builds the value that the library would. That one looks through all members of an object for each new one, which
// takes seconds for a few ten thousand matches.
class Builder : public Json::json_sax_t {
public:
    Json value;
    bool number_too_large = false;

    bool null() override { return put(nullptr); }
    bool boolean(bool is) override { return put(is); }
    bool number_integer(Json::number_integer_t number) override { return put(number); }
    bool number_unsigned(Json::number_unsigned_t number) override { return put(number); }
    bool number_float(Json::number_float_t number, const std::string&) override { return put(number); }
    bool string(std::string& text) override { return put(std::move(text)); }
    bool binary(Json::binary_t&) override { return false; }
    bool start_object(size_t) override { return open(Json::object()); }
    bool start_array(size_t) override { return open(Json::array()); }
    bool key(std::string& name) override {
        // Appended without a search for the name; doubles are sorted out when the object ends.
        // Growth may move earlier members, but those are finished, and _member is set anew before
        // the next value goes in.
        _member = &members().emplace_back(std::move(name), nullptr).second;
        return true;
    }
    bool end_object() override {
        // Must come before pop_back(), as members() means the innermost open object.
        keep_last_of_each();
        _open.pop_back();
        return true;
    }
    bool end_array() override {
        _open.pop_back();
        return true;
    }
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception& error) override {
        constexpr int OUT_OF_RANGE = 406;
        // Only this error gets a second try in parse(); false ends the run either way.
        number_too_large = error.id == OUT_OF_RANGE;
        return false;
    }

private:
    Json::object_t& members() { return _open.back()->get_ref<Json::object_t&>(); }
    Json& place(Json made) {
        // Three places for a value: the root while nothing is open, the member that key() has just
        // made, or the end of the open array.
        if (_open.empty()) return value = std::move(made);
        if (_open.back()->is_object()) return *_member = std::move(made);
        return _open.back()->get_ref<Json::array_t&>().emplace_back(std::move(made));
    }
    bool put(Json made) {
        place(std::move(made));
        return true;
    }
    bool open(Json made) {
        // The empty container goes into its parent first and is then filled there through its
        // address, so no finished subtree is moved upwards.
        _open.push_back(&place(std::move(made)));
        return true;
    }
    // Of a name given twice the last value holds, in the first one's place.
    void keep_last_of_each() {
        Json::object_t& all = members();
        // The views point at names inside `all`, so `all` may be replaced only once the map is no
        // longer needed.
        std::unordered_map<std::string_view, Json*> last;
        for (auto& [name, held] : all) last[name] = &held;
        // Equal counts mean that no name came twice, and nothing is rebuilt.
        if (last.size() == all.size()) return;
        Json::object_t once;
        // {"a":1,"b":2,"a":3} becomes {"a":3,"b":2}: the first "a" takes the 3 and leaves the map,
        // so the second "a" finds nothing and is skipped.
        for (const auto& [name, first] : all) {
            const auto at = last.find(name);
            if (at == last.end()) continue;
            once.emplace_back(name, std::move(*at->second));
            last.erase(at);
        }
        all = std::move(once);
    }

    std::vector<Json*> _open;  // a list grows only while nothing in it is open, so these stay where they are
    Json* _member = nullptr;
};

// With null for numbers that no variable holds, as write() does it.
std::string without_endless_numbers(std::string_view text) {
    std::string out;
    bool in_text = false;
    for (size_t i = 0; i < text.size();) {
        // Inside a text the run is empty, so digits there are copied unchanged.
        const size_t end = in_text ? i : std::min(text.find_first_not_of("+-.0123456789eE", i), text.size());
        const std::string number(text.substr(i, end - i));
        if (!number.empty() && number_length(number) == number.size()) {
            // "[1, 1e999]" becomes "[1, null]", while 1e-999 is cut to a finite value and stays as
            // written.
            out += std::isfinite(std::strtod(number.c_str(), nullptr)) ? number : "null";
            i = end;
            continue;
        }
        if (text[i] == '"') in_text = !in_text;
        // Copies the backslash here and the escaped character below, so an escaped quote does not
        // flip in_text.
        if (in_text && text[i] == '\\' && i + 1 < text.size()) out += text[i++];
        out += text[i++];
    }
    return out;
}

}  // namespace

std::optional<Json> parse(std::string_view text, int depth) {
    // The library takes a zero byte for the end, whatever follows.
    if (is_too_deep(text, depth) || text.find('\0') != text.npos) return {};
    Builder builder;
    if (Json::sax_parse(text.begin(), text.end(), &builder)) return std::move(builder.value);
    // What the first builder holds is incomplete now and is dropped. Depth needs no second check,
    // since only numbers change.
    if (!builder.number_too_large) return {};
    const std::string mended = without_endless_numbers(text);
    Builder again;
    if (!Json::sax_parse(mended, &again)) return {};
    return std::move(again.value);
}

// Without the replace handler dump() would throw at damaged UTF-8.
std::string write(const Json& value) { return value.dump(-1, ' ', false, Json::error_handler_t::replace); }

// The answer refers into `value` and must not outlive it.
const Json& at(const Json& value, std::string_view key) {
    static const Json none;
    if (!value.is_object()) return none;
    const auto found = value.find(key);
    return found == value.end() ? none : *found;
}

bool is_true(const Json& value) { return value.is_boolean() && value.get<bool>(); }
bool is_number(const Json& value) { return value.is_number() && std::isfinite(value.get<double>()); }

bool is_whole(const Json& value) {
    if (value.is_number_unsigned()) return value.get<uint64_t>() <= uint64_t(INT64_MAX);
    if (value.is_number_integer()) return true;
    if (!value.is_number_float()) return false;
    const double number = value.get<double>();
    // The upper bound is excluded: 2^63 is a double but one more than INT64_MAX, while -2^63 is
    // INT64_MIN itself. NaN fails the first comparison, 3.5 the last.
    return number >= -0x1.0p63 && number < 0x1.0p63 && number == std::trunc(number);
}

double real(const Json& value, double fallback) { return is_number(value) ? value.get<double>() : fallback; }

int64_t whole(const Json& value, int64_t fallback) {
    // From 2^63 on, an unsigned number would turn negative in the cast, so it is held at
    // INT64_MAX.
    if (value.is_number_unsigned()) return int64_t(std::min(value.get<uint64_t>(), uint64_t(INT64_MAX)));
    if (value.is_number_integer()) return value.get<int64_t>();
    return is_number(value) ? to_int(value.get<double>()) : fallback;
}

bool boolean(const Json& value, bool fallback) { return value.is_boolean() ? value.get<bool>() : fallback; }

std::string text(const Json& value, std::string_view fallback) {
    return value.is_string() ? value.get<std::string>() : std::string(fallback);
}

}  // namespace engine::json
