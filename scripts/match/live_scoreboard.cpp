#include "scripts/match/live_scoreboard.h"

#include "engine/core/text.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/platform/i18n.h"

using namespace engine;

LiveScoreboard::LiveScoreboard(DemoMatch& match) : _match(match) {
    Node* board = match.stage.park.find("PracticeScoreboard");
    if (!board) return;
    Surface dark = shapes::upright_quad(30.7f, 15.2f);
    auto paint = std::make_shared<StandardMaterial>();
    paint->unshaded = true;
    paint->albedo = Color::hex("#0d1512");
    dark.material = paint;
    MeshInstance& face = board->make<MeshInstance>("LiveBoardFace", Mesh::of(std::move(dark)));
    face.shadows = ShadowMode::off;
    face.set_position({0, 0, 0.04f});
    face.visible = false;
    _face = face;
    Label3D& text = face.make<Label3D>("MatchScoreboard");
    text.set_font(Font::load("assets/ui_font.otf"));
    text.set_font_size(50);  // from where people play it fills fewer pixels than that, and it is written in mid-play
    text.set_pixel_size(0.048f);
    text.set_color(Color::hex("#ffd27a"));  // of lamps
    text.set_position({0, 0, 0.04f});
    _text = text;
    match.rules.recorded.connect(*this, [this](const RulesEvent& event) {
        using enum Ruling;
        // A thief leaves while the pitch flies: what it is, the batter sees for himself. Nobody looks up at a hit.
        if (event.event != base_left && event.event != retouch && event.event != ball_in_play) refresh();
    });
}

LiveScoreboard::~LiveScoreboard() {
    if (_face) _face->free();
}

void LiveScoreboard::refresh() {
    if (!_text || !_match.active) return;
    const MatchRules& rules = _match.rules;
    const PitcherBook& book = *_match.pitcher_book;
    const std::string pitch = !book.last_pitch.empty()
                                  ? book.last_pitch
                                  : i18n::translated(format("투구수  %d", int(book.pitcher_hud_state().pitch_count)));
    const std::string inning = i18n::translated(format("%d회 %s", rules.inning, rules.half == 0 ? "초" : "말"));
    const std::string lines = format("%s\nAWAY  %d     HOME  %d\nB %d    S %d    O %d\n%s", inning.c_str(),
                                     rules.score[0], rules.score[1], rules.balls, rules.strikes, rules.outs,
                                     pitch.c_str());
    if (lines != _text->text()) _text->set_text(lines);
    _face->visible = true;
}

void LiveScoreboard::hide() {
    if (_face) _face->visible = false;
}
