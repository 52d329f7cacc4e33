#include "scripts/match/match_recorder.h"

#include <algorithm>

#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/match/caster.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_ending.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "scripts/practice/umpire_director.h"

using namespace engine;

namespace {

constexpr double HIGHLIGHT_AT = 0.55, LEFT_AFTER_IT = 1.2;  // s of the pause between two plays

}  // namespace

MatchRecorder::MatchRecorder(DemoMatch& match) : _match(match), _replay(match.stage.replay) {
    _actors.reserve(PlayRecording::MAX_ACTORS);
    _replay.may_open = [this] { return !_match.active || _match.frozen; };
    _replay.watching.connect(*this, [this](bool on) { _hold(on); });
}

void MatchRecorder::begin_match() {
    _replay.forget();
    _highlight_wanted = _highlight_due = false;
}

void MatchRecorder::begin_play() { _replay.begin_play(); }

void MatchRecorder::advance(double dt) {
    using enum MatchPhase;
    if ((_match.phase == live || _match.phase == recovery) && _replay.due(dt)) _take();
    // The pause lasts as long whether anybody sees the highlight or not.
    if (!_highlight_wanted || _match.phase != between || _match.phase_age < HIGHLIGHT_AT) return;
    _highlight_wanted = false;
    _highlight_due = true;
    _match.phase_age = std::min(_match.phase_age, _match.ending->between_delay - LEFT_AFTER_IT);
}

void MatchRecorder::show_highlight() {
    if (!std::exchange(_highlight_due, false) || _match.phase != MatchPhase::between) return;
    const std::string& said = _match.caster->text;
    _replay.open_highlight(said.empty() ? "명장면" : said);
}

// After a dead ball the play has ended long ago.
void MatchRecorder::finish(const std::string& notice) {
    if (_match.phase == MatchPhase::live) _take();
    _replay.finish(notice);
    _highlight_wanted = _match.play.highlight && _match.ordinary();
}

// --- who is on the field

void MatchRecorder::_take() {
    if (!_replay.recording()) return;
    _actors.clear();
    _find_user();
    const bool user_first = !_actors.empty();
    _find_others();
    const Baseball& ball = *_match.active_ball;
    if (!user_first && !_actors.empty()) {
        const auto distance = [&](const PlayRecording::Actor& man) {
            return glm::distance(man.skeleton->world_position(), ball.world_position());
        };
        std::iter_swap(_actors.begin(), std::ranges::min_element(_actors, {}, distance));
    }
    _replay.take({.time = _match.age, .ball = seen_ball(), .ball_visible = ball.visible, .actors = _actors});
}

// The user's ball lies in the hands before his eyes. Seen from outside he has it in those of his body.
Vec3 MatchRecorder::seen_ball() const {
    const Vec3 ball = _match.active_ball->world_position();
    const bool on_foot = _match.mode == UserMode::fielding || _match.mode == UserMode::pitching;
    if (!on_foot || !_match.field->holds(_match.user_position) || _match.active_ball->live) return ball;
    const Player& man = _match.stage.walker;
    const FpArms& arms = *man.fp_arms();
    const auto own = [&](Side side) { return arms.skeleton->world_pose(arms.bones.arm[side].end); };
    const auto distance = [&](Side side) { return glm::distance(own(side).origin, ball); };
    const Side side = distance(Side::L) < distance(Side::R) ? Side::L : Side::R;
    return man.avatar_skeleton()->world_pose(man.bones().arm[side].end) * (own(side).inverse() * ball);
}

void MatchRecorder::_find_user() {
    const Player& walker = _match.stage.walker;
    const PracticeCatcher& catcher = *_match.stage.catching.body;
    const FpRunner* runner = _match.runners->runner;
    if (_match.mode == UserMode::fielding || _match.mode == UserMode::pitching) {
        _actors.push_back({.model = walker.avatar(), .skeleton = walker.avatar_skeleton(),
                           .own_eye = walker.meshes().torso});
    } else if (_match.mode == UserMode::catching) {
        _actors.push_back({.model = catcher.model, .skeleton = catcher.skeleton});
    }
    if (runner && runner->active) _actors.push_back({.model = runner->model, .skeleton = runner->skeleton});
}

void MatchRecorder::_find_others() {
    const auto add = [this](const ComputerBody* body) {
        if (body && body->visible && body->skeleton)
            _actors.push_back({.model = body->model, .skeleton = body->skeleton});
    };
    for (const MatchFielder* fielder : _match.field->actors) add(fielder);
    for (const auto& child : _match.runners->children()) add(dynamic_cast<const MatchRunner*>(child.get()));
}

// --- the world, while one watches

void MatchRecorder::_hold(bool watching) {
    if (!watching) {
        for (const Held& held : _held) {
            if (!held.node) continue;
            held.node->visible = held.visible;
            held.node->run_mode = held.mode;
        }
        return _held.clear();
    }
    const MatchStage& stage = _match.stage;
    for (Node3D* node : std::initializer_list<Node3D*>{&_match, &stage.walker, &stage.batting, &stage.pitching,
                                                       &stage.catching, stage.officials.get()}) {
        if (!node) continue;
        _held.push_back({node, node->visible, node->run_mode});
        node->visible = false;
        node->run_mode = RunMode::disabled;
    }
}
