/*
 * Converts between the page, where y grows upwards and the field may be rotated, and the text,
 * which starts at its top left corner with y growing downwards. The text box is the field's
 * rectangle less its insets, and the matrices are computed from both on demand, so they change as
 * soon as either does. When the editor reports a change, an auto-sized field grows to its content:
 * the new box is mapped with the old matrix, then field, insets, background and driver follow in
 * that order.
 */
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

namespace {

// From the box as its text sees it, with the origin at its lower left corner, to the page.
FixedMatrix uprightToPage(const FixedRect& box, int rotation)
{
    // At 90 degrees the upright origin is the box's lower right corner on the page, and a step to
    // the right in the text goes up the page. At 270 degrees it is the upper left corner and the
    // text runs down.
    switch (rotation) {
    case 90:
        return {0, fixedOne, -fixedOne, 0, box.right, box.bottom};
    case 180:
        return {-fixedOne, 0, 0, -fixedOne, box.right, box.top};
    case 270:
        return {0, -fixedOne, fixedOne, 0, box.left, box.top};
    default:
        return {fixedOne, 0, 0, fixedOne, box.left, box.bottom};
    }
}

FixedRect outset(const FixedRect& rect, const FixedRect& insets)
{
    return {Difference(rect.left, insets.left), Sum(rect.top, insets.top),
        Sum(rect.right, insets.right), Difference(rect.bottom, insets.bottom)};
}

}

FixedRect PeluTextEditCtrl::getTextBox() const
{
    return {Sum(fieldRect_.left, insets_.left), Difference(fieldRect_.top, insets_.top),
        Difference(fieldRect_.right, insets_.right), Sum(fieldRect_.bottom, insets_.bottom)};
}

FixedPoint PeluTextEditCtrl::getUprightSize(const FixedRect& rect) const
{
    // A quarter turn swaps the sides: a box 100 wide and 20 high on the page is 20 wide and 100
    // high for its text.
    return annotRotation_ % 180 == 0 ? FixedPoint{widthOf(rect), heightOf(rect)}
                                     : FixedPoint{heightOf(rect), widthOf(rect)};
}

FixedMatrix PeluTextEditCtrl::getDisplayMatrix() const
{
    return uprightToPage(getTextBox(), annotRotation_);
}

FixedMatrix PeluTextEditCtrl::getFormMatrix() const
{
    return uprightToPage(fieldRect_, annotRotation_);
}

FixedMatrix PeluTextEditCtrl::getTextToPageMatrix() const
{
    const FixedMatrix display = getDisplayMatrix();
    const FixedPoint topLeft = Mapped(FixedPoint{0, getUprightSize(getTextBox()).y}, display);
    // Negating the second axis makes y grow downwards from the top left corner. Without rotation,
    // the text point (0, 5) lands 5 below the top of the box.
    return {display.a, display.b, -display.c, -display.d, topLeft.x, topLeft.y};
}

FixedMatrix PeluTextEditCtrl::getPageToTextMatrix() const
{
    const FixedMatrix toPage = getTextToPageMatrix();
    FixedMatrix toText;
    PeluSupport.invertMatrix(&toText, &toPage);
    return toText;
}

FixedRect PeluTextEditCtrl::getContentRect() const
{
    constexpr Fixed allowance = 655; // a hundredth of a point
    const PeluTextHandler& handler = getTextHandler();
    const FixedRect extent
        = MeasureRectToFixed(handler.getContentExtent(handler.getRegionWidth().getValue() == 0));
    return Mapped(FixedRect{0, 0, Sum(extent.right, allowance), Sum(extent.bottom, allowance)},
        getTextToPageMatrix());
}

FixedRect PeluTextEditCtrl::getFittedFieldRect() const
{
    if (!autoSize_)
        return fieldRect_;
    xqMeasureRect extent = getTextHandler().getContentExtent(true);
    // A fixed region width takes the place of the measured one, so the fitted rectangle keeps that
    // width even when the text is narrower.
    if (const xqMeasurement width = getTextHandler().getRegionWidth(); width.getValue() > 0)
        extent.setWidth(width);
    const FixedRect text{0, 0, MeasurementToFixed(extent.x1()), MeasurementToFixed(extent.y1())};
    return outset(Mapped(text, getTextToPageMatrix()), insets_);
}

void PeluTextEditCtrl::setInsets(const FixedRect& insets)
{
    releaseOffscreen();
    insets_ = insets;
    // The new insets have to be stored before the scroller, the layout and the caret are brought
    // up to date, in this order, since the text box is derived from them.
    if (scroller_)
        scroller_->updateViewRect();
    editor_->relayoutToHandler();
    editor_->updateCaret();
}

