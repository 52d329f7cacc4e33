// Keeps shoulders from staying hunched after clips were mixed. Stateless.
#pragma once

#include "scripts/players/player_bones.h"

namespace natural_posture {

// Eases both collarbones towards their rest; the hands stay where the clip put them, unless told otherwise.
void relax_shoulders(engine::Skeleton& skeleton, const PlayerBones& bones, double weight = 0.9,
                     bool preserve_hands = true);

}  // namespace natural_posture
