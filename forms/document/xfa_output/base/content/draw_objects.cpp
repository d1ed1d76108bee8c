#include "forms/document/xfa_output/base/content/automatic_fonts.h"
#include "forms/document/xfa_output/base/content/layout_handlers.h"
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/widgets/barcode_box.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <cmath>
#include <numbers>

namespace {

constexpr std::int32_t mostCombCells = 1000; // far more than any line has room for

}

bool DeviceDriver::drawDrawNode(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    if (!isNodeRendered(formNode))
        return true;
    const XFATag widget = GetXFATag(widget_);
    if ((widget == XFATag::textEdit || widget == XFATag::numericEdit
            || widget == XFATag::dateTimeEdit)
        && !formNode.hasCompatibilityFlag(XFACompatibilityFlag::v32Rendering))
        drawCombDividers(node, origin);

    switch (GetXFATag(value_)) {
    case XFATag::image:
        drawImage();
        return true;
    case XFATag::line:
        drawLine(*value_, false, true);
        return true;
    case XFATag::arc:
        drawArc(*value_);
        return true;
    case XFATag::rectangle:
        drawRectangle(*value_);
        return true;
    case XFATag::text:
    case XFATag::decimal:
    case XFATag::integer:
    case XFATag::float_:
    case XFATag::date:
    case XFATag::dateTime:
    case XFATag::time:
    case XFATag::exData:
        break;
    default:
        return true;
    }

    if (!wantsWidgetBorder(node))
        return true;
    if (widget == XFATag::checkButton) {
        drawCheckButton(node, origin, false);
    } else if (widget == XFATag::exObject) {
        if (widget_->getText(XFATag::classId) == xfaSWFPlayerClassId)
            drawImage();
    } else if (options_.drawTextMode != "formattedFragments"_xq) {
        drawBoxText(options_.drawTextMode, node, BoxText::value, false);
    } else if (node.getBoxModel() && node.getBoxModel()->hasRenderedContent()) {
        drawRenderAs(BoxText::value);
    } else {
        PAStaticTextHandler handler(*this, formNode.getModel());
        drawBoxValue(node, origin, handler, contentRect_.getTopLeft());
    }
    return true;
}

void DeviceDriver::drawStaticText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    XFANodeImpl* caption = formNode.peekElement(XFATag::caption);
    if (!caption || !isNodeRendered(*caption))
        return;
    FitXFAButtonCaption(node);
    contentRect_ = place(node.getCaptionExtent(), origin);
    box_ = XFADrawingBox::of(contentRect_);
    if (options_.drawTextMode == "formattedFragments"_xq) {
        PAStaticTextHandler handler(*this, formNode.getModel());
        drawBoxCaption(node, handler, contentRect_.getTopLeft());
    } else {
        drawBoxText(options_.drawTextMode, node, BoxText::caption, false);
    }
}

bool DeviceDriver::drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    const xqString type = widget_ ? widget_->getText(XFATag::type) : xqString();
    if (options_.barcodeResolver && options_.barcodeResolver->isDeviceNativeType(type)) {
        drawSymbolPlaceholder(); // the device draws the symbol itself, later
        return true;
    }
    if (const auto* bars = node.getBoxModel().as<XFABoxModelBarcodeImpl>();
        bars && bars->hasEncodingError()) {
        drawSymbolPlaceholder();
        return true;
    }
    // Symbols that aren't made of bars are pictures, which the box has handed to the image service.
    if (options_.imageService && options_.imageService->isRegistered(node.getFormNode()))
        return drawImage(), true;
    PAGraphicHandler handler(*this, node.getFormNode()->getModel());
    drawBoxValue(node, origin, handler, contentRect_.getTopLeft());
    return true;
}

void DeviceDriver::drawSymbolPlaceholder()
{
    drawRectangle(XFABorderLook{
        .edges = {ReadXFAEdge(nullptr)}, .fill = XFAFillShape{.colour = {128, 128, 128}}});
}

