#pragma once

#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/cos.h"

// Whether it is named "PellumoFieldInject" or "PellumoCatalogInject".
bool IsInjectExtras(XFANodeImpl& extras);

// Such extras of the node, or right inside its extras, describe PDF objects: each exData holds XML
// like <AA type="dictionary"><Ff type="integer" value="4096"/></AA>. They are put into the
// dictionary. A description that can't be read is passed over, and a value that can't is null.
void InjectPdfEntries(XFANodeImpl& node, CosObj dictionary);

// Lifts the fields without fields below them, and buttons, into the form's "Fields", and takes the
// others out.
void FlattenFieldArray(CosObj fields);
