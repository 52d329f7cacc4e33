/*
 * Judges, step by step, what the user sees of himself: points on glove, ball, bat and hands are
 * tested against his camera's picture, and glove and ball also against the posed triangles of his
 * body. begin comes first in a match; it resets most of what is carried between steps and listens
 * for catches, while counts and lists keep growing over several matches. after_step gathers the
 * moments before a catch in _arrivals, which a catch then turns into lines of text. Joint places
 * are kept in _last for comparison with the next step.
 */
#include "support/own_body.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/defence/match_runners.h"
#include "scripts/match/bat_flip.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/fielder_role.h"
#include "scripts/players/glove_visual_bounds.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"

using namespace engine;

// --- what hides what

// Where a mesh is now, surface by surface; world.
static std::vector<Vec3> posed(const MeshInstance& mesh, const Surface& surface) {
    if (!mesh.skin) {
        std::vector<Vec3> points = surface.positions;
        for (Vec3& point : points) point = mesh.to_world(point);
        return points;
    }
    const Skeleton& skeleton = *mesh.skeleton();
    std::vector<Transform> binds;
    for (size_t i = 0; i < mesh.bound_bones().size(); ++i) {
        const int bone = mesh.bound_bones()[i];
        // The list stays in step with the mesh's bone slots, so a slot without a bone still gets
        // an entry. inverse_rest takes a rest point into the bone's frame, and world_pose takes it
        // from there into the world.
        binds.push_back(bone < 0 ? Transform{} : skeleton.world_pose(bone) * mesh.skin->binds[i].inverse_rest);
    }
    std::vector<Vec3> points(surface.positions.size(), Vec3(0.0f));
    const size_t slots = size_t(surface.weights_per_vertex);
    for (size_t slot = 0; slot < slots * points.size(); ++slot) {
        const float weight = surface.weights[slot];
        // Weights and bones lie flat, weights_per_vertex to a vertex: with 4 of them, slot 9
        // belongs to vertex 2. The points start at zero because each is a weighted sum.
        if (weight > 0) points[slot / slots] += weight * (binds[surface.bones[slot]] * surface.positions[slot / slots]);
    }
    return points;
}

// Tells whether the line from the eye to a point passes through a triangle, from either side. way
// is the whole distance and not a unit vector, so share runs from 0 at the eye to 1 at the point:
// with the point 10 m off, a triangle at 4 m gives 0.4 and hides it, one at 12 m gives 1.2 and
// does not.
static bool crosses(const Vec3& from, const Vec3& way, const Vec3& a, const Vec3& b, const Vec3& c) {
    const Vec3 ab = b - a, ac = c - a, p = glm::cross(way, ac);
    const float det = glm::dot(ab, p);
    // The line runs along the triangle's plane, or the triangle has no area; the divisions below
    // would blow up.
    if (std::abs(det) < 1e-9f) return false;
    const Vec3 off = from - a, q = glm::cross(off, ab);
    const float u = glm::dot(off, p) / det, v = glm::dot(way, q) / det, share = glm::dot(ac, q) / det;
    return u >= 0 && v >= 0 && u + v <= 1 && share > 0 && share < 1;
}

// The first of the body's meshes that the camera sees before one of the points.
static std::string hidden_by(const Node& body, const Camera& eye, std::span<const Vec3> points, bool by_glove = false) {
    const Vec3 from = eye.world_position();
    for (const MeshInstance* mesh : body.all<MeshInstance>()) {
        // What the camera's layers leave out, or what only casts a shadow, cannot hide anything
        // from him.
        const bool seen = mesh->mesh && (mesh->layers & eye.sees) && mesh->shadows != ShadowMode::only;
        if (!seen || !mesh->visible_in_tree()) continue;
        // By default the glove is passed over, or it would be found to hide itself and the ball
        // that goes into it.
        if (!by_glove && mesh->name.find("Glove") != std::string::npos) continue;
        for (const Surface& surface : mesh->mesh->surfaces) {
            const bool clear = surface.material && surface.material->blend != Blend::opaque;
            // The loop below reads three indices to a triangle, which does not hold for a strip. A
            // skinned surface without weights would collapse to the origin in posed.
            if (clear || (mesh->skin && surface.weights_per_vertex == 0) || surface.strip) continue;
            const std::vector<Vec3> at = posed(*mesh, surface);
            for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
                const uint32_t* corner = &surface.indices[i];
                for (const Vec3& point : points)
                    if (crosses(from, point - from, at[corner[0]], at[corner[1]], at[corner[2]])) return mesh->name;
            }
        }
    }
    return "";
}

