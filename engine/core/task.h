// Coroutines of the main thread. A Task runs when it is awaited or given to a TaskOwner; with its owner it ends,
// wherever it waits. Waiting places are WaitLists; a coroutine that dies leaves them by itself.
//
// GCC 12 builds two forms wrongly: a co_await inside a condition (await into a variable first), and "co_return f();"
// where f answers nothing (call first, then co_return).
#pragma once

#include <coroutine>
#include <exception>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace engine {

class TaskOwner;

namespace detail {

// One task that was given to an owner, with all that it awaits.
struct RootTask {
    std::coroutine_handle<> coroutine;
    bool finished = false;
    bool doomed = false;  // its owner died while it ran: it is taken away as soon as it waits
    int running = 0;
    ~RootTask() {
        if (coroutine) coroutine.destroy();
    }
};
// Resumes a coroutine on behalf of its root and clears the root away if it was doomed meanwhile.
void resume(std::coroutine_handle<> coroutine, const std::shared_ptr<RootTask>& root);

struct PromiseBase {
    std::shared_ptr<RootTask> root;
    std::coroutine_handle<> awaiter;

    struct Final {
        bool await_ready() const noexcept { return false; }
        template <class P> std::coroutine_handle<> await_suspend(std::coroutine_handle<P> self) const noexcept {
            PromiseBase& promise = self.promise();
            if (promise.awaiter) return promise.awaiter;
            if (promise.root) promise.root->finished = true;
            return std::noop_coroutine();
        }
        void await_resume() const noexcept {}
    };
    std::suspend_always initial_suspend() const noexcept { return {}; }
    Final final_suspend() const noexcept { return {}; }
    [[noreturn]] void unhandled_exception() const noexcept { std::terminate(); }
};

template <class T> struct Promise : PromiseBase {
    std::optional<T> value;
    std::coroutine_handle<Promise> get_return_object() { return std::coroutine_handle<Promise>::from_promise(*this); }
    void return_value(T result) { value = std::move(result); }
    T take() { return std::move(*value); }
};
template <> struct Promise<void> : PromiseBase {
    std::coroutine_handle<Promise> get_return_object() { return std::coroutine_handle<Promise>::from_promise(*this); }
    void return_void() {}
    void take() {}
};

}  // namespace detail

template <class T = void> class [[nodiscard]] Task {
public:
    using promise_type = detail::Promise<T>;

    Task(std::coroutine_handle<promise_type> coroutine) : _coroutine(coroutine) {}
    Task(Task&& other) noexcept : _coroutine(std::exchange(other._coroutine, {})) {}
    Task& operator=(Task&&) = delete;
    ~Task() {
        if (_coroutine) _coroutine.destroy();
    }

    // co_await task: runs it to its end first.
    bool await_ready() const { return false; }
    template <class P> std::coroutine_handle<> await_suspend(std::coroutine_handle<P> awaiter) {
        _coroutine.promise().awaiter = awaiter;
        _coroutine.promise().root = awaiter.promise().root;
        return _coroutine;
    }
    T await_resume() { return _coroutine.promise().take(); }

private:
    friend class TaskOwner;
    std::coroutine_handle<promise_type> _coroutine;
};

// Keeps tasks running until they are done, or until it dies.
class TaskOwner {
public:
    TaskOwner() = default;
    ~TaskOwner() { end_all(); }
    TaskOwner(const TaskOwner&) = delete;
    TaskOwner& operator=(const TaskOwner&) = delete;

    // Runs at once up to its first wait.
    void run(Task<void> task);
    void end_all();
    bool idle() const;

private:
    std::vector<std::shared_ptr<detail::RootTask>> _tasks;
};

// Where coroutines wait for one event. resume_all wakes those that wait now, first come first served.
class WaitList {
public:
    class Waiting {
    public:
        explicit Waiting(WaitList& list) : _list(&list) {}
        ~Waiting() { leave(); }
        Waiting(const Waiting&) = delete;
        Waiting& operator=(const Waiting&) = delete;
        bool await_ready() const { return false; }
        template <class P> void await_suspend(std::coroutine_handle<P> coroutine) {
            _coroutine = coroutine;
            _root = coroutine.promise().root;
            _list->_waiting.push_back(this);
        }
        void await_resume() const {}

    private:
        friend class WaitList;
        void leave();
        WaitList* _list;
        std::coroutine_handle<> _coroutine;
        std::shared_ptr<detail::RootTask> _root;
    };

    WaitList() = default;
    ~WaitList();  // whoever still waits here waits until his owner ends
    WaitList(const WaitList&) = delete;
    WaitList& operator=(const WaitList&) = delete;

    Waiting wait() { return Waiting(*this); }
    void resume_all();
    bool empty() const { return _waiting.empty(); }

private:
    std::vector<Waiting*> _waiting;
};

}  // namespace engine
