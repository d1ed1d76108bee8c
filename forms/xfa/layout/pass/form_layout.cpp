/*
 * Runs the passes that turn a form into pages. runLayout first tries to repair the pages it has;
 * if that fails, or a full run is asked for, it resets the state and lays out from the root
 * subform. Unless an exception ends the pass, both ways lead to layoutFinished, which checks for
 * growth, runs calculations and the ready event, and refreshes what these have changed. The other
 * methods serve the layouts on the way with page sets, which are entered and left in pairs,
 * leaders, page numbers and the $layout object.
 */
#include "forms/xfa/layout/pass/form_layout.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/layout/incremental/object_peers.h"
#include "forms/xfa/layout/incremental/relayout.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/queries/display_state.h"

#include <algorithm>
#include <array>
#include <utility>

using Node = XFALiveLayoutNodeImpl;

namespace {

// The page set that the container's template has for its own pages; or null.
XFANodeImpl* findPageSet(XFANodeImpl& container)
{
    XFANodeImpl* const design = GetXFATemplateNode(container);
    return design ? design->getChildByTag(XFATag::pageSet, 0) : nullptr;
}

// Settles what opens the first page: a break before the root, else one before the first subform
// that is laid out, else a plain first page. Each step is taken only while the state has no page
// yet.
void beginRootLayout(XFALayoutPass& pass, XFANodeImpl& root, XFALayoutPageState& state)
{
    const auto layout = CreateXFALayout(XFALayoutStrategy::position, pass, nullptr);
    layout->applyBreaksBefore(state, root, true);
    if (state.getPage())
        return;
    // A subform that begins with a break would else leave an empty page before it.
    if (XFANodeImpl* const first = pass.findFirstLaidOutSubform(root)) {
        layout->applyBreaksBefore(state, *first, false);
        // Records for which subform the page was opened, and only if its break did open one.
        if (state.getPage())
            state.startedFor = first;
    }
    if (!state.getPage())
        layout->startFirstPage(state);
}

std::int32_t findFirstPageNumber(const XFALayoutPass& pass)
{
    XFAPageAreaImpl* const first = pass.getPageArea(0);
    if (!first || !pass.getAppModel())
        return 0;
    std::int32_t number = 0;
    XFAModelImpl* const config = pass.getAppModel()->findModel(XFATag::config);
    if (const XFANode common = config ? config->getContextNode() : nullptr;
        GetXFATag(common) == XFATag::common)
        PeekXFAText(common, {XFATag::template_, XFATag::startPage}).toInt(number);
    // A start page of at least 1 in the config wins over the page area: 5 there gives 5, while 0
    // or no entry falls back to initialNumber.
    return number >= 1 ? number : first->getInteger(XFATag::initialNumber);
}

}

XFAFormLayout::XFAFormLayout(const XFALayoutServices& services, XFAAppModelImpl* appModel)
    : XFALayoutPass(appModel)
    , env_(services, &driver_)
    , textResolver_(appModel)
    , hiddenObjects_(new XFALayoutHiddenObjPeerImpl)
    , subformSets_(new XFALayoutSubformSetObjPeerImpl(*this))
    , embeddedObjects_(new XFALayoutEmbeddedObjPeerImpl)
{
    textResolver_.setLayoutEnv(&env_);
    textResolver_.setLayout(this);
}

std::shared_ptr<XFAFormLayout> XFAFormLayout::create(
    const XFALayoutServices& services, XFAAppModelImpl* appModel)
{
    // The layout belongs to a shared_ptr from the start, because runLayout takes a hold on it
    // through weak_from_this.
    return std::shared_ptr<XFAFormLayout>(new XFAFormLayout(services, appModel));
}

XFAFormLayout::~XFAFormLayout()
{
    // Another layout may have become the listener in the meantime, so only managers that still
    // name this one are reset.
    for (const XFAFormInstanceManager& manager : managers_)
        if (manager->getInstanceListener() == this)
            manager->setInstanceListener(nullptr);
    // Nodes may be held elsewhere and outlive the layout, so they must not go on pointing to it as
    // their owner.
    for (const auto& [id, node] : nodes_)
        node->forgetOwner();
    removeLayoutPseudoModel();
}

XFAFormModelImpl* XFAFormLayout::getFormModel() const
{
    return GetXFAFormModel(getAppModel());
}

// The order of a pass

