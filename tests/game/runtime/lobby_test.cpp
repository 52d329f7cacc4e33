// The game as a newcomer walks through it: all he does is tap what he sees.
#include <gtest/gtest.h>

#include <set>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/ball/baseball.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/hud/controls_card.h"
#include "scripts/hud/match_hud.h"
#include "scripts/hud/match_layout.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/play_replay.h"
#include "scripts/match/scripted_player.h"
#include "scripts/network/club_api.h"
#include "scripts/platform/i18n.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/field_practice.h"
#include "scripts/referee/match_checkpoint.h"
#include "scripts/runtime/screen_hands.h"
#include "scripts/runtime/stadium.h"
#include "support/own_standing.h"
#include "support/visitor.h"

using namespace engine;

// Each test starts as a newcomer who has given his name and put the course behind him, so that
// entering a match leads to the match and not to a drill. The steps, presses and looks at the
// screen come from Visitor.
struct Lobby : testing::Test, Visitor {
    Lobby() {
        EXPECT_EQ(page(), "identity") << "who is new says who he is";
        enter_lobby();
        skip_course();  // has its own test
    }
    // ASSERT_TRUE leaves tap() alone, not the test that called it: a button that is missing is
    // reported, and the test goes on.
    void tap(std::string_view text) { ASSERT_TRUE(press(text)) << text; }
    void enter_match() {
        tap("경기 입장");
        // The result is ignored on purpose, since the question whether to give up an older match
        // comes up only if there is one.
        press("새 경기");  // where one was left
        EXPECT_EQ(page(), "matching");
        // The match has the screen to itself once no page is open. The limit of 130 steps keeps a
        // match that does not come from hanging the test.
        for (int i = 0; i < 130 && !page().empty(); ++i) step();
    }
    void leave_match() {
        // The first back freezes the match, and the way to the lobby is a button that is pressed
        // after a further step.
        tree.back_requested.emit();
        EXPECT_TRUE(stadium->demo_match->frozen);
        step();
        tap("로비로");
    }
    // What stands over this name.
    std::string figure(std::string_view name) {
        // The figure is the label whose left edge is less than a pixel from that of the name and
        // whose lower edge meets the upper edge of the name. If either label is not found, the
        // empty result makes the comparison in the test fail.
        const auto labels = tree.root().all<Label>();
        const auto named = std::ranges::find(labels, name, &Label::text);
        if (named == labels.end()) return "";
        const Rect below = (*named)->global_rect();
        const auto over = std::ranges::find_if(labels, [&](const Label* label) {
            const Rect at = label->global_rect();
            return std::abs(at.position.x - below.position.x) < 1 && std::abs(at.end().y - below.position.y) < 1;
        });
        return over == labels.end() ? "" : (*over)->text();
    }
};

TEST(Registration, IsDoneByKeysAlone) {
    // A plain Visitor, because the constructor of Lobby would already have signed him in. The
    // first enter leads from the nickname to the team name, where he types without tapping the
    // field; the second one finishes.
    Visitor he;
    const auto enter = [&he] {
        InputEvent key = InputEvent::key_press(Key::enter);
        he.tree.send(key);
        he.step(2);
    };
    he.write("닉네임", "한결");
    enter();
    Ui::of(he.tree).type("바람골");
    enter();
    EXPECT_EQ(he.page(), "home");
    EXPECT_EQ(he.stadium->demo_profile->team_name, "바람골");
}

// Where it says what it is, too, not only on its button.
TEST_F(Lobby, ACardCanBePressedAllOver) {
    const std::pair<const char*, const char*> cards[] = {{"리그전", "season"}, {"단판 경기", "positions"},
                                                         {"랭킹전", "rank"}};
    for (const auto& [title, leads_to] : cards) {
        tap("게임 시작   ›");
        const auto labels = tree.root().all<Label>();
        const auto named = std::ranges::find_if(labels, [&](const Label* label) {
            return label->text() == title && label->visible_in_tree();
        });
        ASSERT_NE(named, labels.end()) << title;
        const Vec2 place = (*named)->global_rect().centre();
        // The finger goes down and up on the title of the card, found by its text among the
        // visible labels, and the page must turn as it does for the button.
        hold(place, true);
        hold(place, false);
        EXPECT_EQ(page(), leads_to);
        while (page() != "home") tree.back_requested.emit();
        step(40);
    }
}

