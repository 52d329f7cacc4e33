// Ball sounds, crowd and lobby music, heard through an output in memory.
#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/platform/menu_music.h"
#include "scripts/platform/settings_store.h"
#include "scripts/platform/sfx.h"
#include "scripts/platform/stadium_audio.h"
#include "support/temporary_folder.h"

namespace {

using namespace engine;

class Sounds : public testing::Test {
protected:
    Sounds() { files::set_resource_root(SOURCE_DIR); }
    void run(double seconds) {
        for (double at = 0; at < seconds - 1e-9; at += 1.0 / 60) {
            tree.frame(1.0 / 60);
            audio->update(1.0 / 60);
        }
    }
    const TemporaryFolder folder;
    std::unique_ptr<AudioDevice> audio = AudioDevice::open(AudioDevice::Output::memory);
    Tree tree;
    StadiumState now;
    ReadStadium reader = [this] { return now; };
};

struct Crowd : Sounds {
    Crowd() {
        now.runtime_ready = now.match = true;
        crowd.setup(reader);
    }
    StadiumAudio& crowd = tree.root().make<StadiumAudio>("Crowd");
};

double loudness(const Sound& sound) {
    double sum = 0;
    for (const int16_t sample : sound.samples) sum += double(sample) * sample;
    return std::sqrt(sum / double(sound.samples.size()));
}

}  // namespace

TEST_F(Sounds, Made_ones_are_the_same_every_time) {
    EXPECT_EQ(sfx::bounce()->samples, sfx::bounce()->samples);
    EXPECT_EQ(sfx::bounce()->samples.size(), 2646u);
    EXPECT_EQ(sfx::pitch_whip()->samples.size(), 3748u);
    EXPECT_GT(loudness(*sfx::bounce(true)), 1.3 * loudness(*sfx::bounce(false)));
    EXPECT_EQ(sfx::wav({-2, 0.5, 0.99999, 2})->samples, (std::vector<int16_t>{-32000, 16000, 31999, 32000}));
    for (const auto& recording : {sfx::bat_crack(), sfx::glove_pop(), sfx::mitt_pop()}) {
        EXPECT_GT(loudness(*recording), 100);
    }
}

TEST_F(Crowd, Swells_with_the_match_and_hushes_for_the_pitch) {
    run(0.5);
    EXPECT_NEAR(crowd.bed->volume_db(), -26, 0.5);
    run(1.5);
    EXPECT_DOUBLE_EQ(crowd.bed->volume_db(), -9);
    now.match_pitching = true;
    run(0.5);
    EXPECT_DOUBLE_EQ(crowd.bed->volume_db(), -11);
    now.match_frozen = true;
    run(0.1);
    const double place = crowd.bed->position();
    run(1);
    EXPECT_DOUBLE_EQ(crowd.bed->position(), place);
    now = {.runtime_ready = true, .field_practice = true};
    run(1);
    EXPECT_DOUBLE_EQ(crowd.bed->volume_db(), -17);
    crowd.respond(true);
    EXPECT_FALSE(crowd.reaction->playing());
    now = {.runtime_ready = true, .lobby_visible = true};
    run(0.1);
    EXPECT_FALSE(crowd.bed->playing());
}

TEST_F(Crowd, Answers_a_call_once_and_big_plays_always) {
    const auto level = [&] { return crowd.reaction->volume_db(); };
    run(0.1);
    crowd.verdict("strike", 0, 1);
    EXPECT_FALSE(crowd.reaction->playing());
    crowd.verdict("out", 1, 2);
    EXPECT_TRUE(crowd.reaction->playing());
    EXPECT_DOUBLE_EQ(level(), -12);
    run(1.7);
    EXPECT_FALSE(crowd.reaction->playing());  // cut off
    crowd.verdict("out", 1, 3);               // too soon
    EXPECT_FALSE(crowd.reaction->playing());
    crowd.respond(true);
    EXPECT_TRUE(crowd.reaction->playing());
    EXPECT_DOUBLE_EQ(level(), -3);
    run(5);
    crowd.verdict("out", 1, 3);               // told before
    EXPECT_FALSE(crowd.reaction->playing());
    now.user_at_bat = true;
    crowd.verdict("strikeout", 0, 4);
    EXPECT_DOUBLE_EQ(level(), -17);
    run(3);
    crowd.set_enabled(false);
    crowd.respond(true);
    EXPECT_FALSE(crowd.reaction->playing());
}

TEST_F(Sounds, Saved_volume_holds_from_the_start) {
    struct Case {
        double volume, db;
        bool muted;
    };
    for (const Case& c : {Case{0.5, -6.0206, false}, {0, -80, true}, {7, 0, false}}) {
        settings_store::update([&](SettingsFile& file) { file.set("audio", "volume", c.volume); });
        tree.root().make<MenuMusic>("Music").free();
        EXPECT_NEAR(audio->master_db(), c.db, 0.001) << c.volume;
        EXPECT_EQ(audio->muted(), c.muted) << c.volume;
    }
}

TEST_F(Sounds, Music_follows_boot_and_lobby) {
    auto& music = tree.root().make<MenuMusic>("Music");
    EXPECT_EQ(tree.first_in_group("menu_music"), &music);
    run(0.7);
    EXPECT_DOUBLE_EQ(music.player->volume_db(), MenuMusic::LEVEL_DB);
    music.bind_stadium(reader);
    run(0.1);
    EXPECT_TRUE(music.should_play());  // the session is being prepared
    now.runtime_ready = true;
    run(0.3);
    EXPECT_NEAR(music.gain, 0.46, 0.03);
    EXPECT_TRUE(music.player->playing());
    run(0.3);
    EXPECT_FALSE(music.player->playing());

    now.lobby_visible = true;
    run(0.3);
    const double gain = music.gain;
    tree.focus_lost.emit();
    run(1);
    EXPECT_DOUBLE_EQ(music.gain, gain);
    tree.focus_gained.emit();
    run(1);
    EXPECT_DOUBLE_EQ(music.gain, 1);
    music.set_enabled(false);
    run(0.1);
    EXPECT_FALSE(music.player->playing());
}
