/*
 * Collects the comments of a document into a new FDF document, page by page as the caller lists
 * them. Annotations that are part of the page itself are left out, and one ObjectTransfer copies
 * all the others, so that references between them, as from a note to its popup, lead to the
 * copies. The result is left open for the caller to close.
 */
#include "pellumo/model/annotation_export.h"

#include "pellumo/cos/files.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"

#include <unordered_set>

namespace pellumo::model {
namespace {

// XFDF tells annotations from fields by their numbers, and some files have direct ones.
CosObj makeIndirect(CosObj dictionary)
{
    if (cos::isIndirect(dictionary))
        return dictionary;
    const CosObj indirect = cos::newDictionary(cos::getObjectDoc(dictionary), true, 8);
    visitEntries(
        dictionary, [&](Atom key, CosObj value) { cos::putDictEntry(indirect, key, value); });
    return indirect;
}

}

bool belongsToPage(Atom subtype)
{
    for (const Atom each : {"Link"_atom, "Movie"_atom, "Widget"_atom, "PrinterMark"_atom,
             "Screen"_atom, "TrapNet"_atom})
        if (subtype == each)
            return true;
    return false;
}

CosDoc exportAnnotsFDF(PDDoc document, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
    std::int32_t, const AnnotsOfPage* pages, std::uint32_t*)
{
    const CosDoc fdf = cos::newDocument();
    cos::setVersion(fdf, {1, 2});
    const CosObj content = cos::newDictionary(fdf, false, 1);
    cos::putDictEntry(cos::getDocRoot(fdf), "FDF"_atom, content);
    const CosObj annots = cos::newArray(fdf, false, 0);
    ObjectTransfer transfer{fdf};
    std::unordered_set<PDAnnot> seen; // the window of a note mostly stands on the page as well
    // pages needs an entry for each page of the document, even if its count is 0, because the loop
    // runs to the page count.
    for (std::int32_t page = 0; page < getPageCount(document); ++page)
        for (std::uint32_t i = 0; i < pages[page].count; ++i) {
            const PDAnnot annotation = pages[page].annotations[i];
            if (belongsToPage(getAnnotType(annotation)) || !seen.insert(annotation).second)
                continue;
            const CosObj copy = makeIndirect(transfer.copy(getAnnotCosObj(annotation)));
            // The number counts from 0 and is that of the list in which the annotation came first.
            cos::putDictEntry(copy, "Page"_atom, cos::newInteger(fdf, false, page));
            cos::putArrayItem(annots, cos::getArrayLength(annots), copy);
        }
    if (cos::getArrayLength(annots) > 0)
        cos::putDictEntry(content, "Annots"_atom, annots);
    return fdf;
}

}
