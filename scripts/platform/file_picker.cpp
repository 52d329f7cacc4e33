/*
 * Shows a modal list of folders and of files with one ending, and reports the chosen path or an
 * empty one. The constructor builds the fixed parts, and _show fills the list for one folder. A
 * folder's row leads back to _show, a file's row and the cancel button to _answer. The picker has
 * to be in the tree by then, as closing the modal goes through tree().
 */
#include "scripts/platform/file_picker.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;
namespace fs = std::filesystem;

// The ending needs its dot and lower case, because _show lowers each file's extension before
// comparing: PACK.ZIP matches .zip.
FilePicker::FilePicker(std::string ending, std::string caption) : _ending(std::move(ending)) {
    anchor({0.1f, 0.1f, 0.9f, 0.9f});
    auto& margins = make<MarginBox>("Margins", Sides(28, 22));
    margins.fill_parent();
    auto& column = margins.make<Column>("Column");
    column.set_gap(12);
    _title = &column.make<Label>("Title", caption);
    _title->set_font_size(28);
    _place = &column.make<Label>("Place");
    _place->set_translate(false);
    _place->set_text_color(ui_kit::MUTED);
    _place->set_fit(Label::Fit::cut);
    auto& area = column.make<ScrollArea>("Area");
    area.set_grow(1);
    auto& list = area.make<Column>("List");
    list.set_gap(6);
    _list = &list;
    _cancel = &column.make<Button>("Cancel", "취소");
    _cancel->set_min_size({0, 56});
    ui_kit::skin(*_cancel, "ghost");
    _cancel->pressed.connect(*this, [this] { _answer({}); });
}

void FilePicker::on_enter_tree() { Ui::of(*tree()).open_modal(*this); }

void FilePicker::draw(Canvas& canvas) { canvas.box(ui_kit::panel(ui_kit::NAVY, 14), {{0, 0}, canvas.size()}); }

void FilePicker::open(const fs::path& folder) { _show(folder); }

void FilePicker::_show(const fs::path& folder) {
    std::vector<fs::path> folders, found;
    std::error_code error;
    // Opening and stepping report through error instead of throwing. A folder that cannot be read
    // gives an empty list, but the row for its parent still lets the player leave.
    for (fs::directory_iterator at(folder, fs::directory_options::skip_permission_denied, error), end;
         !error && at != end; at.increment(error)) {
        // Kept apart from error, so that one entry of unknown kind does not end the loop.
        std::error_code ignored;
        const std::string name = at->path().filename().string();
        if (name.starts_with(".")) continue;
        if (at->is_directory(ignored)) folders.push_back(at->path());
        else if (lower_ascii(at->path().extension().string()) == _ending) found.push_back(at->path());
    }
    // A directory iterator promises no order.
    std::sort(folders.begin(), folders.end());
    std::sort(found.begin(), found.end());

    _place->set_text(folder.string());
    while (!_list->children().empty()) _list->children().back()->free();
    const auto row = [&](const std::string& text, bool is_file, const fs::path& path) {
        auto& button = _list->make<Button>("Row", text);
        button.set_translate(false);
        button.set_align(Align::begin);
        button.set_min_size({0, 48});
        ui_kit::skin(button, is_file ? "pill" : "ghost", 6);
        // The rows are replaced by what a press leads to, so they go only once it is over.
        button.pressed.connect(*this, [this, is_file, path] {
            deferred([this, is_file, path] { is_file ? _answer(path) : _show(path); });
        });
    };
    // A root is its own parent, so the second test keeps a row that leads nowhere out of the list.
    if (folder.has_parent_path() && folder != folder.root_path()) row("..", false, folder.parent_path());
    for (const fs::path& path : folders) row(path.filename().string() + "/", false, path);
    for (const fs::path& path : found) row(path.filename().string(), true, path);
}

void FilePicker::_answer(const fs::path& file) {
    // Closed before the signal, since the listener may free the picker; nothing here is touched
    // afterwards.
    Ui::of(*tree()).close_modal(*this);
    answered.emit(file);
}
