// A folder of its own for one test, gone afterwards. Also the user root while it lives.
#pragma once

#include <filesystem>
#include <string>

#include <unistd.h>

#include "engine/io/files.h"

class TemporaryFolder {
public:
    TemporaryFolder() {
        static int number = 0;
        const std::string name = "game_test_" + std::to_string(getpid()) + "_";
        do path = std::filesystem::temp_directory_path() / (name + std::to_string(++number));
        while (!std::filesystem::create_directory(path));
        engine::files::set_user_root(path);
    }
    ~TemporaryFolder() {
        // Not every system removes what is open, as the lock of a root that was claimed.
        if (engine::files::user_root() == path) engine::files::set_user_root(path);
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::filesystem::path path;
};
