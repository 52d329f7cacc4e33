// Small pictures drawn off screen and checked where they tell something, on desktop OpenGL and on OpenGL ES.
#include "engine/render/renderer.h"

#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "engine/core/text.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/program.h"
#include "engine/scene/tree.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

// White light from everywhere and no tone curve: a surface shows its own colour.
class RendererTest : public testing::TestWithParam<bool> {
protected:
    // The tree, and with it view, light and camera, is new for each test, while context and
    // renderer live on. A test that changes a setting of the renderer itself must therefore put it
    // back, and one that counts bytes or names must compare with a count taken before.
    void SetUp() override {
        files::set_resource_root(checkout::folder());
        // One of each kind serves all tests: what one drawing leaves behind must not trouble the next.
        static std::unique_ptr<OffscreenContext> contexts[2];
        static std::unique_ptr<Renderer> renderers[2];
        std::unique_ptr<OffscreenContext>& context = contexts[GetParam()];
        if (!context) context = OffscreenContext::create(GetParam());
        ASSERT_TRUE(context);
        context->make_current();
        // The renderer comes after make_current(), as calls to OpenGL need a current context.
        if (!renderers[GetParam()]) renderers[GetParam()] = Renderer::create();
        renderer = renderers[GetParam()].get();
        ASSERT_TRUE(renderer);
        view = &add_view({64, 64});
        air = &view->make<Environment>("Air");
        air->tone = ToneCurve::linear;
        air->ambient_color = Color(1, 1, 1);
        air->ambient_energy = 1;
        camera = &view->make<Camera>("Camera");
        camera->orthographic = true;
        camera->height = 2;  // x and y from -1 to 1
        camera->set_position({0, 0, 10});
        camera->far_plane = 50;
        camera->make_current();
    }
    // OpenGL keeps an error until somebody asks for it, so this one question covers the whole
    // test.
    void TearDown() override { EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR)); }
    View& add_view(IVec2 size) {
        View& made = tree.root().make<View>("View");
        made.size = size;
        made.own_world = true;
        return made;
    }
    // Each call makes a material of its own, so a test may change the culling, blending or depth
    // test of one form and leave the others as they are.
    static std::shared_ptr<StandardMaterial> plain(const Color& color) {
        auto material = std::make_shared<StandardMaterial>();
        material->albedo = color;
        material->unshaded = true;
        return material;
    }
    // The material goes into the surface before the mesh is made of it. The mesh has this one
    // surface, which is why tests reach the material through surfaces[0].
    MeshInstance& put(Surface surface, std::shared_ptr<Material> material, const Vec3& place = Vec3(0.0f)) {
        surface.material = std::move(material);
        MeshInstance& instance = view->make<MeshInstance>("Form", Mesh::of(std::move(surface)));
        instance.set_position(place);
        return instance;
    }
    // At x and y from -1 to 1, y up.
    Color pixel(Vec2 at) { return pixel_of(*view, at); }
    // Each call draws the view anew, so a change to a node shows in the next pixel asked for. Rows
    // count from the top, hence the turned y: in a picture of 64 by 64, (0.9, 0) is column 60, row
    // 32. Keep x below 1 and y above -1, or the place falls outside the picture.
    Color pixel_of(View& shown, Vec2 at) {
        renderer->draw(shown);
        const Image image = renderer->read_back(shown);
        return image.at(int((at.x * 0.5f + 0.5f) * float(image.width)),
                        int((0.5f - at.y * 0.5f) * float(image.height)));
    }
    // Alpha is compared as well. The usual tolerance of 0.03 is nearly 8 of 255 steps.
    static void expect_near(const Color& found, const Color& wanted, const char* what, float by = 0.03f) {
        for (const auto& [a, b] : {std::pair(found.r, wanted.r), std::pair(found.g, wanted.g),
                                   std::pair(found.b, wanted.b), std::pair(found.a, wanted.a)}) {
            EXPECT_NEAR(a, b, by) << what;
        }
    }

    Renderer* renderer = nullptr;
    Tree tree;
    View* view = nullptr;
    Environment* air = nullptr;
    Camera* camera = nullptr;
};

const Color RED(1, 0, 0), GREEN(0, 1, 0), BLUE(0, 0, 1), BLACK(0, 0, 0), WHITE(1, 1, 1);

TEST_P(RendererTest, EveryShaderOfTheGameCanBeUsed) {
    // The capture stands before the library, so it hears whatever the library logs from its making
    // on.
    const LogCapture log;
    ShaderLibrary shaders(GetParam(), false);  // as players' devices get them
    const std::vector<std::string> names = ShaderLibrary::names();
    // With an empty list of names the loop would try nothing and the test would pass.
    EXPECT_GT(names.size(), 20u);
    for (const std::string& name : names) shaders.get(name);
    EXPECT_EQ(log.lines, std::vector<std::string>());
}

TEST_P(RendererTest, ShowsFrontsAlsoOfMirroredForms) {
    MeshInstance& quad = put(shapes::upright_quad(1, 1), plain(RED));
    expect_near(pixel({0, 0}), RED, "front");
    expect_near(pixel({0.9f, 0}), BLACK, "beside");
    // Mirroring turns the order of a triangle's corners round. Culling has to take that into
    // account, or the front would be dropped as a back.
    quad.set_basis(Basis(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)));
    expect_near(pixel({0, 0}), RED, "mirrored front");
    quad.set_basis(turn_y(PI));
    expect_near(pixel({0, 0}), BLACK, "back");
    // The material is changed in place and the quad stays turned away, so culling alone decides
    // between black and red here.
    quad.mesh->surfaces[0].material->cull = Cull::none;
    expect_near(pixel({0, 0}), RED, "back of a sheet");
}

