#pragma once

#include "pellumo/api/types.h"

// Makes the fields of every kind editable in place.
void InitFieldEditClients();

// What edits the fields of one type in place; null when nothing does.
struct EditClient;
EditClient* FindEditClientForType(Atom fieldType);
// Without a client the host ends the edit. False when the edit goes on.
bool EditClientEndEdit(EditClient* client, PDAnnot annotation, PageView pageView);