void XFAFormLayout::runLayout(bool isFull)
{
    if (keepsPages)
        return;
    // Scripts run during a pass and may let go of the last other owner; these two holds keep the
    // layout and the form alive to the end of it.
    const auto held = weak_from_this().lock();
    const XFAFormModel form = getFormModel();
    std::optional<Scoped<bool>> merging;
    if (form)
        merging.emplace(form->isRemergeSuppressed, true);

    prepareLayout();
    if (!isFull && getPageCount() > 0 && repairPages())
        return;
    hasLayoutChanged = true;
    // Read before resetLayout sets isTruncated to false. The warning below is thus given when
    // content first fails to fit, not again in each pass that stays truncated.
    const bool wasTruncated = isTruncated;
    resetLayout(isFull);
    const XFANode root = getFormModel() ? getFormModel()->getFormRoot() : nullptr;
    if (!root)
        ThrowEngineError(XFAError::noRootSubform);
    if (!findPageSet(*root))
        ThrowEngineError(XFAError::noPageSet);
    iterator_ = CreateScopedPageIterator();
    layoutRootContent(*root);
    // Looks for a field or draw that takes part in the layout but has got no node, going down
    // through groups and subform sets. A pass may be truncated with all of them placed, and then
    // no warning is added.
    const auto lacksContent = [this](const auto& self, XFANodeImpl& container) -> bool {
        return std::ranges::any_of(container.children(), [&](XFANodeImpl* child) {
            if (child->isKindOf(classField) || child->isKindOf(classDraw))
                return takesPartInLayout(*child) && !FindLiveLayoutNode(*child, *this);
            return (takesPartInLayout(*child) || isSubformSet(*child)) && self(self, *child);
        });
    };
    if (isTruncated && !wasTruncated && takesPartInLayout(*root)
        && lacksContent(lacksContent, *root))
        getFormModel()->addError(MakeXFAError(XFAError::fitsNoPage, {}, xfaWarning));
    // The samples that resolveLeader has stored for peeking serve a single pass.
    references_.release();
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        Node::of(*page).setRenderDamage(
            hasReusedNodes_ ? Node::SemiFullPageRenderDamage : Node::FullRenderDamage);
    // What was gathered during the pass is dealt with. It is cleared before layoutFinished,
    // because scripts run there and whatever they bring in has to wait for the next pass.
    hiddenObjects_->clearNodes();
    subformSets_->hasChanged = false;
    layoutFinished();
}

bool XFAFormLayout::hasDirtyNodes() const
{
    return hiddenObjects_->hasNodes() || needsFullRelayout_ || !pendingInstances_.empty()
        || hasRemovedNodes_ || XFALayoutPass::hasDirtyNodes();
}

// Returns true only if each dirty page could be mended. After a failure the pages may be mended in
// part, so the caller has to go on to resetLayout, which discards them.
bool XFAFormLayout::repairPages()
{
    try {
        const auto repair = [this](XFAPagePart part) {
            for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
                if (page->isDirty(true) && !RelayoutXFAPage(*this, *page, part))
                    return false;
            return true;
        };
        bool isDone = canRepairPages();
        if (isDone) {
            isDone = repair(XFAPagePart::body);
            // With &= the page areas are gone through even when a body has failed.
            isDone &= repair(XFAPagePart::pageArea);
        }
        reusableNodes_.clear();
        hasReusedNodes_ = false;
        // What is still usable is kept for the full pass that follows, unless noteInstanceChange
        // found no container to mark.
        if (!isDone && isReuseEnabled_)
            for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
                keepReusableNodes(*page);
        if (isDone)
            layoutFinished();
        return isDone;
    } catch (const xqExFull&) {
        return false;
    }
}

bool XFAFormLayout::haveBreaksChanged()
{
    const std::vector<BreakCondition> conditions = breakConditions_; // a script may run a pass
    if (pseudoModel_ && !conditions.empty())
        pseudoModel_->setReady(false); // as when they were asked before
    // A condition counts as changed when it no longer gives the result noted with it. Containers
    // that have left the model aren't asked.
    return std::ranges::any_of(conditions, [](const BreakCondition& each) {
        return IsNodeInModel(each.container)
            && EvaluateXFABreakCondition(*each.container, *each.element) != each.holds;
    });
}

