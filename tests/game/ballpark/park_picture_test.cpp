// What the parks look like at the default quality, measured in small parts of the picture that a player sees: the same
// lens and as many lines as the default 3D resolution has.
#include <gtest/gtest.h>

#include <numeric>

#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "scripts/ball/baseball.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/platform/performance_profile.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

class ParkPicture : public testing::Test {
protected:
    static constexpr float LINES = 810, FOV = 76;

    void SetUp() override {
        files::set_resource_root(checkout::folder());
        context = OffscreenContext::create();
        renderer = context ? Renderer::create() : nullptr;
        ASSERT_TRUE(renderer);
    }
    void build(const std::string& id) {
        park = &view.make<Ballpark>("Park");
        park->build_field(id);
        park->build_venue();
        if (auto* before = view.find_child("PerformanceProfile")) before->free();
        auto quality = std::make_unique<PerformanceProfile>(preferences);
        quality->sun = park->sun;
        quality->air = park->env;
        view.add(std::move(quality));
        view.scale_3d = 1;
        camera.make_current();
    }
    // The part of the picture round the place that is looked at; turned on by so many degrees.
    Image part(const Vec3& from, const Vec3& at, IVec2 size, double turned = 0) {
        view.size = size;
        camera.fov = float(2 * std::atan(std::tan(FOV * PI / 360) * double(size.y) / LINES) * 180 / PI);
        camera.far_plane = 450;
        camera.set_position(from);
        camera.look_at(at);
        camera.set_rotation(camera.rotation() + Vec3(0, turned * PI / 180, 0));
        renderer->draw(view);
        return renderer->read_back(view);
    }
    // 0..255, as one sees it.
    static int level(const Image& image, int pixel) {
        const uint8_t* p = &image.pixels[size_t(pixel) * 4];
        return (p[0] * 54 + p[1] * 183 + p[2] * 19) >> 8;
    }
    // Where the picture changes without them.
    std::vector<int> pixels_of_stands(const Vec3& from, const Vec3& at, IVec2 size) {
        const auto show = [&](bool shown) {
            for (const auto& child : park->children()) {
                for (const char* name : {"NavySeats", "SparseAudience", "Architecture_concrete", "Architecture_navy"})
                    if (child->name.starts_with(name)) dynamic_cast<Node3D&>(*child).visible = shown;
            }
        };
        show(false);
        const Image without = part(from, at, size);
        show(true);
        const Image with = part(from, at, size);
        std::vector<int> found;
        for (int i = 0; i < size.x * size.y; ++i) {
            if (std::abs(level(with, i) - level(without, i)) > 3) found.push_back(i);
        }
        return found;
    }

    TemporaryFolder folder;
    std::unique_ptr<OffscreenContext> context;
    std::unique_ptr<Renderer> renderer;
    ControlPreferences preferences;
    Tree tree;
    View& view = tree.root().make<View>("View");
    Camera& camera = view.make<Camera>("Camera");
    Ballpark* park = nullptr;
};

}  // namespace

// Thousands of seats are each but a few pixels wide: whatever stands out among them flickers as the eye moves.
TEST_F(ParkPicture, TheStandsKeepStillInASlowPan) {
    constexpr double A_FRAME = 0.01;  // degrees: 0.6 a second
    constexpr double MOST = 2;        // %
    constexpr IVec2 SIZE(640, 160);
    build("classic");
    const struct {
        const char* name;
        Vec3 from, at;
    } views[] = {{"shortstop", {-18, 1.7f, -32}, park->at_edge(170, 16, 12)},
                 {"batter", {0, 1.7f, 0}, park->at_edge(30, 8, 6)},
                 {"stands", {-39, 18, 19}, park->at_edge(80, 14, 8)}};
    for (const auto& [name, from, at] : views) {
        const std::vector<int> stands = pixels_of_stands(from, at, SIZE);
        ASSERT_GT(stands.size(), 10000u) << name;
        size_t jumps = 0;
        constexpr int FRAMES = 3;
        Image last = part(from, at, SIZE);
        for (int frame = 1; frame <= FRAMES; ++frame) {
            Image next = part(from, at, SIZE, A_FRAME * frame);
            for (const int i : stands) jumps += std::abs(level(next, i) - level(last, i)) > 24;
            last = std::move(next);
        }
        const double share = 100 * double(jumps) / double(stands.size() * FRAMES);
        std::printf("%s: %.2f %% of the stands' pixels jump\n", name, share);
        EXPECT_LT(share, MOST) << name;
    }
}

// Lamps are aimed at the field: what stands round it lies back in the dark, but a ball is seen wherever it flies.
TEST_F(ParkPicture, FloodlightStaysOnTheFieldAndOnTheBall) {
    const struct {
        const char* park;
        double stands, energy;  // most, in shares of the grass; of the main light, as it was made
    } cases[] = {{"urban_night", 0.35, 1.7}, {"dome", 0.5, 1.5}};
    for (const auto& [id, most, energy] : cases) {
        build(id);
        EXPECT_FLOAT_EQ(park->sun->energy, float(energy));
        const auto mean = [](const Image& image, const std::vector<int>& pixels) {
            double sum = 0;
            for (const int i : pixels) sum += level(image, i);
            return sum / double(pixels.size());
        };
        constexpr IVec2 SIZE(320, 120);
        std::vector<int> all(size_t(SIZE.x * SIZE.y));
        std::iota(all.begin(), all.end(), 0);
        const double grass = mean(part({0, 1.7f, -50}, {0, 0, -85}, {320, 20}), {all.begin(), all.begin() + 320 * 20});
        for (const Vec3& from : {Vec3(0, 1.7f, 0), Vec3(-18, 1.7f, -32)}) {
            const Vec3 at = park->at_edge(from.x < 0 ? 170 : 30, 10, 8);
            const double stands = mean(part(from, at, SIZE), pixels_of_stands(from, at, SIZE));
            std::printf("%s: stands %.0f %% of the grass\n", id, 100 * stands / grass);
            EXPECT_LT(stands, most * grass) << id;
        }
        if (park->stadium_definition.roof) {
            EXPECT_LT(mean(part({0, 1.7f, 0}, {0, 40, -60}, SIZE), all), most * grass) << "ceiling";
        }

        Baseball& ball = view.make<Baseball>("Ball");
        const auto brightest = [&](const DVec3& place) {
            ball.launch(place, {0, 0, 0});
            const Vec3 there(place);
            const Image seen = part(there + Vec3(0, 0, 1), there, {64, 64});
            int most_seen = 0;
            for (int i = 0; i < 64 * 64; ++i) most_seen = std::max(most_seen, level(seen, i));
            return most_seen;
        };
        EXPECT_NEAR(brightest({0, 25, -60}), brightest({0, 1.5, -60}), 12) << id;
        ball.free();
        park->free();
    }
}
