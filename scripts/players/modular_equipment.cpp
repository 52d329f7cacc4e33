/*
 * Dresses one of three built-in athletes by laying a single wardrobe look over each skinned mesh
 * of the model. dress goes through the instances, and look_of decides by name: skin is dyed, bare
 * hair replaced, and a garment goes to worn or taken_off by the user's options. Replacement pieces
 * come from a wardrobe model that is loaded once and are sculpted to the athlete's build. An empty
 * look means that the layer comes off, so dress may be repeated with other options without undress
 * in between.
 */
#include "scripts/players/modular_equipment.h"

#include <algorithm>
#include <map>

#include "engine/visual/model.h"
#include "scripts/players/body_sculpt.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/player_materials.h"

using namespace engine;
using namespace character_appearance;
using look_layers::Layer;

namespace modular_equipment {

using look_layers::Look;  // here: the engine has one, too

namespace {

struct Athlete {
    std::string_view kind;
    Vec3 skin;  // against the common player's
    Measures build{};
};

const std::array<Athlete, 3>& athletes() {
    // The array lives for the whole run, so pointers from find stay valid; bare_hand even uses
    // them as keys.
    static const std::array<Athlete, 3> all = [] {
        std::array<Athlete, 3> made = {{{"five_tool", {0.92f, 0.88f, 0.84f}},
                                        {"power_slugger", {1.02f, 1, 0.98f}},
                                        {"veteran_catcher", {0.85f, 0.79f, 0.74f}}}};
        const auto set = [](Athlete& athlete, std::initializer_list<std::pair<Measure, double>> measures) {
            // Measures that a list does not name stay at 0, the neutral value that build also
            // gives for an unknown kind.
            for (const auto& [measure, value] : measures) athlete.build[measure] = value;
        };
        set(made[0], {{MASS, -0.2}, {MUSCLE, 0.35}, {SHOULDERS, 0.3}, {WAIST, -0.25}, {LEGS, -0.1}, {HEAD_WIDTH, -0.2},
                      {HEAD_HEIGHT, 0.25}, {JAW, -0.4}, {NOSE_LENGTH, 0.3}, {NOSE_WIDTH, -0.2}, {BROW, 0.2}});
        set(made[1], {{MASS, 0.3}, {MUSCLE, 0.9}, {SHOULDERS, 0.6}, {LEGS, 0.3}, {HEAD_WIDTH, 0.3}, {JAW, 0.9},
                      {CHIN, -0.3}, {NOSE_WIDTH, 0.3}, {BROW, -0.5}, {MOUTH_WIDTH, 0.4}});
        set(made[2], {{MASS, 0.55}, {MUSCLE, 0.4}, {WAIST, 0.2}, {LEGS, 0.4}, {HEAD_WIDTH, 0.25}, {HEAD_HEIGHT, -0.3},
                      {JAW, 0.4}, {CHEEKS, 0.8}, {NOSE_WIDTH, 0.9}, {EYE_SIZE, -0.4}, {EYE_SPACING, 0.3}, {BROW, 0.5}});
        return made;
    }();
    return all;
}

const Athlete* find(std::string_view kind) {
    const auto found = std::ranges::find(athletes(), kind, &Athlete::kind);
    return found == athletes().end() ? nullptr : &*found;
}

// --- clothes

enum class Cloth : uint8_t { own, jersey, trousers, trim };
// Rows are found by the name without view endings, so one row also serves the copies made for
// first person. Without a piece below, a garment that is off leaves nothing to see, except for the
// glove and the jersey's cut parts, which taken_off treats on their own.
struct Garment {
    std::string_view mesh;                 // of the common model
    bool WardrobeOptions::*worn = nullptr;  // none: never
    Cloth cloth = Cloth::own;
    const char* below = nullptr;           // piece that shows when it is off
};
constexpr Garment GARMENTS[] = {
    {"Uniform_Shirt", &WardrobeOptions::jersey, Cloth::jersey, "Skin_Jersey"},
    {"FP_Sleeves", &WardrobeOptions::jersey, Cloth::jersey},
    {"Uniform_ShirtDetail", &WardrobeOptions::jersey},
    {"Sleeve_Trim", &WardrobeOptions::jersey, Cloth::trim},
    {"FP_Trim", &WardrobeOptions::jersey, Cloth::trim},
    {"Collar", &WardrobeOptions::jersey, Cloth::trim},
    {"Jersey_Decal"},
    {"Uniform_Pants", &WardrobeOptions::trousers, Cloth::trousers, "Skin_Pants"},
    {"Uniform_ShirtLower", &WardrobeOptions::trousers, Cloth::trousers},
    {"Belt", &WardrobeOptions::trousers},
    {"Belt_Buckle", &WardrobeOptions::trousers},
    {"Cleat_Pair", &WardrobeOptions::shoes, Cloth::own, "Skin_Feet"},
    {"Cleat_Detail", &WardrobeOptions::shoes},
    {"Head_Cap", &WardrobeOptions::cap},
    {"Head_CapButton", &WardrobeOptions::cap},
    {"Head_Visor", &WardrobeOptions::cap},
    {"Cap_Brim", &WardrobeOptions::cap},
    {"Glove_Left", &WardrobeOptions::glove},
};
// Multiplied by the athlete's own factors, channel by channel: for five_tool red is 0.92 * 0.92 =
// 0.8464 and green 0.88 * 0.865 = 0.7612.
const Vec3 SKIN{0.92f, 0.865f, 0.8125f};  // the common player's
const Color UNDERSHIRT = Color::hex("#42444a");

// The wardrobe's own pieces, in the game's materials.
const MeshInstance* piece(const std::string& name) {
    static const std::unique_ptr<Node3D> wardrobe = [] {
        auto model = models::instance("assets/player/wardrobe.glb");
        if (model) player_materials::apply(*model);
        return model;
    }();
    // The pieces belong to this one kept model and are only read. If the file did not load, each
    // request gives null and the callers fall back.
    return wardrobe ? wardrobe->find_first<MeshInstance>(name) : nullptr;
}

Look as_shown(const MeshInstance& source, const Measures& build) {
    Look look{.mesh = body_sculpt::sculpted(body_sculpt::part(source), build),
              .skin = source.skin,
              .another_model = true};
    // another_model cuts off all materials from below, so what the source shows, overrides
    // included, has to be carried along. The source must have a mesh.
    for (size_t i = 0; i < source.mesh->surfaces.size(); ++i) look.materials.push_back(source.active_material(int(i)));
    return look;
}

// A hand that wears no glove.
Look bare_hand(const Athlete& athlete, bool first_person) {
    const Node3D* common = models::original("assets/player/fielder.glb");
    const auto* hand = common ? common->find_first<MeshInstance>("Hand_Left") : nullptr;
    const auto* own = hand ? dynamic_cast<const StandardMaterial*>(hand->active_material(0).get()) : nullptr;
    // Without a hand to show, an empty mesh still makes the glove disappear; a look with no mesh
    // would let it through.
    if (!own) return {.mesh = std::make_shared<Mesh>()};
    static std::map<std::pair<const Athlete*, bool>, std::shared_ptr<Material>> skins;
    // One material for each athlete and view, because the skin is prepared differently for first
    // person before it is tinted.
    std::shared_ptr<Material>& skin = skins[{&athlete, first_person}];
    if (!skin) skin = look_layers::tinted(*player_materials::skin(*own, first_person), athlete.skin * SKIN);
    return {.mesh = hand->mesh, .skin = hand->skin, .materials = {skin}, .another_model = true};
}

look_layers::Dye dyed(const Vec3& light) {
    // Tints whatever lies below at the time, so the colour holds when a lower layer changes the
    // material later.
    return [light](const Material& base, const Material&, size_t) { return look_layers::tinted(base, light); };
}

Look taken_off(const Garment& garment, const MeshInstance& instance, const Athlete& athlete) {
    // Empty but not null: null would mean the mesh below, and the garment would stay in sight. It
    // also lets dress find the instance again, as that skips those without a mesh.
    static const auto nothing = std::make_shared<Mesh>();
    if (garment.worn == &WardrobeOptions::glove) return bare_hand(athlete, instance.layers == layers::first_person);
    // What he sees of himself is cut from the shirt: it becomes the one below.
    if (garment.cloth == Cloth::jersey && instance.name != "Uniform_Shirt") return {.dye = dyed(UNDERSHIRT.linear())};
    const MeshInstance* below = garment.below ? piece(garment.below) : nullptr;
    return below ? as_shown(*below, athlete.build) : Look{.mesh = nothing};
}

Look worn(const Garment& garment, const WardrobeOptions& options, const Athlete& athlete) {
    if (garment.mesh == "Belt") {  // with the line down the trousers
        const Color trim = Color::hex(COLORS[size_t(options.trim_color)].hex);
        const MeshInstance* belt = piece("Belt");
        Look look = belt ? as_shown(*belt, athlete.build) : Look{};
        // Picks the surface by the material it came with, not by the one shown, so a lower layer
        // that replaces materials does not hide the line. The other surfaces get null and stay as
        // they are.
        look.dye = [trim](const Material& base, const Material& own, size_t) {
            return own.name == "Side_Line" ? look_layers::tinted(base, trim.linear()) : nullptr;
        };
        return look;
    }
    const auto in = [](const NamedColor& color) { return Look{.dye = dyed(Color::hex(color.hex).linear())}; };
    // The colour options index the tables unchecked, so they must be valid before they get here.
    switch (garment.cloth) {
        // An empty look takes the layer off in dress, and the model's own piece shows again.
        case Cloth::own: return {};
        case Cloth::trim: return in(COLORS[size_t(options.trim_color)]);
        case Cloth::jersey: return in(COLORS[size_t(options.jersey_color)]);
        case Cloth::trousers: return in(TROUSER_COLORS[size_t(options.trousers_color)]);
    }
    return {};
}

Look look_of(const MeshInstance& instance, const WardrobeOptions& options, const Athlete& athlete, bool bareheaded) {
    static constexpr std::string_view SKIN_MESHES[] = {"Body", "FP_Skin", "BatHand_Left", "Hand_Left"};
    const std::string_view name = look_layers::shown_part(instance.name);
    if (std::ranges::find(SKIN_MESHES, name) != std::end(SKIN_MESHES)) return {.dye = dyed(athlete.skin * SKIN)};
    // Under a cap the name falls through to the table, which has no hair, and the model's own hair
    // comes back.
    if (name == "Hair" && bareheaded) {
        const MeshInstance* hair = piece("Hair_" + std::string(athlete.kind));
        return hair ? as_shown(*hair, athlete.build) : Look{};
    }
    const auto garment = std::ranges::find(GARMENTS, name, &Garment::mesh);
    if (garment == std::end(GARMENTS)) return {};
    // The null check must come first: a row without an option, such as Jersey_Decal, has no member
    // to read and counts as off.
    if (garment->worn && options.*garment->worn) return worn(*garment, options, athlete);
    return taken_off(*garment, instance, athlete);
}

}  // namespace

const Measures& build(std::string_view kind) {
    static constexpr Measures NEUTRAL{};
    const Athlete* athlete = find(kind);
    return athlete ? athlete->build : NEUTRAL;
}

void dress(Node& model, std::string_view kind, const WardrobeOptions& options) {
    const Athlete* athlete = find(kind);
    if (!athlete) return undress(model);
    const auto* cap = model.find_first<MeshInstance>("Head_Cap");
    // A cap taken off here gets an empty mesh but stays visible, so this gives the same answer
    // when dress runs again.
    const bool bareheaded = cap && cap->visible && !options.cap;  // no helmet either
    for (MeshInstance* instance : model.all<MeshInstance>()) {
        if (!instance->mesh || !instance->skin) continue;
        Look look = look_of(*instance, options, *athlete, bareheaded);
        // Tests mesh and dye only; a look that brought nothing but materials would be dropped
        // here.
        if (look.mesh || look.dye) look_layers::put_on(*instance, Layer::wardrobe, std::move(look));
        else look_layers::take_off(*instance, Layer::wardrobe);
    }
}

void undress(Node& model) {
    // Goes over unskinned instances as well; take_off does nothing where the layer is not worn.
    for (MeshInstance* instance : model.all<MeshInstance>()) look_layers::take_off(*instance, Layer::wardrobe);
}

}  // namespace modular_equipment
