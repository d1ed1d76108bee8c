/*
 * Answers the questions about XFA text with neutral values: attributes and texts passed in stay as
 * they are, insets are zero and the zero digit is the ASCII one.
 */
#include "forms/appearance/xfa_field_text.h"

// No document has an XFA form.
void GetXFAFieldTextAttrs(PDDoc, const XFANode&, TextEditAttrs&, bool) { }
std::uint32_t GetXFAZeroDigit(const XFANode&)
{
    return U'0';
}
void GetXFACaptionTextAttrs(PDDoc, const XFANode&, TextEditAttrs&) { }
FixedRect GetXFAMarginInsets(const XFANode&)
{
    return {};
}
bool GetXFAWidgetInsets(PDDoc, const XFANode&, std::uint32_t, FixedRect&)
{
    // False tells that the rectangle wasn't filled in.
    return false;
}
XFABoxModel FindWidgetBoxModel(PDDoc, std::uint32_t)
{
    return {};
}
void CopyLaidOutRichText(
    const xqTextPosn&, const xqTextPosn&, TextEditAttrs&, FormString&, bool, PDDoc)
{
}
