/*
 * Edits a drop-down field through a combo widget that has a text part and a list part. Activation
 * fills the text from the field's value, reads the entries, and remembers text and pick as the
 * state to compare with; the list is laid out only when it is needed. Scripts hear of each coming
 * text change and may alter it, and of the first opening, which they may call off. When the edit
 * ends with a commit, a value is written only if the text or the pick differs from what was
 * remembered. Scripts may end the edit during an event, so code that goes on after one often
 * checks the field or the text again.
 */
#include "forms/document/xfa_form/editors/combo_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/editors/choice_widgets.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/drop_down.h"
#include "forms/document/xfa_form/editors/text/edited_text.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_output/base/content/automatic_fonts.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/fields/textedit/editor/text_spelling.h"
#include "forms/host/preferences/common_prefs.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/spell.h"

namespace {

// A right-to-left locale puts the button on the left: setUpText then starts the text at the
// button's width, and adjustCursor looks for text to the right of the button.
bool isMirroredField(XFANodeImpl& field)
{
    return IsRightToLeftLocale(xqLocaleId(field.resolveLocaleName()));
}

xqMeasureRect atOrigin(const xqMeasureRect& rect)
{
    return {{}, {}, rect.getWidth(), rect.getHeight()};
}

}

// listEnv_ is given the address of listDriver_, which the header declares before it. Members are
// built in that order and destroyed in reverse, so the driver outlives the environment.
piXFAComboEditor::piXFAComboEditor(XFAClientManager& manager)
    : XFAClientEditor(manager, Changes::values)
    , driver_(*this)
    , selection_(*this)
    , listEnv_(manager.getLayout().getLayoutEnv().getServices(), &listDriver_)
{
}

piXFAComboEditor::~piXFAComboEditor()
{
    // Runs while text_, list_ and the drivers still exist, since members are destroyed only after
    // this body.
    release();
}

piComboWidget& piXFAComboEditor::getCombo() const
{
    // The casts here, in getText and in getList are unchecked: they count on a widget being there
    // and on its being the one from createWidget. Code that may run without one tests getWidget()
    // or text_ first, as release and isChanged do.
    return static_cast<piComboWidget&>(*getWidget());
}

piTextWidget& piXFAComboEditor::getText() const
{
    return static_cast<piTextWidget&>(*getCombo().getPart(xqWidget::Type::text));
}

piListWidget& piXFAComboEditor::getList() const
{
    return static_cast<piListWidget&>(*getCombo().getPart(xqWidget::Type::list));
}

// Its life

bool piXFAComboEditor::handlesNode(const XFALayoutNode& node) const
{
    return IsXFADropDownList(GetUIWidget(node));
}

bool piXFAComboEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // An earlier edit may have left its text here, because deactivate keeps it when the focus is
    // not settled.
    release();
    // Lets preOpen be fired once in this activation, at the first opening or key.
    opening_ = Opening::unannounced;
    if (XFAClientEditor::activate(node, activation) && selection_.begin(getCombo(), text_))
        return true;
    // A start may fail after setUpText has made the text. The base class then ends the edit
    // without a commit, before release() drops that text.
    if (text_)
        XFAClientEditor::deactivate(activation, false);
    release();
    return false;
}

std::unique_ptr<xqWidget> piXFAComboEditor::createWidget()
{
    const piXFADisplay& display = getManager().getDisplay();
    auto combo = std::make_unique<piComboWidget>();
    combo->addPart(std::make_unique<piTextWidget>(display), true, {});
    combo->addPart(std::make_unique<piListWidget>(display), true, {});
    return combo;
}

bool piXFAComboEditor::setupWidget(xqWidget&)
{
    const XFANode formNode = getField();
    XFAFieldImpl* const field = AsXFAField(formNode);
    if (!field || !setUpWidgetGeometry())
        return false;
    // As the page shows it.
    const bool hasButton = GetXFAEffectiveAccess(*field) == XFAAccess::open;
    // A field that is not open gets a button of no width, which setUpText also takes as a sign
    // that nothing can be typed.
    const xqMeasurement buttonWidth = hasButton ? DropDownButtonWidth : xqMeasurement();
    const bool isMirrored = isMirroredField(*field);
    getCombo().setMirrored(isMirrored);
    getCombo().setButtonWidth(buttonWidth, isMirrored);
    if (!setUpText(*field, buttonWidth, isMirrored))
        return false;
    entries_ = ReadXFAChoiceEntries(*field);
    findPicked(*field);
    return true;
}

