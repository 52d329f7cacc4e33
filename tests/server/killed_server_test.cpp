// Whatever the server has answered for outlasts its death at any moment.
#include <mutex>
#include <thread>

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "support/peer.h"
#include "support/running_server.h"
#include "support/temporary_folder.h"

using namespace test_support;
using engine::Json;
namespace json = engine::json;

namespace {

// What one player was told is so.
struct Promise {
    // An empty text or a zero means that no confirmation came, and check then asks nothing of that
    // part.
    std::string token, club;
    int home_runs = 0;
    std::string lobby_token, lobby_club;
};

// Null where no answer came.
Json ask_club_api(const RunningServer& server, const std::string& op, const std::string& token, Json fields = {}) {
    fields.update({{"protocol", 1}, {"op", op}, {"token", token}});
    return json::parse(server.post("/api/club", json::write(fields)).text()).value_or(nullptr);
}
bool done(const Json& reply) { return json::is_true(json::at(reply, "ok")); }

// An empty token asks for a new player, a kept one for the player it belongs to. No answer gives
// null, so the token read from it is empty.
Json greet_lobby(Peer& line, const std::string& token) {
    line.send(json::write({{"op", "hello"}, {"protocol", 1}, {"nickname", "김선수"}, {"token", token}}) + "\n");
    return json::parse(line.read_line()).value_or(nullptr);
}

// One player's life, in which each fact is noted only once its answer has come. The server may die
// between any two steps; the later fields then stay empty. The lobby's club comes last, so an
// empty one tells the caller that the server is gone.
Promise live(const RunningServer& server, const std::string& name) {
    Promise promise;
    promise.token = json::text(json::at(ask_club_api(server, "register", "", {{"name", name}}), "token"));
    if (done(ask_club_api(server, "club_create", promise.token, {{"name", name}}))) promise.club = name;
    const Json match = {{"position", "C"}, {"at_bats", 3}, {"hits", 2}, {"home_runs", 2}, {"win", true}, {"level", 1}};
    if (done(ask_club_api(server, "report_match", promise.token, match))) promise.home_runs = 2;
    try {
        Peer line(server.lobby_port());
        promise.lobby_token = json::text(json::at(greet_lobby(line, ""), "token"));
        line.send(json::write({{"op", "club_create"}, {"name", name}}) + "\n");
        if (line.read_line().starts_with(R"({"type":"ok")")) promise.lobby_club = name;
    } catch (const std::runtime_error&) {  // nobody listens any more
    }
    return promise;
}

// Asks for no more than was promised. What was saved but never confirmed may be there or not, so a
// missing promise is not checked for absence.
void check(const RunningServer& server, const Promise& promise) {
    const Json state = ask_club_api(server, "me", promise.token);
    ASSERT_TRUE(done(state)) << state;
    const Json& club = json::at(state, "club");
    if (!promise.club.empty()) {
        EXPECT_EQ(json::text(json::at(club, "name")), promise.club);
    }
    if (promise.home_runs) {
        EXPECT_EQ(json::at(json::at(state, "me"), "home_runs"), promise.home_runs);
        // The points come from the one match reported in live, after the club was founded.
        EXPECT_EQ(json::at(club, "points"), 3);
    }
    if (promise.lobby_token.empty()) return;
    Peer line(server.lobby_port());
    const Json welcome = greet_lobby(line, promise.lobby_token);
    ASSERT_EQ(json::text(json::at(welcome, "type")), "welcome") << welcome;
    if (!promise.lobby_club.empty()) {
        EXPECT_EQ(json::text(json::at(json::at(welcome, "club"), "name")), promise.lobby_club);
    }
}

}  // namespace

// Three servers in turn work on the same folder, each killed while four players are busy with it.
// A fourth then has to know the promises of all three rounds.
TEST(KilledServer, KeepsAllThatItAnsweredFor) {
    const TemporaryFolder data;
    std::vector<Promise> promises;
    for (int round = 1; round <= 3; ++round) {
        RunningServer server({"--plain"}, data.path);
        std::mutex mutex;
        std::vector<std::thread> players;
        for (int i = 0; i < 4; ++i) {
            players.emplace_back([&, i] {
                for (int life = 10;; ++life) {
                    // Round, player and life make each name unique: the fourth player of round 2
                    // begins with "23-10".
                    const Promise promise = live(server, std::to_string(round * 10 + i) + "-" + std::to_string(life));
                    // Taken only after live has returned, so the players' requests overlap and the
                    // kill finds others in the middle of theirs.
                    const std::lock_guard lock(mutex);
                    // A life cut short counts too, as far as it was confirmed.
                    if (!promise.token.empty()) promises.push_back(promise);
                    if (promise.lobby_club.empty()) return;  // the server is gone
                    // Promises are added one at a time under the lock, so the tenth is seen
                    // exactly. The other three can add at most their current life, 13 in all,
                    // which stays below the 20 of the next round.
                    if (promises.size() == size_t(10 * round)) server.kill();
                }
            });
        }
        // The threads use the server and the mutex, so they have to end before this round's scope
        // does.
        for (std::thread& player : players) player.join();
    }
    ASSERT_GE(promises.size(), 30u);
    const RunningServer server({"--plain"}, data.path);
    for (const Promise& promise : promises) check(server, promise);
}
