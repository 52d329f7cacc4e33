/*
 * Builds a tree of nodes from a binary glTF model. read_model() parses the bytes, then a Reader
 * works in a fixed order: parents, bones, plain nodes and skeletons, skinned meshes, clips.
 * Skinned meshes wait in _skinned until all skeletons stand. Meshes, skins, materials and textures
 * are made at first use and kept by their index, so nodes of the model share them, and
 * shared_picture() shares pictures between models. Damage found deep down sets _damaged, and
 * read() then gives nothing back.
 */
#include "engine/visual/gltf_reader.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>
#include <numeric>
#include <set>

#include "engine/anim/animation_player.h"
#include "engine/io/codecs.h"
#include "engine/visual/gltf_accessor.h"
#include "engine/visual/loaded_pictures.h"

namespace engine::gltf {

namespace {

template <class V>
std::vector<V> vectors(const std::vector<float>& numbers) {
    constexpr size_t width = size_t(V::length());
    // Numbers that do not fill a last vector are left out: 7 numbers make two of three.
    std::vector<V> result(numbers.size() / width);
    for (size_t i = 0; i < result.size(); ++i) {
        for (size_t k = 0; k < width; ++k) result[i][glm::length_t(k)] = numbers[i * width + k];
    }
    return result;
}

// The library would hand out a picture's bytes unchecked: they are read when a material asks for them.
bool leave_image(tinygltf::Image*, const int, std::string*, std::string*, int, int, const unsigned char*, int, void*) {
    // Saying yes without decoding lets the parse go on. The bytes stay in their buffer view, where
    // texture() fetches them.
    return true;
}

// The same picture lies in several model files: all of them share one texture, as long as one lives.
std::shared_ptr<Texture> shared_picture(Bytes file, bool display_colors, bool repeat, const std::string& path) {
    // Weak pointers, so the table keeps no texture alive. An entry whose texture is gone stays and
    // is filled again at the next request.
    static std::map<std::string, std::weak_ptr<Texture>> known;
    static std::mutex mutex;  // loading threads come here as well
    // The two flags belong to the texture, so the same bytes used as colours and as plain numbers
    // need two textures. The key has to be made before the file is moved away below.
    const std::string key = sha256_hex({reinterpret_cast<const char*>(file.data()), file.size()}) +
                            (display_colors ? 'c' : 'p') + (repeat ? 'r' : 'e');
    {
        const std::lock_guard lock(mutex);
        if (auto texture = known[key].lock()) return texture;
    }
    Error error;
    // Made without the lock, so that other threads need not wait for it. Two threads may therefore
    // make the same texture at once.
    auto texture = Texture::of_file(std::move(file), error);
    if (!texture) return nullptr;
    texture->path = path;
    texture->display_colors = display_colors;
    texture->repeat = repeat;
    const std::lock_guard lock(mutex);
    auto& first = known[key];
    // Whoever came first wins: the later thread throws its own texture away and takes the one
    // already entered, which keeps its path.
    if (auto before = first.lock()) return before;
    first = texture;
    loaded_pictures::add(texture);
    return texture;
}

// Serves for one read() only, as its tables are filled on the way and never emptied. It keeps
// references to the model and the name, so both have to outlive it.
class Reader {
public:
    Reader(tinygltf::Model& file, const std::string& name) : _file(file), _name(name) {}

