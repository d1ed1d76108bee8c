/*
 * Paints the field that is being edited: the page pixels below it with the field's own background
 * form, then the selection highlights, the text as a form XObject and the spelling marks. A
 * repaint asked for by the page view or the client goes straight to the page view, while a change
 * of text is composed offscreen and copied over. Changed areas gather in dirtyRect_ until
 * refresh() turns them into one drawArea() call. The background and the offscreen context are made
 * when first needed and kept until they are released.
 */
#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/host_process.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "system/keyboards.h"

namespace {

constexpr auto& host = PeluViewUserInterface;

bool isEmpty(const DeviceRect& rect)
{
    return rect.right <= rect.left || rect.bottom <= rect.top;
}

// The factor double{1} takes the sums out of integer arithmetic: 50000 by 50000 gives 2.5e9, more
// than a signed 32-bit integer holds.
double areaOf(const DeviceRect& rect)
{
    return (double{1} * rect.right - rect.left) * (double{1} * rect.bottom - rect.top);
}

// Fills the array from index 0 in the order given, so the callers must list the numbers in PDF
// order.
void putNumbers(CosObj dictionary, Atom key, std::initializer_list<Fixed> numbers)
{
    const CosDoc document = Cos.getObjectDoc(dictionary);
    const CosObj array = GetOrCreateArrayEntry(dictionary, key);
    for (std::int32_t index = 0; const Fixed number : numbers)
        Cos.putArrayItem(array, index++, Cos.newFixed(document, false, number));
}

}

void PeluTextEditCtrl::drawOnPageView(const std::function<void(DrawContext)>& draw)
{
    // Declared before the acquired context, so it is still there when AtEnd hands that context
    // back.
    const PageContext page{*this, pageView_};
    const DrawContext context = host.acquirePageViewContext(pageView_);
    const AtEnd release{[&] { host.releasePageViewContext(pageView_, context); }};
    draw(context);
}

Fixed PeluTextEditCtrl::getVerticalOffset() const
{
    return context_.getEnvironment().getDriver()->getVerticalOffset().value_or(0);
}

void PeluTextEditCtrl::draw(PageView pageView, const DeviceRect& update)
{
    // While rebuildBackground() captures the page, the field must not paint itself, or its text
    // would become part of its own background.
    if (!shown_ || ending_ || snapshotting_ || pageView != pageView_)
        return;
    // An externally driven field gets its text through drawForClient(). A pending scroll bar means
    // that this has just happened, so only the bar is left to draw.
    if (!externallyDriven_ && !scrollBarPending_ && touchesUpdate(pageView, update))
        drawArea(toDevice(fieldRect_), Target::pageView);
    // A pending bar is drawn even where the update rectangle misses it.
    if (isBarShown()
        && (scrollBarPending_ || IntersectIntRects(update, scrollWindow_->getBarRect())))
        drawOnPageView([&](DrawContext context) { scrollWindow_->drawBar(context); });
    scrollBarPending_ = false;
}

void PeluTextEditCtrl::drawForClient(PageView pageView, const DeviceRect& update)
{
    if (snapshotting_)
        return;
    if (touchesUpdate(pageView, update))
        drawArea(toDevice(fieldRect_), Target::pageView);
    scrollBarPending_ = isBarShown(); // it lies over the widgets that are drawn after this one
}

bool PeluTextEditCtrl::touchesUpdate(PageView pageView, const DeviceRect& update)
{
    return pageView == pageView_ && PeluView.isPageShown(pageView, getPageNum())
        && IntersectIntRects(toDevice(fieldRect_), update);
}

void PeluTextEditCtrl::refreshAfterUndo()
{
    drawArea(toDevice(fieldRect_), Target::offscreen);
}

