#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <set>
#include <vector>

class XFAFormModelImpl;
class piDocumentContext;

// What a form's scripts set when something is entered, clicked or chosen, such as the price of an
// item, where nobody can write. Programs without scripts leave there what belongs to the former
// entry.
struct XFASetByChoices {
    std::vector<XFANode> set; // that have what belongs to the choices now
    std::vector<XFAOwnValue> kept; // amounts that don't, since others have written them
};
// `isGiven` tells of a field whether another program has written its value. All other values stay
// as they were, whatever the scripts make of them.
XFASetByChoices FollowXFAChoices(piDocumentContext& context, XFAFormModelImpl& form,
    const std::function<bool(XFANodeImpl& field)>& isGiven);
// The fields in which nobody can write, and that such scripts name.
std::set<const XFANodeImpl*> ListXFAFieldsForEntries(XFAFormModelImpl& form);