// Empty when he sees the ball. Outside the picture of the first shape it gives "the edge" in place
// of a mesh, and here the glove counts as a cover too.
std::string OwnBody::_before_ball(const Node& body) const {
    const Vec3 ball = _match.active_ball->world_position();
    return _in_view({&ball, 1})[0] ? hidden_by(body, *_match.role()->camera(), {&ball, 1}, true) : "the edge";
}

void OwnBody::_watch_arrival() {
    const Player& body = _match.stage.walker;
    const Baseball& ball = *_match.active_ball;
    std::erase_if(_arrivals, [this](const Arrival& past) { return past.at < _match.age - ARRIVAL; });
    const Catching& rig = _match.stage.catching;
    if (_match.mode == UserMode::catching && rig.phase == Catching::Phase::incoming && ball.live) {
        // For a pitch only the last field, unseen, is filled, as after_step tells nothing else of
        // it.
        _arrivals.push_back({_match.age, "", "", _before_ball(rig)});
        return;
    }
    if (_match.mode != UserMode::fielding || _match.phase != MatchPhase::live || !body.catching() || !ball.live) return;
    const Vec3 at = ball.world_position(), pocket = body.glove_pocket_world();
    // The faster the ball, the farther off the watch begins: at 20 m/s it is 1 + 0.3 * 20 = 7 m
    // from the pocket.
    if (body.bare_handed() || glm::distance(at, pocket) > 1 + ARRIVAL * glm::length(ball.velocity())) return;
    std::vector<Vec3> glove = glove_visual_bounds::world_points(glove_visual_bounds::capture(*body.fp_arms()->model));
    for (Vec3& point : glove) point = lerp(point, pocket, 0.3);  // within its edge
    glove.push_back(pocket);
    const Camera& eye = *body.camera();
    // The three answers differ in what may hide: for the glove only the avatar's meshes, for the
    // ball his whole body without gloves, and last anything at all, the picture's edge included.
    _arrivals.push_back({_match.age, hidden_by(*body.avatar(), eye, glove), hidden_by(body, eye, {&at, 1}),
                         _before_ball(body)});
}

// Its side that is turned to him.
void OwnBody::_watch_kept() {
    const Player& body = _match.stage.walker;
    if (_kept.since < 0) return;
    const bool plays = _match.mode == UserMode::fielding && _match.phase == MatchPhase::live;
    const bool has = plays && _match.field->holds(_match.user_position) && !body.throwing();
    if (has && _match.age < _kept.since + SHOWN) {
        const Vec3 ball = _match.active_ball->world_position(), eye = body.camera()->world_position();
        // The point of the ball's surface nearest his eye. The centre would be covered by whatever
        // the ball is sunk into.
        const Vec3 near = ball + glm::normalize(eye - ball) * float(Baseball::RADIUS);
        _kept.seen += _in_view({&near, 1})[0] && hidden_by(body, *body.camera(), {&near, 1}, true).empty();
        return;
    }
    // Only a ball still held when the time is up is judged; one thrown or lost earlier is dropped
    // without a word. At 60 steps a second, 6 steps are a tenth of a second out of the half.
    if (has && _kept.seen < 6) never_shown.push_back(_kept.when);
    _kept = {};
}

const char* OwnBody::what_came(const CatchRecord& record, const BallState& ball) {
    // A fly falls at more than 30 degrees: v = (20, -15, 0) has length 25, and -15 is below -12.5.
    // With (20, -5, 0) the limit is about -10.3, so that is a liner.
    if (record.fly) return ball.v.y < -0.5 * glm::length(ball.v) ? "fly" : "liner";
    return ball.bounces > 0 ? "grounder" : "throw";
}

