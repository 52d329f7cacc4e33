// What controls, text and forms look like, one page each. Shown by the gallery and drawn by the picture tests.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/ui/containers.h"
#include "engine/ui/controls.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"

namespace gallery {

using namespace engine;

// A page by name. build() hangs its controls under the node that it is given, and that node's tree
// owns them.
struct UiScene {
    std::string name;
    std::function<void(Node&)> build;  // under a view of 1600 x 900 units
};

// Loads a font and sees to its fallbacks: ui_display.ttf falls back on ui_black.otf, which like
// the other faces falls back on the CJK font. The inner call goes one level deep, since
// ui_black.otf takes the other branch. A font that cannot be loaded gives the built-in one.
inline std::shared_ptr<Font> face(const std::string& name) {
    const auto fallback = Font::load("assets/locale/cjk_fallback.otf");
    auto font = Font::load("assets/" + name);
    // Adds only where there is no fallback yet, so asking again for a font that already has one
    // does not lengthen its chain.
    if (font && font->fallbacks().empty())
        font->add_fallback(name == "ui_display.ttf" ? face("ui_black.otf") : fallback);
    return font ? font : Font::built_in();
}

inline std::shared_ptr<Theme> plain_theme() {
    auto theme = std::make_shared<Theme>();
    theme->font = face("ui_bold.otf");
    theme->font_size = 22;
    return theme;
}

// A page whose content is drawn by a function.
class Drawn : public Control {
public:
    // The painter is kept and runs at each draw, long after the page's builder has returned, so it
    // must not capture the builder's locals by reference.
    explicit Drawn(std::function<void(Canvas&)> painter) : _painter(std::move(painter)) { fill_parent(); }
    void draw(Canvas& canvas) override { _painter(canvas); }

private:
    std::function<void(Canvas&)> _painter;
};

// The common start of every page: a root that fills the view and carries the theme, with a dark
// ground as its first child so that later children lie over it. Both ignore the pointer, which
// leaves it to the real controls.
inline Control& page(Node& under) {
    auto& root = under.make<Control>("Page");
    root.pointer_use = PointerUse::ignore;
    root.fill_parent();
    root.set_theme(plain_theme());
    auto& ground = root.make<ColorRect>("Ground", Color::hex("#1f242b"));
    ground.pointer_use = PointerUse::ignore;
    ground.fill_parent();
    return root;
}

// A small grey caption. Its own size and colour stand over those of the theme.
inline void label(Control& under, const std::string& text, const Rect& rect, float size = 16) {
    auto& made = under.make<Label>("Label", text);
    made.set_rect(rect);
    made.set_font_size(size);
    made.set_text_color(Color::hex("#aab3c2"));
}

// One page with the kinds of control side by side in their various states, in bands from top to
// bottom: buttons, inputs, choices and bars, containers and pictures, then opacity and scale.
// Places are fixed numbers, so a new control needs a free spot.
inline void every_control(Node& under) {
    Control& root = page(under);
    // Left edge of a column: 40, 290, 540, 790, 1040, 1290. Most controls are 220 wide, which
    // leaves 30 between them.
    const auto column = [](int i) { return 40.0f + float(i) * 250; };
    const char* states[] = {"보통", "눌림", "사용 안 함", "줄인 글", "아이콘"};
    for (int i = 0; i < 5; ++i) {
        label(root, states[i], {column(i), 20, 220, 24});
        // The fourth text is too long for its 220 units on purpose; set_cut() below deals with it.
        auto& button = root.make<Button>("Button", i == 3 ? "아주 길어서 다 들어가지 않는 단추" : "투구 연습");
        button.set_rect({column(i), 50, 220, 56});
        if (i == 1) button.show_pressed(true);
        if (i == 2) button.set_disabled(true);
        if (i == 3) button.set_cut(true);
        // A white disc made in place of an icon file: solid to 0.8 of the radius, then fading to
        // clear at 0.95, which gives it a soft edge.
        if (i == 4)
            button.set_icon(
                Texture::of(radial_gradient(32, {{0, {1, 1, 1}}, {0.8f, {1, 1, 1}}, {0.95f, {1, 1, 1, 0}}})), 25);
    }
    auto& round = root.make<RoundButton>("Round", "던지기\n투구");
    round.set_rect({column(5), 20, 130, 130});
    // A radius of 999 is far more than half of the 130 units, so the box becomes a full circle.
    round.set_box(StyleBox::flat({0.06f, 0.08f, 0.12f, 0.62f}, 999, {1, 1, 1, 0.85f}, 4));
    auto& rounder = root.make<RoundButton>("Round", "타격");
    rounder.set_rect({column(5) + 150, 20, 130, 130});
    StyleBox light = StyleBox::flat(Color::hex("#f1ede3"), 999);
    light.shadow = {0, 0, 0, 0.5f};
    light.shadow_size = 14;
    rounder.set_box(light);
    rounder.set_text_color(Color::hex("#101820"));
    rounder.set_font(face("ui_black.otf"));
    rounder.set_font_size(30);

    label(root, "글 넣기", {column(0), 130, 220, 24});
    auto& empty = root.make<TextField>("Empty");
    empty.set_placeholder("구단 이름");
    empty.set_rect({column(0), 160, 220, 52});
    auto& field = root.make<TextField>("Field", "홍길동");
    field.set_rect({column(1), 160, 220, 52});
    // Focus first, then a letter still being composed, as an input method leaves it halfway
    // through a Hangul syllable. It shows the caret and the unfinished letter together.
    field.take_focus();
    field.compose("ㅎ", 1);
    auto& selected = root.make<TextField>("Selected", "고른 글자들");
    selected.set_rect({column(2), 160, 220, 52});
    // Selects only a part, so that selected and plain letters stand next to each other in one
    // field.
    selected.select(0, 2);
    auto& number = root.make<NumberField>("Number", 1, 65535, 42600);
    number.set_rect({column(3), 160, 220, 52});
    auto& secret = root.make<TextField>("Secret", "비밀번호");
    secret.set_secret(true);
    secret.set_rect({column(4), 160, 220, 52});

    label(root, "고르기", {column(0), 230, 220, 24});
    auto& chooser = root.make<OptionButton>("Chooser");
    std::vector<std::string> items;
    // The items count from 0 to 60, so index and number agree: select(17) shows number 17.
    for (int i = 0; i < 61; ++i) items.push_back("등번호 " + std::to_string(i));
    chooser.set_items(items);
    chooser.select(17);
    chooser.set_rect({column(0), 260, 220, 52});
    // Each kind twice, 40 units apart: the upper one off, the lower one on.
    for (int i = 0; i < 2; ++i) {
        auto& toggle = root.make<CheckButton>("Switch", "효과음");
        toggle.set_rect({column(1), 250.0f + float(i) * 40, 220, 36});
        toggle.set_on(i == 1);
        auto& check = root.make<CheckBox>("Check", "자동 수비");
        check.set_rect({column(2), 250.0f + float(i) * 40, 220, 36});
        check.set_on(i == 1);
    }
    auto& slider = root.make<Slider>("Slider");
    slider.set_value(0.4);
    slider.set_rect({column(3), 250, 220, 36});
    auto& progress = root.make<ProgressBar>("Progress");
    progress.set_value(0.62);
    progress.set_rect({column(3), 296, 220, 30});
    auto& thin = root.make<ProgressBar>("Thin");
    // At 8 units high the bar has no room for a figure, so the percentage is switched off.
    thin.set_percentage(false);
    thin.set_value(0.3);
    thin.set_rect({column(4), 296, 220, 8});

    label(root, "상자와 줄", {column(0), 345, 220, 24});
    auto& card = root.make<MarginBox>("Card", Sides(20, 20, 15, 16));
    card.set_box(StyleBox::flat({0.125f, 0.153f, 0.188f, 0.94f}, 14, {1, 1, 1, 0.16f}, 1));
    // The rect gives a width but a height of 0; the card's height has to come from what it holds.
    card.set_rect({column(0), 375, 470, 0});
    auto& lines = card.make<Column>("Lines");
    lines.set_gap(7);
    auto& first = lines.make<Row>("First");
    first.set_gap(10);
    first.make<Label>("Count", "1/4");
    // The title takes the width that is left over in the row and so pushes the button to the right
    // end.
    first.make<Label>("Title", "수비 위치 잡기").set_grow(1);
    first.make<Button>("Skip", "건너뛰기").set_min_size({104, 40});
    auto& told = lines.make<Label>("Text",
                                   "공이 떨어지는 곳으로 먼저 달려가세요. 조이스틱을 놓으면 멈추고, 글러브가 공을 향해 "
                                   "저절로 열립니다. 잡은 뒤에는 던질 루를 고르세요.");
    told.set_fit(Label::Fit::wrap);
    told.set_font(face("ui_font.otf"));
    // Keeps 92 units of height for the wrapped text, whose number of lines depends on the width.
    told.set_min_size({0, 92});
    auto& last = lines.make<Row>("Last");
    last.set_align(Align::end);
    last.make<Button>("Next", "다음").set_min_size({100, 42});

    label(root, "굴리기", {column(2), 345, 220, 24});
    auto& scroll = root.make<ScrollArea>("Scroll");
    scroll.set_rect({column(2), 375, 220, 250});
    auto& rows = scroll.make<Column>("Rows");
    for (int i = 0; i < 12; ++i) rows.make<Button>("Row", "선수 " + std::to_string(i + 1));
    // Set after the rows exist, since there is nothing to scroll before. The twelve buttons are
    // taller than the 250 units of the area, so rows are cut at its edges.
    scroll.set_scroll(25);
    auto& text = root.make<TextArea>("LicenseText");
    text.set_editable(false);
    text.set_font(face("ui_font.otf"));
    text.set_font_size(16);
    std::string licence;
    for (int i = 0; i < 30; ++i)
        licence += "Permission is hereby granted, free of charge, to any person obtaining a copy of this font.\n";
    text.set_text(licence);
    // After set_text(), so that the long text is shown with its caret at the beginning.
    text.set_caret(0);
    text.set_rect({column(3), 375, 300, 250});

    // Shifted by 80, because the text area to the left is 300 wide and ends at 1090, beyond the
    // start of this column at 1040.
    label(root, "그림", {column(4) + 80, 345, 220, 24});
    Image stripes(64, 32, {0.2f, 0.5f, 0.3f});
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 64; ++x) {
            // Slanting bands 8 pixels wide: x + y from 0 to 7 stays green, 8 to 15 turns yellow,
            // 16 to 23 is green again. The slant makes any stretching easy to see.
            if ((x + y) / 8 % 2) stripes.set(x, y, {0.9f, 0.8f, 0.4f});
        }
    }
    const auto texture = Texture::of(stripes);
    int at = 0;
    // The picture is twice as wide as high and the place is square, so the three ways of fitting
    // give three different results. The faint ground shows what each leaves uncovered.
    for (const Picture::Fit fit : {Picture::Fit::fit, Picture::Fit::cover, Picture::Fit::stretch}) {
        const Rect place(column(4) + 80 + float(at++) * 110, 375, 100, 100);
        root.make<ColorRect>("Ground", Color(1, 1, 1, 0.08f)).set_rect(place);
        root.make<Picture>("Picture", texture, fit).set_rect(place);
    }
    // Both ends have the same red and only alpha falls to 0, so the fade does not darken on its
    // way.
    root.make<Gradient>("Shade", Color(0.8f, 0.2f, 0.26f), Color(0.8f, 0.2f, 0.26f, 0), true)
        .set_rect({column(4) + 80, 490, 320, 40});
    root.make<Gradient>("Shade", Color(0, 0, 0, 0), Color(0, 0, 0, 1), false).set_rect({column(4) + 80, 540, 320, 85});

    auto& faded = root.make<Panel>("Faded");
    faded.set_rect({column(0), 650, 470, 90});
    // Set on the panel, to show how opacity reaches the buttons inside. The tinted one has its own
    // tint on top of that.
    faded.set_opacity(0.4f);
    faded.make<Button>("Inside", "흐린 상자 안").set_rect({20, 20, 200, 50});
    auto& tinted = faded.make<Button>("Tinted", "물들인 단추");
    tinted.set_rect({240, 20, 200, 50});
    tinted.set_tint({1, 0.86f, 0.55f});
    for (int i = 0; i < 5; ++i) {
        auto& scaled = root.make<Button>("Scaled", "크기");
        scaled.set_rect({column(2) + float(i) * 110, 660, 100, 50});
        // Scales 0.6, 0.75, 0.9, 1.05 and 1.2 on rects of equal size, so the differences come from
        // the scale alone.
        scaled.set_scale(0.6f + float(i) * 0.15f);
    }
}

