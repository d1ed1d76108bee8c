#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Lists that lie on a page, as a person sees and scrolls them.

namespace pellumo {

namespace graphics {
struct DrawCall;
}

struct ShownList {
    struct Row {
        std::string text;
        DevicePoint middle; // of what can be seen of it
        friend bool operator==(const Row&, const Row&) = default;
    };

    std::vector<Row> rows; // in view
    std::optional<DevicePoint> pageUp, pageDown; // where to click; nothing without a scroll bar
};

ShownList readList(const graphics::DrawCall& list);

// Shows the visitor the list from its first row on, a page at a time, until he answers true. `draw`
// gives what shows the list now, or null.
void lookThroughList(PageView pageView, const std::function<const graphics::DrawCall*()>& draw,
    const std::function<bool(const ShownList&)>& visit);

}