TEST_F(Lobby, LeadsThroughAMatchAndBack) {
    DemoMatch& match = *stadium->demo_match;
    match.seed = 3;
    EXPECT_EQ(page(), "home");
    EXPECT_FALSE(seen("경기 이어하기"));
    tap("게임 시작   ›");
    tap("단판 경기");
    tap("2루수");
    enter_match();
    ASSERT_TRUE(match.active);
    EXPECT_EQ(MatchScene::POSITIONS[size_t(match.user_position)], "2B");
    EXPECT_EQ(page(), "");
    const std::string id = match.match_id;
    // He is looked at in the match and after it: the umpire must come with the match and be gone
    // again when it is left.
    const Umpire& umpire = *stadium->officials->second;
    step();
    EXPECT_TRUE(umpire.visible);

    leave_match();
    EXPECT_FALSE(match.active);
    step();
    EXPECT_FALSE(umpire.visible);
    EXPECT_EQ(page(), "home");

    // All but the last out has been played.
    auto saved = MatchCheckpoint::read();
    ASSERT_TRUE(saved);
    saved->rules.inning = 3;
    saved->rules.outs = 2;
    saved->rules.score = {1, 5};
    // The line score has to agree with the score: 1 + 0 + 0 = 1 and 5 + 0 = 5. The second side has
    // one inning fewer, as it has not yet batted in the third.
    saved->rules.line_score = {std::vector{1, 0, 0}, std::vector{5, 0}};
    ASSERT_TRUE(saved->save());
    // The checkpoint was changed without the lobby's knowledge, so its page is written anew before
    // the button is used.
    stadium->demo_menu->rebuild();
    step();
    tap("경기 이어하기");
    ASSERT_TRUE(match.active);
    EXPECT_EQ(match.match_id, id);
    // The scripted player is given TouchHands with both HUDs, and he moves before each step of the
    // game. The loop ends with the match or at an age of 600; in the second case the page check
    // below fails and its message tells where the match got stuck.
    ScriptedPlayer player(match, 3, {},
                          std::make_unique<TouchHands>(match, *stadium->match_hud, *stadium->batting_hud));
    while (match.active && match.age < 600) {
        player.step(DT);
        step();
    }
    step();
    EXPECT_EQ(page(), "results") << "inning " << match.rules.inning << "." << match.rules.half << ", "
                                 << match.rules.outs << " out, " << match.rules.score[0] << ":" << match.rules.score[1]
                                 << ", phase " << int(match.phase) << " for " << match.phase_age << " s; he is "
                                 << player.doing;
    EXPECT_EQ(stadium->demo_menu->state.results.outcome, "win");
    // A newcomer starts with 500 coins, so anything above that was earned here.
    EXPECT_GT(stadium->demo_profile->gold, 500) << "a match pays";
    tap("리플레이");
    EXPECT_TRUE(stadium->replay->playing);
    EXPECT_EQ(page(), "");
    // Back ends the replay and leads to the results it was started from, not on to the lobby.
    tree.back_requested.emit();
    step();
    EXPECT_EQ(page(), "results");
    tap("로비로");
    EXPECT_EQ(page(), "home");
    EXPECT_FALSE(seen("경기 이어하기")) << "it is over";

    // The four counts all differ, so a figure standing over the wrong name would be noticed.
    stadium->demo_menu->show_results({.outcome = "win", .hits = 3, .runs = 2, .catches = 7, .putouts = 5});
    step();
    for (const auto& [name, count] : {std::pair("안타", "3"), {"득점", "2"}, {"포구", "7"}, {"수비 아웃", "5"}})
        EXPECT_EQ(figure(name), count) << name;
}

TEST_F(Lobby, ASeasonMatchCountsInTheLeague) {
    DemoMatch& match = *stadium->demo_match;
    tap("게임 시작   ›");
    tap("리그전");
    tap("새 시즌 시작");
    tap("시즌 시작");
    tap("경기 준비");
    enter_match();
    ASSERT_TRUE(match.active);
    EXPECT_EQ(match.opponent_name(), "춘천 베어스");
    // The match is left and taken up again before it is ended, so its place in the season has to
    // survive the checkpoint.
    leave_match();
    tap("게임 시작   ›");
    tap("리그전");
    tap("경기 이어하기");
    ASSERT_TRUE(match.active);

    // Setting the score and calling the end by hand saves playing the match. The results page may
    // take a while to come, hence the wait of up to 300 steps.
    match.rules.score = {1, 5};
    match.ending->finish_match();
    for (int i = 0; i < 300 && page().empty(); ++i) step();
    ASSERT_EQ(page(), "results");
    tap("시즌으로");
    EXPECT_EQ(own_standing(stadium->season).w, 1);
    EXPECT_EQ(stadium->season.opponent(), "대전 스타즈") << "the next round";
    // The club is renamed in the middle of the season. The table must show the new name exactly
    // once: not at all would mean that the old name stayed, twice that a second club was added.
    stadium->demo_profile->set_identity("한결", "새바람", "KR", "");
    tap("순위");
    EXPECT_EQ(std::ranges::count(tree.root().all<Label>(), i18n::name("새바람"), &Label::text), 1) << "his club today";
    tap("리그 홈");

    tap("경기 준비");
    // Three backs lead home from the preparation of the next league match. The single match
    // entered afterwards must not be taken for that one.
    for (int i = 0; i < 3; ++i) tree.back_requested.emit();
    step();
    tap("게임 시작   ›");
    tap("단판 경기");
    enter_match();
    EXPECT_FALSE(stadium->season.owns_match(match.match_id)) << "a match outside the league";
}

TEST_F(Lobby, AMatchThatWasLeftIsGivenUpOnlyWhenAsked) {
    DemoMatch& match = *stadium->demo_match;
    stadium->routes.go(destination::Match{"SS"});
    const std::string left = match.match_id;
    leave_match();
    tap("게임 시작   ›");
    tap("단판 경기");
    tap("경기 입장");
    EXPECT_EQ(page(), "positions");
    step(31);
    const Vec2 place = seen("1루수")->global_rect().centre();
    ASSERT_EQ(Ui::of(tree).control_at(place), seen("취소")) << "it lies over first base";
    // The first click answers the box with no and uncovers first base beneath it. The second click
    // falls on the same spot at once and must not choose that position, so the shortstop stays.
    for (const bool down : {true, false, true, false}) hold(place, down);
    EXPECT_EQ(stadium->demo_menu->state.position, "SS") << "a double click answers once";
    EXPECT_EQ(page(), "positions");
    EXPECT_EQ(MatchCheckpoint::read()->match_id, left);
    tap("경기 입장");
    tap("새 경기");
    for (int i = 0; i < 130 && !page().empty(); ++i) step();
    EXPECT_TRUE(match.active);
    // The checkpoint of the match that was left kept its id through the cancelled attempt, and
    // gives way only to the new match.
    EXPECT_NE(MatchCheckpoint::read()->match_id, left);
}