void piXFAComboEditor::findPicked(XFAFieldImpl& field)
{
    // The first of several matches counts, and noEntry stands for none. pickedBefore_ gets the
    // same number, so that isChanged() starts out false.
    const std::vector<std::int32_t> chosen = FindXFAChosenEntries(field, entries_);
    getCombo().pickedEntry = pickedBefore_
        = chosen.empty() ? xqListWidget::noEntry : chosen.front();
}

bool piXFAComboEditor::setUpText(
    XFAFieldImpl& field, const xqMeasurement& buttonWidth, bool isMirrored)
{
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    // At 90 or 270 degrees the button takes its room from the node's height. With a button of 15,
    // a node of 100 by 20 leaves 85 by 20, and one of 20 by 100 that is turned by 90 degrees
    // leaves 20 by 85.
    const bool isSideways = GetFieldRotation(node).getDegrees() % 180 != 0;
    const xqMeasurement none;
    const XFABoxModel box
        = CreateXFABoxModel(field, getManager().getLayout().getLayoutEnv(), false);
    box->setSize(node->getWidth() - (isSideways ? none : buttonWidth),
        node->getHeight() - (isSideways ? buttonWidth : none));
    // A node of its own with the reduced size, so that the text is laid out beside the button
    // while the field's node on the page keeps its size.
    const XFALayoutNode room = new XFALayoutNodeImpl(field, box);
    FitXFAValueFont(*room);
    text_ = NewXFAEditedText(room);
    if (!text_)
        return false;
    XFANodeImpl* const choices = GetUIWidget(node);
    const bool isEditable = buttonWidth != none && choices->getFlag(XFATag::textEntry);
    text_->setOverflowCheck(false);
    // A text that can be typed into has no limit to its width, since it is a single line that
    // scrolls sideways.
    if (isEditable)
        text_->setWidth(XFANoTextLimit);
    ReplaceXFAEditedText(*text_, field.getEditValue());

    piComboWidget& combo = getCombo();
    piTextWidget& text = getText();
    const xqMeasurePoint origin{isMirrored ? buttonWidth : none, {}};
    const xqMeasureRect& whole = combo.getExtent();
    text.setSize(whole.getWidth() - buttonWidth, whole.getHeight());
    // The combo's content rectangle in the text part's own coordinates. In a mirrored field with a
    // button of 15, a left edge at 17 becomes 2.
    text.setContentRect(OffsetRectBack(combo.getContentRect(), origin));
    combo.setChildOrigin(text, origin);
    text.setEditable(isEditable);
    // The widget gets a plain pointer to the text, so release() must detach it before text_ is let
    // go.
    text.attach(text_.get(), &driver_.attachToEnv(combo));
    driver_.allowCaret(isEditable);
    text.setMultiLine(false);
    text.takesBareText = true; // or "Green " would be none of the entries
    text.onUndone = [this](auto&&...) { getManager().tellEdit(getShownText()); };
    text.setEditorFitMode(IsFontSizeZero(&field, XFAFontOf::object));
    text.setupScrolling(xqTextWidget::Orientation::horizontal, false);
    if (Spell && isEditable && !isMirrored && CommonPrefs().getSpellUnderline())
        text.getSpelling()->start();
    // Read back from the widget, not taken from the field, so that whatever the widget itself
    // makes of the value does not count as a change.
    textBefore_ = getShownText();
    return true;
}

void piXFAComboEditor::setUpList(XFAFieldImpl& field)
{
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    piListWidget& list = getList();
    // Stays as it is unless the field's font size is zero; then the size is computed from the room
    // that the text has.
    xqMeasurement size = largestChoiceFontSize;
    if (IsFontSizeZero(&field, XFAFontOf::object))
        size
            = ComputeChoiceFontSize(text_.get(), atOrigin(getText().getContentRect()), node, false);
    const XFADropDown laidOut = LayOutXFADropDown(node, getManager().getLayout().getLayoutEnv(),
        entries_.shown, getManager().getVisibleArea(), size);
    // list_ stays null then: selectPicked and showEntriesLike do nothing, and the next
    // onPrepareList tries again.
    if (!laidOut.node)
        return;
    list_ = laidOut.node;
    const xqMeasurement& height = laidOut.place.height;
    list.setSize(getCombo().getExtent().getWidth(), height);
    list.setContentRect(ComputeContentRect(list_));
    // Counted from the top of the combo. A list 60 high on a field 20 high starts at -60 when it
    // is above and at 20 when it is below.
    getCombo().setListTop(laidOut.place.isAbove ? -height : getCombo().getExtent().getHeight());
    ShowXFAEntries(list, *GetLayoutNodeTextRegion(list_), listEnv_, entries_.shown);
}

