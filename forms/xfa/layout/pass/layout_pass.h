#pragma once

#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/layout.h"

class XFALayoutEnv;
class XFALayoutPageIterator;
class XFALayoutReferences;
class XFALayoutTextResolver;

// What the layouts of containers ask of the pass that they work for: pages, nodes, leaders, and the
// rules by which objects take part. It can be the form's own, or stand before that one for a part
// of the form: see XFASlaveLayout.
class XFALayoutPass : public XFALayout {
public:
    explicit XFALayoutPass(XFAAppModelImpl* appModel); // may be null
    ~XFALayoutPass() override;

    XFAAppModelImpl* getAppModel() const { return appModel_.get(); }
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) const override;
    // One of XFALayoutOverride.
    bool hasLayoutOverride(XFACompatibilityFlags flag) const;

    virtual XFALayoutEnv& getLayoutEnv() = 0;
    virtual XFALayoutPageIterator* getPageIterator() = 0; // null before the first pass
    virtual XFALayoutReferences& getReferences() = 0;

    // Nodes. The first two are new, and stand nowhere. For a page area of the template, the form
    // gets one of its own, which the node lays out.

    virtual XFALayoutNode createLayoutNode(XFANodeImpl& formNode) = 0;
    virtual XFALayoutNode createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box) = 0;
    // One from before that can stay as it is, with all below it; given once. Else null.
    virtual XFALayoutNode findExistingLayoutNode(XFANodeImpl& formNode) = 0;

    // The instance of the leader or trailer that the reference names for this container; null when
    // it names none.
    virtual XFANode resolveLeader(const xqString& reference, XFANodeImpl& context, bool peeks) = 0;

    // A page that was begun, or was folded into another, is none after all: its page area leaves
    // the form, with the fields that nobody can see.
    virtual void discardPageArea(XFANodeImpl& /* pageArea */) { }

    // What the pass comes by.

    virtual void enterPageSet(XFANodeImpl& /* set */) { } // a subform set too
    virtual void beginContainer(XFANodeImpl& /* container */) { }
    virtual void endContainer(XFANodeImpl& /* container */) { }
    virtual void noteHiddenNode(XFANodeImpl& /* node */) { }
    virtual void noteSkippedNode(XFANodeImpl& /* node */) { }
    virtual void noteBreakCondition(
        XFANodeImpl& /* container */, XFANodeImpl& /* element */, bool /* holds */)
    {
    }
    // The first one shows the second in its text.
    virtual void noteNodePair(XFANodeImpl& /* host */, XFANodeImpl& /* embedded */) { }

    // The rules. They read the form and make nothing in it.

    virtual bool takesPartInLayout(XFANodeImpl& node);
    virtual bool isSubformSet(XFANodeImpl& node);
    virtual bool isHidden(XFANodeImpl& node);
    virtual bool canSplit(XFANodeImpl& node);
    bool isDivisible(XFANodeImpl& node) const; // as canSplit, were it not for its keep
    virtual bool useRenderProxy(XFANodeImpl& node);
    // What a container begins with, also inside subform sets; null when it is no subform.
    XFANodeImpl* findFirstLaidOutSubform(XFANodeImpl& container);

private:
    xqRef<XFAAppModelImpl> appModel_;
};

// Whether the object, or with the last of them anything in it, makes pages break or hold together.
bool ContainsXFABreak(XFANodeImpl& node);
bool HasXFAKeep(XFANodeImpl& node);
bool ContainsXFABreakOrKeep(XFANodeImpl& node);