TEST_P(RendererTest, DrawsWhatTheCameraSees) {
    MeshInstance& quad = put(shapes::upright_quad(1, 1), plain(RED));
    // Nothing else stands in the view, so red in the middle means that the quad was drawn.
    const auto shown = [&] { return pixel({0, 0}).r > 0.5f; };
    quad.layers = layers::first_person;
    EXPECT_FALSE(shown());
    camera->sees |= layers::first_person;
    EXPECT_TRUE(shown());
    quad.far_limit = 9;  // the eye stands 10 m away
    EXPECT_FALSE(shown());
    // The limits are tried on both sides of the 10 m: a far limit of 9 hides the quad, 9 to 11
    // shows it, and a near limit of 11 hides it again.
    quad.far_limit = 11, quad.near_limit = 9;
    EXPECT_TRUE(shown());
    quad.far_limit = 0, quad.near_limit = 11;
    EXPECT_FALSE(shown());
    // A form that is there for its shadow only must not show itself to the eye.
    quad.near_limit = 0, quad.shadows = ShadowMode::only;
    EXPECT_FALSE(shown());
    quad.shadows = ShadowMode::on, quad.visible = false;
    EXPECT_FALSE(shown());
}

TEST_P(RendererTest, FadesSolidFormsOverWhatStandsBehind) {
    put(shapes::upright_quad(2, 2), plain(BLUE), {0, 0, -1});
    MeshInstance& box = put(shapes::box({1, 1, 1}), plain(RED));
    // Without culling the far wall of the box is drawn, too. If both walls were blended one after
    // the other, three quarters of the light would be red and one quarter blue, about 0.88 and
    // 0.54 as display values.
    box.mesh->surfaces[0].material->cull = Cull::none;
    box.transparency = 0.5f;
    // Half of linear light is 0.735 as a display value. Inner walls would add more red.
    expect_near(pixel({0, 0}), {0.735f, 0, 0.735f}, "half");
}

// An eye that sees from 3 cm on: what is near is whole and hides what lies behind it; what is far keeps its order.
TEST_P(RendererTest, TellsFarFacesApartBehindNearHands) {
    view->size = {256, 256};
    camera->orthographic = false;
    camera->fov = 40;
    // So near a plane makes depth coarse far away. Stored the usual way in 24 bits, one step at
    // 150 m is 150 * 150 / (0.03 * 2^24), about 4.5 cm, more than the 3 cm between the two faces.
    // The turn of 0.6 lets the depth vary across the picture, so that many roundings are met.
    camera->near_plane = 0.03f;
    camera->far_plane = 450;
    camera->set_position({0, 0, 0});
    // Drawn first: of two at the same depth the other one would show.
    put(shapes::upright_quad(200, 200), plain(GREEN), {0, 0, -149.97f}).set_rotation({0, 0.6f, 0});
    put(shapes::upright_quad(200, 200), plain(BLUE), {0, 0, -150}).set_rotation({0, 0.6f, 0});
    renderer->draw(*view);
    const Image wall = renderer->read_back(*view);
    int wrong = 0;
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) wrong += wall.at(x, y).b > 0.1f;
    // One count for all 65536 pixels gives one message instead of thousands.
    EXPECT_EQ(wrong, 0) << "pixels of the hidden face";

    // An arm from right before the eye to beyond its reach, and a clear mark between it and the wall.
    MeshInstance& arm = put(shapes::box({0.04f, 0.04f, 0.9f}), plain(RED), {0, -0.03f, -0.5f});
    // The box reaches from about 5 cm to 95 cm before the eye, so its depth runs through the range
    // where near and far things must fit together.
    arm.set_rotation({0.05f, 0, 0});
    const auto film = plain(BLUE.with_alpha(0.5f));
    film->blend = Blend::alpha;
    // The film is blended and lies behind the arm. If it were laid over the arm, red would fall to
    // 0.735 and the check of the rows below would fail.
    put(shapes::upright_quad(4, 4), film, {0, 0, -2});
    renderer->draw(*view);
    const Image reach = renderer->read_back(*view);
    // The middle column from a little below the centre down to the edge follows the arm towards
    // the eye, row by row.
    for (int y = 150; y < 256; ++y) EXPECT_GT(reach.at(128, y).r, 0.99f) << "a gap in the arm at " << y;
}

TEST_P(RendererTest, DrawsOverlaysAndWhatAsksForNoDepthOnTop) {
    put(shapes::upright_quad(2, 2), plain(BLUE), {0, 0, 1});
    MeshInstance& hidden = put(shapes::upright_quad(1, 1), plain(RED), {0, 0, -1});
    expect_near(pixel({0, 0}), BLUE, "behind");
    hidden.mesh->surfaces[0].material->depth_test = false;
    expect_near(pixel({0, 0}), RED, "without depth");
    const auto film = plain(GREEN.with_alpha(0.5f));
    film->blend = Blend::alpha;
    // The blue quad still stands in front of the red one, so with a depth test the film would be
    // hidden by it.
    film->depth_test = false;
    hidden.overlay_material = film;
    // Half green over full red, with no blue left: the form itself still shows in spite of its
    // depth, and its overlay comes after it.
    expect_near(pixel({0, 0}), {0.735f, 0.735f, 0}, "under a film");
}

TEST_P(RendererTest, LightsByTheStoredNormalTurnedToTheEye) {
    // Without light from all around, what the sun does not reach is black.
    air->ambient_energy = 0;
    Light& sun = view->make<Light>("Sun");
    sun.energy = 0.5f;  // shines along -z, from the eye
    auto white = std::make_shared<StandardMaterial>();
    // No highlight, so the brightness comes from the angle between light and normal and not from
    // the place of the eye.
    white->specular = 0;
    white->cull = Cull::none;
    MeshInstance& sheet = put(shapes::upright_quad(1, 1), white);
    const Color lit = pixel({0, 0});
    EXPECT_NEAR(lit.r, 0.735f, 0.03f);
    // Now the stored normal points away from the eye and from the sun. It has to be turned round
    // for the side that is seen, or the sheet would be dark.
    sheet.set_basis(turn_y(PI));
    expect_near(pixel({0, 0}), lit, "the other side");
    // The sun now shines on the side that the eye does not see, and nothing of it may come
    // through.
    sun.set_basis(turn_y(PI));
    expect_near(pixel({0, 0}), BLACK, "lit from behind");
}

