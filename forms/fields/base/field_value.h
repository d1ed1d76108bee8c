#pragma once

#include "forms/host/tables/notifications.h"

class CPDField;

// A text as a value of a field: the null object for an empty one, a string, or for a long text a
// compressed stream.
CosObj NewTextObject(CosDoc document, const FormString& text);

// A group may hold the value or default value of the fields in it, until each gets one of its own.
// The null object when there is none, and in an XFA form, whose data have it.
CosObj GetGroupValue(CosObj field, Atom key);
// Puts a field's value or default value into its dictionary. In such a group, a field without one
// says so.
void StoreFieldValue(CosObj field, Atom key, CosObj value);

// What says in a field's dictionary that it is empty.
CosObj NewBlankValue(CosObj field);
// Whether a field with this value is empty: nothing, an empty text, or "Off".
bool IsBlankValue(CosObj value);
// Whether it is a list, dropdown, box or radio buttons whose form doesn't say what they begin with.
// Many programs preselect something there, which nobody can tell from what was picked.
bool IsChoiceWithoutDefault(CPDField& field);

// Tells listeners that a value will change, or did. Nobody hears of values that the plug-in writes
// itself. What a signature locks may not change.
void TellOfValue(FormsNotification notification, FormsNotificationRecord& record);

// What a property holds must outlast the entry that it was read from.
CosObj LastingCopy(PDDoc document, CosObj object);

// Whether the field shows its number with a comma as the decimal mark. Its value has a point.
bool ShowsDecimalComma(CPDField& field);

// What a person types as "1.500" has groups in such a field; a value of that text is 1.5.
void RemoveTypedGroups(CPDField& field, CAS::Text& text);
