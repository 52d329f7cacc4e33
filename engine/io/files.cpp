/*
 * Reads and writes files on disk, keeps the state of the user folder, and finds resources in a
 * folder or in mounted ZIP packs. Reading, writing, moving and removing first ask whether the user
 * folder is forgone: from then on changes there go to the map unkept, which lies over the disk.
 * Until then reads and writes of whole files there also fill known, from which read_any answers
 * when a file cannot be opened for a while. set_user_root comes before claim_user_root, which
 * empties that state, takes the lock and then looks through the folder. Packs have their own list
 * behind packs_mutex.
 */
#include "engine/io/files.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <map>
#include <mutex>
#include <unordered_map>

#include <fcntl.h>
#include <unistd.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/io/host_keeps.h"
#include "engine/io/kept_resource.h"
#include "engine/io/system_files.h"

namespace engine {

namespace fs = std::filesystem;

static constexpr int64_t CHUNK = 64 * 1024;

// Interrupted calls are taken up again; errno says why -1 came back.
template <class Call> static auto persist(Call call) {
    decltype(call()) answer;
    do answer = call();
    while (answer == -1 && errno == EINTR);
    return answer;
}

// ---------------------------------------------------------------- streams

FileStream::~FileStream() { close(); }

Error FileStream::open_read(const fs::path& path) {
    // A stream opened twice would otherwise lose its earlier descriptor.
    close();
    _descriptor = persist([&] { return system_files::open(path, O_RDONLY); });
    if (_descriptor >= 0) return Error::ok;
    // ENOTDIR: a part of the path that would have to be a folder is a file, so nothing can be
    // there.
    return errno == ENOENT || errno == ENOTDIR ? Error::not_found : Error::cannot_open;
}

Error FileStream::open_write(const fs::path& path) {
    close();
    _descriptor = persist([&] { return system_files::open(path, O_WRONLY | O_CREAT | O_TRUNC, 0666); });
    _writing = _descriptor >= 0;
    return _writing ? Error::ok : Error::cannot_create;
}

int64_t FileStream::read(uint8_t* into, int64_t count) {
    if (_descriptor < 0 || _writing || count < 0) return -1;
    return persist([&] { return ::read(_descriptor, into, size_t(count)); });
}

static Error write_all(int descriptor, const uint8_t* data, int64_t count) {
    while (count > 0) {
        // One call may take only a part, and the loop goes on with the rest. An answer of 0 counts
        // as an error, or the loop might turn without end.
        const int64_t written = persist([&] { return ::write(descriptor, data, size_t(count)); });
        if (written <= 0) return Error::cannot_write;
        data += written;
        count -= written;
    }
    return Error::ok;
}

// A full disk may show itself only here.
static Error finish(int descriptor, bool flush) {
    // EINVAL and ENOTSUP say that this kind of file cannot be flushed, which is no failure to
    // write. The descriptor is closed below even when flushing failed.
    const bool flushed =
        !flush || persist([&] { return system_files::flush(descriptor); }) == 0 || errno == EINVAL || errno == ENOTSUP;
    return ::close(descriptor) == 0 && flushed ? Error::ok : Error::cannot_write;
}

Error FileStream::write(const uint8_t* data, int64_t count) {
    return _writing ? write_all(_descriptor, data, count) : Error::cannot_write;
}

Error FileStream::close() {
    if (_descriptor < 0) return Error::ok;
    const Error error = finish(_descriptor, _writing);
    const bool wrote = _writing;
    // Reset whatever finish said, so that a second close, by the destructor for one, does nothing.
    _descriptor = -1;
    _writing = false;
    return wrote ? error : Error::ok;
}

namespace files {

fs::path path_of(std::string_view text) { return std::u8string(text.begin(), text.end()); }

// ---------------------------------------------------------------- roots

static fs::path resource_folder = ".";
static fs::path user_folder;  // none yet: no file is the player's

void set_resource_root(const fs::path& folder) { resource_folder = folder; }
fs::path resource_root() { return resource_folder; }
fs::path user_root() { return user_folder; }
fs::path user_path(std::string_view name) { return user_folder / path_of(name); }

// ---------------------------------------------------------------- the user folder, ours or not

namespace {

constexpr const char* LOCK = "in_use";
constexpr const char* BEGUN = ".tmp";  // end of the names that files are written under first

int user_lock = -1;                    // open as long as the folder is ours
std::atomic<Error> forgone = Error::ok;  // why it is not; loading threads ask, too
std::map<fs::path, std::optional<Bytes>> unkept;  // what would have changed there since. Nothing: removed

// Files there as this process read or wrote them last: what they say where another program keeps one to itself.
using Version = std::pair<uintmax_t, fs::file_time_type>;  // its size, and when it was changed
std::map<fs::path, std::pair<Version, Bytes>> known;

std::optional<Version> version_of(const fs::path& path) {
    std::error_code no_size, no_time;
    const Version version(fs::file_size(path, no_size), fs::last_write_time(path, no_time));
    return no_size || no_time ? std::nullopt : std::optional(version);
}

bool is_users(const fs::path& path) {
    // Adding "" puts a separator at the end: with "/data/game" as the root, "/data/game2/a" is no
    // match. Letters are compared and nothing is resolved, so a path must begin just as user_path
    // makes it.
    return !user_folder.empty() && path.native().starts_with((user_folder / "").native());
}
bool is_unkept(const fs::path& path) { return forgone != Error::ok && is_users(path); }

// nullptr: as on disk.
const std::optional<Bytes>* found_unkept(const fs::path& path) {
    if (!is_unkept(path)) return nullptr;
    // An entry without content is a third answer beside nullptr and content: removed, even if the
    // disk still has the file.
    const auto held = unkept.find(path);
    return held == unkept.end() ? nullptr : &held->second;
}

template <class Out> Error read_into(const fs::path& path, Out& out, int64_t limit) {
    out.clear();
    if (const auto* held = found_unkept(path)) {
        if (!*held) return Error::not_found;
        if (int64_t((*held)->size()) > limit) return Error::too_large;
        out.assign((*held)->begin(), (*held)->end());
        return Error::ok;
    }
    FileStream stream;
    const Error error = stream.open_read(path);
    if (error != Error::ok) return error;
    if (size(path) > limit) return Error::too_large;
    out.reserve(size_t(std::max<int64_t>(size(path), 0)));
    uint8_t chunk[CHUNK];
    int64_t got;
    while ((got = stream.read(chunk, CHUNK)) > 0) {
        // Checked for each piece, since the size asked for above may be unknown or out of date by
        // now. Every failure leaves out empty.
        if (int64_t(out.size()) + got > limit) {
            out.clear();
            return Error::too_large;
        }
        out.insert(out.end(), chunk, chunk + got);
    }
    if (got == 0) return Error::ok;
    out.clear();
    return Error::cannot_open;
}

template <class Out> Error read_and_know(const fs::path& path, Out& out, int64_t limit) {
    // Taken before reading: if the file changes meanwhile, the older version is noted, no longer
    // matches the disk, and the copy is not used in its place.
    const auto version = version_of(path);
    const Error error = read_into(path, out, limit);
    if (error == Error::ok && version) known[path] = {*version, Bytes(out.begin(), out.end())};
    return error;
}

// Closing the lock file gives the folder up. Both maps belong to the root as it was and must not
// outlast it. Since forgone goes back to ok here, whoever wants another value sets it afterwards.
void release_user_root() {
    if (user_lock >= 0) ::close(user_lock);
    user_lock = -1;
    forgone = Error::ok;
    unkept.clear();
    known.clear();
}

// What processes left that ended while they wrote goes; all else is known from now on.
void look_through_user_root() {
    constexpr int64_t LARGEST = 1 << 20;  // bytes of a file that the game changes while it is played
    Bytes content;
    std::error_code error;
    // Runs only once the lock is held; before that, files that another process is still writing
    // would go, too. If the folder cannot be listed the loop does nothing. Files above LARGEST are
    // not copied into known here.
    for (const auto& entry : fs::directory_iterator(user_folder, error)) {
        if (entry.path().extension() == BEGUN) files::remove(entry.path());
        else if (entry.is_regular_file(error)) read_and_know(entry.path(), content, LARGEST);
    }
}

void about_to_change() {
    // Calling an empty std::function throws.
    if (before_change) before_change();
}

}  // namespace

void set_user_root(const fs::path& folder) {
    release_user_root();
    user_folder = folder;
}

// A folder may let old files be written, and no new ones be begun.
static bool may_write() {
    const fs::path begun = beside(user_path(LOCK));
    FileStream file;
    // Tries a byte into the lock file, then a new file next to it. Without an open lock file
    // neither is tried.
    const bool may = user_lock >= 0 && persist([] { return ::write(user_lock, "\n", 1); }) == 1 &&
                     file.open_write(begun) == Error::ok;
    file.close();
    std::error_code ignored;
    fs::remove(begun, ignored);
    return may;
}

Error claim_user_root() {
    release_user_root();
    // With no user folder set this fails, user_lock stays -1, and the claim ends in cannot_create.
    if (make_folders(user_folder) == Error::ok) {
        user_lock = persist([] { return system_files::open(user_path(LOCK), O_RDWR | O_CREAT, 0666); });
    }
    // True only where the lock file was opened and the lock refused. One that could not be opened
    // is left to may_write, which then says no.
    const bool taken = user_lock >= 0 && !system_files::lock(user_lock);
    if (taken || !may_write()) forgo_user_root(taken ? Error::busy : Error::cannot_create);
    else look_through_user_root();
    return forgone;
}

void forgo_user_root(Error why) {
    // Comes first, since it would set forgone back to ok.
    release_user_root();
    forgone = why;
}

// What this process has forgone outweighs whatever host_keeps says.
Error user_root_state() { return forgone != Error::ok ? forgone.load() : host_keeps.load(); }

// ---------------------------------------------------------------- packs

namespace {

constexpr int64_t ENTRY_LIMIT = int64_t(1) << 30;  // of one unpacked entry
constexpr size_t NAME_LIMIT = 1024;

// An open ZIP file and the places of its entries by name. file is nullptr where opening failed,
// which mount_pack checks before it indexes anything.
struct Pack {
    fs::path path;
    unzFile file = nullptr;
    std::unordered_map<std::string, unz64_file_pos> entries;

