#include "engine/io/system_files.h"

#include <cerrno>
#include <chrono>
#include <mutex>
#include <set>
#include <thread>

#include <fcntl.h>
#include <io.h>
#include <minizip/iowin32.h>
#include <sys/stat.h>
#include <windows.h>

namespace engine::system_files {

namespace fs = std::filesystem;

// Nobody can have a file that another program keeps to itself. A virus scanner or cloud folder soon lets go of it, so
// the game waits; but for one that somebody keeps it does so only once.
static bool outwait(const fs::path& path, const std::function<bool()>& act) {
    constexpr auto PAUSE = std::chrono::milliseconds(10);
    static std::mutex mutex;  // resources are also read by loading threads
    static std::set<fs::path> kept;
    const auto held = [&] {
        if (act()) return false;
        const DWORD why = ::GetLastError();  // what act has of it says less
        return why == ERROR_ACCESS_DENIED || why == ERROR_SHARING_VIOLATION;
    };
    std::unique_lock lock(mutex);
    int tries = kept.contains(path) ? 1 : 100;
    lock.unlock();
    bool refused;
    while ((refused = held()) && --tries > 0) std::this_thread::sleep_for(PAUSE);
    lock.lock();
    if (refused) kept.insert(path);
    else kept.erase(path);
    return !refused;
}

// Whom a file is for follows from its folder: the player's is his alone.
int open(const fs::path& path, int flags, int) {
    int file = -1;
    const auto act = [&] {
        file = ::_wopen(path.c_str(), flags | _O_BINARY | _O_NOINHERIT, _S_IREAD | _S_IWRITE);
        return file >= 0;
    };
    if (!outwait(path, act)) errno = EACCES;
    return file;
}

int flush(int descriptor) { return ::_commit(descriptor); }

bool lock(int descriptor) {
    const HANDLE file = reinterpret_cast<HANDLE>(::_get_osfhandle(descriptor));
    OVERLAPPED beginning{};
    return ::LockFileEx(file, LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, 0, 1, 0, &beginning) ||
           ::GetLastError() != ERROR_LOCK_VIOLATION;
}

unzFile open_pack(const fs::path& path) {
    zlib_filefunc64_def files;
    fill_win32_filefunc64W(&files);
    return unzOpen2_64(path.c_str(), &files);
}

bool change(const fs::path& path, const std::function<void(std::error_code&)>& act) {
    std::error_code error;
    outwait(path, [&] {
        act(error);
        return !error;
    });
    return !error;
}

}  // namespace engine::system_files
