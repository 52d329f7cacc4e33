// Links the player's Google account to the game server: a challenge from the server, an ID token from the phone's own
// sign-in, a session in return. Nothing in the game needs it. Made by the lobby, as its child, for the account page.
#pragma once

#include <string>

#include "engine/io/json_fwd.h"
#include "engine/os/plugins.h"
#include "scripts/auth/google_login_config.h"
#include "scripts/network/battery_http.h"

// The phone's side, in Android builds that carry it. It keeps the session where no other program reads it.
class GoogleLoginPlugin : public engine::Plugin {
public:
    virtual std::string read_session() = 0;
    virtual void sign_in(const std::string& server_client_id, const std::string& nonce) = 0;
    virtual void store_session(const std::string& session) = 0;
    virtual void clear_session() = 0;
    virtual void sign_out() = 0;
    engine::Signal<std::string> id_token_received;
    engine::Signal<std::string, std::string> login_failed;  // code, "cancelled" when the player backed out; details
};

class GoogleLogin : public engine::Node {
public:
    static constexpr std::string_view NATIVE_NAME = "BaseballGoogleLogin";
    static constexpr int64_t MAX_RESPONSE = 32768;  // bytes

    explicit GoogleLogin(GoogleLoginConfig config = GoogleLoginConfig::shipped());

    void sign_in();
    void sign_out();
    bool can_sign_in() const;
    bool is_signed_in() const;
    std::string account_label() const;              // whose name is shown
    std::string status_text() const;

    engine::Signal<> changed;
    engine::Signal<std::string> failed;             // in Korean, for the player

    // Of sessions, challenges and nonces alike.
    static bool valid_session_token(std::string_view text);

    void on_enter_tree() override;

private:
    // From `challenge` on, in the order of a sign-in; `session` asks whether a kept one still holds.
    enum class Phase : uint8_t {
        not_configured, unavailable, signed_out, challenge, native, verify, session, signed_in
    };
    bool _busy() const { return _phase >= Phase::challenge && _phase <= Phase::session; }
    void _send(Phase operation, const engine::Json& fields);
    void _judge(const engine::HttpReply& reply);
    void _take_account(Phase operation, const engine::Json& reply);
    void _take_id_token(const std::string& id_token);
    void _native_failed(const std::string& code);
    void _forget_session();
    void _revoke(const std::string& session);
    void _turn_to(Phase phase);
    void _fail(const std::string& message);

    const GoogleLoginConfig _config;
    GoogleLoginPlugin* _native = nullptr;
    BatteryHttp* _http = nullptr;
    Phase _phase = Phase::not_configured;
    std::string _account_name;                      // while signed in
    std::string _session, _challenge;               // neither shown nor logged
};
