/*
 * Turns pictures of a match played elsewhere into one that runs here. take() writes rules, phase,
 * plate and runners of a new picture into the match at once, puts those who are too far off in
 * their places, and decides whether the ball flies, is passed or rests. advance() then leads the
 * bodies a share of the remaining way in each step and the ball after them. Both work on _newest,
 * _since and _apart, which set the pace, and on _foreseen, which keeps what the catcher has seen
 * become of a pitch until a picture settles it.
 */
#include "scripts/coop/match_replica.h"

#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/live_scoreboard.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/plate_cycle.h"

using namespace engine;

namespace {

constexpr double SHORTEST = 0.05, LONGEST = 0.45;        // s from picture to picture
constexpr double FAST = 3;                               // times as fast as it is played
constexpr double ARM = 0.08;                             // s in which the pitcher's arm comes after the ball
// Who came farther from one picture to the next did not run: he is put there.
constexpr double FASTEST = 10, LONGEST_RUN = 2.5;        // m/s, s: so long the match waits for no picture
constexpr double NEAR = 1;                               // m
// What went farther is another ball, as the pitcher has one after a hit.
constexpr double FASTEST_BALL = 60, THROWN_BACK = 25;    // m/s
constexpr double HURRIES = 15;                           // m/s, who fell behind because a picture was late
constexpr float IN_HAND = 0.4f;                          // m from a wrist
constexpr float IN_MITT = 0.24f;                         // m from the pocket: more than his own glove would need

// How much of the way into the next picture he comes in a step.
double stride(const ComputerBody& man, const MatchSnapshot::Body& to, double share, double dt) {
    const double way = glm::distance(man.world_position(), to.node.origin);
    // No one covers more than HURRIES * dt in a step: at 1/60 s that is 0.25 m, so who is 2 m
    // behind gets at most 0.125 of the way. The tiny floor keeps one who has arrived from dividing
    // by zero.
    return std::min(share, HURRIES * dt / std::max(way, 1e-6));
}

// Takes node, model and bones the given share of what is left of the way, so a share of 1 arrives
// exactly. One who was hidden until now is put there in full, since his old place means nothing;
// one who is to be hidden keeps the pose he had.
void lead(ComputerBody& man, const MatchSnapshot::Body& to, double share) {
    if (!std::exchange(man.visible, to.visible)) share = 1;
    if (!to.visible) return;
    man.set_world_transform(interpolate(man.world_transform(), to.node, share));
    man.model->set_transform(interpolate(man.model->transform(), to.model, share));
    const Skeleton& skeleton = *man.skeleton;
    man.skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        // The shifts are sorted by bone, so one walk along them serves all bones. A bone without a
        // shift goes back to its rest position, because the picture names only those that are off
        // it.
        auto shift = to.shifts.begin();
        for (size_t bone = 0; bone < std::min(poses.size(), to.turns.size()); ++bone) {
            while (shift != to.shifts.end() && shift->bone < bone) ++shift;
            const bool shifted = shift != to.shifts.end() && shift->bone == bone;
            const Vec3 place = shifted ? shift->position : skeleton.rest_pose(int(bone)).position;
            poses[bone].position = lerp(poses[bone].position, place, share);
            poses[bone].rotation = slerp(poses[bone].rotation, to.turns[bone], share);
        }
    });
}

// Of a bone as the picture has it, world.
Transform frame_of(const MatchSnapshot::Body& body, const Skeleton& skeleton, int bone) {
    // Climbs from the bone to the root and sets each parent's pose in front. It reads the picture
    // and not the body on the field, which is still on its way there. Bones without a turn in the
    // picture count as at rest.
    Transform frame;
    for (int at = bone; at >= 0; at = skeleton.bone_parent(at)) {
        BonePose pose = skeleton.rest_pose(at);
        if (size_t(at) < body.turns.size()) pose.rotation = body.turns[size_t(at)];
        for (const auto& [shifted, position] : body.shifts) {
            if (shifted == size_t(at)) pose.position = position;
        }
        frame = pose.transform() * frame;
    }
    return body.node * body.model * skeleton.transform() * frame;
}

bool pitched(const MatchSnapshot& picture) {
    return picture.phase == MatchPhase::pitch && picture.plate == Batting::Phase::incoming;
}

}  // namespace

