#include "scripts/runtime/content_installer.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/containers.h"
#include "scripts/platform/file_picker.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace {

constexpr int64_t SLICE = 1 << 20;         // bytes a frame, so that the bar moves
constexpr int64_t SPARE = 16 << 20;        // bytes that stay free
constexpr double MEGABYTE = 1e6;

}  // namespace

ContentInstaller::ContentInstaller() : CanvasLayer(60, "ContentInstaller") {
    run_mode = RunMode::always;
    auto& page = make<ColorRect>("Page", Color::hex("#111923"));
    page.fill_parent();
    page.set_theme(ui_kit::theme());
    auto& margins = page.make<MarginBox>("Margins", Sides(48));
    margins.fill_parent();
    auto& column = margins.make<Column>("Column");
    column.set_gap(22);
    column.set_align(Align::middle);
    auto& title = column.make<Label>("Title", "경기 데이터 설치");
    title.set_font_size(40);
    _status = &column.make<Label>("Status");
    _status->set_fit(Label::Fit::wrap);
    _status->set_min_size({0, 88});
    _bar = &column.make<ProgressBar>("Bar");
    _bar->set_min_size({0, 24});
    const auto button = [&](const char* name, const char* text, const char* kind) {
        auto& made = column.make<Button>(name, text);
        made.set_min_size({0, 64});
        ui_kit::skin(made, kind);
        return &made;
    };
    _download = button("Download", "다운로드 후 설치", "primary");
    _choose = button("Choose", "다운로드한 리소스 ZIP 선택", "pill");
    _download->pressed.connect(*this, [this] { install_download(); });
    _choose->pressed.connect(*this, [this] { _choose_file(); });
}

void ContentInstaller::begin(const Json& manifest) {
    installed_path = files::user_path("content/core-" + json::text(json::at(manifest, "version"), "unknown") + ".zip");
    _sha256 = json::text(json::at(manifest, "sha256"));
    _bytes = json::whole(json::at(manifest, "bytes"));
    _url = json::text(json::at(manifest, "url"));
    if (_sha256.size() != 64 || _bytes <= 0) {
        _set_busy(true);
        _status->set_text("설치 정보가 올바르지 않습니다. 배포 파일을 다시 확인해 주세요.");
        return;
    }
    run(_begin());
}

Task<void> ContentInstaller::_begin() {
    files::make_folders(installed_path.parent_path());
    _set_busy(true);
    const bool installed = co_await _verify(installed_path);
    if (installed && files::mount_pack(installed_path) == Error::ok) {
        finished.emit();
        co_return;
    }
    _set_busy(false);
    std::string text = format("처음 한 번 경기 데이터를 설치합니다 (%.1f MB).\n설치한 뒤에는 인터넷 없이 플레이할 수 있습니다.",
                              double(_bytes) / MEGABYTE);
    if (!_url.starts_with("https://")) {
        _download->set_visible(false);
        text += "\n함께 받은 리소스 ZIP을 선택해 주세요.";
    }
    _status->set_text(text);
}

Task<bool> ContentInstaller::_verify(std::filesystem::path file) {
    FileStream stream;
    if (stream.open_read(file) != Error::ok || files::size(file) != _bytes) co_return false;
    Sha256 hash;
    std::vector<uint8_t> slice(static_cast<size_t>(SLICE));
    for (int64_t left = _bytes; left > 0;) {
        const int64_t got = stream.read(slice.data(), std::min(left, SLICE));
        if (got <= 0) co_return false;
        hash.add(slice.data(), size_t(got));
        left -= got;
        co_await tree()->next_frame();
    }
    co_return hash.finish() == _sha256;
}

// What an attempt before left over is written over.
bool ContentInstaller::_enough_storage() const {
    const int64_t left_over = std::max<int64_t>(files::size(_partial()), 0);
    return files::free_space(installed_path.parent_path()) + left_over > _bytes + SPARE;
}

std::string ContentInstaller::_write_problem() const {
    const int64_t space = files::free_space(installed_path.parent_path());
    return space >= 0 && space < SPARE ? "설치할 저장 공간이 부족합니다." : "파일 저장에 실패했습니다.";
}

void ContentInstaller::_set_busy(bool on) {
    busy = on;
    _download->set_disabled(on);
    _choose->set_disabled(on);
}

