// What the lobby shows in 3D, beside each other: players, their portraits, every item of the shop, the pitching form.
#include "gallery/strip.h"
#include "scripts/lobby/previews.h"
#include "scripts/profile/demo_profile.h"

using namespace gallery;

namespace {

// Draws the lobby's 3D studios one by one, lays each transparent picture over a plain ground
// colour and collects them in sheets. A studio is rendered, read back and copied before the next
// step, so the same one can be changed and drawn again.
struct Table : Sheet {
    void add_studio(Studio& studio) {
        studio.seen(0, size);
        stage.renderer.draw(studio);
        Image picture = stage.renderer.read_back(studio);
        over_ground(picture);
        add(std::move(picture));
    }
    static void over_ground(Image& picture) {  // as the page's
        constexpr int GROUND[] = {24, 33, 43};
        for (size_t at = 0; at < picture.pixels.size(); at += 4) {
            uint8_t* const pixel = picture.pixels.data() + at;
            // The colours count as already multiplied by alpha, so just the ground is weighted:
            // red 100 at alpha 128 becomes 100 + 24 * 127 / 255 = 111. The min keeps bright glows
            // from wrapping round in a byte.
            for (int i = 0; i < 3; ++i)
                pixel[i] = uint8_t(std::min(255, pixel[i] + GROUND[i] * (255 - pixel[3]) / 255));
            pixel[3] = 255;
        }
    }
};

}  // namespace

SCENE(previews) {
    DemoProfile profile;
    Previews& previews = stage.view.make<Previews>("Previews", profile);
    Table portraits{stage, {224, 224}, 6}, players{stage, {300, 420}, 6};
    for (const std::string_view id : DemoProfile::playable_character_ids()) {
        portraits.add_studio(previews.portrait(std::string(id)));
        players.add_studio(previews.player(std::string(id)));
    }
    portraits.save("portraits");
    players.save("players");
    Table items{stage, {260, 220}, 8};
    for (const ShopItem& item : shop_catalog::items()) {
        if (item.category != "pitch") items.add_studio(previews.item(item.id));
    }
    items.save("items");
    Table form{stage, {300, 300}, 6};
    PitchFormPreview& pitcher = previews.delivery("normal");
    for (int i = 0; i < 12; ++i) {
        // Drawn before it is advanced, so the twelve pictures run from 0 to 2.75 seconds.
        form.add_studio(pitcher);
        pitcher.advance(0.25);
    }
    form.save("form");
}
