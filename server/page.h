// Hands out the game for browsers: the folder that tools/make_page makes. It is read once, at the start, so that a new
// build never mixes with the one that players have begun to load. A request only chooses among the files there: what is
// large and packed goes only to who takes it so, as all browsers do.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <unordered_map>

#include "server/http.h"

namespace server {

class Page : public Service {
public:
    explicit Page(const std::filesystem::path& folder);  // throws std::runtime_error when there is no page in it
    Reply answer(const Request& request) override;
    bool is_light() const override { return true; }

private:
    struct Form {
        std::string content, head;
    };
    struct File {
        std::optional<Form> plain, packed;  // by gzip; one of them may be missing
    };
    std::unordered_map<std::string, File> _files;  // by path; "/" is the page itself
};

}  // namespace server
