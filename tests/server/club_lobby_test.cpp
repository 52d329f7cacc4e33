/*
 * Lets several players talk to one lobby without a network. A Player is the far end of a line:
 * ask() hands a packet to the lobby, the lobby calls send() on whomever it concerns, and the tests
 * read what arrived from last and order. The lobby takes the time from the fixture's clock and
 * does what is due in tick(), so the tests move the clock and tick by hand. Players hold a bare
 * pointer to the lobby and have to leave before it is replaced.
 */
#include "server/club_lobby.h"

#include <map>

#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "server/secrets.h"
#include "support/temporary_folder.h"

using namespace server;
using engine::Json;
namespace json = engine::json;

namespace {

// A player's game at the other end of a line.
struct Player : LineClient {
    Player(ClubLobby& to, double& time, uint64_t number, std::string from = "")
        : LineClient(number, std::move(from)), lobby(&to), now(&time) {
        lobby->connected(*this);
    }
    ~Player() override { leave(); }
    // Reports the end of the line once: the pointer is cleared, so the destructor does nothing
    // after an explicit leave().
    void leave() {
        if (lobby) lobby->closed(*this);
        lobby = nullptr;
    }
    void send(std::string_view line) override {
        // Whatever the lobby sends in these tests passes here, so the limit for a line is checked
        // everywhere.
        ASSERT_LE(line.size(), LINE_LIMIT);
        const Json packet = json::parse(line).value();
        // Just the newest packet of a type is kept; order remembers the sequence since this player
        // last asked something.
        last[packet["type"]] = packet;
        order += packet["type"].get<std::string>() + " ";
    }
    // What the lobby takes for the bytes still unsent; a test raises queue to play a slow line.
    size_t waiting() const override { return queue; }
    void close() override { is_closed = true; }

    // The code of the error, "" for "ok" and for what is not answered.
    std::string ask(const std::string& op, Json fields = Json::object()) {
        // Old errors would be taken for the answer to this packet. Packets of other types stay, so
        // last may hold something from long before.
        last.erase("error");
        order.clear();
        fields["op"] = op;
        fields["request_id"] = "7";
        lobby->line(*this, json::write(fields));
        return last.contains("error") ? last["error"].value("code", "none") : "";
    }
    // An empty token asks for a new player. The id is taken over only from a welcome, so a refused
    // line keeps its old one.
    std::string hello(const std::string& token = "", const std::string& name = "김선수") {
        const std::string refusal = ask("hello", {{"protocol", 1}, {"nickname", name}, {"token", token}});
        if (refusal.empty()) id = last["welcome"]["player_id"];
        return refusal;
    }
    std::string token() { return last["welcome"]["token"]; }
    Json& club() { return last["club"]["club"]; }
    Json& room() {  // as it is told at the latest
        *now += 0.2;
        lobby->tick();
        return last["room"]["room"];
    }
    // A player's line in the list of the room, as this player is told it; null if he is not in it.
    Json entry(const Player& of) {
        for (const Json& player : room()["players"]) {
            if (player["id"] == of.id) return player;
        }
        return nullptr;
    }

    ClubLobby* lobby;
    double* now;
    std::map<std::string, Json> last;  // by type
    std::string order, id;
    size_t queue = 0;
    bool is_closed = false;
};

struct Lobby : testing::Test {
    TemporaryFolder folder;
    double now = 1'800'000'000;
    // Declared after the folder and the clock, which start() needs, and so destroyed before them.
    std::unique_ptr<ClubLobby> lobby = start();
    uint64_t lines = 0;

