#include "scripts/match/on_deck.h"

#include "scripts/ball/ball_physics.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"

using namespace engine;

constexpr double POSES = 30, PACE = 1.05, SWING_LENGTH = 2.5;  // a second at most; of the swing; s of it

OnDeck::OnDeck() : Node3D("OnDeck") {
    visible = false;
    set_frame_steps(true);
}

void OnDeck::setup(const Ballpark& park, std::function<Lineup()> read) {
    _park = park;
    _read = std::move(read);
}

bool OnDeck::Lineup::next_bats_right() const {
    const int next = next_slot();
    if (!top && next == 0 && !shared) return !bats_left;
    return next != 1 && next != 4 && next != 7;
}

Vec3 OnDeck::spot(bool top) const {
    const Vec3 dugout = _park->dugout_center(top);
    const Vec3 at = normalized_or({dugout.x, 0, dugout.z}, {1, 0, 0}) * float(RADIUS) + Vec3(0, 0, 1.2f);
    return {at.x, float(ball_physics::ground_height(at.x, at.z)), at.z};
}

void OnDeck::frame_step(double dt) {
    const Lineup now = _read ? _read() : Lineup{};
    visible = now.wanted() && _park;
    if (!visible) return;
    if (!_batter) {
        _batter = &add(std::make_unique<BatterActor>());
        _batter->set_first_person(false);
        _batter->set_batting_equipment({.bat_color = "Brown"});
    }
    const int shown = (now.top ? 0 : 16) + now.next_slot();
    if (std::exchange(_shown, shown) != shown) {
        clock = 0;
        _due = 1;
        team_appearance::apply(_batter, now.top);
        shirt_number::wear(_batter, shirt_number::of(now.top, now.next_slot()));
        _batter->stand(now.next_bats_right(), spot(now.top));
    }
    clock = positive_mod(clock + dt, CYCLE);
    _due += dt;
    if (_due < 1 / POSES - 1e-5) return;
    _due = 0;
    const double t = (clock - SWING_AT) * PACE;
    const bool swinging = t > 0 && t < SWING_LENGTH;
    _batter->pose(swinging ? t : 0, swinging, Vec3(0.0f), clock);
}
