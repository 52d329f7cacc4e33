/*
 * Follows a live ball step by step: step() notices new throws, changes of possession and new tasks
 * of the fielders, and counts what looks odd. It also lowers the number of bases that the hit was
 * worth, which end() uses. begin() must come before each play, or the last one's state carries
 * over.
 */
#include "support/play_watch.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/match/demo_match.h"

using namespace engine;

static constexpr double AT_ONCE = 0.5;  // s
static constexpr int RESTLESS = 3;      // so often in a row

void PlayWatch::_odd(int& count, const std::string& what) {
    ++count;
    _told(format("%.1f: ", _match.age) + what);
}

void PlayWatch::step() {
    const FieldPlay& defence = _match.field->play;
    const bool thrown = defence.throw_count > _play.throws;
    if (thrown) _thrown();
    _play.throws = defence.throw_count;
    // A throw or a new holder is a good reason for new tasks: from -INFINITY, the next change is
    // never hasty.
    if (std::exchange(_play.holder, defence.possession) != defence.possession || thrown) _play.since.fill(-INFINITY);
    for (size_t slot = 0; slot < slots::COUNT; ++slot) {
        const SupportPlan::Task task = _match.field->support_plan.duties[slot].task;
        if (std::exchange(_play.tasks[slot], task) == task) continue;
        const double before = std::exchange(_play.since[slot], _match.age);
        int& hasty = _play.hasty[slot];
        // Changes at 10.0, 10.3, 10.6 and 10.9 s count 0, 1, 2, 3 and are told at the last; a
        // pause of 0.5 s starts at 0 again.
        hasty = _match.age - before < AT_ONCE ? hasty + 1 : 0;
        if (hasty == RESTLESS) {
            _odd(_tally.restless, format("%s does not know where to go", MatchScene::POSITIONS[slot].data()));
        }
    }
}

// By a computer's fielder. What a person throws is his affair.
void PlayWatch::_thrown() {
    const FieldPlay& defence = _match.field->play;
    const int base = defence.throw_base, batter = _match.plate.batter;
    if (base == 0 || _match.field->person(defence.last_thrower)) return;
    bool anybody = false, another = false;
    for (const auto& [id, man] : _match.rules.runners) {
        if (!man.running()) continue;
        const int heading = _match.runners->heading_for(id);
        const bool owes = man.retouch_required && man.tagup_base == base;
        anybody |= heading == base || man.force_target == base || owes || std::ranges::count(man.missed, base) > 0;
        another |= id != batter && heading >= base;
    }
    if (another) _play.good_for = std::min(_play.good_for, std::max(1, _match.runners->heading_for(batter)));
    if (base == 1 && !anybody) _odd(_tally.thrown_behind, "thrown to first, where nobody can be put out");
}

void PlayWatch::end(int batter_reached, bool hit) {
    // If he reached third, but headed for second when a throw went after another runner, min(3, 2)
    // makes it a double.
    const int bases = std::min(batter_reached, _play.good_for);
    _tally.doubles += hit && bases == 2;
    _tally.triples += hit && bases == 3;
}
