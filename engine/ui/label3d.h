// Text that stands in the 3D world, on a card that faces +z, its middle at the node. Built anew when one of its values
// changes.
#pragma once

#include "engine/text/font.h"
#include "engine/visual/visual_nodes.h"

namespace engine {

class Label3D : public MeshInstance {
public:
    explicit Label3D(std::string text = {});
    void set_text(std::string text);            // lines are parted by "\n"; not translated
    void set_font(std::shared_ptr<Font> font);  // none: the built-in one
    void set_font_size(int pixels);
    void set_pixel_size(float metres);          // of one font pixel
    void set_color(const Color& color);
    const std::string& text() const { return _text; }

private:
    void rebuild();
    std::string _text;
    std::shared_ptr<Font> _font;
    int _font_size = 32;
    float _pixel_size = 0.005f;
    Color _color{1, 1, 1};
};

}  // namespace engine
