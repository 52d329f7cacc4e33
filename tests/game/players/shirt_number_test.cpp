// The number on a back as others read it: its size, its digits the right way round, its colour against the shirt's.
#include "scripts/players/shirt_number.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "engine/visual/model.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/team_appearance.h"
#include "support/checkout.h"

using namespace engine;

// A set drops duplicates, so eleven entries mean that no two places share a number. It is also
// sorted, so its first and last entries bound all the others: 0 to 99, at most two digits.
TEST(ShirtNumber, EachPlayerOfATeamHasHisOwn) {
    for (const bool opponent : {false, true}) {
        std::set<int> numbers;
        for (int place = 0; place < 11; ++place) numbers.insert(shirt_number::of(opponent, place));
        EXPECT_EQ(numbers.size(), 11u);
        EXPECT_GE(*numbers.begin(), 0);
        EXPECT_LE(*numbers.rbegin(), 99);
    }
}

TEST(ShirtNumber, GoesWithAManOfHisOwnSkinButTheUsersIsAsItWas) {
    files::set_resource_root(checkout::folder());
    const auto model = models::instance("assets/player/fielder.glb");
    player_materials::apply(*model);
    // Looks the material up afresh at each call, so that a material exchanged by wear or apply is
    // read too. The cast to a reference throws if the body does not carry a ShaderMaterial.
    const auto skin = [&] {
        return dynamic_cast<const ShaderMaterial&>(*model->find_first<MeshInstance>("Body")->active_material(0))
            .get<Vec3>("tint");
    };
    // Taken before any number is worn; the last check needs it as the tint to come back to.
    const Vec3 common = skin();
    for (const bool opponent : {false, true}) {
        std::set<float> tones;
        for (int place = 0; place < 9; ++place) {
            shirt_number::wear(model.get(), shirt_number::of(opponent, place));
            team_appearance::apply(model.get(), opponent);
            // Red alone tells the tones apart. Nine players may share some, but at least four must
            // differ in each team.
            tones.insert(skin().x);
        }
        EXPECT_GE(tones.size(), 4u);
    }
    // The model still wears the last visitor's number here, so this also shows that an earlier
    // player's tint does not stick.
    shirt_number::wear(model.get(), shirt_number::of(false, 0));
    EXPECT_EQ(skin(), common);
}

TEST(ShirtNumber, ReadsOnEveryBackInBothColours) {
    constexpr int SIDE = 200;       // pixels
    constexpr float SEEN = 0.5f;    // m, round the middle of the back
    files::set_resource_root(checkout::folder());
    const auto context = OffscreenContext::create();
    const auto renderer = context ? Renderer::create() : nullptr;
    ASSERT_TRUE(renderer);
    Tree tree;
    View& view = tree.root().make<View>("View");
    view.size = {SIDE, SIDE};
    Environment& air = view.make<Environment>("Air");
    air.tone = ToneCurve::linear;
    air.ambient_energy = 0.9f;
    Camera& camera = view.make<Camera>("Camera");
    // Without perspective a pixel has one size at every depth: 0.5 m over 200 pixels is 2.5 mm.
    // The conversion to metres below rests on this.
    camera.orthographic = true;
    camera.height = SEEN;
    camera.set_position({0, 1.3f, -4});
    camera.look_at({0, 1.3f, 0});
    camera.make_current();
    Node3D& body = view.add(models::instance("assets/player/fielder.glb"));
    player_materials::apply(body);
    body.find_first<MeshInstance>("Glove_Left")->visible = false;
    const auto picture = [&](int number) {
        shirt_number::wear(&body, number);
        renderer->draw(view);
        return renderer->read_back(view);
    };
    for (const char* kind : {"normal", "thin", "stocky", "veteran_catcher"}) {
        for (const bool opponent : {false, true}) {
            SCOPED_TRACE(std::string(kind) + (opponent ? ", visitors" : ", home"));
            character_shape::apply(&body, kind);
            team_appearance::apply(&body, opponent);
            // Plain comes first, then 27, on the same body under the same light, so that only the
            // print can differ between the two pictures.
            const Image plain = picture(-1), numbered = picture(27);
            const auto printed = [&](int x, int y) {
                return std::abs(numbered.at(x, y).luminance() - plain.at(x, y).luminance()) > 0.25f;
            };
            // Starts inside out: if no pixel is printed, low stays at 200 and high at 0, and the
            // assertion below stops the test. High lies one past the last printed pixel.
            IVec2 low(SIDE), high(0);
            for (int y = 0; y < SIDE; ++y) {
                for (int x = 0; x < SIDE; ++x) {
                    if (printed(x, y)) low = glm::min(low, IVec2(x, y)), high = glm::max(high, IVec2(x + 1, y + 1));
                }
            }
            ASSERT_LT(low.x, high.x) << "no number";
            // A box 90 pixels high gives 90 * 0.0025 = 0.225 m, within the limits.
            const Vec2 size = Vec2(high - low) * (SEEN / SIDE);
            EXPECT_GT(size.y, 0.2f);
            EXPECT_LT(size.y, 0.25f);
            EXPECT_LT(size.x, 0.3f);
            EXPECT_NEAR(float(low.x + high.x) / 2, SIDE / 2.0f, 12.0f);
            // A seven has its bar at the top and nothing below it on the right; a two has its bar at the bottom.
            const auto filled = [&](float across, float down) {
                const Vec2 at = Vec2(low) + Vec2(high - low) * Vec2(across, down);
                return printed(int(at.x), int(at.y));
            };
            // In a mirrored 27 the foot of the two would stand at the lower right, where the next
            // line wants bare cloth.
            EXPECT_TRUE(filled(0.25f, 0.95f) && filled(0.8f, 0.06f));
            EXPECT_FALSE(filled(0.95f, 0.95f) || filled(0.6f, 0.95f));
        }
    }
}
