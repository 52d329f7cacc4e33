// Every character as the lobby shows him, and on the page where he is dressed.
#include "gallery/gallery.h"
#include "scripts/lobby/previews.h"
#include "scripts/profile/demo_profile.h"
#include "support/temporary_folder.h"

using namespace gallery;

// Each character is saved at full size and as a portrait, then three of them are dressed in three
// ways on one shared page.
SCENE(outfits) {
    // Declared before the profile, so it is still there when the profile goes.
    const TemporaryFolder folder;
    DemoProfile profile;
    profile.load_profile();
    auto& previews = stage.view.add(std::make_unique<Previews>(profile));
    for (const std::string_view id : DemoProfile::playable_character_ids()) {
        const std::string name(id);
        Studio& player = previews.player(name);
        // The size is given before the picture is saved.
        player.seen(0, {500, 800});
        stage.save(name, &player);
        stage.save(name + "_portrait", &previews.portrait(name));
    }
    OutfitPreview& outfit = previews.outfit();
    outfit.seen(0, {600, 800});
    // Fields that are not named keep their defaults: the first is the plain outfit, the last takes
    // four pieces away.
    const WardrobeOptions options[] = {{},
                                       {.cap = true, .jersey_color = 1},
                                       {.jersey = false, .trousers = false, .glove = false, .shoes = false}};
    for (const std::string base : {"five_tool", "power_slugger", "veteran_catcher"}) {
        for (int i = 0; i < 3; ++i) {
            // Dressing can take several frames; the loop that follows steps the tree until the
            // page is no longer busy, so the picture shows the new clothes.
            outfit.wear({.enabled = true, .base = base, .equipment = options[i]});
            while (outfit.busy()) stage.tree.frame(1 / 60.0);
            outfit.look_at(i == 1);
            stage.save("page_" + base + std::to_string(i), &outfit);
        }
    }
}
