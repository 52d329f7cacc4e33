/*
 * Hands the engine the title, the help text and the test for runs without a picture, then lets it
 * call back to place Boot in the view, from where the game goes on.
 */
#include "engine/app/application.h"
#include "engine/os/device.h"
#include "scripts/runtime/boot.h"

// Only the help text: a switch that is added or renamed needs its line here too.
static constexpr const char* SWITCHES = R"(
The game's own, behind "--":
  --stadium=NAME    classic, community, dome, urban_night
  --assist          the fielder runs to the ball by himself, also in unattended runs
  --skip-warmup     starts sooner; the first plays may stall
  --public-demo     the lobby opens before an unattended run, too
  --match=SS        a match at once, from that position
Unattended runs, which check and end:
  --smoke           counts and measures of the park
  --capture-dir=F   a picture of each place
  --fungo-test=N    the autopilot fields so many balls
  --catch-probe     the paths of bat and glove
  --demo-capture=F  pictures of whole plays
)";

int main(int count, char** texts) {
    engine::Application::Options options;
    options.title = "Dalvorin";
    options.help = SWITCHES;
    options.no_picture = Boot::no_picture;
    return engine::Application::run(count, texts, options, [](engine::Application& application) {
        // Set before Boot is made, so that Boot already finds it.
        engine::device().version = GAME_VERSION;
        application.view().make<Boot>("Boot");
    });
}
