// Gives a player's body and face other measures, by moving the vertices of skin and clothes alike. What is made of a
// mesh is kept: a second man of the same build costs nothing. The work is done at once, a little at a time, or on
// another thread, which reads the jobs and nothing else; all three give the same. Neutral measures change nothing.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "engine/visual/visual_nodes.h"
#include "scripts/profile/character_appearance.h"

namespace body_sculpt {

using character_appearance::Measures;

// The joints of a left limb at rest, m; the right one is its mirror image.
using Joints = std::array<engine::Vec3, 3>;
struct Limbs {
    Joints arm, leg;
};
// How much a vertex follows each part of the body: shares of its weights.
struct Influence {
    float head = 0, trunk = 0, legs = 0, arms = 0;
};
engine::Vec3 sculpt_point(const engine::Vec3& at_rest, const Influence& influence, const Limbs& limbs,
                          const Measures& measures);
double leg_girth(const Measures& measures);  // how much thicker, from the knee up; 0: neutral

// A mesh that hangs on bones, as part of a body at rest.
struct Part {
    std::shared_ptr<engine::Mesh> mesh;
    std::shared_ptr<engine::Skin> skin;
    const engine::Skeleton* skeleton = nullptr;
};
inline Part part(const engine::MeshInstance& shown) { return {shown.mesh, shown.skin, shown.skeleton()}; }
// Its mesh in these measures; made now, where nobody has made it before.
std::shared_ptr<engine::Mesh> sculpted(const Part& part, const Measures& measures);

// --- the same, made ahead: prepare and keep on the main thread, build anywhere
struct Job {
    std::shared_ptr<engine::Mesh> mesh;      // for keep alone
    uint64_t skin = 0;
    Measures measures{};
    Limbs limbs;
    std::vector<Influence> binds;            // of a full weight on each bone
    std::vector<engine::Surface> surfaces;   // copies of what the work needs
};
using Surfaces = std::vector<engine::Surface>;  // with new positions, normals and tangents

// Adds the part's job, but for what is known already.
void prepare(std::vector<Job>& jobs, const Part& part, const Measures& measures);
std::vector<Surfaces> build(std::span<const Job> jobs);
void keep(std::span<const Job> jobs, std::vector<Surfaces> done);

// As build, on this thread, a little at a time. The jobs must outlive it.
class Slices {
public:
    explicit Slices(std::span<const Job> jobs) : _jobs(jobs) {}
    bool step(double seconds = 0.004);       // true: all is done
    std::vector<Surfaces> done;              // complete then

private:
    void _advance();
    std::span<const Job> _jobs;
    size_t _job = 0;
    std::shared_ptr<class SurfaceWork> _work;  // on the surface under way
};

}  // namespace body_sculpt