void PeluTextEditCtrl::editorChanged(bool updateScrollBar, bool replaceBackground)
{
    // Growing comes first, so that the scroll bar's visibility is judged by the field's new size.
    if (autoSize_)
        growToContent(replaceBackground);
    if (updateScrollBar && hasBar())
        scrollWindow_->updateBarVisibility();
}

// The field never shrinks.
void PeluTextEditCtrl::growToContent(bool replaceBackground)
{
    xqMeasureRect extent = getTextHandler().getContentExtent(true);
    if (extent.x0().getValue() < 0)
        extent.setHorizontalRange({}, extent.x1());
    const FixedRect formerBox = getTextBox();
    const FixedPoint room = getUprightSize(formerBox);
    const Fixed width = MeasurementToFixed(extent.getWidth());
    const Fixed height = MeasurementToFixed(extent.getHeight());
    // Being larger than the box is not enough: the content must also reach beyond the extent
    // recorded at the last growth. Otherwise the same overflow would make the field grow again at
    // the next change.
    const bool widthGrew = width > room.x
        && (extent.x0() < contentExtent_.x0() || extent.x1() > contentExtent_.x1());
    const bool heightGrew = height > room.y
        && (extent.y0() < contentExtent_.y0() || extent.y1() > contentExtent_.y1());
    if (!widthGrew && !heightGrew)
        return;

    // A side that did not grow keeps its room. With room for 100 by 20, content of 120 by 15 asks
    // for 120 by 20.
    const FixedRect wanted{0, 0, widthGrew ? width : room.x, heightGrew ? height : room.y};
    const FixedRect box = Mapped(wanted, getTextToPageMatrix());
    // Holds the old field rectangle until markGrownArea narrows it, so it must be set before
    // fieldRect_ changes.
    uncoveredRect_ = fieldRect_;
    if (FixedRect field; client_->adjustBounds(box, field)) {
        fieldRect_ = field;
        // The client may choose a different field rectangle. Taking the insets anew from the
        // difference keeps the text box exactly where it was wanted.
        insets_ = {Difference(box.left, field.left), Difference(field.top, box.top),
            Difference(field.right, box.right), Difference(box.bottom, field.bottom)};
    } else {
        fieldRect_ = outset(box, insets_);
    }
    markGrownArea(formerBox, widthGrew, heightGrew);
    contentExtent_ = extent;
    AVPageViewMgr::attach(getViewDoc(), getPageNum(), fieldRect_);
    releaseOffscreen();
    if (replaceBackground) {
        if (!IsNull(backgroundForm_)) {
            releaseBackgroundForm();
            backgroundForm_ = client_->getBackgroundAppearance();
        }
        rebuildBackground();
    }

    PeluGfxDriver& driver = *context_.getEnvironment().getDriver();
    // The insets are stored by the page's sides, while the driver works upright, so they are
    // turned before its origin is set.
    const FixedRect insets = UprightInsets(insets_, annotRotation_);
    driver.setDeviceSize(MeasurementFromFixed(wanted.right), MeasurementFromFixed(wanted.bottom));
    driver.setOrigin(MeasurementFromFixed(insets.left),
        MeasurementFromFixed(Difference(getUprightSize(fieldRect_).y, insets.top)));
}

// The strip between the former text box and the field's new edge, or all of the field.
void PeluTextEditCtrl::markGrownArea(const FixedRect& formerBox, bool widthGrew, bool heightGrew)
{
    FixedRect& strip = *uncoveredRect_;
    if (widthGrew && heightGrew) {
        strip = fieldRect_;
        const FixedPoint size = getUprightSize(getTextBox());
        addDirtyRect({0, 0, size.x, size.y});
        return;
    }
    // Text height grows a quarter turn clockwise from its width. Unrotated, more height gives 270,
    // the strip at the bottom; at 90 degrees it gives 0, the strip at the right.
    const int direction = (annotRotation_ + (widthGrew ? 0 : 270)) % 360; // on the page
    if (direction == 0)
        strip = {formerBox.right, strip.top, fieldRect_.right, strip.bottom};
    else if (direction == 90)
        strip = {strip.left, fieldRect_.top, strip.right, formerBox.top};
    else if (direction == 180)
        strip = {fieldRect_.left, strip.top, formerBox.left, strip.bottom};
    else
        strip = {strip.left, formerBox.bottom, strip.right, fieldRect_.bottom};
}
