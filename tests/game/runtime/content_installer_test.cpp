/*
 * Tries how the game's resource pack is installed, by download or from a copy on the disk. A test
 * hands begin a manifest, asks for one of the two and lets settle turn frames until the work is
 * over; then it reads the status text, the buttons and done. Mounted packs and the trust store
 * belong to the whole process, so they are reset around the tests.
 */
#include "scripts/runtime/content_installer.h"

#include <thread>

#include <gtest/gtest.h>

#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/scene/tree.h"
#include "support/pack.h"
#include "support/temporary_folder.h"
#include "support/test_server.h"

using namespace engine;
using test_support::TestServer;

namespace {

struct Installer : testing::Test {
    TemporaryFolder folder;
    Tree tree;
    ContentInstaller* installer = nullptr;
    int done = 0;
    std::string pack;  // the file's bytes

    void SetUp() override {
        files::unmount_packs();
        write_pack(folder.path / "given.zip", {{"assets/league", "six clubs"}});
        ASSERT_EQ(files::read_text(folder.path / "given.zip", pack), Error::ok);
        restart();
    }
    void TearDown() override {
        files::unmount_packs();
        set_trust_store("");
    }
    // A new installer with the same files on the disk, as after a new start of the program. done
    // is not set back: it counts across starts.
    void restart() {
        tree.clear();
        installer = &tree.root().make<ContentInstaller>("Installer");
        installer->finished.connect([this] { ++done; });
    }
    // True of the good pack as it stands; tests spoil a single entry to see it refused.
    Json manifest(const std::string& url = "") const {
        return {
            {"required", true}, {"version", "7"}, {"sha256", sha256_hex(pack)}, {"bytes", pack.size()}, {"url", url}};
    }
    // Until the installer has nothing to do.
    void settle() {
        for (int i = 0; i < 3000; ++i) {
            tree.frame(1.0 / 60);
            // That it is idle is believed only from the fourth frame on, so that work just asked
            // for has time to begin. The pause of 1 ms gives other threads time.
            if (done || (i > 2 && !installer->busy)) return;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        FAIL() << "the installer never ends: " << installer->status().text();
    }
    bool says(const char* text) const { return installer->status().text().find(text) != std::string::npos; }
};

}  // namespace

TEST_F(Installer, ADownloadedPackIsCheckedMountedAndFoundAtTheNextStart) {
    const std::string trust = (folder.path / "trust.pem").string();
    TestServer server([this](test_support::Connection& c) {
        while (!c.read_http().empty()) c.reply_http(200, pack);
    }, trust);
    // Only after the server was made, which is given the path of this file.
    set_trust_store(trust);
    installer->begin(manifest(server.url("/core.zip")));
    settle();
    EXPECT_TRUE(installer->find_first<Button>("Download")->visible());
    installer->install_download();
    settle();
    EXPECT_EQ(done, 1);
    EXPECT_EQ(files::read_resource_text("assets/league"), "six clubs");

    files::unmount_packs();
    restart();
    installer->begin(manifest(server.url("/core.zip")));
    EXPECT_TRUE(installer->busy);  // nobody starts a copy while the old pack is being checked
    settle();
    EXPECT_EQ(done, 2);
    // Still the one connection of the first download: the second start took the pack from the
    // disk.
    EXPECT_EQ(server.connections(), 1);
}

TEST_F(Installer, WhatIsWrongIsToldAndLeavesNothingBehind) {
    const std::filesystem::path part = folder.path / "content/core-7.zip.part";
    // Not https, so no download is offered. Installing a copy by hand must still be possible, as
    // the rest of the test does.
    installer->begin(manifest("http://plain.invalid/core.zip"));
    settle();
    EXPECT_FALSE(installer->find_first<Button>("Download")->visible());

    std::string other = pack;
    // One bit in the middle is turned: the size stays right, so only the checksum can tell.
    other[other.size() / 2] ^= 1;
    files::write_whole(folder.path / "other.zip", other);
    installer->install_copy(folder.path / "other.zip");
    settle();
    EXPECT_TRUE(says("파일이 손상됐거나 다른 버전입니다.")) << installer->status().text();
    EXPECT_FALSE(files::exists(part));

    // The first byte is missing. The size is wrong already, which has a message of its own.
    files::write_whole(folder.path / "short.zip", pack.substr(1));
    installer->install_copy(folder.path / "short.zip");
    settle();
    EXPECT_TRUE(says("이 버전의 리소스 ZIP이 아닙니다."));
    EXPECT_FALSE(files::exists(part));

    installer->install_copy(folder.path / "given.zip");
    settle();
    EXPECT_EQ(done, 1);
}

TEST_F(Installer, WhatAnAttemptLeftOverIsRoomForTheNext) {
    constexpr int64_t GIGABYTE = 1'000'000'000;
    Json large = manifest();
    // Four gigabytes more than there is room for, so it is refused at once.
    large["bytes"] = files::free_space(folder.path) + 4 * GIGABYTE;
    installer->begin(large);
    settle();
    installer->install_copy(folder.path / "given.zip");
    EXPECT_TRUE(says("설치할 저장 공간이 부족합니다."));

    const std::filesystem::path part = folder.path / "content/core-7.zip.part";
    files::write_whole(part, "");
    // A leftover of 8 gigabytes is counted as room, which covers the 4 that are missing. The copy
    // now gets past the check of space and fails only at its size. The file is stretched, not
    // written, so it costs hardly any room on common file systems.
    std::filesystem::resize_file(part, uintmax_t(8 * GIGABYTE));
    installer->install_copy(folder.path / "given.zip");
    settle();
    EXPECT_TRUE(says("이 버전의 리소스 ZIP이 아닙니다."));
}

TEST_F(Installer, AManifestThatCannotBeTrueBlocksForGood) {
    Json damaged = manifest();
    // A SHA-256 in hex has 64 digits. No file could ever match 63, so choosing a copy is barred
    // too.
    damaged["sha256"] = std::string(63, 'a');
    installer->begin(damaged);
    tree.frame(1.0 / 60);
    EXPECT_TRUE(installer->find_first<Button>("Choose")->disabled());
    EXPECT_EQ(done, 0);
}
