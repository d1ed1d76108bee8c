/*
 * Walks a device through pages, containers and leaf objects and keeps the state that the drawing
 * methods share. drawLeafNode() is the main path: it finds the widget, value and rotation of an
 * object, decides whether a field stays live, and then draws border, caption and content between a
 * matching begin and end. CurrentNodeScope holds the current node for that time and undoes what
 * was changed for it alone. Positions are kept both on the page and relative to the parent, and
 * place() picks the one that the device counts by.
 */
#include "forms/document/xfa_output/base/device_driver.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/locale/char_converter.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/properties/rotate.h"
#include "forms/xfa/template/properties/widgets.h"

#include <cmath>

namespace {

// The widget of a field that has none of its own: it suits its value.
XFATag widgetTagFor(XFANodeImpl* content)
{
    // Missing content counts as text, so below it is only read for exData, where it can't be null.
    const XFATag kind = content ? content->getTag() : XFATag::text; // what it would become
    if (kind == XFATag::exData)
        return content->getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0
            ? XFATag::textEdit
            : XFATag::none;
    // A default widget would say no more than the field already does, so it counts as none and
    // findWidget() keeps what it had.
    const XFATag widget = GetXFAWidgetFor(kind);
    return widget == XFATag::defaultUi ? XFATag::none : widget;
}

}

// The object that is drawn, and what has been found out about it.
class DeviceDriver::CurrentNodeScope {
public:
    CurrentNodeScope(DeviceDriver& driver, XFALayoutNodeImpl& node)
        : driver_(driver)
        , wasInteractive_(driver.isInteractive)
    {
        // The relevance found for one node doesn't hold for another, so it is cleared on the way
        // in and out.
        driver_.node_ = &node;
        driver_.relevance_.reset();
    }
    ~CurrentNodeScope()
    {
        // drawLeafNode() may switch isInteractive off for one field; this brings it back on every
        // way out, early returns and exceptions included.
        driver_.isInteractive = wasInteractive_;
        driver_.node_ = nullptr;
        driver_.relevance_.reset();
    }
    CurrentNodeScope(const CurrentNodeScope&) = delete;

private:
    DeviceDriver& driver_;
    bool wasInteractive_;
};

DeviceDriver::DeviceDriver(const RenderOptions& options, XFAAppModelImpl* appModel,
    XFALogMessenger messenger, XFATemplateResolver resolver)
    : outputMode(options.outputMode)
    , messenger_(std::move(messenger))
    , options_(options)
    , appModel_(appModel)
    , resolver_(std::move(resolver))
    , deviceOptions_(options.findDevice(appModel))
    , lineStyles_(options.findDevice(appModel))
    , outputContext_{.scale = options.scale}
{
    isRelative = deviceOptions_.requiresRelativeCoordinates;
}

DeviceDriver::~DeviceDriver() = default;

void DeviceDriver::openDocument()
{
    // Counts are cleared here and not in resetState(), which leaves them as they are.
    resetState();
    counts_ = {};
}

void DeviceDriver::resetState()
{
    widget_ = {};
    value_ = {};
    linkTarget_ = {};
    containers_.clear();
    setOpacity(1);
    clipRect = {};
    fontKey_ = {};
    fontSize_ = {};
}

xqString DeviceDriver::getNodeName() const
{
    const XFANodeImpl* formNode = getFormNode();
    return formNode ? xqString(const_cast<XFANodeImpl*>(formNode)->getName()) : xqString();
}

void DeviceDriver::setOpacity(float opacity)
{
    opacity_ = opacity > 0 ? std::min(opacity, 1.0F) : 0; // so that no number is 0 as well
}

void DeviceDriver::applyAccessibilityColour(float& red, float& green, float& blue) const
{
    // With onlyBlack, just an exact 0, 0, 0 is replaced; a very dark gray keeps its colour.
    if (!accessibleColours.isOn
        || (accessibleColours.onlyBlack && !(red == 0 && green == 0 && blue == 0)))
        return;
    // The setting counts to 255, the device colour to 1: 51 becomes 0.2.
    red = static_cast<float>(accessibleColours.colour.red) / 255;
    green = static_cast<float>(accessibleColours.colour.green) / 255;
    blue = static_cast<float>(accessibleColours.colour.blue) / 255;
}

