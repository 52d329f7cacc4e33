/*
 * Holds a conversation in lines of JSON with a lobby server, driven by frame_step().
 * connect_to_server() only starts the stream; once it is open a hello goes out, received bytes are
 * cut into lines, and _handle() takes each packet. A welcome sets authenticated, without which
 * send_command() sends nothing. Failures of the connection end in _fail(), which closes it before
 * telling the listeners, and reading then stops at Takes::nothing.
 */
#include "scripts/network/club_client.h"

#include <array>
#include <charconv>

#include "engine/core/text.h"
#include "engine/io/settings_file.h"

using namespace engine;

// The 10 s run from connect_to_server() to the welcome, TLS included. 65 s of silence leave room
// for pings at 20, 40 and 60 s.
static constexpr double WELCOME_WITHIN = 10, PING_EVERY = 20, SILENCE_ENDS_AFTER = 65;  // s
static constexpr int LINES_A_FRAME = 128;
static constexpr const char* IDLE = "서버에 연결되지 않았습니다";

ClubClient::ClubClient()
    : Node("ClubClient"), status_text(IDLE), credential_path(files::user_path("club_credentials.cfg")) {
    run_mode = RunMode::always;
    set_frame_steps(true);
}

// Strict: "010.1.2.3" is another host to those who look it up.
bool ClubClient::is_private(const std::string& host) {
    if (host == "localhost" || host == "127.0.0.1" || host == "::1") return true;
    const std::vector<std::string> texts = split(host, ".");
    std::array<int, 4> parts{};
    if (texts.size() != parts.size()) return false;
    for (size_t i = 0; i < parts.size(); ++i) {
        const std::string& text = texts[i];
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), parts[i]);
        // A lone "0" still passes. The next test refuses "10x", where parsing stops early, an
        // empty part, "-1" and "256".
        const bool strict = text.size() == 1 || !text.starts_with('0');
        if (error != std::errc() || end != text.data() + text.size() || !strict || parts[i] < 0 || parts[i] > 255) {
            return false;
        }
    }
    return parts[0] == 10 || (parts[0] == 192 && parts[1] == 168) ||
           (parts[0] == 172 && parts[1] >= 16 && parts[1] <= 31);
}

// --- in and out

bool ClubClient::connect_to_server(const std::string& host, int port, const std::string& display_name, bool tls) {
    disconnect_from_server();
    _place = {trimmed(host), port, tls};
    if (_place.host.empty() || port < 1 || port > 65535) {
        request_failed.emit("invalid_endpoint");
        return false;
    }
    if (!tls && !is_private(_place.host)) {
        request_failed.emit("tls_required");
        return false;
    }
    nickname = first_characters(trimmed(display_name), 20);
    if (nickname.empty()) nickname = "선수";
    game_server::trust_authority();
    if (_stream.connect(_place.host, port, tls) != Error::ok) {
        _fail("connect_failed");
        return false;
    }
    _open = true;
    status_text = "서버 연결 중";
    state_changed.emit();
    return true;
}

void ClubClient::disconnect_from_server() {
    // Read before _forget_connection() clears it: false is emitted only after a connection that
    // got its welcome.
    const bool was_inside = authenticated;
    _forget_connection();
    status_text = IDLE;
    if (was_inside) connection_changed.emit(false);
    state_changed.emit();
}

// _refused is not reset here: it must outlive the connection until the next hello.
void ClubClient::_forget_connection() {
    authenticated = gameplay_available = _open = _greeted = false;
    player_id.clear();
    club = room = Json::object();
    _incoming.clear();
    _connecting = _since_ping = _silent = 0;
    _stream.close();
}

void ClubClient::_fail(const std::string& code) {
    disconnect_from_server();
    status_text = "연결을 확인해 주세요";
    request_failed.emit(code);
    state_changed.emit();
}

// --- who he is there

std::string ClubClient::_remembered_token() {
    SettingsFile file;
    _by_place = false;
    // exchange() spends _refused: one hello goes without a token, and the one after it reads the
    // file again.
    if (!remember_identity || std::exchange(_refused, false) || file.load(credential_path) != Error::ok) return "";
    _by_place = !file.has("identity", _server.name()) && file.has("identity", _server.place);
    return file.text("identity", _by_place ? _server.place : _server.name());
}

// What cannot be read holds the tokens of other servers: it is left alone. So is a token in a game that keeps nothing:
// the server forgets it once a newer one is used, and he would be a stranger there the next time.
void ClubClient::_remember(const std::string& token) {
    SettingsFile file;
    const Error error = file.load(credential_path);
    if (!remember_identity || (error != Error::ok && error != Error::not_found)) return;
    const std::string& known_as = _by_place ? _server.place : _server.name();
    if (files::user_root_state() != Error::ok && file.has("identity", known_as)) return;
    // The new token goes under the lasting name. Left under the place, the old one could be
    // offered to another server that came to stand there.
    if (_by_place) file.erase("identity", _server.place);
    file.set("identity", _server.name(), token);
    file.save(credential_path, {.owner_only = true});
}

// --- every frame

