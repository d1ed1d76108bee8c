/*
 * Gives a date field in edit a calendar that drops down from a button drawn over the annotation.
 * The picker makes a calendar just for a field that may be changed, so its methods have to cope
 * with having none. While it lives, the calendar is called by the host for clicks, the cursor and
 * drawing. A picked day is written into the running edit, and a deferred call then leaves the
 * field and gives it the focus again. Text and day are converted by the functions for date texts.
 */
#include "forms/document/xfa_form/mirror/date_texts.h"
#include "forms/document/xfa_form/mirror/floating_calendar.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/screen/page_view_watcher.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

namespace {

// Null for an annotation without a field, a field without an XFA field behind it, and one that
// holds no date.
XFAFieldImpl* fieldForDates(PDAnnot annotation)
{
    CPDField* field = GetFieldFromAnnot(annotation);
    XFAFieldImpl* formField = field ? AsXFAField(field->getXFANode(true)) : nullptr;
    return formField && HoldsXFADate(*formField) ? formField : nullptr;
}

}

// Keeps the annotation and not the widget or the edit, as both may go while the calendar is open.
// They are looked up again at each use.
class XFADatePicker::Calendar {
public:
    Calendar(PageView pageView, CWidget& widget)
        : pageView_(pageView)
        , annotation_(widget.getAnnot())
        , page_(widget.getPageIndex())
        , days_(pageView, [this] { pick(); })
    {
        // The host gets this object's address with each callback. It must therefore stay where it
        // was made, which is why copying is deleted below, and each registration needs its
        // counterpart in the destructor.
        PeluView.registerClickProc(hostCallback<onClick>(), this);
        PeluView.registerCursorProc(hostCallback<onCursor>(), this);
        PeluView.registerDrawProc(hostCallback<onDraw>(), this);
        redrawButton();
    }
    ~Calendar()
    {
        // A day may have been picked just before. Without this the host would later call
        // leaveAndReturn with an object that has gone.
        PeluViewUserInterface.cancelDeferredCall(hostCallback<leaveAndReturn>(), this);
        PeluView.unregisterClickProc(hostCallback<onClick>(), this);
        PeluView.unregisterCursorProc(hostCallback<onCursor>(), this);
        PeluView.unregisterDrawProcWithData(hostCallback<onDraw>(), this);
        // Comes after the drawing callback has been removed, so that the repaint leaves the button
        // out.
        tryHost([&] { redrawButton(); });
    }
    Calendar(const Calendar&) = delete;
    Calendar& operator=(const Calendar&) = delete;

    bool isShown() const { return days_.isShown(); }
    void hide() { days_.hide(); }
    void show();
    void moveTo(const LcDate& day) { days_.moveTo(day); }
    xqString getDay() const { return days_.getDay(); }
    bool keyDown(std::uint16_t key, std::int16_t modifiers)
    {
        return days_.keyDown(key, modifiers);
    }

private:
    DeviceRect getButton() const; // empty when the widget has gone
    void redrawButton() const;
    LcDate getPresentDay() const;
    void pick();

    static void leaveAndReturn(void* calendar);
    static bool onClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount, void* calendar);
    static bool onCursor(PageView pageView, std::int32_t x, std::int32_t y, void* calendar);
    static void onDraw(PageView pageView, const DeviceRect* update, void* calendar);

    PageView pageView_;
    PDAnnot annotation_;
    int page_;
    FloatingCalendar days_;
};

// Worked out at each call, since the annotation's rectangle on the screen changes with scrolling
// and zoom. The annotation is checked before its widget is looked up.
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
    // An empty rectangle means that the widget has gone and there is nothing to repaint.
    const DeviceRect button = getButton();
    if (button != DeviceRect{})
        PeluView.invalidateRect(pageView_, &button);
}

// The host calls this for other views and pages too, so both are compared first. The arrow is
// drawn just when the part being updated touches the button.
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

// Goes through the same function that opens a combo box's list, rather than showing the calendar
// itself. False leaves a click outside the button to others.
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
    // The same test as for a click, so the cursor changes just where a click opens the calendar.
    const auto& self = *static_cast<Calendar*>(calendar);
    if (pageView != self.pageView_ || !PointInIntRect(x, y, self.getButton()))
        return false;
    constexpr std::uint32_t arrow = 3;
    PeluView.setCursor(GetCursorByIndex(arrow));
    return true;
}

