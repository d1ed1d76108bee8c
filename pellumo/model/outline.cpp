/*
 * Edits the bookmark tree directly in the document's dictionaries, which are linked by Parent,
 * First, Last, Prev and Next. Adding and destroying relink the neighbours first and then pass the
 * change in visible items up through changeCounts. The one piece of state outside the tree is
 * newOutline, a root that is made on request and enters the catalog when it gets a child. Setters
 * replace single entries of a bookmark and leave its links alone.
 */
#include "pellumo/core/errors.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <cstring>
#include <vector>

// The bookmarks of a document. The handle of one is that of its dictionary, which reads null once
// it has been destroyed; so does that of no bookmark.

namespace pellumo::model {
namespace {

// Bounds the walk up the parents, so that a file whose Parent entries form a loop cannot hold it
// forever.
constexpr int deepestOutline = 250;

CosObj bookmarkItem(PDBookmark bookmark)
{
    return bookmark ? reinterpret_cast<CosObj>(bookmark) : cos::getNullObject();
}

PDBookmark bookmarkOf(CosObj item)
{
    return reinterpret_cast<PDBookmark>(item);
}

// Dictionary entries that are null are none.
void put(CosObj item, Atom key, CosObj value)
{
    if (isNull(value))
        cos::removeDictEntry(item, key);
    else
        cos::putDictEntry(item, key, value);
}

// Count tells how many items are seen below one; below zero, how many there would be if it were
// open.
std::int32_t countBelow(CosObj item)
{
    return integerOr(entryOf(item, "Count"_atom), 0);
}

// Adds the difference to the parent and its ancestors, up to and including the first closed one. A
// closed item hides what is below it, so the counts above do not change.
void changeCounts(CosObj parent, std::int32_t difference)
{
    for (int depth = 0; isDictionary(parent) && depth < deepestOutline; ++depth) {
        // The sign holds the closed state, so a closed count grows away from zero: -2 with a
        // difference of 1 becomes -3, while 2 becomes 3. A missing Count reads as 0 and is taken
        // as open.
        const std::int32_t count = countBelow(parent);
        const bool isClosed = count < 0;
        put(parent, "Count"_atom,
            cos::newInteger(cos::getObjectDoc(parent), false,
                isClosed ? count - difference : count + difference));
        if (isClosed)
            return;
        parent = entryOf(parent, "Parent"_atom);
    }
}

}

// Asking for the root leaves the catalog as it was. Until a child is added, repeated calls give
// the same waiting dictionary.
PDBookmark getRootBookmark(PDDoc document)
{
    const CosObj present = entryOf(cos::getDocRoot(document->cosDocument), "Outlines"_atom);
    if (isDictionary(present))
        return bookmarkOf(present);
    // It goes into the catalog with its first child.
    if (!document->newOutline) {
        const CosDoc objects = document->cosDocument;
        document->newOutline = cos::newDictionary(objects, true, 4);
        cos::putDictEntry(
            document->newOutline, "Type"_atom, cos::newName(objects, false, "Outlines"_atom));
    }
    return bookmarkOf(document->newOutline);
}

bool isBookmarkValid(PDBookmark bookmark)
{
    return isDictionary(bookmarkItem(bookmark));
}

PDBookmark getBookmarkParent(PDBookmark bookmark)
{
    return bookmarkOf(entryOf(bookmarkItem(bookmark), "Parent"_atom));
}

PDBookmark getPrevBookmark(PDBookmark bookmark)
{
    return bookmarkOf(entryOf(bookmarkItem(bookmark), "Prev"_atom));
}

// Appends behind the last child. The title is read up to its zero byte, and a parent that is no
// dictionary gives the null bookmark.
PDBookmark addNewChildBookmark(PDBookmark bookmark, const char* title)
{
    const CosObj parent = bookmarkItem(bookmark);
    if (!isDictionary(parent))
        return bookmarkOf(cos::getNullObject());
    const CosDoc objects = cos::getObjectDoc(parent);
    const CosObj child = cos::newDictionary(objects, true, 8);
    put(child, "Title"_atom,
        cos::newString(objects, false, title, static_cast<std::int32_t>(std::strlen(title))));
    put(child, "Parent"_atom, parent);
    const CosObj last = entryOf(parent, "Last"_atom);
    // With no last child the list is empty, so the new item becomes First as well as Last.
    if (isDictionary(last)) {
        put(child, "Prev"_atom, last);
        put(last, "Next"_atom, child);
    } else {
        put(parent, "First"_atom, child);
    }
    put(parent, "Last"_atom, child);
    // The new item has no Count of its own, so it adds exactly one.
    changeCounts(parent, 1);

    const PDDoc document = docFromCosDoc(objects);
    if (document && parent == document->newOutline)
        put(cos::getDocRoot(objects), "Outlines"_atom, parent);
    return bookmarkOf(child);
}

void destroyBookmark(PDBookmark bookmark)
{
    const CosObj item = bookmarkItem(bookmark);
    const CosObj parent = entryOf(item, "Parent"_atom);
    if (!isDictionary(parent))
        return; // the root stays
    // Both neighbours are read before anything is relinked or destroyed. For a sole child both are
    // null, and put then takes First and Last out of the parent.
    const CosObj before = entryOf(item, "Prev"_atom), behind = entryOf(item, "Next"_atom);
    put(isDictionary(before) ? before : parent, isDictionary(before) ? "Next"_atom : "First"_atom,
        behind);
    put(isDictionary(behind) ? behind : parent, isDictionary(behind) ? "Prev"_atom : "Last"_atom,
        before);
    // The item goes together with the descendants seen below it: an open one with Count 2 takes
    // away 3, a closed one just 1. This has to be read while the item still exists.
    changeCounts(parent, -1 - std::max(countBelow(item), 0));

    // What was destroyed reads null, so that items which lead back to themselves end this, too.
    for (std::vector<CosObj> waiting{item}; !waiting.empty();) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (!isDictionary(next) || next == parent)
            continue;
        // Next is followed for descendants but not for the item itself, whose later siblings stay
        // in the tree.
        waiting.push_back(entryOf(next, "First"_atom));
        if (next != item)
            waiting.push_back(entryOf(next, "Next"_atom));
        cos::destroyObject(next);
    }
}

