// Soft dark spots under the feet of the computer's players and of the umpires. They show only where a man throws no
// drawn shadow and would float over the grass, and only while shadows are drawn at all. Child of the stadium root;
// knows nobody: bodies join the groups "players" and "umpires".
#pragma once

#include "engine/visual/visual_nodes.h"

class FootShades : public engine::MultiMesh {
public:
    FootShades();
    void frame_step(double dt) override;
};
