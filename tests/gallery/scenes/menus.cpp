// The game's own look: buttons of play and of the menus in every state, icons, the catcher's signs, five languages, a
// dialog.
#include "gallery/gallery.h"
#include "gallery/ui_scenes.h"
#include "scripts/platform/game_glyph.h"
#include "scripts/platform/game_ui.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/sign_glyph.h"
#include "scripts/platform/ui_kit.h"
#include "support/temporary_folder.h"

namespace {

using namespace engine;

// The ground is made first, so what the caller adds to the page lies over it. The page belongs to
// the node it is made under.
Control& page(Node& under, const Color& from, const Color& to) {
    auto& root = under.make<Control>("Page");
    root.fill_parent();
    root.set_theme(ui_kit::theme());
    root.make<Gradient>("Ground", from, to, false).fill_parent();
    return root;
}

// Captions name kinds and states as the code spells them, so they are kept out of translation.
Label& caption(Control& on, const std::string& text, const Rect& place, float size = 16) {
    auto& label = on.make<Label>("Caption", text);
    label.set_translate(false);
    label.set_font_size(size);
    label.set_font(ui_kit::regular());
    label.set_rect(place);
    return label;
}

}  // namespace

// A grid of six kinds by four states, each button once round and once broad. The states are set by
// hand here, as no pointer moves over this page.
SCENE(play_buttons) {
    stage.view.size = {1600, 900};
    Control& root = page(stage.view, Color::hex("#8fb7cf"), Color::hex("#4d7a3a"));
    const char* kinds[] = {"action", "round", "hero", "primary", "ghost", "pill"};
    const char* texts[] = {"전력질주", "슬라이딩", "투구", "다음 이닝", "일시정지", "구종 변경"};
    const char* states[] = {"normal", "hover", "pressed", "disabled"};
    for (int s = 0; s < 4; ++s) {
        caption(root, states[s], {230 + float(s) * 340, 20, 300, 30}, 20).set_align(Align::middle);
    }
    for (int k = 0; k < 6; ++k) {
        // The sixth row begins at 750, and its round buttons end at 858, within the 900 of the
        // page.
        const float y = 70 + float(k) * 136;
        caption(root, kinds[k], {30, y + 30, 160, 40}, 22);
        for (int s = 0; s < 4; ++s) {
            // Once round, once broad.
            for (const bool broad : {false, true}) {
                auto& button = root.make<Button>("Button", broad ? texts[k] : "홈");
                const float x = 230 + float(s) * 340 + (broad ? 120.0f : 0.0f);
                // The broad one is 64 high and starts 22 lower, so both have their middle 54 below
                // the top of the row.
                button.set_rect(broad ? Rect(x, y + 22, 190, 64) : Rect(x, y, 108, 108));
                // 54 is half the side of 108, which makes the button a circle.
                ui_kit::skin(button, kinds[k], broad ? 0 : 54);
                // Hover is borrowed: its box and text colour are put in the place of the normal
                // ones. This has to follow skin, which gives the button the looks that are copied.
                if (s == 1) {
                    button.set_box(ControlState::normal, button.box(ControlState::hover));
                    button.set_text_color(ControlState::normal, button.text_color(ControlState::hover));
                }
                button.show_pressed(s == 2);
                button.set_disabled(s == 3);
            }
        }
    }
    stage.save();
}

