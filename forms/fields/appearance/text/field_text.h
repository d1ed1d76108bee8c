#pragma once

#include "forms/fields/appearance/text/text_edit_attrs.h"

class CWidget;
class FormString;

// How the text of a field is laid out, for drawing and for in-place editing. What the records hold
// before is replaced.

// Raises errBadParameter when the annotation belongs to no field.
void GetTextEditParams(PDAnnot annotation, TextEditParams& params);

// Attributes of text fields and combo boxes; of other fields font, colour and alignment alone.
void GetFieldTextAttrs(CWidget& widget, TextEditAttrs& attrs);

// Fills fontHeight and fontDescent. False, and no change, when the font isn't there or isn't a
// simple one.
bool GetDAFontLineMetrics(CosDoc document, Atom fontName, TextEditAttrs& attrs);

// Other programs leave line breaks in the values of fields that have one line. Each becomes a
// space.
void JoinLines(FormString& text);
