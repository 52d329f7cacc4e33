#include "scripts/match/commentary.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/player.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/platform/stadium_audio.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

const char* title_of(int slot) {
    static constexpr std::array TITLES = {"투수", "포수", "1루수", "2루수", "3루수", "유격수", "좌익수", "중견수", "우익수"};
    return slot >= 0 ? TITLES[size_t(slot)] : "수비수";
}

constexpr double HOME_RUN = 3.4;                           // s that the word stands
constexpr size_t GOING = 0, OVER_THE_WALL = 1;             // lines of "homerun_us"

// All hear at once that it is gone.
bool leaves_the_park(const DVec3& from, const DVec3& velocity) {
    BallState ball = ball_physics::make_state(from, velocity);
    while (ball.bounces == 0 && !ball.out_of_play && !ball.stopped) ball_physics::step(ball, 1.0 / 60);
    return ball.bounces == 0 && ball.out_of_play && batting_physics::fair(ball.boundary_point);
}

}  // namespace

// Who waits on the bench while the match runs fast misses it.
bool Commentary::_say(std::string_view key, int level, double seconds, Caster::Words words,
                      std::optional<size_t> line) {
    return !_match.bench->skipping && _match.caster->say(key, level, seconds, words, line);
}

// --- between the plays

void Commentary::play_ball() {
    const MatchRules& rules = _match.rules;
    const bool first = rules.inning == 1 && rules.half == 0 && rules.outs == 0 && rules.completed_plates == 0;
    if (first && !std::exchange(_match.half.introduced, true)) _say("play_ball", 2);
}

void Commentary::plate() {
    _introduce_half();
    if (!_match.human_batting()) return;
    const int plates = _match.rules.completed_plates;
    const auto in_scoring_position = [](const auto& entry) { return entry.second.running() && entry.second.base >= 2; };
    const bool to_win = _chance_to_win();
    _chance = to_win || std::ranges::any_of(_match.rules.runners, in_scoring_position);
    if (!_chance || std::exchange(_match.half.chance_told, plates) == plates) return;
    _say(to_win ? "walkoff_chance" : "chance", 2, 3.0);
}

void Commentary::_introduce_half() {
    const MatchRules& rules = _match.rules;
    if (rules.outs + rules.balls + rules.strikes > 0 || rules.completed_plates == 0) return;
    if (std::exchange(_match.half.introduced, true)) return;
    _say(_match.user_team_bats() ? "inning_us" : "inning_them", 1, Caster::LASTS,
                   {{"inning", std::to_string(rules.inning)}, {"half", rules.half == 0 ? "초" : "말"}});
}

// One hit over the fence would do.
bool Commentary::_chance_to_win() const {
    const MatchRules& rules = _match.rules;
    const int behind = rules.score[1 - MatchScene::TEAM] - rules.score[MatchScene::TEAM];
    return rules.inning >= rules.regulation_innings && behind >= 0 && behind < int(rules.runners.size());
}

// --- at the plate

void Commentary::swing_missed(double late) {
    constexpr double CLEARLY = 0.06;  // s
    if (std::abs(late) >= CLEARLY) _say(late > 0 ? "late" : "early", 1, 1.8);
}

void Commentary::contact(const DVec3& from, const DVec3& velocity) {
    const double speed = 3.6 * glm::length(velocity);  // km/h
    if (speed < 3.6) return;
    const double angle = std::atan2(velocity.y, std::hypot(velocity.x, velocity.z)) * 180 / PI;
    const char* word = angle < 8 ? "hit_ground" : angle < 24 ? "hit_liner" : "hit_fly";
    if (speed > 150 && angle > 4 && angle < 38) word = "hit_hard";
    const bool user = _match.human_batting(), gone = leaves_the_park(from, velocity);
    if (gone || (user && _chance && speed > 135 && angle > 2 && angle < 40 && _match.ordinary())) {
        word = "hit_hard";
        if (_match.stage.audio) _match.stage.audio->respond(gone, !gone || _match.user_team_bats());
    }
    _gone = gone && _match.user_team_bats() && _say("homerun_us", 3, HOME_RUN, {}, GOING);
    if (_gone) return;
    if (user && _match.stage.batting.pitch.guess_hit) word = "guess_hit";
    _say(word, 1, 1.6);
}

