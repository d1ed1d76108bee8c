#include "forms/xfa/client/fields/field_mirror.h"

#include "forms/xfa/dom/node/node.h"

XFAFieldMirror::~XFAFieldMirror() = default;

void XFAFieldMirror::syncFields(XFAFieldSync) { }
void XFAFieldMirror::resetFieldSync() { }
bool XFAFieldMirror::syncZazoFormFields()
{
    return false;
}
void XFAFieldMirror::clearWidgetMarks() { }
XFANode XFAFieldMirror::findFormNodeForField(CPDField&) const
{
    return {};
}
XFANode XFAFieldMirror::findFormFieldForWidget(PDAnnot, bool) const
{
    return {};
}
CWidget* XFAFieldMirror::findWidgetForFormNode(const XFANode&) const
{
    return nullptr;
}
void XFAFieldMirror::syncChoiceListItems(XFANodeImpl&, bool) { }
bool XFAFieldMirror::applyValue(CPDField&, const XFANode&, const xqString&)
{
    return false;
}
bool XFAFieldMirror::confirmCalculateOverride(const XFANode&)
{
    return true;
}
xqPeer FindFieldFormListener(const XFANode&)
{
    return {};
}