TEST_F(Lobby, TheChosenDifficultyAndTheCareersIsPlayed) {
    DemoMatch& match = *stadium->demo_match;
    // Enters a match just to read the difficulty it was given, then goes home by the routes
    // without pressing anything.
    const auto played = [&] {
        stadium->routes.go(destination::Match{"SS"});
        const int difficulty = match.difficulty;
        stadium->routes.home();
        return difficulty;
    };
    tap("게임 시작   ›");
    tap("단판 경기");
    EXPECT_EQ(played(), 1);
    stadium->demo_menu->open_page("positions");
    step();
    tap("난이도  보통");
    EXPECT_TRUE(seen("난이도  어려움"));
    EXPECT_EQ(played(), 2);
    stadium->demo_profile->set_difficulty(0);
    EXPECT_EQ(played(), 0);
    // Each win has an id of its own, so that none can be taken for a match already counted. The
    // bound of nine ends the loop even if the tier does not rise, and the check below then fails.
    for (int i = 0; stadium->career.tier() == 0 && i < 9; ++i) {
        stadium->career.finish_match({.outcome = "win", .match_id = std::to_string(i), .hits = 4, .runs = 3});
    }
    // The chosen difficulty is still 0, as the check before the loop shows. The higher tier alone
    // makes it 1.
    EXPECT_EQ(played(), 1) << "the first team plays harder";
}

TEST_F(Lobby, APlaceIsTakenByTheManWhoLastPlayedThere) {
    DemoProfile& profile = *stadium->demo_profile;
    profile.add_diamonds(5000);
    for (const char* item : {"char_veteran_catcher", "char_five_tool"}) ASSERT_TRUE(profile.shop_buy(item).ok);
    profile.select_character("five_tool");
    stadium->demo_menu->open_page("positions");
    step();
    // The turns begin with five_tool chosen. Catcher and pitcher call for other men; in centre
    // field and at short five_tool comes back.
    const std::pair<const char*, const char*> turns[] = {
        {"포수", "veteran_catcher"}, {"투수", "pitcher"}, {"중견수", "five_tool"}, {"유격수", "five_tool"}};
    for (const auto& [place, player] : turns) {
        tap(place);
        EXPECT_EQ(profile.selected_character, player) << place;
    }
    // The turns above had left veteran_catcher as the man behind the plate. Choosing another
    // catcher by hand must replace him there, even after a detour over the pitcher's place.
    profile.select_character("catcher");
    tap("투수");
    tap("포수");
    EXPECT_EQ(profile.selected_character, "catcher") << "the one he chose";
}

TEST_F(Lobby, ADoubleClickPressesOnce) {
    // Once by touch and once with the mouse, as both ways of pressing have to hold off the second
    // click.
    for (const bool mouse : {false, true}) {
        with_mouse = mouse;
        stadium->demo_menu->open_page("season");
        // The page has stood for 31 steps when the pair of clicks begins, so just the second click
        // comes right after a change of page.
        step(31);
        const Vec2 place = seen("새 시즌 시작")->global_rect().centre();
        for (const bool down : {true, false, true, false}) hold(place, down);
        EXPECT_EQ(page(), "league_new");
        EXPECT_FALSE(stadium->season.has_season());
        // Proves that the second click did fall on a live button. If the new page had nothing at
        // this place, the test would pass without showing anything.
        EXPECT_EQ(Ui::of(tree).control_at(place), seen("시즌 시작")) << "it lies in the same place";
    }
    tap("시즌 시작");
    EXPECT_TRUE(stadium->season.has_season()) << "who takes his time presses it";
}

TEST_F(Lobby, ADoubleClickBuysPutsOnAndTakesOffOnce) {
    const auto press_twice = [&](std::string_view text) {
        step(31);
        ASSERT_TRUE(seen(text)) << text;
        const Vec2 place = seen(text)->global_rect().centre();
        for (const bool down : {true, false, true, false}) hold(place, down);
        step();
    };
    DemoProfile& profile = *stadium->demo_profile;
    const char* const gloves = "batting_gloves_black";
    // He gets exactly the price of one pair of gloves.
    profile.add_diamonds(shop_catalog::find(gloves)->price);
    lobby_pages::open_shop(*stadium->demo_menu, "equipment", "all", gloves);
    // The first press opens the box, the second buys in it, the third puts the gloves on. Each
    // time the second click lands on whatever the first one has brought to that place.
    for (const char* const text : {"구매하기", "구매", "장착"}) press_twice(text);
    EXPECT_EQ(stadium->demo_menu->state.shop.selected, gloves) << "what lay under the box was not chosen";
    EXPECT_TRUE(profile.shop_is_equipped(gloves));
    stadium->demo_menu->open_page("equipment");
    // A second click that counted here would meet the page as it is after the gloves came off.
    // They must stay off.
    press_twice("해제");
    EXPECT_FALSE(profile.shop_is_equipped(gloves));
    EXPECT_EQ(page(), "equipment");
}

TEST_F(Lobby, ABoughtGloveAndItsColourComeOff) {
    DemoProfile& profile = *stadium->demo_profile;
    profile.add_diamonds(5000);
    ASSERT_TRUE(profile.shop_buy("glove_navy_04").ok && profile.shop_equip("glove_navy_04").ok);
    // The skin is unlocked directly, without coming by for it. It is worn apart from the glove
    // that was bought: that one comes off first, then the colour is put on and taken off by
    // buttons of its own.
    profile.cosmetic_unlocks.insert(std::string(attendance_rewards::SKIN));
    stadium->demo_menu->open_page("equipment");
    step();
    tap("해제");
    EXPECT_EQ(profile.equipped_glove, "glove_default");
    tap("네이비 글러브 착용");
    EXPECT_EQ(character_appearance::active_skin(), attendance_rewards::SKIN);
    tap("기본 글러브로");
    EXPECT_EQ(character_appearance::active_skin(), "");
}

