#include "scripts/network/battery_client.h"

#include <chrono>
#include <map>
#include <thread>

#include "engine/core/text.h"
#include "scripts/network/game_server.h"

using namespace engine;

static constexpr double BETWEEN_EXCHANGES = 0.065, AFTER_FAILURE = 1;  // s
static constexpr double LONGEST_GOODBYE = 1.5;                       // s
static constexpr size_t CODE_LENGTH = 12;

static constexpr const char* CANNOT_REACH = "서버에 연결하지 못했습니다. 다시 시도해 주세요";
struct Refusal {
    const char* text;
    bool ends_room = false;
};
static const std::map<std::string, Refusal> REFUSALS = {
    {"full", {"이미 두 명이 참가한 방입니다"}},
    {"expired", {"방이 종료되었거나 코드가 만료됐습니다", true}},
    {"code", {"초대 코드를 확인해 주세요"}},
    {"host_offline", {"투수가 접속해 있지 않습니다\n내가 만든 방이었다면 새로 만들어 주세요"}},
    {"version", {"두 사람 모두 같은 최신 버전으로 접속해 주세요", true}},
    {"busy", {"서버가 혼잡합니다. 잠시 후 다시 시도해 주세요"}},
    {"auth", {"입장 정보가 만료됐습니다", true}},
};

BatteryClient::BatteryClient() : Node("BatteryClient"), endpoint(game_server::endpoint("/api/battery")) {}

void BatteryClient::on_enter_tree() {
    if (!_http) {
        _http = &make<BatteryHttp>("BatteryHttp");
        _http->request_completed.connect(*this, [this](HttpReply reply) { _judge(reply); });
    }
    set_frame_steps(true);
}

