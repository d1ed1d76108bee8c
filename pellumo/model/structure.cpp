/*
 * Reads the structure tree of a document and fills the PDSRead table with the routines that do it.
 * Kids are reached by index through readKid, which checks the range and tells the kind;
 * readElementKid builds on it and fills in page, form and number. Elements are also found from the
 * other side, by their id or from an object that belongs to them. Entries of the wrong kind read
 * as missing, so malformed trees mostly give null objects, while a bad index raises.
 */
#include "pellumo/model/structure.h"

#include "pellumo/api/pds_read.h"
#include "pellumo/model/model.h"
#include "pellumo/model/number_trees.h"
#include "pellumo/model/reading.h"

#include <algorithm>

// Reading the logical structure of ISO 32000-1, 14.7.

namespace pellumo::model {

// K may be an array of kids, a lone kid without an array, or missing, which gives its length, 1 or
// 0.
std::int32_t countElementKids(CosObj parent)
{
    const CosObj kids = entryOf(parent, "K"_atom);
    return isKind(kids, CosKind::array) ? lengthOf(kids) : !isNull(kids);
}

namespace {

// An integer is marked content of the element's own page.
Atom kindOfKid(CosObj kid)
{
    // An integer kid has no entries, so its type reads as none and the next test goes by its kind.
    const Atom type = nameOf(entryOf(kid, "Type"_atom));
    if (isKind(kid, CosKind::integer) || type == "MCR"_atom)
        return "MC"_atom;
    if (type == "OBJR"_atom)
        return type;
    return isDictionary(kid) ? "StructElem"_atom : Atom::none;
}

Atom readKid(CosObj parent, std::int32_t index, CosObj* result)
{
    if (index < 0 || index >= countElementKids(parent))
        raiseError(errBadParameter, "the structure element has no such kid");
    const CosObj kids = entryOf(parent, "K"_atom);
    // A lone kid is K itself; the range check has let through no index but 0.
    const CosObj kid = isKind(kids, CosKind::array) ? itemOf(kids, index) : kids;
    // Callers that want just the kind pass null.
    if (result)
        *result = kid;
    return kindOfKid(kid);
}

}

Atom readElementKid(CosObj element, std::int32_t index, StructKid* result)
{
    CosObj kid = nullptr;
    const Atom kind = readKid(element, index, &kid);
    // In a StructKid what is absent is nullptr, not the null object that entryOf gives.
    const auto orNull = [](CosObj object) { return isNull(object) ? nullptr : object; };
    *result = {.object = kid};
    if (kind == "MC"_atom || kind == "OBJR"_atom)
        result->page = orNull(entryOf(kid, "Pg"_atom));
    // For an object reference, the object meant replaces the reference dictionary.
    if (kind == "OBJR"_atom)
        result->object = entryOf(kid, "Obj"_atom);
    if (kind == "MC"_atom) {
        // A bare 5 is its own number, while a dictionary has it under MCID. Neither gives -1.
        result->number = integerOr(hasEntries(kid) ? entryOf(kid, "MCID"_atom) : kid, -1);
        result->form = orNull(entryOf(kid, "Stm"_atom));
    }
    return kind;
}

CosObj parentTreeOf(CosDoc document)
{
    return entryOf(entryOf(cos::getDocRoot(document), "StructTreeRoot"_atom), "ParentTree"_atom);
}

void addStructureEntries(TableBuilder<PDSReadTable>& structure)
{
    // The result is written even when the answer is false, and then may be the null object.
    structure.set(PDSRead.getStructTreeRoot, [](PDDoc document, CosObj* root) {
        *root = entryOf(cos::getDocRoot(getCosDoc(document)), "StructTreeRoot"_atom);
        return isDictionary(*root);
    });
    structure.set(PDSRead.getRootKidCount, countElementKids);
    structure.set(PDSRead.getRootKid, [](CosObj root, std::int32_t index) {
        CosObj kid;
        // A kid of another kind gives the null object, but an index out of range still raises.
        return readKid(root, index, &kid) == "StructElem"_atom ? kid : cos::getNullObject();
    });
    structure.set(PDSRead.getStructElemType,
        [](CosObj element) { return nameOf(entryOf(element, "S"_atom)); });
    structure.set(PDSRead.getStructElemTitle, [](CosObj element, char* buffer, std::int32_t size) {
        const std::string_view title = bytesOf(entryOf(element, "T"_atom));
        // Copies the raw bytes of the string, at most size of them, and adds no terminating zero.
        // The count returned is what was copied, so a title of 10 bytes gives 4 for a buffer of 4.
        return static_cast<std::int32_t>(
            title.copy(buffer, static_cast<std::size_t>(std::max(size, 0))));
    });
    structure.set(PDSRead.getStructElemKidCount, countElementKids);
    structure.set(PDSRead.getStructElemKid, readKid);
    structure.set(PDSRead.getStructElemKidInfo, readKid);
    structure.set(PDSRead.readStructElemKid, readElementKid);
    structure.set(PDSRead.getElementParent, [](CosObj element) {
        const CosObj parent = entryOf(element, "P"_atom);
        // The root isn't an element, so one directly below it has no parent to tell.
        return nameOf(entryOf(parent, "Type"_atom)) == "StructTreeRoot"_atom ? cos::getNullObject()
                                                                             : parent;
    });
    structure.set(PDSRead.getRoleMap, [](CosObj root) { return entryOf(root, "RoleMap"_atom); });
    structure.set(
        PDSRead.findElementById, [](CosObj root, const std::uint8_t* bytes, std::int32_t length) {
            // The tree's handle is the dictionary itself. Ids are bytes with a length and may
            // contain zeros.
            const auto ids = reinterpret_cast<PDNameTree>(entryOf(root, "IDTree"_atom));
            return getNameTreeEntry(ids, reinterpret_cast<const char*>(bytes), length);
        });
    structure.set(PDSRead.getObjectParent, [](CosObj object) {
        const CosObj key = entryOf(object, "StructParent"_atom);
        const CosObj parent = isKind(key, CosKind::integer)
            ? findNumberTreeEntry(parentTreeOf(cos::getObjectDoc(object)), cos::getInteger(key))
            : cos::getNullObject();
        // The parent tree also holds arrays, for the marked content of whole pages; those are no
        // object's parent.
        return isDictionary(parent) ? parent : cos::getNullObject();
    });
}

}
