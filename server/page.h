// Hands out the game for browsers: the folder that tools/make_page makes. It is read once, at the start, so that a new
// build never mixes with the one that players have begun to load. A request only chooses among the files that are there.
#pragma once

#include <filesystem>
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
    struct File {
        std::string content, head;
        bool packed = false;  // by gzip
    };
    std::unordered_map<std::string, File> _files;  // by path; "/" is the page itself
};

}  // namespace server
