// A thing that happened, told at once and in the order of connecting. Listeners that died are dropped by themselves;
// handlers may connect, disconnect, emit again and even destroy the signal.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/task.h"

namespace engine {

using Connection = uint64_t;  // 0: none

template <class... Args> class Signal {
public:
    using Handler = std::function<void(Args...)>;

    Signal() : _state(std::make_shared<State>()) {}
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;

    // Lives as long as the signal, or until disconnected.
    Connection connect(Handler handler) { return add({}, false, std::move(handler)); }
    // Ends with the listener.
    Connection connect(Object& listener, Handler handler) {
        return add(Handle<Object>(listener), true, std::move(handler));
    }
    template <class T, class Base>
    Connection connect(T& listener, void (Base::*method)(Args...)) {
        return add(Handle<Object>(listener), true,
                   [&listener, method](Args... args) { (listener.*method)(std::move(args)...); });
    }
    void disconnect(Connection connection) {
        for (auto& entry : _state->entries) {
            if (entry.connection == connection) entry.connection = 0;
        }
        _state->drop_dead();
    }

    void emit(Args... args) {
        const std::shared_ptr<State> state = _state;
        ++state->depth;
        const size_t count = state->entries.size();
        for (size_t i = 0; i < count; ++i) {
            if (!state->entries[i].lives()) continue;
            const Handler handler = state->entries[i].handler;  // the list may grow in here
            handler(args...);
        }
        --state->depth;
        state->drop_dead();
        state->waiting.resume_all();
    }

    // co_await signal.next(): until it is emitted after now.
    WaitList::Waiting next() { return _state->waiting.wait(); }

private:
    struct Entry {
        Connection connection;
        Handle<Object> listener;
        bool bound;
        Handler handler;
        bool lives() const { return connection != 0 && (!bound || listener); }
    };
    struct State {
        std::vector<Entry> entries;
        WaitList waiting;
        Connection last = 0;
        int depth = 0;  // of emissions under way: they count on the list's places
        void drop_dead() {
            if (depth == 0) std::erase_if(entries, [](const Entry& e) { return !e.lives(); });
        }
    };
    Connection add(Handle<Object> listener, bool bound, Handler handler) {
        _state->drop_dead();  // a signal that is never emitted must not fill up
        _state->entries.push_back({++_state->last, listener, bound, std::move(handler)});
        return _state->last;
    }
    std::shared_ptr<State> _state;
};

}  // namespace engine
