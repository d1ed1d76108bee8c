#pragma once

#include "forms/engine/text/display/wrappers/font_wrapper.h"

#include <map>
#include <tuple>

// The wrappers that text was laid out with, one for each font and its scales.
class xqTextDispFontCache {
public:
    xqTextDispFontCache() = default;
    xqTextDispFontCache(const xqTextDispFontCache&) = delete;

    // Lives as long as the cache.
    xqTextDispFontWrapper& getWrapper(
        xqFontItem* font, double horizontalScale = 1, double verticalScale = 1)
    {
        const Key key(font, horizontalScale, verticalScale);
        // Text asks for the same one again and again.
        if (last_ == wrappers_.end() || last_->first != key)
            last_ = wrappers_.try_emplace(key, font, horizontalScale, verticalScale).first;
        return last_->second;
    }

    // Where shaping gets the fonts that it finds by itself; null unless one is set.
    xqFontService* getFontService() const { return fontService_; }
    void setFontService(xqFontService* service) { fontService_ = service; }

private:
    using Key = std::tuple<xqFontItem*, double, double>;

    std::map<Key, xqTextDispFontWrapper> wrappers_;
    std::map<Key, xqTextDispFontWrapper>::iterator last_ = wrappers_.end();
    xqFontService* fontService_ = nullptr;
};
