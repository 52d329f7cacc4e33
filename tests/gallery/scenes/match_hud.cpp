// The screen of a match over a match that is played: the first moment of each kind that the player comes to.
#include <set>

#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/hud/match_hud.h"
#include "scripts/match/caster.h"
#include "scripts/match/scripted_player.h"
#include "scripts/platform/i18n.h"
#include "support/bare_match.h"
#include "support/match_moment.h"

using namespace gallery;

namespace {

// One step of the match clock, in seconds. The player and the match take one on each turn of the
// loop, the caster and the screen one of 4 * DT on every fourth turn.
constexpr double DT = 1.0 / 60;

struct Shape {
    const char* name;
    IVec2 pixels;
    Rect safe;  // none: all of it
};
constexpr std::array<IVec2, 4> SIZES{{{1600, 900}, {2400, 1080}, {1600, 1200}, {960, 540}}};

// The notch keeps 132 pixels clear on the left only: 132 + 2268 is the full width of 2400.
const std::array<Shape, 4> SHAPES{{{"16x9", SIZES[0], {}},
                                   {"notch", SIZES[1], {132, 0, 2268, 1080}},
                                   {"4x3", SIZES[2], {}},
                                   {"small", SIZES[3], {}}}};

void take_shape(Stage& stage, const Shape& shape) {
    // This also picks the build: a shape with a safe area is drawn as android, the others as
    // desktop.
    device().build = shape.safe.has_area() ? Device::Build::android : Device::Build::desktop;
    device().safe_area = shape.safe;
    stage.view.size = shape.pixels;
    const Vec2 shares = Vec2(shape.pixels) / Vec2(1600, 900);
    // The smaller share decides, so at least 1600 x 900 units fit into each shape. For 2400 x 1080
    // the shares are 1.5 and 1.2, which gives 2000 x 900 units; for 1600 x 1200 it gives 1600 x
    // 1200.
    stage.view.units = stage.tree.view_size = Vec2(shape.pixels) / std::min(shares.x, shares.y);
    stage.tree.window_size = Vec2(shape.pixels);
    // Sent last, so that whoever listens finds all the new sizes in place.
    stage.tree.view_resized.emit();
}

}  // namespace

// PLAY: POSITION SEED SECONDS SHAPE LANGUAGE MOST, where SHAPE counts into SHAPES.
SCENE(match_hud) {
    char position[4] = "SS";
    int seed = 1, shape = 0, language = 0, most = 12;
    double seconds = 60;
    // Values that PLAY leaves out at its end keep the defaults above; three characters and the
    // closing zero fill the position.
    if (const char* wanted = std::getenv("PLAY"))
        std::sscanf(wanted, "%3s %d %lf %d %d %d", position, &seed, &seconds, &shape, &language, &most);
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park.build_field("classic");
    park.build_venue();
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    i18n::setup();
    i18n::set_language(language);
    const ControlPreferences preferences;
    auto& hud = stage.view.make<CanvasLayer>("Layer", 7).add(std::make_unique<MatchHud>(&match, preferences));
    take_shape(stage, SHAPES[size_t(shape)]);
    match.seed = seed;
    match.start_match(position);
    match.set_physics_steps(false);
    ScriptedPlayer player(match, seed, {});
    const std::string shown = std::string(SHAPES[size_t(shape)].name) + "_" + position + "_";
    std::set<std::string> seen;
    int age = 0;  // frames since the moment began
    std::string last;
    for (int step = 0; match.age < seconds && int(seen.size()) < most; ++step) {
        player.step(DT);
        match.advance(DT);
        if (step % 4 != 0) continue;
        match.caster->frame_step(4 * DT);
        hud.frame_step(4 * DT);
        const std::string now = match_moment(match_view(match));
        // The looks are four steps apart, so age 2 means that the moment has lasted for eight
        // steps. A shorter one is not put into seen either and can still be taken when it comes
        // again.
        age = now == last ? age + 1 : 0;
        last = now;
        if (age != 2 || !seen.insert(now).second) continue;
        stage.tree.frame(DT);
        stage.save(shown + std::to_string(seen.size()) + "_" + now);
    }
    match.frozen = true;
    hud.frame_step(DT);
    stage.tree.frame(DT);
    stage.save(shown + "paused");
    // The device is shared by the whole program, and take_shape has changed it.
    device() = {};
    i18n::shutdown();
}
