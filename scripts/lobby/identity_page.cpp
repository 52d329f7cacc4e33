// Who the player is: his names, his country, his age band. A new player begins here, and plays no match before.
#include <algorithm>
#include <array>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/platform/i18n.h"

using namespace engine;

namespace {

using Choice = std::pair<std::string_view, const char*>;  // what is saved, what is shown

// The codes are what the profile stores, so changing one leaves profiles saved with it unmatched.
// The order is the order of the list on screen, and the first entry is the one shown when a stored
// code isn't found.
constexpr auto COUNTRIES = std::to_array<Choice>(
    {{"KR", "대한민국"},   {"US", "미국"},         {"JP", "일본"},         {"CN", "중국"},           {"TW", "대만"},
     {"CA", "캐나다"},     {"AU", "호주"},         {"NZ", "뉴질랜드"},     {"GB", "영국"},           {"FR", "프랑스"},
     {"DE", "독일"},       {"IT", "이탈리아"},     {"ES", "스페인"},       {"NL", "네덜란드"},       {"SE", "스웨덴"},
     {"NO", "노르웨이"},   {"DK", "덴마크"},       {"FI", "핀란드"},       {"CH", "스위스"},         {"AT", "오스트리아"},
     {"BE", "벨기에"},     {"IE", "아일랜드"},     {"PT", "포르투갈"},     {"PL", "폴란드"},         {"CZ", "체코"},
     {"GR", "그리스"},     {"RU", "러시아"},       {"UA", "우크라이나"},   {"TR", "튀르키예"},       {"IN", "인도"},
     {"ID", "인도네시아"}, {"PH", "필리핀"},       {"VN", "베트남"},       {"TH", "태국"},           {"MY", "말레이시아"},
     {"SG", "싱가포르"},   {"MN", "몽골"},         {"PK", "파키스탄"},     {"BD", "방글라데시"},     {"NP", "네팔"},
     {"LK", "스리랑카"},   {"AE", "아랍에미리트"}, {"SA", "사우디아라비아"}, {"IL", "이스라엘"},     {"EG", "이집트"},
     {"ZA", "남아프리카공화국"}, {"NG", "나이지리아"}, {"KE", "케냐"},     {"MX", "멕시코"},         {"BR", "브라질"},
     {"AR", "아르헨티나"}, {"CL", "칠레"},         {"CO", "콜롬비아"},     {"PE", "페루"},           {"VE", "베네수엘라"},
     {"CU", "쿠바"},       {"DO", "도미니카공화국"}, {"PR", "푸에르토리코"}, {"PA", "파나마"},       {"NI", "니카라과"},
     {"XX", "기타 국가"}});
// "선택 안 함" must stay first, because chooser falls back to the first entry for a value that it
// doesn't find.
constexpr auto AGES = std::to_array<Choice>({{"", "선택 안 함"}, {"10s", "10대"}, {"20s", "20대"}, {"30s", "30대"},
                                             {"40s", "40대"}, {"50s", "50대"}, {"60plus", "60대 이상"}});

// The hints under the two fields spell this number out, so they have to be changed along with it.
constexpr int LONGEST_NAME = 12;
// Must cover the lowest control of the form, the save button, which ends at 528.
constexpr float FORM_HEIGHT = 560;

// Leaves room for the device's keyboard.
class Form : public ScrollArea {
public:
    // Remembers the full height, because size() shrinks while the keyboard is up. The screen is
    // held by reference and must outlive the form.
    Form(const FittedScreen& screen, const Rect& place) : _screen(screen), _height(place.size.y) {
        set_rect(place);
        set_frame_steps(true);
    }
    void frame_step(double) override {
        // The keyboard's height comes in the device's pixels and is turned into the page's units.
        // A form 710 high with a keyboard of 800 pixels at 0.5 a pixel keeps 310. It doesn't go
        // below 120, so that a field can still be seen. Counting from the full height gives the
        // room back once the keyboard is gone.
        const float room = std::max(120.0f, _height - float(device().keyboard_height) * _screen.pixel());
        // Sets the size on a change alone, since this runs every frame.
        if (room != size().y) set_size({size().x, room});
    }

private:
    const FittedScreen& _screen;
    float _height;
};

// Ties a text field to a draft: it starts with the draft's text and writes every change back. The
// draft therefore has to outlive the field, which it does as part of the menu's state, and it is
// current whenever save reads it.
TextField& name_field(PageSheet& form, const char* name, std::string& draft, const char* placeholder,
                      const Rect& place) {
    TextField& field = form.paper.make<TextField>(name, draft);
    field.accessible_name = placeholder;
    field.set_rect(place);
    field.set_font_size(28);
    field.set_max_length(LONGEST_NAME);
    field.set_placeholder(placeholder);
    field.text_changed.connect([&draft](const std::string& text) { draft = text; });
    return field;
}

// Shows the second half of the choices and stores the first. The names are listed in the order of
// the choices, so an index in the list is also an index into them.
void chooser(PageSheet& form, std::span<const Choice> choices, std::string& draft, const Rect& place) {
    OptionButton& option = form.paper.make<OptionButton>("Choice");
    std::vector<std::string> names;
    for (const Choice& choice : choices) names.emplace_back(choice.second);
    const auto chosen = std::ranges::find(choices, draft, &Choice::first);
    option.set_items(std::move(names));
    // A draft of "JP" selects index 2. A value that isn't in the table shows the first entry.
    option.select(chosen == choices.end() ? 0 : int(chosen - choices.begin()));
    option.set_rect(place);
    game_ui::skin(option);
    StyleBox room;
    room.margins = {20, 0, 20, 0};
    option.set_box(room);
    option.set_font_size(24);
    option.set_list_font_size(24);
    // The span is copied, but it still points at the caller's table, which must outlive the
    // button; both tables here are constants.
    option.chosen.connect([&draft, choices](int index) { draft = choices[size_t(index)].first; });
}

// Reached from the button and from the team field. The names are judged by set_identity, not here.
// On a refusal the page stays, the drafts keep what was typed, and the player sees the message.
void save(DemoMenu& menu) {
    const LobbyState::Identity& draft = menu.state.identity;
    const ProfileResult result = menu.links.profile.set_identity(draft.name, draft.team, draft.country, draft.age);
    if (result.ok) menu.show_home();
    else menu.show_toast(result.message);
}

}  // namespace

