/*
 * Carries values both ways between a field of the document and the form node that it shows,
 * turning shown text into raw values, plain text into markup and line feeds into carriage returns
 * where a side needs it. A pull picks its text by the field's type and writes to the document
 * alone; a push compares with what the form has, mutes the listeners, stores the value and then
 * applies the data changes. Typed text runs through several readings, by picture, as a date and as
 * a number. One that is refused leaves its field in the static refusingField, which the next typed
 * value clears and TakeXFARefusal answers from once.
 */
#include "forms/document/xfa_form/mirror/value_bridge.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/entries_before_scripts.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/markup/markup_attr.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/properties/picture.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "pellumo/api/errors.h"

#include <new>

namespace {

// Null unless it is a box of the document that may call being on something else than the form does:
// where that doesn't name its values, it is 1.
CChkBxBasedWidget* findFreelyNamedBox(CPDField& field, XFAFieldImpl& formField)
{
    // Callers use the box that is found to translate between its export value and the form's on
    // value. Only the first button is looked at, and a null result means that the two names can be
    // used as they are.
    auto* boxes = dynamic_cast<CChkBxBasedField*>(&field);
    const auto on = boxes ? formField.getOnValue() : std::nullopt;
    return on && (formField.getItemCount() == 0 || !CanNameXFABox(*on)) ? boxes->getButton(0)
                                                                        : nullptr;
}

// While it lives, whoever listens for the document's fields hears nothing.
class ListenersMuted {
public:
    void add(const XFANode& node)
    {
        // A listener that is muted already isn't taken, so an outer mute outlasts an inner one and
        // the destructor wakes only what this object has silenced. For the same reason a node may
        // be added twice.
        if (xqPeer listener = FindFieldFormListener(node);
            listener && !listener->ignoresNotifications()) {
            listener->setIgnoresNotifications(true);
            listeners_.push_back(std::move(listener));
        }
    }
    ListenersMuted() = default;
    ~ListenersMuted()
    {
        for (const xqPeer& listener : listeners_)
            listener->setIgnoresNotifications(false);
    }
    // A copy would wake the listeners at its own end, while the first object still wants them
    // quiet.
    ListenersMuted(const ListenersMuted&) = delete;

private:
    std::vector<xqPeer> listeners_;
};

bool isChoiceList(XFANodeImpl& field)
{
    return GetXFATag(PeekXFAWidget(field)) == XFATag::choiceList;
}

bool isDropDown(CPDField& field)
{
    return field.getType() == "ComboBox"_atom;
}

bool isRichText(CPDField& field)
{
    return field.getType() == "Tx"_atom && (field.getFlags() & flagRichText);
}

// As markup, where the document's field takes any; else it would show its source.
std::optional<xqString> richValueFor(CPDField& field, const XFANode& node)
{
    return isRichText(field) ? GetRichTextValue(node) : std::nullopt;
}

// Gives nothing where the owner has no picture, the pattern is empty or the text doesn't match it.
// Callers therefore test the optional itself and not its text before they go on to the next
// reading.
std::optional<xqString> readByPicture(XFAFieldImpl& field, XFATag owner, const xqString& text)
{
    auto* picture = castObject<XFAPictureImpl>(PeekXFAPath(&field, {owner, XFATag::picture}));
    if (!picture || picture->getPattern().isEmpty())
        return std::nullopt;
    const xqPicture::Result read = picture->parseValue(text, field.resolveLocale());
    // Where the text has a group behind a zero, a match isn't enough: what was read is formatted
    // again by the same picture, and only a text that comes back unchanged was meant that way.
    const bool isMeant = read.isMatch
        && (!HasXFAGroupBehindZero(field, text)
            || picture->formatValue(read.text, field.resolveLocale()).text == text);
    return isMeant ? std::optional(read.text) : std::nullopt;
}

// Other programs take "(5)" and "1,234.50" in a form of any language. Empty for what is no number.
xqString readAsInPlainForms(XFAFieldImpl& field, const xqString& text)
{
    const XFANodeImpl* const content = PeekXFAValueContent(field);
    // The last reading that ReadXFATypedAmount tries. The amount reader is told only the decimal
    // sign and the currency of the locale, so its result still has to pass IsXFANumber for the
    // content that this field has.
    if (!IsXFANumeric(content) || HasXFAGroupBehindZero(field, text))
        return {};
    const xqLocaleFallbackList locale = GetXFAPageLocale(field);
    const xqString number = XQStringFromFormString(
        ReadWrittenAmount(NewFormStringFromXQString(text), locale.getDecimalSymbol() == ",",
            NewFormStringFromXQString(locale.getCurrencySymbol())));
    return IsXFANumber(*content, number) ? number : xqString();
}

// Set by refuse() and cleared by SetXFATypedValue, SetXFAAnswer and TakeXFARefusal. It may outlive
// its field, so it must never be dereferenced. One pointer serves all fields and documents, and
// tells of the last refusal alone.
const XFANodeImpl* refusingField = nullptr; // only compared

// Leaves the value alone and makes two marks: the pointer for the calling code, the error for the
// model to report. DropXFARefusalError and KeepXFAWords take back the model's last error, so no
// other may be added between this and them.
void refuse(XFAFieldImpl& field, const xqExFull& error)
{
    refusingField = &field;
    field.requireModel().addError(error);
}

// With one that the field would take.
void refuseDate(XFAFieldImpl& field, const xqString& text)
{
    const XFATag type = GetXFAValueContent(field).getTag();
    // The example starts in the notation of raw values and is then shown as the field would show
    // it, so that the message has the notation of the page.
    const xqString whole = type == XFATag::date ? "2031-12-25"
        : type == XFATag::time                  ? "14:30:00"
                                                : "2031-12-25T14:30:00";
    xqString example = ShowXFAValue(field, whole);
    // The example goes through two of the readings that typed text gets. If the field shows "25
    // December" and neither finds a date in it, the message names 2031-12-25 instead, which can be
    // typed with its year.
    if (type == XFATag::date && ReadXFATypedDate(field, example).isEmpty()
        && !readByPicture(field, XFATag::format, example))
        example = whole; // a day and its month aren't enough
    refuse(field,
        MakeXFAError(
            XFAError::writtenOtherwise, {GetXFAKnownName(&field), text, example}, xfaWarning));
}

// Behind what its picture puts between the characters. A text that was longer already may stay so.
bool isTooLong(XFAFieldImpl& field, const xqString& text)
{
    // Without a text content, or with a maxChars of zero or less, there is no limit. Most texts
    // end here before any picture has to be parsed, and a field without a text picture isn't
    // judged here at all.
    auto* const content = castObject<XFATextImpl>(PeekXFAValueContent(field));
    const int most = content ? content->getInteger(XFATag::maxChars) : 0;
    if (most <= 0 || std::cmp_less_equal(text.countCodePoints(), most)
        || GetXFATextPicture(field).isEmpty())
        return false;
    auto read = readByPicture(field, XFATag::ui, text);
    if (!read)
        read = readByPicture(field, XFATag::format, text);
    // With a maxChars of 4 and a picture that puts in a hyphen, "12-34" has five characters but is
    // read as "1234", and fits. If no picture reads "12-345", its own six characters count, and it
    // is too long unless the raw value has six or more already.
    const std::size_t length = (read ? *read : text).countCodePoints();
    return std::cmp_greater(length, most) && length > field.getRawValueText().countCodePoints();
}

// Replaces one character by one. The text has to come from WithLineFeeds, since the return of a
// "\r\n" would stay and its line feed become a second one.
xqString withReturns(xqString text)
{
    for (auto place = text.findChar('\n'); place; place = text.findChar('\n'))
        text.setCharAt('\r', *place);
    return text;
}

}

