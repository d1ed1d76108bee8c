#pragma once

class CPDField;
class CWidget;

// Gives a new field the look and the options that the person's preferences have for its type.
void ApplyNewFieldDefaults(CPDField& field, CWidget& widget);

// The other way: from now on new fields of its type are like this one, and of its size.
void StoreAsNewFieldDefaults(CWidget& widget);
