// Which controls show where, in which order, and the triangles that come of it.
#include <algorithm>
#include <cmath>

#include "engine/ui/containers.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"

namespace engine {

namespace {

// collect() compares layers before z, so an open dialog lies over every root whose layer() is
// below 1048576, whatever z that root's controls have.
constexpr int TOP_LAYER = 1 << 20;       // of open lists and dialogs

// Places among siblings from the root down: compares as the tree's order.
std::vector<size_t> path_of(const Node& node) {
    // Climbs from the node to the root and notes its place among the siblings at each step, then
    // turns the list round. The third child of the root's first child gives {0, 2}. Vectors
    // compare entry by entry, so a parent {0} comes before {0, 2}, and that before {1}. The root
    // itself gives an empty path.
    std::vector<size_t> path;
    for (const Node* at = &node; at->parent(); at = at->parent()) {
        const auto& siblings = at->parent()->children();
        path.push_back(
            size_t(std::find_if(siblings.begin(), siblings.end(), [at](const auto& n) { return n.get() == at; }) -
                   siblings.begin()));
    }
    std::reverse(path.begin(), path.end());
    return path;
}

// No view at all counts as the window, and so does a view that lies in no other view.
bool in_window(const View* view) { return !view || !view->parent() || !View::of(*view->parent()); }

}  // namespace

// Sweeps out freed and treeless roots on the way, and the control's own old entry, so that one
// entering twice is listed once. The view's hook holds no pointer to this Ui: it looks the Ui up
// through the view's tree each time it draws.
void Ui::add_root(Control& control) {
    std::erase_if(_roots, [&](const Handle<Control>& root) { return !root || !root->tree() || root == &control; });
    _roots.emplace_back(&control);
    View* view = View::of(control);
    if (view && !view->draw_canvas) {
        view->draw_canvas = [](View& drawn, CanvasList& list) {
            if (drawn.tree()) Ui::of(*drawn.tree()).draw(drawn, list);
        };
    }
}

// Walks depth first and appends in drawing order: children behind, the control itself, the other
// children. Place, scale, tint, z and clip add up on the way down in a copy of what stands above.
void Ui::collect_below(std::vector<Shown>& all, const Shown& above, Control& control, bool as_modal) const {
    // An open modal is passed over in the ordinary walk, since collect() walks it again on its own
    // with as_modal set. Without this it would be drawn twice.
    if (!control._visible || (!as_modal && !_modals.empty() && is_modal(control))) return;
    const Rect rect = control.rect();
    const Vec2 pivot = control._pivot * rect.size;
    Shown shown = above;
    shown.control = &control;
    // Scales around the pivot, which stays where it is. Under an unscaled parent at 0, a control
    // at 10, 100 wide, with pivot 0.5 and scale 0.5 starts at 10 + 50 * 0.5 = 35 and ends at 85:
    // its middle is still at 60.
    shown.origin = above.origin + above.scale * (rect.position + pivot * (1.0f - control._scale));
    shown.scale = above.scale * control._scale;
    shown.tint = above.tint * control._tint;
    shown.z = above.z + control._z;
    if (control._clips) {
        // rect() reads control, origin and scale of shown, so these have to be set before. With no
        // area left, the control and all below it are dropped.
        const Rect own = shown.rect();
        shown.clip = shown.clip ? shown.clip->intersected(own) : own;
        if (!shown.clip->has_area()) return;
    }
    const auto children = [&](bool behind) {
        for (const auto& child : control.children()) {
            auto* below = dynamic_cast<Control*>(child.get());
            if (below && below->_behind_parent == behind) collect_below(all, shown, *below, false);
        }
    };
    children(true);
    all.push_back(shown);
    children(false);
}

std::vector<Ui::Shown> Ui::collect(const View* view) const {
    struct Root {
        Control* control;
        int layer;
        std::vector<size_t> path;
    };
    std::vector<Root> roots;
    // Roots that have got a control above them are dropped, as the walk from that control reaches
    // them.
    std::erase_if(_roots, [](const Handle<Control>& root) { return !root || !root->tree() || root->_above; });
    for (const Handle<Control>& root : _roots) {
        const View* in = View::of(*root);
        if ((view ? in != view : !in_window(in)) || !root->visible_in_tree()) continue;
        roots.push_back({root.get(), root->layer(), path_of(*root)});
    }
    // Two nodes of a tree never have the same path, so equal entries are the same control and end
    // up side by side, as the unique() below needs.
    std::sort(roots.begin(), roots.end(),
              [](const Root& a, const Root& b) { return a.layer != b.layer ? a.layer < b.layer : a.path < b.path; });
    roots.erase(
        std::unique(roots.begin(), roots.end(), [](const Root& a, const Root& b) { return a.control == b.control; }),
        roots.end());

    std::vector<Shown> all;
    for (const Root& root : roots) {
        Shown start{};
        start.layer = root.layer;
        collect_below(all, start, *root.control, false);
    }
    for (const Modal& modal : _modals) {
        if (!modal.control || !modal.control->tree() || !modal.control->visible_in_tree()) continue;
        const View* in = View::of(*modal.control);
        if (view ? in != view : !in_window(in)) continue;
        Shown start{};
        start.layer = TOP_LAYER;
        // A modal takes over only origin and scale from the control above it, not its clip: a list
        // opened inside a clipped panel may reach beyond the panel. The scale is the distance
        // between two mapped points: {0, 0} at 20 and {1, 1} at 22 make 2.
        if (const Control* above = modal.control->_above) {
            start.origin = above->to_view({0, 0});
            start.scale = above->to_view({1, 1}) - start.origin;
        }
        collect_below(all, start, *modal.control, true);
    }
    const auto earlier = [](const Shown& a, const Shown& b) {
        return a.layer != b.layer ? a.layer < b.layer : a.z < b.z;
    };
    // The sort has to be stable, so that controls with equal layer and z keep the order of the
    // walk. Mostly nothing sets a z, and the check spares the sort.
    if (!std::is_sorted(all.begin(), all.end(), earlier)) std::stable_sort(all.begin(), all.end(), earlier);
    return all;
}

std::vector<Ui::Shown> Ui::under(const Vec2& view_point) const {
    // Looks only at the window's controls. Turned round, what is drawn last is found first. Modals
    // lead the list, but what lies beneath them stays in it.
    std::vector<Shown> found = collect(nullptr);
    std::reverse(found.begin(), found.end());
    std::erase_if(found, [&](const Shown& shown) {
        if (shown.control->pointer_use == PointerUse::ignore || (shown.clip && !shown.clip->contains(view_point)))
            return true;
        // Brings the point into the control's own units: view point 50, origin 20 and scale 2 give
        // 15. The lower bound keeps a control scaled to nothing from dividing by zero.
        return !shown.control->has_point((view_point - shown.origin) / glm::max(shown.scale, Vec2(1e-6f)));
    });
    return found;
}

Control* Ui::control_at(const Vec2& view_point) const {
    const std::vector<Shown> found = under(view_point);
    return found.empty() ? nullptr : found.front().control;
}

// Turns drawings into the renderer's triangles. Plain forms take the colour of a covered point on a glyph page, so that
// a whole screen of boxes and text is a batch or two.
class Ui::Writer {
public:
    Writer(CanvasList& list, GlyphStore& glyphs, float unit) : _list(list), _glyphs(glyphs), _unit(unit) {}