void Commentary::strikeout() { _say(_match.user_team_bats() ? "strikeout_us" : "strikeout_them", 2); }

void Commentary::batter_walks(bool hit) { _say(hit ? "hbp" : "walk"); }

void Commentary::home_run() {
    if (_match.human_batting()) _match.play.highlight = true;
    if (_match.stage.audio) _match.stage.audio->respond(true, _match.user_team_bats());
    if (_gone) _say("homerun_us", 3, HOME_RUN, {}, OVER_THE_WALL);
    else _say(_match.user_team_bats() ? "homerun_us" : "homerun_them", 3, HOME_RUN);
}

// --- in the field

void Commentary::out(const RuledFact& ruled) {
    if (!ruled.counted) return;
    if (ruled.fact.kind == FieldFact::Kind::fly) return _fly_caught(ruled);
    const int base = ruled.fact.base;
    if (_match.is_user_defender(ruled.fact.fielder)) {
        if (_match.stage.walker.is_diving()) _match.play.highlight = true;
        _say("out_me", 2);
    } else if (_match.rules.outs - _match.play.outs_before >= 2) {
        _say("double_play", 3, 3.0);
    } else if (base == HOME) {
        _say("out_home", 2);
    } else if (base > 0) {
        _say(format("ground_out_%d", base), 1, Caster::LASTS, {{"pos", title_of(ruled.fact.fielder)}});
    }
}

void Commentary::_fly_caught(const RuledFact& ruled) {
    if (_match.is_user_defender(ruled.fact.fielder)) return _user_caught();
    _say("fly_out", 1, Caster::LASTS, {{"pos", title_of(ruled.fact.fielder)}});
}

void Commentary::_user_caught() {
    const Player& man = _match.stage.walker;
    const Catch& now = man.catching();
    const bool leaps = (now.kind == CatchKind::jump || now.kind == CatchKind::overhead) && !man.on_floor();
    if (_match.field->play.last_catch.wall_robbery || now.jump.over_wall) {
        _match.play.highlight = true;
        _say("wall_me", 3, 3.2);
    } else if (man.is_diving()) {
        _match.play.highlight = true;
        _say("dive_me", 3, 3.0);
    } else if (leaps) {
        _match.play.highlight = true;
        _say("jump_me", 3, 3.0);
    } else {
        _say("fly_out_me", 2);
    }
}

// --- when it is over

void Commentary::play_ended(const Ended& ended) {
    using enum PlayResult;
    const PlayResult result = _match.play.result;
    const auto is_one_of = [&](auto... results) { return ((result == results) || ...); };
    if (is_one_of(ball, strike, foul)) return;
    const bool ours = ended.batting_team == MatchScene::TEAM;
    if (ours && ended.runs > 0 && _chance) _match.play.highlight = true;
    const bool two_outs = !ended.half_over && _match.rules.outs - _match.play.outs_before >= 2;
    if (two_outs && result != strikeout && _match.caster->last_key != "double_play") {
        _say("double_play", 3, 3.0);
        return;
    }
    if (result == home_run) return;
    if (ended.runs > 0) {
        _say(ours ? "score_us" : "score_them", 2);
        return;
    }
    if (is_one_of(walk, hit_by_pitch, strikeout) || !_match.batted()) return;
    const RunnerRecord* batter = _match.rules.runner(_match.plate.batter);
    const bool others_out = _match.rules.outs > _match.play.outs_before;  // no hit, but a choice of the fielders
    if (!batter || !batter->running() || others_out) return;
    if (ours) {
        _say(batter->base == 3 ? "triple_us" : batter->base == 2 ? "double_us" : "single_us", 2);
    } else if (batter->base >= 2) {
        _say("extra_them");
    } else if (_match.caster->text.empty()) {
        _say("single_them");
    }
}

void Commentary::match_ended() {
    const MatchRules& rules = _match.rules;
    const bool won = rules.winner == MatchScene::TEAM;
    const bool walked_off = won && rules.last_event == Ruling::walkoff;
    _say(walked_off ? "walkoff" : won ? "win" : rules.winner < 0 ? "draw" : "lose", 4, 3.5);
}
