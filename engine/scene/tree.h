// The running tree: steps its nodes, hands out input, keeps waiting coroutines, deferred calls and the dead of the
// frame. Knows no window and no picture: whoever runs the program calls frame(), physics_tick() and drawn().
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/core/signal.h"
#include "engine/scene/node.h"

namespace engine {

class Tree {
public:
    Tree();
    ~Tree();
    Tree(const Tree&) = delete;
    Tree& operator=(const Tree&) = delete;

    Node& root() { return *_root; }
    void clear();  // frees everything under the root

    // --- the loop, in this order: physics_tick as often as due, frame, (drawing), drawn
    void physics_tick(double dt);
    void frame(double dt);
    void drawn();
    uint64_t ticks() const { return _ticks; }    // physics ticks so far
    uint64_t frames() const { return _frames; }
    double seconds() const { return _seconds; }  // of frames, paused ones too
    bool paused = false;

    // --- waiting: co_await tree.next_frame();
    // The next frame's beginning; one drawing lies between.
    WaitList::Waiting next_frame() { return _next_frame.wait(); }
    WaitList::Waiting next_drawn() { return _next_drawn.wait(); }  // after the next drawing
    WaitList::Waiting next_tick() { return _next_tick.wait(); }
    Task<void> wait_ticks(int count);
    Task<void> wait_frames(int count);
    Task<void> wait_seconds(double seconds);

    void defer(std::function<void()> call);  // after this frame's (or tick's) steps

    // --- groups, for the few that are looked up from afar
    std::vector<Node*> group(std::string_view name) const;  // in the order of joining
    Node* first_in_group(std::string_view name) const;

    // --- input. Order: modal, the nodes' own handlers, controls. The UI sets the first and the last.
    void send(InputEvent& event);
    std::function<void(InputEvent&)> modal_input, control_input;
    bool key_held(Key key) const { return _held[size_t(key)]; }
    void release_keys();

    // --- the application
    Signal<> focus_lost, focus_gained, view_resized, back_requested, before_draw;
    Vec2 view_size{1600, 900};     // units that controls and input count in
    Vec2 window_size{1600, 900};   // pixels

private:
    friend class Node;
    struct Stepping {
        std::vector<Handle<Node>> nodes;
        bool stale = true;
    };
    void step_nodes(Stepping& stepping, bool physics, double dt);
    void finish_steps();
    void leave_groups(Node& node);

    std::unique_ptr<Node> _root;
    Stepping _frame_nodes, _physics_nodes;
    std::vector<std::function<void()>> _deferred;
    std::vector<Handle<Node>> _dying;
    std::map<std::string, std::vector<Node*>, std::less<>> _groups;
    WaitList _next_frame, _next_drawn, _next_tick;
    uint64_t _ticks = 0, _frames = 0;
    double _seconds = 0;
    bool _held[size_t(Key::count)] = {};
};

}  // namespace engine
