// Shows each feature of the engine as a picture. A scene is one small file in scenes/ that names itself with SCENE; the
// program draws all of them, or those asked for, into tests/out/.
#pragma once

#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "engine/visual/model.h"

namespace gallery {

using namespace engine;

// A fresh tree for each scene, with a view of its own world that is drawn off screen.
class Stage {
public:
    Stage(Renderer& renderer, std::string scene)
        : renderer(renderer), view(tree.root().make<View>("Stage")), _scene(std::move(scene)) {
        view.own_world = true;
        view.size = {640, 480};
    }
    Renderer& renderer;
    Tree tree;
    View& view;

    // The park's afternoon: sky, haze, sun with shadows.
    Environment& afternoon();
    Camera& look(const Vec3& from, const Vec3& at, float fov = 40);
    MeshInstance& put(Surface surface, const Color& color, const Vec3& place, float roughness = 0.9f);
    // Draws and saves the stage's view, or another one, as <scene>_<name>.png.
    void save(const std::string& name = {}, View* shown = nullptr);
    void save(const Image& picture, const std::string& name);  // one that was put together

private:
    std::string _scene;
};

struct Scene {
    const char* name;
    void (*draw)(Stage&);
    Scene(const char* scene_name, void (*function)(Stage&));
};
std::vector<Scene*>& scenes();

}  // namespace gallery

// SCENE(glass) { stage.look(...); ... stage.save(); }
#define SCENE(name)                                         \
    static void draw_##name(gallery::Stage& stage);         \
    static gallery::Scene scene_##name(#name, draw_##name); \
    static void draw_##name([[maybe_unused]] gallery::Stage& stage)
