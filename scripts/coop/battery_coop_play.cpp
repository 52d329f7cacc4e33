// The match of the two: what goes to and fro, when both wait, and how it ends.
#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/coop/battery_coop.h"
#include "scripts/coop/coop_panel.h"
#include "scripts/coop/remote_catcher.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/play_replay.h"
#include "scripts/network/battery_client.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

// About eleven pictures a second.
constexpr double BETWEEN_PICTURES = 0.09;                // s
constexpr double LEAVES_WITHIN = 1, TRIES_TO = 60;       // s: the room is told; a bad line needs longer
constexpr double REASON_POINTS = 12;                     // of its letters, on the finest phone

}  // namespace

// --- from the first pitch to the last

void BatteryCoop::_start() {
    // May be reached by the button or by a packet; only the first counts, and the match may be
    // gone by now.
    if (_playing || !_match) return;
    _playing = true;
    _paused = false;
    _panel->open(false);
    _badge->set_visible(true);
    DemoMatch& match = *_match;
    // Set before start_match, so that nothing the match does from its first moment is saved.
    match.stage.profile.read_only = true;
    _take_field();
    // The partner must be in place before start_match, which may already ask it things. The
    // catcher's replica is made here, while the pitcher's RemoteCatcher waits for the first
    // new_plate.
    match.coop = this;
    if (!is_host()) _replica = std::make_unique<MatchReplica>(match);
    match.start_match(is_host() ? "P" : "C");
    match.bench->auto_skip = true;
    // Held from the start, usually: the friend's last record was sent before he had loaded. His
    // next one with loaded set releases it.
    _hold();
}

void BatteryCoop::finish() {
    // _finish being set marks the match as over, so a second call changes nothing. _playing stays
    // true, and frame_step goes on sending pictures that carry the result, in case one is lost.
    if (!_playing || _finish) return;
    DemoMatch& match = *_match;
    match.enter(MatchPhase::finished);
    match.bench->end_skipping();
    match.field->stop();
    match.controls->clear();
    const GameState& game = match.rules;
    _finish = FinishRecord{.score = format("%d : %d", game.score[1], game.score[0]),
                           .pitches = match.pitcher_book->pitch_count,
                           .catches = _remote ? _remote->caught() : 0,
                           .blocks = _remote ? _remote->blocked() : 0,
                           .outs = game.outs,
                           .winner = game.winner};
    _next_picture = 0;                                   // whenever he leaves, it is his last word
    _show_result();
}

void BatteryCoop::_show_result() {
    _badge->set_visible(false);
    _panel->show_result(*_finish);
}

void BatteryCoop::close() {
    // The player's way out, and the only one that emits closed; end alone, as on leaving the tree,
    // stays quiet.
    if (_ended) return;
    end();
    closed.emit();
}

void BatteryCoop::end() {
    // Marked first, so that leaving the tree after close does not undo everything twice. Without a
    // client nothing was ever set up.
    if (std::exchange(_ended, true) || !_client) return;
    const bool played = std::exchange(_playing, false), program_ends = !_client->is_inside_tree();
    if (!program_ends) {
        _panel->open(false);
        _badge->set_visible(false);
        _client->leave_room();
        // From here on _next_picture is no longer the time of a picture but the moment from which
        // frame_step may free this node.
        _next_picture = _client->clock + LEAVES_WITHIN;
    }
    if (!_match || !played) return;
    if (!program_ends) _match->hold(false);
    // The match lets go of its partner before remote and replica are destroyed, so it cannot call
    // into them while it leaves.
    _match->coop = nullptr;
    _remote.reset();
    _replica.reset();
    if (!program_ends) _match->leave();
    // Put back last: until leave is through, the profile must still refuse to save.
    _match->stage.profile.read_only = _was_read_only;
}

// --- as the match's partner

bool BatteryCoop::is_host() const { return _client->role == "P"; }

void BatteryCoop::new_plate() {
    if (!is_host()) return;
    // Made at the first plate and kept for the later ones, on the pitcher's device only.
    // before_step and after_ball use it unchecked, so they must not be called before this.
    if (!_remote) _remote = std::make_unique<RemoteCatcher>(*_match);
    _remote->new_plate();
}
void BatteryCoop::before_step(double dt) { _remote->before_step(dt); }
void BatteryCoop::after_ball(const Vec3& ball_before) { _remote->after_ball(ball_before); }
bool BatteryCoop::set() const { return _remote && _remote->set(); }
// Without a remote catcher there is nothing to wait for, so this is true, whereas set() is false.
bool BatteryCoop::settled() const { return !_remote || _remote->settled(); }

