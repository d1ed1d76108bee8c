#pragma once

#include "forms/host/values/text.h"

// The e-signature service keeps who fills in a field, and with what, in the field's name: behind
// what people see stand the service's name, a token for the role and one for the kind, as in
// "Buyer_sv_signer1_signature". Pop-ups show labels for the tokens.

bool HasSivornServiceName(const CAS::Text& name);
CAS::Text StripSivornServiceName(const CAS::Text& name); // what people see of it
// Without the service's name when both tokens are empty.
CAS::Text MakeSivornName(
    const CAS::Text& shownName, const CAS::Text& roleToken, const CAS::Text& kindToken);

CAS::Text GetSivornRoleLabel(const CAS::Text& name); // that of anyone without a role
CAS::Text FindSivornRoleToken(const CAS::Text& name); // empty without a role
CAS::Text GetSivornRoleToken(const CAS::Text& label); // empty for anyone

CAS::Text GetSivornWidgetLabel(const CAS::Text& name); // that of plain text without a kind
CAS::Text FindSivornWidgetLabel(const CAS::Text& name); // empty without a kind
CAS::Text GetSivornWidgetToken(const CAS::Text& label); // empty for plain text
CAS::Text GetSivornTypeToken(Atom fieldType); // empty for types that are not the service's
