/*
 * Steers the text edit of a combo box from the first key to the stored value. Keys go to the
 * calendar, the list or the text; a choice from the list is put into the text like typing, but
 * with a mark, so that willChange can tell the two apart and remember which option it was.
 * Listeners may refuse or alter a change before it is let in. At the end commit takes the
 * drop-down state out of its map, and storeValue decides between the remembered option and the
 * text. Scripts can end the edit at many of these steps, which is why state, field and widget are
 * looked up again and again.
 */
#include "forms/fields/kinds/combo_box/combo_edit_client.h"

#include "forms/fields/above/accessible_form.h"
#include "forms/fields/above/refused_text.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/combo_box/combo_button.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// The record's selectionStart has two uses: a position in the text or, for a choice from the list,
// one of these two marks.
bool isChoiceMark(std::int32_t selectionStart)
{
    return selectionStart == chosenByKey || selectionStart == chosenByPointer;
}

FormString toFormString(const std::u16string& units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return FormString::fromText(text.handle()).as(FormString::utf16);
}

void onPageViewChanged(PageView pageView, std::int32_t changes, void* client)
{
    auto* combo = static_cast<WComboEditClient*>(client);
    // Scrolling alone leaves the zoom as it is, so the button keeps its width and the insets still
    // fit.
    if (changes != pageViewScrolled && combo->getControl()
        && combo->getControl()->getPageView() == pageView)
        combo->fitTextArea();
}

}

WComboEditClient::WComboEditClient(PageView pageView, PDAnnot annotation, bool readOnly)
    : pageView_(pageView)
    , annotation_(annotation)
    , readOnly_(readOnly)
{
    PeluView.registerNotification(
        HostNotification::didChangePageView, extensionID, hostCallback<onPageViewChanged>(), this);
}

WComboEditClient::~WComboEditClient()
{
    // The host holds a bare pointer to this client, so it has to be taken back with the same
    // arguments before the client goes.
    PeluView.unregisterNotification(
        HostNotification::didChangePageView, extensionID, hostCallback<onPageViewChanged>(), this);
    // A later edit in this page view may have put in a state of its own, which must stay.
    if (const ComboDropDownState* state = FindComboDropDownState(pageView_);
        state && state->client == this)
        TakeComboDropDownState(pageView_);
}

void WComboEditClient::fitTextArea()
{
    CWidget* widget = GetWidgetFromAnnot(annotation_);
    // The width starts at zero, so the first call sets the insets; later calls do so only when the
    // zoom has changed the button.
    if (!widget || buttonWidth_ == ComboButtonWidth(pageView_))
        return;
    TextEditParams params;
    GetTextEditParams(annotation_, params);
    getControl()->getContext().setInsets(InsetsBesideComboButton(pageView_, *widget, params));
    buttonWidth_ = ComboButtonWidth(pageView_);
}

// A list that isn't shown gets none of the keys that move in it.
bool WComboEditClient::passKeyToList(char16_t key, std::int16_t modifiers)
{
    const ComboDropDownState* state = FindComboDropDownState(pageView_);
    if (!state || !state->list || !state->list->isShown())
        return false;
    state->list->keyDown(key, modifiers);
    return true;
}

bool WComboEditClient::filterKey(
    std::u16string_view characters, std::int16_t modifiers, bool& handled)
{
    const char16_t key = characters.size() == 1 ? characters.front() : u'\0';
    // Kept beyond this call: narrowList asks for it to tell a change made with the arrow keys from
    // typing.
    SetLastEditKey(key);
    ComboDropDownState* state = FindComboDropDownState(pageView_);
    if (!state)
        return false;
    handled = true;
    if (state->datePicker && state->datePicker->keyDown(key, modifiers))
        return true;
    if (FindComboDropDownState(pageView_) != state) // a script that heard of the day has ended it
        return true;
    // Without typing, the keys that would move the caret move in the list.
    const bool isList = !readOnly_ && !state->datePicker;
    // Read before anything is opened or passed on, as the cases below return these values after
    // calls that may end the edit.
    const bool isListOnly = isList && !getControl()->isEditable();
    const ViewDoc view = PeluView.getPageViewDoc(pageView_);
    switch (key) {
    case upKey:
    case downKey:
        // An open list moves its choice; a closed one is only opened by the first press.
        if (isList && !passKeyToList(key, modifiers))
            OpenComboDropDown(view, annotation_);
        return isList;
    case leftKey:
    case rightKey:
        // In text that can't be typed into, left acts as up and right as down.
        if (isListOnly)
            passKeyToList(key == leftKey ? upKey : downKey, modifiers);
        return isListOnly;
    case homeKey:
    case endKey:
        if (isListOnly)
            passKeyToList(key, modifiers);
        return isListOnly;
    case escapeKey:
        if (PeluView.isEscapeReserved()) {
            handled = false;
            return true;
        }
        // The first Escape only closes an open list and brings back the former text; one without
        // an open list gives up the whole edit.
        if (closeList())
            return true;
        // Set before the key is forwarded, because commit reads it to decide that nothing is
        // stored.
        cancelled_ = true;
        [[fallthrough]];
    case enterKey:
    case tabKey:
    case returnKey:
        ForwardEditKeyToPageView(pageView_, key, modifiers);
        return true;
    case backspaceKey:
        return false;
    default:
        if (isList)
            ComboFireOpeningEvent(pageView_, annotation_);
        // Characters choose by their beginning even in a closed list; the other keys below reach
        // the list only while it is shown.
        if (isListOnly && key >= spaceKey && key != deleteKey)
            return TypeIntoComboList(pageView_, annotation_, key, modifiers), true;
        return isListOnly && !IsXFAOpenForbidden(view) && passKeyToList(key, modifiers);
    }
}