bool DeviceDriver::drawBoxText(
    const xqString& format, XFALayoutNodeImpl& node, BoxText which, bool isField)
{
    const XFABoxModel& box = node.getBoxModel();
    const bool isKnown = format == "rtf"_xq || format == "html"_xq || format == "plain"_xq;
    XFANodeImpl& formNode = *node.getFormNode();
    XFANodeImpl* fontNode = formNode.peekElement(XFATag::font);
    if (!fontNode)
        if (XFANodeImpl* templateNode = GetXFATemplateNode(formNode))
            fontNode = templateNode->peekElementOrDefault(XFATag::font);
    if (!isKnown || !box || !options_.fontService || !fontNode)
        return false;
    const xqString text = which == BoxText::value ? box->getContentText(format.c_str())
                                                  : box->getCaptionText(format.c_str());
    const xqString locale = formNode.resolveLocaleName();
    XFAFontAppearance look;
    const xqFontInstance font
        = options_.fontService->createNodeFontInstance(*fontNode, &look, &locale);
    const XFATextRun run{.text = text, .font = font, .look = look};
    return isField ? drawTransformedHyperlink(run) : drawHyperlink(run, false);
}

bool DeviceDriver::drawHyperlink(const XFATextRun& run, bool isUntransformed)
{
    setCurrentFont(run.font, XFARGB::of(run.look.colour));
    const double angle = rotation_ * std::numbers::pi / 180;
    textPlace_ = {.origin = box_.getOrigin(), .sine = std::sin(angle), .cosine = std::cos(angle)};
    const std::int32_t degrees = rotation_ < 0 ? rotation_ + 360 : rotation_;
    if (isUntransformed || !node_ || degrees == 0)
        return false;
    const xqMeasurePoint corner = contentRect_.getTopLeft();
    textPlace_.origin = corner - rotationReference_
        + RotatePoint(box_.getOrigin() - corner, {}, xqAngle(degrees));
    return false;
}

bool DeviceDriver::drawTransformedHyperlink(const XFATextRun& run)
{
    return drawHyperlink(run, false);
}

void DeviceDriver::setLabelText(const xqGfxStyle& link)
{
    if (auto* anchor = dynamic_cast<const xqStyleAnchor*>(&link))
        linkTarget_ = anchor->getHref();
}

void DeviceDriver::drawCombDividers(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl* comb = PeekXFAPath(widget_, {XFATag::comb});
    XFANodeImpl* border = PeekXFAPath(widget_, {XFATag::border});
    if (!comb || !border)
        return;
    const XFABorderLook look = ReadXFABorderLook(*border);
    // The third edge, or the one that stands for it.
    XFAEdge edge = look.edges.empty() ? ReadXFAEdge(nullptr)
        : look.edges.size() > 2       ? look.edges[2]
                                      : look.edges[0];
    if (!edge.isVisible() || look.hand != XFAHand::right || edge.thickness <= xqMeasurement())
        return;
    edge.cap = XFACap::butt;

    const std::int32_t cells = std::min(
        CountXFACombCells(*comb, PeekXFAValueContent(*node.getFormNode())), mostCombCells);
    const xqMeasureRect widget = OffsetRect(node.getWidgetExtent(), origin);
    const xqMeasureRect content = OffsetRect(node.getContentExtent(), origin);
    const bool runsDown = rotation_ == 90 || rotation_ == 270;
    const xqMeasurement step = (runsDown ? content.getHeight() : content.getWidth()) / cells;
    const XFADrawingBox before = box_;
    for (std::int32_t i = 1; i < cells; ++i) {
        box_ = runsDown ? XFADrawingBox{widget.x0() + edge.thickness / 2, content.y0() + step * i,
                   widget.getWidth() - edge.thickness, {}}
                        : XFADrawingBox{content.x0() + step * i, widget.y0() + edge.thickness / 2,
                            {}, widget.getHeight() - edge.thickness};
        drawLine(edge, XFAHand::even, false, false, true);
    }
    box_ = before;
}
