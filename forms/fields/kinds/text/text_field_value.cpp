/*
 * Sets and reads the value of a text field, which is a plain string in V and, for rich text, also
 * markup in RV. Text and spans are brought into the form of objects and end in the setValue that
 * takes two of them: it lets listeners refuse or edit the value, writes the entries, announces the
 * change and runs the calculations. In the other direction syncRichValue makes RV follow V, and
 * getRichValueSpans keeps the parsed spans for the object they came from. Listeners and scripts
 * can end the life of the field, so a FieldGuard is asked after such calls.
 */
#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <utility>

namespace {

bool isStringOrStream(CosObj object)
{
    const CosKind kind = Cos.getObjectType(object);
    return kind == CosKind::string || kind == CosKind::stream;
}

// "1.250" that another program has stored may be 1250, and who types "1,250" over it means 1.25.
bool isOtherAmount(CPDField& field, CosObj value)
{
    if (Cos.getObjectType(value) != CosKind::string)
        return false;
    const FormString text = FormString::fromCosObj(value);
    // Yes when marking the decimals alters the text. Such a value is committed even if it equals
    // the stored one.
    return MarkDecimals(field, text) != text;
}

}

void CTextField::normaliseLineBreaks(FormString& text)
{
    if (text.findChar(U'\r') < 0 && text.findChar(U'\n') < 0)
        return;
    // The line breaks of barcode data are part of the data.
    if (getXFABarcodeType() && isXFAFeatureFlagSet(XFACompatibilityFlag::barcodeDataNormalization))
        return;
    const bool isMultiline = getFlags() & flagMultiline;
    const FormString lineBreak = FormString::plain(isMultiline ? "\r" : " ");
    // The pair goes first. If "\n" were replaced before it, "a\r\nb" would end up with two breaks
    // instead of one.
    text.replace(FormString::plain("\r\n"), lineBreak);
    text.replace(FormString::plain("\n"), lineBreak);
    // In a multiline field a lone CR is already the wanted break. In a single line it becomes a
    // space, except where an XFA form stands behind the field.
    if (!isMultiline && !getXFANode(true))
        text.replace(FormString::plain("\r"), lineBreak);
}

bool CTextField::setValueFromText(HostText text)
{
    FormString value = FormString::fromText(text);
    // With a point in it, or a unit as in "1,799 €", the Keystroke script tells what the comma is.
    const bool isBare
        = value.units().find_first_not_of(u"0123456789,+-() ") == std::u16string::npos;
    // "1,5" becomes "1.5" in a field that shows a decimal comma. "1.250,5" has a point, so it is
    // not bare and stays as typed.
    if (isBare && ShowsDecimalComma(*this))
        value.replace(FormString::plain(","), FormString::plain("."));
    return setValueText(value);
}

bool CTextField::setValue(CosObj value, Atom)
{
    // The kept spans belong to the value that is about to be replaced.
    if (isRichText())
        spans_.reset();
    if (IsNull(value))
        return setValue(value, value);
    FormString text = FormString::fromCosObj(value);
    // Kept answers go back as they were, with the breaks they had.
    if (!KeptAnswers::areBeingSet())
        normaliseLineBreaks(text);
    CosObj stored = NewTextObject(Cos.getObjectDoc(getDict()), text);
    // The null second object says that the plain text is not known yet; for rich text the other
    // setValue works it out.
    const bool isChanged = setValue(stored, Cos.getNullObject());
    // The object is read all through setValue, so it can go only now. Left alone, one would stay
    // behind for each value set.
    Cos.releaseObject(stored);
    return isChanged;
}

