// What presses, touches, keys and layout do to controls.
#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"
#include "support/checkout.h"

namespace engine {

// Gives each test a fresh tree with a view of 1600 by 900 and a root control that fills it.
// Presses, touches and keys go in through tree.send, so they pass the nodes before they reach the
// controls, just as in a running program. The members are initialised in the order written: the
// view needs the tree, the root needs the view.
class ControlsTest : public ::testing::Test {
protected:
    Tree tree;
    View& view = tree.root().make<View>("Main");
    Control& root = view.make<Control>("Root");
    Ui& ui = Ui::of(tree);

    void SetUp() override {
        files::set_resource_root(checkout::folder());
        view.size = {1600, 900};
        // Otherwise the root would be found at each empty spot, and tests that expect nothing
        // under the pointer would meet it.
        root.pointer_use = PointerUse::ignore;
        root.fill_parent();
    }
    // Takes a copy, because the event is marked as handled on its way and callers pass
    // temporaries.
    void send(InputEvent event) { tree.send(event); }
    void mouse(const Vec2& at, bool pressed) { send(InputEvent::mouse(MouseButton::left, at, pressed)); }
    void click(const Vec2& at) {
        mouse(at, true);
        mouse(at, false);
    }
    void touch(const Vec2& at, bool pressed, int finger = 0) { send(InputEvent::touch(finger, at, pressed)); }
    void tap(const Vec2& at) {
        touch(at, true);
        touch(at, false);
    }
    void key(Key key, bool shift = false, bool control = false) {
        InputEvent event = InputEvent::key_press(key);
        event.shift = shift;
        event.control = control;
        send(event);
    }
    // What is drawn is thrown away. Tests call this because the ui settles its state when it
    // draws, such as letting go of a held button that is no longer shown.
    void draw() {
        CanvasList list;
        ui.draw(view, list);
    }
    template <class T> T& place(const Rect& rect, T& control) {
        control.set_rect(rect);
        return control;
    }
    // A button that counts what happens to it.
    struct Counted {
        Button& button;
        int pressed = 0, down = 0, up = 0;
        // The listeners keep the address of this object, so it must stay in place as long as the
        // button can emit.
        explicit Counted(Button& counted) : button(counted) {
            button.pressed.connect([this] { ++pressed; });
            button.button_down.connect([this] { ++down; });
            button.button_up.connect([this] { ++up; });
        }
    };
};

TEST_F(ControlsTest, one_press_acts_once_by_mouse_and_by_touch) {
    Counted counted(place({100, 100, 100, 50}, root.make<Button>("B", "단추")));
    click({150, 120});
    tap({150, 120});
    // One from the mouse and one from the finger. A touch that also counted as a mouse click would
    // make three.
    EXPECT_EQ(counted.pressed, 2);
    EXPECT_EQ(counted.down, 2);
    EXPECT_EQ(counted.up, 2);
    click({250, 120});  // beside it
    EXPECT_EQ(counted.down, 2);
    // Slides off: shown let go, comes back: fires.
    mouse({150, 120}, true);
    // Leaves the button, which ends at x 200, while the mouse is still down.
    send(InputEvent::motion({250, 120}, {100, 0}, 1));
    EXPECT_FALSE(counted.button.shows_pressed());
    mouse({250, 120}, false);
    EXPECT_EQ(counted.pressed, 2);
    // A finger that the system took away, and a second one.
    touch({150, 120}, true);
    // The first finger holds the button, so the second one's press and release on the same spot
    // must not fire it.
    touch({150, 120}, true, 1);
    touch({150, 120}, false, 1);
    EXPECT_EQ(counted.pressed, 2);
    // The last argument marks the touch as cancelled: the button is let go without firing,
    // although the finger is still over it.
    send(InputEvent::touch(0, {150, 120}, false, true));
    EXPECT_EQ(counted.pressed, 2);
    EXPECT_FALSE(counted.button.shows_pressed());
}

TEST_F(ControlsTest, code_can_show_and_fire_a_button) {
    Counted counted(place({100, 100, 100, 50}, root.make<Button>("B", "단추")));
    // Changes the look only; neither down nor pressed is told.
    counted.button.show_pressed(true);
    EXPECT_EQ(counted.button.state(), ControlState::pressed);
    EXPECT_EQ(counted.down + counted.pressed, 0);
    // Tells pressed without a down before it, which is why down is still 0 at the end of the test.
    counted.button.fire();
    EXPECT_EQ(counted.pressed, 1);
    counted.button.set_disabled(true);
    // A disabled button refuses code just as it refuses the pointer.
    counted.button.fire();
    click({150, 120});
    EXPECT_EQ(counted.pressed, 1);
    EXPECT_EQ(counted.down, 0);
}

TEST_F(ControlsTest, a_held_button_survives_being_hidden_within_a_tick_only) {
    Counted counted(place({100, 100, 100, 50}, root.make<Button>("B", "단추")));
    mouse({150, 120}, true);
    // Hidden and shown again with no drawing between, so the hold goes on and the release fires.
    counted.button.set_visible(false);
    counted.button.set_visible(true);
    draw();
    mouse({150, 120}, false);
    EXPECT_EQ(counted.pressed, 1);
    mouse({150, 120}, true);
    counted.button.set_visible(false);
    // Drawn while hidden, the button gives up its hold. That is the second up, after the one from
    // the first release, and the later release finds nothing to fire.
    draw();
    EXPECT_EQ(counted.up, 2);
    counted.button.set_visible(true);
    mouse({150, 120}, false);
    EXPECT_EQ(counted.pressed, 1);
}

// A node that takes touches for itself, as the screens with touch routing do.
class Taker : public Node {
public:
    // Press and release are steered apart, so a test can let one through and keep the other.
    bool take_presses = true, take_releases = true;
    Taker() { set_input(true); }
    void input(InputEvent& event) override {
        // Mouse events are left alone, so only touches can be kept from the controls.
        if (event.kind == InputEvent::Kind::touch) event.handled = event.pressed ? take_presses : take_releases;
    }
};

TEST_F(ControlsTest, touches_that_a_node_took_press_nothing) {
    Counted counted(place({100, 100, 100, 50}, root.make<Button>("B", "단추")));
    // Sits beside the root control and still gets the touch first, since nodes are asked before
    // controls.
    Taker& taker = view.make<Taker>("Taker");
    tap({150, 120});
    EXPECT_EQ(counted.down, 0);
    // The press comes through and its end does not: nothing stays held.
    taker.take_presses = false;
    tap({150, 120});
    EXPECT_EQ(counted.down, 1);
    // The button never heard of the release. Drawing notices that the touch is over and lets go,
    // which counts as an up but not as a press.
    draw();
    EXPECT_EQ(counted.up, 1);
    EXPECT_EQ(counted.pressed, 0);
    taker.take_releases = false;
    tap({150, 120});
    EXPECT_EQ(counted.pressed, 1);
}

TEST_F(ControlsTest, a_paused_tree_leaves_only_running_controls) {
    Counted game(place({100, 100, 100, 50}, root.make<Button>("Game")));
    Counted menu(place({300, 100, 100, 50}, root.make<Button>("Menu")));
    // Only this button has a mode of its own; the other takes over the pause of the tree.
    menu.button.run_mode = RunMode::always;
    tree.paused = true;
    click({150, 120});
    click({350, 120});
    EXPECT_EQ(game.down, 0);
    EXPECT_EQ(menu.pressed, 1);
}

TEST_F(ControlsTest, what_lies_on_top_takes_the_press) {
    Button& under = place({100, 100, 100, 100}, root.make<Button>("Under"));
    Button& over = place({100, 100, 100, 100}, root.make<Button>("Over"));
    // Both have the same rectangle and z, so the later sibling wins.
    EXPECT_EQ(ui.control_at({150, 150}), &over);
    under.set_z(1);
    EXPECT_EQ(ui.control_at({150, 150}), &under);
    auto& layer = view.make<CanvasLayer>("Layer", 7);
    layer.move_to(view, 0);  // the number counts, not the place in the tree
    auto& highest = place({100, 100, 100, 100}, layer.make<RoundButton>("Highest"));
    EXPECT_EQ(ui.control_at({150, 150}), &highest);
    // The round button has its centre at (150, 150) and a radius of 50. This point is 46 away on
    // both axes, about 65 in all, so the press falls through to the layer below.
    EXPECT_EQ(ui.control_at({104, 104}), &under);  // out of the circle
    layer.visible = false;
    EXPECT_EQ(ui.control_at({150, 150}), &under);
    under.pointer_use = PointerUse::ignore;
    auto& inside = place({40, 40, 20, 20}, under.make<Button>("Inside"));
    // The inner button covers 140 to 160 on both axes and keeps the raised z of its parent, so it
    // wins over the other sibling here.
    EXPECT_EQ(ui.control_at({150, 150}), &inside);  // children of one that ignores the pointer do not
    // Only the parent covers this point, and as it ignores the pointer the search goes on beneath
    // it.
    EXPECT_EQ(ui.control_at({110, 150}), &over);
}

TEST_F(ControlsTest, scaled_controls_are_hit_where_they_show) {
    Control& page = place({100, 100, 400, 400}, root.make<Control>("Page"));
    page.set_scale({0.5f, 0.5f}, {0, 0});
    Button& button = place({200, 200, 100, 100}, page.make<Button>("B"));
    // The page starts at 100 and shows at half size about its corner: 100 + 200 * 0.5 = 200, and a
    // side of 100 becomes 50.
    EXPECT_EQ(button.global_rect(), Rect(200, 200, 50, 50));
    EXPECT_EQ(ui.control_at({245, 245}), &button);
    EXPECT_EQ(ui.control_at({255, 255}), &page);
    // Back through the scale: (225 - 200) / 0.5 = 50 and (210 - 200) / 0.5 = 20.
    EXPECT_EQ(button.to_local({225, 210}), Vec2(50, 20));
}

TEST_F(ControlsTest, anchored_controls_follow_the_view) {
    Control& corner = root.make<Control>("Corner");
    // All four anchors sit at the lower right corner and the offsets reach back from there: 1600 -
    // 100 = 1500 and 900 - 50 = 850.
    corner.anchor({1, 1, 1, 1}, {-100, -50, 0, 0});
    int told = 0;
    root.resized.connect([&] { ++told; });
    EXPECT_EQ(corner.rect(), Rect(1500, 850, 100, 50));
    view.size = {800, 600};
    // Emitted by hand after the size is set. The root tells its own change once, not once for each
    // side.
    tree.view_resized.emit();
    EXPECT_EQ(corner.rect(), Rect(700, 550, 100, 50));
    EXPECT_EQ(told, 1);
}

TEST_F(ControlsTest, rows_and_columns_part_their_room) {
    auto& row = place({0, 0, 410, 50}, root.make<Row>("Row"));
    row.set_gap(10);
    auto& fixed = row.make<Control>("Fixed");
    fixed.set_min_size({100, 20});
    auto& narrow = row.make<Control>("Narrow");
    auto& wide = row.make<Control>("Wide");
    narrow.set_grow(0.9f);
    wide.set_grow(1.1f);
    // The row stretches its children to its full height, so the least height of 20 becomes 50.
    EXPECT_EQ(fixed.rect(), Rect(0, 0, 100, 50));
    // Of 410, 100 go to the fixed one and 20 to two gaps, which leaves 290. The grow values sum to
    // 2, so narrow gets 0.9 / 2 = 0.45 of it.
    EXPECT_NEAR(narrow.size().x, 290 * 0.45f, 0.01f);
    EXPECT_NEAR(wide.rect().end().x, 410, 0.01f);
    // Read at once, without a frame between: the hidden one takes no room, the needy one keeps his least.
    fixed.set_visible(false);
    // One gap is left, so 400 are shared. By grow alone narrow would get 180; its least size of
    // 300 wins, and wide begins after the gap at 310.
    narrow.set_min_size({300, 0});
    EXPECT_NEAR(narrow.size().x, 300, 0.01f);
    EXPECT_NEAR(wide.position().x, 310, 0.01f);

    // A card is as high as its broken text wants it, and shrinks again.
    auto& card = place({0, 100, 300, 0}, root.make<MarginBox>("Card", Sides(10)));
    auto& label = card.make<Column>("Column").make<Label>("Text", "짧은 글");
    label.set_fit(Label::Fit::wrap);
    const float one_line = card.size().y;
    EXPECT_GT(one_line, 30);
    label.set_text("아주 긴 글은 여러 줄로 나뉘어 카드가 그만큼 높아집니다. 글이 다시 짧아지면 카드도 낮아집니다.");
    EXPECT_GT(card.size().y, one_line + 15);
    // The card's width of 300 less a margin of 10 on each side. The text wraps to this and does
    // not widen the card.
    EXPECT_EQ(label.size().x, 280);
    label.set_text("짧은 글");
    EXPECT_EQ(card.size().y, one_line);
}

TEST_F(ControlsTest, scroll_area_clips_follows_the_focus_and_is_dragged) {
    auto& area = place({100, 100, 200, 100}, root.make<ScrollArea>("Area"));
    auto& column = area.make<Column>("Column");
    column.set_gap(0);
    std::vector<TextField*> fields;
    int presses = 0;
    for (int i = 0; i < 10; ++i) {
        fields.push_back(&column.make<TextField>("Field"));
        fields.back()->set_min_size({0, 40});
        auto& button = column.make<Button>("Button");
        button.set_min_size({0, 40});
        button.pressed.connect([&] { ++presses; });
    }
    // Twenty children of 40 make 800, and 100 of them show at a time.
    EXPECT_EQ(area.scroll_limit(), 700);
    // Below the lower edge at 200. A child lies there in the column, but what is clipped cannot be
    // hit.
    EXPECT_EQ(ui.control_at({150, 220}), nullptr);
    fields[5]->take_focus();
    // Scrolls just far enough: the sixth field ends at 440, and 440 - 100 brings its end to the
    // lower edge.
    EXPECT_EQ(area.scroll(), 5 * 80 + 40 - 100);
    area.set_size({200, 60});  // a keyboard came up
    // The area now ends at 100 + 60 = 160 and has scrolled again to keep the focused field in
    // sight.
    EXPECT_EQ(fields[5]->global_rect().end().y, 160);
    area.set_scroll(0);
    // A finger that moves scrolls, and presses nothing.
    touch({150, 150}, true);
    send(InputEvent::drag(0, {150, 120}, {0, -30}));
    send(InputEvent::drag(0, {150, 90}, {0, -30}));
    touch({150, 90}, false);
    // The finger went 60 but the area moved 30: part of the way is spent on telling a drag from a
    // tap.
    EXPECT_EQ(area.scroll(), 30);
    EXPECT_EQ(presses, 0);
    send(InputEvent::mouse(MouseButton::wheel_down, {150, 120}, true));
    EXPECT_GT(area.scroll(), 60);
    area.set_scroll(30);
    // With 30 scrolled away, 15 below the top edge is 45 in the column, which is the first button
    // at 40 to 80.
    tap({150, 115});
    EXPECT_EQ(presses, 1);
}

TEST_F(ControlsTest, an_open_list_takes_everything) {
    auto& chooser = place({100, 100, 200, 50}, root.make<OptionButton>("Chooser"));
    std::vector<std::string> items;
    for (int i = 0; i < 61; ++i) items.push_back(std::to_string(i));
    chooser.set_items(items);
    Counted behind(place({100, 160, 200, 300}, root.make<Button>("Behind")));
    Taker& taker = view.make<Taker>("Taker");
    // Lets all touches pass for now, so that the first tap can open the list.
    taker.take_presses = taker.take_releases = false;
    int chosen = -1;
    chooser.chosen.connect([&](int index) { chosen = index; });
    tap({150, 120});
    ASSERT_TRUE(chooser.list_open());
    taker.take_presses = taker.take_releases = true;  // the list comes before the nodes
    // Just under the chooser, which ends at 150, this meets the first entry. The button behind
    // covers the same point from 160 on and must not feel it.
    tap({150, 165});
    EXPECT_FALSE(chooser.list_open());
    EXPECT_EQ(chosen, 0);
    EXPECT_EQ(chooser.selected(), 0);
    EXPECT_EQ(chooser.text(), "0");
    EXPECT_EQ(behind.down, 0);
    // A press outside closes it and does nothing else.
    chooser.open_list();
    taker.take_presses = taker.take_releases = false;
    click({600, 800});
    EXPECT_FALSE(chooser.list_open());
    chooser.open_list();
    key(Key::escape);
    EXPECT_FALSE(chooser.list_open());
    EXPECT_EQ(chosen, 0);
    // The list may be closed and still be a child. After a frame its node has to be gone as well.
    tree.frame(0.016);
    EXPECT_TRUE(chooser.children().empty());
}

TEST_F(ControlsTest, dialog_answers_once_and_closes) {
    auto& dialog = root.make<ConfirmDialog>("Quit", "제목", "글", "종료", "계속");
    // Made after the dialog and as large as the view, so it would take each press if an open
    // dialog did not stand above its siblings.
    Counted behind(place({0, 0, 1600, 900}, root.make<Button>("Behind")));
    int yes = 0, no = 0;
    dialog.confirmed.connect([&] { ++yes; });
    dialog.cancelled.connect([&] { ++no; });
    dialog.open();
    // Centred in the view: (1600 - 440) / 2 = 580 and (900 - 180) / 2 = 360.
    EXPECT_EQ(dialog.global_rect(), Rect(580, 360, 440, 180));
    click(dialog.confirm_button().global_rect().centre());
    EXPECT_FALSE(dialog.is_open());
    dialog.open();
    // A press outside the box answers as a cancel, and the button under it gets nothing.
    click({10, 10});
    EXPECT_EQ(yes, 1);
    EXPECT_EQ(no, 1);
    EXPECT_EQ(behind.down, 0);
    // With the dialog closed the same point belongs to the button again.
    click({10, 10});
    EXPECT_EQ(behind.pressed, 1);
}

TEST_F(ControlsTest, text_field_types_composes_and_edits) {
    auto& field = place({100, 100, 300, 50}, root.make<TextField>("Field"));
    field.set_max_length(5);
    field.set_font(Font::load("assets/ui_font.otf"));
    std::vector<std::string> told;
    field.text_changed.connect([&](const std::string& text) { told.push_back(text); });
    Device::KeyboardRequest asked;
    int hidden = 0;
    device().show_keyboard = [&](const Device::KeyboardRequest& request) { asked = request; };
    device().hide_keyboard = [&] { ++hidden; };
    // Text typed without a focused field is dropped and must not turn up in the one focused next.
    ui.type("무시");  // nobody has the focus
    click({150, 120});
    EXPECT_TRUE(field.has_focus());
    EXPECT_EQ(asked.max_length, 5);
    EXPECT_EQ(asked.field, Rect(100, 100, 300, 50));
    ui.compose("ㅎ", 1);
    ui.compose("홍", 1);
    // A syllable still being composed is not part of the text and tells no change.
    EXPECT_EQ(field.text(), "");
    ui.type("홍");
    ui.type("길동전기수");
    // Four of the five typed syllables fit beside the first. The rest is cut off, and the whole
    // insertion is told as one change.
    EXPECT_EQ(field.text(), "홍길동전기");
    EXPECT_EQ(told, (std::vector<std::string>{"홍", "홍길동전기"}));
    key(Key::backspace);
    // After the backspace four syllables are left with the caret behind them. Two steps left with
    // shift mark the last two, and the next typing replaces both.
    key(Key::left, true);
    key(Key::left, true);
    EXPECT_EQ(field.selected_text(), "동전");
    ui.type("순");
    EXPECT_EQ(field.text(), "홍길순");
    std::string clipboard;
    device().set_clipboard = [&](const std::string& text) { clipboard = text; };
    // Hands back the text twice with a line end between, to show what pasting does with more than
    // one line.
    device().clipboard = [&] { return clipboard + "\n" + clipboard; };
    key(Key::a, false, true);
    key(Key::x, false, true);
    EXPECT_EQ(clipboard, "홍길순");
    key(Key::v, false, true);
    // Three and three syllables make six once the line end is dropped, and the limit of 5 takes
    // the last.
    EXPECT_EQ(field.text(), "홍길순홍길");  // on one line, cut to its length
    click({900, 800});
    EXPECT_FALSE(field.has_focus());
    EXPECT_EQ(hidden, 1);
    // The hooks refer to locals of this test and the device is shared, so they are taken out
    // before the locals go.
    device() = {};
}

TEST_F(ControlsTest, the_last_syllable_stays_in_the_field_that_is_left) {
    auto& name = place({100, 100, 300, 50}, root.make<TextField>("Name"));
    auto& team = place({100, 200, 300, 50}, root.make<TextField>("Team"));
    for (TextField* field : {&name, &team}) field->set_font(Font::load("assets/ui_font.otf"));
    std::string told;
    name.text_changed.connect([&](const std::string& text) { told = text; });
    // Four ways to lose the focus: a click or a tap on another field, code that moves the focus,
    // and a click on nothing. Each has to finish the open syllable.
    const std::function<void()> ways[] = {[&] { click({150, 220}); }, [&] { tap({150, 220}); },
                                          [&] { team.take_focus(); }, [&] { click({900, 800}); }};
    for (const auto& leave : ways) {
        // The ways share one pair of fields, so each round starts from an empty one.
        name.set_text("");
        click({150, 120});
        ui.type("한");
        ui.compose("겨", 1);
        ui.compose("결", 1);
        leave();
        EXPECT_FALSE(name.has_focus());
        EXPECT_EQ(name.text(), "한결");
        EXPECT_EQ(told, "한결");
        // The finished syllable belongs to the field it was begun in and must not land in the one
        // that takes over.
        EXPECT_EQ(team.text(), "");
    }
}

// A browser edits in a field of its own and tells what stands there.
TEST_F(ControlsTest, text_field_follows_one_outside) {
    auto& field = root.make<TextField>("Field", "한결");
    field.set_font(Font::load("assets/ui_font.otf"));
    field.set_max_length(4);
    int told = 0;
    field.text_changed.connect([&](const std::string&) { ++told; });
    // The two numbers mark the selection in characters: from 1 to 3 are the last two syllables.
    field.edit("한겨울", 1, 3);
    EXPECT_EQ(field.selected_text(), "겨울");
    field.edit("한겨울", 3, 3);
    // The second call moved only the caret, so just the first counts as a change of text.
    EXPECT_EQ(told, 1);
    field.edit("한겨울밤에", 5, 5);
    EXPECT_EQ(field.text(), "한겨울밤");
    // The limit cuts the fifth syllable, and the caret given as 5 is drawn back to the new end.
    EXPECT_EQ(field.caret(), 4);
    field.edit("한\U0001f468\u200d\U0001f469❤\ufe0f결", 8, 8);
    EXPECT_EQ(field.text(), "한결") << "no typeface has the rest";
    field.edit("\u1112\u1161\u11ab", 3, 3);
    // Three code points make up this one syllable. They are kept as they came, neither joined nor
    // dropped.
    EXPECT_EQ(field.text(), "\u1112\u1161\u11ab") << "a syllable in its parts";
    field.edit("", 0, 0);
    EXPECT_EQ(field.text(), "");
    field.set_editable(false);
    // A field that cannot be edited ignores the outside one too.
    field.edit("눈", 1, 1);
    EXPECT_EQ(field.text(), "");
}

TEST_F(ControlsTest, tab_leads_from_field_to_field) {
    std::array<TextField*, 3> fields{};
    for (TextField*& field : fields) field = &root.make<TextField>("Field");
    // Tab has to pass over it, as a hidden field cannot take the focus.
    fields[1]->set_visible(false);
    fields[0]->take_focus();
    // The rounds go from the first to the last, round the end to the first, then back with shift
    // to the last. One letter each leaves "a" in the first and "aa" in the last.
    for (const bool back : {false, false, true}) {
        const bool on_first = fields[0]->has_focus();
        key(Key::tab, back);
        EXPECT_TRUE(fields[on_first ? 2 : 0]->has_focus());
        ui.type("a");
    }
    EXPECT_EQ(fields[0]->text() + " " + fields[2]->text(), "a aa");
}

TEST_F(ControlsTest, the_keyboard_stays_open_when_a_rebuilt_field_takes_over) {
    int hidden = 0;
    device().hide_keyboard = [&] { ++hidden; };
    TextField* field = &root.make<TextField>("First");
    field->take_focus();
    draw();
    // The focused field dies and another takes the focus before the next drawing. The keyboard is
    // judged only then, so it never closes between the two.
    field->free();
    field = &root.make<TextField>("Second");
    field->take_focus();
    draw();
    EXPECT_EQ(hidden, 0);
    field->free();
    // Now no field follows, and the drawing closes the keyboard once.
    draw();
    EXPECT_EQ(hidden, 1);
    device() = {};
}

TEST_F(ControlsTest, controls_of_an_inner_view_show_there_and_take_no_press) {
    auto& screen = root.make<View>("Screen");
    screen.size = {300, 200};
    auto& bar = screen.make<ColorRect>("Bar", Color(1, 0, 0));
    bar.anchor({0, 0, 1, 0}, {12, 12, -12, 40});
    // Anchored to both sides of a view 300 wide: from 12 to 300 - 12 = 288 makes 276, and from 12
    // to 40 makes 28.
    EXPECT_EQ(bar.rect(), Rect(12, 12, 276, 28));
    // Its numbers count within the inner view, so the same point in the main view must not find
    // it.
    EXPECT_EQ(ui.control_at({20, 20}), nullptr);
    CanvasList inner, outer;
    screen.draw_canvas(screen, inner);
    ui.draw(view, outer);
    // Four corners for the one rectangle, drawn into the list of its own view and not into the
    // outer one.
    EXPECT_EQ(inner.vertices.size(), 4u);
    EXPECT_TRUE(outer.vertices.empty());
}

TEST_F(ControlsTest, a_views_picture_fits_whatever_size_the_view_takes) {
    auto& studio = root.make<View>("Studio");
    place({0, 0, 200, 100}, root.make<Picture>("Shown", studio.texture(), Picture::Fit::fit));
    // The picture is made once and the view changes afterwards, so its size has to be looked up at
    // each drawing. The height equals that of the frame, so the scale stays 1 and the drawn width
    // is the view's own.
    for (const int width : {100, 200, 50}) {
        studio.size = {width, 100};
        CanvasList list;
        ui.draw(view, list);
        const auto across = [](const CanvasVertex& vertex) { return vertex.position.x; };
        const auto [left, right] = std::ranges::minmax_element(list.vertices, {}, across);
        // An empty list would give end iterators, which the next line must not read.
        ASSERT_NE(left, list.vertices.end());
        EXPECT_EQ(right->position.x - left->position.x, float(width));
    }
}

TEST_F(ControlsTest, a_disabled_switch_does_not_look_lit) {
    auto& button = place({10, 10, 100, 50}, root.make<CheckButton>("B"));
    const Color red(1, 0, 0);
    button.set_box(StyleBox::flat(red));
    button.set_on(true);
    for (const bool disabled : {false, true}) {
        button.set_disabled(disabled);
        CanvasList list;
        ui.draw(view, list);
        // Enabled, some corner has the red of the box; disabled, none has it, although the switch
        // is still on.
        EXPECT_EQ(std::ranges::count(list.vertices, red, &CanvasVertex::color) == 0, disabled);
    }
}

TEST_F(ControlsTest, a_freed_page_may_vanish_inside_its_own_button) {
    auto& page = root.make<Control>("Page");
    page.set_rect({0, 0, 500, 500});
    auto& button = place({10, 10, 100, 50}, page.make<CheckButton>("B"));
    // Frees the page, and the button with it, while that button is still dealing with the click.
    // Nothing may touch either once the listener returns.
    button.toggled.connect([&](bool) { page.free(); });
    click({50, 30});
    EXPECT_EQ(root.find("Page"), nullptr);
    // Drawing again shows that the ui kept no hold on the dead button.
    draw();
}

TEST_F(ControlsTest, slider_steps_and_number_field_keeps_its_limits) {
    auto& slider = place({100, 100, 200, 30}, root.make<Slider>("Slider"));
    slider.set_range(0, 10, 2.5);
    std::vector<double> told;
    slider.changed.connect([&](double value) { told.push_back(value); });
    slider.set_value(6);
    // Steps of 2.5 offer 5 and 7.5 around 6, and the nearer one is taken.
    EXPECT_EQ(slider.value(), 5);
    mouse({110, 110}, true);
    // Far beyond the right end, so the value stops at 10.
    send(InputEvent::motion({1000, 110}, {890, 0}, 1));
    mouse({1000, 110}, false);
    // The press near the left end gives 0 and the pull gives 10. The value set by code is not in
    // the list, so only the user's changes are told.
    EXPECT_EQ(told, (std::vector<double>{0, 10}));

    auto& number = place({100, 200, 300, 40}, root.make<NumberField>("Number", 1, 65535, 42600));
    int value = 0;
    number.changed.connect([&](int now) { value = now; });
    number.field().take_focus();
    // Selects the old number, so what is typed next replaces it.
    key(Key::a, false, true);
    ui.type("99999");
    // Takes over the typed number. Being above the limit it becomes 65535, and the field shows the
    // corrected one.
    key(Key::enter);
    EXPECT_EQ(value, 65535);
    EXPECT_EQ(number.field().text(), "65535");
    click({385, 220});  // more
    EXPECT_EQ(number.value(), 65535);
    click({345, 220});  // less
    EXPECT_EQ(value, 65534);
}

TEST_F(ControlsTest, looks_come_from_own_then_theme_above_then_engine) {
    auto theme = std::make_shared<Theme>();
    theme->font_size = 22;
    (*theme)[ControlKind::button].text[ControlState::normal] = Color(1, 0, 0);
    root.set_theme(theme);
    // The panel between has no theme, so the button's search goes on up to the root.
    Button& button = root.make<Panel>("Panel").make<Button>("B");
    EXPECT_EQ(button.font_size(), 22);
    EXPECT_EQ(button.text_color(), Color(1, 0, 0));
    StyleBox pressed = button.box(ControlState::pressed);
    // With no look of its own this state borrows that of pressed, both from the theme and, below,
    // from the button's own box.
    EXPECT_EQ(button.box(ControlState::hover_pressed), pressed);
    pressed.radius = 30;
    button.set_box(ControlState::pressed, pressed);
    EXPECT_EQ(button.box(ControlState::hover_pressed).radius, 30);
    // A box set for one state leaves the normal one as it was.
    EXPECT_NE(button.box().radius, 30);
}

TEST_F(ControlsTest, shown_texts_are_translated_and_typed_ones_are_not) {
    Label& label = root.make<Label>("Label", "투구");
    const float korean = label.content_size().x;
    translation::set(
        [](std::string_view text) { return text == "투구" ? std::string("Pitching practice") : std::string(text); });
    // Measures the translated words, while text still returns what was set.
    EXPECT_GT(label.content_size().x, korean * 2);
    EXPECT_EQ(label.text(), "투구");
    label.set_translate(false);
    EXPECT_EQ(label.content_size().x, korean);
    // The translation holds for the whole program, so later tests would see it.
    translation::set({});
}

}  // namespace engine
