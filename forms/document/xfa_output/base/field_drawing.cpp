/*
 * Draws what is inside a field's widget, mostly its text. drawField picks the way by the kind of
 * widget_, and the text kinds meet in drawFieldText, which either sends laid out pieces through a
 * handler and drawBoxValue or leaves the whole text to drawBoxText. The methods rely on widget_,
 * value_, box_ and contentRect_ describing the current field, so these must be set before
 * drawField is called.
 */
#include "forms/document/xfa_output/base/device_driver.h"

#include "forms/document/xfa_output/base/content/automatic_fonts.h"
#include "forms/document/xfa_output/base/content/layout_handlers.h"
#include "forms/engine/fonts/font_item.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"

// True means that nothing more is to be done for the field, also where nothing was drawn, as for a
// button or a field that isn't rendered. A kind without a case of its own is drawn only if its
// value is an image.
bool DeviceDriver::drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (!isNodeRendered(*node.getFormNode()))
        return true;
    switch (GetXFATag(widget_)) {
    case XFATag::button:
        return true;
    case XFATag::checkButton:
        return drawCheckButton(node, origin, false);
    case XFATag::choiceList:
        return drawChoiceList(node, origin, {});
    case XFATag::passwordEdit:
        return drawPasswordEdit(node, origin);
    case XFATag::dateTimeEdit:
    case XFATag::numericEdit:
    case XFATag::textEdit:
        return drawTextEdit(node, origin);
    case XFATag::barcode:
        return drawGraphic(node, origin);
    case XFATag::exObject:
        if (widget_->getText(XFATag::classId) == xfaSWFPlayerClassId)
            return drawDrawNode(node, origin);
        break;
    default:
        break;
    }
    return GetXFATag(value_) == XFATag::image && drawDrawNode(node, origin);
}

bool DeviceDriver::drawChoiceList(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurement& xOffset)
{
    // Kept and put back, so that the caller finds box_ as it was, whatever drawing the text does
    // to it.
    const XFADrawingBox box = box_;
    drawFieldText(node, origin, xOffset);
    box_ = box;
    return true;
}

bool DeviceDriver::drawPasswordEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    drawFieldText(node, origin, {});
    return true;
}

bool DeviceDriver::drawTextEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    // The dividers come first, so that the text lies over them.
    if (wantsWidgetBorder(node))
        drawCombDividers(node, origin);
    drawFieldText(node, origin, {});
    return true;
}

void DeviceDriver::drawFieldText(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurement& xOffset)
{
    if (!wantsWidgetBorder(node))
        return;
    // The font has to fit before either way below reads the text. Only the handler is given
    // xOffset; the other modes draw without it.
    FitXFAValueFont(node);
    if (options_.fieldTextMode == "formattedFragments"_xq) {
        PAFieldTextHandler handler(*this, getFormNode()->getModel(), xOffset);
        drawBoxValue(node, origin, handler, contentRect_.getTopLeft());
    } else {
        drawBoxText(options_.fieldTextMode, node, BoxText::value, true);
    }
}

bool DeviceDriver::drawBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint&,
    XFALayoutHandler& handler, const xqMeasurePoint& position, bool isLimited,
    const xqMeasureRect& clip)
{
    const XFABoxModel& box = node.getBoxModel();
    if (!box)
        return false;
    const XFAOverprint overprint = options_.overprint;
    // Overprinting fields frees only fields, and overprinting draws only what isn't a field. With
    // XFAOverprint::fields and isField_ false, the comparison is with draws, fails, and the limit
    // and the clip stay.
    const bool isOverprinted = overprint == XFAOverprint::drawsAndFields
        || overprint == (isField_ ? XFAOverprint::fields : XFAOverprint::draws);
    // Stands for no clip at all: a length that no page reaches.
    const xqMeasurement far(MeasureUnit::inch, 7200000);
    return box->drawContent({.handler = handler,
        .origin = position,
        .isLimited = isLimited && !isOverprinted,
        .clip = isOverprinted ? xqMeasureRect({}, {}, far, far) : clip});
}

bool DeviceDriver::drawBoxCaption(
    XFALayoutNodeImpl& node, XFALayoutHandler& handler, const xqMeasurePoint& position)
{
    const XFABoxModel& box = node.getBoxModel();
    return box && box->drawCaption({.handler = handler, .origin = position});
}

void DeviceDriver::setCurrentFont(const xqFontInstance& font, XFARGB colour)
{
    // A font without info has an empty key, and is then told from another such font by its size
    // alone.
    const xqString key = font.getFontInfo() ? font.getFontInfo()->getUniqueKey() : xqString();
    isFontChanged_ = !(key == fontKey_ && font.getSize() == fontSize_);
    if (!isFontChanged_)
        return;
    fontKey_ = key;
    fontSize_ = font.getSize();
    if (resolver_)
        resolver_->getColorIndex(colour);
}
