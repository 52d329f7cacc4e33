// The batter who waits for his turn: one cycle of what he does, and where he does it.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/match/on_deck.h"

using namespace gallery;

// One man is moved through time, and after each ten steps a copy of him is left on the stage.
// Three rows of fourteen copies, a sixth of a second apart, show seven seconds in one picture.
SCENE(on_deck) {
    // Not put on the stage: it serves the setup and is not drawn.
    Ballpark park;
    auto& deck = stage.view.make<OnDeck>("OnDeck");
    deck.setup(park, [] { return OnDeck::Lineup{.playing = true}; });
    deck.set_frame_steps(false);
    Strip strip{stage, 14, 1.5f};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < strip.columns; ++column) {
            for (int i = 0; i < 10; ++i) deck.frame_step(1 / 60.0);
            const Vec3 at = deck.spot(true);
            const Node3D& man = *deck.children().front()->node3d();
            for (const auto& part : man.children()) {
                // Parts that are hidden at this moment must not turn up in the copy.
                if (!part->node3d() || !part->node3d()->visible) continue;
                auto twin = models::duplicate(*part->node3d());
                if (!twin) continue;
                const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, 0,
                                 -strip.row_depth * float(row));
                // Read from the right: the part where it is in the world, moved so that his spot
                // is the origin, then turned and set into its column.
                twin->set_transform(Transform(turn_y(0.9), place) * Transform(-at) * part->node3d()->world_transform());
                stage.view.add(std::move(twin));
            }
        }
        ++strip.row;
    }
    // The man himself would stand among his copies.
    deck.visible = false;
    strip.save();
}

SCENE(on_deck_park) {
    Ballpark& park = build_park(stage);
    stage.view.size = {1000, 560};
    // The deck's function holds this by reference, so a change of top below reaches it with the
    // next frame.
    OnDeck::Lineup lineup{.playing = true};
    auto& deck = stage.view.make<OnDeck>("OnDeck");
    deck.setup(park, [&] { return lineup; });
    for (const char* half : {"top", "bottom"}) {
        lineup.top = half == std::string_view("top");
        stage.tree.frame(1 / 60.0);
        const Vec3 at = deck.spot(lineup.top);
        stage.look({0, 1.7f, -5}, at + Vec3(0, 0.9f, 0), 40);
        stage.save(half);
    }
}
