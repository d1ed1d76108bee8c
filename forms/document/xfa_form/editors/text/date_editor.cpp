/*
 * Edits date and time fields as text, and gives those that hold a date a button with a calendar.
 * Typed text is turned into the stored value in commit. A day picked in the calendar is put into
 * the text, and a deferred call then leaves the field, which commits it, and returns the focus.
 * That call carries a bare pointer to the editor, so it is cancelled whenever the edit ends.
 */
#include "forms/document/xfa_form/editors/text/date_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/text/edited_text.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/mirror/date_texts.h"
#include "forms/document/xfa_form/mirror/floating_calendar.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

piXFADateTimeEditor::piXFADateTimeEditor(XFAClientManager& manager)
    : XFATextEditor(manager)
{
}

piXFADateTimeEditor::~piXFADateTimeEditor()
{
    // A call still waiting would otherwise reach an editor that no longer exists.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<leaveAndReturn>(), this);
}

bool piXFADateTimeEditor::handlesNode(const XFALayoutNode& node) const
{
    if (!IsFormFieldLayoutNode(node))
        return false;
    const XFATag widget = GetXFATag(GetUIWidget(node));
    const XFATag content = GetXFATag(PeekXFAValueContent(*node->getFormNode()));
    // A date widget is taken whatever it holds. A field with a plain text widget, or none named,
    // is taken only for its date or time content; a choice list with a date in it is left to
    // others.
    return widget == XFATag::dateTimeEdit
        || ((widget == XFATag::none || widget == XFATag::defaultUi || widget == XFATag::textEdit)
            && (content == XFATag::date || content == XFATag::time || content == XFATag::dateTime));
}

bool piXFADateTimeEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    const bool result = XFATextEditor::activate(node, activation);
    // The button can be found only once the base class has made the text widget and the field has
    // the focus.
    redrawButton();
    return result;
}

bool piXFADateTimeEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // While the edit still stands, because findButton needs its text widget; later the drawn arrow
    // could no longer be located and would stay on the page.
    redrawButton();
    calendar_.reset();
    PeluViewUserInterface.cancelDeferredCall(hostCallback<leaveAndReturn>(), this);
    return XFATextEditor::deactivate(activation, commits);
}

// The day may also be written as the page shows it.
void piXFADateTimeEditor::commit()
{
    XFAFieldImpl* const field = getTextField();
    const xqString text = getTextWidget()->getText();
    // Text that is unchanged, or equal to what the page shows, means no new day, and the base
    // class deals with it.
    if (!field || !HoldsXFADate(*field) || text == GetXFAEditText(*field)
        || text == field->getFormattedValue())
        return XFATextEditor::commit();
    const xqString value = KeepXFACentury(*field, text, ReadXFADate(*field, text));
    if (value == text)
        return XFATextEditor::commit();
    // Setting the value can run scripts that drop the field from the form; this reference keeps it
    // alive for the calls that follow.
    const XFANode held(field);
    // Taken before the value is set, since the notice about the century needs the former one.
    const xqString before = field->getRawValueText();
    MarkXFAEntry(*field);
    field->setRawValue(value);
    TellOfXFACentury(*field, text, before);
    commitPending();
}

// The button

std::optional<piXFADateTimeEditor::Button> piXFADateTimeEditor::findButton() const
{
    const piXFADisplay& display = getManager().getDisplay();
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    XFAFieldImpl* const field = getTextField();
    // Fields that hold only a time, or can't be edited, have no button. Drawing, clicks and the
    // down key all go by this answer.
    if (!field || !display.getPageView() || !getTextWidget() || !getTextWidget()->isEditable()
        || !HoldsXFADate(*field))
        return std::nullopt;
    Button button{.widget = display.getNodeDeviceRect(*node, true),
        .degrees = getDisplayRotation(node).getDegrees()};
    button.rect = GetDropDownButtonRect(button.widget, button.degrees, button.isAtLeft, true);
    return button;
}

bool piXFADateTimeEditor::isOnButton(const XFAPagePoint& at) const
{
    const piXFADisplay& display = getManager().getDisplay();
    // The button belongs to the focused field, so points on other pages are ruled out before any
    // conversion.
    const std::optional<Button> button
        = isActiveEditor() && at.page == getManager().getFocusPageIndex() ? findButton()
                                                                          : std::nullopt;
    if (!button)
        return false;
    const CurrentPage current(display.getPageView(), display.getDocumentPage(at.page));
    const DevicePoint point = display.xfaPointToDevice(display.getPageView(), at.point);
    return PointInIntRectInclusive(button->rect, point.x, point.y);
}

void piXFADateTimeEditor::redrawButton() const
{
    if (const std::optional<Button> button = findButton())
        PeluView.invalidateRect(getManager().getDisplay().getPageView(), &button->rect);
}

