/*
 * Runs ClubClient against servers on this machine and checks which failure codes it reports, what
 * it sends in its hello and what it keeps on disk. In the ScriptedLobby tests a test server
 * answers each connection with lines the test chose: a test sets says, calls meet(), then reads
 * codes, hello and the state of the client. The last test starts RunningServers instead and
 * carries their join files to a player, so endpoint, certificate and saved identity work together.
 * The client moves on only while frames of its Tree are run, so each wait is a loop of frames.
 */
#include "scripts/network/club_client.h"

#include <atomic>
#include <thread>

#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "engine/scene/tree.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"
#include "support/test_server.h"

using namespace engine;

namespace {

const std::string WELCOME = R"({"type":"welcome","protocol":1,"player_id":"7","token":"t1","club":{}})";

// A lobby that says the given lines after the hello, and keeps what it is told.
struct ScriptedLobby : testing::Test {
    TemporaryFolder folder;
    std::vector<std::string> says = {WELCOME};
    std::string hello;
    std::atomic<int> greeted = 0;
    // The handler reads says and writes hello and greeted. These are declared before the server,
    // so they are made before it and destroyed after it.
    test_support::TestServer server{[this](test_support::Connection& connection) {
        hello = connection.read();
        // Counted after hello is stored: a test that has seen the new count can read the hello
        // that belongs to it.
        ++greeted;
        for (const std::string& line : says) connection.write(line + "\n");
        // Holds the connection until a read comes back empty, so that the client is not cut off
        // right after the last scripted line.
        while (!connection.read().empty()) {}
    }};
    Tree tree;
    std::vector<std::string> codes;
    ClubClient& client = tree.root().make<ClubClient>("Client");

    ScriptedLobby() {
        client.request_failed.connect([this](const std::string& code) { codes.push_back(code); });
    }
    // Gives up after 5000 frames and then returns false. The sleep gives the server real time to
    // answer, while the client is told only dt per frame, so by default its own timers move on by
    // five seconds at most.
    template <class Done> bool frames_until(Done done, double dt = 0.001) {
        for (int i = 0; i < 5000 && !done(); ++i) {
            tree.frame(dt);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return done();
    }
    void meet() {
        codes.clear();
        // Taken before connecting, so that a hello from an earlier meeting does not end the wait.
        const int before = greeted;
        // The last argument asks for a connection without TLS, which the client grants only to
        // hosts within the own network, such as this one.
        ASSERT_TRUE(client.connect_to_server("127.0.0.1", server.port(), "한결", false));
        ASSERT_TRUE(frames_until([&] { return greeted > before && (client.authenticated || !codes.empty()); }));
        // The wait above can end at the welcome while later lines are still on their way. These
        // frames take them in, so that an error sent after the welcome is in codes before a test
        // compares.
        for (int i = 0; i < 30; ++i) tree.frame(0.001), usleep(1000);
    }
};

}  // namespace

TEST_F(ScriptedLobby, EndsWithWhatIsWrongWithTheServer) {
    // The wrapping adds 9 characters before and 2 after, so the line comes to MAX_LINE - 10 + 11 =
    // MAX_LINE + 1, one too many. With substr(1) it is exactly MAX_LINE and passes; its unknown
    // type is then ignored without a code.
    const std::string longest(ClubClient::MAX_LINE - 10, 'x');
    const std::vector<std::pair<std::vector<std::string>, std::vector<std::string>>> cases = {
        {{WELCOME, R"({"type":"error"})"}, {"unknown_error"}},
        {{WELCOME, R"({"type":"error","code":"already_connected"})"}, {"already_connected"}},
        {{WELCOME, WELCOME}, {"protocol_mismatch"}},
        {{replaced(WELCOME, "\"protocol\":1", "\"protocol\":2")}, {"protocol_mismatch"}},
        {{replaced(WELCOME, "t1", "")}, {"invalid_packet"}},
        {{WELCOME, "[]"}, {"invalid_packet"}},
        {{WELCOME, R"({"type":")" + longest + "\"}"}, {"invalid_packet"}},
        {{WELCOME, R"({"type":")" + longest.substr(1) + "\"}"}, {}},
    };
    for (const auto& [lines, expected] : cases) {
        says = lines;
        meet();
        EXPECT_EQ(codes, expected) << lines.back().substr(0, 60);
        // An error without a code is reported but leaves the client signed in; the other failures
        // here end that. The check for empty comes first because expected[0] needs an element.
        EXPECT_EQ(client.authenticated, expected.empty() || expected[0] == "unknown_error");
    }
}

