// The whole game from its first node on, without graphics, as the program runs it.
#include "scripts/runtime/boot.h"

#include <gtest/gtest.h>

#include <mutex>
#include <set>

#include "engine/core/log.h"
#include "engine/app/application.h"
#include "engine/app/preload.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/visual/model.h"
#include "scripts/ballpark/dugout_broadcast.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/match_start.h"
#include "scripts/practice/umpire_director.h"
#include "scripts/runtime/loading_screen.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

// Exit code of a run with these switches of the game. play runs beside it, anew after each start.
static int run_game(const TemporaryFolder& folder, std::vector<std::string> switches,
                    const std::function<Task<void>(Boot&)>& play = {},
                    const std::string& resources = checkout::folder()) {
    // The engine reads what stands before the lone "--", the game what follows it. User data goes
    // to the test's own folder, so no run sees the profile of another test.
    std::vector<std::string> texts{"game", "--headless", "--fixed-fps", "--resources=" + resources,
                                   "--user-data=" + folder.path.string(), "--", "--skip-warmup"};
    texts.insert(texts.end(), switches.begin(), switches.end());
    std::vector<char*> pointers;
    // These point into the strings of texts, which must not grow or change from here on.
    for (std::string& text : texts) pointers.push_back(text.data());
    // The command line is one for the whole process and the run replaces it, so it is put back for
    // the tests that follow.
    const CommandLine before = command_line();
    const int code = Application::run(int(pointers.size()), pointers.data(), {}, [&](Application& application) {
        Boot& boot = application.view().make<Boot>("Boot");
        // play is a coroutine that reads its captures through the callable. The caller holds that
        // until run_game has returned, so it outlives every frame of the task.
        if (play) application.view().make<Node>("Play").run(play(boot));
    });
    command_line() = before;
    return code;
}

// Three starts in one run: play begins again with each park, and parks, which lives outside it,
// tells by its length which start this is. Only the third quits with 5, so the exit code shows
// that all were reached.
TEST(Boot, AnotherParkStartsEverythingAnew) {
    const TemporaryFolder folder;
    std::vector<std::string> parks;
    bool captured = false;
    const auto play = [&](Boot& boot) -> Task<void> {
        Tree& tree = *boot.tree();
        while (!boot.stadium || !boot.stadium->runtime_ready) co_await tree.next_frame();
        Stadium& stadium = *boot.stadium;
        parks.push_back(stadium.stadium_id);
        // captured outlives the start as a real pointer would. The start before this one ended
        // with it hidden, so leaving the old park must have given it back.
        EXPECT_FALSE(captured) << "the new start does not know that the pointer is hidden";
        device().capture_mouse = [&](bool on) { captured = on; };
        stadium.routes.go(destination::FreeRoam{.coached = true});
        co_await tree.wait_frames(150);  // the coach has hit a ball
        EXPECT_TRUE(stadium.fungo->ball_live());
        // A park that does not exist is refused. Choosing the one he stands in is accepted but
        // must start nothing anew, or the list at the end would hold that park twice.
        EXPECT_EQ(stadium.apply_stadium_selection("moon"), Error::invalid_parameter);
        EXPECT_EQ(stadium.apply_stadium_selection(stadium.stadium_id), Error::ok);
        co_await tree.next_frame();
        if (parks.size() == 3) {
            device().quit(5);
            co_return;
        }
        // Hides the pointer. Together with the pause below it is the worst state to leave a park
        // in, and the next start has to get going all the same.
        InputEvent press = InputEvent::mouse(MouseButton::right, {700, 300}, true);
        tree.send(press);
        EXPECT_TRUE(captured);
        tree.paused = true;  // as an open dialog leaves it
        EXPECT_EQ(stadium.apply_stadium_selection(parks.size() == 1 ? "dome" : "community"), Error::ok);
    };
    EXPECT_EQ(run_game(folder, {}, play), 5);
    EXPECT_EQ(parks, (std::vector<std::string>{"classic", "dome", "community"}));
}

