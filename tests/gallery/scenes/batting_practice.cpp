// Batting practice through the player's eye: a pitch, the hit, and the play of the few who field.
#include <cstdlib>

#include "gallery/strip.h"
#include "gallery/whole_game.h"
#include "scripts/practice/batting_practice.h"

using namespace gallery;

// Plays batting practice in a whole running game and photographs one pitch for each of three
// screen shapes, and then a single hit step by step. The game moves only through step, so the
// loops wait on the rig's clock and phase before they swing or take a picture.
SCENE(batting_practice) {
    WholeGame game(stage);
    auto& practice = game.practise<BattingPractice>(destination::SkillPractice::Kind::batting);
    for (const auto& [name, size, early] :
         {std::tuple("wide", IVec2(640, 360), 0.13), {"phone", IVec2(720, 324), 0.1}, {"old", IVec2(512, 384), 0.16}}) {
        Sheet sheet{stage, size, 4};
        game.shape(size, 2);
        game.step(60);
        sheet.add();
        practice.next_pitch();
        while (practice.rig.clock < 1.3) game.step();
        sheet.add();
        const Batting& rig = practice.rig;
        while (rig.clock < rig.pitch.arrival_clock - early || rig.phase == Batting::Phase::windup) game.step();
        practice.rig.swing();
        sheet.add();
        // Two pictures 8 steps apart catch the hit, then seven at 30 steps follow the play, 226
        // steps in all. The loop after them plays on until a choice is possible, because the next
        // shape uses the same game.
        for (int picture = 0; picture < 9; ++picture) {
            const int apart = picture < 2 ? 8 : 30;
            game.step(apart);
            sheet.add();
        }
        while (!practice.rig.can_choose()) game.step();
        sheet.save(name);
    }
}

// The bat through the ball and out of his sight, picture by picture.
SCENE(batting_hit) {
    WholeGame game(stage);
    auto& practice = game.practise<BattingPractice>(destination::SkillPractice::Kind::batting);
    Batting& rig = practice.rig;
    Sheet sheet{stage, {400, 225}, 6};
    game.shape(sheet.size, 2);
    game.step(60);
    practice.next_pitch();
    while (rig.phase == Batting::Phase::windup || rig.clock < rig.pitch.arrival_clock - 0.13) game.step();
    rig.swing();
    while (rig.stroke.sample_time < BattingSwing::CONTACT - 0.06) game.step();
    // The picture comes before the step, so the first one shows the bat about 0.06 before contact.
    for (int picture = 0; picture < 24; ++picture) {
        sheet.add();
        game.step();
    }
    sheet.save();
}