xqString WithLineFeeds(xqString text)
{
    // Pairs go first: "a\r\nb" becomes "a\nb". If single returns were replaced before them, the
    // same text would get two line ends.
    return text.replaceAll("\r\n", "\n").replaceAll("\r", "\n");
}

void MarkXFAEntry(XFANodeImpl& field)
{
    // Runs before the new value is stored. A node outside a form model gets the override and
    // nothing more, since the correction queues belong to the model. For a member of an exclusion
    // group the group is queued too, because choosing a member changes the group's value.
    OverrideXFAResult(field);
    XFAFormModelImpl* const form = XFAFormModelImpl::of(&field);
    if (!form)
        return;
    form->queues().addCorrection(field);
    NoteXFAEntry(*form, field);
    if (XFANodeImpl* const group = field.getParent(); GetXFATag(group) == XFATag::exclGroup)
        form->queues().addCorrection(*group);
}

void SetXFARichText(XFANodeImpl& value, const xqString& text)
{
    // Whatever other kind of content the value has gives way to an exData, so the cast below holds
    // for both branches.
    XFANode content = value.getOneOfChild();
    if (GetXFATag(content) != XFATag::exData)
        content = static_cast<XFAValueImpl&>(value).replaceContent(XFATag::exData);
    auto& exData = static_cast<XFAExDataImpl&>(*content);
    if (!GetXHTMLMarkupAttr().recognise(text))
        return exData.setValueText(text);
    xqMemoryStreamFile stream;
    stream.writeText(text.view(), true);
    // Writing has left the stream at its end, and loadXML is to read the markup from the
    // beginning.
    stream.seek(0);
    exData.loadXML(stream, false, XFALoadMode::replaceNodes);
}