    // An origin of 10.3 at 2 pixels a unit is 20.6 pixels, becomes 21 and comes back as 10.5.
    // Forms, text and the pieces' clips all start from this rounded origin, so they move together.
    void add(const Shown& shown) {
        const Drawing& drawing = shown.control->_drawing;
        // Corners on whole pixels: what the drawing laid on pixels stays there.
        const Vec2 origin = glm::round(shown.origin * _unit) / _unit;
        for (const Drawing::Piece& piece : drawing.pieces) {
            std::optional<Rect> clip = shown.clip;
            if (piece.clip) {
                const Rect own(origin + piece.clip->position * shown.scale, piece.clip->size * shown.scale);
                clip = clip ? clip->intersected(own) : own;
                if (!clip->has_area()) continue;
            }
            if (piece.text) {
                // Text takes only the vertical scale: letters keep their proportions when a
                // control is stretched unevenly.
                add_text(piece, origin, shown.scale.y, shown.tint, clip);
            } else {
                add_forms(drawing, piece, origin, shown.scale, shown.tint, clip);
            }
        }
    }

private:
    // The batch to go on with; page: of glyphs, -1: any will do.
    void glyph_batch(int page, const std::optional<Rect>& clip) {
        // The open batch goes on when clip and kind match and the page does not clash: plain forms
        // fit any page, and a batch of forms alone is not bound to one yet.
        const bool goes_on = !_list.batches.empty() && _list.batches.back().kind == CanvasBatch::Kind::coverage &&
                             _list.batches.back().clip == clip && (page < 0 || _page < 0 || _page == page);
        if (!goes_on) {
            _page = -1;
            start(CanvasBatch::Kind::coverage, _glyphs.page(page < 0 ? _glyphs.any_page() : page), clip);
        }
        // The first letter binds a batch that held only forms to its page. The forms already in it
        // stay right because they read the WHITE point, which therefore has to be covered on every
        // page.
        if (page >= 0 && _page < 0) {
            _page = page;
            _list.batches.back().texture = _glyphs.page(page);
        }
    }

