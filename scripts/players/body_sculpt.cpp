/*
 * Reshapes body meshes to a set of measures by moving their vertices at rest, and stores the
 * results for reuse. prepare turns a part into a job with copies of the data the work needs,
 * Slices carries jobs out in small pieces through SurfaceWork, and keep turns the results into
 * meshes in the shared store; sculpted runs all of this in one go. sculpt_point moves each vertex
 * by the sum of what head, trunk, leg and arm give, weighted by its bones. Results must come to
 * keep in the order of their jobs, since the two are matched by index.
 */
#include "scripts/players/body_sculpt.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <map>

using namespace engine;
using namespace character_appearance;

namespace body_sculpt {

namespace {

float soft(float from, float to, float at) { return float(smoothstep(from, to, at)); }

// 1 at the centre, 0 from a reach away.
float bell(float at, float centre, float reach) {
    // Half a reach away this is 1 - 0.25 = 0.75, squared about 0.56. The max keeps points beyond
    // the reach from rising again through the square.
    const float near = std::max(0.0f, 1 - (at - centre) * (at - centre) / (reach * reach));
    return near * near;
}

// Many measures may ask for the same: together they go no farther than a man can be built.
double held(double change, double least, double most) {
    const double end = change < 0 ? least : most;
    // Small changes pass almost unharmed, large ones approach the limit without reaching it: 0.43
    // with a limit of 0.34 gives about 0.29. least must be below zero and most above it, or the
    // division and the direction fail.
    return end * std::tanh(change / end);
}

// --- parts of a body: how far each moves a point

Vec3 trunk(const Vec3& p, const Measures& m) {
    // The belly's share rises from y 0.77 to 1.05, stays full up to 1.23 and is gone at 1.51. The
    // chest's overlaps it, so the two blend without a step.
    const float belly = soft(0.77f, 1.05f, p.y) * (1 - soft(1.23f, 1.51f, p.y));
    const float chest = soft(1.07f, 1.36f, p.y) * (1 - soft(1.46f, 1.6f, p.y));
    // Mass shows more in front than at the back: the factor grows from 0.24 behind to 0.64 ahead.
    const double ahead = lerp(0.24, 0.64, soft(-0.04f, 0.07f, p.z));
    const double waist = held(0.43 * m[MASS] + 0.25 * m[WAIST], -0.2, 0.34);
    // A wide belly ends below the armpits: sides that swell past the root of a sleeve fold into it.
    const float sides = waist > 0 ? belly * (1 - soft(1.1f, 1.29f, p.y)) : belly;
    const double wide = waist * sides +
                        held(0.27 * m[SHOULDERS] + 0.12 * m[MUSCLE], -0.1, 0.14) * chest;
    const double deep = held(m[MASS] * ahead + 0.18 * m[WAIST], -0.18, 0.5) * belly +
                        held(0.16 * m[MUSCLE], -0.1, 0.14) * chest;
    // The shift grows with the distance from the trunk's axis at x 0 and z 0.015, so this scales
    // the cross-section and leaves heights alone.
    return {p.x * float(wide), 0, (p.z - 0.015f) * float(deep)};
}

// The middle of a limb at this share of its way.
Vec3 middle(const Joints& joints, float share, float bend) {
    // Share 0 is the first joint, bend the second and 1 the third, so the line follows a bent knee
    // or elbow.
    if (share < bend) return lerp(joints[0], joints[1], share / bend);
    return lerp(joints[1], joints[2], (share - bend) / (1 - bend));
}

Vec3 leg(const Vec3& p, const Joints& joints, const Measures& m) {
    // The way down the leg is measured by height alone. With the joints 0.955, 0.513 and 0.075 the
    // length is 0.88 and the knee lies at about 0.5.
    const float length = joints[0].y - joints[2].y, bend = (joints[0].y - joints[1].y) / length;
    const Vec3 out = p - middle(joints, clamp((joints[0].y - p.y) / length, 0.0f, 1.0f), bend);
    // Full from y 0.52 upwards and fading to nothing at 0.15, so the leg still meets the unchanged
    // foot.
    const float share = float(leg_girth(m)) * soft(0.15f, 0.52f, p.y);
    // The farthest a point may move inwards: at x 0.05 that is -0.048, which leaves it at 0.002,
    // just short of the middle.
    const float inmost = std::min(0.0f, 0.002f - p.x);  // never into the other one
    return {std::max(out.x * share, inmost), 0, 0.9f * out.z * share};
}

Vec3 arm(const Vec3& p, const Joints& joints, const Measures& m) {
    const Vec3 way = joints[2] - joints[0];
    // length is the square of the distance from first to last joint, so that dividing a dot
    // product with way by it gives a share from 0 to 1.
    const float length = glm::dot(way, way), bend = glm::dot(joints[1] - joints[0], way) / length;
    const float share = clamp(glm::dot(p - joints[0], way) / length, 0.0f, 1.0f);
    const double girth = held(0.25 * m[MUSCLE] + 0.12 * m[MASS], -0.18, 0.26);
    // The edges are given in reverse: the result is 1 up to the elbow and falls to 0 at the wrist.
    const float felt = float(girth) * soft(1, bend, share);  // less and less to the wrist
    // Taking out the part along the arm lets it grow in girth without getting longer.
    return slide(p - middle(joints, share, bend), glm::normalize(way)) * felt;
}

Vec3 head(const Vec3& p, const Measures& m) {
    // face is 0 behind z 0.035, which keeps the features' changes off the back of the head. side
    // lets one bell serve both eyes, brows or cheeks.
    const float face = soft(0.035f, 0.1f, p.z), up = soft(1.53f, 1.63f, p.y), side = std::abs(p.x);
    const float nose = bell(p.x, 0, 0.03f) * bell(p.y, 1.679f, 0.038f) * face;
    const float eye = bell(side, 0.04f, 0.026f) * bell(p.y, 1.71f, 0.022f) * face;
    const float brow = bell(p.y, 1.735f, 0.016f) * bell(side, 0.039f, 0.038f) * face;
    const float mouth = bell(p.y, 1.64f, 0.018f) * bell(p.x, 0, 0.05f) * face;
    const float cheek = bell(p.y, 1.67f, 0.035f) * bell(side, 0.057f, 0.03f) * face;
    // A factor for x, so the middle line stays where it is. The skull's width works over the whole
    // upper head, the others within their bells.
    const double wider = held(0.28 * m[HEAD_WIDTH], -0.06, 0.08) * up +
                         held(0.35 * m[JAW], -0.12, 0.15) * bell(p.y, 1.625f, 0.045f) * face +
                         held(0.65 * m[NOSE_WIDTH], -0.16, 0.25) * nose +
                         held(0.44 * m[MOUTH_WIDTH], -0.12, 0.14) * mouth;
    // The first term scales the eye about its centre at 0.04, the second moves it sideways as a
    // whole.
    const double eyes_out = (side - 0.04) * held(0.35 * m[EYE_SIZE], -0.08, 0.1) +
                            held(0.015 * m[EYE_SPACING], -0.002, 0.002);
    // Terms with a difference in y stretch about that height; the others shift their feature up or
    // down by a held distance.
    const double higher = (p.y - 1.68) * held(0.2 * m[HEAD_HEIGHT], -0.04, 0.05) * up +
                          held(0.028 * m[CHIN], -0.007, 0.006) * bell(p.y, 1.602f, 0.035f) * face +
                          held(0.017 * m[NOSE_HEIGHT], -0.004, 0.004) * nose +
                          (p.y - 1.71) * held(0.42 * m[EYE_SIZE], -0.1, 0.12) * eye +
                          held(0.014 * m[BROW], -0.003, 0.003) * brow;
    return {float(p.x * wider + eyes_out * eye), float(higher),
            float(held(0.02 * m[CHEEKS], -0.005, 0.007) * cheek + held(0.031 * m[NOSE_LENGTH], -0.005, 0.007) * nose)};
}

}  // namespace

// The share by which a leg grows about its middle line. With LEGS at 1 and the others at 0, the
// 0.35 is held to about 0.25.
double leg_girth(const Measures& m) { return held(0.35 * m[LEGS] + 0.18 * m[MASS] + 0.1 * m[MUSCLE], -0.2, 0.3); }

// The forms are written for the left half, where x is not negative. A point at x -0.1 is worked
// out at 0.1 and its sideways shift turned back, so both halves stay symmetrical. Every part
// starts from the same resting point, so the order of the sums does not matter.
Vec3 sculpt_point(const Vec3& at_rest, const Influence& influence, const Limbs& limbs, const Measures& measures) {
    constexpr float FELT = 0.0001f;
    const float side = at_rest.x < 0 ? -1.0f : 1.0f;
    const Vec3 left(at_rest.x * side, at_rest.y, at_rest.z);
    Vec3 moved(0.0f);
    if (influence.head > FELT) moved += head(left, measures) * influence.head;
    if (influence.trunk > FELT) moved += trunk(left, measures) * influence.trunk;
    if (influence.legs > FELT) moved += leg(left, limbs.leg, measures) * influence.legs;
    if (influence.arms > FELT) moved += arm(left, limbs.arm, measures) * influence.arms;
    return at_rest + Vec3(moved.x * side, moved.y, moved.z);
}

// --- what is known

namespace {

struct Known {
    uint64_t mesh, skin;
    Measures measures;
    std::shared_ptr<Mesh> made;
};
std::deque<Known> known;  // the oldest first
// When the store is full the oldest entry leaves it; a mesh that somebody still holds lives on
// through its shared pointer.
constexpr size_t MOST_KNOWN = 160;

std::shared_ptr<Mesh> find(uint64_t mesh, uint64_t skin, const Measures& measures) {
    const auto found = std::ranges::find_if(known, [&](const Known& entry) {
        // All three must match: the same mesh under another skin may hang on other bones and so
        // move differently.
        return entry.mesh == mesh && entry.skin == skin && entry.measures == measures;
    });
    return found == known.end() ? nullptr : found->made;
}

// --- jobs

std::vector<Influence> influences(const Skin& skin, const Skeleton* skeleton) {
    // One entry for each bind in the same order, as the surfaces' bone numbers index this list.
    std::vector<Influence> all;
    for (const Skin::Bind& bind : skin.binds) {
        const bool known = skeleton && bind.bone_index >= 0 && bind.bone_index < skeleton->bone_count();
        // A bind without a name takes that of the bone it points to, if the skeleton has such a
        // bone.
        const bool by_place = bind.bone.empty() && known;
        const std::string& bone = by_place ? skeleton->bone_name(bind.bone_index) : bind.bone;
        // A bone that matches none of the names below keeps zeros and holds its share of a vertex
        // still.
        Influence& of = all.emplace_back();
        if (bone == "Head") of.head = 1;
        if (bone == "Pelvis" || bone == "Spine" || bone == "Chest") of.trunk = 1;
        if (bone.starts_with("Clavicle.")) of.trunk = 0.6f;
        if (bone.starts_with("Thigh.") || bone.starts_with("Shin.")) of.legs = 1;
        if (bone.starts_with("UpperArm.") || bone.starts_with("Forearm.")) of.arms = 1;
    }
    return all;
}

Limbs limbs_of(const Skeleton* skeleton) {
    // Places for the left limbs, used joint by joint wherever the skeleton is absent or lacks the
    // bone.
    Limbs limbs{{{{0.19f, 1.425f, -0.01f}, {0.41f, 1.23f, 0.018f}, {0.577f, 1.09f, 0.177f}}},
                {{{0.095f, 0.955f, 0}, {0.1475f, 0.513f, 0.035f}, {0.2f, 0.075f, 0.025f}}}};
    const auto look_up = [&](Joints& joints, std::array<const char*, 3> names) {
        for (size_t i = 0; skeleton && i < 3; ++i) {
            const int bone = skeleton->find_bone(names[i]);
            if (bone >= 0) joints[i] = skeleton->global_rest(bone).origin;
        }
    };
    look_up(limbs.arm, {"UpperArm.L", "Forearm.L", "Hand.L"});
    look_up(limbs.leg, {"Thigh.L", "Shin.L", "Foot.L"});
    return limbs;
}

// Hands, feet and what is worn on them keep their size.
bool moves(const Surface& surface, const std::vector<Influence>& binds) {
    for (size_t slot = 0; slot < surface.bones.size(); ++slot) {
        if (surface.weights[slot] <= 0 || surface.bones[slot] >= binds.size()) continue;
        const Influence& bind = binds[surface.bones[slot]];
        // One vertex with weight on a moving bone is enough.
        if (bind.head + bind.trunk + bind.legs + bind.arms > 0) return true;
    }
    return false;
}

}  // namespace

void prepare(std::vector<Job>& jobs, const Part& part, const Measures& measures) {
    const auto& [mesh, hung, skeleton] = part;
    // Default measures mean the body as it is, so there is nothing to make.
    if (!mesh || !hung || measures == Measures{}) return;
    const std::vector<Influence> binds = influences(*hung, skeleton);
    if (std::ranges::none_of(mesh->surfaces, [&](const Surface& surface) { return moves(surface, binds); })) return;
    const uint64_t skin = hung->id();
    const auto same = [&](const Job& job) {
        return job.mesh == part.mesh && job.skin == skin && job.measures == measures;
    };
    // The same shape is neither made again when it is stored nor queued twice in one list.
    if (find(mesh->id(), skin, measures) || std::ranges::any_of(jobs, same)) return;
    Job& job = jobs.emplace_back(Job{mesh, skin, measures, limbs_of(skeleton), binds, {}});
    for (const Surface& surface : mesh->surfaces) {
        // The work reads these copies; keep alone goes back to the mesh, for everything else that
        // belongs to it.
        Surface& copy = job.surfaces.emplace_back();
        copy.positions = surface.positions;
        copy.normals = surface.normals;
        copy.tangents = surface.tangents;
        copy.indices = surface.indices;
        copy.weights_per_vertex = surface.weights_per_vertex;
        copy.bones = surface.bones;
        copy.weights = surface.weights;
    }
}

std::vector<Surfaces> build(std::span<const Job> jobs) {
    Slices all(jobs);
    // Each step may take up to about a second, so this repeats until all jobs are done.
    while (!all.step(1)) {}
    return std::move(all.done);
}

void keep(std::span<const Job> jobs, std::vector<Surfaces> done) {
    for (size_t i = 0; i < done.size(); ++i) {
        const Job& job = jobs[i];
        // Another batch may have stored the same shape since this job was prepared; the first one
        // stays.
        if (find(job.mesh->id(), job.skin, job.measures)) continue;
        // The vertex data goes into a copy, so bodies that show the source mesh keep their shape.
        const auto made = job.mesh->copy();
        for (size_t at = 0; at < made->surfaces.size(); ++at) {
            Surface& surface = made->surfaces[at];
            surface.positions = std::move(done[i][at].positions);
            surface.normals = std::move(done[i][at].normals);
            surface.tangents = std::move(done[i][at].tangents);
            surface.shapes.clear();
        }
        made->surfaces_changed();
        known.push_back({job.mesh->id(), job.skin, job.measures, made});
        if (known.size() > MOST_KNOWN) known.pop_front();
    }
}

std::shared_ptr<Mesh> sculpted(const Part& part, const Measures& measures) {
    if (!part.mesh || !part.skin || measures == Measures{}) return part.mesh;
    std::vector<Job> jobs;
    prepare(jobs, part, measures);
    if (!jobs.empty()) keep(jobs, build(jobs));
    const auto made = find(part.mesh->id(), part.skin->id(), measures);
    // The unchanged mesh is the answer when no surface moves, since prepare then adds no job.
    return made ? made : part.mesh;
}

// --- the work

// One surface, some vertices or triangles at a time.
class SurfaceWork {
public:
    SurfaceWork(const Job& job, const Surface& source) : _job(job), _source(source), made(source) {}
    const Job& _job;
    const Surface& _source;
    Surface made;

