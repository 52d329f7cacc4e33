/*
 * Runs a batter's turn from the wait through windup and flight to a hit or a result. throw_pitch()
 * lets the computer pitch, while await_pitch() and incoming() take a pitch from a person.
 * advance() poses pitcher and catcher, then _step() moves clock, swing and body, and _fly() tests
 * the ball's path against body, bat and mitt. The outcome goes out through pitch_resolved,
 * body_pitch_contact or ball_struck. The phase guards almost every call, and a new pitch or
 * ready() clears pitch and stroke, so what is needed from them must be read before that.
 */
#include "scripts/practice/batting.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/character_shape.h"
#include "scripts/profile/shop_catalog.h"

using namespace engine;

namespace {

constexpr Vec3 BOX{0.91f, 0, -0.25f};           // the middle of a batter's feet; a right-hander's lie at -x
constexpr Vec3 CATCHER{0, 0, 1.2f};
constexpr double MITT = 0.62;                   // z at which he receives
constexpr double CAUGHT = 0.27;                 // m from the pocket
constexpr double MITT_REGION = 0.42, PASSED = 1.9;  // z
constexpr double LOST = 0.008, LOST_IN_DIRT = 0.12;  // chance that a pitch he reaches gets away, and one that bounced
constexpr double STOPPED = 0.02, GRAZED = 0.6;     // of its speed that such a ball keeps: all but held, hardly touched
constexpr double NEAR = -2.2, BEHIND = 0.7;     // z between which the ball may meet bat or body
constexpr double LATE_PRESS = 0.7, LATE_TOLD = 1.6;  // s after the pitch was past; that it is told
constexpr double CRACK_SIZE = 12;               // m at which the crack has its full loudness
constexpr double LEAST_CRACK = 0.32;            // share of it that is heard at any distance
// An armed bunt squares up 0.55 s before the computer's release.
constexpr double BUNT_START = PitchPose::RELEASE - 0.55;  // s of the clock

// His eyes follow the ball that he has hit, and the bat swings out below them.
void swing_out_below(BatterActor& body, double swing_time) {
    constexpr float DEEP = 0.5f;  // m
    // Begins 0.05 s after contact and is complete at 0.3 s, so the contact itself is seen
    // undisturbed.
    const Vec3 down(0, -DEEP * float(smoothstep(0.05, 0.3, swing_time - BattingSwing::CONTACT)), 0);
    Skeleton& arms = *body.fp_skeleton;
    arms.set_pose_position(body.bones.pelvis, arms.pose(body.bones.pelvis).position + down);
    // By the same amount as the arms, or the bat would leave the hands.
    body.bat->set_world_position(body.bat->world_position() + down);
}

}  // namespace

Batting::Batting() : Node3D("Batting") { visible = false; }

void Batting::on_enter_tree() {
    // Entering the tree a second time must not build everything again.
    if (ball) return;
    pitcher = &make<ComputerPitcher>("Pitcher");
    body = &make<BatterActor>("Batter");
    award = &add(std::make_unique<AwardPresentation>(*body));
    catcher = &make<PracticeCatcher>("Catcher");
    catcher->setup(body->hand_frames);
    ball = &make<Baseball>("Baseball");
    camera = &make<Camera>("BatterEye");
    camera->near_plane = 0.03f;
    const auto sound = [this](const char* sound_name, double unit_size, std::shared_ptr<Sound> made) {
        auto& player = make<SoundPlayer3D>(sound_name);
        player.unit_size = unit_size;
        player.sound = std::move(made);
        return &player;
    };
    _crack = sound("BatCrack", CRACK_SIZE, sfx::bat_crack());
    _pop = sound("MittPop", 8, sfx::mitt_pop());
    // Comes last, because it dresses and poses the body and resets ball, catcher and award made
    // above.
    next_batter({});
}

// --- hosts

