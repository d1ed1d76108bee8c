/*
 * Takes a layout through its pages and nodes, depth first, and leaves the drawing to hooks: begin
 * and end for pages and containers, one call for a leaf. The walk itself only keeps the stack of
 * absolute origins and the records of the enclosing objects, both through Scope, which undoes them
 * in reverse order. A pass runs from beginRenderPass over each page to endRenderPass, and logOnce
 * keeps repeated troubles from filling the log.
 */
#include "forms/document/xfa_output/base/renderer.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/page_area.h"

// An origin, and with an object its container record, for as long as something is drawn there.
class Renderer::Scope {
public:
    // The origin is pushed before the record, so pushState already sees where the object stands.
    Scope(Renderer& renderer, const xqMeasurePoint& position, XFANodeImpl* object = nullptr)
        : renderer_(renderer)
        , hasState_(object)
    {
        renderer_.pushOrigin(position);
        if (object)
            renderer_.pushState(*object);
    }
    ~Scope()
    {
        // Only a scope made with an object owns a record; that of the content area within a
        // container must leave the container's in place.
        if (hasState_)
            renderer_.popState();
        renderer_.popOrigin();
    }
    Scope(const Scope&) = delete;

private:
    Renderer& renderer_;
    bool hasState_;
};

// The messenger may be null; then nothing is logged, but what can't be drawn is still thrown.
Renderer::Renderer(XFALogMessenger messenger)
    : messenger_(std::move(messenger))
{
}

Renderer::~Renderer() = default;

bool Renderer::render(XFALayout& layout)
{
    beginRenderPass();
    const std::size_t count = layout.getPageCount();
    for (std::size_t i = 0; i < count; ++i)
        renderPage(layout, i, i + 1, count);
    return endRenderPass();
}

void Renderer::renderPage(
    XFALayout& layout, std::size_t index, std::size_t number, std::size_t count)
{
    // Set even if the page turns out to be missing, so layout_ is the layout of the last call and
    // not of the last page drawn.
    layout_ = &layout;
    const XFALayoutNode node = layout.getPage(index);
    if (!node)
        return;
    XFAPageAreaImpl* pageArea = layout.getPageArea(index);
    const XFARenderedPage page{.node = node,
        .pageArea = pageArea,
        .width = layout.getPageWidth(index),
        .height = layout.getPageHeight(index),
        .orientation = pageArea ? pageArea->getOrientation() : XFAOrientation::portrait,
        .number = number ? number : index + 1,
        .count = count ? count : layout.getPageCount()};

    const Scope scope(*this, node->getPosition() + getPageOffset());
    beginPage(page);
    renderPageContent(*node);
    endPage(page);
}

void Renderer::renderChildren(XFALayoutNodeImpl& parent)
{
    for (XFALayoutNodeImpl* child : parent.children())
        renderNode(*child);
}

// Draws and fields are asked for first, so they take the leaf's way even if they count as
// containers as well. Anything that is neither a leaf, a container nor extras ends the whole pass
// with an exception; the scopes on the way out clear both stacks.
void Renderer::renderNode(XFALayoutNodeImpl& node)
{
    const XFANode& formNode = node.getFormNode();
    if (formNode->isKindOf(classDraw) || formNode->isKindOf(classField)) {
        renderLeafNode(node);
    } else if (formNode->isContainer()) {
        if (formNode->getModel())
            renderContainerNode(node);
    } else if (formNode->getTag() != XFATag::extras) {
        const xqMessage message(OutputError::cannotBeDrawn);
        if (messenger_)
            messenger_->sendMessage(xqRef(new XFALogMessageImpl(message, 6)));
        ThrowEngineMessage(message);
    }
}

void Renderer::renderContainerNode(XFALayoutNodeImpl& node)
{
    using Hook = void (Renderer::*)(XFALayoutNodeImpl&, const xqMeasurePoint&);
    struct Kind {
        XFATag tag;
        Hook begin, end;
    };
    // Pairs each tag with its two hooks, so that a begin can't be called without the matching end.
    // Other containers are walked without hooks.
    static constexpr Kind kinds[]
        = {{XFATag::subform, &Renderer::beginSubform, &Renderer::endSubform},
            {XFATag::contentArea, &Renderer::beginContentArea, &Renderer::endContentArea},
            {XFATag::area, &Renderer::beginArea, &Renderer::endArea},
            {XFATag::exclGroup, &Renderer::beginExclGroup, &Renderer::endExclGroup}};

    XFANodeImpl& formNode = *node.getFormNode();
    const Kind* kind = std::ranges::find(kinds, formNode.getTag(), &Kind::tag);
    // All hooks depend on wantsContainers, so a renderer that wants none gets only leaves, still
    // at their right places.
    if (kind == std::end(kinds) || (kind->tag == XFATag::subform && !formNode.getParent())
        || !wantsContainers())
        kind = nullptr; // the form's root is no subform of anything

    const xqMeasurePoint parentOrigin = getCurrentOrigin();
    const Scope scope(*this, node.getPosition(), &formNode);
    const xqMeasurePoint origin = getCurrentOrigin();
    if (kind)
        (this->*kind->begin)(node, origin);
    // Drawn before the children, so that a container's border and fill lie under what it contains.
    if (wantsContainers())
        drawContainerNode(node, origin, parentOrigin);
    {
        // Adds the insets for the children only: with a container at 15,15 and insets of 2 and 3,
        // they count from 17,18, while the end hook still gets 15,15.
        const Scope content(*this, node.getContentExtent().getTopLeft());
        renderChildren(node);
    }
    if (kind)
        (this->*kind->end)(node, origin);
}

void Renderer::renderLeafNode(XFALayoutNodeImpl& node)
{
    // Taken before the scope moves the origin, as drawLeafNode wants both the leaf's place and
    // that of its parent.
    const xqMeasurePoint parentOrigin = getCurrentOrigin();
    const Scope scope(*this, node.getPosition(), node.getFormNode().get());
    drawLeafNode(node, getCurrentOrigin(), parentOrigin);
}

void Renderer::pushOrigin(const xqMeasurePoint& position)
{
    origins_.push_back(origins_.empty() ? position : origins_.back() + position);
}

// Returns the origin that ends here. With an empty stack it gives the zero point and changes
// nothing.
xqMeasurePoint Renderer::popOrigin()
{
    const xqMeasurePoint origin = getCurrentOrigin();
    if (!origins_.empty())
        origins_.pop_back();
    return origin;
}

xqMeasurePoint Renderer::getCurrentOrigin() const
{
    return origins_.empty() ? xqMeasurePoint() : origins_.back();
}

void Renderer::logOnce(const xqMessage& message, std::int32_t severity, const XFANode& about)
{
    // Keyed by the message number and this very node, so two rows of a table are told separately.
    // The messenger is tested first, and so nothing is marked as sent while there is none.
    if (!messenger_ || !logged_.try_emplace({message.getId(), about.get()}, about).second)
        return;
    messenger_->sendMessage(xqRef(new XFALogMessageImpl(message, severity)));
}
