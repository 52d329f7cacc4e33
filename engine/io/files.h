// Files of the game. Two roots: the read-only resource folder ("assets/...", "shaders/..."), over which ZIP packs may
// be mounted, and the per-user data folder, which one process at a time has. Whole files are written beside and renamed
// over: the old one survives every failure.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/result.h"

namespace engine {

using Bytes = std::vector<uint8_t>;

namespace files {

// Texts are in UTF-8, also those that name files. A path made of one without this takes its letters for others on some
// systems; path.string() is right on all.
std::filesystem::path path_of(std::string_view text);

// Set once at start-up, by tests as often as they like.
void set_resource_root(const std::filesystem::path& folder);
void set_user_root(const std::filesystem::path& folder);
std::filesystem::path resource_root();
std::filesystem::path user_root();
std::filesystem::path user_path(std::string_view name);  // of a file in the user data folder

// Takes the user folder for this process alone, until it ends or the root is set anew. busy: another process has it;
// cannot_create: nothing can be written there.
Error claim_user_root();
// From now on nothing is written there: what this process changes lies in its memory, over what is on disk, and is gone
// with it. A claim that fails does the same.
void forgo_user_root(Error why);
Error user_root_state();  // ok: what is written there is kept. Else why not

// --- resources: real files win over packs, later packs over earlier ones. Names with ".." or a leading "/" do not
// exist.
bool resource_exists(std::string_view name);
std::optional<Bytes> read_resource(std::string_view name);
std::optional<std::string> read_resource_text(std::string_view name);
// Told of every resource that was read, by whichever thread read it. For measuring.
inline std::function<void(std::string_view name, const Bytes& data)> resource_read;
// Looks entries up in the ZIP file; nothing is unpacked to disk. corrupt, cannot_open, not_found.
Error mount_pack(const std::filesystem::path& zip_file);
void unmount_packs();

// --- any path
bool exists(const std::filesystem::path& path);
int64_t size(const std::filesystem::path& path);  // -1 where there is none
// not_found is told apart from cannot_open; too_large when longer than limit. A file of the user folder that cannot be
// opened for a while says what this process last read or wrote there. Where that is not known, or another has changed it
// since, the folder is forgone: the file keeps its place, and is there again once it can be opened.
Error read(const std::filesystem::path& path, Bytes& out, int64_t limit = INT64_MAX);
Error read_text(const std::filesystem::path& path, std::string& out, int64_t limit = INT64_MAX);

struct WriteOptions {
    bool owner_only = false;  // readable by its owner alone, from the first byte
    bool flush_to_disk = true;
};
// Writes beside it, flushes, closes, renames over. Makes missing folders. cannot_create, cannot_write, or unavailable
// when the old file cannot be replaced.
Error write_whole(const std::filesystem::path& path, std::string_view data, WriteOptions options = {});
Error write_whole(const std::filesystem::path& path, const Bytes& data, WriteOptions options = {});
std::filesystem::path beside(const std::filesystem::path& path);  // where this process writes it first
Error rename_over(const std::filesystem::path& from, const std::filesystem::path& to);
Error remove(const std::filesystem::path& path);  // ok also where there was none
Error make_folders(const std::filesystem::path& folder);
int64_t free_space(const std::filesystem::path& folder);  // bytes, -1 when unknown
// Moves a file that was read and is of no use aside to a free name (path + ".damaged", ".damaged2", ...) so that it is
// never written over. Where it cannot be moved, the user folder is forgone.
Error set_aside(const std::filesystem::path& path);
// Called before each step that changes a file on disk. For tests, and for a browser, whose page keeps the files.
inline std::function<void()> before_change;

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
