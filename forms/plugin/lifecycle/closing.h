#pragma once

#include "pellumo/api/types.h"

// What happens to a form when its document closes. Those who listen first end what was done with
// its fields; a later one forgets its XFA form.
void ListenToClosing();
void ListenToClosingOfXFAForms();

// The form no longer has a document; a script that is running goes on without one.
void DetachDocumentContext(PDDoc document);
