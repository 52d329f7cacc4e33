/*
 * Unpacks one picture on the calling thread and hands it back with a way to read its rows.
 */
#include "engine/render/picture_reader.h"

namespace engine {

PictureReader::Done PictureReader::unpack(Order order) {
    const auto image = std::make_shared<Image>();
    const Error error = Image::decode_smaller(*order.file, order.halvings, order.display_colors, *image);
    if (error != Error::ok) *image = Image(1, 1);
    // The capture keeps the image alive as long as this function.
    const auto rows = [image](int from, int) { return &image->pixels[size_t(from) * size_t(image->width) * 4]; };
    return {std::move(order), {image->width, image->height}, rows};
}

}  // namespace engine