// Four blocks, one for each font, with the same six lines. Letters that a font lacks have to come
// through the fallbacks set up in face(), so a gap in the chain shows up here; the last line does
// the same for signs and emoji.
inline void five_languages(Node& under) {
    Control& root = page(under);
    const char* faces[] = {"ui_font.otf", "ui_bold.otf", "ui_black.otf", "ui_display.ttf"};
    const char* texts[] = {"한국어 2루 주자가 홈으로 뜁니다! 삼진 아웃 뷁 쮧", "English: Runner on second, two outs. 0123456789",
                           "日本語 二塁ランナーがホームへ、投球モード", "简体中文 投手准备投球，跑垒员离垒", "繁體中文 投手準備投球，跑壘員離壘",
                           "Ⅱ ▶ ▲ ▼ ◎ ♥ ★ ✓ › · … → ↑ ↓ ← ↖ ↗ ↙ ↘ ° − — 💎 🔒 ‘ ’ × ≤"};
    for (int f = 0; f < 4; ++f) {
        auto font = face(faces[f]);
        label(root, faces[f], {40, 14 + float(f) * 220, 400, 20}, 14);
        for (int i = 0; i < 6; ++i) {
            auto& line = root.make<Label>("Line", texts[i]);
            line.set_font(font);
            line.set_font_size(i % 2 ? 22 : 26);
            line.set_rect({i < 3 ? 40.0f : 800.0f, 36 + float(f) * 220 + float(i % 3) * 52, 740, 44});
            // A faint box round each line makes its rect visible, so that the text's place within
            // it can be judged.
            line.set_box(StyleBox::flat({1, 1, 1, 0.05f}));
        }
    }
}