    std::unique_ptr<Node3D> read(std::string& problem) {
        // find_family() goes first: find_bones() climbs through _parents and would not come to an
        // end in a ring.
        if (!find_family() || !find_bones()) return problem = "its nodes are in disorder", nullptr;
        auto root = std::make_unique<Node3D>(files::path_of(_name).stem().string());
        // Starts from nodes without a parent. Bones are left out here, as they become entries of a
        // skeleton and not nodes.
        for (size_t i = 0; i < _file.nodes.size(); ++i) {
            if (_parents[i] < 0 && !_bones.contains(int(i))) add_node(int(i), *root);
        }
        // Bones without an armature above them hang on one of ours.
        for (const auto& [armature, list] : _bone_lists) {
            if (armature < 0) add_bones(root->make<Skeleton>("Skeleton"), armature);
        }
        // Only now is it known which skeleton each bone went to, and the skeletons made just above
        // may have added to this list.
        for (const int node : _skinned) {
            if (!add_skinned(node)) return problem = "a skin, mesh or picture is damaged", nullptr;
        }
        // Plain nodes do not stop at a bad mesh while they are added, so the flag is looked at
        // once they are all done.
        if (_damaged) return problem = "a mesh or picture is damaged", nullptr;
        add_clips(*root);
        return root;
    }

private:
    const tinygltf::Node& node_of(int index) const { return _file.nodes[size_t(index)]; }
    template <class List>
    static bool has(const List& list, int index) {
        // The format's -1 for "none" fails here just like an index beyond the end.
        return index >= 0 && size_t(index) < list.size();
    }

    bool find_family() {
        _parents.assign(_file.nodes.size(), -1);
        for (size_t i = 0; i < _file.nodes.size(); ++i) {
            for (const int child : _file.nodes[i].children) {
                // A child that does not exist or already has a parent makes the model unreadable,
                // so each node has one parent at most.
                if (!has(_parents, child) || _parents[size_t(child)] >= 0) return false;
                _parents[size_t(child)] = int(i);
            }
        }
        // Nodes 0 and 1 that name each other as children pass the check above, but the climb never
        // reaches -1 and stops at step 257. The limit also bounds how deep holds_mesh(),
        // insert_all() and add_node() call themselves.
        for (size_t i = 0; i < _parents.size(); ++i) {
            int depth = 0;
            for (int above = int(i); above >= 0; above = _parents[size_t(above)]) {
                if (++depth > 256) return false;  // deeper than any model, or a ring
            }
        }
        return true;
    }

    // A node of the skins' lists, what stands between two of them, and what hangs below without a mesh.
    bool find_bones() {
        for (const tinygltf::Skin& skin : _file.skins) {
            for (const int joint : skin.joints) {
                if (!has(_file.nodes, joint)) return false;
                _bones.insert(joint);
            }
        }
        // Goes through a copy: nodes that become bones in the loop need no climb of their own.
        const std::set<int> joints = _bones;
        // What lies between counts only if a bone turns up above. With joints 2 and 5 in the chain
        // 2, 3, 5, the climb from 5 notes 3, meets 2 and makes 3 a bone. With no bone above, the
        // noted nodes stay plain nodes.
        for (const int joint : joints) {
            std::vector<int> between;
            for (int above = _parents[size_t(joint)]; above >= 0; above = _parents[size_t(above)]) {
                if (_bones.contains(above)) {
                    _bones.insert(between.begin(), between.end());
                    break;
                }
                between.push_back(above);
            }
        }
        // Puts a bone's ancestors into the list before the bone itself, since add_bones() needs
        // the parent's number first. A bone already listed is left where it is.
        const auto put_down = [&](auto&& self, int bone, int armature) -> void {
            std::vector<int>& list = _bone_lists[armature];
            if (std::find(list.begin(), list.end(), bone) != list.end()) return;
            const int above = _parents[size_t(bone)];
            if (above >= 0 && _bones.contains(above)) self(self, above, armature);
            list.push_back(bone);
        };
        // Climbs to the first node that is no bone; that one will be the skeleton. A bone with
        // only bones above it gives -1.
        const auto armature_of = [&](int bone) {
            while (bone >= 0 && _bones.contains(bone)) bone = _parents[size_t(bone)];
            return bone;
        };
        // The file's order, as far as parents stand first.
        for (const tinygltf::Skin& skin : _file.skins) {
            for (const int joint : skin.joints) put_down(put_down, joint, armature_of(joint));
        }
        // Ends of chains, which no skin lists, become bones with all that is below them. A branch
        // that holds a mesh anywhere stays out and is attached by add_bones().
        for (size_t i = 0; i < _file.nodes.size(); ++i) {
            const int above = _parents[i];
            if (above >= 0 && _bones.contains(above) && !_bones.contains(int(i)) && !holds_mesh(int(i)))
                insert_all(int(i));
        }
        // Second round for the bones that no skin names. They come after the skins' joints in the
        // lists, unless a joint below has already pulled them in.
        const std::set<int> all = _bones;
        for (const int bone : all) put_down(put_down, bone, armature_of(bone));
        return true;
    }
    bool holds_mesh(int index) const {
        const tinygltf::Node& node = node_of(index);
        return node.mesh >= 0 ||
               std::any_of(node.children.begin(), node.children.end(), [&](int child) { return holds_mesh(child); });
    }
    void insert_all(int index) {
        _bones.insert(index);
        for (const int child : node_of(index).children) insert_all(child);
    }

