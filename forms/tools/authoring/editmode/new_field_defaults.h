#pragma once

class CPDField;
class CWidget;

// Gives a new field the look and the options that the person's preferences have for its type.
void ApplyNewFieldDefaults(CPDField& field, CWidget& widget);

// From now on, new fields of the widget's type are like it, and of its size.
void StoreAsNewFieldDefaults(CWidget& widget);
