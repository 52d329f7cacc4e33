// What systems do each in their own way with files. These are open under descriptors everywhere, and errno says why -1
// came back. Private to files.cpp.
#pragma once

#include <filesystem>
#include <functional>
#include <system_error>

#include <minizip/unzip.h>

namespace engine::system_files {

int open(const std::filesystem::path& path, int flags, int mode = 0);  // kept from programs that this one starts
int flush(int descriptor);                                             // to the disk
bool lock(int descriptor);  // for this process alone, until it is closed; false: another has it
unzFile open_pack(const std::filesystem::path& path);

// Replaces or removes the file; false: it could not.
bool change(const std::filesystem::path& path, const std::function<void(std::error_code&)>& act);

}  // namespace engine::system_files
