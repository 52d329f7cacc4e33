// Batting practice: the computer pitches when asked, a small defence fields what is hit. Hosts the batting rig; judges
// fair, foul and home run, and counts.
#pragma once

#include <optional>

#include "scripts/platform/play_memory.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/practice_stage.h"
#include "scripts/practice/skill_practice.h"

class BattingDefense;
class CareerProgress;

class BattingPractice : public SkillPractice, public BattingTally {
public:
    static constexpr int MIXED_KIND = -2;        // another kind with each pitch

    // career: none: he plays as hard as he has chosen.
    explicit BattingPractice(const PracticeStage& stage, const CareerProgress* career = nullptr);
    void on_enter_tree() override;

    Batting& rig;
    int kind_select = 0;                         // pitch kind, or MIXED_KIND
    bool game_pace = false, practice_center = true;  // the former by itself, once he meets ball after ball
    PlayResult result = PlayResult::none;        // so far
    std::string hint;                            // as shown

    // Each does nothing while a pitch or a hit ball is under way.
    bool next_pitch(std::optional<engine::DVec2> target = {});  // in the plate plane
    void cycle_kind();
    void cycle_style();
    void cycle_pace();
    void cycle_course();
    void toggle_view();

    std::optional<UmpireDirector::Practice> seen_by_umpires() const override;
    StrikeZoneGuide::Show zone_guide() const override { return StrikeZoneGuide::Show::card; }

protected:
    void open() override;
    void close() override;
    void advance(double dt) override;
    void freeze(bool on) override { rig.frozen = on; }

private:
    struct Hit {                                 // begun anew with each
        std::optional<bool> fair;                // none: still open
        bool bounced = false;
        double carry = 0, age = 0;               // m to the first bounce; s
        double launch_angle = 0;                 // degrees
    };
    bool _batted() const { return active() && rig.phase == Batting::Phase::batted; }
    double _pace() const;                        // of a kind's speed
    void _lead_on();
    void _resolved(const Batting::Result& pitch);
    void _struck(const Batting::Struck& struck);
    void _touched(const Batting::Touched& touched);
    void _bounced(const engine::Vec3& at);
    bool _lands(const engine::Vec3& at);         // on the ground or against a wall; false: it did before
    void _goes_on(const engine::Vec3& from, const engine::Vec3& to, bool ends = false);  // once it has landed
    void _follow(double dt);
    void _fielded(bool out, const char* why);
    void _end(const std::string& told);
    const PracticeStage _stage;
    const CareerProgress* const _career;
    BattingDefense* _defense = nullptr;
    engine::Random _random;
    Hit _hit;
    bool _body_contact = false;
    int _met = 0;                                // in a row
};
