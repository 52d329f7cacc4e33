#include "scripts/match/play_replay.h"

#include <algorithm>
#include <cmath>

#include "engine/visual/view.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/baseball.h"
#include "scripts/match/replay_hud.h"

using namespace engine;

using Recording = PlayRecording;

namespace {

constexpr double STEP = 1.0 / 24;                             // s between two samples
constexpr double SLOW = 0.35, REAL = 1, SLOWEST = 0.15;       // of real time
constexpr double HIGHLIGHT_RATE = 0.42, HIGHLIGHT_LENGTH = 3.4, HIGHLIGHT_HOLD = 0.7;  // s of the play, s
constexpr float HIGHEST = 4;                                  // m, of what is framed
constexpr Vec3 PLATE_SEEN_FROM{1.3f, 1.6f, -1.7f}, PLATE{-0.25f, 0.15f, -0.3f};

Vec3 flat_or(const Vec3& direction, const Vec3& fallback) {
    const Vec3 flat(direction.x, 0, direction.z);
    return glm::length(flat) < 0.05f ? fallback : glm::normalize(flat);
}

}  // namespace

PlayReplay::PlayReplay() : Node3D("PlayReplay") {
    visible = false;
    set_frame_priority(95);
}

void PlayReplay::on_enter_tree() {
    if (camera) return;
    camera = &make<Camera>("ReplayCamera");
    camera->near_plane = 0.05f;
    camera->fov = 49;
    camera->sees = layers::world;
    Surface leather = shapes::sphere(float(Baseball::RADIUS));
    leather.material = std::make_shared<ShaderMaterial>("baseball");
    _ball = &make<MeshInstance>("ReplayBall", Mesh::of(std::move(leather)));

    _hud = &make<CanvasLayer>("ReplayScreen", 24).add(std::make_unique<ReplayHud>());
    _hud->next_camera.connect(*this, &PlayReplay::next_view);
    _hud->from_start.connect(*this, &PlayReplay::from_start);
    _hud->play_or_pause.connect(*this, &PlayReplay::play_or_pause);
    _hud->next_speed.connect(*this, &PlayReplay::next_speed);
    _hud->close.connect(*this, &PlayReplay::close);
    _hud->moved_to.connect(*this, &PlayReplay::move_to);
}

// --- recording

void PlayReplay::begin_play() {
    if (playing) return;
    _recording.clear();
    _records = true;
    _since = 0;  // the moment in which a ball is hit has enough to do
}

bool PlayReplay::due(double dt) {
    if (!_records || playing) return false;
    _since += dt;
    if (_since < STEP) return false;
    _since = std::fmod(_since, STEP);
    return true;
}

void PlayReplay::take(const Recording::Moment& moment) {
    if (_records && !playing) _recording.take(moment);
}

void PlayReplay::mark(Recording::Mark kind, int base, double time) {
    if (!_records || playing) return;
    _recording.mark({kind, base, time});
    _since = STEP;
}

void PlayReplay::finish(const std::string& label) {
    if (!std::exchange(_records, false) || _recording.size() < 2) return;
    _recording.label = label;
    std::swap(_recording, _last);
}

void PlayReplay::forget() {
    close();
    _records = false;
    _recording.clear();
    _last.clear();
}

// --- watching

bool PlayReplay::open() { return (!may_open || may_open()) && _open(); }

bool PlayReplay::open_highlight(const std::string& text) {
    if (!_open()) return false;
    _highlight = text;
    _held = 0;
    rate = HIGHLIGHT_RATE;
    cursor = std::max(_last.begin(), _last.end() - HIGHLIGHT_LENGTH);
    _show();
    return true;
}

bool PlayReplay::_open() {
    if (playing || !available() || !camera) return false;
    const engine::View* shown_in = engine::View::of(*this);
    _eye = shown_in ? shown_in->camera() : nullptr;
    playing = visible = true;
    watching.emit(true);
    for (const Recording::Man& man : _last.men()) _ghosts.push_back(_make_ghost(man));
    _highlight.clear();
    paused = false;
    rate = SLOW;
    cursor = _last.begin();
    view = View::judgement;
    _frame_decision();
    camera->make_current();
    set_frame_steps(true);
    _show();
    return true;
}

