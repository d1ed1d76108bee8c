/*
 * Stubs for calls about XFA forms: a visit calls its function for no node and still returns true.
 */
#include "forms/xfa/form/form_model.h"

#include "forms/xfa/dom/queries/node_paths.h"

// No document has an XFA form yet.

void ResetXFAFieldNode(const XFANode&) { }

bool VisitFormNodes(const std::vector<XFANode>&, const std::function<bool(XFANode)>&)
{
    return true;
}
bool IsXFAFeatureFlagSet(const XFANode&, std::uint64_t)
{
    return false;
}
void SetXFAFocusNode(piDocumentContext&, const XFANode&) { }
