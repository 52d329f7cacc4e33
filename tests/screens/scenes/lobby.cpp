/*
 * Shows every page of the lobby twice, first with a fresh profile and then with a full one, and
 * after that the states that need more than opening a page. These are a club owned and lost, an
 * outfit worn, a keyboard up, a saved match, and a season and a career played match by match. All
 * of it works on one lobby and one profile, so what a state leaves behind is seen in those after
 * it.
 */
#include "screens/lobby_stage.h"

#include "engine/os/device.h"
#include "engine/ui/text_controls.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/previews.h"
#include "scripts/network/club_api.h"
#include "scripts/referee/match_checkpoint.h"

// The longest names, and all that can be had.
static void fill(DemoProfile& profile) {
    profile.set_identity("WWWWWWWWWWWW", "WWWWWWWWWWWW", "ZA", "60plus");
    for (const ShopItem& item : shop_catalog::items()) {
        // Topped up before each purchase, so what the earlier items cost can't stop a later one.
        profile.diamonds = DemoProfile::DIAMOND_LIMIT;
        profile.shop_buy(item.id);
        profile.shop_equip(item.id);
    }
    profile.select_character("veteran_catcher");
    // Set again after the shopping, which draws on the diamonds.
    profile.gold = DemoProfile::GOLD_LIMIT;
    profile.diamonds = DemoProfile::DIAMOND_LIMIT;
    profile.games = profile.wins = 9999;
}

// A club with all that it can have, and a market; then its player before he founded one.
static void fill(ClubApi& api) {
    api.token = std::string(48, 'a');
    api.busy = true;  // nobody is asked
    api.message = "서버 연결 안 됨 (구단 서버 준비 중)";
    const ClubCard card{"1", "WWWWWWWWWWWW", "SS", 9999, 999, 950, 0.999};
    api.state = {.me = card, .season = 99, .season_ends = "2027-12-31", .rewards = 9};
    // Fifteen members, each a copy of the player's own card, so every row is as wide as the
    // others.
    api.state->club = ClubState::Club{{"WWWWWWWWWWWWWWWW", 99999}, 99, "1", std::vector(15, card)};
    api.state->table = std::vector(5, ClubStanding{"WWWWWWWWWWWWWWWW", 99999});
    api.draft = std::vector(12, card);
}

SCREEN(lobby) {
    using Pages = std::initializer_list<PageId>;
    LobbyStage scene(stage);
    // These names stand for the members of scene itself, not for copies, so filling the profile
    // fills the lobby's.
    auto& [profile, season, career, lobby] = scene;
    // Goes home before each page, so that none is opened from the page before it. The prefix keeps
    // the names of the two rounds apart.
    const auto show_all = [&](const std::string& before) {
        for (const LobbyPage& page : LOBBY_PAGES) {
            stage.state(before + std::string(page.id), [&] {
                lobby.show_home();
                lobby.open_page(page);
                stage.step();
            });
        }
    };
    show_all("");
    fill(profile);
    show_all("full_");
    ClubApi& clubs = club_office::api(lobby);
    fill(clubs);
    // Written after both rounds, so the club's pages are taken again, as "own_", with an endpoint
    // in place.
    engine::files::write_whole(engine::files::user_path("club_endpoint.cfg"),
                               std::string_view("[server]\nhost=\"club.example\"\n"));
    for (const PageId page : Pages{"club", "club_home", "club_members"}) {
        stage.state("own_" + std::string(page), [&] {
            lobby.show_home();
            lobby.open_page(page);
            stage.step();
        });
    }
    // Drops the club alone; the player's card, the season and the market stay.
    stage.state("clubless", [&] {
        clubs.state->club.reset();
        lobby.show_home();
        lobby.open_page("club");
        stage.step();
    });
    stage.state("appearance_worn", [&] {
        lobby.open_page("appearance");
        lobby.state.outfit.equipment = {.cap = true, .jersey_color = 1};
        // The outfit is handed to the preview directly, and the state waits until the preview is
        // no longer busy with it.
        lobby.previews->outfit().wear(lobby.state.outfit);
        while (lobby.previews->outfit().busy()) stage.step();
    });
    stage.state("identity_typed", [&] {
        lobby.show_home();
        lobby.open_page("identity");
        stage.step();
        lobby.find_first<engine::TextField>("Team")->take_focus();
        // The keyboard takes 45 % of the height: 450 pixels of a screen 1000 high.
        engine::device().keyboard_height = 0.45 * stage.shape.pixels.y;
        stage.step(2);
    });
    // The device outlives the state, so the keyboard is put away before the pages that follow.
    engine::device().keyboard_height = 0;
    // The same two moved buttons both times; only the side shown and the selected button change.
    for (const bool batting : {false, true}) {
        stage.state(batting ? "button_layout_batting" : "button_layout_moved", [&] {
            lobby.show_home();
            lobby.open_page("button_layout");
            lobby.state.button_layout = {
                .places = {{"main", {0.4, 0.5, 1.5}}, {"dive", {0.5, 0.9, 0.7}}},
                .selected = batting ? "swing" : "main",
                .batting = batting};
        });
    }
    // Saved before the home page is shown again, so that the page can find the match.
    stage.state("match_saved", [&] {
        MatchCheckpoint saved;
        saved.role = "SS";
        saved.character = "normal";
        saved.match_id = "one";
        saved.save();
        lobby.show_home();
    });
    // A whole season, match by match.
    const auto show = [&](const std::string& state, PageId page) {
        stage.state(state, [&] { lobby.show_home(); lobby.open_page(page); });
    };
    season.start(profile.team_name);
    // The midway pages come before the match of round 4, with four played. We score 12 against 10
    // + round, so those are two wins (10, 11), a draw (12) and a loss (13); every later round is
    // lost.
    for (int round = 0; round < SeasonProgress::ROUNDS; ++round) {
        if (round == 4) {
            for (const PageId page : Pages{"season", "league_schedule", "league_table", "league_new", "season_match"}) {
                show("midway_" + std::string(page), page);
            }
        }
        // The match is bound first, and its result carries the same id.
        season.bind_match("m", "SS");
        season.finish_match({.match_id = "m", .our_score = 12, .opponent_score = 10 + round});
    }
    for (const PageId page : Pages{"season", "league_schedule", "league_table", "league_new"}) {
        show("over_" + std::string(page), page);
    }
    for (int i = 0; i < 7; ++i) {  // up with the third, then in danger
        // Taken before this turn's match: career_2 stands after two wins and career_3 after three.
        // The four losses that follow lead to career_at_risk.
        if (i == 2 || i == 3) show("career_" + std::to_string(i), "career");
        career.finish_match({.outcome = i < 3 ? "win" : "loss", .match_id = std::to_string(i), .hits = i < 3 ? 4 : 0});
    }
    show("career_at_risk", "career");
    profile.upgrades[0] = {10, 3, 0, 9, 0};
    profile.gold = DemoProfile::GOLD_LIMIT;
    show("upgraded", "upgrades");
    profile.quest_progress = {1, 3, 1};
    // Only the first is claimed, so the page has claimed and unclaimed missions side by side.
    profile.quest_claimed = {true, false, false};
    show("missions_done", "quests");
    profile.cosmetic_unlocks.emplace(attendance_rewards::SKIN);
    show("navy_glove", "equipment");
    stage.state("match_left", [&] {
        lobby.open_page("positions");
        // The empty callback makes the answer do nothing; the question is only to be seen.
        lobby.put_question("이어할 경기가 남아 있습니다. 새 경기를 시작하면 그 경기는 사라집니다.", "새 경기", "취소", [] {});
    });
}
