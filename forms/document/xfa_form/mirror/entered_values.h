#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <vector>

class XFAFormModelImpl;
class XFATypedElsewhere;

// What somebody has entered into a field of a form, as the form has stored it.
struct XFAEnteredValue {
    XFANode field;
    xqString value;
    bool isShown;
    XFANode design; // in the template: a removed field no longer knows its name
};

// Of a form that is opened: `typed` knows what was entered elsewhere. Without it, other data have
// come, and what these have for fields that people may fill in counts as entered. The form is
// merged, and no script has run.
std::vector<XFAEnteredValue> ListXFAEnteredValues(
    XFAFormModelImpl& form, const XFATypedElsewhere* typed);

// Those that have others since, with these: "Bigtown, now Littletown".
std::vector<XFAOwnValue> FindReplacedXFAValues(const std::vector<XFAEnteredValue>& entered);
// Those whose rows are gone since.
std::vector<XFAOwnValue> FindRemovedXFAValues(const std::vector<XFAEnteredValue>& entered);
// Those that no page shows any more.
std::vector<XFAOwnValue> FindHiddenXFAValues(const std::vector<XFAEnteredValue>& entered);
