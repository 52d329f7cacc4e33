// What the player sets for himself. Each press is in force at once and saved.
#include <cmath>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/ball/baseball.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/license_notices.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/menu_music.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/stadium_audio.h"

using namespace engine;

namespace lobby_pages {

namespace {

// Looked up by i18n::current_index(), so the order has to match i18n::LOCALES, and a locale added
// there needs a name here. Each stands in its own script, for a reader who knows no other.
constexpr const char* LANGUAGES[] = {"한국어", "English", "日本語", "简体中文", "繁體中文"};

// A browser may have nothing to vibrate with.
bool can_vibrate() { return !device().is_web() || haptics::available(); }

std::string on_off(bool on) { return on ? "켬" : "끔"; }
// Rounded and not cut off: 0.29 * 100 is a little under 29 in a double and would otherwise read
// 28%.
std::string percent(double share) { return format("%d%%", int(std::lround(share * 100))); }

// One line of a list page. The value is text fixed when the page is written, so next has to end in
// a rebuild for the new value to be seen.
struct Setting {
    const char* name;
    std::string value;
    std::function<void()> next;
    bool shown = true;
};

// Ends each change, whether saved or not. A failed save takes nothing back: the toast tells of it,
// and the rebuilt page shows the value now held in memory.
void tell_failure(DemoMenu& menu, Error saved) {
    if (saved != Error::ok) menu.show_toast("설정 저장 실패");
    menu.rebuild();
}

// --- sound and feel

void change_feel(DemoMenu& menu, const std::function<void(FeelSettings&)>& change) {
    // The state changes before it is saved, so callers can read the new value from it straight
    // afterwards.
    change(menu.state.feel);
    tell_failure(menu, menu.state.feel.save());
}

// Goes down by quarters and round again: 1, 0.75, 0.5, 0.25, 0, 1. The max keeps an odd value such
// as 0.1 from falling below zero, and 0.01 in place of 0 lets a tiny remainder count as silent.
void next_volume(FeelSettings& feel) { feel.volume = feel.volume <= 0.01 ? 1 : std::max(0.0, feel.volume - 0.25); }

void switch_music(DemoMenu& menu) {
    change_feel(menu, [](FeelSettings& feel) { feel.music = !feel.music; });
    // The music already playing has to be told as well; the loop reads the value switched just
    // above. The cast to a reference throws on any other type, so this group may hold nothing but
    // MenuMusic.
    for (Node* const music : menu.tree()->group(MenuMusic::GROUP)) {
        dynamic_cast<MenuMusic&>(*music).set_enabled(menu.state.feel.music);
    }
}

void switch_crowd(DemoMenu& menu) {
    change_feel(menu, [](FeelSettings& feel) { feel.crowd = !feel.crowd; });
    // The crowd may be missing; the choice is then only stored.
    if (menu.links.crowd) menu.links.crowd->set_enabled(menu.state.feel.crowd);
}

// --- picture

void next_frame_rate(PerformanceProfile& quality) {
    // Goes round from automatic to 30, to 60 and back to automatic. A fixed rate other than 30
    // also leads to automatic, so no value can get stuck. Automatic is switched off before a rate
    // is selected.
    if (quality.auto_frame_rate) {
        quality.set_auto_frame_rate(false);
        quality.select_frame_rate(30);
    } else if (quality.target_fps == 30) {
        quality.select_frame_rate(60);
    } else {
        quality.set_auto_frame_rate(true);
    }
}

// --- the pages' frame

void rail(PageSheet& page) {
    constexpr PageSheet::Way sections[] = {
        {"그래픽", "graphics"}, {"소리·진동", "audio"}, {"조작", "controls"}, {"계정", "account"},
        {"선수 기록", "records"}, {"공지", "notices"}, {"도움말", "help"}, {"게임 데이터", "resources"}};
    DemoMenu& menu = page.lobby;
    page.line({366, 130, 1, page.h - 250});
    float y = 134;
    for (const auto& [text, to] : sections) {
        // From one page with this rail to the next there is nothing to go back to.
        const bool sisters = menu.state.page != "settings" && (to == "graphics" || to == "audio");
        // For example, graphics to audio swaps the page, settings to graphics opens it, and
        // controls or any section further down is opened from wherever it is pressed.
        page.tab(text, {48, y, 290, 62}, to == menu.state.page,
                 [&menu, to = to, sisters] { sisters ? menu.swap_page(to) : menu.open_page(to); });
        y += 70;
    }
}

// Draws the rail and one line for each setting: its name, and a button that bears the present
// value and moves on to the next.
void list(PageSheet& page, const char* title, std::initializer_list<Setting> settings) {
    rail(page);
    page.label(title, {410, 154, page.w - 480, 70}, 44);
    float y = 260;
    for (const Setting& setting : settings) {
        // Skipped before y moves on, so a hidden setting leaves no gap in the list.
        if (!setting.shown) continue;
        page.label(setting.name, {410, y, page.w - 850, 64}, 27);
        page.button(setting.value, {page.w - 400, y, 334, 64}, setting.next);
        page.line({410, y + 82, page.w - 476, 1});
        y += 104;
    }
    page.muted("자동 저장", {410, page.h - 160, 400, 40}, 21);
}

}  // namespace

// Only shows values. To change them the player goes on to the pages of the rail or presses the
// link below.
void settings(PageSheet& page) {
    const DemoMenu& menu = page.lobby;
    const float width = page.w - 476;
    rail(page);
    page.label("게임 설정", {410, 154, width, 76}, 48);
    page.muted("그래픽 · 소리 · 조작", {410, 236, width, 40});
    page.line({410, 314, width, 1});
    // The level serves as an index, so NAMES must stand in the order of the enum's values.
    page.row("그래픽", PerformanceProfile::NAMES[size_t(menu.links.quality.level)], {410, 358}, width);
    page.row("음량", percent(menu.state.feel.volume), {410, 450}, width);
    if (can_vibrate()) page.row("진동", on_off(menu.state.feel.vibration), {410, 542}, width);
    page.link("그래픽 설정", {410, page.h - 194, 360, 70}, "graphics", "primary");
}

void graphics(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    PerformanceProfile& quality = menu.links.quality;
    // Wraps a change so that the page is written anew after it; otherwise the button would go on
    // showing the old value. The change is copied into the result, because the lambdas passed in
    // are temporaries.
    const auto then_show = [&menu](auto change) {
        return [&menu, change] {
            change();
            menu.rebuild();
        };
    };
    // The language steps on by one and wraps from the last locale to the first; the rebuild then
    // writes the whole page in the new one.
    list(page, "그래픽",
         {{"그래픽 품질", PerformanceProfile::NAMES[size_t(quality.level)],
           then_show([&quality] { quality.next_quality(); })},
          {"프레임 제한", quality.auto_frame_rate ? "자동 60 / 30" : format("%d FPS", quality.target_fps),
           then_show([&quality] { next_frame_rate(quality); })},
          {"배터리 절약", on_off(quality.battery_saver),
           then_show([&quality] { quality.set_battery_saver(!quality.battery_saver); })},
          {"언어", LANGUAGES[i18n::current_index()],
           then_show([] { i18n::set_language((i18n::current_index() + 1) % int(i18n::LOCALES.size())); })}});
}

void audio(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const FeelSettings& feel = menu.state.feel;
    // Volume and vibration change only the stored state here, while music and crowd have functions
    // of their own because sound already running must follow. The last field of the vibration line
    // hides it where nothing can vibrate.
    list(page, "소리·진동",
         {{"전체 음량", percent(feel.volume), [&menu] { change_feel(menu, next_volume); }},
          {"배경 음악", on_off(feel.music), [&menu] { switch_music(menu); }},
          {"관중 소리", on_off(feel.crowd), [&menu] { switch_crowd(menu); }},
          {"진동", on_off(feel.vibration),
           [&menu] { change_feel(menu, [](FeelSettings& now) { now.vibration = !now.vibration; }); },
           can_vibrate()}});
}

void controls(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    ControlPreferences& preferences = menu.links.preferences;
    const PlayPreferences& now = preferences.values;

    // The key is the name under which the preferences take the change, and by is how much one
    // press adds or takes away.
    struct Step {
        const char *name, *key;
        double value, by;
    };
    const Step steps[] = {{"시점 감도", "sensitivity", now.sensitivity, 0.1},
                          {"이동 속도", "move_speed", now.move_speed, 0.08},
                          {"버튼 크기", "button_scale", now.button_scale, 0.05},
                          {"버튼 투명도", "opacity", now.opacity, 0.1}};
    // Two columns: 116 is the two margins of 48 and the gap of 20. The third entry starts the
    // second row, 106 further down.
    const float half = (page.w - 116) / 2;
    for (size_t i = 0; i < std::size(steps); ++i) {
        const Step& step = steps[i];
        // The step is copied, since the array ends with this function. With way -1 a sensitivity
        // of 1.0 asks for 0.9; no limit is applied here, the bare sum goes to the preferences.
        page.stepper(step.name, percent(step.value),
                     {48 + float(i % 2) * (half + 20), 140 + float(i / 2) * 106, half, 92},
                     [&menu, &preferences, step](int way) {
                         tell_failure(menu, preferences.change(step.key, step.value + way * step.by));
                     });
    }

    struct Switch {
        const char *name, *key;
        bool on;
    };
    const Switch switches[] = {{"자동 해상도", "adaptive_quality", now.adaptive_quality},
                               {"땅볼 시야 보조", "ground_view", now.ground_view},
                               {"중계 자막", "caster", now.caster},
                               {"중계 음성", "caster_voice", now.caster_voice},
                               {"공 강조 표시", "ball_highlight", now.ball_highlight},
                               {"상황 자막 아래쪽", "caption_low", now.caption_low},
                               {"좌타석에서 치기", "bat_left", now.bat_left},
                               {"포구 타이밍 링", "catch_ring", now.catch_ring},
                               {"송구 대상 고정", "throw_lock", now.throw_lock},
                               {"포구 슬로모션 · 오프라인", "fielding_focus", now.fielding_focus},
                               {"대기 중 확대", "waiting_zoom", now.waiting_zoom}};
    // Three columns, with 128 for two margins of 48 and two gaps of 16. Eleven switches fill three
    // rows and two places of a fourth, whose top is at 624.
    const float third = (page.w - 128) / 3;
    for (size_t i = 0; i < std::size(switches); ++i) {
        const Switch& one = switches[i];
        const Rect place(48 + float(i % 3) * (third + 16), 372 + float(i / 3) * 84, third, 70);
        page.choice(std::string(one.name) + "  ·  " + on_off(one.on), place, one.on, [&menu, &preferences, one] {
            // The new value is the opposite of the one the page was written with. The two lines
            // after it run for each switch, whichever was pressed, and must come later because the
            // highlight is read from the changed preferences.
            tell_failure(menu, preferences.change(one.key, !one.on));
            menu.links.quality.resize_budget();
            Baseball::highlight = preferences.values.ball_highlight;
        }).set_font_size(20);
    }
    page.button("기본 조작 복원", {48, page.h - 98, 330, 65},
                [&menu, &preferences] { tell_failure(menu, preferences.reset_controls()); });
    page.link("버튼 배치 편집", {page.w / 2 - 170, page.h - 98, 340, 65}, "button_layout", "primary");
    page.link("PC 조작법", {page.w - 378, page.h - 98, 330, 65}, "pc_keys");
}

void licenses(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    // The place in this list is also the number given to license_notices::text_for, so the order
    // must agree with it.
    constexpr const char* sections[] = {"엔진", "엔진 구성요소", "글꼴  리소스"};
    const float third = (page.w - 128) / 3;
    for (int i = 0; i < 3; ++i) {
        page.choice(sections[i], {48 + float(i) * (third + 16), 128, third, 62}, i == menu.state.licence, [&menu, i] {
            // Kept in the menu's state and not in the page, because the rebuild writes the page
            // from nothing and reads it there.
            menu.state.licence = i;
            menu.rebuild();
        });
    }
    TextArea& text = page.paper.make<TextArea>("Text");
    text.set_rect({48, 210, page.w - 96, page.h - 246});
    text.set_editable(false);
    text.set_font(ui_kit::regular());
    text.set_font_size(19);
    text.set_text(license_notices::text_for(menu.state.licence));
    // Set after the text, so that reading starts at the top.
    text.set_caret(0);
}

}  // namespace lobby_pages
