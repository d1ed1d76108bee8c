#pragma once

#include "forms/host/tables/atoms.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/api/cos.h"

#include <optional>
#include <string_view>

// The catalog's key for the document's interactive form.
inline constinit CachedAtom formDictKey{"AcroForm"};

// The form as the catalog has it; the null object when there is none.
CosObj GetFormDict(CosDoc document);

inline bool IsNull(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::null;
}
inline bool IsDict(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::dictionary;
}
inline bool IsArray(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::array;
}

// The dictionary or array under the key. An empty one takes the place of anything else.
CosObj GetOrCreateDictEntry(CosObj dictionary, Atom key, bool indirect = false);
CosObj GetOrCreateArrayEntry(CosObj dictionary, Atom key, bool indirect = false);

// The entry when it has that kind; a whole number will do for a fixed one. What can't be read
// counts as the null object.
std::optional<CosObj> GetDictValueOfType(CosObj dictionary, Atom key, CosKind kind);
int FindArrayItemIndex(CosObj array, CosObj object); // -1 when it isn't there

// Stores a PDF text string; an empty text removes the entry.
void PutTextEntry(CosObj dictionary, Atom key, const FormString& text);

// Whether both are one object or have the same value. Strings and streams are compared by their
// text, arrays item by item; two dictionaries are never equivalent.
bool CosObjectsEquivalent(CosObj a, CosObj b);

CosObj NewStringObject(CosDoc document, std::string_view bytes); // direct
// The null object for no bytes, a direct string up to the threshold, beyond it a compressed stream.
CosObj MakeCosStringOrStream(CosDoc document, std::string_view bytes, std::size_t threshold);

// A number, at most the largest there is. Raises errNotANumber for other objects.
Fixed CosNumberToFixed(CosObj number);
inline constexpr std::int32_t errNotANumber = 0x20010010;

// Records are stored as arrays. What isn't there or isn't one reads as the identity, an empty
// rectangle or no colour.
void PutMatrixEntry(CosObj dictionary, Atom key, const FixedMatrix& matrix);
FixedMatrix GetMatrixEntry(CosObj dictionary, Atom key);
void PutRectEntry(CosObj dictionary, Atom key, const FixedRect& rect);
FixedRect GetRectEntry(CosObj dictionary, Atom key);
FixedRect GetRectFromArray(CosObj array);
// Nothing is written for a colour with a component above 1 or in no known space.
void PutColorArray(CosObj dictionary, Atom key, const ColorSpec& color);
ColorSpec GetColorArray(CosObj array);
