#include "pellumo/content/containers.h"
#include "pellumo/core/errors.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/number_trees.h"
#include "pellumo/model/reading.h"
#include "pellumo/model/structure.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

// Writing the structure tree. Pages and forms that have marked content, and annotations and
// XObjects that are kids themselves, each have a key in the tree of parents.

struct MarkedContentRefRecord {
    pellumo::fonts::Counted<pellumo::content::Container> container;
    std::int32_t number;
};

namespace pellumo::model {
namespace {

using content::MarkedPlace;

std::string_view viewOf(const std::uint8_t* bytes, std::int32_t length)
{
    return {reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(length)};
}

void putText(CosObj element, Atom key, std::string_view text)
{
    cos::putDictEntry(element, key,
        cos::newString(cos::getObjectDoc(element), false, text.data(),
            static_cast<std::int32_t>(text.size())));
}

// The tree of parents

// Above all that were ever given out: what is left of former trees still carries its keys.
std::int32_t newParentKey(CosDoc objects)
{
    const CosObj root = entryOf(cos::getDocRoot(objects), "StructTreeRoot"_atom);
    const PDDoc document = docFromCosDoc(objects);
    std::int32_t next = integerOr(entryOf(root, "ParentTreeNextKey"_atom), 0);
    if (document && document->nextParentKey == 0) {
        const auto passKey = [&](CosObj key) { next = std::max(next, integerOr(key, -1) + 1); };
        for (const auto& [key, value] : numberTreeEntries(parentTreeOf(objects)))
            passKey(key);
        for (const CosObj page : document->pages.pages(objects)) {
            passKey(entryOf(page, "StructParents"_atom));
            const CosObj annotations = entryOf(page, "Annots"_atom);
            for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
                passKey(entryOf(itemOf(annotations, i), "StructParent"_atom));
        }
    }
    if (document) {
        next = std::max(next, document->nextParentKey);
        document->nextParentKey = next + 1;
    }
    cos::putDictEntry(root, "ParentTreeNextKey"_atom, cos::newInteger(objects, false, next + 1));
    return next;
}

std::int32_t parentKeyOf(CosObj owner, Atom name)
{
    const CosObj present = entryOf(owner, name);
    if (isKind(present, CosKind::integer))
        return cos::getInteger(present);
    const CosDoc objects = cos::getObjectDoc(owner);
    const std::int32_t key = newParentKey(objects);
    cos::putDictEntry(owner, name, cos::newInteger(objects, false, key));
    return key;
}

// The elements of a page's or form's marked content by its numbers; null when it has none.
CosObj parentsIn(CosObj owner)
{
    const CosObj key = entryOf(owner, "StructParents"_atom);
    const CosObj parents = isKind(key, CosKind::integer)
        ? findNumberTreeEntry(parentTreeOf(cos::getObjectDoc(owner)), cos::getInteger(key))
        : cos::getNullObject();
    return isKind(parents, CosKind::array) ? parents : nullptr;
}

void setParentOfContent(CosObj owner, std::int32_t number, CosObj element)
{
    CosObj parents = parentsIn(owner);
    if (!parents) {
        const CosDoc objects = cos::getObjectDoc(owner);
        parents = cos::newArray(objects, true, 8);
        putNumberTreeEntry(
            parentTreeOf(objects), parentKeyOf(owner, "StructParents"_atom), parents);
    }
    cos::putArrayItem(parents, number, element);
}

// Only where they still lead to that element.

void forgetContent(CosObj element, const StructKid& kid)
{
    const CosObj page = kid.page ? kid.page : entryOf(element, "Pg"_atom);
    const CosObj parents = parentsIn(kid.form ? kid.form : page);
    if (parents && kid.number >= 0 && kid.number < lengthOf(parents)
        && itemOf(parents, kid.number) == element)
        cos::putArrayItem(parents, kid.number, cos::getNullObject());
}

void forgetObject(CosObj element, CosObj object)
{
    const CosObj key = entryOf(object, "StructParent"_atom);
    if (!isKind(key, CosKind::integer))
        return;
    const CosObj tree = parentTreeOf(cos::getObjectDoc(object));
    if (findNumberTreeEntry(tree, cos::getInteger(key)) == element)
        removeNumberTreeEntry(numberTreeFromCosObj(tree), cos::getInteger(key));
}

// Kids

void insertKid(CosObj parent, std::int32_t after, CosObj kid)
{
    CosObj kids = entryOf(parent, "K"_atom);
    if (!isKind(kids, CosKind::array)) {
        const CosObj only = kids;
        kids = cos::newArray(cos::getObjectDoc(parent), false, 4);
        if (!isNull(only))
            cos::putArrayItem(kids, 0, only);
        cos::putDictEntry(parent, "K"_atom, kids);
    }
    const std::int64_t place = std::clamp<std::int64_t>(std::int64_t{after} + 1, 0, lengthOf(kids));
    cos::insertArrayItem(kids, static_cast<std::int32_t>(place), kid);
}

// Kids go from the front or from the end, so both are searched at once.
template <class Matches> CosObj removeKid(CosObj parent, Matches matches)
{
    const CosObj kids = entryOf(parent, "K"_atom);
    if (!isKind(kids, CosKind::array)) {
        if (isNull(kids) || !matches(kids))
            return nullptr;
        cos::removeDictEntry(parent, "K"_atom);
        return kids;
    }
    const auto removeIfFound = [&](std::int32_t index) -> CosObj {
        const CosObj kid = itemOf(kids, index);
        if (!matches(kid))
            return nullptr;
        cos::removeArrayItemAt(kids, index);
        return kid;
    };
    for (std::int32_t first = 0, last = lengthOf(kids) - 1; first <= last; ++first, --last) {
        if (const CosObj kid = removeIfFound(first))
            return kid;
        if (const CosObj kid = first < last ? removeIfFound(last) : nullptr)
            return kid;
    }
    return nullptr;
}

void insertElement(CosObj parent, std::int32_t after, CosObj element)
{
    insertKid(parent, after, element);
    cos::putDictEntry(element, "P"_atom, parent);
}

void removeElement(CosObj parent, CosObj element)
{
    removeKid(parent, [&](CosObj kid) { return kid == element; });
    if (entryOf(element, "P"_atom) == parent)
        cos::removeDictEntry(element, "P"_atom);
}

// Whether what lies on that page can leave it out; the first kid decides on the element's page.
bool isOnPageOf(CosObj element, CosObj page)
{
    if (isNull(entryOf(element, "Pg"_atom)))
        cos::putDictEntry(element, "Pg"_atom, page);
    return entryOf(element, "Pg"_atom) == page;
}

void insertMarkedContentKid(CosObj element, std::int32_t after, MarkedContentRef reference)
{
    const MarkedPlace place = content::placeOf(*reference->container);
    if (!place.page)
        raiseError(errBadParameter, "nobody has said on which page this marked content is");
    const CosDoc objects = cos::getObjectDoc(element);
    const CosObj number = cos::newInteger(objects, false, reference->number);
    const bool isOnPage = isOnPageOf(element, place.page);
    CosObj kid = number;
    if (place.form || !isOnPage) {
        kid = cos::newDictionary(objects, false, 4);
        cos::putDictEntry(kid, "Type"_atom, cos::newName(objects, false, "MCR"_atom));
        if (!isOnPage)
            cos::putDictEntry(kid, "Pg"_atom, place.page);
        if (place.form)
            cos::putDictEntry(kid, "Stm"_atom, place.form);
        cos::putDictEntry(kid, "MCID"_atom, number);
    }
    insertKid(element, after, kid);
    setParentOfContent(place.form ? place.form : place.page, reference->number, element);
}

void insertObjectRefKid(CosObj element, std::int32_t after, CosObj object, CosObj page)
{
    const CosDoc objects = cos::getObjectDoc(element);
    const CosObj kid = cos::newDictionary(objects, false, 3);
    cos::putDictEntry(kid, "Type"_atom, cos::newName(objects, false, "OBJR"_atom));
    if (isDictionary(page) && !isOnPageOf(element, page))
        cos::putDictEntry(kid, "Pg"_atom, page);
    cos::putDictEntry(kid, "Obj"_atom, object);
    insertKid(element, after, kid);
    putNumberTreeEntry(parentTreeOf(objects), parentKeyOf(object, "StructParent"_atom), element);
}

void removeMarkedContentKid(CosObj element, const StructKid* wanted)
{
    const CosObj kid = removeKid(element, [&](CosObj candidate) {
        return hasEntries(wanted->object)
            ? candidate == wanted->object
            : isKind(candidate, CosKind::integer) && cos::getInteger(candidate) == wanted->number;
    });
    if (kid)
        forgetContent(element, *wanted);
}

void removeObjectRefKid(CosObj element, CosObj object)
{
    if (removeKid(element, [&](CosObj kid) { return entryOf(kid, "Obj"_atom) == object; }))
        forgetObject(element, object);
}

// IDs

PDNameTree idsOf(CosDoc objects)
{
    const CosObj root = entryOf(cos::getDocRoot(objects), "StructTreeRoot"_atom);
    return reinterpret_cast<PDNameTree>(entryOf(root, "IDTree"_atom));
}

void removeId(CosObj element)
{
    const CosObj id = entryOf(element, "ID"_atom);
    const std::string_view name = bytesOf(id);
    const auto length = static_cast<std::int32_t>(name.size());
    const PDNameTree ids = idsOf(cos::getObjectDoc(element));
    if (isNull(id))
        return;
    if (getNameTreeEntry(ids, name.data(), length) == element)
        removeNameTreeEntry(ids, name.data(), length);
    cos::removeDictEntry(element, "ID"_atom);
}

void setId(CosObj element, const std::uint8_t* bytes, std::int32_t length)
{
    removeId(element);
    putText(element, "ID"_atom, viewOf(bytes, length));
    const CosDoc objects = cos::getObjectDoc(element);
    const CosObj root = entryOf(cos::getDocRoot(objects), "StructTreeRoot"_atom);
    if (!isDictionary(root))
        return;
    if (!isNameTreeValid(idsOf(objects))) {
        const CosObj tree = cos::newDictionary(objects, true, 1);
        cos::putDictEntry(tree, "Names"_atom, cos::newArray(objects, false, 2));
        cos::putDictEntry(root, "IDTree"_atom, tree);
    }
    const std::string_view name = viewOf(bytes, length);
    putNameTreeEntry(idsOf(objects),
        cos::newString(objects, false, name.data(), static_cast<std::int32_t>(name.size())),
        element);
}

void detachElement(CosObj element)
{
    std::unordered_set<CosObj> seen;
    for (std::vector<CosObj> waiting{element}; !waiting.empty();) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (!isDictionary(next) || !seen.insert(next).second)
            continue;
        cos::releaseObject(next);
        removeId(next);
        const std::int32_t count = countElementKids(next);
        for (std::int32_t i = 0; i < count; ++i) {
            StructKid kid;
            const Atom kind = readElementKid(next, i, &kid);
            if (kind == "StructElem"_atom)
                waiting.push_back(kid.object);
            else if (kind == "MC"_atom)
                forgetContent(next, kid);
            else if (kind == "OBJR"_atom)
                forgetObject(next, kid.object);
        }
    }
}

// The root

CosObj createStructTreeRoot(PDDoc document)
{
    const CosDoc objects = document->cosDocument;
    const CosObj catalog = cos::getDocRoot(objects);
    CosObj root = entryOf(catalog, "StructTreeRoot"_atom);
    if (!isDictionary(root)) {
        root = cos::newDictionary(objects, true, 6);
        cos::putDictEntry(root, "Type"_atom, cos::newName(objects, false, "StructTreeRoot"_atom));
        cos::putDictEntry(catalog, "StructTreeRoot"_atom, root);
    }
    if (!isDictionary(entryOf(root, "ParentTree"_atom))) {
        const CosObj tree = cos::newDictionary(objects, true, 1);
        cos::putDictEntry(tree, "Nums"_atom, cos::newArray(objects, false, 8));
        cos::putDictEntry(root, "ParentTree"_atom, tree);
    }
    return root;
}

static void releaseTree(PDDoc document)
{
    const CosDoc objects = document->cosDocument;
    const CosObj parents = parentTreeOf(objects);
    for (const auto& [key, value] : numberTreeEntries(parents))
        cos::releaseObject(value);
    document->flatNumberTrees.erase(parents);
    const CosObj root = entryOf(cos::getDocRoot(objects), "StructTreeRoot"_atom);
    for (const CosObj part : {parents, entryOf(root, "IDTree"_atom), root})
        cos::releaseObject(part);
}

void removeStructTreeRoot(PDDoc document)
{
    const CosDoc objects = document->cosDocument;
    if (!isDictionary(entryOf(cos::getDocRoot(objects), "StructTreeRoot"_atom)))
        return;
    newParentKey(objects); // the next tree begins behind the keys of this one
    releaseTree(document);
    cos::removeDictEntry(cos::getDocRoot(objects), "StructTreeRoot"_atom);
}

CosObj newStructElement(PDDoc document)
{
    const CosDoc objects = document->cosDocument;
    const CosObj element = cos::newDictionary(objects, true, 6);
    cos::putDictEntry(element, "Type"_atom, cos::newName(objects, false, "StructElem"_atom));
    return element;
}

CosObj createAttrObject(PDDoc document, Atom owner)
{
    const CosDoc objects = document->cosDocument;
    const CosObj attributes = cos::newDictionary(objects, false, 4);
    cos::putDictEntry(attributes, "O"_atom, cos::newName(objects, false, owner));
    return attributes;
}

void addStructAttrObject(CosObj element, CosObj attributes)
{
    const CosObj present = entryOf(element, "A"_atom);
    if (isKind(present, CosKind::array)) {
        cos::insertArrayItem(present, lengthOf(present), attributes);
        return;
    }
    CosObj all = attributes;
    if (!isNull(present)) {
        all = cos::newArray(cos::getObjectDoc(element), false, 2);
        cos::putArrayItem(all, 0, present);
        cos::putArrayItem(all, 1, attributes);
    }
    cos::putDictEntry(element, "A"_atom, all);
}

CosObj createRoleMap(CosObj root)
{
    CosObj roles = entryOf(root, "RoleMap"_atom);
    if (!isDictionary(roles)) {
        roles = cos::newDictionary(cos::getObjectDoc(root), false, 4);
        cos::putDictEntry(root, "RoleMap"_atom, roles);
    }
    return roles;
}

void putName(CosObj dictionary, Atom key, Atom name)
{
    cos::putDictEntry(dictionary, key, cos::newName(cos::getObjectDoc(dictionary), false, name));
}

}

