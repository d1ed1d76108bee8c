/*
 * Keeps a tree of host objects in step with the laid-out form. Attaching the document comes first,
 * since it creates the root and notes the document without which a rebuild returns at once. A
 * rebuild has XFAAccessibleTree fill the map in State, and the lookups by node, part, entry or
 * link all read that same map. The signature update bypasses the map and writes to the object it
 * is given.
 */
#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"

#include "forms/document/xfa_form/accessibility/accessible_tree.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/engine/base/at_end.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "pellumo/api/pelu_support.h"

using Desc = AccessibleObjectDesc;

struct piXFAAccessibilityTagger::State {
    // The objects below go before the root they hang from, which has to be destroyed by hand.
    ~State()
    {
        objects.clear();
        if (root)
            Access.destroyAccessibleObject(root);
    }
    // Created on first demand. Without the host's table it stays null, and the next call tries
    // again.
    AccessibleObject getRoot()
    {
        if (!root && PeluSupport.isTableAvailable(AccessTable::routines))
            root = Access.createDocumentObject();
        return root;
    }
    // The state is written as a whole, so it is read first to keep the other bits. A bit that is
    // both removed and added ends up set.
    void changeRootState(std::uint32_t added, std::uint32_t removed) const
    {
        Desc record;
        record.mask = Desc::stateField;
        Access.getObjectProperties(root, &record);
        record.state = (record.state & ~removed) | added;
        Access.setObjectProperties(root, &record);
    }

    // Null for a null node.
    AccessibleObject find(
        const XFALayoutNodeImpl* node, XFAAccessiblePart part, std::size_t index = 0) const
    {
        return node ? objects.find(XFAAccessibleKey(*node, part, index)) : nullptr;
    }

    XFAAccessibleObjects objects;
    AccessibleObject root = nullptr;
    PDDoc document = nullptr;
    bool isComplete = false;
    bool isBuilding = false;
};

piXFAAccessibilityTagger::piXFAAccessibilityTagger(XFAFormLayout& layout, piDocumentContext& form)
    : layout_(layout)
    , form_(form)
    , state_(std::make_unique<State>())
{
}

piXFAAccessibilityTagger::~piXFAAccessibilityTagger() = default;

void piXFAAccessibilityTagger::attachDocument(PDDoc document)
{
    if (!form_.loading().isViewAttached || !state_->getRoot())
        return;
    AccessibleDocumentRecord record;
    record.document = document;
    Access.attachDocument(state_->root, &record);
    state_->document = document;
}

void piXFAAccessibilityTagger::rebuild(bool isForced)
{
    enum Mode : std::uint8_t { wholeDocument = 0, pageByPage = 1 };
    // Cleared before the build, so that a forced one that throws leaves the mark off and the next
    // call builds again.
    state_->isComplete &= !isForced;
    // A script that decides about the order may bring about another layout.
    if (!state_->document || state_->isBuilding)
        return;
    // Page by page, isComplete is not asked: each call builds the page that was set last.
    const std::uint8_t mode = Access.getDocumentMode(state_->document);
    if (mode > pageByPage || (mode == wholeDocument && state_->isComplete))
        return;
    if (mode == wholeDocument)
        page_ = XFATraversalService::allPages;

    // Runs on a throw, too; otherwise one failed build would block all later ones.
    const AtEnd end([this] { state_->isBuilding = false; });
    state_->isBuilding = true;
    state_->changeRootState(Desc::busy, 0);
    state_->objects.beginBuild();
    XFAAccessibleTree(layout_, form_, view_, state_->objects).build(state_->root, page_);
    // Not reached when the build throws: outdated objects then wait for the next build that
    // succeeds.
    state_->objects.dropStale();
    state_->isComplete = true;
    state_->changeRootState(form_.isInteractiveForm() ? Desc::noState : Desc::readOnly, Desc::busy);
    Access.raiseAccessibilityEvent(AccessibilityEvent::documentBuilt, state_->root);
}

void piXFAAccessibilityTagger::announceDocument()
{
    if (const AccessibleObject root = state_->getRoot())
        Access.raiseAccessibilityEvent(AccessibilityEvent::actionsFollow, root);
}

AccessibleObject piXFAAccessibilityTagger::findObjectForNode(const XFALayoutNodeImpl* node) const
{
    return state_->find(node, XFAAccessiblePart::whole);
}

AccessibleObject piXFAAccessibilityTagger::findPart(const XFALayoutNodeImpl* node, Part part) const
{
    return state_->find(
        node, part == Part::list ? XFAAccessiblePart::list : XFAAccessiblePart::textEntry);
}

AccessibleObject piXFAAccessibilityTagger::findObjectForItem(
    std::uint32_t nodeId, std::size_t index) const
{
    // The temporary reference lasts until find has returned, so the bare pointer is good for that
    // long.
    return state_->find(layout_.findNodeById(nodeId).get(), XFAAccessiblePart::item, index);
}

AccessibleObject piXFAAccessibilityTagger::findObjectForLink(
    std::uint32_t nodeId, std::size_t position) const
{
    return state_->find(layout_.findNodeById(nodeId).get(), XFAAccessiblePart::link, position);
}

std::optional<std::uint32_t> piXFAAccessibilityTagger::getNodeIdOfObject(
    AccessibleObject object) const
{
    return state_->objects.findNodeId(object);
}

void piXFAAccessibilityTagger::updateSignatureObject(
    PDAnnot annotation, AccessibleObject object) const
{
    XFAAccessibleDescription description{.state = Desc::focusable};
    DescribeSignatureWidget(form_.getDocument(), annotation, description);
    // The record only points to these texts, so they must live until the host has been called.
    const std::string name = ToHostAccessText(description.name);
    const std::string value = ToHostAccessText(description.value);
    Desc record;
    record.mask = Desc::roleField | Desc::stateField | Desc::nameField | Desc::valueField;
    record.role = Desc::signature;
    record.state = description.state;
    record.name = name.c_str();
    record.value = value.c_str();
    Access.setObjectProperties(object, &record);
}