// take() gives a flying ball an age of its own, so while it flies that one tells what the player
// sees, and not the match's clock.
double MatchReplica::shown_age() const { return _ball.flies() ? _ball.age() : _match.age; }

// --- a picture

void MatchReplica::take(MatchSnapshot picture) {
    // Only an older tick is dropped. The same tick is written once more, but leaves _apart, _since
    // and the skipping as they are.
    if (_newest && picture.tick < _newest->tick) return;
    // What the last picture had to say is said now at the latest, while _newest still holds it.
    // Before the first picture _said is true, so the empty _newest is not touched.
    _say();
    const MatchSnapshot before = _newest.value_or(MatchSnapshot());
    // Asked before _newest and _hand change, to tell further down whether the ball has changed
    // hands.
    const void* const had_it = _newest ? _holder() : nullptr;
    const bool first = !_newest;
    // The time anybody can have run, reckoned before _since is set back. If the match went on 4 s
    // and the picture came after 0.5 s, it is min(4, 1.5, 2.5) = 1.5 s, and whoever came 1 + 10 *
    // 1.5 = 16 m or more is put there.
    const double runs = std::min({picture.age - before.age, FAST * _since, LONGEST_RUN});
    if (picture.tick > before.tick) {
        // While their team bats the pitcher's device runs ahead to their next play.
        _match.bench->skipping = picture.rules.half == MatchScene::TEAM && picture.age - before.age > FAST * _since;
        // Goes a quarter of the way to each new gap, so that one late picture hardly changes the
        // pace: from 0.1 s, a wait of 1 s counts as 0.45 s and gives 0.19 s.
        _apart = lerp(_apart, clamp(_since, SHORTEST, LONGEST), 0.25);
        _since = 0;
    }
    _newest = std::move(picture);
    const MatchSnapshot& now = *_newest;
    _write_match(now);
    // The serial tells two plays apart when both pictures show ready and the play between them was
    // in neither.
    const bool awaits_pitch = now.phase == MatchPhase::ready && (before.phase != MatchPhase::ready ||
                                                                 now.rules.play_serial != before.rules.play_serial);
    const bool next_bats = now.rules.active_batter != before.rules.active_batter;  // even where time flew to his pitch
    if (first || awaits_pitch || next_bats || now.rules.half_serial != before.rules.half_serial) _set_plate(before);
    _write_plate();
    // Must come before _put_far_ones(), which looks up the runners of the new picture with at()
    // and needs each of them to be there.
    _sync_runners();
    // _half is exchanged only in the ready phase, since && stops before it otherwise. The change
    // of sides thus waits for the first ready picture of the new half; then the reach is 0 and
    // whoever was visible is put in his place without a run.
    const bool sides_changed = now.phase == MatchPhase::ready &&
                               std::exchange(_half, now.rules.half_serial) != now.rules.half_serial;
    _put_far_ones(before, sides_changed ? 0 : NEAR + FASTEST * runs);
    if (!_match.user_team_bats()) _match.catcher->follow(now.catcher);
    if (now.ball.live) {
        BallState ball = pitched(now) ? pitch_physics::state(now.ball.position, now.ball.velocity, now.pitch_kind)
                                      : ball_physics::make_state(now.ball.position, now.ball.velocity);
        // Pictures of a pitch lag behind what he sees. Once a catch or a block is foreseen, one
        // that still has the pitch before his mitt would pull the ball back, so it is left out;
        // only a ball more than IN_MITT behind the pocket, or one that is no pitch any more,
        // overrules it.
        const bool passed = now.ball.position.z > _match.catcher->pocket().z + IN_MITT || !pitched(now);
        if (_foreseen == Foreseen::nothing || passed) {
            _foreseen = Foreseen::nothing;
            _ball.fly({.ball = ball, .age = now.age, .late = pitched(now) ? 0 : _apart});
        }
    } else {
        // First of all here, since _holder() and _resting_place() both read the hand it finds.
        _find_hand();
        const double way = glm::distance(now.ball.position, before.ball.position);
        const double fastest = awaits_pitch ? THROWN_BACK : FASTEST_BALL;
        // With pictures 0.1 s apart the same ball may have come just under 6 m, or 2.5 m when a
        // pitch is awaited. Beyond that it is put in its new place without a flight.
        const bool same = before.ball.visible && way < fastest * (now.age - before.age);
        // Passed only when its holder has changed or nobody has it; in the same hand it just goes
        // along. A way of 30 m takes 30 / 60 = 0.5 s, and no pass is shorter than the usual gap
        // between pictures.
        if (!same) _ball.put(_resting_place());
        else if (!_holder() || _holder() != had_it) _ball.pass(std::max(_apart, way / FASTEST_BALL));
    }
    _show_ball();                                        // his mitt may have closed on it before it is seen there
    _call(now.call);
    _match.scoreboard->refresh();
}

