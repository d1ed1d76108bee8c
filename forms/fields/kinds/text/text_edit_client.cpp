/*
 * Links the in-place edit of a text field with the field, its scripts, autofill and accessibility.
 * Keys come through filterKey; a change goes through willChange, where the numeric filter and then
 * the scripts may refuse or alter it, and valueDidChange follows up on the new text. fieldFull
 * only leaves word for the next willChange. At the end commit calls storeText, which goes by what
 * the earlier calls noted: whether the edit was cancelled, the text it began with, the limits set
 * aside and whether scripts brought in foreign letters.
 */
#include "forms/fields/kinds/text/text_edit_client.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/above/passed_keys.h"
#include "forms/fields/above/refused_text.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/kinds/text/numeric_input_filter.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/screen/annot_views.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

CTextField* findTextField(PDAnnot annotation)
{
    return dynamic_cast<CTextField*>(GetFieldFromAnnot(annotation));
}

// The number without its groups, its currency and blanks.
CAS::Text bareNumber(CPDField& field, const CAS::Text& typed)
{
    if (XFAFieldImpl* const formField = AsXFAField(field.getXFANode(true))) {
        const auto number = ReadXFATypedNumber(*formField, xqString(typed.utf8()));
        return CAS::Text::fromUTF8(number ? number->view() : std::string_view{});
    }
    const std::u16string_view units = typed.units();
    // In a field with a decimal comma "1.234,50" becomes "1234,50", while "1234.50", which has no
    // comma, keeps its point.
    const bool hasComma = ShowsDecimalComma(field) && units.find(u',') != units.npos;
    std::u16string bare;
    std::ranges::copy_if(units, std::back_inserter(bare), [&](char16_t unit) {
        return (unit >= u'0' && unit <= u'9') || unit == u'-' || unit == (hasComma ? u',' : u'.');
    });
    CAS::Text number;
    number.setFromUnicode(bare);
    return number;
}

}

WTextEditClient::WTextEditClient(
    PageView pageView, PDAnnot annotation, const TextEditParams& params)
    : pageView_(pageView)
    , annotation_(annotation)
    , multiline_(params.flags & TextEditParams::multiline)
    , richText_(params.flags & TextEditParams::richText)
    , formatted_(params.flags & TextEditParams::isFormatted)
    , nativeZeroDigit_(params.zeroDigit)
{
}

WTextEditClient::~WTextEditClient() = default;

// Lifts the limits on length and width while a formatted value is typed, since groups and currency
// take room that the bare number doesn't need. For a number they are noted first, and hasRoomFor
// applies them when the text is stored. Text and comb fields keep theirs.
void WTextEditClient::takeLimits(TextEditParams& params)
{
    const auto align = params.attrs.hAlign;
    CTextField* const field = findTextField(annotation_);
    const bool hasCells = (params.flags & TextEditParams::comb)
        || (align >= TextEditAttrs::combLeft && align <= TextEditAttrs::combRight);
    format_ = field && !multiline_ && !richText_ ? GetTypedFormat(*field) : TypedFormat::text;
    if (format_ == TypedFormat::text || hasCells)
        return;
    if (format_ == TypedFormat::number) {
        // Must be read before the lines below overwrite params. A negative length becomes 0, which
        // hasRoomFor takes as no limit.
        mostChars_ = static_cast<std::size_t>(std::max(params.maxLength, 0));
        isNarrow_ = !(params.flags & TextEditParams::scrolls) && params.attrs.fontSize != 0;
    }
    params.maxLength = 0;
    params.flags |= TextEditParams::scrolls;
}

bool WTextEditClient::hasRoomFor(CPDField& field, const CAS::Text& number)
{
    if (mostChars_ == 0 && !isNarrow_)
        return true;
    const CAS::Text bare = bareNumber(field, number);
    if (mostChars_ != 0 && bare.units().size() > mostChars_)
        return false;
    if (!isNarrow_)
        return true;
    // The edit is over, and its box free to measure with.
    PeluTextHandler& box = getControl()->getTextHandler();
    // This overwrites the text in the control, so the caller must have read it before.
    box.setPlainText(xqString(bare.utf8()));
    box.enterTemporaryScroll();
    const bool fits = box.textFits();
    box.leaveTemporaryScroll();
    return fits;
}

void WTextEditClient::setupNumericFilter(const xqLocaleFallbackList& locale, const XFANode& value)
{
    numericFilter_ = std::make_unique<NumericInputFilter>(value, locale);
}