void addStructureEntries(TableBuilder<PDSWriteTable>& structure)
{
    using Text = const std::uint8_t*;
    structure.set(PDSWrite.createStructTreeRoot, createStructTreeRoot);
    structure.set(PDSWrite.removeStructTreeRoot, removeStructTreeRoot);
    structure.set(PDSWrite.createRoleMap, createRoleMap);
    structure.set(PDSWrite.mapRole, putName);
    structure.set(
        PDSWrite.removeRoleMap, [](CosObj root) { cos::removeDictEntry(root, "RoleMap"_atom); });
    structure.set(PDSWrite.insertStructKid, insertElement);
    structure.set(PDSWrite.removeRootKid, removeElement);

    structure.set(PDSWrite.newStructElement, newStructElement);
    structure.set(PDSWrite.detachElement, detachElement);
    structure.set(PDSWrite.insertElementKid, insertElement);
    structure.set(PDSWrite.removeElementKid, removeElement);
    structure.set(PDSWrite.insertObjectRefKid, insertObjectRefKid);
    structure.set(PDSWrite.removeObjectRefKid, removeObjectRefKid);

    structure.set(PDSWrite.newMarkedContentRef,
        [](ContentElement element, CosDoc document, std::int32_t number) -> MarkedContentRef {
            content::Container& container = content::containerOf(element);
            container.setNumber(document, number);
            return new MarkedContentRefRecord{fonts::hold(&container), number};
        });
    structure.set(
        PDSWrite.freeMarkedContentRef, [](MarkedContentRef reference) { delete reference; });
    structure.set(PDSWrite.insertMarkedContentKid, insertMarkedContentKid);
    structure.set(PDSWrite.removeMarkedContentKid, removeMarkedContentKid);

    structure.set(PDSWrite.setStructElementType,
        [](CosObj element, Atom type) { putName(element, "S"_atom, type); });
    structure.set(PDSWrite.setStructElementAlt, [](CosObj element, Text text, std::int32_t length) {
        putText(element, "Alt"_atom, viewOf(text, length));
    });
    structure.set(
        PDSWrite.setStructElementLang, [](CosObj element, Text text, std::int32_t length) {
            putText(element, "Lang"_atom, viewOf(text, length));
        });
    structure.set(
        PDSWrite.setStructElementTitle, [](CosObj element, Text text, std::int32_t length) {
            putText(element, "T"_atom, viewOf(text, length));
        });
    structure.set(PDSWrite.setStructElementId, setId);
    structure.set(PDSWrite.removeStructElementId, removeId);
    structure.set(PDSWrite.createAttrObject, createAttrObject);
    structure.set(PDSWrite.addStructAttrObject, addStructAttrObject);
}

}
