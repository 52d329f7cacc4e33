/*
 * Builds the labels, buttons and panels of the practice screen, lays them out to fit the window
 * and keeps them in step with the session. The constructor makes the widgets that place_all and
 * refresh rely on, and entering the tree connects the session's signals, which fill the popup.
 * Each frame frame_step moves the clocks of popup and advice on, while refresh reads the current
 * state instead of keeping a copy. Presses go the other way, as calls to the practice and the
 * quality profile or as signals to the owner. The places panel and the report both let go of held
 * input and pause the walker while they are open.
 */
#include "scripts/fielding/hud.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/containers.h"
#include "engine/ui/ui.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

static constexpr Color GOLD = ui_kit::STRIKE, PALE = ui_kit::rgb(0xfff3bd), ORANGE = ui_kit::rgb(0xff9a45),
                       RED = ui_kit::OUT;
static constexpr Vec2 SMALL{110, 54}, PRACTICE{180, 60};
static constexpr float EDGE = 16, GAP = 10;
static constexpr float STATUS_FONT = 22, HELP_FONT = 19;
static constexpr float LEAST_TEXT = 15,
                       MOST_GROWTH = 1.4f;  // window pixels that the help's letters keep in a small window
static constexpr double LONG_PRESS = 0.65, ADVICE_STANDS = 0.4;  // s

Hud::Hud(Player& walker, Fungo& fungo, FielderAi& assist, const ControlPreferences& preferences,
         PerformanceProfile& quality)
    : PlayScreen("Hud"), _walker(walker), _fungo(fungo), _assist(assist), _preferences(preferences), _quality(quality) {
    escape_only_frees = true;
    _make_pads();
    status = &add_label("Status", STATUS_FONT, Align::begin, "데모 버전");
    help = &add_label("Help", HELP_FONT, Align::begin);
    using enum GameKey;
    // The six pairs of braces take the keys in the order listed; catch_ball stands twice because
    // the same key catches and throws.
    help->set_text(has_keyboard() ? game_keys::fill("{} 이동  마우스 시선(클릭)  {} 다이빙\n"
                                                    "{} 포구  {} 낮게  {} 점프  송구: 1루 보고 {} 눌렀다 떼기",
                                                    {walk, dive, catch_ball, by_hand, act, catch_ball})
                                  : "공을 보고 포구  오른쪽 드래그 = 시선\n"
                                    "다이빙: 방향키 두 번 탭  송구: 1루 조준, 눌렀다 떼기");
    score = &add_label("Score", 24, Align::middle);
    popup = &add_label("Popup", 46, Align::middle);
    popup_detail = &add_label("PopupDetail", 26, Align::middle);
    popup->set_font(ui_kit::black());
    // The two lines stay visible and are shown by opacity alone, which frame_step sets.
    // _popup_time starts beyond _popup_length, so nothing appears before the first message.
    for (Label* line : {popup, popup_detail}) line->set_opacity(0);
    dive_tip = &add_label("DiveTip", 30, Align::end);
    dive_tip->set_text_color(GOLD);
    _make_catches();
    _make_row();
    _make_places();
}

void Hud::on_enter_tree() {
    PlayScreen::on_enter_tree();
    _fungo.ball->find_first<BallLocator>()->set_visible(false);  // this screen marks the ball itself
    _fungo.batted.connect(*this, [this](const char* type) { _show_popup(type, PALE, 0.9); });
    _fungo.judged.connect(
        *this, [this](const std::string& outcome, const std::string& message) { _on_judged(outcome, message); });
    _fungo.relayed.connect(
        *this, [this](const std::string& result, const std::string& message) { _on_relayed(result, message); });
}

void Hud::_make_catches() {
    // The order fixes the indices: refresh turns button 0 into the throw button, and place_all
    // gives it the largest room.
    const std::pair<const char*, CatchKind> catches[] = {
        {"포구", CatchKind::plain}, {"낮은 포구", CatchKind::low}, {"점프 포구", CatchKind::jump}};
    for (size_t i = 0; i < catch_buttons.size(); ++i) {
        const auto [text, kind] = catches[i];
        PlayButton& button = *(catch_buttons[i] = &add_button(text, "pill"));
        // The kind is copied into the callback, because the table and its bindings end with this
        // function.
        button.down = [this, kind] { return _catch_down(kind); };
        button.drag = [this](const Touch& touch) { _look(touch.by); };
        button.up = [this](const Touch&) { _catch_up(); };
    }
    const auto& [plain, low, jump] = catch_buttons;
    // Keys and the left click are tied to the same buttons that fingers press.
    key_rules = {{GameKey::catch_ball, {plain}}, {GameKey::by_hand, {low}}, {GameKey::act, {jump}}};
    left_click = {plain};
}

