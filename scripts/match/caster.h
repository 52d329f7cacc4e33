// The commentator: one caption at a time, with a voice where there is a recording. Says what he is told unless
// something weightier stands; knows nothing of the game. The match makes one, his screen shows the caption.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/audio/sound_player.h"
#include "engine/core/random.h"

class Caster : public engine::Node {
public:
    static constexpr double LASTS = 2.6;                  // s
    using Words = std::initializer_list<std::pair<std::string_view, std::string>>;  // what stands for {inning}, {pos}

    Caster();
    void on_enter_tree() override;
    // How weighty, from 1 to 4: what is less so than the caption that stands is not said, and lost. True: said.
    // line: of those for the key; none: any.
    bool say(std::string_view key, int level = 1, double seconds = LASTS, Words words = {},
             std::optional<size_t> line = {});
    void hush();                                          // nothing is said any more
    void frame_step(double dt) override;

    std::string text;                                     // Korean, as written; "": nothing is said
    double time_left = 0;                                 // s
    int level = 0;                                        // of what is said
    std::string last_key;                                 // of what was said last
    bool enabled = true, voice_enabled = true;            // the player's settings

private:
    engine::Random _random;                               // never the match's: captions decide nothing
    engine::SoundPlayer* _voice = nullptr;
};
