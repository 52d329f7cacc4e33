#include "scripts/practice/field_practice.h"

#include <algorithm>
#include <numeric>

#include "engine/core/text.h"
#include "engine/io/settings_file.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/fungo_coach.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/settings_store.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/field_drill_hud.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

struct Role {
    DrillPosition position;
    Vec3 home, feeder;                  // world
    std::array<int, 3> targets;         // in the order in which they are offered
};
constexpr std::array<Role, size_t(DrillPosition::count)> ROLES = {
    {{DrillPosition::SS, {-15, 0.08f, -31}, {17, 0, -59}, {0, 1, 3}},
     {DrillPosition::CF, {0, 0.08f, -70}, {-29, 0, -76}, {1, 2, 3}}}};
static_assert(one_each(ROLES, &Role::position), "say here where the new position stands, in the order of DrillPosition");

struct Target {
    const char *name, *seen, *reached;  // as a sentence has it, whom one looks at and where one throws
    Vec3 place;                         // of who receives there
};
constexpr std::array<Target, 4> TARGETS = {{{"1루", "1루를", "1루로", Fungo::AT_FIRST},
                                            {"2루", "2루를", "2루로", {0.15f, 0, -38.95f}},
                                            {"3루", "3루를", "3루로", {-19.75f, 0, -19.75f}},
                                            {"홈", "홈을", "홈으로", {0, 0, 0}}}};
constexpr std::array SPREAD = {0.55, 0.75, 1.0};  // of the balls, by the profile's difficulty

constexpr double COUNTDOWN = 1, LONGEST = 24;     // s from the call to the ball; of one ball
constexpr double TOLD = 2.2, SKIPPED = 1.6;       // s that a line is shown
constexpr double THROW_PACE = 1.35;               // of the feeder's motion
constexpr float CAUGHT = 0.65f;                   // m between a delivered ball and the receiver's pocket

const Role& role_of(DrillPosition position) { return ROLES[size_t(position)]; }

std::filesystem::path records() { return files::user_path("field_practice_records.cfg"); }

}  // namespace

double FieldPractice::Run::transfer() const {
    return std::accumulate(transfers.begin(), transfers.end(), 0.0) / double(std::max<size_t>(1, transfers.size()));
}

FieldPractice::FieldPractice(Player& walker, Fungo& fungo, const DemoProfile& profile,
                             const ControlPreferences& preferences)
    : SkillPractice("FieldPractice"), _walker(walker), _fungo(fungo), _profile(profile) {
    escape_leaves = false;
    add_screen(std::make_unique<FieldDrillHud>(*this, walker, fungo, preferences));
    fungo.judged.connect(*this, [this](const std::string& outcome, const std::string&) { _judged(outcome); });
    fungo.relayed.connect(*this, [this](const std::string&, const std::string&) { _thrown(); });
}

std::string FieldPractice::_section() const {
    return std::string(DRILL_POSITIONS[size_t(choice.position)].id) + "_" +
           std::string(DRILL_KINDS[size_t(choice.kind)].id);
}

std::string FieldPractice::note() const {
    if (phase != Phase::prepare) return _status;
    return _feedback_left > 0 ? _feedback : format("준비되면 다음 공을 누르세요  목표 %s", target_name());
}

const char* FieldPractice::target_name() const { return TARGETS[size_t(_target)].name; }

std::optional<Vec3> FieldPractice::sent_from() const {
    const bool flies = relayed() ? _ball.sent : phase == Phase::receive || phase == Phase::throwing;
    if (flies || phase == Phase::complete) return {};
    return (relayed() ? _feeder->world_position() : _fungo.coach->world_position()) + Vec3(0, 1.4f, 0);
}

// --- in and out

void FieldPractice::open() {
    if (!_feeder) _feeder = &make<FirstBaseman>("Feeder");
    _feeder->run_mode = RunMode::inherit;
    _fungo.stop();
    _fungo.visible = _fungo.throws_enabled = _fungo.manual_controls = true;
    _fungo.auto_throw = _fungo.runner->visible = false;
    _fungo.difficulty = SPREAD[size_t(clamp(_profile.difficulty, 0, 2))];

    _fungo.ball->find_first<BallLocator>()->set_visible(true);

    _walker.new_play();
    _walker.set_inspection(false);
    _walker.set_equipment_role(DRILL_POSITIONS[size_t(choice.position)].id);
    character_shape::apply(_walker.avatar(), character_shape::own(_profile.stats().body_kind));
    _walker.set_view(role_of(choice.position).home, {0, 1.3f, 0});
    _walker.camera()->make_current();
    _walker.reset_first_person_pose();
    _begin();
}

void FieldPractice::close() {
    cancel();
    _fungo.stop();
    _fungo.play_freely();
    _feeder->visible = false;
    _feeder->run_mode = RunMode::disabled;
}

