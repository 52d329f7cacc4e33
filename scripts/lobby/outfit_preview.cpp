/*
 * Dresses one mannequin on a small stage, one look at a time. wear() leaves the newest look in
 * _next, and frame_step() hands it to _begin() when its wait is over and no jobs are left. The
 * result comes back from the worker or from the slices, and _put_on() shows it. Jobs in _jobs mean
 * that a build is under way; the worker reads them in place, so they must not change until its
 * result is in.
 */
#include "scripts/lobby/outfit_preview.h"

#include <system_error>

#include "engine/os/device.h"
#include "scripts/lobby/mannequin.h"
#include "scripts/players/character_shape.h"

using namespace engine;

static constexpr double FOR_THE_NEXT = 0.12;   // s that an edit waits for another one

OutfitPreview::OutfitPreview() : Studio(StudioLook::OUTFIT) {
    Surface disc = shapes::cylinder(0.6f, 0.62f, 0.025f, 64);
    const auto matt = std::make_shared<StandardMaterial>();
    matt->albedo = Color::hex("#29343d");
    matt->roughness = 0.85f;
    disc.material = matt;
    make<MeshInstance>("Floor", Mesh::of(std::move(disc))).set_position({0, -0.0125f, 0});
    zooms = true;
    look_at(false);

    const std::optional<Mannequin> man = Mannequin::standing(*this);
    if (!man) return;
    _body = &man->model;
    _body->visible = false;                    // until he is dressed
}

void OutfitPreview::look_at(bool face) {
    if (face) frame({0, 1.65f, 0.03f}, {0, 1.685f, 3.03f}, 0.52f);
    else frame({0, 0.96f, 0}, {0, 0.99f, 3}, 2.1f, 1.1f);
}

void OutfitPreview::wear(const Appearance& look) {
    // Replaces a look that is still waiting, so quick edits cost one build. The first look does
    // not wait, as nobody is to be seen yet.
    _next = look;
    _wait = _body && _body->visible ? FOR_THE_NEXT : 0;
    changed.emit();
}

void OutfitPreview::on_enter_tree() {
    Studio::on_enter_tree();
    set_frame_steps(true);
}

void OutfitPreview::frame_step(double dt) {
    Studio::frame_step(dt);
    _wait -= dt;
    std::optional<std::vector<body_sculpt::Surfaces>> done;
    // Waiting for no time only asks whether the worker is done; get() alone would hold up the
    // frame. It also leaves the future invalid, so a result is taken once.
    if (_worker.valid() && _worker.wait_for(std::chrono::seconds(0)) == std::future_status::ready) done = _worker.get();
    if (_slices && _slices->step()) done = std::move(_slices->done);
    if (done) {
        body_sculpt::keep(_jobs, std::move(*done));
        _put_on();
    }
    if (_next && _wait <= 0 && _jobs.empty()) _begin();
}

void OutfitPreview::_begin() {
    _look = *std::exchange(_next, {});
    if (_body) _jobs = character_shape::to_sculpt(*_body, _look.base);
    // With nothing to sculpt, or no body, the look is finished within this frame.
    if (_jobs.empty()) return _put_on();
    if (!device().is_web() && !command_line().has("--creator-single-thread")) {
        try {
            _worker = std::async(std::launch::async, body_sculpt::build, std::span<const body_sculpt::Job>(_jobs));
            return;
        } catch (const std::system_error&) {}  // no thread to be had
    }
    _slices.emplace(_jobs);
}

void OutfitPreview::_put_on() {
    _slices.reset();
    _jobs.clear();
    if (_body) {
        _body->visible = true;
        _body->marks.set("equipment_hide_cleats", !_look.equipment.shoes);
        character_shape::apply(_body, "custom:" + _look.base, _look);
    }
    redraw();
    changed.emit();
}
