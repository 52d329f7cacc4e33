#include "scripts/match/rulings.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/match/commentary.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/runner_role.h"

Rulings::Rulings(DemoMatch& match) : _match(match) {
    match.facts.ruled = [this](const RuledFact& ruled) { _ruled(ruled); };
}

void Rulings::call(Verdict verdict, int base, std::optional<double> at) {
    _match.last_call = {verdict, base, _match.last_call.serial + 1};
    using enum PlayRecording::Mark;
    const bool at_bases = verdict == Verdict::out || verdict == Verdict::safe;
    if (at_bases)
        _match.recorder->mark(verdict == Verdict::out ? out : safe, base, at.value_or(_match.facts.now(_match.age)));
    _match.verdict_called.emit(_match.last_call);
}

void Rulings::_ruled(const RuledFact& ruled) {
    using enum FieldFact::Kind;
    switch (ruled.fact.kind) {
        case touch: return _touched(ruled);
        case fly: return _caught(ruled);
        case base_possession:
        case out: return _out(ruled);
        case leave:
        case protection: return;
    }
}

void Rulings::_touched(const RuledFact& ruled) {
    _match.runners->physical_bases[ruled.runner] = ruled.fact.base;
    _match.recorder->mark(PlayRecording::Mark::safe, ruled.fact.base, ruled.fact.time);
    if (ruled.runner == _match.runners->human_runner_id) return _user_touched(ruled);
    if (ruled.ruling == Ruling::home_touch) _match.runners->send_off(ruled.runner);
}

void Rulings::_user_touched(const RuledFact& ruled) {
    const int base = ruled.fact.base;
    _match.play.user_stands_since = -1;
    if (!_match.batted() || _match.play.fair || _match.play.fly_caught) {
        if (ruled.ruling != Ruling::retouch) call(Verdict::safe, base);
        _match.say(base == HOME ? "홈 터치! 판정은?" : engine::format("%d루 터치", base), 1.2);
    }
    if (ruled.ruling == Ruling::home_touch) _match.runner->come_home();
}

void Rulings::dismiss(int runner) {
    const RunnerRecord* man = _match.rules.runner(runner);
    if (man && _match.own_runner(*man)) _match.runner->walk_back();
    else _match.runners->send_off(runner);
}

void Rulings::_caught(const RuledFact& ruled) {
    _match.play.fly_caught = true;
    call(Verdict::out);
    _match.say("아웃!", 2.0);
    if (ruled.counted) _credit_putout(ruled, "플라이 아웃");
    _match.commentary->out(ruled);
    dismiss(_match.plate.batter);
}

void Rulings::_out(const RuledFact& ruled) {
    if (!ruled.is_out) return;
    _credit_putout(ruled, "수비 아웃");
    call(Verdict::out, ruled.fact.base);
    _match.say("아웃!", 1.5);
    _match.commentary->out(ruled);
    dismiss(ruled.runner);
}

void Rulings::_credit_putout(const RuledFact& ruled, const char* highlight) {
    if (!_match.is_user_defender(ruled.fact.fielder)) return;
    ++_match.user.putouts;
    _match.user.highlight(_match.rules.inning, highlight);
}

void Rulings::credit_hit() {
    const MatchRules& rules = _match.rules;
    const RunnerRecord* batter = rules.runner(_match.plate.batter);
    const bool fair_hit = _match.batted() && _match.play.fair && !_match.play.fly_caught;
    if (!batter || !fair_hit || batter->out || !batter->first_touched) return;
    // A forced runner was out instead of him: that is the fielders' choice.
    if (rules.forced_out()) return;
    _match.pitcher_book->record_hit(batter->id);
    if (_match.own_runner(*batter)) _match.user.credit_hit(batter->id);
}
