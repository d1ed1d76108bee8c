/*
 * Decides what of a laid-out page is drawn, where it is clipped and whether it looks as on a
 * screen or on paper, and leaves the drawing itself to DeviceDriver. A leaf comes through
 * renderLeafNode, which drops what lies outside clipRect, then through drawLeafNode, which picks
 * its look and highlight, and from there to the overrides for borders, texts and values. An editor
 * enters by renderLiveNode, which goes straight to drawLeafNode with live_ set. State that holds
 * for one leaf is put back by scope objects, so an exception doesn't carry it over to the next.
 */
#include "forms/document/xfa_output/toq/toq_driver.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <array>

namespace {

xqMeasureRect grown(xqMeasureRect rect, const xqMeasurement& by)
{
    return {rect.x0() - by, rect.y0() - by, rect.x1() + by, rect.y1() + by};
}

constexpr xqMeasurement boxClipMargin(MeasureUnit::point, 2000);

// The node's box on the page, with the margin added on each side: with a margin of 2, a box from
// 10 to 20 is clipped from 8 to 22.
xqMeasureRect boxClipOf(const XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    return grown(OffsetRect(node.getNominalExtent(), origin), boxClipMargin);
}

// Sets a variable for as long as it lives, then puts the former value back, also when an exception
// passes. The variable has to outlive it, and a copy would restore twice.
template <class Value> class Restoring {
public:
    Restoring(Value& variable, Value value)
        : variable_(variable)
        , before_(std::exchange(variable, std::move(value)))
    {
    }
    ~Restoring() { variable_ = std::move(before_); }
    Restoring(const Restoring&) = delete;

private:
    Value& variable_;
    Value before_;
};

}

TOQDriver::TOQDriver(const RenderOptions& options, XFAAppModelImpl* appModel,
    XFALogMessenger messenger, XFATemplateResolver resolver)
    : DeviceDriver(options, appModel, messenger, std::move(resolver))
    , units_(options.findDevice(appModel), messenger.get())
{
}

TOQDriver::~TOQDriver() = default;

// Without interactive options, asking for the highlight turns it off. The code below that puts
// back an earlier state passes through here too.
void TOQDriver::setFieldHighlight(bool isOn)
{
    DeviceDriver::setFieldHighlight(isOn && getOptions().isInteractive);
}

void TOQDriver::setRequiredHighlight(bool isOn)
{
    DeviceDriver::setRequiredHighlight(isOn && getOptions().isInteractive);
}

bool TOQDriver::isTextWidget() const
{
    constexpr std::array kinds{
        XFATag::choiceList, XFATag::dateTimeEdit, XFATag::numericEdit, XFATag::textEdit};
    return std::ranges::count(kinds, GetXFATag(getWidget())) > 0;
}

// All of these have to hold. A target of none counts as a screen, and mayFillIn is asked only with
// interactive options, where an empty one counts as yes.
bool TOQDriver::isScreenOutput(XFALayoutNodeImpl& node) const
{
    XFANodeImpl& formNode = *node.getFormNode();
    return target != TOQTarget::print && GetXFAEffectiveAccess(formNode) == XFAAccess::open
        && formNode.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible
        && !(getOptions().isInteractive && mayFillIn && !mayFillIn());
}

bool TOQDriver::isNodeRendered(XFANodeImpl& node)
{
    if (!DeviceDriver::isNodeRendered(node))
        return false;
    // What is for print only passes when the target is print, and what is for the screen only
    // passes when it isn't. With no target, relevance is taken as unrestricted.
    const XFAPrintRelevance relevance
        = target == TOQTarget::none ? XFAPrintRelevance::unrestricted : getRelevance();
    return relevance == XFAPrintRelevance::unrestricted
        || (relevance == XFAPrintRelevance::printedOnly) == (target == TOQTarget::print);
}

void TOQDriver::renderPageRect(
    XFALayout& layout, const xqMeasureRect& updateRect, std::size_t pageIndex)
{
    // An empty clipRect means no limit to renderLeafNode, so passing an empty rectangle on would
    // draw the whole page.
    if (updateRect == xqMeasureRect())
        return;
    clipRect = updateRect;
    const AtEnd end([&] { clipRect = {}; });
    renderPage(layout, pageIndex);
}

// For editors

class TOQDriver::LiveScope {
public:
    // Notes the highlights before it turns them off, so that the destructor can put them back. The
    // destructor also clears live_, which renderLiveNode sets after this is built.
    LiveScope(TOQDriver& driver, XFALayoutNodeImpl& live)
        : driver_(driver)
        , highlightsFields_(driver.isFieldHighlightOn())
        , highlightsRequired_(driver.isRequiredHighlightOn())
    {
        driver.liveNode_ = &live;
        driver.setFieldHighlight(false);
        driver.setRequiredHighlight(false);
    }
    ~LiveScope()
    {
        driver_.liveNode_ = nullptr;
        driver_.live_ = nullptr;
        driver_.setFieldHighlight(highlightsFields_);
        driver_.setRequiredHighlight(highlightsRequired_);
    }
    LiveScope(const LiveScope&) = delete;

private:
    TOQDriver& driver_;
    bool highlightsFields_, highlightsRequired_;
};

