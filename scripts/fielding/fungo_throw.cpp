// The throw to first: how hard and where it is aimed, how it flies, and who was there sooner.
#include "engine/core/text.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/impact_feel.h"

using namespace engine;

static constexpr double LONGEST_HOLD = 10, HOLDS_AN_OUT = 3;    // s: after a bounce; a ball caught in the air
static constexpr double LONGEST_CHARGE = 3;                     // s
static constexpr double GLOVE_RADIUS = 0.42;                    // m, of the first baseman's reach

// A request outside the transfer is dropped. Inside it the flag waits until _transfer finds
// phase_time used up.
void Fungo::request_throw() {
    if (phase == Phase::transfer) throw_requested = true;
}

// Sets throw_requested as well, so _transfer can start the throwing motion while the button is
// still held. A repeated call during a charge returns early and leaves charge_time alone.
void Fungo::begin_charge() {
    if (phase != Phase::transfer || charging) return;
    charging = throw_requested = true;
    charge_time = 0;
}

double Fungo::power() const { return clamp(charge_time / POWER_FILL, 0.0, 1.0); }

// --- aiming

static Vec3 view_direction(const Player& fielder) {
    return -glm::normalize(fielder.camera()->world_transform().basis[2]);
}

// View minus wanted direction, in radians: positive x means he looks to the right of the glove,
// positive y above it.
Vec2 Fungo::aim_offset() const {
    const auto angles = [](const Vec3& way) {
        return Vec2(std::atan2(way.x, -way.z), std::atan2(way.y, glm::length(Vec2(way.x, way.z))));
    };
    const Vec2 view = angles(view_direction(*fielder));
    const Vec2 wanted = angles(first_baseman->catch_point() - fielder->camera()->world_position());
    // Yaw jumps by a full turn behind the -Z axis, so its difference is wrapped. Pitch stays
    // within a quarter turn either way and needs no wrapping.
    return {wrap_angle(view.x - wanted.x), view.y - wanted.y};
}

bool Fungo::aim_on_target() const {
    const Vec2 off = aim_offset();
    return std::abs(off.x) < AIM_CONE_YAW && std::abs(off.y) < AIM_CONE_PITCH;
}

Vec3 Fungo::aim_point() const {
    const Vec3 eye = fielder->camera()->world_position(), view = view_direction(*fielder),
               base = first_baseman->catch_point();
    const float along = glm::dot(base - eye, view);
    const Vec3 beside = eye + view * along;
    return along > 1 && glm::distance(beside, base) < 3.5f ? beside : eye + view * glm::distance(eye, base);
}

// --- from the catch to the release

void Fungo::_advance_charge(double dt) {
    if (!charging) return;
    charge_time += dt;
    if (charge_time > LONGEST_CHARGE) release_throw();
}

void Fungo::_transfer(double dt) {
    ball->advance(dt);
    phase_time -= dt;
    hold_elapsed += dt;
    if (charging) charge_time += dt;
    // The clocks above run on during a dive, so a throw asked for meanwhile can start as soon as
    // he is free.
    if (fielder->dive_busy()) return;
    const double longest = ball_bounced ? LONGEST_HOLD : HOLDS_AN_OUT;
    if (phase_time <= 0 && (auto_throw || throw_requested)) {
        _start_throw();
    } else if (!manual_controls && !auto_throw && !throw_requested && hold_elapsed > longest) {
        fielder->lose_ball();
        ball_bounced ? _end_play("wild", "송구 안 함  세이프", 0.9) : _end_play("back", "", 0.9);
    }
}

