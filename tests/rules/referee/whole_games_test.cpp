// Whole games from random but possible facts. The books are kept apart from the referee's, from his event log alone.
#include <functional>
#include <set>

#include <gtest/gtest.h>

#include "engine/core/random.h"
#include "engine/io/record.h"
#include "scripts/referee/match_rules.h"
#include "scripts/referee/match_rules_record.h"

namespace {

using Fact = std::function<void(MatchRules&)>;

// Plays one game by telling MatchRules random facts, and keeps its own count of outs, runs and
// batting turns from the events that come back. _close compares the two after each play.
class Season {
public:
    MatchRules rules;
    std::vector<Fact> tape;  // everything told, to be told again
    int half_innings = 0;

    Season(int64_t seed, int max_innings) : _random(seed) {
        rules.max_innings = max_innings;
        // The handler holds this, so a Season has to stay where it was built.
        rules.recorded.connect([this](const RulesEvent& event) { _book(event); });
    }

    void play() {
        for (int pitches = 0; !rules.finished; ++pitches) {
            ASSERT_LT(pitches, 20000) << "the game does not end";
            _pitch();
            if (chance(0.02)) _tell_nonsense();
            // Appeals come before _close, because end_play settles the play. After a third out
            // they are always tried, otherwise in about three plays of ten.
            if (rules.outs >= 3 || chance(0.3)) _appeal_everything();
            _close();
            // A failed ASSERT leaves only the function it stands in, so play must ask for itself
            // whether to stop.
            if (testing::Test::HasFatalFailure()) return;
        }
    }

private:
    bool chance(double share) { return _random.uniform() < share; }
    // The clock only moves forward, by up to 1.5 a call. Each fact captures its time when it is
    // made, so a replay tells the same times.
    double later() { return _now += _random.range(0.0, 1.5); }
    // Facts hold plain values and get the rules as an argument. That lets the tape be told to
    // another MatchRules than the one it was recorded with.
    template <class F> void tell(F fact) {
        tape.push_back(fact);
        fact(rules);
    }
    void leave(int id) {
        tell([id, t = later()](MatchRules& r) { r.leave_base(id, t); });
    }
    void touch(int id, int base) {
        tell([id, base, t = later()](MatchRules& r) { r.touch_base(id, base, t); });
    }
    void retire(int id, OutReason reason, int base) {
        tell([id, reason, base, t = later()](MatchRules& r) { r.retire(id, reason, base, t); });
    }

    void _pitch() {
        tell([](MatchRules& r) { r.begin_pitch(); });
        ASSERT_TRUE(rules.live);
        const bool steal = chance(0.1);
        if (steal) _break_for_it();
        // One draw splits the pitches: 1% touch the body, 74% are called, and 25% are put into
        // play.
        const double what = _random.uniform();
        if (what < 0.01) {
            const BodyPitch contact{chance(0.2), chance(0.2), int(_random.integer(0, 1)), chance(0.9)};
            tell([contact, t = later()](MatchRules& r) { r.resolve_body_pitch(contact, t); });
        } else if (what < 0.75) {
            // The second chance is drawn only when the first fails, which gives half balls, a
            // quarter strikes and a quarter swings.
            const PitchCall call = chance(0.5) ? PitchCall::ball : chance(0.5) ? PitchCall::strike : PitchCall::swing;
            tell([call, caught = chance(0.9), t = later()](MatchRules& r) { r.pitch(call, caught, t); });
            if (rules.live && rules.last_event == Ruling::dropped_third) {
                _run_bases(false);
            } else if (steal) {
                _steal();
            }
        } else {
            tell([](MatchRules& r) { r.start_live_ball(); });
            _batted_ball();
        }
    }

    void _break_for_it() {
        // Loops over a copy, as leave may change the bases while they are walked.
        for (const int id : std::array<int, 3>(rules.bases)) {
            if (id >= 0 && chance(0.7)) leave(id);
        }
    }

