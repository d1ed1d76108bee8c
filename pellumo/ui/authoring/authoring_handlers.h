#pragma once

#include "pellumo/api/authoring.h"

// The plug-ins that create and change annotations in form-edit mode.

namespace pellumo::ui {

void registerAuthoringHandler(AuthoringHandlerRecord* handler);
void endAuthoringHandlers(); // before plug-ins unload

// Null when none serves that subtype.
AuthoringHandlerRecord* authoringHandlerOf(Atom subtype);
// The handler of the tool; null too when it, or the document's security, keeps the tool from there.
AuthoringHandlerRecord* authoringHandlerOfTool(ViewDoc document, Atom tool);
// The annotation's handler; null too when the annotation is locked, or the handler keeps it so.
AuthoringHandlerRecord* authoringHandlerToChange(ViewDoc document, PDAnnot annotation);

void addItemsOfAuthoringHandlers(ViewDoc document, Menu contextMenu);

}
