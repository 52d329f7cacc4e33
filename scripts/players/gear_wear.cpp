/*
 * Dresses a model in the gear of the active loadout and keeps it right while it is worn. apply
 * clears what was worn before, adds a GearWear node to the model and has it install the gear. What
 * install adds, hides or swaps goes into lists, and restore undoes it from them. frame_step keeps
 * pieces in step with the body and, for a batter who changes sides, runs restore and install
 * again. Shells are cut from the skin, rings are fitted by gear_fit, and stiff pieces hang on one
 * bone.
 */
#include "scripts/players/gear_wear.h"

#include <algorithm>
#include <vector>

#include "engine/visual/visual_nodes.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/gear_fit.h"
#include "scripts/players/gear_meshes.h"
#include "scripts/players/gear_owner.h"
#include "scripts/players/look_layers.h"
#include "scripts/profile/shop_catalog.h"

using namespace engine;
using look_layers::Layer;

namespace gear_wear {

namespace {

// clear finds the worn gear by this name, so apply has to set it on the node.
constexpr const char* NODE = "GearWear0240";
constexpr uint32_t WORLD = layers::world, OUTSIDE = layers::third_person, EYE = layers::first_person;

// m. The wrist that bands and cuffs were made for: half axes and middle in the hand's frame.
constexpr Vec2 WRIST{0.0345f, 0.0350f}, WRIST_MIDDLE{0.006f, 0};
// Equal to the distances by which gear_meshes pushes its shells out; with other numbers, bands and
// cuffs would sink into the shell or float above it.
constexpr float SLEEVE = 0.003f, GLOVE = 0.0025f;                       // thickness, as far as shells stand off
// CUFF, MITT_END and GLOVE_END count from the joint back along the forearm. CUFF_ON_HAND counts
// the other way, onto the hand, and is passed with a minus.
constexpr float CUFF = 0.027f, CUFF_ON_HAND = 0.024f, MITT_END = 0.025f, GLOVE_END = 0.036f;  // from the hand's joint

const char* letter(Side side) { return side == Side::L ? "L" : "R"; }

// The actor that the model belongs to, if its play asks for gear of its own.
GearOwner* owner_of(Node& model) {
    Node* node = &model;
    // Looks at the model itself and up to three nodes above it. No owner means that the model is
    // dressed for the field.
    for (int up = 0; node && up < 4; ++up, node = node->parent()) {
        if (auto* owner = dynamic_cast<GearOwner*>(node)) return owner;
    }
    return nullptr;
}

// Goes by the start of the name, so the gear's own pieces, whose names begin with Gear0240, do not
// count. A mesh on no layer is left out.
bool is_skin(const MeshInstance& mesh) {
    static constexpr std::string_view SKINS[] = {"Body", "FP_Skin", "BatHand_Left", "Hand_Left"};
    const std::string_view name = mesh.name;
    const bool own_arms =
        name.ends_with("_BatFP") || name.ends_with("_RunnerFP");  // hidden while he is seen from outside
    return mesh.skin && mesh.layers != 0 && (mesh.visible || own_arms) &&
           std::ranges::any_of(SKINS, [&](std::string_view skin) { return name.starts_with(skin); });
}

// A limb at rest from one joint to the next: y along it, z as near to the front as that allows.
Transform limb_frame(const Skeleton& skeleton, const std::string& from, const std::string& to) {
    // If either joint is missing the frame is the default transform. A limb that itself points to
    // the front leaves nothing of z, which then falls back to the x axis.
    const int start = skeleton.find_bone(from), end = skeleton.find_bone(to);
    if (start < 0 || end < 0) return {};
    const Vec3 at = skeleton.global_rest(start).origin,
               y = normalized_or(skeleton.global_rest(end).origin - at, {0, 1, 0});
    const Vec3 z = normalized_or(slide({0, 0, 1}, y), {1, 0, 0});
    return {Basis(glm::cross(y, z), y, z), at};
}

// One set of worn gear. Its pieces hang on skeletons and beside the skins, not below this node, so
// restore has to run before the node is freed. Pieces and sources are kept as handles and tested
// before use, because others may free them first.
class GearWear : public Node {
public:
    GearWear(Node& dressed, bool own_arms) : _model(dressed), _own_arms(own_arms) { set_frame_priority(70); }

