// The sounds of the ball: three recordings, shared by all who ask, and two made of noise and tones, the same at every
// call. And those of the user's own feet. Players, levels and places are the caller's.
#pragma once

#include <memory>
#include <vector>

#include "engine/audio/sound.h"

namespace sfx {

inline constexpr int RATE = 22050;  // samples a second, of made sounds

std::shared_ptr<engine::Sound> bat_crack();
std::shared_ptr<engine::Sound> glove_pop();  // a fielder's
std::shared_ptr<engine::Sound> mitt_pop();   // the catcher's
std::shared_ptr<engine::Sound> bounce(bool dirt = true);
std::shared_ptr<engine::Sound> pitch_whip();
// One of three for each ground, in turn; shared.
std::shared_ptr<engine::Sound> footstep(bool dirt, int number);

std::shared_ptr<engine::Sound> wav(const std::vector<double>& samples);  // -1..1

}  // namespace sfx
