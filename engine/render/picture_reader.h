// Unpacks pictures for the card beside the thread that draws: on threads, or in a browser's page, which has none, by a
// worker of the page's (engine/unpacker).
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/visual/texture.h"

namespace engine {

class PictureReader {
public:
    struct Order {
        uint64_t texture = 0;  // its id
        std::shared_ptr<const Bytes> file;
        int halvings = 0;
        bool display_colors = true;
    };
    struct Done {
        Order order;
        IVec2 size{0};
        // RGBA from a row on, until it is asked for others.
        std::function<const uint8_t*(int from, int count)> rows;
    };
    PictureReader();
    ~PictureReader();
    PictureReader(const PictureReader&) = delete;
    PictureReader& operator=(const PictureReader&) = delete;

    void ask(Order order);
    size_t awaited() const;    // asked for, and not handed over yet
    std::vector<Done> take();  // what is done by now
    // Each time some more, as soon as they are done; nothing once all that was asked for has been handed over. Who puts
    // them on the card one after the other never has all of them unpacked at once.
    std::vector<Done> wait();
    // At once, here. What is damaged is a single clear pixel.
    static Done unpack(Order order);

private:
    struct State;
    std::unique_ptr<State> _state;
};

}  // namespace engine