    // Expects empty lists, as in a new node or after restore. Without a skeleton in the model
    // nothing is put on.
    void install() {
        _owner = owner_of(_model);
        // Three cases follow from the owner: batting, running, or neither if there is none, which
        // means fielding.
        const bool batting = _owner && _owner->gear_play() == GearOwner::Play::batting, running = _owner && !batting;
        _batting = batting;
        _lead = batting ? _owner->guard_side() : Side::L;
        _rig = _model.find_first<Skeleton>();
        if (!_rig) return;
        _skin = _model.find_first<MeshInstance>("Body");
        _shoes = _model.find_first<MeshInstance>("Cleat_Pair");

        const ShopItem *sleeve = worn("arm_sleeve"), *glove = batting || running ? worn("batting_gloves") : nullptr,
                       *mitt = running ? worn("sliding_mitt") : nullptr;
        const std::string mitt_side = shop_catalog::active_gear_options().sliding_hand;
        // The hand in the sliding mitt gets no glove: with the mitt on "L", gloved("L") is false
        // and gloved("R") true.
        const auto gloved = [&](const char* side) { return glove && !(mitt && mitt_side == side); };

        std::vector<Skeleton*> own_eye;  // arms that only he sees
        for (MeshInstance* source : _model.all<MeshInstance>()) {
            const std::string_view name = source->name;
            if (!source->mesh || name.starts_with("Gear0240") || name.ends_with("_RunnerShadow")) continue;
            // Meshes seen by his own eye alone can have a skeleton apart from the body's. Each
            // such skeleton is noted once, or its cuffs and bands would be added twice.
            if ((batting || running) && source->layers == EYE && source->skin &&
                std::ranges::find(own_eye, source->skeleton()) == own_eye.end())
                own_eye.push_back(source->skeleton());
            if (source->marks.has("catcher_asset")) change_catcher_set(*source);
            // The model's own sleeve and necklace are hidden whether or not one was bought; its
            // shoes below go only if cleats are worn.
            if (name.starts_with("ArmSleeve") || name.starts_with("Necklace")) {
                conceal(*source);
                continue;
            }
            if (worn("cleats") && name.starts_with("Cleat")) conceal(*source);
            if (!is_skin(*source)) continue;
            if (sleeve) shell(*source, "sleeve", *sleeve);
            for (const char* side : {"L", "R"}) {
                if (gloved(side)) shell(*source, "glove", *glove, side);
            }
            if (mitt) cut_hand_off(*source, mitt_side);
        }

        const uint32_t world = batting || running ? OUTSIDE : WORLD;
        // The body's skeleton comes first, the separate arms after it with EYE. A runner with such
        // arms gets his bands twice, OUTSIDE on the body and EYE on the arms; one with a single
        // skeleton wears them once, seen on all three layers.
        std::vector<std::pair<Skeleton*, uint32_t>> arms = {{_rig, _own_arms ? EYE : world}};
        for (Skeleton* rig : own_eye) {
            if (rig && rig != _rig) arms.push_back({rig, EYE});
        }
        if (running && arms.size() == 1) arms[0].second = WORLD | OUTSIDE | EYE;
        for (const auto& [rig, seen] : arms) dress_arms(*rig, seen, batting, gloved, mitt, mitt_side);
        // First-person arms carry nothing beyond what dress_arms gives them.
        if (!_own_arms) dress_body(world, batting, running);
        show_with_the_body();
    }

    // Undoes install: swapped looks come off, hidden meshes get back the visibility they had, and
    // added nodes are freed. Clearing the lists lets install start afresh on the same node.
    void restore() {
        for (const Handle<MeshInstance>& changed : _changed) {
            if (changed) look_layers::take_off(*changed, Layer::gear);
        }
        for (const auto& [hidden, visible] : _concealed) {
            if (hidden) hidden->visible = visible;
        }
        for (const Handle<Node>& anchor : _anchors) {
            if (anchor) anchor->free();
        }
        _changed.clear();
        _concealed.clear();
        _anchors.clear();
        _copies.clear();
        _rigid.clear();
    }

