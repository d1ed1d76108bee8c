#include "pellumo/model/structure.h"

#include "pellumo/api/pds_read.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <unordered_set>

// The logical structure of ISO 32000-1, 14.7, and number trees of 7.9.7. The handle of a number
// tree is that of its root node.

namespace pellumo::model {
namespace {

std::int32_t countKids(CosObj parent)
{
    const CosObj kids = entryOf(parent, "K"_atom);
    return isKind(kids, CosKind::array) ? lengthOf(kids) : !isNull(kids);
}

Atom kindOfKid(CosObj kid)
{
    const Atom type = nameOf(entryOf(kid, "Type"_atom));
    if (isKind(kid, CosKind::integer) || type == "MCR"_atom)
        return "MC"_atom;
    if (type == "OBJR"_atom)
        return type;
    return isDictionary(kid) ? "StructElem"_atom : Atom::none;
}

Atom readKid(CosObj parent, std::int32_t index, CosObj* result)
{
    if (index < 0 || index >= countKids(parent))
        raiseError(errBadParameter, "the structure element has no such kid");
    const CosObj kids = entryOf(parent, "K"_atom);
    const CosObj kid = isKind(kids, CosKind::array) ? itemOf(kids, index) : kids;
    if (result)
        *result = kid;
    return kindOfKid(kid);
}

}

std::vector<std::pair<CosObj, CosObj>> numberTreeEntries(CosObj root)
{
    std::vector<std::pair<CosObj, CosObj>> entries;
    std::unordered_set<CosObj> seen;
    for (std::vector<CosObj> waiting{root}; !waiting.empty();) {
        const CosObj node = waiting.back();
        waiting.pop_back();
        const CosObj numbers = entryOf(node, "Nums"_atom), kids = entryOf(node, "Kids"_atom);
        if (seen.insert(numbers).second)
            for (std::int32_t at = 0; at + 1 < lengthOf(numbers); at += 2)
                entries.emplace_back(itemOf(numbers, at), itemOf(numbers, at + 1));
        if (seen.insert(kids).second)
            for (std::int32_t i = lengthOf(kids); i-- > 0;)
                waiting.push_back(itemOf(kids, i));
    }
    return entries;
}

PDNumberTree numberTreeFromCosObj(CosObj root)
{
    return reinterpret_cast<PDNumberTree>(root);
}

void enumerateNumberTree(PDNumberTree tree, CosEntryVisitor visit, void* data)
{
    for (const auto& [key, value] : numberTreeEntries(reinterpret_cast<CosObj>(tree)))
        if (isKind(key, CosKind::integer) && !visit(key, value, data))
            return;
}

void addStructureEntries(TableBuilder<PDSReadTable>& structure)
{
    structure.set(PDSRead.getStructTreeRoot, [](PDDoc document, CosObj* root) {
        *root = entryOf(cos::getDocRoot(getCosDoc(document)), "StructTreeRoot"_atom);
        return isDictionary(*root);
    });
    structure.set(PDSRead.getRootKidCount, countKids);
    structure.set(PDSRead.getRootKid, [](CosObj root, std::int32_t index) {
        CosObj kid;
        return readKid(root, index, &kid) == "StructElem"_atom ? kid : cos::getNullObject();
    });
    structure.set(PDSRead.getStructElemType,
        [](CosObj element) { return nameOf(entryOf(element, "S"_atom)); });
    structure.set(PDSRead.getStructElemTitle, [](CosObj element, char* buffer, std::int32_t size) {
        const std::string_view title = bytesOf(entryOf(element, "T"_atom));
        return static_cast<std::int32_t>(
            title.copy(buffer, static_cast<std::size_t>(std::max(size, 0))));
    });
    structure.set(PDSRead.getStructElemKidCount, countKids);
    structure.set(PDSRead.getStructElemKid, readKid);
    structure.set(PDSRead.getStructElemKidInfo, readKid);
}

}
