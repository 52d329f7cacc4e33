/*
 * Checks how files are read, replaced and set aside, how the user folder falls back to memory, and
 * how resources are found in a folder and in mounted packs. User root, resource root, packs and
 * the memory switch are state of the whole process, so tests that change them must put them back
 * or set them anew. The user folder has one owner: a process that cannot claim it, or cannot use
 * it, goes on with its files in memory and leaves the disk as it was. Setting the root again drops
 * that memory and starts afresh.
 */
#include "engine/io/files.h"
#include "engine/io/kept_resource.h"

#include <chrono>
#include <fstream>
#include <future>
#include <thread>

#include <gtest/gtest.h>
#ifdef __unix__
#include <sys/wait.h>
#elif defined(_WIN32)
#include <windows.h>
#endif
#include <unistd.h>

#include "engine/core/log.h"
#include "support/pack.h"
#include "support/temporary_folder.h"

using namespace engine;
namespace fs = std::filesystem;

// A failed read is reported without ending the test, since ASSERT cannot be used in a function
// that returns a value.
static std::string text_of(const fs::path& path) {
    std::string out;
    EXPECT_EQ(files::read_text(path, out), Error::ok);
    return out;
}

TEST(Files, A_failed_write_leaves_the_old_file) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "deep" / "store.dat";
    ASSERT_EQ(files::write_whole(path, "old"), Error::ok);
    // write_whole fills the file beside the target before it takes the target's place. A folder of
    // that name, and not an empty one, makes the write fail before the old content is touched.
    fs::create_directories(files::beside(path) / "in the way");
    EXPECT_EQ(files::write_whole(path, "new"), Error::cannot_create);
    EXPECT_EQ(text_of(path), "old");
    fs::remove_all(files::beside(path));
    EXPECT_EQ(files::write_whole(path, "new"), Error::ok);
    EXPECT_EQ(text_of(path), "new");
    // After a success the file beside has become the target, so nothing is left over.
    EXPECT_FALSE(files::exists(files::beside(path)));
}

TEST(Files, What_somebody_still_reads_is_replaced_once_he_is_done) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / files::path_of("선수.json");
    files::write_whole(path, "old");
    // On Windows an open reader keeps the file from being replaced, so write_whole has to try
    // again until the reader is closed; elsewhere it succeeds at once.
    std::ifstream reader(path);
    // The future is destroyed before the reader and waits for its thread, so the thread cannot
    // outlive what it refers to.
    const auto done = std::async(std::launch::async, [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        reader.close();
    });
    EXPECT_EQ(files::write_whole(path, "new"), Error::ok);
    EXPECT_EQ(text_of(path), "new");
    // The name comes back from the disk as the same UTF-8 it was made from.
    EXPECT_EQ(fs::directory_iterator(folder.path)->path().filename().string(), "선수.json");
}

#ifdef __unix__  // the one system here on which a file says who may read it
TEST(Files, An_owner_only_file_takes_no_rights_from_a_left_over) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "token";
    std::ofstream(files::beside(path)) << "left over";
    // Opening an existing file keeps its rights. Were this one written into and moved over the
    // target, everybody could read the secret.
    fs::permissions(files::beside(path), fs::perms::all);
    ASSERT_EQ(files::write_whole(path, "secret", {.owner_only = true}), Error::ok);
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}
#endif

TEST(Files, Absent_unreadable_and_too_long_are_told_apart) {
    const TemporaryFolder folder;
    std::string out = "before";
    EXPECT_EQ(files::read_text(folder.path / "none", out), Error::not_found);
    // A folder is there but cannot be read as a file, which is not the same as absent.
    EXPECT_EQ(files::read_text(folder.path, out), Error::cannot_open);
    files::write_whole(folder.path / "five", "12345");
    // The limit is the largest length allowed: five bytes fail at 4 and pass at 5.
    EXPECT_EQ(files::read_text(folder.path / "five", out, 4), Error::too_large);
    // A failed read empties the output, so old content cannot be taken for what was read.
    EXPECT_EQ(out, "");
    EXPECT_EQ(files::read_text(folder.path / "five", out, 5), Error::ok);
}