TEST_F(Lobby, APitcherChecksHisPitchesBeforeTheMatch) {
    tap("게임 시작   ›");
    tap("단판 경기");
    tap("투수");
    tap("경기 입장");
    ASSERT_EQ(page(), "pitch_loadout");
    // The button turns a pitch off and on again. Four are needed, so without the slider the match
    // cannot start, and the sweeper, which he does not own, does not fill the gap.
    tap("슬라이더");
    EXPECT_TRUE(seen("경기 시작") && seen("경기 시작")->disabled()) << "three are too few";
    tap("스위퍼");
    EXPECT_TRUE(seen("경기 시작")->disabled()) << "it was never bought";
    tap("슬라이더");
    tap("경기 시작");
    EXPECT_EQ(page(), "matching");
    // The slider, number 1, was taken out and put back, so it has moved to the end behind 0, 2 and
    // 3.
    EXPECT_EQ(stadium->demo_profile->pitch_loadout, (std::array{0, 2, 3, 1})) << "in the order of the signs";

    tree.back_requested.emit();
    EXPECT_EQ(page(), "positions");
    // 150 steps are more than the 130 that enter_match() allows a match to begin, so one that had
    // not been called off would be running by now.
    for (int i = 0; i < 150; ++i) step();
    EXPECT_FALSE(stadium->demo_match->active) << "he thought better of it";
    tap("구종 설정");
    tap("결정구 · 직구");
    // The choice moves along his own order 0, 2, 3, 1: after the fastball, 0, comes the curve, 2,
    // and not the slider, 1.
    EXPECT_TRUE(seen("결정구 · 커브")) << "the next of his four";
    EXPECT_EQ(stadium->demo_profile->signature_pitch, 2);
    // The text names the mode in force, and the tap changes to the other one.
    tap("피치컴 · 투수 주도");
    EXPECT_EQ(stadium->demo_profile->pitchcom_mode, "catcher");
    tap("저장");
    EXPECT_EQ(page(), "positions");
}

TEST_F(Lobby, BackFromSisterPagesLeadsWhereTheyWereEnteredFrom) {
    tap("게임 시작   ›");
    tap("리그전");
    tap("일정");
    tap("순위");
    // A single back passes over both the schedule and the table. Pages of the same group take each
    // other's place and do not pile up; the same holds for the pages of the player below.
    tree.back_requested.emit();
    EXPECT_EQ(page(), "modes");
    step();
    tap("내 선수");
    tap("장비 장착");
    tap("선수 선택");
    tree.back_requested.emit();
    EXPECT_EQ(page(), "modes");
}

// Presses whatever there is on every page that he comes to.
TEST_F(Lobby, EveryPageHasAButtonThatLeadsToIt) {
    // A second lobby with the links of the first is the one that gets clicked through.
    DemoMenu& lobby = stadium->add(std::make_unique<DemoMenu>(stadium->demo_menu->links));
    // pressed keeps the names of buttons over all the pages, so a name that recurs is fired once.
    // found holds the pages reached so far, and to_see those among them whose buttons are still to
    // be tried.
    std::set<std::string> pressed;
    std::set<std::string, std::less<>> found{"home"};
    std::vector<std::string> to_see{"home"};
    const auto turn_to = [&](const std::string& page) {
        lobby.show_home();
        lobby.open_page(*lobby_page(page));
        step();
    };
    while (!to_see.empty()) {
        const std::string here = to_see.back();
        to_see.pop_back();
        turn_to(here);
        // The buttons are asked for again at each index, because a press and the return to the
        // page may have replaced them. Pointers from an earlier round must not be kept.
        for (size_t i = 0; i < lobby.all<Button>().size(); ++i) {
            Button& button = *lobby.all<Button>()[i];
            const std::string& name = button.accessible_name.empty() ? button.text() : button.accessible_name;
            // insert() both asks and notes: it returns false for a name that was pressed before,
            // here or on another page.
            if (button.disabled() || !pressed.insert(name).second) continue;
            button.fire();
            step();
            if (found.insert(lobby.state.page).second) to_see.push_back(lobby.state.page);
            turn_to(here);
        }
    }
    found.insert({"results", "season_match", "pitch_loadout"});  // after a match, in a season, for a pitcher: see above
    for (const LobbyPage& page : LOBBY_PAGES) {
        EXPECT_TRUE(found.contains(page.id)) << page.id;
        turn_to(std::string(page.id));
        // The page was opened straight from home, so after two backs he has to be there again,
        // whichever page it was.
        for (int i = 0; i < 2; ++i) lobby.handle_back();
        EXPECT_EQ(lobby.state.page, "home") << "back from " << page.id;
    }
}

TEST_F(Lobby, ACardTeachesTheControlsOnce) {
    const ControlsCard& card = *stadium->controls_card;
    tap("게임 시작   ›");
    tap("단판 경기");
    enter_match();
    // The card comes up some time after the match begins, so the test waits for it, but for no
    // more than 1200 steps.
    for (int i = 0; i < 1200 && !card.visible(); ++i) step();
    ASSERT_EQ(card.step(), 0);
    tree.back_requested.emit();
    step();
    EXPECT_FALSE(card.visible()) << "the match is paused";
    stadium->demo_match->toggle_pause();
    for (int i = 0; i < 1200 && !card.visible(); ++i) step();
    // The key goes down and is not let go, so he keeps walking until the card takes its first step
    // as done.
    InputEvent forwards = InputEvent::key_press(Key::w);
    tree.send(forwards);
    for (int i = 0; i < 600 && card.step() == 0; ++i) step();
    EXPECT_EQ(card.step(), 1) << "he walked";
    for (int i = 0; i < 2; ++i) tap("다음");
    // Two presses lead from step 1 to step 4, so one step in between is passed over.
    EXPECT_EQ(card.step(), 4) << "at short he has no bat, and has to catch";
    for (int i = 0; i < 3; ++i) tap("다음");
    // Three more presses end at step 3. It lies before the 4 he has already seen, and it is held
    // back: the card waits without being shown.
    EXPECT_EQ(card.step(), 3);
    EXPECT_FALSE(card.visible());
    // The hidden card has no button to tap, so it is moved on directly to the next step.
    stadium->controls_card->next();
    step();
    tap("완료");
    // -1 stands for a card that is finished. It is still -1 in the next match below, where the
    // course of the card must not begin again.
    EXPECT_EQ(card.step(), -1);
    EXPECT_EQ(stadium->demo_profile->diamonds, 100) << "who has learnt it is paid once";
    leave_match();
    tap("게임 시작   ›");
    tap("단판 경기");
    enter_match();
    EXPECT_EQ(card.step(), -1);
}