// Text drawn straight on the canvas over grass: each size once with an outline and once without,
// then three very large texts below. The outline widens in steps with the size: 2 below 20, 4
// below 40, 9 from there on.
inline void outlined_text(Node& under) {
    auto& root = page(under);
    root.make<ColorRect>("Grass", Color(0.36f, 0.55f, 0.28f)).fill_parent();
    root.make<Drawn>("Text", [](Canvas& canvas) {
        // Looked up inside the painter, which therefore captures nothing from the builder.
        const auto black = face("ui_black.otf"), bold = face("ui_bold.otf");
        float y = 30;
        for (const float size : {12.0f, 14.0f, 16.0f, 18.0f, 22.0f, 26.0f, 32.0f, 42.0f, 54.0f, 72.0f}) {
            const std::string text = "완벽한 포구! " + std::to_string(int(size));
            canvas.text({30, y}, text, *black, size, Color::hex("#f1eee5"),
                        size < 20   ? 2
                        : size < 40 ? 4
                                    : 9,
                        {0, 0, 0, 0.7f});
            canvas.text({760, y}, text + " PLAY BALL", *bold, size, Color::hex("#f1eee5"));
            // Moves down by 1.25 times the size plus 14: 29 after size 12, 104 after size 72.
            // After all ten sizes y is 555, clear of the line at 640.
            y += size * 0.35f + 14 + size * 0.9f;
        }
        canvas.text({30, 640}, "전력질주 100", *black, 100, Color::hex("#f1eee5"), 9, {0, 0, 0, 0.5f});
        canvas.text({20, 850}, "홈런 200", *black, 200, Color::hex("#ffc83d"), 16, {0.1f, 0.05f, 0, 0.85f});
        canvas.text({800, 850}, "48", *black, 360, Color::hex("#ffffff"), 16, {0.1f, 0.05f, 0, 0.85f});
    });
}