void ContentInstaller::_fail(const std::string& message) {
    _set_busy(false);
    _status->set_text(message + "\n다시 선택하거나 다운로드할 수 있습니다.");
    _bar->set_value(0);
    files::remove(_partial());
}

void ContentInstaller::_choose_file() {
    if (busy || _picker) return;
    _picker = &make<FilePicker>("FilePicker", ".zip", "경기 리소스");
    _picker->set_theme(ui_kit::theme());
    _picker->open(device().home);
    _picker->answered.connect(*this, [this](std::filesystem::path chosen) {
        if (_picker) _picker->free_later();
        _picker = nullptr;
        if (!chosen.empty()) install_copy(chosen);
    });
}

void ContentInstaller::install_copy(const std::filesystem::path& chosen) {
    if (busy) return;
    if (!_enough_storage()) return _fail("설치할 저장 공간이 부족합니다.");
    _set_busy(true);
    run(_install(chosen));
}

// From the chosen file, or from the net where none is given.
Task<void> ContentInstaller::_install(std::filesystem::path chosen) {
    std::string problem;
    if (chosen.empty()) {
        problem = co_await _fetch();
    } else {
        problem = co_await _copy(chosen);
    }
    if (problem.empty()) {
        finished.emit();
    } else {
        _fail(problem);
    }
}

Task<std::string> ContentInstaller::_copy(std::filesystem::path chosen) {
    _status->set_text("경기 데이터 복사 중");
    _bar->set_value(0);
    FileStream from, to;
    if (from.open_read(chosen) != Error::ok || files::size(chosen) != _bytes) co_return "이 버전의 리소스 ZIP이 아닙니다.";
    if (to.open_write(_partial()) != Error::ok) co_return "설치 파일을 만들 수 없습니다.";
    std::vector<uint8_t> slice(static_cast<size_t>(SLICE));
    for (int64_t copied = 0; copied < _bytes;) {
        const int64_t got = from.read(slice.data(), std::min(_bytes - copied, SLICE));
        if (got <= 0) co_return "파일 읽기가 중단됐습니다.";
        if (to.write(slice.data(), got) != Error::ok) co_return _write_problem();
        copied += got;
        _bar->set_value(0.9 * double(copied) / double(_bytes));
        co_await tree()->next_frame();
    }

    if (to.close() != Error::ok) co_return _write_problem();
    co_return co_await _finish();
}

void ContentInstaller::install_download() {
    if (busy) return;
    if (!_url.starts_with("https://")) return _fail("다운로드 주소가 아직 연결되지 않았습니다.");
    if (!_enough_storage()) return _fail("설치할 저장 공간이 부족합니다.");
    _set_busy(true);
    run(_install({}));
}

Task<std::string> ContentInstaller::_fetch() {
    _bar->set_value(0);
    _status->set_text("다운로드 연결 중");
    HttpRequest request;
    request.url = _url;
    request.timeout = 0;  // a slow line may take its time, as long as data flows
    request.idle_timeout = 120;
    request.body_limit = _bytes + 1024;
    request.follow_redirects = true;
    request.to_file = _partial();
    if (_connection.start(request) != Error::ok) co_return "다운로드를 시작하지 못했습니다.";
    std::optional<HttpReply> reply;
    while (!(reply = _connection.poll())) {
        const double received = double(_connection.received());
        _bar->set_value(std::min(0.9, 0.9 * received / double(_bytes)));
        if (received > 0) {
            _status->set_text(format("경기 데이터 다운로드  %.1f / %.1f MB", received / MEGABYTE, double(_bytes) / MEGABYTE));
        }
        co_await tree()->next_frame();
    }
    if (reply->error == Error::cannot_write) co_return _write_problem();
    if (reply->error != Error::ok || reply->status != 200) co_return "다운로드가 중단됐습니다. 연결을 확인해 주세요.";
    co_return co_await _finish();
}

Task<std::string> ContentInstaller::_finish() {
    _status->set_text("경기 데이터 확인 중");
    _bar->set_value(0.92);
    const bool sound = co_await _verify(_partial());
    if (!sound) co_return "파일이 손상됐거나 다른 버전입니다.";
    if (files::rename_over(_partial(), installed_path) != Error::ok) co_return "설치를 완료하지 못했습니다.";
    if (files::mount_pack(installed_path) != Error::ok) co_return "경기 데이터를 열 수 없습니다.";
    _status->set_text("설치 완료");
    _bar->set_value(1);
    co_await tree()->next_frame();
    co_return "";
}
