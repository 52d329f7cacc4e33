/*
 * Runs the defending side step by step, during a play and between plays. start() opens a play;
 * from then on advance() sends each step down one of three ways, by the shared `play` record: a
 * loose ball is chased, a thrown one awaited, a held one handed to the throws. A catch from either
 * of the first two ends in receive(), which makes the catcher the holder, while a throw that
 * nobody caught becomes a loose ball again. After stop(), advance_ready() walks the computer's
 * fielders back to their places. Where a person plays a slot, his actor only follows him.
 */
#include "scripts/defence/match_field.h"

#include <algorithm>

#include "scripts/ball/field_boundary.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/cover_places.h"
#include "scripts/platform/sfx.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

// Ages are sums of many dt and can end a hair below RENEWAL; without this allowance the renewal
// would slip to the next step.
constexpr double ROUNDING = 0.000001;       // s
constexpr double GLOVE_TIME = 0.55;         // s before the ball at which the arms begin,
constexpr double HIGH_GLOVE_TIME = 0.76;    // and for one that he catches above his head
constexpr double CLOSE = 1.4;               // m from the ball: the same
constexpr double LOOKS_FOR_IT = 0.9;        // s: the catcher gets up and sees where a pitch went that he has lost
constexpr double AT_HIS_FEET = 4;           // m/s of one that he sees at once
constexpr double IN_PLACE = 0.07;           // m
constexpr double SCOOPING_SPEED = 4.5;      // m/s at which he can still bend for a ball
constexpr double TIE = 0.0001;              // share of a step: a person takes it

struct Skill {
    double top_speed, reaction;             // m/s, s
};
constexpr Skill TEAM_MATES{7.05, 0.12};
constexpr std::array<Skill, 3> OPPONENTS = {{{6.15, 0.25}, {6.7, 0.16}, {7.0, 0.1}}};  // by difficulty

// The ball lies at the foot of the wall, farther in than he can stand: he gets it with the tips of his glove.
bool bends_at_wall(const MatchFielder& fielder, const Baseball& ball) {
    // Only for a ball at rest, within 1.3 m of a man who has stopped and whose motion has come to
    // its moment of contact. The gap is how far the ball lies outside the ground that
    // clamp_position() allows.
    constexpr double FROM_WALL = 0.3, ARMS = 1.3, STANDS = 0.1;  // m, m, m/s
    const Vec3 at = ball.world_position();
    const double gap = flat_distance(field_boundary::clamp_position(DVec3(at)), at);
    const double far = flat_distance(fielder.world_position(), at);
    if (!ball.state.stopped || fielder.speed() > STANDS || far > ARMS) return false;
    const bool down = fielder.clock >= fielder.start_at + fielder.contact();
    return down && gap > FROM_WALL;
}

// Back behind the plate, past who stands at bat: beside his box.
Vec3 round_the_box(const Vec3& at, const Vec3& place) {
    // Picks one way point per call, from where he is now. From x 0.5, z -3 he heads for (2, -1.2);
    // once x is 1.6 or more, for (2, 1); from z 0.8 on, straight to his place. The limits lie
    // short of the points, so the next one takes over before he would stop.
    constexpr float BESIDE = 2, CLEAR = 1.6f, BEFORE = -1.2f, BEHIND = 1;  // m
    const float side = std::copysign(BESIDE, at.x);
    if (std::abs(at.x) >= CLEAR && at.z < BEHIND - 0.2f) return {side, 0, BEHIND};
    if (std::abs(at.x) < CLEAR && at.z < BEFORE / 2) return {side, 0, BEFORE};
    return place;
}

}  // namespace

MatchField::MatchField(MatchScene& match, MatchRunners& on_bases, const HandFrames& frames)
    : Node3D("MatchField"), scene(match), runners(on_bases), _frames(frames) {}