TEST(Boot, AnUnattendedRunOpensTheLobbyOnlyWhereAskedTo) {
    const TemporaryFolder folder;
    bool opened = false;
    const auto look = [&](Boot& boot) -> Task<void> {
        Tree& tree = *boot.tree();
        while (!boot.stadium || !boot.stadium->runtime_ready) co_await tree.next_frame();
        co_await tree.wait_frames(2);
        opened = boot.stadium->demo_menu->visible();
        device().quit(0);
    };
    // A plan for the fungo makes the run an unattended one and keeps the lobby shut; --public-demo
    // opens it even then.
    const std::pair<std::vector<std::string>, bool> runs[] = {
        {{}, true}, {{"--fungo-plan=fly"}, false}, {{"--fungo-plan=fly", "--public-demo"}, true}};
    for (const auto& [switches, opens] : runs) {
        run_game(folder, switches, look);
        EXPECT_EQ(opened, opens) << switches.size() << " switches";
    }
}

TEST(Boot, PicturesThatCannotBeSavedFailTheRun) {
    const TemporaryFolder folder;
    const std::string place = (folder.path / "pictures").string();
    const LogCapture log;
    // Without graphics there is nothing to take a picture of. Both ways of asking for some must
    // say so in the exit code instead of ending as if all were well.
    EXPECT_EQ(run_game(folder, {"--capture-character", "--capture-dir=" + place}), 1);
    EXPECT_EQ(run_game(folder, {"--demo-plan=liner", "--demo-capture=" + place}), 1);
}

// As in a browser: part of the resources comes while the game runs.
class RestOnItsWay : public testing::Test {
protected:
    RestOnItsWay() {
        // Takes the place of the real download: a test changes rest, and the game sees that as
        // progress. It begins with a quarter arrived, and an empty State means that everything is
        // there.
        arrival::ask = [this] { return rest; };
        for (const char* list : {"scenes/later", "scenes/park", "scenes/sent_later"}) {
            // The mark "plain:" is six characters long and no part of the file's name, so it is
            // cut off before names are compared.
            for (const std::string& name : Preload::read_list(list))
                _later.push_back(name.starts_with("plain:") ? name.substr(6) : name);
        }
        files::resource_read = [this](std::string_view name, const Bytes&) {
            // The lock lets reads from several threads add to the one set.
            const std::lock_guard lock(_mutex);
            const auto comes_later = [name](const std::string& one) {
                // An entry that ends in a slash stands for a whole folder, so "a/b/" matches
                // "a/b/c". Any other entry must be the very name.
                return one.ends_with('/') ? name.starts_with(one) : name == one;
            };
            // Once all has arrived nothing can be read too early, so only what is read before that
            // is noted.
            if (!arrival::whole() && std::ranges::any_of(_later, comes_later)) too_early.emplace(name);
        };
    }
    ~RestOnItsWay() override {
        // Both hooks hold this fixture, so they must go before it does.
        arrival::ask = {};
        files::resource_read = {};
    }
    const TemporaryFolder folder;
    arrival::State rest{0.25};
    std::set<std::string> too_early;

    // All has come: until the game has read what it needs of it at once.
    Task<void> it_arrives(Boot& boot) {
        // The order counts: rest is whole first, then the callback is asked for. It is given up
        // after 2000 frames, so a game that never notices fails here instead of hanging. The three
        // frames at the end leave others who waited time to act.
        rest = {};
        bool told = false;
        arrival::then(boot, [&told] { told = true; });
        for (int frame = 0; !told && frame < 2000; ++frame) co_await boot.tree()->next_frame();
        EXPECT_TRUE(told);
        co_await boot.tree()->wait_frames(3);
    }

private:
    std::mutex _mutex;
    std::vector<std::string> _later;
};

