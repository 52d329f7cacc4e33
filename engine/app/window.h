// Where the picture goes and the input comes from: a window, or a picture in memory. Private to the application.
#pragma once

#include <memory>

#include "engine/app/application.h"

namespace engine {

class Application::Window {
public:
    virtual ~Window() = default;
    virtual IVec2 pixels() const = 0;
    virtual unsigned framebuffer() const = 0;
    virtual void show() = 0;                       // what was drawn
    virtual void take_events(Application& application) = 0;

    static std::unique_ptr<Window> on_screen(const Options& options, IVec2 pixels, bool embedded);
    static std::unique_ptr<Window> in_memory(IVec2 pixels, bool embedded);
    static void tell(const std::string& title, const std::string& text);  // by the system, until it is read
};

}  // namespace engine
