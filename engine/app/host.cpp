#include "engine/app/host.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <thread>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "engine/io/files.h"

namespace engine::host {

void prepare() {
#ifdef __GLIBC__
    // Large blocks go back to the system as soon as they are free: the loading threads' pictures would stay as holes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
#endif
    std::signal(SIGXFSZ, SIG_IGN);  // a file that may not grow is one that could not be written
}

// The nearest folder above the program that has them.
std::filesystem::path resource_folder() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    for (auto folder = program.parent_path(); !folder.empty(); folder = folder.parent_path()) {
        if (std::filesystem::exists(folder / "shaders", error) && std::filesystem::exists(folder / "assets", error))
            return folder;
        if (folder == folder.root_path()) break;
    }
    return std::filesystem::current_path(error);
}

std::filesystem::path user_folder(const std::string& name) {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return std::filesystem::path(data) / name;
    if (const char* home = std::getenv("HOME"); home && *home)
        return std::filesystem::path(home) / ".local/share" / name;
    return std::filesystem::temp_directory_path() / name;
}

Error claim_user_folder() { return files::claim_user_root(); }

std::string locale() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        const std::string locale = value ? std::string(value).substr(0, std::string(value).find('.')) : "";
        if (!locale.empty() && locale != "C" && locale != "POSIX") return locale;
    }
    return "ko_KR";  // the game's own
}

void repeat(std::function<std::optional<double>()> turn) {
    while (const auto wait = turn()) {
        if (*wait > 0) std::this_thread::sleep_for(std::chrono::duration<double>(*wait));
    }
}

}  // namespace engine::host