TEST_F(ScriptedLobby, IsKnownAgainByItsServerAlone) {
    // The file already holds a foreign key in the section where tokens are kept. Saving a token
    // must leave it there.
    files::write_whole(client.credential_path, std::string_view("[identity]\nother=\"kept\"\n"));
    meet();
    EXPECT_NE(hello.find(R"("token":"")"), hello.npos);
    meet();
    EXPECT_NE(hello.find(R"("token":"t1")"), hello.npos);
    SettingsFile file;
    file.load(client.credential_path);
    EXPECT_EQ(file.text("identity", "other"), "kept");

    // A refused token must be dropped; otherwise each later hello would repeat it and the player
    // could never enter again.
    says = {R"({"type":"error","code":"invalid_token"})"};
    meet();
    EXPECT_EQ(codes, std::vector<std::string>{"invalid_token"});
    says = {WELCOME};
    meet();
    EXPECT_NE(hello.find(R"("token":"")"), hello.npos) << "he can come in anew";
    EXPECT_TRUE(client.authenticated);
}

// The server forgets a token once the next one is used.
TEST_F(ScriptedLobby, AGameThatKeepsNothingUsesUpNoToken) {
    meet();
    // From here on nothing can be saved. The second welcome offers t2, yet the third hello must
    // still carry t1: had t2 been used, the server would forget t1, the only token left on disk.
    files::forgo_user_root(Error::busy);
    says = {replaced(WELCOME, "t1", "t2")};
    meet();
    meet();
    EXPECT_NE(hello.find(R"("token":"t1")"), hello.npos) << hello;
}

TEST_F(ScriptedLobby, HangsUpOnSilenceAndOnTooLongACommand) {
    meet();
    // The text alone fills MAX_LINE, so the whole command is longer. It gets no request id.
    EXPECT_EQ(client.send_command("chat", {{"text", std::string(ClubClient::MAX_LINE, 'x')}}), "");
    EXPECT_EQ(codes, std::vector<std::string>{"send_backlog"});
    meet();
    EXPECT_EQ(client.send_command("ready"), "2") << "requests are counted on";
    // Time is what frame() is told, so up to 70 seconds of silence pass here without waiting for
    // them.
    for (int second = 0; second < 70 && codes.empty(); ++second) tree.frame(1);
    EXPECT_EQ(codes, std::vector<std::string>{"connect_timeout"});
}

TEST_F(ScriptedLobby, SendsSecretsInTheClearOnlyWithinTheOwnNetwork) {
    for (const auto& [host, own] : std::initializer_list<std::pair<const char*, bool>>{
             {"localhost", true}, {"127.0.0.1", true}, {"192.168.0.5", true}, {"10.1.2.3", true}, {"172.16.0.1", true},
             {"172.32.0.1", false}, {"010.1.2.3", false}, {"10.1.2", false}, {"10.1.2.3.4", false}, {"10.1.2.x", false},
             {"192.168.0.256", false}, {"club.example", false}}) {
        EXPECT_EQ(ClubClient::is_private(host), own) << host;
    }
    EXPECT_FALSE(client.connect_to_server("club.example", 42600, "", false));
    EXPECT_FALSE(client.connect_to_server("  ", 42600, ""));
    // 65536 is one above the highest port.
    EXPECT_FALSE(client.connect_to_server("club.example", 65536, ""));
    EXPECT_EQ(codes, (std::vector<std::string>{"tls_required", "invalid_endpoint", "invalid_endpoint"}));
}

