/*
 * Turns a destination object into a page number and, where it names one, the height to show at the
 * top. findDestination lets findNamed follow a name or string to the explicit array, reads the
 * page from item 0 and leaves the height to topOf. Whatever doesn't lead to a page of the document
 * gives nothing.
 */
#include "pellumo/view/destinations.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

namespace pellumo::view {

using model::entryOf;
using model::isKind;

namespace {

CosObj findNamed(PDDoc document, CosObj destination)
{
    // Names are looked up in the Dests dictionary of the root, strings in the Dests name tree.
    // Objects of other kinds go on as they are.
    if (isKind(destination, CosKind::name)) {
        const CosObj root = cos::getDocRoot(model::getCosDoc(document));
        destination = entryOf(entryOf(root, "Dests"_atom), cos::getNameAtom(destination));
    } else if (isKind(destination, CosKind::string)) {
        std::int32_t length = 0;
        const char* name = cos::getStringBytes(destination, &length);
        const PDNameTree names = model::getNameTree(document, internAtom("Dests"));
        if (!model::isNameTreeValid(names))
            return cos::getNullObject();
        destination = model::getNameTreeEntry(names, name, length);
    }
    return isKind(destination, CosKind::dictionary) ? entryOf(destination, "D"_atom) : destination;
}

std::optional<Fixed> topOf(CosObj destination)
{
    const Atom kind = model::nameOf(model::itemOf(destination, 1));
    // The index of the top follows the kind: [page /XYZ left top zoom] has it at 3, [page /FitH
    // top] at 2, [page /FitR left bottom right top] at 5. 0 means that the kind has no top.
    const std::int32_t place = kind == "XYZ"_atom     ? 3
        : kind == "FitH"_atom || kind == "FitBH"_atom ? 2
        : kind == "FitR"_atom                         ? 5
                                                      : 0;
    const CosObj top = model::itemOf(destination, place);
    return place > 0 && model::isNumber(top) ? std::optional{model::fixedOr(top, 0)} : std::nullopt;
}

}

std::optional<Destination> findDestination(PDDoc document, CosObj destination)
{
    const CosObj found = findNamed(document, destination);
    const std::int32_t page
        = isKind(found, CosKind::array) ? model::pageFromCosObj(model::itemOf(found, 0)) : -1;
    return page < 0 ? std::nullopt : std::optional{Destination{page, topOf(found)}};
}

}
