// Signing in with Google. Nothing needs it, and the page says so.
#include "scripts/auth/google_login.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"

using namespace engine;

namespace lobby_pages {

// One for the run, from the first visit on.
static GoogleLogin& google_login(DemoMenu& menu) {
    if (auto* const login = menu.find_first<GoogleLogin>()) return *login;
    auto login = std::make_unique<GoogleLogin>();
    login->changed.connect(menu, [&menu] {
        if (menu.state.page == "account") menu.rebuild();
    });
    login->failed.connect(menu, [&menu](const std::string& message) { menu.show_toast(message); });
    return menu.add(std::move(login));
}

void account(PageSheet& page) {
    GoogleLogin& login = google_login(page.lobby);
    const bool inside = login.is_signed_in(), available = inside || login.can_sign_in();
    page.panel({48, 140, page.w - 96, 460});
    page.glyph("player", {page.w - 300, 190, 190, 190}, Color(0.6f, 0.7f, 0.8f, 0.38f));
    page.label(inside ? login.account_label() : "Google 계정으로 로그인", {88, 176, page.w - 440, 60}, 36);
    page.muted(login.status_text(), {88, 242, page.w - 440, 40});
    page.muted("로그인해도 경기 기록은 이 기기에 보관됩니다.", {88, 330, page.w - 440, 40}, 23);
    page.muted("로그인 없이도 오프라인 경기를 즐길 수 있습니다.", {88, 376, page.w - 440, 40}, 23);
    page.button(inside ? "로그아웃" : available ? "Google로 로그인" : "Google 로그인 준비 중", {88, 484, 620, 76},
                [&login] { login.is_signed_in() ? login.sign_out() : login.sign_in(); }, "primary")
        .set_disabled(!available);
}

}  // namespace lobby_pages