    void _steal() {
        const std::array<int, 3> on = rules.bases;
        // The man ahead goes first, so a base he gives up is free for the next. The copy in on
        // keeps a man who has just moved from being met again.
        for (int base = 3; base >= 1; --base) {
            const int id = on[size_t(base) - 1];
            if (id < 0 || rules.outs >= 3 || rules.runner(id)->on_base) continue;
            if (chance(0.3)) {
                retire(id, OutReason::tag, base + 1);
            } else {
                // bases counts from zero, so bases[base] is the base after this one: for a man on
                // first, bases[1] is second. If it is taken, he touches his own base again.
                const bool free = base == 3 || rules.bases[size_t(base)] < 0;
                touch(id, free ? base + 1 : base);
            }
        }
    }

    void _batted_ball() {
        // Of the balls in play 30% are foul, 4% home runs, 26% caught flies, and the remaining 40%
        // set everyone running.
        const double what = _random.uniform();
        // Declared before the kind of ball is known, so it can also precede a foul, a case that
        // _book has to undo.
        if (chance(0.1)) tell([t = later()](MatchRules& r) { r.declare_infield_fly(t); });
        if (what < 0.3) {
            tell([t = later()](MatchRules& r) { r.foul_ball(t); });
        } else if (what < 0.34) {
            tell([t = later()](MatchRules& r) { r.home_run(t); });
        } else if (what < 0.6) {
            _fly();
        } else {
            _run_bases(chance(0.2));
            if (chance(0.05)) {
                tell([count = int(_random.integer(1, 2)), pitch = chance(0.5), t = later()](MatchRules& r) {
                    r.award_bases(count, t, pitch);
                });
            }
        }
    }

    void _fly() {
        const std::array<int, 3> on = rules.bases;
        for (const int id : on) {
            if (id >= 0 && chance(0.3)) leave(id);
        }
        // Some runners have left before the catch, which is how retouch_required can come about.
        // Each is then put out on appeal or touches his base again before he may go on.
        tell([t = later()](MatchRules& r) { r.caught_fly(t); });
        for (int i = 2; i >= 0 && rules.outs < 3; --i) {
            const int id = on[size_t(i)], base = i + 1;
            if (id < 0) continue;
            if (rules.runner(id)->retouch_required && chance(0.3)) {
                retire(id, OutReason::appeal_tagup, base);
                continue;
            }
            touch(id, base);
            if (chance(0.3) && (base == 3 || rules.bases[size_t(base)] < 0)) {
                leave(id);
                touch(id, base + 1);
            }
        }
    }

    // From the man ahead to the batter: each as far as he must and the one before him lets him, or out on the way.
    void _run_bases(bool misses) {
        // The farthest base open to the next man. If the man on third stays, the limit falls to 2,
        // so an unforced man on second stays too. One who scores leaves it at 4, and one put out
        // leaves it as it was.
        int limit = 4;
        // The copy fixes who started where, while the loop's own touches and outs change
        // rules.runners. Whether a man still runs is read from the live record.
        const RunnerMap start = rules.runners;
        for (int base = 3; base >= 0; --base) {
            for (const auto& [id, before] : start) {
                if (before.base != base || before.out || before.scored || rules.outs >= 3) continue;
                const RunnerRecord& man = *rules.runner(id);
                if (man.out || !man.live_runner) continue;
                // Copied out of the live record, because the leave below may change it before the
                // value is used again.
                const int forced = man.force_target;
                const int most = std::max(limit, forced);
                // A force sets the least he must run, even past the limit. Without one he may stay
                // where he is, and nobody gains more than three bases.
                const int target = int(_random.integer(std::max(forced, base), std::min(most, base + 3)));
                if (target > base) leave(id);
                if (target > base && chance(0.3)) {
                    retire(id, forced ? OutReason::force : OutReason::tag, forced ? forced : base + 1);
                    continue;
                }
                for (int b = base + 1; b <= target; ++b) {
                    // Only bases on the way can be missed. Going from first to third he may skip
                    // second, but he does touch third.
                    if (b == target || !misses || chance(0.7)) touch(id, b);
                }
                limit = target == 4 ? 4 : target - 1;
            }
        }
    }

    void _appeal_everything() {
        // Both loops run over copies, since a successful appeal may change the runners and their
        // missed bases.
        for (const auto& [id, man] : RunnerMap(rules.runners)) {
            if (man.retouch_required) retire(id, OutReason::appeal_tagup, man.tagup_base);
            for (const int base : std::vector<int>(man.missed)) retire(id, OutReason::appeal_missed, base);
        }
    }

