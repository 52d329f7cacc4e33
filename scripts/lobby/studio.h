// A small stage of its own, drawn off screen: something stands on it, lit by two lamps, seen without perspective. It is
// drawn only when asked, so what stands still costs nothing. Portraits, shop items, the dressed player and the pitching
// form all stand on one. Whoever makes it keeps it; a page shows it through a StudioWindow, which the page may drop.
#pragma once

#include <functional>

#include "engine/ui/controls.h"
#include "engine/visual/view.h"

struct StudioLook {
    engine::IVec2 pixels{0};                   // 0: as many as the window on the page has
    engine::Color ground{0, 0, 0, 0};          // behind it; clear: the page shows through
    engine::Color ambient = engine::Color::hex("#c5d2dc");
    float ambient_energy = 0.62f;
    struct Lamp {
        float pitch = 0, yaw = 0;              // degrees
        engine::Color color{1, 1, 1};
        float energy = 1;
        bool shadows = false;
    } key, fill;

    static const StudioLook PORTRAIT, SHOP, OUTFIT, DELIVERY;
};

class Studio : public engine::View {
public:
    explicit Studio(const StudioLook& look);
    engine::Node3D* const table;               // holds what is shown, and turns with it
    const engine::Color ground;                // behind it, as it is
    std::function<void(double dt)> moves;      // what stands on it, while it is seen; then it is drawn again
    bool turns = true;                         // by a drag on its window
    bool zooms = false;                        // by the wheel over it

    // Looks from there to there. At least that much is in the picture, m; more where the window has another shape.
    void frame(const engine::Vec3& at, const engine::Vec3& from, float height, float width = 0);
    void frame_all(const engine::Vec3& aside = {0.06f, 0.04f, 3});  // whatever stands there, as large as it fits
    void turn(float by);                       // rad
    void zoom(float factor);                   // 0.65 to 1.65 in all
    void redraw() { request(); }               // after a change of what stands there

    void seen(double dt, const engine::Vec2& pixels);  // by its window, each frame

private:
    void _fit();
    engine::Camera* _camera;
    float _height = 2, _width = 0, _zoom = 1;  // m
    bool _fixed_size;
    double _since_moved = 0;                   // s
};

// Where a page shows a studio. A drag turns what stands there.
class StudioWindow : public engine::Control {
public:
    explicit StudioWindow(Studio& studio);
    void on_enter_tree() override;
    void frame_step(double dt) override;
    void on_pointer(engine::PointerEvent& event) override;
    bool keeps_drag() const override { return _studio && _studio->turns; }

private:
    engine::Handle<Studio> _studio;
};
