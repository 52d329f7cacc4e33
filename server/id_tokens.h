// Checks the ID tokens that Google gives a player's device: signed (RS256) by one of the keys in a file, made for this
// game and for one challenge. Without keys or client id no token passes.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include <openssl/types.h>

namespace server {

class IdTokens {
public:
    // The file holds a JSON Web Key Set; it is read again whenever it has changed.
    IdTokens(std::filesystem::path key_file, std::string client_id);
    ~IdTokens();

    struct Person {
        std::string subject;  // who it is, for ever
        std::string name;     // may be empty
    };
    std::optional<Person> check(std::string_view token, std::string_view nonce, int64_t now);

private:
    void _read_keys();

    struct Free {
        void operator()(EVP_PKEY* key) const;
    };
    std::filesystem::path _file;
    std::string _client_id;
    std::filesystem::file_time_type _read_at{};
    std::map<std::string, std::unique_ptr<EVP_PKEY, Free>, std::less<>> _keys;  // by their ids
};

}  // namespace server