// Today where the text is no date.
LcDate XFADatePicker::Calendar::getPresentDay() const
{
    // Today is the value to fall back on: without a field or an edit it is returned as it is, and
    // a text that can't be parsed leaves it unchanged.
    LcDate day = LcDate::today();
    XFAFieldImpl* field = fieldForDates(annotation_);
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView_, annotation_);
    if (field && edit) {
        // An edit begins with what the field shows, which its edit picture needn't be able to read.
        const xqString value = edit->isModified()
            ? ReadXFADate(*field, xqString(edit->getText().utf8()))
            : field->getRawValueText();
        day = LcDate::parseISO(value).value_or(day);
    }
    return day;
}

void XFADatePicker::Calendar::show()
{
    LcDate day = LcDate::today();
    // If reading the field raises an error, that is reported and the calendar still opens, at
    // today.
    ReportingEngineErrors([&] { day = getPresentDay(); });
    const CurrentPage current{pageView_, page_};
    days_.show(PeluView.getAnnotRect(pageView_, annotation_), day);
}

// Needs the field and its running edit. Without either the calendar just closes and nothing is
// written.
void XFADatePicker::Calendar::pick()
{
    hide();
    XFAFieldImpl* field = fieldForDates(annotation_);
    PeluTextEditCtrl* edit = FindInPlaceEdit(pageView_, annotation_);
    if (!field || !edit)
        return;
    // Starts as the plain day, so if formatting raises an error, that is what goes into the edit.
    xqString text = days_.getDay();
    ReportingEngineErrors([&] { text = WriteXFADay(*field, text); });
    // The day is stored when the field is left. That ends the edit, which may still be handling the
    // key that picked the day.
    PeluViewUserInterface.deferCall(hostCallback<leaveAndReturn>(), this);
    // Last on purpose: the deferred call is queued by now, and no member is used after this. If
    // the edit does end here, the destructor cancels that call.
    edit->replaceFrom(NewASTextFromXQString(text), 0); // scripts may end the edit, and this with it
}

void XFADatePicker::Calendar::leaveAndReturn(void* calendar)
{
    // Copied out at once, because clearing the selection below ends the edit and destroys the
    // calendar. From there on just local variables may be used.
    PageView pageView = static_cast<Calendar*>(calendar)->pageView_;
    // Notices when the view is destroyed during the steps below, each of which can run scripts.
    // This is why pageView is tested again before it is used.
    const PageViewDestroyWatcher watcher{pageView};
    ClearTextSelection(PeluView.getPageViewDoc(pageView)); // the calendar has gone with the edit
    const PDAnnot focus = pageView ? PeluView.getFocusAnnot(pageView) : PDAnnot{};
    // Without an annotation in focus there is none to leave and come back to.
    if (!PDModel.isAnnotValid(focus))
        return;
    // Taking the focus away is what stores the day, so it is needed even though the same
    // annotation gets the focus back.
    PeluView.clearFocusAnnot(pageView);
    const FocusRecord byKey{.origin = FocusRecord::tab}; // the next letter replaces the day
    // Storing the day may have closed the view or removed the annotation, so both are tested once
    // more.
    if (pageView && PDModel.isAnnotValid(focus))
        PeluView.setFocusAnnot(pageView, focus, &byKey);
}

// Makes no calendar for a field that holds no date, is read-only or whose effective access isn't
// open. The other methods then do nothing or give an empty answer.
XFADatePicker::XFADatePicker(PageView pageView, PDAnnot annotation)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    XFAFieldImpl* field = widget ? fieldForDates(annotation) : nullptr;
    if (field && !(widget->getField()->getFlags() & flagReadOnly)
        && GetXFAEffectiveAccess(*field) == XFAAccess::open)
        calendar_ = std::make_unique<Calendar>(pageView, *widget);
}

XFADatePicker::~XFADatePicker() = default;

void XFADatePicker::toggle()
{
    if (calendar_)
        calendar_->isShown() ? calendar_->hide() : calendar_->show();
}

bool XFADatePicker::isShown() const
{
    return calendar_ && calendar_->isShown();
}

xqString XFADatePicker::getDay() const
{
    return calendar_ ? calendar_->getDay() : xqString();
}

// Opens the calendar at the field's own day first and then moves it to the given one. A text that
// is no ISO date leaves it at the field's day.
void XFADatePicker::show(const xqString& day)
{
    if (!calendar_)
        return;
    calendar_->show();
    if (const auto reached = LcDate::parseISO(day))
        calendar_->moveTo(*reached);
}

// An open calendar gets each key and decides itself whether it takes it. A closed one takes just
// the down key, which opens it.
bool XFADatePicker::keyDown(std::uint16_t key, std::int16_t modifiers)
{
    if (isShown())
        return calendar_->keyDown(key, modifiers);
    if (!calendar_ || key != downKey)
        return false;
    calendar_->show();
    return true;
}