// Every basic shape of the canvas on one page: boxes, lines, discs, arcs, filled polygons,
// outlines and shadows. The painter captures nothing and works with fixed places, so each draw
// gives the same picture.
inline void forms(Node& under) {
    auto& root = page(under);
    root.make<Drawn>("Forms", [](Canvas& canvas) {
        const Color white(1, 1, 1), red = Color::hex("#ce3443"), glass(0.06f, 0.08f, 0.12f, 0.62f),
                                    gold = Color::hex("#ffc83d");
        // Rounded boxes from square to pill, thin and thick borders.
        for (int i = 0; i < 8; ++i) {
            // Border widths run 1, 2, 3, 4 and then again, so thin and thick borders meet both
            // small and large radii.
            const float radius[] = {0, 2, 6, 12, 14, 20, 30, 999};
            canvas.rounded({20 + float(i) * 130, 20, 116, 60}, glass, radius[i], white.with_alpha(0.85f),
                           float(i % 4) + 1);
            canvas.rounded({20 + float(i) * 130, 90, 116, 40}, red, radius[i]);
        }
        // Lines of growing width, as bare strokes and as figures.
        for (int i = 0; i < 10; ++i)
            canvas.line({20, 150 + float(i) * 14}, {300, 165 + float(i) * 14}, white, 0.5f + float(i) * 0.5f);
        // The last point repeats the first, which closes the figure without the closing flag that
        // other polylines here use.
        const Vec2 shield[] = {{16, 2}, {29, 7}, {27, 21}, {22, 27}, {16, 31}, {10, 27}, {5, 21}, {3, 7}, {16, 2}};
        for (int i = 0; i < 4; ++i) {
            // Scales 0.6, 1.08, 1.94 and 3.5. The stroke grows along but does not fall below 1;
            // the smallest comes to 1.02. The offset below grows with the square of i, because
            // each shield needs more room than the one before.
            const float scale = 0.6f * std::pow(1.8f, float(i));
            std::vector<Vec2> points;
            for (const Vec2& p : shield)
                points.push_back(Vec2(320 + float(i * i) * 22 + 30 * float(i), 150) + p * scale);
            canvas.polyline(points, gold, std::max(1.0f, 1.7f * scale));
        }
        // Discs, rings, arcs.
        for (int i = 0; i < 6; ++i) canvas.circle({640 + float(i) * 50, 180}, 2 + float(i) * 4, white);
        for (int i = 0; i < 6; ++i) canvas.ring({640 + float(i) * 60, 250}, 6 + float(i) * 4, red, 1 + float(i));
        // The two angles are start and end in radians, not start and length: from -90 to 180
        // degrees, three quarters of a circle.
        canvas.arc({1000, 240}, 50, -float(PI) / 2, float(PI), gold, 10);
        canvas.arc({1000, 240}, 34, 0, float(PI) * 1.5f, white, 4, 40);
        // Sixteen dashes round one circle: 0.3927 is about an eighth of PI, or 22.5 degrees, and
        // each dash covers 0.2 of it, leaving a gap of nearly the same length.
        for (int i = 0; i < 16; ++i)
            canvas.arc({1130, 240}, 50, float(i) * 0.3927f, float(i) * 0.3927f + 0.2f, white, 3);
        // Concave polygons: arrowhead, wheel sectors, home plate, star, glove.
        const auto arrow = [&](Vec2 at, float s, const Color& color) {
            // The third point is a notch pulled in to 0.45, which makes the shape concave. The
            // half-clear copies below would show any spot that is filled twice.
            canvas.polygon(
                {at + Vec2(0, -1) * s, at + Vec2(0.8f, 0.9f) * s, at + Vec2(0, 0.45f) * s, at + Vec2(-0.8f, 0.9f) * s},
                color);
        };
        for (int i = 0; i < 4; ++i)
            arrow({60 + float(i) * 90, 400}, 12 + float(i) * 10, i % 2 ? red.with_alpha(0.5f) : red);
        for (int i = 0; i < 4; ++i) {
            std::vector<Vec2> sector;
            // A quarter turn less 0.05 at each end, so neighbouring sectors stand 0.1 radians
            // apart.
            const float from = float(i) * float(PI) / 2 + 0.05f, to = from + float(PI) / 2 - 0.1f;
            for (int k = 0; k <= 12; ++k)
                sector.push_back(Vec2(520, 420) + 100.0f * Vec2(std::cos(from + (to - from) * float(k) / 12),
                                                                std::sin(from + (to - from) * float(k) / 12)));
            // The inner arc runs backwards. The 13 outer and 13 inner points then form one
            // ring-shaped outline that does not cross itself.
            for (int k = 12; k >= 0; --k)
                sector.push_back(Vec2(520, 420) + 45.0f * Vec2(std::cos(from + (to - from) * float(k) / 12),
                                                               std::sin(from + (to - from) * float(k) / 12)));
            canvas.polygon(sector, i == 1 ? red : glass);
            canvas.polyline(sector, white.with_alpha(0.5f), 2, true);
        }
        std::vector<Vec2> star;
        for (int i = 0; i < 10; ++i) {
            // Ten points, 36 degrees apart, alternately 80 and 30 from the middle. Starting at -90
            // degrees puts a tip at the top, since y grows downwards.
            const float angle = float(i) * float(PI) / 5 - float(PI) / 2, r = i % 2 ? 30 : 80;
            star.push_back(Vec2(740, 420) + r * Vec2(std::cos(angle), std::sin(angle)));
        }
        canvas.polygon(star, gold);
        const Vec2 glove[] = {{6, 27},  {3, 18},  {4, 12},  {7, 12},  {8, 19},  {8, 6},  {11, 4},
                              {13, 6},  {13, 16}, {14, 3},  {18, 3},  {19, 17}, {20, 5}, {24, 5},
                              {24, 18}, {26, 10}, {29, 11}, {28, 23}, {22, 29}};
        std::vector<Vec2> hand;
        // The points lie on a small grid and are enlarged six times. The deep, narrow notches
        // between the fingers are a hard case for filling a concave outline.
        for (const Vec2& p : glove) hand.push_back(Vec2(860, 320) + p * 6.0f);
        canvas.polygon(hand, Color::hex("#a96e4f"));
        // Traces the same points as the fill, so an edge that was filled wrongly stands out
        // against the line.
        canvas.polyline(hand, Color::hex("#f1eee5"), 3, true);
        canvas.polygon({{1100, 340}, {1200, 340}, {1200, 400}, {1150, 450}, {1100, 400}}, white);
        // Outlines and shadows.
        canvas.rect_outline({1240, 340, 120, 80}, white, 1);
        canvas.rect_outline({1380, 340, 120, 80}, white, 4);
        for (int i = 0; i < 4; ++i) {
            // Radii 0, 10, 20 and full round, with shadows of 6, 14, 22 and 30, to show that a
            // shadow follows the corners of its box.
            StyleBox box = StyleBox::flat(Color::hex("#f1ede3"), i == 3 ? 999.0f : float(i) * 10);
            box.shadow = {0, 0, 0, 0.6f};
            box.shadow_size = 6 + float(i) * 8;
            canvas.box(box, {60 + float(i) * 160, 580, 100, 100});
        }
        // A sharp notch at (760, 640) between two long points, in a colour that is partly clear,
        // so that a doubled or missing triangle would show.
        canvas.polygon({{700, 600}, {1000, 560}, {760, 640}, {1010, 700}, {720, 660}}, red.with_alpha(0.7f));
    });
}

