#include "engine/render/picture_reader.h"

#include <algorithm>
#include <utility>

#include "engine/os/device.h"

namespace engine {

PictureReader::PictureReader() {
    const unsigned threads = device().is_web() ? 0 : std::clamp(std::thread::hardware_concurrency(), 1u, 4u);
    for (unsigned i = 0; i < threads; ++i) _threads.emplace_back([this] { work(); });
}

PictureReader::~PictureReader() {
    {
        const std::lock_guard lock(_mutex);
        _ends = true;
    }
    _asked.notify_all();
    for (std::thread& thread : _threads) thread.join();
}

void PictureReader::ask(Order order) {
    {
        const std::lock_guard lock(_mutex);
        _orders.push_back(std::move(order));
    }
    _asked.notify_one();
}

std::vector<PictureReader::Done> PictureReader::take() {
    std::unique_lock lock(_mutex);
    if (_threads.empty() && !_orders.empty()) {
        _done.push_back(unpack(std::move(_orders.front())));
        _orders.pop_front();
    }
    return std::exchange(_done, {});
}

std::vector<PictureReader::Done> PictureReader::wait() {
    std::unique_lock lock(_mutex);
    if (_threads.empty() && !_orders.empty()) {
        _done.push_back(unpack(std::move(_orders.front())));
        _orders.pop_front();
    }
    _answered.wait(lock, [this] { return !_done.empty() || (_orders.empty() && _under_way == 0); });
    return std::exchange(_done, {});
}

PictureReader::Done PictureReader::unpack(Order order) {
    Done done{std::move(order), {}};
    if (Image::decode_smaller(*done.order.file, done.order.halvings, done.order.display_colors, done.image) !=
        Error::ok)
        done.image = {};
    return done;
}

void PictureReader::work() {
    std::unique_lock lock(_mutex);
    while (true) {
        _asked.wait(lock, [this] { return _ends || !_orders.empty(); });
        if (_ends) return;
        Order order = std::move(_orders.front());
        _orders.pop_front();
        ++_under_way;
        lock.unlock();
        Done done = unpack(std::move(order));
        lock.lock();
        _done.push_back(std::move(done));
        --_under_way;
        _answered.notify_all();
    }
}

}  // namespace engine