TEST_P(RendererTest, ThrowsShadowsAlsoOfUnseenForms) {
    air->ambient_energy = 0;
    Light& sun = view->make<Light>("Sun");
    sun.shadows = true;
    sun.set_rotation({0, float(PI / 4), 0});  // from +x, 45 degrees beside the eye
    camera->orthographic = false;
    camera->fov = 12;
    put(shapes::upright_quad(4, 4), std::make_shared<StandardMaterial>());
    // Light at 45 degrees carries the box's shadow from x = 0.5, half a unit before the wall, to x
    // = 0 on the wall, where it covers about -0.4 to 0.4. The eye sees the box itself around x =
    // 0.5, so shadow and thrower can be asked for separately.
    MeshInstance& box = put(shapes::box({0.4f, 0.4f, 0.4f}), plain(RED), {0.5f, 0, 0.5f});
    // Green tells the lit white wall from both the shadow and the red box.
    const auto bright = [&](Vec2 at) { return pixel(at).g > 0.4f; };
    EXPECT_FALSE(bright({0, 0}));
    EXPECT_TRUE(bright({0, 0.6f}));
    box.shadows = ShadowMode::only;
    EXPECT_FALSE(bright({0, 0}));
    // The box is gone from sight here and its shadow ends before this place, so the lit wall
    // shows.
    EXPECT_TRUE(bright({0.5f, 0}));
    box.shadows = ShadowMode::off;
    EXPECT_TRUE(bright({0, 0}));
    // Shadows go on again first, so that the last check asks whether the other splits and filter
    // still show one.
    box.shadows = ShadowMode::on;
    view->shadow_settings.splits = 2, view->shadow_settings.filter = 0;
    EXPECT_FALSE(bright({0, 0}));
}

// A shadow begins where its thrower stands.
TEST_P(RendererTest, ShadowsDoNotComeOffTheirFeet) {
    air->ambient_energy = 0;
    Light& sun = view->make<Light>("Sun");
    sun.shadows = true;
    sun.set_rotation({-0.45f, float(PI / 2), 0});  // low, from +x
    view->size = {160, 160};
    camera->orthographic = false;
    camera->fov = 40;
    camera->set_position({0, 6, 6});
    camera->look_at({0, 0, 0});
    const auto matt = std::make_shared<StandardMaterial>();
    matt->specular = 0;
    put(shapes::flat_quad(12, 12), matt);
    // The post stands on the ground and is 1 high. With the sun at 0.45 its shadow is 1 /
    // tan(0.45) = 2.07 long and reaches from the post's face at x = -0.1 to about x = -2.17.
    put(shapes::box({0.2f, 1, 0.2f}), matt, {0, 0.5f, 0});
    // Looks up a point of the world in a picture already read back. The picture must come from the
    // present camera and view size, as to_screen() answers in their pixels.
    const auto level = [&](const Image& image, const Vec3& at) {
        const Vec2 place = camera->to_screen(at);
        return image.at(int(place.x), int(place.y)).r;
    };
    // Several pairs of splits and filter, because a shadow that comes loose may show with one and
    // not with another.
    for (const auto& [splits, filter] : {std::pair(2, 0), {2, 1}, {4, 2}}) {
        view->shadow_settings.splits = splits, view->shadow_settings.filter = filter;
        renderer->draw(*view);
        const Image upright = renderer->read_back(*view);
        const float lit = level(upright, {3, 0, 0});
        EXPECT_GT(lit, 0.6f);
        // Only 7 cm behind the post: a depth offset that is too large would let light in here.
        EXPECT_LT(level(upright, {-0.17f, 0, 0}), lit * 0.5f) << "light between the post and its shadow";
        EXPECT_LT(level(upright, {-1.5f, 0, 0}), lit * 0.5f);
        // Beside the shadow, which is 0.1 wide to each side of the middle: the ground there is as
        // bright as the open ground at x = 3.
        EXPECT_NEAR(level(upright, {-1, 0, 0.5f}), lit, 0.05f);
    }
}

// What the light meets first lies in no shadow of its own: no stripes, however low the sun.
TEST_P(RendererTest, LitGroundIsEvenlyLit) {
    air->ambient_energy = 0;
    Light& sun = view->make<Light>("Sun");
    sun.shadows = true;
    view->size = {160, 160};
    camera->orthographic = false;
    camera->fov = 40;
    camera->set_position({0, 6, 6});
    camera->look_at({0, 0, 0});
    const auto matt = std::make_shared<StandardMaterial>();
    matt->specular = 0;
    // The upper edge of the picture looks 25 degrees down and meets the ground some 13 units away.
    // The quad reaches 20 to each side, so it fills the picture and no background gets into the
    // least value.
    put(shapes::flat_quad(40, 40), matt);
    for (const float height : {0.3f, 0.8f}) {
        sun.set_rotation({-height, 0.7f, 0});
        for (const int filter : {0, 2}) {
            view->shadow_settings.filter = filter;
            renderer->draw(*view);
            const Image image = renderer->read_back(*view);
            float least = 1, most = 0;
            for (int y = 0; y < image.height; ++y) {
                for (int x = 0; x < image.width; ++x) {
                    least = std::min(least, image.at(x, y).r);
                    most = std::max(most, image.at(x, y).r);
                }
            }
            // Ground that lies wholly in its own shadow would be even, too. This tells it from lit
            // ground.
            EXPECT_GT(least, 0.4f);
            EXPECT_LT(most - least, 0.05f) << "sun at " << height << ", filter " << filter;
        }
    }
}