// The pointer may have gone over others since.
void piXFAComboEditor::selectPicked()
{
    piListWidget& list = getList();
    const std::int32_t picked = getCombo().pickedEntry;
    // A list that is open already keeps its selection and its narrowing.
    if (!list_ || list.isActive())
        return;
    // pickedEntry counts in all the entries, so it fits the lines of the list only when none are
    // left out.
    showEntriesLike(xqString::getEmpty());
    list.clearSelection();
    if (picked == xqListWidget::noEntry)
        return;
    list.addToSelection({&picked, 1});
    list.scrollToEntry(picked);
}

void piXFAComboEditor::showEntriesLike(const xqString& text)
{
    std::optional<std::vector<std::int32_t>>& shown = getCombo().shownEntries;
    if (!list_ || (text.isEmpty() && !shown))
        return;
    std::vector<xqString> texts;
    shown.reset();
    if (text.isEmpty()) {
        texts = entries_.shown;
    } else {
        shown.emplace();
        for (std::size_t i = 0; i < entries_.shown.size(); ++i)
            if (entries_.shown[i].view().starts_with(text.view())) {
                shown->push_back(static_cast<std::int32_t>(i));
                texts.push_back(entries_.shown[i]);
            }
    }
    piListWidget& list = getList();
    list.clear();
    list.setEntries(texts);
    // The list's text region has lines of its own, which must stay the same as the entries of the
    // widget.
    SetXFAEntryLines(*GetLayoutNodeTextRegion(list_), texts);
    list.invalidateRect(list.getExtent());
}

void piXFAComboEditor::release()
{
    // Detaching comes before letting go, because the widgets point to the text and to the
    // environments. This must also work when nothing is attached: activate calls it before the
    // first edit, and the destructor after the last.
    releaseList();
    openingField_ = nullptr;
    if (getWidget())
        getText().detach();
    driver_.detachFromEnv();
    text_ = nullptr;
}

void piXFAComboEditor::releaseList()
{
    if (getWidget()) {
        getList().detach();
        getList().clear();
        // The indices belong to the list that goes. With list_ null, the next onPrepareList lays
        // out a new one.
        getCombo().shownEntries.reset();
    }
    list_ = nullptr;
}

bool piXFAComboEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // Scripts that run during the commit may lead to release(), which lets go of text_. This copy
    // keeps the text alive until the method returns.
    const std::shared_ptr<xqTextRegion> held = text_;
    const XFANode field = getField();
    selection_.end();
    // The commit needs the widget and its text, so it comes before the base class ends the edit.
    // Whether a calculated value may be overridden is asked only when there is a change to commit.
    if (commits && isChanged() && mayOverrideCalculation())
        ReportingEngineErrors([&] { commitPending(); });
    getManager().clearToolTip();
    XFAClientEditor::deactivate(activation, commits);
    // A script of one of the widget's own events may have closed the form.
    if (getManager().isFocusSettled())
        release();
    // Somebody who left by a press is led back to the field whose value was refused. After any
    // other way of leaving, the focus is not asked back.
    if (TakeXFARefusal(field) && activation.kind == xqWidgetActivation::mouse)
        getManager().requestFocus(field, false);
    return true;
}

// The value

xqString piXFAComboEditor::getShownText() const
{
    // Line breaks are made alike here and, in commitPending, in the entries; otherwise an entry
    // with other line breaks would not equal the text that shows it.
    return WithLineFeeds(getText().getText());
}

bool piXFAComboEditor::isChanged() const
{
    // The pick counts beside the text, since two entries may read the same and save different
    // values. Going from the first "Smith" to the second changes only pickedEntry.
    return text_ && (getCombo().pickedEntry != pickedBefore_ || getShownText() != textBefore_);
}

