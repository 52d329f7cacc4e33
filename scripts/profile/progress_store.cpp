/*
 * Loads, checks and saves one JSON record, whose rules the derived class gives in _valid. Loading
 * begins with the defaults and takes the file's content only if it can be read, parsed and passes
 * the check.
 */
#include "scripts/profile/progress_store.h"

#include <utility>

#include "engine/io/files.h"
#include "engine/io/json.h"

namespace files = engine::files;
using engine::Error;

struct ProgressStore::Held {
    engine::Json data, defaults;
};

// The defaults are held twice: one copy becomes the live data, the other stays untouched for
// load_progress to go back to.
ProgressStore::ProgressStore(std::string_view file, int64_t size_limit, const Texts& texts, engine::Json defaults)
    : _held(std::make_unique<Held>(defaults, defaults)),
      data(_held->data),
      path(files::user_path(file)),
      _size_limit(size_limit),
      _texts(texts) {}
ProgressStore::~ProgressStore() = default;

bool ProgressStore::_refuse(std::string_view message) {
    last_error = message;
    return false;
}

bool ProgressStore::load_progress() {
    data = _held->defaults;
    last_error.clear();

    std::string text;
    const Error error = files::read_text(path, text, _size_limit);
    if (error == Error::not_found) return true;
    auto stored = error == Error::ok ? engine::json::parse(text) : std::nullopt;
    if (stored && _valid(*stored)) {
        data = std::move(*stored);
        return true;
    }
    // Moved away before a later save could write the defaults over it.
    files::set_aside(path);
    return _refuse(_texts.damaged);
}

bool ProgressStore::_save(engine::Json next) {
    // Checked before writing, so that the next load won't reject what was saved here.
    if (!_valid(next)) return _refuse(_texts.invalid);
    switch (files::write_whole(path, engine::json::write(next))) {
        case Error::ok: break;
        case Error::cannot_create: return _refuse("기록 저장 공간을 확인해 주세요");
        case Error::cannot_write: return _refuse("기록 저장에 실패했습니다");
        default: return _refuse("기록 교체에 실패했습니다");
    }
    data = std::move(next);
    last_error.clear();
    return true;
}

namespace progress {

bool is_whole(const engine::Json& value, int64_t low, int64_t high) {
    return engine::json::is_whole(value) && engine::json::whole(value) >= low && engine::json::whole(value) <= high;
}

void keep_last(engine::Json& list, size_t count) {
    // New entries go to the end, so the oldest are in front: of 31 with a count of 30, the first
    // goes.
    if (list.size() > count) list.erase(list.begin(), list.end() - std::ptrdiff_t(count));
}

}  // namespace progress
