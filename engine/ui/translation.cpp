/*
 * Sends shown texts through the function that was set, but keeps typed words out of its sight.
 * as_typed() puts invisible marks around them; translated() cuts them out, asks about the rest and
 * puts them back. A counter tells when earlier answers are stale.
 */
#include "engine/ui/translation.h"

#include <algorithm>
#include <vector>

#include "engine/core/text.h"
#include "engine/text/font.h"

namespace engine::translation {

namespace {
constexpr std::string_view BEGIN = "\u2068", END = "\u2069";  // around what was typed; nobody sees them
std::function<std::string(std::string_view)> active;
uint32_t current = 1;
}  // namespace

void set(std::function<std::string(std::string_view)> function) {
    active = std::move(function);
    refresh();
}
void refresh() { ++current; }
void set_language(std::string_view code) {
    Font::set_language(code);
    refresh();
}
uint32_t version() { return current; }

std::string as_typed(std::string_view words) {
    if (words.empty()) return {};
    // Marks within the words go first, or a typed end mark would close the stretch early.
    return std::string(BEGIN) + replaced(replaced(std::string(words), BEGIN, ""), END, "") + std::string(END);
}

// The table sees only that something stands there.
std::string translated(std::string_view text) {
    std::string known;
    std::vector<std::string_view> typed;
    for (size_t at; (at = text.find(BEGIN)) != text.npos;) {
        const size_t from = at + BEGIN.size(), end = std::min(text.find(END, from), text.size());
        // Keeps the opening mark as the place to fill: with [ and ] for the marks, "Hi [Bob]!" is
        // looked up as "Hi [!".
        known.append(text.substr(0, from));
        typed.push_back(text.substr(from, end - from));
        text.remove_prefix(std::min(end + END.size(), text.size()));
    }
    known += text;
    if (active && !known.empty()) known = active(known);
    size_t at = 0;
    for (const std::string_view words : typed) {
        at = known.find(BEGIN, at);
        // Words whose mark the answer dropped are left out.
        if (at == known.npos) break;
        known.replace(at, BEGIN.size(), words);
        at += words.size();
    }
    return known;
}

}  // namespace engine::translation