void piXFAComboEditor::commitPending()
{
    const XFANode node = getField();
    XFAFieldImpl* const field = AsXFAField(node);
    if (!field)
        return;
    const xqString text = getShownText();
    const auto reads = [&](const xqString& entry) { return WithLineFeeds(entry) == text; };
    auto entry = std::ranges::find_if(entries_.shown, reads);
    // A negative number turns into a huge one here and fails the range check below.
    const auto picked = static_cast<std::size_t>(getCombo().pickedEntry);
    // The picked entry goes before the first one that reads the same, but only while the text
    // still shows it. If entries 0 and 1 are both "Smith" and 1 is picked, the value saved for 1
    // is used; once "Jones" is typed over it, the pick no longer counts.
    if (picked < entries_.shown.size() && reads(entries_.shown[picked]))
        entry = entries_.shown.begin() + getCombo().pickedEntry;
    // Remembered before the value is set, so that a commit asked for by scripts meanwhile finds
    // nothing changed.
    textBefore_ = text;
    pickedBefore_ = getCombo().pickedEntry;

    MarkXFAEntry(*field);
    // The saved values stand in the same order as the shown texts, so one index serves both.
    if (entry != entries_.shown.end())
        field->setRawValue(
            entries_.saved[static_cast<std::size_t>(entry - entries_.shown.begin())]);
    else
        SetXFATypedValue(*field, text);
    XFAClientEditor::commitPending();
}

// A pick in the list; keys that go through it tell of none.
void piXFAComboEditor::onAction(xqWidget&)
{
    // Only a field that commits on selection is left at once; in others the pick waits in the
    // widget. Since this passes for a mouse activation, deactivate asks for the focus again if the
    // value is refused.
    XFANodeImpl* const widget = GetUIWidget(getManager().getFocusLayoutNode());
    if (widget && widget->getEnum<XFACommitOn>(XFATag::commitOn) == XFACommitOn::select)
        getManager().setFocus(nullptr, {.kind = xqWidgetActivation::mouse, .key = noWidgetKey});
}

bool piXFAComboEditor::onTextWillChange(xqWidget&, xqWidgetTextChange& change)
{
    const XFANode field = getField();
    if (!field)
        return true;
    const auto [start, end] = change.getSelectionChars();
    XFAEventInfo event = getManager().newEvent(XFAActivityCode::change, field);
    event.change = WithLineFeeds(change.getPlainText());
    event.prevContentType = event.newContentType = "plainTextOnly"_xq;
    event.prevText = event.newText = getShownText();
    event.selStart = static_cast<std::int32_t>(start);
    event.selEnd = static_cast<std::int32_t>(end);
    // The event tells what the text would become: "Gren" with the caret at 3 and the change "e"
    // gives "Green". For other kinds of change, newText stays equal to prevText.
    if (change.kind == TextChangeKind::text)
        event.newText.replaceCodePoints(event.change, start, end - start);
    event.fullText = event.newText;
    event.keyDown = isNavigating_;
    if (event.newText == event.prevText && (isNavigating_ || isInMouse()))
        return true; // a pick of what is shown already
    const XFAEventInfo result = fireEvent(event);
    // An empty one means that a script has failed.
    if (result != XFAEventInfo()) {
        // Only what a script has altered is put into the change. Negative positions become 0,
        // since the cast would make a huge number of -1.
        if (result.selStart != event.selStart || result.selEnd != event.selEnd)
            change.setSelectionChars(static_cast<std::size_t>(std::max(result.selEnd, 0)),
                static_cast<std::size_t>(std::max(result.selStart, 0)));
        if (result.change != event.change)
            change.setText(result.change);
    }
    // Whoever types is shown what that may become.
    if (text_ && getText().isEditable() && getList().isActive() && !isNavigating_ && !isInMouse()) {
        // Taken from the change once more, since scripts may just have altered its range or its
        // text.
        const auto [from, to] = change.getSelectionChars();
        xqString text = getShownText();
        showEntriesLike(
            text.replaceCodePoints(WithLineFeeds(change.getPlainText()), from, to - from));
    }
    return true;
}

// The opening of the list

void piXFAComboEditor::onPrepareList(xqWidget&)
{
    // Only the first call in an activation fires preOpen. If its scripts have left the field,
    // there is no edit to prepare a list for.
    if (opening_ == Opening::unannounced && !announceOpening())
        return;
    // A long list takes its time, and a key that is typed into a text needs none.
    const XFANode node = getField();
    XFAFieldImpl* const field = AsXFAField(node);
    if (!field || (isInKey() && !isNavigating_ && getText().isEditable()))
        return;
    // Laid out once and kept for later openings, until releaseList drops it.
    if (!list_)
        setUpList(*field);
    selectPicked();
}

