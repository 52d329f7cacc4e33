/*
 * Sets up a DemoMatch with plain collision shapes for floor, mound and wall. Everything hangs
 * under one node, either in the caller's tree or in one of its own, and is freed through that
 * node. The match is made last, as its stage refers to all the others.
 */
#include "support/bare_match.h"

#include <cmath>

#include "scripts/ball/ball_physics.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/characters/player.h"
#include "scripts/match/play_replay.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "support/checkout.h"

namespace {

// Nobody leaves the field, but into a dugout.
void build_wall(Ballpark& park) {
    constexpr int CORNERS = 180;
    constexpr float HEIGHT = 2.5f, THICK = 0.28f;  // m
    constexpr double DUGOUT = 4;                   // degrees to either side, and m deep
    // Corners stand 2 degrees apart. Those less than 4 degrees from a dugout's middle are set 4 m
    // deep, so the wall runs around the dugout.
    const auto corner = [&](int i) {
        const double angle = 360.0 / CORNERS * i;
        const auto opens = [&](double middle) { return std::abs(angle - middle) < DUGOUT; };
        const bool dugout = opens(Ballpark::DUGOUT_AWAY_ANGLE) || opens(Ballpark::DUGOUT_HOME_ANGLE);
        return park.at_edge(angle, dugout ? DUGOUT : 0, HEIGHT / 2);
    };
    for (int i = 0; i < CORNERS; ++i) {
        const engine::Vec3 from = corner(i), along = corner(i + 1) - from;
        // Each box lies midway between two corners and is longer by its own thickness, so
        // neighbours overlap and leave no gap at the bends.
        park.add_box_collision(from + along * 0.5f, {glm::length(along) + THICK, HEIGHT, THICK},
                               std::atan2(-along.z, along.x));
    }
}

}  // namespace

BareMatch::BareMatch(engine::Node* shown_in)
    : _home((shown_in ? *shown_in : _tree.root()).make<engine::Node3D>("BareMatch")) {
    engine::files::set_resource_root(checkout::folder());
    _profile.games = DemoProfile::FIRST_MATCHES;
    ball_physics::configure_stadium("classic");
    // Two metres high and centred one below zero, which puts its top at height 0.
    _home.make<engine::BoxShape>("Floor", engine::Vec3(400, 2, 400)).set_position({0, -1, 0});
    auto& mound = _home.make<engine::MoundShape>("Mound");
    mound.set_position({float(ball_physics::MOUND.x), 0, float(ball_physics::MOUND.y)});
    mound.top_radius = 0.793f;
    mound.rim_radius = 2.743f;
    mound.top = 0.266f;
    mound.rim = -0.02f;
    Player& walker = _home.make<Player>("Walker");
    walker.finish_loading();
    Batting& batting = _home.make<Batting>("Batting");
    Pitching& pitching = _home.add(std::make_unique<Pitching>());
    pitching.setup(walker);
    Catching& catching = _home.add(std::make_unique<Catching>());
    PlayReplay& replay = _home.make<PlayReplay>("PlayReplay");
    Ballpark& park = _home.make<Ballpark>("Bounds");
    build_wall(park);
    const MatchStage stage{.park = park, .walker = walker, .batting = batting,
                           .pitching = pitching, .catching = catching, .profile = _profile,
                           .preferences = _preferences, .memory = _memory, .replay = replay};
    _match = &_home.add(std::make_unique<DemoMatch>(stage));
}

// The stage handed members of this object to the match, so its node must go before they do. In a
// caller's tree it would otherwise stay behind.
BareMatch::~BareMatch() { _home.free(); }