bool XFAFormLayout::canRepairPages()
{
    // Asking for the conditions may run scripts, so it is left out when a full pass is already
    // settled.
    if (!needsFullRelayout_ && haveBreaksChanged())
        needsFullRelayout_ = haveContentsChanged = true;
    damageAlwaysMeasured();
    hasLayoutChanged |= hasRemovedNodes_ || !pendingInstances_.empty();
    // Only a full pass puts in what was hidden, and its container must not stay as it is.
    for (const XFANode& node : hiddenObjects_->getNodes())
        if (Node* const container = findLaidOutAncestor(*node))
            container->addLayoutDamage(Node::ChildAddedDamage);
    // The flag is asked a second time because laying out the pending rows may set it.
    return !needsFullRelayout_ && !hiddenObjects_->hasNodes() && insertPendingInstances()
        && !needsFullRelayout_;
}

void XFAFormLayout::prepareLayout()
{
    textResolver_.beginPass();
    XFAModelImpl* const design
        = getAppModel() ? getAppModel()->findModel(XFATag::template_) : nullptr;
    // Without a template the version counts as 36.
    const int version = design ? static_cast<int>(design->getOriginalVersion()) : 36;
    // The last digit is the minor version: 36 becomes 36 / 10 * 100 + 36 % 10 = 306.
    xqTextLegacy legacy = xqTextLegacy::forVersion(version / 10 * 100 + version % 10);
    using enum XFACompatibilityFlag;
    // The flags have the last word over the version: each listed bit is set or taken back,
    // whatever forVersion has given it.
    for (const auto& [bit, flag] : {std::pair{8, v27Layout}, {10, v27XHTMLVersionProcessing},
             {12, legacyPositioning}, {13, legacyLeadingSpacing}, {14, hyphenationTextOverflow},
             {15, firstLineSpacingAdjust}})
        legacy.set(bit, isCompatibilityFlagSet(flag));
    env_.textLegacy = legacy;
    env_.isLegacySplit = isCompatibilityFlagSet(v28Layout);
    env_.isLegacySplitOverridden = hasLayoutOverride(XFALayoutOverride::streamLineLayout);
}

void XFAFormLayout::resetLayout(bool isFull)
{
    // Objects that were hidden before may stand in nodes that are used again, where no pass comes
    // by: they stay watched, and so do the managers of rows.
    std::erase_if(managers_, [this](const XFAFormInstanceManager& manager) {
        // A manager is let go once it has left its model or has another listener.
        return !manager->getModel() || manager->getInstanceListener() != this;
    });
    needsFullRelayout_ = hasRemovedNodes_ = false;
    pendingInstances_.clear();
    breakConditions_.clear();
    // Has to be read before clearNodes empties the list in the next step.
    haveContentsChanged |= hiddenObjects_->hasNodes();
    hiddenObjects_->clearNodes();
    subformSets_->hasChanged = false;
    // After a failed repair the nodes kept by repairPages must survive this reset, since the pass
    // is to use them again. A run asked for as full starts without any.
    if (isFull) {
        reusableNodes_.clear();
        hasReusedNodes_ = false;
        embeddedObjects_->clear();
    }
    if (pseudoModel_)
        pseudoModel_->setReady(false);
    references_.release(); // a pass may have ended early
    isTruncated = false;
    const XFAFormModel form = getFormModel();
    if (form) {
        form->discardLayoutInstances();
        if (env_.getImageService())
            env_.getImageService()->clearNodeLists();
    }
    clearPages();
    env_.setFormModel(form.get());
}

void XFAFormLayout::layoutRootContent(XFANodeImpl& root)
{
    XFALayoutPageState state;
    if (isHidden(root))
        noteHiddenNode(root);
    using enum XFALayoutStrategy;
    const auto strategy = root.getEnum<XFALayoutStrategy>(XFATag::layout);
    try {
        beginRootLayout(*this, root, state);
        // A row strategy is refused for the root, and so is rlTb when the v32Layout flag is set.
        if (strategy == row || strategy == rlRow
            || (strategy == rlTb && isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout)))
            ThrowXFAError(XFAError::unsupportedLayout, {root.getText(XFATag::layout).view()});
        CreateXFALayout(strategy, *this, nullptr)->layoutNode(state, root);
        endRootLayout(root, state);
    } catch (const xqExFull& error) {
        // When something fits no page, what has been laid out so far is kept, with the page in
        // work as the last one, and isTruncated tells that the rest is missing. Other errors go on
        // to the caller.
        if (!error.hasMessageId(XFAError::fitsNoPage))
            throw;
        addCurrentPage(state);
        isTruncated = true;
    }
}

