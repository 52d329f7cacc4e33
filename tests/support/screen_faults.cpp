/*
 * Judges a screen by what is really drawn. The Inspector walks through the visible controls from
 * back to front and gathers three lists: filled shapes, texts with the area of their ink, and
 * controls that can be pressed. Then each text and each control is checked against the limits and
 * against the others. The gathering must be complete before the checks, since a text can be
 * covered by what is drawn after it.
 */
#include "support/screen_faults.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"
#include "scripts/platform/play_controls.h"

using namespace engine;

namespace {

constexpr float SEEN = 0.15f;         // opacity below which nobody reads or presses it
constexpr float SLACK = 1.5f;         // view units that count as none

struct Written {
    const Control* owner;
    std::string text;
    Rect ink;
    std::optional<Rect> clip;
    // Points into the Inspector's _forms, so that list must not move while texts are held.
    const Rect* box;                  // that it is written on
    size_t forms_before;              // it: later ones lie over it
    float size;                       // of its letters
};

struct Pressed {
    Control* control;
    std::string name;
    Rect rect;
};

// An inner edge may stand out by up to 1.5 units, so rounding makes no fault.
bool inside(const Rect& inner, const Rect& outer) {
    const Rect room = outer.grown(SLACK);
    return room.contains(inner.position) && room.contains(inner.end());
}

// Both sides of the common area must exceed the slack: a strip 40 by 1 is no meeting, one of 40 by
// 2 is.
bool meet(const Rect& one, const Rect& other) {
    const Rect both = one.intersected(other);
    return both.size.x > SLACK && both.size.y > SLACK;
}

// A node counts as below itself; a null node is below nothing.
bool below(const Node* node, const Node* above) {
    while (node && node != above) node = node->parent();
    return node != nullptr;
}

template <class T> bool is(const Control& control) { return dynamic_cast<const T*>(&control) != nullptr; }

bool is_pressed(const Control& control) {
    return control.pointer_use != PointerUse::ignore &&
           (is<Button>(control) || is<Slider>(control) || is<MoveStick>(control) || control.takes_focus());
}

bool scrolls(const Control& control) {
    for (const Node* at = control.parent(); at; at = at->parent()) {
        if (dynamic_cast<const ScrollArea*>(at)) return true;
    }
    return false;
}

// A stick is a circle within its rectangle. For others both tests are needed: the rectangle is cut
// to what is visible, and has_point() knows the control's shape.
bool hit(const Pressed& thing, const Vec2& view_point) {
    if (is<MoveStick>(*thing.control)) return glm::distance(view_point, thing.rect.centre()) < thing.rect.size.x / 2;
    return thing.rect.contains(view_point) && thing.control->has_point(thing.control->to_local(view_point));
}

bool has_korean(std::string_view text) {
    // Whole syllables only, U+AC00 to U+D7A3.
    return std::ranges::any_of(to_utf32(text), [](char32_t c) { return c >= 0xAC00 && c <= 0xD7A3; });
}

// Made for one use: the constructor gathers, and faults() checks and gives its list away.
class Inspector {
public:
    Inspector(View& view, const ScreenLimits& limits) : _ui(Ui::of(*view.tree())), _limits(limits) {
        const std::vector<Ui::Seen> all = _ui.seen(view);
        auto first = all.begin();
        for (auto at = all.begin(); at != all.end(); ++at) {
            // The last one wins: what is drawn before it can be neither reached nor judged, so the
            // gathering starts with it.
            if (_hides_all(*at)) first = at;
        }
        // Texts keep pointers to forms, and a vector that grew would leave them dangling. The list
        // is therefore never filled beyond this reserve.
        _forms.reserve(4096);
        for (auto at = first; at != all.end(); ++at) _take(*at);
    }

    std::vector<ScreenFault> faults() {
        for (size_t i = 0; i < _texts.size(); ++i) _check_text(i);
        for (size_t i = 0; i < _pressed.size(); ++i) _check_pressed(i);
        return std::move(_faults);
    }

private:
    using Kind = ScreenFault::Kind;

