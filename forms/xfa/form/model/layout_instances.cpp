/*
 * Makes the page sets, page areas and subforms that layout needs during a run, and takes them away
 * again. Instances with a parent are listed in layoutInstances_ in the order of their creation,
 * and initializedInstances_ says how many from its front have been handed to initialize, so the
 * two must change together. currentPageSet_ is where the next page area goes, and where the search
 * for the next page set's parent begins.
 */
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/form_subform.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/model/template_references.h"

namespace {

bool isMadeByLayout(const XFANodeImpl& node)
{
    const XFAInstance* instance = XFAInstance::of(const_cast<XFANodeImpl*>(&node));
    return instance && instance->isMadeByLayout;
}

}

// An instance without a parent isn't listed, so neither initializeNewInstances nor
// discardLayoutInstances reaches it.
XFANode XFAFormModelImpl::createLayoutInstance(XFANodeImpl& design, XFANodeImpl* parent)
{
    const XFANode instance = merge_->addInstance(
        design, parent, design.getTag() != XFATag::pageSet, XFAFormMerge::Repeated::yes);
    if (parent)
        layoutInstances_.push_back(instance);
    return instance;
}

xqRef<XFAPageSetImpl> XFAFormModelImpl::createPageSet(XFAPageSetImpl& design)
{
    XFANodeImpl* parent = currentPageSet_ ? currentPageSet_.get() : getFormRoot();
    // Climbs to the instance of the design's own parent. With B current inside A, a sibling C of B
    // climbs one step to A; a topmost design climbs past the page sets to the node above them.
    while (parent && parent->getTag() == XFATag::pageSet
        && GetXFATemplateNode(*parent) != design.getParent())
        parent = parent->getParent();
    currentPageSet_ = createLayoutInstance(design, parent);
    return static_cast<XFAPageSetImpl*>(currentPageSet_.get());
}

xqRef<XFAPageAreaImpl> XFAFormModelImpl::createPageArea(XFAPageAreaImpl& design)
{
    return static_cast<XFAPageAreaImpl*>(
        merge_->addInstance(design, currentPageSet_.get(), true).get());
}

XFANode XFAFormModelImpl::getLayoutInstance(
    const xqString& reference, XFANodeImpl& parent, bool isDetached)
{
    XFANodeImpl* context = GetXFATemplateNode(parent);
    const XFAProtoableNode design
        = context ? ResolveSubformReference(*context, reference, *context) : nullptr;
    if (!design)
        return nullptr;
    // With this flag, the design's latest user serves again if it has an instance manager, and
    // nothing is made.
    if (hasCompatibilityFlag(XFACompatibilityFlag::overflowTargetAlternate)
        && design->getUserCount() > 0) {
        XFANodeImpl* last = design->getUser(design->getUserCount() - 1);
        if (const XFAInstance* instance = XFAInstance::of(last); instance && instance->getManager())
            return last;
    }
    const Scoped scripted(events_->createsDispatchers, !isDetached);
    return createLayoutInstance(*design, isDetached ? nullptr : &parent);
}

bool XFAFormModelImpl::initializeNewInstances()
{
    const XFAModel held(this);
    bool hasRun = false;
    // Initializing may add instances or forget some, so the size is read anew each round and the
    // count rises before the call.
    while (initializedInstances_ < layoutInstances_.size()) {
        const XFANode instance = layoutInstances_[initializedInstances_++];
        hasRun |= events_->initialize(*instance);
    }
    return hasRun;
}

void XFAFormModelImpl::forgetLayoutInstance(const XFANodeImpl& node)
{
    if (currentPageSet_ == &node)
        currentPageSet_ = nullptr;
    if (node.getTag() != XFATag::pageSet && !isMadeByLayout(node))
        return;
    merge_->setEmptyMerge(false); // it leaves data, which the next of its kind must find
    for (std::size_t place = layoutInstances_.size(); place-- > 0;) {
        if (layoutInstances_[place] == &node) {
            layoutInstances_.erase(layoutInstances_.begin() + static_cast<std::ptrdiff_t>(place));
            // With three of five initialized, erasing place 1 leaves a count of two, so the next
            // to run is still the one that was at place 3.
            initializedInstances_ -= place < initializedInstances_;
            return;
        }
    }
}

void XFAFormModelImpl::discardLayoutInstances()
{
    // Must come before the removal, while the pages still hold their values.
    if (XFANodeImpl* const root = currentPageSet_ ? getFormRoot() : nullptr)
        state_->keepPageValues(*root);
    initializedInstances_ = 0;
    currentPageSet_ = nullptr;
    // The member list is emptied first, so a call of forgetLayoutInstance during the removal finds
    // nothing to erase.
    for (std::vector<XFANode> all = std::exchange(layoutInstances_, {}); !all.empty();
         all.pop_back()) {
        if (all.back()->getParent() && all.back()->getModel())
            all.back()->remove();
        detachNode(*all.back());
    }
}

void XFAFormModelImpl::removeLayoutSubforms(XFANodeImpl& node)
{
    // From the last, which is where the list of them is searched.
    for (std::vector<XFANode> all = node.children().snapshot(); !all.empty(); all.pop_back()) {
        XFANodeImpl& child = *all.back();
        if (child.getTag() == XFATag::subform && isMadeByLayout(child)) {
            // Removing one child may have taken others, or the node itself, out of the form.
            if (node.getModel() && child.getParent()) {
                child.remove();
                detachNode(child);
            }
        } else if (HasMergedChildren(child))
            removeLayoutSubforms(child);
    }
}
