/*
 * Runs the panel's life and holds the parts its pages are written with. Signals from the client
 * and the voice arrive in the constructor's handlers: a changed state asks for a rewrite through
 * _rebuild, while packets, notices and speakers update the standing page through handles. A
 * rewrite throws the whole paper away and makes a new one, so whatever must outlast it, such as
 * typed drafts, choices, notice and chat, lives in members. Rewrites are put off to the end of the
 * frame, and further while a list is open. Closing hides the panel and stops the voice but leaves
 * the connection alone.
 */
#include "scripts/lobby/club_panel.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/io/settings_file.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/platform/game_ui.h"
#include "scripts/platform/i18n.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

static constexpr float MARGIN = 24, GAP = 12, HEIGHT = 56;  // HEIGHT: of what can be pressed
// Applied when a single message arrives, by dropping the oldest. A history of 100 lines is
// therefore taken whole and cut to 80 with the next message.
static constexpr size_t MOST_LINES = 80;

// From the code of a failed request to what the player reads. A code that is not listed is no
// error: the handler in the constructor then shows a general text.
static const std::map<std::string, const char*, std::less<>> REFUSALS = {
    {"invalid_endpoint", "서버 주소와 포트를 확인해 주세요"},
    {"tls_required", "외부 서버는 보안 연결이 필요합니다"},
    {"connect_failed", "서버에 연결할 수 없습니다"},
    {"connect_timeout", "서버 응답이 없습니다"},
    {"connection_closed", "서버 연결이 종료되었습니다"},
    {"tls_failed", "서버 보안 인증서를 확인할 수 없습니다"},
    {"protocol_mismatch", "게임과 서버의 버전이 다릅니다. 최신 버전인지 확인해 주세요"},
    {"invalid_token", "서버에 내 접속 정보가 없습니다. 다시 연결하면 새 선수로 들어갑니다"},
    {"already_connected", "이 계정이 다른 기기에서 접속 중입니다"},
    {"invalid_text", "입력한 글자 수와 내용을 확인해 주세요"},
    {"invite_invalid", "초대 코드가 만료되었거나 올바르지 않습니다"},
    {"room_not_found", "대기실 코드를 확인해 주세요"},
    {"not_in_club", "먼저 구단에 가입해 주세요"},
    {"captain_only", "구단장만 할 수 있습니다"},
    {"role_occupied", "팀원이 이미 선택한 포지션입니다"},
    {"opposing_captain_first", "상대 구단장이 먼저 입장해야 합니다"},
    {"team_full", "팀원 9명이 모두 입장했습니다"},
    {"room_locked", "명단이 확정된 대기실입니다"},
    {"not_all_ready", "양 팀 입장과 전원 준비가 필요합니다"},
    {"pitchcom_disagreement", "투수와 포수가 같은 피치컴 방식을 선택해 주세요"},
    {"battery_only", "투수와 포수가 선택하는 항목입니다"},
    {"participants_only", "교체하는 두 선수만 동의할 수 있습니다"},
    {"change_pending", "이미 교체 동의를 기다리는 중입니다"},
    {"change_expired", "교체 요청이 만료되었습니다"},
    {"change_not_found", "교체 요청이 종료되었습니다"},
    {"transfer_captain_first", "구단장을 넘긴 뒤 탈퇴해 주세요"},
    {"leave_room_first", "대기실에서 먼저 나가 주세요"},
    {"club_already_in_room", "구단 대기실이 이미 있습니다. 팀원에게 코드를 받아 입장해 주세요"},
    {"club_full", "이 구단은 정원 50명이 모두 찼습니다"},
    {"position_first", "먼저 포지션을 선택해 주세요"},
    {"busy", "서버가 혼잡합니다. 잠시 후 다시 시도해 주세요"},
    {"unavailable", "서버가 혼잡합니다. 잠시 후 다시 시도해 주세요"},
    {"already_in_club", "이미 구단에 가입되어 있습니다"},
    {"rate_limited", "잠시 후 다시 시도해 주세요"},
    {"invalid_teammate", "그 팀원은 지금 없습니다. 다른 팀원을 선택해 주세요"},
};

