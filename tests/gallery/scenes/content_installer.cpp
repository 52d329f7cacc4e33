// The installer of a build that ships without its match data, and the list from which a pack is chosen.
#include "engine/io/json.h"
#include "gallery/gallery.h"
#include "scripts/runtime/content_installer.h"

using namespace gallery;

SCENE(content_installer) {
    auto& installer = stage.view.make<ContentInstaller>("Installer");
    stage.view.draws_3d = false;
    stage.view.size = {1600, 900};
    stage.tree.view_size = stage.tree.window_size = Vec2(1600, 900);
    const Json manifest{{"required", true},
                        {"version", "1"},
                        {"sha256", std::string(64, 'a')},
                        {"bytes", 58'400'000},
                        {"url", "https://game.invalid/core.zip"}};
    files::set_user_root(std::filesystem::temp_directory_path() / "gallery_user");
    installer.begin(manifest);
    for (int i = 0; i < 5; ++i) stage.tree.frame(1.0 / 60);
    installer.bar().set_value(0.42);
    stage.save();
    installer.find_first<engine::Button>("Choose")->fire();
    stage.tree.frame(1.0 / 60);
    stage.save("picker");
}