void OwnBody::_tell_arrival(const CatchRecord& record) {
    arrivals.push_back(std::string(what_came(record, _match.active_ball->state)) + ", " + _when());
    // The text of the arrival is kept as the label, so an entry in never_shown can be matched with
    // its catch in arrivals.
    _kept = {_match.age, 0, arrivals.back()};
    _tell(&Arrival::before_glove, glove_hidden);
    _tell(&Arrival::before_ball, ball_hidden);
    _tell(&Arrival::unseen, lost, LAST_BLINK);
}

// In more steps than that.
void OwnBody::_tell(std::string Arrival::*what, std::vector<std::string>& to, int allowed) {
    int steps = 0;
    std::string mesh;
    for (const Arrival& now : _arrivals) {
        if ((now.*what).empty()) continue;
        ++steps;
        // The last mesh found gives the name, though other steps may have had another.
        mesh = now.*what;
    }
    if (steps <= allowed) return;
    to.push_back(format("%s in %d of %d steps, %s", mesh.c_str(), steps, int(_arrivals.size()), _when().c_str()));
}

void OwnBody::begin(int64_t seed) {
    _seed = seed;
    _last.clear();
    _told.clear();
    // Starts from the rig's present count, so that catches made before this are not taken for new
    // ones.
    _pitches_caught = _match.stage.catching.caught;
    _hit = {};
    _kept = {};
    // The handler holds this object's address, so the object must stay where it is for as long as
    // the field can raise the signal.
    _match.field->possessed.connect([this](const CatchRecord& record) {
        if (record.actor != _match.user_position) return;
        if (_match.mode == UserMode::fielding) {
            if (!record.barehand) _tell_arrival(record);
            const FpArms& arms = *_match.stage.walker.fp_arms();
            // A catch with the bare hand is judged by the right hand, since the pocket says
            // nothing of it.
            _caught(record.barehand ? arms.right_hand_world() : arms.skeleton->world_pose(arms.bones.pocket).origin);
        }
    });
}

OwnBody::InView OwnBody::_in_view(std::span<const Vec3> points) const {
    const Camera& eye = *_match.role()->camera();
    InView in{};
    for (size_t i = 0; i < SHAPES.size(); ++i) {
        for (const Vec3& point : points) {
            // All shapes are tried on the same camera pose, so one run serves the three screens. A
            // point is in the picture when it lies in front of the eye, w above 0, and x and y are
            // within w.
            const Vec4 at = eye.projection(SHAPES[i]) * Vec4(eye.to_local(point), 1);
            in[i] = in[i] || (at.w > 0 && std::abs(at.x) < at.w && std::abs(at.y) < at.w);
        }
    }
    return in;
}

void OwnBody::_count(Seen& seen, const InView& in, const char* what) {
    ++seen.of;
    for (size_t i = 0; i < in.size(); ++i) seen.in[i] += in[i];
    // Only a miss on the first shape is written down. Runs and chases pass no name and so leave
    // bare counts, not a line for each step.
    if (what && !in[0]) unseen.push_back(std::string(what) + ", " + _when());
}

void OwnBody::_caught(const Vec3& pocket) { _count(catches, _in_view({&pocket, 1}), "glove"); }

