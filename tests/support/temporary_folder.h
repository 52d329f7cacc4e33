// A folder of its own for one test, gone afterwards. Also the user root while it lives.
#pragma once

#include <filesystem>
#include <string>

#include <unistd.h>

#include "engine/io/files.h"

class TemporaryFolder {
public:
    TemporaryFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "game_test_XXXXXX").string();
        path = mkdtemp(name.data());
        engine::files::set_user_root(path);
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::filesystem::path path;
};