    // Facts that cannot be change nothing.
    void _tell_nonsense() {
        const MatchState before = rules;
        const int id = int(_random.integer(-1, 3)) + rules.active_batter;
        const int base = int(_random.integer(-1, 6));
        // Called directly and not through tell, so it never gets onto the tape. The retire may
        // happen to be possible, and then out is a proper answer.
        const Ruling event = chance(0.5) ? rules.retire(id, OutReason(_random.integer(3, 7)), base, 1e9)
                                         : rules.touch_base(id, 7, 1e9);
        if (event != Ruling::out) {
            EXPECT_TRUE(before == rules) << ruling_name(event);
        }
        // Puts the state back even after a real out. The line below also takes the man out of
        // _out, where _book entered him during the call.
        static_cast<MatchState&>(rules) = before;
        if (event == Ruling::out) _out.erase(id);
    }

    void _close() {
        // Taken before end_play, as _check needs the half and the finished turn at bat as they
        // stood before a change of sides.
        const GameState before = rules;
        const bool over_before = rules.outs >= 3;
        tell([](MatchRules& r) { r.end_play(); });
        _check(before, over_before);
        if (rules.half_serial != before.half_serial || rules.finished) {
            half_innings += 1;
            _batters.clear();
            _out.clear();
            _home.clear();
        }
    }

    void _book(const RulesEvent& event) {
        if (event.event == Ruling::batter) {
            ASSERT_EQ(event.slot, _due[size_t(event.half)]) << "out of turn";
            _batters.insert(event.runner);
        } else if (event.event == Ruling::out) {
            // The insert reports false for an id already in the set, which is how a second out for
            // the same man shows up.
            EXPECT_TRUE(_out.insert(event.runner).second) << "out twice";
        } else if (event.event == Ruling::run) {
            EXPECT_TRUE(_home.insert(event.runner).second) << "scored twice";
            _runs[size_t(event.team)] += 1;
        } else if (event.event == Ruling::foul) {
            _out.erase(rules.active_batter);  // an infield fly that was none
        }
    }

    void _check(const GameState& before, bool over) {
        const size_t side = size_t(before.half);
        // Nine places in the order: after slot 8 comes slot 0. The turn moves on only when the
        // batter's turn was complete.
        if (before.plate_complete) _due[side] = (_due[side] + 1) % 9;
        ASSERT_EQ(rules.batting_order[side], _due[side]);
        ASSERT_EQ(rules.score, _runs);
        for (size_t team = 0; team < 2; ++team) {
            int sum = 0;
            for (const int runs : rules.line_score[team]) sum += runs;
            ASSERT_EQ(sum, rules.score[team]);
        }
        for (const int id : _home) ASSERT_FALSE(_out.contains(id)) << "out and scored";
        ASSERT_LE(before.outs, 3);
        // The set may grow past three, since appeals go on after the third out, whereas rules.outs
        // must stop at 3. Hence the comparison with >= and not with equality.
        ASSERT_EQ(over, _out.size() >= 3);
        if (rules.finished) {
            ASSERT_EQ(rules.winner, _runs[0] == _runs[1] ? -1 : _runs[1] > _runs[0] ? 1 : 0);
            ASSERT_GE(rules.inning, rules.regulation_innings);
            return;
        }
        if (over) {
            ASSERT_EQ(rules.half_serial, before.half_serial + 1);
            ASSERT_EQ(rules.outs, 0);
            ASSERT_TRUE(rules.runners.empty());
            // Two halves make an inning: serials 0 and 1 belong to inning 1, serial 2 opens inning
            // 2.
            ASSERT_EQ(rules.inning, 1 + rules.half_serial / 2);
            return;
        }
        // Everyone who came to bat is out, home, or still there.
        ASSERT_EQ(rules.outs, int(_out.size()));
        std::set<int> here;
        for (const auto& [id, man] : rules.runners) here.insert(id);
        std::set<int> expected = _batters;
        for (const int id : _out) expected.erase(id);
        for (const int id : _home) expected.erase(id);
        ASSERT_EQ(here, expected);
        size_t held = 0;
        for (const int id : rules.bases) held += id >= 0;
        // If two men shared a base, only one would be found in bases, and the sum would fall short
        // of the number of runners.
        ASSERT_EQ(held + (rules.active_batter >= 0), rules.runners.size()) << "two men on one base";
    }

