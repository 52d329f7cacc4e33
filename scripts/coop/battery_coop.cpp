// The room: how two friends meet, and when they may begin.
#include "scripts/coop/battery_coop.h"

#include <cmath>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/coop/coop_panel.h"
#include "scripts/coop/remote_catcher.h"
#include "scripts/match/demo_match.h"
#include "scripts/network/battery_client.h"
#include "scripts/network/game_server.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

constexpr int LAYER = 18;                                // over the match's screen
constexpr double ANSWER_STANDS = 4;                      // s
constexpr float BADGE_LEFT = 0.34f, BADGE_TOP = 18;      // share of the view, units

// A park is known if valid_id hands its id back unchanged. _compatibility_message asks this before
// it looks up the name of a park that came from the friend's device.
bool known(const std::string& park) { return stadium_definitions::valid_id(park) == park; }
std::string park_name(const std::string& id) { return stadium_definitions::get_park(id).name; }

}  // namespace

BatteryCoop::BatteryCoop(DemoMatch& match, std::function<void()> take_field)
    : Node("BatteryCoop"), _match(match), _take_field(std::move(take_field)) {}
// Defined here because the header only declares RemoteCatcher, and its unique_ptr needs the whole
// type to delete it.
BatteryCoop::~BatteryCoop() = default;

void BatteryCoop::on_enter_tree() {
    // Entering the tree a second time must not build panel and client again.
    if (_client) return;
    // Noted before _start sets the flag to true, so that end can put back what the user had.
    _was_read_only = _match->stage.profile.read_only;
    auto& layer = make<CanvasLayer>("Layer", LAYER);
    // _make_badge finds the layer by its name, so the layer has to exist by now; _wire in turn
    // needs both panel and client.
    _make_badge();
    _panel = &layer.add(std::make_unique<CoopPanel>());
    _client = &add(std::make_unique<BatteryClient>());
    _wire();
    set_frame_steps(true);
    set_physics_steps(true);
}

void BatteryCoop::_make_badge() {
    _badge = &find_child("Layer")->make<Label>("Badge");
    _badge->set_theme(ui_kit::theme());
    _badge->set_font(ui_kit::bold());
    _badge->set_font_size(BADGE_SIZE);
    _badge->set_text_color(ui_kit::rgb(0xf4efe5));
    _badge->set_outline(Color(0, 0, 0), 6);
    _badge->anchor({BADGE_LEFT, 0, BADGE_LEFT, 0}, {0, BADGE_TOP, 0, BADGE_TOP});
    _badge->set_visible(false);
}

void BatteryCoop::_wire() {
    _client->changed.connect(*this, [this] { _network_changed(); });
    _client->failed.connect(*this, [this](const std::string& message) {
        if (!_finish) _panel->status->set_text(message);  // else he reads how it ended
    });
    _client->received.connect(*this, [this](const Json& record) { _packet(record); });
    _panel->create->pressed.connect(*this, [this] { _enter_room(true); });
    _panel->join->pressed.connect(*this, [this] { _enter_room(false); });
    _panel->copy->pressed.connect(*this, [this] { _copy_code(); });
    _panel->action->pressed.connect(*this, [this] { press_action(); });
    _panel->leave->pressed.connect(*this, [this] { close(); });
}

// --- the buttons

void BatteryCoop::_tell(const std::string& what) {
    _panel->status->set_text(what);
    // Until then _network_changed leaves the answer standing instead of writing the room's state
    // over it. Told at clock 10, it stands until 14, unless the client reports an error or another
    // room is entered.
    _told_until = _client->clock + ANSWER_STANDS;
}

void BatteryCoop::_enter_room(bool make_it) {
    // Already in a room, or a request is on its way: a second press must not ask for another room.
    if (!_client->token.empty() || _client->busy) return;
    if (!game_server::configured())
        return _tell("서버를 연 친구에게서 game_server.cfg와 game_server.pem을 받아 여기에 넣고 다시 눌러 주세요\n" +
                     files::user_path("").string());
    _client->endpoint = game_server::endpoint("/api/battery");  // they may just have come
    const std::string& name = _match->stage.profile.team_name;
    _tell(make_it ? "방을 만들고 있습니다…" : "친구의 방에 연결하고 있습니다…");
    if (make_it) _client->create_room(name);
    else _client->join_room(_panel->entry->text(), name);
}

void BatteryCoop::_copy_code() {
    if (_client->code.empty()) return _tell("방 만들기를 누르면 초대 코드가 나옵니다");
    if (device().set_clipboard) device().set_clipboard(_client->display_code());
    _tell("코드를 복사했습니다. 친구에게 전달해 주세요");
}