    void on_enter_tree() override { set_frame_steps(true); }
    void frame_step(double) override {
        for (const auto& [hidden, visible] : _concealed) {
            if (hidden) hidden->visible = false;  // others may show it
        }
        // A shell lies just above its source, so it has to vanish, change layers and cast shadows
        // along with it.
        for (const auto& [copy, source] : _copies) {
            if (!copy || !source) continue;
            copy->layers = source->layers;
            copy->visible = source->visible;
            copy->shadows = source->shadows;
        }
        show_with_the_body();
        // The address is compared before _owner is used, because the model may by now hang below
        // another actor or none.
        if (!_batting || owner_of(_model) != _owner) return;
        if (_owner->guard_side() != _lead) {  // he stands on the other side of the plate now
            // Steps stop until the work is done, so that the change is not asked for twice. Being
            // deferred, it does not empty the lists or free nodes in the middle of this step.
            set_frame_steps(false);
            deferred([this] {
                restore();
                install();
                set_frame_steps(true);
            });
            return;
        }
        show_guard();
        const bool own_eye = _owner->sees_own_gear();
        for (const auto& [piece, seen, kind] : _rigid) {
            if (!piece) continue;
            // Pieces for his own eye show while that eye is in use. Glasses, necklace and shoes
            // then leave the WORLD layer but stay on OUTSIDE.
            if (seen == EYE) piece->visible = own_eye;
            if (kind == "eyewear" || kind == "necklace" || kind == "cleats")
                piece->layers = own_eye ? OUTSIDE : WORLD | OUTSIDE;
        }
    }

private:
    // Whoever looks out of his body hides it from his own eye, or keeps it for its shadow alone.
    void show_with_the_body() {
        for (const auto& [piece, seen, kind] : _rigid) {
            // Gear on the lower leg and foot follows the shoes, the rest the body, as these two
            // can be shown differently.
            const MeshInstance* like = kind == "cleats" || kind == "leg" || kind == "foot" ? _shoes.get() : _skin.get();
            if (!piece || !like || seen == EYE) continue;
            piece->shadows = like->shadows;
            // Without an owner the layers come from the body as well. With one, install and
            // frame_step decide them, and copying here would undo that.
            if (!_owner && like->layers != 0) piece->layers = like->layers;
        }
    }

    // Null if the slot is empty, so callers can test and take the item in one step.
    static const ShopItem* worn(std::string_view slot) {
        const GearLoadout& gear = shop_catalog::active_gear();
        const auto item = gear.find(slot);
        return item == gear.end() ? nullptr : shop_catalog::find(item->second);
    }

    void change_catcher_set(MeshInstance& piece) {
        const ShopItem* set = worn("catcher_set");
        if (!set) return;
        const auto stem = piece.marks.get<std::string>("catcher_asset"),
                   side = piece.marks.get<std::string>("catcher_guard_side"), variant = std::string(set->value);
        const Skeleton* skeleton = piece.skeleton();
        // A piece with a guard side and a skeleton is fitted to that skeleton and then brought to
        // the body's shape; other pieces take the plain mesh of the variant.
        const auto mesh =
            skeleton && !side.empty()
                ? character_shape::in_shape(piece, catcher_equipment::fitted_mesh(*skeleton, stem, side, variant))
                : catcher_equipment::asset_mesh(stem, variant);
        // Goes through the gear layer, so that restore can take it off again.
        change(piece, {.mesh = mesh, .another_model = true});
    }

