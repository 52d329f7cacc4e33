/*
 * Drives a Relay in this process with a clock that is moved by hand, and at the end sends damaged
 * requests to a running server over real connections. Most tests take a seat by create or join and
 * hand its code and token on to exchange and leave. In those tests time stands still until now is
 * raised, so limits of seconds or minutes are reached without waiting, and the order of raises and
 * requests is what is being tested.
 */
#include "server/relay.h"

#include <gtest/gtest.h>

#include "support/mutants.h"
#include "support/peer.h"
#include "support/running_server.h"

using namespace server;

namespace {

struct RelayTest : testing::Test {
    double now = 1000;
    // Declared after now, which therefore has its value whenever the relay reads the clock, even
    // during its construction.
    Relay relay{"", [this] { return now; }};

    struct Seat {
        std::string code, token;
    };
    // Works on its own copy of the body, so callers leave out the protocol. The request goes in as
    // text and a reply text is parsed again, so that tests compare what a client would read.
    Reply ask(Json body) {
        body["protocol"] = 1;
        Reply reply = relay.answer({.text = json::write(body)});
        if (!reply.text.empty()) reply.body = json::parse(reply.text).value();
        return reply;
    }
    // An empty result means status 200, so a comparison with "" expects success.
    std::string error(const Json& body) {
        const Reply reply = ask(body);
        return reply.status == 200 ? "" : json::text(json::at(reply.body, "error"));
    }
    Seat enter(const Json& body) {
        const Json reply = ask(body).body;
        return {json::text(json::at(reply, "code")), json::text(json::at(reply, "token"))};
    }
    Seat create() { return enter({{"op", "create"}, {"name", "투수"}}); }
    static Json joining(const Seat& room) { return {{"op", "join"}, {"code", room.code}, {"name", "포수"}}; }
    static Json exchange(const Seat& seat, int seq, const Json& data = {{"ready", true}}) {
        return {{"op", "exchange"}, {"code", seat.code}, {"token", seat.token}, {"seq", seq}, {"data", data}};
    }
    static Json leaving(const Seat& seat) { return {{"op", "leave"}, {"code", seat.code}, {"token", seat.token}}; }
};

}  // namespace

TEST_F(RelayTest, TheLatestRecordOfEachReachesTheOther) {
    const Json made = ask({{"op", "create"}, {"name", "투수"}}).body;
    const Seat pitcher{made["code"], made["token"]};
    EXPECT_EQ(pitcher.code.size(), 12u);
    EXPECT_EQ(made["role"], "P");
    // With the other seat empty the reply still has its five fields. The whole body is compared,
    // so a field added to it fails here.
    EXPECT_EQ(ask(exchange(pitcher, 1)).body,
              Json({{"peer", false}, {"peer_name", ""}, {"age_ms", 999999}, {"seq", 0}, {"data", Json::object()}}));
    const Json joined = ask(joining(pitcher)).body;
    EXPECT_EQ(joined["role"], "C");
    EXPECT_EQ(joined["peer_name"], "투수");
    const Seat catcher{joined["code"], joined["token"]};

    // A key that is itself a quotation mark, a null and mixed numbers must all come back
    // unchanged.
    const Json record = {{"frame", "e30="}, {"aim", {0.5, -1, 1.0}}, {"\"", nullptr}};
    ask(exchange(pitcher, 3, record));
    // Arrives after number 3 and must not replace it: the catcher still gets seq 3 below.
    ask(exchange(pitcher, 2, {{"late", true}}));
    // A quarter of a second later the record's age is 250 ms.
    now += 0.25;
    EXPECT_EQ(ask(exchange(catcher, 1)).body,
              Json({{"peer", true}, {"peer_name", "투수"}, {"age_ms", 250}, {"seq", 3}, {"data", record}}));
    EXPECT_EQ(ask(exchange(pitcher, 4)).body["data"], Json({{"ready", true}}));
}