// Most benches run fast from the first moment, and at the plate the card would lie on the strike zone.
TEST_F(Lobby, TheLastCardEndsWithABenchThatRunsFast) {
    const ControlsCard& card = *stadium->controls_card;
    DemoMatch& match = *stadium->demo_match;
    tap("게임 시작   ›");
    tap("단판 경기");
    enter_match();
    for (int i = 0; i < 1200 && !card.visible(); ++i) step();
    // The steps before the last are skipped by direct calls, as the card need not be visible for
    // each of them.
    constexpr int LAST = 7;
    while (card.step() < LAST) stadium->controls_card->next();
    const auto plays = [&](UserMode mode) {
        match.take_role(mode);
        for (int i = 0; i < 3; ++i) step();
    };
    plays(UserMode::batting);
    EXPECT_FALSE(card.visible());
    // The fast run is switched on before he takes his place on the bench. The card has to show
    // there all the same, and must not stop the run.
    match.bench->skipping = true;
    plays(UserMode::bench);
    EXPECT_TRUE(match.bench->skipping);
    EXPECT_TRUE(card.visible());
    plays(UserMode::fielding);
    // Nobody pressed the button of the last step: leaving the bench for the field is enough to end
    // it.
    EXPECT_EQ(card.step(), -1);
}

TEST_F(Lobby, ButtonsStandInAMatchWhereTheyWereDragged) {
    const auto dive = [this] {
        // The layout is worked out anew from the preferences at each call, for a screen of 1600 by
        // 900. It therefore shows what has been accepted, not what is being dragged in the editor.
        const MatchLayout layout = MatchLayout::make({1600, 900}, 1, stadium->control_preferences);
        return layout.buttons[size_t(MatchButton::dive)].rect;
    };
    const Rect before = dive();
    const auto drag = [this, &before] {
        tap("설정");
        tap("조작");
        tap("버튼 배치 편집");
        const Vec2 from = before.centre(), to(700, 450);
        // One finger goes down in the middle of the dive button, moves to (700, 450) and is lifted
        // there. The drag event carries the way covered as well as the place.
        for (InputEvent event : {InputEvent::touch(0, from, true), InputEvent::drag(0, to, to - from),
                                 InputEvent::touch(0, to, false)}) {
            tree.send(event);
            step();
        }
        // Seven presses bring the button that was just dragged to one and a half times its size.
        for (int i = 0; i < 7; ++i) tap("+");
    };
    drag();
    tap("취소");
    EXPECT_EQ(dive().centre(), before.centre()) << "thought better of it";
    stadium->demo_menu->show_home();
    step();
    drag();
    tap("저장");
    EXPECT_EQ(page(), "controls");
    EXPECT_LT(glm::distance(dive().centre(), Vec2(700, 450)), 1);
    EXPECT_FLOAT_EQ(dive().size.x, 1.5f * before.size.x);
    // New preferences read what was stored: one entry, for the one button that was moved.
    EXPECT_EQ(ControlPreferences().values.custom_layout.size(), 1u);
}

TEST_F(Lobby, WhatIsTypedOutlivesAResizedWindow) {
    tap("내 선수");
    tap("프로필 수정");
    // What is written goes behind the name that is there. The resize then has the page laid out
    // anew, and the last syllable is typed without another tap, so the field must have kept both
    // its text and the typing: 바람골, then 들판, then 새.
    write("팀 이름", "들판");
    tree.view_resized.emit();
    step();
    Ui::of(tree).type("새");
    tree.back_requested.emit();
    EXPECT_EQ(page(), "identity") << "the first back ends the typing";
    tap("프로필 저장");
    EXPECT_EQ(stadium->demo_profile->team_name, "바람골들판새");
    EXPECT_EQ(page(), "home");
}

// A reward that arrives, a day that begins: the page changes below the finger.
TEST_F(Lobby, APressOutlivesItsPageBeingWrittenAnew) {
    DemoProfile& profile = *stadium->demo_profile;
    tap("커리어");
    tap("능력치 강화");
    // Puts the finger down, lets something happen, gives the page one step to follow and lifts the
    // finger at the same place.
    const auto press = [this](std::string_view text, const std::function<void()>& meanwhile) {
        const Vec2 place = seen(text)->global_rect().centre();
        hold(place, true);
        meanwhile();
        step();
        hold(place, false);
    };
    // The new diamonds change the profile, not this button. Its text and meaning are the same
    // after the page is renewed, so the press counts.
    press("강화 60 코인", [&] { profile.add_diamonds(10); });
    EXPECT_EQ(profile.level("contact"), 1);
    with_mouse = true;
    press("강화 100 코인", [&] { profile.add_diamonds(10); });
    EXPECT_EQ(profile.level("contact"), 2);
    // The upgrade made under the finger lifts the level from 2 to 3 and changes the price on the
    // button. Letting go must not buy the next level at a price he did not press; otherwise the
    // level would be 4.
    press("강화 140 코인", [&] { profile.upgrade("contact"); });
    EXPECT_EQ(profile.level("contact"), 3) << "what now costs more was not pressed";
}

TEST_F(Lobby, CoinsMakeThePlayerStronger) {
    tap("커리어");
    tap("능력치 강화");
    tap("강화 60 코인");
    EXPECT_EQ(stadium->demo_profile->level("contact"), 1);
    // 500 at the start less 60 leaves 440, and the next level already costs 100.
    EXPECT_EQ(stadium->demo_profile->gold, 440);
    EXPECT_TRUE(seen("강화 100 코인"));
}