    void cut_hand_off(MeshInstance& skin, const std::string& side) {
        // A skin without that hand stays as it is. If the hand is all there is, the whole mesh is
        // hidden instead of being given an empty one.
        if (!gear_meshes::crop(skin, "glove", side)) return;
        const auto rest = gear_meshes::crop(skin, "glove", side, true);
        if (!rest) {
            conceal(skin);
            return;
        }
        look_layers::Look look{.mesh = rest, .another_model = true};
        // The rest may have fewer surfaces than the skin, so materials are looked up by the old
        // number: if 0 and 2 are left, the second gets the material of surface 2.
        for (size_t i = 0; i < rest->surfaces.size(); ++i)
            look.materials.push_back(skin.active_material(gear_meshes::cropped_from(*rest, int(i))));
        change(skin, std::move(look));
    }

    void change(MeshInstance& instance, look_layers::Look look) {
        look_layers::put_on(instance, Layer::gear, std::move(look));
        _changed.push_back(instance);
    }

    void conceal(MeshInstance& instance) {
        // Notes the visibility before changing it; the other way round, restore would leave the
        // mesh hidden.
        _concealed.push_back({instance, instance.visible});
        instance.visible = false;
    }

    void shell(MeshInstance& source, const std::string& kind, const ShopItem& item, const std::string& side = "") {
        const auto mesh = gear_meshes::crop(source, kind, side);
        if (!mesh) return;
        // Stands beside its source with the same transform, skin and skeleton, so it bends exactly
        // as the skin does.
        auto& copy = source.parent()->make<MeshInstance>("Gear0240_" + kind + "_" + source.name + side, mesh);
        copy.skin = source.skin;
        copy.set_skeleton(source.skeleton());
        copy.set_transform(source.transform());
        copy.layers = source.layers;
        copy.visible = source.visible;
        copy.override_material = gear_meshes::material(kind, std::string(item.color));
        copy.fixed_bounds = source.fixed_bounds;
        copy.cull_margin = 2;
        copy.shadows = source.shadows;
        // Listed twice for two purposes: _copies keeps it in step with its source, _anchors has it
        // freed.
        _copies.push_back({copy, source});
        _anchors.push_back(&copy);
    }

    void attach(Skeleton& skeleton, const std::string& bone, const ShopItem& item, const Transform& placement,
                uint32_t seen, const std::string& kind, const std::string& asset = "") {
        const int at = skeleton.find_bone(bone);
        if (at < 0) return;
        auto& anchor = skeleton.make<BoneAttachment>("Gear0240_" + kind + "_" + bone, bone);
        auto& piece = anchor.make<MeshInstance>(
            "Gear0240_" + kind,
            gear_meshes::prop(asset.empty() ? std::string(item.value) : asset, std::string(item.color)));
        piece.layers = seen;
        // placement is in skeleton space, but the piece hangs below the bone. For an unturned bone
        // at rest at (0, 1.5, 0), a placement at (0, 1.55, 0.1) becomes (0, 0.05, 0.1) from the
        // bone.
        piece.set_transform(skeleton.global_rest(at).inverse() * placement);
        piece.cull_margin = 1;
        if (seen == EYE) piece.shadows = ShadowMode::off;
        _rigid.push_back({piece, seen, kind});
        // The attachment is enough here, since the piece is its child and goes with it.
        _anchors.push_back(&anchor);
    }

    // One that bends with the body.
    MeshInstance* hang(Skeleton& skeleton, const gear_fit::Fitted& fitted, const std::string& bone, uint32_t seen,
                       const std::string& kind) {
        // Empty if one of the bones is missing; the piece is then left out.
        if (!fitted.mesh) return nullptr;
        // The fitted mesh is already in skeleton space, so as a child of the skeleton it needs no
        // transform.
        auto& piece = skeleton.make<MeshInstance>("Gear0240_" + kind + "_" + bone, fitted.mesh);
        piece.skin = fitted.skin;
        piece.set_skeleton(&skeleton);
        piece.layers = seen;
        piece.cull_margin = 1;
        if (seen == EYE) piece.shadows = ShadowMode::off;
        _rigid.push_back({piece, seen, kind});
        _anchors.push_back(&piece);
        return &piece;
    }