    // A full matrix goes before separate parts. Parts that are absent keep the defaults of
    // BonePose, and numbers that are not finite become 0.
    Transform place_of(int index) const {
        const tinygltf::Node& node = node_of(index);
        const auto number = [](const std::vector<double>& list, size_t i) {
            return std::isfinite(list[i]) ? float(list[i]) : 0.0f;
        };
        if (node.matrix.size() == 16) {
            const auto column = [&](size_t i) {
                // The matrix lies column by column with four numbers each. The fourth of every
                // column is left out, as a Transform has no use for it.
                return Vec3(number(node.matrix, i * 4), number(node.matrix, i * 4 + 1), number(node.matrix, i * 4 + 2));
            };
            return {Basis(column(0), column(1), column(2)), column(3)};
        }
        BonePose pose;
        if (node.translation.size() == 3)
            pose.position = {number(node.translation, 0), number(node.translation, 1), number(node.translation, 2)};
        if (node.rotation.size() == 4) {
            // The format stores x, y, z, w, while the quaternion's constructor takes w first.
            const Quat turn(number(node.rotation, 3), number(node.rotation, 0), number(node.rotation, 1),
                            number(node.rotation, 2));
            // A rotation of length zero cannot be normalized, so the default stays.
            if (glm::length(turn) > 1e-6f) pose.rotation = glm::normalize(turn);
        }
        if (node.scale.size() == 3) pose.scale = {number(node.scale, 0), number(node.scale, 1), number(node.scale, 2)};
        return pose.transform();
    }

    // What a model carries for who asks for it is hidden in its file.
    static bool shown(const tinygltf::Node& node) {
        const auto found = node.extensions.find("KHR_node_visibility");
        // Only a clear boolean "false" hides a node. An absent or odd entry leaves it visible.
        if (found == node.extensions.end() || !found->second.Has("visible")) return true;
        const tinygltf::Value& visible = found->second.Get("visible");
        return !visible.IsBool() || visible.Get<bool>();
    }

    void add_node(int index, Node3D& parent) {
        const tinygltf::Node& node = node_of(index);
        // Put off until the skeletons stand. Its own place is not read, because the bones decide
        // where a skinned mesh shows.
        if (node.mesh >= 0 && has(_file.skins, node.skin)) return _skinned.push_back(index);
        std::unique_ptr<Node3D> made;
        // The node above the topmost bones becomes the Skeleton itself, so the bones' places stay
        // relative to it.
        const bool armature = _bone_lists.contains(index);
        if (armature) {
            made = std::make_unique<Skeleton>();
        } else if (node.mesh >= 0) {
            made = std::make_unique<MeshInstance>(mesh(node.mesh, 0));
        } else {
            made = std::make_unique<Node3D>();
        }
        made->name = node.name;
        made->visible = shown(node);
        made->set_transform(place_of(index));
        // The node belongs to its parent from here on; the reference stays good for adding what is
        // below.
        Node3D& added = parent.add(std::move(made));
        if (armature) add_bones(static_cast<Skeleton&>(added), index);
        // Children that are bones were taken in by add_bones() already.
        for (const int child : node.children) {
            if (!_bones.contains(child)) add_node(child, added);
        }
    }

