#include "forms/xfa/template/queries/twin_headings.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/placed_twins.h"
#include "forms/xfa/template/queries/table_rows.h"

#include <algorithm>
#include <vector>

namespace {

// Those that take room, as people read them.
std::vector<XFANodeImpl*> getFirstParts(XFANodeImpl& around)
{
    constexpr std::size_t enough = 30;
    std::vector<XFANodeImpl*> parts;
    for (XFANodeImpl* const node : around.children())
        if (parts.size() < enough && node->isContainer() && node->isValidAttribute(XFATag::y)
            && TakesRoomInXFATable(*node)) // and no set of pages
            parts.push_back(node);
    if (around.getEnum<XFALayoutStrategy>(XFATag::layout) == XFALayoutStrategy::position)
        std::ranges::stable_sort(parts, {}, [](XFANodeImpl* part) {
            return part->getMeasurement(XFATag::y).toUnits(MeasureUnit::point);
        });
    return parts;
}

// What stands first there, and is no caption.
xqString getHeadingOf(XFANodeImpl& part)
{
    if (part.getTag() != XFATag::subform || IsXFATable(part) || IsXFATableRow(part))
        return {};
    const std::vector<XFANodeImpl*> parts = getFirstParts(part);
    if (parts.size() < 2 || IsNamelessField(*parts[1]))
        return {};
    if (parts.front()->getTag() != XFATag::draw)
        return getHeadingOf(*parts.front());
    const xqString text = GetXFACellText(*parts.front());
    return SaysWhat(text) && !text.view().ends_with('.') ? text : xqString();
}

bool saysThere(XFANodeImpl& around, const xqString& words, int& most)
{
    for (XFANodeImpl* const node : around.children()) {
        const XFATag tag = node->getTag();
        if (!node->isContainer() || --most < 0)
            continue;
        if (tag == XFATag::draw || tag == XFATag::field
                ? (tag == XFATag::draw ? GetXFACellText(*node) : GetNamingCaption(node)) == words
                : saysThere(*node, words, most))
            return true;
    }
    return false;
}

}

xqString GetHeadingOfTwin(XFANodeImpl& field, const xqString& words)
{
    constexpr int mostLevels = 5, mostBeside = 4;
    XFANodeImpl* part = field.getParent();
    for (int i = 0; i < mostLevels && part && part->getParent() && part->getParent()->isContainer();
         ++i, part = part->getParent()) {
        const xqString heading = getHeadingOf(*part);
        if (heading.isEmpty() || heading == words)
            continue;
        for (const auto next : {&XFANodeImpl::getPreviousSibling, &XFANodeImpl::getNextSibling}) {
            XFANodeImpl* other = (part->*next)();
            for (int k = 0; k < mostBeside && other; ++k, other = (other->*next)()) {
                int mostNodes = 50;
                if (const xqString ofOther = getHeadingOf(*other);
                    !ofOther.isEmpty() && ofOther != heading && saysThere(*other, words, mostNodes))
                    return heading;
            }
        }
    }
    return GetHeadingOfPlacedTwin(field, words);
}