// The actors are made on the first entry only; entering the tree again keeps them and their state.
void MatchField::on_enter_tree() {
    if (actors[0]) return;
    for (int slot = 0; slot < slots::COUNT; ++slot) {
        actors[size_t(slot)] = &make<MatchFielder>(std::string(MatchScene::POSITIONS[size_t(slot)]), slot);
    }
    if (actors[slots::CATCHER]->skeleton) catcher_gear.setup(*actors[slots::CATCHER], _frames);
    _pop = &make<SoundPlayer3D>("GlovePop");
    _pop->unit_size = 12;
    _pop->sound = sfx::glove_pop();
    reset(false);
}

Vec3 MatchField::position(int slot) const {
    const MatchFielder& actor = *actors[size_t(slot)];
    return actor.person ? actor.person->position() : actor.world_position();
}

Vec3 MatchField::pocket(int slot) const {
    const MatchFielder& actor = *actors[size_t(slot)];
    return actor.person ? actor.person->pocket() : actor.pocket_world();
}

// --- between the plays

void MatchField::take_position(int slot, HumanFielder* person) {
    // The pointer is kept and followed in later steps, so the slot must be given back with null
    // before the person goes away.
    MatchFielder& actor = *actors[size_t(slot)];
    actor.person = person;
    actor.visible = !person && (active || slot > slots::CATCHER);
}

void MatchField::_show(bool battery) {
    // Pitcher and catcher of a pitch have bodies of their own, elsewhere.
    for (MatchFielder* actor : actors) actor->visible = !actor->person && (battery || actor->slot > slots::CATCHER);
}

// With keep_places nobody is moved or hidden, and advance_ready() walks them home; without it they
// stand at home at once.
void MatchField::reset(bool keep_places) {
    active = false;
    returning_to_ready = keep_places;
    const Skill& side = scene.user_team_bats() ? OPPONENTS[size_t(scene.difficulty)] : TEAM_MATES;
    top_speed = side.top_speed;
    // start() may lengthen the reaction, so it is set afresh here; with no reset between two plays
    // the delays would add up.
    reaction = side.reaction;
    posts.clear();
    play = {};
    contacts.begin();
    throws.begin();
    catcher_gear.reset();
    for (MatchFielder* actor : actors) {
        actor->drop_throw();
        actor->give_up_catch();
        actor->holding = false;
        if (!keep_places) actor->place(actor->home());
    }
    if (!keep_places) _show(false);
}

// Within 7 cm of his place, all but still, and turned to home plate, which is the origin of the
// field.
bool MatchField::in_place(int slot) const {
    const MatchFielder& actor = *actors[size_t(slot)];
    const bool there = flat_distance(actor.world_position(), _place(actor)) <= IN_PLACE;
    return there && actor.speed() <= 0.08 && actor.faces(Vec3(0.0f));
}

Vec3 MatchField::_place(const MatchFielder& actor) const {
    const auto post = posts.find(actor.slot);
    return post == posts.end() ? actor.home() : post->second;
}

// Gives true once the computer's fielders have settled, and false during a play. People are not
// waited for.
bool MatchField::advance_ready(double dt) {
    if (active) return false;
    _follow_people(dt);
    bool settled = true;
    for (MatchFielder* actor : actors) {
        if (actor->person) continue;
        const Vec3 place = _place(*actor);
        const float way = flat_distance(actor->world_position(), place);
        const bool on_his_way = way > IN_PLACE || actor->speed() > 0.08;
        // A man off his place who is neither returning nor posted stays where he is.
        if (on_his_way && (returning_to_ready || posts.contains(actor->slot))) {
            // He walks; from far out he runs, for the next pitch waits for him.
            const bool user_bats = scene.mode == UserMode::batting && actor->slot == slots::CATCHER;
            const Vec3 round = user_bats ? round_the_box(actor->world_position(), place) : place;
            const Vec3 goal = way > 2.5f ? _give_way(*actor, round) : round;
            // Half the way per second, within limits: 5 m gives the least pace of 3.6, 10 m gives
            // 5, and from 12 m on it is 6 m/s.
            actor->move(dt, {.goal = goal, .top_speed = clamp(way / 2.0, 3.6, 6.0), .stop = 0.035});
            settled = false;
            continue;
        }
        actor->turn_to(Vec3(0.0f), dt);
        actor->stand(dt);
        settled = settled && (!returning_to_ready || actor->faces(Vec3(0.0f)));
    }
    // One man on his way to a post sets this too, so from the next step the others who are off
    // their places walk as well.
    returning_to_ready = !settled;
    _advance_gear(dt);
    return settled;
}

