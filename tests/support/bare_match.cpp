#include "support/bare_match.h"

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/practice/batting.h"

BareMatch::BareMatch() {
    engine::files::set_resource_root(SOURCE_DIR);
    ball_physics::configure_stadium("classic");
    Batting& batting = _tree.root().make<Batting>("Batting");
    const MatchStage stage{.batting = batting, .profile = _profile, .preferences = _preferences};
    _match = &_tree.root().add(std::make_unique<DemoMatch>(stage));
}
