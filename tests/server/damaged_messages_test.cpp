// Damaged messages meet each service directly, ten thousand each, and the one that reads requests over its connections;
// under the sanitizers they find what is read amiss.
#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "server/club_api.h"
#include "server/club_lobby.h"
#include "server/sign_in.h"
#include "support/mutants.h"
#include "support/patience.h"
#include "support/peer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace server;

namespace {

// The HTTP test runs a tenth of these, as each of its rounds opens a connection of its own. The
// least numbers of successes are fractions of this too, so a change here moves them along: 10,000
// messages mean 1,000 HTTP rounds.
constexpr int MESSAGES = 10'000;

std::string damaged(engine::Random& random, const std::string& text) { return test_support::mutant(random, {text}); }

// Takes the place of a network connection: what the lobby answers lands in send, where it is
// checked at once, and the token and room code are kept because later messages have to carry them.
struct Line : LineClient {
    explicit Line(uint64_t number) : LineClient(number) {}
    // A failed ASSERT leaves only this method, not the test: the lobby goes on, and token, code
    // and done stay as they were.
    void send(std::string_view line) override {
        ASSERT_LE(line.size(), LINE_LIMIT);
        // An answer that is no JSON becomes null here and fails the next check instead of throwing
        // into the lobby.
        const Json packet = json::parse(line).value_or(nullptr);
        ASSERT_TRUE(packet.is_object()) << line;
        if (packet["type"] == "welcome") token = packet["token"];
        if (packet["type"] == "room") code = packet["room"]["code"];
        if (packet["type"] == "error") {
            EXPECT_NE(packet["code"], "unavailable") << "an exception";
        }
        done += packet["type"] == "ok";
    }
    // The lobby sees a client that has taken all it was sent, so nothing in these tests depends on
    // a full buffer.
    size_t waiting() const override { return 0; }
    void close() override {}
    std::string token, code;
    // Shared by all lines, since the players are replaced every hundred messages and the count has
    // to outlast them.
    static inline int done = 0;
};

}  // namespace

// Each round sends a damaged request with a sound one behind it, in two parts cut at a random
// place. Where the damage leaves the end of the first request recognisable, the second is answered
// as usual; otherwise any answer but a 5xx, or none, will do.
TEST(DamagedMessages, ToTheHttpServer) {
    const test_support::RunningServer server({"--plain"});
    const std::string leave = R"({"protocol":1,"op":"leave"})";
    const std::string post = "POST /api/battery HTTP/1.1\r\nHost: x\r\n";
    // 27 is the length of the leave message. The chunked samples state the same length in
    // hexadecimal, 1B in one piece or 5 and 16 in two (5 + 22), so another message means changing
    // all of them.
    const std::string sound = post + "Content-Length: 27\r\n\r\n" + leave;
    // Damage starts from each way to state a body's length: a count, an empty chunked body, one
    // chunk, and two chunks with extensions and trailing fields.
    const std::vector<std::string> samples = {
        sound, post + "Transfer-Encoding: chunked\r\n\r\n0\r\n\r\n",
        post + "Transfer-Encoding: chunked\r\n\r\n1B\r\n" + leave + "\r\n0\r\n\r\n",
        post + "Transfer-Encoding: chunked\r\n\r\n5;a=b\r\n" + leave.substr(0, 5) + "\r\n16;c\r\n" + leave.substr(5) +
            "\r\n0\r\nA: b\r\nC: d\r\n\r\n"};
    engine::Random random(4);
    int done = 0;
    for (int i = 0; i < MESSAGES / 10; ++i) {
        test_support::Peer peer(server.port());
        const std::string message = test_support::mutant(random, samples) + sound;
        // A cut at 0 leaves the first part empty, and one at the full length leaves the second
        // empty; substr takes both.
        const size_t cut = size_t(random.integer(0, int64_t(message.size())));
        peer.send(message.substr(0, cut));
        EXPECT_EQ(server.post("/api/battery", leave).status, 410) << "others are served, and this one's begin is read";
        peer.send(message.substr(cut));
        // Damage can announce more bytes than follow. Without this end the server could wait for
        // the rest while read_all waits for the server.
        peer.end_sending();
        const std::string answers = peer.read_all();
        EXPECT_TRUE(answers.empty() || answers.starts_with("HTTP/1.1 ")) << answers;
        EXPECT_EQ(answers.find("HTTP/1.1 5"), answers.npos) << answers;
        done += answers.find("HTTP/1.1 410") != answers.npos;
    }
    // More than 50 of the 1,000 rounds must reach a real answer, or the test would pass with a
    // server that turns everything away.
    EXPECT_GT(done, MESSAGES / 200);
}

