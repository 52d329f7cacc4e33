// Pitching practice: the player throws to a computer catcher, rests, or takes the ten-pitch challenge. Hosts the
// pitching rig; flies and judges his pitches, which a match leaves to the batter's rig. Ball and catcher are the
// latter's, lent for the time.
#pragma once

#include "scripts/practice/pitch_challenge.h"
#include "scripts/practice/pitching.h"
#include "scripts/practice/practice_stage.h"
#include "scripts/practice/skill_practice.h"
#include "scripts/practice/waiting_focus.h"

class PitchingPractice : public SkillPractice, public PitchingTally {
public:
    explicit PitchingPractice(const PracticeStage& stage);

    Pitching& rig;
    PitchChallenge drill;
    std::optional<PitchRecord> last_result;  // of this pitch, or the last one
    bool resting() const { return _resting; }
    bool from_outside() const { return _from_outside; }
    bool ready() const { return rig.phase == Pitching::Phase::ready && !_resting; }  // he can choose
    bool can_pitch() const;

    bool begin();                            // true: a windup has begun. A second press is the release
    void toggle_rest();                      // after a challenge: back to free practice
    void toggle_challenge();
    void toggle_view();
    void look(const engine::Vec2& delta);    // pixels

    std::optional<UmpireDirector::Practice> seen_by_umpires() const override;
    StrikeZoneGuide::Show zone_guide() const override;

protected:
    void open() override;
    void close() override;
    void advance(double dt) override;
    void freeze(bool on) override;

private:
    void _take_loadout();
    void _call_next();                       // of the challenge
    void _recover(double dt);
    void _fly(double dt);
    void _judge(const engine::DVec3& at, bool crossed);
    void _receive(const engine::DVec3& at);
    void _place_camera();
    const PracticeStage _stage;
    Player& _walker;
    Batting& _plate;
    WaitingFocus _focus;                     // on the catcher, as in a match
    engine::Camera* _camera = nullptr;       // from outside
    engine::SoundPlayer3D *_pop = nullptr, *_thud = nullptr;
    bool _resting = false, _from_outside = false;
    double _orbit_yaw = 0, _orbit_pitch = 0.1;  // rad
};
