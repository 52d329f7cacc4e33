// Reading for who keeps what he read as long as the game runs, and so never reads it again. In a browser all resources
// lie in the page's memory: there such a file is emptied, or it would lie there twice.
#pragma once

#include "engine/io/files.h"

namespace engine::files {

inline bool resources_in_memory = false;  // set by the host

std::optional<Bytes> read_to_keep(std::string_view resource_name);

}  // namespace engine::files
