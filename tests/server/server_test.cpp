/*
 * Starts the server program in temporary folders and talks to it as a player, a browser or a bare
 * connection would; a few tests use its classes directly. Servers started one after another on the
 * same folder show what is kept there, above all the authority that players trust. The trust store
 * stays set after a server has ended, so the tests that change it also set it back. With --plain
 * the requests are written out byte by byte, without encryption.
 */
#include <cstdlib>
#include <functional>
#include <thread>

#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "server/certificates.h"
#include "server/database.h"
#include "server/http_server.h"
#include "server/network.h"
#include "server/options.h"
#include "support/checkout.h"
#include "support/child_process.h"
#include "support/peer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace engine;
using test_support::ChildProcess;
using test_support::Peer;
using test_support::RunningServer;

TEST(Server, ServesUnderItsOwnAuthorityAndKeepsItOverARestart) {
    const TemporaryFolder folder;
    {
        RunningServer server({}, folder.path);
        set_trust_store(server.authority());
        // The path does not exist, so 404 is the good result here: the encrypted connection was
        // accepted and the server answered.
        EXPECT_EQ(server.post("/nowhere", "{}").status, 404);
        EXPECT_ANY_THROW(RunningServer({}, folder.path)) << "two processes in one folder";
        // The first server has to end before the next can start, since a folder takes one at a
        // time.
        EXPECT_EQ(server.end(), 0);
    }
    const RunningServer server({}, folder.path);
    // The trust store still holds what the first server gave, so this succeeds only if the second
    // one kept the authority.
    EXPECT_EQ(server.post("/nowhere", "{}").status, 404);
    // The counter-check: without that authority the same request fails, so it was the authority
    // that let the others through.
    set_trust_store("");
    EXPECT_NE(server.post("/nowhere", "{}").error, Error::ok) << "nobody else vouches for it";
}

TEST(Server, IsJoinedAlthoughItsMachineDidNotKnowTheTimeAtFirst) {
    const TemporaryFolder folder;
    const auto authority = [&] {
        std::string text;
        EXPECT_EQ(files::read_text(folder.path / "authority.pem", text), Error::ok);
        return text;
    };
    // A clock at one minute past the start of 1970, as on a machine without a battery for it. The
    // server must go on with this authority once the time is right.
    server::make_certificate(folder.path, {}, [] { return 60.0; });
    const std::string first = authority();
    {
        const RunningServer server({}, folder.path);
        set_trust_store(server.authority());
        EXPECT_EQ(server.post("/nowhere", "{}").status, 404);
        EXPECT_EQ(authority(), first);
    }
    // 4e9 seconds is in the year 2096, when the first authority seems to have run out and another
    // one is made.
    server::make_certificate(folder.path, {}, [] { return 4e9; });
    EXPECT_NE(authority(), first) << "it had expired";
    // These friends know only the first authority. With the clock right again they must still get
    // in, so it may not be lost when the other takes its place.
    const auto friends = folder.path / "friends.pem";
    files::write_whole(friends, first);
    set_trust_store(friends);
    EXPECT_EQ(RunningServer({}, folder.path).post("/nowhere", "{}").status, 404) << "it had not: the clock was wrong";
    set_trust_store("");
}

// Not every system lets a test make a network of its own.
TEST(Server, IsFoundWhereACableIsTheWholeNetwork) {
    const TemporaryFolder folder;
    // unshare gives the child an empty network of its own, in which it may act as root. The bridge
    // gets the one address there is, with no route to anywhere else. The shell takes the program
    // as $0 and the folder as $1, and exec puts the server in its place, so that the child process
    // is the server itself.
    ChildProcess server({"/usr/bin/unshare", "--map-root-user", "--net", "/bin/sh", "-c",
                         "ip link add cable type bridge && ip address add 192.168.7.5/24 dev cable &&"
                         " ip link set cable up && echo cable && exec \"$0\" --port=0 --lobby-port=0 --data=\"$1\"",
                         checkout::server_program(), folder.path});
    // The word is printed only if each step before it worked. Anything else means that this system
    // does not allow it, which is no failure of the server.
    if (server.read_line() != "cable") GTEST_SKIP();
    EXPECT_TRUE(server.read_line().starts_with("ready"));
    for (const char* name : {"game_server.cfg", "club_endpoint.cfg"}) {
        SettingsFile file;
        file.load(folder.path / "join" / name);
        EXPECT_EQ(file.text("server", "host"), "192.168.7.5") << name;
    }
    // Asks openssl whether the certificate holds for that address under the authority that is
    // handed to players.
    const std::string vouch = "cd " + folder.path.string() + " && openssl verify -CAfile join/game_server.pem" +
                              " -verify_ip 192.168.7.5 certificate.pem >/dev/null";
    EXPECT_EQ(std::system(vouch.c_str()), 0);
}

