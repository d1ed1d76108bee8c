/*
 * Reads typed values out of dictionaries and objects, and gives false or nothing where the kind is
 * wrong instead of a default. A number may lie in the Value itself or in a node, so both number
 * readers look into the node first.
 */
#include "pellumo/cos/lookups.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"

#include <cmath>

namespace pellumo::cos {

bool hasName(CosObj dictionary, const char* key, const char* name)
{
    const CosObj value = getDictEntry(dictionary, internAtom(key));
    // The kind is tested first, so getNameAtom is asked of names only.
    return getObjectType(value) == CosKind::name && getNameAtom(value) == internAtom(name);
}

std::optional<std::int64_t> integerEntry(CosObj dictionary, const char* key)
{
    const CosObj value = getDictEntry(dictionary, internAtom(key));
    if (getObjectType(value) != CosKind::integer)
        return std::nullopt;
    // ObjectParser puts an integer that doesn't fit 32 bits into a node; its full value is taken
    // from there.
    if (const CosObj node = Value{value}.node())
        if (const auto wide = std::get_if<std::int64_t>(&node->content))
            return *wide;
    return getInteger(value);
}

std::optional<double> numberOf(CosObj object)
{
    Value value{object};
    if (const CosObj node = value.node()) {
        if (const auto real = std::get_if<double>(&node->content))
            return *real;
        if (const auto wide = std::get_if<std::int64_t>(&node->content))
            return static_cast<double>(*wide);
        // A node may also wrap a plain Value; the switch below then reads that one.
        if (const auto scalar = std::get_if<Value>(&node->content))
            value = *scalar;
    }
    switch (value.tag()) {
    case Value::Tag::integer:
        return value.number();
    case Value::Tag::fixed:
        // 16 bits follow the point: 98304 gives 1.5.
        return value.number() / 65536.0;
    case Value::Tag::decimal:
        // Digits 15 with one place give 1.5.
        return value.number() / std::pow(10.0, value.places());
    default:
        return std::nullopt;
    }
}

}
