#pragma once

#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/layout_driver.h"
#include "forms/xfa/layout/flow/references.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/layout/pagination/page_state.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/layout/pass/page_counts.h"
#include "forms/xfa/layout/script/layout_pseudo_model.h"

#include <memory>

// Lays out a merged form into pages. A script may run another pass inside this one, or let go of
// the layout: hold it by a shared_ptr, and it lives until its pass has returned.
class XFAFormLayout : public XFALayoutPass, public std::enable_shared_from_this<XFAFormLayout> {
public:
    explicit XFAFormLayout(XFAAppModelImpl* appModel);
    ~XFAFormLayout() override;

    // Not fully: repairs what is there, if that is enough. Raises XFAError::noRootSubform without a
    // subform, and noPageSet without a page set. A form that has no more room ends with the pages
    // that it has.
    void runLayout(bool isFull);
    bool isTruncated = false; // it ended so
    // While somebody goes through the pages, scripts get no others: those are laid out afterwards.
    bool keepsPages = false;
    XFAFormModelImpl* getFormModel() const; // or null

    // `$layout`. XFAError::layoutInUse when the application model has another one.
    void createLayoutPseudoModel(bool isReady);
    void removeLayoutPseudoModel();
    // What stands on that page itself, and not in its content areas.
    void relayoutPageAreaContent(std::size_t pageIndex);

    const XFAPageCounts& getPageCounts() const { return counts_; }
    // The scripts of later passes don't initialize what those make.
    void markCountsRead() { areCountsRead_ = true; }
    void requestRelayout(bool isFull) { counts_.requestRelayout(isFull); }

    void addPage(const XFALayoutNode& page, bool isOdd = true) override;
    void removeLastPage() override;
    void clearPages() override;

    XFALayoutEnv& getLayoutEnv() override;
    XFALayoutPageIterator* getPageIterator() override { return iterator_.get(); }
    XFALayoutReferences& getReferences() override { return references_; }
    XFALayoutNode createLayoutNode(XFANodeImpl& formNode) override;
    XFALayoutNode createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box) override;
    XFALayoutNode findExistingLayoutNode(XFANodeImpl&) override { return nullptr; }
    XFANode resolveLeader(const xqString& reference, XFANodeImpl& context, bool peeks) override;
    void discardPageArea(XFANodeImpl& pageArea) override;
    void enterPageSet(XFANodeImpl& set) override;
    void beginContainer(XFANodeImpl& container) override;
    void endContainer(XFANodeImpl& container) override;
    bool useRenderProxy(XFANodeImpl& node) override;

protected:
    // The steps of a pass, in their order.

    void prepareLayout(); // how older texts are laid out
    // All three are true when the pages are up to date, and the pass ends then.
    virtual bool canUpdateIncrementally() { return true; }
    virtual bool updateIncrementally();
    virtual void endIncrementalUpdate(bool /* isDone */) { }
    virtual void resetLayout(bool isFull);
    void layoutRootContent(XFANodeImpl& rootSubform);
    virtual void endLayoutPass() { }
    virtual void layoutFinished();
    virtual void refreshDirtyPages(); // after the "ready" event has changed something

    XFANodeImpl* getRootSubform() const; // or null
    XFANodeImpl* getRootPageSet() const;

    XFALayoutDriver driver_;
    std::unique_ptr<XFALayoutEnv> env_; // null unless a derived class makes one
    XFALayoutTextResolver textResolver_;

private:
    bool repairPages();
    void beginRootLayout(XFANodeImpl& root, XFALayoutPageState& state);
    void endRootLayout(XFANodeImpl& root, XFALayoutPageState& state);
    void addCurrentPage(XFALayoutPageState& state);
    std::int32_t findFirstPageNumber();
    XFABoxModel findSharedBox(XFANodeImpl& formNode);
    void refreshNode(XFALayoutNodeImpl& node);

    std::unique_ptr<XFALayoutPageIterator> iterator_;
    XFALayoutReferences references_;
    XFAPageCounts counts_;
    bool areCountsRead_ = false;
    xqRef<XFALayoutPseudoModelImpl> pseudoModel_; // null until it is registered
    // The boxes of fields and draws, by their template nodes; for layouts that keep no nodes of
    // their own.
    std::unordered_map<const XFANodeImpl*, XFABoxModel> boxes_;
};
