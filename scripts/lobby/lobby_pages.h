// Every page of the lobby: its id, its title, and the function that writes it. A page keeps nothing; it reads profile,
// season and the lobby's state, and is written anew whenever one of them has changed.
#pragma once

#include <span>
#include <string_view>

class PageSheet;

struct LobbyPage {
    std::string_view id;
    std::string_view title;                  // in the header; "": the game's own name
    void (*write)(PageSheet& page);
};
extern const std::span<const LobbyPage> LOBBY_PAGES;
const LobbyPage* lobby_page(std::string_view id);  // nullptr: no such

namespace lobby_pages {

// home_pages.cpp
void home(PageSheet& page);
void practice(PageSheet& page);
// match_pages.cpp
void positions(PageSheet& page);             // ready for a match, the season's as "season_match"
void results(PageSheet& page);
// career_page.cpp
void career(PageSheet& page);
// upgrade_page.cpp
void upgrades(PageSheet& page);
// mission_page.cpp
void quests(PageSheet& page);
// season_pages.cpp
void season(PageSheet& page);
void league_schedule(PageSheet& page);
void league_table(PageSheet& page);
void league_new(PageSheet& page);
// settings_pages.cpp
void settings(PageSheet& page);
void graphics(PageSheet& page);
void audio(PageSheet& page);
void controls(PageSheet& page);
void help(PageSheet& page);
void pc_keys(PageSheet& page);
void licenses(PageSheet& page);

}  // namespace lobby_pages