void BatteryCoop::event(Event event) {
    if (!_playing || held()) return;
    // Sent again with every record until the pitcher acknowledges the number, so one lost record
    // loses no event. If too many pile up, the oldest is given up.
    _events.push_back({++_event_serial, event});
    if (_events.size() > CatcherHands::MOST_EVENTS) _events.erase(_events.begin());
}

// Who has stopped it may always go on; nobody stops what stands already.
void BatteryCoop::toggle_pause() {
    if (_finish || (!_paused && held())) return;
    _paused = !_paused;
    _hold();
}

// --- waiting for each other

bool BatteryCoop::held() const {
    // One reason is enough. _peer is emptied when the friend goes, so after a return it takes a
    // new record from him to release the match.
    return _paused || _peer.paused || !_client->online() || !_peer.loaded || !_understands || !_compatible(_peer);
}

// Who watches the last play only because he has to wait lets nobody wait for that.
void BatteryCoop::_hold() {
    // Once the result is there nothing is held, whatever the line does. This runs in each frame of
    // the match and on each packet, so a change takes effect without a separate notice.
    const bool still = held() && !_finish;
    if (!still) _match->stage.replay.close();
    _match->hold(still);
}

// What is worst comes first: it would hold them even without the rest.
MatchPartner::Wait BatteryCoop::wait() const {
    // An empty why means that nobody waits; frame_step then shows the badge without a reason.
    if (_finish || !held()) return {};
    if (_client->token.empty()) {
        return {"방이 닫혔습니다", is_host() ? "방이 만료됐습니다\n로비로 나가 새 방에서 만나세요"
                                             : "투수가 나갔거나 방이 만료됐습니다\n로비로 나가 새 방에서 만나세요"};
    }
    if (!_client->reaches_server()) return {"연결 복구 중", "내 인터넷 연결을 확인해 주세요\n연결되면 바로 이어집니다"};
    if (!_client->online()) {
        const char* const why = _client->peer_left ? "친구가 나갔습니다" : "친구의 연결이 끊어졌습니다";
        if (!is_host()) return {why, "돌아오면 바로 이어집니다\n투수가 게임을 껐다면 로비로 나가세요"};
        return {why, _client->display_code() + " 코드로 다시 들어오면 이어집니다\n기다리거나 로비로 나가세요"};
    }
    const bool heard = !_peer.stadium_id.empty();        // since he is there
    if (!_understands || (heard && !_compatible(_peer)))
        return {"구장·버전 불일치", "로비로 나가 두 사람 모두\n최신 버전으로 다시 접속해 주세요"};
    // He is back in the room but has not pressed ready, so waiting for him to load would not help.
    if (heard && !_peer.loaded && is_host() && !_peer.ready)
        return {"친구를 기다리는 중", "친구가 준비 완료를 누르면 이어집니다\n기다리거나 로비로 나가세요"};
    if (!_peer.loaded) return {"친구 로딩 중", "잠시만 기다려 주세요"};
    if (_paused) return {.why = "일시정지", .way_out = "", .own = true};
    return {"친구가 일시정지 중", "친구가 계속하면 바로 이어집니다\n기다리거나 로비로 나가세요"};
}

void BatteryCoop::frame_step(double) {
    if (_ended) {
        _client->leave_room();                           // which he may have entered only now
        // With the room left, the node goes 1 s after end, so that the message can get out. If the
        // token is still there, it keeps asking for up to 60 s more: ended at clock 100, it is
        // freed at 101 or at 161 at the latest.
        const double wait = _client->token.empty() ? 0 : TRIES_TO;
        if (_client->clock >= _next_picture + wait) free_later();
        return;
    }
    if (!_playing) {
        Json record = Json::object();
        write(record, _self(), is_host());
        // Before the match only the state of the device is sent, which is what the friend's panel
        // and buttons go by.
        _client->outgoing = std::move(record);
        return;
    }
    _hold();
    const std::string reason = wait().why, role = is_host() ? "투수" : "포수";
    // Units of the view for one point on the screen. With fineness 3 and 720 units on 1440 window
    // pixels it is 1.5, so a reason gets 12 * 1.5 = 18 units; without a reason the badge keeps 16.
    // The lower bound of 1 avoids dividing by a window without height.
    const double point = device().fineness * tree()->view_size.y / std::max(1.0f, tree()->window_size.y);
    _badge->set_font_size(std::max(BADGE_SIZE, reason.empty() ? 0 : float(REASON_POINTS * point)));
    _badge->set_text(format("협동  %s  %.0f ms%s", role.c_str(), _client->rtt_ms,
                            (reason.empty() ? "" : " · " + reason).c_str()));
    _send();
}