    // Makes the bones first, then hangs on them what is no bone. The list has parents before
    // children, so places already knows a bone's parent when its turn comes.
    void add_bones(Skeleton& skeleton, int armature) {
        std::map<int, int> places;
        for (const int bone : _bone_lists[armature]) {
            // For a topmost bone the parent is the armature or -1. Neither is in places, so the
            // bone gets -1 as its parent.
            const auto above = places.find(_parents[size_t(bone)]);
            places[bone] =
                skeleton.add_bone(node_of(bone).name, above == places.end() ? -1 : above->second, place_of(bone));
            _skeletons[bone] = &skeleton;
        }
        // A bone's node may carry a mesh of its own. With a skin it waits for add_skinned();
        // without one it follows the bone through an attachment of the bone's name, as do children
        // that are no bones.
        for (const int bone : _bone_lists[armature]) {
            if (const tinygltf::Node& node = node_of(bone); node.mesh >= 0) {
                if (has(_file.skins, node.skin)) _skinned.push_back(bone);
                else
                    skeleton.add(std::make_unique<BoneAttachment>(node.name))
                        .make<MeshInstance>(node.name, mesh(node.mesh, 0));
            }
            for (const int child : node_of(bone).children) {
                if (!_bones.contains(child))
                    add_node(child, skeleton.add(std::make_unique<BoneAttachment>(node_of(bone).name)));
            }
        }
    }

    bool add_skinned(int index) {
        const tinygltf::Node& node = node_of(index);
        const tinygltf::Skin& file_skin = _file.skins[size_t(node.skin)];
        if (file_skin.joints.empty()) return false;
        std::shared_ptr<Skin>& skin = _skins[node.skin];
        // The first joint decides the skeleton for the whole skin. A joint that no skeleton took
        // in gives a null pointer here and fails the model.
        Skeleton* const found = _skeletons[file_skin.joints.front()];
        if (!found) return false;
        Skeleton& skeleton = *found;
        // Filled once for each skin: further meshes with the same skin share it.
        if (!skin) {
            skin = std::make_shared<Skin>();
            const auto matrices = read_floats(_file, file_skin.inverseBindMatrices, 16);
            // Having no matrices is allowed, and each bind then keeps the default Transform.
            // Matrices that are named but unreadable or too few for the joints are damage.
            if (file_skin.inverseBindMatrices >= 0 && (!matrices || matrices->size() < file_skin.joints.size() * 16))
                return false;
            for (size_t i = 0; i < file_skin.joints.size(); ++i) {
                Transform inverse_rest;
                if (matrices) {
                    const float* m = &(*matrices)[i * 16];
                    // Sixteen numbers a joint, column by column. Numbers 3, 7, 11 and 15 are the
                    // bottom row and are skipped.
                    inverse_rest = {Basis(Vec3(m[0], m[1], m[2]), Vec3(m[4], m[5], m[6]), Vec3(m[8], m[9], m[10])),
                                    Vec3(m[12], m[13], m[14])};
                }
                const std::string& bone = node_of(file_skin.joints[i]).name;
                skin->binds.push_back({bone, skeleton.find_bone(bone), inverse_rest});
            }
        }
        // The number of binds goes along so that mesh() can check the bones its vertices name.
        auto instance = std::make_unique<MeshInstance>(mesh(node.mesh, skin->binds.size()));
        if (!instance->mesh) return false;
        instance->name = node.name;
        instance->visible = shown(node);
        instance->skin = skin;
        skeleton.add(std::move(instance));
        return true;
    }

