#include "engine/io/files.h"

#include <fstream>

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "engine/core/log.h"
#include "support/pack.h"
#include "support/temporary_folder.h"

using namespace engine;
namespace fs = std::filesystem;

static std::string text_of(const fs::path& path) {
    std::string out;
    EXPECT_EQ(files::read_text(path, out), Error::ok);
    return out;
}

TEST(Files, A_failed_write_leaves_the_old_file) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "deep" / "store.dat";
    ASSERT_EQ(files::write_whole(path, "old"), Error::ok);
    fs::create_directories(folder.path / "deep" / "store.dat.tmp" / "in the way");
    EXPECT_EQ(files::write_whole(path, "new"), Error::cannot_create);
    EXPECT_EQ(text_of(path), "old");
    fs::remove_all(folder.path / "deep" / "store.dat.tmp");
    EXPECT_EQ(files::write_whole(path, "new"), Error::ok);
    EXPECT_EQ(text_of(path), "new");
    EXPECT_FALSE(files::exists(folder.path / "deep" / "store.dat.tmp"));
}

TEST(Files, An_owner_only_file_takes_no_rights_from_a_left_over) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "token";
    std::ofstream(folder.path / "token.tmp") << "left over";
    fs::permissions(folder.path / "token.tmp", fs::perms::all);
    ASSERT_EQ(files::write_whole(path, "secret", {.owner_only = true}), Error::ok);
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST(Files, Absent_unreadable_and_too_long_are_told_apart) {
    const TemporaryFolder folder;
    std::string out = "before";
    EXPECT_EQ(files::read_text(folder.path / "none", out), Error::not_found);
    EXPECT_EQ(files::read_text(folder.path, out), Error::cannot_open);
    files::write_whole(folder.path / "five", "12345");
    EXPECT_EQ(files::read_text(folder.path / "five", out, 4), Error::too_large);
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
    EXPECT_EQ(text_of(folder.path / "store.damaged"), "first");
    EXPECT_EQ(text_of(folder.path / "store.damaged2"), "second");
    EXPECT_EQ(files::set_aside(path), Error::not_found);
}

TEST(Files, A_stream_tells_a_full_disk) {
    FileStream stream;
    if (!files::exists("/dev/full")) GTEST_SKIP();
    ASSERT_EQ(stream.open_write("/dev/full"), Error::ok);
    EXPECT_EQ(stream.write(reinterpret_cast<const uint8_t*>("a"), 1), Error::cannot_write);
}

// ---------------------------------------------------------------- packs

class Packs : public testing::Test {
protected:
    Packs() { files::set_resource_root(folder.path / "resources"); }
    ~Packs() override { files::unmount_packs(); }
    const TemporaryFolder folder;
};

TEST_F(Packs, Real_files_win_over_packs_and_later_packs_over_earlier) {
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

TEST_F(Packs, Names_that_lead_elsewhere_do_not_exist) {
    files::write_whole(folder.path / "secret", "s");
    write_pack(folder.path / "a.zip", {{"../secret", "packed"}, {"/etc/passwd", "packed"}, {"a/../b", "packed"}});
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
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
    const auto local_name = std::search(bytes.begin(), bytes.end(), name.begin(), name.end());
    local_name[8] ^= 0x55;  // inside the packed data
    files::write_whole(folder.path / "a.zip", bytes);
    ASSERT_EQ(files::mount_pack(folder.path / "a.zip"), Error::ok);
    const LogCapture log;
    EXPECT_EQ(files::read_resource_text("good"), content);
    EXPECT_EQ(files::read_resource_text("bad"), std::nullopt);
    EXPECT_EQ(log.lines.size(), 1u);
}

TEST_F(Packs, What_is_no_pack_is_refused) {
    files::write_whole(folder.path / "text.zip", "PK but no more");
    EXPECT_EQ(files::mount_pack(folder.path / "text.zip"), Error::corrupt);
    EXPECT_EQ(files::mount_pack(folder.path / "none.zip"), Error::not_found);
    EXPECT_EQ(files::mount_pack(folder.path), Error::cannot_open);
}
