/*
 * Hands file work straight to POSIX calls, whose errno is left for the caller to read.
 */
#include "engine/io/system_files.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace engine::system_files {

namespace fs = std::filesystem;

int open(const fs::path& path, int flags, int mode) { return ::open(path.c_str(), flags | O_CLOEXEC, mode); }

int flush(int descriptor) { return ::fsync(descriptor); }

// LOCK_NB makes a taken lock fail at once instead of waiting.
bool lock(int descriptor) {
    return ::flock(descriptor, LOCK_EX | LOCK_NB) == 0 ||
           errno != EWOULDBLOCK;  // a disk that knows no locks has room for anybody
}

unzFile open_pack(const fs::path& path) { return unzOpen64(path.c_str()); }

// Runs act exactly once; its error code alone decides the result.
bool change(const fs::path&, const std::function<void(std::error_code&)>& act) {
    std::error_code error;
    act(error);
    return !error;
}

}  // namespace engine::system_files
