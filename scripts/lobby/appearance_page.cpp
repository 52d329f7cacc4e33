// Where the player dresses his man: clothes on and off, their colours, and the man himself beside them. Body and face
// are what they are. Only the three athletes have clothes that come apart.
#include "engine/ui/text_controls.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"

using namespace engine;

namespace {

struct Piece {
    const char* name;
    bool WardrobeOptions::*worn;
};
constexpr Piece PIECES[] = {{"유니폼 상의", &WardrobeOptions::jersey},
                            {"유니폼 바지", &WardrobeOptions::trousers},
                            {"수비 글러브", &WardrobeOptions::glove},
                            {"야구 모자", &WardrobeOptions::cap},
                            {"스파이크", &WardrobeOptions::shoes}};

struct Dye {
    const char* name;
    int WardrobeOptions::*color;
    std::span<const modular_equipment::NamedColor> colors;
};
constexpr Dye DYES[] = {{"상의 색상", &WardrobeOptions::jersey_color, modular_equipment::COLORS},
                        {"바지 색상", &WardrobeOptions::trousers_color, modular_equipment::TROUSER_COLORS},
                        {"테두리·옆선 색상", &WardrobeOptions::trim_color, modular_equipment::COLORS}};

OptionButton& list(PageSheet& page, std::vector<std::string> items, int selected, const Rect& place) {
    OptionButton& made = page.paper.make<OptionButton>("List");
    made.set_items(std::move(items));
    made.select(selected);
    made.set_rect(place);
    game_ui::skin(made);
    made.set_font_size(22);
    made.set_list_font_size(22);
    return made;
}

void wear(DemoMenu& menu) {
    menu.previews->outfit().wear(menu.state.outfit);
    menu.rebuild();
}

void save(DemoMenu& menu, Label& status) {
    if (menu.previews->outfit().busy()) return;
    const ProfileResult result = menu.links.profile.set_custom_appearance(menu.state.outfit);
    if (result.ok) menu.show_home();
    else status.set_text(result.message.empty() ? "저장하지 못했습니다" : result.message);
}

void man(PageSheet& page, const Rect& place) {
    OutfitPreview& preview = page.lobby.previews->outfit();
    page.show(preview, {place.position, place.size - Vec2(0, 112)});
    const float top = place.end().y - 100, wide = (place.size.x - 3 * 12) / 4;
    float x = place.position.x;
    const auto key = [&](const char* text, PageSheet::Do act) {
        page.button(text, {x, top, wide, 62}, std::move(act));
        x += wide + 12;
    };
    key("전신", [&preview] { preview.look_at(false); });
    key("얼굴", [&preview] { preview.look_at(true); });
    key("−", [&preview] { preview.zoom(1 / 1.15f); });
    key("+", [&preview] { preview.zoom(1.15f); });
    page.muted("선수를 드래그해 돌려보세요", {place.position.x, top + 64, place.size.x, 36}, 19, Align::middle);
}

void clothes(PageSheet& page, const Rect& place) {
    DemoMenu& menu = page.lobby;
    WardrobeOptions& options = menu.state.outfit.equipment;
    const bool comes_apart = modular_equipment::is_kind(menu.state.outfit.base);
    const float x = place.position.x, half = (place.size.x - 12) / 2;
    float y = place.position.y;

    std::vector<std::string> bases;
    int base = 0;
    for (const auto& [id, title] : character_appearance::BASES) {
        if (id == menu.state.outfit.base) base = int(bases.size());
        bases.emplace_back(title);
    }
    page.label("기본 선수", {x, y, half, 60});
    list(page, std::move(bases), base, {x + half + 12, y, half, 60}).set_disabled(true);
    y += 64;
    Label& hint = page.muted(comes_apart ? "체형에 맞춘 의상을 개별로 입히고 벗길 수 있습니다."
                                         : "기본 선수 장비는 장비 장착 화면에서 변경하세요. 분리형 유니폼은 "
                                           "파이브툴·거포·안방마님에서 지원합니다.",
                             {x, y, place.size.x, 56}, 19);
    hint.set_fit(Label::Fit::wrap);
    y += 62;

    int column = 0;
    for (const Piece& piece : PIECES) {
        const Rect row(x + float(column) * (half + 12), y, half, 60);
        page.panel(row, game_ui::SURFACE, game_ui::LINE);
        CheckButton& toggle = page.paper.make<CheckButton>(piece.name, piece.name);
        toggle.set_rect({row.position + Vec2(16, 0), row.size - Vec2(32, 0)});
        toggle.set_font_size(23);
        toggle.set_on(options.*piece.worn);
        toggle.set_disabled(!comes_apart);
        toggle.toggled.connect([&menu, &options, worn = piece.worn](bool on) {
            options.*worn = on;
            wear(menu);
        });
        column = 1 - column;
        if (column == 0) y += 66;
    }
    y += 72;
    for (const Dye& dye : DYES) {
        page.label(dye.name, {x, y, half, 60}, 22);
        std::vector<std::string> names;
        for (const auto& color : dye.colors) names.emplace_back(color.name);
        OptionButton& colors = list(page, std::move(names), options.*dye.color, {x + half + 12, y, half, 60});
        colors.set_disabled(!comes_apart);
        colors.chosen.connect([&menu, &options, color = dye.color](int index) {
            options.*color = index;
            wear(menu);
        });
        y += 66;
    }
    page.muted(comes_apart ? "의상·장비는 능력치에 영향을 주지 않습니다."
                           : "선수의 외형과 체형은 고정됩니다. 의상과 장비만 변경할 수 있습니다.",
               {x, y, place.size.x, 36}, 19);
}

}  // namespace

namespace lobby_pages {

void begin_appearance(DemoMenu& menu) {
    const DemoProfile& profile = menu.links.profile;
    Appearance look = character_appearance::sanitize(profile.custom_appearance);
    if (!look.enabled) look.base = profile.gameplay_character_id();
    look.enabled = true;
    menu.state.outfit = look;
    menu.previews->outfit().wear(look);
}

void appearance(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    OutfitPreview& preview = menu.previews->outfit();
    const float top = 212, foot = page.h - 88, left = 0.42f * (page.w - 96);
    const float x = 48 + left + 32, width = page.w - 48 - x;
    player_tabs(page);
    man(page, {48, top, left, foot - top - 12});
    clothes(page, {x, top, width, foot - top - 12});

    Label& status = page.muted("", {48, foot, left, 64}, 19);
    status.set_fit(Label::Fit::wrap);
    const float wide = (width - 24) / 3;
    page.button("취소", {x, foot, wide, 64}, [&menu] { menu.show_home(); });
    page.button("장비 초기화", {x + wide + 12, foot, wide, 64}, [&menu] {
        menu.state.outfit = {.enabled = true, .base = menu.state.outfit.base};
        wear(menu);
    });
    Button& keep = page.button("착용 저장", {x + 2 * (wide + 12), foot, wide, 64}, [&menu, &status] { save(menu, status); },
                               "primary");
    const char* ready = modular_equipment::is_kind(menu.state.outfit.base)
                            ? "착용 상태를 확인하고 선수 저장을 눌러 주세요."
                            : "드래그로 회전 · 얼굴/전신 전환 · 저장하면 경기에도 적용됩니다.";
    const auto tell = [&preview, &status, &keep, ready] {
        keep.set_disabled(preview.busy());
        status.set_text(preview.busy() ? "미리보기 적용 중…" : ready);
    };
    preview.changed.connect(keep, tell);
    tell();
}

}  // namespace lobby_pages
