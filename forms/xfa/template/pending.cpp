#include "forms/xfa/template/field_values.h"

// No document has an XFA form yet.

xqString GetXFAFieldTextValue(const XFANode&)
{
    return {};
}
xqString GetXFAFieldRawValue(const XFANode&)
{
    return {};
}
