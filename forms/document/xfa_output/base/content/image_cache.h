#pragma once

#include "forms/engine/graphics/images/image_data.h"

#include <list>
#include <map>

// Pictures that a driver has drawn, as its device wants them, by their places in the image
// service's store: a field's other picture has another one. The one drawn longest ago goes first.
class XFAImageCache {
public:
    static constexpr std::size_t mostBytes = 64 << 20;

    const xqGfxImageData* find(std::uint16_t slot); // null when it isn't there
    void keep(std::uint16_t slot, const xqGfxImageData& image); // unless it is too large

private:
    struct Entry {
        xqGfxImageData image;
        std::list<std::uint16_t>::iterator place;
    };
    std::map<std::uint16_t, Entry> entries_;
    std::list<std::uint16_t> order_;
    std::size_t bytes_ = 0;
};