TEST_P(RendererTest, LaysWhatIsNearOverWhatIsFarInWhateverOrderItCame) {
    // The return type has to be written out: without it the lambda would return a copy of the node
    // instead of a reference to it.
    const auto film = [&](const Color& color, float z, int priority = 0) -> MeshInstance& {
        const auto material = plain(color.with_alpha(0.5f));
        material->blend = Blend::alpha;
        material->priority = priority;
        return put(shapes::upright_quad(2, 2), material, {0, 0, z});
    };
    const Color near_red(0.735f, 0, 0.537f);  // half red over a quarter blue, as light
    for (const bool far_first : {true, false}) {
        MeshInstance& one = film(far_first ? BLUE : RED, far_first ? -1.0f : 1.0f);
        MeshInstance& other = film(far_first ? RED : BLUE, far_first ? 1.0f : -1.0f);
        expect_near(pixel({0, 0}), near_red, far_first ? "far one first" : "near one first");
        // Both films go before the next round, or four of them would lie on each other.
        one.free(), other.free();
    }
    // Now blue is the nearer one. The higher priority alone brings red on top, so the same colour
    // is wanted as before.
    film(BLUE, 1);
    film(RED, -1, 1);
    expect_near(pixel({0, 0}), near_red, "by priority");
}

TEST_P(RendererTest, DrawsFewerTrianglesFromAfarAndNoOthersClose) {
    Surface ball = shapes::sphere(0.9f, 64, 32);
    ball.weld();
    // Counted before the coarser forms are made, and before the surface is moved away into its
    // mesh.
    const int whole = int(ball.triangle_count());
    ball.generate_lods();
    ASSERT_FALSE(ball.lods.empty());
    put(std::move(ball), plain(WHITE));
    view->size = {512, 512};
    renderer->draw(*view);
    EXPECT_GE(renderer->counts().triangles, whole);
    const Image close = renderer->read_back(*view);
    view->size = {24, 24};
    renderer->draw(*view);
    EXPECT_LT(renderer->counts().triangles, whole / 3);
    const Image far = renderer->read_back(*view);
    for (int i = 0; i < 24; ++i) {  // and is as round
        // Half the width of the circle in this row. The radius is 0.9 * 12 = 10.8 pixels around a
        // middle of 11.5: row 11 gives 10, while in row 0 the root would be of a negative number,
        // so it is held at 0.
        const int half = int(std::sqrt(std::max(0.0, 10.8 * 10.8 - std::pow(i - 11.5, 2))));
        for (int x = 0; x < 24; ++x) {
            const double from_edge = std::abs(x - 11.5) - half;
            // Pixels this close to the edge may fall either way. In row 11, x = 1 is half a pixel
            // outside and is passed over, while x = 4 lies 2.5 inside and must be white.
            if (std::abs(from_edge) <= 1.6) continue;
            EXPECT_EQ(far.at(x, i).r > 0.5f, from_edge < 0);
        }
    }
    // The top of the ball lies near row 25.6 of 512, so this is about 4 pixels inside: close by,
    // the outline must not be cut short.
    EXPECT_GT(close.at(256, 30).r, 0.9f);
}

// What died leaves the graphics chip, too: a long session loads bodies again and again.
TEST_P(RendererTest, KeepsNothingOfMeshesThatAreGone) {
    // Asks OpenGL itself and not the renderer's own counts. Each question answers 1 or 0, and name
    // 0 is left out because it stands for no object.
    const auto held = [] {
        int count = 0;
        for (GLuint name = 1; name < 4000; ++name)
            count += glIsBuffer(name) + glIsTexture(name) + glIsVertexArray(name);
        return count;
    };
    const auto settle = [&] {
        for (int i = 0; i < 260; ++i) renderer->draw(*view);  // now and then it looks for what died
        return held();
    };
    view->size = {8, 8};
    put(shapes::upright_quad(1, 1), plain(RED));
    // Taken with one quad in the scene and after settling, so it holds what the renderer keeps for
    // itself and nothing that earlier tests left behind.
    const int before = settle();
    std::vector<MeshInstance*> many;
    for (int i = 0; i < 40; ++i) {
        const auto material = plain(WHITE);
        // A texture for each form, beside a mesh for each form, so nothing is shared: 40 forms
        // must add at least three names each, the 120 asked for below.
        material->albedo_texture = Texture::of(Image(4, 4));
        many.push_back(&put(shapes::box({1, 1, 1}), material));
    }
    renderer->draw(*view);
    EXPECT_GE(held(), before + 120);
    for (MeshInstance* one : many) one->free();
    // Exactly the old count: a single forgotten name would show.
    EXPECT_EQ(settle(), before);
}

TEST_P(RendererTest, TintsInstancesAboveOne) {
    MultiMesh& batch = view->make<MultiMesh>("Batch");
    Surface quad = shapes::upright_quad(0.5f, 0.5f);
    quad.material = plain(Color(0.5f, 0.5f, 0.5f));
    batch.mesh = Mesh::of(std::move(quad));
    batch.set_instances(
        {{Transform(Vec3(-0.5f, 0, 0)), Vec4(1, 1, 1, 1)}, {Transform(Vec3(0.5f, 0, 0)), Vec4(1.5f, 1, 0, 1)}});
    // The places of the instances count from the node, so this lifts both quads to y = 0.5.
    batch.set_position({0, 0.5f, 0});
    expect_near(pixel({-0.5f, 0.5f}), {0.5f, 0.5f, 0.5f}, "plain");
    // The tint is taken as a display value like the colour: 1.5 is 2.54 as light, times 0.214 for
    // the grey makes 0.543, which shows as 0.76. A tint cut off at one would leave 0.5.
    expect_near(pixel({0.5f, 0.5f}), {0.76f, 0.5f, 0}, "tinted");
    expect_near(pixel({0.5f, -0.5f}), BLACK, "moved with its node");
}

