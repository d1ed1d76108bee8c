#pragma once

#include "forms/xfa/template/queries/sketch.h"

#include <cstddef>
#include <memory>
#include <optional>
#include <vector>

// How people read what a sketch shows. Parts are known by their places there.
struct XFASketchReading {
    struct Part {
        std::optional<std::size_t> labelled; // the field whose label this text is
        std::optional<std::size_t> label; // of this field, or where that begins
        xqString words; // of the whole label
        // Of a box, or the first one of a group
        xqString question, answer;
    };
    std::vector<Part> parts;
    std::vector<std::size_t> order; // a field comes behind a caption of its own
};

std::shared_ptr<const XFASketchReading> ReadXFASketch(
    const std::vector<XFASketchedPart>& sketch, bool isFromRight);
