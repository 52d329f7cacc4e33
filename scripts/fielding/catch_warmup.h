// Draws the fielder's catches once in a small picture off screen, behind the loading screen, so that the first real
// catch does not stall. Made by the stadium root for one run; the models it draws are copies.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "engine/scene/node.h"
#include "scripts/players/catch_kinds.h"

namespace engine {
class AnimationPlayer;
class View;
}  // namespace engine
class Player;

class CatchWarmup : public engine::Node {
public:
    using Node::Node;
    static constexpr std::array<double, 7> POSE_SAMPLES{0.0, 0.16, 0.32, 0.5, 0.68, 0.84, 1.0};  // shares of a clip

    struct Report {
        std::map<CatchKind, int> animations;              // by kind of catch: 1 when all its samples were drawn
        std::map<CatchKind, std::vector<double>> poses;
        int effects = 0;
        int sampled_frames = 0, rendered_frames = 0;        // waited for; drawn, which without graphics is none
        bool finished = false;
    };
    engine::Signal<double> progress_changed;  // 0..1

    using Node::run;
    engine::Task<Report> run(Player& player);

private:
    engine::Task<void> _render_frame();
    double _start_effects(Player& player, engine::View& view);  // s until the longest is half over
    Report _report;
};
