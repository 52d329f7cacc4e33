// What the panel shows: the way to the server, the club, the room.
#include <algorithm>
#include <array>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/platform/i18n.h"

using namespace engine;

namespace {

// What the server is sent and compared with. ROLE_NAMES below gives the text shown for the same
// index, so the two must keep the same order and length.
constexpr std::array ROLES = {"P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF"};
constexpr std::array ROLE_NAMES = {"투수", "포수", "1루수", "2루수", "3루수", "유격수", "좌익수", "중견수", "우익수"};

std::string text_at(const Json& value, std::string_view key) { return json::text(json::at(value, key)); }

// The records in a list; nothing where there is none.
std::vector<Json> list_at(const Json& value, std::string_view key) {
    const Json& list = json::at(value, key);
    // The records are copied, so a caller may filter its list, as _room_ways does, without
    // touching the client's state.
    return list.is_array() ? std::vector<Json>(list.begin(), list.end()) : std::vector<Json>();
}

// One's own side of a room.
struct SideOfRoom {
    // Stays an empty object when the player is not among those in the room.
    Json own = Json::object();       // this player
    std::vector<Json> mates;
    std::string role;                // his position

    SideOfRoom(const Json& room, const std::string& player_id) {
        // The room's own team number decides who is a mate; players of the other club are left out
        // altogether.
        const int64_t team = json::whole(json::at(room, "team"));
        for (const Json& player : list_at(room, "players")) {
            if (text_at(player, "id") == player_id) own = player;
            else if (json::whole(json::at(player, "team")) == team) mates.push_back(player);
        }
        role = text_at(own, "role");
    }
    // Null means that nobody on this side holds the position. The pointer leads into this object
    // and is good only as long as it lives.
    const Json* at(std::string_view position) const {
        if (role == position) return &own;
        const auto found =
            std::ranges::find_if(mates, [&](const Json& mate) { return text_at(mate, "role") == position; });
        return found == mates.end() ? nullptr : &*found;
    }
    // An id that is not among the mates is taken for the player himself, so ask only for ids of
    // one's own side.
    std::string nickname(std::string_view id) const {
        const auto found = std::ranges::find_if(mates, [&](const Json& mate) { return text_at(mate, "id") == id; });
        return text_at(found == mates.end() ? own : *found, "nickname");
    }
};

}  // namespace

// The fields write straight into _name and _endpoint, so what was typed is still there when the
// page is written anew. Nothing here writes it back to the settings file.
void ClubPanel::_connection_page(Control& page) {
    _say(page, "구단을 만들고 팀원과 대화하는 대기실입니다.");
    _say(page, "온라인 경기 서버는 아직 연결되어 있지 않습니다.");
    _field(page, "이름", _name, 20);
    _field(page, "클럽 서버 주소", _endpoint.host, 120);
    Row& row = _row(page);
    _word(row, "포트").set_min_size({110, 0});
    NumberField& port = row.make<NumberField>("Port", 1, 65535, _endpoint.port);
    port.set_min_size({260, 56});
    port.changed.connect([this](int value) { _endpoint.port = value; });
    CheckButton& secure = row.make<CheckButton>("Secure", "보안 연결");
    secure.set_on(_endpoint.tls);
    secure.set_font_size(21);
    secure.set_min_size({260, 56});
    secure.toggled.connect([this](bool on) { _endpoint.tls = on; });
    _button(page, "서버 연결", [this] {
        // An old refusal would otherwise stay over the new attempt; with an empty notice the next
        // writing shows the client's status.
        _notice.clear();
        _client->connect_to_server(_endpoint.host, _endpoint.port, _name, _endpoint.tls);
    });
    _say(page, "서버 주소는 클럽 운영자가 제공한 주소를 입력해 주세요.");
}