// The coach, his ball and the runner wait with the fielder.
void FieldPractice::freeze(bool on) {
    if (on) cancel();
    _walker.set_paused(on);
    _feeder->run_mode = on ? RunMode::disabled : RunMode::inherit;
}

void FieldPractice::_begin() {
    run = {.limit = choice.ten_balls ? 10 : 0};
    _feedback_left = 0;
    _target = role_of(choice.position).targets.front();
    _place_receiver();
    _next_ball();
}

void FieldPractice::again() {
    if (phase == Phase::complete) _begin();
}

// --- one ball

void FieldPractice::_next_ball() {
    if (run.limit && run.balls == run.limit) return _finish();
    phase = Phase::prepare;
    _ball = {};
    _fungo.stop();
    _fungo.first_baseman->reset();
    _walker.end_throw();
    _walker.end_catch();
    _fungo.coach->visible = !relayed();
    _feeder->visible = relayed();
    _feeder->reset();
    _feeder->animation->set_manual(true);
    _feeder->set_position(role_of(choice.position).feeder);
    _feeder->face(_walker.world_position());
    const char* const mixture = choice.position == DrillPosition::SS ? "땅볼  라이너" : "뜬공  텍사스 안타";
    const char* const kind = choice.kind == DrillKind::mixed ? mixture : DRILL_KINDS[size_t(choice.kind)].name;
    _status = relayed() ? format("송구를 받아 %s 중계하세요", TARGETS[size_t(_target)].reached)
                        : format("%s · %s 송구", kind, target_name());
}

const char* FieldPractice::_next_kind() const {
    switch (choice.kind) {
        case DrillKind::grounder: return "grounder";
        case DrillKind::fly: return "fly";
        case DrillKind::relay: return "liner";
        case DrillKind::mixed:
        case DrillKind::count: break;
    }
    if (choice.position == DrillPosition::CF) return "fly";
    return run.balls % 5 == 3 ? "liner" : "grounder";
}

void FieldPractice::_feed() {
    phase = Phase::feed;
    _ball.age = 0;
    ++run.balls;
    _fungo.current = _next_kind();
    _fungo.phase = Fungo::Phase::swing;
    if (!relayed()) return _fungo.coach->swing();
    _feeder->face(_walker.world_position());
    _feeder->animation->play("Throw", 0.15, true);
    _feeder_clock = 0;
    _fungo.ball->hold([this] {
        return _feeder->skeleton->world_pose(_feeder->bones.arm[Side::R].end) * Vec3(0, 0.06f, 0);
    });
}

// The feeder's motion, and the ball out of his hand.
void FieldPractice::_send_in(double dt) {
    const bool throwing = phase != Phase::prepare && phase != Phase::countdown;
    _feeder->animation->advance(dt * (throwing ? THROW_PACE : 1));
    if (!throwing || _ball.sent) return;
    _feeder_clock += dt * THROW_PACE;
    _fungo.ball->advance(0);
    if (_feeder_clock < motion_facts("Throw").release.value_or(1.1)) return;
    _ball.sent = true;
    _fungo.launch(_fungo.ball->world_position(), false);
}

void FieldPractice::advance(double dt) {
    if (phase != Phase::prepare && phase != Phase::complete) run.clock += dt;
    _feedback_left -= dt;
    _ball.age += dt;
    if (phase == Phase::countdown && _ball.age >= COUNTDOWN) _feed();
    if (can_skip() && _ball.age > LONGEST) return skip_ball();
    if (relayed()) _send_in(dt);

    // The coach never begins by himself.
    _fungo.running = _fungo.phase == Fungo::Phase::live || _fungo.throw_goes_on();
    if (phase == Phase::prepare) _walker.stand(Player::Stance::ready);
    if (phase == Phase::feed && _fungo.phase == Fungo::Phase::live) {
        phase = Phase::receive;
        if (_pressed) _walker.hold_catch(CatchKind::plain);  // since he asked for the ball
    }
    if (phase == Phase::receive && _fungo.ball_live()) _watch();
    if ((phase == Phase::receive || phase == Phase::throwing) && _fungo.phase == Fungo::Phase::idle) _next_ball();
}

void FieldPractice::_watch() {
    _ball.missed.watch(_fungo.ball->world_position() - _fungo.view_pocket_world(false), _walker.catching().held);
}

void FieldPractice::_tell(std::string text, double seconds) {
    _status = _feedback = std::move(text);
    _feedback_left = seconds;
}

void FieldPractice::_judged(const std::string& outcome) {
    if (!active() || phase != Phase::receive) return;
    if (outcome != "caught") {
        run.streak = 0;
        return _tell(_ball.missed.reason(), TOLD);
    }
    ++run.caught;
    _ball.caught_at = run.clock;
    phase = Phase::throwing;
    _status = format("%s 보고, 송구 버튼을 눌렀다가 노란 구간에서 놓으세요", TARGETS[size_t(_target)].seen);
}

