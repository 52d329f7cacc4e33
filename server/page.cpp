#include "server/page.h"

#include <stdexcept>
#include <string_view>

#include "engine/io/codecs.h"

namespace server {

namespace fs = std::filesystem;

static constexpr std::string_view PACKED = ".gz";  // beside a file: the same, compressed
static constexpr std::string_view MAIN = "/index.html";

static std::string_view type_of(const fs::path& name) {
    static const std::unordered_map<std::string, std::string_view> types = {
        {".html", "text/html; charset=utf-8"}, {".css", "text/css; charset=utf-8"},
        {".js", "text/javascript; charset=utf-8"}, {".wasm", "application/wasm"}, {".json", "application/json"},
        {".webmanifest", "application/manifest+json"}, {".png", "image/png"}, {".woff2", "font/woff2"}};
    const auto known = types.find(name.extension().string());
    return known == types.end() ? "application/octet-stream" : known->second;
}

// Files in folders are named after their build and never change; those beside the page are asked for anew each time.
static std::string head_of(const fs::path& name, bool packed) {
    std::string head = "Content-Type: " + std::string(type_of(name)) + "\r\nX-Content-Type-Options: nosniff\r\n";
    head += name.has_parent_path() ? "Cache-Control: public, max-age=31536000, immutable\r\n" : "Cache-Control: no-cache\r\n";
    if (packed) head += "Content-Encoding: gzip\r\nVary: Accept-Encoding\r\n";
    return head;
}

Page::Page(const fs::path& folder) {
    std::error_code error;
    for (const auto& entry : fs::recursive_directory_iterator(folder, error)) {
        if (entry.is_symlink() || !entry.is_regular_file() || entry.path().extension() == PACKED) continue;
        const fs::path name = entry.path().lexically_relative(folder);
        File file;
        const fs::path packed = entry.path().string() + std::string(PACKED);
        file.packed = engine::files::exists(packed);
        if (engine::files::read_text(file.packed ? packed : entry.path(), file.content) != engine::Error::ok)
            throw std::runtime_error("cannot read " + entry.path().string());
        file.head = head_of(name, file.packed);
        _files["/" + name.generic_string()] = std::move(file);
    }
    const auto main = _files.find(std::string(MAIN));
    if (main == _files.end()) throw std::runtime_error("there is no page in " + folder.string());
    _files["/"] = main->second;
}

Reply Page::answer(const Request& request) {
    const auto found = _files.find(request.path);
    if (found == _files.end()) return {404, {{"ok", false}, {"error", "not_found"}}};
    if (request.method != "GET") return {405, {{"ok", false}, {"error", "method"}}};
    const File& file = found->second;
    Reply reply{.head = file.head};
    if (!file.packed || request.takes_gzip) {
        reply.file = file.content;
        return reply;
    }
    // Browsers all take it; who does not gets it unpacked.
    const auto plain = engine::gunzip({file.content.begin(), file.content.end()}, size_t(1) << 30);
    if (!plain) return {500, {{"ok", false}, {"error", "unavailable"}}};
    reply.text.assign(plain->begin(), plain->end());
    reply.head.remove_suffix(reply.head.size() - reply.head.find("Content-Encoding"));
    return reply;
}

}  // namespace server
