/*
 * Copies a graph of objects into a target document, working through a queue and not by recursion.
 * For each object begin returns a copy that is still empty if it is a container, and fill later
 * puts the contents in, calling begin for each value. What was copied or mapped is remembered
 * across calls of copy, so later calls refer to the same copies.
 */
#include "pellumo/model/object_transfer.h"

#include "pellumo/model/reading.h"

namespace pellumo::model {
namespace {

// Where the pages or the whole document would come along.
bool isBorder(CosObj object)
{
    const Atom type = isDictionary(object) ? nameOf(entryOf(object, "Type"_atom)) : Atom::none;
    return type == "Page"_atom || type == "Pages"_atom || type == "Catalog"_atom;
}

bool hasKids(CosObj field)
{
    // Tells a field above a widget from other parents: the Parent of a popup annotation, for one,
    // is an annotation without Kids.
    return isKind(entryOf(field, "Kids"_atom), CosKind::array);
}

}

ObjectTransfer::ObjectTransfer(CosDoc target)
    : target_{target}
{
}

CosObj ObjectTransfer::copy(CosObj object)
{
    const CosObj result = begin(object);
    // Chains of references can be long, so they wait here and not on the stack.
    for (std::size_t i = 0; i < unfilled_.size(); ++i) {
        const auto [original, copy] = unfilled_[i];
        fill(original, copy);
    }
    unfilled_.clear();
    return result;
}

// The copy, still without what is in it when it is a container.
CosObj ObjectTransfer::begin(CosObj object)
{
    // This comes before the test for borders, so a page that was given to map becomes its
    // counterpart and not null.
    if (const auto known = copies_.find(object); known != copies_.end())
        return known->second;
    if (isBorder(object))
        return cos::getObjectDoc(object) == target_ ? object : cos::getNullObject();
    const bool isIndirect = cos::isIndirect(object);
    CosObj copy = nullptr;
    switch (cos::getObjectType(object)) {
    case CosKind::null:
        return object;
    case CosKind::dictionary:
        copy = cos::newDictionary(target_, isIndirect, 8);
        break;
    case CosKind::array:
        copy = cos::newArray(target_, isIndirect, cos::getArrayLength(object));
        break;
    case CosKind::stream:
        copy = cos::copyObject(object, target_, false);
        break;
    default:
        return cos::copyObject(object, target_, false);
    }
    // Remembered before it is filled, so that objects which refer to each other, such as parent
    // and kid, find the copy and don't start another.
    copies_.emplace(object, copy);
    unfilled_.emplace_back(object, copy);
    return copy;
}

void ObjectTransfer::fill(CosObj original, CosObj copy)
{
    for (std::int32_t i = 0; i < lengthOf(original); ++i)
        cos::putArrayItem(copy, i, begin(cos::getArrayItem(original, i)));
    visitEntries(original, [&](Atom key, CosObj value) {
        // StructParent is a key into the structure tree of the original document. Kids would bring
        // in widgets of other pages, so addToParent rebuilds it from the kids that are copied: of
        // a field's three widgets, one copied widget leaves one kid.
        if (key == "StructParent"_atom || key == "Kids"_atom)
            return;
        const CosObj copied = begin(value);
        cos::putDictEntry(copy, key, copied);
        // A page's Parent has Kids as well, but begin gives back the original node of the page
        // tree or null, and neither may get a kid here.
        if (key == "Parent"_atom && hasKids(value) && !isBorder(value))
            addToParent(copied, copy);
    });
}

void ObjectTransfer::addToParent(CosObj parent, CosObj kid)
{
    CosObj kids = entryOf(parent, "Kids"_atom);
    if (isNull(kids)) {
        kids = cos::newArray(target_, false, 1);
        cos::putDictEntry(parent, "Kids"_atom, kids);
    }
    cos::insertArrayItem(kids, cos::getArrayLength(kids), kid);
}

}
