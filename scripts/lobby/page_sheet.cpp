/*
 * Makes the parts of lobby pages as children of paper, from single texts and buttons up to the
 * backdrop, header and footer. Most parts come down to two makers: texts go through label() and
 * things to press through button(), so the rules for letter sizes, fonts and skins stand in one
 * place each. Handlers made here refer to the menu and keep their own copy of a page's id, so they
 * do not need the sheet once the page is built. Parts that lie over others are made after them.
 */
#include "scripts/lobby/page_sheet.h"

#include <algorithm>
#include <cmath>

#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/page_button.h"
#include "scripts/lobby/previews.h"
#include "scripts/lobby/studio.h"
#include "scripts/platform/game_glyph.h"
#include "scripts/platform/i18n.h"

using namespace engine;

static constexpr const char* EVENING = "assets/menu/stadium_evening.jpg";
static constexpr float LEAST_LETTERS = 10;     // points, where their place is as high
static constexpr Color NIGHT(0.02f, 0.035f, 0.05f);

std::string grouped(int64_t amount) {
    std::string digits = std::to_string(amount);
    // Works from the right, so the places still to come do not shift: 1234567 gets a comma at 4,
    // then at 1, and reads 1,234,567. Up to three digits stay as they are.
    for (size_t at = digits.size(); at > 3;) digits.insert(at -= 3, ",");
    return digits;
}

// --- texts

static std::shared_ptr<Font> face(float size) {
    // Goes by the size that was asked for, not the one label() may raise it to, so a text keeps
    // its weight on a small screen.
    return size >= 42 ? ui_kit::black() : size >= 26 ? ui_kit::bold() : ui_kit::regular();
}

Label& PageSheet::label(std::string text, const Rect& place, float size, const Color& color, Align across) {
    Label& made = paper.make<Label>("Label", std::move(text));
    made.set_rect(place);
    made.set_font(face(size));
    // Raised to the least size for letters, but not beyond 95 percent of the place's height, and
    // never made smaller than asked. If pixel() is 3, size 20 becomes 30 in a place 36 high, and
    // 24.7 in one 26 high.
    made.set_font_size(std::max(size, std::min(LEAST_LETTERS * lobby.pixel(), 0.95f * place.size.y)));
    made.set_text_color(color);
    made.set_align(across);
    // Cut unless the caller sets another fit on the label it gets back, as longer notes do to
    // wrap.
    made.set_fit(Label::Fit::cut);
    return made;
}

Label& PageSheet::muted(std::string text, const Rect& place, float size, Align across) {
    return label(std::move(text), place, size, game_ui::MUTED, across);
}

void PageSheet::title(std::string text, const Vec2& at, float width) {
    label(std::move(text), {at, Vec2(width, 48)}, 31);
    line({at + Vec2(0, 54), Vec2(34, 3)}, game_ui::RED);
}

// The caption takes 43 percent and the value starts at 44: of 500 units, 215 for the caption and
// 280 for the value from 220 on.
void PageSheet::row(std::string caption, std::string value, const Vec2& at, float width) {
    muted(std::move(caption), {at, Vec2(width * 0.43f, 48)}, 21);
    label(std::move(value), {at + Vec2(width * 0.44f, 0), Vec2(width * 0.56f, 48)}, 24);
    line({at + Vec2(0, 54), Vec2(width, 1)});
}

// --- to press

Button& PageSheet::button(std::string text, const Rect& place, Do act, std::string_view kind, bool selected) {
    PageButton& made = paper.make<PageButton>(text, text);
    made.set_rect(place);
    game_ui::skin(made, kind, selected);
    // On a phone as large as the notes beside it, where there is room.
    const float breadth = ui_kit::bold()->width(i18n::translated(made.text()), 1);
    // The size at which the text fills three quarters of the button: 300 wide with a breadth of 9
    // gives 25. An empty text has no breadth, and the floor of 1 keeps the division sound.
    const float fitting = 0.75f * place.size.x / std::max(1.0f, breadth);
    made.set_font_size(std::max(23.0f, std::min(LEAST_LETTERS * lobby.pixel(), fitting)));
    // The size does not fall below 23 even where less would fit, so a long text may have to be
    // cut.
    made.set_cut(true);
    made.pressed.connect(std::move(act));
    return made;
}

