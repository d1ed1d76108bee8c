#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/fonts/font_engine.h"
#include "pellumo/api/types.h"

#include <optional>

// Between the host's names and fonts, and the engine's.

Atom AtomOfName(const xqString& name);
xqString NameOfAtom(Atom atom); // empty for none

// Null for what is no font dictionary, or has no program that can be used.
TpxRef<TpxFont> EngineFontOfDictionary(CosObj dictionary);
bool IsCompositeFont(CosObj dictionary);

// As far as a font descriptor has integers for it.
struct DescriptorStyle {
    std::optional<bool> bold, italic;
};
DescriptorStyle GetDescriptorStyle(CosObj descriptor);
