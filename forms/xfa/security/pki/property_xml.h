#pragma once

#include "forms/engine/xml/element.h"
#include "forms/host/values/cab.h"

// The host's properties of a signature as XML: an element for each entry, named after its key, with
// its kind in the attribute "type".

// Appends a SignatureProperty that holds the cabinet under that name. False, and nothing, for an
// empty one. Entries that are empty or of a kind that has no text are left out.
bool WriteSignatureProperty(xqElementImpl& properties, xqAtom name, const CAS::Cab& cabinet);
// What the children of the element say, if there is one. Anybody may have written them.
CAS::Cab ReadSignatureProperties(const xqElementImpl* properties);
