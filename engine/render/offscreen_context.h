// An OpenGL context without a window, for pictures drawn off screen and for tests. It is current on the thread that
// made it.
#pragma once

#include <memory>

namespace engine {

class OffscreenContext {
public:
    // Nothing, and one line in the log, where the machine has none to give.
    static std::unique_ptr<OffscreenContext> create(bool embedded = false);
    ~OffscreenContext();
    OffscreenContext(const OffscreenContext&) = delete;
    OffscreenContext& operator=(const OffscreenContext&) = delete;

    void make_current();

private:
    OffscreenContext() = default;
    [[maybe_unused]] void* _display = nullptr;
    [[maybe_unused]] void* _context = nullptr;
};

}  // namespace engine
