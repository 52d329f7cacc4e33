// Ball sounds, crowd and lobby music, heard through an output in memory.
#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/platform/menu_music.h"
#include "scripts/platform/settings_store.h"
#include "scripts/platform/sfx.h"
#include "scripts/platform/stadium_audio.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

namespace {

using namespace engine;

class Sounds : public testing::Test {
protected:
    Sounds() { files::set_resource_root(checkout::folder()); }
    void run(double seconds) {
        // The small slack keeps rounding in the repeated sum from adding a step: 0.5 seconds must
        // be 30 steps, not 31.
        for (double at = 0; at < seconds - 1e-9; at += 1.0 / 60) {
            // The scene moves first, so that the sound made for this step already has its changes.
            tree.frame(1.0 / 60);
            audio->update(1.0 / 60, &heard);
        }
    }
    double level(double seconds) const {  // dB, of what was heard last
        // Starts at 1 so that silence gives a finite level instead of the logarithm of zero: one
        // silent second comes out near -49 dB.
        double sum = 1;
        // 88200 values count as one second. Something must have been heard before, since count is
        // the divisor below.
        const size_t count = std::min(heard.size(), size_t(seconds * 88200));
        for (size_t i = heard.size() - count; i < heard.size(); ++i) sum += double(heard[i]) * heard[i];
        // Relative to a sample value of 1, not to full scale, so the tests compare only
        // differences between levels.
        return 10 * std::log10(sum / double(count));
    }
    std::vector<int16_t> heard;
    const TemporaryFolder folder;
    // Declared before the tree, so the device is still there when the nodes that play through it
    // are destroyed.
    std::unique_ptr<AudioDevice> audio = AudioDevice::open(AudioDevice::Output::memory);
    Tree tree;
    StadiumState now;
    // Copies now at each call: a test changes the state and the nodes see it the next time they
    // read.
    ReadStadium reader = [this] { return now; };
};

struct Crowd : Sounds {
    Crowd() {
        // The crowd member is already made when this body runs. Tests begin in the middle of a
        // match.
        now.runtime_ready = now.match = true;
        crowd.setup(reader);
    }
    StadiumAudio& crowd = tree.root().make<StadiumAudio>("Crowd");
};

// Root mean square in sample units. Without samples it is 0/0, not a number, and fails every
// comparison it is used in.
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
    // Full scale is 32000. Values beyond 1 are clipped, and fractions are cut off, not rounded:
    // 0.99999 * 32000 = 31999.68 becomes 31999.
    EXPECT_EQ(sfx::wav({-2, 0.5, 0.99999, 2})->samples, (std::vector<int16_t>{-32000, 16000, 31999, 32000}));
    for (const auto& recording : {sfx::bat_crack(), sfx::glove_pop(), sfx::mitt_pop()}) {
        recording->fetch_samples();  // a device that plays it has them alone
        EXPECT_GT(loudness(*recording), 100);
    }
}

TEST_F(Crowd, Ebbs_and_flows_and_hushes_for_the_pitch) {
    run(0.5);
    EXPECT_NEAR(crowd.bed->volume_db(), -26, 0.5);
    // Lets the bed finish fading in, or the rise would count as part of its swing below.
    run(2);
    const auto told = [&](double middle) {
        // Both limits start outside the expected levels, so the first reading replaces them. The
        // 124 readings half a second apart cover 62 seconds, long enough for the average to settle
        // on the middle.
        double least = 0, most = -100, sum = 0;
        for (int i = 0; i < 124; ++i) {
            run(0.5);
            least = std::min(least, crowd.bed->volume_db());
            most = std::max(most, crowd.bed->volume_db());
            sum += crowd.bed->volume_db();
        }
        EXPECT_NEAR(sum / 124, middle, 0.5);
        EXPECT_GT(most - least, 4);
        EXPECT_LT(most - least, 8);
    };
    told(-9);
    now.match_pitching = true;
    told(-11);
    now.match_frozen = true;
    // The freeze needs a moment to reach the bed; after that its position must not move at all.
    run(0.1);
    const double place = crowd.bed->position();
    run(1);
    EXPECT_DOUBLE_EQ(crowd.bed->position(), place);
    // Replaces the whole state, so match, pitching and freeze are gone as well. In practice the
    // bed is lower and no play is answered, which the untouched cooldown shows.
    now = {.runtime_ready = true, .field_practice = true};
    told(-17);
    crowd.respond(true);
    EXPECT_EQ(crowd.cooldown, 0);
    now = {.runtime_ready = true, .lobby_visible = true};
    run(0.1);
    EXPECT_TRUE(crowd.bed->playing());  // not cut off
    run(0.4);
    EXPECT_FALSE(crowd.bed->playing());
}

