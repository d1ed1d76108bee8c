#pragma once

#include "pellumo/api/handlers.h"

// Sends the form of a document that a browser shows to the document's own server.
const CommandHandler& GetSubmitCommandHandler();

// Tells the message bar what to show above a form.
const CommandHandler& GetDocInfoCommandHandler();
void ReleaseFormCommandState();

// The key under which both commands get their parameters.
inline constexpr const char* commandParamsKey = "Params";
void CopyCommandParams(HostCommand command, HostCab into);