    // Keeps fingers from all that lies below it.
    bool _hides_all(const Ui::Seen& seen) const {
        const Control& control = *seen.control;
        if (_ui.is_modal(control)) return true;
        // A pad for dragging may fill the screen and still be part of play, and a thing to press
        // is judged by itself; neither counts as a cover.
        if (control.pointer_use != PointerUse::stop || is_pressed(control) || is<DragPad>(control)) return false;
        const Rect rect(seen.origin, control.size() * seen.scale);
        // It must fill the safe area and also take a point at its middle.
        return inside(_limits.safe, rect) && control.has_point(control.size() / 2.0f);
    }

    void _take(const Ui::Seen& seen) {
        if (seen.opacity < SEEN) return;
        Control& control = *seen.control;
        if (is_pressed(control)) {
            Rect rect(seen.origin, control.size() * seen.scale);
            if (const auto* stick = dynamic_cast<const MoveStick*>(&control)) {
                const Vec2 radius = stick->rules.radius * seen.scale;
                const Vec2 middle = seen.origin + (stick->middle() - stick->position()) * seen.scale;
                // A stick is measured by the square around its ring, not by its control: a radius
                // of 60 at scale 1 gives 120 by 120.
                rect = {middle - radius, radius * 2.0f};
            }
            if (seen.clip) rect = rect.intersected(*seen.clip);  // the rest is scrolled away
            const auto* button = dynamic_cast<const Button*>(&control);
            const bool named = button && !button->text().empty();
            // A button without text is named by its node. What is scrolled away whole has no area
            // left and is dropped.
            if (rect.has_area()) _pressed.push_back({&control, named ? button->text() : control.name, rect});
        }
        for (const Drawing::Piece& piece : seen.drawing->pieces) {
            if (piece.text) _take_text(seen, piece);
            else _take_forms(seen, piece);
        }
    }

    void _take_text(const Ui::Seen& seen, const Drawing::Piece& piece) {
        // Outlines are passed over, or the same letters would be taken twice; so is what is too
        // faint to read.
        if (piece.stroke > 0 || piece.color.a * seen.opacity < SEEN || piece.text->glyphs.empty()) return;
        const Font& font = *piece.text->glyphs.front().font;
        // The ink reaches from the height of capitals to a little below the baseline: at size 20,
        // 1.6 units below it.
        const float high = font.cap_height(piece.size), low = 0.08f * piece.size;
        // Pieces come in the order of drawing, so the number of forms so far parts those under the
        // text from those over it.
        Written written{.owner = seen.control, .text = piece.text->text, .clip = seen.clip, .box = nullptr,
                        .forms_before = _forms.size(), .size = piece.size * seen.scale.y};
        const std::u32string letters = to_utf32(piece.text->text);  // a figure may stand in the blanks before them
        const size_t first = letters.find_first_not_of(U' '), last = letters.find_last_not_of(U' ');
        if (first == std::u32string::npos) return;
        // Positions are for size 1 and are multiplied by the size of the letters below.
        const float from = piece.text->position_of(first), to = piece.text->position_of(last + 1);
        written.ink = {seen.origin + (piece.baseline + Vec2(from * piece.size, -high)) * seen.scale,
                       Vec2((to - from) * piece.size, high + low) * seen.scale};
        if (piece.clip) {
            const Rect own(seen.origin + piece.clip->position * seen.scale, piece.clip->size * seen.scale);
            // Where the control and the piece both clip, only their common part is visible.
            written.clip = written.clip ? written.clip->intersected(own) : own;
        }
        const Vec2 middle = written.ink.centre(), start(written.ink.position.x + SLACK, middle.y);
        for (const Rect& form : _forms) {
            // Half the width is enough, so that a text too long for its box still finds it: 100
            // wide on a box of 60 takes it and is later told as cut; on 40 it does not. The last
            // match lies on top and stays.
            const bool holds = form.size.x > written.ink.size.x / 2 && form.size.y > written.ink.size.y;
            if (holds && (form.contains(middle) || form.contains(start))) written.box = &form;
        }
        _texts.push_back(std::move(written));
    }