TEST(Files, What_is_set_aside_never_replaces_an_earlier_one) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "store";
    for (const char* content : {"first", "second"}) {
        files::write_whole(path, content);
        ASSERT_EQ(files::set_aside(path), Error::ok);
    }
    EXPECT_FALSE(files::exists(path));
    // The first keeps the plain ending; the second finds that name taken and gets a 2.
    EXPECT_EQ(text_of(folder.path / "store.damaged"), "first");
    EXPECT_EQ(text_of(folder.path / "store.damaged2"), "second");
    EXPECT_EQ(files::set_aside(path), Error::not_found);
}

// ---------------------------------------------------------------- the user folder

// All that stores do with their files, below a user root that holds "store".
static void expect_files_in_memory() {
    // The second path lies in a folder that does not exist, which must not matter in memory.
    const fs::path store = files::user_path("store"), other = files::user_path("deep/other");
    EXPECT_EQ(text_of(store), "on disk") << "what is there can be read";
    EXPECT_EQ(files::write_whole(store, "changed"), Error::ok);
    EXPECT_EQ(text_of(store), "changed");
    EXPECT_EQ(files::size(store), 7);
    EXPECT_EQ(files::write_whole(other, "new"), Error::ok);
    EXPECT_EQ(files::set_aside(store), Error::ok);
    EXPECT_FALSE(files::exists(store));
    EXPECT_EQ(text_of(files::user_path("store.damaged")), "changed");
    // Both names live in memory by now, and the move must work there as it does on disk.
    EXPECT_EQ(files::rename_over(other, store), Error::ok);
    EXPECT_EQ(text_of(store), "new");
    EXPECT_EQ(files::remove(store), Error::ok);
    std::string out;
    // The file still lies on the disk, but once removed here it must not show through again.
    EXPECT_EQ(files::read_text(store, out), Error::not_found);
    EXPECT_EQ(files::size(store), -1);
}

#ifdef __unix__  // and on which a process makes another
// A child process claims the folder and holds it while the parent is turned away and works in
// memory. Once the child has ended, the parent can claim it and finds the disk untouched.
TEST(UserFolder, BelongsToOneProcessAtATime) {
    const TemporaryFolder folder;
    files::write_whole(folder.path / "store", "on disk");
    std::ofstream(folder.path / "store.123.tmp") << "left by one that was killed";
    // Through the first pipe the child tells the result of its claim; on the second it waits until
    // the parent has finished.
    int ready[2], over[2];
    ASSERT_TRUE(pipe(ready) == 0 && pipe(over) == 0);
    const pid_t other = fork();
    char sign = 0;
    if (other == 0) {
        sign = char(files::claim_user_root());
        const bool told = write(ready[1], &sign, 1) == 1 && read(over[0], &sign, 1) == 1;
        // Ends the child at once, without the destructors and exit handlers it inherited, which
        // would clean up and report a second time.
        _exit(told ? 0 : 1);
    }
    ASSERT_EQ(read(ready[0], &sign, 1), 1);
    EXPECT_EQ(Error(sign), Error::ok);
    // The child's claim cleared away what the killed process had left.
    EXPECT_FALSE(fs::exists(folder.path / "store.123.tmp"));
    EXPECT_EQ(files::claim_user_root(), Error::busy);
    EXPECT_EQ(files::user_root_state(), Error::busy);
    expect_files_in_memory();
    // Nothing that was written, set aside or renamed in memory may have reached the folder.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2) << "the store and the lock";
    EXPECT_EQ(write(over[1], &sign, 1), 1);
    int status = -1;
    // The claim lasts as long as the child's process, so the parent must see it end before trying
    // again.
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(files::claim_user_root(), Error::ok);
    EXPECT_EQ(text_of(folder.path / "store"), "on disk") << "the other one's";
    for (const int end : {ready[0], ready[1], over[0], over[1]}) close(end);
}
#endif

TEST(UserFolder, ThatCannotBeMadeIsKeptInMemory) {
    const TemporaryFolder folder;
    files::write_whole(folder.path / "file", "");
    // A file stands where the folder should be, so no folder can be made there.
    files::set_user_root(folder.path / "file");
    EXPECT_EQ(files::claim_user_root(), Error::cannot_create);
    // Puts in place the "store" that the shared checks expect to find.
    EXPECT_EQ(files::write_whole(files::user_path("store"), "on disk"), Error::ok);
    expect_files_in_memory();
    files::set_user_root(folder.path);
    EXPECT_EQ(files::user_root_state(), Error::ok);
}