    // bind_count is 0 for a mesh without a skin. Gives null for a bad mesh, and for every mesh
    // asked for after damage was found anywhere.
    std::shared_ptr<Mesh> mesh(int index, size_t bind_count) {
        if (!has(_file.meshes, index)) return _damaged = true, nullptr;
        std::shared_ptr<Mesh>& mesh = _meshes[index];
        if (!mesh) {
            const tinygltf::Mesh& from = _file.meshes[size_t(index)];
            mesh = std::make_shared<Mesh>();
            mesh->name = from.name;
            mesh->path = _name + "::" + from.name;
            for (const tinygltf::Primitive& part : from.primitives) {
                // Points, lines and fans are passed over without counting as damage.
                if (part.mode != TINYGLTF_MODE_TRIANGLES && part.mode != TINYGLTF_MODE_TRIANGLE_STRIP) continue;
                if (!add_surface(*mesh, from, part)) _damaged = true;
            }
        }
        // Checked at each request and not only when the mesh is made, as the same mesh may be used
        // with another skin. With 20 binds, bone 19 is the last that passes.
        for (const Surface& surface : mesh->surfaces) {
            if (bind_count && std::any_of(surface.bones.begin(), surface.bones.end(),
                                          [&](uint16_t bone) { return bone >= bind_count; }))
                _damaged = true;
        }
        return _damaged ? nullptr : mesh;
    }

    // Reads one primitive into a surface. It reaches the mesh only at the end, so a failure on the
    // way leaves no half surface behind.
    bool add_surface(Mesh& mesh, const tinygltf::Mesh& from, const tinygltf::Primitive& part) {
        Surface surface;
        surface.material = material(part.material);
        surface.name = surface.material->name;
        surface.strip = part.mode == TINYGLTF_MODE_TRIANGLE_STRIP;
        // An attribute that is absent gives an empty list, which is fine for most. One that is
        // named but unreadable sets _damaged.
        const auto list = [&](const std::map<std::string, int>& attributes, const std::string& name, int parts) {
            const auto at = attributes.find(name);
            std::optional<std::vector<float>> found;
            if (at != attributes.end() && !(found = read_floats(_file, at->second, parts))) _damaged = true;
            return found.value_or(std::vector<float>());
        };
        surface.positions = vectors<Vec3>(list(part.attributes, "POSITION", 3));
        // The positions set the number of vertices; every other list is measured against it.
        const size_t count = surface.positions.size();
        if (!count) return false;
        surface.normals = vectors<Vec3>(list(part.attributes, "NORMAL", 3));
        surface.tangents = vectors<Vec4>(list(part.attributes, "TANGENT", 4));
        surface.uvs = vectors<Vec2>(list(part.attributes, "TEXCOORD_0", 2));
        read_colors(surface, part);
        if (part.indices >= 0) {
            auto indices = read_whole(_file, part.indices, 1);
            // An index beyond the vertices would make the later steps read outside the lists.
            if (!indices || std::any_of(indices->begin(), indices->end(), [&](uint32_t i) { return i >= count; }))
                return false;
            surface.indices = std::move(*indices);
        }
        // Cuts off an unfinished triangle: 10 indices become 9. In a strip every index after the
        // second makes a triangle, so nothing is cut.
        if (!surface.strip) surface.indices.resize(surface.indices.size() / 3 * 3);
        const bool fits = (surface.normals.empty() || surface.normals.size() == count) &&
                          (surface.tangents.empty() || surface.tangents.size() == count) &&
                          (surface.uvs.empty() || surface.uvs.size() == count) &&
                          (surface.colors.empty() || surface.colors.size() == count);
        if (!fits || !read_weights(surface, part)) return false;

        for (size_t i = 0; i < part.targets.size(); ++i) {
            Surface::Shape shape{shape_name(from, i), vectors<Vec3>(list(part.targets[i], "POSITION", 3)),
                                 vectors<Vec3>(list(part.targets[i], "NORMAL", 3))};
            // A shape must move every vertex, so its positions are required. Its normals may be
            // absent, but not of another number.
            if (shape.positions.size() != count || (!shape.normals.empty() && shape.normals.size() != count))
                return false;
            surface.shapes.push_back(std::move(shape));
        }
        // Normals come first, then tangents, which are made only where a normal map asks for them.
        if (surface.normals.empty()) surface.generate_normals();
        const auto* standard = dynamic_cast<const StandardMaterial*>(surface.material.get());
        if (surface.tangents.empty() && standard && standard->normal_texture) surface.generate_tangents();
        // Reorders triangles so that the graphics card can reuse vertices it has just worked out.
        // A strip is left alone: its order is what makes its triangles.
        if (!surface.strip && surface.indices.size() > 3) {
            meshopt_optimizeVertexCache(surface.indices.data(), surface.indices.data(), surface.indices.size(), count);
        }
        surface.generate_lods();
        mesh.surfaces.push_back(std::move(surface));
        return true;
    }