void BatteryCoop::physics_step(double dt) {
    // Only the catcher has a replica; it stands still while his match is frozen.
    if (_replica && _playing && !_match->frozen) _replica->advance(dt);
}

// --- what goes out

void BatteryCoop::_send() {
    if (is_host()) {
        if (_client->clock >= _next_picture) _send_picture();
        return;
    }
    Json record = Json::object();
    write(record, _self(), false);
    write(record, _hands());
    // Replaces the record of the frame before, which may never have gone out. That is why _hands
    // puts in the whole state and the unacknowledged events.
    _client->outgoing = std::move(record);
}

void BatteryCoop::_send_picture() {
    _next_picture = _client->clock + BETWEEN_PICTURES;
    MatchSnapshot picture = capture(*_match);
    picture.gameplay_revision = gameplay_revision();
    picture.stadium_id = stadium_definitions::active_id();
    if (_remote) picture.catcher = _remote->deeds();
    Json record = Json::object();
    write(record, _self(), true);
    // Tells the catcher which events have arrived, so that _take can drop them from his list.
    const int64_t heard = _remote ? _remote->last_event() : 0;
    write(record, HostRecord{.frame = encode(picture), .ack = heard, .finished = _finish});
    _client->outgoing = std::move(record);
}

CatcherRecord BatteryCoop::_hands() const {
    const CatcherRole& catcher = *_match->catcher;
    const PitchSigns& signs = _match->pitchcom->signs;
    CatcherRecord record;
    const Vec3 place = catcher.position();
    record.hands = {.move = catcher.move_input, .place = Vec2(place.x, place.z), .look = catcher.rig.view,
                    .aim = catcher.rig.aim, .block = catcher.rig.block_pressed, .events = _events};
    // A sign that has been used is not sent again; the record then goes without a call.
    if (signs.consumed) return record;
    // The plate's number tells the pitcher's side which pitch the sign is meant for.
    record.call = {.serial = signs.call_serial, .confirmed = signs.confirmed, .sign = signs.called,
                   .plate = _match->rules.play_serial};
    return record;
}

// --- what comes in

void BatteryCoop::_packet(const Json& record) {
    if (_ended) return;
    _peer = device_record(record);
    const bool compatible = _compatible(_peer);
    if (!compatible) _ready = false;
    if (!_playing) {
        const bool inside = !_client->token.empty();
        // The catcher follows a match that the pitcher has begun, under the pitcher's name for it.
        // One who comes back gets into the running match the same way, after pressing ready.
        if (inside && compatible && !is_host() && _ready && !_peer.match.empty()) {
            _epoch = _peer.match;
            _start();
        }
        return _network_changed();
    }
    _hold();
    // Hands and pictures count only within the same match; a friend still in the panel sends an
    // empty name and fails here.
    const bool plays = compatible && _peer.match == _epoch;
    if (!is_host()) {
        if (plays) _take(host_record(record));
        return;
    }
    if (!_remote) return;
    // A sign from before he left is not one that he gives now.
    if (!plays) return _remote->take(CatcherCall{.plate = _match->rules.play_serial});
    const CatcherRecord catcher = catcher_record(record);
    _remote->take(catcher.hands);
    if (catcher.call) _remote->take(*catcher.call);
}

void BatteryCoop::_take(const HostRecord& record) {
    // After a restart his own count begins at 0. If the pitcher already knows 7, the next event
    // becomes 8; numbered 1 it would be dropped as acknowledged on the next line.
    _event_serial = std::max(_event_serial, record.ack);  // he may have come back, to a match that knows him
    std::erase_if(_events, [&](const CatcherHands::Event& event) { return event.id <= record.ack; });
    std::optional<MatchSnapshot> picture = decode_snapshot(record.frame);
    // A picture that cannot be read, or comes from another revision or park, holds the match
    // through held() and is reported by _self. The next good one lifts that.
    _understands = picture && picture->gameplay_revision == gameplay_revision() &&
                   picture->stadium_id == stadium_definitions::active_id();
    if (_understands) _replica->take(std::move(*picture));
    // The result is taken even if the picture was not understood, and only once, though it comes
    // with each later record.
    if (!record.finished || _finish) return;
    _finish = record.finished;
    _show_result();
}
