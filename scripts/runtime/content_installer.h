// Fetches the match data that a small build ships without: downloads the pack or copies one that the player has, checks
// size and SHA-256 against the build's manifest, and mounts it. Made by the boot node, which waits for finished.
#pragma once

#include <filesystem>

#include "engine/io/json_fwd.h"
#include "engine/net/http.h"
#include "engine/ui/controls.h"

class FilePicker;

class ContentInstaller : public engine::CanvasLayer {
public:
    ContentInstaller();
    void begin(const engine::Json& manifest);  // version, sha256, bytes, url
    engine::Signal<> finished;                 // installed, checked and mounted

    bool busy = false;                         // copying, downloading or checking: the buttons rest
    std::filesystem::path installed_path;

    void install_copy(const std::filesystem::path& chosen);
    void install_download();
    engine::Label& status() { return *_status; }
    engine::ProgressBar& bar() { return *_bar; }

private:
    engine::Task<void> _begin();
    engine::Task<bool> _verify(std::filesystem::path file);
    engine::Task<void> _install(std::filesystem::path chosen);
    // What went wrong, for the player; "" when nothing did.
    engine::Task<std::string> _copy(std::filesystem::path chosen);
    engine::Task<std::string> _fetch();
    engine::Task<std::string> _finish();
    bool _enough_storage() const;
    std::string _write_problem() const;  // why a file could not be written
    void _set_busy(bool on);
    void _fail(const std::string& message);
    void _choose_file();
    std::filesystem::path _partial() const { return std::filesystem::path(installed_path) += ".part"; }

    engine::Label* _status;
    engine::ProgressBar* _bar;
    engine::Button *_download, *_choose;
    engine::Handle<FilePicker> _picker;
    std::string _sha256, _url;
    int64_t _bytes = 0;
    engine::HttpConnection _connection;
};