TEST_P(RendererTest, PosesSkinsAndShapes) {
    Skeleton& skeleton = view->make<Skeleton>("Skeleton");
    skeleton.add_bone("Root", -1, Transform());
    const int arm = skeleton.add_bone("Arm.L", 0, Transform(Vec3(0, 0, 0)));
    auto skin = std::make_shared<Skin>();
    skin->binds = {{"Root", 0, Transform()}, {"Arm.L", 0, Transform()}};  // the name counts, not the place
    // A vertex may hang on four or on eight bones; both layouts must pose alike.
    for (const int width : {4, 8}) {
        Surface quad = shapes::upright_quad(0.5f, 0.5f);
        quad.material = plain(GREEN);
        quad.weights_per_vertex = width;
        // The last weight of each vertex is 1 and points at the second bind, the arm. The others
        // are 0 and point at the root, so a layout read wrongly would leave the quad at its rest.
        for (size_t i = 0; i < quad.positions.size(); ++i) {
            for (int k = 0; k < width; ++k)
                quad.bones.push_back(uint16_t(k == width - 1)), quad.weights.push_back(k == width - 1 ? 1.0f : 0.0f);
        }
        if (width == 8) quad.weights[4] = quad.weights[12] = 0;  // only the last of eight counts
        quad.shapes.push_back({"Up", std::vector<Vec3>(4, Vec3(0, 1, 0)), {}});
        auto instance = std::make_unique<MeshInstance>(Mesh::of(std::move(quad)));
        instance->skin = skin;
        // The unique pointer is handed over to the skeleton, so the reference it gives back is
        // used from here on.
        MeshInstance& shown = skeleton.add(std::move(instance));
        // The second round would otherwise start from the pose of the first.
        skeleton.reset_poses();
        skeleton.set_pose_position(arm, {0.5f, 0, 0});
        expect_near(pixel({0.5f, 0}), GREEN, "moved by its bone");
        // At rest the quad covers -0.25 to 0.25 and would be green here; moved by 0.5 it begins at
        // 0.25.
        expect_near(pixel({-0.1f, 0}), BLACK, "gone from its rest");
        // The shape lifts each corner by 1, so a weight of 0.6 puts the middle at y = 0.6, on top
        // of what the bone does.
        shown.set_shape_weight(0, 0.6f);
        expect_near(pixel({0.5f, 0.6f}), GREEN, "shaped");
        shown.free();
    }
}

// Buttons on a shirt: the box around them is as large as the shirt.
TEST_P(RendererTest, LeavesOutWhatFillsNoPixelOnAFarBody) {
    Skeleton& skeleton = view->make<Skeleton>("Skeleton");
    skeleton.add_bone("Root", -1, Transform());
    Surface buttons = shapes::upright_quad(0.01f, 0.01f);
    for (const Vec3& corner : {Vec3(0.5f, 0.5f, 0), Vec3(-0.5f, 0.5f, 0), Vec3(0, -0.5f, 0)})
        buttons.append(shapes::upright_quad(0.01f, 0.01f), Transform(corner));
    buttons.material = plain(GREEN);
    buttons.weights_per_vertex = 4;
    // Bones and weights are filled in after the last append, as the loop runs over all positions.
    // The first of each four weights is 1, so every vertex hangs wholly on the root.
    for (size_t i = 0; i < buttons.positions.size() * 4; ++i)
        buttons.bones.push_back(0), buttons.weights.push_back(i % 4 ? 0.0f : 1.0f);
    auto instance = std::make_unique<MeshInstance>(Mesh::of(std::move(buttons)));
    instance->skin = std::make_shared<Skin>();
    instance->skin->binds = {{"Root", 0, Transform()}};
    MeshInstance& shown = skeleton.add(std::move(instance));
    // Draws once without and once with the buttons. The difference is what they cost, whatever
    // else a frame draws.
    const auto draws = [&](int pixels) {
        int counted[2];
        view->size = {pixels, pixels};
        for (const bool visible : {false, true}) {
            shown.visible = visible;
            renderer->draw(*view);
            counted[visible] = renderer->counts().draws;
        }
        return counted[1] - counted[0];
    };
    // 256 pixels over 2 units make a button 1.28 pixels wide; with 32 pixels it is 0.16, and the
    // whole mesh is left out although the box around it is still 16 pixels wide.
    EXPECT_EQ(draws(256), 1);
    EXPECT_EQ(draws(32), 0);
}

TEST_P(RendererTest, KeepsClearPicturesCleanAtTheirEdges) {
    view->transparent = view->smooth_edges = true;
    view->samples = 2;
    air->tone = ToneCurve::filmic;
    air->background_color = {0, 0, 0, 0};
    MeshInstance& quad = put(shapes::upright_quad(1, 1), plain(WHITE));
    // Turned a little, so that the edges run across pixels and leave some of them partly covered.
    quad.set_basis(turn_z(0.3));
    renderer->draw(*view);
    const Image image = renderer->read_back(*view);
    EXPECT_EQ(image.at(1, 1), Color(0, 0, 0, 0));
    EXPECT_GT(image.at(32, 32).a, 0.99f);
    // The filmic curve may change white, so the wanted value is taken from the middle of the quad
    // and not assumed to be 1.
    const float full = image.at(32, 32).r;
    int edges = 0;
    for (int y = 0; y < 64; ++y) {
        for (int x = 0; x < 64; ++x) {
            const Color c = image.at(x, y);
            if (c.a < 0.2f || c.a > 0.95f) continue;
            ++edges;
            // Colour and cover are kept apart: a pixel covered by half has the full red and an
            // alpha near 0.5. Background mixed into the colour would darken it.
            EXPECT_NEAR(c.r, full, 0.06f) << "a dark rim at " << x << ", " << y;
        }
    }
    // Without partly covered pixels the loop would have compared nothing.
    EXPECT_GT(edges, 20);
}