bool TakeXFARefusal(const XFANode& field)
{
    // The exchange clears the mark whichever field is asked about, so asking for the wrong one
    // loses the answer for the right one. A null field is turned away before that and leaves the
    // mark as it is.
    return field && std::exchange(refusingField, nullptr) == field.get();
}

void DropXFARefusalError(const XFANode& field)
{
    // Takes away the message but leaves refusingField set, so TakeXFARefusal can still answer
    // afterwards. It relies on the refusal's error being the last that the model was given.
    if (field && refusingField == field.get())
        field->requireModel().removeLastError();
}

bool KeepXFAWords(XFANodeImpl& field, const xqString& text)
{
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&field));
    if (!data)
        return false;
    // The words are kept after all, so the warning goes. This removes whatever error came last,
    // which is why the function may only follow a refusal directly.
    field.requireModel().removeLastError();
    XFAFieldImpl* const own = castObject<XFAFieldImpl>(&field);
    // A text that can be read as an amount is stored through the field as a raw value. Any other
    // goes straight into the data object, past the field and its checks.
    if (const xqString amount = own ? ReadXFATypedAmount(*own, text) : xqString();
        !amount.isEmpty())
        own->setRawValue(amount);
    else
        data->setValue(text);
    return true;
}

void RefuseXFANumber(XFAFieldImpl& field, const xqString& text)
{
    refuse(
        field, MakeXFAError(XFAError::invalidNumber, {GetXFAKnownName(&field), text}, xfaWarning));
}

// The readings stand in order, and the first that fits decides. Each way out stores a value,
// refuses the text through refuse() and leaves the old value, or does nothing because the field
// shows that very text. Clearing refusingField first makes sure that a mark found afterwards
// belongs to this call.
void SetXFATypedValue(XFAFieldImpl& field, const xqString& text)
{
    refusingField = nullptr;
    if (isTooLong(field, text))
        return refuse(field,
            MakeXFAError(XFAError::writtenOtherwise,
                {GetXFAKnownName(&field), text, GetXFATextPicture(field)}, xfaWarning));
    // A blank is nothing to a person, and would count as a date that is filled in.
    if (!text.isEmpty() && HoldsXFADateOrTime(field) && xqString(text).trimBlank().isEmpty())
        return SetXFATypedValue(field, xqString::getEmpty());
    // What the page shows may be a part of the date, and says nothing new.
    if (HoldsXFADateOrTime(field) && !text.isEmpty() && text == field.getFormattedValue())
        return;
    const xqString date = ReadXFATypedDate(field, text);
    // KeepXFACentury sees the typed text beside the date that was read from it. Where it gives
    // another date, that one has to be stored before the pictures get their turn, since they would
    // read the year anew.
    if (const xqString kept = KeepXFACentury(field, text, date); kept != date)
        return field.setRawValue(kept);
    // What the picture has read serves only to find decimals that the field would lose; such a
    // number is refused whole and not cut. The field is given the text itself and reads it by its
    // edit picture.
    if (const auto read = readByPicture(field, XFATag::ui, text))
        return LosesXFADecimals(field, *read) ? RefuseXFANumber(field, text)
                                              : field.setEditValue(text);
    // An edit may begin with what the field shows, and the person change a part of that alone: the
    // day of a date, or an amount behind its currency.
    if (const auto read = readByPicture(field, XFATag::format, text))
        return LosesXFADecimals(field, *read) ? RefuseXFANumber(field, text)
                                              : field.setFormattedValue(text);
    // A date that neither picture matches can still be plain enough to read, and is then stored in
    // raw notation.
    if (!date.isEmpty())
        return field.setRawValue(date);
    // An empty text isn't refused, since it is how a date gets deleted. It goes on to setEditValue
    // below.
    if (HoldsXFADateOrTime(field) && !text.isEmpty())
        return refuseDate(field, text);
    // Pictures ask for groups and decimals that nobody types, and "1.500" is no 1.5 in every
    // language.
    const auto number = text.isEmpty() ? std::nullopt : ReadXFATypedNumber(field, text);
    // There are three outcomes: nothing, where the text isn't to be read as a number and goes in
    // as edited; an empty string, for a number that the field can't hold; and a number that is
    // stored raw.
    if (!number)
        return field.setEditValue(text);
    if (!number->isEmpty())
        return field.setRawValue(*number);
    // Storing it would leave nothing, or a part of it, in forms of older templates.
    RefuseXFANumber(field, text);
}