void setBookmarkTitleText(PDBookmark bookmark, HostText title)
{
    const CosObj item = bookmarkItem(bookmark);
    put(item, "Title"_atom, newTextString(cos::getObjectDoc(item), title));
}

void setBookmarkAction(PDBookmark bookmark, PDAction action)
{
    cos::removeDictEntry(bookmarkItem(bookmark), "Dest"_atom); // which would hide the action
    put(bookmarkItem(bookmark), "A"_atom, getActionCosObj(action));
}

void setBookmarkColor(PDBookmark bookmark, const HostColor* color)
{
    constexpr std::int32_t gray = 0, rgb = 1;
    const CosObj item = bookmarkItem(bookmark);
    const CosDoc document = cos::getObjectDoc(item);
    const CosObj array = cos::newArray(document, false, 3);
    for (std::int32_t i = 0; i < 3; ++i) {
        const Fixed* parts = color->components;
        // Gray is repeated for the three parts and RGB is taken as it is. Any other space is read
        // as four components, the last of them taken off each part: 0.25 with a fourth of 0.5
        // gives 1 - 0.25 - 0.5 = 0.25, and sums above 1 end at 0.
        const Fixed part = color->space == gray ? parts[0]
            : color->space == rgb               ? parts[i]
                                                : std::max(fixedOne - parts[i] - parts[3], 0);
        cos::putArrayItem(array, i, cos::newFixed(document, false, part));
    }
    put(item, "C"_atom, array);
}

void setBookmarkFlags(PDBookmark bookmark, std::uint32_t flags)
{
    const CosObj item = bookmarkItem(bookmark);
    put(item, "F"_atom,
        cos::newInteger(cos::getObjectDoc(item), false, static_cast<std::int32_t>(flags)));
}

}