    std::unique_ptr<ClubLobby> start() {
        return std::make_unique<ClubLobby>(folder.path, [this] { return now; });
    }
    // A line that is connected but has not said hello.
    std::unique_ptr<Player> line() { return std::make_unique<Player>(*lobby, now, ++lines); }
    std::unique_ptr<Player> visitor(const std::string& token = "") {
        auto player = line();
        // The number was raised by line() just before, so the first visitor of a test is called
        // 선수1.
        EXPECT_EQ(player->hello(token, "선수" + std::to_string(lines)), "");
        return player;
    }
    std::unique_ptr<Player> captain(const std::string& club) {
        auto player = visitor();
        EXPECT_EQ(player->ask("club_create", {{"name", club}}), "");
        return player;
    }
    std::unique_ptr<Player> member_of(Player& captain) {
        auto player = visitor();
        // A fresh invitation for each member; it comes in the result of the captain's "ok".
        EXPECT_EQ(captain.ask("club_invite"), "");
        EXPECT_EQ(player->ask("club_join", {{"code", captain.last["ok"]["result"]["invite"]}}), "");
        return player;
    }
    // One tick after the whole leap, however long. Negative seconds set the clock back.
    void pass(double seconds) {
        now += seconds;
        lobby->tick();
    }
};

// Two captains in one room, the first with a teammate.
struct LobbyRoom : Lobby {
    // Made in this order, since the mate needs the host's club. As members of the derived class
    // they are destroyed before the lobby, which their leaving still calls.
    std::unique_ptr<Player> host = captain("하나"), mate = member_of(*host), guest = captain("둘");
    Json code;
    void SetUp() override {
        EXPECT_EQ(host->ask("room_create"), "");
        // The code is known from the news of the room, not from the answer to room_create.
        code = {{"code", host->room()["code"]}};
        EXPECT_EQ(mate->ask("room_join", code), "");
        EXPECT_EQ(guest->ask("room_join", code), "");
    }
    void take_places() {
        EXPECT_EQ(host->ask("role", {{"role", "P"}}), "");
        EXPECT_EQ(mate->ask("role", {{"role", "C"}}), "");
        EXPECT_EQ(guest->ask("role", {{"role", "SS"}}), "");
    }
    void lock() {
        take_places();
        for (Player* player : {host.get(), mate.get(), guest.get()}) {
            EXPECT_EQ(player->ask("ready", {{"ready", true}}), "");
        }
        // Only the host's team has a pitcher and a catcher among its players. In the guest's team
        // computers do both, so the roster can be locked without his vote.
        for (Player* player : {host.get(), mate.get()}) {
            EXPECT_EQ(player->ask("pitchcom_vote", {{"mode", "catcher"}}), "");
        }
        EXPECT_EQ(host->ask("lock_roster"), "");
    }
};

}  // namespace

TEST_F(Lobby, ARenewedTokenLeavesTheOldOneValidUntilItIsUsed) {
    auto player = captain("하나");
    const std::string id = player->id, first = player->token();
    player->leave();
    std::string second, third;
    // Both times he comes with the first token, as a game does that did not get the welcome with
    // its new one.
    for (std::string* next : {&second, &third}) {  // the second welcome is lost
        player = visitor(first);
        EXPECT_EQ(player->id, id);
        EXPECT_EQ(player->last["welcome"]["club"]["name"], "하나");
        *next = player->token();
        player->leave();
    }
    lobby = start();
    // The third token replaced the second, which had not been used. The first is asked for last,
    // because it ends when the third is used.
    EXPECT_EQ(line()->hello(second), "invalid_token");
    EXPECT_EQ(visitor(third)->id, id);
    EXPECT_EQ(line()->hello(first), "invalid_token");
    lobby.reset();
}

TEST_F(Lobby, WhoIsInNoClubIsKnownAgainAndNotKept) {
    // Counts the rows in the lobby's own file, past the lobby.
    const auto players_kept = [&] {
        return Database(folder.path / "lobby.db", std::vector<std::string>(7)).rows("SELECT id FROM player").size();
    };
    auto player = visitor();
    const std::string id = player->id, first = player->token();
    player->leave();
    lobby = start();
    // After a restart and without a row, the token alone has to tell who he is.
    EXPECT_EQ(visitor(first)->id, id);
    EXPECT_EQ(players_kept(), 0u);
    std::string forged = first;
    // Flips one character to something surely different, so that the token keeps its length and
    // form.
    forged[15] = forged[15] == '0' ? '1' : '0';
    for (const std::string& token : {forged, first.substr(1), std::string("a")}) {
        EXPECT_EQ(line()->hello(token), "invalid_token") << token;
    }

    player = visitor(first);
    EXPECT_EQ(player->ask("club_create", {{"name", "하나"}}), "");
    EXPECT_EQ(players_kept(), 1u);
    const std::string second = player->token();
    player->leave();
    EXPECT_EQ(line()->hello(first), "invalid_token") << "a member has one token";
    player = visitor(second);
    EXPECT_EQ(player->id, id);
    EXPECT_EQ(player->ask("club_leave"), "");
    EXPECT_EQ(players_kept(), 0u);
    // His row went with the club, so the token he holds now has to name him by itself again.
    const std::string third = player->token();
    player->leave();
    EXPECT_EQ(visitor(third)->id, id);
}

