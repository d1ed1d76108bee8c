#pragma once

#include "forms/xfa/dom/node/node_ref.h"

class piDocumentContext;

// The order in which people move through a laid-out XFA form: that of its design and its explicit
// links, not that of the document's annotations.
class XFATraversalService {
public:
    explicit XFATraversalService(piDocumentContext& form);

    // Fields and, unless `fieldsOnly`, draws of one page, or of all with -1.
    void computeTraversalOrder(int page, bool fieldsOnly);

    // Within that order; the first and the last for an empty node. Empty behind either end.
    XFANode getNextField(const XFANode& current, bool includeDraws) const;
    XFANode getPreviousField(const XFANode& current, bool includeDraws) const;
};
