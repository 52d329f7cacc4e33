// Catching practice: pitches to catch, pitches in the dirt to block, or a runner to throw out. Hosts the catching rig;
// pitcher and ball are the batter's rig's, lent for the time.
#pragma once

#include "engine/core/random.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/outside_view.h"
#include "scripts/practice/practice_stage.h"
#include "scripts/practice/skill_practice.h"
#include "scripts/practice/steal_drill.h"

class CatchingPractice : public SkillPractice {
public:
    explicit CatchingPractice(const PracticeStage& stage);

    Catching& rig;
    using Drill = CatchingDrill;
    Drill drill{};
    PlayResult result = PlayResult::none;    // of this pitch
    int outs = 0;                            // thrown out since the game was started
    engine::Vec2 move_input{0.0f};           // the stick: small steps in the crouch; runs after a loose ball
    bool from_outside() const { return _from_outside; }
    int base() const { return _steal.base; } // that the runner steals
    bool underhand() const;                  // the pitcher's way
    std::optional<double> gauge() const;     // 0..1 of the throw's hold, while there is one to see
    static constexpr double GOOD_FROM = 0.54, GOOD_TO = 0.75;  // of it: there the throw has its force

    // --- what the player asks for. Each does nothing when it does not apply
    bool ready() const;                      // for another pitch, and for other choices
    void cycle_drill();
    void cycle_style();
    void cycle_base();
    void toggle_view();
    bool next_pitch(std::optional<engine::DVec2> easy = {});  // a slow straight one there; none: as the drill has it
    bool over() const { return result != PlayResult::none; }
    bool can_throw() const { return drill == Drill::steal && rig.phase == Catching::Phase::held && !over(); }
    bool begin_throw();
    bool ball_got_away() const { return rig.phase == Catching::Phase::loose && !rig.snap.released; }
    void drag(const engine::Vec2& delta);    // pixels: the mitt, or the view from outside

    std::optional<UmpireDirector::Practice> seen_by_umpires() const override;
    StrikeZoneGuide::Show zone_guide() const override;

protected:
    void open() override;
    void close() override;
    void advance(double dt) override;
    void freeze(bool on) override;

private:
    void _reset();
    void _take_choices();
    void _keep_choices();
    void _walk(double dt);
    void _move_ball(double dt, bool winds_up, const std::optional<engine::Vec3>& thrown);
    void _throw_to_base(const engine::Vec3& hand);
    const char* _throw_fault() const;        // empty: it was let go in time
    void _meet(const engine::Vec3& ball_before);
    void _follow_runner(double dt);
    void _end(PlayResult how, const char* why = "");

    Batting& _plate;
    const DemoProfile& _profile;
    PlayMemory& _memory;
    StealDrill& _steal;
    OutsideView _outside;
    bool _from_outside = false;
    engine::Random _random;
    std::optional<bool> _strike;             // of this pitch, once it has crossed the plate
};