// False when the scripts have left the field.
bool piXFAComboEditor::announceOpening()
{
    const XFANode node = getField();
    XFAFieldImpl* const field = AsXFAField(node);
    if (!field)
        return false;
    const xqString before = field->getEditValue();
    // Set before the event, so that a script that makes the list open does not announce it a
    // second time.
    opening_ = Opening::announced;
    openingField_ = node;
    fireEvent(XFAActivityCode::preOpen);
    const bool isLeft
        = getField() != node || !IsNodeInModel(node) || !getManager().isFocusSettled();
    // Calling the opening off suppresses the list but does not end the edit, so the value and the
    // entries are still brought up to date below.
    if (isLeft || getManager().isActionCancelled("open"_xa))
        getCombo().setSuppress(true);
    if (isLeft)
        return false;

    // A value that a script has set becomes the new state to compare with; otherwise it would be
    // committed as if the person had typed it.
    if (const xqString now = field->getEditValue(); now != before) {
        ReplaceXFAEditedText(*text_, now);
        textBefore_ = getShownText();
    }
    // The old index may mean another entry now, so the pick is looked up again even if the value
    // is the same. A list that was laid out goes only when the entries differ.
    const XFAChoiceEntries entries = std::exchange(entries_, ReadXFAChoiceEntries(*field));
    findPicked(*field);
    if (entries_ != entries)
        releaseList();
    return true;
}

std::optional<XFAClientEditor::ChoicePlace> piXFAComboEditor::getChoicePlace() const
{
    if (!list_ || !getList().isActive())
        return std::nullopt;
    return ChoicePlace{.isNarrowed = getCombo().shownEntries.has_value()};
}

void piXFAComboEditor::goTo(const ChoicePlace& place)
{
    // The list is opened again where an edit goes on, so neither preOpen nor postOpen is fired for
    // it.
    opening_ = Opening::done;
    getCombo().openList({});
    // Narrowed again by the text only when no entry is picked; with a pick, the list stays whole.
    if (place.isNarrowed && getCombo().pickedEntry == xqListWidget::noEntry)
        showEntriesLike(getShownText());
}

void piXFAComboEditor::onPrepareListEnd(xqWidget&)
{
    // Makes postOpen the counterpart of preOpen: it is fired once, and not at all for an opening
    // that was never announced.
    if (opening_ != Opening::announced)
        return;
    opening_ = Opening::done;
    // The field that was announced, which need not be the one with the focus by now. It is emptied
    // before the event, so that scripts cannot bring about a second one; release() empties it too.
    if (const XFANode field = std::exchange(openingField_, nullptr))
        XFAClientEditor::fireEvent(getManager().newEvent(XFAActivityCode::postOpen, field));
}

// What the person does

bool piXFAComboEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    switch (key) {
    // Not handled here, so that the caller can move on to the next field.
    case WidgetKeys::tab:
        return false;
    case WidgetKeys::enter:
    case WidgetKeys::returnKey:
        getManager().setFocus(nullptr, {.kind = xqWidgetActivation::keyboard, .key = key});
        return true;
    }
    // The flag holds only while an arrow key is being handled. Meanwhile onTextWillChange reports
    // the change as made by a key, and onPrepareList sets up the list even for a text that can be
    // typed into.
    const AtEnd end([this] { isNavigating_ = false; });
    isNavigating_ = key == WidgetKeys::up || key == WidgetKeys::down;
    return XFAClientEditor::keyDown(key, modifiers);
}

bool piXFAComboEditor::pressTwice(const XFAPagePoint& at, const XFALayoutNode& node, Press press)
{
    if (!isActiveEditor())
        return false;
    // A press outside the field's own area still goes to the widget, but scripts hear nothing of
    // it.
    const bool isInside = node == getManager().getFocusLayoutNode() && hitTest(at);
    if (isInside)
        fireEvent(XFAActivityCode::mouseDown);
    // The scripts of mouseDown may have ended the edit, so the editor is asked again before its
    // widget is used.
    const bool isTaken
        = isActiveEditor() && (getWidget()->*press)(toWidgetPoint(at), getModifierFlags());
    if (isInside) {
        fireEvent(XFAActivityCode::mouseUp);
        fireEvent(XFAActivityCode::click);
    }
    return isTaken;
}

bool piXFAComboEditor::mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    return pressTwice(at, node, &xqWidget::onDoubleClick);
}

