/*
 * Steps through JSON text without building values, to find where the members of an object lie and
 * how long a number is. members() lets a Scanner move one pointer forward; object() reports each
 * direct member as views into the text, while nested values are only checked. The pointer never
 * goes back, so after a failure its place means nothing and the whole scan is given up. The views
 * hold only as long as the text they were cut from.
 */
#include "engine/io/json_members.h"

#include <array>

namespace engine::json {

namespace {

// Characters of a text that need no second look.
constexpr auto PLAIN = [] {
    // Control characters, the quote, the backslash and all bytes from 0x80 stay false; these stop
    // the fast loop in text() and are looked at one by one.
    std::array<bool, 256> plain{};
    for (int c = 0x20; c < 0x80; ++c) plain[size_t(c)] = c != '"' && c != '\\';
    return plain;
}();

// Each function steps over one thing, or answers false where it is none.
class Scanner {
public:
    explicit Scanner(std::string_view text) : _at(text.data()), _end(text.data() + text.size()) {}

    const char* at() const { return _at; }
    // Skips blanks first, so white space after the last bracket is no rubbish.
    bool at_end() {
        blanks();
        return _at == _end;
    }
    bool number() {
        take('-');
        // A leading zero stands alone: of "012" only "0" is taken, and the caller then meets "12"
        // where it wants a comma, a bracket or the end.
        if (!take('0') && !digits()) return false;
        if (take('.') && !digits()) return false;
        if (!take('e') && !take('E')) return true;
        // One sign at most: '-' is tried only where there was no '+'. "-1.5e+3x" gives a length of
        // 7, "1e" fails for want of digits.
        if (!take('+')) take('-');
        return digits();
    }
    template <class Each> bool object(int depth, Each each) {
        return list('{', '}', depth, [&](int below) {
            const char* name = _at + 1;
            if (!text()) return false;
            // text() stops behind the closing quote, so one step back leaves the quote out of the
            // name.
            const char* name_end = _at - 1;
            if (!mark(':')) return false;
            blanks();
            const char* held = _at;
            if (!value(below)) return false;
            // Members are reported before the rest of the object is known to be sound, so the
            // receiver must drop them if object() fails in the end. A name given twice is reported
            // twice.
            each(Member{{name, size_t(name_end - name)}, {held, size_t(_at - held)}});
            return true;
        });
    }

private:
    void blanks() {
        while (_at != _end && (*_at == ' ' || *_at == '\n' || *_at == '\r' || *_at == '\t')) ++_at;
    }
    bool take(char c) {
        if (_at == _end || *_at != c) return false;
        ++_at;
        return true;
    }
    bool mark(char c) {
        blanks();
        return take(c);
    }
    template <class Item> bool list(char open, char close, int depth, Item item) {
        // Each level hands down one less, which bounds the recursion: with depth 1, {"a":1} passes
        // and {"a":[]} fails at the inner bracket.
        if (depth <= 0 || !mark(open)) return false;
        if (mark(close)) return true;
        do {
            blanks();
            // After a comma an item must follow, so "[1,]" fails here.
            if (!item(depth - 1)) return false;
        } while (mark(','));
        return mark(close);
    }
    // The caller has skipped the blanks already.
    bool value(int depth) {
        if (_at == _end) return false;
        switch (*_at) {
            case '{': return object(depth, [](const Member&) {});
            case '[': return list('[', ']', depth, [this](int below) { return value(below); });
            case '"': return text();
            case 't': return word("true");
            case 'f': return word("false");
            case 'n': return word("null");
            // Anything unknown ends here too, and fails because it has no digit.
            default: return number();
        }
    }
    bool word(std::string_view expected) {
        if (!std::string_view(_at, size_t(_end - _at)).starts_with(expected)) return false;
        _at += expected.size();
        return true;
    }
    bool digits() {
        const char* from = _at;
        while (_at != _end && *_at >= '0' && *_at <= '9') ++_at;
        return _at != from;
    }
    bool text() {
        if (!take('"')) return false;
        for (;;) {
            while (_at != _end && PLAIN[uint8_t(*_at)]) ++_at;
            // The text ended before its closing quote.
            if (_at == _end) return false;
            if (take('"')) return true;
            // Control characters reach letter() as well, which refuses them as a first byte.
            if (!(take('\\') ? escape() : letter())) return false;
        }
    }
    bool escape() {
        if (_at == _end) return false;
        const char kind = *_at++;
        if (kind != 'u') return std::string_view("\"\\/bfnrt").find(kind) != std::string_view::npos;
        const int code = four_hex();
        // Outside the range of pairs the code stands alone; the -1 of a bad digit comes this way
        // too and gives false.
        if (code < 0xD800 || code > 0xDFFF) return code >= 0;
        if (code > 0xDBFF || !take('\\') || !take('u')) return false;  // half of a pair
        const int second = four_hex();
        return second >= 0xDC00 && second <= 0xDFFF;
    }
    int four_hex() {  // -1 for anything else
        int code = 0;
        for (int i = 0; i < 4; ++i, ++_at) {
            if (_at == _end) return -1;
            const char c = *_at;
            const int digit = c >= '0' && c <= '9'   ? c - '0'
                              : c >= 'a' && c <= 'f' ? c - 'a' + 10
                              : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                     : -1;
            if (digit < 0) return -1;
            code = code * 16 + digit;
        }
        return code;
    }
    // One character of several bytes, written as short as it can be.
    bool letter() {
        // Reads without a check for the end; text() has made it.
        const auto first = uint8_t(*_at++);
        // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 would begin one written too long,
        // and above 0xF4 lies nothing that Unicode has.
        const int more = first >= 0xC2 && first <= 0xDF   ? 1
                         : first >= 0xE0 && first <= 0xEF ? 2
                         : first >= 0xF0 && first <= 0xF4 ? 3
                                                          : 0;
        if (more == 0 || _end - _at < more) return false;
        const auto second = uint8_t(*_at);
        // The second byte has narrower bounds here: after 0xE0 and 0xF0 against forms written too
        // long, after 0xED against halves of pairs, after 0xF4 against codes over 0x10FFFF.
        if ((first == 0xE0 && second < 0xA0) || (first == 0xED && second > 0x9F) || (first == 0xF0 && second < 0x90) ||
            (first == 0xF4 && second > 0x8F)) {
            return false;
        }
        for (int i = 0; i < more; ++i, ++_at) {
            if ((uint8_t(*_at) & 0xC0) != 0x80) return false;
        }
        return true;
    }

    const char *_at, *_end;
};

}  // namespace

std::optional<std::vector<Member>> members(std::string_view text, int depth) {
    Scanner scanner(text);
    std::vector<Member> all;
    const bool sound = scanner.object(depth, [&](const Member& member) { all.push_back(member); });
    // Drops the members collected so far if the object breaks off or anything but blanks follows
    // it.
    if (!sound || !scanner.at_end()) return {};
    return all;
}

// Blanks are not skipped, so " 1" gives 0. A sound number has at least one digit, which keeps 0
// free to mean none.
size_t number_length(std::string_view text) {
    Scanner scanner(text);
    return scanner.number() ? size_t(scanner.at() - text.data()) : 0;
}

}  // namespace engine::json
