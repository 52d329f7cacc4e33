/*
 * Copies the numbers of a glTF accessor into a plain list, whatever component type they are stored
 * in. read() checks type and count, entries() finds the bytes and proves that they lie inside
 * their buffer, and number_at() turns each one into a double. Sparse replacements are laid over
 * the result. Any failed check gives an empty optional instead of a partly filled list.
 */
#include <fstream>
#define TINYGLTF_IMPLEMENTATION
#include "engine/visual/gltf_accessor.h"

#include <cmath>
#include <cstring>

namespace engine::gltf {

namespace {

// Checked before memory is taken: an accessor without a buffer view has no bytes its count could
// be measured against.
constexpr size_t MOST_ENTRIES = 8'000'000;

// Where `count` entries lie; nothing when they reach beyond their buffer.
const uint8_t* entries(const tinygltf::Model& file, int view_index, size_t offset, size_t entry_size, size_t count,
                       size_t& stride) {
    if (view_index < 0 || size_t(view_index) >= file.bufferViews.size()) return nullptr;
    const tinygltf::BufferView& view = file.bufferViews[size_t(view_index)];
    if (view.buffer < 0 || size_t(view.buffer) >= file.buffers.size()) return nullptr;
    const std::vector<unsigned char>& data = file.buffers[size_t(view.buffer)].data;
    // Single bytes stand side by side.
    stride = view.byteStride && entry_size > 1 ? view.byteStride : entry_size;
    // Compares by subtracting what was already found to fit, so that huge claims cannot wrap round
    // in a sum.
    if (stride < entry_size || stride > 4096 || view.byteOffset > data.size() ||
        view.byteLength > data.size() - view.byteOffset)
        return nullptr;
    // count has to be at least 1, or count - 1 wraps. The last entry needs no padding: 3 entries
    // of 12 bytes at a stride of 16 take 2 * 16 + 12 = 44 bytes.
    if (offset > view.byteLength || (count - 1) * stride + entry_size > view.byteLength - offset) return nullptr;
    return data.data() + view.byteOffset + offset;
}

template <class T>
T value_at(const uint8_t* from) {
    // Copied instead of cast, as an offset in a file need not be aligned for the type.
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

double number_at(const uint8_t* from, int type, bool normalized) {
    switch (type) {
        case TINYGLTF_COMPONENT_TYPE_FLOAT: return double(value_at<float>(from));
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE: return normalized ? *from / 255.0 : *from;
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
            return normalized ? value_at<uint16_t>(from) / 65535.0 : value_at<uint16_t>(from);
        case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT: return value_at<uint32_t>(from);
        case TINYGLTF_COMPONENT_TYPE_BYTE:
            // Signed types have one value more below zero: -128 / 127 would be -1.008 and is
            // raised to -1.
            return normalized ? std::max(value_at<int8_t>(from) / 127.0, -1.0) : value_at<int8_t>(from);
        case TINYGLTF_COMPONENT_TYPE_SHORT:
            return normalized ? std::max(value_at<int16_t>(from) / 32767.0, -1.0) : value_at<int16_t>(from);
        default: return 0;
    }
}

template <class T>
std::optional<std::vector<T>> read(const tinygltf::Model& file, int index, int parts) {
    if (index < 0 || size_t(index) >= file.accessors.size()) return {};
    const tinygltf::Accessor& accessor = file.accessors[size_t(index)];
    const int part_size = tinygltf::GetComponentSizeInBytes(uint32_t(accessor.componentType));
    // Only components of up to 4 bytes pass, which turns away doubles and unknown types.
    if (accessor.count == 0 || accessor.count > MOST_ENTRIES || part_size <= 0 || part_size > 4) return {};
    if (tinygltf::GetNumComponentsInType(uint32_t(accessor.type)) != parts) return {};

    const size_t count = accessor.count, width = size_t(parts), entry_size = size_t(part_size) * width;
    std::vector<T> values;
    const auto copy = [&](const uint8_t* from, size_t to) {
        for (size_t i = 0; i < width; ++i) {
            const double number = number_at(from + i * size_t(part_size), accessor.componentType, accessor.normalized);
            // Infinities and NaN become 0, so that they do not spread into bounds and transforms.
            values[to * width + i] = std::isfinite(number) ? T(number) : T(0);
        }
    };
    size_t stride = 0;
    if (accessor.bufferView >= 0) {
        const uint8_t* from = entries(file, accessor.bufferView, accessor.byteOffset, entry_size, count, stride);
        if (!from) return {};
        values.resize(count * width);
        for (size_t i = 0; i < count; ++i) copy(from + i * stride, i);
    } else {
        // Without a buffer view the list starts as zeros, which the sparse entries below then
        // replace in part.
        values.resize(count * width);
    }
    if (accessor.sparse.isSparse) {
        // A few entries are replaced: the usual form of blend shapes.
        const auto& sparse = accessor.sparse;
        const int place_size = tinygltf::GetComponentSizeInBytes(uint32_t(sparse.indices.componentType));
        if (sparse.count <= 0 || size_t(sparse.count) > count || place_size <= 0 || place_size > 4) return {};
        size_t place_stride = 0;
        const uint8_t* places = entries(file, sparse.indices.bufferView, size_t(sparse.indices.byteOffset),
                                        size_t(place_size), size_t(sparse.count), place_stride);
        const uint8_t* from = entries(file, sparse.values.bufferView, size_t(sparse.values.byteOffset), entry_size,
                                      size_t(sparse.count), stride);
        if (!places || !from) return {};
        for (size_t i = 0; i < size_t(sparse.count); ++i) {
            // A double holds every 32 bit index exactly. The condition is written the negative way
            // round so that NaN is refused too.
            const double place = number_at(places + i * place_stride, sparse.indices.componentType, false);
            if (!(place >= 0 && place < double(count))) return {};
            copy(from + i * stride, size_t(place));
        }
    }
    return values;
}

}  // namespace

std::optional<std::vector<float>> read_floats(const tinygltf::Model& file, int accessor, int parts) {
    return read<float>(file, accessor, parts);
}
std::optional<std::vector<uint32_t>> read_whole(const tinygltf::Model& file, int accessor, int parts) {
    return read<uint32_t>(file, accessor, parts);
}

std::vector<uint8_t> read_bytes(const tinygltf::Model& file, int view) {
    if (view < 0 || size_t(view) >= file.bufferViews.size()) return {};
    const size_t length = file.bufferViews[size_t(view)].byteLength;
    size_t stride = 0;
    // An empty view is answered here, since entries() needs at least one entry. Each byte is an
    // entry of its own with stride 1.
    const uint8_t* from = length ? entries(file, view, 0, 1, length, stride) : nullptr;
    return from ? std::vector<uint8_t>(from, from + length) : std::vector<uint8_t>();
}

}  // namespace engine::gltf
