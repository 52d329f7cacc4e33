#include "engine/ui/translation.h"

#include "engine/text/font.h"

namespace engine::translation {

namespace {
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
std::string translated(std::string_view text) { return active && !text.empty() ? active(text) : std::string(text); }

}  // namespace engine::translation