// --- a play

void MatchField::start(int possession) {
    // A negative possession means that the ball is loose.
    play = {};
    play.possession = possession;
    play.touched = possession >= 0;
    const bool lost = scene.play.origin == PlayFacts::Origin::pitch && possession < 0;
    if (lost && glm::length(scene.active_ball->velocity()) > AT_HIS_FEET) reaction += LOOKS_FOR_IT;
    support_plan = {};
    contacts.begin();
    throws.begin();
    catcher_gear.start(scene.batted());
    returning_to_ready = false;
    active = true;
    _show(true);
    begin_step();
    if (!scene.active_ball) return;
    // Chosen at once, though _loose() keeps the chaser standing until the reaction time is over.
    if (possession < 0) _choose();
    else _give_ball(*actors[size_t(possession)]);
}

void MatchField::_give_ball(MatchFielder& actor) {
    if (!actor.person) actor.take();
    // The seat is asked for anew through the actor, so the ball follows the hand, and the actor
    // must outlive the hold.
    scene.active_ball->hold([&actor] { return actor.person ? actor.person->ball_seat() : actor.ball_point(); });
}

// `play` is left as it was, so its last state can still be read until the next start or reset.
void MatchField::stop() {
    active = false;
    returning_to_ready = true;
    for (MatchFielder* actor : actors) actor->give_up_catch();
}

void MatchField::begin_step() {
    for (MatchFielder* actor : actors) actor->begin_step();
    contacts.begin_step();
}

// The body that stands aside is where the person is: so everybody knows how he moves.
void MatchField::_follow_people(double dt) {
    for (MatchFielder* actor : actors) {
        if (!actor->person) continue;
        const Vec3 moved = actor->person->position() - actor->world_position();
        // A jump of 1.2 m or more in one step is no running and counts as standing; 0.1 m in 0.02
        // s gives 5 m/s. This must come before the actor is moved, as the difference is gone
        // afterwards.
        actor->velocity = glm::length(moved) < 1.2f ? moved / float(std::max(dt, 0.00001)) : Vec3(0.0f);
        actor->set_world_position(actor->person->position());
    }
}

void MatchField::advance(double dt, const Vec3& ball_before) {
    if (!active) return;
    play.age += dt;
    play.plan_age += dt;
    play.support_age += dt;
    _follow_people(dt);
    Baseball* ball = scene.active_ball;
    if (!ball || ball->state.out_of_play) {
        for (MatchFielder* actor : actors) {
            if (!actor->person) actor->stand(dt);
        }
        return _advance_gear(dt);
    }
    contacts.check_ways();
    const bool loose = play.possession < 0 && !play.throwing;
    if (loose && play.age >= reaction && play.plan_age >= FieldingPlan::RENEWAL - ROUNDING) _choose();
    // An age of INFINITY, set when the chaser or the holder changes, forces the renewal here
    // without waiting.
    if (play.support_age >= FieldingPlan::RENEWAL - ROUNDING) _renew_support();
    _move_others(dt);
    if (play.throwing) {
        _thrown(dt, ball_before);
    } else if (play.possession >= 0) {
        _held(dt);
    } else {
        _loose(dt, ball_before);
    }
    _advance_gear(dt);
}

void MatchField::_choose() {
    const FieldingPlan::Choice before = play.chase;
    play.chase = plan.choose(scene.active_ball->state, before);
    play.plan_age = 0;
    // The same man may get a new meeting point without losing the reach he has begun. On a change
    // the old one lowers his arms and the new one drops any throw he was winding up.
    if (play.chase.selected == before.selected) return;
    play.support_age = INFINITY;
    if (before.selected >= 0) actors[size_t(before.selected)]->give_up_catch();
    if (play.chase.selected >= 0) actors[size_t(play.chase.selected)]->drop_throw();
}

