/*
 * Runs the gallery from the command line: it reads the options, makes an off-screen renderer and
 * draws the scenes asked for, or all of them, each on a new Stage. Scenes enter the list through
 * their constructors before main starts. A stage gives them light, camera and forms, then draws a
 * view into a PNG and prints its size, counts and time. An alarm ends the program when a scene
 * takes too long, and the exit code tells whether names were unknown or errors were logged.
 */
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>

#include "engine/core/log.h"
#include "engine/render/offscreen_context.h"
#include "gallery/gallery.h"
#include "support/checkout.h"
#include "support/steady_machine.h"

namespace gallery {

constexpr unsigned LONGEST_SCENE = 1200;  // s; two minutes of a processor, of which a busy machine gives little
static int picture_height = 0;           // pixels; 0: as the scene has it

std::vector<Scene*>& scenes() {
    // Made at the first call, so scenes in other files can enter themselves during static
    // initialisation, in whatever order the files come.
    static std::vector<Scene*> all;
    return all;
}
Scene::Scene(const char* scene_name, void (*function)(Stage&)) : name(scene_name), draw(function) {
    // Only the address is kept, so a Scene has to live as long as the program; SCENE makes it a
    // static.
    scenes().push_back(this);
}

Environment& Stage::afternoon() {
    Environment& air = view.make<Environment>("Air");
    air.background = Environment::Background::panorama;
    air.sky = {Color::hex("#4b89b7"), Color::hex("#cadce2"), Color::hex("#646f62"), Color::hex("#b5c9cb")};
    air.sky_material = std::make_shared<ShaderMaterial>("afternoon_sky");
    air.sky_material->set("panorama", Texture::load("assets/afternoon_panorama.jpg"));
    air.ambient_color = Color::hex("#bac9d5");
    air.ambient_energy = 0.66f;
    air.ambient_sky_share = 0.35f;
    air.fog = true;
    air.fog_color = Color::hex("#c3d3dc");
    air.fog_density = 0.0011f;
    air.fog_sky_share = 0.55f;
    // The first light in the view, which the night scene finds by its type and turns into a moon.
    Light& sun = view.make<Light>("Sun");
    sun.set_rotation({glm::radians(-49.0f), glm::radians(-32.0f), 0});
    sun.color = Color::hex("#fff1da");
    sun.energy = 1.82f;
    sun.shadows = true;
    return air;
}

Camera& Stage::look(const Vec3& from, const Vec3& at, float fov) {
    // Later calls move the same camera, so a scene can save several pictures from different
    // places.
    Camera* camera = view.camera();
    if (!camera) {
        camera = &view.make<Camera>("Camera");
        camera->make_current();
    }
    camera->set_position(from);
    camera->look_at(at);
    camera->fov = fov;
    return *camera;
}

MeshInstance& Stage::put(Surface surface, const Color& color, const Vec3& place, float roughness) {
    // Each form gets a material of its own, so a scene can change one without touching the others.
    auto material = std::make_shared<StandardMaterial>();
    material->albedo = color;
    material->roughness = roughness;
    surface.material = std::move(material);
    MeshInstance& instance = view.make<MeshInstance>("Form", Mesh::of(std::move(surface)));
    instance.set_position(place);
    return instance;
}

void Stage::save(const std::string& name, View* shown) {
    View& drawn = shown ? *shown : view;
    const IVec2 own_size = drawn.size;
    const Vec2 own_units = drawn.units;
    if (picture_height > 0) {  // the same picture, finer
        // The units are read before the size changes, so the layout stays and only the pixels
        // grow: 640 x 480 with --height=1080 becomes 1440 x 1080.
        drawn.units = drawn.view_units();
        drawn.size = {own_size.x * picture_height / own_size.y, picture_height};
    }
    const auto start = std::chrono::steady_clock::now();
    renderer.draw(drawn);
    // Reading back has to wait for the drawing, so the time measured covers both.
    const Image image = renderer.read_back(drawn);
    const double ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    // A scene may save the same view again, and it must find its own size and units then.
    drawn.size = own_size, drawn.units = own_units;
    save(image, name);
    std::printf("%34d draws %8d triangles %7.0f ms\n", renderer.counts().draws, renderer.counts().triangles, ms);
}

void Stage::save(const Image& picture, const std::string& name) {
    // For the scene ball, the name far gives ball_far.png and an empty name gives ball.png.
    const std::string file = _scene + (name.empty() ? "" : "_" + name) + ".png";
    picture.save_png(std::filesystem::path(checkout::folder()) / "tests/out" / file);
    std::printf("%-28s %4d x %d\n", file.c_str(), picture.width, picture.height);
}

}  // namespace gallery

namespace {

const char* waited_for = "";

// A signal handler may call only a few functions, so this one uses write and _exit instead of
// printf and exit. No destructors run.
extern "C" void give_up(int) {
    for (const char* text : {"gallery: ", waited_for, " does not end\n"}) {
        if (write(STDERR_FILENO, text, std::strlen(text)) < 0) break;
    }
    _exit(1);
}

}  // namespace

// gallery [--es] [--height=1080] [scene ...], or gallery --list
int main(int argc, char** argv) {
    using namespace engine;
    files::set_resource_root(checkout::folder());
    bool embedded = false;
    std::vector<std::string> asked;
    for (int i = 1; i < argc; ++i) {
        if (std::strcmp(argv[i], "--list") == 0) {
            for (const gallery::Scene* scene : gallery::scenes()) std::puts(scene->name);
            return 0;
        }
        if (std::strcmp(argv[i], "--es") == 0) embedded = true;
        else if (std::sscanf(argv[i], "--height=%d", &gallery::picture_height) == 1) continue;
        else asked.emplace_back(argv[i]);
    }
    // Declared before the renderer, so it is destroyed after it.
    const auto context = OffscreenContext::create(embedded);
    const auto renderer = context ? Renderer::create() : nullptr;
    if (!renderer) return 1;
    std::filesystem::create_directories(std::filesystem::path(checkout::folder()) / "tests/out");
    std::signal(SIGALRM, give_up);
    size_t drawn = 0;
    for (const gallery::Scene* scene : gallery::scenes()) {
        if (!asked.empty() && std::find(asked.begin(), asked.end(), scene->name) == asked.end()) continue;
        ++drawn;
        // A scene waits for moments of a play; one that never comes ends it here instead of holding everything up.
        waited_for = scene->name;
        // A new alarm replaces the one before, so each scene has the whole time to itself.
        alarm(gallery::LONGEST_SCENE);
        gallery::Stage stage(*renderer, scene->name);
        stage.tree.root().make<SteadyMachine>("Machine");
        scene->draw(stage);
    }
    // As many scenes must be drawn as names were given, or at least one without names. Of two
    // names with one unknown, the known scene is still saved before the message comes.
    if (drawn >= std::max<size_t>(asked.size(), 1)) return errors_logged() > 0;
    std::fputs("gallery: no scene has that name; --list tells them all\n", stderr);
    return 1;
}