TEST_F(Lobby, ExchangesOnlyWhatHisDiamondsPay) {
    // One diamond too few, and then exactly the number that an exchange takes.
    for (const int diamonds : {49, 50}) {
        stadium->demo_profile->diamonds = diamonds;
        stadium->demo_menu->open_page("exchange");
        // The number was written straight into the field of the profile, so the page is renewed by
        // hand.
        stadium->demo_menu->rebuild();
        step(2);
        ASSERT_TRUE(seen("교환"));
        EXPECT_EQ(seen("교환")->disabled(), diamonds < 50);
    }
}

TEST_F(Lobby, ComingByPaysOnceADay) {
    tap("출석 보상");
    tap("오늘 보상 받기");
    // 500 at the start and 60 for the day. Pressing the button again once it reports the day as
    // done must add nothing.
    EXPECT_EQ(stadium->demo_profile->gold, 560);
    ASSERT_TRUE(seen("오늘 출석 완료"));
    tap("오늘 출석 완료");
    EXPECT_EQ(stadium->demo_profile->gold, 560);
}

TEST_F(Lobby, ShowsTheNewDayToWhoLeftItOpenOvernight) {
    DemoProfile& profile = *stadium->demo_profile;
    ASSERT_TRUE(profile.record_match("win", "evening", 0, 0).ok && profile.claim_quest("match").ok);
    tap("미션");
    EXPECT_TRUE(seen("보상 받음"));
    // The clock is a function that can be replaced. The old one is copied into the new one, which
    // adds 86400 seconds, one day; were the profile's clock called from within instead, it would
    // call itself without end. No page is opened afterwards: the one that is open has to notice
    // the new day.
    profile.clock = [evening = profile.clock] { return evening() + 86400; };
    step(2);
    EXPECT_FALSE(seen("보상 받음"));
}

TEST_F(Lobby, ThePlayerChoosesHisHomePark) {
    tap("게임 시작   ›");
    tap("리그전");
    tap("구장 선택");
    EXPECT_EQ(page(), "stadiums");
    tap("구장 선택");  // the second park: the first is his
    EXPECT_EQ(stadium->demo_profile->stadium_id, "community");
}

TEST_F(Lobby, WhatIsBoughtIsWornInTheNextMatch) {
    DemoProfile& profile = *stadium->demo_profile;
    profile.add_diamonds(600);
    step();
    tap("상점");
    EXPECT_EQ(page(), "shop");
    tap("블랙 애시");
    tap("구매하기");
    tap("구매하기");  // lies under the box
    Button* const yes = seen("구매");
    ASSERT_TRUE(yes);
    // The same button is fired twice without a step between, while it still exists. Just one
    // purchase may come of it: 600 less 200 is 400.
    yes->fire();
    yes->fire();  // before the page is written anew
    step();
    EXPECT_FALSE(seen("구매")) << "the box is closed";
    EXPECT_EQ(profile.diamonds, 400);
    tap("장착");
    EXPECT_TRUE(seen("장착 중"));

    with_mouse = true;
    tap("›");
    tap("네이비 크로스");
    tap("구매하기");
    // Back takes the box away and leaves the shop open, so the glove can still be bought
    // afterwards. At 350 it leaves 50 of the 400 diamonds.
    tree.back_requested.emit();
    step();
    EXPECT_FALSE(seen("구매")) << "back closes the box alone";
    EXPECT_EQ(page(), "shop");
    tap("구매하기");
    tap("구매");
    tap("장착");
    EXPECT_EQ(profile.diamonds, 50);
    // A second profile reads the disk while the first is still in use. Purchases and equipment
    // must therefore have been saved at once, not when the game is closed.
    DemoProfile after_a_crash;
    ASSERT_TRUE(after_a_crash.load_profile());
    EXPECT_EQ(after_a_crash.diamonds, 50);
    EXPECT_EQ(after_a_crash.equipped_bat, "bat_ash_02");
    EXPECT_EQ(after_a_crash.equipped_glove, "glove_navy_04");

    tap("뒤로");
    profile.add_diamonds(80);
    ASSERT_TRUE(profile.shop_buy("wrist_short").ok && profile.shop_equip("wrist_short").ok);
    step();
    // The wristband is a node of this name under the right forearm. It is looked for in the
    // avatar, in the model of fp_arms() and later in the batter's body, since each of them has to
    // be dressed separately.
    const auto banded = [](const Node* body) { return body->find("Gear0240_wrist_Forearm.R") != nullptr; };
    tap("게임 시작   ›");
    tap("단판 경기");
    enter_match();
    ASSERT_TRUE(stadium->demo_match->active);
    EXPECT_TRUE(banded(stadium->walker->avatar()) && banded(stadium->walker->fp_arms()->model));
    // The glove is recognised by the number of vertices in its first surface, which is compared
    // with that of the bought glove.
    const auto leather = [](const MeshInstance& glove) { return glove.mesh->surfaces.front().positions.size(); };
    const auto* const glove = stadium->walker->fp_arms()->model->find_first<MeshInstance>("Glove_Left");
    ASSERT_TRUE(glove);
    EXPECT_EQ(leather(*glove), equipment_collection::mesh("glove_navy_04")->surfaces.front().positions.size());

    leave_match();
    auto saved = MatchCheckpoint::read();
    ASSERT_TRUE(saved);
    // The saved match is turned to the second half with his own slot next in the order, so that
    // taking it up again puts him at the plate and the bat can be looked at.
    saved->rules.half = 1;
    saved->rules.batting_order[MatchScene::TEAM] = DemoMatch::USER_SLOT;
    ASSERT_TRUE(saved->save());
    stadium->demo_menu->rebuild();
    step();
    tap("경기 이어하기");
    ASSERT_TRUE(stadium->demo_match->human_batting());
    EXPECT_EQ(stadium->batting->body->bat->mesh,
              zentrofal_equipment::bat_mesh(BatterActor::KNOB, BatterActor::TIP, "bat_ash_02"));
    EXPECT_TRUE(banded(stadium->batting->body));
}