// Shows what lies above the page: a list dropped open and a dialog, both at once. The order of the
// calls matters, since the list is opened last.
inline void open_list_and_dialog(Node& under) {
    Control& root = page(under);
    auto& chooser = root.make<OptionButton>("Chooser");
    std::vector<std::string> items;
    // With 61 entries at a text size of 22 the open list would need more than 1300 units, and the
    // page has 900, so it cannot show them all.
    for (int i = 0; i < 61; ++i) items.push_back("등번호 " + std::to_string(i));
    chooser.set_items(items);
    chooser.select(17);
    chooser.set_rect({100, 300, 260, 52});
    auto& dialog = root.make<ConfirmDialog>("Quit", "달보린", "달보린을 종료할까요?", "종료", "계속");
    // Added after the dialog and placed near the middle of the page, so the picture shows which of
    // the two is on top once the dialog is open.
    root.make<Button>("Over", "위에 있는 단추").set_rect({720, 400, 200, 52});
    dialog.open();
    chooser.open_list();
}

// A button's drawn frame: lies behind its text, takes no pointer, is drawn anew when the button's state changes.
class CutFrame : public Control {
public:
    // Has to be made as a child of the button that it is given: it fills its parent, and it reads
    // the button at each frame through a reference.
    CutFrame(Button& button, bool selected) : _button(button), _selected(selected) {
        pointer_use = PointerUse::ignore;
        set_behind_parent(true);
        set_frame_steps(true);
        fill_parent();
    }
    void frame_step(double) override {
        // exchange() stores the new state and returns the old one, so a redraw is asked for only
        // in the frame in which the state changes.
        if (std::exchange(_state, _button.state()) != _button.state()) request_redraw();
    }
    void draw(Canvas& canvas) override {
        const Vec2 size = canvas.size();
        // A fifth of the height, at most 14: a row of 70 gives 14, one of 40 would give 8. The
        // corners at the top right and the bottom left are cut.
        const float cut = std::min(0.2f * size.y, 14.0f);
        const Vec2 shape[] = {{0, 0}, {size.x - cut, 0}, {size.x, cut}, size, {cut, size.y}, {0, size.y - cut}};
        canvas.polygon(shape, _selected ? Color::hex("#293944") : Color::hex("#17212b"));
        canvas.polyline(shape, Color::hex("#34434f"), 1, true);
        // A red strip 3 units wide along the left edge marks the selected row.
        if (_selected) canvas.rect({0, 0, 3, size.y}, Color::hex("#ce3443"));
    }

private:
    Button& _button;
    bool _selected;
    ControlState _state = ControlState::normal;
};

