// The duel at home plate: he runs past the glove that waits for him, or puts his own to the runner.
#include "scripts/ball/flat.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/referee/slots.h"

using namespace engine;
using Press = PlayerHands::Button;

namespace {

constexpr Vec3 PAST_THE_GLOVE{0, 0, 0.25f};                // m: a little behind the plate
constexpr float SLIDES_FROM = 5.6f;                        // m from there
constexpr Vec2 BESIDE_IT{-1, 1};                           // of the hand that reaches for the plate
constexpr Vec3 UP_THE_LINE{-0.6f, 0, -0.6f};               // m: there he waits for the runner
constexpr float BEFORE_HIM = 0.9f;                         // m that his glove does

}  // namespace

void ScriptedPlayer::_run_home(double dt) {
    doing = "running home";
    if (_intent.idle) return _hands->walk(Vec2(0.0f));
    const Vec3 goal = PAST_THE_GLOVE;
    if (_match.runner->can_reach_home()) return _hands->reach_home(BESIDE_IT);
    _look_at(goal + Vec3(0, 0.6f, 0), dt);
    _walk_to(goal);
    if (flat_distance(_place_now(), goal) < SLIDES_FROM) _hands->press(Press::slide);
}

// The glove lies in the runner's way before he is there.
void ScriptedPlayer::_tag_in_duel(double dt) {
    doing = "tagging in a duel";
    const Vec3 self = _place_now(), glove = _match.field->pocket(slots::CATCHER);
    const Vec3 runner = _match.runners->runner->tag_point(glove), way = limit_length(flat(runner - self), BEFORE_HIM);
    if (_intent.idle) return _hands->walk(Vec2(0.0f));
    _walk_to(UP_THE_LINE);
    _look_at(runner, dt);
    if (!_match.field->holds(slots::CATCHER)) return;
    const Basis& eye = _match.role()->camera()->world_transform().basis;
    const Vec3 ahead = normalized_or(-flat(eye[2]), {0, 0, -1});
    _hands->reach_home(Vec2(glm::dot(way, eye[0]) / 0.7f, (glm::dot(way, ahead) - 0.28f) / 0.67f));
}
