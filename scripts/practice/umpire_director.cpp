#include "scripts/practice/umpire_director.h"

#include <algorithm>

#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/fielding/fungo.h"

using namespace engine;

namespace {

constexpr double DELAY = 0.18;                            // s from what he sees to his call
constexpr double NEXT_CALL = 0.65;                        // s of a call in which no other starts
constexpr double LOOK_AGAIN = 2.3, PLAY_CALLED = 1;       // s after a call, and after "play ball"
constexpr float CLOSE = 10;                               // m from the camera: smooth, with real shadows

constexpr Vec3 MOUND(RUBBER);

}  // namespace

UmpireDirector::UmpireDirector() : Node3D("UmpireDirector") { set_frame_priority(90); }

void UmpireDirector::setup(Player& fielder, Fungo& fungo, std::function<Game()> read) {
    _fielder = fielder;
    _fungo = fungo;
    _read = std::move(read);
    const auto hire = [&](const char* official, bool behind_plate) {
        auto& umpire = make<Umpire>(official);
        umpire.setup(fielder.fp_arms()->hand_frames, behind_plate);
        return &umpire;
    };
    plate = hire("PlateUmpire", true);
    base = hire("BaseUmpire", false);
    third = hire("ThirdBaseUmpire", false);
    second = hire("SecondBaseUmpire", false);
    _place({});
    set_frame_steps(true);
    fungo.relayed.connect(*this, [this](const std::string& result, const std::string&) { _on_relayed(result); });
}

void UmpireDirector::frame_step(double dt) {
    const Game game = _read();
    if (!game.ready) return;
    if (game.match) _match(game, dt);
    else _practice(game, dt);
}

void UmpireDirector::_new_play() {
    ++_play_id;
    _plate_called = _base_called = false;
    _pending_plate = Verdict::none;
    _pending_calls.clear();
    for (Umpire* official : _officials()) official->reset_call();
}

void UmpireDirector::rest() {
    for (Umpire* official : _officials()) official->set_active(false);
    set_frame_steps(false);
    mode = Mode::none;
}

void UmpireDirector::_show(Umpire& official, bool on) {
    if (official.visible != on) official.set_active(on);
    official.set_frame_steps(false);  // _animate steps him
}

void UmpireDirector::_place(const Game& game) {
    const auto stand = [](Umpire& umpire, const Vec3& at, const Vec3& watched) {
        if (umpire.position() == at) return;
        umpire.set_position(at);
        umpire.face(watched);
    };
    const bool deep = mode == Mode::match || mode == Mode::batting;
    stand(*plate, {0, 0, deep ? 2.55f : 2.4f}, MOUND);
    const bool drill = game.field_drill && _fungo && _fungo->first_baseman;
    const Vec3 first = drill ? _fungo->first_baseman->world_position() : Vec3(BAGS[1]);
    stand(*base, first + Vec3(UMPIRE_STANDS[1]), first);
    stand(*second, Vec3(BAGS[2] + UMPIRE_STANDS[2]), Vec3(BAGS[2]));
    stand(*third, Vec3(BAGS[3] + UMPIRE_STANDS[3]), Vec3(BAGS[3]));
}

// --- practice

void UmpireDirector::_practice(const Game& game, double dt) {
    Mode now = Mode::fielding;
    Stage stage = Stage::rest;
    double clock = 0;
    bool frozen = false, at_bases = true;
    if (const auto& practice = game.practice) {
        using Kind = Practice::Kind;
        now = practice->kind == Kind::batting    ? Mode::batting
              : practice->kind == Kind::catching ? Mode::catching
                                                 : Mode::pitching;
        stage = practice->stage;
        clock = practice->clock;
        frozen = practice->frozen;
        at_bases = now == Mode::batting || (now == Mode::catching && practice->steal_throw);
    } else if (_fungo && _fielder) {
        stage = _fungo->ball_live() || _fungo->throw_goes_on() ? Stage::play : Stage::rest;
        clock = _fungo->play_clock;
        frozen = _fielder->paused();
    }

    const bool changed = std::exchange(mode, now) != now;
    const bool wound_up = stage == Stage::windup && (changed || _last_stage != Stage::windup);
    if (changed || wound_up || clock < _last_clock - 0.1) _new_play();
    _last_stage = stage;
    _last_clock = clock;
    if (frozen) return;

    _show(*plate, now != Mode::fielding);
    for (Umpire* official : {base, second, third}) {
        _show(*official, at_bases);
        official->set_observing(stage == Stage::play);
    }
    _place(game);
    plate->set_observing((stage == Stage::windup || stage == Stage::pitch) && !_plate_called);

    if (game.practice) {
        _call_plate(game.practice->at_plate);
        _call_base(game.practice->at_bases);
    }
    if (_pending_plate != Verdict::none && (_pending_age += dt) >= DELAY) {
        plate->judge(std::exchange(_pending_plate, Verdict::none), _play_id);
    }
    _animate(dt);
}

