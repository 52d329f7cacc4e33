// The user on the mound in a match, through his own eye: a pitch that is hit, the play, and his way back; then a throw
// over to first.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/pitching.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

// A match that the scripted player plays as pitcher, moved step by step from outside. It can be
// started again and again on the same stage, each time with a new player.
struct OwnMound {
    Stage& stage;
    BareMatch bare;
    // Refers into bare, so it has to be declared after it.
    DemoMatch& match = bare.match();
    std::unique_ptr<ScriptedPlayer> player;

    explicit OwnMound(Stage& s) : stage(s), bare(&s.view) {
        build_park(stage);
    }
    void start(int64_t seed) {
        match.seed = seed;
        match.start_match("P");
        match.set_physics_steps(false);
        match.set_frame_steps(false);
        player = std::make_unique<ScriptedPlayer>(match, seed, ScriptedPlayer::Skill{});
    }
    void step() {
        player->step(1 / 60.0);
        match.advance(1 / 60.0);
        stage.tree.frame(1 / 60.0);
    }
    // Compares with the phase at the call before, so it has to be asked once in each step: a phase
    // that comes and goes between two calls is missed.
    bool pitch_begins() {
        const MatchPhase before = std::exchange(_phase, match.phase);
        return match.phase == MatchPhase::pitch && before != MatchPhase::pitch;
    }
    // Counts up to and including the pitch that is hit. The number is of use because the same seed
    // is then played again.
    int pitches_until_a_hit(int64_t seed) {
        int count = 0;
        for (start(seed); match.phase != MatchPhase::live; step()) count += pitch_begins();
        return count;
    }
    // The picture comes before the steps, so the match ends up a whole interval past the last one.
    void shoot(Sheet& sheet, int pictures, int apart) {
        for (int i = 0; i < pictures; ++i) {
            sheet.add();
            for (int frame = 0; frame < apart; ++frame) step();
        }
    }

private:
    MatchPhase _phase = MatchPhase::idle;
};

}  // namespace

// The match is played once without pictures to learn which pitch is hit, then once more for each
// size of picture. Only that pitch is shown in flight.
SCENE(match_pitcher) {
    OwnMound mound(stage);
    const int hit = mound.pitches_until_a_hit(1);
    for (const auto& [name, size] :
         {std::pair("wide", IVec2(384, 216)), {"phone", IVec2(384, 173)}, {"old", IVec2(320, 240)}}) {
        Sheet sheet{stage, size, 6};
        mound.start(1);
        while (mound.match.phase_age < 1.5) mound.step();
        const Pitching& rig = mound.match.stage.pitching;
        sheet.add();
        for (int pitch = 0; mound.match.phase != MatchPhase::live; mound.step()) {
            pitch += mound.pitch_begins();
            // The clock is rounded to whole frames, and every sixteenth is taken: 0, 16, 32 and so
            // on.
            const bool due = mound.match.phase == MatchPhase::pitch && int(rig.clock * 60 + 0.5) % 16 == 0;
            if (pitch == hit && due) sheet.add();
        }
        sheet.end_row();
        // Six pictures over 0.4 s for the hit itself, then six over 4 s for the play.
        mound.shoot(sheet, 6, 4);
        mound.shoot(sheet, 6, 40);
        while (mound.match.mode != UserMode::pitching) mound.step();
        mound.shoot(sheet, 6, 6);
        sheet.save(name);
    }
}

SCENE(match_pickoff) {
    OwnMound mound(stage);
    int64_t seed = 1;
    for (mound.start(seed); !mound.match.pickoff->active(); mound.step()) {
        // A match that ends without a throw over gives way to that of the next seed.
        if (mound.match.phase == MatchPhase::finished) mound.start(++seed);
    }
    Sheet sheet{stage, {384, 216}, 6};
    // 108 steps, or 1.8 s, in three rows of six.
    mound.shoot(sheet, 18, 6);
    sheet.save();
}
