// Lets the player choose one file of the device: folders and files of one kind in a list, 80 % of the view. Whoever
// opens it frees it after the answer.
#pragma once

#include <filesystem>

#include "engine/ui/containers.h"
#include "engine/ui/controls.h"

class FilePicker : public engine::Control {
public:
    // ending: ".zip"; caption: what such a file is.
    FilePicker(std::string ending, std::string caption);
    void open(const std::filesystem::path& folder);
    engine::Signal<std::filesystem::path> answered;  // empty: none chosen

    void on_enter_tree() override;
    void draw(engine::Canvas& canvas) override;

private:
    void _show(const std::filesystem::path& folder);
    void _answer(const std::filesystem::path& file);
    std::string _ending;
    engine::Label *_title, *_place;
    engine::Control* _list;
    engine::Button* _cancel;
};
