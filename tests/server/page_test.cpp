#include "server/page.h"

#include <thread>

#include <gtest/gtest.h>

#include "engine/io/codecs.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace engine;
using namespace server;

namespace {

void lay(const std::filesystem::path& file, std::string_view text) {
    ASSERT_EQ(files::write_whole(file, text), Error::ok);
}

Reply asked(Page& page, const std::string& path, bool takes_gzip = true) {
    return page.answer({.method = "GET", .path = path, .takes_gzip = takes_gzip});
}

}  // namespace

// What is asked for is a name among those that lay there at the start, never a way to a file.
TEST(Page, GivesOnlyItsOwnFiles) {
    const TemporaryFolder folder;
    const auto root = folder.path / "page";
    lay(folder.path / "secret.txt", "secret");
    lay(root / "index.html", "first");
    lay(root / "b1" / "game.wasm", "program");
    std::filesystem::create_symlink(folder.path / "secret.txt", root / "linked.txt");
    Page page(root);
    lay(root / "index.html", "second");
    lay(root / "late.txt", "late");

    EXPECT_EQ(asked(page, "/").file, "first") << "a new build waits for the next start";
    EXPECT_EQ(asked(page, "/b1/game.wasm").file, "program");
    for (const char* path : {"/../secret.txt", "/b1/../../secret.txt", "/%2e%2e/secret.txt", "//secret.txt",
                             "/linked.txt", "/late.txt", "/b1", "/b1/", "", "/index.html.gz"}) {
        EXPECT_EQ(asked(page, path).status, 404) << path;
    }
    EXPECT_EQ(page.answer({.method = "POST", .path = "/"}).status, 405);
    EXPECT_THROW(Page(folder.path / "nothing"), std::runtime_error);
}

TEST(Page, KeepsForGoodOnlyWhatNeverChanges) {
    const TemporaryFolder folder;
    lay(folder.path / "index.html", "page");
    lay(folder.path / "b1" / "game.js", "program");
    Page page(folder.path);
    EXPECT_NE(asked(page, "/").head.find("no-cache"), std::string_view::npos);
    EXPECT_NE(asked(page, "/b1/game.js").head.find("immutable"), std::string_view::npos);
    EXPECT_NE(asked(page, "/b1/game.js").head.find("text/javascript"), std::string_view::npos);
}

// Over a real connection, and larger than any buffer on the way.
TEST(Page, SendsLongFilesWholeAndPacked) {
    const TemporaryFolder folder;
    std::string text;
    for (uint64_t i = 0; text.size() < 3'000'000; ++i) text += std::to_string(i * 7919) + " ";
    lay(folder.path / "index.html", "page");
    lay(folder.path / "b1" / "assets.pack", text);
    lay(folder.path / "b1" / "game.wasm", text);
    const Bytes packed = gzip({text.begin(), text.end()});
    ASSERT_EQ(files::write_whole(folder.path / "b1" / "game.wasm.gz", packed), Error::ok);

    const test_support::RunningServer server({"--plain", "--page=" + folder.path.string()});
    const auto get = [&](const std::string& path, std::vector<std::string> headers = {}) {
        HttpConnection connection;
        const HttpRequest request{.url = server.url(path), .headers = std::move(headers), .body_limit = 1 << 24};
        EXPECT_EQ(connection.start(request), Error::ok);
        std::optional<HttpReply> reply;
        while (!(reply = connection.poll())) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_EQ(reply->status, 200) << path;
        return reply->text();
    };
    EXPECT_EQ(get("/b1/assets.pack"), text);
    EXPECT_EQ(get("/b1/game.wasm"), text) << "who takes no compressed answer gets it plain";
    EXPECT_EQ(get("/b1/game.wasm", {"Accept-Encoding: gzip"}), std::string(packed.begin(), packed.end()));
    EXPECT_EQ(server.post("/api/battery", R"({"protocol":1,"op":"leave"})").status, 410) << "the services stay there";
}