TEST_F(RelayTest, RefusesWithTheCodesThatPlayersAreTold) {
    const Seat pitcher = create();
    EXPECT_EQ(error({{"op", "join"}, {"code", "AAAABBBBCCCC"}}), "code");
    enter(joining(pitcher));  // the answer is lost: he tries again
    const Seat catcher = enter(joining(pitcher));
    // This first exchange settles the seat. Before it a second join was let in, after it the next
    // one hears "full".
    EXPECT_EQ(error(exchange(catcher, 1)), "");
    EXPECT_EQ(error(joining(pitcher)), "full");
    EXPECT_EQ(error(exchange({pitcher.code, "wrong"}, 1)), "auth");
    EXPECT_EQ(error(exchange({pitcher.code, ""}, 1)), "auth");
    // An unknown code is "expired" to someone who claims a seat, but "code" to someone who wants
    // to join.
    EXPECT_EQ(error(exchange({"AAAABBBBCCCC", pitcher.token}, 1)), "expired") << "as after a restart";
    // Goes past ask(), which would set the protocol back to 1.
    EXPECT_EQ(relay.answer({.text = R"({"protocol":2,"op":"create"})"}).body["error"], "version");
    // The limit lies between these two sizes. The larger accepted record must still fit into
    // 128,000 bytes together with the fields that the reply puts around it.
    EXPECT_EQ(error(exchange(pitcher, 1, {{"frame", std::string(127'000, 'x')}})), "too_large");
    EXPECT_EQ(error(exchange(pitcher, 1, {{"frame", std::string(126'900, 'x')}})), "");
    EXPECT_LE(json::write(ask(exchange(catcher, 1)).body).size(), 128'000u);
    std::string last;
    // The clock stands still, so the allowance runs out within 200 requests; one second later
    // there is some again.
    for (int i = 0; i < 200 && last.empty(); ++i) last = error(exchange(pitcher, 1));
    EXPECT_EQ(last, "rate");
    now += 1;
    EXPECT_EQ(error(exchange(pitcher, 1)), "");
    // Four seconds after the catcher's last exchange his seat can be taken. After two it cannot,
    // as the next test shows.
    now += 3;
    EXPECT_EQ(error(joining(pitcher)), "") << "the catcher's game was ended, and he comes anew";
}

TEST_F(RelayTest, ASilentCatcherLosesHisSeatAndTheNextOneCountsOn) {
    const Seat pitcher = create(), first = enter(joining(pitcher));
    ask(exchange(first, 7));
    now += 2;
    EXPECT_EQ(error(joining(pitcher)), "full");
    now += 7;
    // Keeps the pitcher himself from falling silent. The catcher has by then been quiet for 2 + 7
    // + 1.5 = 10.5 seconds.
    ask(exchange(pitcher, 1));
    now += 1.5;
    const Json silent = ask(exchange(pitcher, 2)).body;
    EXPECT_EQ(silent["peer"], false);
    EXPECT_FALSE(silent.contains("peer_left")) << "he may come back";
    const Seat second = enter(joining(pitcher));
    EXPECT_EQ(ask(exchange(pitcher, 3)).body["seq"], 0) << "nothing of the one who left";
    ask(exchange(second, 1, {{"second", true}}));
    const Json heard = ask(exchange(pitcher, 4)).body;
    // The second catcher sent number 1, but the pitcher has already seen 7 from this seat, so the
    // relay has to count on from there.
    EXPECT_GT(heard["seq"], 7) << "or the pitcher's game would take it for an old record";
    EXPECT_EQ(heard["data"], Json({{"second", true}}));
    EXPECT_EQ(error(exchange(first, 8)), "auth");

    // Leaving, unlike silence, is reported as peer_left, and the seat is free at once.
    ask(leaving(second));
    const Json alone = ask(exchange(pitcher, 5)).body;
    EXPECT_EQ(alone["peer"], false);
    EXPECT_TRUE(alone.contains("peer_left"));
    EXPECT_EQ(error(joining(pitcher)), "");
}

TEST_F(RelayTest, ARoomEndsWithItsPitcher) {
    const Seat left = create(), silent = create(), catcher = enter(joining(left));
    ask(leaving(left));
    EXPECT_EQ(error(exchange(catcher, 1)), "expired");
    EXPECT_EQ(error(joining(left)), "expired");
    // Eleven seconds of silence keep newcomers out but leave the room to its pitcher; 601 seconds
    // end it for him too.
    now += 11;
    EXPECT_EQ(error(joining(silent)), "host_offline");
    EXPECT_EQ(error(exchange(silent, 1)), "") << "he may come back";
    now += 601;
    EXPECT_EQ(error(exchange(silent, 2)), "expired");
}

TEST_F(RelayTest, ThePitchersLastWordWaitsForHisCatcher) {
    const Json end = {{"finished", {{"score", "3 : 1"}}}};
    const Seat pitcher = create(), catcher = enter(joining(pitcher));
    ask(exchange(pitcher, 1));
    ask(exchange(catcher, 1));
    // The goodbye carries a last record, which the relay keeps for the catcher after the room is
    // closed to others.
    Json goodbye = leaving(pitcher);
    goodbye.update({{"seq", 2}, {"data", end}});
    EXPECT_EQ(error(goodbye), "");
    EXPECT_EQ(error(joining(pitcher)), "expired");
    // The pitcher's token is void from here on, so nothing can overwrite his last record.
    EXPECT_EQ(error(exchange(pitcher, 3, {{"late", true}})), "auth");
    now += 500;                                          // his line was down
    // Reading the last record does not use it up: both requests get the same answer, until the
    // catcher leaves.
    for (int seq = 2; seq < 4; ++seq) {                  // and broke again under the answer
        const Reply last = ask(exchange(catcher, seq));
        EXPECT_EQ(last.status, 410);
        EXPECT_EQ(last.body, Json({{"error", "expired"}, {"seq", 2}, {"data", end}}));
    }
    EXPECT_EQ(error(leaving(catcher)), "");
    EXPECT_FALSE(ask(exchange(catcher, 4)).body.contains("data")) << "nobody is left to hear it";
}

TEST_F(RelayTest, RoomsAreLimitedOverallAndForOneHousehold) {
    // Calls the relay directly, because ask() passes no household.
    const auto create_from = [&](const std::string& household) {
        return relay.answer({.text = R"({"protocol":1,"op":"create"})", .household = household}).status;
    };
    for (int i = 0; i < 100; ++i) ASSERT_EQ(create_from("203.0.113.7"), 200);
    EXPECT_EQ(create_from("203.0.113.7"), 503);
    // Without a household the limit of 100 does not hold, so these fill the relay up to 5000
    // rooms.
    for (int i = 100; i < 5000; ++i) ASSERT_EQ(create_from(""), 200);
    EXPECT_EQ(error({{"op", "create"}}), "busy");
    now += 601;
    EXPECT_EQ(create_from("203.0.113.7"), 200) << "the silent ones are gone";
}

TEST_F(RelayTest, WhenRoomsGetScarceThoseYieldThatNobodyEntered) {
    const Seat waiting = create(), entered = create(), left = create(), behind = enter(joining(left));
    ask(exchange(enter(joining(entered)), 1));
    ask(leaving(left));
    now += 61;
    EXPECT_EQ(error(exchange(waiting, 1)), "") << "he may have been away to tell his friend the code";
    // The waiting room has now been silent for 61 seconds again. It lasted through the first 61
    // because there was no lack of rooms.
    now += 61;
    for (int i = 0; i < 5000; ++i) create();
    EXPECT_EQ(error({{"op", "create"}}), "busy");
    // The new rooms are now 61 seconds old with nobody in them, so one can yield long before its
    // 601 seconds are up.
    now += 61;
    EXPECT_EQ(error({{"op", "create"}}), "");
    EXPECT_EQ(error(exchange(waiting, 2)), "expired");
    // Silent for 183 seconds, yet kept, because a catcher had played in it.
    EXPECT_EQ(error(exchange(entered, 1)), "");
    EXPECT_FALSE(ask(exchange(behind, 1)).body.contains("data"));
}

// Over the wire, so that the way there is tried too.
TEST(Relay, TenThousandDamagedRequestsAreAnsweredOrRefused) {
    test_support::RunningServer server({"--plain"});
    // A fixed seed, so that a failure can be repeated.
    engine::Random random(4);
    const auto damaged = [&random](const std::string& text) { return test_support::mutant(random, {text}); };
    std::string seat;
    int refused = 0, done = 0;
    for (int i = 0; i < 10'000; ++i) {
        if (i % 20 == 0) {  // the last of twenty leaves the room
            const std::string room = server.post("/api/battery", R"({"protocol":1,"op":"create"})").text();
            // Takes the raw text between the opening brace and "role", which completes each
            // request below. The order of fields in the reply matters here.
            seat = room.substr(1, room.find(",\"role\"") - 1);
        }
        static const std::string REQUESTS[] = {
            R"({"protocol":1,"op":"create","name":"한빛",)", R"({"protocol":1,"op":"join","name":"한빛",)",
            R"({"protocol":1,"op":"exchange","seq":3,"data":{"aim":[0.5,1],"list":[{"a":null}]},)",
            R"({"protocol":1,"op":"exchange","seq":4,"data":{"frame":"e30="},)", R"({"protocol":1,"op":"leave",)"};
        // Request 19 of each twenty leaves; the others go through the first four texts in turn.
        // The length is taken after the damage, so the body arrives whole.
        const std::string body = damaged(REQUESTS[i % 20 == 19 ? 4 : i % 4] + seat + "}");
        const std::string request = "POST /api/battery HTTP/1.1\r\nConnection: close\r\nContent-Length: " +
                                    std::to_string(body.size()) + "\r\n\r\n" + body;
        test_support::Peer peer(server.port());
        // Every tenth request has its head damaged as well.
        peer.send(i % 10 ? request : damaged(request));
        peer.end_sending();
        const std::string reply = peer.read_all();
        ASSERT_FALSE(reply.starts_with("HTTP/1.1 500")) << request;
        ++(reply.starts_with("HTTP/1.1 200") ? done : refused);
    }
    // Both counts need a minimum, or the test would pass with damage that is too heavy or too
    // slight to reach much code.
    EXPECT_GT(done, 300);
    EXPECT_GT(refused, 1000);
    EXPECT_EQ(server.end(), 0);
}