// Here hover is real: the page hangs under the root of the tree, where input arrives, and is moved
// under the view whenever a picture is drawn.
SCENE(menu_buttons) {
    stage.view.size = {1600, 900};
    // The tree gets the same size as the view, so a point on the page is the same point for the
    // pointer.
    stage.tree.view_size = {1600, 900};
    Control& root = page(stage.tree.root(), game_ui::BACK, Color::hex("#1c2a36"));
    const char* kinds[] = {"row", "ghost", "tab", "primary", "hero"};
    const char* texts[] = {"시즌 경기", "돌아가기", "선수", "구매", "경기 시작"};
    const char* states[] = {"normal", "hover", "pressed", "disabled", "selected", "selected hover"};
    const char* icons[] = {"field", "back", "player", "diamond", "bat"};
    // Two states of five kinds in two heights: 20 buttons that need the pointer in turn.
    std::vector<Button*> hovered;
    for (int s = 0; s < 6; ++s) {
        caption(root, states[s], {150 + float(s) * 240, 20, 216, 30}, 18).set_align(Align::middle);
    }
    for (int k = 0; k < 5; ++k) {
        const float y = 70 + float(k) * 150;
        caption(root, kinds[k], {30, y + 16, 110, 40}, 22);
        for (int s = 0; s < 6; ++s) {
            for (const bool low : {false, true}) {
                auto& button = root.make<Button>("Button", texts[k]);
                // The tall button takes 70, the low one begins at 80 and ends at 124, which leaves
                // 26 before the next row.
                button.set_rect({150 + float(s) * 240, y + (low ? 80.0f : 0.0f), 216, low ? 44.0f : 70.0f});
                // The last two states are the selected ones, without and with the pointer.
                game_ui::skin(button, kinds[k], s >= 4);
                button.show_pressed(s == 2);
                button.set_disabled(s == 3);
                if (!low) {
                    auto& icon = button.make<GameGlyph>(
                        "Icon", icons[k], std::string_view(kinds[k]) == "hero" ? game_ui::BACK : game_ui::TEXT);
                    // 23 above and 23 below the 24 of the icon make up the button's 70.
                    icon.set_rect({16, 23, 24, 24});
                }
                if (s == 1 || s == 5) hovered.push_back(&button);
            }
        }
    }
    // Only one button has the pointer at a time: each keeps the frame that was drawn while it had it.
    for (Button* button : hovered) {
        // The rect is asked for while the page is under the root, as the motion is sent in those
        // coordinates.
        InputEvent motion = InputEvent::motion(button->global_rect().centre(), {1, 0});
        stage.tree.send(motion);
        stage.tree.frame(0.016);
        // Under the view for one drawing with the pointer on this button, then back to the root
        // for the next motion.
        root.move_to(stage.view);
        stage.save();
        root.move_to(stage.tree.root());
        // Stopped only after it was drawn: from here on its frame no longer follows the pointer to
        // the next button. The child of this name has to exist, which holds for buttons skinned by
        // game_ui.
        button->find_child("GameFrame")->set_frame_steps(false);
    }
    root.move_to(stage.view);
    stage.save();
}

// Each symbol is drawn large in a grid and three times small in a line along the top, where thin
// strokes are the first to be lost. The signs and diamonds below are painted straight onto a
// canvas.
SCENE(icons) {
    stage.view.size = {1600, 900};
    Control& root = page(stage.view, game_ui::BACK, game_ui::SURFACE);
    const char* symbols[] = {"player", "friends", "club", "shop", "diamond", "coin",
                             "trophy", "field",   "back", "bat",  "glove"};
    float small = 30;
    int at = 0;
    for (const char* symbol : symbols) {
        // Six to a row: the seventh symbol, at 6, starts the second row at y 340.
        const Vec2 corner(30 + float(at % 6) * 262, 70 + float(at / 6) * 270);
        ++at;
        root.make<GameGlyph>("Large", symbol).set_rect({corner, {260, 260}});
        root.make<GameGlyph>("Small", symbol).set_rect({small, 24, 16, 16});
        root.make<GameGlyph>("Middle", symbol).set_rect({small + 30, 16, 32, 32});
        // The rect is wider than high, to show what a symbol makes of a place that is not square.
        auto& faint = root.make<GameGlyph>("Wide", symbol, game_ui::RED);
        faint.set_rect({small + 80, 20, 40, 24});
        // The eleventh group begins at 1430 and ends at 1550, still within the page.
        small += 140;
    }
    root.make<gallery::Drawn>("Signs", [](Canvas& canvas) {
        // One to four fingers, each at 180, 56 and 24, so that the smallest can be compared with
        // the large.
        for (int fingers = 1; fingers <= 4; ++fingers) {
            sign_glyph::paint(canvas, {90 + float(fingers - 1) * 190, 760}, 180, fingers);
            sign_glyph::paint(canvas, {840 + float(fingers - 1) * 70, 730}, 56, fingers);
            sign_glyph::paint(canvas, {840 + float(fingers - 1) * 70, 800}, 24, fingers);
        }
        for (int i = 0; i < 4; ++i) {
            // Sizes 12, 20, 28 and 36. The flag alternates, and the row below has it the other way
            // round, so each size is seen both ways.
            ui_kit::diamond(canvas, {1180 + float(i) * 90, 740}, 12 + i * 8, i % 2 == 0);
            ui_kit::diamond(canvas, {1180 + float(i) * 90, 820}, 12 + i * 8, i % 2 == 1, ui_kit::STRIKE);
        }
        ui_kit::text(canvas, "스트라이크", {1540, 880}, 30, ui_kit::STRIKE, Align::end, ui_kit::black(), 6);
    });
    stage.save();
}