// Finds the laid-out text that belongs to a device area. Text is drawn higher by the offset, so
// with an offset of 2 the strip from 10 to 20 shows what is laid out from 12 to 22. Bottom and top
// change places because y grows downwards in text space.
void PeluTextEditCtrl::drawArea(const DeviceRect& area, Target target)
{
    FixedRect onPage;
    IntersectFixedRect(onPage, deviceRectToPage(pageView_, area), getTextBox());
    const FixedRect text = Mapped(onPage, getPageToTextMatrix());
    const Fixed offset = getVerticalOffset();
    drawContent(
        area, {text.left, Sum(text.bottom, offset), text.right, Sum(text.top, offset)}, target);
}

void PeluTextEditCtrl::addDirtyRect(const FixedRect& rect)
{
    if (!shown_)
        return;
    // The first rectangle starts the union, later ones widen it: 10 to 20 and 40 to 50 become 10
    // to 50, with the gap included.
    const FixedRect dirty = dirtyRect_.value_or(rect);
    dirtyRect_ = {std::min(dirty.left, rect.left), std::min(dirty.top, rect.top),
        std::max(dirty.right, rect.right), std::max(dirty.bottom, rect.bottom)};
}

void PeluTextEditCtrl::refresh()
{
    if (redrawSuspended_ || (!dirtyRect_ && !uncoveredRect_))
        return;
    // The caret of an empty field has the size of the font that will be typed.
    if (!isRich() && style().fontSize == 0 && style().hasLineMetrics && getTextLength() == 0)
        if (const xqFontInstance font = editor_->getFontAt(0)) {
            context_.getEnvironment().getDisplayDriver().resetVerticalOffset(font);
            editor_->updateCaret();
        }
    constexpr Fixed margin = fixedOne / 4;
    // With only uncoveredRect_ set this is an empty rectangle at the origin. That does no harm, as
    // the whole field is then drawn instead of the clip.
    const auto [left, top, right, bottom] = dirtyRect_.value_or(FixedRect{});
    const FixedRect dirty{
        Difference(left, margin), Difference(top, margin), Sum(right, margin), Sum(bottom, margin)};
    // Text that is drawn higher or lower than it is laid out leaves no strip at the box's edge.
    const Fixed offset = getVerticalOffset();
    // With an offset of -3, text laid out at 0 is drawn at 3. Moving the dirty top along would
    // leave the strip from 0 to 3 uncopied, so the top stays where it is.
    const bool reachesTop = offset < 0 && top < -offset;
    // The same for the other edge: in a box 100 high with an offset of 4, a dirty bottom of 100
    // lies beyond 96 and isn't moved up.
    const bool reachesBottom
        = offset >= 0 && bottom > Difference(getUprightSize(getTextBox()).y, offset);
    const FixedRect shown{dirty.left, Difference(dirty.top, reachesTop ? 0 : offset), dirty.right,
        Difference(dirty.bottom, reachesBottom ? 0 : offset)};
    // Whole pixels are copied: the text of all that they cover must be there.
    DeviceRect clip;
    IntersectIntRects(InsetIntRect(toDevice(Mapped(shown, getTextToPageMatrix())), -1, -1),
        toDevice(fieldRect_), &clip);
    // After the field has grown its whole area is new, so the dirty part alone wouldn't do.
    drawArea(uncoveredRect_ ? toDevice(fieldRect_) : clip, Target::offscreen);
    dirtyRect_.reset();
}