#ifndef SANITIZED  // what was given back is kept there
// Sixty connections each send a request that is never finished, so the server has to keep what it
// has read. The growth of its memory, shared out among the sixty, must stay below one and a half
// times the largest body.
TEST(DamagedMessages, HoldNoMoreMemoryThanTheLargestRequest) {
    const std::string post = "POST /api/battery HTTP/1.1\r\n", chunked = post + "Transfer-Encoding: chunked\r\n";
    const std::string fields = engine::repeated("a:\r\n", 4000), end = "\r\n";
    // One byte short of the 262,144 that the length field and the chunk size 40000 (hexadecimal)
    // announce, so these requests stay open.
    const std::string body(256 * 1024 - 1, ' ');
    // 3e8 is 1000 in hexadecimal; 262 such chunks make 262,000 bytes, just under the same limit,
    // and no closing chunk follows.
    const std::string pieces = engine::repeated("3e8\r\n" + body.substr(0, 1000) + end, 262);
    // The last form does close its chunks, but its 4,000 trailing fields lack the blank line that
    // would end the request.
    for (const std::string& begun : {post + fields + "Content-Length: 262144\r\n\r\n" + body,
                                     chunked + end + "40000\r\n" + body, chunked + end + pieces,
                                     chunked + fields + end + pieces + "0\r\n" + fields}) {
        const test_support::RunningServer server({"--plain"});
        const long before = server.memory();
        std::vector<std::unique_ptr<test_support::Peer>> lines;
        for (int i = 0; i < 60; ++i) {
            lines.push_back(std::make_unique<test_support::Peer>(server.port()));
            lines.back()->send(begun);
        }
        const auto held = [&] { return (server.memory() - before) / 60; };
        // Sending does not mean that the server has read it yet. This waits until about a whole
        // body is held for each connection, as a measurement taken earlier would prove little.
        for (Patience wait; wait(held() < 240 * 1024);) server.post("/nowhere", "{}");
        for (int i = 0; i < 60; ++i) server.post("/nowhere", "{}");  // and what is still on its way
        EXPECT_LT(held(), 384 * 1024) << begun.substr(0, 60);
    }
}
#endif

TEST(DamagedMessages, ToTheClubApi) {
    const TemporaryFolder folder;
    double now = 1'800'000'000;
    // The clock reads the test's own variable by reference, so time passes just when the loop adds
    // to it.
    ClubApi api(folder.path, [&] { return now; });
    engine::Random random(1);
    std::string token;
    int done = 0;
    for (int i = 0; i < MESSAGES; ++i) {
        // True for the first message too, so there is a token before any message needs one.
        if (i % 100 == 0) {
            token = api.answer({.body = {{"protocol", 1}, {"op", "register"}, {"name", "김"}}}).body["token"];
        }
        static const Json OPERATIONS[] = {
            {{"op", "register"}, {"name", "김선수"}}, {{"op", "me"}}, {{"op", "draft_list"}}, {{"op", "draft_enter"}},
            {{"op", "report_match"}, {"position", "SS"}, {"at_bats", 4}, {"hits", 2}, {"home_runs", 1}, {"win", true},
             {"level", 3}},
            {{"op", "draft_leave"}}, {{"op", "club_buy"}, {"player_id", "12"}}, {{"op", "claim_rewards"}},
            {{"op", "club_create"}, {"name", "구단" + std::to_string(i)}}};
        // A copy, since the samples are shared by all rounds. Nine operations against the
        // every-fifth rule below mean that each operation comes both with its main fields restored
        // and without.
        Json message = OPERATIONS[size_t(i) % std::size(OPERATIONS)];
        // A minute for each message makes almost seven days over the run.
        now += 60;
        auto body = json::parse(damaged(random, json::write(message)), 32);
        // The service takes a parsed body, so text that is no longer a JSON object cannot be
        // handed to it here.
        if (!body || !body->is_object()) continue;
        if (i % 5) body->update({{"protocol", 1}, {"op", message["op"]}, {"token", token}});  // or few get far
        const Reply reply = api.answer({.method = "POST", .path = "/api/club", .body = *body});
        // A refusal has status 200 as well and differs in the body's "ok", which is why successes
        // are counted separately.
        EXPECT_EQ(reply.status, 200);
        done += json::is_true(json::at(reply.body, "ok"));
    }
    EXPECT_GT(done, MESSAGES / 20);
}