// Returns false for ordinary keys, for Enter in a multiline field and for an arrow that finds no
// list to open. Enter, line feed and a cancelling Escape go on to the page view. Input of several
// characters counts as key 0 and so as ordinary.
bool WTextEditClient::filterKey(
    std::u16string_view characters, std::int16_t modifiers, bool& handled)
{
    const char16_t key = characters.size() == 1 ? characters.front() : u'\0';
    SetLastEditKey(key);
    // Asked before the key is sent, which may close the list; the arrow keys below then know that
    // it has been sent and don't send it twice.
    const bool choosesEntry = IsAutoFillListVisible(pageView_);
    if (choosesEntry)
        SendKeyToAutoFillList(key, modifiers);
    handled = true;
    switch (key) {
    case escapeKey:
        if (PeluView.isEscapeReserved()) {
            handled = false;
            return true;
        }
        // Set before the key is forwarded, because commit and storeText go by it.
        cancelled_ = true;
        break;
    case upKey:
    case downKey:
        if (!choosesEntry) {
            ShowAutoFillList(pageView_, annotation_, getControl()->getText());
            if (!IsAutoFillListVisible(pageView_))
                return false;
            // The arrow that opens the list also moves in it.
            SendKeyToAutoFillList(key, modifiers);
        }
        return true;
    case enterKey:
    case returnKey:
        if (multiline_)
            return false;
        break;
    case lineFeedKey:
        break;
    default:
        return false;
    }
    ForwardEditKeyToPageView(pageView_, key, modifiers);
    return true;
}

// Scripts know the digits "0" to "9" alone.
FormString WTextEditClient::textForScripts(HostText text) const
{
    CAS::Text plain = CAS::Text::fromTextHandle(text);
    if (!formatted_ || !HasXFAForm(PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView_))))
        plain.convertDigits(static_cast<char16_t>(nativeZeroDigit_), u'0');
    // Big-endian UTF-16 behind its byte order mark, as PDF has it in text strings: "A" becomes FE
    // FF 00 41.
    return FormString(std::string{"\xFE\xFF"}.append(
                          plain.getBytes(CAS::TextFormat::unicode, CAS::unicodeBigEndian)),
        FormString::utf16);
}

bool WTextEditClient::willChange(EditChangeRecord& change)
{
    CTextField* field = findTextField(annotation_);
    if (!field)
        return false;
    // What is too long belongs to this change alone, whatever scripts do meanwhile.
    const bool isFull = std::exchange(fieldIsFull_, false);
    // Runs on every way out from here, so that IsKeyPassedOn is asked after the scripts have had
    // their turn.
    const AtEnd beep{[isFull, view = PeluView.getPageViewDoc(pageView_)] {
        if (isFull && !IsKeyPassedOn(view))
            PeluView.beep(0);
    }};
    // Comes before the broadcast, so scripts don't hear of a change that the filter refuses.
    if (numericFilter_ && !numericFilter_->admits(change))
        return false;
    const CAS::Text before = CAS::Text::fromTextHandle(change.textBefore.handle());
    const std::u16string whole{before.units()};
    // Taken at the first change alone. hasBegun_ stays set, so a formerText_ that noteFormerText
    // has dropped isn't filled again with text from the middle of the edit.
    if (!std::exchange(hasBegun_, true))
        formerText_ = whole;
    // Scripts get positions in UTF-16 units. They are turned back with the same copy of the text
    // after the broadcast.
    const std::size_t start = UnitIndexOf(whole, change.start),
                      end = UnitIndexOf(whole, change.end);

    FormsNotificationRecord record;
    record.document = field->getDocument();
    record.field = field;
    record.atom = static_cast<std::uint64_t>(field->getType());
    record.value = textForScripts(change.textBefore.handle());
    record.change = textForScripts(change.change.handle());
    record.selectionStart = static_cast<std::int32_t>(start);
    record.selectionEnd = static_cast<std::int32_t>(end);
    // A part of a pasted number is another number.
    if (isFull && format_ != TypedFormat::text && fullChange_.charCount() > 1)
        return false;
    // Moved out of the member, so that a later change doesn't find it; the local must outlive the
    // broadcast, as the record only points to it.
    CAgg fullRichChange = std::exchange(fullRichChange_, {});
    if (isFull) {
        record.fieldIsFull = 1;
        record.fullChange = std::exchange(fullChange_, {});
        record.fullRichChange = &fullRichChange;
    }
    CAgg richChange, richValue;
    // Reading the whole rich value is spared unless the field has a valid keystroke action, "K".
    if (richText_ && PDModel.isActionValid(GetTriggerAction(field->getDict(), "K"_atom, false))) {
        richChange = change.richChange;
        getControl()->getValueAsCAgg(richValue);
        record.richChange = &richChange;
        record.richValue = &richValue;
    }

    const FormString proposed = record.change;
    BroadcastFormsNotification(FormsNotification::FieldValidateChange, record);
    if (record.result)
        return false;
    if (record.changed) {
        change.replaced = 1;
        if (record.change != proposed) {
            BeepForDroppedText(proposed.units(), record.change.units());
            // Gathered over the whole edit: one such change is enough to keep the value out of
            // autofill in storeText.
            hasForeignLetters_
                |= HasForeignLetters(proposed.toText().utf8(), record.change.toText().utf8());
            // The rich version belongs to the text that was proposed, so it goes when scripts put
            // other text in its place.
            change.change = OwnedText{record.change.toText().release()};
            change.richChange.clear();
        } else if (record.richChange) {
            change.richChange = richChange;
        }
        change.start = CharIndexOfUnit(whole, static_cast<std::uint32_t>(record.selectionStart));
        change.end = CharIndexOfUnit(whole, static_cast<std::uint32_t>(record.selectionEnd));
    }
    return true;
}

