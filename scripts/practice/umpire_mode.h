// The umpire's game: ten pitches seen over the catcher's shoulder, strike or ball by the player's own eye, and a grade.
// Hosts the batting rig with a batter who never swings.
#pragma once

#include <optional>

#include "scripts/practice/batting.h"
#include "scripts/practice/practice_stage.h"
#include "scripts/practice/skill_practice.h"

class UmpireMode : public SkillPractice {
public:
    static constexpr int ROUND = 10;              // pitches
    static constexpr double CALL_TIME = 3;        // s to make a call, once the pitch is over

    explicit UmpireMode(const PracticeStage& stage);

    Batting& rig;
    engine::Random random;                        // aims the pitches; the clock's
    enum class State : uint8_t { pitch, call, reveal, summary } state = State::pitch;
    double state_time = 0;                        // s
    struct Round {
        int pitches = 0;                          // judged; those whose time ran out count as wrong
        int correct = 0, streak = 0;
    } round;
    int best = 0;                                 // streak since the game was started
    std::optional<bool> called;                   // this pitch, as a strike or not
    bool last_right = false;

    bool can_call() const;                        // from when the ball has crossed the plate
    void call_pitch(bool strike);                 // nothing happens when he cannot
    void again();                                 // another round, once one is over
    int accuracy() const;                         // per cent
    const char* grade() const;

    // The plate's official is the player himself.
    std::optional<UmpireDirector::Practice> seen_by_umpires() const override { return {}; }
    StrikeZoneGuide::Show zone_guide() const override;

protected:
    void open() override;
    void close() override;
    void advance(double dt) override;
    void freeze(bool on) override { rig.frozen = on; }

private:
    void _enter(State next);
    void _next_batter(bool right);
    void _seat_catcher(double dt);
    void _next_pitch();
    engine::DVec2 _target();
    void _judge(std::optional<bool> call);        // none: his time ran out
    const DemoProfile& _profile;
    PlayMemory& _memory;
};