// Gives nothing when the file cannot be loaded, the host is blank, the port lies outside 1 to
// 65535, or enabled is false. Port, enabled and tls may be left out; secure connections are then
// on.
std::optional<ClubEndpoint> ClubPanel::configured_endpoint() {
    SettingsFile file;
    if (file.load(files::user_path("club_endpoint.cfg")) != Error::ok) return {};
    const std::string host = trimmed(file.text("server", "host"));
    // Checked as a 64-bit number before it is narrowed to int, so an oversized value is refused
    // and not wrapped into a valid port.
    const int64_t port = file.whole("server", "port", ClubClient::PORT);
    if (host.empty() || port < 1 || port > 65535 || !file.boolean("server", "enabled", true)) return {};
    return ClubEndpoint{host, int(port), file.boolean("server", "tls", true)};
}

ClubPanel::ClubPanel(std::unique_ptr<Microphone> microphone)
    : FittedScreen("ClubPanel"), _client(&make<ClubClient>("Client")),
      _voice(&make<TeamVoice>("Voice", std::move(microphone))) {
    covers = true;
    run_mode = RunMode::always;
    // frame_step has work even without input: it stops the voice of a hidden panel and carries out
    // a rewrite that was put off.
    set_frame_steps(true);
    _voice->setup(*_client);  // first: what it says of a failure gives way to what this says
    _client->state_changed.connect(*this, [this] { _rebuild(); });
    _client->packet_received.connect(*this, [this](const Json& packet) { _take(packet); });
    _client->request_failed.connect(*this, [this](const std::string& code) {
        const auto known = REFUSALS.find(code);
        _show_notice(known == REFUSALS.end() ? "요청을 완료하지 못했습니다. 연결 상태를 확인해 주세요" : known->second,
                     Tone::refusal);
    });
    _voice->notice.connect(*this, [this](const std::string& text) { _show_notice(text, Tone::refusal); });
    _voice->transmission_changed.connect(*this, [this](bool sending) { _show_talking(sending); });
    // Ids are kept and not names; _show_speakers looks the names up in the room at the time it
    // writes them.
    _voice->speaker_changed.connect(*this, [this](const std::string& player, bool speaking) {
        if (speaking) _speaking.insert(player);
        else _speaking.erase(player);
        _show_speakers();
    });
}

// Sets what the fields start with and does not rewrite a page that already stands, so call it
// before the first page is written. Without a profile the player's name stays "선수" and the club's
// name empty; without an endpoint the defaults of ClubEndpoint stay.
void ClubPanel::setup(const DemoProfile* profile, const std::optional<ClubEndpoint>& endpoint) {
    if (profile) _name = _club_name = profile->team_name;
    if (endpoint) _endpoint = *endpoint;
}

// Entering the tree opens the panel at once; open needs the tree to reach the Ui.
void ClubPanel::on_enter_tree() {
    FittedScreen::on_enter_tree();
    open();
}

// May be called again while the panel is open: the test keeps it from being entered as modal
// twice, and the page is merely written anew.
void ClubPanel::open() {
    set_visible(true);
    Ui& ui = Ui::of(*tree());
    if (!ui.is_modal(*this)) ui.open_modal(*this, [this] { close(); });
    _rebuild();
}

void ClubPanel::close() {
    // First of all, so that the microphone does not stay on behind a hidden panel. closed is
    // emitted last, when its listeners find the panel already hidden.
    _voice->stop_talking();
    Ui::of(*tree()).close_modal(*this);
    set_visible(false);
    closed.emit();
}

void ClubPanel::frame_step(double) {
    // Covers the case that something above the panel was hidden, where close is never called.
    if (!visible_in_tree()) _voice->stop_talking();
    if (!_postponed || _choosing()) return;
    _postponed = false;
    // Calls _write directly and not _rebuild: a postponed write has left _stale set, and _rebuild
    // would take that as a sign that a write is already on its way and do nothing.
    deferred([this] { _write(); });
}

// --- what the server says

void ClubPanel::_send(const std::string& operation, const Json& fields) { _client->send_command(operation, fields); }

