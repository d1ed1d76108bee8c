#pragma once

#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"

#include <string_view>

// Files hold what they like: these read an object of the wrong kind as if it were missing, where
// the getters of pellumo::cos raise.

namespace pellumo::model {

inline bool isKind(CosObj object, CosKind kind)
{
    return cos::getObjectType(object) == kind;
}

inline bool isNull(CosObj object)
{
    return isKind(object, CosKind::null);
}

inline bool isDictionary(CosObj object)
{
    return isKind(object, CosKind::dictionary);
}

inline bool hasEntries(CosObj object)
{
    return isDictionary(object) || isKind(object, CosKind::stream);
}

inline CosObj entryOf(CosObj dictionary, Atom key)
{
    return hasEntries(dictionary) ? cos::getDictEntry(dictionary, key) : cos::getNullObject();
}

inline std::int32_t lengthOf(CosObj array)
{
    return isKind(array, CosKind::array) ? cos::getArrayLength(array) : 0;
}

inline CosObj itemOf(CosObj array, std::int32_t index)
{
    return isKind(array, CosKind::array) ? cos::getArrayItem(array, index) : cos::getNullObject();
}

inline bool isNumber(CosObj object)
{
    return isKind(object, CosKind::integer) || isKind(object, CosKind::fixed);
}

inline Fixed fixedOr(CosObj object, Fixed fallback)
{
    return isNumber(object) ? cos::getFixed(object) : fallback;
}

inline std::int32_t integerOr(CosObj object, std::int32_t fallback)
{
    if (isKind(object, CosKind::fixed))
        return cos::getFixed(object) / fixedOne;
    return isKind(object, CosKind::integer) ? cos::getInteger(object) : fallback;
}

// Atom::none for anything but a name.
inline Atom nameOf(CosObj object)
{
    return isKind(object, CosKind::name) ? cos::getNameAtom(object) : Atom::none;
}

// Lent until the string is destroyed.
inline std::string_view bytesOf(CosObj string)
{
    if (!isKind(string, CosKind::string))
        return {};
    std::int32_t length = 0;
    const char* bytes = cos::getStringBytes(string, &length);
    return {bytes, static_cast<std::size_t>(length)};
}

// Calls `visit` with the key and the value of each entry, as they were at the start.
template <class Visit> void visitEntries(CosObj dictionary, Visit visit)
{
    const auto forward = [](CosObj key, CosObj value, void* clientData) {
        (*static_cast<Visit*>(clientData))(cos::getNameAtom(key), value);
        return true;
    };
    if (hasEntries(dictionary))
        cos::enumerateEntries(dictionary, forward, &visit);
}

// The corners in any order; the fallback unless the array has four numbers.
FixedRect rectOr(CosObj array, FixedRect fallback);

// As PDF has texts.
CosObj newTextString(CosDoc document, HostText text);

// [left bottom right top], as a direct array.
CosObj newRect(CosDoc document, const FixedRect& rect);
// In the place of the former one, which goes.
void putRect(CosObj dictionary, Atom key, const FixedRect& rect);

}
