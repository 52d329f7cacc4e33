// A ball field drawn from above with a round button for each of the nine positions, where their men stand.
#pragma once

#include <functional>
#include <string_view>

class PageSheet;
namespace engine {
struct Rect;
}

namespace formation {

std::string_view name_of(std::string_view position);  // "SS": "유격수"; what it does not know it gives back
void show(PageSheet& page, const engine::Rect& place, std::string_view chosen,
          const std::function<void(std::string_view position)>& choose);

}  // namespace formation