static std::string chat_line(const Json& message) {
    return json::text(json::at(message, "nickname")) + "  " + json::text(json::at(message, "text"));
}

// Sorts packets by type; a type not named here is passed over. The answer to a ping is left out on
// purpose, as it would wipe the notice the player is still reading.
void ClubPanel::_take(const Json& packet) {
    const std::string type = json::text(json::at(packet, "type")), op = json::text(json::at(packet, "op"));
    if (type == "chat") {
        _lines.push_back(chat_line(json::at(packet, "message")));
        while (_lines.size() > MOST_LINES) _lines.pop_front();
        _show_chat();
    } else if (type == "chat_history") {
        // A history replaces what was there and is not added to it, so lines already shown do not
        // appear twice.
        _lines.clear();
        if (const Json& messages = json::at(packet, "messages"); messages.is_array()) {
            for (const Json& message : messages) _lines.push_back(chat_line(message));
        }
        _show_chat();
    } else if (type == "room_closed") {
        _lines.clear();
        _speaking.clear();
        // Choices are kept by the text of a button, which is the same in the next room, so they
        // would carry ids over from the room that closed.
        _choices.clear();
    } else if (type == "pitcher_changed") {
        _show_notice("두 선수의 동의로 투수 포지션을 바꿨습니다");
    } else if (type == "ok" && op != "ping") {
        _show_notice("");  // what was refused before is over
        if (op == "room_create") _lines.clear();
        // The code shown belonged to the club as it was before. This comes before the answer's own
        // invite is read, so a code that arrives with it is kept.
        if (op == "club_join" || op == "club_leave") _last_invite.clear();
        const std::string invite = json::text(json::at(json::at(packet, "result"), "invite"));
        if (invite.empty()) return;
        _last_invite = invite;
        _show_notice("구단 초대 코드가 발급되었습니다");
        // The notice is changed in place, but the row with the code and its copy button exists
        // only after the page is written again.
        _rebuild();
    }
}

// Text and tone are stored even when no line exists yet, so that _write can put them on the next
// page. An empty text shows the client's status in its place, while _notice stays empty, so the
// status is read afresh at the next writing.
void ClubPanel::_show_notice(const std::string& text, Tone tone) {
    _notice = text;
    _tone = tone;
    if (!_notice_line) return;
    _notice_line->set_text(text.empty() ? _client->status_text : text);
    _notice_line->set_text_color(tone == Tone::refusal ? game_ui::RED : game_ui::TEXT);
}

void ClubPanel::_show_chat() {
    if (!_chat_view) return;
    const std::string text = join({_lines.begin(), _lines.end()}, "\n");
    _chat_view->set_text(text);
    // The caret counts characters, not bytes, hence character_count and not size().
    _chat_view->set_caret(int(character_count(text)));  // the newest is seen
}

void ClubPanel::_show_talking(bool sending) {
    if (_talk) _talk->set_text(sending ? "말하는 중  놓으면 종료" : "누르고 말하기");
}

// Goes through the players of the room, so the id of someone who has left it is ignored even if it
// is still in _speaking.
void ClubPanel::_show_speakers() {
    if (!_speakers) return;
    std::vector<std::string> names;
    if (const Json& players = json::at(_client->room, "players"); players.is_array()) {
        for (const Json& player : players) {
            if (_speaking.contains(json::text(json::at(player, "id")))) {
                names.push_back(i18n::name(json::text(json::at(player, "nickname"))));
            }
        }
    }
    _speakers->set_text(names.empty() ? "" : "말하는 팀원: " + join(names, ", "));
}

// Blank text is not sent, but other text goes out as typed, blanks included. Draft and field are
// cleared one by one, since the tie between them runs from the field to the draft and not back.
void ClubPanel::_send_chat() {
    if (trimmed(_chat).empty()) return;
    _send("chat", {{"text", _chat}});
    _chat.clear();
    if (_chat_entry) _chat_entry->set_text("");
}

// --- the parts of its pages

// In a row it takes the room that is left; below others it is as high as it needs.
static float beside_others(const Control& parent) { return dynamic_cast<const Row*>(&parent) ? 1 : 0; }

