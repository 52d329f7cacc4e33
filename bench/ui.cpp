// A lobby page: built anew, drawn for the first time, and drawn again when nothing changed.
#include <benchmark/benchmark.h>

#include "engine/text/text_layout.h"
#include "engine/ui/controls.h"
#include "engine/ui/label3d.h"
#include "engine/ui/ui.h"
#include "support/checkout.h"

namespace {

using namespace engine;

// 150 controls as the lobby makes them: panels with buttons and labels, absolutely placed.
void build_page(Node& under, int round) {
    // Each call hangs one more page under the node and leaves those already there alone, so a
    // caller that wants a single page frees the old one first.
    auto& page = under.make<Control>("Page");
    page.fill_parent();
    // The lambda runs in the first call alone, so later pages are built without loading the font
    // again. The resource root is set before the font is named by a path below it.
    static const std::shared_ptr<Theme> theme = [] {
        files::set_resource_root(checkout::folder());
        auto made = std::make_shared<Theme>();
        made->font = Font::load("assets/ui_bold.otf");
        made->font_size = 22;
        return made;
    }();
    page.set_theme(theme);
    for (int i = 0; i < 50; ++i) {
        // Five columns; i / 5 is a whole-number division and gives the row. For i = 7 that is
        // column 2, row 1, so the panel stands at (640, 105).
        const Vec2 at(float(i % 5) * 310 + 20, float(i / 5) * 85 + 20);
        page.make<Panel>("Panel", StyleBox::flat({0.1f, 0.15f, 0.2f, 0.9f}, 2, {1, 1, 1, 0.2f}, 1))
            .set_rect({at, {300, 78}});
        auto& label = page.make<Label>(
            "Label", "선수 " + std::to_string(i * 7 + round % 100) + " · 타율 .3" + std::to_string(10 + i));
        label.set_rect({at + Vec2(12, 4), {276, 30}});
        auto& button = page.make<Button>("Button", i % 2 ? "선수 등록" : "장비 보기");
        button.set_rect({at + Vec2(12, 36), {180, 38}});
        button.set_font_size(float(18 + i % 3));
        button.set_box(ControlState::normal, StyleBox::flat({0.3f, 0.1f, 0.1f, 0.9f}, 8));
    }
}

// The tree has to stay above the view: members are set up in the order they are declared, and the
// view is made under the tree's root.
struct Screen {
    Tree tree;
    View& view = tree.root().make<View>("Main");
    CanvasList list;
    Screen() {
        view.size = {1920, 1080};
        view.units = {1600, 900};
    }
    void draw() {
        list.clear();
        view.draw_canvas(view, list);
    }
};

void rebuild_page(benchmark::State& state) {
    Screen screen;
    int round = 0;
    // Taking down the old page is timed together with building and drawing the new one. The inner
    // loop ends only if free() takes the child out of children() at once.
    for (auto _ : state) {
        while (!screen.view.children().empty()) screen.view.children().back()->free();
        build_page(screen.view, ++round);
        screen.draw();
    }
    // Read after the loop, from a list that draw() empties first: these are the counts of the last
    // page, not a sum over the rounds.
    state.counters["vertices"] = double(screen.list.vertices.size());
    state.counters["batches"] = double(screen.list.batches.size());
}
BENCHMARK(rebuild_page)->Unit(benchmark::kMicrosecond);

void draw_unchanged_page(benchmark::State& state) {
    Screen screen;
    build_page(screen.view, 0);
    for (auto _ : state) screen.draw();
}
BENCHMARK(draw_unchanged_page)->Unit(benchmark::kMicrosecond);

void find_control(benchmark::State& state) {
    Screen screen;
    build_page(screen.view, 0);
    screen.draw();
    // In the page's units this point is on the button of i = 22, which spans 652 to 832 across and
    // 396 to 434 down.
    for (auto _ : state) benchmark::DoNotOptimize(Ui::of(screen.tree).control_at({700, 400}));
}
BENCHMARK(find_control)->Unit(benchmark::kMicrosecond);

// A licence of 200 KB is broken into lines when its page opens.
void break_long_text(benchmark::State& state) {
    files::set_resource_root(checkout::folder());
    const auto font = Font::load("assets/ui_font.otf");
    // Counts on through the whole run, so no two texts share a numbered line.
    int line = 0;
    for (auto _ : state) {
        state.PauseTiming();
        std::string text;  // of lines that were never shaped before
        while (text.size() < 200'000)
            text += std::to_string(++line) + " Permission is hereby granted, free of charge, to any person\n";
        state.ResumeTiming();
        benchmark::DoNotOptimize(break_lines(*font, text, 16, 300));
    }
}
BENCHMARK(break_long_text)->Unit(benchmark::kMillisecond);

// A word that grows with every picture: each size is drawn anew.
void growing_outlined_word(benchmark::State& state) {
    class Word : public Control {
    public:
        float size = 42;
        void draw(Canvas& canvas) override {
            canvas.text({400, 400}, "완벽한 포구!", *Font::load("assets/ui_black.otf"), size, {}, 9);
        }
    };
    Screen screen;
    build_page(screen.view, 0);
    auto& word = screen.view.make<Word>("Word");
    word.fill_parent();
    screen.draw();
    for (auto _ : state) {
        word.size = word.size > 54 ? 42 : word.size + 0.37f;
        // The size is a plain field that tells nobody of a change, so the redraw is asked for by
        // hand.
        word.request_redraw();
        screen.draw();
    }
}
BENCHMARK(growing_outlined_word)->Unit(benchmark::kMicrosecond)->Iterations(30);  // later on all sizes are known

// The park's board, written anew in the middle of a play.
void board_in_space(benchmark::State& state) {
    files::set_resource_root(checkout::folder());
    Label3D board;
    board.set_font(Font::load("assets/ui_font.otf"));
    board.set_font_size(50);
    // The count is raised before the remainder is taken: 1 to 99, then 0, so the texts repeat
    // after 100 turns.
    int pitches = 0;
    for (auto _ : state)
        board.set_text("1회 초\nAWAY  0     HOME  0\nB 1    S 0    O 0\n투구수  " + std::to_string(++pitches % 100));
}
BENCHMARK(board_in_space)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
