/*
 * Draws the list box while it is being edited and caches what it draws. Both redraw, which goes
 * through an off-screen context, and draw, which goes straight to the view, end in drawInto, and
 * that asks getComposedXObject for the finished form. Missing layers are built on the way: the
 * rows and selection bands by buildRowsXObject, each single row by getRowXObject. The setters and
 * the two forget methods drop just the caches their change makes stale. Building rows also records
 * measured heights in metrics_, which later placement and the focus frame rely on.
 */
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/kinds/list_box/list_box_parts.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <string>

// The list is drawn as one form XObject, made of others: background, selection, rows, foreground.
// Each row is one too, so that scrolling and selecting only put them together anew.

namespace {

// Gives back what was drawn when its scope ends, be it by a host error.
class OffScreenDrawing {
public:
    OffScreenDrawing(PageView pageView, const DeviceRect& rect)
        : pageView_(pageView)
        , context_(PeluViewUserInterface.beginPageViewDrawing(pageView, rect))
    {
    }
    ~OffScreenDrawing() { PeluViewUserInterface.releaseDrawContext(context_); }
    // A copy would release the same context a second time.
    OffScreenDrawing(const OffScreenDrawing&) = delete;
    OffScreenDrawing& operator=(const OffScreenDrawing&) = delete;

    DrawContext context() const { return context_; }
    // Has to be called explicitly after the last drawing call; if a host error leaves the scope
    // earlier, only the destructor runs and the half-finished drawing is released without this
    // step.
    void show() { PeluViewUserInterface.endPageViewDrawing(pageView_, context_); }

private:
    PageView pageView_;
    DrawContext context_;
};

// Unlike OffScreenDrawing this has no separate show step: the destructor ends the drawing on every
// way out of the scope, a host error included.
class ViewDrawing {
public:
    ViewDrawing(PageView pageView, const DeviceRect& rect)
        : pageView_(pageView)
        , context_(PeluViewUserInterface.beginViewDraw(pageView, rect))
    {
    }
    ~ViewDrawing() { PeluViewUserInterface.endViewDraw(pageView_, context_); }
    ViewDrawing(const ViewDrawing&) = delete;
    ViewDrawing& operator=(const ViewDrawing&) = delete;

    DrawContext context() const { return context_; }

private:
    PageView pageView_;
    DrawContext context_;
};

// Leaves out an empty form, so optional layers need no test at the call. The name must be unique
// within one writer, since it is the key by which the content finds the form in its resources.
void place(ContentWriter& writer, Atom name, const ScratchForm& form)
{
    if (!form.get())
        return;
    writer.addXObject(Atom::none, name, form.get());
    writer.drawXObject(name);
}

}

// Takes ownership of the new form and destroys the one held before, so a form that is already held
// must not be passed in again. A PDF null object is stored as nullptr, which lets callers test
// get() alone.
void ScratchForm::reset(CosObj form)
{
    if (form_)
        Cos.destroyObject(form_);
    form_ = form && !IsNull(form) ? form : nullptr;
}

// What is there

void ListBoxEditControl::setBackground(CosObj appearance)
{
    takeUpright(background_, appearance);
}

void ListBoxEditControl::setForeground(CosObj appearance)
{
    takeUpright(foreground_, appearance);
}

// Stores a copy made for document_, so the caller still owns the appearance it passed and has to
// destroy it. Only the composed form is dropped, because the rows don't depend on the frame around
// them.
void ListBoxEditControl::takeUpright(ScratchForm& form, CosObj appearance)
{
    form.reset(IsNull(appearance) ? appearance : Cos.copyObject(appearance, document_, true));
    // A null entry counts as absent in a PDF dictionary, which leaves the identity matrix. The
    // rotation is applied once to the whole in getComposedXObject; a matrix left here would turn
    // this layer twice.
    if (form.get())
        ReplaceDictEntry(form.get(), "Matrix"_atom, Cos.getNullObject());
    composedForm_.reset();
}

// For changes that move rows or alter which are selected. The single row forms stay valid, since
// each is drawn relative to its own corner and kept apart for both states.
void ListBoxEditControl::forgetPlaces()
{
    composedForm_.reset();
    selectionForm_.reset();
    rowsForm_.reset();
}

// For changes to the rows themselves, such as text or font, after which no cached row can be
// reused.
void ListBoxEditControl::forgetRows()
{
    forgetPlaces();
    rowForms_.clear();
}

