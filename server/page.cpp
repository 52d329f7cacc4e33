/*
 * Loads a folder into memory and answers requests from there. The constructor reads each file with
 * its compressed twin and writes their heads beforehand, so that answer() merely looks up the path
 * and picks a form. No request reaches the disk, and answer() changes nothing in the map.
 */
#include "server/page.h"

#include <stdexcept>
#include <string_view>

#include "engine/io/files.h"

namespace server {

namespace fs = std::filesystem;

static constexpr std::string_view PACKED = ".gz";  // beside a file: the same, compressed
static constexpr std::string_view MAIN = "/index.html";
static constexpr size_t SMALL = 64 * 1024;  // bytes up to which a packed file is also there as it is

// Extensions must match exactly: ".PNG" is sent as application/octet-stream, and nosniff keeps
// browsers from guessing better. A new kind of file needs its line here.
static std::string_view type_of(const fs::path& name) {
    static const std::unordered_map<std::string, std::string_view> types = {
        {".html", "text/html; charset=utf-8"}, {".css", "text/css; charset=utf-8"},
        {".js", "text/javascript; charset=utf-8"}, {".wasm", "application/wasm"}, {".json", "application/json"},
        {".webmanifest", "application/manifest+json"}, {".png", "image/png"}, {".jpg", "image/jpeg"},
        {".woff2", "font/woff2"}};
    const auto known = types.find(name.extension().string());
    return known == types.end() ? "application/octet-stream" : known->second;
}

// Files in folders are named after their build and never change; those beside the page are asked for anew each time.
static std::string head_of(const fs::path& name, bool packed) {
    std::string head = "Content-Type: " + std::string(type_of(name)) + "\r\nX-Content-Type-Options: nosniff\r\n";
    head += "Cache-Control: ";
    // `name` is relative to the folder: "index.html" has no parent and is checked each time,
    // "assets/app.js" may be kept for 365 days.
    head += name.has_parent_path() ? "public, max-age=31536000, immutable\r\n" : "no-cache\r\n";
    // Stands in the plain head too: one path has two forms, and a shared cache must not give the
    // packed one to somebody who cannot unpack it.
    head += "Vary: Accept-Encoding\r\n";
    if (packed) head += "Content-Encoding: gzip\r\n";
    return head;
}

static std::string read(const fs::path& file) {
    std::string content;
    if (engine::files::read_text(file, content) != engine::Error::ok)
        throw std::runtime_error("cannot read " + file.string());
    return content;
}

Page::Page(const fs::path& folder) {
    std::error_code error;
    // With `error`, a folder that cannot be opened gives an empty walk instead of throwing; the
    // missing main page is then what is reported.
    for (const auto& entry : fs::recursive_directory_iterator(folder, error)) {
        // Packed files are read with the file they belong to; one without it is not handed out.
        if (entry.is_symlink() || !entry.is_regular_file() || entry.path().extension() == PACKED) continue;
        const fs::path name = entry.path().lexically_relative(folder);
        const fs::path packed = entry.path().string() + std::string(PACKED);
        File& file = _files["/" + name.generic_string()];
        if (engine::files::exists(packed)) file.packed = {read(packed), head_of(name, true)};
        // Each file gets at least one form. With a twin, 65536 bytes are still kept plain as well,
        // 65537 are not; without one, size does not matter.
        if (!file.packed || entry.file_size() <= SMALL) file.plain = {read(entry.path()), head_of(name, false)};
    }
    const auto main = _files.find(std::string(MAIN));
    if (main == _files.end()) throw std::runtime_error("there is no page in " + folder.string());
    // A second copy under "/". The new key may rehash the map, which ends the iterator but not the
    // reference to its value, taken first.
    _files["/"] = main->second;
}

Reply Page::answer(const Request& request) {
    const auto found = _files.find(request.path);
    if (found == _files.end()) return {404, {{"ok", false}, {"error", "not_found"}}};
    if (request.method != "GET") return {405, {{"ok", false}, {"error", "method"}}};
    const File& file = found->second;
    // Falls back to the plain form, which large packed files lack: that leads to the 406 below.
    const std::optional<Form>& form = request.takes_gzip && file.packed ? file.packed : file.plain;
    if (!form) return {406, {{"ok", false}, {"error", "takes_no_gzip"}}};
    return {.head = form->head, .file = form->content};
}

}  // namespace server