void SetXFAEntry(XFAFieldImpl& field, const xqString& text)
{
    // Has to be read before the text is stored, as the notice about the century depends on whether
    // the year is a new one. After a refusal no date was taken, and there is nothing to tell.
    const xqString before = field.getRawValueText();
    SetXFATypedValue(field, text);
    if (refusingField != &field && HoldsXFADateOrTime(field))
        TellOfXFACentury(field, text, before);
}

void TellOfXFACentury(XFAFieldImpl& field, const xqString& text, const xqString& before)
{
    constexpr std::size_t sizeOfYear = 4;
    // Raw dates begin with four digits for the year. Going from 1931-05-01 to 1931-06-01 leaves
    // "1931" in place, so the person isn't told again; going from 2031 to 1931 is worth a notice
    // if the typed text left the century open.
    const xqString now = field.getRawValueText();
    if (!MayMeanXFANextCentury(text, now)
        || before.view().substr(0, sizeOfYear) == now.view().substr(0, sizeOfYear))
        return;
    // Where the page shows a year of two digits, that would leave the same doubt, so the message
    // names the raw date instead.
    const xqString shown = field.getFormattedValue();
    field.requireModel().addError(MakeXFAError(XFAError::usualCentury,
        {GetXFAKnownName(&field), MayMeanXFANextCentury(shown, now) ? now : shown}, xfaWarning));
}

xqString ReadXFATypedAmount(XFAFieldImpl& field, const xqString& text)
{
    // Follows the order of SetXFATypedValue, edit picture before display picture before plain
    // number, but stores nothing.
    auto number = readByPicture(field, XFATag::ui, text);
    if (!number)
        number = readByPicture(field, XFATag::format, text);
    if (!number)
        number = ReadXFATypedNumber(field, text);
    // A number that can't be held comes as an empty string and gets this last reading as well.
    // Since readAsInPlainForms returns a string even when it finds nothing, the optional has a
    // value from here on.
    if (!number || number->isEmpty())
        number = readAsInPlainForms(field, text);
    return LosesXFADecimals(field, *number) ? xqString() : *number;
}

bool SetXFAAnswer(XFANodeImpl& node, const xqString& answer)
{
    // Not every branch below reaches SetXFATypedValue, which would clear the mark itself. A
    // refusal left from another call could otherwise be taken for this one.
    refusingField = nullptr;
    const xqString value = GetXHTMLMarkupAttr().recognise(answer)
        ? XQStringFromFormString(PlainTextFromRichText(NewFormStringFromXQString(answer)))
        : answer;
    XFAFieldImpl* const field = AsXFAField(&node);
    // A node that is no field is treated as an exclusion group.
    const XFATag widget = field ? GetXFATag(PeekXFAWidget(*field)) : XFATag::exclGroup;
    const bool isBox = widget == XFATag::checkButton;
    const std::optional<xqString> off = isBox ? field->getOffValue() : std::nullopt;
    // A box whose off value is "0" takes both "0" and "Off" as "0"; without an off value, "Off"
    // empties it, as it does a group. Any other answer switches a box on and is stored as its on
    // value, whatever the word was. The answers for lists come after this: first a stored value,
    // then the item that shows such a text, and last the text as if typed.
    if ((isBox && off == value) || ((isBox || !field) && value == "Off"))
        SetXFARawValue(node, off.value_or(xqString()));
    else if (!field)
        SetXFARawValue(node, value);
    else if (isBox)
        SetXFARawValue(node, field->getOnValue().value_or(value));
    else if (widget == XFATag::choiceList && !field->lookupDisplayText(value).isEmpty())
        SetXFARawValue(node, value);
    else if (const xqString item = field->getBoundItem(value); !item.isEmpty())
        SetXFARawValue(node, item);
    else
        SetXFATypedValue(*field, value);
    // A refused text is kept as words where the field has data, so this is false only for a
    // refusal without a data object.
    return !TakeXFARefusal(&node) || KeepXFAWords(node, value);
}