void Batting::start() {
    active = visible = true;
    frozen = false;
    catcher_is = Catcher::own;
    _body_kind.clear();  // he may have bought something to wear since
    pitcher->set_transform(Transform(Vec3(0, ball_physics::ground_height(0, RUBBER.z), RUBBER.z)));
    catcher->set_transform({turn_y(PI), CATCHER});
    pitcher->visible = catcher->visible = true;
    view = View::own_eye;
    ready();
    pitcher->begin_anew();
    update_camera(0);
    // Nothing is left of who played here before.
    _waiting = 0;
    _target = aim = {0, 0.95};
    ball->set_world_position(Vec3(0.0f));
    catcher->idle_clock = 0;
    // Puts his last catch long into the past.
    catcher->receive_age = 10;
    // Two steps of a whole second let him settle into his waiting pose before he is first seen.
    for (int i = 0; i < 2; ++i) catcher->pose({0, 0.95f, CATCHER.z - 0.76f}, 0, 1);
}

void Batting::stop() {
    // Gives back bat and guard if a scene is still going on or has left them on the ground.
    award->reset();
    ball->hide_ball();
    _crack->stop();
    _pop->stop();
    active = visible = false;
}

// The batter is set first, since the choices are written over him and the stance is built from the
// two. A new body or bat is applied when it differs from the last one.
void Batting::next_batter(const BattingSwing::Batter& batter, std::string_view body_kind) {
    stroke.batter = batter;
    guess_kind = -1;
    bunt_armed = false;
    award->reset();  // he is dressed with bat and guard at their places
    if (_body_kind != body_kind) character_shape::apply(body, _body_kind = body_kind);
    body->set_first_person(batter.timed);
    if (const std::string bat = batter.timed ? shop_catalog::active_bat : "Natural"; bat != _bat_colour)
        body->set_batting_equipment({.bat_color = _bat_colour = bat});
    _take_choices();
    _stand();
    look_yaw = sight_yaw;
    // About 2 degrees below the horizontal.
    look_pitch = -0.035;
    ready();
    update_camera(0);
}

// A person's are in force from the next pitch on.
void Batting::_take_choices() {
    // A computer's batter keeps the grip, strength and difficulty that he came with.
    if (!_timed()) return;
    stroke.batter.short_grip = grip_mode == "short";
    stroke.batter.strength = swing_strength;
    stroke.batter.difficulty = difficulty;
}

void Batting::_stand() {
    body->set_grip_mode(stroke.batter.short_grip ? "short" : "long");
    // BOX is given for the positive side, so a right-hander gets its x negated. The grip has to be
    // set before, as the contact point returned here belongs to the whole stance.
    stroke.nominal_contact = DVec3(body->stand(stroke.batter.right, BOX * Vec3(stroke.batter.right ? -1 : 1, 1, 1)));
    // Kept so that ready() can put him back after he has been moved.
    _box = body->transform();
    _eye_home = _raw_eye();
    // Taken at eye height so that only the direction along the ground counts. A yaw of 0 looks
    // along -z.
    const Vec3 ahead = Vec3(0, _eye_home.y, RUBBER.z) - _eye_home;
    sight_yaw = std::atan2(-ahead.x, -ahead.z);
}

// Back to the wait before a pitch, with the same batter. Safe to repeat: the pitcher settles just
// when something else than the wait came before.
void Batting::ready() {
    if (phase != Phase::ready && pitcher->visible) pitcher->settle();
    phase = Phase::ready;
    clock = 0;
    pitch = {};
    stroke.reset();
    moves_ball = true;
    return_time = 0;
    _let_go.reset();
    _toss.reset();
    // When a person holds the ball, be it as catcher or pitcher, it must stay visible in his hand.
    const bool person_has_it = catcher_is == Catcher::lent || (catcher_is == Catcher::person && _person_pitches);
    if (!person_has_it) ball->hide_ball();
    // Before the body is placed and posed, as bat and guard may still belong to the award scene.
    award->reset();
    body->set_transform(_box);
    body->visible = true;
    if (body->bat) body->bat->visible = true;
    catcher->reset_reaction();
    // With a dt of 0 it poses him without moving his idle motion on; the first-person fit below
    // then has a current pose to work from.
    _pose_batter(0);
    body->fit_fp();
}

