/*
 * Makes the nodes and boxes for a form's objects, and renews boxes in place when values change
 * after the pages are made. For a draw or field that may share, createLayoutNode asks
 * findSharedBox for the box kept under its template node, and builds and offers one of its own if
 * that doesn't fit. The refresh walks each page from the children up and puts new boxes into nodes
 * that stay where they are, handing the rest of a split text on from piece to piece.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/nodes/form_layout_node.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/containers/page_area.h"

#include <utility>

// Layouts that nothing mirrors make new nodes in each pass, but the objects of one template node
// share a box as long as they show the same.
namespace {

constexpr std::size_t maxSharedBoxes = 1000; // then they all go

// Climbs until it meets a content area, so what flows inside one doesn't count, although a page
// area stands above that too.
bool isOnPageArea(const XFANodeImpl& formNode)
{
    for (const XFANodeImpl* node = &formNode; node && node->getTag() != XFATag::contentArea;
         node = node->getParent())
        if (node->getParent() && node->getParent()->getTag() == XFATag::pageArea)
            return true;
    return false;
}

// Long texts are shared only where each object is likely to have the same.
bool mayShareBox(XFANodeImpl& formNode)
{
    const bool isField = formNode.isKindOf(classFormField);
    if ((!isField && formNode.getTag() != XFATag::draw)
        || (formNode.getParent() && IsXFARow(*formNode.getParent()))
        || GetXFATag(PeekXFAChoice(&formNode, XFATag::value)) == XFATag::image)
        return false;
    constexpr std::size_t shortText = 10;
    // A field with 10 characters still shares by this test; with 11 it needs a global binding or a
    // place on the page area.
    if (!isField || static_cast<XFAFieldImpl&>(formNode).getRawValueText().length() <= shortText)
        return true;
    XFANodeImpl* const binding = formNode.peekElement(XFATag::bind);
    return (binding && binding->getEnum<XFAMatch>(XFATag::match) == XFAMatch::global)
        || isOnPageArea(formNode);
}

}

// Expects what mayShareBox let through, as whatever isn't a draw is cast to a form field. A draw
// is compared by its script flag alone, a field also by its text.
XFABoxModel XFAFormLayout::findSharedBox(XFANodeImpl& formNode)
{
    const auto shared = boxes_.find(GetXFATemplateNode(formNode));
    if (shared == boxes_.end() || shared->second->hasResolvedReferences())
        return {};
    if (auto* const draw = castObject<XFADrawImpl>(&formNode))
        return draw->isModifiedByScript ? XFABoxModel() : shared->second;
    auto& field = static_cast<XFAFormFieldImpl&>(formNode);
    if (field.isModifiedByScript || !shared->second->hasTextContent()
        || shared->second->getContentText("plain") != field.getRawValueText())
        return {};
    if (!shared->second->isSplitPiece())
        return shared->second;
    // It has to go: try_emplace in createLayoutNode doesn't replace an entry, so this box would
    // otherwise keep its successor out.
    boxes_.erase(shared);
    return {};
}

XFALayoutNode XFAFormLayout::createLayoutNode(XFANodeImpl& formNode)
{
    const auto createBox = [&](XFANodeImpl& node) {
        return CreateXFABoxModel(node, getLayoutEnv(), useRenderProxy(node));
    };
    // The design stays a pattern: each call has the form model create another page area, and the
    // node refers to that one.
    if (auto* const design = castObject<XFAPageAreaImpl>(&formNode)) {
        const xqRef<XFAPageAreaImpl> pageArea = getFormModel()->createPageArea(*design);
        return createLayoutNodeWithBoxModel(*pageArea, createBox(*pageArea));
    }
    const bool isShared = mayShareBox(formNode);
    XFABoxModel box = isShared ? findSharedBox(formNode) : XFABoxModel();
    if (!box) {
        box = createBox(formNode);
        if (isShared && box) {
            // Tested before the insertion, so the map can hold 1001 boxes, and the next one to be
            // kept empties it first. Nodes made earlier hold on to their own boxes.
            if (boxes_.size() > maxSharedBoxes)
                boxes_.clear();
            if (auto* const content = box.as<XFABoxModelContentImpl>())
                content->getTextRegion(); // stays as it is, whatever the first object shows later
            // With an entry there already, the new box serves this node only, and later objects
            // are still compared with the older one.
            boxes_.try_emplace(GetXFATemplateNode(formNode), box);
        }
    }
    return createLayoutNodeWithBoxModel(formNode, std::move(box));
}

XFALayoutNode XFAFormLayout::createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box)
{
    return new XFAFormLayoutNodeImpl(formNode, std::move(box));
}

// Runs no pass, and answers true even if no node needed a new box.
bool XFAFormLayout::updateIncrementally()
{
    hasLayoutChanged = true;
    XFAFormLayout::refreshDirtyPages();
    return true;
}

void XFAFormLayout::refreshDirtyPages()
{
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        refreshNode(*page);
}

// Places and sizes stay: nothing moves to another page before the next full pass.
void XFAFormLayout::refreshNode(XFALayoutNodeImpl& node)
{
    for (XFALayoutNodeImpl* child : node.children())
        refreshNode(*child);
    const XFABoxModel before = node.getBoxModel();
    // Later pieces are left to the loop below, which starts from the first; on their own they
    // would each begin the text again.
    const bool isLeaf = !node.getFirstChild() && !node.getPreviousPiece();
    // A box with resolved references is renewed even when its node is clean, since the change may
    // lie in what it refers to.
    if (!isLeaf || !before || (!node.isDirty(false) && !before->hasResolvedReferences()))
        return;
    const xqMeasurement width = node.getWidth(), height = node.getHeight();
    XFANodeImpl& formNode = *node.getFormNode();
    XFABoxModel box = CreateXFABoxModel(formNode, getLayoutEnv(), useRenderProxy(formNode));
    if (node.isInTableRow())
        box->setSize(width, height);
    node.setBoxModel(box);
    // The split leaves this piece its height and returns the rest. With pieces 60 and 40 high, the
    // first keeps 60 and the second is given what is left over.
    if (node.getNextPiece()) {
        box->setWidth(width);
        box = box->split(height);
    }
    for (XFALayoutNodeImpl* piece = node.getNextPiece(); piece; piece = piece->getNextPiece()) {
        const xqMeasurement pieceWidth = piece->getWidth(), pieceHeight = piece->getHeight();
        // The new text ended in an earlier piece. This node remains, but gets no new box.
        if (!box) {
            if (piece->getBoxModel())
                piece->getBoxModel()->resetLayout();
            continue;
        }
        const XFABoxModel own = std::exchange(box, {});
        piece->setBoxModel(own);
        if (piece->getNextPiece()) {
            own->setWidth(pieceWidth);
            box = own->split(pieceHeight);
        } else {
            // The last piece isn't split: it takes all that is left, at the size it had, however
            // long the text has become.
            own->setSize(pieceWidth, pieceHeight);
        }
        piece->clearDirty(false);
    }
    node.clearDirty(false);
}