// For rich text, value is the markup or a plain text to be turned into it, and plainValue its
// plain form or null. For a plain field value is the text itself. False means that the value was
// the same, that a listener refused it or that the field is gone; a file field answers as its base
// class does.
bool CTextField::setValue(CosObj value, CosObj plainValue)
{
    const bool isRich = isRichText();
    // The scripts that run below are not the person.
    const bool isChosen = std::exchange(*acceptsFile_, false);
    if (getFlags() & flagFileSelect) {
        chosenFile_ = isChosen ? FormString::fromCosObj(value) : FormString{};
        // A path that nobody chose becomes null, so the field is emptied rather than left with its
        // former path.
        return CPDField::setValue(isChosen ? value : Cos.getNullObject(), "V"_atom);
    }
    // Rich text is compared with RV, because two values can share their plain text and differ in
    // style.
    if (CosObjectsEquivalent(value, readEntry(isRich ? "RV"_atom : "V"_atom))
        && (isRich || !isOtherAmount(*this, value)))
        return false;

    const FieldGuard guard{*this};
    PDDoc document = getDocument();
    const CosDoc objects = Cos.getObjectDoc(getDict());
    const CAS::Cab style = isRich ? getDefaultStyle() : CAS::Cab{};
    CosObj richValue = Cos.getNullObject();
    CAgg spans{CAgg::Array{}};
    FormsNotificationRecord record;
    record.document = document;
    record.field = this;
    record.value = FormString::plain("");
    // Points to a local, so listeners may edit the spans during the notification but not keep the
    // pointer.
    if (isRich)
        record.richValue = &spans;

    if (isStringOrStream(value) && !isRich) {
        record.value = FormString::fromCosObj(value);
        plainValue = value;
    } else if (isStringOrStream(value) && !IsNull(plainValue)) {
        // These are the new spans and not those of the old value: setRichValueFromSpans has put
        // them into the cache under the object that is still stored in V.
        getRichValueSpans(spans);
        record.value = FormString::fromCosObj(plainValue);
        richValue = value;
    } else if (isStringOrStream(value)) {
        const FormString text = FormString::fromCosObj(value);
        spans = SpansFromRichText(text, style);
        record.value = PlainTextFromSpans(spans);
        // If parsing gives back the very same text, it held no markup, and markup is made for it:
        // "a < b" is stored as "a &lt; b" within tags. Otherwise the value is markup already and
        // is kept as it came.
        richValue = record.value == text ? NewTextObject(objects, RichTextFromSpans(spans, style))
                                         : value;
        plainValue = NewTextObject(objects, record.value);
    }

    record.value.convertTo(FormString::utf16);
    // Taken after the conversion, so that a mere change of encoding does not look like an edit by
    // a listener.
    const FormString proposed = record.value;
    TellOfValue(FormsNotification::FieldValueWillChange, record);
    // Nothing is written yet, so a refusal leaves the old value whole.
    if (record.result || !guard)
        return false;
    if (record.changed) {
        // Edited plain text wins and replaces the spans. Only when it is untouched do the edited
        // spans decide: with "typed" proposed and a span changed to "edited", V becomes "edited".
        if (record.value != proposed) {
            if (isRich)
                spans = SpansFromRichText(record.value, style);
        } else if (isRich) {
            record.value = PlainTextFromSpans(spans);
        }
        plainValue = NewTextObject(objects, record.value);
        if (isRich)
            richValue = NewTextObject(objects, RichTextFromSpans(spans, style));
    }

    if (isRich) {
        Cos.putDictEntry(getDict(), "RV"_atom, richValue);
        // V must not keep a text when RV has none, or the next look at the value would bring it
        // back.
        if (IsNull(richValue))
            plainValue = richValue;
    } else {
        // Left by another program, it would keep in the file what nobody sees any more.
        Cos.removeDictEntry(getDict(), "RV"_atom);
    }
    StoreFieldValue(getDict(), "V"_atom, plainValue);
    // An edit may have left the text in another encoding; listeners get UTF-16 both times.
    record.value.convertTo(FormString::utf16);
    TellOfValue(FormsNotification::FieldValueDidChange, record);
    // The calculations of the document run even if a listener has removed the field, which is then
    // passed as null. That is why the document was fetched beforehand.
    RunCalculations(document, guard ? this : nullptr);
    return true;
}

FormString CTextField::getDisplayValue(const FormString& value)
{
    if (!isRichText())
        return CPDField::getDisplayValue(value);
    // Without a valid format action there is nothing to ask, and the plain value is shown.
    if (!PDModel.isActionValid(GetTriggerAction(getDict(), "F"_atom, true)))
        return getValueKey(FormString::utf16);

    const FieldGuard guard{*this};
    const CAS::Cab style = getDefaultStyle();
    CAgg spans{CAgg::Array{}};
    FormsNotificationRecord record;
    record.document = getDocument();
    record.field = this;
    record.richValue = &spans;
    // A null text stands for the field's own value, a blank one for itself, so only the second
    // skips the parsing.
    if (value && value.isBlank()) {
        record.value = value;
    } else {
        getRichValueSpans(spans, value);
        record.value = PlainTextFromSpans(spans).as(FormString::utf16);
    }
    if (!guard)
        return value;
    const FormString original = record.value;
    BroadcastFormsNotification(FormsNotification::FieldWillGenerateDisplay, record);
    if (!record.changed)
        return value;
    // As in setValue, plain text that was edited goes before edited spans. With no spans left the
    // answer is a null text.
    if (record.value != original)
        return record.value;
    return spans.asArray().empty() ? FormString(nullptr, FormString::utf16)
                                   : RichTextFromSpans(spans, style);
}