// --- a pitch

void Batting::_begin(const ComputerPitcher::Order& order) {
    // Bat and guard come back to the batter even if a scene was still playing.
    award->reset();
    _take_choices();
    phase = Phase::windup;
    clock = order.begun;
    stroke.reset();
    moves_ball = true;
    // Negative means that no pitch has just been released, so a flight lasts the whole step.
    _first_flight = -1;
    _toss.reset();
    _target = order.target;
    pitch = {};
    pitch.release.kind = order.kind;
    pitch.release.target = order.target;
    pitch.guess = guess_kind;
    pitch.guess_hit = _timed() && guess_kind == order.kind;
    catcher->reset_reaction();
}

// Refused, with false, while he is not to be disturbed; nothing has changed then.
bool Batting::throw_pitch(const ComputerPitcher::Order& order) {
    if (!active || frozen || !can_choose()) return false;
    _begin(order);
    _person_pitches = false;
    // The computer's release is planned ahead, so the arrival is known during the windup and a
    // swing begun before the release can already be timed by it.
    _foresee(pitcher->prepare(order), PitchPose::RELEASE);
    pitcher->pose(0);
    // Until the launch the ball asks for its place on each advance, and so stays in the moving
    // hand.
    ball->hold([this] { return pitcher->ball_point(); });
    ball->capture_t = 1;
    // Puts it into the hand before it is shown.
    ball->advance(0);
    ball->visible = true;
    return true;
}

// Starts the windup without a forecast, as the release is not known yet. It lasts until incoming()
// brings one.
void Batting::await_pitch(const ComputerPitcher::Order& order) {
    _begin(order);
    _person_pitches = true;
}

void Batting::incoming(const PitchRelease& release) {
    // Just stored: _step launches it, where the clock is up to date. A release that comes outside
    // an awaited windup is ignored.
    if (phase == Phase::windup && _person_pitches) _let_go = release;
}

void Batting::_foresee(const PitchRelease& release, double released_at) {
    pitch.release = release;
    const PitchCrossing arrival =
        pitch_physics::crossing(release.origin, release.velocity, release.kind, BattingSwing::PLANE);
    pitch.arrival = arrival.point;
    // On the pitch's clock: released at 1.5 s with 0.4 s to fly, it arrives at 1.9 s.
    pitch.arrival_clock = released_at + arrival.time;
    pitch.expected = pitch_physics::crossing(release.origin, release.velocity, release.kind).point;
}

void Batting::_launch(const PitchRelease& release) {
    // The ball left the hand "flown" seconds ago, so the release lies that much before the present
    // clock.
    _foresee(release, clock - release.flown);
    pitch.launched = true;
    // Decided anew by the kind really thrown, which with a person may differ from the order.
    pitch.guess_hit = _timed() && pitch.guess == release.kind;
    phase = Phase::incoming;
    // The ball starts at the point of release, and its first flight makes up for the time since
    // then.
    _first_flight = release.flown;
    ball->launch(release.origin, release.velocity);
    ball->state = pitch_physics::state(release.origin, release.velocity, release.kind);
    // From here on the catcher moves to where this pitch will pass his mitt.
    _target = DVec2(pitch_physics::crossing_state(ball->state, MITT).point);
    pitch_launched.emit(pitch.release);
}

void Batting::end_pitch(bool was_caught) {
    // A pitch is resolved once; later calls, or calls after a hit, do nothing.
    if (phase != Phase::windup && phase != Phase::incoming) return;
    phase = Phase::result;
    _ended_at = clock;
    using Kind = Result::Kind;
    // A swing outranks the zone: whoever swung and missed has a strike even on a pitch outside it.
    pitch_resolved.emit({stroke.swung   ? Kind::swinging_strike
                         : pitch.strike ? Kind::called_strike
                                        : Kind::ball,
                         was_caught});
}

