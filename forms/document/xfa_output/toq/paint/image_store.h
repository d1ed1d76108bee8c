#pragma once

#include "forms/document/xfa_output/toq/paint/port.h"
#include "forms/engine/graphics/images/image_data.h"

#include <list>
#include <map>

// Pictures as the graphics manager has them, by their places in the image service's store. The one
// drawn longest ago goes first.
class TOQImageStore {
public:
    struct Picture {
        TOQRef<TOQImageRecord> image;
        double width = 0, height = 0; // in pixels
        double xResolution = 0, yResolution = 0;
        std::size_t bytes = 0;
    };

    const Picture* find(std::uint16_t slot); // null when it isn't there
    const Picture& keep(std::uint16_t slot, Picture picture);

private:
    struct Entry {
        Picture picture;
        std::list<std::uint16_t>::iterator place;
    };
    std::map<std::uint16_t, Entry> entries_;
    std::list<std::uint16_t> order_;
    std::size_t bytes_ = 0;
};

// Null for what has no pixels. For paper, a JPEG picture keeps its file.
TOQImageStore::Picture MakeTOQPicture(const xqGfxImageData& image, bool keepsFile);
