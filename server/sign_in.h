// The sign-in service: a device asks for a challenge, lets Google put its nonce into an ID token, and gets a session
// for it. Owns accounts and sessions.
#pragma once

#include <filesystem>

#include "server/database.h"
#include "server/http.h"
#include "server/id_tokens.h"
#include "server/shares.h"
#include "server/wall_clock.h"

namespace server {

class SignIn final : public Service {
public:
    static constexpr int64_t CHALLENGE_HOLDS = 600;           // seconds, and one try
    static constexpr int64_t SESSION_HOLDS = 90 * 24 * 3600;  // seconds from its last use
    static constexpr int SESSIONS_KEPT = 20;                  // the newest of an account

    SignIn(const std::filesystem::path& folder, const std::filesystem::path& google_keys,
           const std::string& google_client_id, WallClock clock = unix_time);
    Reply answer(const Request& request) override;  // .../challenge, verify, session, logout
    void together(const std::function<void()>& answers) override;

private:
    Reply _challenge();
    Reply _verify(const Request& request);
    Reply _session(const std::string& token);
    Reply _log_out(const std::string& token);
    bool _use_up(const std::string& challenge);

    WallClock _clock;
    Database _data;
    IdTokens _id_tokens;
    std::string _key;  // of the seals
    HourlyShares _tries;
};

}  // namespace server