xqMeasurePoint DeviceDriver::getPageOffset()
{
    // Worked out at the first call and then kept, so later changes to the options don't show. An
    // option of "useXDCSetting" takes the device's value, and an empty text means 0 points.
    if (!pageOffset_) {
        const auto read = [](const xqString& option, const xqString& device) {
            const xqString& text = option == "useXDCSetting"_xq ? device : option;
            return text.isEmpty() ? xqMeasurement(MeasureUnit::point, 0) : xqMeasurement(text);
        };
        pageOffset_ = {read(options_.pageOffsetX, deviceOptions_.pageOffsetX),
            read(options_.pageOffsetY, deviceOptions_.pageOffsetY)};
    }
    return *pageOffset_;
}

xqMeasureRect DeviceDriver::getPageRect() const
{
    return {{}, {}, pageWidth_, pageHeight_};
}

void DeviceDriver::beginPage(const XFARenderedPage& page)
{
    ++counts_.pages;
    pageWidth_ = page.width;
    pageHeight_ = page.height;
}

void DeviceDriver::endPage(const XFARenderedPage&)
{
    pageWidth_ = {};
    pageHeight_ = {};
}

void DeviceDriver::pushState(XFANodeImpl& container)
{
    // Sets of subforms are no level: what is in one has the presence of the container around it.
    const XFANodeImpl* parent = container.getParent();
    while (parent && parent->getTag() == XFATag::subformSet)
        parent = parent->getParent();
    std::optional<XFAPresence> inherited;
    // The presence is handed down only if the container on top of the stack really is the parent;
    // otherwise the object is asked without one. For a subform in a set within another subform,
    // the outer subform is the parent.
    if (!containers_.empty() && parent == containers_.back().container.get())
        inherited = containers_.back().presence;
    auto* object = castObject<XFAContainerImpl>(&container);
    // What is no container object counts as visible.
    containers_.push_back(
        {&container, object ? object->getEffectivePresence(inherited) : XFAPresence::visible});
}

void DeviceDriver::popState()
{
    // Popping an empty stack does nothing.
    if (!containers_.empty())
        containers_.pop_back();
}

void DeviceDriver::beginSubform(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    ++counts_.subforms;
}

void DeviceDriver::beginArea(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    ++counts_.draws; // an area counts as one
}

void DeviceDriver::beginExclGroup(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    ++counts_.exclGroups;
}

void DeviceDriver::beginField(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    ++counts_.fields;
}

void DeviceDriver::beginDraw(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    // Fields that aren't live come here as well and count as draws.
    ++counts_.draws;
}

