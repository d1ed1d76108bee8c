/*
 * Decides which parts of a laid-out form are written again, going by the damage flags on its
 * layout nodes. The render method asks getPageWork what each page needs and hands those with work
 * to renderPage; the overrides for page content, containers and leaves then turn damage into
 * output flags before they call the base class. What an ancestor's damage means for the nodes
 * below it travels in scope_, which each container saves and restores so that its siblings aren't
 * affected. Leaves clear their damage once written.
 */
#include "forms/document/xfa_output/formfields/drivers/af_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/support/form_writing.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/excl_group.h"

#include <optional>

// What a pass writes again. The walk goes over all of a damaged page, since the tree of tags is
// made anew for it, but there is output only where the layout has left damage.

using Node = XFALiveLayoutNodeImpl;

namespace {

// Damage that asks for a node's look to be drawn again. A move is left out, since it only changes
// the place.
constexpr unsigned ownDamage
    = Node::FullRenderDamage | Node::LocalRenderDamage | Node::ValueRenderDamage;

// A node that has merely moved doesn't count by itself, but a direct child with damage makes its
// parent count.
bool hasDamage(Node& node)
{
    return node.hasRenderDamage(ownDamage)
        || std::ranges::any_of(node.children(),
            [](XFALayoutNodeImpl* child) { return Node::of(*child).isRenderDamaged(true); });
}

}

bool AFDriver::render(XFALayout& layout)
{
    // Lives until the return, so that endRenderPass still runs under it.
    const FormWriting writing(getPdfDocument());
    layout_ = &layout;
    scope_ = {};
    setAppearanceFlags(true, true);
    beginRenderPass();
    auto* const pass = dynamic_cast<XFAFormLayout*>(&layout);
    // Puts keepsPages back on every way out, exceptions included. The old value is captured here,
    // before it is set to true below. Layouts of another class leave pass null and have no such
    // flag.
    const AtEnd end([&, before = pass && pass->keepsPages] {
        if (pass)
            pass->keepsPages = before;
    });
    if (pass)
        pass->keepsPages = true;
    const std::size_t count = layout.getPageCount();
    for (std::size_t i = 0; i < count; ++i) {
        const XFALayoutNode held = layout.getPage(i);
        Node& page = Node::of(*held);
        const PageWork work = getPageWork(page, i);
        if (work == PageWork::none)
            continue;
        isContentDue_ = work == PageWork::content;
        // Read by renderPageContent: a page that is only due a frame still goes through
        // renderPage, but its content is skipped.
        renderPage(layout, i, i + 1, count);
        // Cleared only now, since getPageWork needs the flag to let a new page outside the range
        // through.
        page.setRenderDamage(Node::NewRenderNode, false);
    }
    return endRenderPass();
}

AFDriver::PageWork AFDriver::getPageWork(Node& page, std::size_t index)
{
    // The end is exclusive: with firstPage_ 2 and endOfPages_ 5, the indexes 2, 3 and 4 are due.
    // Outside of them a damaged page gets work only if it is new, and then just its frame.
    const bool isDue = index >= firstPage_ && index < endOfPages_;
    if (!page.isRenderDamaged() || (!isDue && !page.hasRenderDamage(Node::NewRenderNode)))
        return PageWork::none;
    // Marks a page that gets only a frame as blank, and takes the mark away when its content is
    // due.
    page.setRenderDamage(Node::BlankRenderDamage, !isDue);
    return isDue ? PageWork::content : PageWork::frame;
}

void AFDriver::renderPageContent(XFALayoutNodeImpl& layoutNode)
{
    if (!isContentDue_)
        return;
    Node& page = Node::of(layoutNode);
    // The order is one of precedence: full damage makes the other two irrelevant, and a move comes
    // before reuse, so at most one of these flags is set for a page.
    if (page.hasRenderDamage(Node::FullRenderDamage))
        scope_.all = true;
    else if (page.hasRenderDamage(Node::TranslateRenderDamage))
        scope_.movedFields = true;
    else if (page.hasRenderDamage(Node::SemiFullPageRenderDamage))
        scope_.isReusedPage = true;
    PDFRDriverBase::renderPageContent(layoutNode);
    scope_ = {};
    pageWritten(page);
}

// Each child sets the output as it needs it. What comes after them is again their parent's.
void AFDriver::renderChildren(XFALayoutNodeImpl& parent)
{
    const bool hasOutput = wantsSpeakText(), drawsLooks = wantsAppearance();
    // Each button of a group would go through all others.
    std::optional<ButtonStatesBatch> buttons;
    // The batch lasts past the walk over the buttons, until this method returns. The group's value
    // is fetched once here for all of them.
    if (auto* const group = castObject<XFAExclGroupImpl>(parent.getFormNode().get())) {
        buttons.emplace();
        scope_.chosen = group->getItemValue();
    }
    PDFRDriverBase::renderChildren(parent);
    setAppearanceFlags(hasOutput, drawsLooks);
}

