/*
 * Checks which files of a folder are given out over HTTP, with which headers, and at what cost in
 * memory. The first tests fill a temporary folder, build a Page on it and ask it directly. The
 * later ones start a whole server on a larger folder and read over real connections. In both, the
 * files have to lie there before the Page or the server starts, as later changes are not expected
 * to show.
 */
#include "server/page.h"

#include <thread>

#include <gtest/gtest.h>

#include "engine/io/codecs.h"
#include "support/peer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace engine;
using namespace server;

namespace {

// A failed write is reported, but the ASSERT leaves only this helper and the test goes on.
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
    // Laid before the Page is built, so the 404 below is due to its being a link out of the folder
    // and not to its coming late.
    std::filesystem::create_symlink(folder.path / "secret.txt", root / "linked.txt");
    Page page(root);
    lay(root / "index.html", "second");
    lay(root / "late.txt", "late");

    EXPECT_EQ(asked(page, "/").file, "first") << "a new build waits for the next start";
    EXPECT_EQ(asked(page, "/b1/game.wasm").file, "program");
    // Steps upwards, plain and percent-encoded, a doubled slash, the link, a late file, folders
    // and an empty path: each has to fail like any unknown name.
    for (const char* path : {"/../secret.txt", "/b1/../../secret.txt", "/%2e%2e/secret.txt", "//secret.txt",
                             "/linked.txt", "/late.txt", "/b1", "/b1/", "", "/index.html.gz"}) {
        EXPECT_EQ(asked(page, path).status, 404) << path;
    }
    EXPECT_EQ(page.answer({.method = "POST", .path = "/"}).status, 405);
    // A missing folder is found out at the start, not by a 404 for each visitor.
    EXPECT_THROW(Page(folder.path / "nothing"), std::runtime_error);
}

TEST(Page, KeepsForGoodOnlyWhatNeverChanges) {
    const TemporaryFolder folder;
    lay(folder.path / "index.html", "page");
    lay(folder.path / "b1" / "game.js", "program");
    Page page(folder.path);
    // The start page keeps its name from build to build, so browsers have to ask again before
    // using their copy; what lies in the build's folder may be kept without asking.
    EXPECT_NE(asked(page, "/").head.find("no-cache"), std::string_view::npos);
    EXPECT_NE(asked(page, "/b1/game.js").head.find("immutable"), std::string_view::npos);
    EXPECT_NE(asked(page, "/b1/game.js").head.find("text/javascript"), std::string_view::npos);
}

namespace {

// A page with one file of 3 MB that is there packed and plain, and one only plain.
struct LargePage {
    LargePage() {
        // Growing numbers rather than one repeated letter, so a piece left out, doubled or swapped
        // changes the text.
        for (uint64_t i = 0; text.size() < 3'000'000; ++i) text += std::to_string(i * 7919) + " ";
        const Bytes bytes = gzip({text.begin(), text.end()});
        packed.assign(bytes.begin(), bytes.end());
        lay(folder.path / "index.html", "page");
        lay(folder.path / "index.html.gz", "packed page");
        // Has no packed copy beside it, unlike the other two files.
        lay(folder.path / "b1" / "assets.pack", text);
        lay(folder.path / "b1" / "game.wasm", text);
        lay(folder.path / "b1" / "game.wasm.gz", packed);
        // Started last, when all files are in place; the optional allows for that.
        server.emplace(std::vector<std::string>{"--plain", "--page=" + folder.path.string()});
    }
    // Declared before the server, so the folder is removed only after the server has stopped.
    TemporaryFolder folder;
    std::string text, packed;
    std::optional<test_support::RunningServer> server;
};

}  // namespace

// Over a real connection, and larger than any buffer on the way.
TEST(Page, SendsLongFilesWholeAndPacked) {
    const LargePage page;
    const auto get = [&](const std::string& path, std::vector<std::string> headers = {}) {
        HttpConnection connection;
        // 1 << 24 is 16,777,216 bytes, well above the 3 MB that are expected.
        const HttpRequest request{.url = page.server->url(path), .headers = std::move(headers), .body_limit = 1 << 24};
        EXPECT_EQ(connection.start(request), Error::ok);
        std::optional<HttpReply> reply;
        while (!(reply = connection.poll())) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return std::pair(reply->status, reply->text());
    };
    const std::vector<std::string> gzip = {"Accept-Encoding: gzip"};
    // This client names no encoding and gets the plain text; the packed copy below goes to one
    // that accepts gzip.
    EXPECT_EQ(get("/b1/assets.pack"), std::pair(200, page.text));
    EXPECT_EQ(get("/b1/game.wasm", gzip), std::pair(200, page.packed));
    EXPECT_EQ(get("/b1/game.wasm").first, 406) << "nothing large is unpacked for anybody";
    EXPECT_EQ(get("/", gzip).second, "packed page");
    EXPECT_EQ(get("/").second, "page") << "what is small is there for who takes no gzip";
    test_support::Peer peer(page.server->port());
    // The connection is to close after the answer, so read_all comes to an end. The head must
    // state the full length although no body follows.
    peer.send("HEAD /b1/assets.pack HTTP/1.1\r\nConnection: close\r\n\r\n");
    const std::string head = peer.read_all();
    EXPECT_TRUE(head.starts_with("HTTP/1.1 200")) << head;
    EXPECT_NE(head.find("Content-Length: " + std::to_string(page.text.size()) + "\r\n"), head.npos) << head;
    EXPECT_TRUE(head.ends_with("\r\n\r\n")) << head;
    EXPECT_EQ(page.server->post("/api/battery", R"({"protocol":1,"op":"leave"})").status, 410) << "the services stay";
}

// Sixty clients ask for long files and read just the beginning. A copy of the text for each of the
// 30 that want the plain file would take 90 MB, while 10 MB are allowed for all sixty together.
TEST(Page, WhoNeverReadsCostsNoMemory) {
    const LargePage page;
    const long before = page.server->memory();
    std::vector<std::unique_ptr<test_support::Peer>> silent;
    for (int i = 0; i < 60; ++i) {
        const char* const path = i % 2 ? "/b1/assets.pack" : "/b1/game.wasm";
        silent.push_back(std::make_unique<test_support::Peer>(page.server->port()));
        silent.back()->send("GET " + std::string(path) + " HTTP/1.1\r\nAccept-Encoding: gzip\r\n\r\n");
    }
    // Waits until each answer has begun, so that the measurement finds all sixty being served.
    for (const auto& peer : silent) EXPECT_TRUE(peer->read().starts_with("HTTP/1.1 200"));
    EXPECT_LT(page.server->memory() - before, 10'000'000);
}