    // Each form has vertices of its own, and its triangles lie together.
    void _take_forms(const Ui::Seen& seen, const Drawing::Piece& piece) {
        const auto& [vertices, indices, pieces] = *seen.drawing;
        std::optional<Rect> form;
        float filled = 0;
        uint32_t last = 0;
        const auto end = [&] {
            // The triangles must fill more than 0.6 of the rectangle around them: a full circle
            // has about 0.79 and counts, a thin ring does not.
            const bool is_box = form && filled > 0.6f * form->size.x * form->size.y;  // no line, no ring
            if (is_box && _forms.size() < _forms.capacity()) {
                _forms.push_back({seen.origin + form->position * seen.scale, form->size * seen.scale});
            }
            form.reset();
            filled = 0;
        };
        for (uint32_t i = piece.first; i < piece.first + piece.count; i += 3) {
            const uint32_t corners[] = {indices[i], indices[i + 1], indices[i + 2]};
            // A triangle whose corners are all new starts the next form. After 0,1,2 and 0,2,3 the
            // highest is 3, so 4,5,6 closes the first form.
            if (std::ranges::min(corners) > last) end();
            const Vec2 a = vertices[corners[0]].position, b = vertices[corners[1]].position - a,
                       c = vertices[corners[2]].position - a;
            filled += std::abs(b.x * c.y - b.y * c.x) / 2;
            for (const uint32_t corner : corners) {
                last = std::max(last, corner);
                // Corners that fade out do not widen the form, so a soft edge covers nothing.
                if (vertices[corner].color.a * seen.opacity < SEEN) continue;
                const Rect point(vertices[corner].position, {0, 0});
                form = form ? form->merged(point) : point;
            }
        }
        // The last form has no successor that would close it.
        end();
    }

    void _add(Kind kind, const std::string& what, const Rect& place, const std::string& with = {}) {
        _faults.push_back({kind, what, with, place});
    }

    void _check_text(size_t index) {
        const Written& text = _texts[index];
        if (text.clip && !inside(text.ink, *text.clip)) {
            // In a scroll area a text at the edge is only scrolled half away. In either case the
            // other checks are left out, as the ink is not seen whole.
            if (!scrolls(*text.owner)) _add(Kind::cut, text.text, text.ink);
            return;
        }
        if (_is_shortened(text) || (text.box && !inside(text.ink, *text.box)) || _leaves_button(text)) {
            _add(Kind::cut, text.text, text.ink);
        }
        if (!inside(text.ink, _limits.safe)) _add(Kind::outside, text.text, text.ink);
        if (text.size < _limits.letters) _add(Kind::unreadable, text.text, text.ink);
        if (!_limits.korean && has_korean(text.text)) _add(Kind::korean, text.text, text.ink);
        for (size_t i = 0; i < index; ++i) {
            const Written& other = _texts[i];
            // The same words less than 8 units away are taken for the text's own shadow.
            const bool shadow = other.text == text.text && glm::distance(other.ink.position, text.ink.position) < 8;
            if (!shadow && meet(text.ink, other.ink)) _add(Kind::overlap, text.text, text.ink, other.text);
        }
        // What hides it whole is meant to.
        const auto covers_part = [&](const Rect& form) { return meet(form, text.ink) && !inside(text.ink, form); };
        // Only forms drawn after the text can cover it; those before are its ground.
        if (std::any_of(_forms.begin() + std::ptrdiff_t(text.forms_before), _forms.end(), covers_part)) {
            _add(Kind::overlap, "something", text.ink, text.text);
        }
        for (const Pressed& thing : _pressed) {
            // A button's own label lies on it by right, and a stick's area is not held against
            // texts.
            if (below(text.owner, thing.control) || is<MoveStick>(*thing.control)) continue;
            const Vec2 middle = text.ink.centre(), half(text.ink.size.x / 2 - SLACK, 0);
            // Tries the left end, the middle and the right end, so `on` runs from 0 to 3. With all
            // three on a control that has the same parent, the text is its caption; 1 or 2 means
            // that it lies partly over it.
            const int on = hit(thing, middle - half) + hit(thing, middle) + hit(thing, middle + half);
            const bool written_on_it = on == 3 && text.owner->parent() == thing.control->parent();
            if (on > 0 && !written_on_it) _add(Kind::overlap, text.text, text.ink, thing.name);
        }
    }

