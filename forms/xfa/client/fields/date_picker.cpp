/*
 * Gives a date field a drop-down button on the page and a calendar that floats over it. While the
 * calendar object exists, callbacks of the page view draw the button, set its cursor and turn
 * clicks into opening the drop-down. The calendar starts on the day in the field's edit; a picked
 * day is written back into that edit, and a deferred call then leaves the field, which stores the
 * value, and focuses it again. Scripts can end the edit on the way, so field and edit are looked
 * up anew for each use.
 */
#include "forms/engine/locale/lc_date.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/combo_box/combo_drop_down.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/pageview/page_view_watcher.h"
#include "forms/ui/kit/views/container_views.h"
#include "forms/ui/kit/views/date_view.h"
#include "forms/ui/textedit/text_edit.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/client/fields/date_texts.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cstdio>

namespace {

// Null for an annotation without a field, for a field without an XFA field and for one that holds
// no date.
XFAFieldImpl* fieldForDates(PDAnnot annotation)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    XFAFieldImpl* formField = field ? AsXFAField(field->getXFANode(true)) : nullptr;
    return formField && HoldsXFADate(*formField) ? formField : nullptr;
}

// Centred under the widget, or above it where there is more room.
DeviceRect placeAt(const DeviceRect& widget, const DeviceRect& shown, const DevicePoint& size)
{
    const std::int32_t middle = widget.left + (widget.right - widget.left) / 2;
    // The left edge wins when the calendar is wider than the shown area. With a widget from 100 to
    // 200, a width of 180 and an area from 0 to 600, the middle is 150 and left becomes 60.
    const std::int32_t left
        = std::max(std::min(middle - size.x / 2, shown.right - size.x), shown.left);
    // Above is taken only when the calendar doesn't fit below but does fit there: a widget from
    // 500 to 520, a height of 160 and an area from 0 to 600 give 680 > 600, so the top is 340.
    // When neither side fits, it goes below.
    const bool fitsBelow = widget.bottom + size.y <= shown.bottom;
    const std::int32_t top
        = fitsBelow || widget.top - size.y < shown.top ? widget.bottom : widget.top - size.y;
    return {left, top, left + size.x, top + size.y};
}

}

// Its address is the data of the registered callbacks, so it can't be copied, and the destructor
// has to take each of them back.
class XFADatePicker::Calendar {
public:
    Calendar(PageView pageView, CWidget& widget)
        : pageView_(pageView)
        , annotation_(widget.getAnnot())
        , page_(widget.getPageIndex())
    {
        PeluView.registerClickProc(hostCallback<onClick>(), this);
        PeluView.registerCursorProc(hostCallback<onCursor>(), this);
        PeluView.registerDrawProc(hostCallback<onDraw>(), this);
        redrawButton();
    }
    ~Calendar()
    {
        // A call still waiting would otherwise reach a deleted calendar.
        PeluViewUserInterface.cancelDeferredCall(hostCallback<leaveAndReturn>(), this);
        PeluView.unregisterClickProc(hostCallback<onClick>(), this);
        PeluView.unregisterCursorProc(hostCallback<onCursor>(), this);
        PeluView.unregisterDrawProcWithData(hostCallback<onDraw>(), this);
        // A host error must not leave the destructor. The draw callback is gone by now, so this
        // redraw removes the arrow.
        tryHost([&] {
            container_.release();
            redrawButton();
        });
    }
    Calendar(const Calendar&) = delete;
    Calendar& operator=(const Calendar&) = delete;

    // The calendar itself stays visible inside its hidden container.
    bool isShown() const { return container_.isVisible(); }
    void hide() { container_.setVisible(false); }
    void show();
    void keyDown(std::uint16_t key, std::int16_t modifiers) { days_.keyDown(key, modifiers); }

private:
    DeviceRect getButton() const; // empty when the widget has gone
    void redrawButton() const;
    HostTimeRec getPresentDay() const;
    void pick();

