#pragma once

#include "pellumo/api/types.h"

class PDFRDriverBase;
class XFALayoutNodeImpl;

// What the annotation and the dictionary of a field say of it, besides its looks. The field is the
// object that the driver draws now.

struct PDFWidgetState {
    bool isReadOnly = false, isRequired = false;
};
// The annotation gets its flags. A `button` stands in a form that nobody fills in.
PDFWidgetState SetWidgetAnnotFlags(
    PDFRDriverBase& driver, XFALayoutNodeImpl& node, PDAnnot annotation, bool isButton);

// How the field is to be signed, if the form says so. What is too new for the file is left out, and
// the log says so.
void WriteSignatureSeedValue(PDFRDriverBase& driver, CosObj field);
