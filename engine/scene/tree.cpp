/*
 * Drives the nodes when the program calls in: a tick or frame wakes its waiting coroutines, runs
 * the steps by priority, then the deferred calls, and frees the dying last. Step lists and input
 * receivers are held as handles, because any callback may free nodes. Input passes the modal hook,
 * the nodes and the control hook until one marks it handled.
 */
#include "engine/scene/tree.h"

#include <algorithm>

namespace engine {

// With the root inside from the start, whatever is added below it enters at once.
Tree::Tree() : _root(std::make_unique<Node>("Root")) { _root->enter(*this); }

Tree::~Tree() { clear(); }

void Tree::clear() {
    while (!_root->children().empty()) _root->children().back()->free();
    // The root itself survives, so its tasks must be ended by hand.
    _root->end_tasks();
    _deferred.clear();
}

void Tree::step_nodes(Stepping& stepping, bool physics, double dt) {
    if (stepping.stale) {
        std::vector<Node*> nodes;
        _root->visit([&](Node& node) {
            if (physics ? node._physics_steps : node._frame_steps) nodes.push_back(&node);
            return true;
        });
        std::stable_sort(nodes.begin(), nodes.end(), [physics](const Node* a, const Node* b) {
            return physics ? a->_physics_priority < b->_physics_priority : a->_frame_priority < b->_frame_priority;
        });
        stepping.nodes.assign(nodes.begin(), nodes.end());
        stepping.stale = false;
    }
    const std::vector<Handle<Node>> nodes = stepping.nodes;  // steps add, free and switch nodes
    for (const Handle<Node>& node : nodes) {
        // The list may be older than the last changes: nodes switched off or taken out since are
        // still in it. Those added during the steps mark it stale and get their first step in the
        // next round.
        if (!node || node->_tree != this || !(physics ? node->_physics_steps : node->_frame_steps) || !node->may_run())
            continue;
        physics ? node->physics_step(dt) : node->frame_step(dt);
    }
}

void Tree::finish_steps() {
    // Calls that defer again are done in the same go, unless they go on for ever.
    for (int round = 0; round < 16 && !_deferred.empty(); ++round) {
        // Swapped out first, so that a call which defers again adds to a new list and not to the
        // one being walked. What is left after 16 rounds waits for the next finish_steps().
        for (const auto& call : std::exchange(_deferred, {})) call();
    }
    for (const Handle<Node>& node : std::exchange(_dying, {})) {
        // A node that died with a dying parent is skipped through its empty handle.
        if (node) node->free();
    }
}

void Tree::physics_tick(double dt) {
    ++_ticks;
    _next_tick.resume_all();
    step_nodes(_physics_nodes, true, dt);
    finish_steps();
}

void Tree::frame(double dt) {
    ++_frames;
    _seconds += dt;
    _next_frame.resume_all();
    step_nodes(_frame_nodes, false, dt);
    finish_steps();
    before_draw.emit();
}

void Tree::drawn() { _next_drawn.resume_all(); }

Task<void> Tree::wait_ticks(int count) {
    for (int i = 0; i < count; ++i) co_await next_tick();
}
Task<void> Tree::wait_frames(int count) {
    for (int i = 0; i < count; ++i) co_await next_frame();
}
Task<void> Tree::wait_seconds(double seconds) {
    // Counts frame time, which is raised before the waiting are woken. From 10.0, waiting 0.5 with
    // frames of 0.2 ends in the third frame, at 10.6.
    for (const double until = _seconds + seconds; _seconds < until;) co_await next_frame();
}

void Tree::defer(std::function<void()> call) { _deferred.push_back(std::move(call)); }

std::vector<Node*> Tree::group(std::string_view name) const {
    const auto at = _groups.find(name);
    return at == _groups.end() ? std::vector<Node*>() : at->second;
}

Node* Tree::first_in_group(std::string_view name) const {
    const auto at = _groups.find(name);
    return at == _groups.end() || at->second.empty() ? nullptr : at->second.front();
}

// Groups hold plain pointers, so a node has to be struck out before it leaves the tree.
void Tree::leave_groups(Node& node) {
    for (auto& [name, members] : _groups) std::erase(members, &node);
}

void Tree::send(InputEvent& event) {
    // Noted before anyone may take the event, so key_held() is right for handled keys too.
    if (event.kind == InputEvent::Kind::key) _held[size_t(event.key)] = event.pressed;
    if (modal_input) modal_input(event);
    if (event.handled) return;
    std::vector<Handle<Node>> takers;
    const auto add = [&takers](const auto& self, Node& node) -> void {  // a finger that moves sends one each frame
        // A hidden node shuts out everything below it.
        if (!node.visible_self()) return;
        if (node._input) takers.emplace_back(&node);
        for (const auto& child : node._children) self(self, *child);
    };
    add(add, *_root);
    // Tree order A, B, C with layers 0, 1, 0 turns into C, B, A and is then sorted to B, C, A; the
    // stable sort keeps the later one first within a layer.
    std::reverse(takers.begin(), takers.end());
    std::stable_sort(takers.begin(), takers.end(),
                     [](const Handle<Node>& a, const Handle<Node>& b) { return a->layer() > b->layer(); });
    for (const Handle<Node>& node : takers) {
        // Asked again for each, since an earlier receiver may have freed, hidden or switched off a
        // later one.
        if (!node || !node->_input || !node->_tree || !node->may_run() || !node->visible_in_tree()) continue;
        node->input(event);
        if (event.handled) return;
    }
    if (control_input) control_input(event);
}

void Tree::release_keys() { std::fill(std::begin(_held), std::end(_held), false); }

}  // namespace engine