// As a player joins: with the files that the server hands out.
TEST(ClubClient, KnowsItsServerWhereverItStandsAndTellsNoOther) {
    using test_support::RunningServer;
    // join() copies into player.path while meet() reads through user_path(), so both must mean the
    // same folder; player is made last for that.
    const TemporaryFolder home_data, other_data, player;
    const auto file = files::user_path("club_endpoint.cfg");
    std::vector<std::string> codes;
    const auto join = [&](const RunningServer& server) {
        using enum std::filesystem::copy_options;
        // Overwriting also undoes what change() did to the endpoint file.
        std::filesystem::copy(server.data() / "join", player.path, recursive | overwrite_existing);
    };
    const auto change = [&](const char* key, const Json& value) {
        SettingsFile endpoint;
        endpoint.load(file);
        if (value.is_null()) endpoint.erase("server", key);
        else endpoint.set("server", key, value);
        endpoint.save(file);
    };
    const auto meet = [&](int port = 0) {
        codes.clear();
        // Each meeting has a new client, so whatever it knows of earlier ones must come from the
        // player's files.
        Tree tree;
        ClubClient& client = tree.root().make<ClubClient>("Client");
        client.request_failed.connect([&](const std::string& code) { codes.push_back(code); });
        SettingsFile endpoint;
        endpoint.load(file);
        // Port 0 means the one in the endpoint file; any other stands for an address typed by
        // hand.
        if (!port) port = int(endpoint.whole("server", "port", 0));
        client.connect_to_server(endpoint.text("server", "host"), port, "한결");
        for (int i = 0; i < 5000 && !client.authenticated && codes.empty(); ++i) tree.frame(0.001), usleep(1000);
        return client.player_id;
    };
    auto home = std::make_unique<RunningServer>(std::vector<std::string>(), home_data.path);
    join(*home);
    change("id", nullptr);  // as older servers wrote it
    const std::string first = meet();
    EXPECT_NE(first, "");
    // The file names the server's id again. The identity saved without it must still be found.
    join(*home);
    EXPECT_EQ(meet(), first);
    // The old server must be gone before the new one opens the same data; an assignment alone
    // would start the new one first.
    home.reset();
    home = std::make_unique<RunningServer>(std::vector<std::string>(), home_data.path);  // at another port
    change("port", 1);  // he types the new address, and his files tell the old one
    EXPECT_EQ(meet(home->lobby_port()), first);
    join(*home);
    EXPECT_EQ(meet(), first);
    SettingsFile known;
    known.load(files::user_path("club_credentials.cfg"));
    // Four meetings, two ports and a missing id have still left a single identity.
    EXPECT_EQ(known.keys("identity").size(), 1u);

    // Read before join(other) replaces the file, to keep the id of the first server.
    SettingsFile invitation;
    invitation.load(file);
    const RunningServer other({}, other_data.path);
    join(other);
    change("id", invitation.text("server", "id"));  // it claims to be the first
    // Had the client sent the first server's token, this one would have refused it with a code. No
    // code shows that the id alone does not release a token.
    meet();
    EXPECT_EQ(codes, std::vector<std::string>()) << "it was told a token that it cannot know";
    // Now the player expects the first server's certificate while the address leads to the other
    // one, so the TLS handshake must fail.
    std::filesystem::copy_file(home_data.path / "join/game_server.pem", player.path / "game_server.pem",
                               std::filesystem::copy_options::overwrite_existing);
    meet();
    EXPECT_EQ(codes, std::vector<std::string>{"tls_failed"});
    join(*home);
    EXPECT_EQ(meet(), first);
    set_trust_store("");
}