TEST_F(Lobby, LeadsANewPlayerThroughTheDrillsToHisFirstMatch) {
    const OnboardingDrills& course = *stadium->drill_course;
    const auto ask_for_a_match = [&] {
        tap("게임 시작   ›");
        tap("단판 경기");
        enter_match();
    };
    // Two later drills are marked as seen and the one for the field is not, so the course has to
    // begin at stage 0, with the field practice.
    stadium->demo_profile->tutorials_seen = {"drill_bat", "drill_catcher"};
    ask_for_a_match();
    ASSERT_TRUE(course.active());
    EXPECT_EQ(course.stage, 0);
    EXPECT_TRUE(stadium->field_practice->active());
    // One back has to end all three at once: the course, the practice it had opened and the way
    // into the match.
    tree.back_requested.emit();
    step();
    EXPECT_FALSE(course.active() || stadium->field_practice->active() || stadium->demo_match->active);
    EXPECT_EQ(page(), "home");

    stadium->demo_profile->tutorials_seen.clear();
    // The set grows with each round, so the course gets one drill further each time, and the
    // escape key is tried in a different drill.
    for (const char* const passed : {"drill_field", "drill_bat", "drill_run"}) {
        stadium->demo_profile->tutorials_seen.emplace(passed);
        ask_for_a_match();
        ASSERT_TRUE(course.active()) << "it asks again";
        step(30);
        InputEvent escape = InputEvent::key_press(Key::escape);
        tree.send(escape);
        step(2);
        EXPECT_FALSE(course.active() || stadium->practice() || stadium->demo_match->active) << passed;
        EXPECT_EQ(page(), "home") << "from the drill after " << passed;
    }
    stadium->demo_profile->tutorials_seen = {"drill_bat", "drill_catcher"};
    ask_for_a_match();
    EXPECT_TRUE(course.active());
    // Putting it off differs from going back: the match he asked for begins, and the course does
    // not come up again on the same day. After back or escape it does.
    tap("나중에");
    EXPECT_FALSE(course.active());
    EXPECT_TRUE(stadium->demo_match->active);
    leave_match();
    ask_for_a_match();
    EXPECT_FALSE(course.active()) << "not twice a day";
    EXPECT_TRUE(stadium->demo_match->active);
}

TEST_F(Lobby, ShowsNamesAsTheyWereTypedInEveryLanguage) {
    DemoMenu& menu = *stadium->demo_menu;
    ASSERT_TRUE(stadium->demo_profile->set_identity("김광명", "안타 제조기", "KR", "60plus").ok);
    ASSERT_TRUE(stadium->season.start("안타 제조기", "SS"));
    ClubApi& clubs = club_office::api(menu);
    const ClubCard card{.id = "1", .name = "김광명", .position = "SS"};
    clubs.token = std::string(48, 'a');
    clubs.busy = true;  // nobody is asked
    // The state of the club is filled in by hand, with the same man and the same team in the club,
    // the table and the draft, so that these pages have both names to show.
    clubs.state = {.me = card};
    clubs.state->club = ClubState::Club{{"안타 제조기", 1}, 1, "1", {card}};
    clubs.state->table = {ClubStanding{"안타 제조기", 1}};
    clubs.draft = {card};
    i18n::setup();
    // The language belongs to the whole program and not to this lobby, so shutdown() follows as
    // soon as the pages have been read.
    i18n::set_language(1);
    std::map<std::string, int> shown;
    for (const LobbyPage& page : LOBBY_PAGES) {
        menu.show_home();
        menu.open_page(page);
        step(2);
        // Goes through the pieces of text as they are drawn, so names inside longer lines are
        // found too.
        for (const Ui::Seen& seen : Ui::of(tree).seen(*window)) {
            for (const Drawing::Piece& piece : seen.drawing->pieces) {
                const std::string text = piece.text ? piece.text->text : "";
                // The part gives a changed name away: a piece with 김광 in it must hold the whole of
                // 김광명. A name that was translated in part or cut short fails here.
                for (const auto& [name, part] : {std::pair("김광명", "김광"), std::pair("안타 제조기", "제조기")}) {
                    if (text.find(part) == text.npos) continue;
                    EXPECT_NE(text.find(name), text.npos) << page.id << ": " << text;
                    ++shown[name];
                }
            }
        }
    }
    i18n::shutdown();
    // Without a lower bound the test would pass even if no page showed the names at all.
    EXPECT_GE(shown["김광명"], 5);
    EXPECT_GE(shown["안타 제조기"], 8);
}

