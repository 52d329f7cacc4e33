// For tests: GLSL leaves some results undefined, the power of a negative number for one. Devices answer them
// differently, and none complains. A shader that is guarded gets no number there, as on some phones, and the line that
// asked for it is told as an error. Guarded shaders draw slower.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/render/gl.h"

namespace engine {

class UndefinedUse {
public:
    // Nothing where shaders cannot write into memory: that takes OpenGL 4.3 or ES 3.1.
    static std::unique_ptr<UndefinedUse> create(bool embedded);
    ~UndefinedUse();
    UndefinedUse(const UndefinedUse&) = delete;

    struct Guard {
        std::string version, head, tail;  // `version` instead of the shader's own
    };
    Guard guard(const std::string& shader, const std::string& text);
    // What was drawn since the last time; waits for it. Each line is told once.
    void tell();

private:
    explicit UndefinedUse(bool embedded) : _embedded(embedded) {}
    struct Line {
        std::string shader, text;
        bool told = false;
    };
    [[maybe_unused]] bool _embedded;
    std::vector<Line> _lines;  // of all shaders, one after the other
    gl::Buffer _used;          // a number for each, above 0 once it asked
};

}  // namespace engine
