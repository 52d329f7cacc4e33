#include "scripts/referee/match_rules_record.h"

#include <algorithm>
#include <concepts>

#include "engine/io/record.h"

using engine::List;
using engine::Record;
using engine::Value;

namespace {

constexpr int MOST_INNINGS = 999;

template <class T, class Of> concept Is = std::same_as<std::remove_const_t<T>, Of>;

// Each record's fields once, for writing and for reading: visit(key, field).

void fields(auto& visit, Is<RunnerRecord> auto& man) {
    visit("id", man.id);
    visit("team", man.team);
    visit("slot", man.slot);
    visit("base", man.base);
    visit("start_base", man.start_base);
    visit("on_base", man.on_base);
    visit("out", man.out);
    visit("scored", man.scored);
    visit("retouch_required", man.retouch_required);
    visit("force_target", man.force_target);
    visit("missed", man.missed);
    visit("first_touched", man.first_touched);
    visit("overrun_protected", man.overrun_protected);
    visit("last_touch_time", man.last_touch_time);
    visit("departure_time", man.departure_time);
    visit("tagup_base", man.tagup_base);
    visit("tagup_departure", man.tagup_departure);
    visit("tagup_last_touch", man.tagup_last_touch);
    visit("live_runner", man.live_runner);
    visit("score_time", man.score_time);
}

void fields(auto& visit, Is<OutRecord> auto& out) {
    visit("runner", out.runner);
    visit("reason", out.reason);
    visit("base", out.base);
    visit("time", out.time);
    visit("force", out.force);
    visit("batter_before_first", out.batter_before_first);
    visit("number", out.number);
    visit("fourth_out_appeal", out.fourth_out_appeal);
}

void fields(auto& visit, Is<PendingRun> auto& run) {
    visit("runner", run.runner);
    visit("time", run.time);
}

void fields(auto& visit, Is<RulesEvent> auto& event) {
    visit("event", event.event);
    visit("inning", event.inning);
    visit("half", event.half);
    visit("play", event.play);
    visit("runner", event.runner);
    visit("slot", event.slot);
    visit("base", event.base);
    visit("count", event.count);
    visit("team", event.team);
    visit("time", event.time);
    if (event.event == Ruling::out) visit("out", event.out);
}

void game_fields(auto& visit, auto& game) {
    visit("inning", game.inning);
    visit("half", game.half);
    visit("regulation_innings", game.regulation_innings);
    visit("score", game.score);
    visit("line_score", game.line_score);
    visit("outs", game.outs);
    visit("balls", game.balls);
    visit("strikes", game.strikes);
    visit("batting_order", game.batting_order);
    visit("bases", game.bases);
    visit("runners", game.runners);
    visit("active_batter", game.active_batter);
    visit("plate_complete", game.plate_complete);
    visit("live", game.live);
    visit("finished", game.finished);
    visit("winner", game.winner);
    visit("last_event", game.last_event);
    visit("half_serial", game.half_serial);
    visit("play_serial", game.play_serial);
    visit("completed_plates", game.completed_plates);
}

void fields(auto& visit, Is<RulesSnapshot> auto& snapshot) {
    game_fields(visit, snapshot);
    visit("projected_score", snapshot.projected_score);
}

void fields(auto& visit, Is<MatchState> auto& state) {
    game_fields(visit, state);
    visit("events", state.events);
    visit("_next_id", state._next_id);
    visit("_pending_runs", state._pending_runs);
    visit("_play_outs", state._play_outs);
    visit("_play_start", state._play_start);
    visit("_third_out", state._third_out);
    visit("_fly_caught", state._fly_caught);
    visit("_infield_fly", state._infield_fly);
    visit("_home_run_award", state._home_run_award);
    visit("_pitch_first_occupied", state._pitch_first_occupied);
    visit("_pitch_outs", state._pitch_outs);
}

// --- writing

struct Writer {
    Record record;

    template <class T> void operator()(const char* key, const T& field) { record[key] = value(field); }

