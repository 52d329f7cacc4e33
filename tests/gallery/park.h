// The whole park, for scenes that play in it.
#pragma once

#include "gallery/gallery.h"
#include "scripts/ballpark/ballpark.h"

namespace gallery {

inline Ballpark& build_park(Stage& stage) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park.build_field("classic");
    park.build_venue();
    stage.view.samples = 2;
    return park;
}

}  // namespace gallery