// Puts the rest of an entry behind what is typed. No script hears of it before the person has taken
// it: the form may come from anybody.
void WTextEditClient::completeEntry(CTextField& field, const CAS::Text& typed)
{
    std::uint32_t start = 0, end = 0;
    // A selection that starts at the very end means a caret with nothing behind it; elsewhere the
    // rest would land in the middle of the text.
    getControl()->getSelection(start, end);
    // Whoever types 12 and leaves the field means 12, also where 125.50 was typed before.
    if (start != getControl()->getTextLength() || format_ == TypedFormat::number || richText_
        || !GetFormsBoolPreference(FormsPreference::InlineAutoComplete, field.getDocument())
        || !IsAutoFillTextField(&field) || MayBeWholeAutoFillEntry(typed))
        return;
    constexpr std::size_t most = 100; // of which some don't fit
    const auto entries
        = GetAutoFillSuggestions(PeluView.getPageViewDoc(pageView_), &field, most, 0, typed);
    if (entries.empty())
        return;
    CAS::Text rest;
    // For "Ham" typed and the entry "Hamburg", "burg" is suggested.
    rest.setFromUnicode(std::u16string{entries.front().units().substr(typed.units().size())});
    getControl()->suggest(rest);
}

// A wrong key that is erased again changes nothing, and "13%" that is typed over a stored 0.125
// does.
void WTextEditClient::noteFormerText(const CAS::Text& text)
{
    if (!formerText_)
        return;
    const std::u16string_view now = text.units();
    // Looks for a part of the former text that is gone, between what still matches from the front
    // and from the back. "12" grown to "127" has lost nothing and formerText_ stays, so erasing
    // the 7 leads back to it. "13%" over "0.125" matches at neither end, and formerText_ is
    // dropped for the rest of the edit.
    const auto start = std::ranges::mismatch(*formerText_, now).in1;
    const auto end
        = std::ranges::mismatch(*formerText_ | std::views::reverse, now | std::views::reverse).in1;
    if (start < end.base())
        formerText_.reset();
}

void WTextEditClient::valueDidChange(const EditChangeRecord& change)
{
    noteFormerText(getControl()->getText());
    CTextField* const field = findTextField(annotation_);
    if (field && change.kind == EditChangeRecord::textChange
        && !getControl()->isReplacingFromOutside()) {
        const CAS::Text text = getControl()->getText();
        // Not after a deletion, or the rest just erased would be suggested again at once.
        if (getControl()->isTyping()
            && !CAS::Text::fromTextHandle(change.change.handle()).isEmpty())
            completeEntry(*field, text);
        ShowAutoFillList(pageView_, annotation_, text);
    }
    if (field && field->getAccessibleObject())
        ReportTypedTextToAccessibility(field, getControl()->getText());
    NotifyTextFieldValue(*getControl());
}

void WTextEditClient::selectionDidChange(std::uint32_t start, std::uint32_t end, HostText text)
{
    NotifyTextFieldSelection(*getControl(), start, end, text);
}

bool WTextEditClient::fieldFull(const EditChangeRecord& change)
{
    fieldIsFull_ = true;
    fullChange_ = textForScripts(change.change.handle());
    if (richText_)
        fullRichChange_ = change.richChange;
    return true;
}

