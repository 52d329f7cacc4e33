// What is left of a player's progress when the disk is full, the program is killed or a file is damaged.
#include <gtest/gtest.h>

#include <csignal>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/io/json.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/play_ending.h"
#include "scripts/profile/match_ledger.h"
#include "scripts/referee/match_checkpoint.h"
#include "support/own_standing.h"
#include "support/saved_file.h"
#include "support/visitor.h"

using namespace engine;
namespace fs = std::filesystem;

// Each test begins in the lobby with the course behind him. The tests compare, damage and put back
// the files in folder, and a further start() plays the part of the next launch.
struct Progress : testing::Test, Visitor {
    Progress() {
        enter_lobby();
        skip_course();
    }
    // Up to the last out of a league match that he pitches.
    DemoMatch& play_match() {
        DemoMatch& match = *stadium->demo_match;
        stadium->demo_profile->select_character("pitcher");
        stadium->season.start("바람골");
        stadium->routes.go(destination::SeasonMatch{"P"});
        // One pitch and a score of 1:5 are put in by hand. They come back in the books as one
        // pitch thrown and one win, since the second number is his side's.
        match.pitcher_book->states[MatchScene::TEAM].record_pitch("1", 0);
        match.rules.score = {1, 5};
        return match;
    }
    bool shows(std::string_view text) {
        return std::ranges::any_of(tree.root().all<Label>(), [&](const Label* label) {
            return label->visible_in_tree() && label->text().find(text) != std::string::npos;
        });
    }
};

// The next start finds it played to its last plate, or finds its result; never a part of it, nor the same twice.
TEST_F(Progress, AMatchOutlivesAKillAtAnyStepOfItsEnd) {
    DemoMatch& match = play_match();
    // A copy of the folder from before the end of the match, so that each round of the loop sets
    // out from the same files.
    const TemporaryFolder before;
    fs::copy(folder.path, before.path, fs::copy_options::recursive);
    files::set_user_root(folder.path);
    int steps = 0, results = 0;
    // Round 0 kills the child at its first call of before_change, round 1 at the second, and so
    // on. The loop ends with the round whose child gets through finish_match() and leaves by
    // itself.
    for (bool killed = true; killed; ++steps) {
        const pid_t game = fork();
        if (game == 0) {
            files::before_change = [left = steps]() mutable {
                if (left-- == 0) raise(SIGKILL);
            };
            match.ending->finish_match();
            // _exit() runs no destructors and no exit handlers, so the child writes nothing beyond
            // what finish_match() wrote.
            _exit(0);
        }
        int status = 0;
        waitpid(game, &status, 0);
        killed = WIFSIGNALED(status);

        // New objects read the folder as the next start would. Those of the parent are of no use
        // here: the match ended in the child's memory, not in theirs.
        DemoProfile profile;
        SeasonProgress season;
        CareerProgress career;
        ASSERT_TRUE(profile.load_profile() && season.load_progress() && career.load_progress()) << "step " << steps;
        const auto left = MatchCheckpoint::read();
        EXPECT_TRUE(!left || left->match_id == match.match_id);
        // With no checkpoint, or with one marked as finished, the match is over and must stand in
        // each book exactly once after enter_left_over(), whether or not the child had entered it
        // before it died. Otherwise it must stand in none, and the checkpoint stays. The bool over
        // is compared as the number 1 or 0.
        const bool over = !left || left->rules.finished;
        results += over;
        MatchLedger{profile, season, career}.enter_left_over();
        EXPECT_EQ(profile.games, over) << "step " << steps;
        EXPECT_EQ(profile.pitcher_career.total_pitches, over) << "step " << steps;
        EXPECT_EQ(own_standing(season).w, over) << "step " << steps;
        EXPECT_EQ(json::whole(career.data["games_total"]), over) << "step " << steps;
        EXPECT_EQ(bool(MatchCheckpoint::read()), !over) << "step " << steps;

        for (const auto& entry : fs::directory_iterator(folder.path)) fs::remove_all(entry);
        fs::copy(before.path, folder.path, fs::copy_options::recursive);
    }
    // These counts show that the kills took place. Were before_change not called, the first child
    // would end by itself and the loop would stop after a single round.
    EXPECT_GT(steps, 20);
    EXPECT_GT(results, 15);
}

