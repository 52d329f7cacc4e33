#include "engine/app/host.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <ctime>

#include <shlobj.h>

#include <delayimp.h>

#include "engine/io/files.h"
#include "engine/os/device.h"

// Laptops with two graphics cards look for these in a program, and give it the fast one.
extern "C" {
__declspec(dllexport) DWORD NvOptimusEnablement = 1;
__declspec(dllexport) int AmdPowerXpressRequestHighPerformance = 1;
}

namespace engine::host {

// ---------------------------------------------------------------- how it ends where it should not

static std::filesystem::path crash_log;  // beside the player's files

// As "nvoglv64.dll+0x1c0ffee": tools find the line in the program that was built.
static void write_place(HANDLE log, const void* address) {
    HMODULE module = nullptr;
    char name[MAX_PATH] = "?", line[MAX_PATH + 32];
    constexpr DWORD HOW = GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT;
    if (::GetModuleHandleExA(HOW, static_cast<LPCSTR>(address), &module)) ::GetModuleFileNameA(module, name, MAX_PATH);
    const char* folders_end = std::strrchr(name, '\\');
    const auto offset = reinterpret_cast<uintptr_t>(address) - reinterpret_cast<uintptr_t>(module);
    const int length = std::snprintf(line, sizeof line, "%s+0x%llx\r\n", folders_end ? folders_end + 1 : name,
                                     static_cast<unsigned long long>(offset));
    DWORD written;
    ::WriteFile(log, line, DWORD(length), &written, nullptr);
}

// Asks for no memory, which may be what is broken.
static void write_crash_log(unsigned long code, const void* where) {
    const HANDLE log = ::CreateFileW(crash_log.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
    if (log == INVALID_HANDLE_VALUE) return;
    char line[128];
    const int length = std::snprintf(line, sizeof line, "version %.32s, time %lld, error %08lx\r\n",
                                     device().version.c_str(), static_cast<long long>(std::time(nullptr)), code);
    DWORD written;
    ::WriteFile(log, line, DWORD(length), &written, nullptr);
    if (where) write_place(log, where);
    void* callers[62];
    const int count = ::RtlCaptureStackBackTrace(1, DWORD(std::size(callers)), callers, nullptr);
    for (int i = 0; i < count && callers[i]; ++i) write_place(log, callers[i]);
    ::CloseHandle(log);
}

static LONG WINAPI note_crash(EXCEPTION_POINTERS* crash) {
    write_crash_log(crash->ExceptionRecord->ExceptionCode, crash->ExceptionRecord->ExceptionAddress);
    return EXCEPTION_CONTINUE_SEARCH;
}

static void note_abort(int) { write_crash_log(SIGABRT, nullptr); }

// A library that is looked for only when it is needed: Windows does not tell by itself that it is missing.
static FARPROC WINAPI tell_missing(unsigned, DelayLoadInfo* wanted) {
    ::MessageBoxA(nullptr, wanted->szDll, "Missing", MB_ICONERROR);
    std::_Exit(1);
}

// ---------------------------------------------------------------- the system around it

static std::filesystem::path folder_of(const KNOWNFOLDERID& kind) {
    wchar_t* name = nullptr;
    const bool known = ::SHGetKnownFolderPath(kind, KF_FLAG_DEFAULT, nullptr, &name) == S_OK;
    const auto folder = known ? std::filesystem::path(name) : std::filesystem::temp_directory_path();
    ::CoTaskMemFree(name);
    return folder;
}

// A program with a window has no console of its own. Started from one, it speaks there.
static void speak_to_console() {
    if (!::AttachConsole(ATTACH_PARENT_PROCESS)) return;
    ::SetConsoleOutputCP(CP_UTF8);
    for (FILE* stream : {stdout, stderr}) {
        if (::_fileno(stream) < 0) std::freopen("CONOUT$", "w", stream);  // else it goes to a file or another program
    }
}

void prepare() {
    speak_to_console();
    __pfnDliFailureHook2 = tell_missing;
    Device& record = device();
    record.build = Device::Build::windows;
    record.home = folder_of(FOLDERID_Profile);
    const HDC screen = ::GetDC(nullptr);
    record.fineness = ::GetDeviceCaps(screen, LOGPIXELSX) / 96.0;  // as the player has set it
    ::ReleaseDC(nullptr, screen);
}

std::filesystem::path program_folder() {
    std::wstring name(1 << 15, 0);  // as long as any
    name.resize(::GetModuleFileNameW(nullptr, name.data(), DWORD(name.size())));
    return std::filesystem::path(name).parent_path();
}

std::filesystem::path user_folder(const std::string& name) {
    return folder_of(FOLDERID_RoamingAppData) / files::path_of(name);
}

Error claim_user_folder() {
    crash_log = files::user_path("crash.txt");
    ULONG room = 64 * 1024;  // bytes, also where the stack is full
    ::SetThreadStackGuarantee(&room);
    ::SetUnhandledExceptionFilter(note_crash);
    std::signal(SIGABRT, note_abort);
    return files::claim_user_root();
}

// In which the system's own texts are shown, whatever it writes dates and numbers like.
std::string locale() {
    wchar_t name[LOCALE_NAME_MAX_LENGTH] = L"ko-KR";  // the game's own
    ::LCIDToLocaleName(MAKELCID(::GetUserDefaultUILanguage(), SORT_DEFAULT), name, LOCALE_NAME_MAX_LENGTH, 0);
    std::string locale = std::filesystem::path(name).string();
    std::ranges::replace(locale, '-', '_');
    return locale;
}

bool takes_over(const std::function<std::optional<double>()>&) { return false; }

}  // namespace engine::host