TEST_F(RestOnItsWay, TheLobbyDoesWithoutItAndEverythingElseWaits) {
    const auto play = [&](Boot& boot) -> Task<void> {
        Tree& tree = *boot.tree();
        while (!boot.stadium || !boot.stadium->runtime_ready || boot.screen) co_await tree.next_frame();
        DemoMenu& menu = *boot.stadium->demo_menu;
        // The user folder is new, so there is no player yet and the lobby asks for his name before
        // it shows its home page.
        EXPECT_EQ(menu.state.page, "identity");
        co_await tree.wait_frames(30);
        EXPECT_TRUE(menu.links.profile.set_identity("한결", "바람골", "KR", "").ok);
        menu.show_home();
        co_await tree.wait_frames(30);
        EXPECT_EQ(menu.state.page, "home");
        // These pages must do with what came first: no loading screen may appear, and too_early,
        // looked at after the run, must stay empty.
        for (const PageId page : std::initializer_list<PageId>{"modes", "positions", "quests", "attendance"}) {
            menu.open_page(page);
            co_await tree.wait_frames(10);
            EXPECT_EQ(menu.state.page, page);
        }
        menu.show_home();
        co_await tree.wait_frames(3);
        EXPECT_FALSE(boot.screen);

        // The shop needs the rest. He stays on the home page behind the loading screen, which
        // shows the quarter that has arrived.
        menu.open_page("shop");
        co_await tree.wait_frames(3);
        EXPECT_EQ(menu.state.page, "home");
        EXPECT_TRUE(boot.screen);
        // ASSERT_ would need a plain return, which a coroutine cannot have. The checks here go on
        // after a failure, so each looks at the pointer itself first.
        EXPECT_EQ(boot.screen ? boot.screen->progress : 0, 0.25);
        rest.interrupted = true;
        co_await tree.wait_frames(2);
        const auto* phase = boot.screen ? boot.screen->find_first<Label>("Phase") : nullptr;
        EXPECT_TRUE(phase && phase->text().starts_with("다운로드가 중단됐습니다"));
        // A second wish while the first still waits. Neither may be lost: after the arrival both
        // the shop's page and the practice are there.
        menu.leave(destination::SkillPractice{destination::SkillPractice::Kind::batting});
        co_await tree.wait_frames(3);
        EXPECT_FALSE(boot.stadium->practice());

        co_await it_arrives(boot);
        EXPECT_FALSE(boot.screen);
        EXPECT_EQ(menu.state.page, "shop");
        EXPECT_TRUE(boot.stadium->practice());
        device().quit(7);
    };
    EXPECT_EQ(run_game(folder, {}, play), 7);
    EXPECT_EQ(too_early, std::set<std::string>()) << "these belong to what a browser gets first";
}

TEST_F(RestOnItsWay, WhoWaitsForItCanGoBackAndAMatchIsBegunAllTheSame) {
    const auto play = [&](Boot& boot) -> Task<void> {
        Tree& tree = *boot.tree();
        while (!boot.stadium || !boot.stadium->runtime_ready || boot.screen) co_await tree.next_frame();
        DemoMenu& menu = *boot.stadium->demo_menu;
        EXPECT_TRUE(menu.links.profile.set_identity("한결", "바람골", "KR", "").ok);
        menu.show_home();
        // First a page of the lobby is waited for, then a way out of it. Back must end either wait
        // at home.
        for (const bool leaves : {false, true}) {
            if (leaves) menu.leave(destination::SkillPractice{destination::SkillPractice::Kind::batting});
            else menu.open_page("practice");
            co_await tree.wait_frames(3);
            auto* const back = boot.screen ? boot.screen->find_first<Button>("Back") : nullptr;
            if (back) back->pressed.emit();
            co_await tree.wait_frames(3);
            // The screen is gone by now, so back is only asked whether it was found and no longer
            // followed.
            EXPECT_TRUE(back && !boot.screen && menu.visible());
            EXPECT_EQ(menu.state.page, "home");
        }
        menu.state.position = "P";
        match_start::begin(menu, destination::Match{"P"});
        co_await tree.wait_frames(3);
        co_await it_arrives(boot);
        EXPECT_EQ(menu.state.page, "pitch_loadout");
        EXPECT_TRUE(menu.state.next_match);
        // The practice he turned back from must not open now that the rest has come; only the
        // match he asked for last goes on.
        EXPECT_FALSE(boot.stadium->practice());
        device().quit(6);
    };
    EXPECT_EQ(run_game(folder, {}, play), 6);
}