void PlayReplay::close() {
    if (!std::exchange(playing, false)) return;
    set_frame_steps(false);
    visible = false;
    _hud->set_visible(false);
    for (const Ghost& ghost : _ghosts) ghost.root->free();
    _ghosts.clear();
    if (_eye) _eye->make_current();
    watching.emit(false);
}

PlayReplay::Ghost PlayReplay::_make_ghost(const Recording::Man& man) {
    Ghost ghost;
    ghost.root = &make<Node3D>("Ghost");
    Skeleton& skeleton = ghost.root->make<Skeleton>("Armature");
    for (const Recording::Bone& bone : man.bones) skeleton.add_bone(bone.name, bone.parent, bone.rest);
    ghost.skeleton = &skeleton;
    ghost.pose = skeleton.poses();

    for (const Recording::Garment& garment : man.garments) {
        Node* holder = &skeleton;
        if (garment.bone >= 0) holder = &skeleton.make<BoneAttachment>("Holder", man.bones[size_t(garment.bone)].name);
        MeshInstance& mesh = holder->make<MeshInstance>("Garment", garment.mesh);
        mesh.skin = garment.skin;
        if (garment.skin) mesh.set_skeleton(&skeleton);
        else if (garment.bone < 0) mesh.set_top_level(true);
        for (size_t surface = 0; surface < garment.mesh->surfaces.size(); ++surface) {
            mesh.set_surface_override(int(surface), man.materials[garment.material + surface]);
        }
        ghost.meshes.push_back(&mesh);
    }
    return ghost;
}

void PlayReplay::frame_step(double dt) {
    if (!_highlight.empty() && cursor >= _last.end() && (_held += dt) > HIGHLIGHT_HOLD) return close();
    if (!paused) cursor = std::min(_last.end(), cursor + dt * rate);
    if (cursor >= _last.end()) paused = true;
    _show();
}

// --- its screen

void PlayReplay::next_view() {
    view = view == View::judgement ? View::overview : view == View::overview ? View::player : View::judgement;
    if (view == View::judgement) _frame_decision();
    if (playing) _show();
}

void PlayReplay::from_start() {
    cursor = _last.begin();
    paused = false;
    if (playing) _show();
}

void PlayReplay::play_or_pause() {
    if (cursor >= _last.end()) return from_start();
    paused = !paused;
    if (playing) _show();
}

void PlayReplay::next_speed() {
    rate = rate == SLOW ? REAL : rate == REAL ? SLOWEST : SLOW;
    if (playing) _show();
}

void PlayReplay::move_to(double share) {
    cursor = lerp(_last.begin(), _last.end(), clamp(share, 0.0, 1.0));
    paused = true;
    if (playing) _show();
}

const Recording::Event* PlayReplay::_decision() const {
    const auto called = [](const Recording::Event& event) { return event.kind != Recording::Mark::caught; };
    const auto found = std::find_if(_last.events().rbegin(), _last.events().rend(), called);
    return found == _last.events().rend() ? nullptr : &*found;
}

ReplayFace PlayReplay::_face() const {
    static constexpr std::array VIEWS = {"시점 판정", "시점 전체", "시점 선수"};
    static constexpr std::array BASES = {"", "1루", "2루", "3루", "홈"};
    ReplayFace face{.caption = "리플레이", .hint = "", .view = VIEWS[size_t(view)], .rate = rate, .running = !paused};
    face.progress = (cursor - _last.begin()) / std::max(0.001, _last.end() - _last.begin());
    if (!_highlight.empty()) {
        face.caption = "명장면";
        face.hint = _highlight;
        face.highlight = true;
    } else if (const Recording::Event* call = _decision()) {
        face.hint = BASES[size_t(call->base)];
        if (cursor >= call->time) face.caption = call->kind == Recording::Mark::out ? "아웃" : "세이프";
        else if (call->base > 0) face.caption = "아웃? 세이프?";
    } else if (cursor >= _last.end()) {
        face.caption = _last.label;
    }
    return face;
}

// --- the picture

