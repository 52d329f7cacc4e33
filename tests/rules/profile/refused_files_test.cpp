// What becomes of the player's files that are there and sound, but cannot be opened for a while.
#include <gtest/gtest.h>

#include <fstream>

#include <unistd.h>

#include "engine/io/json.h"
#include "scripts/platform/settings_store.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/pitch_form_profile.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"
#include "support/saved_file.h"

using namespace engine;
namespace fs = std::filesystem;

// While it lives, nobody may read the file; also root, who otherwise may read all.
class NobodyReads {
public:
    explicit NobodyReads(const fs::path& path) : _path(path) {
        // Another user can replace a file only if he may write to its folder. Without this the
        // file would survive because of the folder, and the test would prove nothing about the
        // game.
        fs::permissions(path.parent_path(), fs::perms::all);  // where it could be written over
        fs::permissions(path, fs::perms::none);
        // Root is not held back by permission bits, so it becomes user 65534. Anyone else stays
        // who he is, as a mode of none shuts out the owner too.
        EXPECT_EQ(seteuid(_user == 0 ? 65534 : _user), 0);
    }
    ~NobodyReads() {
        // The user comes back first, since only the owner or root may change the mode.
        EXPECT_EQ(seteuid(_user), 0);
        fs::permissions(_path, fs::perms::owner_all);
    }
    NobodyReads(const NobodyReads&) = delete;
    NobodyReads& operator=(const NobodyReads&) = delete;

private:
    fs::path _path;
    // Initialized before the constructor's body runs, so it holds the user from before the switch.
    uid_t _user = geteuid();
};

// Everything that a player keeps is read, changed and saved.
static void play_a_day(const std::string& match) {
    // The match name goes into the data of each save, so a file written on another day would
    // differ from the stored text.
    settings_store::update([&](SettingsFile& file) { file.set("ui", "match", match); });
    DemoProfile profile;
    profile.load_profile();
    EXPECT_TRUE(profile.set_identity(match, match, "KR", "").ok);
    SeasonProgress season;
    season.load_progress();
    EXPECT_TRUE((season.has_season() || season.start("팀")) && season.bind_match(match, "SS"));
    CareerProgress career;
    career.load_progress();
    MatchSummary played;
    played.outcome = "win";
    played.match_id = match;
    EXPECT_TRUE(career.finish_match(played));
    const fs::path forms = files::user_path("pitch_forms.cfg");
    // The slot follows from the length of the name: "one" gives 3 % 3 = 0, "another" and "a third"
    // give 7 % 3 = 1.
    EXPECT_EQ(PitchFormProfile(forms).save_form(int(match.size()) % 3, PitchFormProfile::PRESETS[1].form), Error::ok);
    MatchCheckpoint left = MatchCheckpoint::read().value_or(MatchCheckpoint());
    left.role = "SS";
    left.character = "normal";
    left.match_id = match;
    EXPECT_TRUE(left.save());
}

TEST(RefusedFiles, KeepTheirPlaceAndTheGameKeepsNothingThatDay) {
    const TemporaryFolder folder;
    play_a_day("one");
    std::map<fs::path, std::string> stored;
    for (const auto& entry : fs::directory_iterator(folder.path)) stored[entry.path()] = saved_text(entry.path());
    ASSERT_EQ(stored.size(), 6u);
    for (const auto& [path, text] : stored) {
        SCOPED_TRACE(path.filename());
        // Setting the root again clears the cannot_open state that a refused file leaves behind.
        files::set_user_root(folder.path);  // another day
        {
            const NobodyReads refused(path);
            // The expectations inside hold here as well: saving reports success although one file
            // is refused, so the player can go on.
            play_a_day("another");
            EXPECT_EQ(files::user_root_state(), Error::cannot_open);
            play_a_day("a third");
            EXPECT_EQ(DemoProfile().load_profile(), true) << "what was played can be read as long as it goes on";
        }
        files::set_user_root(folder.path);
        // Read after the permissions are back, this shows that the refused file was not replaced,
        // and the count below that no copy or temporary file was left.
        EXPECT_EQ(saved_text(path), text);
        EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 6) << "nothing beside them";
        // Puts all files back, so that the next refused one starts from the same day.
        for (const auto& [other, before] : stored) files::write_whole(other, before);
    }
}

TEST(RefusedFiles, CostNothingWhereTheGameKnowsWhatTheySay) {
    const TemporaryFolder folder;
    play_a_day("one");
    files::set_user_root(folder.path);
    ASSERT_EQ(files::claim_user_root(), Error::ok) << "all is known from here on";
    const fs::path path = settings_store::path();
    {
        const NobodyReads refused(path);
        // The file cannot be read now, but its contents are known since the claim, so the change
        // can be merged and written without losing the match name.
        settings_store::update([](SettingsFile& file) { file.set("audio", "volume", 0.5); });
    }
    EXPECT_EQ(files::user_root_state(), Error::ok);
    // Starting over makes the reads below come from the disk and not from what was remembered.
    files::set_user_root(folder.path);
    EXPECT_EQ(settings_store::read().text("ui", "match"), "one");
    EXPECT_EQ(settings_store::read().real("audio", "volume", 0), 0.5);
    // Now the file differs from what the game remembers. Merging into the remembered contents
    // would wipe out this text, so the next update has to be refused.
    std::ofstream(path) << "[ui]\nmatch=\"of another program\"\n";
    {
        const NobodyReads refused(path);
        settings_store::update([](SettingsFile& file) { file.set("audio", "volume", 1.0); });
        EXPECT_EQ(files::user_root_state(), Error::cannot_open);
    }
    files::set_user_root(folder.path);
    EXPECT_EQ(settings_store::read().text("ui", "match"), "of another program") << "never written over";
}

TEST(RefusedFiles, AreToldAtOnceWhereOnlyOldOnesCanBeWritten) {
    const TemporaryFolder folder;
    EXPECT_EQ(files::claim_user_root(), Error::ok);
    // Forgets the first claim, which left the in_use file behind, so that the claim below is made
    // anew.
    files::set_user_root(folder.path);
    fs::permissions(files::user_path("in_use"), fs::perms::all);
    // With 0555 the folder can be read but takes no new files, while in_use itself stays writable.
    // A claim that tested only the old file would wrongly succeed.
    fs::permissions(folder.path, fs::perms(0555));
    const uid_t user = geteuid();
    ASSERT_EQ(seteuid(user == 0 ? 65534 : user), 0);
    EXPECT_EQ(files::claim_user_root(), Error::cannot_create);
    EXPECT_EQ(seteuid(user), 0);
    // Files can be removed from the folder again only once it is writable.
    fs::permissions(folder.path, fs::perms::all);
}
