// For tests of what survives on disk: the content of a file, and a way to make its next save fail.
#pragma once

#include <filesystem>
#include <string>

#include "support/temporary_folder.h"

inline std::string saved_text(const std::filesystem::path& path) {
    std::string text;
    engine::files::read_text(path, text);
    return text;
}

// What was in a file that has been set aside. Makes room for the next.
inline std::string text_set_aside(const std::filesystem::path& path) {
    const std::filesystem::path aside = path.string() + ".damaged";
    const std::string text = saved_text(aside);
    std::filesystem::remove(aside);
    return text;
}

// While it lives, nothing can be written beside the file.
class BlockedSave {
public:
    explicit BlockedSave(const std::filesystem::path& path) : _beside(engine::files::beside(path)) {
        std::filesystem::create_directories(_beside / "in the way");
    }
    ~BlockedSave() { std::filesystem::remove_all(_beside); }
    BlockedSave(const BlockedSave&) = delete;
    BlockedSave& operator=(const BlockedSave&) = delete;

private:
    std::filesystem::path _beside;
};
