#include "scripts/match/bench.h"

#include <cmath>

#include "scripts/ball/bags.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/dugout_broadcast.h"
#include "scripts/match/demo_match.h"

using namespace engine;

namespace {

constexpr Vec3 SEAT{0, 1.62f, 1.15f};                 // of the eye
constexpr Vec3 PITCHER(0, 1.2f, RUBBER.z);            // world
constexpr float LENS = 46;                            // degrees
constexpr double WALK = 2.4, HASTE = 9;               // m/s, m/s²
constexpr double STOOP = 5, FOCUS = 4;                // a second: from the runner's eye to that of one who sits
constexpr double TAKES_SEAT = 1.5;                    // s
constexpr double LOOK_SPEED = 0.0026;                 // rad a pixel
constexpr float DOOR = 1;                             // m either side of the middle, between the railings

std::shared_ptr<Mesh> entry_mat() {
    auto amber = std::make_shared<StandardMaterial>();
    amber->albedo = {0.95f, 0.76f, 0.3f, 0.18f};
    amber->blend = Blend::alpha;
    amber->unshaded = true;
    Surface mat = shapes::box({11.8f, 0.012f, 4.6f});
    mat.material = amber;
    return Mesh::of(std::move(mat));
}

}  // namespace

Bench::Bench(DemoMatch& match) : Node3D("Bench"), _match(match) {
    const Ballpark& park = match.stage.park;
    set_transform({turn_y(park.yaw_at(Ballpark::DUGOUT_HOME_ANGLE)), park.dugout_center()});
    _camera = &make<Camera>("BenchEye");
    _camera->near_plane = 0.03f;
    entry_guide = &make<MeshInstance>("DugoutEntryGuide");
    entry_guide->mesh = entry_mat();
    entry_guide->shadows = ShadowMode::off;
    entry_guide->set_position({0, 0.025f, 0});
    entry_guide->visible = false;
    sit();
}

void Bench::sit() {
    _arrival.reset();
    _camera->fov = LENS;
    _camera->set_position(SEAT);
    _camera->look_at(PITCHER);
    set_view(euler_from_basis(_camera->world_transform().basis));
}

void Bench::keep_view(const Camera& eye) {
    _camera->fov = eye.fov;
    _camera->set_world_position(eye.world_position());
    set_view(euler_from_basis(eye.world_transform().basis));
    _arrival = {.from = _camera->world_transform()};
}

void Bench::_take_seat(double dt) {
    _arrival->age += dt;
    const float share = float(smoothstep(0, TAKES_SEAT, _arrival->age));
    const Vec3 from = euler_from_basis(_arrival->from.basis), seat = to_world(SEAT), way = PITCHER - seat;
    const double up = std::atan2(way.y, std::hypot(way.x, way.z));
    _camera->set_world_position(lerp(_arrival->from.origin, seat, share));
    set_view({lerp(from.x, float(up), share), float(lerp_angle(from.y, yaw_of(way.x, way.z), share)), 0});
    if (_arrival->age >= TAKES_SEAT) _arrival.reset();
}

void Bench::advance(double dt) {
    _camera->fov = lerp(_camera->fov, LENS, float(ease_fraction(FOCUS, dt)));
    if (_arrival) return _take_seat(dt);
    const Vec3 wish = turn_y(_yaw) * Vec3(_move.x, 0, _move.y);
    _velocity = move_toward(_velocity, wish * float(WALK), HASTE * dt);
    Vec3 at = to_local(_camera->world_position() + _velocity * float(dt));
    at = {clamp(at.x, -5.95f, 5.95f), lerp(at.y, SEAT.y, float(ease_fraction(STOOP, dt))), clamp(at.z, -2.35f, 1.3f)};
    _camera->set_position(at);
}

void Bench::move(const Vec2& stick) {
    _move = stick;
    if (stick != Vec2(0.0f)) _arrival.reset();
}

void Bench::look(const Vec2& delta) {
    _arrival.reset();
    set_view({float(_pitch - LOOK_SPEED * delta.y), float(_yaw - LOOK_SPEED * delta.x), 0});
}

void Bench::set_view(const Vec3& rotation) {
    _yaw = wrap_angle(rotation.y);
    _pitch = clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0));
    _camera->set_world_transform({basis_from_euler({float(_pitch), float(_yaw), 0}), _camera->world_position()});
}

void Bench::clear_input() {
    _move = Vec2(0.0f);
    _velocity = Vec3(0.0f);
}

void Bench::stop() {
    clear_input();
    end_skipping();
    _arrival.reset();
    _watching = false;
}

// --- running fast

void Bench::end_skipping() {
    if (std::exchange(skipping, false)) _match.say("", 0);
}

void Bench::skip_to_next() {
    if (_match.mode != UserMode::bench || _match.phase == MatchPhase::finished || _match.frozen) return;
    _watching = skipping;
    if (_watching) {
        end_skipping();
        _match.say("경기 보기", 1.2);
    } else {
        _match.say("다음 내 플레이로 이동 중", 2.0);
        skipping = true;
    }
}

void Bench::update_skipping(double dt) {
    using enum MatchPhase;
    const bool played = _match.phase == live || _match.phase == award || _match.phase == between;
    const bool takes_part = _match.role() != this && _match.mode != UserMode::dugout;
    _own_play = played && (_own_play || takes_part);
    if (_match.role() != this) return;
    const bool at_television = _match.stage.broadcast && _match.stage.broadcast->watching;
    if (at_television || _match.phase == finished) end_skipping();
    else if (auto_skip && !_watching && !_arrival && !_own_play) skipping = true;
    if (skipping) _match.message_time = std::max(0.0, _match.message_time - dt);
}

// --- the way there

bool Bench::in_entry(const Vec3& point) const {
    const Vec3 at = to_local(point);
    return std::abs(at.x) <= 6 && at.z >= -2.35f && at.z <= 2.4f && at.y >= -0.25f && at.y <= 2.6f;
}

Vec3 Bench::entry_for(const Vec3& from) const { return to_world({clamp(to_local(from).x, -DOOR, DOOR), 0.06f, -1.8f}); }
