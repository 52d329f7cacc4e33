// The club pages as a player taps them: with the real club server, and with one that says what the test wants.
#include <deque>
#include <mutex>
#include <thread>

#include "engine/io/json.h"
#include "engine/ui/translation.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_ending.h"
#include "scripts/network/club_api.h"
#include "scripts/referee/match_summary.h"
#include "server/club_api.h"
#include "support/lobby_visit.h"
#include "support/patience.h"
#include "support/running_server.h"
#include "support/test_server.h"
#include "support/visitor.h"

using namespace engine;

namespace {

// In the player's files.
void name_server(const std::string& url) {
    files::write_whole(files::user_path("game_server.cfg"),
                       "[server]\nhost=\"127.0.0.1\"\ntls=false\nport=" + url.substr(url.rfind(':') + 1) + "\n");
}

// One at the club pages, whose server is `url`.
struct Manager : LobbyVisit {
    // The comma in the constructors sets the order: the server's files are written first, and the
    // ClubApi is fetched from the menu after that. The base is complete by then, so the folder and
    // the menu exist.
    ClubApi& api;
    explicit Manager(const std::string& url) : api((join(url), club_office::api(*menu))) { open(); }
    explicit Manager(const test_support::RunningServer& server) : api((join(server), club_office::api(*menu))) {
        open();
    }
    // Also used to come back to the page later, which is when the tests expect unfinished business
    // with the server to be taken up again.
    void open() {
        menu->open_page("club");
        step(2);
    }
    // As a friend does: with the files that the server hands out.
    void join(const test_support::RunningServer& server) {
        using enum std::filesystem::copy_options;
        // Overwriting lets a player join a second time and have the new server's files take the
        // place of the old.
        std::filesystem::copy(server.data() / "join", folder.path, recursive | overwrite_existing);
    }
    void join(const std::string& url) { name_server(url); }
    void settle() {
        // Takes at least three steps, since a tap may not have made the api busy yet, and then
        // goes on until the answer is in. The wait is bounded at 5000 rounds of a millisecond and
        // ends without a failure of its own; the checks that follow would notice.
        for (int i = 0; i < 5000 && (api.busy || i < 3); ++i) {
            step();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        step(2);
    }
    // Taps and waits for the answer. Where a test needs something to happen before the answer, it
    // calls tap() instead.
    void press(std::string_view text) {
        tap(text);
        settle();
    }
    void type_name(const std::string& name) { menu->find_first<TextField>("ClubName")->set_text(name); }
    // Looks for a part of the text as the player reads it, after translation, and passes over
    // labels that are hidden or have a hidden parent.
    bool shows(std::string_view text) {
        for (const Label* const label : menu->all<Label>()) {
            if (label->visible_in_tree() && translation::translated(label->text()).find(text) != std::string::npos)
                return true;
        }
        return false;
    }
};

// Answers each operation as the test says; others succeed.
struct ScriptedClubs {
    // Held while a request is recorded and answered. A test that holds it keeps the answer back
    // for as long as it likes, and can change the world between the question and the answer.
    std::mutex mutex;
    std::map<std::string, std::string> answers;
    std::deque<std::string> asked;
    // Declared last, so that the handler finds the mutex and the maps ready, and so that the
    // server goes first when the struct is destroyed.
    test_support::TestServer server{[this](test_support::Connection& connection) {
        // One connection may carry several requests. An empty read ends it.
        for (std::string request; !(request = connection.read_http()).empty();) {
            // The body begins four characters after the start of the blank line that closes the
            // header.
            const std::string op = json::parse(request.substr(request.find("\r\n\r\n") + 4)).value()["op"];
            const std::lock_guard lock(mutex);
            asked.push_back(op);
            connection.reply_http(200, answers.contains(op) ? answers[op] : R"({"ok":true})");
        }
    }};
    ScriptedClubs() {
        // The client accepts a token of this length, while a short one is refused, as a test below
        // shows.
        answers["register"] = R"({"ok":true,"player_id":"1","token":")" + std::string(48, 'a') + R"("})";
        // One empty reward is enough for the button to count (1), and the equal ids make him the
        // owner of the club.
        answers["me"] = R"({"ok":true,"me":{"id":"1","name":"한결"},"rewards":[{}],"club":{"name":"바람","owner_id":"1"}})";
        answers["draft_list"] = R"({"ok":true,"players":[{"id":"2","name":"도윤","value":400}]})";
    }
};

// The clubs themselves, by the test's clock, over a line that breaks off when the test says.
struct FrailClubs {
    // The folder and the clock stand before the clubs, because start() uses both while the members
    // are being set up.
    TemporaryFolder data;
    double now = 1'800'000'000;
    std::mutex mutex;
    std::unique_ptr<server::ClubApi> clubs = start();
    int lost_requests = 0, lost_answers = 0;  // of the next that cost or bring something
    // Everything that arrives is noted, also what is then lost, so count() tells how often the
    // client has sent something.
    std::deque<std::string> asked;
    test_support::TestServer line{[this](test_support::Connection& connection) {
        for (std::string request; !(request = connection.read_http()).empty();) {
            const std::lock_guard lock(mutex);
            const Json body = json::parse(request.substr(request.find("\r\n\r\n") + 4)).value();
            const std::string op = body["op"];
            asked.push_back(op);
            // These three get through whatever the counters say, so a loss hits the operation that
            // the test means and not a refresh of the page.
            const bool asks = op == "me" || op == "draft_list" || op == "register";
            // Returning drops the connection without a reply. Here the clubs have not seen the
            // request, so nothing has changed. The counter goes down as part of the condition,
            // once for each loss.
            if (!asks && lost_requests > 0 && lost_requests--) return;
            const server::Reply reply = clubs->answer({.method = "POST", .path = "/api/club", .body = body});
            // Here the clubs have already acted and only the answer is missing. To the client this
            // looks the same as a lost request, and telling the two apart is what the test of the
            // broken line is about.
            if (!asks && lost_answers > 0 && lost_answers--) return;
            connection.reply_http(reply.status, json::write(reply.body));
        }
    }};