// Only ever narrows the area: with a right edge at 98 and a bar starting at 84 the result ends at
// 84, while an area that already ends at 80 keeps its edge.
FixedRect ListBoxEditControl::withoutScrollBar(FixedRect area) const
{
    if (!metrics_->hasScrollBar())
        return area;
    const FixedRect& bar = metrics_->getScrollBarRect();
    if (metrics_->isScrollBarLeft())
        area.left = std::max(area.left, bar.right);
    else
        area.right = std::min(area.right, bar.left);
    return area;
}

// Reaches to the border, so selection bands and the focus frame run wider than the text, which
// getTextArea insets further.
FixedRect ListBoxEditControl::getRowArea() const
{
    return withoutScrollBar(metrics_->getBorderRect());
}

FixedRect ListBoxEditControl::getTextArea() const
{
    return withoutScrollBar(metrics_->getContentRect());
}

// Building

CosObj ListBoxEditControl::getRowXObject(std::uint32_t index, bool selected)
{
    // The cache keeps ownership of the returned form. It holds until the row is scrolled out of
    // view or forgetRows is called.
    RowForms& forms = rowForms_[index];
    ScratchForm& form = selected ? forms.selected : forms.normal;
    if (form.get())
        return form.get();
    const FormString text = FormString::fromText(texts_[index].handle());
    // Text taller than a line by more than one unit gets a height of its own. This has to happen
    // before the box is made, and buildRowsXObject reads the height only after this call for the
    // same reason.
    if (const Fixed height = measure(texts_[index]).y;
        height > metrics_->getLineHeight() + fixedOne)
        metrics_->setItemHeight(index, height);

    const FixedRect box{0, metrics_->getItemHeight(index), widthOf(getTextArea()), 0};
    TextEditAttrs attrs = rowText_;
    if (selected)
        attrs.color = GetSelectedTextColor();
    textWriter_.reset();
    textWriter_.drawTextRecord(text, attrs, box, false);
    textWriter_.setBBox(box);
    form.reset(textWriter_.makeFormXObject(document_, 0));
    return form.get();
}

// Walks down from the top item and writes two forms at once, one for the row contents and one for
// the selection bands, so that all bands end up beneath all text.
void ListBoxEditControl::buildRowsXObject()
{
    const FixedRect area = getRowArea();
    const Fixed left = getTextArea().left;
    const std::uint32_t top = metrics_->getTopItem();
    ContentWriter rows, bands;
    bands.setFillColor(GetSelectionColor());

    std::uint32_t index = top;
    Fixed lower = area.top;
    // Halfway through a scroll the first row starts above the area. With an offset of 0.25 and a
    // row height of 12, drawing begins 3 higher, and the clip in getComposedXObject cuts that part
    // off.
    if (const float offset = scroll_->getPartialItemOffset(); offset > 0)
        lower += PeluSupport.fixedMultiply(
            PeluSupport.floatToFixed(offset), metrics_->getItemHeight(top));
    // Goes on while the next row would still start inside the area, so the last one may be cut by
    // the lower edge. In an area 50 high with rows of 12, five are drawn and the fifth sticks out
    // by 10.
    for (; index < getRowCount() && lower > area.bottom; ++index) {
        const bool selected = selection_.contains(index);
        CosObj row = getRowXObject(index, selected);
        const Fixed upper = lower;
        lower -= metrics_->getItemHeight(index);
        if (selected) {
            bands.rectangle({area.left, upper, area.right, lower});
            bands.fill();
        }
        // Skipped only after lower has moved on, so a row without a form still takes up its space
        // and the others stay in place.
        if (!row)
            continue;
        const Atom name = Core.atomFromString(("FRM" + std::to_string(index)).c_str());
        // Without saving and restoring, each row's shift would add to those of the rows before it.
        rows.saveState();
        rows.concatMatrix({.h = left, .v = lower});
        rows.addXObject(Atom::none, name, row);
        rows.drawXObject(name);
        rows.restoreState();
    }
    // Keeps the cache as small as the view: with top 3 and index 8, only rows 3 to 7 remain.
    std::erase_if(
        rowForms_, [&](const auto& row) { return row.first < top || row.first >= index; });
    rows.setBBox(metrics_->getLocalRect());
    rowsForm_.reset(rows.makeFormXObject(document_, 0));
    bands.setBBox(metrics_->getLocalRect());
    selectionForm_.reset(selection_.empty() ? nullptr : bands.makeFormXObject(document_, 0));
}

