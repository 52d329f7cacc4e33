// All that the lobby keeps while its pages come and go: where the player is and what he has chosen. Plain values; a
// page reads them, changes them and asks for a rebuild.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "scripts/lobby/destinations.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/feel_settings.h"
#include "scripts/profile/character_appearance.h"
#include "scripts/profile/pitch_form_profile.h"
#include "scripts/referee/match_summary.h"

struct LobbyState {
    std::string page = "home";
    std::vector<std::string> history;        // pages to go back to, the last one first asked

    std::string position = "SS";             // for the next match
    std::vector<std::string> played;         // characters, the last one last
    std::optional<Destination> next_match;   // that he is on his way into
    double waited = 0;                       // s, with it on the screen
    std::vector<int> loadout;                // a pitcher's kinds of pitches, in the order he picked them; not saved yet
    Appearance outfit;                       // as chosen for the player; not saved yet
    struct Identity {                        // as typed; not saved yet
        std::string name, team, country, age;
    } identity;
    struct ButtonLayout {                    // of the match's buttons, as dragged; not saved yet
        std::map<std::string, ButtonPlace, std::less<>> places;
        std::string selected;                // slot
        bool batting = false;                // the batter's buttons are shown
    } button_layout;
    struct Shop {
        std::string category = "equipment";  // equipment, character, pitch
        std::string selected = "bat_natural", filter = "all";
        int page = 0;                        // of its items
        std::string asked;                   // the item or pack whose box is open over the page
    } shop;
    DrillChoice drill;
    struct FormEditor {
        std::optional<PitchFormProfile> saved;  // as read when the editor was opened
        int slot = 0;                        // whose draft it is
        PitchForm draft;                     // not saved yet
        bool detail = false;                 // the sliders are open
    } form;
    int licence = 0;                         // section of the notices
    FeelSettings feel;
    MatchSummary results;                    // of the last match
};
