#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/graphics/images/image_data.h"

#include <list>
#include <map>

// Pictures that a driver has drawn, as its device wants them. The one drawn longest ago goes first.
class XFAImageCache {
public:
    static constexpr std::size_t mostBytes = 64 << 20;

    const xqGfxImageData* find(const xqString& key); // null when it isn't there
    void keep(const xqString& key, const xqGfxImageData& image); // unless it is too large

private:
    struct Entry {
        xqGfxImageData image;
        std::list<xqString>::iterator place;
    };
    std::map<xqString, Entry> entries_;
    std::list<xqString> order_;
    std::size_t bytes_ = 0;
};
