// The room: how two friends meet, and when they may begin.
#include "scripts/coop/battery_coop.h"

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/coop/coop_panel.h"
#include "scripts/coop/remote_catcher.h"
#include "scripts/match/demo_match.h"
#include "scripts/network/battery_client.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

constexpr int LAYER = 18;                                // over the match's screen
constexpr float BADGE_LEFT = 0.34f, BADGE_TOP = 18;      // share of the view, units

bool known(const std::string& park) { return stadium_definitions::valid_id(park) == park; }
std::string park_name(const std::string& id) { return stadium_definitions::get_park(id).name; }

}  // namespace

BatteryCoop::BatteryCoop(DemoMatch& match, std::function<void()> take_field)
    : Node("BatteryCoop"), _match(match), _take_field(std::move(take_field)) {}
BatteryCoop::~BatteryCoop() = default;

void BatteryCoop::on_enter_tree() {
    if (_client) return;
    _was_read_only = _match->stage.profile.read_only;
    auto& layer = make<CanvasLayer>("Layer", LAYER);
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
    _client->failed.connect(*this, [this](const std::string& message) { _panel->status->set_text(message); });
    _client->received.connect(*this, [this](const Json& record) { _packet(record); });
    _panel->create->pressed.connect(*this, [this] { _enter_room(true); });
    _panel->join->pressed.connect(*this, [this] { _enter_room(false); });
    _panel->copy->pressed.connect(*this, [this] { _copy_code(); });
    _panel->action->pressed.connect(*this, [this] { press_action(); });
    _panel->leave->pressed.connect(*this, [this] { close(); });
}

// --- the buttons

void BatteryCoop::_enter_room(bool make_it) {
    if (!_client->token.empty() || _client->busy) return;
    const std::string& name = _match->stage.profile.team_name;
    _panel->status->set_text(make_it ? "방을 만들고 있습니다…" : "친구의 방에 연결하고 있습니다…");
    if (make_it) _client->create_room(name);
    else _client->join_room(_panel->entry->text(), name);
}

void BatteryCoop::_copy_code() {
    if (_client->code.empty()) return _panel->status->set_text("방 만들기를 누르면 초대 코드가 나옵니다");
    if (device().set_clipboard) device().set_clipboard(_client->display_code());
    _panel->status->set_text("코드를 복사했습니다. 친구에게 전달해 주세요");
}

void BatteryCoop::press_action() {
    if (!_compatible(_peer)) {
        _ready = false;
        return _panel->status->set_text(_compatibility_message());
    }
    if (!is_host()) {
        _ready = !_ready;
        return _network_changed();
    }
    if (!_peer.ready) return _panel->status->set_text("포수가 준비 완료를 누르면 시작할 수 있습니다");
    _epoch = format("%lld-", static_cast<long long>(clocks::unix_seconds())) + _client->code;
    _start();
}

// --- what they show

void BatteryCoop::_network_changed() {
    if (std::exchange(_room, _client->token) != _client->token && !_playing) {
        _peer = {};
        _ready = false;
    }
    if (_playing || _ended) return;
    _panel->code->set_text(_client->display_code());
    const bool inside = !_client->token.empty(), both = inside && _client->peer_present;
    _panel->action->set_disabled(!both || !_compatible(_peer));
    if (!inside) return _panel->action->set_text("친구를 기다리는 중");
    _panel->action->set_text(is_host() ? "협동 경기 시작" : _ready ? "준비 취소" : "준비 완료");
    if (!both) _panel->status->set_text("친구에게 코드를 알려주세요  포수 입장 대기");
    else if (!_compatible(_peer)) _panel->status->set_text(_compatibility_message());
    else _panel->status->set_text(format("%s  연결됨 · %s", _client->peer_name.c_str(),
                                         park_name(stadium_definitions::active_id()).c_str()));
}

// --- do both play the same game?

DeviceRecord BatteryCoop::_self() const {
    return {.gameplay_revision = GAMEPLAY_REVISION, .stadium_id = stadium_definitions::active_id(), .ready = _ready,
            .loaded = _playing, .paused = _paused, .match = _playing ? _epoch : ""};
}

bool BatteryCoop::_compatible(const DeviceRecord& record) const {
    return record.gameplay_revision == GAMEPLAY_REVISION && record.stadium_id == stadium_definitions::active_id();
}

std::string BatteryCoop::_compatibility_message() const {
    if (_peer.gameplay_revision != GAMEPLAY_REVISION) return "두 기기 모두 같은 0.20 버전으로 접속해 주세요";
    if (!known(_peer.stadium_id)) return "친구의 구장 정보를 확인하고 있습니다";
    const std::string parks = format("내 구장: %s · 친구 구장: %s", park_name(stadium_definitions::active_id()).c_str(),
                                     park_name(_peer.stadium_id).c_str());
    return "구장이 달라요. 두 사람 모두 메인에서 같은 구장을 선택한 뒤 다시 입장해 주세요.\n" + parks;
}