// A ball that is hit away leaves nothing to look at where it lands.
Vec3 PlayReplay::_last_in_park() const {
    size_t frame = _last.size() - 1;
    const auto gone = [](const Vec3& ball) {
        return std::hypot(ball.x, ball.z) > ball_physics::wall_radius(ball.x, ball.z);
    };
    while (frame > 0 && gone(_last[frame].ball)) --frame;
    const Vec3 ball = _last[frame].ball;
    return {ball.x, std::min(ball.y, HIGHEST), ball.z};
}

// Where the play was decided, from the side of home.
void PlayReplay::_frame_decision() {
    _focus = _last_in_park();
    const Recording::Event* const called = _decision();
    if (called || !_last.events().empty()) {
        const Recording::Event& last = called ? *called : _last.events().back();
        if (last.base == HOME) {
            _focus = PLATE;
            camera->set_world_transform(Transform::looking_at(PLATE_SEEN_FROM, PLATE));
            return;
        }
        const size_t before = _last.at(last.time);
        const bool later = _last[before].time < last.time && before + 1 < _last.size();
        _focus = last.base > 0 ? Vec3(BAGS[size_t(last.base)]) + Vec3(0, 0.7f, 0) : _last[before + later].ball;
    }
    const Vec3 inward = flat_or(-_focus, {0, 0, -1}), aside(-inward.z, 0, inward.x);
    const Vec3 eye = _focus + inward * 7.0f + aside * 4.5f + Vec3(0, 3, 0);
    camera->set_world_transform(Transform::looking_at(eye, _focus + Vec3(0, 0.25f, 0)));
}

void PlayReplay::_show() {
    const size_t lower = _last.at(cursor);
    const Recording::Frame& before = _last[lower];
    const Recording::Frame& after = _last[std::min(lower + 1, _last.size() - 1)];
    const double share = clamp((cursor - before.time) / std::max(0.00001, after.time - before.time), 0.0, 1.0);
    _ball->visible = before.ball_visible;
    _ball->set_world_position(lerp(before.ball, after.ball, share));
    for (size_t man = 0; man < _ghosts.size(); ++man) {
        const Recording::Body *from = before.of(man), *to = after.of(man);
        Ghost& ghost = _ghosts[man];
        ghost.root->visible = from;
        if (ghost.root->visible) _pose(ghost, {before, *from}, to ? Seen{after, *to} : Seen{before, *from}, share);
    }
    _look(before, after, share);
    _hud->show(_face());
}

void PlayReplay::_pose(Ghost& ghost, const Seen& from, const Seen& to, double share) {
    for (size_t bone = 0; bone < ghost.pose.size(); ++bone) {
        const BonePose a = from.frame.poses[from.body.pose + bone].whole(),
                       b = to.frame.poses[to.body.pose + bone].whole();
        ghost.pose[bone] = {lerp(a.position, b.position, share), slerp(a.rotation, b.rotation, share), a.scale};
    }
    ghost.skeleton->set_world_transform(interpolate(from.body.place, to.body.place, share));
    ghost.skeleton->set_poses(ghost.pose);
    size_t rigid = 0;
    for (size_t i = 0; i < ghost.meshes.size(); ++i) {
        MeshInstance& mesh = *ghost.meshes[i];
        mesh.visible = from.body.seen >> i & 1;
        if (mesh.skin) continue;
        const Recording::Rigid &a = from.frame.rigids[from.body.rigid + rigid],
                               &b = to.frame.rigids[to.body.rigid + rigid];
        ++rigid;
        mesh.set_transform(interpolate(a.place, b.place, share));
        mesh.set_shape_weight(0, a.shape);
    }
}

void PlayReplay::_look(const Recording::Frame& before, const Recording::Frame& after, double share) {
    if (view == View::overview) {
        camera->set_world_transform(Transform::looking_at(_focus + Vec3(0, 19, 9), _focus));
    } else if (view == View::player && !before.bodies.empty()) {
        const Recording::Body& star = before.bodies.front();
        const Recording::Body* next = after.of(star.man);
        const Transform place = interpolate(star.place, next ? next->place : star.place, share);
        const Vec3 ahead = flat_or(place.basis[2], {0, 0, -1});  // the models look along +z
        camera->set_world_transform(Transform::looking_at(place.origin - ahead * 4.5f + Vec3(0, 2.5f, 0),
                                                          place.origin + ahead * 2.0f + Vec3(0, 1, 0)));
    }
}
