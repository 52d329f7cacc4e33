// The club lobby's lines as they come over the network.
#include <gtest/gtest.h>

#include "support/mutants.h"
#include "support/peer.h"
#include "support/running_server.h"

using namespace test_support;

static const std::string HELLO = R"({"op":"hello","protocol":1,"nickname":"김선수","token":""})";

TEST(Lines, AreReadHoweverTheyAreCutUpAndUpToTheirLimit) {
    const RunningServer server({"--plain"});
    Peer peer(server.lobby_port());
    for (const char letter : HELLO + "\n") peer.send(std::string(1, letter));
    EXPECT_TRUE(peer.read_line().starts_with(R"({"type":"welcome")"));
    const std::string ping = R"({"op":"ping","request_id":"1"})";
    const std::string longest = ping + std::string(16384 - ping.size(), ' ');
    peer.send(ping + "\n" + longest + "\n" + ping);
    const std::string pong = R"({"type":"ok","op":"ping","request_id":"1","result":{}})";
    EXPECT_EQ(peer.read_line(), pong);
    EXPECT_EQ(peer.read_line(), pong);
    peer.send(std::string(16385 - ping.size(), ' ') + "\n");
    EXPECT_EQ(peer.read_all(), "") << "one byte more ends the line";
}

TEST(Lines, AThousandFaultyOnesLeaveTheLobbyOpen) {
    const RunningServer server({"--plain"});
    engine::Random random(4);
    for (int visitor = 0; visitor < 20; ++visitor) {
        Peer peer(server.lobby_port());
        peer.send(HELLO + "\n");
        for (int i = 0; i < 50; ++i) {
            peer.send(mutant(random, {HELLO, R"({"op":"club_create","name":"하나"})", R"({"op":"room_create"})"}) + "\n");
        }
        peer.end_sending();
        EXPECT_NE(peer.read_all(), "");
    }
    Peer peer(server.lobby_port());
    peer.send(HELLO + "\n");
    EXPECT_TRUE(peer.read_line().starts_with(R"({"type":"welcome")"));
}