    // A stiff one, as wide as the limb below it.
    void pad(Skeleton& rig, const ShopItem& item, const Transform& place, const std::string& bone,
             const std::vector<const MeshInstance*>& over, uint32_t seen, const std::string& kind) {
        const auto prop = gear_meshes::prop(std::string(item.value), std::string(item.color));
        MeshInstance* const piece = hang(rig, gear_fit::on_bone(rig, prop, place, bone), bone, seen, kind);
        // The list may be empty or hold a null, as when the model has no trousers; the pad then
        // keeps its own width.
        if (piece && !over.empty() && over[0]) character_shape::follow_build(*piece, *over[0]);
    }

    // Round the wrist, its upper end that far before the hand.
    void dress_wrist(Skeleton& rig, const char* side, const ShopItem& item, const std::string& asset, float below_hand,
                     float over, uint32_t seen, const std::string& kind) {
        const std::string hand = std::string("Hand.") + side, fore = std::string("Forearm.") + side;
        const Transform frame = gear_meshes::hand_frame(rig, side);
        // The hand gives the turn about the wrist, the forearm the axis. Making the hand's x
        // square to that axis keeps the band straight on the forearm even if the hand is bent at
        // rest.
        const Vec3 along = limb_frame(rig, fore, hand).basis[1],
                   across = normalized_or(slide(frame.basis[0], along), {1, 0, 0});
        const auto mesh = gear_meshes::prop(asset, std::string(item.color));
        // Shifted by the top of the mesh, so that below_hand speaks of its upper end. With the top
        // at 20 mm and below_hand 27 mm, the ring's origin lies 47 mm before the joint. A negative
        // value puts the end on the hand.
        const Transform place{Basis(across, along, glm::cross(across, along)),
                              frame.origin - (below_hand + mesh->bounds().high.y) * along};
        // Fitting changes the width but not the height, so the upper end stays where it was set.
        const gear_fit::Ring ring{mesh, WRIST, WRIST_MIDDLE, over};
        hang(rig, gear_fit::round_limb(rig, skins_on(rig), ring, place, {fore, hand}), fore, seen, kind);
    }

    std::vector<const MeshInstance*> skins_on(const Skeleton& rig) const {
        std::vector<const MeshInstance*> skins;
        for (const MeshInstance* mesh : _model.all<MeshInstance>()) {
            // Leaves out the _RunnerFP arms, which is_skin accepts, so that rings are not measured
            // against them.
            if (mesh->skeleton() == &rig && mesh->mesh && is_skin(*mesh) && !mesh->name.ends_with("_RunnerFP"))
                skins.push_back(mesh);
        }
        return skins;
    }

    template <class Gloved>
    void dress_arms(Skeleton& rig, uint32_t seen, bool batting, const Gloved& gloved, const ShopItem* mitt,
                    const std::string& mitt_side) {
        for (const char* side : {"L", "R"}) {
            // A fielder, who has no owner, has his left hand in a glove. At the band below, a
            // batting cuff is asked about first, then that glove, then the mitt; a bare hand lets
            // the band reach the joint.
            const bool cuffed = gloved(side), in_glove = !_owner && side[0] == 'L', in_mitt = mitt && mitt_side == side;
            const float sleeve = worn("arm_sleeve") ? SLEEVE : 0;
            // gloved is true only if install found batting gloves, so the item can be used without
            // a test. The cuff lies over the thicker of the two shells: 3 mm with a sleeve,
            // otherwise 2.5 mm.
            if (cuffed)
                dress_wrist(rig, side, *worn("batting_gloves"), "glove_details", -CUFF_ON_HAND,
                            std::max(GLOVE, sleeve), seen, "glove_cuff");
            // A band stays on the forearm, below whatever the hand wears.
            if (const ShopItem* band = worn("wristwear"))
                dress_wrist(rig, side, *band, std::string(band->value),
                            cuffed ? CUFF : in_glove ? GLOVE_END : in_mitt ? MITT_END : 0, sleeve, seen, "wrist");
        }
        if (const ShopItem* guard = batting ? worn("elbow_guard") : nullptr) {
            const std::string side = letter(_lead), elbow = "Forearm." + side;
            // 5 cm from the elbow joint towards the hand, since y of the limb's frame points that
            // way.
            const Transform place = limb_frame(rig, elbow, "Hand." + side) * Transform(Vec3(0, 0.05f, 0));
            pad(rig, *guard, place, elbow, skins_on(rig), seen, "elbow");
        }
        if (mitt) attach(rig, "Hand." + mitt_side, *mitt, gear_meshes::hand_frame(rig, mitt_side), seen, "mitt");
    }