TEST(UserFolder, IsForgoneWhereADamagedFileCannotBeMoved) {
    const TemporaryFolder folder;
    // With ".damaged" added the name would have 258 characters, beyond the usual 255, while the
    // 250 alone still fit.
    const fs::path path = files::user_path(std::string(250, 'n'));  // no room for a longer name
    std::ofstream(path) << "damaged";
    // Reports success although nothing was moved: the user folder is given up instead, and later
    // writes go to memory.
    EXPECT_EQ(files::set_aside(path), Error::ok);
    EXPECT_EQ(files::user_root_state(), Error::cannot_write);
    EXPECT_EQ(files::write_whole(path, "new"), Error::ok);
    EXPECT_EQ(text_of(path), "new");
    files::set_user_root(folder.path);
    EXPECT_EQ(text_of(path), "damaged") << "never written over";
}

#ifdef _WIN32  // elsewhere a reader keeps nobody out
TEST(UserFolder, WaitsForAFileThatAnotherProgramReadsAndIsForgoneWhereItKeepsIt) {
    const TemporaryFolder folder;
    const fs::path path = files::user_path("store");
    files::write_whole(path, "on disk");
    // A share mode of 0 locks everybody else out for as long as the handle is open.
    const auto keep = [&] {
        return ::CreateFileW(path.c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    };
    HANDLE other = keep();
    const auto done = std::async(std::launch::async, [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        ::CloseHandle(other);
    });
    EXPECT_EQ(text_of(path), "on disk");
    EXPECT_EQ(files::user_root_state(), Error::ok);
    // The thread refers to the variable and not to a copy, so it must be done before a new handle
    // goes in.
    done.wait();
    other = keep();
    EXPECT_EQ(text_of(path), "on disk") << "as it was read before";
    // A file held for good refuses the write, but that alone does not give up the folder.
    EXPECT_EQ(files::write_whole(path, "new"), Error::unavailable);
    EXPECT_EQ(files::user_root_state(), Error::ok) << "it can be saved later";
    // Forgets what had been read. With nothing to fall back on, the next read fails and the folder
    // is given up; from then on set_aside and write_whole succeed in memory.
    files::set_user_root(folder.path);
    std::string out;
    EXPECT_EQ(files::read_text(path, out), Error::cannot_open);
    EXPECT_EQ(files::user_root_state(), Error::cannot_open);
    EXPECT_EQ(files::set_aside(path), Error::ok);
    EXPECT_EQ(files::write_whole(path, "new"), Error::ok);
    ::CloseHandle(other);
    files::set_user_root(folder.path);
    EXPECT_EQ(text_of(path), "on disk");
}
#endif

TEST(Files, A_stream_tells_a_full_disk) {
    FileStream stream;
    // The device exists on Linux and answers each write as a full disk would.
    if (!files::exists("/dev/full")) GTEST_SKIP();
    ASSERT_EQ(stream.open_write("/dev/full"), Error::ok);
    // A single byte must fail at once and not first when the stream is closed.
    EXPECT_EQ(stream.write(reinterpret_cast<const uint8_t*>("a"), 1), Error::cannot_write);
}

// ---------------------------------------------------------------- packs

class Packs : public testing::Test {
protected:
    Packs() { files::set_resource_root(folder.path / "resources"); }
    // Runs before the folder is destroyed, so the packs are let go before their files are deleted,
    // and none stays mounted for the next test.
    ~Packs() override { files::unmount_packs(); }
    const TemporaryFolder folder;
};

TEST_F(Packs, Real_files_win_over_packs_and_later_packs_over_earlier) {
    // "one" lies in both packs and in the folder, "two" in both packs and "three" in the first
    // alone, so each rule decides one name.
    write_pack(folder.path / "a.zip", {{"assets/one", "a"}, {"assets/two", "a"}, {"assets/three", "a"}});
    write_pack(folder.path / "b.zip", {{"assets/one", "b"}, {"assets/two", "b"}});
    files::write_whole(folder.path / "resources/assets/one", "real");
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
    ASSERT_EQ(files::mount_pack(folder.path / "b.zip"), Error::ok);
    EXPECT_EQ(files::read_resource_text("assets/one"), "real");
    EXPECT_EQ(files::read_resource_text("assets/two"), "b");
    EXPECT_EQ(files::read_resource_text("assets/three"), "a");
    EXPECT_EQ(files::read_resource_text("assets/four"), std::nullopt);
}

TEST_F(Packs, Lie_in_folders_of_any_name) {
    const fs::path place = folder.path / files::path_of("야구 게임");
    write_pack(folder.path / "a.zip", {{"assets/one", "a"}});
    fs::create_directory(place);
    fs::rename(folder.path / "a.zip", place / "a.zip");
    ASSERT_EQ(files::mount_pack(place / "a.zip"), Error::ok);
    EXPECT_EQ(files::read_resource_text("assets/one"), "a");
}

TEST_F(Packs, What_lies_in_memory_and_is_kept_is_emptied) {
    write_pack(folder.path / "a.zip", {{"assets/packed", "p"}});
    files::write_whole(folder.path / "resources/assets/real", "r");
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
    // The order matters: the second round empties the real file, after which its content could not
    // be read again.
    for (const bool in_memory : {false, true}) {
        files::resources_in_memory = in_memory;
        EXPECT_EQ(files::read_to_keep("assets/real"), Bytes{'r'});
        EXPECT_EQ(files::read_to_keep("assets/packed"), Bytes{'p'});
        EXPECT_EQ(files::size(folder.path / "resources/assets/real"), in_memory ? 0 : 1);
    }
    files::resources_in_memory = false;
    // An emptied file still counts as present, and the pack has lost nothing.
    EXPECT_TRUE(files::resource_exists("assets/real"));
    EXPECT_EQ(files::read_resource_text("assets/packed"), "p");
}

TEST_F(Packs, Names_that_lead_elsewhere_do_not_exist) {
    // Lies just above the resource root, where "../secret" would lead.
    files::write_whole(folder.path / "secret", "s");
    write_pack(folder.path / "a.zip", {{"../secret", "packed"}, {"/etc/passwd", "packed"}, {"a/../b", "packed"}});
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
    // The first three are also entries of the pack, and mounting it succeeds, so it is the name
    // that is refused. Other spellings of a path, such as a doubled slash, are refused too.
    for (const char* name : {"../secret", "/etc/passwd", "a/../b", "./secret", "a//b", "a\\b", "", "."}) {
        EXPECT_FALSE(files::resource_exists(name)) << name;
        EXPECT_FALSE(files::read_resource(name)) << name;
    }
}

TEST_F(Packs, A_damaged_entry_is_no_resource_and_one_line) {
    const std::string content(5000, 'x');
    write_pack(folder.path / "a.zip", {{"good", content}, {"bad", content}});
    Bytes bytes;
    ASSERT_EQ(files::read(folder.path / "a.zip", bytes), Error::ok);
    const std::string name = "bad";
    // The first hit is the entry's own header, since the directory of a zip comes after the
    // entries. Its data follow the name, so offset 8 is five bytes beyond the three of "bad".
    const auto local_name = std::search(bytes.begin(), bytes.end(), name.begin(), name.end());
    local_name[8] ^= 0x55;  // inside the packed data
    files::write_whole(folder.path / "a.zip", bytes);
    // Mounting does not notice the damage; it shows when the entry is read.
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
    const LogCapture log;
    EXPECT_EQ(files::read_resource_text("good"), content);
    EXPECT_EQ(files::read_resource_text("bad"), std::nullopt);
    EXPECT_EQ(log.lines.size(), 1u);
}

TEST_F(Packs, What_is_no_pack_is_refused) {
    // Begins with the two letters a zip starts with, so a look at those alone would not do.
    files::write_whole(folder.path / "text.zip", "PK but no more");
    EXPECT_EQ(files::mount_pack(folder.path / "text.zip"), Error::corrupt);
    EXPECT_EQ(files::mount_pack(folder.path / "none.zip"), Error::not_found);
    EXPECT_EQ(files::mount_pack(folder.path), Error::cannot_open);
}
