// The running score on the park's own board: inning, runs, count, last pitch. Made by the match for each game; writes
// anew whenever the referee logs something. Does nothing in a park without a board.
#pragma once

#include "engine/ui/label3d.h"

class DemoMatch;

class LiveScoreboard : public engine::Object {
public:
    explicit LiveScoreboard(DemoMatch& match);
    ~LiveScoreboard() override;
    void refresh();
    void hide();

private:
    DemoMatch& _match;
    engine::Handle<engine::Node3D> _face;
    engine::Handle<engine::Label3D> _text;  // on the face
};