// Keeps only a pointer to live, for the length of this call. The state is popped before the scope
// ends, as they were set up the other way round. Since renderLeafNode is bypassed, clipRect
// doesn't drop the node, and errors reach the caller.
void TOQDriver::renderLiveNode(
    XFALayout& layout, XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const Live& live)
{
    const LiveScope scope(*this, node);
    live_ = &live;
    layout_ = &layout;
    pushState(*node.getFormNode());
    const AtEnd pop([&] { popState(); });
    drawLeafNode(node, origin, {});
}

// Leaves

void TOQDriver::renderLeafNode(XFALayoutNodeImpl& node)
{
    // An object that can't be drawn leaves the rest of the page as it is.
    try {
        // Containers always take part: only what stands in them is left out.
        const xqMeasureRect extent = OffsetRect(node.getInflatedExtent(true), getCurrentOrigin());
        // Touching is enough: with a clipRect from 100 to 200, a leaf that ends at exactly 100 is
        // still drawn.
        if (clipRect == xqMeasureRect()
            || (extent.x1() >= clipRect.x0() && extent.x0() <= clipRect.x1()
                && extent.y1() >= clipRect.y0() && extent.y0() <= clipRect.y1()))
            DeviceDriver::renderLeafNode(node);
    } catch (const xqExFull& error) {
        if (getMessenger())
            getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(error, 3)));
    }
}

void TOQDriver::drawLeafNode(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
{
    const XFANode& formNode = node.getFormNode();
    if (IsSignatureField(formNode) && !IsExportableSignatureField(&node))
        return;
    // Looked up by the node's identity, and the first match wins. Its second node is drawn instead
    // and must not be null, while the tests below still use the page's own node.
    const auto look
        = std::ranges::find(buttonLooks, &node, [](const auto& one) { return one.first.get(); });
    XFALayoutNodeImpl& drawn = look != buttonLooks.end() ? *look->second : node;
    // Lets drawField go by how the leaf began, whatever isInteractive says by then.
    const Restoring atLeaf(wasInteractive_, isInteractive);
    // A field whose inherited access is anything but open loses its highlight; with no inherited
    // access it counts as open.
    const bool isHighlighted = isFieldHighlightOn();
    const bool isClosed = formNode->isKindOf(classField) && isHighlighted
        && getInheritedAccess().value_or(XFAAccess::open) != XFAAccess::open;
    // A signature is highlighted by the document's field, which draws itself over this.
    if (isClosed || editedNode == &node || IsSignatureField(formNode))
        setFieldHighlight(false);
    const AtEnd restore([&] { setFieldHighlight(isHighlighted); }); // whatever can't be drawn
    DeviceDriver::drawLeafNode(drawn, origin, parentOrigin);
}

// While live_ is set, the node's border and its static text are left out, and the widget's border
// comes only if drawsBorder asks for it.
void TOQDriver::drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!live_)
        DeviceDriver::drawNodeBorder(node, origin);
}

void TOQDriver::drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!live_ || live_->drawsBorder)
        DeviceDriver::drawWidgetBorder(node, origin);
}

void TOQDriver::drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (live_)
        return;
    const ClipScope clip(*this, boxClipOf(node, origin));
    DeviceDriver::drawStaticText(node, origin);
}

bool TOQDriver::drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    // The edited field is left out of the page, but not while live_ is set, because what its
    // editor shows is drawn through here as well.
    if ((editedNode == &node && !live_) || getInheritedPresence() != XFAPresence::visible)
        return true;
    // The host shows what plays.
    if (GetXFATag(getWidget()) == XFATag::exObject
        && getWidget()->getText(XFATag::classId) == xfaSWFPlayerClassId)
        return true;
    // Nothing is clipped yet for these: the flag tells drawBoxValue to clip the value alone. Other
    // widgets are clipped as a whole, at their content if the leaf began interactive, else at the
    // box with its margin.
    if (wasInteractive_ && isTextWidget()) {
        const Restoring atContent(isClippedAtContent_, true);
        return DeviceDriver::drawField(node, origin);
    }
    const ClipScope clip(*this,
        wasInteractive_ ? OffsetRect(node.getContentExtent(), origin) : boxClipOf(node, origin));
    return DeviceDriver::drawField(node, origin);
}

bool TOQDriver::drawBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin,
    XFALayoutHandler& handler, const xqMeasurePoint& position, bool, const xqMeasureRect&)
{
    // The part of the value inside clipRect, counted from the value's own corner. With a clipRect
    // from x 100 to 200, a position of 80 and a content width of 90, that is 20 to 120, cut to 20
    // to 90. For a turned box it stays empty, like the parameter's default.
    xqMeasureRect visible;
    if (node.getBoxModel() && node.getBoxModel()->getRotation() == 0
        && clipRect != xqMeasureRect()) {
        const xqMeasureRect content = node.getContentExtent();
        visible = clipRect;
        visible.offsetBack(position);
        visible.intersect({{}, {}, content.getWidth(), content.getHeight()});
    }
    // Optional, so that the clip lasts until the base has drawn; a scope inside the if would end
    // too early.
    std::optional<ClipScope> clip;
    if (isClippedAtContent_)
        clip.emplace(*this, OffsetRect(node.getContentExtent(), origin));
    return DeviceDriver::drawBoxValue(node, origin, handler, position, false, visible);
}
