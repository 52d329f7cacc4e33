// One picture: the window's, or one drawn off screen and shown elsewhere. Controls below a view are drawn over its 3D
// picture.
#pragma once

#include <functional>

#include "engine/visual/canvas.h"
#include "engine/visual/visual_nodes.h"

namespace engine {

class View;

// A view's picture as a texture, upright.
class ViewTexture : public Texture {
public:
    explicit ViewTexture(View& view) : _view(&view) {}
    View* view() const { return _view.get(); }
    int width() const override;
    int height() const override;

private:
    Handle<View> _view;
};

class View : public Node {
public:
    explicit View(std::string node_name = "View");

    IVec2 size{256, 256};               // pixels; may change at any time
    Vec2 units{0.0f};                   // what controls and projections count in; 0: pixels
    bool own_world = false;             // sees what stands below it, else what the view above it sees
    bool transparent = false;           // keeps alpha, clean at the edges, through tone curve and smoothing
    enum class Update : uint8_t { never, once, always } update = Update::once;  // once: falls back to never when drawn
    void request() { if (update == Update::never) update = Update::once; }

    bool draws_3d = true;               // the flat part goes on without it
    bool smooth_edges = false;          // fast anti-aliasing pass
    int samples = 1;                    // 1, 2
    float scale_3d = 1;                 // 0.25..1; the flat part keeps full sharpness
    ShadowSettings shadow_settings;

    Camera* camera() const { return _camera.get(); }  // may be none
    void set_camera(Camera* camera) { _camera = camera; }
    Node& world();                      // the node under which to look for what is seen
    Vec2 view_units() const;

    std::shared_ptr<ViewTexture> texture();
    std::function<void(View&, CanvasList&)> draw_canvas;  // set by the UI

    static View* of(const Node& node);  // the view that the node stands in

    void on_enter_tree() override;      // joins the group "views", where the renderer looks for requests

private:
    Handle<Camera> _camera;
    std::shared_ptr<ViewTexture> _texture;
};

}  // namespace engine
