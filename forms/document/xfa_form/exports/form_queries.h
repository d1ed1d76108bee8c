#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

class CPDField;

// Entries of the XFA table that ask the open form of a document, or one of its fields. Those that
// say nothing else are false without such a form. An `out` text stays as it was unless the answer
// is true.

bool XFAAddDocumentListItem(PDDoc document, void (*callback)(PDDoc document, bool isChanged));
std::int16_t XFAGetContextState(PDDoc document); // whether loading has changed the document

// The reasons why not go into the text, and with `showsAlerts` to the person.
bool XFAValidateFormStructure(PDDoc document, bool showsAlerts, HostText reasons);
bool XFACheckSubmitState(PDDoc document); // a submission has an address, and nothing in its way
// Whether a signature of that kind is to be checked: true where nobody says otherwise. The state,
// which may be null, tells whether the form says anything.
bool XFAGetApprovalState(PDDoc document, HostText kind, HostText value, std::int16_t* state);

// The shortest expression from the form to the field that the expression finds.
bool XFANormalizeFieldSOM(PDDoc document, HostText expression, HostText out);
// The whole expression of the field with that name, however deep it stands.
bool XFAFindFieldSOMByName(PDDoc document, HostText name, HostText out);
bool XFAGetFieldUIType(CPDField* field, HostText out); // "textEdit", "signature" and the like
