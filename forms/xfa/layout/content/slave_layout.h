#pragma once

#include "forms/xfa/layout/pass/layout_pass.h"

// Stands before a pass while a part of the form is laid out by itself, such as a cell. Its pages
// are its own, and there are none, unless that part has asked for one, which it can't have.
class XFASlaveLayout final : public XFALayoutPass {
public:
    explicit XFASlaveLayout(XFALayoutPass& master)
        : XFALayoutPass(master.getAppModel())
        , master_(master)
    {
    }

    XFALayoutEnv& getLayoutEnv() override { return master_.getLayoutEnv(); }
    XFALayoutPageIterator* getPageIterator() override { return master_.getPageIterator(); }
    XFALayoutReferences& getReferences() override { return master_.getReferences(); }
    XFALayoutNode createLayoutNode(XFANodeImpl& formNode) override
    {
        return master_.createLayoutNode(formNode);
    }
    XFALayoutNode createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box) override
    {
        return master_.createLayoutNodeWithBoxModel(formNode, std::move(box));
    }
    XFALayoutNode findExistingLayoutNode(XFANodeImpl& formNode) override
    {
        return master_.findExistingLayoutNode(formNode);
    }
    XFANode resolveLeader(const xqString& reference, XFANodeImpl& context, bool peeks) override
    {
        return master_.resolveLeader(reference, context, peeks);
    }
    void enterPageSet(XFANodeImpl& set) override { master_.enterPageSet(set); }
    void noteHiddenNode(XFANodeImpl& node) override { master_.noteHiddenNode(node); }
    void noteSkippedNode(XFANodeImpl& node) override { master_.noteSkippedNode(node); }
    bool takesPartInLayout(XFANodeImpl& node) override { return master_.takesPartInLayout(node); }
    bool useRenderProxy(XFANodeImpl& node) override { return master_.useRenderProxy(node); }

private:
    XFALayoutPass& master_;
};
