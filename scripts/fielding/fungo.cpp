/*
 * Runs fielding practice as a chain of phases stepped by frame_step: wait, swing, live, then
 * transfer, throwing and relay or straight to the result, and back to wait while running. The
 * coach's contact signal calls launch, which plans the ball, stores its forecast and clears what
 * was known of the last one. During live the ball moves first, then the forecasts and hints are
 * renewed, and the judgement comes last. _resolve closes the play, counts it and chooses the next
 * phase. setup must come first, as it makes the ball and the actors.
 */
#include "scripts/fielding/fungo.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/visual/view.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/ball/landing.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/fielding/fungo_coach.h"
#include "scripts/fielding/practice_uniform.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/platform/sfx.h"

using namespace engine;

const std::array<Fungo::Type, 7> Fungo::TYPES = {{{"grounder", "땅볼", 4.0},
                                                  {"liner", "라이너", 2.0},
                                                  {"fly", "뜬공", 2.0},
                                                  {"high_liner", "높은 라이너", 1.3},
                                                  {"dive_liner", "옆으로 빠지는 라이너", 0.5},
                                                  {"dive_grounder", "빠른 땅볼", 0.5},
                                                  {"sinker", "앞에 떨어지는 타구", 0.4}}};

const Fungo::Type* Fungo::type(std::string_view key) {
    const auto at = std::ranges::find(TYPES, key, &Type::key);
    return at == TYPES.end() ? nullptr : &*at;
}

// The glove before the eye covers a ball that lies farther down the same line of sight: it is in the pocket at once.
static constexpr float BEYOND_REACH = 0.25f;  // m
static constexpr Vec3 INFIELD{-10, 0, -30};

Fungo::Fungo() : Node3D("FungoSession") {
    set_frame_priority(60);
    set_frame_steps(true);
}

void Fungo::setup(Player& player) {
    fielder = &player;
    rng.reseed(SEED);
    coach = &make<FungoCoach>("FungoCoach");
    coach->set_position({0.8f, 0, -0.28f});
    coach->set_rotation({0, float(-PI / 2), 0});
    // The ball leaves from the barrel at the moment the coach's swing reports contact, not when
    // the swing is asked for.
    coach->contact.connect(*this, [this](const Vec3& barrel) { launch(barrel); });
    ball = &make<Baseball>("Baseball");
    ball->bounced.connect(*this, [this](const Vec3& at, double speed, bool dirt) { _on_bounce(at, speed, dirt); });

    const auto make_sound = [this](const char* sound_name, double unit_size, std::shared_ptr<Sound> sound) {
        auto& player_node = make<SoundPlayer3D>(sound_name);
        player_node.unit_size = unit_size;
        player_node.sound = std::move(sound);
        return &player_node;
    };
    _dirt_thud = sfx::bounce(true);
    _grass_thud = sfx::bounce(false);
    _crack = make_sound("BatCrack", 6, sfx::bat_crack());
    _crack->set_position({-0.3f, 1, -0.3f});
    _pop = make_sound("GlovePop", 2, sfx::glove_pop());
    _thud = make_sound("Bounce", 1, _dirt_thud);

    first_baseman = &make<FirstBaseman>("FirstBaseman");
    first_baseman->set_position(AT_FIRST);
    deferred([this] { first_baseman->face(INFIELD); });
    runner = &make<BatterRunner>("BatterRunner");
    if (runner->model) practice_uniform::wear_as_runner(*runner->model);
    fielder->throw_released.connect(*this,
                                    [this](const Vec3& hand, const Vec3& target) { _on_throw_released(hand, target); });
}

void Fungo::play_freely() {
    difficulty = 1;
    throws_enabled = true;
    auto_throw = manual_controls = false;
    coach->visible = runner->visible = true;
    first_baseman->set_position(AT_FIRST);
    first_baseman->face(INFIELD);
    first_baseman->reset();
    ball->find_first<BallLocator>()->set_visible(false);  // free roam marks the ball itself
}

// --- the session

void Fungo::start() {
    running = true;
    // A second start during a session leaves the phase alone.
    if (phase == Phase::idle) _wait(1.2);
}

void Fungo::stop() {
    running = charging = false;
    _enter(Phase::idle);
    // Before setup there is neither fielder nor ball to tidy up.
    if (!fielder) return;
    fielder->lose_ball();
    fielder->release_throw();  // one that was being loaded runs out
    fielder->stand(Player::Stance::ready);
    fielder->clear_ball_prediction();
    ball->hide_ball();
}

void Fungo::_enter(Phase next, double seconds) {
    phase = next;
    phase_time = seconds;
}

void Fungo::_wait(double seconds) {
    _enter(Phase::wait, seconds);
    if (runner) runner->reset();
}

void Fungo::wait_for_fielder() {
    // Keeps at least 0.1 s on the clock and adds nothing to a longer wait, so it has to be called
    // again in each tick for as long as the coach should hold back.
    if (phase == Phase::wait) phase_time = std::max(phase_time, 0.1);
}

