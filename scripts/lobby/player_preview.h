// The user's own player, alive, in a small world with its own light. A finger or the mouse turns him. The lobby keeps
// one; while nobody sees him he costs nothing.
#pragma once

#include <string>

#include "engine/anim/animation_player.h"
#include "engine/ui/controls.h"
#include "engine/visual/view.h"
#include "scripts/players/player_bones.h"

class PlayerPreview : public engine::Control {
public:
    PlayerPreview();
    void show(const std::string& character);  // of the profile; in his own clothes
    void on_enter_tree() override;
    void frame_step(double dt) override;
    void on_pointer(engine::PointerEvent& event) override;

private:
    void _light(const engine::Vec3& degrees, const engine::Color& color, float energy);
    engine::View* _view;
    engine::Picture* _picture;
    engine::Node3D* _body = nullptr;
    engine::Skeleton* _skeleton = nullptr;
    engine::AnimationPlayer* _animation = nullptr;
    PlayerBones _bones;
    double _since_drawn = 0;                   // s
};
