/*
 * Turns the list styles around a piece of text into nested list elements of the document's
 * structure. While a text is drawn, beginStyle, endStyle and setItemMark keep track of where it
 * stands, and each piece is stored with the path from findLists. Later, as the pieces are attached
 * in turn, openListPart compares that path with the lists still open, closes what has ended and
 * makes what is new.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/host/tables/atoms.h"

#include <algorithm>

// Lists in rich text. A text is drawn line by line, and each line begins and ends all styles that
// it stands in: an item's lines find their element by its style.

namespace {

Atom numberingOf(const xqStyleList& list)
{
    if (!list.isOrdered())
        return "Disc"_atom;
    switch (GetEffectiveFormat(&list)) {
    case ListFormat::lowerAlpha:
        return "LowerAlpha"_atom;
    case ListFormat::upperAlpha:
        return "UpperAlpha"_atom;
    case ListFormat::lowerRoman:
        return "LowerRoman"_atom;
    case ListFormat::upperRoman:
        return "UpperRoman"_atom;
    default:
        return "Decimal"_atom;
    }
}

}

void PDFTagger::beginStyle(const xqGfxStyle& style)
{
    // What has been gathered belongs to the styles as they were, so it is flushed before the stack
    // changes.
    flushObjectContent();
    object_.styles.push_back(&style);
}

void PDFTagger::endStyle()
{
    flushObjectContent();
    if (!object_.styles.empty())
        object_.styles.pop_back();
}

void PDFTagger::setItemMark(bool isMark)
{
    isMark = isMark && !findLists().empty();
    if (isMark == object_.isItemMark)
        return;
    flushObjectContent();
    object_.isItemMark = isMark;
}

auto PDFTagger::findLists() const -> ListPath
{
    ListPath lists;
    bool isInList = false; // and not in an item of it
    for (const xqGfxStyle* style : object_.styles) {
        const bool isList = dynamic_cast<const xqStyleList*>(style);
        if (!isList && !(isInList && dynamic_cast<const xqStyleListItem*>(style)))
            continue;
        lists.push_back(style);
        isInList = isList;
    }
    // The null stands for an item, so that text directly in a list gets an LI too, and its next
    // lines find the same one.
    if (isInList)
        lists.push_back(nullptr); // a list has nothing but items
    return lists;
}

// Where the piece goes. What isn't there yet is made.
CosObj PDFTagger::openListPart(const Piece& piece, CosObj parent)
{
    std::vector<OpenList>& open = object_.lists;
    // From the path list, item 1 to the path list, item 2, the list stays open, item 1 is closed
    // and a new LI is made.
    const auto [style, other] = std::ranges::mismatch(piece.lists, open, {}, {}, &OpenList::style);
    open.erase(other, open.end());
    const auto add = [&](CosObj holder, Atom type) {
        const CosObj element = elements_.make(type);
        PDSWrite.insertElementKid(holder, lastKid, element);
        return element;
    };
    const auto bodyOf = [&](OpenList& part) {
        if (!part.body)
            part.body = add(part.element, "LBody"_atom);
        return part.body;
    };
    for (auto next = style; next != piece.lists.end(); ++next) {
        const CosObj around = open.empty() ? parent : bodyOf(open.back());
        const auto* const list = dynamic_cast<const xqStyleList*>(*next);
        const CosObj element = add(around, list ? Atom{"L"_atom} : Atom{"LI"_atom});
        if (list)
            elements_.addListAttributes(element, numberingOf(*list));
        // A list is its own body, so items go right into the L, while an item gets an LBody once
        // it needs one.
        open.push_back({*next, element, list ? element : nullptr});
    }
    // The path must not be empty, which attachPiece checks before it calls this.
    OpenList& item = open.back();
    // Once the item has a body, a mark is treated as text, so that no Lbl follows an LBody.
    if (piece.isItemMark && !item.body)
        return add(item.element, "Lbl"_atom);
    if (!item.text || item.paragraph != piece.paragraph) {
        item.text = add(bodyOf(item), "P"_atom);
        item.paragraph = piece.paragraph;
    }
    return item.text;
}
