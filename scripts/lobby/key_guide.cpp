// The keys of a match: a keyboard on which each used key wears the colours of the roles that use it, a mouse, and what
// the keys do in words.
#include <algorithm>
#include <cmath>
#include <span>

#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/platform/game_keys.h"

using namespace engine;

namespace {

struct Use {
    std::string keys;  // on the chip; those of the keyboard it lights, with a blank between them
    const char* does;
};
struct Role {
    const char* name;
    uint32_t color;
    int columns;
    std::vector<Use> uses;
};

// The one source for both halves of the page: the keyboard takes its colours from here and the
// lists below take their words. Most key names are asked of game_keys, so the guide follows the
// bindings; those written out by hand have to be kept in step.
std::vector<Role> all_roles() {
    using enum GameKey;
    const auto use = [](GameKey key, const char* does) { return Use{game_keys::name(key), does}; };
    // The third value is how many columns the role takes in the lists. These add up to 7, the
    // number by which pc_keys divides its width.
    return {{"공통", 0x5fa884, 1,
             {{game_keys::fill("{} {} {} {}", {forward, left, back, right}), "이동"},
              {"Esc", "일시정지"},
              use(go_on, "내 차례까지"),
              use(full_screen, "전체 화면")}},
            {"수비", 0xd09a3e, 2,
             {use(catch_ball, "포구"), use(act, "점프 포구"), use(throw_ball, "송구"), use(next_base, "송구할 베이스"),
              use(dive, "다이빙"), use(by_hand, "맨손"), use(toss, "글러브 토스"), use(ask, "공 요청"),
              use(call_time, "타임")}},
            {"주루", 0x5f93cc, 1, {use(slide, "슬라이딩"), use(hold_base, "진루 포기")}},
            {"타자", 0xce3443, 1, {use(act, "스윙"), use(bunt, "번트"), use(grip, "배트 잡기")}},
            {"투수", 0xa184d0, 1,
             {use(act, "투구·릴리스"), {"1 2 3 4", "구종"}, {"Shift 1-3", "견제"}, use(full_effort, "전력")}},
            {"포수", 0x63b5c2, 1, {use(act, "블로킹"), use(throw_ball, "송구"), use(by_hand, "공 줍기")}}};
}

struct Cap {
    std::string_view key;
    float breadth;  // of a letter's
};
// The breadths of this row and of the next two add up to 11.5, which makes their right edges line
// up. The names must match the words in Use::keys exactly, or a key stays dark.
constexpr Cap NUMBERS[] = {{"Esc", 1.5f}, {"1", 1}, {"2", 1}, {"3", 1}, {"4", 1},
                           {"5", 1},      {"6", 1}, {"7", 1}, {"8", 1}, {"F11", 2}};
constexpr Cap UPPER[] = {{"Tab", 1.5f}, {"Q", 1}, {"W", 1}, {"E", 1}, {"R", 1}, {"T", 1},
                         {"Y", 1},      {"U", 1}, {"I", 1}, {"O", 1}, {"P", 1}};
constexpr Cap MIDDLE[] = {{"Caps", 1.8f}, {"A", 1}, {"S", 1}, {"D", 1}, {"F", 1},
                          {"G", 1},       {"H", 1}, {"J", 1}, {"K", 1}, {"Enter", 1.7f}};
constexpr Cap LOWER[] = {{"Shift", 2.3f}, {"Z", 1}, {"X", 1}, {"C", 1}, {"V", 1},
                         {"B", 1},        {"N", 1}, {"M", 1}, {",", 1}, {".", 1}};
constexpr Cap LAST[] = {{"Ctrl", 1.5f}, {"Alt", 1.3f}, {"Space", 6.2f}, {"Alt", 1.3f}};
constexpr std::span<const Cap> ROWS[] = {NUMBERS, UPPER, MIDDLE, LOWER, LAST};
// LETTER is the step from one letter to the next and includes the gap, so the cap itself is 72
// wide.
constexpr float LETTER = 80, GAP = 8, CHIP = 38;

// Blanks around both texts make it match whole words alone. Thus "F" isn't lit by "F11", "1 2 3 4"
// lights four caps, and "Shift 1-3" lights Shift but not 1.
bool lights(const Use& use, std::string_view key) {
    const std::string list = " " + use.keys + " ", one = " " + std::string(key) + " ";
    return list.find(one) != std::string::npos;
}

void cap(PageSheet& page, const std::vector<Role>& roles, const Cap& cap, const PageSheet::Rect& place) {
    std::vector<Color> colors;
    for (const Role& role : roles) {
        // A role adds its colour once, however many of its uses share the key.
        if (std::ranges::any_of(role.uses, [&](const Use& use) { return lights(use, cap.key); })) {
            colors.push_back(ui_kit::rgb(role.color));
        }
    }
    page.panel(place, colors.empty() ? ui_kit::rgb(0x111920) : ui_kit::rgb(0x22303c), game_ui::LINE);
    // The name's room ends 46 below the cap's top and the coloured strips begin at 48, so they
    // don't touch.
    const PageSheet::Rect room(place.position + Vec2(12, 4), place.size - Vec2(16, 18));
    page.label(std::string(cap.key), room, colors.empty() ? 18 : 22,
               colors.empty() ? ui_kit::rgb(0x56636e) : game_ui::TEXT)
        .set_translate(false);
    // The strips share the cap's width. A letter used by two roles has 52 to share, 26 for each,
    // of which 22 is drawn. The lower bound of 1 avoids dividing by zero on a key that nobody
    // uses.
    const float breadth = (place.size.x - 20) / std::max(1.0f, float(colors.size()));
    float x = place.position.x + 10;
    for (const Color& color : colors) {
        page.line({x, place.end().y - 12, breadth - 4, 5}, color);
        x += breadth;
    }
}

// The corner is taken by value because it moves down with the rows. Both caps named "Alt" would
// light together, as the name is all that is compared.
void keyboard(PageSheet& page, const std::vector<Role>& roles, Vec2 at) {
    for (const auto& row : ROWS) {
        float x = at.x;
        for (const Cap& one : row) {
            cap(page, roles, one, {x, at.y, one.breadth * LETTER - GAP, 60});
            x += one.breadth * LETTER;
        }
        at.y += 60 + GAP;
    }
}

class Mouse : public Control {
public:
    Mouse() { pointer_use = PointerUse::ignore; }
    void draw(Canvas& canvas) override {
        const Vec2 size = canvas.size();
        const Color edge = ui_kit::rgb(0x5d7080);
        // Half the width as the corner's radius makes both ends of the mouse fully round.
        ui_kit::rounded(canvas, Rect(Vec2(0.0f), size), ui_kit::rgb(0x22303c), size.x / 2, edge, 3);
        canvas.line({0, 0.42f * size.y}, {size.x, 0.42f * size.y}, edge, 3);
        canvas.line({size.x / 2, 0}, {size.x / 2, 0.42f * size.y}, edge, 3);
        // The wheel is drawn last, over the line that parts the two buttons.
        ui_kit::rounded(canvas, {size.x / 2 - 8, 0.14f * size.y, 16, 46}, ui_kit::rgb(0xa9b6c0), 8);
    }
};

void mouse(PageSheet& page, const Vec2& middle) {
    constexpr Vec2 size(150, 226);
    const float top = middle.y - size.y / 2, room = 186;
    page.paper.make<Mouse>("Mouse").set_rect({{middle.x - size.x / 2, top}, size});
    // Takes the left edge of the text. On the left side this lies a whole room's width further
    // out, and the text is aligned to its end, so on both sides the words stand 16 from the mouse.
    const auto button = [&](const char* name, const char* does, float x, Align across) {
        page.muted(name, {x, top + 4, room, 28}, 19, across);
        page.label(does, {x, top + 32, room, 60}, 21, game_ui::TEXT, across).set_fit(Label::Fit::wrap);
    };
    button("왼쪽", "포구 · 송구", middle.x - size.x / 2 - 16 - room, Align::end);
    button("오른쪽", "다이빙 · 슬라이딩", middle.x + size.x / 2 + 16, Align::begin);
    page.muted("움직이면 시점", {middle.x - 190, top + size.y + 12, 380, 34}, 21, Align::middle);
}

void use_row(PageSheet& page, const Use& use, const Vec2& at, float width) {
    const bool letter = use.keys.size() == 1;
    // A single letter gets a square chip; longer names grow by 11.5 a character. "Esc" gives 56.5
    // and "Shift 1-3" gives 125.5. The length is counted in bytes, which fits plain Latin names.
    const float chip = letter ? CHIP : 22 + 11.5f * float(use.keys.size());
    page.panel({at.x, at.y, chip, CHIP}, ui_kit::rgb(0x22303c), game_ui::LINE);
    Label& keys = page.label(use.keys, {at.x, at.y, chip, CHIP}, 19, game_ui::TEXT, Align::middle);
    keys.set_translate(false);
    // The text begins 10 after the chip and ends 4 before the column does, so a long key name
    // leaves its description less room.
    Label& does = page.muted(use.does, {at.x + chip + 10, at.y, width - chip - 14, CHIP});
    // As large on a phone, whose letters are larger elsewhere: there it has no keys to be looked up.
    for (Label* const label : {&keys, &does}) label->set_font_size(19);
}

}  // namespace

