// Reads the number lists of a glTF file. What a damaged file claims is checked against what it holds.
#pragma once

#include <optional>
#include <vector>

#define TINYGLTF_NO_STB_IMAGE
#define TINYGLTF_NO_STB_IMAGE_WRITE
#define TINYGLTF_NO_EXTERNAL_IMAGE
#define TINYGLTF_NO_FS
#include <tiny_gltf.h>

namespace engine::gltf {

// `parts` numbers an entry, one after the other; nothing where the list is damaged or of another kind.
std::optional<std::vector<float>> read_floats(const tinygltf::Model& file, int accessor, int parts);
std::optional<std::vector<uint32_t>> read_whole(const tinygltf::Model& file, int accessor, int parts);
// Of a whole view; none where it reaches beyond its buffer.
std::vector<uint8_t> read_bytes(const tinygltf::Model& file, int view);

}  // namespace engine::gltf
