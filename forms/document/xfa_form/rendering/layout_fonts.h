#pragma once

#include "pellumo/api/types.h"

#include <functional>

class PeluFontService;
class XFALayout;
class XFALayoutNodeImpl;
class xqFontInstance;

// Which fonts the texts of a laid-out form are set with, captions before values.

using XFAFontVisitor = std::function<bool(const xqFontInstance& font)>; // false ends the page

// Each font that somebody can see there, once. A page past the last has none.
void EnumerateLayoutFonts(const XFALayout& layout, std::size_t page, const XFAFontVisitor& visit);

// Puts all of them among the default resources of the document's form, where its fields and other
// programs look for them. One that stands there under the same name stays.
void EmbedLayoutFonts(const XFALayout& layout, PeluFontService& fonts, CosDoc document);