    static bool _is_shortened(const Written& text) {
        if (!text.text.ends_with("…")) return false;
        // The dots are a sign of shortening only if the owner's full text does not end with them
        // itself.
        if (const auto* label = dynamic_cast<const Label*>(text.owner)) return !label->text().ends_with("…");
        const auto* button = dynamic_cast<const Button*>(text.owner);
        return button && !button->text().ends_with("…");
    }

    static bool _leaves_button(const Written& text) {
        if (!is<Button>(*text.owner)) return false;
        const Vec2 middle = text.ink.centre(), half(text.ink.size.x / 2 - SLACK, 0);
        const auto on = [&](const Vec2& point) { return text.owner->has_point(text.owner->to_local(point)); };
        // Asks the button's shape, not its rectangle, so a text that runs into the corners of a
        // round button is found.
        return !on(middle - half) || !on(middle + half);
    }

    void _check_pressed(size_t index) {
        const Pressed& thing = _pressed[index];
        const auto* button = dynamic_cast<const Button*>(thing.control);
        // In a scroll area the visible part changes with scrolling, so size and place tell
        // nothing.
        if (scrolls(*thing.control)) return;
        if (!inside(thing.rect, _limits.safe)) _add(Kind::outside, thing.name, thing.rect);
        const float breadth = std::min(thing.rect.size.x, thing.rect.size.y);
        // The shorter side counts: with a limit of 48, 46.5 still passes. A disabled button may be
        // smaller, but must still lie in the safe area.
        if (!(button && button->disabled()) && breadth < _limits.finger - SLACK) {
            _add(Kind::small, thing.name, thing.rect);
        }
        for (size_t i = 0; i < index; ++i) {
            if (_share_point(thing, _pressed[i])) _add(Kind::overlap, thing.name, thing.rect, _pressed[i].name);
        }
    }

    // Round ones may stand closer than their rectangles.
    static bool _share_point(const Pressed& one, const Pressed& other) {
        // A control within another one is meant to share its area. Controls far apart are sorted
        // out before the costly search.
        if (!meet(one.rect, other.rect) || below(one.control, other.control)) return false;
        constexpr int GRID = 16;
        const Rect both = one.rect.intersected(other.rect);
        for (int i = 0; i < GRID * GRID; ++i) {
            // Tries the middles of 16 by 16 cells of the common rectangle; i = 17 is column 1, row
            // 1, at 1.5/16 both ways. The whole division gives the row.
            const Vec2 share = (Vec2(float(i % GRID), float(i / GRID)) + 0.5f) / float(GRID);
            const Vec2 point = both.position + both.size * share;
            if (hit(one, point) && hit(other, point)) return true;
        }
        return false;
    }

    Ui& _ui;
    const ScreenLimits& _limits;
    std::vector<Rect> _forms;
    std::vector<Written> _texts;
    std::vector<Pressed> _pressed;
    std::vector<ScreenFault> _faults;
};

}  // namespace

std::string ScreenFault::told() const {
    constexpr const char* TOLD[] = {"is cut", "lies beyond the safe area", "lies over", "is too small for a finger",
                                    "is written too small", "is not translated"};
    // The texts are picked by the number of the kind, so their order must follow that of the
    // enumeration.
    std::string line = "'" + what + "' " + TOLD[size_t(kind)];
    if (!with.empty()) line += " '" + with + "'";
    // Keeps each fault on one line, even when the text on the screen has several.
    std::ranges::replace(line, '\n', ' ');
    return line;
}

// The view must already be in a tree, whose Ui is asked for what is seen.
std::vector<ScreenFault> find_faults(View& view, const ScreenLimits& limits) {
    return Inspector(view, limits).faults();
}
