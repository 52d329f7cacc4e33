/*
 * Runs the whole application inside a test, headless, offscreen or with a window that SDL does not
 * show. Each test passes command-line texts and a start function to Application::run(), which
 * returns the exit code once the game has called quit(). What happens over several frames is a
 * coroutine run by a node named Game. User data goes into a temporary folder, so that no run finds
 * what another left.
 */
#include "engine/app/application.h"

#include <gtest/gtest.h>
#ifdef __unix__
#include <SDL.h>
#include <sys/resource.h>
#endif

#include "engine/io/files.h"
#include "engine/os/device.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

TEST(Application, WithoutGraphicsItStepsRestartsAndQuits) {
    const TemporaryFolder folder;
    std::string data = "--user-data=" + folder.path.string();
    char name[] = "game", headless[] = "--headless", fps[] = "--fixed-fps=30";
    char* texts[] = {name, headless, fps, data.data()};
    int starts = 0;
    std::vector<uint64_t> ticks;
    // The coroutine reaches its captures through this lambda object, so the lambda must live until
    // run() has returned.
    const auto play = [&](Application& application) -> Task<void> {
        Tree& tree = application.tree();
        co_await tree.wait_frames(3);
        ticks.push_back(tree.ticks());
        // At 30 frames a second, 60 ticks a second make 2 a frame, so three frames give 6. With
        // 120 it is 4 a frame, and three more frames give 18.
        device().set_physics_rate(120);
        co_await tree.wait_frames(3);
        ticks.push_back(tree.ticks());
        // The first start restarts and the second ends with 7. The tick count goes on over the
        // restart: 18 + 12 = 30, then 42.
        starts == 1 ? application.restart() : application.quit(7);
    };
    const int code = Application::run(4, texts, {}, [&](Application& application) {
        ++starts;
        EXPECT_TRUE(application.view().children().empty());
        EXPECT_EQ(application.renderer(), nullptr);
        application.view().make<Node>("Game").run(play(application));
    });
    EXPECT_EQ(code, 7);
    EXPECT_EQ(starts, 2);
    // 60 ticks a second, then 120; the new start keeps the rate.
    EXPECT_EQ(ticks, (std::vector<uint64_t>{6, 18, 30, 42}));
    // The wish to quit must not outlast the run, or a later one in the same program would find it
    // set.
    EXPECT_FALSE(device().quit);
    EXPECT_EQ(Application::current(), nullptr);
}

TEST(Application, FramesAreCappedWhereNoScreenWaits) {
    const TemporaryFolder folder;
    std::string data = "--user-data=" + folder.path.string();
    char name[] = "game", offscreen[] = "--offscreen", size[] = "--size=64x64";
    char* texts[] = {name, offscreen, size, data.data()};
    double seconds = 0;
    const auto play = [&](Application& application) -> Task<void> {
        const double start = clocks::seconds();
        // Forty frames at 60 a second take about 0.67 s. The limit of 0.5 s leaves room for a cap
        // of up to 80.
        co_await application.tree().wait_frames(40);
        seconds = clocks::seconds() - start;
        application.quit();
    };
    EXPECT_EQ(Application::run(4, texts, {}, [&](Application& application) {
        application.view().make<Node>("Game").run(play(application));
    }), 0);
    EXPECT_GT(seconds, 0.5);  // 60 a second, and a little more
}

#ifdef __unix__  // which has windows that nobody sees
TEST(Application, AKeyThatWasHeldAsTheWindowWentAwayIsHeldNoMore) {
    const TemporaryFolder folder;
    std::string data = "--user-data=" + folder.path.string(), resources = "--resources=" + checkout::folder();
    char name[] = "game", size[] = "--size=64x64";
    char* texts[] = {name, size, data.data(), resources.data()};
    // SDL reads this as it starts its video, so it is set before run() and taken back after it for
    // later tests.
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    // The second value is a window event or a scancode, depending on the type. SDL copies the
    // event into its queue, so a local one is enough.
    const auto happens = [](SDL_EventType type, int what) {
        SDL_Event event{};
        event.type = type;
        if (type == SDL_WINDOWEVENT) event.window.event = uint8_t(what);
        else event.key.keysym.scancode = SDL_Scancode(what);
        SDL_PushEvent(&event);
    };
    const auto play = [&](Application& application) -> Task<void> {
        Tree& tree = application.tree();
        int lost = 0;
        tree.focus_lost.connect([&] { ++lost; });
        // Losing the focus and being hidden must each release the key. No key-up is sent, so the
        // window event alone has to do it, and the next round gains the focus and presses the key
        // again.
        for (const int leaves : {SDL_WINDOWEVENT_FOCUS_LOST, SDL_WINDOWEVENT_HIDDEN}) {
            happens(SDL_WINDOWEVENT, SDL_WINDOWEVENT_FOCUS_GAINED);
            happens(SDL_KEYDOWN, SDL_SCANCODE_W);
            co_await tree.wait_frames(2);
            EXPECT_TRUE(device().focused && tree.key_held(Key::w));
            happens(SDL_WINDOWEVENT, leaves);
            co_await tree.wait_frames(2);
            // Either one left true fails here: the device must know that the focus is gone, and
            // the tree that the key is up.
            EXPECT_FALSE(device().focused || tree.key_held(Key::w));
        }
        EXPECT_EQ(lost, 2);
        application.quit();
    };
    EXPECT_EQ(Application::run(4, texts, {}, [&](Application& application) {
        application.view().make<Node>("Game").run(play(application));
    }), 0);
    unsetenv("SDL_VIDEODRIVER");
}

// It can be forbidden there.
TEST(Application, AFileThatMayNotGrowIsAFailedSaveAndNoMore) {
    const TemporaryFolder folder;
    std::string data = "--user-data=" + folder.path.string();
    char name[] = "game", headless[] = "--headless";
    char* texts[] = {name, headless, data.data()};
    EXPECT_EQ(Application::run(3, texts, {}, [&](Application& application) {
        rlimit before;
        getrlimit(RLIMIT_FSIZE, &before);
        // Just the soft limit is lowered, because a process without privileges cannot raise its
        // hard limit again.
        const rlimit small{4096, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        // 10000 bytes do not fit into 4096. Beyond the limit the system sends SIGXFSZ, which ends
        // a process that neither ignores nor handles it, so getting an error back also shows that
        // the program lives on.
        EXPECT_EQ(files::write_whole(files::user_path("store"), std::string(10000, 'x')), Error::cannot_write);
        // The limit holds for the whole process, so it is lifted before anything else has to
        // write.
        setrlimit(RLIMIT_FSIZE, &before);
        // No half-written file may stay behind under the final name.
        EXPECT_FALSE(files::exists(files::user_path("store")));
        application.quit();
    }), 0);
}
#endif
