// What a newcomer does on his first day, in his order, by pressing what he sees. Each screen is kept as a picture.
#include <cstdio>

#include "engine/core/text.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "scripts/hud/match_hud.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/runtime/screen_hands.h"
#include "support/checkout.h"
#include "support/visitor.h"
#include "tour/tour.h"

using namespace engine;

namespace {

constexpr double LONGEST = 3600, PART = 60;               // s of the match clock
constexpr int SETTLED = 20;                               // steps of a moment until it is shown
constexpr int PAGE_APPEARS = 30;                          // steps
constexpr int ROLES = 7;

Vec2 pixels_of(const std::string& size) {
    // What the text does not give keeps its default: an empty one means 1600 x 900.
    int width = 1600, height = 900;
    std::sscanf(size.c_str(), "%dx%d", &width, &height);
    return Vec2(float(width), float(height));
}

// The day goes on after a fault: expect() prints and counts it, and run() turns the count into the
// exit code. Many checks come down to which menu page is open, an empty one meaning that he is on
// the field.
class Day {
public:
    // Keys make it a desktop with a mouse, otherwise it is an Android device under a finger. Where
    // no graphics context can be had, _renderer stays null: the day is still played, but without
    // pictures.
    explicit Day(const FirstDay& how)
        : _how(how),
          _context(OffscreenContext::create()),
          _renderer(_context ? Renderer::create() : nullptr),
          _visitor(pixels_of(how.size), how.keys ? Device::Build::desktop : Device::Build::android,
                   _renderer != nullptr),
          _folder(std::filesystem::path(checkout::folder()) / "tests/out/newcomer") {
        _visitor.with_mouse = how.keys;
        std::filesystem::create_directories(_folder);
        for (const auto& old : std::filesystem::directory_iterator(_folder)) {
            // Just those of its own kind, so a run by touch leaves the pictures of a run by keys
            // alone.
            if (old.path().filename().string().starts_with(_kind())) std::filesystem::remove(old);
        }
    }
    int run();

private:
    const char* _kind() const { return _how.keys ? "keys_" : "touch_"; }
    // A button that is missing is a fault, and the message names those that are there. For one
    // that may be missing, use _visitor.press().
    void press(std::string_view text) {
        if (_visitor.press(text)) return;
        std::string all;
        for (const Button* const button : _visitor.tree.root().all<Button>()) {
            if (button->visible_in_tree())
                all += " [" + (button->text().empty() ? button->accessible_name : button->text()) + "]";
        }
        expect(false, std::string(text) + " is not there, but" + all);
    }
    void picture(const std::string& name) {
        if (!_renderer) return;
        // A menu page gets half a second to appear; play gets only two steps, as it would move on.
        _visitor.step(_visitor.page().empty() ? 2 : PAGE_APPEARS);
        // Inner views first, so that the window's picture shows them as they are now.
        for (View* const inner : _visitor.window->all<View>()) {
            if (inner->update != View::Update::never) _renderer->draw(*inner);
        }
        _renderer->draw(*_visitor.window);
        const std::string file = format("%s%02d_%s.png", _kind(), ++_pictures, name.c_str());
        _renderer->read_back(*_visitor.window).save_png(_folder / file);
        std::printf("%s\n", file.c_str());
        std::fflush(stdout);
    }
    // By keys it is the escape key, by touch the device's own back signal.
    void back() {                                         // one press
        InputEvent escape = InputEvent::key_press(Key::escape);
        if (_how.keys) _visitor.tree.send(escape);
        else _visitor.tree.back_requested.emit();
        _visitor.step(2);
    }
    // picture() makes no checks, so this cannot run in a circle. With a renderer it does move the
    // game on by some steps.
    void expect(bool holds, const std::string& what) {
        if (holds) return;
        std::printf("FAULT: %s\n", what.c_str());
        ++_faults;
        picture("fault");
    }
    void enter_match() {
        press("경기 입장");
        _visitor.press("새 경기");                        // where one was left
        picture("before_match");
        if (_visitor.page() == "pitch_loadout") press("경기 시작");
        // At most 200 steps for the menu to go away; only then is it asked whether the drills come
        // first.
        for (int i = 0; i < 200 && !_visitor.page().empty(); ++i) _visitor.step();
        if (_visitor.stadium->drill_course->active()) take_course();
        _visitor.step(40);
        picture("match_begins");
    }
    void take_course();
    void play_match(const std::string& name, bool whole);
    void play_to_the_end(const std::string& name);
    void leave_match() {
        back();
        expect(_visitor.stadium->demo_match->frozen, "one press pauses a match");
        picture("match_paused");
        press("로비로");
        expect(_visitor.page() == "home", "out of a match to the lobby");
    }
    void practise(const std::string& name, const std::vector<std::string_view>& way);
    void leave_practice(const std::string& name);
    void shop();