void MatchReplica::_write_match(const MatchSnapshot& picture) {
    static_cast<GameState&>(_match.rules) = picture.rules;
    if (_match.phase != picture.phase) {
        // Entered only when the phase changes, not with each picture. The ages are written after
        // it, so those of the picture hold whatever entering did to them.
        _match.enter(picture.phase);
        using enum PlayFacts::Origin;
        if (picture.phase == MatchPhase::live)
            _match.play = {.origin = picture.plate == Batting::Phase::batted ? batted : pitch};
    }
    _match.phase_age = picture.phase_age;
    _match.age = picture.age;
    _match.play.ground_touched = picture.ground_touched;
    // Holds the new message back: advance() says it once _since has reached _apart, or else the
    // next take() does.
    _said = false;
    _match.pitcher_book->defending().total_pitches = picture.pitch_count;
    MatchField& field = *_match.field;
    field.active = picture.phase == MatchPhase::live;
    field.play.possession = picture.possession;
    field.play.throwing = picture.throwing;
}

// Not before he sees those do it of whom it is said.
void MatchReplica::_say() {
    if (std::exchange(_said, true)) return;
    _match.message = _newest->message;
    _match.message_time = _newest->message_time;
}

// For the next pitch: he gives another sign, and squats again.
void MatchReplica::_set_plate(const MatchSnapshot& before) {
    const MatchSnapshot& now = *_newest;
    const bool new_half = _match.half.serial != now.rules.half_serial;
    if (new_half) _match.half = {.serial = now.rules.half_serial};
    // He goes on only within the same half and if he was catching already; otherwise his role is
    // taken afresh.
    const bool goes_on = !new_half && _match.mode == UserMode::catching;
    _match.plate = {.batter = now.rules.active_batter, .goes_on = goes_on};
    _match.take_role(_match.user_team_bats() ? UserMode::bench : UserMode::catching, goes_on);
    _match.pitchcom->friends_kinds = now.kinds;
    const PitchSigns& signs = _match.pitchcom->signs;
    // Signs agreed on both in the picture and here outlive the new plate within a half. In any
    // other case they are given from the start.
    const bool has_it = now.confirmed && signs.confirmed && !new_half;  // the pitcher, who had only begun
    if (!has_it) _match.pitchcom->reset_plate();
    if (new_half || now.rules.active_batter != before.rules.active_batter) {
        _match.plate_cycle->show_batter(new_half);
        const BatterActor& batter = *_match.stage.batting.body;
        // The bat in the frame of the right hand, taken right after the batter is shown.
        // _lead_bodies() multiplies it by the hand's pose again, so the bat follows the swing
        // though no picture carries it.
        _grip = batter.skeleton->global_pose(batter.bones.arm.right.end).inverse() * batter.bat_local;
    }
}

void MatchReplica::_write_plate() {
    const MatchSnapshot& now = *_newest;
    Batting& batting = _match.stage.batting;
    batting.pitcher->visible = batting.catcher->visible = false;  // the pictures are of the defence's bodies
    batting.phase = now.plate;
    batting.clock = now.clock;
    batting.pitch.launched = now.plate == Batting::Phase::incoming;
    batting.stroke.swing_age = now.swing_age;
    batting.stroke.swung = now.swung;
    _match.plate.pitch_kind = now.pitch_kind;
    _match.pitchcom->signs.consumed = now.phase != MatchPhase::ready;
}

void MatchReplica::_sync_runners() {
    MatchRunners& runners = *_match.runners;
    // Gathered first, so that sending them off does not change the runners while they are walked
    // through.
    std::vector<int> gone;
    for (const auto& [id, man] : runners.ai_runners) if (!_newest->runners.contains(id)) gone.push_back(id);
    for (const int id : gone) runners.send_off(id);
    // A new runner starts hidden, so the first lead() that shows him puts him fully in his pose
    // and does not blend from the one he was made with.
    for (const auto& [id, body] : _newest->runners)
        if (!runners.ai_runners.contains(id)) runners.spawn(id, body.node.origin).body->visible = false;  // until led
}