void ClubPanel::_new_club_page(Control& page) {
    _say(page, "대기실의 구단은 구단 관리의 구단과 별개입니다. 여기에서 새로 만들거나 초대 코드로 가입해 주세요.");
    Row& found = _row(page);
    _field(found, "구단 이름", _club_name, 24);
    _button(found, "구단 만들기", [this] { _send("club_create", {{"name", _club_name}}); });
    Row& join = _row(page);
    _field(join, "구단 초대 코드", _invite, 12);
    // The code is put in capitals on sending, so "ab12" typed goes out as "AB12" while the field
    // keeps what was typed.
    _button(join, "구단 가입", [this] { _send("club_join", {{"code", upper_ascii(_invite)}}); });
}

// Written for whoever is in a club; the captain gets the invitation as well. The lower part
// depends on whether the client is in a room.
void ClubPanel::_club_page(Control& page) {
    const Json& club = _client->club;
    _say(page, text_at(club, "name"), 26, false);
    const std::vector<Json> members = list_at(club, "members");
    std::vector<std::string> names;
    for (const Item& member : _people(members)) {
        // names.size() is the index of the member at hand, because it is read before the push.
        // This holds only while _people returns one item for each member in the same order.
        names.push_back(member.name + (json::boolean(json::at(members[names.size()], "online")) ? " ●" : ""));
    }
    _say(page, engine::join(names, " · "));
    const bool captain = text_at(club, "owner") == _client->player_id;
    if (captain) {
        _button(page, "새 구단 초대 코드", [this] { _send("club_invite"); });
        // Appears once a code has been issued to this panel, and goes when _take sees a club
        // joined or left.
        if (!_last_invite.empty()) _code(page, "구단 초대", _last_invite);
    }
    if (_client->room.empty()) _room_ways(page, captain);
    else _room_page(page);
}

void ClubPanel::_room_ways(Control& page, bool captain) {
    if (captain) _button(page, "클럽 대기실 만들기", [this] { _send("room_create"); });
    Row& row = _row(page);
    _field(row, "대기실 초대 코드", _room_code, 12);
    _button(row, "대기실 입장", [this] { _send("room_join", {{"code", upper_ascii(_room_code)}}); });
    _say(page, "상대 구단장은 먼저 입장한 뒤 같은 코드를 팀원들에게 전달해 주세요.");
    _button(page, "구단 탈퇴", [this] { _send("club_leave"); });
    std::vector<Json> others = list_at(_client->club, "members");
    // The player is taken out of the copy, so that he cannot hand the club to himself. A captain
    // who is alone gets no list at all, which _hand_over needs, as it reads the first of the
    // others.
    std::erase_if(others, [&](const Json& member) { return text_at(member, "id") == _client->player_id; });
    if (captain && !others.empty()) _hand_over(page, others);
}

// Works in two steps over two writings: the list stores the id in _heir and asks for a rewrite,
// and the next page finds that id and asks for confirmation. Needs at least one other member.
void ClubPanel::_hand_over(Control& page, const std::vector<Json>& others) {
    const std::vector<Item> people = _people(others);
    const auto heir = std::ranges::find(people, _heir, &Item::id);
    // True before he has picked someone, and also when the one he picked has left the club
    // meanwhile, so the question is never put about somebody who is gone.
    if (heir == people.end()) {
        _choice(page, people, people.front().id, "구단장 넘기기", [this](const std::string& id) {
            _heir = id;
            _rebuild();
        });
        return;
    }
    _say(page, heir->name + " 선수에게 구단장을 넘길까요?");
    Row& row = _row(page);
    // Sending also empties _heir, so the next page does not ask again; after a refusal by the
    // server he starts from the list.
    _button(row, "넘기기", [this] { _send("club_transfer", {{"player_id", std::exchange(_heir, "")}}); });
    _button(row, "취소", [this] {
        _heir.clear();
        _rebuild();
    });
}

// --- in a room

