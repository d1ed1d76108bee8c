/*
 * Decides which containers of the template can take new fields, and finds them on the laid-out
 * pages, by a point or in page order. isEditableContainer is the test that both the search through
 * the template and those through the layout rest on. What is found goes out as an expression or
 * node with its rectangle, which toPageRect brings into page space.
 */
#include "forms/document/xfa_form/mirror/field_author.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/layout/nodes/hits.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

xqMeasureRect boxOnPage(const XFALayoutNodeImpl& node)
{
    return OffsetRect(node.getNominalExtent(), node.getAbsolutePosition());
}

}

// The first word about print decides, the node's own or that of the nearest ancestor.
bool piXFAFieldAuthor::showsInAllViews(XFANodeImpl& node) const
{
    // Other words are passed over, so a node with no word about print leaves the decision to its
    // ancestors.
    for (XFANodeImpl* each = &node; each; each = each->getParent())
        if (each->isPropertySpecified(XFATag::relevant))
            for (const xqString& word : SplitIntoWords(each->getText(XFATag::relevant))) {
                if (word == "-print"_xq)
                    return false;
                // Content for print alone counts as shown everywhere only under this flag, and
                // without a template it does not.
                if (word == "print"_xq || word == "+print"_xq)
                    return template_
                        && template_->isCompatibilityFlagSet(XFACompatibilityFlag::legacyPlusPrint);
            }
    return true;
}

bool piXFAFieldAuthor::isEditableContainer(XFANodeImpl& node) const
{
    const XFATag tag = node.getTag();
    const bool isPositioned = tag == XFATag::area
        || (tag == XFATag::subform
            && node.getEnum<XFALayoutStrategy>(XFATag::layout) == XFALayoutStrategy::position);
    // A field in the design of a repeatable container would come again with each instance.
    return isPositioned && !IsInRepeatableContainer(&node) && showsInAllViews(node);
}

bool piXFAFieldAuthor::containsEditableContainer(XFANodeImpl& design) const
{
    if (isEditableContainer(design))
        return true;
    for (XFANodeImpl* child : design.children())
        if (child->getTag() != XFATag::pageSet && containsEditableContainer(*child))
            return true;
    return false;
}

// Depth first, so an outer container is found before those inside it. Page area content is not
// taken itself, but its children are still searched.
XFALayoutNodeImpl* piXFAFieldAuthor::findContainerInLayout(XFALayoutNodeImpl& node) const
{
    if (!node.isPageAreaContent() && isEditableContainer(*node.getFormNode()))
        return &node;
    for (XFALayoutNodeImpl* child : node.children())
        if (XFALayoutNodeImpl* const found = findContainerInLayout(*child))
            return found;
    return nullptr;
}

bool piXFAFieldAuthor::hasEditableContainer() const
{
    return !isDynamic_ || (template_ && containsEditableContainer(*template_));
}

auto piXFAFieldAuthor::findContainerAt(std::int32_t page, const xqMeasurePoint& point) const
    -> Container
{
    XFALayoutHitTest test;
    for (const xqAtom other : {"field"_xa, "draw"_xa, "contentArea"_xa, "exclGroup"_xa})
        test.setClassFilter(other, false);
    form_.getLayout().findNodesAtPoint(static_cast<std::size_t>(page), point, test);
    for (const auto& [node, inside] : test.hits()) {
        const XFANode& container = node->getFormNode();
        if (!isEditableContainer(*container))
            continue;
        // Fields in a subform count x and y from its content corner. With the point at (50, 40)
        // inside the node and that corner at (10, 10), a new field gets (40, 30). An area has
        // nothing to take off.
        const xqMeasurePoint corner = container->getTag() == XFATag::subform
            ? node->getContentExtent().getTopLeft()
            : xqMeasurePoint();
        return {container, inside - corner, boxOnPage(*node)};
    }
    return {};
}

bool piXFAFieldAuthor::getContainerRectAt(
    std::int32_t page, const FixedRect& at, FixedRect& rect) const
{
    // A form that is not dynamic, or an empty rectangle, needs no container here: the answer is
    // true and `rect` keeps its value.
    if (!isDynamic_ || at == FixedRect())
        return true;
    const Container container = findContainerAt(page, fromPageRect(page, at).getTopLeft());
    if (container.node)
        rect = toPageRect(page, container.rect);
    return container.node != nullptr;
}

auto piXFAFieldAuthor::findFirstContainer(std::int32_t page) const -> std::optional<Place>
{
    const XFALayout& layout = form_.getLayout();
    const auto count = static_cast<std::int32_t>(layout.getPageCount());
    // A page out of range counts as the first. The search wraps around, so with three pages and
    // page 2 given, the order is 2, 0, 1.
    const std::int32_t first = page >= 0 && page < count ? page : 0;
    for (std::int32_t i = 0; i < count; ++i) {
        const std::int32_t index = (first + i) % count;
        const XFALayoutNode root = layout.getPage(static_cast<std::size_t>(index));
        if (XFALayoutNodeImpl* const found = root ? findContainerInLayout(*root) : nullptr)
            return placeOf(*found, index);
    }
    return std::nullopt;
}

auto piXFAFieldAuthor::placeOf(XFALayoutNodeImpl& node, std::int32_t page) const -> Place
{
    return {node.getFormNode()->getSOMExpression(model_.get()), toPageRect(page, boxOnPage(node)),
        page};
}
