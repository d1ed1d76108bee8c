/*
 * Decides what an amount such as 1.250 means in a number field when a program without scripts may
 * have stored it. One pass over the text fields collects the doubtful amounts, along with signs of
 * which decimal mark is in use elsewhere. Then the look of each doubtful field is asked, and what
 * the page leaves open is settled by those signs. The result is kept in the document's script
 * state under the field's dictionary, together with the text it was made for, and later questions
 * are lookups there.
 */
#include "forms/fields/formats/foreign_amounts.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/form_flags.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

// Three digits behind a mark make it ambiguous, as they may be a group or a fraction.
constexpr int digitsOfGroup = 3;

struct WrittenAmount {
    CPDField* field;
    FormString text;
};

// On the page; a widget without a look says nothing.
bool isShown(CPDField& field, const FormString& text)
{
    // One widget that shows the text is enough. The drawn content is searched first, and the host
    // is asked about the words when that finds nothing.
    bool isShown = false;
    field.forEachWidget([&](CWidget& widget) {
        if (isShown || !widget.hasAppearance("N"_atom, Atom::none))
            return;
        isShown = DrawsText(GetDrawnContent(widget.getAnnotDict()), text);
        if (!isShown)
            tryHost([&] {
                isShown = DigSigPrivHFT.saysWords(widget.getAnnotDict(), text.toText().handle());
            });
    });
    return isShown;
}

bool isVisible(CPDField& field)
{
    // Stays false for a field without widgets.
    bool isVisible = false;
    field.forEachWidget(
        [&](CWidget& widget) { isVisible |= !(widget.getAnnotFlags() & annotHidden); });
    return isVisible;
}

// As the page shows the value, however that is written.
FormString showAmount(CPDField& field, const FormString& value)
{
    return ShowNumber(field, ValueForScripts(field, value));
}

// Whether the field has been drawn by a program that knows its format.
bool isOwn(const WrittenAmount& amount)
{
    // A hidden field has no look that could speak against it, so it passes as the form's own and
    // is no sign of a foreign program.
    return !isVisible(*amount.field)
        || isShown(*amount.field, showAmount(*amount.field, amount.text));
}