void ClubPanel::_room_page(Control& page) {
    const Json& room = _client->room;
    std::vector<std::string> clubs;
    for (const Json& club : list_at(room, "clubs")) {
        const std::string name = text_at(club, "name");
        // A side without a name has no club in it yet, so the heading may read as one club's name,
        // " vs " and the text for waiting.
        clubs.push_back(name.empty() ? "상대 구단 대기" : i18n::name(name));
    }
    _say(page, engine::join(clubs, " vs "), 25);
    if (const std::string code = text_at(room, "code"); !code.empty()) _code(page, "대기실", code);
    _line_up(page);
    _pitch_calls(page);
    const SideOfRoom side(room, _client->player_id);
    const bool ready = json::boolean(json::at(side.own, "ready"));
    Row& row = _row(page);
    // Sends the opposite of the state the button was written with, which is also what its text
    // says. The new state shows when the server reports it, not at the press.
    _button(row, ready ? "준비 취소" : "준비", [this, ready] { _send("ready", {{"ready", !ready}}); });
    // The captain named by the room decides here, not the owner of the club as on the club's page.
    if (text_at(room, "captain") == _client->player_id) _button(row, "명단 확정", [this] { _send("lock_roster"); });
    _button(row, "대기실 나가기", [this] { _send("room_leave"); });
    // Once the roster is locked there is nobody left to wait for, so the note stands in place of
    // the list of missing players.
    if (text_at(room, "phase") == "roster_locked") _say(page, "명단 확정  온라인 경기는 아직 지원하지 않습니다.");
    else _missing(page);
    _pitcher_change(page);
    _chat_box(page);
}

// Writes a row for each of the nine positions; one that nobody on this side holds is shown as
// "AI".
void ClubPanel::_line_up(Control& page) {
    const SideOfRoom side(_client->room, _client->player_id);
    _say(page, "우리 팀", 25);
    for (size_t i = 0; i < ROLES.size(); ++i) {
        const Json* const player = side.at(ROLES[i]);
        const bool ready = player && json::boolean(json::at(*player, "ready"));
        const std::string name = player ? text_at(*player, "nickname") : "AI";
        Row& row = _row(page);
        row.name = std::string(ROLE_NAMES[i]) + "  " + name;
        _word(row, ROLE_NAMES[i]).set_min_size({190, 0});
        _word(row, name).set_translate(false);
        if (ready) _word(row, "준비");
    }
    std::vector<Item> positions;
    for (size_t i = 0; i < ROLES.size(); ++i) positions.push_back({ROLES[i], ROLE_NAMES[i]});
    // When his position differs from the one at the last writing, the stored choice is dropped and
    // the list starts at the new position: from none to "C", it shows the catcher. Otherwise a
    // choice not yet sent survives the rewrite. This must come before _choice, which reads the
    // store, and the key must equal the button's text.
    if (std::exchange(_role, side.role) != side.role) _choices.erase("포지션 변경");
    _choice(page, std::move(positions), side.role, "포지션 변경",
            [this](const std::string& role) { _send("role", {{"role", role}}); });
}

// For whom the roster waits, of both clubs.
void ClubPanel::_missing(Control& page) {
    std::vector<Json> without_position, unready;
    for (const Json& player : list_at(_client->room, "players")) {
        // Those who are ready are passed over, whatever their position. The others fall into two
        // groups, since one without a position has to choose that first.
        if (json::boolean(json::at(player, "ready"))) continue;
        (text_at(player, "role").empty() ? without_position : unready).push_back(player);
    }
    const auto names = [](const std::vector<Json>& players) {
        std::vector<std::string> all;
        for (const Item& one : _people(players)) all.push_back(one.name);
        return engine::join(all, ", ");
    };
    if (!without_position.empty()) _say(page, "포지션을 고르지 않은 선수: " + names(without_position));
    if (!unready.empty()) _say(page, "준비를 누르지 않은 선수: " + names(unready));
}

void ClubPanel::_pitch_calls(Control& page) {
    const Json &room = _client->room, &agreement = json::at(room, "pitchcom");
    const bool agreed = json::boolean(json::at(agreement, "agreed"));
    // The mode is shown only once it is agreed; until then the line says that the choice is open,
    // whatever single votes were cast.
    _say(page, std::string("피치컴  ") +
                   (!agreed ? "선택 합의 대기" : text_at(agreement, "mode") == "pitcher" ? "투수 주도" : "포수 주도"));
    const std::string role = SideOfRoom(room, _client->player_id).role;
    // Pitcher and catcher may vote. Anyone else sees the agreement without the buttons, unless the
    // server grants him the choice through can_choose_ai_pitchcom.
    if (role != "P" && role != "C" && !json::boolean(json::at(room, "can_choose_ai_pitchcom"))) return;
    Row& row = _row(page);
    _button(row, "투수 주도", [this] { _send("pitchcom_vote", {{"mode", "pitcher"}}); });
    _button(row, "포수 주도", [this] { _send("pitchcom_vote", {{"mode", "catcher"}}); });
}