    void read_colors(Surface& surface, const tinygltf::Primitive& part) {
        const auto at = part.attributes.find("COLOR_0");
        if (at == part.attributes.end()) return;
        // Colours come with three or four numbers. Anything but three is read as four, and
        // read_floats() refuses what does not match. Without a fourth number the colour is opaque.
        const int parts =
            has(_file.accessors, at->second) && _file.accessors[size_t(at->second)].type == TINYGLTF_TYPE_VEC3 ? 3 : 4;
        const auto numbers = read_floats(_file, at->second, parts);
        if (!numbers) return void(_damaged = true);
        for (size_t i = 0; i + size_t(parts) <= numbers->size(); i += size_t(parts)) {
            const float* c = &(*numbers)[i];
            surface.colors.push_back(Color::of_linear({c[0], c[1], c[2]}, parts == 4 ? c[3] : 1).vec4());
        }
    }

    bool read_weights(Surface& surface, const tinygltf::Primitive& part) {
        const size_t count = surface.positions.size();
        // A second set of joints means eight bones a vertex, the first alone four, and none means
        // the surface has no skin.
        const int width = part.attributes.contains("JOINTS_1") ? 8 : part.attributes.contains("JOINTS_0") ? 4 : 0;
        if (!width) return true;
        surface.weights_per_vertex = width;
        surface.bones.resize(count * size_t(width));
        surface.weights.resize(count * size_t(width));
        for (int set = 0; set < width / 4; ++set) {
            const auto joints = part.attributes.find("JOINTS_" + std::to_string(set)),
                       shares = part.attributes.find("WEIGHTS_" + std::to_string(set));
            if (joints == part.attributes.end() || shares == part.attributes.end()) return false;
            const auto bones = read_whole(_file, joints->second, 4);
            const auto weights = read_floats(_file, shares->second, 4);
            if (!bones || !weights || bones->size() != count * 4 || weights->size() != count * 4) return false;
            for (size_t i = 0; i < count * 4; ++i) {
                // Lays the sets side by side for each vertex. With width 8, entry 6 of set 1 is
                // vertex 1, part 2: 1 * 8 + 4 + 2 = 14.
                const size_t to = i / 4 * size_t(width) + size_t(set) * 4 + i % 4;
                const float weight = std::max((*weights)[i], 0.0f);
                // A bone without weight becomes 0, so that a stray number there does not fail the
                // check in mesh(). Numbers above 65535 stop at 65535; cut to 16 bits, 65536 would
                // turn into 0 and pass as a valid bone.
                surface.bones[to] = weight > 0 ? uint16_t(std::min((*bones)[i], 65535u)) : uint16_t(0);
                surface.weights[to] = weight;
            }
        }
        // Makes the shares of each vertex add up to 1: 2, 1, 1, 0 become 0.5, 0.25, 0.25, 0. A
        // vertex without any weight would collapse to a point, so it follows bone 0 entirely; its
        // bones were all set to 0 above.
        for (size_t vertex = 0; vertex < count; ++vertex) {
            float* weights = &surface.weights[vertex * size_t(width)];
            const float sum = std::accumulate(weights, weights + width, 0.0f);
            if (sum > 0) {
                for (int i = 0; i < width; ++i) weights[i] /= sum;
            } else {
                weights[0] = 1;
            }
        }
        return true;
    }

    static std::string shape_name(const tinygltf::Mesh& mesh, size_t index) {
        // Names of blend shapes have no place of their own in the format; exporters put them in
        // the mesh's extras. Without a name there, the first shape is Shape0.
        if (mesh.extras.IsObject() && mesh.extras.Has("targetNames")) {
            const tinygltf::Value& names = mesh.extras.Get("targetNames");
            if (names.IsArray() && index < names.ArrayLen() && names.Get(int(index)).IsString())
                return names.Get(int(index)).Get<std::string>();
        }
        return "Shape" + std::to_string(index);
    }

