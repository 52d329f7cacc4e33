// Sound and feel as the player wants them on this device: six values of the settings file. The lobby changes them and
// saves each change at once. Those who follow them read them for themselves when they begin.
#pragma once

#include "engine/core/result.h"

struct FeelSettings {
    double volume = 1;         // 0..1, of everything
    bool music = true, crowd = true;
    bool vibration = true;
    bool runner_bob = true;    // the eye of one who runs
    bool auto_skip = true;     // a match runs fast while he sits on the bench

    static FeelSettings load();
    // Volume and vibration are in force at once, also where the file could not be written. Music and crowd have
    // switches of their own: set_enabled of MenuMusic and StadiumAudio.
    engine::Error save() const;
};
