/*
 * Puts the events of one step into the order in which they happened and has the rules judge them
 * one by one. After open(), report() only queues; rule() then takes the earliest group again and
 * again, applies it and closes the collection. Without open(), a reported fact is judged at once.
 * Each ruling that is not ignored goes to the ruled callback, and the questions at the end combine
 * the rules' runner records with what is still queued.
 */
#include "scripts/referee/field_facts.h"

#include <algorithm>
#include <utility>

namespace {

constexpr double NEVER = std::numeric_limits<double>::infinity();

// Who comes first of those that happen at once: a foot beats the ball, a catch lifts the forces, a tag still finds the
// man who is just leaving.
int precedence(const FieldFact& fact) {
    using enum FieldFact::Kind;
    // Protection and possession share rank 2, so between those two the time decides, and then the
    // order of reporting.
    switch (fact.kind) {
        case touch: return 0;
        case fly: return 1;
        case protection:
        case base_possession: return 2;
        case out: return 3;
        case leave: return 4;
    }
    return 4;
}

}  // namespace

void FieldFacts::open() {
    drop();
    _collecting = true;
}

void FieldFacts::report(const FieldFact& fact) {
    FieldFact placed = fact;
    // A fact that the callback reports during rule() cannot land before what is already judged:
    // with the cursor at 2.5, a time of 2.3 becomes 2.5. Elsewhere the cursor left by drop() is
    // minus infinity and the time stays.
    placed.time = std::max(fact.time, _cursor);
    if (_collecting) _waiting.push_back(placed);
    else _apply(placed);
}

void FieldFacts::rule() {
    // The queue is looked at afresh each round, so facts reported by the callback are judged too.
    // The group is a separate vector, which lets the callback add to the queue or drop it
    // meanwhile.
    while (_collecting && !_waiting.empty()) {
        for (const FieldFact& fact : _take_earliest()) {
            if (!_collecting) break;  // the one before has ended the play
            // Within a group the order goes by precedence, so a later member may carry a slightly
            // smaller time; the cursor must not run backwards.
            _cursor = std::max(_cursor, fact.time);
            _apply(fact);
        }
    }
    drop();
}

void FieldFacts::drop() {
    _waiting.clear();
    _collecting = false;
    _cursor = -NEVER;
}

// All that happen at once with the earliest, in their order.
std::vector<FieldFact> FieldFacts::_take_earliest() {
    // Needs a non-empty queue, which rule() checks before the call.
    const double first = std::ranges::min(_waiting, {}, &FieldFact::time).time;
    const auto later = std::ranges::stable_partition(_waiting, [&](const FieldFact& fact) {
        // Measured from the earliest fact, not from neighbour to neighbour, so a chain of close
        // facts cannot stretch the group beyond TIE.
        return fact.time <= first + TIE;
    });
    std::vector<FieldFact> together(_waiting.begin(), later.begin());
    _waiting.erase(_waiting.begin(), later.begin());
    const auto order = [](const FieldFact& fact) { return std::pair(precedence(fact), fact.time); };
    std::ranges::stable_sort(together, {}, order);
    return together;
}

void FieldFacts::_apply(const FieldFact& fact) {
    // While the fact is judged, now() answers with its time. The outer value is put back because a
    // callback that reports outside a collection enters this method again.
    const std::optional<double> outer = std::exchange(_instant, fact.time);
    const int outs_before = _rules.outs;
    RuledFact told{.fact = fact, .runner = fact.runner, .reason = fact.reason};
    told.ruling = _rule_on(fact, told);
    // Looked up after the ruling, because _rule_on() may have put another runner into told, such
    // as the batter on a caught fly.
    const RunnerRecord* man = _rules.runner(told.runner);
    told.counted = _rules.outs > outs_before;
    told.is_out = told.counted || (told.ruling == Ruling::out && man && man->out);
    if (told.ruling != Ruling::ignored && ruled) ruled(told);
    _instant = outer;
}

