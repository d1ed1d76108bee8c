#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <vector>

// Which annotations the layers of a document let show. The context of a document is the document.

namespace pellumo::model {
namespace {

bool contains(CosObj array, CosObj object)
{
    for (std::int32_t i = 0; i < lengthOf(array); ++i)
        if (cos::objectsEqual(cos::getArrayItem(array, i), object))
            return true;
    return false;
}

// By the default configuration, which is all that a document starts with.
bool isGroupOn(CosObj configuration, CosObj group)
{
    if (nameOf(entryOf(configuration, "BaseState"_atom)) == "OFF"_atom)
        return contains(entryOf(configuration, "ON"_atom), group);
    return !contains(entryOf(configuration, "OFF"_atom), group);
}

// [/And ...], [/Or ...] and [/Not ...] of groups and further expressions.
bool isExpressionTrue(CosObj configuration, CosObj expression, int depth = 0)
{
    constexpr int deepest = 32;
    if (!isKind(expression, CosKind::array))
        return !isDictionary(expression) || isGroupOn(configuration, expression);
    const Atom operation = nameOf(itemOf(expression, 0));
    const bool isOr = operation == "Or"_atom;
    bool result = !isOr;
    for (std::int32_t i = 1; i < lengthOf(expression) && depth < deepest; ++i) {
        const bool operand = isExpressionTrue(configuration, itemOf(expression, i), depth + 1);
        if (operation == "Not"_atom)
            return !operand;
        result = isOr ? result || operand : result && operand;
    }
    return result;
}

bool isMembershipOn(CosObj configuration, CosObj membership)
{
    if (const CosObj expression = entryOf(membership, "VE"_atom); !isNull(expression))
        return isExpressionTrue(configuration, expression);
    const CosObj groups = entryOf(membership, "OCGs"_atom);
    std::vector<bool> states;
    if (isDictionary(groups))
        states.push_back(isGroupOn(configuration, groups));
    for (std::int32_t i = 0; i < lengthOf(groups); ++i)
        if (const CosObj group = itemOf(groups, i); isDictionary(group))
            states.push_back(isGroupOn(configuration, group));
    if (states.empty())
        return true;
    const Atom policy = nameOf(entryOf(membership, "P"_atom));
    const auto on = std::ranges::count(states, true);
    const auto all = std::ssize(states);
    return policy == "AllOn"_atom ? on == all
        : policy == "AnyOff"_atom ? on < all
        : policy == "AllOff"_atom ? on == 0
                                  : on > 0;
}

}

PDOCContext getOCContext(PDDoc document)
{
    return reinterpret_cast<PDOCContext>(document);
}

bool isAnnotVisible(PDAnnot annotation, PDOCContext context)
{
    const CosObj content = entryOf(getAnnotCosObj(annotation), "OC"_atom);
    if (!isDictionary(content))
        return true;
    const CosObj catalog = cos::getDocRoot(reinterpret_cast<PDDoc>(context)->cosDocument);
    const CosObj configuration = entryOf(entryOf(catalog, "OCProperties"_atom), "D"_atom);
    return nameOf(entryOf(content, "Type"_atom)) == "OCMD"_atom
        ? isMembershipOn(configuration, content)
        : isGroupOn(configuration, content);
}

}
