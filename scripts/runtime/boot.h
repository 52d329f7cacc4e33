// First of the game's nodes and parent of all others: sets the language, puts up the loading screen, gets what is
// missing, reads the main scene's resources and hands over to the stadium root. Afterwards it keeps the key for full
// screen.
#pragma once

#include <string>

#include "engine/scene/node.h"

class LoadingScreen;
class MenuMusic;
class Stadium;

class Boot : public engine::Node {
public:
    Boot();
    static std::string no_picture();  // for a player who gets none: why, and what he can do
    LoadingScreen* screen = nullptr;
    Stadium* stadium = nullptr;
    MenuMusic* music = nullptr;

    void on_enter_tree() override;
    void on_exit_tree() override;
    void input(engine::InputEvent& event) override;

private:
    engine::Task<void> _start();
    engine::Task<void> _install_content();
    engine::Task<bool> _load_resources();
    engine::Task<void> _rest_arrives();
    void _show_waiting(bool on);
    engine::Task<void> _read_the_rest();
    bool _park_read = false;  // what scenes/park lists
};
