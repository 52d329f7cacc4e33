// Draws views: the window's, and those off screen that ask for a picture. Works on the common ground of OpenGL 3.3 core
// and OpenGL ES 3.0, on the context that is current when it is made; the application owns it. It changes no node but a
// view's request for one picture, which it answers.
#pragma once

#include <memory>
#include <string>

#include "engine/visual/view.h"

namespace engine {

class Renderer {
public:
    // Nothing, and one line in the log, where no context of the needed version is current. The context must outlive it.
    // `checked`, where nobody plays: what OpenGL refuses and what a shader asks for that GLSL leaves undefined is told
    // as an error, and the latter gives no number (see undefined_use.h).
    static std::unique_ptr<Renderer> create(bool checked = true);
    ~Renderer();
    Renderer(const Renderer&) = delete;
    Renderer& operator=(const Renderer&) = delete;

    // One frame: first every off-screen view of the tree that asks for a picture (inner ones first), then the window's
    // view, in its own size, into the given framebuffer (0: the window's).
    void draw_frame(View& window_view, unsigned framebuffer = 0);
    // One view now, into its own texture, whatever its update mode says.
    void draw(View& view);
    // What is seen from now on is another place. Pictures that the card has from files, and what lies between a scene
    // and its picture, go before the new ones come; else they would a while later. What is still seen comes anew.
    void change_place();
    // What draw() last put there; empty where it was never drawn. Colours are not multiplied by alpha.
    Image read_back(const View& view);
    // Of the framebuffer that draw_frame filled, for screenshots.
    Image read_framebuffer(unsigned framebuffer, IVec2 size);

    const std::string& name() const;  // of the device, for reports
    bool embedded() const;            // OpenGL ES: the simpler renderer, without fast anti-aliasing

    // Of the last draw_frame() or draw(), shadow maps included.
    struct Counts {
        int draws = 0, triangles = 0;
        int seen = 0, culled = 0;  // mesh instances and batches
    };
    const Counts& counts() const;
    // Bytes that the card holds of the game's pictures and forms.
    size_t picture_bytes() const;
    // For a game that is played: no frame waits for a picture that is still being unpacked, it is seen small meanwhile.
    void set_live(bool live);
    // From there on pictures come half as large as they are seen. A browser's page leaves room for other programs.
    void set_picture_room(size_t bytes);
    static constexpr size_t PAGE_ROOM = 110'000'000;
    size_t form_bytes() const;
    size_t target_bytes() const;  // shadows, and what lies between a scene and its picture

private:
    struct State;
    explicit Renderer(std::unique_ptr<State> state);
    std::unique_ptr<State> _state;
};

}  // namespace engine
