#include "forms/xfa/layout/box/box_model.h"

// No box measures anything yet.

bool XFABoxModel::getTextRange(xqTextPosn&, xqTextPosn&) const
{
    return false;
}
std::optional<FixedRect> XFABoxModel::getWidgetMargins() const
{
    return std::nullopt;
}
void XFABoxModelLayoutImpl::readSizeAttributes() { }
XFABoxModel XFABoxModelLayoutImpl::split(const xqMeasurement&, bool)
{
    return {};
}
XFABoxModel CreateXFABoxModel(XFANodeImpl&, XFALayoutEnv&, bool)
{
    return {};
}