Button& PageSheet::link(std::string text, const Rect& place, PageId page, std::string_view kind) {
    return button(std::move(text), place, [&menu = lobby, page] { menu.open_page(page); }, kind);
}

Button& PageSheet::choice(std::string text, const Rect& place, bool chosen, Do act) {
    return button(std::move(text), place, std::move(act), chosen ? "primary" : "row");
}

Button& PageSheet::tab(std::string text, const Rect& place, bool chosen, Do act) {
    return button(std::move(text), place, std::move(act), "tab", chosen);
}

void PageSheet::tabs(std::initializer_list<Way> ways) {
    // Few tabs do not stretch: three on a page 1920 wide would get 608 each and keep to 260. Many
    // share the width evenly.
    const float pitch = std::min(260.0f, (w - 96) / float(ways.size()));
    float x = 48;
    for (const auto& [text, page] : ways) {
        tab(text, {x, 130, pitch - 8, 62}, page == lobby.state.page,
            [&menu = lobby, page = page] { menu.swap_page(page); });
        x += pitch;
    }
    line({48, 198, w - 96, 1});
}

// Hands on only -1 or +1; the limits of the value and showing the new one are up to the caller's
// step.
void PageSheet::stepper(std::string text, std::string value, const Rect& place, std::function<void(int)> step) {
    panel(place);
    const Vec2 key(84, 64), at = place.position;
    // Counted back from the right edge, the three parts meet without a gap: minus from -280 to
    // -196, the value up to -84, plus up to 0.
    const float top = at.y + (place.size.y - key.y) / 2, right = place.end().x - 14;
    label(std::move(text), {at.x + 22, at.y, place.size.x - 330, place.size.y});
    button("−", {right - 280, top, key.x, key.y}, [step] { step(-1); });
    label(std::move(value), {right - 196, at.y, 112, place.size.y}, 26, game_ui::TEXT, Align::middle);
    button("+", {right - key.x, top, key.x, key.y}, [step] { step(1); });
}

// --- grounds and pictures

Panel& PageSheet::panel(const Rect& place, const Color& fill, const Color& border) {
    Panel& made = paper.make<Panel>("Panel", ui_kit::panel(game_ui::surface(fill), 2, border));
    made.pointer_use = PointerUse::ignore;
    made.set_rect(place);
    return made;
}

void PageSheet::line(const Rect& place, const Color& color) {
    ColorRect& made = paper.make<ColorRect>("Line", color);
    made.pointer_use = PointerUse::ignore;
    made.set_rect(place);
}

void PageSheet::picture(const std::string& file, const Rect& place, float opacity) {
    Picture& made = paper.make<Picture>("Picture", Texture::load(file), Picture::Fit::cover);
    made.set_rect(place);
    made.set_opacity(opacity);
}

void PageSheet::art(const std::string& file, const Rect& place, float opacity) {
    constexpr Color dark(0.03f, 0.05f, 0.07f);
    picture(file, place, opacity);
    // Over the picture and almost opaque at its far end, so that words there can be read.
    game_ui::gradient(paper, place, dark.with_alpha(0.1f), dark.with_alpha(0.94f));
}

void PageSheet::glyph(std::string_view symbol, const Rect& place, const Color& color) {
    paper.make<GameGlyph>("Glyph", std::string(symbol), color).set_rect(place);
}

