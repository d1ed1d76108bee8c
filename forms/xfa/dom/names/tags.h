#pragma once

#include "forms/engine/base/atoms.h"

#include <cstdint>
#include <optional>

// The number of an element's or attribute's name. Grammars with names of their own, such as SVG's,
// go on from `tagCount`: ask a node or its schema for the names of those.
enum class XFATag : std::uint16_t {
#define TAG(number, identifier, text) identifier = number,
#include "forms/xfa/dom/names/tags.def"
#undef TAG
};

inline constexpr std::size_t tagCount = 733;

enum class XFANameKind { attribute, element, either };

// Nothing for no atom. "medium" alone is two tags: `either` gives the element's.
std::optional<XFATag> LookupXFATagByName(xqAtom name, XFANameKind kind = XFANameKind::either);
std::optional<XFATag> LookupXFATagByText(
    std::string_view name, XFANameKind kind = XFANameKind::either);
// No atom from `tagCount` on.
xqAtom GetXFATagAtom(XFATag tag);
xqString GetXFATagString(XFATag tag);