// To where no man runs so soon.
void MatchReplica::_put_far_ones(const MatchSnapshot& before, double reach) {
    const MatchSnapshot& now = *_newest;
    const auto put = [&](ComputerBody& man, const Body& from, const Body& to) {
        if (from.visible && glm::distance(from.node.origin, to.node.origin) >= reach) lead(man, to, 1);
    };
    for (size_t slot = 0; slot < now.actors.size(); ++slot) {
        MatchFielder& man = *_match.field->actors[slot];
        // The friend's own catcher is passed over here too: his hands move him, not the pictures.
        if (!man.person) put(man, before.actors[slot], now.actors[slot]);
    }
    for (const auto& [id, body] : now.runners) {
        const auto from = before.runners.find(id);
        if (from != before.runners.end()) put(*_match.runners->ai_runners.at(id).body, from->second, body);
    }
    put(*_match.stage.batting.body, before.batter, now.batter);
}

void MatchReplica::_call(const Call& call) {
    // The same call comes with many pictures and is emitted once, by its serial. The serial is
    // kept even where there is no verdict.
    if (std::exchange(_last_call, call.serial) == call.serial || call.verdict == Verdict::none) return;
    _match.last_call = call;
    _match.verdict_called.emit(call);
}

// --- the ball

bool MatchReplica::_ball_is_his() const {
    // Either sign is enough: possession in the field's play, or a catcher who holds the ball or is
    // taking it out of the mitt.
    const bool has_it = _newest->catcher.phase == Catching::Phase::held ||
                        _newest->catcher.phase == Catching::Phase::transfer;
    return _match.mode == UserMode::catching && (_newest->possession == slots::CATCHER || has_it);
}

const void* MatchReplica::_holder() const {
    // The address serves only to compare one holder with another, which is why a catcher and a
    // fielder's body can share an untyped pointer.
    return _ball_is_his() ? static_cast<const void*>(_match.catcher.get()) : _hand ? _hand->man : nullptr;
}

// It goes where the hand goes that has it, also between two pictures.
void MatchReplica::_find_hand() {
    _hand.reset();
    // Shrinks with each closer wrist, so of all hands within 0.4 m the nearest one wins. Ball and
    // bodies are both taken from the picture, since they belong to the same moment.
    float nearest = IN_HAND;
    const Vec3 ball(_newest->ball.position);
    for (size_t slot = 0; slot < _newest->actors.size(); ++slot) {
        const ComputerBody& man = *_match.field->actors[slot];
        const Body& seen = _newest->actors[slot];
        // Spares the climb through the bones for those who stand too far off to have it.
        if (!seen.visible || glm::distance(seen.node.origin, ball) > 3) continue;
        for (const Side side : BOTH_SIDES) {
            const int bone = man.bones.arm[side].end;
            const Transform hand = frame_of(seen, *man.skeleton, bone);
            const float gap = glm::distance(hand.origin, ball);
            if (gap >= nearest) continue;
            nearest = gap;
            // Kept in the bone's frame, so that _resting_place() can carry it along with the hand
            // as it is shown, between pictures too.
            _hand = {&man, bone, hand.inverse() * ball};
        }
    }
}

Vec3 MatchReplica::_resting_place() const {
    if (_ball_is_his()) return _match.catcher->ball_seat();
    return _hand ? _hand->man->skeleton->world_pose(_hand->bone) * _hand->at : Vec3(_newest->ball.position);
}

bool MatchReplica::_pitch_comes() const {
    return _match.mode == UserMode::catching && _ball.flies() && pitched(*_newest) &&
           _foreseen == Foreseen::nothing && _match.catcher->rig.phase == Catching::Phase::incoming;
}

// What has reached his mitt stays there until he is told otherwise: the news of it comes later.
bool MatchReplica::_waits_in_mitt() {
    if (_pitch_comes() && !_match.catcher->rig.body->blocking) {
        const Vec3 ball(_ball.state().p), pocket = _match.catcher->pocket();
        // Looks back over the last 1/60 s, because a pitch of 40 m/s goes 0.67 m in it and could
        // leap over a mitt of 0.24 m.
        const Vec3 before = ball - Vec3(_ball.state().v) / 60.0f;
        // The point of that way at which it crosses the pocket's depth: from 0.3 m before it to
        // 0.3 m behind it gives 0.5, and there the distance to the pocket is measured. The floor
        // guards against a ball that does not move in depth.
        const float along = clamp((pocket.z - before.z) / std::max(ball.z - before.z, 1e-4f), 0.0f, 1.0f);
        const bool met = ball.z > pocket.z - IN_MITT && glm::distance(lerp(before, ball, along), pocket) < IN_MITT;
        if (met) _foreseen = Foreseen::caught;
    }
    return _foreseen == Foreseen::caught;
}