// Players who came to a server when it still wrote down everybody.
TEST_F(Lobby, KnowsWhoWasKeptWithoutAClub) {
    const std::string token(64, 'a');
    // The lobby is closed while its file is written to. The row holds the token's hash, as the
    // lobby compares hashes.
    lobby.reset();
    Database(folder.path / "lobby.db", std::vector<std::string>(7))
        .run("INSERT INTO player (id, nickname, token) VALUES (5, '김선수', ?)", {hash_of(token)});
    lobby = start();
    auto player = visitor(token);
    EXPECT_EQ(player->id, "5");
    EXPECT_EQ(player->ask("club_create", {{"name", "하나"}}), "");
    const std::string next = player->token();
    player->leave();
    player = visitor(next);
    EXPECT_EQ(player->last["welcome"]["club"]["name"], "하나");
    EXPECT_EQ(player->ask("club_leave"), "");
    const std::string last = player->token();
    player->leave();
    EXPECT_EQ(visitor(last)->id, "5");
}

TEST_F(Lobby, ABackupThatIsPutBackKeepsEverybodyInHisClub) {
    // Somebody else uses the captain's token before he has a club and gets a renewed one for it.
    // Nothing is stored about either yet.
    auto thief = visitor();
    const std::string first = thief->token();
    thief->leave();
    now += 1;
    thief = visitor(first);
    const std::string stolen = thief->token();
    thief->leave();

    auto captain = visitor(first);
    EXPECT_EQ(captain->ask("club_create", {{"name", "하나"}}), "");
    auto mate = member_of(*captain);
    const std::string captain_id = captain->id, mate_id = mate->id;
    std::string captains = captain->token(), mates = mate->token(), older;
    const auto restart = [&](const char* from, const char* to) {
        // Both leave first, as their pointers would outlive the lobby, and the file is copied
        // while no lobby has it open.
        captain->leave();
        mate->leave();
        lobby.reset();
        std::filesystem::copy(folder.path / from, folder.path / to,
                              std::filesystem::copy_options::overwrite_existing);
        lobby = start();
    };
    restart("lobby.db", "backup.db");
    for (int day = 0; day < 3; ++day) {
        now += 86400;
        captain = visitor(captains);
        mate = visitor(mates);
        // After this, older is the token the mate has just come with and mates is the one he got
        // for it.
        older = std::exchange(mates, mate->token());
        captains = captain->token();
        captain->leave();
        mate->leave();
    }
    // The file is now three days behind and has not seen the tokens of those days, yet the newest
    // ones must be accepted.
    restart("backup.db", "lobby.db");
    now += 86400;
    EXPECT_EQ(line()->hello(stolen), "invalid_token") << "from before he had a club";
    captain = visitor(captains);
    mate = visitor(mates);
    EXPECT_EQ(captain->id, captain_id);
    EXPECT_EQ(mate->id, mate_id);
    EXPECT_EQ(mate->last["welcome"]["club"]["members"].size(), 2u);
    EXPECT_EQ(captain->ask("club_invite"), "") << "he is its captain";
    // Refused only after the newest was used above, so the order of these lines matters.
    EXPECT_EQ(line()->hello(older), "invalid_token") << "his newest has been used";
}

TEST_F(Lobby, AHouseholdChangesClubsOnlySoOften) {
    std::vector<std::unique_ptr<Player>> crowd;
    std::string last;
    // All 40 come from one household. Greeting them is free, but founding clubs is counted, and by
    // the fortieth the household has used up its share.
    for (int i = 0; i < 40; ++i) {
        crowd.push_back(std::make_unique<Player>(*lobby, now, ++lines, "203.0.113.7"));
        EXPECT_EQ(crowd.back()->hello(), "") << "newcomers are no burden";
        last = crowd.back()->ask("club_create", {{"name", "하나"}});
    }
    EXPECT_EQ(last, "rate_limited");
    // A visitor from elsewhere is not held up, and clubs may share a name here.
    EXPECT_EQ(visitor()->ask("club_create", {{"name", "하나"}}), "");

    const std::string token = crowd[0]->token();
    // The new line is connected before the old one is destroyed, but the old one is gone by the
    // time of the hello, so this is no takeover.
    crowd[0] = std::make_unique<Player>(*lobby, now, ++lines, "203.0.113.7");
    EXPECT_EQ(crowd[0]->hello(token), "");
    EXPECT_EQ(crowd[0]->token(), token) << "a new one would have to be written";
    EXPECT_EQ(crowd[0]->last["welcome"]["club"]["name"], "하나");
    // A minute later the household may change clubs again.
    now += 60;
    EXPECT_EQ(crowd.back()->ask("club_create", {{"name", "하나"}}), "");
}

