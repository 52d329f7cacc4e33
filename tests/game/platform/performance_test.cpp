/*
 * Drives the performance profile, the frame rate policy and the mesh reduction with chosen
 * windows, devices and meshes, and compares the numbers that come out. The profile tests share a
 * fixture: settings are saved and the global device is set up first, then start() sets the window
 * and adds a profile to the view. That order matters, because the results are read right after
 * start(). The policy and mesh tests need no scene.
 */
#include "scripts/platform/performance_profile.h"

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/platform/settings_store.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

struct Quality : testing::Test {
    TemporaryFolder folder;
    // The device is one global object. This copy is taken before a test changes it, and TearDown
    // puts it back so that the next test does not inherit a build or a refresh rate.
    Device before = device();
    Tree tree;
    View* view = &tree.root().make<View>("Window");
    ControlPreferences preferences;
    void TearDown() override { device() = before; }
    PerformanceProfile& start(Vec2 window = {1600, 900}) {
        tree.window_size = window;
        return view->add(std::make_unique<PerformanceProfile>(preferences));
    }
    void save(const char* key, Json value) {
        settings_store::update([&](SettingsFile& file) { file.set("graphics", key, value); });
    }
};

}  // namespace

TEST_F(Quality, TheResolutionFollowsTierAndWindow) {
    const struct {
        Vec2 window;
        int tier;
        double ceiling, floor;
    } cases[] = {{{2560, 1440}, 1, 0.5625, 0.375}, {{1280, 720}, 3, 1, 1}, {{1080, 2400}, 0, 0.45, 1.0 / 3}};
    for (const auto& [window, tier, ceiling, floor] : cases) {
        PerformanceProfile& profile = start(window);
        profile.select_quality(tier, false);
        EXPECT_NEAR(profile.scale_ceiling, ceiling, 1e-9);
        EXPECT_NEAR(profile.scale_floor, floor, 1e-9);
        EXPECT_NEAR(view->scale_3d, ceiling, 1e-6);
        profile.free();
    }
}

TEST_F(Quality, StoredRatesAreMadeValidAndPhonesInABrowserGetTheLeast) {
    save("auto_frame_rate", false);
    // A rate of 45 becomes 60 and 120 on a 60 Hz screen comes down to 60, while 30 and, at 144 Hz,
    // 120 stay. Physics runs at 120 only for a target of 120, so at 30 it still runs at 60.
    const struct {
        int stored;
        double refresh;
        int expected;
    } cases[] = {{45, 144, 60}, {30, 60, 30}, {120, 60, 60}, {120, 144, 120}};
    int physics = 0;
    device().set_physics_rate = [&](int rate) { physics = rate; };
    for (const auto& [stored, refresh, expected] : cases) {
        save("target_fps", stored);
        device().refresh_rate = refresh;
        // Cleared for each case, or a profile that never set the rate would pass on the 60 of the
        // case before.
        physics = 0;
        PerformanceProfile& profile = start();
        EXPECT_EQ(profile.target_fps, expected) << stored;
        EXPECT_EQ(physics, expected == 120 ? 120 : 60);
        profile.free();
    }
    // The store now asks for level 3 and still holds 120 from the last case, so 0 and 30 below
    // show that the phone in a browser overrules both.
    save("quality_v042", 3);
    device().build = Device::Build::web;
    device().web_host = "android";
    PerformanceProfile& profile = start({2000, 900});
    EXPECT_EQ(profile.level, 0);
    EXPECT_EQ(profile.target_fps, 30);
    EXPECT_NEAR(profile.scale_ceiling, 0.41, 1e-9);
    EXPECT_NEAR(profile.scale_floor, 0.32, 1e-9);
}

TEST_F(Quality, APageOnAComputerLooksAsTheGameDoesThere) {
    const Vec2 full_screen(1920, 1080);
    for (int tier = 0; tier < 4; ++tier) {
        const auto look = [&](Device::Build build) {
            device().build = build;
            device().web_host = build == Device::Build::web ? "windows" : "";
            PerformanceProfile& profile = start(full_screen);
            EXPECT_EQ(profile.level, 1);
            profile.select_quality(tier, false);
            profile.free();
            const ShadowSettings& shadows = view->shadow_settings;
            // The profile is already freed, so this reads what stays behind on the view. The tuple
            // holds copies, which the second look() cannot change.
            return std::tuple(view->scale_3d, view->samples, view->smooth_edges, shadows.splits, shadows.filter);
        };
        EXPECT_EQ(look(Device::Build::web), look(Device::Build::desktop)) << tier;
    }
}

TEST(AdaptiveFrameRate, StepsDownAfterFiveSecondsAndUpOnlyAfterALongCalm) {
    AdaptiveFrameRate policy;
    int target = 60;
    double seconds = 0;
    for (; target == 60 && seconds < 20; seconds += 0.03) target = policy.step(0.03, 30, true, target);
    EXPECT_EQ(target, 30);
    EXPECT_NEAR(seconds, 5, 0.05);
    // The reading falls from 40 to 34 only after 36 s. The 45 s in all are then over before the 12
    // s in a row, and the later of the two decides: 36 + 12 = 48.
    for (seconds = 0; target == 30 && seconds < 100; seconds += 1.0 / 30) {
        target = policy.step(1.0 / 30, seconds > 36 ? 34 : 40, false, target);
    }
    EXPECT_NEAR(seconds, 48, 0.1);  // 45 in all, and the last 12 in a row
    EXPECT_EQ(policy.step(0.3, 99, true, 60), 60);
}

TEST(MeshLod, TakesTheFirstListThatIsSmallEnoughAndNoticesAnotherMesh) {
    Surface surface;
    surface.positions.resize(6);
    surface.indices = {0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 5};
    surface.lods = {{0.1f, {0, 1, 2, 0, 2, 4, 0, 4, 5}}, {0.2f, {0, 2, 4, 0, 4, 5}}, {0.5f, {0, 2, 4}}};
    const auto mesh = Mesh::of(surface);
    mesh->marks.set("glove_wrist_fitted", true);
    // Half of 12 indices is 6, which the list of 9 exceeds and the list of 6 meets. A share of
    // 0.12 allows 1.44, which no list meets, so the smallest one, with 3, is taken.
    EXPECT_EQ(mesh_lod::reduced(mesh, 0.5)->surfaces[0].indices.size(), 6u);
    EXPECT_EQ(mesh_lod::reduced(mesh, 0.12)->surfaces[0].indices.size(), 3u);
    EXPECT_TRUE(mesh_lod::reduced(mesh, 0.5)->marks.has("glove_wrist_fitted"));

    MeshInstance glove(mesh);
    // True means that the mesh was exchanged. The same share again changes nothing, a newly
    // assigned mesh is reduced afresh, and a share of 1 brings back the full mesh that was
    // assigned last.
    EXPECT_TRUE(mesh_lod::lighten(glove, 0.5));
    EXPECT_FALSE(mesh_lod::lighten(glove, 0.5));
    const auto other = Mesh::of(surface);
    glove.mesh = other;  // the player put on another glove
    EXPECT_TRUE(mesh_lod::lighten(glove, 0.5));
    EXPECT_TRUE(mesh_lod::lighten(glove, 1));
    EXPECT_EQ(glove.mesh, other);
}