void lobby_pages::pc_keys(PageSheet& page) {
    // The page is laid out 1500 wide and centred, with words as the height of the line between
    // pictures and lists. At a height of 900 it is 500: the keyboard starts at 128 and its five
    // rows end at 460. On a taller page everything moves down by half of what is added.
    const float left = (page.w - 1500) / 2, words = 500 + (page.h - 900) / 2;
    const std::vector<Role> roles = all_roles();
    keyboard(page, roles, {left, words - 372});
    mouse(page, {left + 1230, words - 216});
    page.line({left, words, 1500, 1});

    // The 7 is the sum of the columns in all_roles. A new role, or a wider one, has to change it,
    // or the lists run past the right end.
    constexpr float column = 1500.0f / 7;
    float x = left;
    for (const Role& role : roles) {
        page.line({x, words + 30, 6, 32}, ui_kit::rgb(role.color));
        page.label(role.name, {x + 18, words + 22, column * float(role.columns) - 24, 48}, 27);
        // Rounded up, so that the last column may be the shorter one. Nine uses in two columns
        // make five rows.
        const size_t high = (role.uses.size() + size_t(role.columns) - 1) / size_t(role.columns);
        for (size_t i = 0; i < role.uses.size(); ++i) {
            // Fills a column downwards before it starts the next: with five rows, index 7 stands
            // in column 1, row 2.
            use_row(page, role.uses[i], {x + column * float(i / high), words + 90 + 58 * float(i % high)}, column);
        }
        x += column * float(role.columns);
    }
}
