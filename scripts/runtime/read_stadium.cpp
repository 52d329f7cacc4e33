/*
 * Gathers state from the stadium's parts without changing them. One function returns a callable
 * that can be asked again and again and starts from default values each time; the other answers
 * once, for the present moment, and gives nothing when the player is not in control. The callable
 * copes with parts that are still null, whereas read_hands expects the match, the drill, the
 * replay and the fielder to exist.
 */
#include "scripts/runtime/read_stadium.h"

#include "engine/visual/view.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_runners.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/play_replay.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/field_practice.h"
#include "scripts/runtime/stadium.h"

// The modes and the first-person cameras are told here as soon as the root has them.
ReadStadium read_stadium(Stadium& root) {
    // The handle lets the callable outlive the stadium; it then returns the default state.
    return [stadium = engine::Handle<Stadium>(root)] {
        StadiumState now;
        if (!stadium) return now;
        now.runtime_ready = stadium->runtime_ready;
        now.lobby_visible = stadium->demo_menu && stadium->demo_menu->visible();
        if (stadium->walker) now.fielder_camera = stadium->walker->camera();
        if (stadium->catching) now.catching_camera = stadium->catching->camera;
        if (const DemoMatch* match = stadium->demo_match) {
            now.match = match->active;
            now.match_frozen = match->frozen;
            now.match_pitching = match->phase == MatchPhase::pitch;
            // The user's side being at bat counts only in an active match.
            now.user_at_bat = match->active && match->user_team_bats();
        }
        if (const FieldPractice* drill = stadium->field_practice) {
            now.field_practice = drill->active();
            now.practice_frozen = drill->frozen();
        }
        return now;
    };
}

std::optional<HandsSeen> read_hands(const Stadium& root) {
    const DemoMatch& match = *root.demo_match;
    const FieldPractice& drill = *root.field_practice;
    const bool looks_on = match.frozen || match.presenting() || root.replay->playing;
    const bool drills = drill.active() && !drill.frozen() && drill.phase != FieldPractice::Phase::complete;
    // An active match decides alone; the drill is considered only without one.
    const bool plays = match.active ? !looks_on : drills;
    const engine::View* const view = engine::View::of(root);
    const engine::Camera* const eye = view ? view->camera() : nullptr;
    if (!plays || !eye) return {};
    // The camera looks along its negative z axis, hence the negated third basis vector.
    HandsSeen now{.eye = eye->eye().origin, .look = -engine::Vec3(eye->eye().basis[2])};
    const Player& fielder = *root.walker;
    now.catching = bool(fielder.catching());
    now.throwing = fielder.throwing().released;
    now.bats = false;
    // In a drill the fields set below keep their defaults.
    if (!match.active) return now;
    const bool plate =
        match.mode == UserMode::batting || match.mode == UserMode::catching || match.mode == UserMode::pitching;
    // At the plate or on the mound he does not walk about, nor while the bench skips ahead.
    now.on_foot = !plate && !match.bench->skipping;
    now.bats = match.mode == UserMode::batting;
    now.waits = match.mode == UserMode::bench;
    now.fields = match.mode == UserMode::fielding;  // a catcher's mitt is led otherwise, as his screen says
    if (match.human_batting()) now.swings = root.batting->swings;
    const FpRunner& runner = *match.runners->runner;
    // For a runner the last base touched counts; otherwise, if he has a role, the base his
    // fielding position is in contact with.
    if (runner.active) now.base = runner.last_touched_base;
    else if (match.role()) now.base = match.field->contacts.base_of(match.user_position);
    return now;
}