// Smoothing is for slanted edges: lit windows stay square and letters keep their strokes.
TEST_P(RendererTest, SmoothsSlantedEdgesAndKeepsSquares) {
    const auto picture = [&](bool smooth) {
        view->smooth_edges = smooth;
        renderer->draw(*view);
        return renderer->read_back(*view);
    };
    // Gives the sum of all differences and the largest single one: the first judges a whole
    // picture, the second finds one spoilt pixel.
    const auto difference = [](const Image& a, const Image& b) {
        float sum = 0, most = 0;
        for (int y = 0; y < 64; ++y) {
            for (int x = 0; x < 64; ++x) {
                const float by = std::abs(a.at(x, y).r - b.at(x, y).r);
                sum += by, most = std::max(most, by);
            }
        }
        return std::pair(sum, most);
    };
    // The view is 64 pixels wide and shows 2 units.
    constexpr float PIXEL = 1.0f / 32;
    std::vector<MeshInstance*> forms;
    for (int size = 2; size <= 5; ++size) {
        for (int i = 0; i < 5; ++i) {  // from one pixel apart to far apart, as the strokes of a letter and as lamps
            // Counted in pixels. The corner lies on whole numbers and half the size leads to the
            // middle, so each edge falls on a border between pixels: for size 3 the lower edge is
            // at 13 and the middle at 14.5.
            const Vec2 middle = Vec2(float(i * (size + 1 + i)), float(size * 11 - 20)) + float(size) * 0.5f;
            forms.push_back(&put(shapes::upright_quad(float(size) * PIXEL, float(size) * PIXEL), plain(WHITE),
                                 Vec3((middle - Vec2(24, 16)) * PIXEL, 0)));
        }
    }
    // Each call sets the smoothing it wants, so it does not matter which of the two pictures is
    // drawn first.
    EXPECT_LT(difference(picture(false), picture(true)).second, 0.02f);

    for (MeshInstance* form : forms) form->visible = false;
    MeshInstance& roof = put(shapes::upright_quad(1.4f, 1.4f), plain(WHITE));
    for (const double slant : {0.04, 0.1, 0.3, 0.7}) {
        roof.set_basis(turn_z(slant));
        const Image plain_picture = picture(false), smooth = picture(true);
        Image even(64, 64);  // what each pixel holds of the form
        // Eight times as fine and without smoothing. Both small pictures are taken before this,
        // and the size goes back before the next slant.
        view->size = {512, 512};
        const Image fine = picture(false);
        view->size = {64, 64};
        for (int y = 0; y < 64; ++y) {
            for (int x = 0; x < 64; ++x) {
                int inside = 0;
                // Each pixel of the small picture has 8 by 8 in the fine one. Those inside the
                // form are counted: 32 of 64 give 127 of 255.
                for (int i = 0; i < 64; ++i) inside += fine.at(x * 8 + i % 8, y * 8 + i / 8).r > 0.5f;
                // Four bytes belong to a pixel, and only red is filled in, as difference() looks
                // at nothing else.
                even.pixels[size_t(y * 64 + x) * 4] = uint8_t(inside * 255 / 64);
            }
        }
        // Smoothing must take away at least 40 percent of the error against the true cover, at a
        // slight slant as well as at a steep one.
        EXPECT_LT(difference(smooth, even).first, difference(plain_picture, even).first * 0.6f) << slant;
    }
}

TEST_P(RendererTest, ShowsOneViewInAnotherUpright) {
    View& inner = add_view({32, 32});
    Camera& eye = inner.make<Camera>("Camera");
    eye.orthographic = true, eye.height = 2;
    eye.set_position({0, 0, 5});
    eye.make_current();
    inner.make<Environment>("Air").tone = ToneCurve::linear;
    // Only the upper half is red, so a picture that gets turned over on its way into the other
    // view would show at once.
    Surface top = shapes::upright_quad(2, 1);
    top.material = plain(RED);
    inner.make<MeshInstance>("Top", Mesh::of(std::move(top))).set_position({0, 0.5f, 0});
    inner.draw_canvas = [](View&, CanvasList& canvas) {  // a blue corner, top left, cut in half by its clip
        canvas.vertices = {
            {{0, 0}, {0, 0}, BLUE}, {{16, 0}, {1, 0}, BLUE}, {{16, 8}, {1, 1}, BLUE}, {{0, 8}, {0, 1}, BLUE}};
        canvas.indices = {0, 1, 2, 0, 2, 3};
        // The flat form is 16 pixels wide and the clip ends at 8. In the inner view's 32 pixels, x
        // = -0.9 is column 1, inside the clip, and x = -0.3 is column 11, where the form is cut
        // away and the red behind it shows.
        canvas.batches.push_back({CanvasBatch::Kind::picture, nullptr, Rect(0, 0, 8, 32), 0, 6});
    };
    auto screen = plain(WHITE);
    screen->albedo_texture = inner.texture();
    put(shapes::upright_quad(2, 2), screen);

    view->size = {0, 0};  // there is no window here
    renderer->draw_frame(*view);
    view->size = {64, 64};
    EXPECT_EQ(inner.update, View::Update::never);
    expect_near(pixel({0.5f, 0.5f}), RED, "top");
    expect_near(pixel({0.5f, -0.5f}), BLACK, "bottom");
    expect_near(pixel({-0.9f, 0.9f}), BLUE, "flat part");
    expect_near(pixel({-0.3f, 0.9f}), RED, "clipped away");
    expect_near(pixel_of(inner, {0.5f, 0.5f}), RED, "drawn by itself");
}

TEST_P(RendererTest, AnswersABrokenShaderWithOneLineAndAPlainLook) {
    LogCapture log;
    auto broken = std::make_shared<ShaderMaterial>("no_such_shader");
    put(shapes::upright_quad(1, 1), broken);
    EXPECT_GT(pixel({0, 0}).r, 0.9f);
    // Drawn a second time on purpose: the shader is still broken, but the one line in the log must
    // stay the only one.
    EXPECT_GT(pixel({0, 0}).r, 0.9f);
    EXPECT_EQ(log.lines.size(), 1u);
}

