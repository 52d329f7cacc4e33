// A page has one thread: a worker of its own unpacks the pictures. Where that cannot be had, one of them is unpacked
// here each time it is asked what is done.
#include <algorithm>
#include <deque>
#include <utility>

#include "engine/render/picture_reader.h"

extern "C" {  // picture_reader_work_web.js
int picture_web_ask(const uint8_t* file, size_t bytes, int halvings, int display_colors);
int picture_web_state(int number);
int picture_web_side(int number, int down);
void picture_web_rows(int number, int from, int count, uint8_t* into);
void picture_web_drop(int number);
}

namespace engine {

namespace {

// What the worker has of a picture, or will have.
struct Beside {
    const int number;
    std::vector<uint8_t> rows;
    explicit Beside(int known_as) : number(known_as) {}
    ~Beside() { picture_web_drop(number); }
    Beside(const Beside&) = delete;
    Beside& operator=(const Beside&) = delete;
};

}  // namespace

struct PictureReader::State {
    struct UnderWay {
        Order order;
        std::shared_ptr<Beside> picture;
    };
    std::deque<Order> orders;
    std::deque<UnderWay> under_way;

    void hand_out() {
        constexpr size_t AT_ONCE = 2;  // one waits while the other is unpacked
        while (!orders.empty() && under_way.size() < AT_ONCE) {
            const Order& next = orders.front();
            const int number =
                picture_web_ask(next.file->data(), next.file->size(), next.halvings, next.display_colors);
            if (!number) return;
            under_way.push_back({std::move(orders.front()), std::make_shared<Beside>(number)});
            orders.pop_front();
        }
    }
    static Done received(UnderWay from) {
        const auto& picture = from.picture;
        const IVec2 size(picture_web_side(picture->number, 0), picture_web_side(picture->number, 1));
        return {std::move(from.order), size, [picture, size](int first, int count) {
                    picture->rows.resize(size_t(size.x) * size_t(count) * 4);
                    picture_web_rows(picture->number, first, count, picture->rows.data());
                    return picture->rows.data();
                }};
    }
};

PictureReader::PictureReader() : _state(std::make_unique<State>()) {}
PictureReader::~PictureReader() = default;

void PictureReader::ask(Order order) {
    // Who comes nearer asks again and again: what has not been begun yet comes in the last size only.
    const auto same = [&](const Order& other) { return other.texture == order.texture; };
    std::erase_if(_state->orders, same);
    _state->orders.push_back(std::move(order));
    _state->hand_out();
}

size_t PictureReader::awaited() const { return _state->orders.size() + _state->under_way.size(); }

std::vector<PictureReader::Done> PictureReader::take() {
    enum Answer { waits, unpacked, failed };
    std::vector<Done> done;
    while (!_state->under_way.empty()) {
        State::UnderWay& first = _state->under_way.front();
        const int answer = picture_web_state(first.picture->number);
        if (answer == waits) break;
        done.push_back(answer == unpacked ? State::received(std::move(first)) : unpack(std::move(first.order)));
        _state->under_way.pop_front();
    }
    _state->hand_out();
    return done.empty() && _state->under_way.empty() ? wait() : done;
}

std::vector<PictureReader::Done> PictureReader::wait() {
    std::vector<Done> done;
    Order order;
    if (!_state->under_way.empty()) {
        order = std::move(_state->under_way.front().order);
        _state->under_way.pop_front();
    } else if (!_state->orders.empty()) {
        order = std::move(_state->orders.front());
        _state->orders.pop_front();
    } else {
        return done;
    }
    done.push_back(unpack(std::move(order)));
    return done;
}

}  // namespace engine
