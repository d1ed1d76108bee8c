#include "pellumo/app/words/described_captions.h"

#include "pellumo/app/words/field_labels.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <limits>
#include <utility>
#include <vector>

namespace pellumo {
namespace {

using Desc = AccessibleObjectDesc;
using view::AccessibleItem;

FixedRect placeOf(const AccessibleItem& item)
{
    static constexpr int most = std::numeric_limits<Fixed>::max() / fixedOne;
    const auto toFixed
        = [](std::int32_t pixels) { return fixedFromInt(std::clamp(pixels, -most, most)); };
    const DeviceRect& place = item.location;
    return {toFixed(place.left), -toFixed(place.top), toFixed(place.right), -toFixed(place.bottom)};
}

void placeAmong(std::vector<AccessibleItem>& items)
{
    // A text may come in several pieces, which have one place.
    std::vector<std::vector<AccessibleItem>> parts;
    for (AccessibleItem& item : items) {
        const bool goesOn = item.role == Desc::staticText && !parts.empty()
            && parts.back().back().role == Desc::staticText
            && parts.back().back().location == item.location;
        if (!goesOn)
            parts.emplace_back();
        parts.back().push_back(std::move(item));
    }
    std::vector<PageLine> lines;
    std::vector<TabStop> stops;
    std::vector<std::size_t> partOfStop;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const AccessibleItem& item = parts[i].front();
        if (item.location == DeviceRect())
            continue;
        if (item.role == Desc::staticText) {
            lines.push_back({placeOf(item), {i}});
            continue;
        }
        const bool isBox = item.role == Desc::checkButton || item.role == Desc::radioButton;
        stops.push_back(
            {stops.size(), isBox ? TabStop::Kind::box : TabStop::Kind::field, placeOf(item)});
        partOfStop.push_back(i);
    }
    findLabels(lines, stops);

    std::vector<std::vector<std::size_t>> before(parts.size()), behind(parts.size());
    std::vector<bool> isCaption(parts.size());
    for (const PageLine& line : lines)
        if (line.labelled) {
            const std::size_t field = partOfStop[*line.labelled];
            (line.isBehindLabelled ? behind : before)[field].push_back(line.texts.front());
            isCaption[line.texts.front()] = true;
        }
    items.clear();
    const auto add
        = [&](std::size_t part) { std::ranges::move(parts[part], std::back_inserter(items)); };
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (isCaption[i])
            continue;
        std::ranges::for_each(before[i], add);
        add(i);
        std::ranges::for_each(behind[i], add);
    }
}

}

void placeCaptions(AccessibleItem& document)
{
    for (AccessibleItem& item : document.children)
        placeCaptions(item);
    if (document.role == Desc::page || document.role == Desc::group)
        placeAmong(document.children);
}

}
