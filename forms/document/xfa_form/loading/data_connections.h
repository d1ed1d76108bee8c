#pragma once

#include "forms/engine/base/xq_string.h"

class piDocumentContext;

// Whether the form may open a connection to a database: where the person has allowed that for the
// document before, or does so now. The text may hold a password.
bool ConfirmDataConnection(piDocumentContext& form, const xqString& connectionText,
    const xqString& connectionName, bool asksUser);