TEST_F(Lobby, ASecondLineTakesOver) {
    auto first = captain("하나");
    const auto second = visitor(first->token());
    EXPECT_EQ(first->last["error"]["code"], "already_connected");
    EXPECT_EQ(first->ask("ping"), "already_connected");
    // The first line ends after the second took over. If that end counted for the player, he would
    // be shown offline below.
    first->leave();
    EXPECT_EQ(second->ask("ping"), "");
    const auto mate = member_of(*second);
    EXPECT_TRUE(mate->club()["members"][0]["online"]) << "the older line's end is not his";
}

TEST_F(Lobby, GreetsOnlyWhoSpeaksItsProtocolInTime) {
    const auto silent = line(), other = line(), long_name = line();
    EXPECT_EQ(other->ask("club_create", {{"name", "하나"}}), "hello_first");
    EXPECT_EQ(other->ask("hello", {{"protocol", 2}}), "protocol_mismatch");
    EXPECT_EQ(long_name->hello("", "스무 글자가 넘는 이름은 스무 글자로 줄어든다"), "");
    // Cut after twenty characters, blanks included.
    EXPECT_EQ(long_name->last["welcome"]["nickname"], "스무 글자가 넘는 이름은 스무 글자로");
    EXPECT_EQ(long_name->hello("", ""), "hello_twice");
    // A refused hello does not count as one: the line with the wrong protocol is closed like the
    // silent one.
    pass(16);
    EXPECT_TRUE(silent->is_closed && other->is_closed);
    EXPECT_FALSE(long_name->is_closed);
}

TEST_F(Lobby, ClubsPassFromCaptainToCaptainAndEndWithTheirLastMember) {
    auto captain = this->captain("하나");
    EXPECT_EQ(captain->order, "ok club ");
    captain->ask("club_invite");
    // Kept from before the mate was invited, to be tried by a member and then by a visitor a day
    // later.
    const Json invite = {{"code", captain->last["ok"]["result"]["invite"]}};
    const auto late = visitor(), mate = member_of(*captain);
    EXPECT_EQ(captain->club()["members"].size(), 2u);
    EXPECT_EQ(mate->ask("club_invite"), "captain_only");
    EXPECT_EQ(mate->ask("club_join", invite), "already_in_club");
    EXPECT_EQ(late->ask("club_join", {{"code", "AAAAAAAA"}}), "invite_invalid");
    pass(24 * 3600);
    EXPECT_EQ(late->ask("club_join", invite), "invite_invalid");

    EXPECT_EQ(captain->ask("club_leave"), "transfer_captain_first");
    EXPECT_EQ(captain->ask("club_transfer", {{"player_id", late->id}}), "invalid_teammate");
    EXPECT_EQ(captain->ask("club_transfer", {{"player_id", mate->id}}), "");
    EXPECT_EQ(mate->club()["owner"], mate->id);
    EXPECT_EQ(captain->ask("club_leave"), "");
    // Who has left is told an empty club, while the one who stays sees himself alone in it.
    EXPECT_EQ(captain->club(), Json::object());
    EXPECT_EQ(mate->club()["members"].size(), 1u);
    EXPECT_EQ(mate->ask("club_invite"), "");
    const Json last = {{"code", mate->last["ok"]["result"]["invite"]}};
    EXPECT_EQ(mate->ask("club_leave"), "");
    // No time has passed since this invitation was made; it is void because its club ended with
    // the last member.
    EXPECT_EQ(late->ask("club_join", last), "invite_invalid");
    EXPECT_EQ(mate->ask("club_leave"), "not_in_club");
}