namespace {

// A soft pool of light on the floor, with a ring round it.
class StageFloor : public Control {
public:
    StageFloor() { pointer_use = PointerUse::ignore; }
    void draw(Canvas& canvas) override {
        const Vec2 size = canvas.size(), centre = size * Vec2(0.5f, 0.88f);
        constexpr int rings = 14;
        // From the largest to the smallest, each a little stronger: the alpha goes from about
        // 0.001 at the rim to 0.018. The middle lies under all fourteen, so the light gathers
        // there and has no hard edge.
        for (int i = rings; i >= 1; --i) {
            const float share = float(i) / rings;
            canvas.polygon(_ellipse(centre, size * Vec2(0.32f, 0.04f) * share),
                           Color(0.55f, 0.66f, 0.72f, 0.018f * float(rings + 1 - i) / rings));
        }
        canvas.polyline(_ellipse(centre, size * Vec2(0.34f, 0.05f)), Color(0.5f, 0.6f, 0.68f, 0.22f), 1, true);
        // A short stroke on either side of the ring, from 4 to 19 percent of the width and from 81
        // to 96.
        for (const float from : {0.04f, 0.81f}) {
            canvas.line({from * size.x, centre.y}, {(from + 0.15f) * size.x, centre.y}, Color(0.4f, 0.5f, 0.6f, 0.24f));
        }
    }

private:
    static std::vector<Vec2> _ellipse(const Vec2& centre, const Vec2& radii) {
        std::vector<Vec2> points(64);
        // The last point is not the first one again; the outline is closed by the drawing call.
        for (size_t i = 0; i < points.size(); ++i) {
            const float angle = float(TAU) * float(i) / float(points.size());
            points[i] = centre + radii * Vec2(std::cos(angle), std::sin(angle));
        }
        return points;
    }
};

}  // namespace

void PageSheet::stage(const Rect& place) {
    game_ui::gradient(paper, place, Color(0.16f, 0.21f, 0.25f, 0.3f), Color(0.04f, 0.07f, 0.1f, 0));
    paper.make<StageFloor>("Stage").set_rect(place);
}

// Paper owns only the window. The studio is referred to, so it has to outlive the page.
void PageSheet::show(Studio& studio, const Rect& place) {
    paper.add(std::make_unique<StudioWindow>(studio)).set_rect(place);
}

// --- what all pages have

namespace {

// From nothing to dusk and back, in one drawing: two of their own could overlap by a pixel.
class Dusk : public Control {
public:
    Dusk(float rises, const Color& color) : _rises(rises), _color(color) { pointer_use = PointerUse::ignore; }
    void draw(Canvas& canvas) override {
        const Color none = _color.with_alpha(0);
        // Both parts have the full colour where they meet, at _rises, so no seam shows.
        canvas.gradient({0, 0, _rises, canvas.size().y}, none, _color, true);
        canvas.gradient({_rises, 0, canvas.size().x - _rises, canvas.size().y}, _color, none, true);
    }

private:
    float _rises;  // units from the left
    Color _color;
};

}  // namespace

void PageSheet::backdrop() {
    const Rect whole = lobby.whole_view();
    // At home the player stands in the evening's light on the left, words on the right; so after a match, less bright.
    const bool home = lobby.state.page == "home", evening = home || lobby.state.page == "results";
    // How dark the left edge is, 0 at home, 0.5 after a match and 0.93 elsewhere, and how far down
    // the lower shade begins: at 70 percent of the height at home, at 35 on other pages.
    const float left = home ? 0 : evening ? 0.5f : 0.93f, from = (home ? 0.7f : 0.35f) * whole.size.y;
    paper.make<Picture>("Evening", Texture::load(EVENING), Picture::Fit::stand).set_rect(whole);  // he is on its lawn
    game_ui::gradient(paper, whole, NIGHT.with_alpha(left), NIGHT.with_alpha(evening ? 0.75f : 0.86f), true);
    game_ui::gradient(paper, {whole.position + Vec2(0, from), whole.size - Vec2(0, from)}, NIGHT.with_alpha(0),
                      NIGHT.with_alpha(evening ? 0.7f : 0.92f));
    if (!home) return;
    // The seats behind the words are as grey as they.
    constexpr float rises = 300;
    // The dusk is at its full at 60 percent of the page: at 1920 wide it starts at 852, reaches
    // its full at 1152 and fades out towards the right edge of the view.
    const float from_x = 0.6f * w - rises;
    paper.make<Dusk>("Dusk", rises, NIGHT.with_alpha(0.6f))
        .set_rect({from_x, whole.position.y, whole.end().x - from_x, whole.size.y});
}