    bool advance() {  // true: finished
        constexpr size_t AT_ONCE = 64;
        // Up to 64 vertices or triangles a call, and moving on to the next phase uses up one turn
        // too. The phases cannot overlap: triangles need all moved corners, and normals need the
        // full sums round their place. A surface without vertices just runs through.
        for (size_t i = 0; i < AT_ONCE && _phase < 3; ++i) {
            const size_t count = _phase == 1 ? _source.triangle_count() : _source.positions.size();
            if (_next == count) {
                ++_phase;
                _next = 0;
            } else if (_phase == 0) {
                _move(_next++);
            } else if (_phase == 1) {
                _measure(_next++);
            } else {
                _turn(_next++);
            }
        }
        return _phase == 3;
    }

private:
    void _move(size_t vertex) {
        const Vec3& at = _source.positions[vertex];
        Influence sum;
        for (size_t slot = vertex * _slots; slot < (vertex + 1) * _slots; ++slot) {
            // A bone number beyond the skin's binds adds nothing.
            if (_source.bones[slot] >= _job.binds.size()) continue;
            const Influence& bind = _job.binds[_source.bones[slot]];
            const float weight = _source.weights[slot];
            sum.head += bind.head * weight;
            sum.trunk += bind.trunk * weight;
            sum.legs += bind.legs * weight;
            sum.arms += bind.arms * weight;
        }
        made.positions[vertex] = sculpt_point(at, sum, _job.limbs, _job.measures);
        // A new place gets the next free number and the line below adds its entry; a vertex at a
        // known place gets the old number. Three vertices at A, A and B get 0, 0 and 1. Vertices
        // must come in order, because _place is filled by appending.
        _place.push_back(_places.try_emplace({at.x, at.y, at.z}, uint32_t(_facing.size())).first->second);
        if (_place.back() == _facing.size()) _facing.emplace_back();
    }
    void _measure(size_t triangle) {
        // Without indices each three vertices in a row form a triangle: triangle 2 has the corners
        // 6, 7 and 8.
        std::array<size_t, 3> corner;
        for (size_t i = 0; i < 3; ++i)
            corner[i] = _source.indices.empty() ? triangle * 3 + i : _source.indices[triangle * 3 + i];
        const auto facing = [&](const std::vector<Vec3>& points) {
            // The length of this product is twice the triangle's area, so large triangles count
            // for more in the sums.
            return glm::cross(points[corner[1]] - points[corner[0]], points[corner[2]] - points[corner[0]]);
        };
        const Vec3 before = facing(_source.positions), now = facing(made.positions);
        for (const size_t vertex : corner) {
            _facing[_place[vertex]].before += before;
            _facing[_place[vertex]].now += now;
        }
    }
    void _turn(size_t vertex) {
        constexpr float FLAT = 1e-18f;
        const Facing& facing = _facing[_place[vertex]];
        if (vertex >= made.normals.size()) return;
        Vec3& normal = made.normals[vertex];
        // The old normal is turned by the arc between the two sums instead of being replaced,
        // which keeps its own deviation from the facets. Sums close to zero have no direction to
        // normalize, and the normal then stays.
        if (glm::dot(facing.before, facing.before) > FLAT && glm::dot(facing.now, facing.now) > FLAT)
            normal = glm::normalize(shortest_arc(glm::normalize(facing.before), glm::normalize(facing.now)) * normal);
        if (vertex >= made.tangents.size()) return;
        Vec4& tangent = made.tangents[vertex];
        // Brings the tangent back to a right angle with the turned normal. If nothing is left of
        // it the old direction stays, and w keeps its handedness.
        tangent = Vec4(normalized_or(slide(Vec3(tangent), normal), Vec3(tangent)), tangent.w);
    }

