#include <gtest/gtest.h>

#include <thread>

#include "engine/io/json.h"
#include "engine/net/http.h"
#include "engine/net/stream.h"
#include "support/running_server.h"

using namespace engine;
using test_support::RunningServer;

namespace {

HttpReply ask(HttpConnection& connection, const HttpRequest& request) {
    EXPECT_EQ(connection.start(request), Error::ok);
    for (;;) {
        if (auto reply = connection.poll()) return *reply;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

HttpReply post(const std::string& url, const std::string& body) {
    HttpConnection connection;
    return ask(connection, {.url = url, .method = "POST", .body = body});
}

// What a peer gets who sends `data` without caring for any protocol.
std::string raw(const RunningServer& server, std::string_view data) {
    NetStream stream;
    EXPECT_EQ(stream.connect("127.0.0.1", server.port(), false), Error::ok);
    std::string answer;
    bool sent = false;
    for (int i = 0; i < 5000 && stream.poll() != NetStream::Status::closed; ++i) {
        if (stream.status() == NetStream::Status::failed) break;
        if (stream.status() == NetStream::Status::open && !sent) sent = stream.write(data);
        const Bytes came = stream.read();
        answer.append(came.begin(), came.end());
        if (came.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return answer;
}

}  // namespace

TEST(Server, ServesUnderItsOwnAuthorityAndKeepsItOverARestart) {
    const std::filesystem::path data = std::filesystem::temp_directory_path() / "game_server_authority";
    std::filesystem::remove_all(data);
    const std::filesystem::path authority = [&] {
        RunningServer server({}, data);
        set_trust_store(server.authority());
        EXPECT_EQ(post(server.url("/nowhere"), "{}").status, 404);
        EXPECT_ANY_THROW(RunningServer({}, data)) << "two processes in one folder";
        EXPECT_EQ(server.end(), 0);
        return server.authority();
    }();
    const RunningServer server({}, data);
    EXPECT_EQ(post(server.url("/nowhere"), "{}").status, 404);
    set_trust_store("");
    EXPECT_NE(post(server.url("/nowhere"), "{}").error, Error::ok) << "nobody else vouches for it";
    std::filesystem::remove_all(data);
}

TEST(Server, RefusesWhatIsNoSoundRequest) {
    const RunningServer server({"--plain"});
    const std::string url = server.url("/api/battery");
    EXPECT_EQ(post(url, "[1]").status, 400);
    EXPECT_EQ(post(url, "{\"op\":").status, 400);
    EXPECT_EQ(post(url, "{\"a\":" + std::string(32, '[') + std::string(32, ']') + "}").status, 400);
    EXPECT_EQ(post(url, std::string(256 * 1024 + 1, ' ')).status, 413);
    EXPECT_NE(post(url, "{\"a\":\"" + std::string(256 * 1024 - 8, 'x') + "\"}").status, 413);
    EXPECT_TRUE(raw(server, "PUT /api/battery HTTP/1.1\r\nConnection: close\r\n\r\n").starts_with("HTTP/1.1 405"));
    EXPECT_TRUE(raw(server, "rubbish\r\n\r\n").starts_with("HTTP/1.1 400"));
    EXPECT_TRUE(raw(server, "GET / HTTP/1.1\r\nA: " + std::string(17000, 'a')).starts_with("HTTP/1.1 431"));
}