// Pass false for translate where the text holds what people typed, such as the names of clubs and
// players, so that it is shown as it is.
Label& ClubPanel::_say(Control& to, std::string text, float size, bool translate) {
    Label& label = to.make<Label>("Line", std::move(text));
    label.set_font_size(size);
    label.set_text_color(game_ui::TEXT);
    label.set_fit(Label::Fit::wrap);
    label.set_translate(translate);
    label.set_grow(beside_others(to));
    return label;
}

// Takes back the wrapping and growing that _say sets, so that the word leaves the rest of the row
// to its neighbours.
Label& ClubPanel::_word(Control& to, std::string text) {
    Label& label = _say(to, std::move(text));
    label.set_fit(Label::Fit::none);
    label.set_grow(0);
    return label;
}

Button& ClubPanel::_button(Control& to, std::string text, Do act) {
    Button& button = to.make<Button>(text, text);
    game_ui::skin(button, "row");
    button.set_font_size(21);
    button.set_min_size({220, HEIGHT});
    button.pressed.connect(std::move(act));
    return button;
}

// The draft is held by reference and must outlive the field, so pass a member of the panel. The
// hint is also the control's name, by which _write finds the field again after a rewrite; two
// fields on one page must not share a hint.
TextField& ClubPanel::_field(Control& to, const char* hint, std::string& draft, int most) {
    TextField& field = to.make<TextField>(hint, draft);
    field.accessible_name = hint;
    field.set_placeholder(hint);
    field.set_max_length(most);
    field.set_font_size(21);
    field.set_min_size({220, HEIGHT});
    field.set_grow(beside_others(to));
    field.text_changed.connect([&draft](const std::string& text) { draft = text; });
    return field;
}

Row& ClubPanel::_row(Control& to) {
    Row& row = to.make<Row>("Row");
    row.set_gap(GAP);
    return row;
}

// The button holds its own copy of the code, because _room_page passes a local that is gone by the
// time of the press.
void ClubPanel::_code(Control& to, const std::string& name, const std::string& code) {
    Row& row = _row(to);
    _say(row, name + "  " + code);
    _button(row, "복사", [this, code] {
        if (device().set_clipboard) device().set_clipboard(code);
        _show_notice("초대 코드를 복사했습니다");
    });
}

// Those who share a name are told apart by the end of their ids.
std::vector<ClubPanel::Item> ClubPanel::_people(const std::vector<Json>& players) {
    std::vector<Item> people;
    for (const Json& player : players) {
        people.push_back({json::text(json::at(player, "id")), json::text(json::at(player, "nickname"))});
    }
    std::map<std::string, int> called;
    // Counted by the names as they came, before the loop below translates them. Two called "Kim"
    // with the ids "a1b2c3" and "x9" become "Kim #b2c3" and "Kim #x9"; the minimum covers ids
    // shorter than four. The order of the players is kept, and _club_page relies on that.
    for (const Item& one : people) ++called[one.name];
    for (Item& one : people) {
        const bool shared = called[one.name] > 1;
        one.name = i18n::name(one.name);
        if (shared) one.name += " #" + one.id.substr(one.id.size() - std::min<size_t>(one.id.size(), 4));
    }
    return people;
}

void ClubPanel::_choice(Control& to, std::vector<Item> items, const std::string& first, const char* text,
                        std::function<void(const std::string&)> act) {
    // first counts only when nothing is stored under this button's text yet; otherwise the earlier
    // choice is returned unchanged. Ids are stored, not places in the list, since a place may
    // belong to someone else after a rewrite.
    const std::string chosen = _choices.try_emplace(text, first).first->second;
    std::vector<std::string> names;
    for (const Item& item : items) names.push_back(item.name);
    Row& row = _row(to);
    OptionButton& list = row.make<OptionButton>("Choice");
    game_ui::skin(list, "row");
    list.set_items(std::move(names));
    const auto at = std::ranges::find(items, chosen, &Item::id);
    // When the chosen id is no longer among the items, as when a teammate left, the list stands at
    // -1, and the button below asks him to choose first.
    list.select(at == items.end() ? -1 : int(at - items.begin()));
    if (at == items.end()) list.set_text("선택해 주세요");
    list.set_font_size(21);
    list.set_min_size({220, HEIGHT});
    list.set_grow(1);
    list.chosen.connect([this, text, items](int index) { _choices[text] = items[size_t(index)].id; });
    // The button reads the list when it is pressed. Both keep their own copy of the items, so an
    // index still fits the names that were shown, whatever the server has told since.
    _button(row, text, [this, &list, items, act = std::move(act)] {
        if (list.selected() >= 0) act(items[size_t(list.selected())].id);
        else _show_notice("먼저 목록에서 선택해 주세요", Tone::refusal);
    });
}

