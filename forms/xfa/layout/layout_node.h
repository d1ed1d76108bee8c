#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/xfa/dom/node/node.h"

class XFABoxModel;

// A laid-out piece of an object of an XFA form. Its parent and its children are such pieces too.
class XFALayoutNodeImpl : public XFATreeImpl {
public:
    XFA_CLASS_ID(31491, XFATreeImpl)

    explicit XFALayoutNodeImpl(XFANodeImpl& formNode);

    const XFANode& getFormNode() const { return formNode_; }
    XFALayoutNodeImpl* getParent() const
    {
        return static_cast<XFALayoutNodeImpl*>(XFATreeImpl::getParent());
    }
    XFALayoutNodeImpl* getPageNode(); // at or above it; null when it stands on none
    bool isPageAreaContent() const; // on a page, outside its content areas

    XFABoxModel getBoxModel() const;
    void setPosition(const xqMeasurePoint& position) { position_ = position; } // in its parent
    xqMeasurePoint getAbsolutePosition() const; // on its page
    // In its own coordinates; empty without a box.
    xqMeasureRect getNominalExtent() const;
    xqMeasureRect getWidgetExtent() const;
    xqMeasureRect getCaptionExtent() const;

    xqAtom getName() override { return formNode_->getName(); }
    void setName(xqAtom) override { }

private:
    XFANode formNode_;
    xqMeasurePoint position_;
};

using XFALayoutNode = xqRef<XFALayoutNodeImpl>;
