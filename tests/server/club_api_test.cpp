/*
 * Puts requests to the club service as a game would and checks what it answers. The fixture owns a
 * folder and a clock; ask() sends one operation, refusal() boils the answer down to an error code,
 * and the other helpers build players, clubs and reports out of these two. What the service knows
 * has to be in the folder, so a restart() in the middle of a test shows that it was written down.
 * Time passes only where a test changes the clock, which ends seasons and lets the next report in.
 */
#include "server/club_api.h"

#include <fstream>
#include <sstream>

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

using namespace server;

namespace {

struct Club : testing::Test {
    TemporaryFolder folder;
    double now = 1'800'000'000;
    // Declared after the folder and the clock because start() uses the folder at once. The service
    // reads the clock through this fixture, so a change of now reaches it without a restart.
    std::unique_ptr<ClubApi> api = start();

    std::unique_ptr<ClubApi> start() {
        return std::make_unique<ClubApi>(folder.path, [this] { return now; });
    }
    void restart() {
        // The old service has to be gone before a new one opens the same folder; assigning alone
        // would build the second while the first still lives.
        api.reset();
        api = start();
    }
    Json ask(const std::string& token, const std::string& op, Json fields = Json::object()) {
        // The envelope is merged last and wins over fields of the same name. Refusals come with
        // status 200 too; the code is in the body.
        fields.update({{"protocol", 1}, {"op", op}, {"token", token}});
        const Reply reply = api->answer({.method = "POST", .path = "/api/club", .body = fields});
        EXPECT_EQ(reply.status, 200);
        return reply.body;
    }
    // "" when it was done, else the code.
    std::string refusal(const std::string& token, const std::string& op, const Json& fields = Json::object()) {
        const Json reply = ask(token, op, fields);
        return json::is_true(reply["ok"]) ? "" : reply.value("error", "none");
    }
    std::string newcomer(const std::string& name = "김선수") {
        return ask("", "register", {{"name", name}}).value("token", "");
    }
    // Goes around ask() because the household belongs to the request and not to its body. The
    // answer is not looked at.
    void enter_draft(const std::string& token, const std::string& household) {
        api->answer({.body = {{"protocol", 1}, {"op", "draft_enter"}, {"token", token}}, .household = household});
    }
    std::string owner(const std::string& club) {
        const std::string token = newcomer();
        EXPECT_EQ(refusal(token, "club_create", {{"name", club}}), "");
        return token;
    }
    std::string id(const std::string& token) { return ask(token, "me")["me"].value("id", ""); }
    std::string report(const std::string& token, Json changes = Json::object()) {
        // A sound report, of which a test changes just the part it is about.
        Json match = {{"position", "CF"}, {"at_bats", 4}, {"hits", 2}, {"home_runs", 1}, {"win", true}, {"level", 3}};
        match.update(changes);
        return refusal(token, "report_match", match);
    }
};

}  // namespace

TEST_F(Club, KnowsAPlayerByHisTokenAndKeepsOnlyItsHash) {
    const std::string token = newcomer("  김선수 ");
    EXPECT_EQ(token.size(), 48u);
    restart();
    EXPECT_EQ(ask(token, "me")["me"]["name"], "김선수");
    // As long as a real token, so it is refused for being unknown and not for its length.
    EXPECT_EQ(refusal(std::string(48, 'a'), "me"), "auth");
    EXPECT_EQ(refusal("", "me"), "auth");
    // Nothing, blanks alone (U+3164 is a Hangul filler that looks empty), too many characters, and
    // a line break.
    for (const std::string name : {"", " \u3164 ", "열일곱 글자나 되는 긴 이름이에요", "두\n줄"}) {
        EXPECT_EQ(refusal("", "register", {{"name", name}}), "invalid_name") << name;
    }
    // Searches the raw bytes of whatever the service wrote, so the token would be found in any of
    // its files.
    for (const auto& file : std::filesystem::directory_iterator(folder.path)) {
        std::stringstream text;
        text << std::ifstream(file.path()).rdbuf();
        EXPECT_EQ(text.str().find(token), std::string::npos) << file.path();
    }
}

