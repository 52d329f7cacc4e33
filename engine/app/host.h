// What the application asks of the system around it: its folders, its language, and who calls the loop. Under a
// browser host_web.cpp answers, under Windows host_windows.cpp. Private to the application.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "engine/core/result.h"

namespace engine::host {

void prepare();                                            // before anything else
std::filesystem::path program_folder();                    // in or above it are assets/ and shaders/
std::filesystem::path user_folder(const std::string& name);
Error claim_user_folder();                                 // the one that files::user_root() names
std::string locale();

// A browser calls turn by itself, once the program has returned. False: elsewhere the program does.
bool takes_over(const std::function<std::optional<double>()>& turn);

}  // namespace engine::host