void Batting::end_play() {
    if (phase != Phase::batted) return;
    phase = Phase::result;
    _ended_at = clock;
}

// --- steps

void Batting::advance(double dt) {
    if (!active) return;
    // Comes before the steps, since a ball held by pitcher or catcher takes its place from them.
    _pose_battery(dt);
    // The small limit stops the loop from running on for a rounding remainder.
    for (double left = dt; left > 1e-9;) {
        // While ball, bat and body may meet, a step is short: a bat turns far in a tick.
        const double z = ball->state.p.z, ahead = z + ball->state.v.z * left;
        // At 40 m/s and a tick of 1/60 s, a ball at z -3 gets to -2.33 and flies in one step; from
        // -2.5 it would pass NEAR, so the tick is divided.
        const bool close = phase == Phase::incoming && ahead > NEAR && z < BEHIND;
        const double step = close ? std::min(left, BattingSwing::LONGEST_STEP) : left;
        _step(step);
        left -= step;
    }
    // A live ball was already moved in _fly; this is for one that is held.
    if (moves_ball && !ball->live) ball->advance(dt);
    // The tick of the hit is flown to its end, after which the batted ball is no longer moved
    // here.
    if (phase == Phase::batted) moves_ball = false;
    award->advance(dt);
    update_camera(dt);
    body->fit_fp();
    const bool watches = _timed() && phase == Phase::batted && view == View::own_eye && !award->active;
    // Last of all, because posing and fitting the body would undo the shift.
    if (watches) swing_out_below(*body, stroke.sample_time);
}

void Batting::_step(double dt) {
    // The phase as it was before the step, since a pitch launched within it has no earlier places
    // to compare with.
    const bool watched = phase == Phase::incoming;
    if (watched) {
        // The sweeps in _fly need bat and body at both ends of the step, so these are taken before
        // anything moves.
        _bat_before = _bat();
        _body_before = body_points(*body->skeleton, body->bones);
    }
    if (phase != Phase::ready) clock += dt;
    if (bunt_armed && clock > BUNT_START && can_swing()) {
        bunt_armed = false;
        ++swings;
        stroke.bunt(clock);
    }
    // Corrects for a swing due inside the step. It is set one dt short because stroke.advance(dt)
    // follows: due at 1.000 with the clock at 1.010 and a dt of 0.016, it gives -0.006.
    if (clock >= pitch.swing_at && swing()) stroke.swing_age = clock - dt - pitch.swing_at;
    stroke.advance(dt);
    stroke.follow(aim, dt);
    if (watched) stroke.follow_bunt(ball->state, dt);
    // Before the flight, so that _fly finds bat and body at the end of the step.
    _pose_batter(dt);
    // A tossed ball leaves when the swing gets to its contact time, without any test of ball
    // against bat. The toss is cleared as it is handed over, so it is hit once.
    if (_toss && stroke.sample_time >= BattingSwing::CONTACT) {
        phase = Phase::batted;
        return _leave_bat(*std::exchange(_toss, std::nullopt), 1);
    }
    if (_let_go) {
        _launch(*_let_go);
        _let_go.reset();
    }
    if (phase == Phase::windup && !_person_pitches && clock >= PitchPose::RELEASE) {
        PitchRelease release = pitcher->planned();
        // The clock seldom stops exactly at the release: at 0.005 s beyond it, the ball has
        // already flown 0.005 s.
        release.flown = clock - PitchPose::RELEASE;
        _launch(release);
    }
    // The first flight is cut to the time since the release, and never exceeds the step even if
    // the release came in late.
    if (moves_ball && ball->live) _fly(_first_flight < 0 ? dt : std::min(_first_flight, dt));
    _first_flight = -1;
}

