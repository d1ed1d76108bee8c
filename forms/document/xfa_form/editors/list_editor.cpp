/*
 * Runs the list box of the focused choice field, from filling it to writing the chosen values
 * back. Setup lays the entries out in a layout node of the editor's own, text_, and selects what
 * the field holds; a row's index in the list is also its index in entries_.saved, from which the
 * commit takes the values. One copy of the selection decides whether a change event is due,
 * another whether there is anything to commit. The list draws from text_, so release detaches it
 * before that node is dropped.
 */
#include "forms/document/xfa_form/editors/list_editor.h"

#include "forms/document/xfa_form/accessibility/current_item.h"
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/editors/choice_widgets.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/host/resources/cursors.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/notifications.h"

piXFAListEditor::piXFAListEditor(XFAClientManager& manager)
    : XFAClientEditor(manager, Changes::values)
{
}

piXFAListEditor::~piXFAListEditor()
{
    release();
}

xqListWidget& piXFAListEditor::getList() const
{
    return static_cast<xqListWidget&>(*getWidget());
}

bool piXFAListEditor::isOpen() const
{
    // Asked anew at each call, so that a change of access while the list is active takes effect.
    // Without a field the list counts as closed.
    const XFANode field = getField();
    return field && GetXFAEffectiveAccess(*field) == XFAAccess::open;
}

bool piXFAListEditor::handlesNode(const XFALayoutNode& node) const
{
    return IsXFAListBox(GetUIWidget(node));
}

bool piXFAListEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // deactivate may have left the previous text in place, when the focus was not settled, so it
    // is cleared before anything new is set up.
    release();
    isFirstPress_ = activation.kind == xqWidgetActivation::mouse;
    if (XFAClientEditor::activate(node, activation))
        return true;
    // Setup can fail after text_ has been made, and this drops what was half built.
    release();
    return false;
}

std::unique_ptr<xqWidget> piXFAListEditor::createWidget()
{
    return std::make_unique<piListWidget>(getManager().getDisplay());
}

bool piXFAListEditor::setupWidget(xqWidget& widget)
{
    auto& list = static_cast<xqListWidget&>(widget);
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    const XFANode formNode = getField();
    XFAFieldImpl* const field = AsXFAField(formNode);
    if (!field || !setUpWidgetGeometry())
        return false;
    entries_ = ReadXFAChoiceEntries(*field);
    list.clear();
    list.isMultiple = IsMultiSelectField(*field);
    list.setScrollBarAtLeft(IsRightToLeftLocale(xqLocaleId(field->resolveLocaleName())));
    XFALayoutEnv& env = getManager().getLayout().getLayoutEnv();
    // The box is made for the list alone but takes the size of the node on the page, so that its
    // entries are laid out in the same space.
    const XFABoxModel box = CreateXFABoxModel(*field, env, false);
    box->setSize(node->getWidth(), node->getHeight());
    text_ = new XFALayoutNodeImpl(*field, box);
    xqTextRegion* const region = GetLayoutNodeTextRegion(text_);
    if (!region)
        return false;
    const xqMeasureRect& content = list.getContentRect();
    const xqMeasureRect room({}, {}, content.getWidth(), content.getHeight());
    // A font size of zero asks for one to be computed from the room there is. This comes before
    // the entries are shown, so that they are laid out with the result.
    if (IsFontSizeZero(formNode, XFAFontOf::object))
        ComputeChoiceFontSize(region, room, node, true);
    ShowXFAEntries(list, *region, env, entries_.shown);
    list.addToSelection(FindXFAChosenEntries(*field, entries_));
    // Both copies start from the field's own choice, so picking what is already chosen neither
    // fires a change event nor counts as something to commit.
    reportedSelection_ = selectionBefore_ = list.getSelection();
    if (!selectionBefore_.empty())
        list.scrollToLine(FindXFATopEntry(list, selectionBefore_.front()));
    return true;
}

// A list that is gone through without its form is left with it.
void piXFAListEditor::release()
{
    if (getWidget())
        getList().detach();
    text_ = nullptr;
}

bool piXFAListEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // The selections are compared as they stand now: going from row 2 to row 5 and back to row 2
    // commits nothing. Overriding a calculation is only asked about once there is a difference.
    if (commits && getList().getSelection() != selectionBefore_ && mayOverrideCalculation())
        commitPending();
    getManager().clearToolTip();
    XFAClientEditor::deactivate(activation, commits);
    // A script of one of the list's own events may have closed the form.
    if (getManager().isFocusSettled())
        release();
    return true;
}

void piXFAListEditor::commitPending()
{
    const XFANode node = getField();
    XFAFieldImpl* const field = AsXFAField(node);
    if (!field)
        return;
    // Noted before the field is written to, so that a deactivation set off by the new value finds
    // no difference and does not commit it again.
    selectionBefore_ = getList().getSelection();
    std::vector<xqString> values;
    // The field gets the saved value and not the text on display: if row 1 shows Green and its
    // saved value is 2, then 2 is stored.
    for (const std::int32_t index : selectionBefore_)
        values.push_back(entries_.saved[static_cast<std::size_t>(index)]);

    MarkXFAEntry(*field);
    // No row gives an empty value and one row its plain value. From two rows on, the values go
    // into exData content, one for each row.
    if (values.size() < 2) {
        field->setRawValue(values.empty() ? xqString::getEmpty() : values.front());
    } else {
        XFANode content = &GetXFAValueContent(*field);
        {
            // Nobody is to see the value gone in between.
            const PeerNotificationMute mute(*field);
            // Replacing the content yields a new node, and the steps below must work on that one
            // and not on the node it replaced.
            if (content->getTag() != XFATag::exData)
                content = static_cast<XFAValueImpl*>(content->getParent())
                              ->replaceContent(XFATag::exData);
            content->setText("text/xml"_xq, XFATag::contentType);
        }
        // Stands outside the muted block on purpose: this is the step that peers are to be told
        // of, with the value complete.
        static_cast<XFAExDataImpl&>(*content).setValues(values);
    }
    XFAClientEditor::commitPending();
}