    Vec3 rest_origin(const std::string& bone) const {
        const int at = _rig->find_bone(bone);
        return at < 0 ? Vec3(0.0f) : _rig->global_rest(at).origin;
    }

    void dress_body(uint32_t world, bool batting, bool running) {
        if (const ShopItem* glasses = worn("eyewear")) {
            // A guess from the head's joint, used if the model shows no eyes. Otherwise the middle
            // of the eye mesh, brought into skeleton space, gives the place, 26 mm further to the
            // front.
            Vec3 place = rest_origin("Head") + Vec3(0, 0.05f, 0.1f);
            const auto* eyes = _model.find_first<MeshInstance>("Eyes");
            if (eyes && eyes->mesh && eyes->layers != 0) {
                const Transform to_rig = transform_below(*_rig, _model).inverse() * transform_below(*eyes, _model);
                place = to_rig * eyes->mesh->bounds().centre() + Vec3(0, 0, 0.026f);
            }
            attach(*_rig, "Head", *glasses, Transform(place), world, "eyewear");
        }
        if (const ShopItem* necklace = worn("necklace")) {
            // Made for a neck of 52.1 by 61.3 mm half axes whose middle lies 28.7 mm behind the
            // ring's origin; it rests 1 mm off the skin.
            const gear_fit::Ring chain{gear_meshes::prop(std::string(necklace->value), std::string(necklace->color)),
                                       {0.0521f, 0.0613f}, {0, -0.0287f}, 0.001f};
            const Transform place(rest_origin("Neck") + Vec3(0, -0.065f, 0.015f));
            hang(*_rig, gear_fit::round_limb(*_rig, skins_on(*_rig), chain, place, {"Chest", "Neck", "Head"}), "Chest",
                 world, "necklace");
        }

        const MeshInstance* trousers = _model.find_first<MeshInstance>("Uniform_Pants");
        // A model with this mark shows no bought cleats, and no socks either.
        const ShopItem* cleats = _model.marks.get<bool>("equipment_hide_cleats") ? nullptr : worn("cleats");
        for (const std::string side : {"L", "R"}) {
            if (!cleats) break;
            const Vec3 foot = rest_origin("Foot." + side);
            const uint32_t seen = running ? WORLD | OUTSIDE : world;
            // Stretches the shoe to the height of the ankle: a joint at 87 mm gives 122 / 122 = 1,
            // one at 150 mm would give 1.52 and is held at 1.35.
            const Basis as_high(Vec3(1, 0, 0), Vec3(0, clamp((foot.y + 0.035f) / 0.122f, 0.85f, 1.35f), 0),
                                Vec3(0, 0, 1));
            attach(*_rig, "Foot." + side, *cleats, {as_high, {foot.x, -0.005f, foot.z + 0.06f}}, seen, "cleats");
            if (trousers) {  // a sock that stays inside their leg
                // Measured against the trousers, not the skin, and kept 7 mm inside them. With
                // widest 1 it can only get narrower: cloth at 45 mm over the 43 mm axis gives 38 /
                // 43 = 0.88, while at 60 mm it stays at 1.
                const gear_fit::Ring sock{
                    gear_meshes::prop("ankle_sock", ""), {0.035f, 0.043f}, {0, -0.012f}, -0.007f, 1};
                hang(*_rig,
                     gear_fit::round_limb(*_rig, std::span(&trousers, 1), sock, Transform(Vec3(foot.x, 0, foot.z)),
                                          {"Shin." + side, "Foot." + side}),
                     "Foot." + side, seen, "cleats");
            }
        }
        const ShopItem* guard = batting ? worn("leg_guard") : nullptr;
        if (!guard) return;
        const std::string side = letter(_lead);
        const Vec3 foot = rest_origin("Foot." + side), knee = rest_origin("Shin." + side);
        // 55 percent of the way from ankle to knee: with joints at 0.08 and 0.48 m it sits at 0.30
        // m. EYE is added because the batter sees his own leg.
        pad(*_rig, *guard, {limb_frame(*_rig, "Foot." + side, "Shin." + side).basis, lerp(foot, knee, 0.55)},
            "Shin." + side, {trousers}, world | EYE, "leg");
        // Lays the piece down along the foot: its y points to the back and its z up.
        const Basis along_foot(Vec3(1, 0, 0), Vec3(0, 0, -1), Vec3(0, 1, 0));
        attach(*_rig, "Foot." + side, *guard, {along_foot, foot + Vec3(0, -0.01f, 0.08f)}, world | EYE, "foot",
               "foot_guard");
        if (Node3D* own = _owner->own_shin_guard()) {
            _guard_home = own->parent();
            // His own guard is hidden before the bought one is added below it; the other way round
            // the new piece would be concealed too, and frame_step would keep it so.
            for (MeshInstance* piece : own->all<MeshInstance>()) conceal(*piece);
            _off_leg = own->make<MeshInstance>("Gear0240_leg",
                                               gear_meshes::prop(std::string(guard->value), std::string(guard->color)));
            _off_leg->layers = world | EYE;
            _anchors.push_back(_off_leg);
        }
        // Settles at once which of the two guards shows, without waiting for a frame.
        show_guard();
    }

