// The live picture on the televisions of both dugouts: one off-screen view for all, drawn only while a screen is near
// and in sight. Child of the stadium root, which tells it what is being played.
#pragma once

#include <functional>
#include <vector>

#include "engine/ui/controls.h"
#include "engine/visual/view.h"

struct GameState;

// What the cameras follow now.
struct BroadcastPlay {
    engine::Node3D* ball = nullptr;    // of the match, else of the practice that is on
    bool live = false;                 // it is in play
    const GameState* match = nullptr;  // none: no match is on
    int quality = 1;                   // tier 0 to 3
};

class DugoutBroadcast : public engine::Node {
public:
    using engine::Node::Node;
    using ReadPlay = std::function<BroadcastPlay()>;

    static constexpr float ACTIVE_DISTANCE = 22;  // m from the viewer to a screen

    void setup(const std::vector<engine::MeshInstance*>& shown_on, ReadPlay read_play);
    // The player looks at a screen from close by: the match does not hurry on meanwhile.
    bool watching = false;
    std::vector<engine::MeshInstance*> screens;
    double frame_interval = 1 / 12.0;             // s between pictures
    int last_quality = -1;

    void frame_step(double dt) override;

private:
    void _apply_quality(int quality);
    void _aim(const BroadcastPlay& play);
    void _write_caption(const BroadcastPlay& play);

    ReadPlay _read_play;
    engine::View* _view = nullptr;
    engine::Camera* _camera = nullptr;
    engine::Label* _caption = nullptr;
    engine::ColorRect* _score_bar = nullptr;
    double _since_picture = 0;                    // s
};