void WComboEditClient::chooseFromList(const FormString& text, bool byKey)
{
    PeluTextEditCtrl* edit = getControl();
    // Replacing the text can end the edit. Without this call the lines after it would write to a
    // client that is gone.
    const PLTSPeluInteractiveContext::Call call{edit->getContext()}; // keeps this client too
    // willChange takes the mark when the replacement reaches it; it is cleared again below in case
    // the replacement never got that far.
    choiceMark_ = byKey ? chosenByKey : chosenByPointer;
    edit->replaceFrom(text.toText(), 0);
    choiceMark_ = 0;
    if (FindInPlaceEdit(pageView_, annotation_) != edit)
        return;
    if (byKey && !edit->isEditable())
        edit->select(0, 0);
    else
        edit->selectAll();
}

void WComboEditClient::listWillOpen()
{
    // The list has to exist here. Both callers, openList and ReopenDropDown, make it first and
    // show it afterwards.
    const ComboDropDownState* state = FindComboDropDownState(pageView_);
    beforeList_ = {std::u16string{getControl()->getText().units()}, chosenText_, chosenOption_,
        state->list->getChosenOption()};
}

// False when none is open.
bool WComboEditClient::closeList()
{
    const ComboDropDownState* state = FindComboDropDownState(pageView_);
    if (!state || !state->list || !state->list->isShown())
        return false;
    state->list->setShown(false);
    const auto before = std::exchange(beforeList_, {});
    if (getControl()->getText().units() == before.text)
        return true;
    // The list goes back first, because willChange copies its option. If option 2 was chosen at
    // opening and the arrows went on to 4, the list returns to 2 before the old text is put in.
    state->list->setChosenOption(before.optionOfList);
    chooseFromList(toFormString(before.text), true);
    if (FindComboDropDownState(pageView_) != state)
        return true;
    // The replacement above went through willChange as a new choice and overwrote both, so what
    // was remembered at opening is put back over it.
    chosenOption_ = before.chosenOption;
    chosenText_ = before.chosenText;
    return true;
}

