// A program of its own for a worker of the page: unpacks pictures beside the page's one thread, by what the game itself
// would unpack them with.
#include <emscripten.h>

#include "engine/visual/texture.h"

using namespace engine;

static Bytes file;
static Image image;

// Where the next picture's file is to lie.
extern "C" EMSCRIPTEN_KEEPALIVE uint8_t* unpacker_file(size_t bytes) {
    file.resize(bytes);
    return file.data();
}

// Its pixels. What is damaged is a single clear one.
extern "C" EMSCRIPTEN_KEEPALIVE const uint8_t* unpacker_unpack(int halvings, int display_colors) {
    image = Image();
    if (Image::decode_smaller(file, halvings, display_colors != 0, image) != Error::ok) image = Image(1, 1);
    return image.pixels.data();
}
extern "C" EMSCRIPTEN_KEEPALIVE int unpacker_width() { return image.width; }
extern "C" EMSCRIPTEN_KEEPALIVE int unpacker_height() { return image.height; }

int main() { return 0; }
