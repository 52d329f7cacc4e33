// The whole game from its first node on, without graphics, as the program runs it.
#include "scripts/runtime/boot.h"

#include <gtest/gtest.h>

#include "engine/app/application.h"
#include "engine/os/device.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/hud.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace engine;

// Exit code of a run with these switches of the game. play runs beside it, anew after each start.
static int run_game(const TemporaryFolder& folder, std::vector<std::string> switches,
                    const std::function<Task<void>(Boot&)>& play = {}) {
    std::vector<std::string> texts{"game", "--headless", "--fixed-fps", "--resources=" SOURCE_DIR,
                                   "--user-data=" + folder.path.string(), "--", "--skip-warmup"};
    texts.insert(texts.end(), switches.begin(), switches.end());
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    const CommandLine before = command_line();
    const int code = Application::run(int(pointers.size()), pointers.data(), {}, [&](Application& application) {
        Boot& boot = application.view().make<Boot>("Boot");
        if (play) application.view().make<Node>("Play").run(play(boot));
    });
    command_line() = before;
    return code;
}

TEST(Boot, AnotherParkStartsEverythingAnew) {
    const TemporaryFolder folder;
    std::vector<std::string> parks;
    bool captured = false;
    const auto play = [&](Boot& boot) -> Task<void> {
        Tree& tree = *boot.tree();
        while (!boot.stadium || !boot.stadium->runtime_ready) co_await tree.next_frame();
        Stadium& stadium = *boot.stadium;
        parks.push_back(stadium.stadium_id);
        EXPECT_FALSE(captured) << "the new start does not know that the pointer is hidden";
        device().capture_mouse = [&](bool on) { captured = on; };
        co_await tree.wait_frames(150);  // the coach has hit a ball
        EXPECT_TRUE(stadium.fungo->ball_live());
        EXPECT_EQ(stadium.apply_stadium_selection("moon"), Error::invalid_parameter);
        EXPECT_EQ(stadium.apply_stadium_selection(stadium.stadium_id), Error::ok);
        co_await tree.next_frame();
        if (parks.size() == 3) {
            device().quit(5);
            co_return;
        }
        InputEvent press = InputEvent::mouse(MouseButton::right, {700, 300}, true);
        tree.send(press);
        EXPECT_TRUE(captured);
        tree.paused = true;  // as an open dialog leaves it
        EXPECT_EQ(stadium.apply_stadium_selection(parks.size() == 1 ? "dome" : "community"), Error::ok);
    };
    EXPECT_EQ(run_game(folder, {}, play), 5);
    EXPECT_EQ(parks, (std::vector<std::string>{"classic", "dome", "community"}));
}

TEST(Boot, PicturesThatCannotBeSavedFailTheRun) {
    const TemporaryFolder folder;
    const std::string place = (folder.path / "pictures").string();
    EXPECT_EQ(run_game(folder, {"--capture-character", "--capture-dir=" + place}), 1);
    EXPECT_EQ(run_game(folder, {"--demo-plan=liner", "--demo-capture=" + place}), 1);
}
