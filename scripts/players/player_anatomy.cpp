/*
 * Pulls the head towards the neck in the poses handed to a modifier, which install hangs under
 * each skeleton that has a head, known by its name so that no second one joins it.
 */
#include "scripts/players/player_anatomy.h"

#include "engine/anim/skeleton.h"

using namespace engine;

namespace player_anatomy {

namespace {

class NaturalNeck : public SkeletonModifier {
public:
    explicit NaturalNeck(Node& owner) : model(owner) {}
    Handle<Node> model;

    void modify(const Skeleton& skeleton, std::vector<BonePose>& poses) override {
        const int head = skeleton.find_bone("Head");
        if (head < 0 || skeleton.find_bone("Neck") < 0) return;
        const bool photo = model && model->marks.get<std::string>("character_id") == "photo_174_90";
        const float shortening = photo ? 0.018f : 0.055f;  // m
        Vec3& offset = poses[size_t(head)].position;
        const float length = glm::length(offset);
        // The cap leaves at least 48 % of the length: at 0.1 m, 0.055 m would be 55 %, so 52 %
        // goes and 0.048 m stays. A length of zero is left out, as it would divide by zero.
        if (length > 0) offset *= 1 - std::min(shortening / length, 0.52f);
    }
};

}  // namespace

void install(Node& model) {
    for (Skeleton* skeleton : model.all<Skeleton>()) {
        if (skeleton->find_bone("Head") >= 0 && !skeleton->find_child("NaturalNeck"))
            skeleton->make<NaturalNeck>("NaturalNeck", model);
    }
}

}  // namespace player_anatomy