void Fungo::_start_throw() {
    throw_requested = false;
    first_baseman->face(fielder->world_position());
    // Aimed means the button is still down, or was let go during the transfer, when release_throw
    // stored both power and aim. For the others -1 in throw_power tells _on_throw_released that
    // there is no charge to go by.
    const bool aimed = !auto_throw && (charging || (throw_power >= 0 && throw_aim));
    if (!aimed) throw_power = -1;
    const Vec3 target = throw_aim ? *throw_aim : aimed ? aim_point() : first_baseman->catch_point();
    const ThrowStyle style{.turns = !aimed, .held = charging, .rate = aimed ? 1.45 : ThrowStyle::RATE};
    // A refused throw ends the play without a relayed signal, and before it is counted.
    if (!fielder->play_throw(target, style)) return _enter(Phase::result, 0.9);
    ++stats_throw.throws;
    _enter(Phase::throwing);
}

// Let go during the transfer, the stored power and aim wait for _start_throw; during the throw
// they go on to the motion already under way. In other phases only the charge ends.
void Fungo::release_throw() {
    if (!charging) return;
    charging = false;
    if (phase != Phase::transfer && phase != Phase::throwing) return;
    throw_power = power();
    throw_aim = aim_point();
    if (aim_on_target()) {  // bent towards the glove, but not all the way
        const Vec2 off = aim_offset();
        const Vec3 base = first_baseman->catch_point(), sight = base - fielder->camera()->world_position();
        const Vec3 right = normalized_or(glm::cross(Vec3(sight.x, 0, sight.z), Vec3(0, 1, 0)), {1, 0, 0});
        // The angles in radians are used as metres, scaled down: 0.05 rad of yaw shifts the aim by
        // 3 cm, where at 30 m the true miss would be 1.5 m.
        throw_aim = base + right * (0.6f * off.x) + Vec3(0, 0.5f * off.y, 0);
    }
    fielder->release_throw(throw_aim);
}

void Fungo::cancel_throw() {
    if (!std::exchange(charging, false)) return;
    throw_requested = false;
    fielder->cancel_throw();
    if (phase != Phase::throwing) return;
    // Takes back the count that _start_throw made, since the ball has not left the hand and the
    // play returns to the transfer.
    --stats_throw.throws;
    _enter(Phase::transfer);
}

namespace {

struct PowerBand {
    double speed, spray;  // m/s, m
};

PowerBand power_band(double power) {
    const auto share = [power](double from, double to) { return (power - from) / (to - from); };
    if (power < Fungo::POWER_OK) return {lerp(15, 26, share(0, Fungo::POWER_OK)), 0.25};
    if (power < Fungo::POWER_ZONE_FROM) return {lerp(28, 33, share(Fungo::POWER_OK, Fungo::POWER_ZONE_FROM)), 0.14};
    if (power <= Fungo::POWER_ZONE_TO) return {lerp(34, 37, share(Fungo::POWER_ZONE_FROM, Fungo::POWER_ZONE_TO)), 0.08};
    const double over = share(Fungo::POWER_ZONE_TO, 1);
    return {lerp(38, 39, over), lerp(0.22, 0.4, over)};
}

}  // namespace