void piXFAListEditor::onSelectionChanged(xqWidget&)
{
    const xqListWidget& list = getList();
    const XFANode node = getField();
    XFAFieldImpl* const field = AsXFAField(node);
    // Clicks and keys may well pick what is selected already.
    if (!field || list.getSelection() == reportedSelection_)
        return;
    // Recorded before the event is fired, so that a script which leads back here with the same
    // selection does not fire it twice.
    reportedSelection_ = list.getSelection();
    XFAEventInfo event = getManager().newEvent(XFAActivityCode::change, node);
    // The event carries the row that has the focus, which in a list with several choices is not
    // the whole selection.
    event.change = event.newText = event.fullText = list.getEntryText(list.getFocus());
    // Selecting does not write to the field, so this is still the value last put there.
    event.prevText = field->getRawValueText();
    event.prevContentType = event.newContentType = "plainTextOnly"_xq;
    event.keyDown = isArrow_;
    fireEvent(event);
}

bool piXFAListEditor::mouseDown(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // A list that is not open takes a press that lands on it, but its selection stays as it is.
    if (isActiveEditor() && !isOpen())
        return hitTest(at);
    // The press that leads into the list picks what it showed there, not its scroll bar.
    if (getWidget())
        getList().skipsChildren = isFirstPress_;
    // Runs on every way out. The widget is asked for again because the press may have ended the
    // editing.
    const AtEnd end([this] {
        if (getWidget())
            getList().skipsChildren = false;
    });
    return XFAClientEditor::mouseDown(at, node);
}

bool piXFAListEditor::mouseMove(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // The list has entries to look up only between setup and release, which text_ tells. An entry
    // that is not cut off comes back empty and clears the tip.
    if (isActiveEditor() && text_ && getManager().isEventInFocusView()) {
        const xqListWidget& list = getList();
        const xqString entry = GetXFAClippedEntry(list, list.getEntryAtPoint(toWidgetPoint(at)));
        if (!entry.isEmpty())
            getManager().setToolTip(entry, &list);
        else
            getManager().clearToolTip();
    }
    return XFAClientEditor::mouseMove(at, node);
}

bool piXFAListEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    switch (key) {
    case WidgetKeys::tab:
        // Reported as not taken, so that the caller can move the focus on.
        return false;
    case WidgetKeys::enter:
    case WidgetKeys::returnKey: {
        // Built while the field still has the focus, because getField would not find it
        // afterwards. It is fired only if the focus could be given up, but the key counts as taken
        // either way.
        const XFAEventInfo click = getManager().newEvent(XFAActivityCode::click, getField());
        if (getManager().setFocus(nullptr, {.kind = xqWidgetActivation::keyboard, .key = key}))
            fireEvent(click);
        return true;
    }
    }
    if (!isOpen())
        return false;
    const AtEnd end([this] { isArrow_ = false; });
    // Set for the length of the base class's call only: onSelectionChanged copies it into the
    // event, which is how a script tells an arrow key from a click.
    isArrow_ = key >= WidgetKeys::left && key <= WidgetKeys::down;
    const bool isTaken = XFAClientEditor::keyDown(key, modifiers);
    // Comes after the base class has handled the key, so that the row told is the one now reached.
    tellRow();
    return isTaken;
}

// Which need not be selected, where several can be.
void piXFAListEditor::tellRow() const
{
    if (const XFALayoutNode& node = getManager().getFocusLayoutNode();
        node && isActiveEditor() && getList().isMultiple)
        TellCurrentItem(
            getManager().getDisplay().getAccessibilityTagger(), *node, getList().getFocus());
}

std::optional<XFAClientEditor::ChoicePlace> piXFAListEditor::getChoicePlace() const
{
    // The anchor goes along with the row because a range selected in a list with several choices
    // extends from it.
    return ChoicePlace{.row = getList().getFocus(), .anchor = getList().getAnchor()};
}

void piXFAListEditor::goTo(const ChoicePlace& place)
{
    // With a single choice nothing happens here at all, since tellRow asks for isMultiple as well.
    if (getList().isMultiple)
        getList().setFocus(place.row, place.anchor);
    tellRow();
}

void piXFAListEditor::onViewChange(std::uint16_t changes)
{
    // Only a zoom matters, and only while the list is set up, which text_ tells.
    if (changes & pageViewZoomed && text_)
        static_cast<piListWidget&>(getList()).placeScrollBar();
}

std::vector<XFAClientEditor::LivePart> piXFAListEditor::getLiveParts() const
{
    if (!text_)
        return {};
    // The node and origin are those of the field on the page, as text_ is not part of the page's
    // layout; the text itself comes from the list.
    return {{.node = getManager().getFocusLayoutNode(),
        .origin = getManager().getFocusPosition(),
        .widget = getWidget(),
        .text = getList().getDisplay()}};
}

void piXFAListEditor::setCursor()
{
    constexpr std::uint32_t arrow = 3;
    PeluView.setCursor(GetCursorByIndex(arrow));
}