    // Members are initialized in the order of declaration, so this has to stand below _source.
    const size_t _slots = size_t(_source.weights_per_vertex);
    int _phase = 0;  // vertices move, triangles are measured, normals turn
    size_t _next = 0;
    // Vertices that lie in one place turn as one: no seam shows.
    std::map<std::array<float, 3>, uint32_t> _places;
    std::vector<uint32_t> _place;
    struct Facing {
        Vec3 before{0.0f}, now{0.0f};  // sums of the triangles round a place, by area
    };
    std::vector<Facing> _facing;
};

bool Slices::step(double seconds) {
    using Clock = std::chrono::steady_clock;
    // The time is checked after each piece. A call with 0 seconds therefore still gets one piece
    // done, and any call may run over by one.
    const auto until = Clock::now() + std::chrono::duration<double>(seconds);
    while (_job < _jobs.size()) {
        _advance();
        if (Clock::now() >= until) break;
    }
    return _job == _jobs.size();
}

void Slices::_advance() {
    const Job& job = _jobs[_job];
    // Opens the list for this job before its surfaces are looked at, so a job without any still
    // gets an entry and done stays parallel to the jobs.
    if (done.size() == _job) done.emplace_back();
    Surfaces& made = done.back();
    // The number of finished surfaces is also the index of the next one.
    if (made.size() == job.surfaces.size()) {
        ++_job;
        return;
    }
    // The work refers to the job and its surface in place, so neither may move or go away until it
    // is finished.
    if (!_work) _work = std::make_shared<SurfaceWork>(job, job.surfaces[made.size()]);
    if (!_work->advance()) return;
    made.push_back(std::move(_work->made));
    _work = nullptr;
}

}  // namespace body_sculpt