void Hud::_make_row() {
    Row& row = make<Row>("Row");
    _row = &row;
    row.set_gap(GAP);
    row.set_align(Align::end);
    // Stays empty until add_practice fills it.
    Row& practices = make<Row>("Practices");
    _practices = &practices;
    practices.set_gap(GAP);
    const auto button = [&](const char* text) {
        PlayButton& made = add_choice(row, text, 21);
        made.set_min_size(SMALL);
        return &made;
    };
    places_button = button("위치");
    quality_button = button("화질");
    screen_button = button("화면");
    fungo_button = button("펑고:끔");
    assist_button = button("이동보조:끔");
    exit_button = button("로비로");
    places_button->pressed.connect(*this, [this] { _show_places(true); });
    // The press is timed here and judged in frame_step, which opens the report after LONG_PRESS.
    // Letting go sets -1, so a shorter press leaves the report closed.
    quality_button->button_down.connect(*this, [this] { _quality_since = clocks::seconds(); });
    quality_button->button_up.connect(*this, [this] { _quality_since = -1; });
    quality_button->pressed.connect(*this, [this] { _quality.next_quality(); });
    screen_button->pressed.connect(*this, [this] { show_texts(!ui_visible); });
    fungo_button->pressed.connect(*this, [this] { _fungo.toggle(); });
    exit_button->pressed.connect(*this, [this] { exit_wanted.emit(); });
    // Sends the state wished for and changes nothing itself; refresh shows the new text once the
    // assist has really switched.
    assist_button->pressed.connect(*this, [this] { assist_wanted.emit(!_assist.move_assist); });
}

// The caller connects the returned button. place_all reserves a width of 560, which is three
// buttons of 180 and two gaps of 10.
PlayButton& Hud::add_practice(const char* text) {
    PlayButton& made = add_choice(*_practices, text, 21);
    made.set_min_size(PRACTICE);
    return made;
}

static Button& plain_button(Control& parent, const char* text) {
    Button& button = parent.make<Button>(text, text);
    button.set_min_size(SMALL);
    ui_kit::skin(button);
    button.set_font_size(21);
    return button;
}

void Hud::_make_places() {
    // The position in this list is the number that place_wanted sends, so a new order would lead
    // to other places.
    constexpr std::array<const char*, 5> PLACES{"유격수", "타석 뒤", "외야", "관중석 조망", "선수 전신 보기"};
    places = &make<Control>("Places");  // keeps fingers from all that lies below
    Panel& panel = places->make<Panel>("Locations", ui_kit::panel());
    panel.anchor({0.5f, 0.5f, 0.5f, 0.5f}, {-190, -255, 190, 255});
    Column& column = panel.make<Column>("Column");
    column.fill_parent(22);
    column.set_gap(12);
    Label& title = column.make<Label>("Title", "구장 위치 이동");
    title.set_font_size(28);
    title.set_align(Align::middle);
    title.set_min_size({0, 52});
    for (int place = 0; place < int(PLACES.size()); ++place) {
        // The number is captured by value, since the loop variable is gone by the time a button is
        // pressed.
        plain_button(column, PLACES[size_t(place)]).pressed.connect(*this, [this, place] {
            place_wanted.emit(place);
            _show_places(false);
        });
    }
    plain_button(column, "돌아가기").pressed.connect(*this, [this] { _show_places(false); });
    places->set_visible(false);
}

