#include <gtest/gtest.h>

#include "support/peer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace engine;
using test_support::Peer;
using test_support::RunningServer;

TEST(Server, ServesUnderItsOwnAuthorityAndKeepsItOverARestart) {
    const TemporaryFolder folder;
    {
        RunningServer server({}, folder.path);
        set_trust_store(server.authority());
        EXPECT_EQ(server.post("/nowhere", "{}").status, 404);
        EXPECT_ANY_THROW(RunningServer({}, folder.path)) << "two processes in one folder";
        EXPECT_EQ(server.end(), 0);
    }
    const RunningServer server({}, folder.path);
    EXPECT_EQ(server.post("/nowhere", "{}").status, 404);
    set_trust_store("");
    EXPECT_NE(server.post("/nowhere", "{}").error, Error::ok) << "nobody else vouches for it";
}

TEST(Server, RefusesWhatIsNoSoundRequest) {
    const RunningServer server({"--plain"});
    const std::string post = "POST /api/battery HTTP/1.1\r\nConnection: close\r\n";
    const auto with_body = [&](const std::string& body) {
        return post + "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
    };
    for (const auto& [request, status] : std::initializer_list<std::pair<std::string, std::string>>{
             {with_body("[1]"), "400"},
             {with_body("{\"op\":"), "400"},
             {with_body("{\"a\":" + std::string(32, '[') + std::string(32, ']') + "}"), "400"},
             {with_body(std::string(256 * 1024 + 1, ' ')), "413"},
             {post + "Transfer-Encoding: chunked\r\n\r\n" + "FFFFFFFF\r\n", "413"},
             {post + "Content-Length: -1\r\n\r\n", "400"},
             {"PUT /api/battery HTTP/1.1\r\nConnection: close\r\n\r\n", "405"},
             {"rubbish\r\n\r\n", "400"},
             {"GET / HTTP/1.1\r\nA: " + std::string(17000, 'a'), "431"}}) {
        Peer peer(server.port());
        peer.send(request);
        EXPECT_EQ(peer.read_all().substr(0, 12), "HTTP/1.1 " + status) << request.substr(0, 120);
    }
}

TEST(Server, ReadsRequestsHoweverTheyAreCutUp) {
    const RunningServer server({"--plain"});
    const std::string leave = R"({"protocol":1,"op":"leave"})";
    const std::string length = "Content-Length: " + std::to_string(leave.size()) + "\r\n";
    const std::string post = "POST /api/battery?x=1 HTTP/1.1\r\n";
    const std::string expired = R"({"error":"expired"})";
    Peer peer(server.port());
    const auto hear = [&](const std::string& what) {
        std::string all;
        while (all.find(what) == all.npos) {
            const std::string came = peer.read();
            if (came.empty()) return all;
            all += came;
        }
        return what;
    };
    peer.send(post + length + "Expect: 100-continue\r\n\r\n");
    EXPECT_EQ(hear("100 Continue\r\n\r\n"), "100 Continue\r\n\r\n");
    peer.send(leave);
    EXPECT_EQ(hear(expired), expired);
    for (const char letter : post + length + "\r\n" + leave) peer.send(std::string(1, letter));
    EXPECT_EQ(hear(expired), expired);
    peer.send(post + "Transfer-Encoding: chunked\r\n\r\n5\r\n" + leave.substr(0, 5) + "\r\n16\r\n" + leave.substr(5) +
              "\r\n0\r\n\r\n" + post + length + "Connection: close\r\n\r\n" + leave);
    const std::string both = peer.read_all();
    EXPECT_NE(both.find(expired), both.rfind(expired)) << "two answers, in order: " << both;
}
