/*
 * Runs a sign-in as a chain in which each answer starts the next step: a challenge from the
 * server, the account choice on the phone, the server's check of the ID token. One HTTP node
 * carries these requests, and _phase is the only record of which one is pending, so _judge reads
 * it to know what a reply answers. A session kept from an earlier start joins at the side, with a
 * request sent on entering the tree. Steps that fail after that go through _fail, back to
 * signed_out, from where the player can try again.
 */
#include "scripts/auth/google_login.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/network/game_server.h"

using namespace engine;

static constexpr size_t MOST_NAME = 60;  // characters

GoogleLogin::GoogleLogin(GoogleLoginConfig config) : Node("GoogleLogin"), _config(std::move(config)) {}

bool GoogleLogin::valid_session_token(std::string_view text) {
    // Exactly 64 digits in lower case; capitals are refused. No space or line break can pass, so a
    // checked token fits into a header line as it is.
    return text.size() == 64 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

void GoogleLogin::on_enter_tree() {
    game_server::trust_authority();
    _http = &make<BatteryHttp>("Http");
    _http->timeout = 15;
    _http->body_size_limit = MAX_RESPONSE;
    _http->request_completed.connect(*this, [this](const HttpReply& reply) { _judge(reply); });
    // An Android build without the plugin stays at not_configured, just as an invalid
    // configuration does.
    if (_config.valid() && !device().is_android()) _phase = Phase::unavailable;
    else if (_config.valid()) _native = dynamic_cast<GoogleLoginPlugin*>(plugins::find(NATIVE_NAME));
    if (_native) {
        _native->id_token_received.connect(*this, [this](const std::string& token) { _take_id_token(token); });
        _native->login_failed.connect(*this, [this](const std::string& code, const std::string&) {
            _native_failed(code);
        });
        _phase = Phase::signed_out;
        const std::string kept = json::text(json::at(json::parse(_native->read_session()).value_or(Json()), "token"));
        if (valid_session_token(kept)) {
            _session = kept;
            // Leaves without the emit below: _send ends in _turn_to or _fail, and both emit
            // changed.
            return _send(Phase::session, {});
        }
    }
    changed.emit();
}

// --- what the page shows

bool GoogleLogin::can_sign_in() const { return _phase == Phase::signed_out; }

bool GoogleLogin::is_signed_in() const { return _phase == Phase::signed_in; }

std::string GoogleLogin::account_label() const { return is_signed_in() ? _account_name : "게스트"; }

std::string GoogleLogin::status_text() const {
    switch (_phase) {
    case Phase::not_configured: return "Google 로그인 준비 중";
    case Phase::unavailable: return "Google 로그인은 Android 앱에서 지원됩니다";
    case Phase::signed_out: return "게스트로 플레이 중";
    case Phase::signed_in: return "Google 계정 연결됨";
    // The busy phases: challenge, native, verify and session.
    default: return "Google 계정 확인 중…";
    }
}

// --- in and out

void GoogleLogin::sign_in() {
    // A second press during a sign-in is dropped silently; in the other phases that cannot sign
    // in, the player is told why.
    if (_busy()) return;
    if (!can_sign_in()) return failed.emit(status_text());
    // A session whose check failed for want of a connection is still held here, and _send would
    // put it into the challenge's headers.
    _session.clear();
    _send(Phase::challenge, Json::object());
}

void GoogleLogin::sign_out() {
    // Comes first, because _judge would read a late answer under the phase set below.
    _http->cancel_request();
    const std::string session = std::exchange(_session, "");
    if (_native) {
        _native->sign_out();
        _native->clear_session();  // or the next start would find it, should the server not hear of this
    }
    if (valid_session_token(session) && tree()) _revoke(session);
    // Without the plugin no sign-in ever began, so the phase stays what on_enter_tree made it.
    _turn_to(_native ? Phase::signed_out : _phase);
}

// By a node of its own: this one may be gone, or busy, before the answer comes. Nobody waits for it.
void GoogleLogin::_revoke(const std::string& session) {
    auto& http = tree()->root().make<BatteryHttp>("Logout");
    http.timeout = 8;
    http.request_completed.connect(http, [&http](const HttpReply&) { http.free_later(); });
    const Error error = http.request(_config.base() + "/logout",
                                     {"Authorization: Bearer " + session, "Content-Type: application/json"}, "POST",
                                     "{}", BatteryHttp::Repeat::allowed);
    // The other way out for this node, for a request that did not start.
    if (error != Error::ok) http.free_later();
}

// Drops what the new phase may not keep: the challenge outside a sign-in, the name outside
// signed_in. Listeners of changed read the labels at once, so _take_account sets the name before
// it calls this.
void GoogleLogin::_turn_to(Phase phase) {
    _phase = phase;
    if (!_busy()) _challenge.clear();
    if (phase != Phase::signed_in) _account_name.clear();
    changed.emit();
}

void GoogleLogin::_fail(const std::string& message) {
    // Before the signal, so that whoever hears failed finds can_sign_in() already true.
    _turn_to(Phase::signed_out);
    failed.emit(message);
}

void GoogleLogin::_forget_session() {
    _session.clear();
    _native->clear_session();
}

// --- with the server

void GoogleLogin::_send(Phase operation, const Json& fields) {
    const bool asks = operation == Phase::session, answers = operation == Phase::verify;
    std::vector<std::string> headers{"Content-Type: application/json", "Accept: application/json"};
    if (valid_session_token(_session)) headers.push_back("Authorization: Bearer " + _session);
    const char* const name = asks ? "session" : answers ? "verify" : "challenge";
    // A challenge has one try, so its answer must not be sent again by itself.
    const Error error = _http->request(_config.base() + "/" + name, headers, asks ? "GET" : "POST",
                                       asks ? "" : json::write(fields),
                                       answers ? BatteryHttp::Repeat::never : BatteryHttp::Repeat::allowed);
    if (error != Error::ok) return _fail("로그인 서버에 연결하지 못했습니다. 잠시 후 다시 시도해 주세요.");
    // Only after the request was accepted; one that did not start never shows as busy.
    _turn_to(operation);
}

void GoogleLogin::_judge(const HttpReply& reply) {
    const Phase operation = _phase;
    if (reply.error != Error::ok || reply.status < 200 || reply.status > 299) {
        // Only a plain 401 discards the kept session. After a timeout or a 500 it stays in the
        // phone's store, and the next start asks again.
        if (operation == Phase::session && reply.error == Error::ok && reply.status == 401) _forget_session();
        return _fail("계정을 확인하지 못했습니다. 인터넷 연결을 확인하고 다시 로그인해 주세요.");
    }
    const Json body = json::parse(reply.text()).value_or(Json());
    if (!json::is_true(json::at(body, "ok"))) return _fail("로그인 응답을 확인하지 못했습니다.");
    // Session and verify replies both bring an account; only the challenge goes on to the phone.
    if (operation != Phase::challenge) return _take_account(operation, body);
    const std::string nonce = json::text(json::at(body, "nonce"));
    _challenge = json::text(json::at(body, "challenge_id"));
    if (!valid_session_token(_challenge) || !valid_session_token(nonce)) {
        return _fail("로그인 요청을 준비하지 못했습니다.");
    }
    // The phase must be native before the plugin is called: _take_id_token and _native_failed
    // ignore whatever arrives in another phase.
    _turn_to(Phase::native);
    _native->sign_in(_config.server_client_id, nonce);
}

void GoogleLogin::_take_account(Phase operation, const Json& reply) {
    const Json& account = json::at(reply, "account");
    if (json::text(json::at(account, "id")).empty()) return _fail("계정 확인 정보가 올바르지 않습니다.");
    if (operation == Phase::verify) {
        const std::string session = json::text(json::at(reply, "session_token"));
        if (!valid_session_token(session)) return _fail("로그인 정보를 안전하게 저장하지 못했습니다.");
        _session = session;
        // The same {"token": ...} shape that on_enter_tree reads back. A session check skips this,
        // since its token is already stored.
        _native->store_session(json::write({{"token", session}}));
    }
    const std::string name = first_characters(json::text(json::at(account, "display_name")), MOST_NAME);
    _account_name = name.empty() ? "Google 계정" : name;
    _turn_to(Phase::signed_in);
}

// --- with the phone

void GoogleLogin::_take_id_token(const std::string& id_token) {
    // Drops a token that comes after sign_out, or a second one while the first is being verified.
    if (_phase != Phase::native) return;
    if (id_token.size() < 100 || id_token.size() > 16384) return _fail("Google 계정 확인에 실패했습니다.");
    _send(Phase::verify, {{"challenge_id", _challenge}, {"id_token", id_token}});
}

void GoogleLogin::_native_failed(const std::string& code) {
    if (_phase != Phase::native) return;
    // Backing out is no failure, so no message is sent.
    if (code == "cancelled") return _turn_to(Phase::signed_out);
    _fail("Google 로그인을 완료하지 못했습니다. 잠시 후 다시 시도해 주세요.");
}