// While a change is pending this shows the change and nothing else, so a second request cannot be
// started from here. Otherwise the pitcher chooses a successor among his mates, and another player
// offers himself.
void ClubPanel::_pitcher_change(Control& page) {
    const Json& change = json::at(_client->room, "pitcher_change");
    const std::string& me = _client->player_id;
    const SideOfRoom side(_client->room, me);
    if (change.is_object() && !change.empty()) {
        _say(page, "투수 교체 동의 대기");
        _say(page, side.nickname(text_at(change, "outgoing")) + " → " + side.nickname(text_at(change, "incoming")), 21,
             false);
        // The two concerned get the buttons to agree or refuse; their mates see only who is to
        // replace whom.
        if (text_at(change, "incoming") != me && text_at(change, "outgoing") != me) return;
        Row& row = _row(page);
        for (const bool accept : {true, false}) {
            // The id is copied into the button, so that the vote names the change that was shown
            // even if the room has changed by then.
            _button(row, accept ? "동의" : "거절", [this, id = json::at(change, "id"), accept] {
                _send("pitcher_vote", {{"change_id", id}, {"accept", accept}});
            });
        }
        return;
    }
    if (side.mates.empty() || !side.at("P")) return;  // the computer gives his place to whoever chooses it
    if (side.role != "P") {
        // me is a reference to the client's id, but the capture copies the text.
        _button(page, "투수로 교체 요청", [this, me] { _send("pitcher_request", {{"incoming", me}}); });
        return;
    }
    // The first mate is chosen to begin with, so pressing the button without opening the list asks
    // for him.
    _choice(page, _people(side.mates), text_at(side.mates.front(), "id"), "투수 교체 요청",
            [this](const std::string& id) { _send("pitcher_request", {{"incoming", id}}); });
}

void ClubPanel::_chat_box(Control& page) {
    _say(page, "팀 대화", 25);
    TextArea& view = page.make<TextArea>("Chat");
    view.accessible_name = "팀 대화";
    view.set_editable(false);
    view.set_opens_keyboard(false);
    view.set_font_size(21);
    view.set_min_size({0, 180});
    // The view is still empty here; _write fills it through this handle with _show_chat after the
    // layout.
    _chat_view = &view;
    Row& writing = _row(page);
    TextField& entry = _field(writing, "우리 팀에게", _chat, 240);
    // The enter key and the button below lead to the same function, so both check for blank text
    // and clear the field.
    entry.submitted.connect([this](const std::string&) { _send_chat(); });
    _chat_entry = &entry;
    _button(writing, "보내기", [this] { _send_chat(); });
    Row& speaking = _row(page);
    // A press as such does nothing: the voice follows button_down and button_up, so it is sent for
    // as long as the button is held.
    _talk = &_button(speaking, "누르고 말하기", [] {});
    _talk->set_min_size({320, 56});
    _talk->button_down.connect([this] { _voice->start_talking(); });
    _talk->button_up.connect([this] { _voice->stop_talking(); });
    CheckButton& mute = speaking.make<CheckButton>("Mute", "음성 끄기");
    // Read from the voice itself, which is not rewritten with the page, so the setting survives
    // each rewrite.
    mute.set_on(_voice->receive_muted);
    mute.set_font_size(21);
    mute.set_min_size({260, 56});
    mute.toggled.connect([this](bool on) { _voice->receive_muted = on; });
    _speakers = &_say(page, "");
    // Called at once, because someone may already be speaking when the page is written, and the
    // next signal comes only with a change.
    _show_speakers();
    _say(page, "마이크는 버튼을 누르는 동안에만 켜집니다.");
}
