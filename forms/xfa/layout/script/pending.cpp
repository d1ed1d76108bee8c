#include "forms/xfa/layout/script/layout_pseudo_model.h"

xqRef<XFALayoutPseudoModelImpl> CreateXFALayoutPseudoModel(XFAFormLayout&)
{
    return nullptr; // scripts learn nothing of pages yet
}
