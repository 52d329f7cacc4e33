#include "support/own_body.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/fielder_role.h"
#include "scripts/practice/pitching.h"

using namespace engine;

void OwnBody::begin(int64_t seed) {
    _seed = seed;
    _last.clear();
    _told.clear();
    _pitches_caught = _match.stage.catching.caught;
    _match.field->possessed.connect([this](const CatchRecord& record) {
        if (record.actor != _match.user_position) return;
        if (_match.mode == UserMode::fielding) {
            const FpArms& arms = *_match.stage.walker.fp_arms();
            _caught(record.barehand ? arms.right_hand_world() : arms.skeleton->world_pose(arms.bones.pocket).origin);
        }
    });
}

void OwnBody::_caught(const Vec3& pocket) {
    const Camera& eye = *_match.role()->camera();
    ++catches;
    bool any = false;
    for (size_t i = 0; i < SHAPES.size(); ++i) {
        const Vec4 at = eye.projection(SHAPES[i]) * Vec4(eye.to_local(pocket), 1);
        const bool in = at.w > 0 && std::abs(at.x) < at.w && std::abs(at.y) < at.w;
        seen[i] += in;
        any = any || in;
        if (!in && i == 0) unseen.push_back(format("%s (%.2f %.2f)", _when().c_str(), at.x / at.w, at.y / at.w));
    }
}

static std::string _doing(const Player& body) {
    const Catch& now = body.catching();
    std::string text = "fielding";
    if (now) text += format(", %s %.2f/%.2f%s", catch_facts(now.kind).clip, now.time, now.duration,
                            now.follows ? ", adaptive" : "");
    const Player::Throw& thrown = body.throwing();
    constexpr const char* KINDS[] = {"", "standing", "running", "toss"};
    if (thrown) text += format(", throwing %s %.2f", KINDS[size_t(thrown.kind)], thrown.time);
    return text;
}

std::string OwnBody::_when() const {
    const Player& body = _match.stage.walker;
    const Catching& catcher = _match.stage.catching;
    const std::string at = format("seed %lld at %.2f, ", static_cast<long long>(_seed), _match.age);
    switch (_match.mode) {
        case UserMode::catching:
            return at + format("catching, phase %d %.2f, up %.2f%s, snap %.2f", int(catcher.phase), catcher.phase_time,
                               catcher.up, catcher.standing ? " standing" : "", catcher.snap.sample);
        case UserMode::pitching: return at + format("pitching %.2f", _match.stage.pitching.clock);
        default:
            return at + _doing(body);
    }
}

void OwnBody::_add(std::vector<Joint>& to, const Skeleton& skeleton, const char* const (&names)[4],
                   const int (&bones)[4]) {
    for (size_t i = 0; i < 4; ++i) {
        const Vec3 own = skeleton.global_pose(bones[i]).origin;
        to.push_back({names[i], own, skeleton.world_transform() * own});
    }
}

void OwnBody::after_step() {
    const UserMode mode = _match.mode;
    const bool on_foot = mode == UserMode::fielding || mode == UserMode::pitching,
               catching = mode == UserMode::catching;
    if (!on_foot && !catching) return _last.clear();

    const Catching& rig = _match.stage.catching;
    if (catching && rig.caught > _pitches_caught) _caught(rig.body->pocket_world());
    _pitches_caught = rig.caught;

    const Baseball& ball = *_match.active_ball;
    if (_match.phase == MatchPhase::live && _match.field->holds(_match.user_position) && ball.capture_t >= 1) {
        const Vec3 seat = catching ? _match.catcher->ball_seat() : _match.fielder->ball_seat();
        const float off = glm::distance(ball.world_position(), seat);
        if (off > ball_off.size) ball_off = {off, _when()};
    }

    const Player& body = _match.stage.walker;
    const FpArms& arms = catching ? *rig.fp_arms : *body.fp_arms();
    const Skeleton& whole = catching ? *rig.body->skeleton : *body.avatar_skeleton();
    const PlayerBones& bones = catching ? rig.body->bones : body.bones();
    const auto limbs = [](const Limb& left, const Limb& right) {
        return std::array{left.end, left.lower, right.end, right.lower};
    };
    std::vector<Joint> now;
    const auto add = [&](const Skeleton& skeleton, const char* const (&names)[4], const std::array<int, 4>& of) {
        _add(now, skeleton, names, {of[0], of[1], of[2], of[3]});
    };
    add(*arms.skeleton, {"eye: left hand", "eye: left elbow", "eye: right hand", "eye: right elbow"},
        limbs(arms.bones.arm.left, arms.bones.arm.right));
    add(whole, {"left hand", "left elbow", "right hand", "right elbow"}, limbs(bones.arm.left, bones.arm.right));
    add(whole, {"left foot", "left knee", "right foot", "right knee"}, limbs(bones.leg.left, bones.leg.right));

    // Put in his place for a new plate, he has not moved there.
    const bool put = !_last.empty() && glm::distance(now[8].world, _last[8].world) > 1;
    for (size_t i = 0; !put && i < _last.size(); ++i) {
        // From one role into the next the frame is another; the place in the park is not.
        const float moved =
            std::min(glm::distance(now[i].own, _last[i].own), glm::distance(now[i].world, _last[i].world));
        Leap& widest = leaps[now[i].name];
        if (moved > widest.size) widest = {moved, _when()};
        const bool throws = catching ? rig.throws() : bool(body.throwing());
        const float most = throws && std::string_view(now[i].name) == "right hand" ? MOST_THROWN : MOST_MOVE;
        double& told = _told.try_emplace(now[i].name, -1.0).first->second;
        if (moved < most || _match.age < told + 0.5) continue;
        told = _match.age;
        all.push_back({moved, std::string(now[i].name) + ", " + _when()});
    }
    _last = std::move(now);
}
