// What the application asks of the system around it: its folders, its language, and who calls the loop. Under a
// browser host_web.cpp answers. Private to the application.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "engine/core/result.h"

namespace engine::host {

void prepare();                                            // before anything else
std::filesystem::path resource_folder();                   // that holds assets/ and shaders/
std::filesystem::path user_folder(const std::string& name);
Error claim_user_folder();                                 // the one that files::user_root() names
std::string locale();

// Calls turn again and again, each time after the seconds that it answered, until it answers none. A browser does so
// once this has returned.
void repeat(std::function<std::optional<double>()> turn);

}  // namespace engine::host
