#include "support/bare_match.h"

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/characters/player.h"
#include "scripts/match/play_replay.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"

BareMatch::BareMatch(engine::Node* shown_in)
    : _home((shown_in ? *shown_in : _tree.root()).make<engine::Node3D>("BareMatch")) {
    engine::files::set_resource_root(SOURCE_DIR);
    ball_physics::configure_stadium("classic");
    _home.make<engine::BoxShape>("Floor", engine::Vec3(400, 2, 400)).set_position({0, -1, 0});
    Player& walker = _home.make<Player>("Walker");
    walker.finish_loading();
    Batting& batting = _home.make<Batting>("Batting");
    Pitching& pitching = _home.add(std::make_unique<Pitching>());
    pitching.setup(walker);
    Catching& catching = _home.add(std::make_unique<Catching>());
    PlayReplay& replay = _home.make<PlayReplay>("PlayReplay");
    const MatchStage stage{.park = _home.make<Ballpark>("Bounds"), .walker = walker, .batting = batting,
                           .pitching = pitching, .catching = catching, .profile = _profile,
                           .preferences = _preferences, .replay = replay};
    _match = &_home.add(std::make_unique<DemoMatch>(stage));
}

BareMatch::~BareMatch() { _home.free(); }
