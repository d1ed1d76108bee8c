#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// "margin". Where a widget's leaves an inset out, its text clears the widget's border; a caption's
// lines up with its widget's.
class XFAMarginImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31823, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    struct Insets {
        xqMeasurement top, right, bottom, left;
    };
    Insets getInsets();

    XFAAttribute getDefaultAttribute(XFATag tag) override;
    bool isProtoRestricted(XFATag tag) override;
};
