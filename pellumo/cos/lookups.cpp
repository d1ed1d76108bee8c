#include "pellumo/cos/lookups.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"

namespace pellumo::cos {

bool hasName(CosObj dictionary, const char* key, const char* name)
{
    const CosObj value = getDictEntry(dictionary, internAtom(key));
    return getObjectType(value) == CosKind::name && getNameAtom(value) == internAtom(name);
}

std::optional<std::int64_t> integerEntry(CosObj dictionary, const char* key)
{
    const CosObj value = getDictEntry(dictionary, internAtom(key));
    if (getObjectType(value) != CosKind::integer)
        return std::nullopt;
    if (const CosObj node = Value{value}.node())
        if (const auto wide = std::get_if<std::int64_t>(&node->content))
            return *wide;
    return getInteger(value);
}

}
