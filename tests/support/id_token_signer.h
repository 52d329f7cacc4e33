// One who signs ID tokens, as Google does, with a key of his own.
#pragma once

#include <string>

#include "engine/io/json.h"

struct evp_pkey_st;

namespace test_support {

std::string base64_url(const engine::Json& value);  // as the parts of a token are written

class IdTokenSigner {
public:
    explicit IdTokenSigner(std::string name);
    ~IdTokenSigner();
    IdTokenSigner(const IdTokenSigner&) = delete;
    IdTokenSigner& operator=(const IdTokenSigner&) = delete;

    engine::Json public_key() const;  // as it stands in the published list
    std::string token(const engine::Json& claims, const std::string& method = "RS256") const;

private:
    std::string _name;
    evp_pkey_st* _key;
};

}  // namespace test_support
