/*
 * Lets a view find the view and world it belongs to and hands out its picture as a texture. The
 * texture is made on first request and then shared; it reads its size from the view, so resizing
 * needs no update there.
 */
#include "engine/visual/view.h"

namespace engine {

int ViewTexture::width() const { return _view ? _view->size.x : 0; }
int ViewTexture::height() const { return _view ? _view->size.y : 0; }

View::View(std::string node_name) : Node(std::move(node_name)) {}

void View::on_enter_tree() { join_group("views"); }

// Climbs to the nearest view above and asks it in turn, until one has its own world or the topmost
// node is reached.
Node& View::world() {
    if (own_world) return *this;
    Node* above = this;
    while (above->parent()) {
        above = above->parent();
        if (View* view = dynamic_cast<View*>(above)) return view->world();
    }
    return *above;
}

// Both units must be positive, else pixels count.
Vec2 View::view_units() const { return units.x > 0 && units.y > 0 ? units : Vec2(size); }

std::shared_ptr<ViewTexture> View::texture() {
    if (!_texture) {
        _texture = std::make_shared<ViewTexture>(*this);
        _texture->repeat = _texture->mipmaps = false;
    }
    return _texture;
}

View* View::of(const Node& node) {
    for (Node* above = node.parent(); above; above = above->parent()) {
        if (View* view = dynamic_cast<View*>(above)) return view;
    }
    return nullptr;
}

}  // namespace engine