    static void onNotify(std::int16_t code, void* calendar);
    static void leaveAndReturn(void* calendar);
    static bool onClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount, void* calendar);
    static bool onCursor(PageView pageView, std::int32_t x, std::int32_t y, void* calendar);
    static void onDraw(PageView pageView, const DeviceRect* update, void* calendar);

    PageView pageView_;
    PDAnnot annotation_;
    int page_;
    CAVTableContainerView container_; // floats over the page; null until it is first shown
    CAVDateTimeView days_;
};

DeviceRect XFADatePicker::Calendar::getButton() const
{
    CWidget* widget = PDModel.isAnnotValid(annotation_) ? GetWidgetFromAnnot(annotation_) : nullptr;
    if (!widget)
        return {};
    const CurrentPage current{pageView_, page_};
    return GetDropDownButtonRect(PeluView.getAnnotRect(pageView_, annotation_),
        GetRotationRelativeToPage(annotation_, widget->getRotation(), page_),
        widget->isRightToLeft(), true);
}

void XFADatePicker::Calendar::redrawButton() const
{
    const DeviceRect button = getButton();
    if (button != DeviceRect{})
        PeluView.invalidateRect(pageView_, &button);
}

// Draws nothing for other views or pages, or where the update misses the button.
void XFADatePicker::Calendar::onDraw(PageView pageView, const DeviceRect* update, void* calendar)
{
    const auto& self = *static_cast<Calendar*>(calendar);
    if (pageView != self.pageView_ || PeluView.getCurrentPageNum(pageView) != self.page_)
        return;
    CWidget* widget = GetWidgetFromAnnot(self.annotation_);
    if (widget && IntersectIntRects(*update, self.getButton()))
        DrawDropDownArrow(pageView, PeluView.getAnnotRect(pageView, self.annotation_),
            GetRotationRelativeToPage(self.annotation_, widget->getRotation(), self.page_),
            widget->isRightToLeft(), true);
}

bool XFADatePicker::Calendar::onClick(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* calendar)
{
    const auto& self = *static_cast<Calendar*>(calendar);
    if (pageView != self.pageView_ || !PointInIntRect(x, y, self.getButton()))
        return false;
    OpenComboDropDown(PeluView.getPageViewDoc(pageView), self.annotation_);
    return true;
}

bool XFADatePicker::Calendar::onCursor(
    PageView pageView, std::int32_t x, std::int32_t y, void* calendar)
{
    const auto& self = *static_cast<Calendar*>(calendar);
    if (pageView != self.pageView_ || !PointInIntRect(x, y, self.getButton()))
        return false;
    constexpr std::uint32_t arrow = 3;
    PeluView.setCursor(GetCursorByIndex(arrow));
    return true;
}

// Today where the text is no date.
HostTimeRec XFADatePicker::Calendar::getPresentDay() const
{
    LcDate day = LcDate::today();
    XFAFieldImpl* field = fieldForDates(annotation_);
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView_, annotation_);
    if (field && edit) {
        // An edit begins with what the field shows, which its edit picture needn't be able to read.
        const xqString value = edit->isModified()
            ? ReadXFADate(*field, xqString(edit->getText().utf8()))
            : field->getRawValueText();
        // Both sources are read as ISO text: the raw value as it is, typed text after ReadXFADate
        // has converted it. What doesn't parse leaves today in place.
        day = LcDate::parseISO(value).value_or(day);
    }
    return {.year = static_cast<std::int16_t>(day.getYear()),
        .month = static_cast<std::int16_t>(day.getMonth()),
        .day = static_cast<std::int16_t>(day.getDay())};
}

