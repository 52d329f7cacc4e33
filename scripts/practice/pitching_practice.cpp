#include "scripts/practice/pitching_practice.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/player.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitch_hud.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

constexpr Vec3 CATCHER{0, 0, 0.9f};
constexpr double MITT = 0.43, CAUGHT = 0.24;           // z at which he receives; m from his pocket
constexpr double LOST = 2.7;                           // s of the clock after which a pitch is over
constexpr double RECOVERS = 0.08, RESTS = 2.5;         // stamina a second
constexpr Vec3 FOCUS{0, 1.05f, 0.4f}, ORBIT{-3.6f, 0, 3.5f};  // of the view from outside, from his feet
constexpr double ORBIT_HEIGHT = 5.02;                  // m

DVec3 crossing(const DVec3& from, const DVec3& to, double plane) {
    return lerp(from, to, (plane - from.z) / (to.z - from.z));
}

}  // namespace

PitchingPractice::PitchingPractice(const PracticeStage& stage)
    : SkillPractice("PitchingPractice"),
      rig(stage.pitching),
      _stage(stage),
      _walker(stage.walker),
      _plate(stage.batting) {
    _camera = &make<Camera>("FromOutside");
    _camera->fov = 48;
    const auto sound = [this](const char* sound_name, double volume, std::shared_ptr<Sound> made) {
        auto& player = make<SoundPlayer3D>(sound_name);
        player.unit_size = 12;
        player.set_volume_db(volume);
        player.sound = std::move(made);
        return &player;
    };
    _pop = sound("MittPop", -1, sfx::mitt_pop());
    _thud = sound("Block", -5, sfx::bounce());
    add_screen(std::make_unique<PitchHud>(*this, stage.quality));
}

// --- in and out

void PitchingPractice::_take_loadout() { rig.set_available_pitch_types(_stage.profile.available_pitch_types()); }

void PitchingPractice::open() {
    haptics::refresh_settings();
    _resting = _from_outside = false;
    _orbit_yaw = 0;
    _orbit_pitch = 0.1;
    last_result.reset();
    _plate.start();
    _plate.body->visible = _plate.pitcher->visible = false;
    _plate.catcher->set_position(CATCHER);

    const ProfileStats stats = _stage.profile.match_stats("P");
    _walker.set_equipment_role("P");
    character_shape::apply(_walker.avatar(), character_shape::own(stats.body_kind));
    const auto& mine = _stage.memory.pitching;
    static_cast<PitchChoices&>(rig) = mine.pitch;
    static_cast<PitchingTally&>(*this) = mine.tally;
    rig.stamina = mine.stamina;
    _take_loadout();
    rig.custom_form = PitchFormProfile().active_form();
    rig.delivery_style = rig.custom_form->style;
    rig.match_pitcher_state = nullptr;
    rig.arm = 1;
    rig.control_scale = balance_rules::control_miss_scale(stats.control);
    rig.fielders_eye = false;
    rig.rng.seed_from_system();
    rig.start(*_plate.ball, *_plate.catcher);
}

void PitchingPractice::close() {
    _focus.reset();
    drill.stop();
    if (_from_outside) toggle_view();
    rig.cancel();
    rig.stop();
    _stage.memory.pitching = {.pitch = rig, .stamina = rig.stamina, .tally = *this};
    _plate.stop();
}

void PitchingPractice::freeze(bool on) {
    if (on) rig.cancel();
    rig.frozen = on;
}

// --- one step

void PitchingPractice::advance(double dt) {
    _recover(dt);
    const bool pitched = rig.released();
    const auto thrown = rig.advance(dt);
    Baseball& ball = *_plate.ball;
    if (thrown) {
        ball.launch(thrown->origin, thrown->velocity);
        ball.state = pitch_physics::state(thrown->origin, thrown->velocity, thrown->kind);
    }
    if (ball.live) _fly(thrown ? thrown->flown : dt);
    if (pitched && rig.phase == Pitching::Phase::ready && drill.active) {
        drill.advance();
        if (drill.active) _call_next();
        else _take_loadout();
    }
    if (_from_outside) _place_camera();
    _focus.advance({.camera = _from_outside ? nullptr : _walker.camera(),
                    .ready = ready(),
                    .wanted = _stage.preferences.values.waiting_zoom}, dt);
}

void PitchingPractice::_recover(double dt) {
    if (rig.phase == Pitching::Phase::ready)
        rig.stamina = std::min(100.0, rig.stamina + dt * (_resting ? RESTS : RECOVERS));
}

