#include "scripts/match/pitch_judge.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/commentary.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/rulings.h"
#include "scripts/match/runner_role.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double AT_REST = 0.5;  // m/s
constexpr double SEES_IT = 0.18; // s from a caught pitch to its call

PitchCall call_of(Batting::Result::Kind kind) {
    using enum Batting::Result::Kind;
    return kind == ball ? PitchCall::ball : kind == swinging_strike ? PitchCall::swing : PitchCall::strike;
}

// A pitch's play knows no question of fair or foul.
PlayFacts play_of_pitch(int outs_before) {
    return {.origin = PlayFacts::Origin::pitch, .outs_before = outs_before, .ground_touched = true, .fair = true};
}

}  // namespace

PitchJudge::PitchJudge(DemoMatch& match) : _match(match) {
    Batting& batting = match.stage.batting;
    batting.pitch_launched.connect(*this, [this](const PitchRelease&) { _draw_luck(); });
    batting.pitch_resolved.connect(*this, [this](const Batting::Result& result) { _resolved(result); });
    batting.body_pitch_contact.connect(*this, [this](const Batting::Touched& touched) { _touched(touched); });
}

// Not from the match's own numbers: what else they decide stays as it is.
void PitchJudge::_draw_luck() {
    if (!_match.active || _match.phase != MatchPhase::pitch) return;
    const std::string occasion = format("mitt:%lld:%d", static_cast<long long>(_match.rng.state()),
                                        _match.pitcher_book->release_serial);
    _match.stage.batting.pitch.catchers_luck = Random(text_hash(occasion.c_str())).uniform();
}

void PitchJudge::_resolved(const Batting::Result& result) {
    if (!_match.active || _match.phase != MatchPhase::pitch || _pending) return;
    _pending = {result};
    const BattingSwing& swing = _match.stage.batting.stroke;
    if (_match.mode == UserMode::batting && swing.swung) _match.commentary->swing_missed(swing.timing_error);
}

void PitchJudge::advance(double dt) {
    Batting& batting = _match.stage.batting;
    const bool lies = batting.pitch.launched && glm::length(batting.ball->velocity()) < AT_REST;
    if (!_pending && _match.phase_age > LONGEST && lies) batting.end_pitch(false);
    if (!_pending) return;
    _pending->age += dt;
    // He sees it, then he calls; who steals does not wait for him.
    const double wait = batting.ball->live ? DELAY : _match.pitch.steals.empty() ? SEES_IT : 0;
    if (_pending->age < wait) return;
    const Batting::Result result = _pending->result;
    _pending.reset();
    _rule_on(result);
}

void PitchJudge::_rule_on(const Batting::Result& result) {
    const PitchCall call = call_of(result.kind);
    const int outs_before = _match.rules.outs;
    const Ruling ruling = _match.rules.pitch(call, result.caught, _match.age);
    _match.rulings->call(call == PitchCall::ball ? Verdict::ball : Verdict::strike);
    if (ruling == Ruling::dropped_third) return _drop_third();
    if (_match.rules.outs > outs_before) {
        _match.rulings->call(Verdict::strikeout);
        if (_match.mode == UserMode::batting) _match.runner->walk_back();
    }
    if (ruling == Ruling::walk) {
        _match.rulings->call(Verdict::walk);
        _match.commentary->batter_walks(false);
        return _match.awards->begin(PlayResult::walk);
    }
    if (_stays_live(result.caught)) return _play_on(result.caught);
    if (ruling == Ruling::strikeout) _match.commentary->strikeout();
    _match.runners->sync();
    _match.ending->end_play(ruling == Ruling::strikeout ? PlayResult::strikeout
                            : ruling == Ruling::ball    ? PlayResult::ball
                                                        : PlayResult::strike);
}

void PitchJudge::_drop_third() {
    _match.say("낫아웃! 공 살아 있다!", 2.5);
    _match.send_batter();
    _play_on(false);
}

bool PitchJudge::_stays_live(bool caught) const {
    if (_match.rules.outs >= 3) return false;
    if (_match.facts.danger()) return true;
    const bool on_base = std::ranges::any_of(_match.rules.runners, [](const auto& entry) {
        return entry.second.running() && entry.second.base >= 1;
    });
    return !caught && on_base && _match.active_ball->live;
}

// The match moves the ball from here on.
void PitchJudge::_play_on(bool caught) {
    _match.stage.batting.moves_ball = false;
    _match.begin_play(play_of_pitch(_match.play.outs_before), caught ? slots::CATCHER : -1);
    _match.field->play.touched = true;
}

void PitchJudge::_touched(const Batting::Touched& touched) {
    if (!_match.active || _match.phase != MatchPhase::pitch) return;
    const BodyPitchAnswer answer = _match.rules.resolve_body_pitch(touched.ruling, _match.age);
    if (answer.event == Ruling::ignored) return;
    _pending.reset();
    _match.active_ball->hide_ball();
    _match.rulings->call(answer.call);

    if (answer.award_first) _match.commentary->batter_walks(answer.event != Ruling::walk);
    const PlayResult result = answer.event == Ruling::walk           ? PlayResult::walk
                              : answer.event == Ruling::hit_by_pitch ? PlayResult::hit_by_pitch
                              : answer.event == Ruling::strikeout    ? PlayResult::hit_strikeout
                              : answer.event == Ruling::strike       ? PlayResult::hit_strike
                                                                     : PlayResult::hit_ball;
    _match.awards->begin(result, touched.point);
}