// No message here may succeed, not even one that the damage left whole, so each answer has to be
// 401 and no count of successes is needed.
TEST(DamagedMessages, ToTheSignInService) {
    const TemporaryFolder folder;
    const std::filesystem::path keys = folder.path / "keys.json";
    // The key is one letter repeated and the token below is a constant, not something signed with
    // it, so refusal is the one right outcome.
    engine::files::write_whole(keys, json::write({{"keys", Json::array({{{"kty", "RSA"}, {"kid", "1"}, {"e", "AQAB"},
                                                                        {"n", std::string(342, 'w')}}})}}));
    SignIn service(folder.path, keys, "game");
    engine::Random random(2);
    Json challenge;
    for (int i = 0; i < MESSAGES; ++i) {
        // One challenge serves fifty rounds, so most of the attempts name one that was already
        // tried.
        if (i % 50 == 0) challenge = service.answer({.method = "POST", .path = "/auth/challenge"}).body;
        const Json sound = {{"challenge_id", challenge["challenge_id"]},
                            {"id_token", "eyJhbGciOiJSUzI1NiIsImtpZCI6IjEifQ.eyJzdWIiOiIxIn0.AAAA"}};
        const auto body = json::parse(damaged(random, json::write(sound)), 32);
        if (body && body->is_object()) {
            EXPECT_EQ(service.answer({.method = "POST", .path = "/auth/verify", .body = *body}).status, 401);
        }
        // Nobody signs in during this test, so there is no session that a damaged token could hit
        // upon.
        const std::string token = damaged(random, std::string(64, 'a'));
        EXPECT_EQ(service.answer({.method = "GET", .path = "/auth/session", .bearer = token}).status, 401);
    }
}

TEST(DamagedMessages, ToTheClubLobby) {
    const TemporaryFolder folder;
    double now = 1'800'000'000;
    // As in the test above, time is the test's variable: 0.3 seconds a message make 30 between one
    // pair of players and the next.
    ClubLobby lobby(folder.path, [&] { return now; });
    engine::Random random(3);
    // Goes on counting across the pairs, so no two lines share a number.
    uint64_t lines = 0;
    std::vector<std::unique_ptr<Line>> players;
    const auto say = [&](Line& line, Json message) { lobby.line(line, json::write(message)); };
    std::string code;
    for (int i = 0; i < MESSAGES; ++i) {
        now += 0.3;
        if (i % 100 == 0) {  // new ones, in a room, while the old ones' seats still wait
            // The lobby was given these objects by reference, so it has to hear that they are
            // closed before clear destroys them.
            for (const auto& player : players) lobby.closed(*player);
            players.clear();
            for (const char* club : {"하나", "둘"}) {
                Line& line = *players.emplace_back(std::make_unique<Line>(++lines));
                lobby.connected(line);
                say(line, {{"op", "hello"}, {"protocol", 1}, {"nickname", club}, {"token", ""}});
                say(line, {{"op", "club_create"}, {"name", club}});
            }
            say(*players[0], {{"op", "room_create"}});
            // Works because the lobby answers within the call: the room packet has reached
            // Line::send before say returns.
            code = players[0]->code;
            say(*players[1], {{"op", "room_join"}, {"code", code}});
        }
        // Built anew each round, since the sequence number, the room code and the second player's
        // token can change. The closing hello carries that token whoever says it, so the first
        // player also greets with the token of the other.
        const Json messages[] = {{{"op", "ping"}},
                                 {{"op", "club_invite"}},
                                 {{"op", "role"}, {"role", "P"}},
                                 {{"op", "ready"}, {"ready", true}},
                                 {{"op", "pitchcom_vote"}, {"mode", "pitcher"}},
                                 {{"op", "lock_roster"}},
                                 {{"op", "pitcher_request"}, {"incoming", "2"}},
                                 {{"op", "pitcher_vote"}, {"change_id", "1"}, {"accept", true}},
                                 {{"op", "chat"}, {"text", "안녕"}},
                                 {{"op", "voice_start"}},
                                 {{"op", "voice"}, {"seq", i}, {"pcm", engine::base64(engine::Bytes(640, 1))}},
                                 {{"op", "voice_stop"}},
                                 {{"op", "room_leave"}},
                                 {{"op", "room_join"}, {"code", code}},
                                 {{"op", "club_transfer"}, {"player_id", "1"}},
                                 {{"op", "hello"}, {"protocol", 1}, {"nickname", "김"}, {"token", players[1]->token}}};
        // The 16 is the length of the list above, so a player goes through it before the other
        // takes over: message 20 is the fifth in the list, said by the second player.
        Line& line = *players[size_t(i / 16) % players.size()];
        const Json& message = messages[size_t(i) % std::size(messages)];
        const std::string text = damaged(random, json::write(message));
        auto fields = json::parse(text);
        if (fields && fields->is_object() && i % 5) fields->update({{"op", message["op"]}});  // or few get far
        // What still parses is written out again; what does not goes to the lobby as it is, so
        // broken JSON is met too.
        lobby.line(line, fields ? json::write(*fields) : text);
        // No network runs here to call tick, so the test has to.
        if (i % 50 == 0) lobby.tick();
    }
    // The players are destroyed before the lobby, being declared after it, so the last pair is
    // closed first as well.
    for (const auto& player : players) lobby.closed(*player);
    EXPECT_GT(Line::done, MESSAGES / 20);
}