    explicit Pack(const fs::path& where) : path(where), file(system_files::open_pack(where)) {}
    Pack(const Pack&) = delete;
    Pack& operator=(const Pack&) = delete;
    ~Pack() {
        if (file) unzClose(file);
    }
};

std::mutex packs_mutex;  // resources are also read by loading threads
std::vector<std::unique_ptr<Pack>> packs;

// Plain relative names only: every part a real name.
bool is_resource_name(std::string_view name) {
    // The length is given because the literal would otherwise end at its zero byte.
    if (name.empty() || name.find_first_of(std::string_view("\\\0", 2)) != name.npos) return false;
    // A "/" at the start, at the end or doubled makes an empty part, so "/a", "a/" and "a//b" are
    // all refused.
    const auto parts = split(name, "/");
    return std::none_of(parts.begin(), parts.end(),
                        [](const std::string& part) { return part.empty() || part == "." || part == ".."; });
}

Error index_entries(Pack& pack) {
    std::vector<char> name(NAME_LIMIT + 1);
    int status = unzGoToFirstFile(pack.file);
    // A break leaves status at UNZ_OK, so every way out but the regular end of the list comes back
    // as corrupt.
    for (; status == UNZ_OK; status = unzGoToNextFile(pack.file)) {
        unz_file_info64 info;
        if (unzGetCurrentFileInfo64(pack.file, &info, name.data(), uLong(name.size()), nullptr, 0, nullptr, 0) !=
            UNZ_OK)
            break;
        // size_filename is what the pack states and may be more than the buffer holds. The view is
        // cut to fit, and such a name is skipped below.
        const std::string_view entry(name.data(), std::min<size_t>(info.size_filename, NAME_LIMIT));
        unz64_file_pos place;
        if (info.size_filename > NAME_LIMIT || !is_resource_name(entry)) continue;  // folders among them
        if (unzGetFilePos64(pack.file, &place) != UNZ_OK) break;
        // Of several entries with one name the last stays.
        pack.entries[std::string(entry)] = place;
    }
    return status == UNZ_END_OF_LIST_OF_FILE ? Error::ok : Error::corrupt;
}

// The sizes that the pack states are not believed: what is there is read, and its checksum compared.
std::optional<Bytes> read_entry(const Pack& pack, unz64_file_pos place) {
    if (unzGoToFilePos64(pack.file, &place) != UNZ_OK || unzOpenCurrentFile(pack.file) != UNZ_OK) return {};
    Bytes out;
    int got = 0;
    // Past ENTRY_LIMIT the loop ends with got above 0, after an error with got below 0. Only a got
    // of 0 means that the entry was read to its end.
    do {
        const size_t before = out.size();
        out.resize(before + CHUNK);
        got = unzReadCurrentFile(pack.file, out.data() + before, unsigned(CHUNK));
        out.resize(before + size_t(std::max(got, 0)));
    } while (got > 0 && int64_t(out.size()) <= ENTRY_LIMIT);
    // Closing stands first so that it happens in every case. It also reports a wrong checksum once
    // all has been read.
    const bool complete = unzCloseCurrentFile(pack.file) == UNZ_OK && got == 0;
    return complete ? std::optional(std::move(out)) : std::nullopt;
}

bool is_file(const fs::path& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

}  // namespace

Error mount_pack(const fs::path& zip_file) {
    if (!files::exists(zip_file)) return Error::not_found;
    // Sets a file that cannot be read apart from one that can but is no ZIP file.
    FileStream probe;
    if (!is_file(zip_file) || probe.open_read(zip_file) != Error::ok) return Error::cannot_open;
    auto pack = std::make_unique<Pack>(zip_file);
    if (!pack->file) return Error::corrupt;
    const Error error = index_entries(*pack);
    if (error != Error::ok) return error;
    // Locked only now: loading threads need not wait for the indexing, and a pack that failed
    // never gets into the list.
    const std::lock_guard lock(packs_mutex);
    packs.push_back(std::move(pack));
    return Error::ok;
}

void unmount_packs() {
    // Waits for a read under way, which uses a pack of this list.
    const std::lock_guard lock(packs_mutex);
    packs.clear();
}

bool resource_exists(std::string_view name) {
    if (!is_resource_name(name)) return false;
    if (is_file(resource_folder / path_of(name))) return true;
    const std::lock_guard lock(packs_mutex);
    // Only names are looked up, so an entry can exist here and still prove damaged when it is
    // read.
    return std::any_of(packs.begin(), packs.end(),
                       [&](const auto& pack) { return pack->entries.contains(std::string(name)); });
}

static std::optional<Bytes> find_resource(std::string_view name) {
    if (!is_resource_name(name)) return {};
    Bytes out;
    // Any failure here, not only a missing file, leads on to the packs.
    if (read_into(resource_folder / path_of(name), out, INT64_MAX) == Error::ok) return out;
    // Held while the entry is read, too: a ZIP file has one current entry, and two threads would
    // move it away from each other.
    const std::lock_guard lock(packs_mutex);
    for (auto pack = packs.rbegin(); pack != packs.rend(); ++pack) {
        const auto entry = (*pack)->entries.find(std::string(name));
        if (entry == (*pack)->entries.end()) continue;
        auto data = read_entry(**pack, entry->second);
        if (!data) log_warning((*pack)->path.string() + ": damaged entry " + std::string(name));
        // The pack mounted last among those with the name decides. If its entry is damaged,
        // earlier packs are not asked.
        return data;
    }
    return {};
}

std::optional<Bytes> read_resource(std::string_view name) {
    auto data = find_resource(name);
    // packs_mutex is free again by now, so a slow listener does not hold up other threads.
    if (data && resource_read) resource_read(name, *data);
    return data;
}

std::optional<Bytes> read_to_keep(std::string_view name) {
    auto data = read_resource(name);
    std::error_code not_a_file;  // but part of a pack
    // Cuts the file to nothing once it is read, so that its content is not held twice. The caller
    // then has the only copy: a second read of the name finds an empty file.
    if (data && resources_in_memory) fs::resize_file(resource_folder / path_of(name), 0, not_a_file);
    return data;
}

std::optional<std::string> read_resource_text(std::string_view name) {
    const auto data = read_resource(name);
    if (!data) return {};
    return std::string(data->begin(), data->end());
}

// ---------------------------------------------------------------- any path

bool exists(const fs::path& path) {
    if (const auto* held = found_unkept(path)) return held->has_value();
    std::error_code ignored;
    return fs::exists(path, ignored);
}

int64_t size(const fs::path& path) {
    // A file removed in memory gives -1, whatever the disk still has.
    if (const auto* held = found_unkept(path)) return *held ? int64_t((*held)->size()) : -1;
    std::error_code error;
    const auto bytes = fs::file_size(path, error);
    return error ? -1 : int64_t(bytes);
}

// Whoever reads a file of the player's takes what he cannot have for nothing, and writes over it sooner or later.
template <class Out> static Error read_any(const fs::path& path, Out& out, int64_t limit) {
    // Outside the user folder nothing is remembered, and in a forgone one read_into looks into
    // unkept by itself.
    if (!is_users(path) || forgone != Error::ok) return read_into(path, out, limit);
    const Error error = read_and_know(path, out, limit);
    if (error != Error::cannot_open) return error;
    // A file that is gone or was changed since has another version or none, so old content is not
    // passed off as current.
    if (const auto before = known.find(path); before != known.end() && before->second.first == version_of(path)) {
        out.assign(before->second.second.begin(), before->second.second.end());
        return Error::ok;
    }
    log_warning(path.string() + " cannot be opened; from now on nothing is kept");
    // Later writes now go to memory and leave the file on disk as it is.
    forgo_user_root(error);
    return error;
}

Error read(const fs::path& path, Bytes& out, int64_t limit) { return read_any(path, out, limit); }
Error read_text(const fs::path& path, std::string& out, int64_t limit) { return read_any(path, out, limit); }

// In process 4711 "save.json" becomes "save.json.4711.tmp". The number keeps processes apart, the
// same folder lets a plain rename finish the job, and the ending is what look_through_user_root
// clears away.
fs::path beside(const fs::path& path) {
    fs::path name = path;
    name += "." + std::to_string(::getpid()) + BEGUN;
    return name;
}

static Error write_beside(const fs::path& path, const uint8_t* data, size_t count, WriteOptions options) {
    if (is_unkept(path)) {
        unkept[path] = Bytes(data, data + count);
        return Error::ok;
    }
    // A bare name has no parent path, and make_folders would fail on an empty one.
    if (path.has_parent_path() && make_folders(path.parent_path()) != Error::ok) return Error::cannot_create;
    const fs::path begun = beside(path);
    if (files::exists(begun)) files::remove(begun);  // a left-over would keep its old permissions
    about_to_change();
    const int mode = options.owner_only ? 0600 : 0666;
    // With O_EXCL the file is new or the call fails, so the mode given here holds from the start.
    const int file = persist([&] { return system_files::open(begun, O_WRONLY | O_CREAT | O_EXCL, mode); });
    if (file < 0) return Error::cannot_create;
    about_to_change();
    Error error = write_all(file, data, int64_t(count));
    about_to_change();
    // Done after a failed write as well, or the descriptor would stay open. The first error is the
    // one that is told.
    const Error closed = finish(file, options.flush_to_disk);
    if (error == Error::ok) error = closed;
    // Only a file that was written and closed without an error gets the name; until then path
    // keeps its old content.
    if (error == Error::ok && rename_over(begun, path) != Error::ok) error = Error::unavailable;
    if (error != Error::ok) files::remove(begun);
    else if (is_users(path)) known[path] = {version_of(path).value_or(Version()), Bytes(data, data + count)};
    return error;
}

Error write_whole(const fs::path& path, std::string_view data, WriteOptions options) {
    return write_beside(path, reinterpret_cast<const uint8_t*>(data.data()), data.size(), options);
}
Error write_whole(const fs::path& path, const Bytes& data, WriteOptions options) {
    return write_beside(path, data.data(), data.size(), options);
}

Error rename_over(const fs::path& from, const fs::path& to) {
    // What moves into a forgone folder goes to memory. from is read first, wherever it lies, and
    // then removed: on disk if it is outside the folder, otherwise in memory alone.
    if (is_unkept(to)) {
        Bytes content;
        if (read(from, content) != Error::ok) return Error::cannot_write;
        unkept[to] = std::move(content);
        return files::remove(from);
    }
    about_to_change();
    const bool done = system_files::change(to, [&](std::error_code& error) { fs::rename(from, to, error); });
    return done ? Error::ok : Error::cannot_write;
}

Error remove(const fs::path& path) {
    if (is_unkept(path)) {
        // The empty entry hides the file that may still be on disk.
        unkept[path] = std::nullopt;
        return Error::ok;
    }
    about_to_change();
    const bool done = system_files::change(path, [&](std::error_code& error) { fs::remove(path, error); });
    return done ? Error::ok : Error::cannot_write;
}

Error make_folders(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    // Looks at the outcome, because create_directories also answers false for a folder that was
    // already there.
    return fs::is_directory(folder, error) ? Error::ok : Error::cannot_create;
}

int64_t free_space(const fs::path& folder) {
    std::error_code error;
    const auto space = fs::space(folder, error);
    // available is what a process without special rights may use, which can be less than all that
    // is free.
    return error ? -1 : int64_t(space.available);
}

Error set_aside(const fs::path& path) {
    if (!files::exists(path) && !is_unkept(path)) return Error::not_found;
    // With "a.damaged" taken the next name is "a.damaged2", and so on up to 999. If moving to a
    // free name fails, further numbers are not tried.
    for (int number = 1; number < 1000; ++number) {
        fs::path aside = path;
        aside += number == 1 ? ".damaged" : ".damaged" + std::to_string(number);
        if (files::exists(aside)) continue;
        if (rename_over(path, aside) == Error::ok) return Error::ok;
        break;
    }
    // Outside the user folder there is no memory that could stand in for the disk.
    if (!is_users(path)) return Error::cannot_create;
    // Not a second time: forgoing again would empty unkept, and with it all that was changed
    // since.
    if (forgone == Error::ok) forgo_user_root(Error::cannot_write);
    return files::remove(path);  // from memory alone
}

}  // namespace files
}  // namespace engine