TEST_F(Lobby, ARoomOpensToTheOtherClubWithItsCaptain) {
    const auto host = captain("하나"), guest = captain("둘"), third = captain("셋");
    const auto mate = member_of(*guest);
    EXPECT_EQ(mate->ask("room_create"), "captain_only");
    EXPECT_EQ(host->ask("room_create"), "");
    EXPECT_EQ(host->order, "ok room ");
    const Json code = {{"code", host->room()["code"]}};
    EXPECT_EQ(mate->ask("room_join", code), "opposing_captain_first");
    EXPECT_EQ(guest->ask("room_join", code), "");
    EXPECT_EQ(mate->ask("room_join", code), "");
    EXPECT_EQ(mate->room()["team"], 1);
    // A third club gets the same answer as for a code that does not exist.
    EXPECT_EQ(third->ask("room_join", code), "room_not_found");
    EXPECT_EQ(third->ask("room_join", {{"code", "AAAAAAAA"}}), "room_not_found");
    EXPECT_EQ(guest->ask("club_leave"), "leave_room_first");
    EXPECT_EQ(guest->ask("room_leave"), "");
    EXPECT_EQ(guest->order, "ok room_closed ");
    // His mate is still in the room, so the club still holds its side until he leaves as well.
    EXPECT_EQ(guest->ask("room_create"), "club_already_in_room");
    EXPECT_EQ(mate->ask("room_leave"), "");
    EXPECT_EQ(third->ask("room_join", code), "") << "the other club has left";

    // In the club first but at the room last: the host and the eight below fill the nine seats.
    auto ninth = member_of(*host);
    std::vector<std::unique_ptr<Player>> team;
    while (team.size() < 8) {
        team.push_back(member_of(*host));
        now += 10;
        EXPECT_EQ(team.back()->ask("room_join", code), "");
    }
    EXPECT_EQ(ninth->ask("room_join", code), "team_full");
}

TEST_F(LobbyRoom, WhoPressesWithoutEndDisturbsNobody) {
    take_places();
    // Lets news from the set-up go out first, so that only what the pressing causes is counted.
    pass(10);
    guest->order.clear();
    for (int i = 1; i <= 100; ++i) {  // three seconds
        now += 0.03;
        // The host presses on odd turns and the mate on even ones. The last are 99, where 99 % 4
        // is 3 and the host is not ready, and 100, where 0 makes the mate ready.
        EXPECT_EQ((i % 2 ? host : mate)->ask("ready", {{"ready", i % 4 < 2}}), "");
        if (i % 3 == 0) lobby->tick();
    }
    // A hundred changes in three seconds must reach the guest in 10 to 16 packets, about one in
    // 0.2 seconds. He asks nothing meanwhile, so his order is not cleared.
    int told = 0;
    for (size_t at = 0; (at = guest->order.find("room ", at)) != std::string::npos; ++at) ++told;
    EXPECT_LE(told, 16);
    EXPECT_GE(told, 10);
    EXPECT_EQ(guest->entry(*host)["ready"], false);
    EXPECT_EQ(guest->entry(*mate)["ready"], true) << "the newest";
    guest->order.clear();
    pass(10);
    EXPECT_EQ(guest->order, "") << "nothing new";
}

TEST_F(LobbyRoom, TheRosterIsLockedOnceAllAreReadyAndTheBatteriesAgree) {
    EXPECT_EQ(host->ask("ready", {{"ready", true}}), "position_first");
    take_places();
    EXPECT_EQ(mate->ask("role", {{"role", "P"}}), "role_occupied");
    EXPECT_EQ(guest->ask("role", {{"role", "P"}}), "") << "the other team has its own";
    EXPECT_EQ(guest->ask("role", {{"role", "SS"}}), "");
    EXPECT_EQ(mate->ask("ready", {{"ready", true}}), "");
    EXPECT_EQ(guest->ask("ready", {{"ready", true}}), "");
    EXPECT_EQ(host->ask("lock_roster"), "not_all_ready");
    EXPECT_EQ(host->ask("ready", {{"ready", true}}), "");
    // Missing votes count as disagreement, just as different ones do below.
    EXPECT_EQ(host->ask("lock_roster"), "pitchcom_disagreement");
    EXPECT_EQ(host->ask("pitchcom_vote", {{"mode", "pitcher"}}), "");
    EXPECT_EQ(mate->ask("pitchcom_vote", {{"mode", "catcher"}}), "");
    EXPECT_EQ(host->ask("lock_roster"), "pitchcom_disagreement");
    EXPECT_EQ(host->ask("pitchcom_vote", {{"mode", "catcher"}}), "");
    EXPECT_EQ(host->room()["pitchcom"], Json({{"agreed", true}, {"mode", "catcher"}}));
    EXPECT_TRUE(guest->room()["can_choose_ai_pitchcom"]) << "computers pitch and catch there";
    EXPECT_EQ(guest->ask("pitchcom_vote", {{"mode", "catcher"}}), "");
    EXPECT_EQ(guest->ask("lock_roster"), "captain_only");
    EXPECT_EQ(host->ask("lock_roster"), "");
    EXPECT_EQ(guest->room()["phase"], "roster_locked");
    EXPECT_EQ(guest->ask("role", {{"role", "1B"}}), "room_locked");
    EXPECT_EQ(guest->ask("ready", {{"ready", false}}), "room_locked");
    // The room opens again when a player leaves, and the mate follows as captain because he is of
    // the same club.
    EXPECT_EQ(host->ask("room_leave"), "");
    EXPECT_EQ(guest->room()["phase"], "open");
    EXPECT_EQ(guest->room()["captain"], mate->id);
}

