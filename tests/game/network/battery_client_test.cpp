/*
 * Checks the client through which two players share a room, and the choice of the server address.
 * The client is driven by the frames of a tree while the server answers on its own time, so the
 * tests step frames until a condition holds and never count on a reply being there at once. One
 * test uses a running server with two devices; the ScriptedRelay tests queue their answers first,
 * then let the client ask and wait with hear until a reply has been judged. Requests and answers
 * are shared with the relay's handler and guarded by a mutex, while an atomic flag can hold a
 * reply back.
 */
#include "scripts/network/battery_client.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <thread>

#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "engine/scene/tree.h"
#include "scripts/network/game_server.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"
#include "support/test_server.h"

using namespace engine;

namespace {

// One device: its client with all that it heard.
struct Device {
    // The handlers keep a pointer to this Device, so it has to stay where it was built for as long
    // as the client may emit.
    explicit Device(Tree& tree, const std::string& endpoint) : client(tree.root().make<BatteryClient>("Client")) {
        client.endpoint = endpoint;
        client.changed.connect([this] { ++changes; });
        client.received.connect([this](Json data) { records.push_back(std::move(data)); });
        client.failed.connect([this](std::string text) { failures.push_back(std::move(text)); });
    }
    BatteryClient& client;
    int changes = 0;
    std::vector<Json> records;
    std::vector<std::string> failures;
};

// Each frame adds dt to the client's time but sleeps a millisecond of real time, so the two clocks
// are independent. It gives up after 10000 frames, at least ten real seconds, and asks done once
// more so that the last frame counts too.
template <class Done> bool frames_until(Tree& tree, double dt, Done done) {
    for (int i = 0; i < 10000 && !done(); ++i) {
        tree.frame(dt);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return done();
}

// Answers as the test says, and keeps what was asked.
struct ScriptedRelay : testing::Test {
    Tree tree;
    std::mutex mutex;
    // Used up in order, one for each request. When none is left, the relay answers 200 with an
    // empty object.
    std::deque<std::pair<int, std::string>> answers;
    std::vector<Json> asked;
    std::string head;
    // Read by the handler outside the lock, hence atomic.
    std::atomic<bool> held = false;
    test_support::TestServer server{[this](test_support::Connection& connection) {
        for (std::string request; !(request = connection.read_http()).empty();) {
            std::pair<int, std::string> answer{200, "{}"};
            {
                // The lock ends before the wait below, so a test can look at what was asked while
                // the reply is still held back.
                const std::lock_guard lock(mutex);
                head = request.substr(0, request.find("\r\n\r\n"));
                // The body begins 4 characters after the head, behind the two line ends that
                // separate them.
                asked.push_back(json::parse(request.substr(head.size() + 4)).value());
                if (!answers.empty()) answer = answers.front(), answers.pop_front();
            }
            // A hold ends by itself after 5000 rounds of a millisecond, so a forgotten one cannot
            // block the handler for ever.
            for (int i = 0; i < 5000 && held; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            connection.reply_http(answer.first, answer.second);
        }
    }};
    // Declared after the server because it needs its address; members are destroyed in reverse, so
    // the client also goes first.
    Device device{tree, server.url("/api/battery")};
    BatteryClient& client = device.client;

    static constexpr const char* ROOM = R"({"code":"ABCDEFGHJKLM","token":"t","role":"P"})";
    void answer(int status, const std::string& body) {
        const std::lock_guard lock(mutex);
        answers.emplace_back(status, body);
    }
    std::string last_asked() {
        const std::lock_guard lock(mutex);
        return asked.empty() ? "" : json::text(json::at(asked.back(), "op"));
    }
    // Until the next reply is judged.
    void hear(double dt = 0.05) {
        // The count is taken before any frame runs, so only a reply judged from now on ends the
        // wait, not an earlier one.
        const int before = device.changes;
        ASSERT_TRUE(frames_until(tree, dt, [&] { return device.changes > before; }));
    }
    void enter_room() {
        answer(200, ROOM);
        client.create_room("한빛");
        hear();
    }
};

}  // namespace

TEST(BatteryClient, TwoPlayersMeetOnTheRealServerAndMeetAgain) {
    test_support::RunningServer server({"--plain"});
    Tree tree;
    Device pitcher(tree, server.url("/api/battery")), catcher(tree, server.url("/api/battery"));
    // The same two clients meet twice. The number travels in the records, which are not cleared
    // between meetings, so one left over from the first room cannot pass for the second.
    for (const int meeting : {1, 2}) {
        pitcher.client.outgoing = {{"stadium_id", "dome"}, {"meeting", meeting}};
        catcher.client.outgoing = {{"ready", true}, {"meeting", meeting}};
        pitcher.client.create_room("투수");
        ASSERT_TRUE(frames_until(tree, 0.01, [&] { return !pitcher.client.token.empty(); }));
        EXPECT_FALSE(pitcher.client.online());
        // The code is entered in small letters, in its display form and with spaces around it;
        // join_room has to bring it back to what the server knows.
        catcher.client.join_room(" " + lower_ascii(pitcher.client.display_code()) + " ", "포수");
        const auto heard = [&](const Device& device) {
            return device.client.online() && !device.records.empty() && device.records.back()["meeting"] == meeting;
        };
        ASSERT_TRUE(frames_until(tree, 0.01, [&] { return heard(pitcher) && heard(catcher); }));
        EXPECT_EQ(pitcher.client.peer_name, "포수");
        EXPECT_EQ(catcher.client.peer_name, "투수");
        EXPECT_EQ(pitcher.client.role + catcher.client.role, "PC");

        pitcher.client.leave_room();
        // The catcher learns of the end from the server and reports it as a failure. The pitcher,
        // who left by choice, must report none.
        EXPECT_TRUE(frames_until(tree, 0.01, [&] { return catcher.client.token.empty(); }));
        EXPECT_EQ(catcher.failures.back(), "방이 종료되었거나 코드가 만료됐습니다");
        EXPECT_TRUE(frames_until(tree, 0.01, [&] { return pitcher.client.token.empty(); }));
        EXPECT_TRUE(pitcher.failures.empty());
    }
}

TEST_F(ScriptedRelay, AnInviteIsSentCleanAndCountsOnlyOnceItIsAccepted) {
    // Without the hyphens these have 11 and 13 characters. Both are turned down before anything is
    // sent, which the count of a single request below confirms.
    for (const char* wrong : {"ABCD-EFGH-JKL", "ABCD-EFGH-JKLMN"}) {
        client.join_room(wrong, "한빛");
        EXPECT_EQ(device.failures.back(), "초대 코드 12자리를 확인해 주세요");
    }
    answer(404, R"({"error":"code"})");
    client.join_room(" abcd-efgh 2345 ", "한빛");
    hear();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0], Json({{"protocol", 1}, {"op", "join"}, {"code", "ABCDEFGH2345"}, {"token", ""},
                              {"name", "한빛"}}));
    EXPECT_NE(head.find("User-Agent: Dalvorin/0.10.1 ("), head.npos);
    EXPECT_EQ(client.code, "");
    EXPECT_EQ(client.error, "초대 코드를 확인해 주세요");
}

