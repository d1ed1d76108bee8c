#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// "script". Scripts can't change those of a template.
class XFAScriptImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31778, XFAProtoableNodeImpl)

    explicit XFAScriptImpl(const XFANodeInit& init);

    xqString getScriptText();
    void setScriptText(const xqString& text);
    // While it is being made a script object.
    bool isInUse() const { return isInUse_; }
    void setInUse(bool isInUse) { isInUse_ = isInUse; }

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isInUse_ = false;
};

class XFAEventImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31767, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFATag getDefaultChildTag() override { return XFATag::script; }
};

// "calculate": what has a script can't be overridden, unless it says so.
class XFACalculateImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31777, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFAAttribute getDefaultAttribute(XFATag tag) override;
};

// The script of an event, or of what has one as a property: a calculation, a validation.
class XFAEvent {
public:
    explicit XFAEvent(XFANodeImpl& node)
        : node_(&node)
    {
    }

    // Null for an event that does something else.
    XFAScriptImpl* peekScript() const;
    XFAScriptImpl* getScript() const;
    void setScript(XFANodeImpl& script) const;

    xqString getActivity() const; // of what is no event: the name of its class
    xqString getScriptText() const;
    void setScriptText(const xqString& text) const; // an empty one removes the script
    void setScriptContentType(const xqString& type) const;
    void setScriptLanguage(const xqString& name) const; // "JavaScript", "FormCalc" or a type

private:
    bool isEvent() const { return node_->getTag() == XFATag::event; }

    XFANode node_;
};

// The text of that name in the node's "message", else the first without any. Empty for a null node.
xqString GetMessageText(XFANodeImpl* node, xqAtom name);
void SetMessageText(XFANodeImpl& node, const xqString& text, xqAtom name);