TEST_F(LobbyRoom, TwoPlayersAgreeOnAChangeOfPitcher) {
    take_places();
    const auto other = member_of(*host);
    EXPECT_EQ(other->ask("room_join", code), "");
    EXPECT_EQ(guest->ask("pitcher_request", {{"incoming", guest->id}}), "invalid_teammate") << "nobody to replace";
    EXPECT_EQ(host->ask("pitcher_request", {{"incoming", guest->id}}), "invalid_teammate");
    EXPECT_EQ(other->ask("pitcher_request", {{"incoming", mate->id}}), "participants_only");
    // The one who asks has agreed by asking, so only the host's vote is still needed.
    EXPECT_EQ(mate->ask("pitcher_request", {{"incoming", mate->id}}), "");
    EXPECT_EQ(host->ask("pitcher_request", {{"incoming", mate->id}}), "change_pending");
    // The other team is not told of a change that is being discussed.
    EXPECT_EQ(guest->room()["pitcher_change"], Json::object());
    const auto answer = [&](Player& player, bool accept) {
        // The id is read anew for each vote, since each request gets its own.
        return player.ask("pitcher_vote", {{"change_id", host->room()["pitcher_change"]["id"]}, {"accept", accept}});
    };
    EXPECT_EQ(answer(*other, true), "participants_only");
    EXPECT_EQ(answer(*mate, true), "") << "he has agreed already";
    EXPECT_EQ(host->entry(*host)["role"], "P");
    EXPECT_EQ(answer(*host, true), "");
    EXPECT_TRUE(other->last.contains("pitcher_changed"));
    EXPECT_FALSE(guest->last.contains("pitcher_changed"));
    // The two trade places: the old pitcher takes over the catcher's role.
    EXPECT_EQ(host->entry(*host)["role"], "C");
    EXPECT_EQ(host->entry(*mate)["role"], "P");

    EXPECT_EQ(mate->ask("pitcher_request", {{"incoming", other->id}}), "");
    EXPECT_EQ(answer(*other, false), "");
    EXPECT_EQ(host->room()["pitcher_change"], Json::object());
    EXPECT_EQ(mate->ask("pitcher_request", {{"incoming", other->id}}), "");
    // Kept to vote with after its time: after a minute the change has expired, and once a new
    // request took its place the old id is unknown.
    const Json late = {{"change_id", other->room()["pitcher_change"]["id"]}, {"accept", true}};
    pass(60);
    EXPECT_EQ(other->room()["pitcher_change"], Json::object());
    EXPECT_EQ(other->ask("pitcher_vote", late), "change_expired");
    EXPECT_EQ(mate->ask("pitcher_request", {{"incoming", other->id}}), "");
    EXPECT_EQ(other->ask("pitcher_vote", late), "change_not_found");
}

