// Behind the plate: he sees where the pitch goes, brings the mitt there, and goes down before a ball in the dirt.
#include "scripts/ball/pitch_physics.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/scripted_player.h"
#include "scripts/referee/slots.h"

using namespace engine;
using Press = PlayerHands::Button;

namespace {

constexpr double DRAGGED = 0.0025;      // m of the mitt for a pixel
constexpr double HAND = 2.5;            // m/s that he moves the mitt
constexpr double DIRT = 0.34;           // m: a ball lower than that is blocked
constexpr double TAGS_FROM = 2.2;       // m between him and a runner

}  // namespace

void ScriptedPlayer::_catch(double dt) {
    if (_match.home_duel->active()) return _tag_in_duel(dt);
    if (_match.phase == MatchPhase::pitch) return _receive(dt);
    _block(false);
    _pitch_seen = -1;
    if (!_in_play) {
        doing = "squatting";
        _look_at({0, 1.2f, -18.4f}, dt);
        _lead_mitt({0, 0.72f}, dt);
        return _hands->walk(Vec2(0.0f));
    }
    if (_match.field->holds(slots::CATCHER) && _tag_at_home()) return;
    _field(dt);
    if (_match.catcher->ball_to_fetch() && _match.catcher->rig.can_recover()) _hands->press(Press::pick_up_ball);
}

void ScriptedPlayer::_block(bool down) {
    if (down) _hands->press(Press::block);
    else _hands->let_go(Press::block);
}

void ScriptedPlayer::_lead_mitt(const Vec2& to, double dt) {
    const Vec2 way = limit_length(to - _match.catcher->rig.aim, HAND * dt);
    _hands->push_mitt(Vec2(way.x, -way.y) / float(DRAGGED));
}

void ScriptedPlayer::_receive(double dt) {
    doing = "receiving";
    const Baseball& ball = *_match.active_ball;
    if (!ball.live || _match.catcher->rig.phase != Catching::Phase::incoming) return;
    if (_pitch_seen < 0) {
        _pitch_seen = _match.age;
        _intent.miss = Vec2{_random.normal(0, _skill.aim_error), _random.normal(0, _skill.aim_error)};
    }
    if (_match.age - _pitch_seen < _skill.reaction) return;
    const Vec3 self = _place_now();
    const DVec3 point = pitch_physics::crossing_state(ball.state, self.z - Catching::MITT_AHEAD).point;
    _block(point.y < DIRT);
    _lead_mitt(Vec2(float(point.x) - self.x, float(point.y)) + _intent.miss, dt);
}

// The glove to a runner who comes home.
bool ScriptedPlayer::_tag_at_home() {
    MatchControls& controls = *_match.controls;
    const int id = _match.runners->nearest_exposed(_match.field->pocket(slots::CATCHER));
    const auto runner = _match.runners->where(id);
    const Vec3 self = _place_now();
    const Vec3 way = runner ? runner->position - self : Vec3(INFINITY);
    if (!controls.can_home_control() || std::hypot(way.x, way.z) > TAGS_FROM) {
        _hands->reach_home({});
        return false;
    }
    doing = "tagging at home";
    const Basis& eye = _match.role()->camera()->world_transform().basis;
    const Vec3 ahead = normalized_or({-eye[2].x, 0, -eye[2].z}, {0, 0, -1});
    const float aside = glm::dot(way, eye[0]) / 0.7f, far = (glm::dot(way, ahead) - 0.28f) / 0.67f;
    _hands->reach_home(Vec2(aside, far));
    _hands->walk(Vec2(0.0f));
    return true;
}
