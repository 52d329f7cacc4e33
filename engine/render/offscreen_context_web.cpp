// A browser draws into its page only.
#include "engine/core/log.h"
#include "engine/render/offscreen_context.h"

namespace engine {

std::unique_ptr<OffscreenContext> OffscreenContext::create(bool) {
    log_error("No pictures off screen: a browser has one picture, its page's");
    return nullptr;
}
OffscreenContext::~OffscreenContext() = default;
void OffscreenContext::make_current() {}

}  // namespace engine
