// A screen that counts in units of its own: it covers the part of the view that no notch takes, as if it were always
// drawn for a picture of 1600 x 900, or another one. Wider and taller views give it more units on that side, never
// bars. Places, fonts, drawing and the pointer all count in these units, so nothing below it multiplies by a scale.
// Base of every screen of play, of the overlays and of the lobby; it knows nothing of what it shows.
#pragma once

#include "engine/ui/control.h"
#include "engine/visual/visual_nodes.h"

class FittedScreen : public engine::Control {
public:
    explicit FittedScreen(std::string node_name, const engine::Vec2& reference = {1600, 900});

    bool covers = false;              // nothing below it gets a finger, also not beside the safe part
    // With what lies beside the safe part, for shades and bands; begins below zero there.
    engine::Rect whole_view() const;
    void leave_room_above(float share);  // of the safe part's height, for a guide's band; 0: none
    // The guide says what to do: what only explains or offers a choice hides.
    bool guided() const { return _above > 0; }
    // Units a window pixel, or a point where the screen is finer: a finger hits 48 * pixel().
    float pixel() const;
    // Letters of this size, or as large as it takes to read them on a small window; least: its pixels, or points.
    float legible(float size, float least = 9) const;
    static float legible_on(const engine::Control& control, float size);  // by the screen that it is or stands on
    // Where a point of the world is seen; none behind the camera.
    std::optional<engine::Vec2> seen_at(const engine::Camera& camera, const engine::Vec3& world) const;
    const engine::Camera* camera() const;  // that the view shows the world through; may be none

    void on_enter_tree() override;
    bool has_point(const engine::Vec2&) const override { return covers; }

protected:
    virtual void size_letters() {}       // before everything is put in its place
    // Puts everything in its place, always from the reference and never from where it stands: twice is the same as
    // once. Called on entering the tree and whenever the view changes; call it when a preference did.
    virtual void place_all() = 0;

private:
    void _fit();
    engine::Vec2 _reference;
    float _above = 0;
};