void Batting::_fly(double dt) {
    const DVec3 before = ball->state.p, incoming = ball->state.v;
    ball->advance(dt);
    if (phase != Phase::incoming) return;
    const DVec3 now = ball->state.p;
    if (now.z > NEAR) {
        const auto guard = body->shin_guard_equipped ? std::optional(body->guard_side()) : std::nullopt;
        const auto touch = pitch_body_contact::sweep(Vec3(before), Vec3(now), _body_before,
                                                     body_points(*body->skeleton, body->bones), guard);
        const auto contact = stroke.meet(before, now, _bat_before, _bat(), dt);
        // The fractions tell which was met first within the step. If both are equal, the body
        // counts.
        if (touch && (!contact || touch->f <= contact->f)) return _touch(*touch);
        if (contact) return _hit(*contact, incoming, dt);
    }
    if (before.z < 0 && now.z >= 0) {
        // The point at z 0 between the two places: from -0.2 to 0.3 it lies 0.2 / 0.5 = 0.4 of the
        // way along.
        pitch.crossing = lerp(before, now, -before.z / (now.z - before.z));
        pitch.strike = pitch_physics::strike(*pitch.crossing, ball->state.bounces);
    }
    // A person who catches reports the end himself; here the pitch ends just when the ball has
    // come to rest.
    if (catcher_is != Catcher::person) _receive(before);
    else if (ball->state.stopped) end_pitch(false);
}

void Batting::_receive(const DVec3& before) {
    const DVec3 pocket(catcher->pocket_world());
    const auto [nearest, share] = batting_physics::closest(pocket, before, ball->state.p);
    // A share of 1 means that the end of the step is the nearest point and the ball may still be
    // coming closer, so he waits for the next step.
    if (share < 1 && nearest.z >= MITT_REGION && glm::distance(nearest, pocket) <= CAUGHT) {
        catcher->receive();
        _pop->set_world_position(Vec3(pocket));
        _pop->play();
        const double chance = ball->state.bounces > 0 ? LOST_IN_DIRT : LOST;
        // One draw serves for both questions: whether he holds it, and, if not, how far below the
        // chance it lies says how much speed is left.
        const bool held = pitch.catchers_luck >= chance;
        if (held) {
            ball->set_world_position(Vec3(nearest));
            ball->hold([this] { return catcher->pocket_world(); });
        } else {
            // The cube makes strong rebounds rare: luck at half the chance gives 0.125, so the
            // ball keeps 0.02 + 0.58 * 0.125 = 0.09 of its speed.
            const double on = ball->state.v.z * lerp(STOPPED, GRAZED, std::pow(pitch.catchers_luck / chance, 3));
            // It springs away to the side on which it was met, a quarter as fast as it goes on.
            ball->launch(nearest, DVec3(nearest.x < 0 ? -0.25 * on : 0.25 * on, 1.2, on));
        }
        end_pitch(held);
    } else if (ball->state.p.z > PASSED || ball->state.stopped) {
        end_pitch(false);
    }
}

void Batting::_touch(const pitch_body_contact::Hit& touch) {
    // Goes to the result without end_pitch, so pitch_resolved stays silent and body_pitch_contact
    // carries the facts for a ruling.
    phase = Phase::result;
    _ended_at = clock;
    pitch.contact = true;
    const BodyPitch ruling{stroke.swung, pitch_body_contact::in_strike_zone(touch.point), ball->state.bounces, true};
    ball->set_world_position(touch.point);
    ball->hide_ball();
    body_pitch_contact.emit({ruling, touch.point});
}