    void start(CanvasBatch::Kind kind, const std::shared_ptr<const Texture>& texture, const std::optional<Rect>& clip) {
        CanvasBatch batch;
        batch.kind = kind;
        batch.texture = texture;
        batch.clip = clip;
        // The batch begins where the index list ends now, so it has to be started before its
        // indices are appended.
        batch.first = uint32_t(_list.indices.size());
        _list.batches.push_back(std::move(batch));
    }

    void add_forms(const Drawing& drawing, const Drawing::Piece& piece, const Vec2& origin, const Vec2& scale,
                   const Color& tint, const std::optional<Rect>& clip) {
        // An empty piece must stop here: minmax_element would give the end, which may not be read.
        if (piece.count == 0) return;
        if (piece.texture) {
            const CanvasBatch* last = _list.batches.empty() ? nullptr : &_list.batches.back();
            if (!last || last->kind != CanvasBatch::Kind::picture || last->texture != piece.texture ||
                last->clip != clip) {
                start(CanvasBatch::Kind::picture, piece.texture, clip);
            }
        } else {
            glyph_batch(-1, clip);
        }
        // A piece's vertices lie together.
        const auto indices = std::span(drawing.indices).subspan(piece.first, piece.count);
        const auto [low, high] = std::minmax_element(indices.begin(), indices.end());
        // With indices 40 to 43 and 1000 vertices in the list, moved is 960 and index 41 becomes
        // 1001. If the list is shorter than first, the unsigned difference wraps, and adding it
        // wraps back to the right place.
        const uint32_t first = *low, moved = uint32_t(_list.vertices.size()) - first;
        for (uint32_t i = first; i <= *high; ++i) {
            const CanvasVertex& vertex = drawing.vertices[i];
            _list.vertices.push_back({origin + vertex.position * scale,
                                      piece.texture ? vertex.uv : Vec2(GlyphStore::WHITE), vertex.color * tint});
        }
        for (const uint32_t index : indices) _list.indices.push_back(index + moved);
        _list.batches.back().count += piece.count;
    }

    void add_text(const Drawing::Piece& piece, const Vec2& origin, float scale, const Color& tint,
                  const std::optional<Rect>& clip) {
        const Color color = piece.color * tint;
        const float pixels = piece.size * scale * _unit;
        if (color.a <= 0 || pixels < 1) return;
        // Letters above MAX_PIXELS are taken from the store at that size and stretched. At three
        // times the size magnified is 3; the stroke is divided by it as well, so that it has its
        // proper width after stretching.
        const float magnified = std::max(1.0f, pixels / GlyphStore::MAX_PIXELS),
                    stroke = piece.stroke * scale * _unit / magnified;
        const Vec2 base = (origin + piece.baseline * scale) * _unit;
        const float y = std::round(base.y);
        // Letters stand on quarters of a pixel across and on whole pixels down. 10.3 gives 41
        // quarters: pixel 10 and quarter 1. Rounding down also works left of zero: -0.25 gives -1,
        // which is pixel -1 and quarter 3.
        const auto quarters_of = [](float x) { return int(std::floor(x * 4 + 0.5f)); };
        if (stroke > 0) {
            // An outline is fetched for the whole text, so only the start of the text is laid on a
            // quarter, not each letter.
            const int quarters = quarters_of(base.x);
            for (const GlyphStore::Place& place :
                 _glyphs.find_outline(piece.text, pixels / magnified, quarters & 3, stroke)) {
                add_letter(place, {float(quarters >> 2), y}, magnified, color, clip);
            }
            return;
        }
        for (const ShapedText::Glyph& glyph : piece.text->glyphs) {
            const int quarters = quarters_of(base.x + glyph.x * pixels);
            const GlyphStore::Place& place = _glyphs.find(*glyph.font, glyph.id, pixels / magnified, quarters & 3);
            if (place.page < 0) continue;
            add_letter(place, {float(quarters >> 2), y + std::round(glyph.y * pixels)}, magnified, color, clip);
        }
    }