bool ClubPanel::_choosing() const {
    return _paper && std::ranges::any_of(_paper->all<OptionButton>(), &OptionButton::list_open);
}

// --- writing

void ClubPanel::_rebuild() {
    // Outside the tree nothing is marked, as open asks again on entering. Inside, the first call
    // sets _stale and later ones return, so several changes in a frame cost one write. It is
    // deferred because the call may come from a button on the very paper that is to be freed.
    if (!is_inside_tree() || std::exchange(_stale, true)) return;
    deferred([this] { _write(); });
}

void ClubPanel::_write() {
    if ((_postponed = _choosing())) return;  // his finger would meet what lies below the list
    // Cleared before the page is built, so that a change told from here on can ask for another
    // write.
    _stale = false;
    // The talk button is about to be freed and could no longer report its release.
    _voice->stop_talking();
    Ui& ui = Ui::of(*tree());
    const auto* const typing = dynamic_cast<TextField*>(ui.focused());
    // A field with the focus elsewhere is left alone; taking the focus to this panel would disturb
    // whoever is typing there.
    const bool typed_here = typing && typing->is_below(*this);
    // Name, caret and scroll are copied out now, because the controls that hold them go with the
    // old paper.
    const std::string field = typed_here ? typing->name : "";
    const int caret = typed_here ? typing->caret() : 0;
    const float scroll = _body ? _body->scroll() : 0;
    if (_paper) _paper->free();
    _paper = &make<Control>("Paper");
    _paper->pointer_use = PointerUse::ignore;
    _paper->make<ColorRect>("Back", game_ui::BACK).set_rect(whole_view());
    Column& column = _paper->make<Column>("Column");
    column.set_gap(GAP);
    Row& header = _row(column);
    _say(header, "구단", 30);
    _button(header, "닫기", [this] { close(); });
    _notice_line = &_say(column, "");
    _notice_line->set_grow(0);
    _show_notice(_notice, _tone);
    _body = &column.make<ScrollArea>("Body");
    _body->set_grow(1);
    Column& page = _body->make<Column>("Page");
    page.set_gap(GAP);
    // Three stages: not signed in, signed in without a club, and in a club, where _club_page
    // decides about the room in turn.
    if (!_client->authenticated) {
        _connection_page(page);
    } else {
        Row& row = _row(page);
        _say(row, i18n::name(_client->nickname) + "  연결됨");
        _button(row, "연결 끊기", [this] { _client->disconnect_from_server(); });
        if (_client->club.empty()) _new_club_page(page);
        else _club_page(page);
    }
    // The layout comes before the scroll is put back, since an offset means something only on a
    // page whose height is known.
    place_all();
    _body->set_scroll(scroll);
    _show_chat();
    // The new page may lack the field, as after signing in; the focus is then simply not restored.
    if (auto* const again = field.empty() ? nullptr : _paper->find_first<TextField>(field)) {
        again->take_focus();
        again->set_caret(caret);
    }
}

// Does nothing before the first write. The back fills the whole view, while the column stays
// inside the margin: a size of 1280 by 720 leaves it 1232 by 672 at 24, 24.
void ClubPanel::place_all() {
    if (!_paper) return;
    _paper->set_rect({{0, 0}, size()});
    _paper->find_first<ColorRect>("Back")->set_rect(whole_view());
    _paper->find_first<Column>("Column")->set_rect({Vec2(MARGIN), size() - Vec2(2 * MARGIN)});
}