TEST_F(ScriptedRelay, WhatTheServerAnswersDecidesWhetherTheRoomGoesOn) {
    struct Case {
        int status;
        const char* body;
        bool goes_on;
        // What the player is told, or null if the failure must pass in silence.
        const char* told;
    };
    for (const Case& c : std::initializer_list<Case>{
             {409, R"({"error":"full"})", true, "이미 두 명이 참가한 방입니다"},
             {410, R"({"error":"expired"})", false, "방이 종료되었거나 코드가 만료됐습니다"},
             {403, R"({"error":"auth"})", false, "입장 정보가 만료됐습니다"},
             {400, R"({"error":"version"})", false, "두 사람 모두 같은 최신 버전으로 접속해 주세요"},
             {429, R"({"error":"rate"})", true, nullptr},
             {500, R"({"error":7})", true, "서버에 연결하지 못했습니다. 다시 시도해 주세요"},
             {200, "[1]", true, "연결을 복구하고 있습니다"},
             {200, "", true, "연결을 복구하고 있습니다"}}) {
        enter_room();
        answer(c.status, c.body);
        // Cleared after entering the room, so the list below holds exactly what this one answer
        // caused.
        device.failures.clear();
        hear();
        EXPECT_EQ(!client.token.empty(), c.goes_on) << c.body;
        EXPECT_EQ(device.failures, c.told ? std::vector<std::string>{c.told} : std::vector<std::string>{}) << c.body;
        const double failed_at = client.clock;
        if (c.goes_on) {
            // No answer is queued, so the relay sends its plain 200. That success clears the
            // error, but it may come only after a second of the client's clock, which is 20 frames
            // of 0.05.
            hear();
            EXPECT_GE(client.clock, failed_at + 1) << "a second's rest after a failure";
            EXPECT_EQ(client.error, "");
            client.leave_room();
            hear();
        }
    }
}

TEST_F(ScriptedRelay, ARecordIsDeliveredOnceAndANewRoomCountsAnew) {
    enter_room();
    // The first 5 is delivered, the second is a repeat, 4 is older and 6 is new: two records out
    // of four replies.
    for (const int seq : {5, 5, 4, 6}) {
        answer(200, R"({"peer":true,"age_ms":0,"data":{},"seq":)" + std::to_string(seq) + "}");
        hear();
    }
    EXPECT_EQ(device.records.size(), 2u);
    answer(410, R"({"error":"expired"})");
    hear();
    enter_room();
    EXPECT_FALSE(client.online());
    // The number 1 is below the 6 of the room before, yet it must be delivered, which makes three.
    // The client's own count in its request starts at 1 again as well.
    answer(200, R"({"peer":true,"age_ms":0,"data":{},"seq":1})");
    hear();
    EXPECT_EQ(device.records.size(), 3u);
    EXPECT_EQ(asked.back()["seq"], 1);
}