void Fungo::frame_step(double dt) {
    if (!fielder || _halts()) return;
    if (running) _update_stance();
    if (phase == Phase::live || throw_goes_on()) play_clock += dt;
    // Done in each frame outside live, so no dive hint or glove lead outlasts its ball.
    if (phase != Phase::live) _clear_hints();
    switch (phase) {
        case Phase::idle:
        case Phase::swing:  // until the coach's contact
            break;
        case Phase::wait:
            phase_time -= dt;
            if (phase_time > 0 || !running) break;
            current = _choose_type();
            coach->swing();
            // launch accepts a contact in this phase alone; a swing for any other reason hits no
            // ball.
            _enter(Phase::swing);
            break;
        case Phase::live:
            live_time += dt;
            ball->advance(dt);
            _update_intercept();
            _update_view_intercept();
            _update_dive_hint();
            _judge();
            break;
        case Phase::transfer:
            _transfer(dt);
            break;
        case Phase::throwing:
            ball->advance(dt);
            _advance_charge(dt);
            // The phase is looked at again because the steps above may have moved it on. A throw
            // that ended without doing so closes the play after 0.6 s.
            if (phase == Phase::throwing && !fielder->throwing()) _enter(Phase::result, 0.6);
            break;
        case Phase::relay:
            _relay(dt);
            break;
        case Phase::result:
            _finish_result(dt);
            break;
    }
}

// All wait for a fielder who is paused, a ball in the air too.
bool Fungo::_halts() {
    // The exchange stores the new state and returns the old, so the actors are switched only when
    // it changes. The ball stands still because frame_step returns before advancing it.
    if (fielder->paused() != std::exchange(_halted, fielder->paused())) {
        for (Node* actor : std::initializer_list<Node*>{coach, first_baseman, runner})
            actor->run_mode = _halted ? RunMode::disabled : RunMode::inherit;
    }
    return _halted;
}

// He waits low for a ball along the ground, and upright under one in the air.
void Fungo::_update_stance() {
    const bool open = ball_live(), idle = !fielder->catching();
    // Ends 0.7 s before the ball arrives, so he leaves the waiting stance in time for the catch.
    const bool in_air = open && !ball_bounced && (current == "fly" || current == "sinker") && intercept_time > 0.7;
    const bool on_ground = ball_bounced || current == "grounder" || current == "dive_grounder";
    // In a play he stays low for the first half second, after that only for a ball along the
    // ground, and not once a catch has begun.
    const bool ready = phase == Phase::wait || phase == Phase::swing ||
                       (open && idle && !in_air && (live_time < 0.5 || on_ground));
    const bool under_fly = in_air && live_time > 0.6 && idle;
    using Stance = Player::Stance;
    fielder->stand(ready ? Stance::ready : under_fly ? Stance::under_fly : Stance::upright);
}

void Fungo::_clear_hints() {
    dive_soon = CatchKind::none;
    dive_eta = 0;
    fielder->set_receive_hint({});
    fielder->lead_glove({});
}

void Fungo::_finish_result(double dt) {
    ball->advance(dt);
    live_time += dt;
    phase_time -= dt;
    // A catch lasts 1.6 s as a result, so without throws the ball leaves the glove after 1.05 s,
    // ahead of the next round.
    if (outcome == "caught" && !throws_enabled && phase_time < 0.55) {
        ball->hide_ball();
        fielder->lose_ball();
    }
    if (phase_time > 0) return;
    ball->hide_ball();
    first_baseman->reset();
    fielder->lose_ball();
    fielder->clear_ball_prediction();
    running ? _wait(0.7) : _enter(Phase::idle);
}

// --- the ball

void Fungo::launch(const Vec3& from, bool batted_ball) {
    // One swing gives one ball: the phase turns live below, and a second contact falls through
    // here.
    if (phase != Phase::swing) return;
    fielder->lead_glove({});
    _last_pocket.reset();
    ball_bounced = false;
    play_clock = 0;
    runner->top_speed = auto_throw ? 7.7 : 7.3;
    runner->go();
    fielder->split_step();

    const DVec3 velocity = _plan(current, from);
    ball->launch(DVec3(from), velocity);
    if (const View* view = View::of(*this)) ball->view_camera = view->camera();
    // Sampled at SAMPLE_RATE, so that a sample's index stands for its time since the launch.
    const std::vector<DVec3> path = ball_physics::simulate(DVec3(from), velocity, FLIGHT, 1 / SAMPLE_RATE);
    samples.assign(path.begin(), path.end());

    live_time = 0;
    resolved = press_seen = false;
    outcome.clear();
    press_kind = CatchKind::none;
    // Infinity lets the first distance measured count as the nearest.
    nearest = _armed_distance = INFINITY;
    intercept.reset();
    intercept_time = 0;
    if (batted_ball) {
        _crack->set_world_position(from);
        _crack->play();
    }
    _enter(Phase::live);
    if (current == "fly") {
        if (const auto landing = first_landing(ball->state)) ball->show_marker(Vec3(landing->at));
    }
    const Type* kind = type(current);
    batted.emit(kind ? kind->label : "");
}