// Stacks background, selection, rows and foreground in that order. The clip to the border
// rectangle holds only between saveState and restoreState, so it cuts rows scrolled partly out but
// not the foreground.
CosObj ListBoxEditControl::getComposedXObject()
{
    if (composedForm_.get())
        return composedForm_.get();
    if (!rowsForm_.get())
        buildRowsXObject();
    ContentWriter writer;
    place(writer, "bG"_atom, background_);
    writer.saveState();
    writer.rectangle(metrics_->getBorderRect());
    writer.clip();
    writer.endPath();
    place(writer, "sF"_atom, selectionForm_);
    place(writer, "lF"_atom, rowsForm_);
    writer.restoreState();
    place(writer, "fG"_atom, foreground_);
    writer.setBBox(metrics_->getLocalRect());
    composedForm_.reset(writer.makeFormXObject(document_, metrics_->getRotation()));
    return composedForm_.get();
}

// Showing

// A list without a background is drawn over what the page shows without it.
void ListBoxEditControl::captureBackground()
{
    // The image is taken once and then reused. The capturing_ test stops a nested call while the
    // host is drawing the page for the capture.
    if (!backgroundColor_.isSpace(ColorSpec::transparent) || captured_ || capturing_)
        return;
    // Lifts the suppression and clears the flag even when captureImage ends in a host error;
    // otherwise redraw and draw would return early from then on.
    struct Capturing {
        PageView pageView;
        bool& flag;
        ~Capturing()
        {
            PeluView.setSuppressDrawing(pageView, false);
            flag = false;
        }
    } const scope{pageView_, capturing_};
    capturing_ = true;
    PeluView.setSuppressDrawing(pageView_, true);
    captured_ = PeluViewUserInterface.captureImage(pageView_, metrics_->getDeviceRect());
}

void ListBoxEditControl::redraw()
{
    // Host calls below may lead to the edit being ended and its owner dropped, so this reference
    // keeps the object alive until the method returns.
    const Owner alive = shared_from_this();
    if (capturing_)
        return;
    const CurrentPage current{pageView_, page_};
    // Done before the off-screen drawing is opened, so that the capture doesn't run inside it.
    captureBackground();
    const DeviceRect rect = metrics_->getDeviceRect();
    OffScreenDrawing drawing{pageView_, rect};
    if (captured_) {
        PeluViewUserInterface.drawImage(captured_, rect, drawing.context(), 0);
    } else if (!backgroundColor_.isSpace(ColorSpec::transparent)) {
        // The view would keep all that lies below.
        const HostColor color = ToHostColor(backgroundColor_);
        PeluViewUserInterface.setDrawColors(drawing.context(), color, color);
        PeluViewUserInterface.fillRect(drawing.context(), rect);
    }
    drawInto(drawing.context(), rect);
    drawing.show();
}

// Paints the list without capturing or filling anything beneath it; redraw is the one that lays
// the ground first.
void ListBoxEditControl::draw()
{
    const Owner alive = shared_from_this();
    if (capturing_)
        return;
    const CurrentPage current{pageView_, page_};
    const DeviceRect rect = metrics_->getDeviceRect();
    const ViewDrawing drawing{pageView_, rect};
    drawInto(drawing.context(), rect);
}

void ListBoxEditControl::drawInto(DrawContext context, const DeviceRect& rect)
{
    if (CosObj form = getComposedXObject())
        PeluViewUserInterface.drawFormXObject(
            context, form, rect, PDModel.getPageRotate(PeluView.getPageViewPage(pageView_)), 0);
    // Drawn over the composed form rather than into it, so moving the current row needs no new
    // form.
    if (multipleSelection_)
        drawFocusFrame(context);
    scroll_->draw(context);
}

void ListBoxEditControl::drawFocusFrame(DrawContext context)
{
    // No current row (a negative value) counts as row 0. The test below also covers an empty list,
    // where index 0 is not less than the row count, and keeps getItemHeight within its range.
    const auto index = static_cast<std::uint32_t>(std::max(current_, 0));
    const std::uint32_t top = metrics_->getTopItem();
    if (index < top || index > metrics_->getLastVisibleItem() || index >= getRowCount())
        return;
    constexpr std::int32_t dotted = 2;
    FixedRect row = getRowArea();
    // With top item 2, index 4 and rows of 12, the frame starts 24 below the upper edge.
    row.top -= metrics_->getRangeHeight(top, index);
    row.bottom = row.top - metrics_->getItemHeight(index);
    const DeviceRect frame = metrics_->localRectToDevice(row);
    const HostColor black{ColorSpec::rgb, {}};
    PeluViewUserInterface.setDrawColors(context, black, black);
    PeluViewUserInterface.setLineStyle(context, dotted);
    PeluViewUserInterface.frameRect(context, frame);
    // A second frame one pixel further in makes the line two pixels thick.
    PeluViewUserInterface.frameRect(context, InsetIntRect(frame, 1, 1));
}
