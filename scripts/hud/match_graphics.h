// Everything the match screen paints, in the order in which it is painted. Each painter reads the facts and draws, or
// leaves it, by itself; none keeps anything or takes input. Reference units.
#pragma once

#include "engine/ui/canvas.h"
#include "scripts/hud/match_layout.h"

class FittedScreen;

// The last throw, shown on for a moment after it was let go.
struct ThrowMemory {
    static constexpr double SECONDS = 1.15;
    MatchView::Throw thrown;
    double left = 0;                                  // s
    bool committed = false;                           // at the last look
    void follow(const MatchView& view, double dt);    // gone at once when the play ends
};

// Messages stand higher while a ball is his to get or in his glove, which they would hide, until they are over or he
// bats. A pitcher always has his glove there.
struct CaptionPlace {
    bool high = false;
    void follow(const MatchView& view) {
        const bool over = (view.message.empty() && view.caster.text.empty()) || view.mode == UserMode::batting ||
                          view.phase == MatchPhase::ready;  // a catcher's card is there
        const bool pitched = view.mode == UserMode::catching && view.phase == MatchPhase::pitch;
        const bool pitches = view.mode == UserMode::pitching;
        high = pitches || pitched || view.ball_for_him || view.has_ball || view.keeps_ball || (high && !over);
    }
};

struct MatchPicture {
    engine::Canvas& canvas;
    const FittedScreen& screen;                       // its size, its view's camera
    const MatchView& view;
    const MatchLayout& layout;
    const MatchFaces& faces;
    const ThrowMemory& last_throw;
    engine::Vec2 mitt{0.0f};                          // where the mitt pad is held, -1..1
    bool mouse_captured = false;
    bool keyboard = false;                            // there is one, and its keys are told
    bool captions_high = false;                       // see CaptionPlace

    bool defends() const { return view.mode == UserMode::fielding || view.mode == UserMode::catching; }
    // Between the controls that are shown in this row, about the middle of the screen: left and right end.
    engine::Vec2 free_row(float top, float bottom) const;
};

namespace match_graphics {

void paint(const MatchPicture& picture);              // all that follows, where it applies

// --- match_broadcast.cpp: like television
void scoreboard(const MatchPicture& picture);
void situation_line(const MatchPicture& picture);     // "1사  1·3루  ·  " and what to do now
void pause_panel(const MatchPicture& picture);        // nothing after it is painted while paused
void message_band(const MatchPicture& picture);
void caster_line(const MatchPicture& picture);
void pitcher_line(const MatchPicture& picture);
void key_hint(const MatchPicture& picture);           // which keys do what now

// --- match_role_cards.cpp: what matters for who he is
void sign_card(const MatchPicture& picture);          // the pitcher sees the catcher's fingers
void call_reminder(const MatchPicture& picture);      // the catcher sees his own call over the mitt
void batter_countdown(const MatchPicture& picture);
void swing_word(const MatchPicture& picture);
void stamina_card(const MatchPicture& picture);
void rest_card(const MatchPicture& picture);

// --- match_field_guides.cpp: where things are
void on_base_tag(const MatchPicture& picture);
void way_card(const MatchPicture& picture);           // to the next base, or to the dugout
void landing_guide(const MatchPicture& picture);
void crosshair(const MatchPicture& picture);
void catch_timing(const MatchPicture& picture);
void thumb_arc(const MatchPicture& picture);          // behind the buttons, with a halo about the main one

// --- match_gauges.cpp: how far, how strong
void mitt_pad(const MatchPicture& picture);
void throw_gauge(const MatchPicture& picture);

std::string situation_text(const GameState& game);    // outs and runners
// What several of them keep clear of each other by.
float captions_begin(const MatchPicture& picture);    // upper end of those that stand low now
engine::Rect sign_card_box(const MatchPicture& picture);
engine::Rect pitcher_line_box(const MatchPicture& picture);  // no area: not shown

}  // namespace match_graphics
