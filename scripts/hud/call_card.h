// The card on which a person who catches calls the pitch: a course in the zone, a kind by its sign, and off it goes.
// Child of the match screen; the match keeps the call.
#pragma once

#include <array>

#include "scripts/hud/match_view.h"
#include "scripts/platform/play_controls.h"

class CallCard : public engine::Control {
public:
    CallCard();
    void fit(const engine::Vec2& corner, float room);  // to the screen: smaller where there is less room below
    void show(const MatchView& view);
    engine::Signal<engine::DVec2> course_chosen;
    engine::Signal<int> kind_chosen;
    engine::Signal<> sent;
    void draw(engine::Canvas& canvas) override;

    // The course box: 1.2 m across, 0.25 to 1.5 m high.
    static engine::DVec2 course_at(const engine::Vec2& share);   // 0..1 of the box, drawn into it
    static engine::Vec2 share_of(const engine::DVec2& course);

    DragPad* course;                                  // the box
    std::array<PlayButton*, 4> signs{};
    PlayButton* send;

private:
    MatchView::Call _call;
    std::vector<int> _kinds;
    float _letters = 20;                              // their size
};