bool IsXFARoundedTo(XFAFieldImpl& field, const xqString& text)
{
    // A field that holds 2.75 and shows "3" gives true for "3": the text reads as 3, which isn't
    // 2.75. pushToField needs this to tell a typed 3 from a shown one that merely comes back.
    double number = 0, value = 0;
    return IsXFANumeric(PeekXFAValueContent(field))
        && ReadXFATypedAmount(field, text).toDouble(number)
        && GetXFARawValueText(field).toDouble(value) && number != value;
}

xqString piFieldValueBridge::getValueText() const
{
    XFAFieldImpl* field = AsXFAField(node_);
    if (!field)
        return {};
    if (const auto markup = richValueFor(field_, node_))
        return *markup;
    // Line ends are made uniform before they become returns, so a value with mixed ones comes out
    // with one kind. Choice lists are left as they are, since their text has to match an item.
    return isChoiceList(*field) ? field->getFormattedValue()
                                : withReturns(WithLineFeeds(field->getFormattedValue()));
}

// A signature locks the field, and its signer has seen what somebody has drawn there.
bool piFieldValueBridge::isSignedAsShown() const
{
    // The lock alone isn't enough: at least one widget must have a normal appearance. A locked
    // field that was never drawn can still be filled from the form.
    if (!node_ || (!node_->isAccessDenied() && !form_.loading().isLockedMeanwhile(node_)))
        return false;
    for (std::uint32_t i = 0; i < field_.getWidgetCount(); ++i)
        if (CWidget* const widget = field_.getWidget(i);
            widget && widget->hasAppearance("N"_atom, Atom::none))
            return true;
    return false;
}

// Stops before anything else where scripts aren't permitted or a signature covers what is shown.
// Groups and buttons have their own ways; for the other fields one text is chosen by type and
// handed to setZazoFormValue.
void piFieldValueBridge::pullFromXFA()
{
    if (!form_.scriptsPermitted() || isSignedAsShown())
        return;
    if (auto* group = castObject<XFAExclGroupImpl>(node_.get()))
        return showGroup(*group);
    XFAFieldImpl* field = AsXFAField(node_);
    if (!field)
        return;
    if (field_.getType() == "Button"_atom)
        return static_cast<CButtonField&>(field_).syncIconFromXFA();
    if (const auto markup = richValueFor(field_, node_))
        return setZazoFormValue(*markup);
    // Only text fields show what a picture makes of the value: the others name one of their items.
    CChkBxBasedWidget* box = findFreelyNamedBox(field_, *field);
    // A freely named box that is on gets the export value of its widget, because the form's own on
    // value doesn't name a state there. When it is off, it falls through to the item value like
    // other boxes.
    const xqString value = field_.getType() == "Tx"_atom ? getValueText()
        : box && field->isOn() ? XQStringFromFormString(box->getExportValue())
        : isDropDown(field_)   ? GetXFAListText(*field)
                               : field->getItemValue();
    // The node had no markup of its own, but the document's field expects some, so the plain value
    // is wrapped. An empty value stays empty, or the field would no longer count as blank.
    const bool isMarkup = !value.isEmpty() && isRichText(field_);
    setZazoFormValue(isMarkup ? PlainTextToXHTML(WithLineFeeds(value), true) : value);
}

// Where several buttons export the same, the value alone says nothing.
void piFieldValueBridge::showGroup(XFAExclGroupImpl& group)
{
    // The value goes in first and is enough in most groups. If two buttons both export "1", it
    // can't say which one is meant, so the widget of the selected member is then looked up and
    // checked.
    setZazoFormValue(group.getItemValue());
    auto* buttons = dynamic_cast<CChkBxBasedField*>(&field_);
    XFAFieldImpl* selected = group.getSelectedMember();
    auto* shown = buttons && selected
        ? dynamic_cast<CChkBxBasedWidget*>(form_.fields().findWidgetForFormNode(selected))
        : nullptr;
    if (!shown || shown->getOnState() == Atom::none || IsWidgetStateCurrentValue(*shown))
        return;
    // Written past setZazoFormValue, which knows only the value. newState gives the entry for this
    // one button, and the appearances have to be refreshed since nothing else redraws them here.
    Cos.putDictEntry(field_.getDict(), "V"_atom, buttons->newState(shown->getOnState()));
    buttons->refreshAppearanceStates();
}

