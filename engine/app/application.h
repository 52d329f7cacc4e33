// The running program: window or none, loop, input, sound, picture. Chosen by switches before "--":
//   (none)         a window                    --size=1600x900   pixels of the picture
//   --offscreen    pictures without a window   --fixed-fps=60    every frame is 1/60 s, however long it takes
//   --headless     no graphics at all          --es              OpenGL ES 3.0 instead of OpenGL 3.3
//   --help         prints them and ends
//   --user-data=F  folder of the player's files, --resources=F folder that holds assets/ and shaders/
// All three ways give the same plays.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "engine/audio/audio_device.h"
#include "engine/os/device.h"
#include "engine/render/renderer.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"

namespace engine {

class Application {
public:
    struct Options {
        std::string title = "Mirenthal";
        std::string data_name = "mirenthal";  // of the folder for the player's files
        Vec2 base_units{1600, 900};           // always fit into the view; the longer side gains
        std::string help;                     // the game's own switches, for --help
        std::function<std::string()> no_picture;  // for the player: why the game can't be drawn, and what he can do
    };
    // Runs until quit() and answers its exit code; in a browser, which calls the loop itself, 0 at once. start fills
    // the view.
    static int run(int count, char** texts, const Options& options, const std::function<void(Application&)>& start);
    static Application* current();

    Tree& tree() const { return *_tree; }
    View& view() const { return *_view; }            // the window's; everything that is seen stands below it
    Renderer* renderer() const { return _renderer.get(); }  // none without graphics
    void quit(int exit_code = 0);

    // Starts anew: frees everything below the view and calls start again, once the frame is over.
    void restart();

    // The last picture, as on the screen; empty without graphics.
    Image screenshot();
    // One picture now, outside the loop. Nodes are not stepped.
    void draw_now();

    class Window;  // where the picture goes
    ~Application();

private:
    Application(Options options, std::function<void(Application&)> start);
    bool open(const CommandLine& line);
    void fill();
    // One frame. The seconds until the next is due; nothing after the last.
    std::optional<double> turn();
    void step(double now);
    void set_size(IVec2 pixels);
    double time_left(double frame_start);

    std::unique_ptr<Window> _window;
    std::unique_ptr<AudioDevice> _audio;
    std::unique_ptr<Renderer> _renderer;
    std::unique_ptr<Tree> _tree;
    View* _view = nullptr;
    Options _options;
    std::function<void(Application&)> _start;
    Device _device_before;  // the window's and the loop's services end with them
    int _exit_code = 0;
    bool _over = false, _restarts = false;
    double _fixed_dt = 0, _last = 0, _owed = 0, _due = 0;  // s
    int _frame_cap = 0, _physics_rate = 60;
};

}  // namespace engine
