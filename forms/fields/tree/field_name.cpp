#include "forms/fields/tree/field_name.h"

bool NormalizeFieldName(FormString& name)
{
    TrimFormString(name);
    if (name.kind() != FormString::utf16)
        while (FindInFormString(name, FormString("..", FormString::pdfDocEncoding), 0) >= 0)
            ReplaceInFormString(name, FormString("..", FormString::pdfDocEncoding),
                FormString(".", FormString::pdfDocEncoding));

    for (bool changed = true; changed && !IsFormStringEmpty(name);) {
        const int count = GetFormStringCharCount(name);
        if (GetLastFormStringChar(name) == U'.')
            name.setBytes(std::string{name.bytes().substr(0, LastCharOffset(name))}, name.kind());
        if (GetFormStringChar(name, 0) == U'.')
            DropLeadingChars(name, 1);
        TrimFormString(name);
        changed = GetFormStringCharCount(name) != count;
    }
    return !IsFormStringEmpty(name);
}