void piFieldValueBridge::setZazoFormValue(const xqString& value)
{
    const bool isText = field_.getType() == "Tx"_atom;
    // A text field whose V is a dictionary is left alone, and the signature is checked again
    // because not all callers come through pullFromXFA.
    if ((isText && IsDict(field_.getEntry("V"_atom))) || isSignedAsShown())
        return;
    const FormString text = NewFormStringFromXQString(value);
    // An equal text isn't written again. For rich text this test is left out, since two values
    // with the same words may differ in their formatting.
    if (isText && !isRichText(field_)
        && field_.getValueKey(FormString::utf16).compareChars(text) == 0)
        return;
    // While this lives, the listeners for the document's fields find isChangingItems() set and
    // turn away, so the value written here isn't pushed back into the form. It has to exist before
    // the first entry is touched.
    const XFAFieldMirror::ItemsChanging changing(form_.fields());
    const FieldGuard guard(field_);
    // Who has emptied a list may have left the place of its item, and what the page shows of that.
    const bool isStale = value.isEmpty() && Cos.dictHasKey(field_.getDict(), "I"_atom)
        && IsNull(Cos.getDictEntry(field_.getDict(), "V"_atom));
    // The value is empty already, so setValueText may report no change. isStale then still leads
    // on to the drawing below, which clears the old item from the page.
    if (isStale)
        ReplaceDictEntry(field_.getDict(), "I"_atom, Cos.getNullObject());
    if (!field_.setValueText(text) && !isStale) {
        // The flag is only ever added to here, so a later field that was written doesn't hide an
        // earlier one that wasn't.
        form_.hasUnwrittenFields
            |= field_.getType() == "ListBox"_atom && value.isEmpty() && form_.formHasNoValues();
        return;
    }
    // Setting the value may have cost the field its life, and field_ mustn't be touched after
    // that.
    if (!guard)
        return;
    // A field that can't be drawn, since its font is damaged, say, has its value all the same, and
    // doesn't stop the form.
    const std::int32_t error = tryHost([this] { ShowFieldValue(field_); });
    if (error == errOutOfMemory)
        throw std::bad_alloc();
}

bool piFieldValueBridge::pushToXFA(const xqString& value, bool isTyped)
{
    // The test for classExclGroup is what permits the static_cast in pushToGroup. Any other node
    // that isn't a field gives false.
    if (!(AsXFAField(node_) ? pushToField(value, isTyped)
                            : IsXFAKindOf(node_, classExclGroup) && pushToGroup(value, isTyped)))
        return false;
    // The mutes of the push functions have ended by now, so listeners hear what follows from the
    // change but not the change itself.
    form_.applyDataChanges(true);
    return true;
}