// Returning false refuses the change. Otherwise the listeners' wording and selection are written
// back into it, and the list and the accessible form follow the resulting text.
bool WComboEditClient::willChange(EditChangeRecord& change)
{
    CPDField* field = GetFieldFromAnnot(annotation_);
    if (!field)
        return false;
    const auto unitsOf = [](const OwnedText& text) {
        return std::u16string{CAS::Text::fromTextHandle(text.handle()).units()};
    };
    FormsNotificationRecord record;
    record.document = field->getDocument();
    record.field = field;
    record.atom = static_cast<std::uint64_t>(field->getType());
    std::u16string text = unitsOf(change.textBefore);
    // Listeners count in UTF-16 units and the edit in characters: after one character beyond
    // U+FFFF, character 1 is unit 2.
    const std::uint32_t from = UnitIndexOf(text, change.start), to = UnitIndexOf(text, change.end);
    record.value = toFormString(text);
    record.change = toFormString(unitsOf(change.change));
    // Taken only once, so that a change made by a listener meanwhile counts as typing and not as
    // another choice.
    const std::int32_t mark = std::exchange(choiceMark_, 0);
    record.selectionStart = mark ? mark : static_cast<std::int32_t>(from);
    record.selectionEnd = static_cast<std::int32_t>(to);
    // Kept to see afterwards what the listeners have altered in the record.
    const FormString proposed = record.change;
    const std::int32_t start = record.selectionStart, end = record.selectionEnd;
    const FieldGuard guard{*field};
    BroadcastFormsNotification(FormsNotification::FieldValidateChange, record);
    if (record.result)
        return false;
    // Only now, after a possible refusal: a refused choice leaves the earlier option in force.
    if (const ComboDropDownState* state = FindComboDropDownState(pageView_);
        mark && state && state->list) // the script may have ended the edit
        chosenOption_ = state->list->getChosenOption();

    // The text as it will be: "cat" with units 1 to 2 replaced by "u" gives "cut". The original
    // range counts, whatever selection the listeners ask for.
    text.replace(from, to - from, record.change.units());
    if (mark)
        chosenText_ = text;
    if (record.changed) {
        change.replaced = 1;
        if (record.change != proposed) {
            BeepForDroppedText(proposed.units(), record.change.units());
            change.change = OwnedText{record.change.toText().release()};
        }
        // What is replaced stays; a listener says what is selected afterwards.
        if (!isChoiceMark(record.selectionStart) && record.selectionStart != start)
            change.newStart
                = CharIndexOfUnit(text, static_cast<std::uint32_t>(record.selectionStart));
        if (record.selectionEnd != end)
            change.newEnd = CharIndexOfUnit(text, static_cast<std::uint32_t>(record.selectionEnd));
    }
    if (guard)
        ReportFieldValueToAccessibility(field, toFormString(text));
    if (guard && !IsDateTimeField(field)) { // which has no list
        // For typed text the option may be -1, which turns into a huge number here; the length of
        // zero below keeps it from being read.
        const auto chosen = static_cast<std::uint32_t>(chosenOption_);
        TellFormSelection(*field, {&chosen, mark ? 1u : 0u}, std::nullopt);
        narrowList(*field, text);
    }
    return true;
}

void WComboEditClient::narrowList(CPDField& field, const std::u16string& typed)
{
    const ComboDropDownState* state = FindComboDropDownState(pageView_);
    auto* choice = dynamic_cast<CChoiceBasedField*>(&field);
    const std::uint16_t key = GetLastEditKey();
    // The arrow keys put options into the text too, and narrowing by these would leave hardly
    // anything to move to.
    if (!state || !state->list || state->list->isBusy() || !choice || !getControl()->isEditable()
        || (choice->getFlags() & flagSort) || key == upKey || key == downKey)
        return;
    std::vector<CAS::Text> texts;
    std::vector<std::uint32_t> indices;
    const ChoiceOptionList list = choice->buildOptionList(FormString::utf16);
    // Compared unit by unit, so case matters: "be" finds "beta" but not "Beta". An empty text
    // keeps all options.
    for (std::uint32_t i = 0; i < list.options.size(); ++i)
        if (CAS::Text text = list.options[i].display.toText(); text.units().starts_with(typed)) {
            texts.push_back(std::move(text));
            // A row needs its option's number once others are left out: of "Ann", "Ben", "Bea",
            // typing "Be" gives rows 0 and 1 for options 1 and 2.
            indices.push_back(i);
        }
    state->list->showRows(std::move(texts), std::move(indices));
}

void WComboEditClient::valueDidChange(const EditChangeRecord&)
{
    NotifyTextFieldValue(*getControl());
}

void WComboEditClient::selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text)
{
    NotifyTextFieldSelection(*getControl(), start, end, text);
}

void WComboEditClient::drawHighlight()
{
    CWidget* widget = GetWidgetFromAnnot(annotation_);
    if (widget && !readOnly_ && !IsDateTimeField(widget->getField()))
        DrawComboButton(pageView_, *widget);
}

CosObj WComboEditClient::getBackgroundAppearance()
{
    return BuildEditBackground(pageView_, annotation_);
}

void WComboEditClient::commit()
{
    ReportTextLeftToAccessibility();
    // Nothing drops down any more, but the list still knows what was chosen.
    const std::unique_ptr<ComboDropDownState> dropDown = TakeComboDropDownState(pageView_);
    const ViewDoc view = PeluView.getPageViewDoc(pageView_);
    // Half a date is none, while an item was chosen.
    const bool goesOn = chosenOption_ < 0 && IsXFAEditMoved(view);
    // Each step runs in a tryHost of its own, so that a failure in one doesn't keep the next from
    // running.
    if (CPDField* const field = cancelled_ ? GetFieldFromAnnot(annotation_) : nullptr)
        tryHost([&] { TakeBackKeystrokes(*field, view); });
    // Called for a cancelled edit too, since the XFA form has to hear that the field is left.
    if (dropDown && !PeluView.isViewDocDead(view) && !goesOn)
        tryHost([&] { storeValue(view, *dropDown); });
    // After Escape the typed text is void, so listeners are told the field's own text and
    // selection again. The field is looked up anew because the steps above run scripts.
    if (auto* choice
        = cancelled_ ? dynamic_cast<CChoiceBasedField*>(GetFieldFromAnnot(annotation_)) : nullptr) {
        ReportTypedTextToAccessibility(choice, choice->getDisplayText(FormString::utf16).toText());
        TellFormSelection(*choice, choice->getListContent().selected, std::nullopt);
    }
    // Otherwise an arrow key from this edit could still keep the next one from narrowing its list.
    SetLastEditKey(0);
    if (PDModel.isAnnotValid(annotation_))
        InvalidateAnnotInAllViews(view, annotation_);
}

