#include "engine/app/application.h"
#include "scripts/runtime/boot.h"

int main(int count, char** texts) {
    return engine::Application::run(count, texts, {}, [](engine::Application& application) {
        application.view().make<Boot>("Boot");
    });
}
