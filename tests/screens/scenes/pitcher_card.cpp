/*
 * Plays the pitcher's card twice, for a newcomer without a record and for a veteran with long
 * names, large figures and four kinds of pitch.
 */
#include "screens/screens.h"
#include "scripts/match/pitcher_card.h"

SCREEN(pitcher_card) {
    PitcherCard& card = stage.view.make<engine::CanvasLayer>("Layer", 8).add(std::make_unique<PitcherCard>());
    const PitcherCard::Figure figure{.body = stage.view.make<engine::Node3D>("Pitcher")};
    PitcherIntro info{.name = "우리 팀 투수", .era = "—", .innings = "0.0", .signature_name = "직구"};
    // Holds info by reference, so the second play shows the changes made in between.
    const auto play = [&] {
        card.play(figure, info, 10);
        stage.step(20);
    };
    stage.state("first", play);
    info.name = "Northern Lights of Mirenthal 투수";
    info.innings = "1041.2";
    info.strikeouts = 1138;
    info.signature_name = "너클커브";
    info.pitch_mix = {{0, "직구", 900, 52.4}, {1, "체인지업", 420, 24.1}, {2, "너클커브", 260, 15}, {3, "커브", 150, 8.5}};
    stage.state("known", play);
}
