/*
 * Builds small node trees by hand and drives them with single calls to frame, drawn, send and
 * emit, then compares what nodes and listeners wrote down with the exact list expected. Most node
 * cases change the tree from inside a callback, since stepping, leaving and input must all cope
 * with nodes that come and go midway. Signals and 3D transforms are checked the same way, without
 * a tree.
 */
#include "engine/scene/tree.h"

#include <gtest/gtest.h>

#include "engine/scene/node3d.h"

using namespace engine;

namespace {

// Writes its name on each frame step and each input event, so one log shows both who was reached
// and in what order.
struct Stepper : Node {
    std::vector<std::string>* log;
    std::function<void()> also;
    explicit Stepper(std::vector<std::string>& to) : log(&to) { set_frame_steps(true); }
    void frame_step(double) override {
        log->push_back(name);
        // The callback is emptied before it runs, so it acts in the first step only. A second run
        // would use the reference to the freed victim.
        if (const auto once = std::exchange(also, nullptr)) once();
    }
    void input(InputEvent&) override { log->push_back(name); }
};

}  // namespace

TEST(Tree, StepsByPriorityThenTreeOrderWhateverHappensMeanwhile) {
    Tree tree;
    std::vector<std::string> log;
    auto& late = tree.root().make<Stepper>("late", log);
    // Made first but stepped last: the higher number puts it behind the three siblings that keep
    // the default.
    late.set_frame_priority(100);
    auto& first = tree.root().make<Stepper>("first", log);
    auto& victim = tree.root().make<Stepper>("victim", log);
    auto& off = tree.root().make<Stepper>("off", log);
    first.also = [&] {
        victim.free();
        off.set_frame_steps(false);
        tree.root().make<Stepper>("new", log);
    };
    // During this frame the victim dies before its turn, "off" is switched off before its turn,
    // and "new" joins too late to be stepped. That leaves two names.
    tree.frame(0.1);
    EXPECT_EQ(log, (std::vector<std::string>{"first", "late"}));
    log.clear();
    tree.frame(0.1);
    EXPECT_EQ(log, (std::vector<std::string>{"first", "new", "late"}));
}

TEST(Tree, PauseAndDisabledBranchesHoldForAllBelowThatInherit) {
    Tree tree;
    std::vector<std::string> log;
    auto& branch = tree.root().make<Node>("branch");
    branch.make<Stepper>("below", log);
    branch.make<Stepper>("always", log).run_mode = RunMode::always;
    tree.paused = true;
    tree.frame(0.1);
    EXPECT_EQ(log, (std::vector<std::string>{"always"}));
    tree.paused = false;
    branch.run_mode = RunMode::disabled;
    tree.frame(0.1);
    // The log was not cleared, so its one entry is from the paused frame. A disabled branch stops
    // even the child whose own mode is always.
    EXPECT_EQ(log.size(), 1u);
}

TEST(Tree, TasksWaitForFramesAndEndWithTheirNode) {
    Tree tree;
    auto& node = tree.root().make<Node>("node");
    std::vector<int> seen;
    // Lives inside the coroutine, so its -1 shows when the waiting task is really destroyed.
    struct Trace {
        std::vector<int>* seen;
        ~Trace() { seen->push_back(-1); }
    };
    // Both lambdas are named because a coroutine reaches its captures through the lambda object,
    // which has to outlive every wait.
    const auto inner = [&](int n) -> Task<int> {
        co_await tree.wait_frames(2);
        co_return n * 2;
    };
    const auto outer = [&]() -> Task<void> {
        const Trace trace{&seen};
        seen.push_back(co_await inner(21));
        co_await tree.next_drawn();
        seen.push_back(1);
        node.free();         // ends this very task as soon as it waits
        co_await tree.next_frame();
        seen.push_back(99);  // never
    };
    node.run(outer());
    tree.frame(0.1);
    EXPECT_TRUE(seen.empty());
    tree.frame(0.1);
    EXPECT_EQ(seen, (std::vector<int>{42}));
    // Resumes the task within the call: it writes 1, frees its node, and is destroyed at its next
    // wait, which adds the -1.
    tree.drawn();
    EXPECT_EQ(seen, (std::vector<int>{42, 1, -1}));
    tree.frame(0.1);
    EXPECT_EQ(seen.size(), 3u);
}

TEST(Tree, ALeavingNodeCannotFreeItselfOrItsParents) {
    struct Hasty : Node {
        Handle<Node> doomed;
        void on_exit_tree() override {
            // Both calls come while the parent is already being freed, so they must not start a
            // second removal.
            if (doomed) doomed->free();
            free();
        }
    };
    Tree tree;
    Node& parent = tree.root().make<Node>("Parent");
    Hasty& child = parent.make<Hasty>("Child");
    child.doomed = &parent;
    // Handles turn empty when their node dies, which makes them readable afterwards where the
    // plain references are not.
    const Handle<Node> held(&child), above(&parent);
    parent.free();
    EXPECT_FALSE(held || above);
    EXPECT_TRUE(tree.root().children().empty());
}