// Nor does it fly through his body and come back.
void MatchReplica::_block(const Vec3& ball_before) {
    if (!_pitch_comes()) return;
    const auto off = _match.catcher->rig.blocks(ball_before, _ball.state());
    if (!off) return;
    // Saved before put() and handed on to fly(), so that the ball's clock, and shown_age() with
    // it, runs on through the bounce.
    const double age = _ball.age();
    _ball.put(Vec3(off->p));
    _ball.fly({.ball = *off, .age = age});
    _foreseen = Foreseen::blocked;
}

void MatchReplica::_lead_ball(double dt) {
    const MatchSnapshot& now = *_newest;
    // A picture in which the ball is dead ends what was foreseen; from then on the ball lies where
    // the picture has it.
    if (!now.ball.live) _foreseen = Foreseen::nothing;
    // A foreseen catch holds the ball in the pocket only until the pictures themselves say that it
    // is his.
    if (!_ball_is_his() && _waits_in_mitt()) _ball.rest(_match.catcher->pocket());
    else if (_ball_is_his() || !now.ball.live) _ball.rest(_resting_place());
    // Taken after any rest and before the flight, so _block() tests just the way flown in this
    // step.
    const Vec3 before(_ball.state().p);
    _ball.advance(dt);
    _block(before);
    _match.active_ball->previous_position = _match.active_ball->world_position();
    _show_ball();
}

void MatchReplica::_show_ball() {
    Baseball& ball = *_match.active_ball;
    ball.visible = _newest->ball.visible;
    ball.live = _ball.flies();
    ball.holder = nullptr;                               // it is led from here, whatever his catcher did
    ball.state = _ball.state();
    ball.set_world_position(Vec3(_ball.state().p));
}

// --- one step

void MatchReplica::advance(double dt) {
    if (!_newest) return;
    _match.age += dt;
    _match.phase_age += dt;
    _match.message_time = std::max(0.0, _match.message_time - dt);
    _match.advance_replica(dt);
    // Bodies before the ball: a held ball is placed by the hand's pose, and would trail a step
    // behind otherwise.
    _lead_bodies(dt);
    _lead_ball(dt);
    if (_since >= _apart) _say();
}

void MatchReplica::_lead_bodies(double dt) {
    const MatchSnapshot& now = *_newest;
    // The share grows as the time left shrinks, which makes even steps: with 0.1 s between
    // pictures and steps of 0.02 s it is 1/5, 1/4, 1/3, 1/2 and 1. When the next picture is
    // overdue it stays 1.
    const double left = _apart - _since, share = clamp(dt / std::max(left, dt), 0.0, 1.0);
    const double arm = pitched(now) ? std::max(share, ease_fraction(1 / ARM, dt)) : share;
    _since += dt;
    for (size_t slot = 0; slot < now.actors.size(); ++slot) {
        MatchFielder& man = *_match.field->actors[slot];
        if (man.person) man.visible = false;             // his own body is before his eyes
        else lead(man, now.actors[slot], stride(man, now.actors[slot], slot == slots::PITCHER ? arm : share, dt));
    }
    for (const auto& [id, runner] : _match.runners->ai_runners) {
        if (const auto seen = now.runners.find(id); seen != now.runners.end())
            lead(*runner.body, seen->second, stride(*runner.body, seen->second, share, dt));
    }
    _match.runners->advance_leaving(dt);
    BatterActor& batter = *_match.stage.batting.body;
    // Led without the limit of stride(), so that his swing keeps to the pictures.
    lead(batter, now.batter, share);
    batter.bat_local = batter.skeleton->global_pose(batter.bones.arm.right.end) * _grip;
    // Only a bat that is still the batter's child goes with his hand; one that hangs elsewhere is
    // left alone.
    if (batter.bat && batter.bat->parent() == &batter)
        batter.bat->set_world_transform(batter.skeleton->world_transform() * batter.bat_local);
}