void XFAFormLayout::endRootLayout(XFANodeImpl& root, XFALayoutPageState& state)
{
    const auto layout = CreateXFALayout(XFALayoutStrategy::position, *this, nullptr);
    layout->applyBreaksAfter(state, root, false);
    // Comes after the root's own breaks have been applied; from here on only the remaining pages
    // are to be finished.
    layout->restrict(XFABaseLayout::noBreaks);
    layout->advanceTo(state, iterator_->finishPages(), 0, true);
    // A page begun just for what would follow, and still empty, is dropped, unless no other page
    // has been added. The two calls after it then meet a state without a page, and addPage ignores
    // a null one.
    if (state.isOnlyForNext && !state.hasPlaced && getPageCount() > 0)
        dropCurrentPage(state);
    layout->completePage(state);
    addCurrentPage(state);
    endContainer(root);
}

void XFAFormLayout::dropCurrentPage(XFALayoutPageState& state)
{
    // The state still holds the page here, so its page area must be taken out of the form before
    // the reset.
    discardPageArea(*state.getPage()->getFormNode());
    state.reset();
}

void XFAFormLayout::addCurrentPage(XFALayoutPageState& state)
{
    addPage(state.getPage(), state.getSide() != XFAPageSide::even);
    state.reset();
}

void XFAFormLayout::layoutFinished()
{
    // Must run before the scripts below, so that the noted sizes are compared with the result of
    // this pass and not with later changes.
    noteGrowth();
    reusableNodes_.clear();
    hasReusedNodes_ = hasRemovedNodes_ = false;
    isReuseEnabled_ = true;
    // A script may have added one behind the back of the pass: that is for the next.
    std::erase_if(pendingInstances_, [this](const XFANode& instance) {
        return !IsNodeInModel(instance) || FindLiveLayoutNode(*instance, *this);
    });
    const XFAFormModel form = getFormModel();
    if (!form)
        return;
    // A script may take it away.
    const xqRef<XFALayoutPseudoModelImpl> layoutObject = pseudoModel_;
    if (layoutObject)
        layoutObject->setReady(true);
    if (form->settings.runScripts == XFARunScripts::none)
        return;
    bool hasChanged = false;
    if (!areCountsRead_) {
        // Calculations come before the ready event, so its scripts find calculated values.
        hasChanged = form->initializeNewInstances();
        hasChanged |= form->runCalculations(false, nullptr);
    }
    if (layoutObject)
        hasChanged |= form->executeEvent("ready"_xq, layoutObject.get());
    // Changes made by these scripts are refreshed on the pages as they stand; no further pass is
    // started from here.
    if (hasChanged)
        refreshDirtyPages();
}

void XFAFormLayout::refreshDirtyPages()
{
    damageAlwaysMeasured();
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        refreshDirtyNode(Node::of(*page));
}

void XFAFormLayout::refreshDirtyNode(Node& node)
{
    // A branch in which nothing is dirty is passed over as a whole, which keeps the refresh short
    // on long forms.
    if (!node.isDirty(true) || !node.getBoxModel())
        return;
    const XFANodeImpl& formNode = *node.getFormNode();
    if (node.isDirty(false) && (formNode.isKindOf(classField) || formNode.isKindOf(classDraw))) {
        // The row decides how large its cells are.
        const xqMeasurement width = node.getWidth(), height = node.getHeight();
        RelayoutXFAFieldOrDraw(*this, node);
        // A cell of 80 by 20 whose new text would need a height of 30 stays at 80 by 20. The box
        // model is asked for again, as the relayout may have left the node without one.
        if (node.isInTableRow() && node.getBoxModel())
            node.getBoxModel()->setSize(width, height);
    }
    for (XFALayoutNodeImpl* child : node.children())
        refreshDirtyNode(Node::of(*child));
    // What only a full pass can mend is left to that.
    node.clearLayoutDamage(Node::allLayoutDamage & ~Node::UnrepairableDamage);
}

// Page sets, page areas, leaders

void XFAFormLayout::enterPageSet(XFANodeImpl& set)
{
    if (set.getTag() == XFATag::subformSet)
        subformSets_->watch(set);
    if (auto* const pageSet = castObject<XFAPageSetImpl>(&set))
        getFormModel()->createPageSet(*pageSet);
}

void XFAFormLayout::beginContainer(XFANodeImpl& container)
{
    // beginContainer and endContainer have to test the same condition, or the iterator would leave
    // a page set that it never entered.
    if (XFANodeImpl* const pageSet
        = container.getTag() == XFATag::subform ? findPageSet(container) : nullptr)
        iterator_->enterPageSet(*pageSet);
}