void UmpireDirector::_call_plate(Verdict verdict) {
    if (verdict == Verdict::none || std::exchange(_plate_called, true)) return;
    _pending_plate = verdict;
    _pending_age = 0;
}

void UmpireDirector::_call_base(Verdict verdict) {
    if (verdict != Verdict::none && !std::exchange(_base_called, true)) base->judge(verdict, _play_id);
}

void UmpireDirector::_on_relayed(const std::string& result) {
    if (mode != Mode::fielding) return;
    if (result == "out" || result == "back") _call_base(Verdict::out);
    if (result == "safe" || result == "wild") _call_base(Verdict::safe);
}

// --- match

void UmpireDirector::_match(const Game& game, double dt) {
    const Match& match = *game.match;
    if (match.frozen) return;
    if (mode != Mode::match) {
        mode = Mode::match;
        _new_play();
        _match_call_serial = match.last_call.serial;  // of the match before this one
    }
    for (Umpire* official : _officials()) _show(*official, official != plate || !match.duel);
    _place(game);
    // The match sends each verdict; what did not get here is made up for.
    if (match.last_call.serial != _match_call_serial) match_verdict(match.last_call);

    for (Waiting& next : _pending_calls) next.age += dt;
    std::erase_if(_pending_calls, [&](const Waiting& next) {
        if (next.skipped && !match.skipping) return true;  // long past
        if ((!next.skipped && next.age < DELAY) || next.official->call_age < NEXT_CALL) return false;
        next.official->judge(next.call.verdict, next.call.serial, !next.skipped);
        return true;
    });

    const bool play_called = plate->call_kind == Verdict::play_ball;
    plate->set_observing((match.stage == Stage::windup || match.stage == Stage::pitch) &&
                         plate->call_age > (play_called ? PLAY_CALLED : LOOK_AGAIN));
    for (Umpire* official : {base, second, third}) {
        official->set_observing(match.stage == Stage::play && official->call_age > LOOK_AGAIN);
    }
    _animate(dt);
}

void UmpireDirector::match_verdict(const Call& call) {
    if (mode != Mode::match) {
        _new_play();
        mode = Mode::match;
    }
    _match_call_serial = call.serial;
    if (call.verdict == Verdict::none) return;
    const Game game = _read();
    Waiting next{plate, call, game.match && game.match->skipping};
    if (call.verdict == Verdict::out || call.verdict == Verdict::safe) {
        next.official = call.base == 1 ? base : call.base == 2 ? second : call.base == 3 ? third : plate;
    }

    const auto same_official = [&](const Waiting& other) { return other.official == next.official; };
    if (next.skipped) std::erase_if(_pending_calls, same_official);  // nobody hears them all
    _pending_calls.push_back(next);
}

void UmpireDirector::_animate(double dt) {
    const View* view = View::of(*this);
    const Camera* camera = view ? view->camera() : nullptr;
    const auto officials = _officials();
    for (size_t i = 0; i < officials.size(); ++i) {
        Umpire& official = *officials[i];
        if (!official.visible) continue;
        const bool near = camera && glm::distance(camera->world_position(), official.world_position()) < CLOSE;
        official.set_close_shadows(near);
        const double interval = near ? 1 / 60.0 : official.call_age < 2.5 ? 1 / 30.0 : 1 / 15.0;
        _due[i] += dt;
        if (_due[i] < interval - 0.00001) continue;
        official.advance(std::exchange(_due[i], 0));
    }
}

Task<void> UmpireDirector::warmup() {
    for (Umpire* official : _officials()) {
        const Transform eye = _fielder->camera()->world_transform();
        _show(*official, true);
        official->set_position(eye.origin - eye.basis[2] * 2.5f - Vec3(0, 0.7f, 0));
        official->face(eye.origin);
        for (const Verdict verdict : {Verdict::strike, Verdict::out, Verdict::safe}) {
            official->reset_call();
            official->judge(verdict, -1, false);
            official->advance(0.1);
            co_await tree()->next_frame();
        }
        official->set_active(false);
        official->reset_call();
    }
    mode = Mode::none;
}