void Batting::_hit(const BatContact& contact, const DVec3& incoming, double dt) {
    phase = Phase::batted;
    pitch.contact = true;
    // Uses the velocity from before the step, as the ball has by now been advanced through the
    // bat.
    DVec3 velocity = stroke.launch(contact, incoming);
    if (launch_filter) velocity = launch_filter(contact.point, velocity);
    // 1 at the sweet spot, 0 from 0.4 away: a contact 0.1 off gives 0.75. It shapes sound and
    // vibration, not the flight.
    const double sweet = 1 - clamp(std::abs(contact.u - BatterActor::SWEET_SPOT) / 0.4, 0.0, 1.0);
    _leave_bat({contact.point, velocity}, sweet);
    // Flies what is left of the step: met at a quarter of it, three quarters remain. The check is
    // needed because listeners to ball_struck may have stopped the ball.
    if (ball->live) ball->advance(dt * (1 - contact.f));
}

void Batting::hit_toss(const Toss& toss) {
    if (!active || frozen || !can_choose()) return;
    _begin({});
    // Keeps _step from launching a pitch of the computer during this swing.
    _person_pitches = true;
    aim = DVec2(toss.at);
    swing();
    // Set after _begin, which clears it. The ball itself leaves later, when the bat arrives.
    _toss = toss;
}

void Batting::_leave_bat(const Toss& hit, double sweet) {
    const double speed = glm::length(hit.velocity);
    // From m/s to km/h: 40 m/s gives 144.
    exit_speed = 3.6 * speed;
    ball->launch(hit.at, hit.velocity);
    _crack->set_world_position(Vec3(hit.at));
    // Beyond the infield it grows no softer: an outfielder starts by it, whatever the crowd does.
    const AudioDevice* ear = AudioDevice::current();
    const double away = ear ? glm::distance(ear->listener().origin, Vec3(hit.at)) : 0;
    // Up to 37.5 m the size stays 12; at 100 m it grows to 32, so the loudness no longer falls
    // with distance.
    _crack->unit_size = std::max(CRACK_SIZE, LEAST_CRACK * away);
    _crack->set_pitch(lerp(0.92, 1.08, sweet));
    _crack->set_volume_db(lerp(-5, 0.5, sweet));
    _crack->play();
    if (_timed()) haptics::pulse(int(std::lround(lerp(9, 22, sweet))));
    // The last value is the launch angle in degrees, from the rising part of the speed. The lower
    // bound avoids a division by zero for a ball without speed.
    ball_struck.emit({hit.at, hit.velocity, glm::degrees(std::asin(hit.velocity.y / std::max(speed, 1e-6)))});
}

// --- poses

void Batting::_pose_battery(double dt) {
    // Posed for the end of the tick, as the clock has not moved yet when this runs.
    if (phase != Phase::ready && pitcher->visible) pitcher->pose(clock + dt, dt);
    if (phase == Phase::ready && pitcher->visible) pitcher->pose(0, dt);
    // A catcher run from elsewhere is not touched, nor is this one once the ball is hit.
    if (catcher_is != Catcher::own || phase == Phase::batted) return;
    const Vec3 at = catcher->world_position();
    catcher->pose({_target.x, _target.y, at.z - 0.76f}, return_time, dt, phase == Phase::incoming);
}

void Batting::_pose_batter(double dt) {
    _waiting += dt;
    // The award scene poses the same skeleton, and the two would overwrite each other.
    if (award->active) return;
    // Between the pitches he moves the bat about; after one that he let go he comes back to that, both feet on the
    // ground.
    const double relaxed = phase == Phase::ready    ? 1
                           : phase == Phase::result ? smoothstep(0.3, 1, clock - _ended_at)
                                                    : 0;
    const bool waits = phase == Phase::ready || (relaxed > 0 && !stroke.swung);
    // The waggle dies away during the first half second of the windup: at 0.25 s half of it is
    // left.
    const double a = _waiting, loose = std::max(relaxed, 1 - smoothstep(0, 0.5, clock));
    const DVec3 waggle =
        DVec3(0.022 * std::sin(2.4 * a), 0.012 * std::sin(4.8 * a + 0.6), 0.018 * std::cos(2.4 * a)) * loose;
    body->drop_scale = stroke.drop_scale();
    body->barrel_speed = stroke.barrel_speed();
    if (waits) return body->pose(0, false, Vec3(BattingSwing::WAITING_HANDS + waggle), a);
    constexpr double LETS_GO = 0.25;   // s
    body->bunts = stroke.bunt_active;  // and so he stands again afterwards
    // Grows to 1 within 0.25 s of a hit, and falls back to 0 in any other phase.
    body->let_go = phase == Phase::batted ? std::min(1.0, body->let_go + dt / LETS_GO) : 0;
    stroke.pose_time(clock);
    body->pose(stroke.sample_time, true, Vec3(stroke.hand_offset(aim, waggle)));
}