void WTextEditClient::commit()
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView_);
    // On a cancel the keystrokes are taken back first. storeText still runs then, because the form
    // has to hear that the field is left.
    if (CTextField* const field = cancelled_ ? findTextField(annotation_) : nullptr)
        tryHost([&] { TakeBackKeystrokes(*field, view); });
    if (!PeluView.isViewDocDead(view) && (richText_ || !IsXFAEditMoved(view)))
        tryHost([&] { storeText(view); });
    // Looked up again, as the steps above may have removed the field. Accessibility gets the
    // stored value in place of the text given up.
    if (CTextField* const field = cancelled_ ? findTextField(annotation_) : nullptr)
        ReportTypedTextToAccessibility(field, field->getValueString(FormString::utf16).toText());
    ReportTextLeftToAccessibility();
    SetLastEditKey(0);
    if (PDModel.isAnnotValid(annotation_))
        InvalidateAnnotInAllViews(view, annotation_);
}

void WTextEditClient::storeText(ViewDoc view)
{
    CTextField* field = findTextField(annotation_);
    CWidget* widget = field ? field->findWidget(annotation_) : nullptr;
    PeluTextEditCtrl& edit = *getControl();
    // An edit that was offered before has nothing more to do unless it was modified and not
    // cancelled. One offered for the first time goes on even if unchanged, for the sake of the
    // form below.
    if (!widget || (edit.wasOffered() && (cancelled_ || !edit.isModified())))
        return;
    const FieldGuard guard{*field};
    const ValueStep withExitScripts{view, ValueStep::commit};
    XFAFieldCommit form{view, field}; // tells the form that the field is left, changed or not
    if (cancelled_)
        return;
    if (ESHFT && ESHFT.getCurrentContext()) // a script has led the focus elsewhere
        edit.dropSuggestion();
    // An emptied rich field gives empty text rather than markup. The suggestion must be dropped
    // before this line, or it would be read along.
    CAS::Text text = richText_ && edit.getTextLength() > 0 ? edit.getValueAsXML() : edit.getText();
    if (!edit.isModified())
        return;
    const bool isAsBefore = !richText_ && formerText_ && text.units() == *formerText_;
    // Where "13%" is shown for a stored 0.125, only the first test finds that nothing has changed;
    // the second compares with the stored value.
    if (isAsBefore || text.compare(field->getValueString(FormString::utf16).toText()) == 0)
        return FollowSameEntry(*widget);

    const PDDoc document = field->getDocument();
    // Only after the comparison with formerText_, which holds the digits as they were typed.
    if (formatted_ && !HasXFAForm(document))
        text.convertDigits(static_cast<char16_t>(nativeZeroDigit_), u'0');
    if (!form.takesValue())
        ReadTypedText(*field, text);
    if (!hasRoomFor(*field, text))
        return RefuseLongNumber(view, annotation_, text);
    if (!form.takesValue() && RoundsTypedNumber(*field, text))
        return RefuseFraction(view, annotation_, text);
    // Made before the value changes, and registered at the end, so that a refused or failed store
    // leaves no undo step.
    FieldEditUndo undo{FieldEdit::valueChange, widget, view};
    const auto storeInField = [&] {
        const CTextField::AcceptFile userTypedIt{*field};
        return richText_ ? field->setRichValueFromText(text.handle())
                         : field->setValueFromText(text.handle());
    };
    // The field has the text already where that is what it shows of a longer number.
    const bool isForForm = form.takesValue()
        || (text.compare(field->getValueKey(FormString::utf16).toText()) == 0
            && form.isRounded(text));
    const bool isStored = isForForm ? form.setValue(text) : storeInField();
    // Scripts may have removed the field while it was set; without the guard's word it must not be
    // touched again.
    if (!isStored || !guard)
        return;
    edit.getContext().addFontsToForm(document);
    // Autofill remembers rich text by its plain text.
    if (!hasForeignLetters_)
        RecordTextFieldValueForAutoFill(view, field, richText_ ? edit.getText() : text);
    if (!form.takesValue())
        field->regenerateAppearances({}, false);
    undo.registerWithHost();
}

void WTextEditClient::drawHighlight()
{
    DrawWidgetRuntimeHighlight(pageView_, annotation_, false, false);
}

CosObj WTextEditClient::getBackgroundAppearance()
{
    return BuildEditBackground(pageView_, annotation_);
}