bool piXFAComboEditor::mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    return pressTwice(at, node, &xqWidget::onTripleClick);
}

bool piXFAComboEditor::mouseMove(const XFAPagePoint& at, const XFALayoutNode& node)
{
    if (isActiveEditor() && list_ && getList().isActive() && getManager().isEventInFocusView()) {
        // While the list is open, an entry that it cannot show in full gets a tool tip with its
        // text; an empty result takes the tip away.
        const xqString entry
            = GetXFAClippedEntry(getList(), getCombo().getEntryAtPoint(toWidgetPoint(at)));
        if (!entry.isEmpty())
            getManager().setToolTip(entry, &getList());
        else
            getManager().clearToolTip();
    }
    return XFAClientEditor::mouseMove(at, node);
}

bool piXFAComboEditor::contextClick(const XFAPagePoint& at, const XFALayoutNode&)
{
    return hitTest(at) && selection_.showMenu(at);
}

// So that its text can be copied.
bool piXFAComboEditor::allowsReadOnlyPress() const
{
    return PeluView.getToolType(PeluView.getActiveTool()) == "Select"_atom;
}

bool piXFAComboEditor::adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node)
{
    enum : std::uint32_t { text = 2, arrow = 3, textUpwards = 5 };
    const auto show = [&](const XFALayoutNode& field, bool isOverText) {
        // The cursor follows the rotation on the screen. The width further down goes by the
        // field's own rotation, as it is compared with a point in widget coordinates.
        const bool isSideways = getDisplayRotation(field).getDegrees() % 180 != 0;
        PeluView.setCursor(GetCursorByIndex(!isOverText ? arrow : isSideways ? textUpwards : text));
        return true;
    };
    if (isActiveEditor()) {
        const xqMeasurePoint point = toWidgetPoint(at);
        const piComboWidget& combo = getCombo();
        // The open list is asked first, and its entries get the arrow.
        if (getList().isActive() && combo.getEntryAtPoint(point))
            return show(getManager().getFocusLayoutNode(), false);
        if (combo.containsPoint(point))
            return show(getManager().getFocusLayoutNode(), !combo.buttonRect.containsPoint(point));
    }
    // Nothing is pressed here: this only asks whether the field would take a press at that point.
    const xqWidgetActivation press{
        .kind = xqWidgetActivation::mouse, .flags = 1, .position = at.point, .key = noWidgetKey};
    if (!node || !handlesNode(node) || !isInteractive(node, press) || !hitTestNode(at.point, node))
        return false;
    const xqMeasurePoint point = nodePointToWidgetPoint(node, at.point);
    // A field that is not being edited has no widget to ask, so the place of its button is
    // computed. With a width of 100 and a button of 15, the text reaches up to 85, or begins after
    // 15 when mirrored. Turned sideways, the field's height serves as the width.
    const bool isSideways = GetFieldRotation(node).getDegrees() % 180 != 0;
    const xqMeasureRect widget = node->getWidgetExtent();
    const xqMeasurement width = isSideways ? widget.getHeight() : widget.getWidth();
    return show(node,
        isMirroredField(*node->getFormNode()) ? point.x > DropDownButtonWidth
                                              : point.x < width - DropDownButtonWidth);
}

void piXFAComboEditor::onViewChange(std::uint16_t changes)
{
    if (changes & pageViewZoomed && list_)
        getList().placeScrollBar();
}

void piXFAComboEditor::onCaretChange(bool isAllowed)
{
    // A text that cannot be typed into shows no caret, whatever is allowed.
    driver_.allowCaret(isAllowed && getText().isEditable());
}

std::vector<XFAClientEditor::LivePart> piXFAComboEditor::getLiveParts() const
{
    if (!text_)
        return {};
    std::vector<LivePart> parts{{.node = getManager().getFocusLayoutNode(),
        .origin = getManager().getFocusPosition(),
        .widget = getWidget(),
        .text = text_->getDisplay()}};
    // The open list is a part of its own, with its own position and the environment in which it
    // scrolls. The cast is needed because this method is const and the part takes an environment
    // that can be changed.
    if (list_ && getList().isActive())
        parts.push_back({.node = list_,
            .origin = list_->getPosition(),
            .widget = &getList(),
            .text = getList().getDisplay(),
            .env = const_cast<XFALayoutEnv*>(&listEnv_),
            .drawsBorder = true});
    return parts;
}