void MatchField::_loose(double dt, const Vec3& ball_before) {
    const int slot = play.chase.selected;
    MatchFielder* chaser = slot >= 0 && !person(slot) ? actors[size_t(slot)] : nullptr;
    // Until this is positive nobody can take the ball, a person included.
    const double since = play.age - reaction;
    if (since <= 0) {
        if (chaser) chaser->stand(dt);
        return;
    }
    const Vec3 ball = scene.active_ball->world_position();
    int taker = -1;
    double entered = INFINITY;
    if (chaser) {
        // planned_eta counts from the moment of choosing: 1.2 s planned and 0.3 s ago leaves 0.9.
        const double eta = std::max(0.0, play.chase.planned_eta - play.plan_age);
        const bool high = play.chase.planned.y > MatchFielder::HIGH_BALL;
        const bool soon = eta < (high ? HIGH_GLOVE_TIME : GLOVE_TIME);
        const bool reaches = soon || flat_distance(chaser->world_position(), ball) < CLOSE;
        if (!reaches) chaser->give_up_catch();
        const bool low = play.chase.planned.y < MatchFielder::LOW_BALL;
        // For a ball that lies there he takes the step that his glove lacks.
        Vec3 lacks = ball - chaser->pocket_world();
        // Limited to 0.3 m and level with the ground; a rolling ball gets no such step, as the
        // plan already leads him to it.
        lacks =
            scene.active_ball->state.stopped && reaches ? limit_length(Vec3(lacks.x, 0, lacks.z), 0.3f) : Vec3(0.0f);
        // In the step in which the reaction ends he moves only for what is left of it: with dt
        // 0.02, age 0.26 and reaction 0.25, for 0.01 s.
        chaser->move(std::min(dt, since), {.goal = play.chase.feet + lacks,
                                           .top_speed = top_speed,
                                           .stop = 0.06,
                                           .yaw = play.chase.yaw,
                                           .eta = eta,
                                           .through = low ? SCOOPING_SPEED : top_speed});
        if (reaches) {
            chaser->reach(dt, play.chase.planned, eta, &scene.active_ball->state);
            if (const auto share = chaser->catches(ball_before, ball)) {
                taker = slot;
                entered = *share;
            } else if (bends_at_wall(*chaser, *scene.active_ball)) {
                taker = slot;
                // A ball at rest crosses no glove, so the catch is dated to the end of the step.
                entered = 1;
            }
        }
    }
    // With no catch by the chaser `entered` is infinite, and any person's catch passes.
    if (const auto [who, share] = _person_who_catches(ball_before); who >= 0 && share <= entered + TIE) {
        taker = who;
        entered = share;
    }
    if (taker >= 0) receive(taker, in_flight(), entered);
}

// The smallest share of the step wins; if two are equal, the lower slot keeps it. Gives -1 when
// nobody catches.
std::pair<int, double> MatchField::_person_who_catches(const Vec3& ball_before) const {
    std::pair<int, double> first{-1, INFINITY};
    for (const MatchFielder* actor : actors) {
        if (!actor->person || !actor->person->fields()) continue;
        const auto share =
            actor->person->catches(ball_before, scene.active_ball->world_position(), actor->pocket_before());
        if (share && *share < first.second) first = {actor->slot, *share};
    }
    return first;
}

// `gather` is the time with the ball that a throw must wait for. A person decides on his own
// throws, so for him only bases and tags are looked at.
void MatchField::_held(double dt) {
    play.gather += dt;
    if (!person(play.possession)) return throws.advance_holder(dt);
    contacts.check_bases(play.possession);
    contacts.try_tag(play.possession, dt);
}

