// Every page of the lobby: its id, its title, and the function that writes it. A page keeps nothing; it reads profile,
// season and the lobby's state, and is written anew whenever one of them has changed.
#pragma once

#include <array>
#include <span>
#include <string_view>

class DemoMenu;
class PageSheet;

inline constexpr std::string_view NO_FOOTER = "-";

struct LobbyPage {
    std::string_view id;
    std::string_view title;                  // in the header; "": the game's own name
    void (*write)(PageSheet& page);
    std::string_view footer = NO_FOOTER;     // the page whose tab is lit in it, or ""
    void (*begin)(DemoMenu& menu) = nullptr; // once, when it is opened; not when back leads to it
    bool passing = false;                    // back never leads to it
};
extern const std::span<const LobbyPage> LOBBY_PAGES;
const LobbyPage* lobby_page(std::string_view id);  // nullptr: no such

inline constexpr std::array DIFFICULTIES = {"쉬움", "보통", "어려움"};  // by the profile's

namespace lobby_pages {

// home_pages.cpp
void home(PageSheet& page);
void modes(PageSheet& page);
// training_pages.cpp
void practice(PageSheet& page);
void field_practice(PageSheet& page);
void defense_challenges(PageSheet& page);
void home_duel(PageSheet& page);
void tutorials(PageSheet& page);
// pitch_form_page.cpp
void pitch_form(PageSheet& page);
void begin_pitch_form(DemoMenu& menu);
// daily_pages.cpp
void attendance(PageSheet& page);
void stadiums(PageSheet& page);
// match_pages.cpp
void positions(PageSheet& page);             // ready for a match, the season's as "season_match"
void results(PageSheet& page);
// match_start.cpp
void pitch_loadout(PageSheet& page);
void begin_loadout(DemoMenu& menu);
void matching(PageSheet& page);
void begin_matching(DemoMenu& menu);
// player_pages.cpp
void players(PageSheet& page);
void take_player(DemoMenu& menu, std::string_view id);  // one of the six
void equipment(PageSheet& page);
void player_tabs(PageSheet& page);           // between what he is and what he wears
// identity_page.cpp
void identity(PageSheet& page);
void begin_identity(DemoMenu& menu);
// appearance_page.cpp
void appearance(PageSheet& page);
void begin_appearance(DemoMenu& menu);
// career_page.cpp
void career(PageSheet& page);
// upgrade_page.cpp
void upgrades(PageSheet& page);
// shop_page.cpp
void shop(PageSheet& page);
void open_shop(DemoMenu& menu, std::string_view category, std::string_view filter = "all", std::string_view item = {});
// exchange_page.cpp
void exchange(PageSheet& page);              // the shop's page of coins and diamonds
void purchase_box(PageSheet& page);          // over the shop, while something is asked for
// mission_page.cpp
void quests(PageSheet& page);
// season_pages.cpp
void season(PageSheet& page);
void league_schedule(PageSheet& page);
void league_table(PageSheet& page);
void league_new(PageSheet& page);
// layout_editor.cpp
void button_layout(PageSheet& page);
void begin_button_layout(DemoMenu& menu);
// key_guide.cpp
void pc_keys(PageSheet& page);
// info_pages.cpp
void records(PageSheet& page);
void notices(PageSheet& page);
void help(PageSheet& page);
void resources(PageSheet& page);
// online_pages.cpp
void friends(PageSheet& page);               // also "friend_search", "friend_requests"
void ranked(PageSheet& page);                // also "rank_table"
// club_pages.cpp
void club_pages(PageSheet& page);            // "club_home", "club_members", "club_find", "club_battle"
void begin_club(DemoMenu& menu);
// club_page.cpp
void club(PageSheet& page);
// account_page.cpp
void account(PageSheet& page);
// settings_pages.cpp
void settings(PageSheet& page);
void graphics(PageSheet& page);
void audio(PageSheet& page);
void controls(PageSheet& page);
void licenses(PageSheet& page);

}  // namespace lobby_pages