    FirstDay _how;
    // Order matters: _renderer is made if there is a _context, and _visitor is told whether there
    // is a _renderer. They are destroyed the other way round, so the renderer still has its
    // context when it goes.
    std::unique_ptr<OffscreenContext> _context;
    std::unique_ptr<Renderer> _renderer;
    Visitor _visitor;
    std::filesystem::path _folder;
    int _pictures = 0, _faults = 0;
};

// Before his first match. That the drills can be done is a test of their own.
void Day::take_course() {
    OnboardingDrills& course = *_visitor.stadium->drill_course;
    for (int drill = 1; course.active(); ++drill) {
        _visitor.step(90);
        picture(format("drill_%d", drill));
        if (drill == 1) {
            press("다음 공");
            _visitor.step(200);
            picture("drill_1_ball_comes");
        }
        // Passes the drill without doing it. The two steps let the course notice before its button
        // is looked for.
        course.passed = true;
        _visitor.step(2);
        picture(format("drill_%d_done", drill));
        // The last drill offers the way to the match, the others the next drill.
        press(_visitor.seen("경기로 이동") ? "경기로 이동" : "다음 훈련");
    }
}

void Day::play_match(const std::string& name, bool whole) {
    // match.mode is the index here and in seen, so the names must keep the order of its values.
    static constexpr std::array<const char*, ROLES> IN_ROLE = {"bench",    "batting",  "running", "dugout",
                                                               "fielding", "catching", "pitching"};
    Stadium& stadium = *_visitor.stadium;
    DemoMatch& match = *stadium.demo_match;
    std::unique_ptr<PlayerHands> hands;
    // The scripted player uses the same kind of controls as the rest of the day. The hands are
    // moved into him, so he owns them.
    if (_how.keys) hands = std::make_unique<KeyHands>(match, *stadium.match_hud, *stadium.batting_hud);
    else hands = std::make_unique<TouchHands>(match, *stadium.match_hud, *stadium.batting_hud);
    ScriptedPlayer player(match, 1, ScriptedPlayer::skill_at("beginner"), std::move(hands));
    std::array<int, ROLES> seen{};
    // Counted from the present age, so it limits this call, also when the match has already run
    // for a while.
    const double end = match.age + (whole ? LONGEST : PART);
    while (match.active && match.phase != MatchPhase::finished && match.age < end) {
        // The player acts first, so that the step right after takes in what he did.
        player.step(Visitor::DT);
        _visitor.step();
        const bool shows = match.phase == MatchPhase::live || match.phase == MatchPhase::pitch;
        // The count goes on through the match and equals 20 once, so a role gets one picture at
        // most, also if he comes to it in short stretches.
        if (shows && ++seen[size_t(match.mode)] == SETTLED) picture(name + "_" + IN_ROLE[size_t(match.mode)]);
    }
    expect(!whole || match.phase == MatchPhase::finished, name + " does not end: " + player.doing);
    std::printf("%s: %d hits in %d turns at bat, %.0f min\n", name.c_str(), match.user.hits, match.user.plate_appearances,
                match.age / 60);
}

// way: what he presses from the lobby on.
void Day::practise(const std::string& name, const std::vector<std::string_view>& way) {
    for (const std::string_view text : way) press(text);
    expect(way.size() <= 3 && _visitor.page().empty(), name + " begins after three presses at the most");
    _visitor.step(150);
    picture(name);
}

// A computer's escape key leaves a practice at once.
void Day::leave_practice(const std::string& name) {
    // By touch the same press only pauses, so a button has to lead out; both ways end on the
    // training page.
    back();
    if (!_how.keys) {
        picture(name + "_paused");
        press("훈련장으로 나가기");
    }
    expect(_visitor.page() == "practice", "out of " + name + " to the training page");
    back();
    expect(_visitor.page() == "home", "and to the lobby");
}

void Day::play_to_the_end(const std::string& name) {
    play_match(name, true);
    _visitor.step(60);
    picture(name + "_over");
    for (int i = 0; i < 400 && _visitor.page().empty(); ++i) _visitor.step();
    picture(name + "_result");
}

int Day::run() {
    picture("first_start");
    _visitor.enter_lobby();
    picture("lobby");

    press("게임 시작   ›");
    picture("kinds");
    press("단판 경기");
    picture("positions");
    // The button's text names the present level and a press moves it on, so the second press looks
    // for a different text.
    press("난이도  보통");
    press("난이도  어려움");                               // and after it comes the easy one
    enter_match();
    play_to_the_end("first");
    press("로비로");
    picture("lobby_after");

    press("게임 시작   ›");
    press("단판 경기");
    press("투수");
    enter_match();
    // Only a minute is played, so the match stays unfinished and the lobby has one to go on with.
    play_match("pitcher", false);
    leave_match();
    picture("lobby_to_go_on");

    press("게임 시작   ›");
    press("단판 경기");
    press("포수");
    enter_match();
    // Five seconds in which nobody plays, before the scripted player takes over.
    _visitor.step(300);
    picture("catcher_waited_for");
    play_match("catcher", false);
    leave_match();

    press("게임 시작   ›");
    press("리그전");
    picture("league");
    press("새 시즌 시작");
    picture("new_season");
    press("시즌 시작");
    picture("season");
    press("경기 준비");
    press("중견수");
    picture("season_match");
    enter_match();
    play_to_the_end("season");
    press("시즌으로");
    picture("season_goes_on");
    back();
    back();
    expect(_visitor.page() == "home", "over the result to the lobby");

    press("훈련장");
    picture("training");
    back();
    const std::pair<const char*, const char*> practices[] = {{"batting", "타격"}, {"pitching", "투구"}, {"catching", "포수"},
                                                             {"umpire", "심판 연습"}};
    for (const auto& [name, row] : practices) {
        practise(name, {"훈련장", row});
        leave_practice(name);
    }
    // These three have ways out of their own, so leave_practice() does not serve; the duel is left
    // like a match.
    practise("drill", {"훈련장", "수비", "자유 연습"});
    back();
    picture("drill_paused");
    press("메인으로");
    practise("roam", {"훈련장", "구장 둘러보기"});
    press("로비로");
    practise("duel", {"훈련장", "홈 승부", "주자로 도전"});
    leave_match();
    shop();
    std::printf("%d pictures, %d faults\n", _pictures, _faults);
    return _faults == 0 ? 0 : 1;
}

// Something bought, and seen on the field. What a first day brings is not enough for it.
void Day::shop() {
    press("출석 보상");
    picture("attendance");
    press("오늘 보상 받기");
    back();
    _visitor.stadium->demo_profile->add_diamonds(600);
    press("상점");
    picture("shop");
    press("›");
    press("네이비 크로스");
    picture("shop_item");
    press("구매하기");
    picture("shop_asks");
    press("구매");
    picture("shop_bought");
    press("장착");
    back();
    expect(_visitor.page() == "home", "from the shop to the lobby");
    picture("lobby_with_glove");
    practise("drill_with_glove", {"훈련장", "수비", "자유 연습"});
}

}  // namespace

int first_day(const FirstDay& how) { return Day(how).run(); }