void MatchField::_thrown(double dt, const Vec3& ball_before) {
    play.throw_time += dt;
    const Vec3 ball = scene.active_ball->world_position();
    const int slot = play.receiver;
    std::optional<double> entered;
    if (slot >= 0 && !person(slot)) {
        MatchFielder& receiver = *actors[size_t(slot)];
        const Vec3 way = play.release_at - receiver.world_position();
        receiver.move(
            dt, {.goal = play.receiver_feet, .top_speed = top_speed, .stop = 0.06, .yaw = yaw_of(way.x, way.z)});
        receiver.reach(dt, play.throw_target, play.throw_duration - play.throw_time, nullptr, MatchFielder::THROWN);
        // The base is 0 for a throw that the user called for: then there is no bag to touch.
        if (play.throw_base > 0) receiver.set_foot(cover_places::edge(play.throw_base), dt);
        entered = receiver.catches(ball_before, ball);
    } else if (slot >= 0 && person(slot)->fields()) {
        entered = person(slot)->catches(ball_before, ball, actors[size_t(slot)]->pocket_before());
    }
    if (entered) {
        // Read beforehand, and `active` asked again after each call, because news of the catch or
        // an out may end the play.
        const int base = play.throw_base;
        receive(slot, false, *entered);
        if (active && !person(slot) && base > 0) contacts.check_base(slot, base);
        if (active && !person(slot)) contacts.try_tag(slot, dt);
        return;
    }
    const DVec3 way = DVec3(play.throw_target) - scene.active_ball->state.p;
    // Far past the target and still leaving it. Otherwise the throw is given up 0.38 s after it
    // was due: one of 1.2 s at 1.58 s.
    const bool gone = glm::length(way) > 85 && glm::dot(way, scene.active_ball->state.v) < 0;
    if (play.throw_time <= play.throw_duration + 0.38 && !gone) return;
    if (slot >= 0) actors[size_t(slot)]->give_up_catch();
    play.throwing = false;
    play.receiver = -1;
    play.chase = {};
    // Makes the next step choose a chaser at once instead of waiting for RENEWAL.
    play.plan_age = INFINITY;
}

void MatchField::receive(int slot, bool fly, double entered) {
    MatchFielder& actor = *actors[size_t(slot)];
    Baseball& ball = *scene.active_ball;
    const Vec3 pocket_now = pocket(slot);
    // Speed is read here, before _give_ball() ties the ball to the hand. `entered` is the share of
    // the step; if it is not finite, the end of the step counts.
    CatchRecord record{.actor = slot,
                       .fly = fly,
                       .time = scene.instant(std::isfinite(entered) ? clamp(entered, 0.0, 1.0) : 1.0),
                       .incoming_speed = glm::length(ball.velocity())};
    if (actor.person) {
        actor.person->take(record);
    } else {
        // The glove was more than 2.05 m above his feet.
        const bool leapt = pocket_now.y - actor.world_position().y > 2.05;
        record.spectacular = fly && leapt && record.incoming_speed > 18;
    }
    _pop->set_world_position(pocket_now);
    _pop->set_pitch(clamp(0.94 + record.incoming_speed / 180, 0.94, 1.12));
    // Full volume from 24 m/s on, 3 dB less at 12, 6 dB less for a ball that hardly moves.
    _pop->set_volume_db(-6 * (1 - clamp(record.incoming_speed / 24, 0.0, 1.0)));
    _pop->play();

    // The record is complete before the fact and the signal go out, so whoever hears them finds
    // the new holder in it.
    play.possession = slot;
    play.throwing = false;
    play.receiver = -1;
    play.chase = {};
    play.gather = 0;
    play.touched = true;
    play.last_catch = record;
    play.support_age = INFINITY;
    _give_ball(actor);

    if (fly) {
        scene.facts.report(
            {.kind = FieldFact::Kind::fly, .time = record.time, .fielder = slot, .held_since = record.time});
    }
    possessed.emit(record);
    if (active) contacts.check_bases(slot);
    if (record.spectacular) message.emit("호수비", 1.6);
}

void MatchField::_advance_gear(double dt) {
    const MatchFielder& catcher = *actors[slots::CATCHER];
    if (catcher.person) return;
    // He counts as busy until the throwing motion has ended, not just until the ball has left.
    const bool busy = holds(1) || catcher.throws();
    catcher_gear.advance(dt, !busy, holds(1));
}
