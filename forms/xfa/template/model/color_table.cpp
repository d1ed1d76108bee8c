/*
 * Gives each distinct colour a lasting index into a list, with a map from packed colours to find
 * repeats.
 */
#include "forms/xfa/template/model/color_table.h"

XFATemplateResolverImpl::XFATemplateResolverImpl()
{
    getColorIndex({255, 255, 255});
    getColorIndex({0, 0, 0});
}

std::size_t XFATemplateResolverImpl::getColorIndex(XFARGB color)
{
    // Red 1, green 2 and blue 3 make 0x010203.
    const auto key = static_cast<std::uint32_t>(color.red << 16 | color.green << 8 | color.blue);
    // The index offered is the list's size before the colour is appended, which is where it will
    // stand.
    const auto [entry, isNew] = indexes_.try_emplace(key, colors_.size());
    if (isNew)
        colors_.push_back(color);
    return entry->second;
}