void OwnBody::_watch_hit() {
    constexpr double WATCHED = 0.4;  // s
    const bool live = _match.phase == MatchPhase::live, his = _match.runners->human_runner_id == _match.plate.batter;
    const double began = _match.age - _match.phase_age;
    // began stays the same throughout a live phase, so one hit is not taken up twice: live since
    // 10.0, it would have to be later than 10.4 to start again. The assignment also clears what
    // was seen of the last bat.
    if (live && _match.batted() && his && _match.phase_age < WATCHED && began > _hit.at + WATCHED) _hit = {began, true};
    if (!_hit.watched) return;
    const BatFlip& bat = *_match.bat_flip;
    if (_match.mode == UserMode::running && bat.visible) {
        std::vector<Vec3> along;
        for (const double share : {0.1, 0.4, 0.7, 1.0})
            along.push_back(bat.to_world(lerp(BatFlip::KNOB, BatFlip::TIP, share) - BatFlip::MIDDLE));
        const InView now = _in_view(along);
        // One glimpse of any of the four points in any step is enough for the hit to count as
        // seen.
        for (size_t i = 0; i < now.size(); ++i) _hit.bat[i] = _hit.bat[i] || now[i];
    }
    // The end of the match closes the watch early, or a last hit would never be counted.
    if (_match.age < _hit.at + WATCHED && _match.phase != MatchPhase::finished) return;
    _count(hits, _hit.bat, "bat");
    _hit.watched = false;
}

void OwnBody::_watch_hands() {
    constexpr double FULL_RUN = 0.85, CHASE = 4.5;  // of his speed; m/s
    const auto fists = [](const Skeleton& skeleton, const PlayerBones& bones) {
        // A point 7 cm along the hand bone's own y axis stands for the fist.
        const auto fist = [&](Side side) { return skeleton.world_pose(bones.arm[side].end) * Vec3(0, 0.07f, 0); };
        return std::array{fist(Side::L), fist(Side::R)};
    };
    const FpRunner& runner = *_match.runners->runner;
    const Player& fielder = _match.stage.walker;
    if (_match.mode == UserMode::running && !runner.sliding && runner.speed > FULL_RUN * runner.top_speed)
        _count(runs, _in_view(fists(*runner.skeleton, runner.bones)));
    if (_match.mode == UserMode::fielding && !fielder.catching() && !fielder.throwing() &&
        fielder.ground_speed() > CHASE)
        _count(chases, _in_view(fists(*fielder.fp_arms()->skeleton, fielder.fp_arms()->bones)));
}

static std::string _doing(const Player& body) {
    const Catch& now = body.catching();
    std::string text = "fielding";
    if (now) text += format(", %s %.2f/%.2f%s", catch_facts(now.kind).clip, now.time, now.duration,
                            now.follows ? ", adaptive" : "");
    const Player::Throw& thrown = body.throwing();
    constexpr const char* KINDS[] = {"", "standing", "running", "toss"};
    // The kind's number picks the word, so KINDS has to keep the order of the enum, with the empty
    // kind first.
    if (thrown) text += format(", throwing %s %.2f", KINDS[size_t(thrown.kind)], thrown.time);
    return text;
}

std::string OwnBody::_when() const {
    const Player& body = _match.stage.walker;
    const Catching& catcher = _match.stage.catching;
    const std::string at = format("seed %lld at %.2f, ", static_cast<long long>(_seed), _match.age);
    switch (_match.mode) {
        case UserMode::catching:
            return at + format("catching, phase %d %.2f, up %.2f%s, snap %.2f", int(catcher.phase), catcher.phase_time,
                               catcher.up, catcher.standing ? " standing" : "", catcher.snap.sample);
        case UserMode::pitching: return at + format("pitching %.2f", _match.stage.pitching.clock);
        default:
            return at + _doing(body);
    }
}

void OwnBody::_add(std::vector<Joint>& to, const Skeleton& skeleton, const char* const (&names)[4],
                   const int (&bones)[4]) {
    for (size_t i = 0; i < 4; ++i) {
        // Both places are kept, since after_step takes the smaller of the two moves: running moves
        // a joint in the world, a change of role moves it in the frame.
        const Vec3 own = skeleton.global_pose(bones[i]).origin;
        to.push_back({names[i], own, skeleton.world_transform() * own});
    }
}

void OwnBody::_watch_dive() {
    const Player& body = _match.stage.walker;
    const bool plays = _match.mode == UserMode::fielding && _match.phase == MatchPhase::live;
    // A dive is counted in the first step after it, from the flags of the step before; these must
    // not be renewed until then. If play stops in mid-dive, it is not counted.
    if (plays && _dives && !body.is_diving()) {
        ++dives;
        dives_ended += !_lies;
    }
    _dives = plays && body.is_diving();
    _lies = body.dive_busy();
}

