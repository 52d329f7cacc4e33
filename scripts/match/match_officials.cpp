#include "scripts/match/match_officials.h"

#include "scripts/match/demo_match.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/match_pace.h"
#include "scripts/practice/batting.h"

namespace match_officials {

void listen(UmpireDirector& officials, DemoMatch& match) {
    match.verdict_called.connect(officials, [&officials](const Call& call) { officials.match_verdict(call); });
}

std::optional<UmpireDirector::Match> seen(const DemoMatch* match) {
    if (!match || !match->active) return {};
    using Stage = UmpireDirector::Stage;
    const bool thrown = match->stage.batting.pitch.launched;
    const Stage stage = match->phase == MatchPhase::live    ? Stage::play
                        : match->phase != MatchPhase::pitch ? Stage::rest
                        : thrown                            ? Stage::pitch
                                                            : Stage::windup;
    return UmpireDirector::Match{.stage = stage, .frozen = match->frozen, .skipping = match->pace->skips(),
                                 .duel = match->home_duel->active(), .last_call = match->last_call};
}

}  // namespace match_officials
