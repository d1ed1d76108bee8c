#pragma once

#include "forms/xfa/dom/script/object.h"

class XFAFormLayout;

// `$layout`: on which pages the objects of a form are, and where. It knows nothing while it isn't
// ready. The object outlives the layout, and then stays so.
class XFALayoutPseudoModelImpl : public XFAPseudoModelImpl {
public:
    virtual void setReady(bool isReady) = 0; // its peers hear 0, either way
    virtual void forgetLayout() = 0; // which is ending

protected:
    using XFAPseudoModelImpl::XFAPseudoModelImpl;
};

// Not ready yet.
xqRef<XFALayoutPseudoModelImpl> CreateXFALayoutPseudoModel(XFAFormLayout& layout);