// No frame follows that could bring an answer.
void BatteryClient::on_exit_tree() {
    busy = false;
    if (token.empty() || _closing) return;
    HttpConnection line;
    HttpRequest goodbye = _request("leave", code, {{"seq", ++_seq}, {"data", outgoing}});
    goodbye.timeout = LONGEST_GOODBYE;
    if (game_server::is_secure(endpoint)) line.start(goodbye);
    while (line.busy() && !line.poll()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    _end_room();
}

void BatteryClient::create_room(const std::string& nickname) { _send("create", code, {{"name", nickname}}); }

void BatteryClient::join_room(const std::string& invite, const std::string& nickname) {
    std::string typed = replaced(upper_ascii(invite), "-", "");
    for (const char* blank : {" ", "\t", "\n", "\r"}) typed = replaced(typed, blank, "");
    if (character_count(typed) != CODE_LENGTH) {
        failed.emit("초대 코드 12자리를 확인해 주세요");
        return;
    }
    _send("join", typed, {{"name", nickname}});
}

void BatteryClient::leave_room() {
    if (token.empty() || _closing) return;
    if (busy) _http->cancel_request();
    busy = false;
    _closing = true;
    peer_present = false;
    _say_goodbye();
}

void BatteryClient::_say_goodbye() {
    _send("leave", code, {{"seq", ++_seq}, {"data", outgoing}});
    if (!busy) _end_leaving();  // it cannot even be said
}

void BatteryClient::_end_leaving() {
    _closing = false;
    _end_room();
    changed.emit();
}

void BatteryClient::_end_room() {
    token.clear();
    code.clear();
    peer_present = peer_left = false;
}

bool BatteryClient::online() const {
    const double since = clock - last_good;
    return peer_present && since < ONLINE_FOR && peer_age + since < ONLINE_FOR;
}

std::string BatteryClient::display_code() const {
    if (code.size() < CODE_LENGTH) return code;
    return code.substr(0, 4) + "-" + code.substr(4, 4) + "-" + code.substr(8);
}

void BatteryClient::frame_step(double dt) {
    clock += dt;
    // A line may freeze without a word: over a new one goes what is newest by then. Or it is only slow.
    if (busy && !token.empty() && clock - _sent_at > _patience) {
        _patience *= 2;
        _http->cancel_request();
        _judge({.error = Error::timed_out});
    }
    if (token.empty() || busy || clock < _next_send) return;
    if (_closing) return _say_goodbye();
    _send("exchange", code, {{"seq", ++_seq}, {"data", outgoing}});
}

HttpRequest BatteryClient::_request(const std::string& op, const std::string& room, const Json& more) const {
    Json body = {{"protocol", 1}, {"op", op}, {"code", room}, {"token", token}};
    body.update(more);
    return {.url = endpoint,
            .method = "POST",
            .headers = {"Content-Type: application/json", "Accept: application/json",
                        user_agent("0.10.1", "Android")},
            .body = json::write(body)};
}

void BatteryClient::_send(const std::string& op, const std::string& room, const Json& more) {
    if (busy) return;
    if (!game_server::is_secure(endpoint)) return failed.emit("보안 서버 주소가 필요합니다");
    _operation = op;
    _sent_at = clock;
    busy = true;
    const HttpRequest request = _request(op, room, more);
    const bool once = op == "create";  // or there would be two rooms
    const Error error = _http->request(request.url, request.headers, request.method, request.body,
                                       once ? BatteryHttp::Repeat::never : BatteryHttp::Repeat::allowed);
    if (error == Error::ok) return;
    busy = false;
    _next_send = clock + AFTER_FAILURE;
    failed.emit("연결을 시작하지 못했습니다. 다시 시도해 주세요");
}

void BatteryClient::_fail(const std::string& message) {
    _next_send = clock + AFTER_FAILURE;
    error = message;
}

void BatteryClient::_judge(const HttpReply& http) {
    busy = false;
    _next_send = clock + BETWEEN_EXCHANGES;
    if (_closing) {
        if (http.error == Error::ok) return _end_leaving();
        _next_send = clock + AFTER_FAILURE;
        return;
    }

    const std::optional<Json> reply = http.error == Error::ok ? json::parse(http.text()) : std::nullopt;
    const bool entering = _operation != "exchange";
    const auto has = [&](const char* name) { return !json::text(json::at(*reply, name)).empty(); };
    const bool usable = reply && reply->is_object() &&
                        (http.status != 200 || !entering || (has("code") && has("token") && has("role")));
    if (!usable) {
        _fail(token.empty() ? "서버에 연결하지 못했습니다. 네트워크를 확인하고 다시 눌러 주세요"
                            : "연결을 복구하고 있습니다");
        failed.emit(error);
    } else if (http.status != 200) {
        const std::string why = json::text(json::at(*reply, "error"));
        const auto known = REFUSALS.find(why);
        const Refusal refusal = known == REFUSALS.end() ? Refusal{CANNOT_REACH} : known->second;
        _fail(refusal.text);
        if (refusal.ends_room) _end_room();
        _hear(*reply);
        if (why != "rate") failed.emit(error);
    } else {
        error.clear();
        _patience = PATIENCE;
        const double round_trip = (clock - _sent_at) * 1000;
        rtt_ms = rtt_ms == 0 ? round_trip : rtt_ms + (round_trip - rtt_ms) / 4;
        last_good = clock;
        entering ? _enter(*reply) : _take(*reply);
    }
    changed.emit();
}

// Another room, another friend: both count from the beginning.
void BatteryClient::_enter(const Json& reply) {
    code = json::text(json::at(reply, "code"));
    token = json::text(json::at(reply, "token"));
    role = json::text(json::at(reply, "role"));
    peer_name = json::text(json::at(reply, "peer_name"));
    _seq = _peer_seq = 0;
    peer_present = peer_left = false;
    peer_age = std::numeric_limits<double>::infinity();
}

void BatteryClient::_take(const Json& reply) {
    peer_present = json::is_true(json::at(reply, "peer"));
    peer_left = json::is_true(json::at(reply, "peer_left"));
    peer_name = json::text(json::at(reply, "peer_name"));
    peer_age = json::real(json::at(reply, "age_ms"), 999999) / 1000;
    _hear(reply);
}

// Who has left may have said something before.
void BatteryClient::_hear(const Json& reply) {
    const int64_t seq = json::whole(json::at(reply, "seq"));
    const Json& data = json::at(reply, "data");
    if (seq <= _peer_seq || !data.is_object()) return;
    _peer_seq = seq;
    received.emit(data);
}