// --- what he does

bool Batting::can_swing() const {
    // One swing for each pitch, from the start of the windup until the ball is hit or the pitch
    // has ended.
    return active && !frozen && !stroke.swung && (phase == Phase::windup || phase == Phase::incoming);
}

// For a person who pressed too late: no swing comes of it, but it can be told. A ball that met bat
// or body does not count.
bool Batting::just_past() const {
    return active && !frozen && _timed() && phase == Phase::result && !stroke.swung && !pitch.contact &&
           clock - _ended_at < LATE_PRESS;
}

bool Batting::told_late() const {
    return phase == Phase::result && clock >= pitch.pressed_late && clock - pitch.pressed_late < LATE_TOLD;
}

bool Batting::swing() {
    // Repeated presses keep the earliest, so the message does not last longer by them.
    if (just_past()) pitch.pressed_late = std::min(pitch.pressed_late, clock);
    if (!can_swing()) return false;
    bunt_armed = false;
    ++swings;
    // Before the release there is no ball to go by, and the swing has just the forecast.
    stroke.swing(clock, aim, phase == Phase::incoming ? &ball->state : nullptr, pitch.arrival_clock, pitch.arrival);
    return true;
}

bool Batting::bunt() {
    if (!active || frozen || !_timed() || stroke.swung || phase == Phase::batted || phase == Phase::result)
        return false;
    // A second press takes it back. The bunt itself starts in _step once its time has come, and a
    // normal swing cancels it.
    bunt_armed = !bunt_armed;
    return true;
}

std::string Batting::timing_text(bool exact) const {
    const Timing timing = stroke.timing();
    const char* word = timing == Timing::accurate ? "타이밍 적절"
                       : timing == Timing::early  ? "스윙이 빨랐어요"
                                                  : "스윙이 늦었어요";
    // The error is in seconds and may have either sign: -0.023 is shown as 23 ms, the word telling
    // the direction.
    return exact ? format("%s  %.0f ms", word, 1000 * std::abs(stroke.timing_error)) : word;
}

bool Batting::set_grip_mode(std::string_view mode) {
    if ((mode != "long" && mode != "short") || frozen || !_timed() || !can_choose()) return false;
    grip_mode = mode;
    // While he waits he changes his grip at once and takes his stance anew, since the contact
    // point is measured from it.
    if (phase == Phase::ready) {
        _take_choices();
        _stand();
    }
    grip_changed.emit(grip_mode);
    return true;
}

bool Batting::set_swing_strength(double strength) {
    // Clamping would not get rid of a NaN, so such values are refused. An accepted one reaches the
    // stroke with the next _take_choices.
    if (!std::isfinite(strength) || !active || frozen || !_timed() || !can_choose()) return false;
    swing_strength = clamp(strength, 0.0, 1.0);
    return true;
}

void Batting::set_guess_kind(int kind) {
    if (!active || frozen || !_timed() || view == View::umpire || !can_choose()) return;
    if (!pitch_physics::exists(kind)) return;
    // Choosing the same kind again withdraws the guess; -1 stands for none.
    guess_kind = kind == guess_kind ? -1 : kind;
}
