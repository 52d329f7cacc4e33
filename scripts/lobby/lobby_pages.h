// Every page of the lobby: its id, its title, and the function that writes it. A page keeps nothing; it reads profile,
// season and the lobby's state, and is written anew whenever one of them has changed.
#pragma once

#include <algorithm>
#include <array>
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

inline constexpr std::array LOBBY_PAGES = {
    LobbyPage{"home", "", lobby_pages::home, ""},
    LobbyPage{"modes", "경기 모드 선택", lobby_pages::modes, ""},
    LobbyPage{"practice", "훈련장", lobby_pages::practice},
    LobbyPage{"field_practice", "수비 연습", lobby_pages::field_practice},
    LobbyPage{"defense_challenges", "수비 도전", lobby_pages::defense_challenges},
    LobbyPage{"home_duel", "홈 승부", lobby_pages::home_duel},
    LobbyPage{"pitch_form", "내 투구폼", lobby_pages::pitch_form, NO_FOOTER, lobby_pages::begin_pitch_form},
    LobbyPage{"tutorials", "튜토리얼", lobby_pages::tutorials},
    LobbyPage{"positions", "경기 준비", lobby_pages::positions, ""},
    LobbyPage{"season", "리그전 · 오프라인", lobby_pages::season, ""},
    LobbyPage{"league_schedule", "경기 일정", lobby_pages::league_schedule, ""},
    LobbyPage{"league_table", "리그 순위", lobby_pages::league_table, ""},
    LobbyPage{"league_new", "시즌 만들기", lobby_pages::league_new, ""},
    LobbyPage{"season_match", "경기 준비", lobby_pages::positions, ""},
    LobbyPage{"pitch_loadout", "구종 설정", lobby_pages::pitch_loadout, NO_FOOTER, lobby_pages::begin_loadout},
    LobbyPage{"matching", "경기 준비", lobby_pages::matching, NO_FOOTER, lobby_pages::begin_matching, true},
    LobbyPage{"players", "내 선수", lobby_pages::players, "players"},
    LobbyPage{"equipment", "장비 장착", lobby_pages::equipment, "players"},
    LobbyPage{"identity", "선수 프로필", lobby_pages::identity, NO_FOOTER, lobby_pages::begin_identity},
    LobbyPage{"appearance", "의상·장비", lobby_pages::appearance, NO_FOOTER, lobby_pages::begin_appearance},
    LobbyPage{"career", "커리어", lobby_pages::career},
    LobbyPage{"upgrades", "능력치 강화", lobby_pages::upgrades},
    LobbyPage{"quests", "오늘의 미션", lobby_pages::quests},
    LobbyPage{"attendance", "출석 체크", lobby_pages::attendance},
    LobbyPage{"stadiums", "홈구장", lobby_pages::stadiums},
    LobbyPage{"shop", "상점", lobby_pages::shop, "shop"},
    LobbyPage{"exchange", "상점", lobby_pages::shop, "shop"},
    LobbyPage{"results", "경기 결과", lobby_pages::results},
    LobbyPage{"settings", "설정", lobby_pages::settings, ""},
    LobbyPage{"graphics", "그래픽", lobby_pages::graphics, ""},
    LobbyPage{"audio", "소리·진동", lobby_pages::audio, ""},
    LobbyPage{"controls", "조작", lobby_pages::controls},
    LobbyPage{"button_layout", "버튼 배치", lobby_pages::button_layout, NO_FOOTER, lobby_pages::begin_button_layout},
    LobbyPage{"account", "계정", lobby_pages::account},
    LobbyPage{"records", "선수 기록", lobby_pages::records, ""},
    LobbyPage{"notices", "공지", lobby_pages::notices, ""},
    LobbyPage{"help", "도움말", lobby_pages::help, ""},
    LobbyPage{"resources", "게임 데이터", lobby_pages::resources, ""},
    LobbyPage{"friends", "친구", lobby_pages::friends, "friends"},
    LobbyPage{"friend_search", "친구 찾기", lobby_pages::friends, "friends"},
    LobbyPage{"friend_requests", "받은 요청", lobby_pages::friends, "friends"},
    LobbyPage{"rank", "랭킹전 · 온라인", lobby_pages::ranked, ""},
    LobbyPage{"rank_table", "랭킹 순위", lobby_pages::ranked, ""},
    LobbyPage{"club_home", "구단", lobby_pages::club_pages, "club_home", lobby_pages::begin_club},
    LobbyPage{"club_members", "구단원", lobby_pages::club_pages, "club_home"},
    LobbyPage{"club_find", "구단 찾기", lobby_pages::club_pages, "club_home"},
    LobbyPage{"club_battle", "구단전 · 구단 온라인", lobby_pages::club_pages, "club_home"},
    LobbyPage{"club", "구단 관리", lobby_pages::club, NO_FOOTER, lobby_pages::begin_club},
    LobbyPage{"pc_keys", "PC 키 안내", lobby_pages::pc_keys},
    LobbyPage{"licenses", "오픈소스 라이선스", lobby_pages::licenses},
};

constexpr const LobbyPage* lobby_page(std::string_view id) {  // nullptr: no such
    const auto found = std::ranges::find(LOBBY_PAGES, id, &LobbyPage::id);
    return found == LOBBY_PAGES.end() ? nullptr : &*found;
}

// Where a button leads. A text that is no page's id does not compile.
struct PageId : std::string_view {
    consteval PageId(const char* id) : std::string_view(id) {
        if (!lobby_page(id)) the_lobby_has_no_such_page();
    }
    constexpr PageId(const LobbyPage& page) : std::string_view(page.id) {}

private:
    static void the_lobby_has_no_such_page();  // its name is what the compiler says
};
