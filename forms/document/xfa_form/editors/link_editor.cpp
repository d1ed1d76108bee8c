/*
 * Makes the links in draws and in field captions reachable by pointer and keyboard, and opens
 * them. The editor first decides whether a layout node can hold such text, then finds the text
 * region and lends it to a link widget from setup until deactivation. The widget keeps track of
 * the current link and reports it to assistive technology; when it is followed, onAction passes
 * the target to the manager.
 */
#include "forms/document/xfa_form/editors/link_editor.h"

#include "forms/document/xfa_form/accessibility/accessibility_tagger.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/host/resources/cursors.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/captioned_box.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"

namespace {

// Tells assistive technology which link has become the current one.
class piLinkWidget final : public xqLinkWidget {
public:
    explicit piLinkWidget(XFAClientManager& manager)
        : manager_(manager)
    {
    }

    void setLink(xqStyleAnchor* link) override
    {
        xqLinkWidget::setLink(link);
        const piXFAAccessibilityTagger* const tagger
            = manager_.getDisplay().getAccessibilityTagger();
        const XFALayoutNode node = manager_.getFocusLayoutNode();
        const auto* const laidOut = dynamic_cast<const XFALiveLayoutNodeImpl*>(node.get());
        // Raising the event takes a link, a tagger and a live layout node, whose id the tagger
        // searches by. Losing the current link is therefore not announced.
        if (!link || !tagger || !laidOut)
            return;
        constexpr std::int32_t focusChanged = 32773;
        // The index at which the anchor starts tells apart several links in the same node.
        if (const AccessibleObject object = tagger->findObjectForLink(
                laidOut->getNodeId(), GetAnchorRange(link).getStart().getIndex()))
            Access.raiseAccessibilityEvent(focusChanged, object);
    }

private:
    XFAClientManager& manager_;
};

}

bool piXFALinkEditor::handlesNode(const XFALayoutNode& node) const
{
    // One return serves two cases: no node gives false, and a draw gives true whatever it
    // contains. Whether there are links in it is asked elsewhere.
    if (!node || GetXFATag(node->getFormNode()) == XFATag::draw)
        return node != nullptr;
    XFANodeImpl* const widget = GetUIWidget(node);
    if (!widget || widget->getTag() == XFATag::button
        || (widget->getTag() == XFATag::exObject
            && widget->getText(XFATag::classId) == xfaSWFPlayerClassId))
        return false;
    XFANodeImpl* const caption = PeekXFAPath(node->getFormNode(), {XFATag::caption});
    // The caption must have exData as its value; a field without a caption, or with another kind
    // of content in it, is refused.
    XFANodeImpl* const text = caption ? PeekXFAChoice(caption, XFATag::value) : nullptr;
    return text && text->getTag() == XFATag::exData;
}

bool piXFALinkEditor::acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    const bool isTab
        = activation.kind == xqWidgetActivation::keyboard && activation.key == WidgetKeys::tab;
    // These activations ask whether the node has link text at all, so that tabbing does not stop
    // at a draw without links. The others follow the rules of the base class.
    if (isTab || activation.kind == xqWidgetActivation::none
        || activation.kind == xqWidgetActivation::other)
        return handlesNode(node) && hasLinkText(node);
    return XFAClientEditor::acceptsEvent(node, activation);
}

XFAHitArea piXFALinkEditor::getActiveArea(const XFALayoutNode& node) const
{
    // In a draw the content itself is the text with the links, while in a field only the caption
    // is, and the part where the value is entered stays out of it.
    return node && GetXFATag(node->getFormNode()) == XFATag::draw ? XFAHitArea::widget
                                                                  : XFAHitArea::caption;
}

xqTextRegion* piXFALinkEditor::getLinkTextSource(const XFALayoutNode& node) const
{
    // This also turns away a null node, which the lines below dereference.
    if (!handlesNode(node))
        return nullptr;
    if (GetXFATag(node->getFormNode()) == XFATag::draw)
        return getContentText(node);
    // The caption has a region of its own, apart from the field's value. A box that cannot have a
    // caption, or has none, yields no source.
    auto* const box = node->getBoxModel().as<XFABoxModelCaptionableImpl>();
    const XFABoxCaption* const caption = box ? box->getCaption() : nullptr;
    return caption ? &caption->display->getRegion() : nullptr;
}

std::unique_ptr<xqWidget> piXFALinkEditor::createWidget()
{
    // The casts to xqLinkWidget in setupWidget, deactivate and onAction rely on this being the
    // type made here.
    return std::make_unique<piLinkWidget>(getManager());
}

bool piXFALinkEditor::setupWidget(xqWidget& widget)
{
    if (!setUpWidgetGeometry())
        return false;
    static_cast<xqLinkWidget&>(widget).setLinkSource(
        getLinkTextSource(getManager().getFocusLayoutNode()));
    return true;
}

bool piXFALinkEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // The base class finishes while the widget still has its text. Only then is the source taken
    // away, so that the widget keeps no pointer to a region of the layout between activations.
    const bool result = XFAClientEditor::deactivate(activation, commits);
    static_cast<xqLinkWidget*>(getWidget())->setLinkSource(nullptr);
    return result;
}

bool piXFALinkEditor::hitTestNode(const xqMeasurePoint& point, const XFALayoutNode& node) const
{
    // Lying in the active area is not enough: a point on ordinary words between two links is no
    // hit.
    return HitTestLayoutNode(point, node, getActiveArea(node)) && findLink(node, point);
}

void piXFALinkEditor::setCursor()
{
    constexpr std::uint32_t link = 6;
    PeluView.setCursor(GetCursorByIndex(link));
}

xqString piXFALinkEditor::formatToolTip(const xqString& link) const
{
    // The target stays on the first line, and the translated hint goes on a line below it.
    xqString text = link;
    constexpr std::uint16_t clickToFollow = 615;
    return text.append("\n").append(xqMessage(clickToFollow).getText());
}

void piXFALinkEditor::onAction(xqWidget& widget)
{
    // Whatever the person is asked may change the text.
    const xqString target = static_cast<xqLinkWidget&>(widget).getLinkTarget();
    getManager().openLink(target);
}
