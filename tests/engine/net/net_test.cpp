/*
 * Runs HttpConnection and NetStream against a server in the same process, with and without TLS.
 * Both are driven by polling: a test starts a request or a connection, and wait or settle polls
 * until there is an outcome. A server that is given a path uses TLS and leaves its authority
 * there; clients accept it once set_trust_store names that file. The trust store belongs to the
 * whole process, so the fixture empties it after each test.
 */
#include <atomic>
#include <chrono>
#include <filesystem>

#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/net/http.h"
#include "engine/net/stream.h"
#include "support/test_server.h"

using namespace engine;
using test_support::Connection;
using test_support::TestServer;

namespace {

struct Net : testing::Test {
    // The process number keeps test programs that run side by side from sharing one file.
    std::string trust =
        (std::filesystem::temp_directory_path() / ("trust" + std::to_string(getpid()) + ".pem")).string();
    void TearDown() override {
        set_trust_store("");
        std::filesystem::remove(trust);
    }
    // Polls for about eight seconds. Without a reply it records a failure and returns an empty
    // one, so the test goes on to its end.
    static HttpReply wait(HttpConnection& connection) {
        for (int i = 0; i < 4000; ++i) {
            if (auto reply = connection.poll()) return *reply;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        ADD_FAILURE() << "no reply";
        return {};
    }
    // Returns as soon as the stream is no longer connecting, whether it is open or failed; after
    // about eight seconds it may still be connecting.
    static NetStream::Status settle(NetStream& stream) {
        for (int i = 0; i < 4000 && stream.poll() == NetStream::Status::connecting; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return stream.status();
    }
};

// Answers until the client hangs up, which read_http tells by an empty request. The body begins
// four bytes after the start of the blank line, and the added mark tells a reply from a mere copy.
void echo(Connection& connection) {
    for (std::string request; !(request = connection.read_http()).empty();) {
        connection.reply_http(request.starts_with("GET /missing") ? 404 : 200,
                              request.substr(request.find("\r\n\r\n") + 4) + "!");
    }
}

}  // namespace

TEST_F(Net, RequestsUnderTlsShareOneConnectionAndAnyStatusIsAReply) {
    TestServer server(echo, trust);
    set_trust_store(trust);
    HttpConnection connection;
    HttpRequest request{.url = server.url("/club"), .method = "POST", .body = "{\"a\":1}"};
    ASSERT_EQ(connection.start(request), Error::ok);
    // A connection carries one request at a time and refuses a second instead of queueing it.
    EXPECT_EQ(connection.start(request), Error::busy);
    HttpReply reply = wait(connection);
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply.text(), "{\"a\":1}!");
    request = {.url = server.url("/missing")};
    connection.start(request);
    reply = wait(connection);
    EXPECT_EQ(reply.error, Error::ok);
    EXPECT_EQ(reply.status, 404);
    // The second request went over the connection of the first, so there was one TLS handshake.
    EXPECT_EQ(server.connections(), 1);
}

TEST_F(Net, WhatMustNotHappenTwiceIsSentOnceOnly) {
    for (const bool repeatable : {true, false}) {
        std::atomic<int> seen = 0;
        TestServer server([&](Connection& c) {  // hangs up on each connection's second request
            // A repeatable request is seen three times: answered, dropped, then answered on a new
            // connection. One that is not is seen twice and ends as unavailable, since the client
            // cannot know whether it took effect.
            for (int i = 0; i < 2 && !c.read_http().empty(); ++i) {
                ++seen;
                if (i == 0) c.reply_http(200, "done");
            }
        });
        HttpConnection connection;
        const HttpRequest request{.url = server.url(), .method = "POST", .body = "buy", .repeatable = repeatable};
        connection.start(request);
        EXPECT_EQ(wait(connection).text(), "done");
        connection.start(request);
        EXPECT_EQ(wait(connection).error, repeatable ? Error::ok : Error::unavailable);
        EXPECT_EQ(seen, repeatable ? 3 : 2);
    }
}

TEST_F(Net, AnAuthorityNobodyTrustsIsRefused) {
    TestServer server(echo, trust);
    HttpConnection connection;
    // The trust store is still empty, so the server's authority is unknown to the client.
    connection.start({.url = server.url()});
    EXPECT_EQ(wait(connection).error, Error::unavailable);
    NetStream stream;
    stream.connect("127.0.0.1", server.port(), true);
    EXPECT_EQ(settle(stream), NetStream::Status::failed);
    EXPECT_FALSE(stream.problem().empty());
}

TEST_F(Net, TheLimitOfABodyIsExact) {
    TestServer server([](Connection& c) {
        while (!c.read_http().empty()) c.reply_http(200, std::string(1000, 'x'));
    });
    // The body has 1000 bytes: a limit of 1000 lets it pass and 999 does not.
    for (const auto& [limit, expected] : {std::pair{1000, Error::ok}, std::pair{999, Error::too_large}}) {
        HttpConnection connection;
        connection.start({.url = server.url(), .body_limit = limit});
        EXPECT_EQ(wait(connection).error, expected) << limit;
    }
}

TEST_F(Net, AReplyThatStopsHalfWayTimesOutWithWhatHadCome) {
    TestServer server([](Connection& c) {
        c.read_http();
        // Promises ten bytes and sends four. The connection stays open, so the client can end only
        // by its time limit of 0.3 seconds.
        c.write("HTTP/1.1 200 X\r\nContent-Length: 10\r\n\r\nhalf");
        c.read();  // until the client gives up
    });
    HttpConnection connection;
    connection.start({.url = server.url(), .timeout = 0.3});
    const HttpReply reply = wait(connection);
    EXPECT_EQ(reply.error, Error::timed_out);
    EXPECT_EQ(reply.text(), "half");
}

TEST_F(Net, ABodyGoesStraightToItsFile) {
    const std::string long_body(3 << 20, 'z');
    TestServer server([&](Connection& c) {
        c.read_http();
        c.reply_http(200, long_body);
    });
    const auto file = std::filesystem::temp_directory_path() / ("body" + std::to_string(getpid()));
    HttpConnection connection;
    // Four MiB leave room for the body of three. Its bytes are counted by received() although they
    // go to the file.
    connection.start({.url = server.url(), .body_limit = 4 << 20, .to_file = file});
    EXPECT_EQ(wait(connection).error, Error::ok);
    EXPECT_EQ(connection.received(), int64_t(long_body.size()));
    EXPECT_EQ(files::size(file), int64_t(long_body.size()));
    std::filesystem::remove(file);
}

TEST_F(Net, AStreamCarriesLinesBothWaysAndNoticesTheEnd) {
    for (const bool tls : {false, true}) {
        TestServer server(
            [](Connection& c) {
                const std::string line = c.read();
                // The server is done after this line and closes the connection, which is the end
                // the client has to notice.
                c.write("you said " + line);
            },
            tls ? trust : "");
        set_trust_store(tls ? trust : "");
        NetStream stream;
        ASSERT_EQ(stream.connect("127.0.0.1", server.port(), tls), Error::ok);
        ASSERT_EQ(settle(stream), NetStream::Status::open) << stream.problem();
        EXPECT_TRUE(stream.write("hello\n"));
        std::string heard;
        // Bytes are gathered only while poll still says open, so the end must not be told before
        // the last of them can be read.
        for (int i = 0; i < 2000 && stream.poll() == NetStream::Status::open; ++i) {
            const Bytes data = stream.read();
            heard.append(data.begin(), data.end());
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_EQ(heard, "you said hello\n");
        EXPECT_EQ(stream.status(), NetStream::Status::closed);
    }
}

TEST_F(Net, NobodyPassesForAnotherWhoeverVouchesForHim) {
    const std::string other_trust = trust + ".other";
    // Serves to have a second authority's file, one that did not vouch for the servers below.
    const TestServer other(echo, other_trust);
    struct Case {
        const char *names, *host;
        bool sound;
    };
    for (const auto& [names, host, sound] :
         {Case{"DNS:localhost", "localhost", true}, Case{"DNS:elsewhere.example", "localhost", false},
          Case{"DNS:localhost", "127.0.0.1", false}, Case{"IP:127.0.0.1", "localhost", false},
          Case{"IP:10.0.0.1", "127.0.0.1", false}}) {
        TestServer server(echo, trust, names);
        // When alone is true the store knows the wrong authority and the request names the right
        // one. HTTP must then succeed by the named authority, while the stream, which is given
        // none, must fail.
        for (const bool alone : {false, true}) {
            set_trust_store(alone ? other_trust : trust);
            const std::string authority = alone ? trust : "";
            HttpConnection connection;
            connection.start({.url = std::string("https://") + host + ":" + std::to_string(server.port()) + "/",
                              .authority = authority});
            EXPECT_EQ(wait(connection).error == Error::ok, sound) << names << " as " << host;
            NetStream stream;
            stream.connect(host, server.port(), true);
            EXPECT_EQ(settle(stream) == NetStream::Status::open, sound && !alone) << names << " as " << host;
            // Tells which authority stands behind an open stream; for one that failed it is false.
            EXPECT_EQ(stream.vouched_by(trust), sound && !alone);
            EXPECT_FALSE(stream.vouched_by(other_trust));
        }
        // The reverse: the store would accept the server, but the request names another authority.
        // That one counts instead of the store, not in addition to it.
        set_trust_store(trust);
        HttpConnection connection;
        connection.start({.url = std::string("https://") + host + ":" + std::to_string(server.port()) + "/",
                          .authority = other_trust});
        EXPECT_NE(wait(connection).error, Error::ok) << "another authority was named";
    }
    std::filesystem::remove(other_trust);
}