// Has three forms: home shows the portrait and the player's name, a page where the menu stays has
// its title alone, and others get a way back before it. Both titles end at w - 616, 52 units short
// of the first purse.
void PageSheet::header(std::string_view title) {
    const Rect whole = lobby.whole_view();
    constexpr Color band(0.025f, 0.04f, 0.06f);
    // Starts at the top of the whole view, which need not be the page's zero; taking that off the
    // height keeps the lower edge at 116.
    game_ui::gradient(paper, {whole.position, {whole.size.x, 116 - whole.position.y}}, band.with_alpha(0.94f),
                      band.with_alpha(0.25f));
    const DemoProfile& profile = lobby.links.profile;
    if (lobby.state.page == "home") {
        show(lobby.previews->portrait(profile.gameplay_character_id()), {40, 20, 64, 64});
        link(profile.player_name.empty() ? "내 선수" : i18n::name(profile.player_name), {114, 22, 270, 64}, "players", "tab");
        label("DALVORIN", {408, 22, 300, 64}, 30).set_font(ui_kit::black());
    } else if (lobby.stays_here()) {
        label(std::string(title), {48, 22, w - 664, 64}, 34);
    } else {
        Button& back = button("", {32, 22, 64, 64}, [&menu = lobby] { menu.handle_back(); }, "tab");
        back.accessible_name = "뒤로";
        back.make<GameGlyph>("Glyph", "back").set_rect({16, 15, 32, 32});
        label(std::string(title), {112, 22, w - 728, 64}, 34);
    }
    _purse("coin", grouped(profile.gold), {w - 564, 22, 212, 64});
    _purse("diamond", grouped(profile.diamonds), {w - 340, 22, 212, 64});
    // The settings page does not offer a way to itself.
    if (lobby.state.page != "settings") {
        Button& gear = link("", {w - 104, 22, 64, 64}, "settings", "tab");
        gear.set_icon(Texture::load("assets/ui/settings_gear.svg"), 30);
        gear.accessible_name = "설정";
    }
    line({40, 103, w - 80, 1});
}

// What the player has, and the way to more of it.
void PageSheet::_purse(std::string_view symbol, std::string amount, const Rect& place) {
    // The button carries no text of its own; the amount is a label laid over it, 58 units in to
    // clear the glyph. Any symbol but "coin" is read out as diamonds.
    Button& purse = link("", place, "exchange", "tab");
    purse.accessible_name = symbol == "coin" ? "코인" : "다이아";
    purse.make<GameGlyph>("Glyph", std::string(symbol), game_ui::TEXT).set_rect({16, 17, 30, 30});
    label(std::move(amount), {place.position + Vec2(58, 0), place.size - Vec2(66, 0)});
}

// Lights the section whose page equals lit; when none does, all four stay unlit.
void PageSheet::footer(std::string_view lit) {
    struct Section {
        PageId page;
        const char *name, *symbol;
    };
    static constexpr Section sections[] = {{"players", "내 선수", "player"},
                                           {"shop", "상점", "shop"},
                                           {"friends", "친구", "friends"},
                                           {"club_home", "구단", "club"}};
    const Rect whole = lobby.whole_view();
    constexpr Color band(0.02f, 0.035f, 0.05f);
    // Reaches from 120 above the page's end down to the end of the whole view, so no bare strip is
    // left where the view is higher than the page.
    game_ui::gradient(paper, {whole.position.x, h - 120, whole.size.x, whole.end().y - h + 120}, band.with_alpha(0),
                      band.with_alpha(0.95f));
    line({40, h - 88, w - 80, 1});
    const float pitch = (w - 80) / float(std::size(sections));
    float x = 40;
    for (const Section& section : sections) {
        Button& button = tab(section.name, {x, h - 78, pitch - 8, 66}, lit == section.page,
                             [&menu = lobby, page = section.page] { menu.open_page(page); });
        // Placed from the middle of the section, so it keeps its distance from there at any width:
        // at 1920 a section is 460 wide and the glyph starts at 136.
        button.make<GameGlyph>("Glyph", section.symbol).set_rect({0.5f * pitch - 94, 20, 26, 26});
        x += pitch;
    }
}
