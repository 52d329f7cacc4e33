#include "engine/app/host.h"

#include <algorithm>
#include <cstdio>

#include <shlobj.h>

#include "engine/io/files.h"
#include "engine/os/device.h"

namespace engine::host {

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

Error claim_user_folder() { return files::claim_user_root(); }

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