    std::shared_ptr<Texture> texture(int index, bool display_colors) {
        // No texture is a normal answer for a material that names none, so this is not damage.
        if (!has(_file.textures, index)) return nullptr;
        const tinygltf::Texture& from = _file.textures[size_t(index)];
        if (!has(_file.images, from.source)) return nullptr;
        // Kept by picture and use: one picture read as colours and as numbers makes two entries.
        std::shared_ptr<Texture>& texture = _textures[{from.source, display_colors}];
        if (!texture) {
            const tinygltf::Image& image = _file.images[size_t(from.source)];
            // Without a sampler the format's default is to repeat. Only the horizontal wrap is
            // looked at, and mirrored repeat counts as repeat.
            const bool repeat = !has(_file.samplers, from.sampler) ||
                                _file.samplers[size_t(from.sampler)].wrapS != TINYGLTF_TEXTURE_WRAP_CLAMP_TO_EDGE;
            texture =
                shared_picture(read_bytes(_file, image.bufferView), display_colors, repeat, _name + "::" + image.name);
            if (!texture) _damaged = true;
        }
        return texture;
    }

    std::shared_ptr<Material> material(int index) {
        // Index -1 has an entry as well, so all parts without a material share one plain default.
        std::shared_ptr<Material>& known = _materials[index];
        if (known) return known;
        auto made = std::make_shared<StandardMaterial>();
        known = made;
        if (!has(_file.materials, index)) return made;
        const tinygltf::Material& from = _file.materials[size_t(index)];
        const auto& surface = from.pbrMetallicRoughness;
        made->name = from.name;
        // The file's factors are linear light, hence of_linear(), here and for the emission.
        if (const auto& c = surface.baseColorFactor; c.size() == 4)
            made->albedo = Color::of_linear(Vec3(c[0], c[1], c[2]), float(c[3]));
        // Albedo and emission pictures hold colours. Normal and roughness pictures hold
        // measurements, which a colour conversion would bend, so they are asked for with false.
        made->albedo_texture = texture(surface.baseColorTexture.index, true);
        made->normal_texture = texture(from.normalTexture.index, false);
        made->normal_scale = float(from.normalTexture.scale);
        made->roughness = float(surface.roughnessFactor);
        made->metallic = float(surface.metallicFactor);
        made->roughness_texture = texture(surface.metallicRoughnessTexture.index, false);
        if (const auto& e = from.emissiveFactor; e.size() == 3)
            made->emission = Color::of_linear(Vec3(e[0], e[1], e[2]));
        made->emission_texture = texture(from.emissiveTexture.index, true);
        made->cull = from.doubleSided ? Cull::none : Cull::back;
        made->blend = from.alphaMode == "MASK"    ? Blend::cut_out
                      : from.alphaMode == "BLEND" ? Blend::alpha
                                                  : Blend::opaque;
        made->cut_at = float(from.alphaCutoff);
        // The extension's presence is enough; it has nothing inside to read.
        made->unshaded = from.extensions.contains("KHR_materials_unlit");
        return made;
    }

    void add_clips(Node3D& root) {
        // A model without animations gets no player node.
        if (_file.animations.empty()) return;
        AnimationPlayer& player = root.make<AnimationPlayer>("AnimationPlayer");
        for (const tinygltf::Animation& from : _file.animations) {
            auto clip = std::make_shared<Clip>();
            clip->name = from.name;
            // A channel without a valid sampler or node is skipped, and the rest of the clip
            // stays.
            for (const tinygltf::AnimationChannel& channel : from.channels) {
                if (has(from.samplers, channel.sampler) && has(_file.nodes, channel.target_node))
                    add_track(*clip, from.samplers[size_t(channel.sampler)], channel);
            }
            clip->loop = clip->ends_as_it_begins();  // the format has no word for it
            player.add_clip(std::move(clip));
        }
    }

