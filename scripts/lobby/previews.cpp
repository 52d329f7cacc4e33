/*
 * Builds small 3D scenes for the lobby and keeps each under a key made of its kind and its
 * subject. The free functions fill a Studio's table with a player, a catcher's set, a bat, a glove
 * or other gear. The methods of Previews wrap that work in a factory and pass it to _kept_or,
 * which hands back the kept scene or makes a new one and adds it as a child node. Scenes that
 * follow the player's look are made anew once the appearance revision has moved. A page asks for
 * its scenes first and page_written comes after, since it frees those not asked for since its last
 * call.
 */
#include "scripts/lobby/previews.h"

#include "engine/visual/model.h"
#include "scripts/lobby/mannequin.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/catcher_mitt.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/players/gear_meshes.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/glove_swap.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;

namespace {

// About 12.6 degrees about the vertical axis, shared by whole players and the catcher's set so
// that both stand at the same angle.
constexpr float HALF_TURNED = -0.22f;          // rad

// A round of lit lawn, clear towards its rim, for who stands on it to be seen from a little above.
void lay_grass(Studio& studio) {
    constexpr int SIDES = 40;
    constexpr float RADIUS = 0.56f, TILE = 0.9f;   // m
    // Each pair is a share of the radius and the opacity there: full out to 0.308 m, 0.55 at 0.448
    // m, nothing at 0.56 m. The first ring has no radius, so its vertices all lie in the centre.
    constexpr std::array<std::pair<float, float>, 4> RINGS{{{0, 1}, {0.55f, 1}, {0.8f, 0.55f}, {1, 0}}};  // opacity
    Surface lawn;
    for (const auto& [share, opacity] : RINGS) {
        // One vertex more than there are sides: the last lies where the first does, so the index
        // loop below can take i + 1 without wrapping round.
        for (int i = 0; i <= SIDES; ++i) {
            const Vec3 at = turn_y(TAU * i / SIDES) * Vec3(0, 0, RADIUS * share);
            lawn.positions.push_back(at);
            lawn.normals.emplace_back(0, 1, 0);
            // Laid on from above by position, so the texture keeps its scale across the rings; the
            // round is 1.12 m wide and takes about one and a quarter tiles.
            lawn.uvs.emplace_back(Vec2(at.x, at.z) / TILE);
            lawn.colors.emplace_back(1, 1, 1, opacity);
        }
    }
    for (uint32_t ring = 0; ring + 1 < RINGS.size(); ++ring) {
        for (uint32_t i = 0; i < SIDES; ++i) {
            // a lies on the inner ring and b straight outwards from it, 41 vertices later. For
            // ring 1 and i 0 that is 41 and 82, giving the triangles 41, 82, 83 and 41, 83, 42.
            const uint32_t a = ring * (SIDES + 1) + i, b = a + SIDES + 1;
            lawn.indices.insert(lawn.indices.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    }
    const auto grass = std::make_shared<StandardMaterial>();
    grass->albedo_texture = Texture::load("assets/surfaces/turf_detail.jpg");
    grass->albedo = Color::of_linear({0.1f, 0.095f, 0.28f});  // as dark as the lawn behind him, at dusk
    grass->specular = 0;
    // The fade needs this and the blend below together: the opacity is held in the vertex colours,
    // and blending lets it show.
    grass->vertex_color = true;
    grass->blend = Blend::alpha;
    lawn.material = grass;
    studio.table->make<MeshInstance>("Lawn", Mesh::of(std::move(lawn)));
}

// A whole player who stands there and breathes. Personal: in what the user wears.
void show_player(Studio& studio, const std::string& character, bool personal) {
    studio.frame({0, 1, 0}, {0, 1, 4}, 2.24f, 1.1f);
    const std::optional<Mannequin> player = Mannequin::standing(studio);
    if (!player) return;
    // Catchers get their gear and mitt built onto the skeleton, and the fielder's glove and the
    // parts of the cap are hidden so that they do not show along with it.
    if (character == "catcher" || character == "veteran_catcher") {
        catcher_equipment::build(player->skeleton);
        catcher_mitt::build(player->skeleton, hand_frames(player->skeleton).left);
        player->hide({"Glove_Left", "Head_Cap", "Cap_Brim", "Head_Visor", "Head_CapButton"});
    }
    character_shape::apply(&player->model, personal ? character_shape::own(character) : character);
    studio.table->set_rotation({0, HALF_TURNED, 0});
    // Captured by value, because the studio calls this long after the local player is gone. The
    // clips advance before relax, which thus works on the pose of this step.
    studio.moves = [player](double dt) {
        player->clips.advance(dt);
        player->relax();
    };
}

// Builds the catcher's gear on a standing mannequin and then hides the body, so that the pieces
// hang where they would be worn. Without a mannequin the table stays empty.
void show_catcher_set(Studio& studio, const std::string& variant) {
    studio.frame({0, 1, 0}, {0, 1, 4}, 2.24f, 1.1f);
    const std::optional<Mannequin> nobody = Mannequin::standing(studio);
    if (!nobody) return;
    catcher_equipment::build(nobody->skeleton);
    for (MeshInstance* mesh : nobody->model.all<MeshInstance>()) {
        // The marks tell gear from body: an empty stem is a part of the mannequin and is hidden. A
        // piece with a side is fitted to this skeleton, one without takes the plain mesh of the
        // variant.
        const auto stem = mesh->marks.get<std::string>("catcher_asset"),
                   side = mesh->marks.get<std::string>("catcher_guard_side");
        mesh->visible = !stem.empty();
        if (stem.empty()) continue;
        mesh->mesh = side.empty() ? catcher_equipment::asset_mesh(stem, variant)
                                  : catcher_equipment::fitted_mesh(nobody->skeleton, stem, side, variant);
    }
    studio.table->set_rotation({0, HALF_TURNED, 0});
}

// Lays props of the wanted colour on the table. The caller frames the studio afterwards, so pieces
// may be placed here without regard to the camera.
void show_gear(Studio& studio, const ShopItem& item) {
    const std::string colour(item.color);
    const auto put = [&](const std::string& asset) -> MeshInstance& {
        return studio.table->make<MeshInstance>("Gear", gear_meshes::prop(asset, colour));
    };
    studio.table->set_rotation({0.1f, item.slot == "elbow_guard" ? float(PI) - 0.28f : -0.28f, 0});  // its pad in front
    // Gloves come as a finished node and not as a single prop, so they leave before a piece is
    // made from the item's value.
    if (item.slot == "batting_gloves") {
        studio.table->add(gear_meshes::preview_gloves(colour));
        return;
    }
    MeshInstance& piece = put(std::string(item.value));
    // A leg guard is shown with its foot guard, which is given a quarter turn about the x axis and
    // set 0.19 m lower.
    if (item.slot == "leg_guard")
        put("foot_guard").set_transform({Basis(Vec3(1, 0, 0), Vec3(0, 0, -1), Vec3(0, 1, 0)), {0, -0.19f, 0.055f}});
    // The same prop is put down twice, 0.146 m from middle to middle, and the turn set above is
    // replaced by one that suits a pair.
    if (item.slot == "cleats") {
        constexpr float APART = 0.073f;        // m from the middle
        piece.set_position({-APART, 0, 0});
        put(std::string(item.value)).set_position({APART, 0, 0});
        studio.table->set_rotation({0.08f, -0.68f, 0});
    }
}

// The fielder's own glove, laid like those of the shop: fingers up, its back to the front.
std::shared_ptr<Mesh> default_glove() {
    const Node3D* player = models::original("assets/player/fielder.glb");
    const Skeleton* skeleton = player ? player->find_first<Skeleton>() : nullptr;
    const int hand = skeleton ? skeleton->find_bone("Hand.L") : -1;
    // A missing model, skeleton or bone all end here: each leaves the hand at -1, and the caller
    // gets no mesh.
    if (hand < 0) return nullptr;
    // The collection's hand transform as seen from the resting hand bone. Its inverse below takes
    // the glove out of the hand again.
    const Transform in_hand = skeleton->global_rest(hand).inverse() * equipment_collection::hand_transform(*skeleton);
    return glove_fit::transformed(glove_fit::default_in_hand(), in_hand.inverse(), true);
}

void show_bat_or_glove(Studio& studio, const ShopItem& item) {
    const std::string value(item.value);
    const bool bat = item.slot == "bat", of_collection = equipment_collection::has(value);
    MeshInstance& piece = studio.table->make<MeshInstance>("Item");
    // The order matters: the collection is asked first, so a bat found there never reaches the
    // prop named "Baseball_Bat_" and its value. The fielder's own glove is what remains when
    // nothing else fits.
    piece.mesh = of_collection      ? equipment_collection::mesh(value)
                 : bat              ? zentrofal_equipment::prop_mesh("Baseball_Bat_" + value)
                 : value == "kesto" ? shop_catalog::glove_mesh()
                                    : default_glove();
    const Vec3 degrees = bat ? (of_collection ? Vec3(0, -15, -18) : Vec3(0, 0, -25))
                             : value == "kesto" ? Vec3(0) : Vec3(-8, -18, 0);
    piece.set_rotation(degrees * float(PI / 180));
}

// Chooses the builder by category and slot. An unknown id leaves the studio as it was, and the
// caller still gets a scene, only an empty one.
void show_item(Studio& studio, std::string_view id) {
    const ShopItem* item = shop_catalog::find(id);
    if (!item) return;
    if (item->category == "character") {
        show_player(studio, std::string(item->value), false);
    } else if (item->slot == "catcher_set") {
        show_catcher_set(studio, std::string(item->value));
    } else {
        if (shop_catalog::gear_slot(item->slot)) show_gear(studio, *item);
        else show_bat_or_glove(studio, *item);
        // Only for wares whose pieces are all in place by now. Players and the catcher's set
        // choose their own fixed frame.
        studio.frame_all();
    }
}

}  // namespace

Previews::Previews(const DemoProfile& profile) : Node("Previews"), _profile(profile) {}

// Only who is played wears what the user has.
std::string Previews::_body_kind(const std::string& character) const {
    const std::string kind = _profile.stats(character).body_kind;
    return character == _profile.gameplay_character_id() ? character_shape::own(kind) : kind;
}

// Returns the scene kept under this key, or calls make and keeps the result. What does not
// follows_look has the look 0 for good, so it is made again only after page_written has freed it.
// A key must keep to one kind of studio, because delivery and outfit cast the result.
template <class Make> Studio& Previews::_kept_or(const std::string& what, bool follows_look, const Make& make) {
    Kept& kept = _kept[what];
    // Set on a kept scene as well as on a new one; without it the next page_written would free a
    // scene still on the page.
    kept.shown = true;
    const int look = follows_look ? character_appearance::revision() : 0;
    if (kept.studio && kept.look == look) return *kept.studio;
    std::unique_ptr<Studio> studio = make();
    // The new studio is made before the old one goes, so the turn the user gave the table can be
    // carried over.
    if (kept.studio) {  // he has changed his clothes, and still looks the same way
        studio->table->set_rotation(kept.studio->table->rotation());
        kept.studio->free();
    }
    kept.look = look;
    kept.studio = &add(std::move(studio));
    for (Node* node : kept.studio->all<Node>()) node->set_frame_steps(false);  // only its window moves anything there
    return *kept.studio;
}

Studio& Previews::portrait(const std::string& character) {
    return _kept_or("portrait " + character, true, [&] {
        auto studio = std::make_unique<Studio>(StudioLook::PORTRAIT);
        studio->turns = false;
        studio->frame({0, 1.65f, 0}, {0.04f, 1.65f, 3.2f}, 0.38f);
        // Without a mannequin the portrait is kept all the same, as an empty picture.
        if (const auto player = Mannequin::standing(*studio))
            character_shape::apply(&player->model, _body_kind(character));
        return studio;
    });
}

Studio& Previews::player(const std::string& character) {
    return _kept_or("player " + character, true, [&] {
        auto studio = std::make_unique<Studio>(StudioLook::SHOP);
        show_player(*studio, character, true);
        // Has to follow show_player, which sets a level frame of its own. The eye is now at 1.55 m
        // and looks towards 0.97 m, so the grass is seen from above.
        studio->frame({0, 0.97f, 0}, {0, 1.55f, 4}, 2.24f, 1.1f);
        lay_grass(*studio);
        return studio;
    });
}

Studio& Previews::item(std::string_view id) {
    return _kept_or("item " + std::string(id), false, [&] {
        auto studio = std::make_unique<Studio>(StudioLook::SHOP);
        show_item(*studio, id);
        return studio;
    });
}

Studio& Previews::sample(std::string_view id) {
    return _kept_or("sample " + std::string(id), false, [&] {
        StudioLook look = StudioLook::SHOP;
        look.pixels = {176, 176};
        look.key.shadows = false;
        look.ground = Color(0.52f, 0.59f, 0.64f, 0.35f);  // black wares stand out before it
        auto studio = std::make_unique<Studio>(look);
        studio->turns = false;
        show_item(*studio, id);
        // A character sets moves in show_item; emptying it afterwards is what makes this picture a
        // still one.
        studio->moves = {};
        return studio;
    });
}

PitchFormPreview& Previews::delivery(const std::string& character) {
    // The cast holds because keys beginning with "delivery " are used here alone, and this factory
    // makes nothing but a PitchFormPreview.
    return static_cast<PitchFormPreview&>(_kept_or("delivery " + character, true, [&]() -> std::unique_ptr<Studio> {
        return std::make_unique<PitchFormPreview>(_body_kind(character));
    }));
}

OutfitPreview& Previews::outfit() {
    return static_cast<OutfitPreview&>(_kept_or("outfit", false, [] { return std::make_unique<OutfitPreview>(); }));
}

// Called once a page has asked for all it shows. A scene asked for by one page survives that
// page's call, which also clears its mark; if the next page does not ask again, the next call
// frees it.
void Previews::page_written() {
    for (auto entry = _kept.begin(); entry != _kept.end();) {
        auto& [what, kept] = *entry;
        // The exchange stands first so that the mark is cleared for portraits too, though they
        // stay either way.
        if (std::exchange(kept.shown, false) || what.starts_with("portrait")) {
            ++entry;
            continue;
        }
        kept.studio->free();
        // Erasing gives the next entry, which is why the loop itself does not step on.
        entry = _kept.erase(entry);
    }
}

// Both scenes count as shown, so the first page_written spares them even if its page asks for
// neither.
void Previews::warmup() {
    const std::string character = _profile.gameplay_character_id();
    portrait(character);
    player(character);
}
