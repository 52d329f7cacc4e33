/*
 * One to four threads unpack pictures side by side. An order goes from the queue to a thread, and
 * its result to a list that take() and wait() empty; one mutex guards all of it. Results come in
 * the order they are finished, which need not be the order of asking.
 */
#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/render/picture_reader.h"

namespace engine {

struct PictureReader::State {
    mutable std::mutex mutex;
    std::condition_variable asked, answered;
    std::deque<Order> orders;
    std::vector<Done> done;
    // Orders that have left the queue but are not in done yet; without them wait() could give up
    // too early.
    size_t under_way = 0;
    bool ends = false;
    std::vector<std::thread> threads;

    void work() {
        std::unique_lock lock(mutex);
        while (true) {
            asked.wait(lock, [this] { return ends || !orders.empty(); });
            // Orders still queued are dropped at the end, but one being unpacked is finished
            // before its thread can be joined.
            if (ends) return;
            Order order = std::move(orders.front());
            orders.pop_front();
            ++under_way;
            // Unpacking takes long and touches nothing shared, so others may ask and take
            // meanwhile.
            lock.unlock();
            Done unpacked = unpack(std::move(order));
            lock.lock();
            done.push_back(std::move(unpacked));
            --under_way;
            answered.notify_all();
        }
    }
};

PictureReader::PictureReader() : _state(std::make_unique<State>()) {
    // The number of cores may be reported as 0 where it is not known; that becomes one thread.
    const unsigned threads = std::clamp(std::thread::hardware_concurrency(), 1u, 4u);
    for (unsigned i = 0; i < threads; ++i) _state->threads.emplace_back([this] { _state->work(); });
}

PictureReader::~PictureReader() {
    {
        const std::lock_guard lock(_state->mutex);
        _state->ends = true;
    }
    _state->asked.notify_all();
    for (std::thread& thread : _state->threads) thread.join();
}

void PictureReader::ask(Order order) {
    {
        const std::lock_guard lock(_state->mutex);
        _state->orders.push_back(std::move(order));
    }
    _state->asked.notify_one();
}

size_t PictureReader::awaited() const {
    const std::lock_guard lock(_state->mutex);
    return _state->orders.size() + _state->under_way + _state->done.size();
}

std::vector<PictureReader::Done> PictureReader::take() {
    const std::lock_guard lock(_state->mutex);
    return std::exchange(_state->done, {});
}

std::vector<PictureReader::Done> PictureReader::wait() {
    State& state = *_state;
    std::unique_lock lock(state.mutex);
    // The second half ends the wait when nothing more can come; the list is then empty.
    state.answered.wait(lock, [&] { return !state.done.empty() || (state.orders.empty() && state.under_way == 0); });
    return std::exchange(state.done, {});
}

}  // namespace engine
