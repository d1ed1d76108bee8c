/*
 * Walks the laid out pages of a form and calls the driver's hooks for each page, container and
 * leaf. Origins add up on a stack as the walk goes down, so a hook gets absolute positions
 * although nodes store theirs relative to the parent. OriginScope keeps that stack and the
 * container records in step with the recursion, also when an exception ends it. Every pass is
 * enclosed by beginRenderPass and endRenderPass, whose result is the result of render.
 */
#include "forms/document/xfa_output/base/device_driver.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/page_area.h"

// An origin, and with an object its container record, for as long as something is drawn there.
class DeviceDriver::OriginScope {
public:
    OriginScope(DeviceDriver& driver, const xqMeasurePoint& position, XFANodeImpl* object = nullptr)
        : driver_(driver)
        , hasState_(object)
    {
        std::vector<xqMeasurePoint>& origins = driver_.origins_;
        // Stores the sum and not the step: 5,5 inside 17,18 becomes 22,23, and leaving needs no
        // subtraction.
        origins.push_back(origins.empty() ? position : origins.back() + position);
        if (object)
            driver_.pushState(*object);
    }
    ~OriginScope()
    {
        // Without an object no record was pushed, and popping one would take that of the enclosing
        // object.
        if (hasState_)
            driver_.popState();
        driver_.origins_.pop_back();
    }
    // A copy would pop the same entries a second time.
    OriginScope(const OriginScope&) = delete;

private:
    DeviceDriver& driver_;
    bool hasState_;
};

bool DeviceDriver::render(XFALayout& layout)
{
    beginRenderPass();
    const std::size_t count = layout.getPageCount();
    for (std::size_t i = 0; i < count; ++i)
        renderPage(layout, i, i + 1, count);
    return endRenderPass();
}

// The index counts from 0 and the number from 1. A number or count of 0 asks for the layout's own,
// so index 2 with number 0 is page 3. An index without a page draws nothing and calls no hook.
void DeviceDriver::renderPage(
    XFALayout& layout, std::size_t index, std::size_t number, std::size_t count)
{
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

    // Lives until after endPage, so that both page hooks see the page's origin.
    const OriginScope scope(*this, node->getPosition() + getPageOffset());
    beginPage(page);
    renderPageContent(*node);
    endPage(page);
}

void DeviceDriver::renderChildren(XFALayoutNodeImpl& parent)
{
    for (XFALayoutNodeImpl* child : parent.children())
        renderNode(*child);
}

void DeviceDriver::renderNode(XFALayoutNodeImpl& node)
{
    const XFANode& formNode = node.getFormNode();
    if (formNode->isKindOf(classDraw) || formNode->isKindOf(classField)) {
        renderLeafNode(node);
    } else if (formNode->isContainer()) {
        // A container without a model is passed over with all that is in it.
        if (formNode->getModel())
            renderContainerNode(node);
    } else if (formNode->getTag() != XFATag::extras) {
        // Told to the messenger and thrown as well, so the log has it even if a caller catches the
        // exception. Extras hold nothing to draw and pass silently.
        const xqMessage message(OutputError::cannotBeDrawn);
        if (messenger_)
            messenger_->sendMessage(xqRef(new XFALogMessageImpl(message, 6)));
        ThrowEngineMessage(message);
    }
}

void DeviceDriver::renderContainerNode(XFALayoutNodeImpl& node)
{
    using Hook = void (DeviceDriver::*)(XFALayoutNodeImpl&, const xqMeasurePoint&);
    struct Kind {
        XFATag tag;
        Hook begin, end;
    };
    static constexpr Kind kinds[]
        = {{XFATag::subform, &DeviceDriver::beginSubform, &DeviceDriver::endSubform},
            {XFATag::contentArea, &DeviceDriver::beginContentArea, &DeviceDriver::endContentArea},
            {XFATag::area, &DeviceDriver::beginArea, &DeviceDriver::endArea},
            {XFATag::exclGroup, &DeviceDriver::beginExclGroup, &DeviceDriver::endExclGroup}};

    XFANodeImpl& formNode = *node.getFormNode();
    const Kind* kind = std::ranges::find(kinds, formNode.getTag(), &Kind::tag);
    // Without a kind the begin and end hooks are left out, but the children are still drawn, and
    // so is the container itself if the driver wants containers.
    if (kind == std::end(kinds) || (kind->tag == XFATag::subform && !formNode.getParent())
        || !wantsContainers())
        kind = nullptr; // the form's root is no subform of anything

    // Has to be read before the scope below, which makes the node's own origin the current one.
    const xqMeasurePoint parentOrigin = getCurrentOrigin();
    const OriginScope scope(*this, node.getPosition(), &formNode);
    const xqMeasurePoint origin = getCurrentOrigin();
    if (kind)
        (this->*kind->begin)(node, origin);
    if (wantsContainers())
        drawContainerNode(node, origin, parentOrigin);
    {
        // The children start at the content extent, inside the insets. The block ends this origin
        // before the end hook runs, which so finds the same state as the begin hook.
        const OriginScope content(*this, node.getContentExtent().getTopLeft());
        renderChildren(node);
    }
    if (kind)
        (this->*kind->end)(node, origin);
}

void DeviceDriver::renderLeafNode(XFALayoutNodeImpl& node)
{
    const xqMeasurePoint parentOrigin = getCurrentOrigin();
    // A leaf gets a record, too, so that questions about its presence and access are answered for
    // itself.
    const OriginScope scope(*this, node.getPosition(), node.getFormNode().get());
    drawLeafNode(node, getCurrentOrigin(), parentOrigin);
}

xqMeasurePoint DeviceDriver::getCurrentOrigin() const
{
    return origins_.empty() ? xqMeasurePoint() : origins_.back();
}

void DeviceDriver::logOnce(const xqMessage& message, std::int32_t severity, const XFANode& about)
{
    const XFANode design = about ? GetXFATemplateNode(*about) : nullptr;
    const XFANode& lasting = design ? design : about; // rows and pages come and go
    // Keyed by message and design node, so ten rows made from one template row are told once.
    // Without a messenger nothing is noted, and the message can still be sent later. Messages
    // about no node are told once for each number.
    if (!messenger_ || !logged_.try_emplace({message.getId(), lasting.get()}, lasting).second)
        return;
    messenger_->sendMessage(xqRef(new XFALogMessageImpl(message, severity)));
}
