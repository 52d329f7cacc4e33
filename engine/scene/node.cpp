/*
 * Builds and takes apart the ownership tree and leads nodes into and out of a running tree. Adding
 * stores the child first, then reports the new chain of parents, then enters it if the parent is
 * inside; taking out runs the exit before the child is unlinked. Step switches and priorities mark
 * the tree's step lists stale, and the tree sorts them anew at its next step. Pause, visibility
 * and ancestry are read by walking up the parents at each call.
 */
#include "engine/scene/node.h"

#include <algorithm>

#include "engine/scene/tree.h"

namespace engine {

Node::~Node() {
    end_life();
    _tasks.end_all();
    // Last children first, so that who was added for others outlives them.
    while (!_children.empty()) {
        // Unlinked before it dies, so that its destructor finds neither itself among the children
        // nor a parent.
        const auto child = std::move(_children.back());
        _children.pop_back();
        child->_parent = nullptr;
    }
}

void Node::adopt(std::unique_ptr<Node> child, int at) {
    Node& node = *child;
    node._parent = this;
    // A place past the end is cut to the end: with 3 children, 7 and -1 both give 3.
    const size_t place = at < 0 ? _children.size() : std::min(size_t(at), _children.size());
    _children.insert(_children.begin() + std::ptrdiff_t(place), std::move(child));
    node.parent_changed();
    if (_tree) node.enter(*_tree);
}

void Node::enter(Tree& tree) {
    _tree = &tree;
    tree._frame_nodes.stale |= _frame_steps;
    tree._physics_nodes.stale |= _physics_steps;
    // The callbacks below may free this very node; the loop asks the handle before it touches
    // _children again.
    const Handle<Node> self(this);
    tree_entered();
    on_enter_tree();
    // on_enter_tree may have added children (they have entered already) or freed some.
    for (size_t i = 0; self && i < _children.size(); ++i) {
        if (!_children[i]->_tree) _children[i]->enter(tree);
    }
}

void Node::exit() {
    // While this is set take() refuses the node, so that free() or move_to() called from its own
    // exit does nothing.
    _leaving = true;
    for (size_t i = _children.size(); i-- > 0;) {
        // The index is tested again because an exit callback may have removed siblings.
        if (i < _children.size() && _children[i]->_tree) _children[i]->exit();
    }
    on_exit_tree();
    if (_grouped) _tree->leave_groups(*this);
    _grouped = _leaving = false;
    _tree = nullptr;
}

std::unique_ptr<Node> Node::take(Node& child) {
    if (child._leaving) return nullptr;
    if (child._tree) child.exit();
    // Searched only after the exit, whose callbacks may have shifted or removed children.
    const auto at = std::find_if(_children.begin(), _children.end(), [&](const auto& c) { return c.get() == &child; });
    if (at == _children.end()) return nullptr;
    std::unique_ptr<Node> taken = std::move(*at);
    _children.erase(at);
    taken->_parent = nullptr;
    taken->parent_changed();
    return taken;
}

void Node::move_to(Node& new_parent, int at) {
    if (!_parent || &new_parent == this || new_parent.is_below(*this)) return;
    if (auto self = _parent->take(*this)) new_parent.add(std::move(self), at);
}

void Node::free() {
    if (_parent) _parent->take(*this).reset();
}

void Node::free_later() {
    if (_tree) {
        _tree->_dying.emplace_back(this);
    } else {
        free();
    }
}

Node* Node::find_child(std::string_view child_name) const {
    for (const auto& child : _children) {
        if (child->name == child_name) return child.get();
    }
    return nullptr;
}

Node* Node::find(std::string_view descendant_name) const { return find_first<Node>(descendant_name); }

bool Node::visit(const std::function<bool(Node&)>& visitor, bool with_self) const {
    if (with_self && !visitor(const_cast<Node&>(*this))) return false;
    for (size_t i = 0; i < _children.size(); ++i) {
        if (!_children[i]->visit(visitor)) return false;
    }
    return true;
}

bool Node::is_below(const Node& other) const {
    for (const Node* node = _parent; node; node = node->_parent) {
        if (node == &other) return true;
    }
    return false;
}

void Node::join_group(std::string_view group) {
    if (!_tree) return;
    auto& members = _tree->_groups.try_emplace(std::string(group)).first->second;
    if (std::find(members.begin(), members.end(), this) == members.end()) members.push_back(this);
    _grouped = true;
}

void Node::set_frame_steps(bool on) {
    // Switching off needs no new list: step_nodes() asks the switch before each call.
    if (on && !_frame_steps && _tree) _tree->_frame_nodes.stale = true;
    _frame_steps = on;
}
void Node::set_physics_steps(bool on) {
    if (on && !_physics_steps && _tree) _tree->_physics_nodes.stale = true;
    _physics_steps = on;
}
void Node::set_frame_priority(int priority) {
    _frame_priority = priority;
    if (_tree) _tree->_frame_nodes.stale = true;
}
void Node::set_physics_priority(int priority) {
    _physics_priority = priority;
    if (_tree) _tree->_physics_nodes.stale = true;
}
void Node::set_input(bool on) { _input = on; }

bool Node::may_run() const {
    RunMode mode = RunMode::inherit;
    for (const Node* node = this; node; node = node->_parent) {
        if (node->run_mode == RunMode::disabled) return false;
        // The nearest mode that is not inherit counts, but the walk goes on to the top, since a
        // disabled parent overrules it. An inheriting node below an always one runs in a pause,
        // unless something higher is disabled.
        if (mode == RunMode::inherit) mode = node->run_mode;
    }
    return mode == RunMode::always || !_tree || !_tree->paused;
}

bool Node::visible_in_tree() const {
    for (const Node* node = this; node; node = node->_parent) {
        if (!node->visible_self()) return false;
    }
    return true;
}

void Node::deferred(std::function<void()> call) {
    if (!_tree) return;
    _tree->defer([self = Handle<Node>(this), call = std::move(call)] {
        if (self) call();
    });
}

}  // namespace engine
