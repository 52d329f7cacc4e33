#include "scripts/practice/steal_drill.h"

#include "scripts/ball/bags.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/team_appearance.h"

using namespace engine;

static constexpr double TOP_SPEED = 7.1, LEAD = 2.6;             // m/s, m
static constexpr float BESIDE_BAG = 0.78f, BEFORE_BAG = 0.55f;   // m
static constexpr double GLOVE = 0.23, TAGGED = 0.29;             // m from the pocket
static constexpr float REACH = 0.85f, LOW = 0.48f;               // m
static constexpr double LOST = 5.5;                              // s of a throw
static constexpr double SWEEP = 6.5, TURN = 7.5;                 // m/s of the tag, rad/s

StealDrill::StealDrill() : Node3D("StealDrill") { visible = false; }

void StealDrill::_hire() {
    _runner = &make<BatterRunner>("Runner");
    _receiver = &make<FirstBaseman>("Receiver");
    for (Node* actor : std::initializer_list<Node*>{_runner, _receiver}) actor->set_frame_steps(false);
    _receiver->animation->set_manual(true);
    team_appearance::apply(_runner, true);
    _hands = hand_frames(*_receiver->skeleton);
    _pop = &make<SoundPlayer3D>("GlovePop");
    _pop->unit_size = 8;
    _pop->sound = sfx::glove_pop();
}

void StealDrill::reset() {
    if (!_runner) _hire();
    const Vec3 bag(BAGS[size_t(base)]), start(BAGS[size_t(base - 1)]), line = glm::normalize(bag - start);
    _receiver->set_position(bag + Vec3(-line.z, 0, line.x) * BESIDE_BAG);
    _receiver->face({0, 1, 1});
    _receiver->reset();

    _runner->first_base = bag;
    _runner->reset();
    _runner->top_speed = TOP_SPEED;
    _runner->slide_enabled = true;
    const Vec3 lead = start + line * float(LEAD);
    _runner->path = {lead, bag, bag + line * 2.0f};
    _runner->bag_distance = glm::distance(lead, bag);
    _runner->path_length = _runner->bag_distance + 2;
    _runner->set_world_position(lead);
    _runner->face(bag);
    _glove.reset();
    _glove.speed = SWEEP;
    _thrown_for = -1;
    _holds = _over = false;
}

Vec3 StealDrill::target() const { return _receiver->catch_point(); }

void StealDrill::expect(const Vec3& at, double eta) {
    _receiver->receive(at, eta);
    _thrown_for = 0;
}

StealDrill::Play StealDrill::advance(double dt, bool runs, Baseball& ball) {
    if (runs && !_over) _runner->running = true;
    _runner->set_tag_threat(_thrown_for >= 0);
    _runner->frame_step(dt);
    _receiver->animation->advance(dt);
    _receiver->frame_step(dt);
    if (_thrown_for >= 0) _thrown_for += dt;
    if (!_holds && !_over && _catches(ball)) _holds = true;
    const bool touched = _holds && _tag(dt);
    if (_over) return Play::open;

    const bool lost = !_holds && _thrown_for > LOST;
    if (!touched && !lost && !_runner->reached_bag) return Play::open;
    _over = true;
    if (!touched || _runner->reached_bag) return lost && !_runner->reached_bag ? Play::wild : Play::safe;
    _runner->ease_off();
    return Play::out;
}

bool StealDrill::_catches(Baseball& ball) {
    if (_thrown_for < 0 || !ball.live) return false;
    const double off =
        fielding_receive::distance_to_segment(_receiver->pocket_world(), ball.previous_position, ball.world_position());
    if (off > GLOVE) return false;
    _pop->set_world_position(ball.world_position());
    _pop->play();
    ball.hold([this] { return _receiver->pocket_world(); });
    return true;
}

// Waits low before the bag, and goes to the runner as soon as he is within reach.
bool StealDrill::_tag(double dt) {
    const Vec3 bag(BAGS[size_t(base)]), glove = _glove.goal.value_or(_receiver->pocket_world()),
                                        body = _runner->tag_point(glove);
    const Vec3 waits =
        bag + normalized_or(Vec3(BAGS[size_t(base - 1)]) - bag, Vec3(0.0f)) * BEFORE_BAG + Vec3(0, LOW, 0);
    _glove.held = true;
    if (!_over || !_glove.target) _glove.target = glm::distance(body, glove) < REACH ? body : waits;
    const Vec3 way = _runner->world_position() - _receiver->world_position();
    if (!_over)
        _receiver->set_rotation({0, move_toward_angle(_receiver->rotation().y, yaw_of(way.x, way.z), TURN * dt), 0});
    _glove.apply(*_receiver->skeleton, _hands, dt);
    const Vec3 now = _receiver->pocket_world();
    return glm::distance(now, _runner->tag_point(now)) < TAGGED;
}
