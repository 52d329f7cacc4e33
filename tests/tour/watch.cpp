// A match at its own pace, frame by frame, as its user sees it.
#include <cstdio>

#include "engine/core/text.h"
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pace.h"
#include "scripts/match/scripted_player.h"
#include "support/visitor.h"
#include "tour/tour.h"

using namespace engine;

// Plays one match with a scripted beginner and prints a line for each frame up to how.to seconds.
// From how.from on it also draws, and keeps every how.apart-th frame as a picture.
int watch(const Watch& how) {
    const auto context = OffscreenContext::create();
    const auto renderer = Renderer::create();
    Visitor visitor(how.large ? Vec2(1280, 720) : Vec2(480, 270), Device::Build::desktop, true);
    visitor.enter_lobby();
    visitor.skip_course();
    Stadium& stadium = *visitor.stadium;
    DemoMatch& match = *stadium.demo_match;
    // The seed, the difficulty and the drills marked as seen are settled before the route opens
    // the match.
    match.seed = how.seed;
    stadium.demo_profile->set_difficulty(0);
    stadium.routes.go(destination::Match{how.position});
    ScriptedPlayer player(match, how.seed, ScriptedPlayer::skill_at("beginner"));
    const auto folder = std::filesystem::path(SOURCE_DIR) / "tests/out/watch";
    std::filesystem::create_directories(folder);
    const auto draw = [&] {
        for (View* const inner : visitor.window->all<View>()) {
            if (inner->update != View::Update::never) renderer->draw(*inner);
        }
        renderer->draw(*visitor.window);
    };
    for (int frame = 0; frame < int(60 * how.to) && match.phase != MatchPhase::finished; ++frame) {
        // While the match presents something he does nothing, but the frames go on.
        if (!match.presenting()) player.step(Visitor::DT);
        const double before = match.age;
        visitor.step();
        const double felt = frame / 60.0;
        // The third number tells how many frames the match clock moved in this one, rounded: 1 at
        // normal pace, 0 where it stands, 2 at double pace.
        std::printf("%.3f %.3f %d mode %d phase %d %s\n", felt, match.age, int((match.age - before) * 60 + 0.5),
                    int(match.mode), int(match.phase), match.message_time > 0 ? match.message.c_str() : "");
        if (felt < how.from) continue;
        // Drawn even when not saved. The file's number is the frame, so 00090.png shows 1.5 s.
        draw();
        if (frame % how.apart == 0) renderer->read_back(*visitor.window).save_png(folder / format("%05d.png", frame));
    }
    return 0;
}