// Rich text

void CTextField::syncRichValue()
{
    // V wins where the two differ, since programs that know nothing of rich text change it alone.
    if (!isRichText() || richValueInStep_)
        return;
    richValueInStep_ = true; // what follows may ask for the value
    CosObj value = readEntry("V"_atom);
    const CosDoc document = Cos.getObjectDoc(getDict());
    CosObj richValue = readEntry("RV"_atom);
    if (!isStringOrStream(richValue)) {
        if (IsNull(value))
            return;
        // Without RV, a copy of V serves as the start, and the comparison below finds whether it
        // holds more than plain text.
        richValue = Cos.copyObject(value, document, false);
        Cos.putDictEntry(getDict(), "RV"_atom, richValue);
    }

    FormString text = FormString::fromCosObj(value);
    FormString richText = PlainTextFromRichText(FormString::fromCosObj(richValue));
    // Both go through the same rule, so that a different kind of break alone does not cost the
    // text its styles.
    for (FormString* each : {&text, &richText})
        normaliseLineBreaks(*each);
    if (text.kind() != FormString::utf16) {
        // The text has a zero byte in it, so its length of 4 is given; measured as a C string it
        // would end after FE FF. Where V is not UTF-16, a no-break space in the markup thus counts
        // as a plain one.
        const char* noBreakSpace = "\xFE\xFF\x00\xA0";
        richText.replace(FormString(std::string_view(noBreakSpace, 4), FormString::utf16),
            FormString::plain(" "));
    }
    if (richText != text)
        setValue(Cos.copyObject(value, document, false), "V"_atom);
}

// A null text asks for the field's own value, which may come from the cache. Any other text is
// parsed anew and empties the cache.
void CTextField::getRichValueSpans(CAgg& spans, const FormString& text)
{
    spans = CAgg{CAgg::Array{}};
    if (!isRichText())
        return;
    const FieldGuard guard{*this};
    // May run listeners, as it can bring RV into step first.
    CosObj richValue = getEntry("V"_atom);
    if (!guard)
        return;
    // Spans are reused only for the same object, so a value stored as a new one is parsed again.
    if (!text && spans_ && spansSource_ == richValue) {
        spans = *spans_;
        return;
    }
    spans_.reset();
    if (!text && IsNull(richValue))
        return;
    spans = SpansFromRichText(text ? text : FormString::fromCosObj(richValue), getDefaultStyle());
    if (!text) {
        spans_ = std::make_unique<CAgg>(spans);
        spansSource_ = richValue;
    }
}

void CTextField::setRichValueFromSpans(const CAgg& spans)
{
    const FieldGuard guard{*this};
    const bool isRich = isRichText();
    // A plain field is emptied first, and what runs then may remove it.
    if (!isRich)
        setValue(Cos.getNullObject(), "V"_atom);
    if (!guard)
        return;

    CAgg all = spans;
    const CAgg::Array& elements = all.asArray();
    const bool hasText = std::any_of(elements.begin(), elements.end(),
        [](CAgg span) { return !span.getEntry("text"_atom).asFormString().isBlank(); });
    // One span with visible text is enough; otherwise the value is null and not empty markup.
    if (!hasText) {
        setValue(Cos.getNullObject(), "V"_atom);
        return;
    }
    // The spans go into the cache under the value that is still stored, and before setValue runs.
    // There getRichValueSpans looks for that object and must find the new spans.
    spansSource_ = getEntry("V"_atom);
    if (!guard)
        return;
    spans_ = std::make_unique<CAgg>(all);
    FormString plainText = PlainTextFromSpans(all);
    normaliseLineBreaks(plainText);
    const CosDoc document = Cos.getObjectDoc(getDict());
    CosObj plainValue = NewTextObject(document, plainText);
    if (!isRich) {
        setValue(plainValue, plainValue);
        return;
    }
    FormString richText = RichTextFromSpans(all, getDefaultStyle());
    normaliseLineBreaks(richText);
    setValue(NewTextObject(document, richText), plainValue);
}

bool CTextField::setRichValueFromText(HostText text)
{
    return isRichText() && setValueText(FormString::fromText(text));
}
