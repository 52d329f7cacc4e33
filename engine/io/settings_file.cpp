/*
 * Keeps settings as sections of named values and reads and writes them as lines: "[section]", then
 * "key=value" with the value in JSON. load() fetches the text and hands it to parse(), which
 * builds a new tree aside and puts it in place only when every line was sound. save() passes the
 * text from write() on to be stored. The getters search the tree through find() and answer with
 * the fallback where a value is missing or of the wrong kind.
 */
#include "engine/io/settings_file.h"

#include <cmath>
#include <limits>

#include "engine/core/text.h"

namespace engine {

static constexpr int64_t SIZE_LIMIT = 16 * 1024 * 1024;

// Values are written as one line of JSON, which keeps 1 and 1.0 apart. JSON has no word for these:
static constexpr std::pair<std::string_view, double> WORDS[] = {
    {"inf", std::numeric_limits<double>::infinity()},
    {"-inf", -std::numeric_limits<double>::infinity()},
    {"nan", std::numeric_limits<double>::quiet_NaN()},
};

static std::string write_value(const Json& value) {
    // json::write() would make null of these, and the number would be lost.
    if (value.is_number_float() && !std::isfinite(value.get<double>())) {
        const double number = value.get<double>();
        // The indices follow the order of WORDS. NaN is asked for first, because it is not below
        // zero and would pass for "inf".
        return std::string(WORDS[std::isnan(number) ? 2 : number < 0 ? 1 : 0].first);
    }
    return json::write(value);
}

static std::optional<Json> parse_value(std::string_view text) {
    // Only the bare word counts: "inf" within quotes goes on to the JSON parser and stays a text.
    for (const auto& [word, number] : WORDS) {
        if (text == word) return Json(number);
    }
    return json::parse(text);
}

// Names stand bare unless that could be misread; then they stand as a JSON text.
static std::string write_name(const std::string& name) {
    // Neither '=' nor ']' nor a blank is plain, so a bare name cannot end too early in
    // take_name(). The empty name needs quotes as well.
    const bool plain =
        !name.empty() &&
        name.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-./:") == name.npos;
    return plain ? name : json::write(name);
}

// Takes the name off the line's front, up to the mark that ends it.
static std::optional<std::string> take_name(std::string_view& line, char mark) {
    size_t end = 0;
    if (line.starts_with('"')) {
        // A backslash moves `end` one further, so an escaped quote does not close the name.
        for (end = 1; end < line.size() && line[end] != '"'; ++end) end += line[end] == '\\';
        ++end;
    } else {
        end = line.find(mark);
    }
    // Catches a missing mark, a quote left open and anything between the closing quote and the
    // mark. For "a=b"=1 with its quotes, `end` is 5, the second '=', and "1" is left in the line.
    if (end >= line.size() || line[end] != mark) return {};
    const std::string_view name = line.substr(0, end);
    // Shortens only the view; `name` still points at the same characters.
    line.remove_prefix(end + 1);
    if (!name.starts_with('"')) return trimmed(name);
    const auto quoted = json::parse(name);
    if (!quoted || !quoted->is_string()) return {};
    return quoted->get<std::string>();
}

Error SettingsFile::load(const std::filesystem::path& path) {
    _sections = Json::object();
    std::string content;
    const Error error = files::read_text(path, content, SIZE_LIMIT);
    // A missing file keeps its own answer, so that the caller can tell it from one that cannot be
    // read.
    if (error != Error::ok) return error == Error::not_found ? error : Error::cannot_open;
    return parse(content);
}

Error SettingsFile::parse(std::string_view content) {
    // Emptied at once, so after an error there are no settings rather than old ones or half of the
    // new.
    _sections = Json::object();
    Json sections = Json::object();
    Json* section = nullptr;
    for (const std::string& whole_line : split(content, "\n")) {
        // `rest` is a view of this copy, which therefore has to live as long as the loop's turn.
        const std::string line = trimmed(whole_line);
        std::string_view rest = line;
        if (rest.empty()) continue;
        if (rest.starts_with('[')) {
            rest.remove_prefix(1);
            const auto name = take_name(rest, ']');
            // Nothing may follow the closing bracket.
            if (!name || !rest.empty()) return Error::corrupt;
            // Adding a section may move the others, but the pointer is taken anew here each time
            // and no older one is used. A section named again goes on where it left off.
            section = &sections[*name];
            if (section->is_null()) *section = Json::object();
            continue;
        }
        const auto key = take_name(rest, '=');
        const auto value = key ? parse_value(trimmed(rest)) : std::nullopt;
        // A key before the first section counts as damage. Of a key given twice the later value
        // holds.
        if (!section || !value) return Error::corrupt;
        (*section)[*key] = *value;
    }
    _sections = std::move(sections);
    return Error::ok;
}

std::string SettingsFile::write() const {
    std::string out;
    for (const auto& [name, section] : _sections.items()) {
        if (!out.empty()) out += "\n";
        out += "[" + write_name(name) + "]\n";
        // Line breaks inside names and texts are escaped by JSON, so each entry stays on the one
        // line that parse() expects.
        for (const auto& [key, value] : section.items()) out += write_name(key) + "=" + write_value(value) + "\n";
    }
    return out;
}

Error SettingsFile::save(const std::filesystem::path& path, files::WriteOptions options) const {
    return files::write_whole(path, write(), options);
}

const Json* SettingsFile::find(std::string_view section, std::string_view key) const {
    // A missing section gives the shared null here, which is no object and so leads to nullptr.
    // The pointer found holds only until the settings change.
    const Json& held = json::at(_sections, section);
    const auto found = held.is_object() ? held.find(key) : held.end();
    return found == held.end() ? nullptr : &*found;
}

bool SettingsFile::has(std::string_view section, std::string_view key) const { return find(section, key) != nullptr; }

Json SettingsFile::get(std::string_view section, std::string_view key, Json fallback) const {
    const Json* value = find(section, key);
    return value ? *value : fallback;
}

bool SettingsFile::boolean(std::string_view section, std::string_view key, bool fallback) const {
    return json::boolean(get(section, key), fallback);
}

double SettingsFile::real(std::string_view section, std::string_view key, double fallback) const {
    const Json* value = find(section, key);
    // Lets infinities through, unlike json::real(), since the file has words for them; NaN gives
    // the fallback.
    return value && value->is_number() && !std::isnan(value->get<double>()) ? value->get<double>() : fallback;
}

int64_t SettingsFile::whole(std::string_view section, std::string_view key, int64_t fallback) const {
    const Json* value = find(section, key);
    // Stricter than json::whole(): 3.0 gives the fallback, not 3.
    return value && value->is_number_integer() ? json::whole(*value, fallback) : fallback;
}

std::string SettingsFile::text(std::string_view section, std::string_view key, std::string_view fallback) const {
    return json::text(get(section, key), fallback);
}

void SettingsFile::set(std::string_view section, std::string_view key, Json value) {
    // Makes the section and the key where they are missing.
    _sections[std::string(section)][std::string(key)] = std::move(value);
}

void SettingsFile::erase(std::string_view section, std::string_view key) {
    const auto found = _sections.find(section);
    // A section that loses its last key stays, and write() still puts out its heading.
    if (found != _sections.end()) found->erase(key);
}

static std::vector<std::string> names_of(const Json& object) {
    std::vector<std::string> names;
    for (const auto& item : object.items()) names.push_back(item.key());
    return names;
}

std::vector<std::string> SettingsFile::sections() const { return names_of(_sections); }
std::vector<std::string> SettingsFile::keys(std::string_view section) const {
    // A missing section comes as null, which has no items, so the answer is an empty list.
    return names_of(json::at(_sections, section));
}

}  // namespace engine
