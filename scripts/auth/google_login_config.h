// Where and for whom players sign in with Google: `assets/config/google_login.cfg`, filled in by who runs the service.
#pragma once

#include <string>

struct GoogleLoginConfig {
    bool enabled = false;
    std::string server_client_id;  // of the service's Google project
    std::string api_base_url;      // of the sign-in service

    static GoogleLoginConfig shipped();
    std::string base() const;      // as the operations' names follow it
    bool valid() const;
};
