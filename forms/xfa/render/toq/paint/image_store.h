#pragma once

#include "forms/engine/graphics/images/image_data.h"
#include "forms/xfa/render/toq/paint/port.h"

#include <list>
#include <map>

// Pictures as the graphics manager has them. The one drawn longest ago goes first.
class TOQImageStore {
public:
    struct Picture {
        TOQRef<TOQImageRecord> image;
        double width = 0, height = 0; // in pixels
        double xResolution = 0, yResolution = 0;
        std::size_t bytes = 0;
    };

    const Picture* find(const xqString& key); // null when it isn't there
    // One for the empty key holds only until the next one comes.
    const Picture& keep(const xqString& key, Picture picture);

private:
    struct Entry {
        Picture picture;
        std::list<xqString>::iterator place;
    };
    std::map<xqString, Entry> entries_;
    std::list<xqString> order_;
    std::size_t bytes_ = 0;
};

// Null for what has no pixels. On paper nothing shines through: it is mixed with white.
TOQImageStore::Picture MakeTOQPicture(const xqGfxImageData& image, bool isOpaque);
