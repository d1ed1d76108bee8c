#pragma once

#include "forms/document/xfa_form/document_context.h"

// Widgets of an interactive XFA form run the scripts of its fields in place of their own actions.

// Null when the document has no such form.
piDocumentContext* FindInteractiveXFAForm(ViewDoc view);

// Fires an event of the pointer on a field; nothing for an empty node. What the engine raises ends
// the event alone: the person is told of it when it has something to say.
void FireXFAEvent(piDocumentContext& form, XFAActivityCode name, const XFANode& target);