// Devices answer it differently: it must be noticed on those that give the wanted value, too.
TEST_P(RendererTest, TellsWhereAShaderAsksForWhatIsUndefined) {
    const TemporaryFolder folder;
    // The trials are written into a copy, so the checkout stays as it is. SetUp() turns the
    // resource root back for the next test.
    std::filesystem::copy(files::resource_root() / "shaders", folder.path / "shaders",
                          std::filesystem::copy_options::recursive);
    files::set_resource_root(folder.path);
    int number = 0;
    const auto told = [&](const std::string& in_vertex, const std::string& in_pixel) {
        // A new name for each trial, so none can meet a shader kept from an earlier one.
        const std::string name = "trial" + std::to_string(++number);
        // The trials reckon with a uniform instead of a plain number, so the value is not known
        // while the shader is compiled. They count on it being 1: pow(-one, 2.0) has a negative
        // base and one - 1.0 is zero.
        const std::string text = R"(#include "lib/frame.glsl"
uniform float one;  // default 1
#ifdef VERTEX
out float level;
void main() {
    level = VALUE_A;
    gl_Position = view_projection * vec4(placed_vertex().place, 1.0);
}
#endif
#ifdef FRAGMENT
in float level;
out vec4 pixel_colour;
void main() { pixel_colour = vec4(level * VALUE_B); }
#endif
)";
        const std::string filled = replaced(replaced(text, "VALUE_A", in_vertex), "VALUE_B", in_pixel);
        files::write_whole(folder.path / "shaders" / (name + ".glsl"), filled);
        // Captured anew in each trial, so a line from an earlier one cannot count for this one.
        const LogCapture log;
        MeshInstance& form = put(shapes::upright_quad(1, 1), std::make_shared<ShaderMaterial>(name));
        pixel({0, 0});
        form.free();
        // The line must name the shader; some other complaint in the log is no answer.
        return !log.lines.empty() && log.lines[0].find(name) != std::string::npos;
    };
    for (const char* wrong :
         {"pow(-one, 2.0)", "max(pow(-one, 2.0), 0.0)", "pow(one - 1.0, 0.0)", "smoothstep(one, 0.0, 0.5)",
          "smoothstep(vec2(0.0, one), vec2(1.0), vec2(0.5)).y", "sqrt(-one)", "inversesqrt(one - 1.0)",
          "log(one - 1.0)", "acos(one + 0.1)", "normalize(vec3(one - 1.0)).x", "clamp(0.5, one, 0.0)",
          "mod(one * 20.0, 10.0)", "(one / (one - 1.0))"}) {
        // Some of these hide the undefined value in an outer call, such as max(), which may make
        // the result look right. They must be told all the same.
        EXPECT_TRUE(told("1.0", wrong)) << wrong;
    }
    // The same mistake in the vertex half, with nothing wrong in the pixel half.
    EXPECT_TRUE(told("max(pow(-one, 2.0), 0.0)", "1.0"));
    // Cases just inside what is allowed: a base of zero with a power above zero, equal limits for
    // clamp(), and 7 by 2, which leaves a clear remainder.
    EXPECT_FALSE(told("pow(one - 1.0, 2.0)", "smoothstep(0.0, one, 2.0) * clamp(2.0, one, one) + mod(one * 7.0, 2.0)"));
}

// A picture from a file: stripes of two pixels, so that a smaller copy of it is plain grey.
TEST_P(RendererTest, KeepsPicturesAsLargeAsTheyAreSeen) {
    Image stripes(512, 512, BLACK);
    for (int y = 0; y < 512; ++y) {
        for (int x = 0; x < 512; ++x) stripes.set(x, y, x % 4 < 2 ? WHITE : BLACK);
    }
    Error error;
    const auto material = plain(WHITE);
    material->albedo_texture = Texture::of_file(stripes.encode_png(), error);
    ASSERT_TRUE(material->albedo_texture);
    MeshInstance& quad = put(shapes::upright_quad(1, 1), material);
    // Hidden while the bytes are counted first, so that "before" does not hold this picture.
    quad.visible = false;
    for (int i = 0; i < 128; ++i) renderer->draw(*view);  // what other tests left goes
    const size_t before = renderer->picture_bytes(), whole = 512 * 512 * 4;
    quad.visible = true;
    // Asking also draws a frame. The loops below rely on it: their bodies are empty, and each
    // question gives the renderer one more frame to let something go.
    const auto held = [&] {
        renderer->draw(*view);
        return renderer->picture_bytes() - before;
    };
    // The copy must have at least one pixel for each of the 32 by 32 it covers, and stay below a
    // sixteenth of the full size.
    const size_t far = held();  // 32 pixels wide
    EXPECT_GT(far, 32u * 32 * 4);
    EXPECT_LT(far, whole / 16);
    camera->height = 0.05f;  // now a stripe is 5 pixels wide, and sharp in the very first picture
    // More than the full size alone, since smaller copies are held with it.
    EXPECT_GT(held(), whole);
    // The picture has 512 pixels to a unit and the view is 0.05 wide: 0.08 is one pixel right of
    // the middle, column 257, in a white stripe; 0.24 is three, column 259, in a black one.
    expect_near(pixel({0.08f, 0}), WHITE, "stripe");
    expect_near(pixel({0.24f, 0}), BLACK, "next to it");

    camera->height = 2;
    for (int i = 0; i < 3000 && held() > whole / 16; ++i) {}
    EXPECT_EQ(held(), far);
    // Half black and half white as light shows as about 0.735. Averaging the display values would
    // give 0.5.
    const Color grey(0.73f, 0.73f, 0.73f);
    expect_near(pixel({0, 0}), grey, "smaller again");
    renderer->change_place();
    EXPECT_LE(renderer->picture_bytes(), before);
    EXPECT_EQ(held(), far);  // it is there, too
    quad.visible = false;
    for (int i = 0; i < 3000 && held() > 0; ++i) {}
    EXPECT_EQ(held(), 0u);
    quad.visible = true;
    expect_near(pixel({0, 0}), grey, "seen again");
}