void PeluTextEditCtrl::drawContent(const DeviceRect& clip, const FixedRect& textRect, Target target)
{
    // An empty clip comes about when the dirty text lies wholly outside the field, as when it is
    // scrolled away.
    if (redrawSuspended_ || !shown_ || isEmpty(clip))
        return;
    // With more input waiting, the work is left to a later repaint, which can cover several keys
    // at once. A page view target isn't put off, since it is that repaint. uncoveredRect_ survives
    // this return.
    if (target == Target::offscreen && os::isInputWaiting())
        return invalidate();
    std::optional<CaretHide> hidden;
    if (!IsBrowserPluginHost())
        hidden.emplace(*this);
    const PageContext page{*this, pageView_};
    CosObj form = Cos.getNullObject();
    // Page view and scroll bar draw with no call around it: an end waits, as in a validation.
    const AtEnd cleanUp{[&, outer = std::exchange(inValidation_, true)] {
        // The former value goes back, not false: drawing may take place inside a validation that
        // is still running.
        inValidation_ = outer;
        if (!IsNull(form))
            Cos.destroyObject(form);
        // Both go even when the host has raised an error, so later refreshes don't start from the
        // areas of a failed drawing.
        uncoveredRect_.reset();
        dirtyRect_.reset();
    }};
    tryHost([&] {
        std::vector<FixedRect> highlights;
        form = renderForm(textRect, highlights);
        if (!background_)
            rebuildBackground();
        // This area may reach beyond the clip, so it is copied from the background to the page
        // view separately.
        if (uncoveredRect_)
            host.copyContextToPageView(pageView_, toDevice(*uncoveredRect_), background_);
        if (target == Target::pageView) {
            drawOnPageView([&](DrawContext context) { compose(context, form, highlights); });
        } else {
            compose(getOffscreen(), form, highlights);
            host.copyContextToPageView(pageView_, clip, offscreen_);
            // Only needed here: for the page view, draw() paints the bar after the text.
            redrawScrollBar();
        }
        client_->drawHighlight();
    });
}

// The caller owns the form and destroys it after drawing. A null form is passed on, and compose()
// then leaves out the text but still paints the rest.
CosObj PeluTextEditCtrl::renderForm(const FixedRect& textRect, std::vector<FixedRect>& highlights)
{
    const CosObj form
        = WithHostErrors([&] { return context_.renderContent(textRect, highlights); });
    if (IsNull(form))
        return form;
    const FixedPoint size = getUprightSize(fieldRect_);
    const auto [a, b, c, d, h, v] = getFormMatrix();
    putNumbers(form, "BBox"_atom, {0, 0, size.x, size.y});
    putNumbers(form, "Matrix"_atom, {a, b, c, d, h, v});
    return form;
}

// The order is that of the layers: the highlights lie below the text, so that they don't cover it,
// and the spelling marks above.
void PeluTextEditCtrl::compose(
    DrawContext context, CosObj form, const std::vector<FixedRect>& highlights)
{
    const DeviceRect field = toDevice(fieldRect_);
    DeviceRect textBox = toDevice(getTextBox());
    if (autoSize_)
        textBox.top = field.top;
    // Copied before the clip is set, since the insets around the text box need the background too.
    host.copyContext(background_, field, context);
    host.pushClip(context, textBox);
    const AtEnd popClip{[&] { host.popClip(context); }};

    const HostColor highlight = host.getUIColor(0);
    const FixedMatrix toPage = getTextToPageMatrix();
    host.setDrawColors(context, highlight, highlight);
    for (const FixedRect& rect : highlights)
        host.fillRect(context, toDevice(Mapped(rect, toPage)));
    if (!IsNull(form))
        host.drawFormXObject(context, form, field, pageRotation_, 0);
    if (spellCheckOn_)
        drawSpellingMarks(context);
}

void PeluTextEditCtrl::redrawScrollBar()
{
    if (!isBarShown() || !shown_)
        return;
    const PageContext page{*this, pageView_};
    tryHost([&] {
        const DeviceRect bar = scrollWindow_->getBarRect();
        if (!background_)
            rebuildBackground();
        // getOffscreen() makes the context if there is none yet, so offscreen_ can be used
        // directly in the lines that follow.
        host.copyContext(background_, bar, getOffscreen());
        scrollWindow_->drawBar(offscreen_);
        host.copyContextToPageView(pageView_, bar, offscreen_);
    });
}

void PeluTextEditCtrl::invalidate()
{
    const DeviceRect area = getVisibleDeviceRect();
    PeluView.invalidateRect(pageView_, &area);
}

