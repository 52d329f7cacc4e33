/*
 * Holds the lobby's pages in one constant table and finds a row by its id. A row ties the id to a
 * title, to the function that writes the page and, for some, to one that prepares its draft before
 * the first writing. Several ids may share a writer, which then has to look at the lobby's current
 * page to tell them apart, as positions does for "season_match". Nothing here changes at run time,
 * so a row's address can be kept.
 */
#include "scripts/lobby/lobby_pages.h"

#include <algorithm>
#include <array>

// The values go by position: id, title, writer, footer, begin, passing. A row that needs a begin
// function must therefore spell out its footer too, even when it is NO_FOOTER, the default. An
// empty footer is something else: the footer is there, but no tab is lit. Only "matching" is
// passing, so back skips it. Ids must stay unique, because a search stops at the first match and a
// second row of the same id would never be reached.
static constexpr std::array PAGES = {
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
const std::span<const LobbyPage> LOBBY_PAGES = PAGES;

// Compares ids row by row, exactly and with regard to case. An unknown id gives nullptr, which the
// caller has to check; any other result points into the static table and needs no freeing.
const LobbyPage* lobby_page(std::string_view id) {
    const auto found = std::ranges::find(PAGES, id, &LobbyPage::id);
    return found == PAGES.end() ? nullptr : &*found;
}
