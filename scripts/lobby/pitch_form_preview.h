// A lone pitcher on a patch of clay who goes through his routine and delivery again and again, in the form that is
// being edited. Moves only while a page shows him. Made and kept by Previews; the editor writes the form.
#pragma once

#include <optional>

#include "scripts/characters/pitch_pose.h"
#include "scripts/lobby/studio.h"

class PitchFormPreview : public Studio {
public:
    explicit PitchFormPreview(std::string_view body_kind = "normal");
    PitchForm form;                            // may change at any time
    void restart() { _clock = 0; }             // from the start of the routine

    static constexpr double ROUTINE = 1.2, LOOP = 6.5;  // s: before a form with a routine; the delivery and a rest
    double clock() const { return _clock; }
    void advance(double dt);

private:
    std::optional<PitchPose> _pose;            // none without the model's file
    double _clock = 0;                         // s
};