TEST_F(Crowd, Answers_swell_and_die_away) {
    struct Case {
        bool big, favourable;
        // The least rise over the level before the answer.
        double lift;  // dB
    };
    for (const Case& c : {Case{false, true, 5}, {true, true, 12}, {false, false, 5}, {true, false, 9}}) {
        SCOPED_TRACE(testing::Message() << (c.big ? "big " : "small ") << (c.favourable ? "cheer" : "groan"));
        run(3);
        const double before = level(1);
        crowd.respond(c.big, c.favourable);
        // Ten seconds in quarters. fall keeps the steepest drop from one quarter to the next:
        // exchange hands back the previous level and stores the new one, so 60 followed by 57
        // counts as 3. A drop of 6 dB or more would be heard as a cut.
        double last = before, most = before, fall = 0;
        for (int i = 0; i < 40; ++i) {
            run(0.25);
            const double now = level(0.25);
            if (i == 0) {
                EXPECT_LT(now - before, 3) << "it has not sunk in yet";
            }
            most = std::max(most, now);
            fall = std::max(fall, std::exchange(last, now) - now);
        }
        EXPECT_GT(most - before, c.lift);
        EXPECT_LT(fall, 6);
        // Back near the bed alone, so the next case starts from a comparable level.
        EXPECT_NEAR(last, before, 5);
    }
}

TEST_F(Crowd, Turns_away_from_a_match_that_was_left_for_the_next) {
    run(1);
    crowd.respond(false);
    run(1);
    crowd.respond(true);  // one dies away, the other has not sunk in
    crowd.turn_away();
    run(0.5);
    for (const SoundPlayer* player : crowd.all<SoundPlayer>()) EXPECT_EQ(player->playing(), player == crowd.bed);
    crowd.respond(false);
    run(0.5);
    // The bed and the one new answer: turning away silences the old answers but does not block
    // those of the next match.
    EXPECT_EQ(std::ranges::count_if(crowd.all<SoundPlayer>(), &SoundPlayer::playing), 2);
}

TEST_F(Crowd, Answers_an_out_now_and_then_and_big_plays_always) {
    const auto answers = [&](const auto& told) {
        const double before = std::exchange(crowd.cooldown, crowd.cooldown - 0.001);
        told();
        // An answer is recognised by the cooldown it sets: the call must leave it higher than it
        // stood before.
        return crowd.cooldown > before;
    };
    const auto out = [&] { return answers([&] { crowd.out_called(); }); };
    run(0.1);
    EXPECT_TRUE(out());
    run(1.7);
    EXPECT_FALSE(out());  // too soon
    // A big play is answered even while the cooldown still holds back an out.
    EXPECT_TRUE(answers([&] { crowd.respond(true); }));
    run(5);
    {
        // While a Hush lives, outs go unanswered. The same call right after the block succeeds, so
        // the hushed one did not use up the cooldown.
        const Hush skipped;
        EXPECT_FALSE(out());
    }
    EXPECT_TRUE(out());
    run(3);
    crowd.set_enabled(false);
    EXPECT_FALSE(answers([&] { crowd.respond(true); }));
}

TEST_F(Sounds, Saved_volume_holds_from_the_start) {
    struct Case {
        double volume, db;
        bool muted;
    };
    // Half the volume is 20 * log10(0.5) = -6.02 dB, zero is held at -80 dB and muted, and 7 is
    // limited to 1, which is 0 dB.
    for (const Case& c : {Case{0.5, -6.0206, false}, {0, -80, true}, {7, 0, false}}) {
        settings_store::update([&](SettingsFile& file) { file.set("audio", "volume", c.volume); });
        // Making the node is enough to apply the saved volume; no frame is run before the check.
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
    // Ready but with no lobby in view, the music fades: a little under half is left after 0.3
    // seconds, and after 0.6 the player has stopped.
    EXPECT_NEAR(music.gain, 0.46, 0.03);
    EXPECT_TRUE(music.player->playing());
    run(0.3);
    EXPECT_FALSE(music.player->playing());

    now.lobby_visible = true;
    run(0.3);
    const double gain = music.gain;
    // The fade must stand still while the game is in the background and go on from the same gain
    // afterwards.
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
