/*
 * Loads the collection's meshes by id and fits its gloves to a player's left hand. apply_native
 * has native_transform find where the glove belongs on the resting skeleton, lets hung_on_hand lay
 * it there and weight its vertices, then puts it on with a matching skin. The order of that skin's
 * binds and the bone numbers in the mesh must agree. Meshes stay in static maps and are shared, so
 * a caller must not change them.
 */
#include "scripts/players/equipment_collection.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <tuple>

#include "engine/visual/model.h"
#include "scripts/players/gear_fit.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace equipment_collection {

namespace {

struct Item {
    std::string_view id;
    float pocket = 1;  // size factor of a glove's pocket
};
// An id must stand here to be found at all, and it is also the name of its file.
constexpr Item ITEMS[] = {{"bat_maple_01"},          {"bat_ash_02"},
                          {"bat_birch_03"},          {"bat_walnut_04"},
                          {"bat_royal_05"},          {"glove_sand_01", 0.96f},
                          {"glove_choco_02", 1.02f}, {"glove_black_03", 0.99f},
                          {"glove_navy_04", 1.0f},   {"glove_burgundy_05", 1.035f}};

const Item* find(std::string_view id) {
    const auto found = std::ranges::find(ITEMS, id, &Item::id);
    return found == std::end(ITEMS) ? nullptr : found;
}

// Shares of fingers and thumb at a place in the glove's frame; the hand holds the rest.
Vec2 fingers_and_thumb(const Vec3& at) {
    // Up to y 0.12 the hand holds everything; at x 0 and y 0.1775 the fingers have half, from y
    // 0.235 all. The factor 1 - thumb keeps the two shares from adding up to more than 1, so the
    // hand's rest is never negative.
    const auto soft = [](double from, double to, float value) { return float(smoothstep(from, to, value)); };
    const float thumb = soft(0.064, 0.125, at.x) * soft(0.045, 0.135, at.y);
    return {soft(0.12, 0.235, at.y) * (1 - thumb), thumb};
}

}  // namespace

bool has(std::string_view id) { return find(id) != nullptr; }

std::shared_ptr<Mesh> mesh(std::string_view id) {
    static std::map<std::string_view, std::shared_ptr<Mesh>> cache;
    const Item* item = find(id);
    if (!item) return nullptr;
    // The key is the table's own id, not the caller's: the map keeps only a view, and the caller's
    // text may be gone by the next call.
    std::shared_ptr<Mesh>& made = cache[item->id];
    if (made) return made;
    const auto model = models::instance("assets/equipment_0320/" + std::string(id) + ".glb");
    // A file that cannot be loaded leaves an empty mesh, which is kept and not tried again.
    return made = model ? zentrofal_equipment::in_one_piece(*model) : std::make_shared<Mesh>();
}

Vec3 pocket_center(std::string_view id) {
    const Item* item = find(id);
    return Vec3(-0.003f, 0.091f, -0.013f) * (item ? item->pocket : 1.0f);
}

Transform hand_transform(const Skeleton& skeleton) {
    const int hand = skeleton.find_bone("Hand.L"), along = skeleton.find_bone("PalmLong.L"),
              out = skeleton.find_bone("PalmNormal.L");
    if (hand < 0) return {};
    // The hand's own axes where no marks show the palm: y along it, z out of it.
    const Vec3 y = along < 0 ? Vec3(0, 1, 0) : normalized_or(skeleton.rest(along).origin, {0, 1, 0});
    const Vec3 palm = out < 0 ? Vec3(0, 0, 1) : skeleton.rest(out).origin;
    // slide takes out the part of the palm's direction that runs along y, so the three axes stand
    // square to each other. The minus turns it from the palm to the back of the hand.
    const Vec3 back = normalized_or(-slide(palm, y), {0, 0, -1});
    return skeleton.global_rest(hand) * Transform({glm::cross(y, back), y, back}, Vec3(0.0f));
}

Transform native_transform(const Skeleton& skeleton, std::string_view id) {
    Transform place = hand_transform(skeleton);
    const int pocket = skeleton.find_bone("ReceivePocket");
    // Solves place * pocket_center = pocket bone for the origin; the turn of the hand stays.
    // Without that bone the glove sits at the hand's origin.
    if (pocket >= 0) place.origin = skeleton.global_rest(pocket).origin - place.basis * pocket_center(id);
    return place;
}

std::shared_ptr<Mesh> hung_on_hand(const std::shared_ptr<Mesh>& glove, const Transform& place, bool articulated) {
    const auto laid = glove_fit::transformed(glove, place, true);
    static std::map<std::pair<uint64_t, bool>, std::shared_ptr<Mesh>> cache;
    // Keyed by the laid mesh, so it is found again only when glove_fit hands back the same mesh
    // for the same place.
    std::shared_ptr<Mesh>& hung = cache[{laid->id(), articulated}];
    if (hung) return hung;
    hung = laid->copy();
    hung->marks.set("glove_wrist_fitted", true);
    // The vertices are already laid, but the limits in fingers_and_thumb hold in the glove's
    // frame, so each one is taken back there first.
    const Transform to_glove = place.inverse();
    for (Surface& surface : hung->surfaces) {
        surface.weights_per_vertex = 4;
        for (const Vec3& vertex : surface.positions) {
            const Vec2 share = articulated ? fingers_and_thumb(to_glove * vertex) : Vec2(0.0f);
            // Four entries for each vertex, as weights_per_vertex says; the last is an idle filler
            // of weight 0. Unarticulated, all point to bind 0, the only one the skin then has.
            // They are appended, so the glove must come without bones.
            surface.bones.insert(surface.bones.end(),
                                 {0, uint16_t(articulated ? 1 : 0), uint16_t(articulated ? 2 : 0), 0});
            surface.weights.insert(surface.weights.end(), {1 - share.x - share.y, share.x, share.y, 0});
        }
    }
    return hung;
}

void apply_native(MeshInstance& glove, const Skeleton& skeleton, std::string_view id) {
    const auto source = mesh(id);
    if (!source) return;
    const Transform& place = glove.transform();  // below its skeleton: the same wherever the body stands
    const bool articulated = skeleton.find_bone("Glove_Fingers") >= 0 && skeleton.find_bone("Glove_Thumb") >= 0;
    // The order gives the bind numbers that hung_on_hand writes: 0 hand, 1 fingers, 2 thumb. One
    // moving bone alone is not enough; then only the hand is bound.
    static const std::string BONES[] = {"Hand.L", "Glove_Fingers", "Glove_Thumb"};
    const auto skin = gear_fit::skin_on(skeleton, std::span(BONES, articulated ? 3 : 1), place);
    // native_transform answers in skeleton space, while the mesh is drawn below the glove's node,
    // so that node's own transform is taken out first.
    const auto laid = hung_on_hand(source, place.inverse() * native_transform(skeleton, id), articulated);
    look_layers::put_on(glove, look_layers::Layer::shop_glove, {.mesh = laid, .skin = skin, .another_model = true});
}

std::string_view rarity_name(const ShopItem& item) {
    // Any other rarity, an empty one too, counts as the lowest grade; rarity_color tells the same
    // three cases apart and must be kept in step.
    return item.rarity == "rare" ? "레어" : item.rarity == "epic" ? "에픽" : "일반";
}

Color rarity_color(const ShopItem& item) {
    return Color::hex(item.rarity == "rare" ? "#8ba9c4" : item.rarity == "epic" ? "#c3a373" : "#b5c0c7");
}

}  // namespace equipment_collection
