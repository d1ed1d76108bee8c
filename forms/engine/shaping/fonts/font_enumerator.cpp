/*
 * Steps through a font list item by item while holding no more than one item, so each is released
 * before the next is fetched and the list itself goes last.
 */
#include "forms/engine/shaping/fonts/font_enumerator.h"

#include "forms/engine/shaping/fonts/font_access.h"

#include <utility>

namespace shaping {

WRFontEnumerator::WRFontEnumerator(IWRFontAccess& access)
    : access_(access)
    , list_(access.getFontList())
    , itemCount_(list_ ? access.getItemCount(list_) : 0)
{
}

WRFontEnumerator::~WRFontEnumerator()
{
    releaseItem();
    access_.releaseFontList(list_);
}

void WRFontEnumerator::releaseItem()
{
    fontCount_ = fontIndex_ = 0;
    if (item_)
        access_.releaseItem(std::exchange(item_, nullptr));
}

FontID WRFontEnumerator::nextFamily()
{
    for (releaseItem(); nextItem_ < itemCount_; releaseItem()) {
        item_ = access_.getItem(list_, nextItem_++);
        fontCount_ = item_ ? access_.countItemFonts(item_) : 0;
        if (const FontID font = fontCount_ > 0 ? access_.getFontForItem(item_, 0) : nullptr)
            return font;
    }
    return nullptr;
}

FontID WRFontEnumerator::nextFont()
{
    // Before the first call both counters are zero, so the loop ends at once and nextFamily opens
    // the first item.
    while (++fontIndex_ < fontCount_) {
        if (const FontID font = access_.getFontForItem(item_, fontIndex_))
            return font;
    }
    return nextFamily();
}

}