void DeviceDriver::drawContainerNode(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
{
    const CurrentNodeScope scope(*this, node);
    isField_ = false;
    nodeOrigin_ = origin;
    // With the node at x 50 and its parent at 20, the offset is 30.
    nodeOffset_ = origin - parentOrigin;
    if (!wantsAppearance())
        return;
    drawNodeBorder(node, origin);
    // Of the containers, only an exclusion group has static text drawn here.
    if (node.getFormNode()->getTag() == XFATag::exclGroup)
        drawStaticText(node, origin);
}

void DeviceDriver::drawLeafNode(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurePoint& parentOrigin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    isField_ = formNode.isKindOf(classField);
    nodeOrigin_ = origin;
    nodeOffset_ = origin - parentOrigin;
    // Made before the first early return, so that the checks below see this node as the current
    // one.
    const CurrentNodeScope scope(*this, node);
    if (!isNodeRendered(formNode))
        return;
    // Done before widget, box and extents are read from the node.
    if (auto* const own = castObject<XFALiveLayoutNodeImpl>(&node))
        own->resolveLayoutProxy();

    // Both stay set for the methods called below; getImageAspect(), for one, chooses by them.
    widget_ = findWidget(formNode);
    value_ = findValue(formNode);
    const auto rotate = formNode.getAttribute(XFATag::rotate);
    auto* angle = castObject<XFARotateImpl>(rotate.get());
    rotation_ = angle ? static_cast<std::int32_t>(angle->getDegrees()) : 0;

    // A field that can't be a live one is drawn by what it shows now.
    bool isLive = isField_;
    // A non-interactive field is drawn as a draw from here on. One whose look depends on the
    // layout stays a field for beginField() and endField() and only loses its interactivity, with
    // a message.
    if (isField_ && getInheritedAccess() == XFAAccess::nonInteractive) {
        isLive = false;
        isInteractive = false;
    } else if (isField_ && isInteractive && isLayoutDependent()) {
        isInteractive = false;
        logOnce(xqMessage(OutputError::fieldWithLayoutScript, getNodeName()), 3, &formNode);
    }
    if (wantsSpeakText())
        speakText_ = makeSpeakText(node);

    // isLive doesn't change after this, so the end below matches the begin.
    isLive ? beginField(node, origin) : beginDraw(node, origin);
    const XFABoxModel& box = node.getBoxModel();
    if (wantsAppearance()) {
        if (wantsNodeBorder(node))
            drawNodeBorder(node, origin);
        if (isField_ && wantsWidgetBorder(node))
            drawWidgetBorder(node, origin);
        if (wantsCaption(node) && box && box->hasCaption()) {
            // The caption turns about its own origin; the reference moves to the content's only
            // after the caption is drawn.
            rotationReference_ = box->getCaptionOrigin();
            if (box->hasRenderedContent())
                drawRenderAs(BoxText::caption);
            else
                drawStaticText(node, origin);
        }
    }

    if (box)
        rotationReference_ = box->getContentOrigin();
    contentRect_ = place(node.getContentExtent(), origin);
    // Set after the caption, because drawing that moves box_.
    box_ = XFADrawingBox::of(contentRect_);
    // Such content isn't drawn at this point, but the object is still ended.
    const bool isContentAbove = IsXFAContentAbove(node);
    if (isLive) {
        if (!isContentAbove)
            drawField(node, origin); // without looks, too: a live field is more than they are
        endField(node, origin);
    } else {
        if (wantsAppearance() && !isContentAbove)
            drawDrawNode(node, origin);
        endDraw(node, origin);
    }
    // Comes last, so the indicator lies over the object.
    if (wantsAppearance() && isContentOverflowing(node))
        drawOverflowIndicator(node, origin);
}

xqMeasureRect DeviceDriver::place(xqMeasureRect extent, const xqMeasurePoint& origin) const
{
    // An extent at x 5, in a node at 50 whose parent is at 20, comes to 55 on the page, to 35 in
    // the parent, and stays 5 when local.
    if (!isRelative)
        extent.offset(origin);
    else if (!isLocal)
        extent.offset(nodeOffset_);
    return extent;
}

XFANode DeviceDriver::findWidget(XFANodeImpl& formNode)
{
    const XFANode widget = PeekXFAWidget(formNode);
    // Only a field with no widget, or with just the default one, gets a substitute; other objects
    // may end up with null.
    if ((widget && widget->getTag() != XFATag::defaultUi) || !formNode.isKindOf(classField))
        return widget;
    const XFATag tag = widgetTagFor(PeekXFAValueContent(formNode));
    if (tag == XFATag::none || !formNode.getModel())
        return widget;
    // One substitute for each tag is made on first need and shared by later fields, so it must not
    // be changed to suit one of them.
    XFANode& made = defaults_[tag];
    if (!made)
        made = formNode.getModel()->createNode(tag);
    return made;
}

XFANode DeviceDriver::findValue(XFANodeImpl& formNode)
{
    return PeekXFAValueContent(formNode);
}

const xqCharConverter* DeviceDriver::getCharConverter(XFACharEncoding encoding)
{
    using enum XFACharEncoding;
    // Some encodings go by a wider relative: windows-1252 has printable characters where ISO
    // 8859-1 has control codes, from 0x80 to 0x9F.
    constexpr std::pair<XFACharEncoding, const char*> names[]
        = {{ISO_8859_1, "windows-1252"}, {ISO_8859_2, "windows-1250"}, {ISO_8859_5, "windows-1251"},
            {ISO_8859_7, "windows-1253"}, {ISO_8859_9, "windows-1254"}, {Shift_JIS, "Shift-JIS"},
            {KSC_5601, "KSC5601"}, {BIG_5, "BIG5"}, {HKSCS_BIG5, "HKSCSBIG5"}, {GBK, "GBK"},
            {UTF_8, "UTF-8"}, {UTF_16, "UTF-16BE"}, {fontSpecific, "font-specific"},
            {IBM850, "IBM850"}, {GB18030, "GB18030"}};
    const auto name
        = std::ranges::find(names, encoding, &std::pair<XFACharEncoding, const char*>::first);
    // An encoding outside the table gives null, so callers have to check.
    if (name == std::end(names))
        return nullptr;
    auto& converter = converters_[encoding];
    // Made once for each encoding and then reused. The driver keeps the converter; the caller only
    // borrows it. If none could be made, the next call tries again.
    if (!converter)
        converter = xqCharConverter::createConverter(name->second);
    return converter.get();
}
