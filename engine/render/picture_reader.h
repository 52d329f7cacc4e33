// Unpacks pictures for the card on threads beside the one that draws. A browser has none: there one picture is unpacked
// each time it is asked what is done.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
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
        Image image;  // empty: the file is damaged
    };
    PictureReader();
    ~PictureReader();
    PictureReader(const PictureReader&) = delete;
    PictureReader& operator=(const PictureReader&) = delete;

    void ask(Order order);
    std::vector<Done> take();  // what is done by now
    // Each time some more, as soon as they are done; nothing once all that was asked for has been handed over. Who puts
    // them on the card one after the other never has all of them unpacked at once.
    std::vector<Done> wait();

private:
    void work();
    static Done unpack(Order order);
    std::mutex _mutex;
    std::condition_variable _asked, _answered;
    std::deque<Order> _orders;
    std::vector<Done> _done;
    size_t _under_way = 0;
    bool _ends = false;
    std::vector<std::thread> _threads;
};

}  // namespace engine