// An option is stored by its number, since several may show or export the same. Text that somebody
// went on typing after the choice is his own, and an editable combo box can be emptied.
void WComboEditClient::storeValue(ViewDoc view, const ComboDropDownState& dropDown)
{
    CPDField* field = GetFieldFromAnnot(annotation_);
    CWidget* widget = field ? field->findWidget(annotation_) : nullptr;
    PeluTextEditCtrl& edit = *getControl();
    if (!widget || (edit.wasOffered() && (cancelled_ || !edit.isModified())))
        return;
    const FieldGuard guard{*field};
    const ValueStep withExitScripts{view, ValueStep::commit};
    XFAFieldCommit form{view, field}; // tells the form that the field is left, changed or not
    if (cancelled_ || !edit.isModified())
        return;
    auto* choice = dynamic_cast<CChoiceBasedField*>(field);
    const CAS::Text text = edit.getText();
    const auto isText = [&](const FormString& other) { return text.compare(other.toText()) == 0; };
    // A press beside an open list takes the choice back.
    const bool isTakenBack
        = !edit.isEditable() && dropDown.list && dropDown.list->getChosenOption() == -1;
    const std::int32_t index = isTakenBack ? -1 : chosenOption_;
    const ChoiceOptionList list
        = choice ? choice->buildOptionList(FormString::utf16) : ChoiceOptionList{};
    // Scripts may have changed the options since the choice: number 5 among four options counts as
    // none.
    const ChoiceOption* option = index >= 0 && static_cast<std::size_t>(index) < list.options.size()
        ? &list.options[index]
        : nullptr;
    const auto isItsText = [&](const ChoiceOption& item) { return isText(item.display); };
    const bool isValue = isText(choice ? choice->getDisplayText(FormString::utf16)
                                       : field->getValueString(FormString::utf16));
    // Editable text must still be the option's own. Other text is compared with what the choice
    // left in it, since a script may have reworded that.
    if (option && (edit.isEditable() ? !isItsText(*option) : text.units() != chosenText_)) {
        // Undo leads back to what was chosen before, or to the value.
        const auto former = std::ranges::find_if(list.options, isItsText);
        if (edit.isEditable() || isValue)
            option = nullptr;
        else if (former != list.options.end())
            option = &*former;
    }
    if (!option && !edit.isEditable())
        return;
    // Only without an option: another option may show the very same text, and choosing it is a
    // change that has to be stored.
    if (!option && isValue)
        return FollowSameEntry(*widget);

    CAS::Text typed = text;
    const bool isItem = std::ranges::any_of(list.options,
        [&](const ChoiceOption& item) { return isText(item.display) || isText(item.key()); });
    // Text that is an item's display or key is stored as it stands; other text is read first, into
    // a copy, so that the edit keeps what was typed.
    if (!isItem)
        ReadTypedText(*field, typed);
    if (!isItem && !form.takesValue() && RoundsTypedNumber(*field, typed))
        return RefuseFraction(view, annotation_, typed);
    // Set up before the value changes, and handed to the host at the end only if a value was
    // stored and the field still exists.
    FieldEditUndo undo{FieldEdit::valueChange, widget, view};
    // An XFA form that takes the value gets the option's key or the text. Otherwise the field gets
    // the option's number, its distance from the start of the list, or the text as read.
    const bool isStored = form.takesValue() ? form.setValue(option ? option->key().toText() : text)
        : option
        ? choice->commitSelection({static_cast<std::uint32_t>(option - list.options.data())})
        : field->setValueFromText(typed.handle());
    // Storing can run scripts that delete the field, and nothing below may touch it then.
    if (!guard)
        return;
    if (!isStored)
        return FollowSameEntry(*widget);
    edit.getContext().addFontsToForm(field->getDocument());
    if (!form.takesValue())
        field->regenerateAppearances({}, false);
    undo.registerWithHost();
}