// Stripes of 16 pixels, plain grey from afar. All of it is too much for one frame.
TEST_P(RendererTest, ShowsAPictureSmallUntilItIsUnpacked) {
    Image stripes(2048, 2048, BLACK);
    for (int y = 0; y < 2048; ++y) {
        for (int x = 0; x < 2048; ++x) stripes.set(x, y, x % 32 < 16 ? WHITE : BLACK);
    }
    Error error;
    const auto material = plain(WHITE);
    material->albedo_texture = Texture::of_file(stripes.encode_png(), error);
    ASSERT_TRUE(material->albedo_texture);
    MeshInstance& quad = put(shapes::upright_quad(1, 1), material);
    const Color grey(0.73f, 0.73f, 0.73f);
    // 2048 pixels to a unit and a view 0.1 wide: 0.08 lies 8 pixels right of the middle, inside a
    // white stripe of 16, and 0.24 lies 24 pixels right, inside the black one after it.
    const auto expect_sharp = [&] {
        expect_near(pixel({0.08f, 0}), WHITE, "stripe");
        expect_near(pixel({0.24f, 0}), BLACK, "next to it");
    };
    quad.visible = false;
    for (int i = 0; i < 128; ++i) renderer->draw(*view);  // what other tests left goes
    const size_t before = renderer->picture_bytes();
    renderer->set_live(true);
    renderer->draw_frame(add_view({0, 0}));  // the place is not new any more
    view->update = View::Update::always;
    camera->height = 0.1f;
    // The second round begins with the small copy that the first one left, so grey has to come
    // first again.
    for (int round = 0; round < 2; ++round) {
        quad.visible = true;
        expect_near(pixel({0.08f, 0}), grey, "not there yet");
        // Each look draws a frame and brings the picture on. The limit ends the test if it never
        // gets sharp.
        for (int i = 0; i < 100000 && pixel({0.24f, 0}).r > 0.1f; ++i) {}
        expect_sharp();
        quad.visible = false;  // something small of it stays
        for (int i = 0; i < 3000 && renderer->picture_bytes() > before + 64 * 64 * 6; ++i) renderer->draw(*view);
        // Four bytes for each of 64 by 64 pixels, and a third more for the smaller copies: 16/3 a
        // pixel, 21845 bytes in all. The limit of the loop above, 6 a pixel, lies just over that.
        EXPECT_EQ(renderer->picture_bytes(), before + 64 * 64 * 16 / 3);
    }
    quad.visible = true;
    renderer->change_place();  // what is seen first there is worth waiting for
    expect_sharp();
    // The renderer serves the tests that follow, so it is set back and emptied.
    renderer->set_live(false);
    renderer->change_place();
    EXPECT_LE(renderer->picture_bytes(), before);
}

TEST_P(RendererTest, GivesPicturesOnlyTheRoomThereIs) {
    Error error;
    const auto add = [&](float x) -> MeshInstance& {
        const auto material = plain(WHITE);
        // Each call makes a texture of its own, so the two count twice though they look alike.
        material->albedo_texture = Texture::of_file(Image(512, 512, GREEN).encode_png(), error);
        MeshInstance& quad = put(shapes::upright_quad(1, 1), material);
        quad.set_position({x, 0, 0});
        quad.visible = false;
        return quad;
    };
    MeshInstance &first = add(0), &second = add(0.02f);
    camera->height = 0.05f;  // all of a picture's pixels are seen
    for (int i = 0; i < 128; ++i) renderer->draw(*view);  // what other tests left goes
    const size_t before = renderer->picture_bytes(), whole = 512 * 512 * 16 / 3;
    // Room for one and a half pictures. The first takes 1; the second would make it 2, so it gets
    // the next smaller copy, half as wide and high, and 1.25 fits.
    renderer->set_picture_room(before + whole * 3 / 2);
    const auto held = [&] {
        renderer->draw(*view);
        return renderer->picture_bytes() - before;
    };
    first.visible = true;
    EXPECT_EQ(held(), whole);
    second.visible = true;
    EXPECT_EQ(held(), whole + whole / 4);
    first.visible = false;
    // The hidden picture does not go at once, and the other grows only when there is room. The
    // loop draws until just one whole picture is held.
    for (int i = 0; i < 3000 && held() != whole; ++i) {}
    EXPECT_EQ(held(), whole);  // the other's room is his
    // The limit belongs to the shared renderer and would otherwise hold for later tests, too.
    renderer->set_picture_room(SIZE_MAX);
}

TEST_P(RendererTest, SharesItsSheetsBetweenViewsOfAllSizes) {
    put(shapes::upright_quad(2, 2), plain(GREEN));
    camera->height = 1;
    // Sizes grow and shrink in turn, with other samples and scales, so a sheet left from one view
    // is likely to be of the wrong size for the next.
    for (const auto& [size, samples, scale] :
         {std::tuple(IVec2(20, 90), 1, 1.0f), std::tuple(IVec2(100, 40), 2, 1.0f), std::tuple(IVec2(64, 64), 1, 0.25f),
          std::tuple(IVec2(120, 120), 2, 0.5f)}) {
        view->size = size, view->samples = samples, view->scale_3d = scale;
        for (const bool smooth : {false, true}) {
            view->smooth_edges = smooth;
            // The corner shows first if only part of a picture is filled. At 100 by 40 the view is
            // 2.5 units wide and its corner lies at 1.21, beside the quad that ends at 1, hence
            // black there.
            expect_near(pixel({0.97f, 0.97f}), size.x > size.y * 2 ? BLACK : GREEN, "corner");
            expect_near(pixel({0, 0}), GREEN, "middle");
        }
    }
}

TEST_P(RendererTest, HoldsSheetsOnlyWhileTheyAreUsed) {
    put(shapes::upright_quad(2, 2), plain(GREEN));
    Light& sun = view->make<Light>("Sun");
    const auto held = [&](IVec2 size, bool fine) {
        view->size = size, view->samples = fine ? 2 : 1, sun.shadows = fine;
        // One draw is enough to make the sheets, but those no longer used are let go only after a
        // number of frames.
        for (int i = 0; i < (fine ? 1 : 300); ++i) renderer->draw(*view);
        expect_near(pixel({0, 0}), GREEN, "middle");
        return renderer->target_bytes();
    };
    const size_t map = size_t(view->shadow_settings.map_size);
    EXPECT_GT(held({160, 160}, true), map * map * 4 + 160 * 160 * 32);
    // 160000 bytes, less than the 819200 asked for above for the large view alone, so its sheets
    // cannot still be held.
    EXPECT_LT(held({40, 40}, false), 40u * 40 * 100);
}

// Each test runs twice. The same value picks the context and renderer in SetUp() and gives the
// test its ending, Desktop for false and Embedded for true.
INSTANTIATE_TEST_SUITE_P(, RendererTest, testing::Values(false, true),
                         [](const auto& kind) { return kind.param ? "Embedded" : "Desktop"; });

}  // namespace