TEST_F(LobbyRoom, ADroppedPlayersSeatWaitsAMinute) {
    lock();
    EXPECT_EQ(mate->ask("chat", {{"text", "안녕"}}), "");
    std::string token = mate->token();
    mate->leave();
    EXPECT_FALSE(host->club()["members"][1]["online"]);
    // One second short of the minute, he finds his seat, his role and the team's talk as they
    // were.
    pass(59);
    mate = visitor(token);
    EXPECT_EQ(mate->room()["phase"], "roster_locked");
    EXPECT_EQ(mate->entry(*mate)["role"], "C");
    EXPECT_EQ(mate->last["chat_history"]["messages"][0]["text"], "안녕");
    token = mate->token();
    mate->leave();
    pass(60);
    // The seat is given up after 60 seconds, and without him the roster is no longer locked.
    EXPECT_EQ(host->room()["players"].size(), 2u);
    EXPECT_EQ(host->room()["phase"], "open");
    mate = visitor(token);
    EXPECT_FALSE(mate->last.contains("room"));
    EXPECT_EQ(mate->ask("room_join", code), "");
    mate->leave();
    // A seat kept until a fixed time would now wait two hours longer, so it is given up instead.
    pass(-7200);
    EXPECT_EQ(host->room()["players"].size(), 2u) << "the clock was set back";
}

TEST_F(LobbyRoom, ATeamsTalkStaysInTheTeam) {
    const std::string long_text = engine::repeated("공", 240);
    // 240 characters are allowed, one more is not.
    EXPECT_EQ(host->ask("chat", {{"text", long_text + "공"}}), "invalid_text");
    // The last of these would look like a second message by somebody else.
    for (const char* text : {"", "  ", "하나\n김선수  둘"}) EXPECT_EQ(host->ask("chat", {{"text", text}}), "invalid_text");
    // Five at once are let through and the sixth is refused. The blank in front is kept, as the
    // mate's copy shows.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(host->ask("chat", {{"text", " " + std::to_string(i)}}), "");
    EXPECT_EQ(host->ask("chat", {{"text", "6"}}), "rate_limited");
    EXPECT_EQ(mate->last["chat"]["message"], Json({{"nickname", "선수1"}, {"text", " 4"}}));
    EXPECT_EQ(host->last["chat"], mate->last["chat"]);
    EXPECT_FALSE(guest->last.contains("chat"));

    for (int i = 0; i < 60; ++i) {
        now += 1;
        EXPECT_EQ(host->ask("chat", {{"text", i < 40 ? long_text : "짧게"}}), "");
    }
    const auto late = member_of(*host);
    EXPECT_EQ(late->ask("room_join", code), "");
    const Json& history = late->last["chat_history"]["messages"];
    // The 20 short messages and more than 15 of the long ones. The whole history has to fit into
    // one line, which send() checks.
    EXPECT_GT(history.size(), 35u) << "the newest, in one line";
    EXPECT_LT(history.size(), 50u);
    EXPECT_EQ(history.back()["text"], "짧게");
}

TEST_F(LobbyRoom, VoiceReachesTheTeamButNotItsSpeakerNorSlowLines) {
    const std::string sound = engine::base64(engine::Bytes(640, 7));
    const auto frame = [&](int number) { return Json{{"seq", number}, {"pcm", sound}}; };
    EXPECT_EQ(host->ask("voice", frame(0)), "voice_not_started");
    EXPECT_EQ(host->ask("voice_start"), "");
    EXPECT_EQ(host->ask("voice", frame(0)), "");
    // Sound is not confirmed, so nothing comes back to the speaker, not even his own voice.
    EXPECT_EQ(host->order, "");
    EXPECT_EQ(mate->last["voice"], Json({{"type", "voice"}, {"player_id", host->id}, {"seq", 0}, {"pcm", sound}}));
    EXPECT_FALSE(guest->last.contains("voice"));
    EXPECT_EQ(host->ask("voice", {{"seq", 1}, {"pcm", engine::base64(engine::Bytes(639, 7))}}), "invalid_voice");
    EXPECT_EQ(host->ask("voice", {{"seq", -1}, {"pcm", sound}}), "invalid_voice");
    // With this much unsent the frame is left out for the mate, who stays at number 0, and the
    // speaker gets no error.
    mate->queue = 100'000;
    EXPECT_EQ(host->ask("voice", frame(1)), "");
    EXPECT_EQ(mate->last["voice"]["seq"], 0);
    mate->queue = 0;
    // He leaves without ending his speech, so the lobby has to tell the team that it is over.
    host->leave();
    EXPECT_EQ(mate->last["voice_stop"]["player_id"], host->id);
}