TEST_F(Lobby, APitcherDesignsHisOwnDelivery) {
    tap("훈련장");
    tap("내 투구폼 만들기");
    EXPECT_TRUE(seen("폼 1 ✓"));
    // A reference, so the checks below see each change of the draft as it is made.
    const PitchForm& draft = stadium->demo_menu->state.form.draft;
    tap("폼 2");
    tap("잠수함");
    // The draft holds values that have been through sanitize(), so the preset goes through it as
    // well before the two are compared.
    EXPECT_EQ(draft, PitchFormProfile::sanitize(PitchFormProfile::PRESETS[1].form));
    // Eight rounds over each visible plus button. The page is written anew in step(), after the
    // inner loop, so the pointers of a round stay good while they are fired.
    for (int i = 0; i < 8; ++i) {
        for (Button* const button : tree.root().all<Button>()) {
            if (button->text() == "+" && button->visible_in_tree()) button->fire();
        }
        step();
    }
    EXPECT_EQ(draft.leg_lift, 1.45);
    EXPECT_EQ(draft.arm_angle, 12);

    tap("세부 조절");
    // Looks the slider up at each call, because the one found before a step() may have been
    // replaced.
    const auto slider = [&] {
        const auto all = tree.root().all<Slider>();
        return *std::ranges::find(all, "보폭", &Control::accessible_name);
    };
    // Stands in for the hold() of Visitor within this test and takes a share of the slider's
    // length. The way of the knob begins and ends half a height from the edges: on a slider of 200
    // by 20, a share of 0.36 lies 10 + 180 * 0.36 = 74.8 from the left.
    const auto hold = [&](float share, bool down) {
        const Rect place = slider()->global_rect();
        const float pad = place.size.y / 2;
        InputEvent touch =
            InputEvent::touch(0, {place.position.x + pad + (place.size.x - 2 * pad) * share, place.centre().y}, down);
        tree.send(touch);
    };
    hold(0.36f, true);
    // The draft changes while the finger is still down, and the value stays after it is lifted and
    // the page renewed.
    EXPECT_DOUBLE_EQ(draft.stride, 0.35);
    hold(0.36f, false);
    step();
    EXPECT_DOUBLE_EQ(slider()->value(), 0.35);

    tap("저장하고 적용");
    EXPECT_TRUE(seen("폼 2 ✓") && seen("폼 1"));
    // A newly made profile of forms has the draft as its active form, so it was both stored and
    // put to use.
    EXPECT_EQ(PitchFormProfile().active_form(), draft);
}

TEST_F(Lobby, LeadsToTheTrainingGroundAndBack) {
    tap("훈련장");
    tap("구장 둘러보기");
    tap("펑고:끔");
    EXPECT_TRUE(stadium->fungo->running && stadium->hud->visible_in_tree());
    EXPECT_EQ(page(), "");
    tap("로비로");
    // The way back to the lobby has to stop the fungo and hide its display, not merely open the
    // page over them.
    EXPECT_FALSE(stadium->fungo->running || stadium->hud->visible_in_tree());
    EXPECT_EQ(page(), "home");
}

TEST_F(Lobby, ADuelAtHomeLeadsToItsResultAndToAnotherTry) {
    tap("훈련장");
    tap("홈 승부");
    tap("주자로 도전");
    const DemoMatch& match = *stadium->demo_match;
    ASSERT_TRUE(match.active);
    EXPECT_TRUE(stadium->match_hud->view().duel);
    // The duel has to end by itself within 13 seconds of standing still.
    for (double t = 0; t < 13 && match.active; t += DT) step();  // he never runs
    EXPECT_EQ(page(), "results");
    // An attempt counts even when he does nothing with it.
    EXPECT_EQ(json::whole(json::at(json::at(json::at(stadium->season.data, "records"), "home_escape"), "attempts")), 1);
    tap("다시 연습");
    EXPECT_TRUE(match.active);
    EXPECT_EQ(match.kind, MatchKind::situation);
}

TEST_F(Lobby, LeadsToTheChosenFieldDrillAndBack) {
    tap("훈련장");
    tap("입장  ›");
    tap("중견수");
    tap("중계 송구");
    tap("10구 도전");
    // The cast to a reference throws if the practice that was opened is of another kind, which
    // ends the test here.
    const auto& practice = dynamic_cast<FieldPractice&>(*stadium->practice());
    // The three taps before it chose one thing each: centre field, the relay throw and the limit
    // of ten balls.
    EXPECT_TRUE(practice.choice.position == DrillPosition::CF && practice.relayed() && practice.run.limit == 10);
    tap("다음 공");
    EXPECT_EQ(practice.phase, FieldPractice::Phase::countdown);
    tap("메인으로");
    EXPECT_FALSE(stadium->practice() || stadium->fungo->visible);
    EXPECT_EQ(page(), "home");
}

TEST_F(Lobby, BackGoesThePagesBackAndThenAsksToQuit) {
    tap("설정");
    tap("조작");
    tree.back_requested.emit();
    EXPECT_EQ(page(), "settings");
    tree.back_requested.emit();
    EXPECT_EQ(page(), "home");
    EXPECT_FALSE(stadium->demo_menu->asks());
    // At home there is no page left to go back to, so the question comes up. A further back leaves
    // it standing and answers nothing.
    tree.back_requested.emit();
    ASSERT_TRUE(stadium->demo_menu->asks());
    tree.back_requested.emit();
    EXPECT_TRUE(stadium->demo_menu->asks());
}

TEST_F(Lobby, WhatIsSetHoldsAtOnceAndForTheNextStart) {
    tap("설정");
    tap("소리·진동");
    tap("100%");
    // Each tap takes a quarter off the volume, and at 0 it goes round to 1. It is loaded anew for
    // each check, so the value must have been stored by then.
    EXPECT_EQ(FeelSettings::load().volume, 0.75);
    for (const char* const quieter : {"75%", "50%", "25%"}) tap(quieter);
    EXPECT_EQ(FeelSettings::load().volume, 0);
    tap("0%");
    EXPECT_EQ(FeelSettings::load().volume, 1);
    tap("조작");
    tap("좌타석에서 치기  ·  끔");
    EXPECT_TRUE(seen("좌타석에서 치기  ·  켬"));
    EXPECT_TRUE(stadium->control_preferences.values.bat_left && ControlPreferences().values.bat_left);
    tap("공 강조 표시  ·  끔");
    // Reads the flag and sets it back to false in one go. The flag is shared by the whole program,
    // so if it is true again after the next lobby is built, that lobby has set it from what was
    // stored.
    EXPECT_TRUE(std::exchange(Baseball::highlight, false));
    stadium->add(std::make_unique<DemoMenu>(stadium->demo_menu->links));
    EXPECT_TRUE(std::exchange(Baseball::highlight, false)) << "the next start";
}
