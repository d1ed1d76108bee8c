/*
 * Stands in for a form that isn't there: text lookups give empty strings, item lookups find
 * nothing, the setters drop what they are given, and the template model is a default one with
 * version 0 and no flags. Only the two effective getters at the end read anything, one attribute
 * each of the container they are passed.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers.h"
#include "forms/xfa/template/field_values.h"
#include "forms/xfa/template/template_model.h"

// No document has an XFA form yet.

xqString GetXFAFieldTextValue(const XFANode&)
{
    return {};
}
xqString GetXFAFieldRawValue(const XFANode&)
{
    return {};
}
xqString GetXFAFieldFormattedValue(const XFANode&)
{
    return {};
}
// The string passed in is left as it was, so callers must go by the result.
bool GetXFAOffItemValue(const XFANode&, xqString&)
{
    return false;
}
bool GetXFANeutralItemValue(const XFANode&, xqString&)
{
    return false;
}
XFANode GetXFAFieldItems(const XFANode&)
{
    return {};
}
xqString GetXFAExDataPlainText(const XFANode&, bool)
{
    return {};
}
void SetXFASelectedValues(const XFANode&, const std::vector<FormString>&) { }
void SetXFAImageData(const XFANode&, std::string_view, const xqString&) { }
void SetXFAFieldRawValue(const XFANode&, const xqString&) { }
int XFATemplateModel::getVersion() const
{
    return 0;
}
bool XFATemplateModel::isCompatibilityFlagSet(int) const
{
    return false;
}
XFATemplateModel GetXFATemplateModel(PDDoc)
{
    return {};
}

XFAAccess GetXFAEffectiveAccess(XFANodeImpl& container)
{
    return container.getEnum<XFAAccess>(XFATag::access);
}
XFAPresence GetXFAEffectivePresence(XFANodeImpl& container)
{
    return container.getEnum<XFAPresence>(XFATag::presence);
}
