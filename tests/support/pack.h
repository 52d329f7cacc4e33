// Writes a ZIP pack with the given names and contents.
#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include <minizip/zip.h>

// Entries go in one at a time in the given order, each closed before the next opens. A pack
// already at the path is replaced.
inline void write_pack(const std::filesystem::path& path,
                       const std::vector<std::pair<std::string, std::string>>& entries) {
    const zipFile zip = zipOpen64(path.string().c_str(), APPEND_STATUS_CREATE);
    for (const auto& [name, content] : entries) {
        zipOpenNewFileInZip(zip, name.c_str(), nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
        zipWriteInFileInZip(zip, content.data(), unsigned(content.size()));
        zipCloseFileInZip(zip);
    }
    // The directory of the entries is written here; without it no reader finds them.
    zipClose(zip, nullptr);
}
