#include "engine/core/task.h"

#include <algorithm>

namespace engine {

void detail::resume(std::coroutine_handle<> coroutine, const std::shared_ptr<RootTask>& root) {
    const std::shared_ptr<RootTask> kept = root;  // the owner may let go of it in here
    if (kept) ++kept->running;
    coroutine.resume();
    if (!kept || --kept->running > 0 || !(kept->doomed || kept->finished)) return;
    if (kept->coroutine) std::exchange(kept->coroutine, {}).destroy();
}

void TaskOwner::run(Task<void> task) {
    std::erase_if(_tasks, [](const auto& root) { return root->finished; });
    const auto root = std::make_shared<detail::RootTask>();
    const auto coroutine = std::exchange(task._coroutine, {});
    coroutine.promise().root = root;
    root->coroutine = coroutine;
    _tasks.push_back(root);
    detail::resume(coroutine, root);
}

void TaskOwner::end_all() {
    // What runs right now (it is ending its own owner) cannot be destroyed under its own feet.
    for (const auto& root : std::exchange(_tasks, {})) {
        root->doomed = true;
        if (root->running == 0 && root->coroutine) std::exchange(root->coroutine, {}).destroy();
    }
}

bool TaskOwner::idle() const {
    return std::all_of(_tasks.begin(), _tasks.end(), [](const auto& root) { return root->finished; });
}

void WaitList::Waiting::leave() {
    if (!_list) return;
    auto& waiting = _list->_waiting;
    if (const auto at = std::find(waiting.begin(), waiting.end(), this); at != waiting.end()) waiting.erase(at);
    _list = nullptr;
}

WaitList::~WaitList() {
    for (Waiting* waiting : _waiting) waiting->_list = nullptr;
}

void WaitList::resume_all() {
    // Those who wait again while we wake the others wait for the next time. The list may die in here as well.
    WaitList now;
    now._waiting = std::exchange(_waiting, {});
    for (Waiting* waiting : now._waiting) waiting->_list = &now;
    while (!now._waiting.empty()) {
        Waiting* first = now._waiting.front();
        now._waiting.erase(now._waiting.begin());
        first->_list = nullptr;
        detail::resume(first->_coroutine, std::shared_ptr(first->_root));
    }
}

}  // namespace engine