// The touch pads and the places panel fill the whole view, while texts and buttons keep EDGE away
// from the borders of size(). The order matters in two spots: the practices need the help's
// finished rectangle, and the dive tip needs what the catch buttons leave free.
void Hud::place_all() {
    const Rect whole = whole_view();
    const Vec2 low(EDGE), high = size() - EDGE;
    const float middle = size().x / 2, width = size().x, left = whole.size.x * 0.43f, top = whole.size.y * 0.3f;
    // The view is split at 43% of its width: of 1000 units the stick gets 430 and the view pad
    // 570. The stick's part begins 30% down.
    view_pad->set_rect({whole.position.x + left, whole.position.y, whole.size.x - left, whole.size.y});
    _stick->set_rect({whole.position.x, whole.position.y + top, left, whole.size.y - top});
    _stick->rest = {150, size().y - 155};
    places->set_rect(whole);

    // At a pixel() of 1.5 the letters need 22.5 units, which is 1.18 times HELP_FONT. At 1 the
    // ratio of 0.79 is lifted to 1, and at 2 the ratio of 1.58 is held at 1.4.
    const float grown = clamp(LEAST_TEXT * pixel() / HELP_FONT, 1.0f, MOST_GROWTH);
    status->set_font_size(STATUS_FONT * grown);
    help->set_font_size(HELP_FONT * grown);
    status->set_rect({low, Vec2(300, 32) * grown});
    help->set_rect({low + Vec2(0, 36) * grown, Vec2(600, 54) * grown});
    _row->set_rect({EDGE, EDGE, width - 2 * EDGE, SMALL.y});
    // Under the help, which may reach the middle, and under the arrow to a ball above the view.
    const float row = help->rect().end().y + GAP;
    // Unscaled, the help ends at 16 + 36 + 54 = 106 and the practices start at 116; at the
    // greatest growth they start at 152.
    _practices->set_rect({EDGE, row, 3 * PRACTICE.x + 2 * GAP, PRACTICE.y});
    score->set_rect({middle - width / 4, row + PRACTICE.y + GAP, width / 2, 34});
    popup->set_rect({0, size().y / 2 - 190, width, 60});
    popup_detail->set_rect({0, size().y / 2 - 130, width, 38});

    float bottom = high.y;
    // Stacks from the bottom up, jump first and plain on top. The index is unsigned, so it is
    // tested before it is lowered; a test for >= 0 would never end the loop.
    for (size_t i = catch_buttons.size(); i-- > 0;) {
        const Vec2 room(206, i == 0 ? 128 : 92);
        catch_buttons[i]->put({high.x - room.x, bottom - room.y, room.x, room.y}, i == 0 ? 30 : 25);
        bottom -= room.y + GAP;
    }
    dive_tip->set_rect({high.x - 620, bottom - 44, 620, 40});
}

// --- what the session tells

void Hud::_show_popup(const std::string& text, const Color& color, double length) {
    // "A · B" becomes headline A and detail B. Without the separator find gives npos, and
    // substr(0, npos) keeps the whole text.
    const size_t cut = text.find(" · ");
    popup->set_text(text.substr(0, cut));
    popup->set_text_color(color);
    popup_detail->set_text(cut == std::string::npos ? "" : text.substr(cut + std::string_view(" · ").size()));
    // Restarting the clock lets a new message replace one that is still showing.
    _popup_time = 0;
    _popup_length = length;
}

void Hud::_on_judged(const std::string& outcome, const std::string& message) {
    if (outcome == "caught") haptics::pulse(35, 0.7);
    if (outcome == "bobble") haptics::pulse(80, 1.0);
    _show_popup(message, outcome == "caught" ? GOLD : outcome == "bobble" ? ORANGE : RED, 1.5);
}

void Hud::_on_relayed(const std::string& result, const std::string& message) {
    if (result == "out") haptics::pulse(60, 0.9);
    // An empty message leaves the present popup alone. _end_play sends one when a ball caught in
    // the air is held too long.
    if (!message.empty()) _show_popup(message, result == "out" ? GOLD : result == "back" ? ui_kit::WHITE : RED, 1.6);
}

std::string Hud::_score() const {
    const Fungo::Stats& stats = _fungo.stats;
    if (stats.total == 0) return _fungo.running ? "펑고 연습  코치가 곧 타구를 보냅니다" : "";
    return format("포구 %d / %d    1루 아웃 %d    연속 %d    최고 %d", stats.caught, stats.total,
                  _fungo.stats_throw.outs, stats.streak, stats.best);
}

// A charge under way keeps the throwing display up even if can_throw turns false.
bool Hud::_throwing() const { return (_fungo.can_throw() || _fungo.charging) && !_fungo.auto_throw; }

// --- what lies over the field

void Hud::_show_places(bool shown) {
    // Comes before the panel covers the controls, so that no stick or button stays held underneath
    // it.
    release_all();
    places->set_visible(shown);
    _walker.set_paused(shown);
}

// Only the two labels are switched here; the stick, the dive tip and the painted marks look at
// ui_visible themselves.
void Hud::show_texts(bool shown) {
    ui_visible = shown;
    for (Label* line : {status, help}) line->set_visible(ui_visible);
}