TEST_F(Club, KeepsWhatIsAnsweredTogetherWholeOrNotAtAll) {
    std::string first, second, third;
    api->together([&] {
        first = owner("하나");
        second = newcomer();
        // The second request already sees the club founded a moment ago in the same batch, and its
        // refusal does not undo the rest.
        EXPECT_EQ(refusal(second, "club_create", {{"name", "하나"}}), "name_taken");
        EXPECT_EQ(refusal(second, "club_create", {{"name", "둘둘"}}), "");
    });
    EXPECT_ANY_THROW(api->together([&] {
        third = owner("셋셋");
        throw std::runtime_error("the disk is full");
    }));
    // The token was handed out inside the batch that failed, so its player must be gone together
    // with his club.
    EXPECT_EQ(refusal(third, "me"), "auth");
    EXPECT_EQ(report(first), "");
    // Asking after 28 days closes the season and grants the reward. The failed batch takes that
    // back, so the next asking has to close it again and must end with one reward, not with none
    // or two.
    now += 28 * 24 * 3600;
    EXPECT_ANY_THROW(api->together([&] {
        ask(first, "me");  // the season is over
        throw std::runtime_error("the disk is full");
    }));
    EXPECT_EQ(ask(first, "me")["rewards"].size(), 1u);
    restart();
    EXPECT_EQ(ask(first, "me")["club"]["name"], "하나");
    EXPECT_EQ(ask(second, "me")["club"]["name"], "둘둘");
}

TEST_F(Club, ReportsMakeAPlayersValueAndComeThreeMinutesApart) {
    const std::string token = newcomer();
    const int before = ask(token, "me")["me"]["value"];
    EXPECT_EQ(report(token), "");
    const Json card = ask(token, "me")["me"];
    EXPECT_EQ(card["position"], "CF");
    EXPECT_EQ(card["level"], 3);
    EXPECT_DOUBLE_EQ(card["avg"], 0.5);
    EXPECT_EQ(card["home_runs"], 1);
    EXPECT_GT(card["value"], before);

    // 179 seconds are one too few and 180 are enough. The restart between shows that the time of
    // the last report is stored.
    now += 179;
    restart();
    EXPECT_EQ(report(token), "too_soon");
    now += 1;
    // Merged into 4 at bats, 2 hits and 1 home run: 5 hits exceed the at bats, 3 home runs exceed
    // the hits. The wait is over by now, so the refusal is about the content.
    const Json unsound[] = {{{"hits", 5}}, {{"at_bats", 21}},  {{"home_runs", 3}},  {{"hits", -1}, {"home_runs", -1}},
                            {{"level", 0}}, {{"hits", "2"}},   {{"at_bats", 2.5}},  {{"position", "DH"}}};
    for (const Json& changes : unsound) EXPECT_EQ(report(token, changes), "invalid_report") << changes;
    EXPECT_EQ(ask(token, "me")["me"], card);
    // Accepted at the same moment as the refusals above, so an unsound report does not start the
    // wait anew.
    EXPECT_EQ(report(token, {{"at_bats", 4.0}}), "") << "some write whole numbers so";
}

