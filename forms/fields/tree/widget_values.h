#pragma once

#include "forms/util/strings/form_string.h"

#include <string>
#include <string_view>
#include <vector>

// Some programs write what people fill in into the widget below a field, and leave the field as it
// was. It moves into the field, also where that has an older value, so that there is but one.
// Returns the widget that had it; the null object where the field's own value stays.
CosObj TakeValueFromWidgets(CosObj field);
// Such a program draws that widget alone. The others of a text or a choice lose their looks with
// the older value, and get new ones like all that lack them.
void ForgetOlderLooks(CosObj field, CosObj newer);

// Remembers what other places of a field say than the entry that counts. They are widgets of it, or
// fields of its name.
void NoteOtherEntries(CosObj field, CosObj entry, const std::vector<CosObj>& places);

// The content of a widget's normal appearance; empty without one.
std::string GetDrawnContent(CosObj widget);
// Whether it shows the text as a whole, in one of the ways in which programs write it.
bool DrawsText(std::string_view content, const FormString& text);
