// A settings file in sections: [section] with key=value lines. Values come back with the kind they were saved with
// (boolean, whole number, real, text, list, record); sections and keys nobody asked for survive a save.
// Used whole: load, change, save. Its owner decides what an unreadable file means.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/result.h"
#include "engine/io/files.h"
#include "engine/io/json.h"

namespace engine {

class SettingsFile {
public:
    // ok; not_found for no file; cannot_open or corrupt when it is there but no use. Replaces what was held.
    Error load(const std::filesystem::path& path);
    Error parse(std::string_view text);
    // Beside and renamed over.
    Error save(const std::filesystem::path& path, files::WriteOptions options = {}) const;
    std::string write() const;

    bool has(std::string_view section, std::string_view key) const;
    const Json* find(std::string_view section, std::string_view key) const;  // nullptr where there is none
    Json get(std::string_view section, std::string_view key, Json fallback = nullptr) const;
    // Typed readers: a value of another kind counts as absent. real() also takes whole numbers and infinities.
    bool boolean(std::string_view section, std::string_view key, bool fallback) const;
    double real(std::string_view section, std::string_view key, double fallback) const;
    int64_t whole(std::string_view section, std::string_view key, int64_t fallback) const;
    std::string text(std::string_view section, std::string_view key, std::string_view fallback = "") const;

    void set(std::string_view section, std::string_view key, Json value);
    void erase(std::string_view section, std::string_view key);
    std::vector<std::string> sections() const;
    std::vector<std::string> keys(std::string_view section) const;

private:
    Json _sections = Json::object();
};

}  // namespace engine