void piXFADateTimeEditor::drawMarks(PageView pageView)
{
    if (const std::optional<Button> button = findButton())
        DrawDropDownArrow(pageView, button->widget, button->degrees, button->isAtLeft, true);
}

bool piXFADateTimeEditor::mouseDown(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // A press on the button stops here and doesn't reach the text, so caret and selection stay as
    // they are.
    if (!isOnButton(at))
        return XFATextEditor::mouseDown(at, node);
    toggleCalendar();
    return true;
}

bool piXFADateTimeEditor::contextClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // On the button the click counts as handled and nothing is shown.
    return isOnButton(at) || XFATextEditor::contextClick(at, node);
}

bool piXFADateTimeEditor::adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node)
{
    if (!isOnButton(at))
        return XFATextEditor::adjustCursor(at, node);
    constexpr std::uint32_t arrow = 3;
    PeluView.setCursor(GetCursorByIndex(arrow));
    return true;
}

// The calendar

bool piXFADateTimeEditor::isCalendarOpen() const
{
    return calendar_ && calendar_->isShown();
}

bool piXFADateTimeEditor::offerKeyToChoices(WidgetKey key, WidgetModifiers modifiers)
{
    // While the calendar is closed the answer is false, and the key goes on to the text.
    return isCalendarOpen() && calendar_->keyDown(key, static_cast<std::int16_t>(modifiers));
}

bool piXFADateTimeEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    if (key != WidgetKeys::down || !findButton())
        return XFATextEditor::keyDown(key, modifiers);
    toggleCalendar();
    return true;
}

void piXFADateTimeEditor::toggleCalendar()
{
    if (isCalendarOpen())
        return calendar_->hide();
    const std::optional<Button> button = findButton();
    if (!button)
        return;
    // Today is what the calendar opens on when the field is empty or its text gives no date.
    LcDate day = LcDate::today();
    ReportingEngineErrors([&] {
        XFAFieldImpl& field = *getTextField();
        // An edit begins with what the field shows, which its edit picture needn't be able to read.
        const xqString value = getTextWidget()->getEditorState()
            ? ReadXFADate(field, getTextWidget()->getText())
            : field.getRawValueText();
        day = LcDate::parseISO(value).value_or(day);
    });
    // Made on first use and kept until the edit ends. Its callback points to this editor, which
    // therefore has to outlive it.
    if (!calendar_)
        calendar_ = std::make_unique<FloatingCalendar>(
            getManager().getDisplay().getPageView(), [this] { pick(); });
    calendar_->show(button->widget, day);
}

std::optional<XFAClientEditor::ChoicePlace> piXFADateTimeEditor::getChoicePlace() const
{
    return isCalendarOpen() ? std::optional(ChoicePlace{.day = calendar_->getDay()}) : std::nullopt;
}

void piXFADateTimeEditor::goTo(const ChoicePlace& place)
{
    const auto day = LcDate::parseISO(place.day);
    if (day && !isCalendarOpen())
        toggleCalendar();
    // Asked again, because toggleCalendar opens nothing where the field has no button.
    if (day && isCalendarOpen())
        calendar_->moveTo(*day);
}

void piXFADateTimeEditor::pick()
{
    // Read first, as the calendar's day is the starting point for the text. It stays in this form
    // if writing it in the field's own way fails.
    xqString text = calendar_->getDay();
    calendar_->hide();
    if (!isActiveEditor() || !getTextField())
        return;
    ReportingEngineErrors([&] { text = WriteXFADay(*getTextField(), text); });
    // The day is stored when the field is left. That ends the edit, which may still be handling the
    // key that picked the day.
    PeluViewUserInterface.deferCall(hostCallback<leaveAndReturn>(), this);
    // The call is deferred before the text changes. If a script ends the edit during insertText,
    // deactivate cancels it; deferred afterwards, it would be left waiting for an edit that is
    // over.
    getTextWidget()->selectAll();
    getTextWidget()->insertText(text); // scripts may end the edit
}

void piXFADateTimeEditor::leaveAndReturn(void* self)
{
    XFAClientManager& manager = static_cast<piXFADateTimeEditor*>(self)->getManager();
    // Committing runs scripts that may close the document, so display and form are held until the
    // end. The editor itself is not touched again after the commit.
    const std::shared_ptr<piXFADisplay> held = manager.getDisplay().shared_from_this();
    const xqRef<piDocumentContext> form(&manager.getDisplay().getForm());
    // Noted now, because after the commit no field has the focus.
    const XFANode field = manager.getFocusFormNode();
    // If the value is refused, the person stays in the edit and the focus isn't moved.
    if (!manager.commitAndDeactivate(activationByProgram))
        return;
    form->rendering().rerender(); // or the focus would wait for that, and keys be lost
    manager.requestFocus(field, false);
}