    // origin: in pixels.
    void add_letter(const GlyphStore::Place& place, const Vec2& origin, float magnified, const Color& color,
                    const std::optional<Rect>& clip) {
        // Comes before the indices are added, since it may start a new batch that counts from the
        // end of the list.
        glyph_batch(place.page, clip);
        constexpr float TEXEL = 1.0f / GlyphStore::PAGE_SIDE;
        const Vec2 size(float(place.width), float(place.height));
        // The place is reckoned in pixels and goes back to view units, which the vertices are in.
        const Vec2 a = (origin + Vec2(float(place.left), float(place.top)) * magnified) / _unit,
                   b = a + size * magnified / _unit;
        const Vec2 u = Vec2(float(place.x), float(place.y)) * TEXEL, v = u + size * TEXEL;
        const auto first = uint32_t(_list.vertices.size());
        _list.vertices.insert(
            _list.vertices.end(),
            {{a, u, color}, {{b.x, a.y}, {v.x, u.y}, color}, {b, v, color}, {{a.x, b.y}, {u.x, v.y}, color}});
        _list.indices.insert(_list.indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
        _list.batches.back().count += 6;
    }

    CanvasList& _list;
    GlyphStore& _glyphs;
    float _unit;     // pixels a view unit
    int _page = -1;  // that the open batch is bound to
};

// A view 1920 pixels wide that shows 960 units has 2. The bound keeps a view without width from
// dividing by zero.
static float pixels_a_unit(const View& view) { return float(view.size.x) / std::max(1.0f, view.view_units().x); }

std::vector<Ui::Shown> Ui::renew(View& view) {
    if (in_window(&view)) drop_hidden();
    // Goes through a copy, so the loop holds even if the list changes meanwhile. Anchored roots
    // move before collect() reads their places.
    for (const Handle<Control>& root : std::vector(_roots)) {
        if (root && root->_anchor && root->tree() && View::of(*root) == &view) root->follow_anchor();
    }
    const float unit = pixels_a_unit(view);
    const uint32_t language = translation::version();
    std::vector<Shown> all = collect(&view);
    // What cannot be seen is not drawn anew; it keeps its _redraw mark until it shows again.
    std::erase_if(all, [unit](const Shown& shown) {
        return unit * std::min(shown.scale.x, shown.scale.y) <= 0 || shown.tint.a <= 0;
    });
    for (const Shown& shown : all) {
        Control& control = *shown.control;
        const float pixels = unit * std::min(shown.scale.x, shown.scale.y);
        // A drawing is laid on the pixels of one scale and holds the texts of one language, so a
        // change of either makes it stale.
        const bool fresh = control._drawn_at == pixels && control._drawn_language == language;
        if (fresh && !control._redraw && !control.outdated()) continue;
        control._drawing.clear();
        // Cleared before draw(), so that a wish to redraw made while drawing counts for the next
        // picture.
        control._redraw = false;
        control._drawn_at = pixels;
        control._drawn_language = language;
        Canvas canvas(control._drawing, control._rect.size, pixels);
        control.draw(canvas);
    }
    return all;
}

void Ui::draw(View& view, CanvasList& list) {
    // All drawings are renewed before the first one is written; the glyph lookups then lie between
    // begin_picture() and end_picture().
    const std::vector<Shown> all = renew(view);
    _glyphs.begin_picture();
    Writer writer(list, _glyphs, pixels_a_unit(view));
    for (const Shown& shown : all) writer.add(shown);
    _glyphs.end_picture();
}

std::vector<Ui::Seen> Ui::seen(View& view) {
    std::vector<Seen> all;
    for (const Shown& shown : renew(view)) {
        all.push_back({shown.control, &shown.control->_drawing, shown.origin, shown.scale, shown.tint.a, shown.clip});
    }
    return all;
}

}  // namespace engine