TEST(Server, NamesWhatItCannotUse) {
    const TemporaryFolder folder;
    // Gives the message of what was thrown, or "none", so that each check can look in it for the
    // port or the file at fault.
    const auto problem = [](const std::function<void()>& tries) -> std::string {
        try {
            tries();
        } catch (const std::exception& error) {
            return error.what();
        }
        return "none";
    };
    // Holds its port until the end of the test, so that listening on it a second time must fail.
    const RunningServer other({"--plain"});
    server::Network network({});
    server::HttpServer http(network);
    const std::string port = std::to_string(other.port());
    EXPECT_NE(problem([&] { http.listen(other.port()); }).find(port), std::string::npos);
    files::write_whole(folder.path / "clubs.db", repeated("rubbish", 1000));
    EXPECT_NE(problem([&] { server::Database(folder.path / "clubs.db", {}); }).find("clubs.db"), std::string::npos);
}

TEST(Server, AFullDiskIsNoFurtherTrouble) {
    const TemporaryFolder folder;
    server::Database data(folder.path / "data.db", {"CREATE TABLE note (text TEXT)"});
    const auto write_all = [&] {
        // An error leaves both transactions without a commit, one inside the other. SQLite may
        // already have rolled everything back when it ran out of room, and the ends of these two
        // must cope with that.
        server::Transaction all(data);
        server::Transaction one(data);
        for (int i = 0; i < 100; ++i) data.run("INSERT INTO note VALUES (?)", {std::string(10'000, 'a')});
        one.commit();
        all.commit();
    };
    // Twenty pages stand for the full disk, as the rows need about 100 x 10,000 bytes, a million.
    data.rows("PRAGMA max_page_count = 20");
    const LogCapture log;
    EXPECT_THROW(write_all(), server::DatabaseError);
    EXPECT_EQ(log.lines, std::vector<std::string>()) << "who asked says what it was";
    data.rows("PRAGMA max_page_count = 1000000");
    write_all();
    // Exactly 100: nothing is left of the failed attempt, and the same connection can write again.
    EXPECT_EQ(data.rows("SELECT count(*) FROM note").front().whole(0), 100);
}

// 127.0.0.2 stands for a router's address: it leads here, and the machine does not know it as its own.
TEST(Server, IsJoinedByTheAddressThatItsOwnerNames) {
    const TemporaryFolder folder;
    const auto host_in = [](const RunningServer& server, const char* name) {
        SettingsFile file;
        file.load(server.data() / "join" / name);
        return file.text("server", "host");
    };
    // Connects as a player would, to the host in the join file and trusting only the given
    // certificate. Any answer but 404, a failed connection included, counts as not joined.
    const auto joins = [&](const RunningServer& server, const std::filesystem::path& trusted) {
        set_trust_store(trusted);
        HttpConnection connection;
        connection.start({.url = "https://" + host_in(server, "game_server.cfg") + ":" +
                                 std::to_string(server.port()) + "/nowhere"});
        std::optional<HttpReply> reply;
        while (!(reply = connection.poll())) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        set_trust_store("");
        return reply->status == 404;
    };
    {
        // The first address goes into the join files, and the certificate covers both.
        const RunningServer server({"--address=127.0.0.2", "--address=play.example.com"}, folder.path);
        EXPECT_EQ(host_in(server, "game_server.cfg"), "127.0.0.2");
        EXPECT_EQ(host_in(server, "club_endpoint.cfg"), "127.0.0.2");
        EXPECT_TRUE(joins(server, server.data() / "join" / "game_server.pem"));
        EXPECT_TRUE(server::certifies(folder.path / "certificate.pem", "play.example.com"));
    }
    const std::string own = (folder.path / "own").string();
    const std::string make = "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=server"
                             " -addext subjectAltName=IP:127.0.0.2 -keyout " + own + ".key -out " + own + ".pem";
    ASSERT_EQ(std::system((make + " >/dev/null 2>&1").c_str()), 0);
    const std::vector<std::string> certified = {"--certificate=" + own + ".pem", "--key=" + own + ".key"};
    // No address is given here. The connection can hold only if the join file names the one that
    // the owner's certificate covers.
    EXPECT_TRUE(joins(RunningServer(certified, folder.path), own + ".pem"));
    // The named address is not in the certificate, so the server must refuse to start.
    EXPECT_ANY_THROW(RunningServer({certified[0], certified[1], "--address=127.0.0.3"}, folder.path))
        << "nobody could join";
}

TEST(Server, TakesOnlyNamesAndAddressesAsItsOwn) {
    const auto takes = [](const std::string& address) {
        const std::string option = "--address=" + address;
        // Passes the option as the command line would, the program's name first. Only a
        // runtime_error counts as a refusal; another exception would fail the test.
        const char* const arguments[] = {"server", "--data=x", option.c_str()};
        try {
            return server::read_options(3, arguments).addresses == std::vector{address};
        } catch (const std::runtime_error&) {
            return false;
        }
    };
    for (const char* address : {"play.example.com", "xn--9t4b11yi5a.com", "server", "203.0.113.7", "2001:db8::7"})
        EXPECT_TRUE(takes(address)) << address;
    // Among these, the comma would begin a second entry in OpenSSL's list of names, and the last
    // three are no single machine's address.
    for (const char* address : {"https://play.example.com", "play.example.com:42443", "203.0.113.300", "203.0.113",
                                "*.example.com", "a.com,DNS:b.com", "a..com", "[2001:db8::7]", "a b", "-a.com", "0.0.0.0",
                                "::", "255.255.255.255"}) {
        EXPECT_FALSE(takes(address)) << address;
    }
}

TEST(Server, RefusesWhatIsNoSoundRequest) {
    const RunningServer server({"--plain"});
    const std::string post = "POST /api/battery HTTP/1.1\r\nConnection: close\r\n";
    const auto with_body = [&](const std::string& body) {
        return post + "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
    };
    // Sound JSON is refused as well if it nests too deep: 32 lists within an object make 33
    // levels. Bodies of 256 KiB and one byte are too large whether they come whole or in chunks of
    // one byte, and /api/club already stops at less than 40,000. Endless chunk extensions and
    // trailers count as headers, hence 431. The chunk of FFFFFFFF bytes and the header of 17,000
    // letters never end, so the server must answer without waiting for the rest.
    for (const auto& [request, status] : std::initializer_list<std::pair<std::string, std::string>>{
             {with_body("[1]"), "400"},
             {with_body("{\"op\":"), "400"},
             {with_body("{\"a\":" + std::string(32, '[') + std::string(32, ']') + "}"), "400"},
             {with_body(std::string(256 * 1024 + 1, ' ')), "413"},
             {"POST /api/club HTTP/1.1\r\nConnection: close\r\nContent-Length: 40000\r\n\r\n" + std::string(40000, '['),
              "413"},
             {post + "Transfer-Encoding: chunked\r\n\r\n" + "FFFFFFFF\r\n", "413"},
             {post + "Transfer-Encoding: chunked\r\n\r\n" + "1;" + std::string(500'000, 'a'), "431"},
             {post + "Transfer-Encoding: chunked\r\n\r\n" + "0\r\n" + repeated("a: b\r\n", 100'000), "431"},
             {post + "Transfer-Encoding: chunked\r\n\r\n" + repeated("1\r\n \r\n", 256 * 1024 + 1), "413"},
             {post + "Content-Length: -1\r\n\r\n", "400"},
             {"PUT /api/battery HTTP/1.1\r\nConnection: close\r\n\r\n", "405"},
             {"rubbish\r\n\r\n", "400"},
             {"GET / HTTP/1.1\r\nA: " + std::string(17000, 'a'), "431"}}) {
        Peer peer(server.port());
        peer.send(request);
        // Twelve characters are "HTTP/1.1 " and the three digits of the status.
        EXPECT_EQ(peer.read_all().substr(0, 12), "HTTP/1.1 " + status) << request.substr(0, 120);
    }
}

TEST(Server, ReadsRequestsHoweverTheyAreCutUp) {
    const RunningServer server({"--plain"});
    const std::string leave = R"({"protocol":1,"op":"leave"})";
    const std::string length = "Content-Length: " + std::to_string(leave.size()) + "\r\n";
    const std::string post = "POST /api/battery?x=1 HTTP/1.1\r\n";
    const std::string expired = R"({"error":"expired"})";
    // The whole test runs over this one connection, so each answer must leave it fit for the next
    // request.
    Peer peer(server.port());
    // Reads on until the words have come and returns them, or all that came if the connection
    // closes first. What follows them in the same read is dropped, so nothing may be under way
    // behind them.
    const auto hear = [&](const std::string& what) {
        std::string all;
        while (all.find(what) == all.npos) {
            const std::string came = peer.read();
            if (came.empty()) return all;
            all += came;
        }
        return what;
    };
    // The body is held back until the server asks for it with 100 Continue.
    peer.send(post + length + "Expect: 100-continue\r\n\r\n");
    EXPECT_EQ(hear("100 Continue\r\n\r\n"), "100 Continue\r\n\r\n");
    peer.send(leave);
    EXPECT_EQ(hear(expired), expired);
    for (const char letter : post + length + "\r\n" + leave) peer.send(std::string(1, letter));
    EXPECT_EQ(hear(expired), expired);
    peer.send(post + "Transfer-Encoding: chunked\r\n\r\n");
    // An empty chunked body with a trailer, letter by letter. After each the server must still
    // find time for another connection.
    for (const char letter : std::string("0\r\nA: b\r\n\r\n")) {
        EXPECT_EQ(server.post("/nowhere", "{}").status, 404) << "it has the others meanwhile";
        peer.send(std::string(1, letter));
    }
    EXPECT_EQ(hear("}"), "}") << "nothing was said, and that is answered";
    // The body of 27 bytes comes in chunks of 5 and hexadecimal 16, which is 22. A second request
    // follows in the same send, and its "Connection: close" lets read_all() come to an end.
    peer.send(post + "Transfer-Encoding: chunked\r\n\r\n5\r\n" + leave.substr(0, 5) + "\r\n16\r\n" + leave.substr(5) +
              "\r\n0\r\n\r\n" + post + length + "Connection: close\r\n\r\n" + leave);
    const std::string both = peer.read_all();
    EXPECT_NE(both.find(expired), both.rfind(expired)) << "two answers, in order: " << both;
}

TEST(Server, KnowsAHouseholdWhoeverOfItAsks) {
    const RunningServer server({"--plain"});
    const auto make_rooms = [&](const std::string& from, int count) {
        Peer peer(server.port());
        int made = 0;
        for (int i = 0; i < count; ++i) {
            const std::string body = R"({"protocol":1,"op":"create"})";
            // A prefix that ends in a colon gets a new last number for each room, from ::1 to ::69
            // for 105 of them.
            const std::string address = from + (from.ends_with(':') ? engine::format("%x", i + 1) : "");
            peer.send("POST /api/battery HTTP/1.1\r\nX-Forwarded-For: " + address + "\r\nContent-Length: " +
                      std::to_string(body.size()) + "\r\n\r\n" + body);
            // Reads each reply to its closing brace, so the next one on this connection starts
            // clean.
            std::string reply;
            while (reply.find('}') == reply.npos) reply += peer.read();
            made += reply.starts_with("HTTP/1.1 200");
        }
        return made;
    };
    EXPECT_EQ(make_rooms("2001:db8:1:2::", 105), 100) << "he has more addresses than there are rooms";
    // Another address in the same network, written out in full, finds the limit of 100 already
    // used up.
    EXPECT_EQ(make_rooms("2001:db8:1:2:3:4:5:6", 1), 0);
    int neighbours = 0;
    // Twelve further networks ask for 1200 rooms and get 900. With the first 100 that makes 1000
    // for all that share their first three groups; the next check differs in the third and is
    // free.
    for (int i = 0; i < 12; ++i) neighbours += make_rooms("2001:db8:1:" + engine::format("%x", 3 + i) + "::", 100);
    EXPECT_EQ(neighbours, 900) << "a line may come with many networks";
    EXPECT_EQ(make_rooms("2001:db8:2:2::", 1), 1);
    // An IPv4 address written as IPv6 counts with its plain form: 99 rooms here leave one of the
    // two asked for next.
    EXPECT_EQ(make_rooms("::ffff:203.0.113.7", 99), 99);
    EXPECT_EQ(make_rooms("203.0.113.7", 2), 1);
    EXPECT_EQ(make_rooms("203.0.113.8", 1), 1);
    EXPECT_EQ(make_rooms("rubbish", 101), 101) << "as from this machine";
}

// Any site that is open in a player's browser can send requests to a server on his machine.
TEST(Server, RefusesThePagesOfOtherSites) {
    const RunningServer server({"--plain"});
    // The origin must match the Host header to the port, so 8081 is refused where 8080 is let in.
    // Browsers send "null" for pages without an origin of their own.
    for (const auto& [origin, status] : std::initializer_list<std::pair<std::string, std::string>>{
             {"http://127.0.0.1:8080", "200"}, {"http://elsewhere.example", "403"}, {"http://127.0.0.1:8081", "403"},
             {"null", "403"}}) {
        Peer peer(server.port());
        peer.send("POST /api/battery HTTP/1.1\r\nHost: 127.0.0.1:8080\r\nConnection: close\r\nOrigin: " + origin +
                  "\r\nContent-Length: 28\r\n\r\n{\"protocol\":1,\"op\":\"create\"}");
        EXPECT_EQ(peer.read_all().substr(0, 12), "HTTP/1.1 " + status) << origin;
    }
}