void Fungo::_on_bounce(const Vec3& at, double speed, bool dirt) {
    // Noted before the cut for quiet bounces: even a soft one means that the ball is no longer
    // caught in the air.
    if (ball_live()) ball_bounced = true;
    if (speed < 1.2) return;
    _thud->sound = dirt ? _dirt_thud : _grass_thud;
    // At 10 m/s this gives -4 dB; from about 12.9 m/s on it stays at 0 dB.
    _thud->set_volume_db(clamp(-18 + 1.4 * speed, -18.0, 0.0));
    _thud->set_world_position(at);
    _thud->play();
}

void Fungo::_resolve(std::string_view how) {
    resolved = true;
    fielder->release_catch();
    outcome = how;
    ++stats.total;
    std::string message;
    if (how == "caught") {
        ++stats.caught;
        // The streak is raised inside the comparison, so the best one includes this catch.
        stats.best = std::max(stats.best, ++stats.streak);
        // Speed, height and distance are read while the ball still flies, before hold ties it to
        // the hand.
        const double speed = glm::length(ball->velocity());
        const double height = ball->world_position().y - fielder->world_position().y;
        const bool below_glove = glm::distance(ball->world_position(), view_pocket_world()) > BEYOND_REACH;
        // The seat is given as a function, so it can be worked out afresh as the hand moves.
        ball->hold([this] { return fielder->throw_ball_seat(view_pocket_world()); });
        if (below_glove) ball->capture_t = 1;
        _pop->set_world_position(ball->world_position());
        _pop->play();
        if (impact_feel) impact_feel->catch_kick(speed, height);
        fielder->take_ball();
        fielder->clear_ball_prediction();
        message = _praise();
        // Without a bounce the batter is out, so the runner slows down; after one he has to be
        // thrown out at first.
        if (!ball_bounced) {
            message = (current == "fly" ? "플라이 아웃! · " : "라이너 아웃! · ") + message;
            runner->ease_off();
        } else if (!auto_throw) {
            message += "  송구 누르고 1루로 돌려 → 노란 표시일 때 떼기";
        }
    } else {
        stats.streak = 0;
        message = how == "bobble"    ? "글러브 맞고 빠졌어요"
                  : how == "body"    ? "몸에 맞았어요  포구 버튼!"
                  : how == "dropped" ? "뜬공을 놓쳤어요"
                                     : _miss_hint();
    }
    ball->hide_marker();
    // A caught ball moves on to the throw with the last throw's state cleared. Otherwise the play
    // ends here and the result is shown.
    if (how == "caught" && throws_enabled) {
        _enter(Phase::transfer, auto_throw ? 0.24 : 0.12);
        hold_elapsed = 0;
        throw_requested = charging = false;
        throw_power = -1;
        throw_aim.reset();
    } else {
        _enter(Phase::result, how == "caught" ? 1.6 : 1.5);
    }
    // Sent last, when outcome, phase and counts already stand for anyone who reads them in reply.
    judged.emit(outcome, message);
    stats_changed.emit(stats);
}

std::string Fungo::_praise() const {
    if (stats.streak <= 1) return "좋아요!";
    return stats.streak == 2 ? "깔끔한 포구!" : format("%d연속 포구!", stats.streak);
}

std::string Fungo::_miss_hint() const {
    // Goes from the plainest cause to the least certain: no press, a kind that does not suit the
    // height, the wrong moment, and only then the wrong place.
    if (!press_seen) return "놓쳤어요  포구 버튼을 눌러요";
    // With no intercept known, 1 m stands in, which sets off neither of the two hints about
    // height.
    const double height = intercept ? intercept->y - fielder->world_position().y : 1.0;
    if (height < 0.62 && press_kind != CatchKind::low) return "놓쳤어요  낮은 공은 낮은 포구";
    if (height > 1.95 && press_kind != CatchKind::jump) return "놓쳤어요  높은 공은 점프 포구";
    const CatchFacts& press = catch_facts(press_kind);
    // A longer lead than the catch allows means that he pressed too early, a shorter one too late.
    // The margins of 0.05 and 0.02 s keep near misses out of both.
    if (press_lead > press.to + 0.05) return "놓쳤어요  조금 더 늦게 눌러요";
    if (press_lead < press.from - 0.02) return "놓쳤어요  조금 더 빨리 눌러요";
    return "놓쳤어요  공 쪽으로 이동해요";
}

// Taken from the avatar's skeleton even when the view shows the separate arms, so it can differ
// from view_pocket_world.
Vec3 Fungo::pocket_world() const { return fielder->avatar_skeleton()->world_pose(fielder->bones().pocket).origin; }

Vec3 Fungo::view_pocket_world(bool seat) const {
    return seat ? fielding_receive::seated_pocket(*fielder) : fielding_receive::pocket(*fielder);
}
