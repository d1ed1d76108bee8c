#pragma once

#include "forms/engine/xml/document.h"
#include "pellumo/api/types.h"

// Old versions kept the values of plain fields in an XFA entry that has no form. Puts them into the
// fields and removes the entry, which doesn't count as a change of the document. Values that can't
// be read stay where they are.
void TakeOldDataIntoFields(PDDoc document, xqDocumentImpl& xdp);
