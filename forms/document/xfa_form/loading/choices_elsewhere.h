#pragma once

#include "forms/document/xfa_form/loading/sent_answers.h"
#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <vector>

class XFAFormModelImpl;
class piDocumentContext;

// What a form's scripts set when something is entered, clicked or chosen, such as the price of an
// item, where nobody can write. Programs without scripts leave there what belongs to the former
// entry.
struct XFASetByChoices {
    std::vector<XFANode> set; // that have what belongs to the choices now
    std::vector<XFANode> kept; // amounts that don't, since others have written them
    std::vector<XFANode> ofRows; // instance managers with as many rows as the entries ask for
    XFASentAnswers::Partners
        renewed; // rows that the scripts have removed, and that are there again
    bool isEmpty() const { return set.empty() && ofRows.empty(); }
};
// All other values stay as they were, whatever the scripts make of them.
struct XFAGivenEntries {
    // Whether others have written the value of a field.
    std::function<bool(XFANodeImpl& field)> isGiven;
    // Whether their data have it at all: then no script fills it, nor adds rows beside that in
    // which it stands. Null for what a program has written into the form itself.
    std::function<bool(XFANodeImpl& field)> isNamed;
    bool replaceAll = false; // these data have come in the place of the form's
    bool mayBringRows = false; // which no browser can
    bool isNow = false; // somebody enters them here, and all that the scripts set follows
};
XFASetByChoices FollowXFAChoices(
    piDocumentContext& context, XFAFormModelImpl& form, const XFAGivenEntries& given);