    // On his leg; or in his hand and on the ground, where his own one is once it has left him.
    void show_guard() {
        if (!_off_leg) return;
        // Still below the parent it had at dressing means on the leg. Once it hangs elsewhere, the
        // pieces on leg and foot hide and the copy below it shows, moving with it.
        const bool on = _owner->own_shin_guard()->parent() == _guard_home;
        _off_leg->visible = !on;
        for (const auto& [piece, seen, kind] : _rigid) {
            if (piece && (kind == "leg" || kind == "foot")) piece->visible = on;
        }
    }

    struct Rigid {
        Handle<MeshInstance> piece;
        // The layers asked for when the piece was made. piece->layers may change later, so tests
        // for EYE go by this.
        uint32_t seen;
        // Decides which body mesh the piece follows and which rules of frame_step and show_guard
        // apply to it; the socks count as "cleats".
        std::string kind;
    };
    Node& _model;
    Skeleton* _rig = nullptr;
    GearOwner* _owner = nullptr;
    bool _own_arms = false, _batting = false;
    // The side dressed last; frame_step compares it with the batter's present one.
    Side _lead = Side::L;
    Handle<MeshInstance> _skin, _shoes;                                          // of the model itself
    Handle<MeshInstance> _off_leg;                                               // the bought guard, in hand or lying
    // Serves for comparison and is not followed.
    const Node* _guard_home = nullptr;
    std::vector<Handle<MeshInstance>> _changed;                                  // show another mesh
    std::vector<std::pair<Handle<MeshInstance>, bool>> _concealed;               // and whether they showed before
    std::vector<std::pair<Handle<MeshInstance>, Handle<MeshInstance>>> _copies;  // shells and the skin below
    std::vector<Rigid> _rigid;
    std::vector<Handle<Node>> _anchors;  // all that was added
};

}  // namespace

// Does nothing for a null model or one without gear. restore goes first, because freeing the node
// alone would leave the added pieces and the hidden meshes behind.
void clear(Node* model) {
    auto* worn = model ? dynamic_cast<GearWear*>(model->find_child(NODE)) : nullptr;
    if (!worn) return;
    worn->restore();
    worn->free();
}

void apply(Node* model, bool personal, bool first_person) {
    // Comes before the test, so a call with personal false undresses the model, and a repeated
    // call does not put a second set on top.
    clear(model);
    if (!model || !personal) return;
    auto worn = std::make_unique<GearWear>(*model, first_person);
    worn->name = NODE;
    model->add(std::move(worn)).install();
}

}  // namespace gear_wear
