#pragma once

#include "pellumo/graphics/port/ink.h"

#include <functional>
#include <string_view>

namespace pellumo::graphics {

// One of pellumo/api/graphics_manager.h; null for any other name.
void* findGraphicsInterface(std::string_view name);

using InkSink = std::function<void(Kept<Ink>)>; // gets each thing that is painted

struct PortRecord final : TOQPortRecord {
    explicit PortRecord(InkSink sink, const TOQMatrix& matrix = {})
        : sink{std::move(sink)}
    {
        style.matrix = matrix;
    }

    InkSink sink;
    InkStyle style;
    std::vector<InkStyle> saved;
    Path path;
    std::vector<Kept<Ink>> cell; // of a port that makes one
};

}
