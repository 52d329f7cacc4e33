// What crosses the line between two friends: it arrives as it was, and nothing that somebody else makes of it does
// harm.
#include "scripts/coop/match_snapshot.h"

#include <gtest/gtest.h>

#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/io/record.h"
#include "scripts/coop/battery_coop.h"
#include "scripts/match/scripted_player.h"
#include "scripts/network/battery_client.h"
#include "scripts/practice/batting.h"
#include "support/bare_match.h"
#include "support/mutants.h"

using namespace engine;
using test_support::mutant;

namespace {

constexpr double STEP = 1.0 / 60;

// A session in a match of its own. The test is the friend, and the line to him.
struct OneSide {
    // The match owns the session and the session holds the client, so both are kept as references
    // into the tree.
    explicit OneSide(const char* role) : session(bare.match().add(std::make_unique<BatteryCoop>(bare.match(), [] {}))),
                                         client(*session.find_first<BatteryClient>()) {
        // The client is filled in as though it had already joined a room, and the signal tells the
        // session so; from then on records are handed over by hand.
        client.endpoint = "http://127.0.0.1:9/";
        client.role = role;
        client.token = "in a room";
        client.code = "ABCDEFGHJKLM";
        client.peer_present = true;
        client.changed.emit();
        said = {{"gameplay_revision", gameplay_revision()}, {"stadium_id", "classic"}, {"loaded", true}};
        bare.match().seed = 5;
    }
    // The session ends while the match it plays in still exists, since bare is destroyed only
    // after this body.
    ~OneSide() { session.end(); }
    // Completes a record with what an honest friend would always say, but only where the key is
    // missing, so a test can still send a wrong revision or stadium.
    void hear(Json record) {
        for (const auto& [key, value] : said.items()) if (!record.contains(key)) record[key] = value;
        client.received.emit(std::move(record));
    }
    void step() {
        // Without these the silent friend would age with each step, and the tests would end up in
        // the handling of a lost connection.
        client.peer_present = true;                      // and has just been heard
        client.peer_age = 0;
        client.last_good = client.clock;
        session.frame_step(STEP);
        session.physics_step(STEP);
        bare.match().physics_step(STEP);
    }

    BareMatch bare;
    BatteryCoop& session;
    BatteryClient& client;
    Json said;
};

// The friend reports ready first and then the pitcher starts. One step later the outgoing record
// carries the name of this start, which the friend's records have to quote.
struct PitchersSide : OneSide {
    PitchersSide() : OneSide("P") {
        hear({{"ready", true}});
        session.press_action();
        EXPECT_TRUE(session.playing());
        step();
        epoch = json::text(json::at(client.outgoing, "start"));
    }
    std::string epoch;
};

// From the windup of the first pitch to somewhere in the play that follows.
std::vector<std::string> pictures(int count) {
    BareMatch bare;
    bare.match().seed = 5;
    bare.match().start_match("");
    std::vector<std::string> taken;
    for (int i = 0; int(taken.size()) < count; ++i) {
        bare.match().advance(STEP);
        // One picture a second, the first after a single step: 20 pictures reach about 19 s into
        // the match.
        if (i % 60 != 0) continue;
        MatchSnapshot picture = capture(bare.match());
        // The guest compares these two with his own, so they are set to the values he has.
        picture.gameplay_revision = gameplay_revision();
        picture.stadium_id = "classic";
        taken.push_back(encode(picture));
    }
    return taken;
}

}  // namespace

TEST(MatchSnapshot, ArrivesAsItWas) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 5;
    match.start_match("");
    // 100 s of play, looked at every 500 steps, which makes 12 snapshots.
    for (int i = 0; i < 6000; ++i) {
        match.advance(STEP);
        if (i % 500 != 0) continue;
        const MatchSnapshot sent = capture(match);
        const std::string text = encode(sent);
        const auto came = decode_snapshot(text);
        ASSERT_TRUE(came) << i;
        EXPECT_LT(text.size(), 15000u);
        EXPECT_EQ(came->rules, sent.rules);
        EXPECT_EQ(came->phase, sent.phase);
        EXPECT_EQ(came->runners.size(), sent.runners.size());
        EXPECT_LT(glm::distance(came->ball.position, sent.ball.position), 1e-4);
        for (size_t slot = 0; slot < 9; ++slot) {
            const MatchSnapshot::Body &before = sent.actors[slot], &after = came->actors[slot];
            ASSERT_EQ(after.turns.size(), before.turns.size());
            EXPECT_LT(glm::distance(after.node.origin, before.node.origin), 1e-4f);
            // A rotation and its negative are the same turn, hence the absolute value. The bound
            // allows about half a degree per bone.
            for (size_t bone = 0; bone < before.turns.size(); ++bone)
                EXPECT_GT(std::abs(glm::dot(after.turns[bone], before.turns[bone])), 0.99999f);
        }
    }
}

