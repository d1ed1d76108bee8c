#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <utility>
#include <vector>

class XFAFormModelImpl;
class XFATypedElsewhere;

// What people have entered into the fields of a form, as the form has stored it.
using XFAEnteredValues = std::vector<std::pair<XFANode, xqString>>;

// Of a form that is opened: `typed` knows what was entered elsewhere. Without it, other data have
// come, and what these have for fields that people may fill in counts as entered. The form is
// merged, and no script has run.
XFAEnteredValues ListXFAEnteredValues(XFAFormModelImpl& form, const XFATypedElsewhere* typed);

// Those that have others since, with these: "Bigtown, now Littletown".
std::vector<XFAOwnValue> FindReplacedXFAValues(const XFAEnteredValues& entered);
