#include "engine/app/host.h"

#include <csignal>
#include <cstdlib>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "engine/io/files.h"
#include "engine/os/device.h"

namespace engine::host {

void prepare() {
#ifdef __GLIBC__
    // Large blocks go back to the system as soon as they are free: the loading threads' pictures would stay as holes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
#endif
    std::signal(SIGXFSZ, SIG_IGN);  // a file that may not grow is one that could not be written
    if (const char* home = std::getenv("HOME"); home && *home) device().home = home;
}

std::filesystem::path program_folder() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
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

bool takes_over(const std::function<std::optional<double>()>&) { return false; }

}  // namespace engine::host
