// The device takes its copy of a sound when it is first begun: in the middle of a play that would stop the picture of a
// phone's page. Of those named here it takes one a frame beforehand.
#pragma once

#include <memory>

#include "engine/audio/sound.h"

namespace engine {

void make_ready(const std::shared_ptr<Sound>& sound);

}  // namespace engine
