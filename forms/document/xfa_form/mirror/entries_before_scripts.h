#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

class XFAFormModelImpl;

// Keeps what a field of an XFA form holds, before a script puts something else there.
void NoteXFAEntryBeforeScript(PDDoc document, XFANodeImpl& field);
// A field has, or gets now, what a person enters. Nothing while a script does that.
void NoteXFAEntry(const XFAFormModelImpl& form, XFANodeImpl& field);
