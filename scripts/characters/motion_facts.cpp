/*
 * Reads the motion table into a map at the first question and answers from it by clip name or by
 * kind of catch. The map is not changed after that, so the references handed out stay good. An
 * unknown clip gets a MotionFacts with nothing set, never an error.
 */
#include "scripts/characters/motion_facts.h"

#include <map>
#include <string>

#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/io/json.h"

using namespace engine;

static std::optional<double> number(const Json& value) {
    return json::is_number(value) ? std::optional(json::real(value)) : std::nullopt;
}

template <class Vector> static std::optional<Vector> vector(const Json& value) {
    if (!value.is_array() || value.size() != size_t(Vector::length())) return {};
    Vector read(0.0f);
    // The size has been checked before, so each component has its value.
    for (int i = 0; i < Vector::length(); ++i) read[i] = float(json::real(value[size_t(i)]));
    return read;
}

static std::map<std::string, MotionFacts, std::less<>> read_table() {
    std::map<std::string, MotionFacts, std::less<>> table;
    const auto text = files::read_resource_text("assets/player/motion_meta.json");
    const auto stored = text ? json::parse(*text) : std::nullopt;
    if (!stored || !stored->is_object()) {
        log_warning("The table of motions is missing or damaged");
        return table;
    }
    for (const auto& [name, value] : stored->items()) {
        MotionFacts& facts = table[name];
        facts.speed = number(json::at(value, "speed"));
        facts.release = number(json::at(value, "release"));
        facts.throw_dir = vector<Vec2>(json::at(value, "throw_dir"));
        facts.reach = vector<Vec3>(json::at(value, "reach"));
        facts.reach_low = vector<Vec3>(json::at(value, "reach_low"));
        // A damaged step becomes zero and is not left out, because root_at finds a step by its
        // index.
        for (const Json& step : json::at(value, "root")) facts.root.push_back(vector<Vec2>(step).value_or(Vec2(0.0f)));
    }
    return table;
}

const MotionFacts& motion_facts(std::string_view clip) {
    static const auto table = read_table();
    static const MotionFacts unknown;
    // Only the part after the last slash counts: "a/b/Run" is looked up as "Run".
    const size_t slash = clip.rfind('/');
    const auto at = table.find(slash == clip.npos ? clip : clip.substr(slash + 1));
    return at == table.end() ? unknown : at->second;
}

const MotionFacts& motion_facts(CatchKind kind) {
    static const auto by_kind = [] {
        // One entry goes ahead of the catches, so the list fits only while all_catches() keeps the
        // order of CatchKind from value 1 on.
        std::vector<const MotionFacts*> found{&motion_facts("")};
        for (const CatchFacts& known : all_catches()) found.push_back(&motion_facts(known.clip));
        return found;
    }();
    return *by_kind[size_t(kind)];
}

Vec2 MotionFacts::root_at(double time) const {
    if (root.empty()) return Vec2(0.0f);
    // At 30 steps a second, 0.05 s gives 1.5, halfway between steps 1 and 2. Past the end both
    // indices are the last step.
    const double at = clamp(time * 30, 0.0, double(root.size() - 1));
    const size_t low = size_t(at);
    return lerp(root[low], root[std::min(low + 1, root.size() - 1)], at - double(low));
}