// A menu over a bright picture: shades, drawn frames, a table of computed rectangles, big figures.
inline void menu_page(Node& under) {
    // Children lie over those made before them, so the order here is picture, shade, then text and
    // tables.
    Control& root = page(under);
    Image park(160, 90, {0.35f, 0.6f, 0.3f});
    // The upper half becomes a sky that brightens towards the horizon, red from 0.45 to about 0.8;
    // the lower half keeps the green of the constructor.
    for (int y = 0; y < 45; ++y) {
        for (int x = 0; x < 160; ++x) park.set(x, y, {0.45f + float(y) * 0.008f, 0.65f + float(y) * 0.004f, 0.9f});
    }
    // The image is 160 x 90 and the page 1600 x 900: the same shape, so cover crops nothing.
    root.make<Picture>("Park", Texture::of(park), Picture::Fit::cover).fill_parent();
    root.make<Gradient>("Shade", Color(0.05f, 0.07f, 0.1f, 0.95f), Color(0.05f, 0.07f, 0.1f, 0.1f), true).fill_parent();
    auto& title = root.make<Label>("Title", "정규 시즌");
    title.set_font(face("ui_black.otf"));
    title.set_font_size(54);
    title.set_rect({60, 40, 600, 70});
    auto& line = root.make<Label>("Line", "7위 · 12승 9패 · 다음 경기 3일 뒤");
    line.set_font(face("ui_font.otf"));
    line.set_text_color(Color::hex("#9daab5"));
    line.set_rect({60, 108, 600, 32});
    const char* rows[] = {"경기 시작", "선수단", "육성 훈련", "상점", "기록실", "설정"};
    for (int i = 0; i < 6; ++i) {
        auto& button = root.make<Button>("Row", rows[i]);
        button.set_rect({60, 180 + float(i) * 84, 380, 70});
        // The button's own box is clear, because the CutFrame below lies behind the button and
        // would be hidden by a filled one. The box still gives the text its margins.
        button.set_box(StyleBox::flat({0, 0, 0, 0}, 0, {0, 0, 0, 0}, 0, Sides(24, 4)));
        button.set_align(Align::begin);
        button.set_font_size(i == 0 ? 30 : 24);
        button.make<CutFrame>("GameFrame", button, i == 0);
    }
    const char* heads[] = {"타율", "홈런", "타점", "도루"};
    const char* figures[] = {".312", "24", "87", "11"};
    for (int i = 0; i < 4; ++i) {
        // Cards are 164 wide and 180 apart. The last ends at 520 + 540 + 164 = 1224, the same
        // right edge as the bands of the table below.
        const float x = 520 + float(i) * 180;
        root.make<Panel>("Card", StyleBox::flat({0.09f, 0.13f, 0.17f, 0.92f}, 2, Color::hex("#3c4b57"), 1))
            .set_rect({x, 180, 164, 130});
        auto& figure = root.make<Label>("Figure", figures[i]);
        figure.set_font(face("ui_display.ttf"));
        figure.set_font_size(54);
        figure.set_align(Align::middle);
        figure.set_rect({x, 196, 164, 64});
        auto& head = root.make<Label>("Head", heads[i]);
        head.set_font_size(18);
        head.set_text_color(Color::hex("#9daab5"));
        head.set_align(Align::middle);
        head.set_rect({x, 264, 164, 30});
    }
    const char* names[] = {"1 김도현", "2 Rodriguez, Alexander", "3 박지훈", "4 鈴木一郎", "5 이서준"};
    for (int i = 0; i < 5; ++i) {
        const float y = 340 + float(i) * 52;
        root.make<ColorRect>("Band", i % 2 ? Color(0.05f, 0.07f, 0.1f, 0.7f) : Color(0.09f, 0.13f, 0.17f, 0.85f))
            .set_rect({520, y, 704, 50});
        auto& name = root.make<Label>("Name", names[i]);
        // The name has 220 units and ends at 760, where the figures begin; a longer one is cut and
        // does not run into them.
        name.set_fit(Label::Fit::cut);
        name.set_rect({540, y, 220, 50});
        for (int k = 0; k < 4; ++k) {
            // Made-up figures from 0 to 96 that are the same at each run, so the pictures can be
            // compared. Row 1, column 3: (37 + 159) % 97 = 2, shown as 2%.
            auto& value = root.make<Label>("Value", std::to_string((i * 37 + k * 53) % 97) + (k == 3 ? "%" : ""));
            value.set_align(Align::end);
            value.set_font_size(20);
            value.set_rect({760 + float(k) * 110, y, 100, 50});
        }
    }
}

// The pages in their order, built at the first call and kept until the program ends, so callers
// may hold on to the reference. A new page has to be entered here to be found.
inline const std::vector<UiScene>& ui_scenes() {
    static const std::vector<UiScene> scenes = {{"controls", every_control},
                                                {"languages", five_languages},
                                                {"outlined_text", outlined_text},
                                                {"forms", forms}, {"menu", menu_page},
                                                {"list_and_dialog", open_list_and_dialog}};
    return scenes;
}

}  // namespace gallery