void OwnBody::after_step() {
    _watch_arrival();
    _watch_kept();
    _watch_hit();
    _watch_hands();
    _watch_dive();
    const UserMode mode = _match.mode;
    const bool on_foot = mode == UserMode::fielding || mode == UserMode::pitching,
               catching = mode == UserMode::catching;
    // In other roles no joints are gathered. Without clearing, the first step back would be
    // compared with a place from long ago.
    if (!on_foot && !catching) return _last.clear();

    const Catching& rig = _match.stage.catching;
    // The possessed handler counts catches only while he is fielding, so a caught pitch is found
    // here by the rise of the rig's count.
    if (catching && rig.caught > _pitches_caught) {
        _caught(rig.body->pocket_world());
        _tell(&Arrival::unseen, lost, LAST_BLINK);
    }
    _pitches_caught = rig.caught;

    const Baseball& ball = *_match.active_ball;
    // A ball still on its way into the hand, capture_t below 1, is not held against the seat.
    if (_match.phase == MatchPhase::live && _match.field->holds(_match.user_position) && ball.capture_t >= 1) {
        const Vec3 seat = catching ? _match.catcher->ball_seat() : _match.fielder->ball_seat();
        const float off = glm::distance(ball.world_position(), seat);
        if (off > ball_off.size) ball_off = {off, _when()};
    }

    const Player& body = _match.stage.walker;
    const FpArms& arms = catching ? *rig.fp_arms : *body.fp_arms();
    const Skeleton& whole = catching ? *rig.body->skeleton : *body.avatar_skeleton();
    const PlayerBones& bones = catching ? rig.body->bones : body.bones();
    const auto limbs = [](const Limb& left, const Limb& right) {
        return std::array{left.end, left.lower, right.end, right.lower};
    };
    std::vector<Joint> now;
    const auto add = [&](const Skeleton& skeleton, const char* const (&names)[4], const std::array<int, 4>& of) {
        _add(now, skeleton, names, {of[0], of[1], of[2], of[3]});
    };
    // The order of these three calls is relied on below: places 0 to 3 are the arms as his eye
    // sees them, 4 to 7 those of the whole body, 8 to 11 the legs, so now[8] is the left foot.
    add(*arms.skeleton, {"eye: left hand", "eye: left elbow", "eye: right hand", "eye: right elbow"},
        limbs(arms.bones.arm.left, arms.bones.arm.right));
    add(whole, {"left hand", "left elbow", "right hand", "right elbow"}, limbs(bones.arm.left, bones.arm.right));
    add(whole, {"left foot", "left knee", "right foot", "right knee"}, limbs(bones.leg.left, bones.leg.right));

    // Put in his place for a new plate, he has not moved there.
    const bool put = !_last.empty() && glm::distance(now[8].world, _last[8].world) > 1;
    for (size_t i = 0; !put && i < _last.size(); ++i) {
        // From one role into the next the frame is another; the place in the park is not.
        const float moved =
            std::min(glm::distance(now[i].own, _last[i].own), glm::distance(now[i].world, _last[i].world));
        Leap& widest = leaps[now[i].name];
        if (moved > widest.size) widest = {moved, _when()};
        const bool throws = catching ? rig.throws() : bool(body.throwing());
        // Only the right hand seen from outside gets the wider limit while he throws; "eye: right
        // hand" does not match. In 1/60 s, 0.25 m is 15 m/s and 0.46 m about 28 m/s.
        const float most = throws && std::string_view(now[i].name) == "right hand" ? MOST_THROWN : MOST_MOVE;
        // Starting at -1 lets a leap at clock 0 be told, as -1 + 0.5 is already past. After that a
        // joint is silent for half a second, while leaps still takes its widest move.
        double& told = _told.try_emplace(now[i].name, -1.0).first->second;
        if (moved < most || _match.age < told + 0.5) continue;
        told = _match.age;
        all.push_back({moved, std::string(now[i].name) + ", " + _when()});
    }
    _last = std::move(now);
}