    static Value value(int field) { return field; }
    static Value value(bool field) { return field; }
    static Value value(double field) { return field; }
    static Value value(Ruling field) { return std::string(ruling_name(field)); }
    static Value value(OutReason field) { return std::string(out_reason_name(field)); }
    static Value value(const std::optional<OutRecord>& field) { return field ? value(*field) : Value(Record()); }
    static Value value(const RunnerMap& field) {
        Record runners;
        for (const auto& [id, man] : field) runners[int64_t(id)] = value(man);
        return runners;
    }
    template <class T>
        requires requires(const T& many) { many.begin(); }
    static Value value(const T& field) {
        List list;
        for (const auto& one : field) list.push_back(value(one));
        return list;
    }
    template <class T>
        requires requires(Writer& writer, const T& one) { fields(writer, one); }
    static Value value(const T& field) {
        Writer writer;
        fields(writer, field);
        return std::move(writer.record);
    }
};

// --- reading

struct Reader {
    const Record& record;
    bool sound = true;

    template <class T> void operator()(const char* key, T& field) { sound = sound && read(record.at(key), field); }

    static bool read(const Value& from, int& field) {
        const int64_t* whole = from.as<int64_t>();
        if (!whole || *whole != int(*whole)) return false;
        field = int(*whole);
        return true;
    }
    template <class T>
        requires(std::same_as<T, bool> || std::same_as<T, double>)
    static bool read(const Value& from, T& field) {
        const T* held = from.as<T>();
        if (held) field = *held;
        return held && field == field;  // no NaN
    }
    static bool read(const Value& from, Ruling& field) { return read_name(ruling_from(from.text()), field); }
    static bool read(const Value& from, OutReason& field) { return read_name(out_reason_from(from.text()), field); }
    template <class T> static bool read_name(const std::optional<T>& named, T& field) {
        if (named) field = *named;
        return named.has_value();
    }
    static bool read(const Value& from, std::optional<OutRecord>& field) {
        field.reset();
        if (!from.is<Record>()) return false;
        return from.record().empty() || read(from, field.emplace());
    }
    static bool read(const Value& from, RunnerMap& field) {
        field.clear();
        if (!from.is<Record>()) return false;
        for (const auto& [key, one] : from.record()) {
            const int64_t* id = std::get_if<int64_t>(&key);
            RunnerRecord man;
            if (!id || !read(one, man) || man.id != *id || !possible(man)) return false;
            field[man.id] = man;
        }
        return true;
    }
    template <class T, size_t COUNT> static bool read(const Value& from, std::array<T, COUNT>& field) {
        const List& list = from.list();
        return list.size() == COUNT && std::equal(list.begin(), list.end(), field.begin(),
                                                  [](const Value& one, T& into) { return read(one, into); });
    }
    template <class T>
        requires requires(T& many) { many.emplace_back(); }
    static bool read(const Value& from, T& field) {
        field.clear();
        return from.is<List>() && std::all_of(from.list().begin(), from.list().end(), [&](const Value& one) {
                   return read(one, field.emplace_back());
               });
    }
    template <class T>
        requires requires(Reader& reader, T& one) { fields(reader, one); }
    static bool read(const Value& from, T& field) {
        Reader reader{from.record()};
        fields(reader, field);
        return reader.sound;
    }

    static bool within(int value, int low, int high) { return value >= low && value <= high; }
    static bool possible(const RunnerRecord& man) {
        return within(man.team, 0, 1) && within(man.slot, 0, 8) && within(man.base, 0, 4) &&
               within(man.start_base, 0, 4) && within(man.tagup_base, 0, 4) && within(man.force_target, 0, 4);
    }
    // Nothing that the referee could trip over.
    static bool possible(const auto& game) {
        const auto known = [&](int id) { return id < 0 || game.runners.contains(id); };
        const auto slot = [](int due) { return within(due, 0, 8); };
        return within(game.inning, 1, MOST_INNINGS) && within(game.half, 0, 1) && within(game.outs, 0, 3) &&
               within(game.winner, -1, 1) && std::ranges::all_of(game.batting_order, slot) &&
               known(game.active_batter) && std::ranges::all_of(game.bases, known);
    }
};

template <class T> std::optional<T> read_game(const Value& record) {
    T game;
    if (!Reader::read(record, game) || !Reader::possible(game)) return std::nullopt;
    return game;
}

}  // namespace

Record match_record(const MatchState& state) { return Writer::value(state).record(); }
std::optional<MatchState> match_from_record(const Value& record) { return read_game<MatchState>(record); }

Record snapshot_record(const RulesSnapshot& snapshot) { return Writer::value(snapshot).record(); }
std::optional<RulesSnapshot> snapshot_from_record(const Value& record) { return read_game<RulesSnapshot>(record); }