void PitchingPractice::_fly(double dt) {
    Baseball& ball = *_plate.ball;
    const DVec3 before = ball.state.p;
    ball.advance(dt);
    const DVec3 now = ball.state.p;
    if (!last_result && before.z < 0 && now.z >= 0) _judge(crossing(before, now, 0), true);
    if (last_result && before.z < MITT && now.z >= MITT) _receive(crossing(before, now, MITT));
    if (!ball.live || rig.clock < LOST) return;
    if (!last_result) _judge(now, false);
    ball.hide_ball();
}

void PitchingPractice::_judge(const DVec3& at, bool crossed) {
    const Pitching::Delivery& thrown = rig.delivery;
    const int bounces = _plate.ball->state.bounces;
    const bool strike = crossed && pitch_physics::strike(at, bounces);
    ++total;
    strikes += strike;
    last_result = {.kind = pitch_physics::TYPES[size_t(thrown.kind)].name,
                   .full = thrown.full,
                   .strike = strike,
                   .crossed = crossed,
                   .crossing = at,
                   .aim = thrown.aim,
                   .timing = thrown.timing,
                   .speed_kph = 3.6 * glm::length(thrown.release.velocity),
                   .bounces = bounces};
    drill.record(*last_result);
}

void PitchingPractice::_receive(const DVec3& at) {
    PracticeCatcher& catcher = *_plate.catcher;
    Baseball& ball = *_plate.ball;
    if (!catcher.blocking && glm::distance(Vec3(at), catcher.pocket_world()) <= CAUGHT) {
        last_result->caught = true;
        catcher.receive();
        ball.hold([&catcher] { return catcher.pocket_world(); });
    } else if (catcher.block_contact(Vec3(at))) {
        last_result->blocked = true;
        catcher.receive_block();
        ball.hold([&catcher] { return catcher.block_point(); });
    } else {
        return;
    }
    SoundPlayer3D& heard = last_result->caught ? *_pop : *_thud;
    heard.set_world_position(Vec3(at));
    heard.play();
    rig.received();
}

// --- what he does

bool PitchingPractice::can_pitch() const {
    return !frozen() && !_resting && !drill.finished && !rig.released();
}

bool PitchingPractice::begin() {
    if (!can_pitch() || !rig.begin()) return false;
    last_result.reset();
    return true;
}

void PitchingPractice::toggle_rest() {
    if (rig.phase != Pitching::Phase::ready) return;
    if (!drill.finished) {
        _resting = !_resting;
        return;
    }
    drill.stop();
    last_result.reset();
}

void PitchingPractice::toggle_challenge() {
    if (rig.phase != Pitching::Phase::ready) return;
    _resting = false;
    if (drill.active) {
        drill.stop();
        return _take_loadout();
    }
    drill.start();
    last_result.reset();
    rig.set_available_pitch_types(pitch_physics::BASE_KINDS);
    _call_next();
}

void PitchingPractice::_call_next() {
    rig.select_kind(drill.kind());
    rig.set_aim(drill.target());
}

void PitchingPractice::toggle_view() {
    _from_outside = !_from_outside;
    _walker.set_inspection(_from_outside);
    if (_from_outside) _place_camera();
    (_from_outside ? _camera : _walker.camera())->make_current();
}

void PitchingPractice::look(const Vec2& delta) {
    if (!_from_outside) return rig.look(delta);
    if (frozen()) return;
    _orbit_yaw = wrap_angle(_orbit_yaw - 0.004 * delta.x);
    _orbit_pitch = clamp(_orbit_pitch + 0.003 * delta.y, -0.08, 0.8);
    _place_camera();
}

void PitchingPractice::_place_camera() {
    const Vec3 focus = _walker.world_position() + FOCUS;
    Vec3 aside = turn_y(_orbit_yaw) * ORBIT * float(std::cos(_orbit_pitch));
    aside.y = float(ORBIT_HEIGHT * std::sin(_orbit_pitch));
    _camera->set_world_position(focus + aside);
    _camera->look_at(focus);
}

std::optional<UmpireDirector::Practice> PitchingPractice::seen_by_umpires() const {
    using enum UmpireDirector::Stage;
    const Pitching::Phase phase = rig.phase;
    UmpireDirector::Practice seen{.kind = UmpireDirector::Practice::Kind::pitching,
                                  .stage = phase == Pitching::Phase::windup   ? windup
                                           : phase == Pitching::Phase::flight ? pitch
                                                                              : rest,
                                  .clock = rig.clock,
                                  .frozen = frozen()};
    if (last_result && phase == Pitching::Phase::flight) {
        seen.at_plate = last_result->strike ? Verdict::strike : Verdict::ball;
    }
    return seen;
}

// While he aims, the mark brings a zone of its own.
StrikeZoneGuide::Show PitchingPractice::zone_guide() const {
    return rig.released() ? StrikeZoneGuide::Show::outline : StrikeZoneGuide::Show::nothing;
}
