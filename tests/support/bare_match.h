// A match with all that it needs and nothing else: no park but its wall, no screen, no stadium root. Plays as fast as
// it is stepped. Its user has played some before.
#pragma once

#include <memory>

#include "engine/scene/tree.h"
#include "scripts/match/demo_match.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/play_memory.h"
#include "scripts/profile/demo_profile.h"
#include "support/match_run.h"
#include "support/temporary_folder.h"

class BareMatch {
public:
    explicit BareMatch(engine::Node* shown_in = nullptr);  // none: in a tree of its own
    ~BareMatch();
    // The user plays this athlete of the shop from the next match on.
    void become(const std::string& athlete) {
        _profile.diamonds = DemoProfile::DIAMOND_LIMIT;
        _profile.shop_buy("char_" + athlete);
        _profile.select_character(athlete);
    }
    void train() {                            // him, to the last level
        for (auto& levels : _profile.upgrades) levels.fill(balance_rules::MAX_LEVEL);
    }
    DemoMatch& match() { return *_match; }
    ControlPreferences& preferences() { return _preferences; }
    // Leaves nothing of it to the next: neither his record nor the grip he chose.
    match_run::Report play(const match_run::Order& order) {
        const ProfileRecord before = _profile;
        match_run::Report report = match_run::play(*_match, order);
        static_cast<ProfileRecord&>(_profile) = before;
        return report;
    }
    TrickTally try_trick(const match_run::Order& order, int base) { return match_run::try_trick(*_match, order, base); }

private:
    TemporaryFolder _files;                   // of the player
    DemoProfile _profile;
    ControlPreferences _preferences;
    PlayMemory _memory;
    engine::Tree _tree;
    engine::Node& _home;                      // of all that it makes
    DemoMatch* _match = nullptr;
};
