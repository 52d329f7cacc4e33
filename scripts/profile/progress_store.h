// A record of progress in a file of its own, kept as the JSON object it is so that keys of newer versions survive.
// Checked whole when loaded and before every save; a change is made on a copy that counts only once it is safe on disk.
// A file that cannot be used is set aside, and a new record begun. Base of season and career.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "engine/io/json_fwd.h"

class ProgressStore {
    struct Held;
    std::unique_ptr<Held> _held;  // first: data lies in it

public:
    engine::Json& data;      // defaults without a usable file. Read by the lobby, changed only by the store itself
    std::string last_error;  // as shown; empty after a successful save
    std::filesystem::path path;

    // True also where there is no file; false: it could not be used, last_error tells.
    bool load_progress();

protected:
    struct Texts {
        std::string_view damaged, invalid;  // as shown
    };
    ProgressStore(std::string_view file, int64_t size_limit, const Texts& texts, engine::Json defaults);
    ~ProgressStore();

    virtual bool _valid(const engine::Json& state) const = 0;
    bool _save(engine::Json next);
    bool _refuse(std::string_view message);

private:
    int64_t _size_limit;
    Texts _texts;
};

namespace progress {

// A finite number without a fraction, within the bounds.
bool is_whole(const engine::Json& value, int64_t low = 0, int64_t high = INT32_MAX);
// Drops the oldest entries of a list beyond the count.
void keep_last(engine::Json& list, size_t count);

}  // namespace progress
