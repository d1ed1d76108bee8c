#pragma once

#include "forms/xfa/dom/node/node.h"

// One property of a form's node, as it is now and as it was saved with the form's state. A value is
// an attribute's or a node, or null.
class XFADeltaImpl final : public XFAObjectImpl {
public:
    XFA_CLASS_ID(29360, XFAObjectImpl)

    XFADeltaImpl(XFANodeImpl* parent, XFANodeImpl* savedParent, xqObjRef currentValue,
        xqObjRef savedValue, const xqString& propertyName);
    // The delta of the property that the expression finds from each.
    XFADeltaImpl(XFANodeImpl& parent, XFANodeImpl* savedParent, const xqString& expression);

    XFANodeImpl* getParent() const { return parent_.get(); }
    const xqString& getTarget(); // the property's name, or the expression of the node
    xqString getCurrentValue() const { return getValueText(currentValue_.get()); }
    xqString getSavedValue() const
    {
        return getValueText((savedValue_ ? savedValue_ : currentValue_).get());
    }
    // Puts the saved value back, once.
    void restore();

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    static xqString getValueText(xqObjImpl* value);
    void restoreAttribute(const XFAAttribute& saved);
    void restoreNode(XFANodeImpl& saved);

    XFANode parent_;
    XFANode savedParent_;
    xqObjRef currentValue_;
    xqObjRef savedValue_;
    xqString propertyName_;
    bool isResolved_ = false; // a node is restored by its own deltas, not replaced
    bool isRestored_ = false;
};

using XFADelta = xqRef<XFADeltaImpl>;

// For nodes that are saved and restored whole. Nothing unless both are of one class.
void AppendWholeNodeDelta(XFANodeImpl& current, XFANodeImpl& saved, XFAListImpl* deltas,
    const xqString& propertyName = {});