Ruling FieldFacts::_rule_on(const FieldFact& fact, RuledFact& told) {
    switch (fact.kind) {
        case FieldFact::Kind::touch:
            return _rules.touch_base(fact.runner, fact.base, fact.time);
        case FieldFact::Kind::leave:
            return _rules.leave_base(fact.runner, fact.time) ? Ruling::base_left : Ruling::ignored;
        case FieldFact::Kind::protection:
            _rules.set_overrun_protection(fact.runner, fact.is_protected);
            // The protection does take effect; ignored only keeps it from the callback.
            return Ruling::ignored;
        case FieldFact::Kind::fly:
            if (_rules._fly_caught) return Ruling::ignored;
            told.runner = _rules.active_batter;
            told.reason = OutReason::fly;
            return _rules.caught_fly(fact.time);
        case FieldFact::Kind::base_possession:
            // One possession retires at most one man; a second out at the same base needs another
            // fact.
            if (const std::optional<Retired> retired = _retired_at(fact.base)) {
                told.runner = retired->runner;
                told.reason = retired->reason;
                return _retire(fact, told);
            }
            return Ruling::ignored;
        case FieldFact::Kind::out: {
            const RunnerRecord* man = _rules.runner(fact.runner);
            // As he stands at this instant: that he leaves later in the step does not count yet.
            if (!man || man->overrun_protected || _rules.entitled_to_base(fact.runner)) return Ruling::ignored;
            return _retire(fact, told);
        }
    }
    return Ruling::ignored;
}

Ruling FieldFacts::_retire(const FieldFact& fact, RuledFact& told) {
    if (fact.held_since > fact.time + TIE) return Ruling::ignored;  // he got the ball too late
    const Ruling ruling = _rules.retire(told.runner, told.reason, fact.base, fact.time);
    return ruling == Ruling::out ? ruling : Ruling::ignored;
}

std::optional<FieldFacts::Retired> FieldFacts::_retired_at(int base) const {
    // The first man who fits is taken. For each one a force comes before a retouch, and a retouch
    // before a missed base; having scored rules out the force but not the appeals.
    for (const auto& [id, man] : _rules.runners) {
        if (!man.live_runner || man.out) continue;
        if (man.force_target == base && !man.scored) {
            const bool at_bat = id == _rules.active_batter && man.base == 0 && !man.first_touched;
            return Retired{id, at_bat ? OutReason::batter_before_first : OutReason::force};
        }
        if (man.retouch_required && man.tagup_base == base) return Retired{id, OutReason::appeal_tagup};
        if (std::ranges::count(man.missed, base) > 0) return Retired{id, OutReason::appeal_missed};
    }
    return std::nullopt;
}

// --- questions

double FieldFacts::now(double clock) const { return _instant.value_or(clock); }

// Counts only leaves that are still queued, not those already judged.
bool FieldFacts::leaving(int runner) const {
    return std::ranges::any_of(_waiting, [&](const FieldFact& fact) {
        return fact.kind == FieldFact::Kind::leave && fact.runner == runner;
    });
}

bool FieldFacts::exposed(int runner) const {
    const RunnerRecord* man = _rules.runner(runner);
    if (!man || !man->running()) return false;
    bool safe = man->overrun_protected;
    for (const FieldFact& fact : _waiting) {
        // The last queued change of protection wins over the runner's record.
        if (fact.kind == FieldFact::Kind::protection && fact.runner == runner) safe = fact.is_protected;
    }
    return !safe && (!_rules.entitled_to_base(runner) || leaving(runner));
}

// Tells whether anyone except but can still be put out. An open retouch or a missed base counts
// even for a man who has scored; a force or being off base counts only for one who has not.
bool FieldFacts::danger(int but) const {
    return std::ranges::any_of(_rules.runners, [&](const auto& entry) {
        const auto& [id, man] = entry;
        if (!man.live_runner || man.out || id == but) return false;
        if (man.retouch_required || !man.missed.empty()) return true;
        return !man.scored && (man.force_target != 0 || exposed(id));
    });
}
