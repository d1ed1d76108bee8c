/*
 * Writes a stream out as a short string and checks its bookkeeping, so that a state can be
 * compared as text. Both walks begin at the first item, follow getNextItem and call themselves for
 * the streams that items hold, so nested styles and fields are covered too. The small functions at
 * the end build strings, attributes and links to feed into such a stream.
 */
#pragma once

#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"

// The items of a stream, with "|" between runs: "ab|*c*¶{ol {li d}}". Bold runs stand in stars.
inline std::string describe(const xqTextStream& stream)
{
    std::string text;
    for (const xqTextStrItem* item = &stream.getFirstItem(); item; item = item->getNextItem()) {
        const std::size_t index = item->getIndex();
        if (const auto* style = castStream<xqStyle>(item->getHeldStream())) {
            text += "{" + std::string(style->getTagName()) + " " + describe(*style) + "}";
        } else if (item->is(TextItemKind::text)) {
            const xqTextAttr* attr = item->getStoredAttr();
            const char* star = attr && attr->getWeight() == xqTextAttr::boldWeight ? "*" : "";
            // The bar needs text on both sides: "ab" followed by bold "c" gives "ab|*c*", but text
            // after a paragraph mark gets none. Testing the index first keeps the first item from
            // being asked for a previous one.
            text += index > 0 && item->getPreviousItem()->is(TextItemKind::text) ? "|" : "";
            text += star + std::string(stream.getTextOf(index, index + item->getCount())) + star;
        } else if (item->getField()) {
            text += "[" + describe(*item->getField()) + "]";
        } else {
            text += item->is(TextItemKind::paragraph) ? "¶" : item->getEmbed() ? "□" : "";
        }
    }
    return text;
}

// Empty when the stream, and all in it, is as it must be after any edit.
inline std::string findFault(const xqTextStream& stream, std::size_t depth = 0)
{
    std::size_t count = 0, countable = 0;
    const xqTextStrItem* item = &stream.getFirstItem();
    // Stops at the last item without checking it here; it has to be the end item, which is tested
    // after the loop.
    for (; item->getNextItem(); item = item->getNextItem()) {
        if (item->getStream() != &stream || item->getIndex() != count || item->getCount() == 0)
            return "an item is empty or out of place";
        if (item->sameAttrs(*item->getNextItem()))
            return "neighbours were not joined";
        count += item->getCount();
        // Fields and frames take up characters but aren't countable: "ab" and a field make a count
        // of 3 and a countable of 2.
        countable += item->getField() || item->getFrame() ? 0 : item->getCount();
        const xqTextStream* held = item->getHeldStream();
        if (!held)
            continue;
        if (held->getParentStream() != &stream
            || held->getParentPosn()->getIndex() != item->getIndex())
            return "a stream doesn't know its place";
        if (!item->getField() && held->getCharCount() != item->getCount())
            return "a holder doesn't count what it holds";
        // The outermost stream has depth 0, so a style may stand at depths up to maxNesting - 1. A
        // field passes at any depth, yet adds one for what lies inside it.
        if (!item->getField() && depth >= xqTextStream::maxNesting)
            return "styles lie too deep";
        if (std::string fault = findFault(*held, depth + 1); !fault.empty())
            return fault;
    }
    const bool isRight = item->is(TextItemKind::end) && count == stream.getCharCount()
        && countable == stream.getCountableChars();
    return isRight ? "" : "the counts are wrong";
}

// "¶" stands for a paragraph mark.
inline xqString marked(const char* text)
{
    return xqString(text).replaceAll("¶", "\u2029");
}

inline xqTextAttr weighted(std::uint32_t weight = xqTextAttr::boldWeight)
{
    xqTextAttr attr;
    attr.setWeight(weight);
    return attr;
}

inline xqTextAttr aligned(xqTextAttr::HorizontalAlign align)
{
    xqTextAttr attr;
    attr.setHorizontalAlign(align);
    return attr;
}

inline xqStyleAnchor linkTo(const char* target, xqStyleSheet* sheet = nullptr)
{
    xqStyleAnchor link(sheet);
    link.setHref(target);
    return link;
}
