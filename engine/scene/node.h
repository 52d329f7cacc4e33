// The tree that the game is made of. A node is owned by its parent; everyone else holds a Handle. Callbacks come only
// while their switch is on, and are plain public functions: an owner may switch them off and call them himself, with
// his own dt.
#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/signal.h"
#include "engine/core/task.h"
#include "engine/scene/input_event.h"

namespace engine {

class Tree;
class Node3D;

// Which nodes run while the tree is paused, and which not at all. Holds for everything below that inherits.
enum class RunMode { inherit, pausable, always, disabled };

class Node : public Object {
public:
    explicit Node(std::string node_name = {}) : name(std::move(node_name)) {}
    ~Node() override;

    std::string name;  // free: siblings may share one, points are kept

    // --- family
    Node* parent() const { return _parent; }
    const std::vector<std::unique_ptr<Node>>& children() const { return _children; }
    template <std::derived_from<Node> T> T& add(std::unique_ptr<T> child, int at = -1) {
        T& node = *child;
        adopt(std::move(child), at);
        return node;
    }
    // Makes a child and enters it at once. Where fields must be set before it enters: add(std::make_unique<T>()).
    template <std::derived_from<Node> T, class... Args> T& make(std::string child_name, Args&&... args) {
        auto child = std::make_unique<T>(std::forward<Args>(args)...);
        child->name = std::move(child_name);
        return add(std::move(child));
    }
    std::unique_ptr<Node> take(Node& child);  // out of the tree, into the caller's hands
    void move_to(Node& new_parent, int at = -1);  // never below itself
    void free();                              // now, with everything below. The last thing to do with a node; nothing
                                              // while it leaves the tree: whoever takes it out has its fate in hand
    void free_later();                        // at the end of the frame

    Node* find_child(std::string_view child_name) const;       // direct
    Node* find(std::string_view descendant_name) const;        // first below, depth first, in order
    template <class T> T* find_first() const {                 // first below of that kind
        T* found = nullptr;
        visit([&](Node& node) { return !(found = dynamic_cast<T*>(&node)); }, false);
        return found;
    }
    template <class T> T* find_first(std::string_view descendant_name) const {
        T* found = nullptr;
        visit([&](Node& node) { return node.name != descendant_name || !(found = dynamic_cast<T*>(&node)); }, false);
        return found;
    }
    template <class T> std::vector<T*> all() const {           // below, in tree order
        std::vector<T*> found;
        visit([&](Node& node) {
            if (T* match = dynamic_cast<T*>(&node)) found.push_back(match);
            return true;
        }, false);
        return found;
    }
    template <class T> T* ancestor() const {
        for (Node* node = _parent; node; node = node->_parent) {
            if (T* match = dynamic_cast<T*>(node)) return match;
        }
        return nullptr;
    }
    // Depth first, in order, until the visitor answers false; true when all were seen.
    bool visit(const std::function<bool(Node&)>& visitor, bool with_self = true) const;
    bool is_below(const Node& other) const;

    // --- life in the tree
    Tree* tree() const { return _tree; }  // none outside
    bool is_inside_tree() const { return _tree != nullptr; }
    virtual void on_enter_tree() {}       // parents first; may make children
    virtual void on_exit_tree() {}        // children first
    void join_group(std::string_view group);  // until it leaves the tree

    // --- steps. Lower priority runs first over the whole tree; ties in tree order.
    virtual void frame_step(double dt) { (void)dt; }
    virtual void physics_step(double dt) { (void)dt; }
    void set_frame_steps(bool on);
    void set_physics_steps(bool on);
    bool frame_steps() const { return _frame_steps; }
    bool physics_steps() const { return _physics_steps; }
    void set_frame_priority(int priority);
    void set_physics_priority(int priority);
    RunMode run_mode = RunMode::inherit;
    bool may_run() const;  // by run mode and the tree's pause

    // Raw input, before the controls. Visible nodes of upper layers first, within a layer the last added first.
    virtual void input(InputEvent& event) { (void)event; }
    void set_input(bool on);

    virtual Node3D* node3d() { return nullptr; }  // this node, if it has a place in space
    const Node3D* node3d() const { return const_cast<Node*>(this)->node3d(); }

    virtual bool visible_self() const { return true; }
    bool visible_in_tree() const;  // with all parents
    virtual int layer() const { return _parent ? _parent->layer() : 0; }  // drawing and input order of overlays

    // Runs with this node and ends with it.
    void run(Task<void> task) { _tasks.run(std::move(task)); }
    void end_tasks() { _tasks.end_all(); }
    // Once the frame's steps are over; dropped if the node is gone by then.
    void deferred(std::function<void()> call);

private:
    friend class Tree;
    void adopt(std::unique_ptr<Node> child, int at);
    void enter(Tree& tree);
    void exit();

    Node* _parent = nullptr;
    Tree* _tree = nullptr;
    std::vector<std::unique_ptr<Node>> _children;
    bool _frame_steps = false, _physics_steps = false, _input = false, _grouped = false, _leaving = false;
    int _frame_priority = 0, _physics_priority = 0;
    TaskOwner _tasks;

protected:
    virtual void parent_changed() {}  // the chain of parents is another one
    virtual void tree_entered() {}    // for the engine's own kinds: before on_enter_tree, which belongs to the game
};

}  // namespace engine
