// Files of the game. Two roots: the read-only resource folder ("assets/...", "shaders/..."), over which ZIP packs may
// be mounted, and the per-user data folder. Whole files are written beside and renamed over: the old one survives every
// failure.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/result.h"

namespace engine {

using Bytes = std::vector<uint8_t>;

namespace files {

// Set once at start-up, by tests as often as they like.
void set_resource_root(const std::filesystem::path& folder);
void set_user_root(const std::filesystem::path& folder);
std::filesystem::path resource_root();
std::filesystem::path user_root();
std::filesystem::path user_path(std::string_view name);  // of a file in the user data folder

// --- resources: real files win over packs, later packs over earlier ones. Names with ".." or a leading "/" do not
// exist.
bool resource_exists(std::string_view name);
std::optional<Bytes> read_resource(std::string_view name);
std::optional<std::string> read_resource_text(std::string_view name);
// Looks entries up in the ZIP file; nothing is unpacked to disk. corrupt, cannot_open, not_found.
Error mount_pack(const std::filesystem::path& zip_file);
void unmount_packs();

// --- any path
bool exists(const std::filesystem::path& path);
int64_t size(const std::filesystem::path& path);  // -1 where there is none
// not_found is told apart from cannot_open; too_large when longer than limit.
Error read(const std::filesystem::path& path, Bytes& out, int64_t limit = INT64_MAX);
Error read_text(const std::filesystem::path& path, std::string& out, int64_t limit = INT64_MAX);

struct WriteOptions {
    bool owner_only = false;  // readable by its owner alone, from the first byte
    bool flush_to_disk = true;
};
// Writes to path + ".tmp", flushes, closes, renames over. Makes missing folders. cannot_create, cannot_write, or
// unavailable when the old file cannot be replaced.
Error write_whole(const std::filesystem::path& path, std::string_view data, WriteOptions options = {});
Error write_whole(const std::filesystem::path& path, const Bytes& data, WriteOptions options = {});
Error rename_over(const std::filesystem::path& from, const std::filesystem::path& to);
Error remove(const std::filesystem::path& path);  // ok also where there was none
Error make_folders(const std::filesystem::path& folder);
int64_t free_space(const std::filesystem::path& folder);  // bytes, -1 when unknown
// Moves an unreadable file aside to a free name (path + ".damaged", ".damaged2", ...) so that it is never written over.
Error set_aside(const std::filesystem::path& path);

}  // namespace files

// For long files, in pieces: reading, and writing with every error told.
class FileStream {
public:
    FileStream() = default;
    ~FileStream();
    FileStream(const FileStream&) = delete;
    FileStream& operator=(const FileStream&) = delete;
    Error open_read(const std::filesystem::path& path);
    Error open_write(const std::filesystem::path& path);
    // Bytes read, 0 at the end, -1 on an error.
    int64_t read(uint8_t* into, int64_t count);
    Error write(const uint8_t* data, int64_t count);
    Error close();  // flushes to disk what was written

private:
    int _descriptor = -1;
    bool _writing = false;
};

}  // namespace engine