void BatteryCoop::press_action() {
    // Checked at the press as well, for both roles, since the friend's record may have changed
    // after the button was enabled. A refusal also takes back the catcher's readiness.
    if (!_compatible(_peer)) {
        _ready = false;
        return _tell(_compatibility_message());
    }
    // The catcher only says that he is ready, and may take it back. His match begins in _packet,
    // once the pitcher's record names one.
    if (!is_host()) {
        _ready = !_ready;
        return _network_changed();
    }
    if (!_peer.ready) return _tell("포수가 준비 완료를 누르면 시작할 수 있습니다");
    // Start time and room code together name this match. It is set before _start because _self
    // sends it as soon as _playing is true; the catcher adopts it, and _packet ignores play from
    // any other match.
    _epoch = format("%lld-", static_cast<long long>(clocks::unix_seconds())) + _client->code;
    _start();
}

// --- what they show

void BatteryCoop::_network_changed() {
    if (!_client->peer_present) _peer = {};              // what he last said holds no more
    // Another token means another room: readiness given in the old one does not count, and an
    // answer such as that the room is being made gives way to the room's state. During a match the
    // token is only noted.
    if (std::exchange(_room, _client->token) != _client->token && !_playing) {
        _ready = false;
        _told_until = 0;
    }
    // The panel is left alone during and after the match, but the friend's record above is dropped
    // even then, so that held() does not go by old news.
    if (_playing || _ended) return;
    const bool inside = !_client->token.empty(), both = inside && _client->peer_present;
    _panel->code->set_text(_client->display_code());
    for (Button* const way_in : {_panel->create, _panel->join}) way_in->set_disabled(inside);
    _panel->copy->set_disabled(!inside);
    // The catcher can press once both are there with the same game; the pitcher also needs him
    // ready.
    _panel->action->set_disabled(!both || !_compatible(_peer) || (is_host() && !_peer.ready));
    if (!inside) return _panel->action->set_text("친구를 기다리는 중");
    _panel->action->set_text(is_host() ? "협동 경기 시작" : _ready ? "준비 취소" : "준비 완료");
    const bool asked = std::isfinite(_client->peer_age);  // since he came in
    // An error is shown at once, even over a fresh answer.
    const bool answered = _client->clock < _told_until && _client->error.empty();
    if (asked && !answered) _panel->status->set_text(_room_message());
}

std::string BatteryCoop::_room_message() const {
    if (!_client->error.empty()) return _client->error;
    if (!_client->peer_present) {
        if (!is_host()) return "투수의 연결이 끊어졌습니다\n돌아오지 않으면 메인으로 나가 주세요";
        if (_client->peer_left) return "포수가 나갔습니다\n같은 코드로 다시 들어올 수 있습니다";
        // No name yet means that nobody has come in; a name without presence means that he was
        // here and is gone.
        return _client->peer_name.empty() ? "친구에게 코드를 알려주세요  포수 입장 대기"
                                          : "포수의 연결이 끊어졌습니다\n같은 코드로 다시 들어올 수 있습니다";
    }
    if (!_compatible(_peer)) return _compatibility_message();
    // For a catcher who is not ready, a pitcher with loaded set is already playing: being ready
    // then brings him into the running match.
    const char* const next = is_host() ? _peer.ready ? "포수가 준비됐습니다. 경기를 시작하세요"
                                                     : "포수가 준비 완료를 누르면 시작할 수 있습니다"
                             : _ready       ? "투수가 시작하기를 기다리는 중입니다"
                             : _peer.loaded ? "경기가 진행 중입니다. 준비 완료를 누르면 이어집니다"
                                            : "준비 완료를 눌러 주세요";
    return format("%s  연결됨 · %s\n%s", i18n::name(_client->peer_name).c_str(),
                  park_name(stadium_definitions::active_id()).c_str(), next);
}

// --- do both play the same game?

DeviceRecord BatteryCoop::_self() const {
    // The -1 tells the pitcher that his pictures cannot be read here. It matches no real revision,
    // so his _compatible fails too and both sides wait.
    return {.gameplay_revision = _understands ? gameplay_revision() : -1,
            .stadium_id = stadium_definitions::active_id(),
            .ready = _ready,
            .loaded = _playing,
            .paused = _paused,
            .match = _playing ? _epoch : ""};
}

bool BatteryCoop::_compatible(const DeviceRecord& record) const {
    return record.gameplay_revision == gameplay_revision() && record.stadium_id == stadium_definitions::active_id();
}

std::string BatteryCoop::_compatibility_message() const {
    // An empty park means that no record has come yet. Then a differing revision proves nothing,
    // and the message is that the friend's park is still being looked up.
    const bool heard = !_peer.stadium_id.empty();
    if (heard && _peer.gameplay_revision != gameplay_revision())
        return "두 사람 모두 같은 최신 버전으로 접속해 주세요";
    if (!known(_peer.stadium_id)) return "친구의 구장 정보를 확인하고 있습니다";
    // Reached when the revisions agree, so the parks are what differs; both are named so that the
    // two can settle on one.
    const std::string parks = format("내 구장: %s · 친구 구장: %s", park_name(stadium_definitions::active_id()).c_str(),
                                     park_name(_peer.stadium_id).c_str());
    return "구장이 달라요. 두 사람 모두 메인에서 같은 구장을 선택한 뒤 다시 입장해 주세요.\n" + parks;
}