TEST_F(Club, AnOwnerSignsPlayersFromTheDraftMarketUntilHisRosterIsFull) {
    const std::string boss = owner("서울 별"), player = newcomer();
    // The same name as the boss's club once blanks are left out.
    EXPECT_EQ(refusal(newcomer(), "club_create", {{"name", "서울별 "}}), "name_taken");
    EXPECT_EQ(refusal(newcomer(), "club_create", {{"name", "a"}}), "invalid_name");
    EXPECT_EQ(refusal(boss, "club_create", {{"name", "부산"}}), "in_club");
    EXPECT_EQ(refusal(boss, "draft_enter"), "in_club");

    const Json him = {{"player_id", id(player)}};
    EXPECT_EQ(refusal(boss, "club_buy", him), "not_available");
    EXPECT_EQ(refusal(player, "draft_enter"), "");
    // Entering again is no error, and the market below still lists him once.
    EXPECT_EQ(refusal(player, "draft_enter"), "");
    EXPECT_TRUE(ask(player, "me")["me"]["in_draft"]);
    EXPECT_EQ(ask(boss, "draft_list")["players"].size(), 1u);
    EXPECT_EQ(refusal(newcomer(), "club_buy", him), "no_club");
    EXPECT_EQ(refusal(boss, "club_buy", him), "");
    restart();
    EXPECT_EQ(refusal(boss, "club_buy", him), "not_available");
    EXPECT_EQ(refusal(player, "club_buy", him), "not_owner");
    const Json club = ask(player, "me")["club"];
    EXPECT_EQ(club["name"], "서울 별");
    EXPECT_EQ(club["owner_id"], id(boss));
    EXPECT_EQ(club["roster"].size(), 2u);

    // The roster has two, so size is what it would grow to: 3 to 15 fit, the sixteenth is refused.
    for (int size = 3; size <= 16; ++size) {
        const std::string next = newcomer();
        refusal(next, "draft_enter");
        EXPECT_EQ(refusal(boss, "club_buy", {{"player_id", id(next)}}), size <= 15 ? "" : "roster_full");
    }
    // Still in the market is the sixteenth player, whom the full roster left there. The founder
    // had entered as well, so without his removal there would be two.
    const std::string founder = newcomer();
    refusal(founder, "draft_enter");
    refusal(founder, "club_create", {{"name", "부산"}});
    EXPECT_EQ(ask(boss, "draft_list")["players"].size(), 1u) << "a founder is no more for sale";
}

TEST_F(Club, WhoEntersManyPlayersIntoTheDraftHidesNobody) {
    const std::string boss = owner("하나");
    const auto shown = [&](const std::string& name) {
        int count = 0;
        const Json market = ask(boss, "draft_list");
        for (const Json& player : market["players"]) count += player["name"] == name;
        return count;
    };
    // Two who come alone are followed by 240 entries from two crowds: one in a single household,
    // the other under 120 households that begin with the same twelve digits.
    for (const char* home : {"203.0.113.7", "20010db800010002"}) enter_draft(newcomer("혼자"), home);
    for (int i = 0; i < 120; ++i) {
        now += 1;
        enter_draft(newcomer("무리"), "198.51.100.7");
        enter_draft(newcomer("떼"), "20010db80002" + std::to_string(1000 + i));  // each in a network of its own
    }
    EXPECT_EQ(shown("혼자"), 2);
    EXPECT_EQ(shown("무리") + shown("떼"), 48) << "there is room for them, too";
    // The list was 50 long, 2 and 48. These 28 and the first two take 30 of it, and of the 20 that
    // remain one crowd gets half.
    for (int i = 0; i < 28; ++i) enter_draft(newcomer("하나씩"), "192.0.2." + std::to_string(i));
    EXPECT_EQ(shown("혼자"), 2);
    EXPECT_EQ(shown("무리"), 10);
}

TEST_F(Club, ASeasonsFirstClubsArePaidOnce) {
    const std::string first = owner("하나"), second = owner("두리"), none = owner("세나"), loner = newcomer();
    report(first);
    report(second);
    report(none, {{"win", false}});
    report(loner);
    // Past the 180 seconds between reports, so the first club wins twice and has 6 points against
    // 3.
    now += 200;
    report(first);
    const Json before = ask(first, "me");
    EXPECT_EQ(before["table"][0], Json({{"name", "하나"}, {"points", 6}}));
    EXPECT_EQ(before["table"][1]["points"], 3);
    // The clock starts on 2027-01-15, and 28 days later is 2027-02-12.
    EXPECT_EQ(before["season_ends"].get<std::string>().substr(0, 10), "2027-02-12");

    now += 3 * 28 * 24 * 3600;  // two seasons pass without a match
    restart();
    const Json after = ask(first, "me");
    // Seasons 1, 2 and 3 have ended, but only the first was played in, so there is one trophy and
    // one reward.
    EXPECT_EQ(after["season"], 4);
    EXPECT_EQ(after["club"]["points"], 0);
    EXPECT_EQ(after["club"]["trophies"].size(), 1u);
    EXPECT_EQ(after["rewards"].size(), 1u);
    EXPECT_EQ(ask(first, "claim_rewards")["diamonds"], 300);
    restart();
    EXPECT_EQ(ask(first, "claim_rewards")["diamonds"], 0);
    EXPECT_TRUE(ask(first, "me")["rewards"].empty());
    EXPECT_EQ(ask(second, "claim_rewards")["diamonds"], 200);
    // It played and lost, so it has no points and is paid nothing, though a third place was free.
    EXPECT_EQ(ask(none, "claim_rewards")["diamonds"], 0);
}