    std::unique_ptr<server::ClubApi> start() {
        // The clock is read through the struct, so a test that adds to `now` moves the time of the
        // running clubs.
        return std::make_unique<server::ClubApi>(data.path, [this] { return now; });
    }
    void restart() {
        const std::lock_guard lock(mutex);
        // The old clubs must be gone before new ones open the same folder. What they know
        // afterwards comes from there.
        clubs.reset();
        clubs = start();
    }
    long count(std::string_view op) { return std::ranges::count(asked, op); }
};

}  // namespace

TEST(ClubPage, LeadsFromRegistrationToAClubWithPlayers) {
    const test_support::RunningServer server;
    std::string other_id;
    {
        // A player with files of his own, gone at the end of the block. What he leaves behind is
        // his entry in the server's draft, and his id, which is copied out before he goes.
        Manager other(server);
        other.press("선수 등록 (한결)");
        other.press("드래프트 등록");
        EXPECT_TRUE(other.button("드래프트 취소"));
        other_id = other.api.player_id;
    }
    Manager owner(server);
    // Enough for a club at 300, with 100 left for the player in the draft.
    owner.profile.diamonds = 400;
    owner.press("선수 등록 (한결)");
    EXPECT_TRUE(owner.shows("소속 구단 없음"));
    // One character is too short. The refusal costs nothing: the 400 are still whole when the next
    // name is paid for. Blanks around that one are cut off.
    owner.type_name("바");
    owner.press("창설 (다이아 300)");
    EXPECT_TRUE(owner.shows("구단 이름 2~16자"));
    owner.type_name("  바람골  ");
    owner.press("창설 (다이아 300)");
    EXPECT_EQ(owner.profile.diamonds, 100);
    EXPECT_TRUE(owner.shows("바람골  ·  포인트 0"));

    ASSERT_EQ(owner.api.draft.size(), 1u);
    const int64_t price = owner.api.draft[0].value;
    // The button that signs a player bears his price.
    owner.press(std::to_string(price));
    EXPECT_EQ(owner.profile.diamonds, 100 - price);
    EXPECT_EQ(owner.api.state->club->roster.front().id, other_id);

    const int64_t value = owner.api.state->me.value;
    // This also makes the next report one that is expected. The first report uses that up, so the
    // second win is dropped without a message.
    owner.press("비공개 빠른대전");
    EXPECT_EQ(owner.menu->state.page, "positions");
    owner.api.report({.outcome = "win", .position_id = "SS", .hits = 3, .home_runs = 1, .plate_appearances = 4}, 2);
    owner.settle();
    EXPECT_GT(owner.api.state->me.value, value);
    EXPECT_EQ(owner.api.state->club->points, 3);
    owner.api.report({.outcome = "win", .position_id = "SS"}, 2);  // nobody asked for it
    owner.settle();
    EXPECT_EQ(owner.api.message, "");

    // A second profile read from the file shows that the price was written down and not just taken
    // off in memory.
    DemoProfile saved;
    saved.load_profile();
    EXPECT_EQ(saved.diamonds, 100 - price);
    owner.tree.root().add(std::make_unique<ClubApi>());
    EXPECT_EQ(owner.tree.root().find_first<ClubApi>()->token, owner.api.token);
}

TEST(ClubPage, LosesAndDoublesNoDiamonds) {
    ScriptedClubs clubs;
    Manager owner(clubs.server.url(""));
    owner.profile.diamonds = 500;
    owner.press("선수 등록 (한결)");
    // The second tap comes while the api is busy and is ignored: one purchase, and 500 - 400 =
    // 100.
    owner.tap("400");  // twice, faster than the server
    owner.press("400");
    EXPECT_EQ(std::ranges::count(clubs.asked, "club_buy"), 1);
    EXPECT_EQ(owner.profile.diamonds, 100);

    // Both operations bring the same 250, so a reward whose entry failed can still be fetched
    // later, and counting it twice would show as 600.
    clubs.answers["claim_rewards"] = clubs.answers["outcome"] = R"({"ok":true,"diamonds":250})";
    const auto profile_file = owner.profile.save_path;
    owner.profile.save_path = "/dev/null/nowhere";  // the disk is full: the server is not even asked
    owner.press("보상 받기 (1)");
    owner.profile.save_path = profile_file;
    files::forgo_user_root(Error::busy);  // nor for a second game, which forgets what it gets
    owner.press("보상 받기 (1)");
    EXPECT_EQ(std::ranges::count(clubs.asked, "claim_rewards"), 0);
    files::set_user_root(owner.folder.path);
    {
        // Holding the lock makes the order certain: the request leaves while the profile can be
        // written, and the answer comes when it cannot.
        const std::lock_guard no_answer_yet(clubs.mutex);
        owner.tap("보상 받기 (1)");
        owner.profile.save_path = "/dev/null/nowhere";  // full by the time it answers
    }
    owner.settle();
    // What could not be saved is not shown as owned either. Once the file can be written again,
    // opening the page brings the 250 in: 100 + 250 = 350.
    EXPECT_EQ(owner.profile.diamonds, 100);
    owner.profile.save_path = profile_file;
    owner.open();
    owner.settle();
    EXPECT_EQ(owner.profile.diamonds, 350);

    // A refusal from the server leaves the 500 untouched.
    clubs.answers["club_buy"] = R"({"ok":false,"error":"not_available"})";
    owner.profile.diamonds = 500;
    owner.press("400");
    EXPECT_EQ(owner.profile.diamonds, 500);
    EXPECT_TRUE(owner.shows("이미 다른 구단에 갔어요"));
}

TEST(ClubPage, SaysOnlyWhatIsTrueOfItsServer) {
    {
        LobbyVisit alone;  // with no server
        alone.menu->open_page("club");
        alone.step(2);
        EXPECT_TRUE(alone.button("선수 등록 (한결)")->disabled());
    }
    {
        Manager early("http://127.0.0.1:1");  // it is away
        early.press("선수 등록 (한결)");
        EXPECT_TRUE(early.shows("서버 연결 안 됨 (구단 서버 준비 중)"));
        EXPECT_FALSE(early.button("선수 등록 (한결)")->disabled()) << "he may try again";
    }
    ScriptedClubs clubs;
    Manager player(clubs.server.url(""));
    // The token is too short to be kept, so no file is written. The brackets in the message are
    // empty because the reply names no error.
    clubs.answers["register"] = R"({"ok":true,"token":"short"})";
    player.press("선수 등록 (한결)");
    EXPECT_EQ(player.api.message, "요청 실패 ()");
    EXPECT_FALSE(files::exists(files::user_path("club_api.cfg")));
    clubs.answers["register"] = R"({"ok":true,"token":")" + std::string(48, 'a') + R"("})";
    player.press("선수 등록 (한결)");
    // An answer of "auth" opens the registration again. Without that he would be stuck with a
    // token that nobody knows.
    clubs.answers["me"] = R"({"ok":false,"error":"auth"})";  // the server has forgotten him
    player.api.refresh();
    player.settle();
    EXPECT_TRUE(player.shows("계정을 확인하지 못했어요"));
    EXPECT_FALSE(player.button("선수 등록 (한결)")->disabled());
}

TEST(ClubPage, DoesOnceWhatGivesOrTakesWhereverTheLineBreaks) {
    FrailClubs clubs;
    const std::string url = clubs.line.url("");
    {
        Manager player(url);
        for (const char* const name : {"도윤", "서준"}) {
            // Without a token the client is a stranger again, so one manager can put two players
            // into the draft.
            player.api.token.clear();
            player.api.register_player(name);
            player.settle();
            player.press("드래프트 등록");
        }
    }
    Manager owner(url);
    owner.profile.add_diamonds(1000);
    owner.press("선수 등록 (한결)");
    owner.type_name("바람골");
    // The club is founded but the answer is lost. The client finds out what became of it without
    // sending the creation again, and pays once: 1000 - 300 = 700.
    clubs.lost_answers = 1;
    owner.press("창설 (다이아 300)");
    EXPECT_EQ(clubs.count("club_create"), 1) << "an older server would do it twice";
    EXPECT_TRUE(owner.shows("바람골  ·  포인트 0"));
    EXPECT_EQ(owner.profile.diamonds, 700);

    const int64_t price = owner.api.draft.at(0).value;
    clubs.lost_requests = 1;  // nothing has happened, and nothing will until he presses again
    owner.press(std::to_string(price));
    EXPECT_TRUE(owner.shows("요청이 서버에 닿지 않았어요. 다시 눌러 주세요"));
    EXPECT_EQ(owner.profile.diamonds, 700);
    EXPECT_EQ(owner.api.draft.size(), 2u);
    // Two losses take the answer to the purchase and the one to the question that follows it, so
    // the client cannot know the outcome and leaves the 700 as they are.
    clubs.lost_answers = 2;  // it has happened, and nobody says so
    owner.press(std::to_string(price));
    EXPECT_TRUE(owner.shows("서버의 답을 받지 못했어요. 다시 연결되면 결과를 확인해요"));
    EXPECT_EQ(owner.profile.diamonds, 700);
    clubs.restart();
    owner.profile.load_profile();  // and so does the game
    // Neither side may rely on memory now, as both have been read from disk again. The press
    // settles the earlier purchase instead of making another: the price is paid once, and the
    // roster is the owner and one player.
    owner.press(std::to_string(price));  // he tries again
    EXPECT_EQ(owner.profile.diamonds, 700 - price);
    EXPECT_EQ(owner.api.state->club->roster.size(), 2u);

    // Stands in for the quick match button, for without it the report would be dropped.
    owner.api.quick_pending = true;
    // The first report is lost on its way, the second is counted but its answer is lost, the third
    // is answered. The clubs have to recognise it as the same match, or the 3 points would become
    // 6.
    clubs.lost_requests = clubs.lost_answers = 1;
    owner.api.report({.outcome = "win", .match_id = "7", .position_id = "SS"}, 1);
    owner.settle();
    for (int again = 0; again < 3; ++again) {
        // Moves the clubs' clock on between the attempts, so that the points are also checked
        // later and not just right after the report.
        clubs.now += 200;
        owner.open();
        owner.settle();
        EXPECT_EQ(owner.api.state->club->points, 3) << "the match counts once";
    }
    EXPECT_EQ(clubs.count("report_match"), 3) << "lost, its answer lost, answered";
    // After four weeks on the clubs' clock, one reward is waiting.
    clubs.now += 28 * 24 * 3600;
    owner.open();
    owner.settle();
    const auto profile_file = owner.profile.save_path;
    {
        const std::lock_guard no_answer_yet(clubs.mutex);
        owner.tap("보상 받기 (1)");
        owner.profile.save_path = "/dev/null/nowhere";  // the game ends between the answer and its entry
    }
    owner.settle();
    for (int again = 0; again < 2; ++again) {
        // Reads the good file again, as a restarted game would. The reward of 300 has to come in
        // once and be on file: 700 - price + 300 = 1000 - price, the same in both rounds.
        owner.profile.load_profile(profile_file);
        owner.open();
        owner.settle();
        EXPECT_EQ(owner.profile.diamonds, 1000 - price);
    }
    // A deal stays in the profile while its outcome is open. None may remain, or it would be taken
    // up again.
    EXPECT_TRUE(owner.profile.club_deals.empty());
}

TEST(ClubPage, AQuickMatchCountsForHisClub) {
    FrailClubs clubs;
    Visitor owner;
    name_server(clubs.line.url(""));
    owner.enter_lobby();
    owner.skip_course();
    owner.stadium->demo_profile->add_diamonds(300);
    DemoMenu& menu = *owner.stadium->demo_menu;
    // Like settle() above, but stepping the whole stadium. The api is fetched from the menu at
    // every call.
    const auto settle = [&] {
        const ClubApi& api = club_office::api(menu);
        owner.step(2);
        for (Patience wait(5000); wait(api.busy);) {
            owner.step();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        owner.step(2);
    };
    menu.open_page("club");
    settle();
    EXPECT_TRUE(owner.press("선수 등록 (한결)"));
    settle();
    owner.write("구단 이름", "바람골");
    EXPECT_TRUE(owner.press("창설 (다이아 300)"));
    settle();
    EXPECT_TRUE(owner.press("비공개 빠른대전") && owner.press("경기 입장"));
    DemoMatch& match = *owner.stadium->demo_match;
    for (Patience wait(200); wait(!match.active);) owner.step();
    // The win is put straight into the rules and the match is finished from there, so no inning
    // has to be played.
    match.rules.winner = MatchScene::TEAM;
    match.ending->finish_match();
    // The results page shows that the match has run through its own ending, which is the way the
    // report takes here.
    for (Patience wait(300); wait(owner.page() != "results");) owner.step();
    menu.open_page("club");
    settle();
    EXPECT_EQ(clubs.count("report_match"), 1);
    EXPECT_EQ(club_office::api(menu).state->club->points, 3);
}

// The two servers started one after the other share this folder, so the second is the same server
// to its players although it listens elsewhere.
TEST(ClubPage, KeepsARegistrationForEachServerWhereverItStands) {
    const TemporaryFolder data;
    auto server = std::make_unique<test_support::RunningServer>(std::vector<std::string>(), data.path);
    Manager player(*server);
    player.press("선수 등록 (한결)");
    const std::string first = player.api.token;

    ScriptedClubs other;
    player.join(other.server.url(""));
    player.open();
    player.settle();
    // Without a token for this server the page sends nothing at all, not even a question about the
    // player.
    EXPECT_TRUE(other.asked.empty()) << "he is a stranger there, and tells nothing";
    player.press("선수 등록 (한결)");
    EXPECT_EQ(player.api.token, std::string(48, 'a'));

    // The first server has to let go of the folder before the second one opens it.
    server.reset();
    server = std::make_unique<test_support::RunningServer>(std::vector<std::string>(), data.path);  // at another port
    player.join(*server);
    player.open();
    player.settle();
    EXPECT_EQ(player.api.token, first);
    EXPECT_TRUE(player.shows("소속 구단 없음"));

    // What was kept when there was but one goes to the first that is met.
    files::write_whole(files::user_path("club_api.cfg"), "[club]\ntoken=\"" + first + "\"\nplayer_id=\"1\"\n");
    // Adds a new ClubApi at every call, so the token comes from the files and not from an earlier
    // one's memory.
    const auto token_there = [&] { return player.tree.root().add(std::make_unique<ClubApi>()).token; };
    EXPECT_EQ(token_there(), first);
    player.join(other.server.url(""));
    // The old entry has been given to the first server by now. A later one must not get it too, or
    // it would be told another server's token.
    EXPECT_EQ(token_there(), "");
    player.join(*server);
    EXPECT_EQ(token_there(), first);
    set_trust_store("");
}

TEST(ClubPage, TellsWhoWasSignedFromTheDraft) {
    ScriptedClubs clubs;
    Manager player(clubs.server.url(""));
    // He has to be seen in the draft first. The news comes from the change between two answers: in
    // the draft before, in a club now. His id differs from the owner's, so it is not a club he
    // founded.
    clubs.answers["me"] = R"({"ok":true,"me":{"id":"7","in_draft":true}})";
    player.press("선수 등록 (한결)");
    clubs.answers["me"] = R"({"ok":true,"me":{"id":"7"},"club":{"name":"바람","owner_id":"1"}})";
    player.open();
    player.settle();
    EXPECT_TRUE(player.shows("드래프트 영입: 바람"));
}
