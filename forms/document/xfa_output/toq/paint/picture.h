#pragma once

#include "forms/document/xfa_output/toq/paint/port.h"
#include "forms/engine/graphics/images/image_data.h"

// A picture as the graphics manager has it.
struct TOQPicture {
    TOQRef<TOQImageRecord> image;
    double width = 0, height = 0; // in pixels
    double xResolution = 0, yResolution = 0;
};

// Null for what has no pixels. For paper, a JPEG picture keeps its file.
TOQPicture MakeTOQPicture(const xqGfxImageData& image, bool keepsFile);
