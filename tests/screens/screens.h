// Draws every screen of the game in every state, shape and language, with the smallest and the largest buttons, and
// finds what is wrong with it (support/screen_faults.h). A screen is one small file in scenes/ that names itself with
// SCREEN and shows its states; nothing else has to be told.
//
//   build/dev/tests/screens                        all of them, without graphics; faults are printed and fail the run
//   build/dev/tests/screens free_roam --pictures   also into tests/out/screens/, faults framed in red; languages but
//                                                  Korean on the desk's shape only, or where asked for or at fault
//     --shape=phone --language=en --state=home     these alone; a part of the state's name will do
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "scripts/platform/control_preferences.h"
#include "support/temporary_folder.h"

namespace screens {

using namespace engine;

struct Shape {
    const char* name;
    IVec2 pixels;
    Rect safe;       // pixels; no area: all of it
    bool touch;      // a phone or tablet, else a computer
    float finger;    // pixels: least breadth of what is pressed
};

struct Options {
    std::vector<std::string> names;
    std::string shape, language, state;  // empty: all
    bool pictures = false;
};

// A fresh tree for each screen and shape; languages and sizes of buttons change while it is shown.
class Stage {
public:
    Stage(const Shape& shape, const Options& options, std::string screen);
    ~Stage();

private:
    TemporaryFolder _files;            // of a new player
    std::unique_ptr<OffscreenContext> _context;  // where pictures are wanted
    std::unique_ptr<Renderer> _renderer;

public:
    const Shape& shape;
    Tree tree;
    View& view;                        // screens are made below it, as in the game
    ControlPreferences preferences;
    ControlPreferences* used = &preferences;  // the screen's, where it comes with others

    void step(int count = 1);          // of the game, 60 a second
    // Sets the screen up for a state, looks for faults in it, and draws it where pictures are wanted.
    void state(const std::string& name, const std::function<void()>& set_up = {});
    float letters = 0;                 // pixels: least size of what is read
    int report() const;                // prints the faults, each with where it is; how many there are

private:
    void _look(const std::string& state, int language);
    void _draw(const std::string& state, int language, const std::vector<Rect>& marks);
    const Options& _options;
    std::string _screen;
    std::map<std::string, std::vector<std::string>> _found;  // where each fault is
};

struct Screen {
    const char* name;
    void (*show)(Stage&);
    Screen(const char* screen_name, void (*function)(Stage&));
};

}  // namespace screens

// SCREEN(match_hud) { auto& hud = ...; stage.state("fielding", [&] { facts.mode = UserMode::fielding; }); }
#define SCREEN(name)                                                \
    static void show_##name(screens::Stage& stage);                 \
    static const screens::Screen screen_##name(#name, show_##name); \
    static void show_##name([[maybe_unused]] screens::Stage& stage)