    // Turns one channel into a track that finds its target by name. Whatever does not fit leaves
    // the clip without this track but does not fail the model.
    void add_track(Clip& clip, const tinygltf::AnimationSampler& sampler, const tinygltf::AnimationChannel& channel) {
        Track track;
        track.bone = node_of(channel.target_node).name;
        if (channel.target_path == "rotation") track.kind = Track::Kind::rotation;
        else if (channel.target_path == "translation") track.kind = Track::Kind::position;
        else if (channel.target_path == "scale") track.kind = Track::Kind::scale;
        else return;
        const int parts = track.kind == Track::Kind::rotation ? 4 : 3;
        const bool curved = sampler.interpolation == "CUBICSPLINE";
        const auto times = read_floats(_file, sampler.input, 1), values = read_floats(_file, sampler.output, parts);
        // A cubic key holds three values: the tangent coming in, the value, the tangent going out.
        // Only the middle one is kept. For a rotation an entry is 12 numbers, so the value of key
        // 1 begins at 12 + 4 = 16.
        const size_t entry = size_t(parts) * (curved ? 3 : 1);
        if (!times || !values || values->size() < times->size() * entry ||
            !std::is_sorted(times->begin(), times->end()))
            return;
        for (size_t i = 0; i < times->size(); ++i) {
            const float* v = &(*values)[i * entry + (curved ? size_t(parts) : 0)];
            const Vec4 value(v[0], v[1], v[2], parts == 4 ? v[3] : 0.0f);
            // A step becomes a second key with the old value just before the new one. Keys at 0
            // and 1 give 0, 0.9999 and 1. The max() keeps times in order when two keys lie closer
            // than that.
            if (sampler.interpolation == "STEP" && i > 0) {
                track.times.push_back(std::max((*times)[i] - 1e-4f, track.times.back()));
                track.values.push_back(track.values.back());
            }
            track.times.push_back((*times)[i]);
            track.values.push_back(value);
        }
        // times is never empty here, as read_floats() refuses a list without entries. The clip
        // lasts as long as its longest track.
        clip.length = std::max(clip.length, double(track.times.back()));
        clip.tracks.push_back(std::move(track));
    }

    tinygltf::Model& _file;
    const std::string& _name;
    // Once set it stays set, and mesh() gives only null from then on.
    bool _damaged = false;
    // Parents by node index, -1 at the top; and the nodes with a skinned mesh that wait for
    // add_skinned().
    std::vector<int> _parents, _skinned;
    std::set<int> _bones;
    std::map<int, std::vector<int>> _bone_lists;  // by the armature's node, -1: none
    // The pointers do not own: the skeletons belong to the tree that read() is building.
    std::map<int, Skeleton*> _skeletons;          // by the bone's node
    std::map<int, std::shared_ptr<Mesh>> _meshes;
    std::map<int, std::shared_ptr<Skin>> _skins;
    std::map<int, std::shared_ptr<Material>> _materials;
    std::map<std::pair<int, bool>, std::shared_ptr<Texture>> _textures;
};

}  // namespace

std::unique_ptr<Node3D> read_model(const Bytes& glb, const std::string& name, std::string& problem) {
    tinygltf::Model file;
    // The library throws on some damaged texts.
    try {
        tinygltf::TinyGLTF parser;
        parser.SetImageLoader(leave_image, nullptr);
        std::string warning;
        // The limit of 1 GiB also keeps the size whole when it is cast to unsigned for the parser.
        if (glb.size() > size_t(1) << 30 ||
            !parser.LoadBinaryFromMemory(&file, &problem, &warning, glb.data(), unsigned(glb.size()))) {
            // The parser may report several lines; only the first is kept as the problem.
            problem = problem.substr(0, problem.find('\n'));
            if (problem.empty()) problem = "no model";
            return nullptr;
        }
    } catch (const std::exception& error) {
        problem = error.what();
        return nullptr;
    }
    return Reader(file, name).read(problem);
}

}  // namespace engine::gltf