void FieldPractice::_thrown() {
    if (!active() || phase != Phase::throwing || std::exchange(_ball.judged, true)) return;
    const Baseball& ball = *_fungo.ball;
    const bool delivered =
        ball.holder && glm::distance(ball.world_position(), _fungo.first_baseman->pocket_world()) < CAUGHT;
    run.delivered += delivered;
    run.streak = delivered ? run.streak + 1 : 0;
    _tell(_throw_told(delivered), TOLD);
}

std::string FieldPractice::_throw_told(bool delivered) const {
    if (delivered) return format("%s 송구 성공  %.1f초", target_name(), run.transfers.empty() ? 0.0 : run.transfers.back());
    if (!_ball.let_go) return "포구 후 송구 버튼을 눌렀다가 놓으세요";
    if (_ball.aim_error > 1) return "받는 선수 쪽으로 조준하세요";
    if (_ball.power < Fungo::POWER_OK) return "송구가 약하다!";
    if (_ball.power > Fungo::POWER_ZONE_TO) return "너무 세다!";
    return "송구가 빗나갑니다!";
}

// --- what the player does

bool FieldPractice::press() {
    if (frozen() || phase == Phase::complete) return false;
    _pressed = true;
    if (phase == Phase::prepare) {
        phase = Phase::countdown;
        _ball.age = 0;
        _status = "타구 온다!";
    } else if (_fungo.can_throw()) {
        _fungo.begin_charge();
    } else {
        _walker.hold_catch(CatchKind::plain);
    }
    return true;
}

void FieldPractice::release() {
    _pressed = false;
    if (!_fungo.charging) return _walker.release_catch();
    const Vec2 off = _fungo.aim_offset();
    _ball.power = _fungo.power();
    _ball.aim_error = glm::length(DVec2(off) / DVec2(Fungo::AIM_CONE_YAW, Fungo::AIM_CONE_PITCH));
    if (!std::exchange(_ball.let_go, true)) run.transfers.push_back(std::max(0.0, run.clock - _ball.caught_at));
    _fungo.release_throw();
    haptics::pulse(20, 0.45);
}

void FieldPractice::cancel() {
    _pressed = false;
    _fungo.cancel_throw();
    _walker.release_catch();
}

void FieldPractice::dive(bool feet_first) {
    if (frozen() || phase == Phase::complete || _walker.holds_ball()) return;
    const double aside = _walker.own_input().x;
    const CatchKind kind = feet_first     ? CatchKind::slide
                             : aside < -0.2 ? CatchKind::dive_glove
                             : aside > 0.2  ? CatchKind::dive_backhand
                                            : CatchKind::dive_forward;
    _walker.start_dive(kind, 0.65 * aside);
}

bool FieldPractice::can_change_target() const {
    return !frozen() && (phase == Phase::prepare || phase == Phase::throwing) && !_fungo.charging &&
           !_walker.throwing();
}

void FieldPractice::next_target() {
    if (!can_change_target()) return;
    const auto& targets = role_of(choice.position).targets;
    const size_t now = size_t(std::ranges::find(targets, _target) - targets.begin());
    _target = targets[(now + 1) % targets.size()];
    _place_receiver();
    _status = phase == Phase::throwing ? format("%s 보고 송구하세요", TARGETS[size_t(_target)].seen)
                                       : format("목표 %s", target_name());
}

void FieldPractice::_place_receiver() {
    FirstBaseman& receiver = *_fungo.first_baseman;
    receiver.set_position(TARGETS[size_t(_target)].place);
    receiver.face(_walker.world_position());
    receiver.reset();
}

void FieldPractice::skip_ball() {
    if (frozen() || !can_skip()) return;
    run.streak = 0;
    cancel();
    _next_ball();
    if (phase == Phase::prepare) _tell("다음 타구를 준비하세요", SKIPPED);
}

// --- the ten balls

void FieldPractice::_finish() {
    phase = Phase::complete;
    cancel();
    _fungo.stop();
    _walker.end_catch();
    _status = format("10구 완료  %d점  포구 %d / 10  송구 %d / 10", run.points(), run.caught, run.delivered);
    if (!_is_best()) return;
    _status += "  최고 기록";
    if (!_keep_best()) _status += "  기록 저장 실패";
}

bool FieldPractice::_is_best() const {
    if (run.delivered == 0) return false;
    SettingsFile file;
    file.load(records());
    const int64_t best = file.whole(_section(), "delivered", 0);
    const double seconds = file.real(_section(), "seconds", INFINITY);
    return run.delivered > best || (run.delivered == best && run.clock < seconds);
}

bool FieldPractice::_keep_best() const {
    if (_profile.read_only) return false;
    const auto set_run = [this](SettingsFile& file) {
        file.set(_section(), "delivered", run.delivered);
        file.set(_section(), "caught", run.caught);
        file.set(_section(), "seconds", run.clock);
    };
    return settings_store::update(set_run, records()) == Error::ok;
}
