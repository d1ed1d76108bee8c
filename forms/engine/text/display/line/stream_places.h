#pragma once

#include "forms/engine/text/model/position.h"

#include <optional>

// An index of a stream. Unlike a position, it costs nothing to take from stream to stream.
struct StreamPlace {
    StreamPlace(xqTextStream* stream, std::size_t index)
        : stream(stream)
        , index(index)
    {
    }
    StreamPlace(const xqTextPosnBase& position)
        : StreamPlace(position.getStream(), position.getIndex())
    {
    }

    // The same place in the outermost stream that counts these characters as its own.
    StreamPlace lifted() const;
    // The same place in a stream around it, or nothing. All of a field stands at the field's index,
    // and `isInField` tells of that.
    std::optional<std::size_t> indexIn(const xqTextStream* outer, bool& isInField) const;
    // Out of a field: the field's own place. Nothing for a stream that has no parent.
    std::optional<StreamPlace> getHolder() const;

    xqTextStream* stream;
    std::size_t index;
};
