// Pictures on the processor's side. The renderer uploads a texture when it first meets it and again when its version
// grows.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/color.h"
#include "engine/core/object.h"
#include "engine/core/result.h"
#include "engine/io/files.h"

namespace engine {

struct Image {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  // RGBA, 8 bits each, top row first

    Image() = default;
    Image(int w, int h, const Color& fill = Color(0, 0, 0, 0));
    bool empty() const { return width <= 0 || height <= 0; }
    Color at(int x, int y) const;
    void set(int x, int y, const Color& color);
    enum class Part { all, size };                       // size: no pixels
    static Error decode(const Bytes& file, Image& out, Part part = Part::all);  // PNG, JPEG
    // Both sides so often halved; a JPEG never comes to its full size then. Display colours are mixed as light.
    static Error decode_smaller(const Bytes& file, int halvings, bool display_colors, Image& out);
    Image halved(bool display_colors) const;
    Error save_png(const std::filesystem::path& path) const;
    Bytes encode_png() const;
};

class Texture : public Object {
public:
    std::string path;  // resource name, "" for pictures made at run time
    // Empty for a view's picture. One from a file may lack its pixels: whoever reads them asks pixels().
    mutable Image image;
    uint32_t version = 1;
    bool repeat = true;
    bool mipmaps = true;
    bool smooth = true;  // linear filter
    bool display_colors = true;  // sRGB values; off for normals, masks and other plain numbers

    // Rows from x up to y, all that differs from the version before; x == y: anything may. Saves uploading a large
    // picture for a small change.
    IVec2 changed_rows{0, 0};

    // A picture from a file keeps that file, a tenth of its pixels: these are there only from asking for them until they
    // are let go. Of the main thread; what was made at run time always stays.
    const Image& pixels() const;
    void let_pixels_go() const;
    const std::shared_ptr<const Bytes>& file() const { return _file; }  // none: made at run time
    virtual int width() const { return image.width; }
    virtual int height() const { return image.height; }

    static std::shared_ptr<Texture> of(Image image);
    // PNG or JPEG, of which only the head is read. Nothing where that is damaged.
    static std::shared_ptr<Texture> of_file(Bytes file, Error& error);
    // Cached by name; nothing (and one warning a name) where there is no such picture. SVG is drawn at svg_height
    // pixels.
    static std::shared_ptr<Texture> load(const std::string& resource_name, bool display_colors = true,
                                         int svg_height = 128);

private:
    std::shared_ptr<const Bytes> _file;
};

struct ColorStop {
    float at;
    Color color;
};
Image linear_gradient(int width, int height, const std::vector<ColorStop>& stops, bool vertical);
// From the middle (0) to the middle of the right edge (1).
Image radial_gradient(int size, const std::vector<ColorStop>& stops);

}  // namespace engine
