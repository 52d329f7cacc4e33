// The referee's state as a keyed record, for the match checkpoint and for a partner's device. Keys are the field names.
// What is read is believed only when every field is there, of its kind and possible; nothing else is decided here.
#pragma once

#include <optional>

#include "scripts/referee/match_rules.h"

namespace engine {
class Record;
class Value;
}  // namespace engine

engine::Record match_record(const MatchState& state);
std::optional<MatchState> match_from_record(const engine::Value& record);

engine::Record snapshot_record(const RulesSnapshot& snapshot);
std::optional<RulesSnapshot> snapshot_from_record(const engine::Value& record);