void XFADatePicker::Calendar::show()
{
    // The views are made once, at the first opening, and used again after hiding.
    if (!container_.view()) {
        container_.setView(CAVTableContainerView::create(
            PeluViewUserInterface.getPageViewRootView(pageView_), nullptr, 0));
        days_.setView(CAVDateTimeView::create(container_.view(), 0));
        days_.setNotifyProc(hostCallback<onNotify>(), this);
    }
    ReportingEngineErrors([&] { days_.setDate(getPresentDay()); });
    const CurrentPage current{pageView_, page_};
    // Worked out at each opening, since scrolling or zooming moves the widget.
    container_.setBounds(placeAt(PeluView.getAnnotRect(pageView_, annotation_),
        PeluView.getAperture(pageView_), days_.preferredSize()));
    container_.setVisible(true);
}

void XFADatePicker::Calendar::onNotify(std::int16_t code, void* calendar)
{
    if (code == datePicked)
        static_cast<Calendar*>(calendar)->pick();
}

void XFADatePicker::Calendar::pick()
{
    const HostTimeRec date = days_.getDate();
    // Hidden before the lookup, so it closes even when the field or its edit has gone.
    hide();
    XFAFieldImpl* field = fieldForDates(annotation_);
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView_, annotation_);
    if (!field || !edit)
        return;
    char day[32];
    // Leading zeros are needed for the ISO form: month 3 becomes 03.
    std::snprintf(day, sizeof day, "%04d-%02d-%02d", date.year, date.month, date.day);
    xqString text(day);
    // When the conversion raises an error, the text keeps its ISO form, and that goes into the
    // edit.
    ReportingEngineErrors([&] { text = WriteXFADay(*field, text); });
    // The day is stored when the field is left. That ends the edit, which may still be handling the
    // key that picked the day.
    PeluViewUserInterface.deferCall(hostCallback<leaveAndReturn>(), this);
    edit->replaceFrom(NewASTextFromXQString(text), 0); // scripts may end the edit, and this with it
}

void XFADatePicker::Calendar::leaveAndReturn(void* calendar)
{
    // Copied first, because ending the edit deletes the calendar that holds it.
    PageView pageView = static_cast<Calendar*>(calendar)->pageView_;
    const PageViewDestroyWatcher watcher{pageView};
    ClearTextSelection(PeluView.getPageViewDoc(pageView)); // the calendar has gone with the edit
    const PDAnnot focus = pageView ? PeluView.getFocusAnnot(pageView) : PDAnnot{};
    if (!PDModel.isAnnotValid(focus))
        return;
    PeluView.clearFocusAnnot(pageView);
    // Tested again, since giving up the focus may have closed the view or deleted the annotation.
    if (pageView && PDModel.isAnnotValid(focus))
        PeluView.setFocusAnnot(pageView, focus, nullptr);
}

XFADatePicker::XFADatePicker(PageView pageView, PDAnnot annotation)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    XFAFieldImpl* field = widget ? fieldForDates(annotation) : nullptr;
    // Read-only fields and those whose access isn't open get no calendar; toggle then does nothing
    // and keyDown takes no key.
    if (field && !(widget->getField()->getFlags() & flagReadOnly)
        && GetXFAEffectiveAccess(*field) == XFAAccess::open)
        calendar_ = std::make_unique<Calendar>(pageView, *widget);
}

// Has to stay below Calendar, because destroying the pointer's object needs the complete type.
XFADatePicker::~XFADatePicker() = default;

void XFADatePicker::toggle()
{
    if (calendar_)
        calendar_->isShown() ? calendar_->hide() : calendar_->show();
}

// While the calendar is hidden, only the down key is taken, and it opens it. While it is shown,
// each key counts as handled, and Escape hides it.
bool XFADatePicker::keyDown(std::uint16_t key, std::int16_t modifiers)
{
    if (!calendar_ || (!calendar_->isShown() && key != downKey))
        return false;
    if (!calendar_->isShown())
        calendar_->show();
    else if (key == escapeKey)
        calendar_->hide();
    else
        calendar_->keyDown(key, modifiers);
    return true;
}