bool piFieldValueBridge::pushToField(const xqString& text, bool isTyped)
{
    XFAFieldImpl& field = *AsXFAField(node_);
    const bool isText = field_.getType() == "Tx"_atom;
    const bool isRich = !text.isEmpty() && isRichText(field_);
    CChkBxBasedWidget* box = findFreelyNamedBox(field_, field);
    // A freely named box reports its export value, which is turned back into the form's on value.
    // Rich text keeps its line ends until it is known whether it is markup.
    const xqString value = isRich                                      ? text
        : box && XQStringFromFormString(box->getExportValue()) == text ? *field.getOnValue()
                                                                       : WithLineFeeds(text);
    // The form's side is fetched in the notation in which the value came: markup, item value, text
    // as edited or text as shown. Otherwise equal values would look changed, and a calculated
    // field would be marked as overridden.
    const xqString present = isRich ? GetRichTextValueString(node_)
        : !isText                   ? field.getItemValue()
        : isTyped                   ? GetXFAEditText(field)
                                    : field.getFormattedValue();
    // Other programs store what the field shows, and have not changed it. A person has typed it.
    const bool isCorrection
        = isText && isTyped && form_.isCommittingEdit && IsXFARoundedTo(field, value);
    // Without a change nothing is marked, muted or recalculated. The exception is a correction:
    // typing "3" where 2.75 is shown as "3" does change the number.
    if (FieldValuesEqual(present, value, isRich) && !isCorrection) {
        // The same date may have been typed in another notation than the page's.
        if (const xqString shown = isText && isTyped && !isRich ? getValueText() : text;
            shown != text && !form_.needsDynamicRender(true))
            setZazoFormValue(shown);
        return false;
    }

    // Pages that follow the form aren't written again for what it refuses.
    const auto isWrittenAgain
        = [&] { return form_.needsDynamicRender(true) && refusingField != &field; };
    // Muting comes before the first change to the node and lasts to the end of the function, so
    // the form's listeners don't pull the value back while it is being stored.
    ListenersMuted muted;
    muted.add(node_);
    if (isTyped)
        MarkXFAEntry(field);
    if (isRich) {
        // Programs that know no rich text write it plain, and in markup a line end is a blank.
        const bool isMarkup = GetXHTMLMarkupAttr().recognise(value);
        SetXFARichText(*field.getElement(XFATag::value),
            isMarkup ? value : PlainTextToXHTML(WithLineFeeds(value), true));
    } else if (!isText) {
        // An item that was typed, and not picked, came as it is shown.
        const bool isItem = !isTyped || !field.lookupDisplayText(value).isEmpty();
        // If an item shows "Red" and stores "1", a typed "Red" is looked up and becomes "1", while
        // a typed "1" is already a stored value and stays. An empty result means that no item
        // fits: a drop-down then reads the words as typed text, and other fields take the value as
        // it is.
        const xqString item = isItem ? value : field.getBoundItem(value);
        if (item.isEmpty() && isDropDown(field_))
            SetXFATypedValue(field, value);
        else
            field.setRawValue(item.isEmpty() ? value : item);
        const xqString shown = isDropDown(field_) ? GetXFAListText(field)
            : item.isEmpty()                      ? value
                                                  : item;
        // isWrittenAgain is asked only now because refusingField has its answer only once the
        // value was offered to the field. After a refusal the field gets back what the form still
        // holds.
        if (isTyped && shown != value && !isWrittenAgain())
            setZazoFormValue(shown);
    } else if (!isTyped) {
        // Text from another program is what the field shows, so it is read in that notation and
        // not in the one for editing.
        field.setFormattedValue(value);
    } else {
        (form_.isCommittingEdit ? SetXFAEntry : SetXFATypedValue)(field, value);
        // The person sees what the form makes of it.
        if (const xqString shown = getValueText(); shown != text && !isWrittenAgain())
            setZazoFormValue(shown);
    }
    return true;
}

bool piFieldValueBridge::pushToGroup(const xqString& value, bool isTyped)
{
    auto& group = static_cast<XFAFormExclGroupImpl&>(*node_);
    const XFANode pressed = findPressedMember();
    XFAFieldImpl* const member = AsXFAField(pressed);
    const auto on = member ? member->getOnValue() : std::nullopt;
    // The pressed button counts if its on value is what arrived, or if that value can't name a
    // state and so could never arrive. Otherwise the value decides, and the button is ignored.
    const bool isPressed = on && (*on == value || !CanNameXFABox(*on));
    // With a pressed button the members are compared, since two of them may share one value and
    // the group's value would then look unchanged.
    if (isPressed ? group.isSelected(*member) : group.getItemValue() == value)
        return false;
    ListenersMuted muted;
    muted.add(node_);
    // Choosing one member switches another off, so all of them are muted and marked before the
    // group changes.
    for (const XFAField& each : group.getMembers()) {
        muted.add(each);
        if (isTyped)
            MarkXFAEntry(*each);
    }
    if (isPressed)
        group.select(*member);
    else
        group.setRawValue(value);
    return true;
}

// Null when none is on, or several are.
XFANode piFieldValueBridge::findPressedMember() const
{
    // For a field that isn't made of such buttons the loop doesn't run, and null comes back as
    // well; pushToGroup then goes by the value alone.
    CChkBxBasedWidget* pressed = nullptr;
    auto* buttons = dynamic_cast<CChkBxBasedField*>(&field_);
    for (std::uint32_t i = 0; buttons && i < buttons->getWidgetCount(); ++i) {
        CChkBxBasedWidget* button = buttons->getButton(i);
        if (!button || !IsWidgetStateCurrentValue(*button))
            continue;
        if (pressed)
            return nullptr;
        pressed = button;
    }
    return pressed ? form_.fields().findFormFieldForWidget(pressed->getAnnot(), false) : nullptr;
}