// Asks hasBar(), not isBarShown(), so the buffers have room for a bar that is hidden at the
// moment.
DeviceRect PeluTextEditCtrl::getVisibleDeviceRect()
{
    const PageContext page{*this, pageView_};
    const DeviceRect field = toDevice(fieldRect_);
    return hasBar() ? UnionIntRects(field, scrollWindow_->getBarRect()) : field;
}

// Of a field that is far larger than the window, only what is seen is buffered.
bool PeluTextEditCtrl::limitToAperture(DeviceRect& rect) const
{
    // For an aperture of 1000 by 800 the limit is 3,200,000 pixels: a field of 2000 by 1600 is
    // still buffered whole, one of 2000 by 1601 is cut. The result is kept by the callers, because
    // a cut buffer has to be released when the page scrolls.
    const DeviceRect aperture = PeluView.getAperture(pageView_);
    if (areaOf(rect) <= 4 * areaOf(aperture))
        return false;
    // The input is a copy, as the result is written to the same rectangle.
    IntersectIntRects(DeviceRect{rect}, aperture, &rect);
    // A field that is scrolled out of sight would give an empty area; at least one pixel each way
    // is kept for the context.
    rect.right = std::max(rect.right, rect.left + 1);
    rect.bottom = std::max(rect.bottom, rect.top + 1);
    return true;
}

DrawContext PeluTextEditCtrl::getOffscreen()
{
    if (!offscreen_) {
        DeviceRect area = getVisibleDeviceRect();
        offscreenClipped_ = limitToAperture(area);
        offscreen_ = host.beginPageViewDrawing(pageView_, area);
    }
    return offscreen_;
}

void PeluTextEditCtrl::releaseOffscreen()
{
    offscreenClipped_ = false;
    // The member is cleared before the host is called, so an error there can't lead to a second
    // release.
    if (offscreen_)
        host.releaseDrawContext(std::exchange(offscreen_, nullptr));
}

void PeluTextEditCtrl::rebuildBackground()
{
    releaseBackground();
    const PageContext page{*this, pageView_};
    DeviceRect area = getVisibleDeviceRect();
    backgroundClipped_ = limitToAperture(area);
    // Below a field's own background, too: its edges let the page through, and what the page view
    // shows there now may be that background already.
    snapshotting_ = true;
    // If the capture fails, pageSnapshot_ stays null and the background is drawn without the
    // page's pixels. The flag is reset either way.
    tryHost([&] { pageSnapshot_ = host.captureImage(pageView_, area); });
    snapshotting_ = false;
    // The bar only borrows the snapshot; releaseBackground() takes it back before the image is
    // disposed of.
    if (hasBar())
        scrollWindow_->setBarBackground(pageSnapshot_);
    background_ = host.beginPageViewDrawing(pageView_, area);
    if (pageSnapshot_)
        host.copyPort(background_, pageSnapshot_, area, area);
    if (!IsNull(backgroundForm_))
        host.drawFormXObject(background_, backgroundForm_, toDevice(fieldRect_), pageRotation_, 0);
}

void PeluTextEditCtrl::releaseBackground()
{
    backgroundClipped_ = false;
    if (pageSnapshot_) {
        if (hasBar())
            scrollWindow_->setBarBackground(nullptr);
        host.disposePort(pageView_, std::exchange(pageSnapshot_, nullptr));
    }
    if (background_)
        host.releaseDrawContext(std::exchange(background_, nullptr));
}

void PeluTextEditCtrl::releaseBackgroundForm()
{
    if (IsNull(backgroundForm_))
        return;
    // Destroying the form is mere housekeeping, which the guard keeps from showing in the
    // document's flags.
    const DocFlagsGuard unchanged{getDocument()};
    Cos.destroyObject(std::exchange(backgroundForm_, Cos.getNullObject()));
}