void ClubClient::frame_step(double dt) {
    if (!_open) return;
    if (!authenticated && (_connecting += dt) > WELCOME_WITHIN) return _fail("connect_timeout");
    const NetStream::Status status = _stream.poll();
    if (status == NetStream::Status::connecting) return;
    if (status == NetStream::Status::open && !_greeted) {
        _greeted = true;
        // Not known earlier: whether the authority vouched shows only once the stream is open.
        // _remembered_token() looks up by this identity, so it has to be set first.
        _server = game_server::lobby_identity(_place, _stream.vouched_by(game_server::authority()));
        _queue({{"op", "hello"}, {"protocol", PROTOCOL}, {"nickname", nickname}, {"token", _remembered_token()}});
    }
    const Bytes came = _stream.read();
    _incoming.append(came.begin(), came.end());
    if (_incoming.size() > MAX_BUFFER) return _fail("invalid_packet");
    if (_read_lines() == Takes::nothing) return;
    // Bytes read in the same frame are handled first, so a last line saying why the server hangs
    // up is not lost; the end counts once a frame brings none.
    if (status != NetStream::Status::open && came.empty()) {
        return _fail(_greeted ? "connection_closed" : _stream.reached() ? "tls_failed" : "connect_failed");
    }
    if (!authenticated) return;
    if ((_silent += dt) > SILENCE_ENDS_AFTER) return _fail("connect_timeout");
    if ((_since_ping += dt) >= PING_EVERY) {
        _since_ping = 0;
        send_command("ping");
    }
}

ClubClient::Takes ClubClient::_read_lines() {
    for (int count = 0; count < LINES_A_FRAME; ++count) {
        const size_t end = _incoming.find('\n');
        // Without a newline, end is npos and the size counts, so 20000 bytes of an unfinished line
        // fail at once, well before the buffer's own limit.
        if (std::min(end, _incoming.size()) > MAX_LINE) return _fail("invalid_packet"), Takes::nothing;
        if (end == _incoming.npos) break;
        const auto packet = json::parse(std::string_view(_incoming).substr(0, end), 32);
        // Removed before it is handled: a listener may hang up or reconnect in there, and
        // _incoming then holds nothing of this line.
        _incoming.erase(0, end + 1);
        if (!packet || !packet->is_object()) return _fail("invalid_packet"), Takes::nothing;
        if (_handle(*packet) == Takes::nothing) return Takes::nothing;
    }
    return Takes::more;
}

// Anything but an object reads as empty, that is, in none. So a room_closed packet without an
// object under that name empties room.
static Json object_at(const Json& packet, std::string_view key) {
    const Json& value = json::at(packet, key);
    return value.is_object() ? value : Json::object();
}

ClubClient::Takes ClubClient::_handle(const Json& packet) {
    _silent = 0;
    const std::string type = json::text(json::at(packet, "type"));
    if (type == "welcome") {
        if (!_welcome(packet)) return Takes::nothing;
    } else if (type == "error") {
        const std::string code = json::text(json::at(packet, "code"), "unknown_error");
        // Once he is in, an error is only passed on and the connection stays, except for
        // already_connected.
        if (authenticated && code != "already_connected") {
            request_failed.emit(code);
        } else {  // it will not have him: this is the reason, not that it hangs up next
            _refused = code == "invalid_token";
            return _fail(code), Takes::nothing;
        }
    } else if (type == "club" || type == "room" || type == "room_closed") {
        (type == "club" ? club : room) = object_at(packet, type);
        state_changed.emit();
    }
    packet_received.emit(packet);
    return _open ? Takes::more : Takes::nothing;  // a listener may have hung up
}

bool ClubClient::_welcome(const Json& packet) {
    if (authenticated || json::whole(json::at(packet, "protocol")) != PROTOCOL) {
        _fail("protocol_mismatch");
        return false;
    }
    player_id = json::text(json::at(packet, "player_id"));
    const std::string token = json::text(json::at(packet, "token"));
    if (player_id.empty() || token.empty()) return _fail("invalid_packet"), false;
    nickname = json::text(json::at(packet, "nickname"), nickname);
    club = object_at(packet, "club");
    gameplay_available = json::boolean(json::at(packet, "gameplay_available"));
    _remember(token);
    authenticated = true;
    status_text = "클럽 서버 연결됨";
    connection_changed.emit(true);
    state_changed.emit();
    // Not simply true: a listener of the two signals may have hung up, and reading must stop then.
    return authenticated;
}

// --- what he says

std::string ClubClient::send_command(const std::string& operation, const Json& fields) {
    if (!authenticated) return "";
    // Counts on across connections, so an id from before a reconnect is not given out again.
    const std::string id = std::to_string(++_requests);
    Json message = fields;
    message["op"] = operation;
    message["request_id"] = id;
    return _queue(message) ? id : "";
}

bool ClubClient::_queue(const Json& message) {
    const std::string line = json::write(message) + "\n";
    // Too long a line counts like a stream that takes no more: either way the connection ends. The
    // newline is within the limit, which leaves 16383 bytes for the JSON.
    if (line.size() <= MAX_LINE && _stream.write(line)) return true;
    _fail("send_backlog");
    return false;
}