TEST_F(Club, DoesADealOnceAndAnswersItAlike) {
    const std::string boss = newcomer(), player = newcomer();
    const Json founding = {{"deal", "a"}, {"name", "서울 별"}};
    EXPECT_EQ(refusal(boss, "club_create", founding), "");
    restart();
    // He owns a club by now, yet the repeated deal gets its first answer; a new deal, "b", is
    // refused with in_club.
    EXPECT_EQ(refusal(boss, "club_create", founding), "");
    EXPECT_EQ(refusal(boss, "club_create", {{"deal", "b"}, {"name", "부산"}}), "in_club");
    EXPECT_EQ(refusal(player, "outcome", {{"deal", "a"}}), "not_asked") << "it is another's";

    refusal(player, "draft_enter");
    // Asking for the outcome of a deal that has not arrived settles it as not done, so the signing
    // below is refused even though the player is for sale.
    EXPECT_EQ(refusal(boss, "outcome", {{"deal", "c"}}), "not_asked");
    const Json signing = {{"deal", "c"}, {"player_id", id(player)}};
    EXPECT_EQ(refusal(boss, "club_buy", signing), "not_asked") << "it came late: he was told that it did not";
    EXPECT_FALSE(ask(player, "me")["club"].is_object());

    report(boss);
    now += 28 * 24 * 3600;
    EXPECT_EQ(ask(boss, "claim_rewards", {{"deal", "d"}})["diamonds"], 300);
    restart();
    EXPECT_EQ(ask(boss, "outcome", {{"deal", "d"}})["diamonds"], 300);
    // The stored answer again, not a second payment: the new deal "e" finds nothing left.
    EXPECT_EQ(ask(boss, "claim_rewards", {{"deal", "d"}})["diamonds"], 300);
    EXPECT_EQ(ask(boss, "claim_rewards", {{"deal", "e"}})["diamonds"], 0);
    EXPECT_EQ(refusal(boss, "claim_rewards", {{"deal", std::string(65, 'x')}}), "invalid_deal");
    EXPECT_TRUE(ask(boss, "me", {{"deal", "d"}}).contains("me")) << "who only looks makes no deal";
}

TEST_F(Club, AClockThatWasWrongOnceLeavesNoEndlessSeason) {
    const std::string player = newcomer();
    const auto season = [&] {
        const Json me = ask(player, "me");
        return std::pair(me["season"].get<int>(), me["season_ends"].get<std::string>().substr(0, 10));
    };
    const double right = now;
    EXPECT_EQ(season(), std::pair(1, std::string("2027-02-12")));
    // A minute after 1970 began, as on a machine whose clock is not set yet.
    now = 60;
    restart();
    EXPECT_EQ(season().first, 1) << "just switched on";
    now = right + 400 * 24 * 3600;
    const int skipped = season().first;
    // The season's number does not go back with the clock, but its end does; otherwise this season
    // would last more than 400 days.
    now = right;
    restart();
    EXPECT_EQ(season(), std::pair(skipped, std::string("2027-02-12")));
}

TEST(ClubApi, FirstStartedBeforeTheTimeWasKnownBeginsWithTheFirstSeason) {
    const TemporaryFolder folder;
    double now = 60;
    ClubApi api(folder.path, [&] { return now; });
    // The clock is put right before the first request. Counted from the old time, more than 700
    // seasons of 28 days would have passed.
    now = 1'800'000'000;
    const Json token = api.answer({.body = {{"protocol", 1}, {"op", "register"}, {"name", "김"}}}).body["token"];
    const Json me = api.answer({.body = {{"protocol", 1}, {"op", "me"}, {"token", token}}}).body;
    EXPECT_EQ(me["season"], 1);
    EXPECT_EQ(me["season_ends"].get<std::string>().substr(0, 10), "2027-02-12");
}
