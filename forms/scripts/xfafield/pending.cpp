#include "forms/scripts/xfafield/xfa_fields.h"

// No document has an XFA form yet, and no script object a node.

std::int32_t CountXFAFields(PDDoc)
{
    return 0;
}
FormString GetXFAFieldName(PDDoc, std::int32_t)
{
    return {"", FormString::pdfDocEncoding};
}
ScriptObject FindXFAFieldScriptObject(ScriptContext, PDDoc, const FormString&)
{
    return nullptr;
}
void RefreshDynamicXFAFields(PDDoc) { }
bool SaveScriptNodeAsXML(ScriptObject, std::string&)
{
    return false;
}