void AFDriver::renderContainerNode(XFALayoutNodeImpl& layoutNode)
{
    Node& node = Node::of(layoutNode);
    const Scope outer = scope_;
    // Outside a reused page, or with full damage of its own, a container follows plain
    // inheritance: its full damage goes down to everything below, and full scope from above marks
    // the container.
    if (!scope_.isReusedPage || node.hasRenderDamage(Node::FullRenderDamage)) {
        if (node.hasRenderDamage(Node::FullRenderDamage))
            scope_.all = true;
        else if (scope_.all)
            node.setRenderDamage(Node::FullRenderDamage);
    } else if (!node.hasRenderDamage(Node::ParentChangedRenderDamage)) {
        // On a reused page, a container without ParentChangedRenderDamage counts as new there and
        // is written in full, unless an ancestor has already set onlyDamaged.
        if (!scope_.onlyDamaged)
            node.setRenderDamage(Node::FullRenderDamage);
    } else if (hasDamage(node)) {
        markForRewriting(node);
        node.setRenderDamage(Node::ParentChangedRenderDamage);
    } else {
        // Neither the container nor its direct children have changed, so nodes below it aren't
        // taken for new ones and need damage of their own to be written.
        scope_.onlyDamaged = true;
    }
    if (node.hasRenderDamage(Node::TranslateRenderDamage)
        && !node.hasRenderDamage(Node::FullRenderDamage))
        scope_.movedFields = true;

    // One that has only moved looks as before.
    const bool drawsLook = scope_.all || node.hasRenderDamage(ownDamage)
        || !node.hasRenderDamage(Node::TranslateRenderDamage | Node::ReservedRenderDamage);
    // With only TranslateRenderDamage and no full scope, this passes true and false: there is
    // output, but the look isn't drawn again.
    setAppearanceFlags(node.isRenderDamaged() || scope_.all, drawsLook);
    PDFRDriverBase::renderContainerNode(layoutNode);
    scope_ = outer;
}

void AFDriver::renderLeafNode(XFALayoutNodeImpl& layoutNode)
{
    Node& node = Node::of(layoutNode);
    node.resolveLayoutProxy();
    if (node.hasRenderDamage(Node::ParentChangedRenderDamage) && hasDamage(node)) {
        markForRewriting(node);
        node.setRenderDamage(Node::ParentChangedRenderDamage);
    }
    // The same rule as for containers: on a reused page, a leaf without ParentChangedRenderDamage
    // is new to it, unless it stands below a container that was kept.
    const bool isNewHere = scope_.isReusedPage && !scope_.onlyDamaged
        && !node.hasRenderDamage(Node::ParentChangedRenderDamage);
    if (scope_.all || isNewHere)
        node.setRenderDamage(Node::FullRenderDamage);
    else if (scope_.movedFields && IsXFAKindOf(node.getFormNode(), classField))
        node.setRenderDamage(Node::ParentTranslateRenderDamage);
    if (!node.hasRenderDamage(Node::FullRenderDamage) && mustRegenerateLeaf(node))
        node.setRenderDamage(Node::FullRenderDamage);

    // Taken before the base call, so that clearing the damage afterwards goes by what decided the
    // output.
    const bool isWritten = node.isRenderDamaged();
    setAppearanceFlags(isWritten, true);
    PDFRDriverBase::renderLeafNode(layoutNode);
    if (isWritten)
        node.clearRenderDamage(false);
}

// Callers set ParentChangedRenderDamage again afterwards, because the flags are cleared here and
// that one would otherwise be lost.
void AFDriver::markForRewriting(Node& node)
{
    node.clearRenderDamage(true);
    node.markNewSubtree();
}

// Opens a level of its own for the container's children, where tagUndrawnObject only adds to the
// current one.
void AFDriver::tagUndrawnContainer(XFALayoutNodeImpl& node)
{
    tags.currentElement = getNodeStructElement(node);
    tags.openLevel(&node, tags.currentElement);
    if (GetXFATag(node.getFormNode()) == XFATag::exclGroup) // whose caption is content
        onUndrawnObjectTagged(node);
}

// The last call is made whether or not an element was added to the tags.
void AFDriver::tagUndrawnObject(XFALayoutNodeImpl& node)
{
    if (tags.isOn && getTargetVersion() >= 160) {
        tags.currentElement = getNodeStructElement(node);
        tags.addToLevel(node, tags.currentElement);
    }
    onUndrawnObjectTagged(node);
}
