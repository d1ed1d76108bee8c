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
    std::optional<DevicePoint> lineUp, lineDown; // where the bar's thumb may lie on the others
};

ShownList readList(const graphics::DrawCall& list);

// Shows the visitor the list from its first row on, a page at a time, until he answers true. `read`
// gives what the list shows now, or nothing.
void lookThroughList(PageView pageView, const std::function<std::optional<ShownList>()>& read,
    const std::function<bool(const ShownList&)>& visit);
// Clicks the row that shows this text. False when none does, as with letters that stand in another
// order than they are read. The keys get everywhere, but scripts hear of each row on the way.
bool clickRow(PageView pageView, const std::function<std::optional<ShownList>()>& read,
    const std::string& text, std::int16_t modifiers = 0);

}