// The same lines are laid out once for each language in a view of its own, then all five views are
// shown side by side.
SCENE(five_languages) {
    // Declared first, so the folder is the last of the locals to go.
    const TemporaryFolder settings;
    i18n::setup();
    stage.view.size = {1600, 900};
    Control& root = page(stage.view, game_ui::BACK, game_ui::BACK);
    std::vector<View*> columns;
    for (int i = 0; i < 5; ++i) {
        // Set before the column is made, so its labels and buttons are built in this language.
        i18n::set_language(i);
        View& view = stage.view.make<View>("Column");
        view.size = {320, 900};
        view.transparent = true;
        Control& column = page(view, game_ui::SURFACE, game_ui::BACK);
        auto& lines = column.make<Column>("Lines");
        lines.set_gap(9);
        lines.set_rect({12, 12, 296, 880});
        const auto line = [&](const char* text, float size, const std::shared_ptr<Font>& font) {
            auto& label = lines.make<Label>("Text", text);
            // A translation may be much longer than the Korean; it wraps within the 296 of the
            // column and pushes the rest down.
            label.set_fit(Label::Fit::wrap);
            label.set_font_size(size);
            label.set_font(font);
        };
        line("달보린", 40, ui_kit::black());
        line("투구와 수비 동작을 준비하는 중", 22, ui_kit::bold());
        line("투구를 시작한 뒤 손에서 공이 떠날 타이밍에 한 번 더 탭하세요.", 17, ui_kit::regular());
        line("처음 한 번 경기 데이터를 설치합니다 (412.7 MB).\n설치한 뒤에는 인터넷 없이 플레이할 수 있습니다.", 17,
             ui_kit::regular());
        line("설치할 저장 공간이 부족합니다.\n다시 선택하거나 다운로드할 수 있습니다.", 17, ui_kit::regular());
        line("LIVE  7회말   원정 3 : 2 홈   2B 1S 2O", 13, ui_kit::bold());
        line("슬라이더 · 너클커브 · 체인지업", 18, ui_kit::bold());
        for (const char* kind : {"primary", "ghost", "pill"}) {
            // The second letter is needed to tell primary from pill, which begins with the same
            // one.
            auto& button = lines.make<Button>("Button", kind[0] == 'p' && kind[1] == 'r' ? "다운로드 후 설치" : "계속 훈련");
            // Only the height is asked for; the width is left to the column.
            button.set_min_size({0, 56});
            ui_kit::skin(button, kind);
        }
        auto& hero = lines.make<Button>("Hero", "화질: 초고화질");
        hero.set_min_size({0, 56});
        game_ui::skin(hero, "hero");
        // Saved while this language is still set, because the next turn changes it for the whole
        // program.
        stage.save(std::string(i18n::LOCALES[size_t(i)]), &view);
        // Five columns of 320 fill the 1600 of the page.
        root.make<Picture>("Shown", view.texture(), Picture::Fit::stretch).set_rect({float(i) * 320, 0, 320, 900});
    }
    stage.save();
    // The language is shared state as well, so the first one is put back before the shutdown.
    i18n::set_language(0);
    i18n::shutdown();
}

// An open dialog and a panel with the usual inputs share one page. No frame is stepped before the
// picture, so everything is seen in the state it was given here.
SCENE(quit_dialog) {
    stage.view.size = {1600, 900};
    Control& root = page(stage.view, Color::hex("#8fb7cf"), Color::hex("#4d7a3a"));
    auto& dialog = root.make<ConfirmDialog>("Quit", "달보린", "달보린을 종료할까요?", "종료", "계속");
    ui_kit::skin(dialog);
    dialog.open();
    auto& panel = root.make<Panel>("Panel", ui_kit::panel());
    panel.set_rect({40, 40, 420, 300});
    auto& field = panel.make<TextField>("Name", "홍길동");
    // Places in the panel count from its own corner: this field is at 60, 60 on the page.
    field.set_rect({20, 20, 240, 52});
    auto& chooser = panel.make<OptionButton>("Chooser");
    chooser.set_items({"투수", "포수", "유격수"});
    // The items have to be there before one of them can be selected.
    chooser.select(1);
    chooser.set_rect({20, 90, 240, 52});
    auto& check = panel.make<CheckButton>("Switch", "진동");
    check.set_on(true);
    check.set_rect({20, 160, 240, 44});
    panel.make<CheckBox>("Box", "자동 수비").set_rect({20, 220, 240, 44});
    stage.save();
}