void Fungo::_on_throw_released(const Vec3& hand, const Vec3& target) {
    fielder->lose_ball();
    if (phase != Phase::throwing) return;
    if (impact_feel) impact_feel->throw_kick();
    const double distance = glm::distance(hand, target);
    const bool aimed = throw_power >= 0;
    // Without a charge the speed is unlimited, so the cap further down never applies.
    const PowerBand band = aimed ? power_band(throw_power) : PowerBand{INFINITY, 0.18};
    const DVec3 from(hand);
    double time = clamp(distance / 29, 0.45, 1.6);
    throw_note.clear();
    if (aimed) {
        time = clamp(distance / (0.96 * band.speed), 0.4, 2.2);
        // A lower launch speed needs a longer flight, so the loop adds 0.02 s at a time until the
        // band's speed suffices or 2.4 s is reached. Throws below POWER_OK skip this and are cut
        // down after the solve instead.
        const auto needed = [&] { return glm::length(ball_physics::solve_launch(from, DVec3(target), time)); };
        while (throw_power >= POWER_OK && time < 2.4 && needed() > band.speed) time += 0.02;
        if (throw_power < POWER_OK) throw_note = "약해요 - 밝은 노랑 칸에서 떼요";
        if (throw_power > POWER_ZONE_TO) throw_note = "너무 세요 - 밝은 노랑 칸에서 떼요";
    }
    // Comes after the notes on power and replaces them, as the miss matters more. _relay shows the
    // note when the throw goes wild.
    if (glm::distance(target, first_baseman->catch_point()) > 1.2f) throw_note = "빗나갔어요 - 1루수를 보고 던져요";

    const double x = rng.range(-1, 1), y = rng.range(-0.7, 0.9), z = rng.range(-1, 1);
    const DVec3 aim = DVec3(target) + DVec3(x, y, z) * band.spray;
    DVec3 velocity = ball_physics::solve_launch(from, aim, time);
    const double speed = glm::length(velocity);
    // Up to 4% over the band is let through. At a band of 20 m/s a solved 25 m/s is scaled by 0.8,
    // with its direction kept.
    if (speed > 1.04 * band.speed) velocity *= band.speed / speed;  // and falls short
    ball->launch(from, velocity);

    relay_time = 0;
    const std::vector<DVec3> path = ball_physics::simulate(from, velocity, 3, 1 / SAMPLE_RATE);
    const DVec3 glove(first_baseman->catch_point());
    const auto best = std::ranges::min_element(path, {}, [&](const DVec3& p) { return glm::distance(p, glove); });
    // The index of the sample nearest the glove, over the rate, is its time in seconds.
    relay_eta = double(best - path.begin()) / SAMPLE_RATE;
    first_baseman->receive(Vec3(*best), relay_eta);
    // Cleared once used, or the next throw would count as aimed with this one's power.
    throw_power = -1;
    throw_aim.reset();
    _enter(Phase::relay);
}

// --- the race to first

void Fungo::_end_play(const char* result, const std::string& message, double seconds) {
    // The phase changes before the signal goes out, so listeners already find the result phase.
    _enter(Phase::result, seconds);
    relayed.emit(result, message);
}

void Fungo::_relay(double dt) {
    ball->advance(dt);
    relay_time += dt;
    const Vec3 glove = first_baseman->pocket_world();
    // Measured to the whole stretch flown in this step: at 36 m/s and 60 steps a second the ball
    // moves 0.6 m, more than the glove's radius, and could skip it between two positions.
    const double off = fielding_receive::distance_to_segment(glove, ball->previous_position, ball->world_position());
    const bool was_fly_out = !ball_bounced;
    // No catch counts in the first 60% of the expected time. A ball that misses is followed until
    // 0.8 s after it was due.
    if (off > GLOVE_RADIUS || relay_time <= 0.6 * relay_eta) {
        if (relay_time <= relay_eta + 0.8) return;
        if (was_fly_out) return _end_play("back", "플라이 아웃  송구는 빗나갔어요", 0.9);
        return _end_play("wild", "송구 실책  " + (throw_note.empty() ? "세이프" : throw_note), 0.9);
    }
    ball->hold([this] { return first_baseman->pocket_world(); });
    _pop->set_world_position(glove);
    _pop->play();
    if (was_fly_out) return _end_play("back", "1루 송구  플라이 아웃", 1.6);
    if (runner->reached_bag) {
        ++stats_throw.safe;
        return _end_play("safe", format("세이프!  주자가 %.2f초 먼저", std::max(0.01, play_clock - runner->bag_time)), 1.6);
    }
    ++stats_throw.outs;
    // The time the runner still needed: 3 m left at 7.5 m/s is 0.40 s. The floor of 1 m/s keeps a
    // standing runner from dividing by zero, and the value is taken before ease_off can change his
    // speed.
    const double left = (runner->bag_distance - runner->travelled) / std::max(1.0, runner->speed);
    runner->ease_off();
    _end_play("out", format("1루 아웃!  %.2f초 차이", left), 1.6);
}
