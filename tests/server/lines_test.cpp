// The club lobby's lines as they come over the network.
#include "server/lines.h"

#include <csignal>
#include <thread>

#include <gtest/gtest.h>

#include "server/network.h"
#include "support/mutants.h"
#include "support/peer.h"
#include "support/running_server.h"

using namespace test_support;

static const std::string HELLO = R"({"op":"hello","protocol":1,"nickname":"김선수","token":""})";

TEST(Lines, AreReadHoweverTheyAreCutUpAndUpToTheirLimit) {
    const RunningServer server({"--plain"});
    Peer peer(server.lobby_port());
    // One byte per send, so the line has to be put together from many pieces.
    for (const char letter : HELLO + "\n") peer.send(std::string(1, letter));
    EXPECT_TRUE(peer.read_line().starts_with(R"({"type":"welcome")"));
    const std::string ping = R"({"op":"ping","request_id":"1"})";
    // Spaces after the object leave the JSON sound and bring the line to exactly 16,384 bytes, the
    // newline not counted.
    const std::string longest = ping + std::string(16384 - ping.size(), ' ');
    // Two whole lines and the beginning of a third in one send; the third must wait for its
    // newline.
    peer.send(ping + "\n" + longest + "\n" + ping);
    const std::string pong = R"({"type":"ok","op":"ping","request_id":"1","result":{}})";
    EXPECT_EQ(peer.read_line(), pong);
    EXPECT_EQ(peer.read_line(), pong);
    // Completes the third line to 16,385 bytes.
    peer.send(std::string(16385 - ping.size(), ' ') + "\n");
    EXPECT_EQ(peer.read_all(), "") << "one byte more ends the line";
}

TEST(Lines, AThousandFaultyOnesLeaveTheLobbyOpen) {
    const RunningServer server({"--plain"});
    engine::Random random(4);
    for (int visitor = 0; visitor < 20; ++visitor) {
        Peer peer(server.lobby_port());
        peer.send(HELLO + "\n");
        // 20 visitors with 50 lines each make the thousand. Each greets properly first, so there
        // is something to read even if all the rest is refused.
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

// Answers more than the network takes at once.
struct Talker : server::LineService {
    std::string told;
    void connected(server::LineClient&) override {}
    void line(server::LineClient& client, std::string_view) override {
        // Goes on until 100,000 bytes are left waiting, however much the network has already
        // taken.
        while (client.waiting() < 100000) {
            // Each line adds 10,001 characters to told, which moves the letter on by 17, from a to
            // r to i, so a lost or swapped line shows.
            const std::string line(10000, char('a' + told.size() % 26));
            client.send(line);
            told += line + "\n";
        }
    }
    void closed(server::LineClient&) override {}
    void tick() override {}
};

TEST(Lines, ThatWereAnsweredReachWhoHasNothingMoreToSay) {
    Talker talker;
    server::Network network({});
    const int port = server::listen_for_lines(network, 0, talker);
    std::thread serves([&] { network.run(); });
    Peer peer(port);
    peer.send("tell\n");
    // The client is done sending while most of the answer may still be waiting; the server must
    // not take that as a reason to drop it.
    peer.end_sending();
    const std::string heard = peer.read_all();
    // The signal ends run, so it comes after everything was read. Once the thread is joined, told
    // can be read without a lock.
    std::raise(SIGTERM);
    serves.join();
    EXPECT_EQ(heard.size(), talker.told.size());
    // Not EXPECT_EQ, which would print both long texts on a failure.
    EXPECT_TRUE(heard == talker.told);
}