TEST_F(Progress, AFullDiskIsToldAndTheResultSavedOnceThereIsRoom) {
    DemoMatch& match = play_match();
    rlimit room;
    getrlimit(RLIMIT_FSIZE, &room);
    // With a file size limit of zero a write that would make a file longer fails, much as on a
    // full disk. SIGXFSZ has to be ignored, or the first such write would end the process. The
    // hard limit is kept as it was, so the soft one can be raised again.
    const rlimit none{0, room.rlim_max};
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &none);
    match.ending->finish_match();
    for (int i = 0; i < 300 && page().empty(); ++i) step();
    // The conditions run in this order: the retry is pressed while there is still no room, and
    // must then be offered again. The outcome is checked after the limit and the signal handler
    // have been put back.
    const bool told = page() == "results" && shows("저장 공간을 확인해 주세요") && press("다시 저장") && seen("다시 저장");
    setrlimit(RLIMIT_FSIZE, &room);
    std::signal(SIGXFSZ, before);
    EXPECT_TRUE(told);
    EXPECT_TRUE(MatchCheckpoint::read()) << "it can be played to its end again";
    EXPECT_TRUE(press("다시 저장"));
    EXPECT_TRUE(shows("코인")) << "what he earned";
    EXPECT_TRUE(press("시즌으로"));
    EXPECT_EQ(stadium->demo_profile->games, 1);
    EXPECT_EQ(own_standing(stadium->season).w, 1);
    EXPECT_FALSE(MatchCheckpoint::read());
}

TEST_F(Progress, AResultThatNobodySawIsShownAtTheNextStart) {
    DemoMatch& match = play_match();
    // The result is saved without its page being shown, and start() takes the place of the next
    // launch. Showing it there must not enter the match a second time.
    match.save_result();
    start();
    EXPECT_EQ(page(), "results");
    EXPECT_TRUE(shows("5 : 1"));
    EXPECT_EQ(stadium->demo_profile->games, 1);
    EXPECT_TRUE(press("로비로"));
    EXPECT_FALSE(MatchCheckpoint::read());
}

TEST_F(Progress, ADamagedProfileCostsWhatWasInItAndNothingMore) {
    const fs::path path = stadium->demo_profile->save_path;
    stadium->season.start("바람골");
    // The file breaks off after its first 700 bytes. These same bytes must be found set aside at
    // the end.
    const std::string half = saved_text(path).substr(0, 700);
    files::write_whole(path, half);
    start();
    EXPECT_TRUE(shows("원본을 보존했습니다"));
    EXPECT_TRUE(press("계속"));
    EXPECT_EQ(page(), "identity");
    enter_lobby();
    EXPECT_EQ(page(), "home");
    EXPECT_TRUE(stadium->season.has_season());
    EXPECT_EQ(text_set_aside(path), half);
    start();
    EXPECT_EQ(page(), "home");
    EXPECT_FALSE(seen("계속")) << "it is told once";
}

TEST_F(Progress, APlayerWhoseFileCannotBeOpenedTodayIsBackTomorrow) {
    const fs::path path = stadium->demo_profile->save_path, away = folder.path / "away";
    const std::string stored = saved_text(path);
    fs::rename(path, away);
    // Opening a link that points to itself fails with an error other than that of a missing file,
    // so this is not the case of a newcomer without a profile.
    fs::create_symlink(path, path);  // which nobody can open
    start();
    EXPECT_TRUE(shows("이번 게임은 저장되지 않습니다"));
    EXPECT_TRUE(press("계속"));
    enter_lobby();
    EXPECT_TRUE(shows("저장되지 않는 게임"));
    files::set_user_root(folder.path);
    EXPECT_TRUE(fs::is_symlink(path)) << "nobody has written over it";
    fs::rename(away, path);
    start();
    EXPECT_EQ(page(), "home");
    EXPECT_EQ(saved_text(path), stored);
}

TEST_F(Progress, ASecondGameSaysThatItKeepsNothingAndPlays) {
    const std::string stored = saved_text(stadium->demo_profile->save_path);
    files::forgo_user_root(Error::busy);
    start();
    EXPECT_TRUE(shows("이미 실행 중"));
    EXPECT_TRUE(press("계속"));
    EXPECT_TRUE(shows("저장되지 않는 게임"));
    EXPECT_TRUE(stadium->demo_profile->set_difficulty(2).ok);
    start();
    EXPECT_FALSE(seen("계속")) << "another park is no other game";
    // The new difficulty outlives start() in the memory of the process, while the file still holds
    // the text from before the test.
    EXPECT_EQ(stadium->demo_profile->difficulty, 2);
    files::set_user_root(folder.path);
    EXPECT_EQ(saved_text(stadium->demo_profile->save_path), stored);
}
