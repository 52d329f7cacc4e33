/*
 * Draws a ball field seen from above and lays a round button on it for each entry of a table of
 * positions. Places are given as an angle and a share of the field's radius, and Ground turns them
 * into points. The drawing and the buttons each build a Ground from the same size, which is what
 * keeps them in line. show makes the field first and the buttons after it, and the field ignores
 * the pointer. A press passes the position's id to the caller's function, and the choice itself
 * isn't kept here.
 */
#include "scripts/lobby/formation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "scripts/lobby/page_sheet.h"

using namespace engine;

namespace formation {

namespace {

struct Spot {
    std::string_view id, name;
    float angle, share;  // degrees from the line to centre field, to first base; of the field's radius
};
// The foul lines run at 45 degrees to either side, so the basemen at 38 stand inside them. The
// catcher's share is negative, which puts him behind home and outside the fan.
constexpr std::array<Spot, 9> SPOTS = {{{"P", "투수", 0, 0.27f},
                                        {"C", "포수", 0, -0.03f},
                                        {"1B", "1루수", 38, 0.45f},
                                        {"2B", "2루수", 14, 0.58f},
                                        {"3B", "3루수", -38, 0.45f},
                                        {"SS", "유격수", -14, 0.58f},
                                        {"LF", "좌익수", -29, 0.84f},
                                        {"CF", "중견수", 0, 0.9f},
                                        {"RF", "우익수", 29, 0.84f}}};

// Home is in the middle, near the lower edge, and the radius is the largest that fits both ways.
// At 45 degrees the fan reaches about 0.71 of the radius sideways, so 0.68 of the width keeps it
// inside. A size of 1000 by 600 gives home at 500, 564 and a radius of 540.
struct Ground {
    explicit Ground(const Vec2& size)
        : home(0.5f * size.x, 0.94f * size.y), radius(std::min(0.9f * size.y, 0.68f * size.x)) {}
    // Angle 0 points up the screen and positive angles lean right. The cosine is negated because y
    // grows downwards.
    Vec2 at(float degrees, float share) const {
        const float angle = degrees * float(PI) / 180;
        return home + Vec2(std::sin(angle), -std::cos(angle)) * radius * share;
    }
    // Runs from -to_side to +to_side in even steps. With 33 points and 45 degrees, the first is at
    // -45, index 16 at 0 and the last at 45. It needs at least two points, since it divides by
    // points - 1.
    std::vector<Vec2> arc(float share, float to_side, int points) const {
        std::vector<Vec2> line;
        for (int i = 0; i < points; ++i) line.push_back(at(to_side * (2.0f * float(i) / float(points - 1) - 1), share));
        return line;
    }
    Vec2 home;
    float radius;
};

class Field : public Control {
public:
    Field() { pointer_use = PointerUse::ignore; }
    void draw(Canvas& canvas) override {
        const Color grass = Color::hex("#2f8a52"), mown = Color::hex("#277a47"), dirt = Color::hex("#c98a5a");
        const Ground ground(size());
        const float base = 0.36f;  // of the radius, to first
        // Takes its line by value because it adds home as the last corner, which turns the arc
        // into a wedge.
        const auto fan = [&](std::vector<Vec2> line, const Color& color) {
            line.push_back(ground.home);
            canvas.polygon(line, color);
        };
        fan(ground.arc(1, 45, 33), grass);
        for (int k = 1; k < 6; ++k) canvas.polyline(ground.arc(float(k) / 6, 45, 33), mown, 0.035f * ground.radius);
        // The dirt is laid over the mown stripes, so they show in the outfield alone. It reaches
        // 50 degrees, a little past the foul lines.
        fan(ground.arc(1.62f * base, 50, 25), dirt);
        const float d = base * ground.radius;
        // First and third are one side of the square away from home and second is a diagonal away,
        // hence the root of two: 0.36 becomes about 0.51.
        const Vec2 first = ground.at(45, base), second = ground.at(0, base * std::sqrt(2.0f)),
                   third = ground.at(-45, base);
        // The inner grass stops at 0.7 of the way to the bags, and its lower corners are lifted a
        // little, so that dirt stays visible between the bases.
        canvas.polygon({ground.home + Vec2(0, -0.12f * d), glm::mix(ground.home, first, 0.7f) + Vec2(0, -0.06f * d),
                        glm::mix(ground.home, second, 0.7f), glm::mix(ground.home, third, 0.7f) + Vec2(0, -0.06f * d)},
                       grass);
        for (const float side : {-45.0f, 45.0f}) canvas.line(ground.home, ground.at(side, 1), ui_kit::white(0.85f), 3);
        canvas.circle(ground.at(0, 0.27f), 0.05f * ground.radius, dirt);
        for (const Vec2& bag : {first, second, third, ground.home}) {
            ui_kit::diamond(canvas, bag, 0.02 * ground.radius, true, Color(1, 1, 1));
        }
    }
};

void skin(Button& button, float breadth, bool chosen) {
    const Color fill = chosen ? game_ui::BACK : Color(1, 1, 1),
                rim = chosen ? ui_kit::rgb(0xc72c37) : Color(0, 0, 0, 0.2f);
    StyleBox box = StyleBox::flat(fill, 999, rim, chosen ? 5.0f : 2.0f);
    box.shadow = {0, 0, 0, 0.3f};
    box.shadow_size = 6;
    button.set_box(box);
    // The same box is used again, darker, for the pressed states, so it must be changed after the
    // normal state has been given its own.
    box.fill = fill.darkened(0.1f);
    for (const ControlState state : {ControlState::pressed, ControlState::hover_pressed}) button.set_box(state, box);
    button.set_text_color(chosen ? game_ui::TEXT : game_ui::BACK);
    button.set_font(ui_kit::bold());
    button.set_font_size(clamp(breadth * 0.22f, 17.0f, 24.0f));
}

}  // namespace

std::string_view name_of(std::string_view position) {
    // An unknown position comes back as the very view that was passed in, so that result lasts no
    // longer than the caller's text.
    const auto found = std::ranges::find(SPOTS, position, &Spot::id);
    return found == SPOTS.end() ? position : found->name;
}

void show(PageSheet& page, const Rect& place, std::string_view chosen,
          const std::function<void(std::string_view position)>& choose) {
    page.paper.make<Field>("Field").set_rect(place);
    const Ground ground(place.size);
    // The breadth is 0.17 of the radius, held between 74 and 118, but a fifth of the radius is the
    // last word. A radius of 540 gives about 92; a radius of 300 would give 74 and is cut to 60,
    // so that buttons don't crowd a small field.
    const float breadth = std::min(clamp(ground.radius * 0.17f, 74.0f, 118.0f), 0.2f * ground.radius);
    std::vector<Button*> buttons;
    bool fit = true;
    for (const Spot& spot : SPOTS) {
        // Ground counts from the field's corner, while the buttons lie on the page, so the place's
        // corner is added.
        Vec2 centre = place.position + ground.at(spot.angle, spot.share);
        // Keeps the catcher's button inside the place. At 1000 by 600 his centre would be at about
        // 580 and is raised to about 554.
        centre.y = std::min(centre.y, place.end().y - breadth / 2);
        Button& button = page.paper.make<RoundButton>(std::string(spot.id), std::string(spot.name));
        button.set_rect({centre - breadth / 2, Vec2(breadth)});
        skin(button, breadth, spot.id == chosen);
        // The function is copied because the press comes after show has returned. The id may stay
        // a view, as it points into the constant table.
        button.pressed.connect([choose, id = spot.id] { choose(id); });
        // Measured after skin, which sets the font that the width depends on. One name that is too
        // wide turns all nine buttons to their ids, so names and ids aren't mixed on one field.
        fit = fit && button.content_size().x <= breadth;
        buttons.push_back(&button);
    }
    // Some languages have long names: "Second baseman" is 2B there.
    for (size_t i = 0; i < SPOTS.size() && !fit; ++i) buttons[i]->set_text(std::string(SPOTS[i].id));
}

}  // namespace formation