// As on a second visit, when the browser has all of it: some wait for it already, others find it there.
TEST_F(RestOnItsWay, TheParkIsWholeWheneverItCame) {
    for (const char* moment : {"while the park is built", "in the lobby"}) {
        // The round before left everything arrived, so the quarter is set again.
        rest = {0.25};
        const auto play = [&](Boot& boot) -> Task<void> {
            Tree& tree = *boot.tree();
            const bool early = std::string_view(moment) != "in the lobby";
            // The early moment is when the walker exists but the park is not ready yet; the late
            // one is when the lobby is open and the loading screen gone.
            while (!boot.stadium || (early ? !boot.stadium->walker : !boot.stadium->runtime_ready || boot.screen))
                co_await tree.next_frame();
            const Stadium& stadium = *boot.stadium;
            EXPECT_FALSE(stadium.runtime_ready && early);
            // The screens belong to what is still to come. That there are none now shows that the
            // two found later were added after the arrival.
            EXPECT_EQ(stadium.dugout_tv_screens.size(), 0u);
            rest = {};
            while (!stadium.runtime_ready || boot.screen) co_await tree.next_frame();
            co_await it_arrives(boot);
            EXPECT_EQ(stadium.dugout_broadcast->screens.size(), 2u) << moment;
            EXPECT_TRUE(stadium.officials->plate->model) << moment;
            EXPECT_TRUE(stadium.find_child("ZentrofalBase2")->find_first<MeshInstance>()) << moment;
            device().quit(9);
        };
        EXPECT_EQ(run_game(folder, {}, play), 9);
    }
}

TEST_F(RestOnItsWay, WhoWearsSomethingOfItGetsItBeforeTheLobby) {
    // Written before the run, so the game finds a player who already wears a glove from the part
    // that comes later.
    files::write_whole(folder.path / "demo_profile.json",
                       R"({"version": 1, "shop_owned": ["glove_navy_04"], "equipped_glove": "glove_navy_04"})");
    const auto play = [&](Boot& boot) -> Task<void> {
        co_await boot.tree()->wait_frames(60);
        // Sixty frames without a park: it is not built until the glove can be read, and too_early
        // shows that nobody tried before.
        EXPECT_FALSE(boot.stadium);
        rest = {};
        while (!boot.stadium) co_await boot.tree()->next_frame();
        device().quit(8);
    };
    EXPECT_EQ(run_game(folder, {}, play), 8);
    EXPECT_EQ(too_early, std::set<std::string>());
}

// The resources by links, with one file damaged.
static void link_all_but(const std::filesystem::path& from, const std::filesystem::path& to,
                         std::filesystem::path damaged) {
    // Follows the damaged path one part at a time. For assets/player/fielder.glb the top folder is
    // linked but for assets, which becomes a real folder, then player likewise, and at the end a
    // false fielder.glb is written. Were a folder on that path a link, the writing would hit the
    // checkout itself.
    const auto first = *damaged.begin();
    std::filesystem::create_directories(to);
    for (const auto& entry : std::filesystem::directory_iterator(from)) {
        const auto name = entry.path().filename();
        if (name != first) {
            std::filesystem::create_symlink(entry.path(), to / name);
        } else if (entry.is_directory()) {
            link_all_but(entry.path(), to / name, damaged.lexically_relative(first));
        } else {
            files::write_whole(to / name, "damaged");
        }
    }
}

TEST(Boot, ADamagedPlayerModelIsTold) {
    const TemporaryFolder folder;
    link_all_but(checkout::folder(), folder.path / "resources", "assets/player/fielder.glb");
    // Models are kept from run to run. Without this the good one from an earlier test would be
    // used and the damaged file never read; the same call after the run keeps the damaged one from
    // later tests.
    models::forget_all();
    const auto play = [&](Boot& boot) -> Task<void> {
        while (!boot.stadium && !boot.screen->error_visible) co_await boot.tree()->next_frame();
        // 6 means that the error was shown, 1 that the park was built in spite of the damage.
        device().quit(boot.stadium ? 1 : 6);
    };
    EXPECT_EQ(run_game(folder, {}, play, (folder.path / "resources").string()), 6);
    models::forget_all();
    // The run has set the root to the folder that is about to be deleted.
    files::set_resource_root(checkout::folder());
}