// Fills the drafts that the identity page edits, so it has to run before that page is shown. It
// replaces whatever was typed earlier; calling it while the player is typing would lose his text.
void lobby_pages::begin_identity(DemoMenu& menu) {
    const DemoProfile& profile = menu.links.profile;
    // Name and team aren't given here and so start blank. Country and age band are taken over in
    // either case.
    menu.state.identity = {.country = profile.country_code, .age = profile.age_band};
    if (!profile.identity_confirmed) return;  // fields to fill in, not names to rub out
    menu.state.identity.name = profile.player_name;
    menu.state.identity.team = profile.team_name;
}

void lobby_pages::identity(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const DemoProfile& profile = menu.links.profile;
    // A reference, not a copy, since the fields and choosers below write through it.
    LobbyState::Identity& draft = menu.state.identity;
    page.show(menu.previews->player(profile.gameplay_character_id()), {64, 140, 432, page.h - 310});
    // The left side shows the names stored in the profile, so they don't change while the player
    // types; the form on the right edits the drafts.
    page.label(i18n::name(profile.player_name), {64, page.h - 158, 432, 50}, 34, game_ui::TEXT, Align::middle);
    page.muted(i18n::name(profile.team_name), {64, page.h - 108, 432, 40}, 24, Align::middle);

    constexpr float x = 560, top = 150;
    // Runs from 150 down to 40 above the bottom: a page 900 high gives 710, more than the form
    // needs until the keyboard takes its share.
    Form& area = page.paper.make<Form>("Scroll", menu, Rect(x, top, page.w - x - 48, page.h - top - 40));
    Control& paper = area.make<Control>("Form");
    paper.pointer_use = PointerUse::ignore;
    // The least height keeps the form whole when the area around it shrinks, so that it scrolls
    // and isn't squeezed.
    paper.set_min_size({0, FORM_HEIGHT});
    paper.set_size({page.w - x - 64, FORM_HEIGHT});
    PageSheet form(menu, paper);
    // Two columns with 24 between them and 24 free at the right end. A form 976 wide gives columns
    // of 464, the second starting at 488.
    const float half = (form.w - 48) / 2, right = half + 24;

    form.label("선수 닉네임", {0, 0, half, 44}, 26);
    form.label("팀 이름", {right, 0, half, 44}, 26);
    TextField& nickname = name_field(form, "Nickname", draft.name, "닉네임", {0, 52, half, 76});
    TextField& team = name_field(form, "Team", draft.team, "팀 이름", {right, 52, half, 76});
    // Enter leads from the nickname to the team, and from the team to saving, so the form can be
    // finished from the keyboard.
    nickname.submitted.connect([&team](const std::string&) { team.take_focus(); });
    team.submitted.connect([&menu](const std::string&) { save(menu); });
    form.muted("최대 12자", {0, 134, half, 32}, 20);
    form.muted("최대 12자", {right, 134, half, 32}, 20);
    form.label("국가", {0, 196, half, 44}, 26);
    form.label("연령대", {right, 196, half, 44}, 26);
    chooser(form, COUNTRIES, draft.country, {0, 248, half, 72});
    chooser(form, AGES, draft.age, {right, 248, half, 72});
    form.muted("국가·연령대는 기본 비공개이며, 연령대는 선택 사항입니다.", {0, 344, right + half, 64}, 21)
        .set_fit(Label::Fit::wrap);
    form.button(profile.identity_confirmed ? "프로필 저장" : "선수 등록", {0, 440, right + half, 88}, [&menu] { save(menu); },
                "primary").set_font_size(28);
}
