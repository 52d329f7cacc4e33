/*
 * Writes down one moment of the match, so that MatchReplica can show it on the other device.
 * capture() only reads the match: it copies the rules, clocks, ball and plate, and asks fielder()
 * which of several bodies stands for each place in the field. body() boils each one down to two
 * transforms, the turns of its bones and the few bone positions that are off their rest.
 */
#include "scripts/coop/match_snapshot.h"

#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

constexpr float AT_REST = 0.0005f;                       // m

MatchSnapshot::Body body(const Node3D& node, const Node3D& model, const Skeleton& skeleton, bool visible) {
    MatchSnapshot::Body seen;
    seen.node = node.world_transform();
    // Relative to the node, so that node * model gives the model's place in the world again.
    seen.model = seen.node.inverse() * model.world_transform();
    seen.visible = visible;
    // A hidden body goes without bones; whoever reads it must look at visible first or bear with
    // empty turns.
    if (!visible) return seen;
    seen.turns.reserve(size_t(skeleton.bone_count()));
    for (int bone = 0; bone < skeleton.bone_count(); ++bone) {
        const BonePose& pose = skeleton.pose(bone);
        seen.turns.push_back(pose.rotation);
        const Vec3 off = glm::abs(pose.position - skeleton.rest_pose(bone).position);
        // Half a millimetre on one axis is enough to be sent. They are added in rising order of
        // bone, and lead() relies on that order when it walks them once.
        if (std::max({off.x, off.y, off.z}) > AT_REST) seen.shifts.push_back({size_t(bone), pose.position});
    }
    return seen;
}
MatchSnapshot::Body body(const ComputerBody& man) { return body(man, *man.model, *man.skeleton, man.visible); }

// Before the plate the battery has bodies of its own; the two friends have theirs always.
MatchSnapshot::Body fielder(const DemoMatch& match, size_t slot) {
    const MatchStage& stage = match.stage;
    // The order decides: first the two friends' own bodies, then the battery's at the plate while
    // they are visible, and only then the fielder of that slot. Asked later, a friend would be
    // sent as the figure that stands in his slot.
    if (match.is_user_defender(int(slot)))
        return body(stage.walker, *stage.walker.avatar(), *stage.walker.avatar_skeleton(), true);
    if (slot == slots::CATCHER && match.field->person(slots::CATCHER))
        return body(*stage.catching.body, *stage.catching.body->model, *stage.catching.body->skeleton, true);
    if (slot == slots::PITCHER && stage.batting.pitcher->visible) return body(*stage.batting.pitcher);
    if (slot == slots::CATCHER && stage.batting.catcher->visible) return body(*stage.batting.catcher);
    return body(*match.field->actors[slot]);
}

}  // namespace

MatchSnapshot capture(const DemoMatch& match) {
    const Batting& batting = match.stage.batting;
    const Baseball& ball = *match.active_ball;
    MatchSnapshot seen;
    // take() orders the pictures by this tick, and reckons from the age how far anybody can have
    // run.
    seen.tick = match.completed_frames;
    seen.age = match.age;
    seen.phase = match.phase;
    seen.phase_age = match.phase_age;
    seen.rules = match.rules.snapshot();
    for (size_t slot = 0; slot < seen.actors.size(); ++slot) seen.actors[slot] = fielder(match, slot);
    for (const auto& [id, runner] : match.runners->ai_runners) {
        // Who is no longer a runner by the rules is left out, and _sync_runners() sends him off on
        // the other side for that reason.
        if (match.rules.runner(id)) seen.runners[id] = body(*runner.body);
    }
    seen.batter = body(*batting.body);
    // A ball that is not live gets no velocity, whatever its state still holds. The position is
    // the one the recorder has as seen, not the ball's own.
    seen.ball = {.position = DVec3(match.recorder->seen_ball()), .velocity = ball.live ? ball.velocity() : DVec3(0.0),
                 .visible = ball.visible, .live = ball.live};
    seen.possession = match.field->play.possession;
    seen.throwing = match.field->play.throwing;
    seen.ground_touched = match.play.ground_touched;
    seen.message = match.message;
    seen.message_time = match.message_time;
    seen.call = match.last_call;
    seen.pitch_count = match.pitcher_book->pitcher_hud_state().pitch_count;
    seen.plate = batting.phase;
    seen.clock = batting.clock;
    seen.swing_age = batting.stroke.swing_age;
    seen.swung = batting.stroke.swung;
    seen.pitch_kind = match.plate.pitch_kind;
    seen.kinds = match.pitchcom->kinds();
    seen.confirmed = match.pitchcom->signs.confirmed;
    return seen;
}