void Hud::_show_report() {
    release_all();
    capture(false);
    _walker.set_paused(true);
    tree()->paused = true;
    // Built at the first call and reused afterwards; only the text is renewed on later calls.
    if (!report) {
        Panel& dialog = make<Panel>("Performance", ui_kit::panel(ui_kit::NAVY));
        // The tree is paused while the report is open, so the dialog has to run regardless or its
        // buttons would be dead.
        dialog.run_mode = RunMode::always;
        dialog.anchor({0.5f, 0.5f, 0.5f, 0.5f}, {-280, -175, 280, 175});
        Label& title = dialog.make<Label>("Title", "성능 기록");
        title.set_rect({24, 14, 512, 40});
        title.set_font(ui_kit::black());
        Label& text = dialog.make<Label>("Text");
        text.set_rect({24, 60, 512, 210});
        text.set_font_size(18);
        text.set_align(Align::begin, Align::begin);
        text.set_fit(Label::Fit::wrap);
        Button& copy = plain_button(dialog, "기록 복사");
        copy.set_rect({24, 280, 250, 54});
        copy.pressed.connect(*this, [this] {
            // The clipboard function may be unset on a device, and calling an empty std::function
            // throws.
            if (device().set_clipboard) device().set_clipboard(_quality.readable_report());
        });
        Button& close = plain_button(dialog, "닫기");
        close.set_rect({286, 280, 250, 54});
        close.pressed.connect(*this, [this] { _close_report(); });
        report = &dialog;
    }
    dynamic_cast<Label&>(*report->find_child("Text")).set_text(_quality.readable_report());
    report->set_visible(true);
    Ui::of(*tree()).open_modal(*report, [this] { _close_report(); });
}

// Undoes what _show_report set up. The report must exist by now, which handle_back checks before
// calling.
void Hud::_close_report() {
    Ui::of(*tree()).close_modal(*report);
    report->set_visible(false);
    tree()->paused = false;
    _walker.set_paused(false);
}

bool Hud::handle_back() {
    // Both states are read before anything closes, as the return value needs them. One call closes
    // one layer, the report first.
    const bool reports = report && report->visible(), over = places->visible();
    if (reports) _close_report();
    else if (over) _show_places(false);
    return reports || over;
}

// --- each frame

void Hud::frame_step(double dt) {
    if (_quality_since >= 0 && clocks::seconds() - _quality_since >= LONG_PRESS) _show_report();
    _popup_time += dt;
    _advised += dt;
    // Fades in within 0.08 s, stands in full until 70% of its length and then fades out. A popup
    // of 1.5 s starts to fade at 1.05 s.
    const double shown =
        (1 - smoothstep(0.7 * _popup_length, _popup_length, _popup_time)) * smoothstep(0, 0.08, _popup_time);
    for (Label* line : {popup, popup_detail}) line->set_opacity(float(shown));
    PlayScreen::frame_step(dt);
}

void Hud::refresh() {
    _stick->set_opacity(ui_visible && !places->visible() ? 1 : 0);  // unseen it still works
    score->set_text(_score());
    quality_button->set_text(_quality.quality_text());
    fungo_button->set_text(_fungo.running ? "펑고:켬" : "펑고:끔");
    assist_button->set_text(_assist.move_assist ? "이동보조:켬" : "이동보조:끔");

    const bool throwing = _throwing();
    PlayButton& main = *catch_buttons[0];
    main.show({.shown = true, .text = throwing ? "송구" : "", .tint = throwing ? Color(1.25f, 1.12f, 0.62f) : Color()});
    // The button swells and shrinks by 5%, about once in 0.52 s, since 0.012 rad per millisecond
    // makes a full turn in 524 ms.
    main.set_scale(throwing ? float(1 + 0.05 * std::sin(0.012 * double(clocks::milliseconds()))) : 1.0f);
    _advise();
}

// What he is told stands until he has read it, though another dive may suit better meanwhile.
void Hud::_advise() {
    const bool open = _fungo.ball_live() && !_walker.is_diving();
    std::string advice;
    if (open && _fungo.dive_soon != CatchKind::none) {
        const std::string key = game_keys::name(GameKey::dive);
        advice = has_keyboard() ? format("다이빙! %s + %s", dive_keys().c_str(), key.c_str())
                                : format("다이빙! %s 두 번 탭", dive_direction_label());
    }
    // While a dive is open, a new text waits until the old one has stood for ADVICE_STANDS: a
    // change of side after 0.2 s shows 0.2 s later. Once the ball is dead or he dives, the text is
    // cleared at once.
    if (advice != dive_tip->text() && (!open || _advised > ADVICE_STANDS)) {
        dive_tip->set_text(advice);
        _advised = 0;
    }
    dive_tip->set_visible(ui_visible);
}