void XFAFormLayout::endContainer(XFANodeImpl& container)
{
    if (container.getTag() == XFATag::subform && findPageSet(container))
        iterator_->leavePageSet();
}

XFANode XFAFormLayout::resolveLeader(const xqString& reference, XFANodeImpl& context, bool peeks)
{
    const XFAFormModel form = getFormModel();
    // Without peeking, each call asks the form for an instance of its own. When peeking, one
    // sample for each reference and context is stored and handed out again until references_ is
    // released.
    if (!form || !peeks)
        return form ? form->getLayoutInstance(reference, context, false) : nullptr;
    XFANode& sample = references_.getSample(reference, context);
    if (!sample)
        sample = form->getLayoutInstance(reference, context, true);
    return sample;
}

void XFAFormLayout::discardPageArea(XFANodeImpl& pageArea)
{
    // Held here because removing it from its parent may let go of the last other owner while
    // detachNode still needs it.
    const XFANode held(&pageArea);
    const XFAFormModel form = getFormModel();
    // Only a page area that belongs to this form is taken out; one from another model, such as the
    // template, stays untouched.
    if (!form || pageArea.getModel() != form.get())
        return;
    pageArea.remove();
    form->detachNode(pageArea);
}

void XFAFormLayout::relayoutPageAreaContent(std::size_t pageIndex)
{
    const XFALayoutNode page = getPage(pageIndex);
    if (!page || keepsPages)
        return;
    if (const XFAFormModel form = getFormModel())
        form->removeLayoutSubforms(*page->getFormNode());
    RebuildXFAPageContent(*this, *page);
}

// $layout

void XFAFormLayout::createLayoutPseudoModel(bool isReady)
{
    // A second call does nothing, but if the name is already taken in the application model by
    // another layout, the call throws.
    if (pseudoModel_ || !getAppModel())
        return;
    const xqAtom name = InternAtom("$layout");
    if (getAppModel()->getPseudoModel(name))
        ThrowEngineError(XFAError::layoutInUse);
    pseudoModel_ = CreateXFALayoutPseudoModel(*this);
    getAppModel()->addPseudoModel(name, pseudoModel_.get());
    if (isReady)
        pseudoModel_->setReady(true);
}

void XFAFormLayout::removeLayoutPseudoModel()
{
    if (!pseudoModel_)
        return;
    getAppModel()->removePseudoModel(InternAtom("$layout"));
    // The member is null before forgetLayout runs, so nothing reached from there finds the old
    // object through this layout.
    std::exchange(pseudoModel_, nullptr)->forgetLayout();
}

// Pages and their numbers

void XFAFormLayout::addPage(const XFALayoutNode& page, bool isOdd)
{
    if (!page)
        return;
    // The base must have the page first, since findFirstPageNumber reads page area 0, which for
    // the first page is the one just added.
    XFALayoutPass::addPage(page, isOdd);
    timesDamagedWhenClean_.reset();
    const std::int32_t numbered = page->getFormNode()->getInteger(XFATag::numbered);
    counts_.addPage(
        numbered, isOdd, counts_.needsFirstNumber(numbered) ? findFirstPageNumber(*this) : 0);
}

void XFAFormLayout::removeLastPage()
{
    // Whether the last page is odd can only be asked while the base still has it, so the counts go
    // first.
    counts_.removeLastPage(getPageCount() > 0 && isOddPage(getPageCount() - 1));
    XFALayoutPass::removeLastPage();
}

void XFAFormLayout::clearPages()
{
    XFALayoutPass::clearPages();
    counts_.clearPages();
}

// What the template brings to be drawn shows the design: an object of the form that states
// something of its own looks different.
bool XFAFormLayout::useRenderProxy(XFANodeImpl& node)
{
    if (!XFALayoutPass::useRenderProxy(node))
        return false;
    constexpr std::array looks{
        XFATag::font, XFATag::border, XFATag::margin, XFATag::para, XFATag::format, XFATag::value};
    // Nodes outside this form keep the proxy that the base allows. A node of the form keeps it
    // only if none of the six looks is stated on the node itself: a field with its own font, for
    // example, is drawn without it.
    return !node.getModel() || node.getModel() != getFormModel()
        || std::ranges::none_of(
            looks, [&](XFATag look) { return node.isPropertySpecified(look, XFAInherit::no); });
}