TEST(Tree, NothingMovesBelowItself) {
    Tree tree;
    Node& top = tree.root().make<Node>("Top");
    Node& below = top.make<Node>("Middle").make<Node>("Below");
    // Either move would cut the branch off from the root in a ring, so both leave the tree as it
    // was.
    top.move_to(below);
    top.move_to(top);
    EXPECT_EQ(top.parent(), &tree.root());
    EXPECT_TRUE(below.is_below(top) && below.tree());
}

TEST(Signal, TellsInOrderAndForgetsTheDead) {
    Signal<int> signal;
    std::vector<int> heard;
    auto listener = std::make_unique<Node>();
    signal.connect(*listener, [&](int n) { heard.push_back(n); });
    // Declared ahead of connect so that the listener can capture it and later read the number that
    // connect returns.
    Connection self = 0;
    self = signal.connect([&](int n) {
        heard.push_back(n * 10);
        listener.reset();
        signal.disconnect(self);
        signal.connect([&](int m) { heard.push_back(m * 100); });
    });
    // Gives 1, then 10. The second listener kills the first one's node, removes itself and adds a
    // third, which must not hear this same emit. The next emit reaches the third alone: 2 * 100 =
    // 200.
    signal.emit(1);
    signal.emit(2);
    EXPECT_EQ(heard, (std::vector<int>{1, 10, 200}));
}

TEST(Signal, LetsGoOfWhatItsListenersHeldWithoutBeingEmitted) {
    Signal<> signal;
    const auto held = std::make_shared<int>(1);
    for (int i = 0; i < 3; ++i) {
        Node listener;
        signal.connect(listener, [held] {});
        signal.disconnect(signal.connect([held] {}));
    }
    // The third node dies after the last calls in the loop. This pair gives the signal one more
    // occasion to drop what that listener held.
    signal.disconnect(signal.connect([] {}));
    EXPECT_EQ(held.use_count(), 1);
}

TEST(Tree, AGroupHoldsEachMemberOnceWhileItIsInTheTree) {
    struct Member : Node {
        void on_enter_tree() override { join_group("members"); }
    };
    Tree tree;
    auto& first = tree.root().make<Member>("first");
    auto& second = tree.root().make<Member>("second");
    first.join_group("members");
    EXPECT_EQ(tree.group("members"), (std::vector<Node*>{&first, &second}));
    const auto taken = tree.root().take(first);
    EXPECT_EQ(tree.first_in_group("members"), &second);
    // Taking the node out ends its membership and adding it elsewhere runs on_enter_tree again, so
    // it is listed once and not twice.
    tree.root().add(std::make_unique<Node>()).add(tree.root().take(second));
    EXPECT_EQ(tree.group("members"), (std::vector<Node*>{&second}));
    second.parent()->free();
    EXPECT_EQ(tree.first_in_group("members"), nullptr);
}

TEST(Tree, InputGoesFromTheTopDownUntilSomeoneTakesIt) {
    Tree tree;
    std::vector<std::string> log;
    tree.control_input = [&](InputEvent&) { log.push_back("controls"); };
    for (const char* name : {"older", "newer"}) tree.root().make<Stepper>(name, log).set_input(true);
    InputEvent event = InputEvent::key_press(Key::w);
    tree.send(event);
    EXPECT_EQ(log, (std::vector<std::string>{"newer", "older", "controls"}));
    EXPECT_TRUE(tree.key_held(Key::w));
    // Runs ahead of nodes and controls. Once it marks the event handled the log stays at three.
    tree.modal_input = [](InputEvent& e) { e.handled = true; };
    tree.send(event);
    EXPECT_EQ(log.size(), 3u);
}

TEST(Node3D, WorldTransformsFollowEveryChangeAtOnce) {
    Node3D top;
    auto& middle = top.make<Node3D>("middle");
    auto& low = middle.make<Node3D>("low");
    low.set_position({1, 0, 0});
    EXPECT_FLOAT_EQ(low.world_position().x, 1);
    top.set_rotation({0, float(PI / 2), 0});
    // A quarter turn about y carries (1, 0, 0) to (0, 0, -1).
    EXPECT_NEAR(low.world_position().z, -1, 1e-6);
    low.set_world_position({5, 5, 5});
    middle.set_position({0, 2, 0});
    EXPECT_NEAR(low.world_position().y, 7, 1e-5);
    low.set_top_level(true);
    // Once top level, its own transform is its world transform, so moving the top no longer
    // matters.
    const Vec3 before = low.transform().origin;
    top.set_position({100, 0, 0});
    EXPECT_EQ(low.world_position(), before);
}

TEST(Node3D, KeepsItsScaleHoweverOftenItTurns) {
    const Vec3 scale(1.03f, 0.97f, 1.1f);
    Node3D turned, fresh;
    for (Node3D* node : {&turned, &fresh}) node->set_scale(scale);
    for (int i = 0; i < 1000; ++i) turned.set_rotation({0.3f, 0.01f * float(i), 0});
    for (Node3D* node : {&turned, &fresh}) node->set_rotation({0, 1, 0});
    // Compared exactly: a scale worked out again from the matrix at each turn would drift over a
    // thousand rounds.
    EXPECT_EQ(turned.scale(), scale);
    EXPECT_EQ(turned.transform(), fresh.transform());
}
