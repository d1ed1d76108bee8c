#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// An element that is laid out as a box. Where it may grow, a fixed size and the bounds of that size
// exclude each other: setting one removes the other, and stating one hides a prototype's other.
class XFAContainerImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(29348, XFAProtoableNodeImpl)

    explicit XFAContainerImpl(const XFANodeInit& init);

    // Whether one of its kind and content may follow its content at all, and whether this one does.
    virtual bool canGrowWidth() { return false; }
    virtual bool canGrowHeight() { return canGrowWidth(); }
    virtual bool isWidthGrowable();
    virtual bool isHeightGrowable();

    // The strictest of its own and its ancestors'. Who walks down the tree passes the parent's.
    XFAPresence getEffectivePresence(std::optional<XFAPresence> ofParent = {});
    XFAAccess getEffectiveAccess(std::optional<XFAAccess> ofParent = {});
    xqString getAccessKey(); // empty without one

    virtual bool supportsConnect() { return false; }
    // Null when there is none and none can be or is to be made.
    XFANodeImpl* getConnect(const xqString& connection, XFAUsage usage, bool creates = false);

    // What only the fields, groups and subforms of a form can do.
    virtual void execEvent(const xqString& /* activity */) { }
    virtual bool validate() { return true; }
    virtual XFANodeImpl* getDataNode() { return nullptr; }

    // What the form's last validation left.
    xqString errorText = xqString::getEmpty();
    std::uint32_t validationState = 0; // not 0: a test has failed
    void collectInvalidContainers(XFATreeListImpl& list); // below it

    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override;
    void setAttribute(const XFAAttribute& value, XFATag tag) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

protected:
    // For containers whose "locale" is never empty when it is read.
    XFAAttribute readWithLocale(XFATag tag, XFARead read, XFACheck check);

private:
    struct Axis {
        XFATag fixed, minimum, maximum;
    };
    const Axis* findGrowingAxis(XFATag tag); // null for a tag that is no size, too
    bool isGrowable(XFATag fixed);
};

using XFAContainer = xqRef<XFAContainerImpl>;

// What is no container is open and visible.
inline XFAAccess GetXFAEffectiveAccess(XFANodeImpl& node)
{
    auto* container = castObject<XFAContainerImpl>(&node);
    return container ? container->getEffectiveAccess() : XFAAccess::open;
}
inline XFAPresence GetXFAEffectivePresence(XFANodeImpl& node)
{
    auto* container = castObject<XFAContainerImpl>(&node);
    return container ? container->getEffectivePresence() : XFAPresence::visible;
}

// "area": a group that is no level to an expression.
class XFAAreaImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31811, XFAContainerImpl)

    explicit XFAAreaImpl(const XFANodeInit& init);
};

// "variables": script objects and named values, which are found as the subform's own.
class XFAVariablesImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(29351, XFAContainerImpl)

    explicit XFAVariablesImpl(const XFANodeInit& init);
    bool isTransparent() override { return true; }
};