TEST_F(ScriptedRelay, RoundTripsAreSmoothedAndASilentFriendIsOffline) {
    // Holds the reply until the client is waiting, lets exactly the given time pass in one frame,
    // and then listens with frames of length zero, so that nothing else is added to the round
    // trip.
    const auto reply_after = [&](double seconds) {
        held = true;
        ASSERT_TRUE(frames_until(tree, 0.1, [&] { return client.busy; }));
        tree.frame(seconds);
        held = false;
        hear(0);
    };
    answer(200, ROOM);
    client.create_room("한빛");
    reply_after(0.1);
    EXPECT_NEAR(client.rtt_ms, 100, 1e-6);
    answer(200, R"({"peer":true,"age_ms":2000,"seq":1,"data":{}})");
    reply_after(0.2);
    // The first measurement is taken as it is; after that a new one counts for a quarter: 100 +
    // (200 - 100) / 4 = 125.
    EXPECT_NEAR(client.rtt_ms, 125, 1e-6);
    EXPECT_TRUE(client.online());
    // Held again, so that no fresh reply can renew the friend's age during the next frame.
    held = true;
    tree.frame(0.6);
    EXPECT_FALSE(client.online()) << "silent for 2 s as of the reply, and 0.6 s have gone by";
    held = false;
}

TEST_F(ScriptedRelay, LeavingDoesNotWaitForTheExchangeUnderWay) {
    enter_room();
    held = true;
    ASSERT_TRUE(frames_until(tree, 0.05, [&] { return last_asked() == "exchange"; }));
    client.leave_room();
    held = false;
    // The held exchange drew its answer before the hold, so this one goes to the next request, the
    // leave. Even a failed leave must end the room on this side.
    answer(500, "rubbish");
    hear();
    EXPECT_EQ(client.token, "");
    EXPECT_EQ(asked.back()["op"], "leave");
    EXPECT_EQ(asked.back()["token"], "t");
    enter_room();
    hear();
    EXPECT_EQ(asked.back()["op"], "exchange") << "the next room is alive";
}

TEST(GameServer, SecretsGoOnlyOverTlsOrNowhere) {
    // Plain HTTP passes only with the loopback number and a port written out. In the case with an
    // @, the loopback number is mere user information and the host is what follows.
    for (const auto& [url, secure] : std::initializer_list<std::pair<const char*, bool>>{
             {"https://club.example/api/battery", true}, {"http://127.0.0.1:80/x", true}, {"http://127.0.0.1/x", false},
             {"http://192.168.0.5:80/x", false}, {"http://127.0.0.1:1@elsewhere/x", false}, {"", false}}) {
        EXPECT_EQ(game_server::is_secure(url), secure) << url;
    }
}

TEST(GameServer, IsFoundByTheFileThatItHandsOut) {
    const TemporaryFolder folder;
    // With no file in the folder the host falls back to a name under .invalid, a domain reserved
    // so that it never resolves.
    EXPECT_EQ(game_server::endpoint("/api/club"), "https://game.invalid:443/api/club");
    // A host with colons is put in brackets to keep it apart from the port. A missing port becomes
    // 443, and a path is set before that of the call.
    const std::pair<const char*, const char*> places[] = {  // the second is behind a proxy
        {"host=\"2001:db8::7\"\n", "https://[2001:db8::7]:443/api/club"},
        {"host=\"club.example\"\nport=80\npath=\"/play\"\n", "https://club.example:80/play/api/club"}};
    for (const auto& [written, found] : places) {
        files::write_whole(folder.path / "game_server.cfg", std::string("[server]\n") + written);
        EXPECT_EQ(game_server::endpoint("/api/club"), found);
        files::remove(folder.path / "game_server.cfg");
    }
    const test_support::RunningServer server;
    for (const auto& file : std::filesystem::directory_iterator(server.data() / "join"))
        std::filesystem::copy(file, folder.path);
    Tree tree;
    Device device(tree, game_server::endpoint("/api/battery"));
    device.client.create_room("한빛");
    // With so small a step even all 10000 frames are only one second of the client's time, while
    // the connection gets ten or more real seconds.
    EXPECT_TRUE(frames_until(tree, 0.0001, [&] { return device.changes > 0; }));
    EXPECT_EQ(device.client.role, "P") << device.client.error;
    set_trust_store("");
}
