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

// While it lives, nothing can be written beside the file.
class BlockedSave {
public:
    explicit BlockedSave(const std::filesystem::path& path) : _beside(path.string() + ".tmp") {
        std::filesystem::create_directories(_beside / "in the way");
    }
    ~BlockedSave() { std::filesystem::remove_all(_beside); }
    BlockedSave(const BlockedSave&) = delete;
    BlockedSave& operator=(const BlockedSave&) = delete;

private:
    std::filesystem::path _beside;
};