TEST(MatchSnapshot, IsDroppedWholeWhenItIsTooLongOrCut) {
    const std::string sound = pictures(1).front();
    ASSERT_TRUE(decode_snapshot(sound));
    EXPECT_FALSE(decode_snapshot(""));
    EXPECT_FALSE(decode_snapshot(sound.substr(0, sound.size() / 2)));
    // Padded to exactly one character over the limit.
    EXPECT_FALSE(decode_snapshot(sound + std::string(MatchSnapshot::LONGEST_TEXT + 1 - sound.size(), 'A')));
    // So many zeros pack into a very short text, so its length cannot give it away; it has to be
    // refused for what comes out of it.
    EXPECT_FALSE(decode_snapshot(base64(gzip(Bytes(600000, 0)))));
}

TEST(HostileRecords, LeaveTheCatchersDeviceAsItIs) {
    const std::vector<std::string> sound = pictures(20);
    OneSide guest("C");
    Json hello = {{"start", "1-A"}};
    guest.hear({{"ready", false}});
    guest.session.press_action();                        // he is ready
    guest.hear(hello);
    ASSERT_TRUE(guest.session.playing());

    // Two kinds of raw material: whole records as text, and pictures already unpacked. A change to
    // packed bytes would mostly fail at the checksum, so pictures are changed unpacked and packed
    // again, to get past gzip and into the decoder.
    std::vector<std::string> samples, packed;
    for (const std::string& picture : sound) {
        const auto bytes = gunzip(*from_base64(picture), 512000);
        packed.emplace_back(bytes->begin(), bytes->end());
        const Json record = {{"start", "1-A"}, {"frame", picture}, {"ack", 3}, {"finished", Json::object()}};
        samples.push_back(json::write(record));
    }
    Random random(7);
    int taken = 0;
    for (int i = 0; i < 10000; ++i) {
        if (i % 2 == 0) {                                // the picture itself, well packed
            const std::string changed = mutant(random, packed);
            const std::string text = base64(gzip(Bytes(changed.begin(), changed.end())));
            const bool possible = decode_snapshot(text).has_value();
            const GameState before = guest.bare.match().rules;
            guest.hear({{"start", "1-A"}, {"frame", text}});
            taken += possible;
            // A picture that cannot be decoded must leave the rules exactly as they were, at once
            // and not just after the next step.
            ASSERT_TRUE(possible || guest.bare.match().rules == before) << i;
        } else if (auto record = json::parse(mutant(random, samples)); record && record->is_object()) {
            guest.hear(*record);
        }
        // Ten rounds go by between steps, so several records may arrive before the session acts on
        // them.
        if (i % 10 == 0) guest.step();
    }
    // Of the 5000 changed pictures at least one must have been refused, or the check above would
    // have tested nothing.
    EXPECT_LT(taken, 5000);
    // After all that the guest still tells a wrong picture from a right one: he waits, giving a
    // mismatch as the reason and answering with a revision that is not his own, and the next good
    // picture sets him playing again.
    guest.hear({{"start", "1-A"}, {"frame", "of another build"}});
    guest.step();
    EXPECT_EQ(guest.session.wait().why, "구장·버전 불일치");
    EXPECT_NE(json::whole(json::at(guest.client.outgoing, "gameplay_revision")), gameplay_revision());
    guest.hear({{"start", "1-A"}, {"frame", sound.back()}});
    guest.step();
    EXPECT_EQ(guest.session.wait().why, "");
    EXPECT_TRUE(guest.session.playing());
}

TEST(HostileRecords, LeaveThePitchersMatchAsItIs) {
    PitchersSide host;
    // A full record as a catcher sends it, with movement, view, events and a call, so that the
    // changes reach each of these.
    const std::string own = json::write(
        {{"epoch", host.epoch}, {"loaded", true}, {"move", {0.5, -0.5}}, {"look", {0.1, 0.2}}, {"aim", {0.1, 0.8}},
         {"block", true}, {"events", {{{"id", 4}, {"op", "throw_begin"}}, {{"id", 5}, {"op", "recover"}}}},
         {"call", {{"serial", 2}, {"confirmed", true}, {"kind", 0}, {"x", 0.1}, {"y", 0.9}, {"plate", 1}}}});
    Random random(7);
    for (int i = 0; i < 10000; ++i) {
        // What no longer parses, or is no object, is passed over, since hear needs keys to fill
        // in.
        if (auto record = json::parse(mutant(random, {own})); record && record->is_object()) host.hear(*record);
        if (i % 10 == 0) host.step();
    }
    const DemoMatch& match = host.bare.match();
    // One infinite or undefined number taken from a record would stay in his position for good, so
    // looking once at the end is enough.
    EXPECT_TRUE(is_finite(match.stage.catching.body->world_position()));
    EXPECT_EQ(match.rules.completed_plates, 0);          // nobody has pitched
    EXPECT_EQ(match.rules.outs, 0);
}