std::unordered_map<CosObj, ForeignValue> findForeignAmounts(PDDoc document)
{
    std::unordered_map<CosObj, ForeignValue> found;
    CPDFieldTree* const fields = HasXFAForm(document) ? nullptr : GetAllFields(document, true);
    if (!fields)
        return found;
    // Amounts in open can be read either way. Those in withPoint have a sure decimal point, which
    // may be the form's own way of storing them and is a sign only if the page disagrees.
    std::vector<WrittenAmount> open, withPoint;
    bool hasComma = false, hasPoint = false;
    // By their numbers: somebody may be on his way through them.
    for (std::uint32_t i = 0; i < fields->getTerminalFieldCount(); ++i) {
        CPDField& field = *fields->getTerminalField(i);
        // To ask a rich text for its value may run scripts.
        if (field.getType() != "Tx"_atom || field.getFlags() & flagRichText)
            continue;
        const FormString text = field.getValueKey(FormString::utf16);
        const AmountMarks marks = FindAmountMarks(text.toText().utf8());
        if ((!marks.decimal && !marks.open) || !Cos.dictHasKey(field.getDict(), "AA"_atom)
            || text == field.getDVText(FormString::utf16)) // which the form's author has written
            continue;
        const FieldScripts scripts = LoadFieldScripts(&field);
        if (scripts.category != "Number"_atom || !scripts.calculate.isEmpty())
            continue;
        const bool showsComma = ShowsDecimalComma(field);
        // For a point, the last test below compares both flags: both true is a decimal comma with
        // room for three digits, both false a decimal point without it.
        const bool hasRoom = ParseNumberFormatScript(scripts).decimals >= digitsOfGroup;
        // A sure decimal comma, as in 12,50, speaks for comma writing. So does a doubtful one
        // where the field shows a comma and has room for the digits behind it.
        if (marks.decimal == ',' || (marks.open == ',' && showsComma && hasRoom))
            hasComma = true;
        else if (marks.decimal == '.' && text.findChar(u',') >= 0) // no field stores it so
            hasPoint = true;
        else if (marks.decimal == '.')
            withPoint.push_back({&field, text});
        // Else a comma, or a point where the field shows a comma, stands between groups.
        else if (marks.open == '.' ? showsComma == hasRoom : showsComma)
            open.push_back({&field, text});
    }

    // What the page settles leaves the list. An amount drawn in its field's own format gets no
    // entry, one drawn as the whole number is entered here, and one that seems to match both gets
    // none.
    std::erase_if(open, [&](const WrittenAmount& amount) {
        const auto& [field, text] = amount;
        const bool isOfForm = isOwn(amount);
        // Unless its look can't be read, and might be either.
        const bool isWhole = isShown(*field, ShowNumber(*field, WithoutMarks(text)));
        if (isWhole && !isOfForm)
            found[field->getDict()] = {text, ForeignAmount::whole};
        return isOfForm || isWhole;
    });
    if (open.empty())
        return found;
    // Asked this late because it compares the looks of further fields, which matters only while an
    // amount is still open.
    hasPoint = hasPoint || !std::ranges::all_of(withPoint, isOwn);
    // A mark separates groups when the other mark is in use for decimals: beside a 12,50 and no
    // sign of a decimal point, 1.250 is whole and means 1250. With signs for both or for neither
    // it stays uncertain.
    for (const auto& [field, text] : open) {
        const bool isGroup = text.findChar(u',') >= 0 ? hasPoint : hasComma;
        found[field->getDict()] = {text,
            hasComma == hasPoint ? ForeignAmount::uncertain
                : isGroup        ? ForeignAmount::whole
                                 : ForeignAmount::fraction};
    }
    return found;
}

}

FormString WithoutMarks(const FormString& amount)
{
    // Each point and comma goes, so the caller must know that none is a decimal mark: 12.50 would
    // become 1250 too.
    std::u16string digits{amount.units()};
    std::erase_if(digits, [](char16_t each) { return each == u'.' || each == u','; });
    CAS::Text whole;
    whole.setFromUnicode(digits);
    return FormString::fromText(whole.handle());
}

ForeignAmount ClassifyForeignAmount(CPDField& field, const FormString& value)
{
    // A value without a doubtful mark is answered before any scan of the document.
    if (!FindAmountMarks(value.toText().utf8()).open)
        return ForeignAmount::none;
    const PDDoc document = field.getDocument();
    NoteForeignAmounts(document);
    const auto& amounts = *GetDocScriptState(document, true)->foreignAmounts;
    const auto amount = amounts.find(field.getDict());
    // The text has to match as well, so a value entered since the scan isn't judged by what the
    // page showed before.
    return amount != amounts.end() && amount->second.text == value ? amount->second.meaning
                                                                   : ForeignAmount::none;
}

FormString ReadForeignAmount(CPDField& field, const FormString& value)
{
    return ClassifyForeignAmount(field, value) == ForeignAmount::whole ? WithoutMarks(value)
                                                                       : value;
}

CAS::Text ListReadings(CPDField& field, const FormString& value)
{
    return showAmount(field, value)
        .append(FormString::plain(" and not "))
        .append(ShowNumber(field, WithoutMarks(value)))
        .toText();
}

void NoteForeignAmounts(PDDoc document)
{
    auto& amounts = GetDocScriptState(document, true)->foreignAmounts;
    if (amounts)
        return;
    amounts.emplace(); // whoever asks meanwhile gets values as they stand
    auto found = findForeignAmounts(document);
    GetDocScriptState(document, true)->foreignAmounts = std::move(found);
}
