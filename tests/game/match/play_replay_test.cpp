// The last play shown again, in the middle of whole matches: as it was, and without a trace left in the match.
#include "scripts/match/play_replay.h"

#include <cstdlib>
#include <new>
#include <set>

#include <gtest/gtest.h>

#include "engine/visual/model.h"
#include "engine/visual/view.h"
#include "scripts/characters/player.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/catching.h"
#include "scripts/profile/shop_catalog.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

// Counts what this program allocates. Taken into its callers, half of such a pair looks wrong to the compiler.
static size_t allocations = 0;
// The throwing form below calls this one, so a request through either raises the counter once.
// Array forms forward to these two by default and are counted as well. A size of 0 asks malloc for
// one byte, because malloc(0) may return null, which callers would take for exhausted memory.
[[gnu::noinline]] void* operator new(size_t size, const std::nothrow_t&) noexcept {
    ++allocations;
    return std::malloc(size ? size : 1);
}
// Does not count by itself, or one request would show up twice. The standard wants an exception
// here where the form above returns null.
[[gnu::noinline]] void* operator new(size_t size) {
    if (void* memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
// The replaced forms of new take their memory from malloc, so it has to go back through free,
// whether or not the compiler passes the size along.
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {

constexpr double STEP = 1.0 / 60;
constexpr float ROUNDED = 0.003f;                         // m: a recorded pose takes half the room

using Joints = std::vector<Vec3>;                         // as drawn; world

// Everybody who is to be seen, by where his joints are.
struct Seen {
    // Copied from match.age and later looked up by exact equality among the times of the recorded
    // frames.
    double time = 0;
    Vec3 ball{0.0f};
    std::vector<Joints> bodies;
};

// One point for each bone, in the order of the bones, so two bodies built alike can be compared
// index by index.
Joints points(const Skeleton& skeleton) {
    Joints all;
    for (int bone = 0; bone < skeleton.bone_count(); ++bone)
        all.push_back(skeleton.world_transform() * skeleton.drawn_pose(bone).origin);
    return all;
}

// Looks only at the direct children of the field and of the runners. Hidden bodies are left out,
// since the number of bodies here must equal the number of visible ghosts.
Seen look(const DemoMatch& match) {
    Seen seen{.time = match.age, .ball = match.active_ball->world_position()};
    for (const Node* group : {static_cast<const Node*>(match.field), static_cast<const Node*>(match.runners)}) {
        for (const auto& child : group->children()) {
            const auto* body = dynamic_cast<const ComputerBody*>(child.get());
            if (body && body->visible) seen.bodies.push_back(points(*body->skeleton));
        }
    }
    return seen;
}

// The worst joint decides, not the average, so a single arm in the wrong place is enough to fail.
// Skeletons with different bone counts start at 100 m and so can never pass for the same man.
float farthest_apart(const Joints& a, const Joints& b) {
    float most = a.size() == b.size() ? 0 : 100;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) most = std::max(most, glm::distance(a[i], b[i]));
    return most;
}

// All that a match consists of, as values.
struct State {
    // The address tells which node it is, so a node that was added, removed or replaced makes two
    // states differ even if it stands in the same place. Numbers are compared exactly, without
    // tolerance.
    struct Placed {
        const Node* node;
        Transform place;
        bool visible, frame_steps, physics_steps;
        RunMode mode;
        std::vector<float> pose;
        bool operator==(const Placed&) const = default;
    };
    std::vector<Placed> nodes;
    MatchState rules;
    double age, phase_age;
    int64_t random;
    bool frozen;
    bool operator==(const State&) const = default;
};

// Starts at the parent of the match, so neighbours of the match in the tree are covered too. The
// replay and what lies below it are left out, because opening it is meant to change them.
State state_of(DemoMatch& match) {
    State state{{}, match.rules, match.age, match.phase_age, match.rng.state(), match.frozen};
    match.parent()->visit([&](Node& node) {
        if (&node == &match.stage.replay || node.is_below(match.stage.replay)) return true;
        State::Placed placed{&node,         {}, node.visible_self(), node.frame_steps(), node.physics_steps(),
                             node.run_mode, {}};
        if (const Node3D* in_space = node.node3d()) placed.place = in_space->transform();
        if (const auto* skeleton = dynamic_cast<const Skeleton*>(&node)) {
            for (const BonePose& pose : skeleton->poses()) {
                const Quat& q = pose.rotation;
                // Seven numbers for each bone, three of position and four of rotation: 20 bones
                // give 140.
                placed.pose.insert(placed.pose.end(),
                                   {pose.position.x, pose.position.y, pose.position.z, q.x, q.y, q.z, q.w});
            }
        }
        state.nodes.push_back(std::move(placed));
        return true;
    });
    return state;
}

// The tree is declared first because the match is built under a view in its root, and members are
// constructed in the order of declaration and destroyed in reverse.
struct Replay : testing::Test {
    Tree tree;
    BareMatch bare{&tree.root().make<View>("View")};
    DemoMatch& match = bare.match();
    PlayReplay& replay = match.stage.replay;

    // Until that many live plays have begun.
    void play(int plays, ScriptedPlayer* user = nullptr) {
        Patience wait;
        // Counts the changes into the live phase, so a play that is already live at the call does
        // not count. The phase is noted before each step, and a finished match ends the loop
        // early, with fewer plays than asked for.
        for (MatchPhase before = match.phase; wait(plays > 0 && match.phase != MatchPhase::finished);
             before = match.phase) {
            step(user);
            if (match.phase == MatchPhase::live && before != match.phase) --plays;
        }
    }
    // The user acts first, so that his input is there when the match takes the same step.
    void step(ScriptedPlayer* user = nullptr) {
        if (user) user->step(STEP);
        match.advance(STEP);
    }
    // Drives the whole tree and not just the match, first physics and then the frame. It is used
    // while the match is paused and the replay is open.
    void watch(int frames) {
        for (int i = 0; i < frames; ++i) {
            tree.physics_tick(STEP);
            tree.frame(STEP);
        }
    }
    // Ghosts are told by their node name among the direct children of the replay. One that is
    // hidden stands for nobody at this moment and is skipped.
    std::vector<Joints> ghosts() const {
        std::vector<Joints> shown;
        for (const auto& child : replay.children()) {
            const Node3D* ghost = child->name == "Ghost" ? child->node3d() : nullptr;
            if (ghost && ghost->visible) shown.push_back(points(*ghost->find_first<Skeleton>()));
        }
        return shown;
    }
};

}  // namespace

// Notes where everybody stands after each live step, then opens the replay of the same play and
// compares. The empty role lets the match run without a user.
TEST_F(Replay, ShowsEverybodyWhereHeWas) {
    match.seed = 5;
    match.start_match("");
    int compared = 0;
    for (int plays = 0; plays < 4;) {
        play(1);
        for (Patience wait(100); wait(!match.batted());) play(1);  // steals are not shown again
        // The first look is taken before any step, as the play has just gone live. The award phase
        // is stepped through but adds no looks.
        std::vector<Seen> truth = {look(match)};
        for (Patience wait; wait(match.phase == MatchPhase::live || match.phase == MatchPhase::award);) {
            step();
            if (match.phase == MatchPhase::live) truth.push_back(look(match));
        }
        // 61 looks are the least that count, which is one second of play at 60 steps a second.
        // Shorter plays do not raise the counter, so the loop goes on to find another.
        if (truth.size() <= 60) continue;  // over before there is much to compare
        ++plays;
        match.toggle_pause();
        ASSERT_TRUE(replay.open());
        const PlayRecording& last = replay.last();
        const double begin = truth.front().time;
        // A play of 3 s must be covered for more than 2.9 s, one of 8 s for more than 5 s.
        EXPECT_GT(last.end() - last.begin(), std::min(5.0, truth.back().time - begin - 0.1));
        std::vector<const Seen*> both;  // moments that fell into one of our steps
        for (size_t frame = 0; frame < last.size(); ++frame) {
            // Frames whose time equals none of the looks are dropped, so positions are compared at
            // the same instant. The pointers stay good because truth no longer grows.
            const auto seen = std::ranges::find(truth, last[frame].time, &Seen::time);
            if (seen != truth.end()) both.push_back(&*seen);
        }
        ASSERT_GT(both.size(), 10u);
        for (const double share : {0.9, 0.3, 0.6, 0.2}) {  // both ways
            // Shares below 1 keep the index inside the list: of 50 moments these are numbers 45,
            // 15, 30 and 10.
            const Seen& then = *both[size_t(share * double(both.size()))];
            const double time = then.time;
            // move_to takes a share of the recording and not seconds: with a recording from 10 s
            // to 15 s, a moment at 12 s is 0.4.
            replay.move_to((time - last.begin()) / (last.end() - last.begin()));
            const std::vector<Joints> shown = ghosts();
            EXPECT_EQ(shown.size(), then.bodies.size());
            for (const Joints& man : then.bodies) {
                // Ghosts need not come in the order of the bodies, so each man is held against the
                // nearest one. The equal counts checked above rule out a ghost too many.
                float nearest = 100;
                for (const Joints& ghost : shown) nearest = std::min(nearest, farthest_apart(man, ghost));
                EXPECT_LT(nearest, ROUNDED) << time - begin << " s into play " << plays;
                ++compared;
            }
        }
        replay.close();
        match.toggle_pause();
    }
    // Four plays with four moments each give 16 comparisons of a whole scene, so this asks for
    // more than six men in each on average. Empty scenes would otherwise agree with each other.
    EXPECT_GT(compared, 100);
}

// Who was there has gone, or has been dressed for something else since.
TEST_F(Replay, NeedsNobodyWhoWasThere) {
    // This actor belongs to no match: he is handed straight to the replay, past the recorder.
    auto body = models::instance("assets/player/fielder.glb");
    Skeleton& skeleton = *body->find_first<Skeleton>();
    skeleton.set_world_position({1, 0, 2});
    const Joints then = points(skeleton);
    const std::array actors = {PlayRecording::Actor{.model = body.get(), .skeleton = &skeleton}};
    replay.begin_play();
    // The same pose three times, so whichever moment the replay opens at, the ghost must stand
    // where he stood.
    for (const double time : {1.0, 1.5, 2.0})
        replay.take({.time = time, .ball = Vec3(0.0f), .ball_visible = true, .actors = actors});
    replay.finish("");
    // From here on the model and skeleton pointers given to take() lead nowhere, so the ghost has
    // to come from what the replay kept for itself.
    body.reset();
    ASSERT_TRUE(replay.open());
    ASSERT_EQ(ghosts().size(), 1u);
    EXPECT_LT(farthest_apart(ghosts().front(), then), ROUNDED);
    replay.close();
}

TEST_F(Replay, TheUserWearsWhatHeBought) {
    // The gear is set for the whole program and not for this match, which is why the last line of
    // the test puts the default back.
    shop_catalog::activate_gear({{"arm_sleeve", "sleeve_black"}, {"wristwear", "wrist_long"}}, {});
    for (const std::string_view role : {"SS", "C"}) {
        SCOPED_TRACE(role);
        match.seed = 2;
        match.start_match(role);
        ScriptedPlayer user(match, 2, {});
        const auto in_the_field = [&] { return match.mode == UserMode::fielding || match.mode == UserMode::catching; };
        for (Patience wait; wait(!in_the_field() || match.phase != MatchPhase::live || !match.batted());) step(&user);
        // Meshes are told apart by address, so a ghost must draw the very same mesh objects and
        // not merely similar ones.
        std::set<const Mesh*> bought;
        // The catcher has a body of his own in the catching rig; in other positions it is the
        // walker's avatar.
        const Node& body = role == "C" ? static_cast<const Node&>(*match.stage.catching.body->model)
                                       : *match.stage.walker.avatar();
        for (const MeshInstance* mesh : body.all<MeshInstance>()) {
            if (mesh->name.starts_with("Gear0240_")) bought.insert(mesh->mesh.get());
        }
        // Without this an empty set would pass the check at the end without having shown anything.
        EXPECT_GE(bought.size(), 3u);
        for (Patience wait; wait(match.phase == MatchPhase::live);) step(&user);
        match.toggle_pause();
        ASSERT_TRUE(replay.open());
        for (const MeshInstance* mesh : replay.all<MeshInstance>()) {
            // Asks for visibility through the whole tree, since gear on a hidden ghost is not seen
            // although its own flag may be set.
            if (mesh->visible_in_tree()) bought.erase(mesh->mesh.get());
        }
        EXPECT_TRUE(bought.empty());
        replay.close();
        match.toggle_pause();
    }
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
}

TEST_F(Replay, LeavesTheMatchAsItWas) {
    for (const std::string_view role : {"", "SS", "C", "P"}) {
        SCOPED_TRACE(role);
        match.seed = 2;
        match.start_match(role);
        ScriptedPlayer user(match, 2, {});
        int watched = 0;
        for (Patience wait; wait(watched < 12 && match.phase != MatchPhase::finished);) {
            // Up to 420 steps, or 7 s of play, lie between two viewings, so they interrupt the
            // match in different situations.
            for (int i = 0; i < 60 * 7 && match.phase != MatchPhase::finished; ++i)
                step(role.empty() ? nullptr : &user);
            EXPECT_FALSE(replay.open());  // the match runs
            if (!replay.available() || match.phase == MatchPhase::finished) continue;
            match.toggle_pause();
            // One tick of the tree under the pause comes before the snapshot, so that what the
            // pause itself changes is not blamed on the replay.
            watch(1);
            const State before = state_of(match);
            // The camera in use before opening; closing has to hand the view back to the same one.
            Camera* const eye = View::of(match)->camera();
            ASSERT_TRUE(replay.open());
            EXPECT_TRUE(replay.camera->current());
            watch(20);
            replay.next_view();
            replay.move_to(0.8);
            watch(3);
            replay.move_to(0.1);
            replay.play_or_pause();
            watch(20);
            replay.close();
            EXPECT_EQ(View::of(match)->camera(), eye);
            EXPECT_TRUE(state_of(match) == before) << match.age;
            match.toggle_pause();
            ++watched;
        }
        // Fewer would mean that the match ended before enough viewings had been checked.
        EXPECT_EQ(watched, 12);
    }
}

TEST_F(Replay, ChangesNoMatch) {
    // Plays a whole match with the same seed, with or without looking at replays in between, and
    // returns what it came to.
    const auto play_all = [&](bool watched) {
        match.seed = 6;
        match.start_match("");
        for (Patience wait; wait(match.phase != MatchPhase::finished);) {
            play(1);
            for (int i = 0; i < 100 && match.phase != MatchPhase::finished; ++i) step();
            if (!watched || match.phase == MatchPhase::finished) continue;
            match.toggle_pause();
            // The result is not asked for: whether or not there is something to show, the match
            // must go on the same.
            replay.open();
            watch(10);
            replay.close();
            match.toggle_pause();
        }
        return state_of(match);
    };
    const State alone = play_all(false), watched = play_all(true);
    EXPECT_TRUE(alone.rules == watched.rules);
    EXPECT_EQ(alone.age, watched.age);
    // One random number drawn more or less during a viewing would leave the generator in another
    // state, even if the score came out equal.
    EXPECT_EQ(alone.random, watched.random);
}

TEST_F(Replay, RecordsWithoutAllocating) {
    match.seed = 1;
    match.start_match("SS");
    ScriptedPlayer user(match, 1, {});
    play(4, &user);
    // Drives only the recorder and moves the age by hand, so that allocations of the match itself
    // stay out of the count. 200 steps of 0.05 s make 10 s.
    const auto record = [&] {
        match.recorder->begin_play();
        for (int i = 0; i < 200; ++i) {
            match.age += 0.05;
            match.recorder->advance(0.05);
        }
        replay.finish("");
    };
    record();
    record();  // both recordings are warm
    const size_t before = allocations;
    record();
    EXPECT_EQ(allocations, before);
    // The 200 steps run the recording up to its limit, so the count above also covers what happens
    // once it is full.
    EXPECT_EQ(replay.last().size(), PlayRecording::MAX_FRAMES);
    EXPECT_GE(replay.last()[0].bodies.size(), 9u);
}
