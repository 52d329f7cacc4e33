/*
 * Puts the batting HUD over a bare batting rig, with no stadium around it, and takes it from ready
 * through a guess to a thrown pitch.
 */
#include "screens/screens.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/batting_hud.h"
#include "support/checkout.h"

SCREEN(batting_hud) {
    engine::files::set_resource_root(checkout::folder());
    Batting& rig = stage.view.make<Batting>("Batting");
    rig.start();
    rig.next_batter({.right = true});
    rig.ready();
    auto& layer = stage.view.make<engine::CanvasLayer>("Layer", 7);
    // The last argument is a condition that the match's scene ties to batting mode; here it holds
    // throughout.
    auto& hud = layer.add(std::make_unique<BattingHud>(rig, stage.preferences, [] { return true; }));
    stage.state("ready");
    stage.state("guesses", [&] { hud.guess->fire(); });
    stage.state("windup", [&] { rig.throw_pitch({}); });
}
