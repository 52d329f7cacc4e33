#include "engine/io/system_files.h"

#include <chrono>
#include <thread>

#include <fcntl.h>
#include <io.h>
#include <minizip/iowin32.h>
#include <sys/stat.h>
#include <windows.h>

namespace engine::system_files {

namespace fs = std::filesystem;

// Whom a file is for follows from its folder: the player's is his alone.
int open(const fs::path& path, int flags, int) {
    return ::_wopen(path.c_str(), flags | _O_BINARY | _O_NOINHERIT, _S_IREAD | _S_IWRITE);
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

// Nobody can change a file that another program has open. A virus scanner or cloud folder soon lets go of it, so the
// game waits; but for one that somebody keeps it does so only once.
bool change(const fs::path& path, const std::function<void(std::error_code&)>& act) {
    constexpr auto PAUSE = std::chrono::milliseconds(10);
    static fs::path kept;
    std::error_code error;
    const auto held = [&] {
        act(error);
        const DWORD why = ::GetLastError();  // error says less
        return error && (why == ERROR_ACCESS_DENIED || why == ERROR_SHARING_VIOLATION);
    };
    int tries = path == kept ? 1 : 100;
    while (held() && --tries > 0) std::this_thread::sleep_for(PAUSE);
    if (tries == 0) kept = path;
    else if (path == kept) kept.clear();
    return !error;
}

}  // namespace engine::system_files