    engine::Random _random;
    double _now = 0.0;
    std::array<int, 2> _due{}, _runs{};
    std::set<int> _batters, _out, _home;  // of this half-inning
};

TEST(WholeGames, OutsRunsRunnersAndInningsAddUp) {
    int half_innings = 0, ties = 0, walkoffs = 0;
    for (int game = 0; game < 4000 && !HasFailure(); ++game) {
        SCOPED_TRACE(game);
        // The game's number is its seed, so the number in the trace is enough to play a failing
        // game again.
        Season season(game, 5);
        season.play();
        EXPECT_LE(season.rules.inning, 5);
        half_innings += season.half_innings;
        ties += season.rules.winner < 0;
        walkoffs += season.rules.last_event == Ruling::walkoff;
    }
    // These floors show that the random play really reaches ties, walkoffs and enough
    // half-innings. Without them the checks could pass on games in which little happens.
    EXPECT_GT(half_innings, 20000);
    EXPECT_GT(ties, 10);
    EXPECT_GT(walkoffs, 100);
}

TEST(WholeGames, ASavedGameGoesOnTheSame) {
    engine::Random random(7);
    for (int game = 0; game < 60; ++game) {
        // The tape holds facts and no settings, and first keeps its default max_innings. The limit
        // given here must therefore play the same as that default.
        Season season(1000 + game, 0);
        season.play();
        for (int round = 0; round < 10; ++round) {
            // Both ends are included, so a game may be saved before its first fact or after its
            // last.
            const size_t cut = size_t(random.integer(0, int64_t(season.tape.size())));
            MatchRules first, second;
            for (size_t i = 0; i < cut; ++i) season.tape[i](first);
            const auto saved = engine::decode(engine::encode(match_record(first)));
            ASSERT_TRUE(saved);
            const auto state = match_from_record(*saved);
            ASSERT_TRUE(state) << cut;
            static_cast<MatchState&>(second) = *state;
            for (size_t i = cut; i < season.tape.size(); ++i) season.tape[i](second);
            ASSERT_TRUE(static_cast<MatchState&>(second) == season.rules) << "cut at " << cut;
        }
    }
}

TEST(WholeGames, AnImpossibleRecordIsRefused) {
    Season season(3, 5);
    season.play();
    MatchRules rules;
    // The forty facts must leave at least one runner in the record, as the last case below alters
    // one. Another seed or count may not.
    for (size_t i = 0; i < 40; ++i) season.tape[i](rules);
    const engine::Record good = match_record(rules);
    // The undamaged record has to pass first, or the refusals below would prove nothing.
    ASSERT_TRUE(match_from_record(good));
    ASSERT_TRUE(snapshot_from_record(snapshot_record(rules.snapshot())));
    // Each damage is made alone on a fresh copy. Some values are out of range, others have the
    // wrong type, such as 1.0 for a whole number of outs.
    const std::vector<std::pair<std::string, engine::Value>> damages = {
        {"inning", 0},       {"inning", 2000000000}, {"half", 2},          {"outs", 4},          {"outs", 1.0},
        {"bases", 3},        {"active_batter", 9999}, {"last_event", "goal"}, {"live", 1},        {"events", "none"},
        {"line_score", engine::List{}}, {"batting_order", engine::List{0, 9}}, {"bases", engine::List{-1, 7777, -1}},
        {"_third_out", 5},   {"runners", engine::List{}},
    };
    for (const auto& [key, value] : damages) {
        engine::Record bad = good;
        bad[key] = value;
        EXPECT_FALSE(match_from_record(bad)) << key;
    }
    for (const auto& [key, value] : good) {
        engine::Record bad = good;
        bad.erase(key);
        EXPECT_FALSE(match_from_record(bad));
    }
    // Records are copied on the way down, so the altered man has to be written back into runner,
    // and runner into bad.
    engine::Record runner = good.at("runners").record();
    ASSERT_FALSE(runner.empty());
    const engine::Record::Key id = runner.begin()->first;
    engine::Record man = runner.at(id).record();
    man["id"] = 12345;
    runner[id] = man;
    engine::Record bad = good;
    bad["runners"] = runner;
    EXPECT_FALSE(match_from_record(bad)) << "a runner under another's id";
}

}  // namespace
