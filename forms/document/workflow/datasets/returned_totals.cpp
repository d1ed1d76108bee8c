/*
 * Decides for each total of a returned form whether the amount that was sent stays or gives way to
 * what the form calculates. The answers are filled into a blank copy of the form or calculated
 * where they are, the calculations run with a callback that judges each result, and the outcome is
 * collected in one record of values, replaced amounts and doubtful ones. Another step then carries
 * the results into the answer, unless it is signed or the caller only wants to be told. The blank
 * copy is filled anew for each answer, so what is read from it belongs to the last one filled in.
 * Signed responses take another path: their totals are compared with the row of the table, which
 * may say something newer.
 */
#include "forms/document/workflow/datasets/returned_totals.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/pageview/documents/form_conversion.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/workflow/datasets/blank_form.h"
#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/set_by_entries.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/pdf_date.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/same_entry.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>

namespace {

// Goes by the value that scripts would see, so that amounts compare as numbers however the field
// writes them. Empty when the text is no number.
std::optional<double> numberOf(CPDField& field, const CAS::Text& value)
{
    return readNumericText(
        ValueForScripts(field, FormString::fromText(value.handle())).toText().utf8());
}

// People write a total by hand where nothing is there that it could be calculated of, or a word in
// its place ("free"), unless the form keeps them from it.
bool isOldTotal(CPDField& field, const CAS::Text& sent, const CAS::Text& calculated)
{
    // A calculation without a result counts as 0, so it doesn't drive out an amount written by
    // hand.
    const std::optional<double> before = numberOf(field, sent),
                                now = calculated.isEmpty() ? 0 : numberOf(field, calculated);
    // In a field that people can edit, "free" stays although the form calculates 50, and 20 stays
    // where it calculates 0. In a read-only field nobody can have written them, so both go on to
    // the comparison below.
    if (now && (*now == 0 || !before) && !(field.getFlags() & flagReadOnly))
        return false;
    // The tolerance grows with the amount: at 100 it is 0.0000001, which covers the rounding of
    // sums but no cent. At 0 there is none, so a read-only 5 is old when 0 is calculated. Where
    // one of the two is no number, the texts must be equal.
    return before && now ? std::abs(*before - *now) > 1e-9 * std::abs(*now)
                         : sent.compare(calculated) != 0;
}

// An amount that somebody has written where the form calculates none.
bool isByHand(CPDField& field, const CAS::Text& calculated)
{
    // A calculated word is not 0 and so doesn't count as nothing: comparing an empty optional with
    // 0 gives false.
    return !(field.getFlags() & flagReadOnly)
        && (calculated.isEmpty() || numberOf(field, calculated) == 0);
}

// Whether the form says there what the person has written: 1250 for "1.250". Scripts may write the
// amounts of a form without formats as people do: "348,00".
bool saysWhatWasSent(CPDField& field, const FormString& sent, const FormString& now)
{
    // An empty field contradicts nothing. The loosest comparison comes last and is for fields
    // without a format alone, as a format already settles what a comma or a point means there.
    return sent.isEmpty() || ReadNumberByHand(field, sent) == now
        || isSameText(sent.toText().utf8(), now.toText().utf8())
        || (GetTypedFormat(field) == TypedFormat::text && MayBeSameAmount(sent, now));
}

// A price may depend on no other field. A date that does is that of today.
bool replacesSent(CPDField& field, const FormString& result, bool asksForFields, bool wasSent)
{
    // Fields of other kinds, or without a calculation of their own, have no sent total to weigh.
    // They take what is calculated of other fields.
    if (!IsCalculatedText(FieldAdaptor{field}))
        return asksForFields;
    const CAS::Text sent = field.getValueKey(FormString::utf16).toText();
    // Where nobody has sent a value, a number is taken even if the script asks for no field; it is
    // enough that the result is a number, so 0 is taken as well. A value that was sent gives way
    // only to a result that depends on fields and shows it to be old.
    return sent.isEmpty() || !wasSent ? asksForFields || numberOf(field, result.toText())
                                      : asksForFields && isOldTotal(field, sent, result.toText());
}

// Data that hold some of a form's answers alone. Without `given` they hold all.
class PartOfForm {
public:
    // `given` is borrowed and must live as long as this object.
    PartOfForm(PDDoc form, const FieldNames* given)
        : form_{form}
        , given_{given}
    {
    }

    void noteAsked(const std::u16string& total, const FieldNames& asked)
    {
        // Without `given` nothing is noted, so the sets stay empty. `lacks` follows the pointer
        // without a test and relies on that.
        if (!given_)
            return;
        // A calculation may run several times and ask for other fields on another branch, so the
        // names add up.
        asked_[total].insert(asked.begin(), asked.end());
        // Lacking passes on from subtotals to totals. If a sum asks for a quantity that wasn't
        // given, it is incomplete, and so is a gross amount that asks for this sum, unless the sum
        // itself was given. Subtotals have to be noted before the totals that ask for them: one
        // not noted yet counts as lacking, and the mark is never taken back.
        if (std::ranges::any_of(asked, [&](const std::u16string& name) { return lacks(name); }))
            incomplete_.insert(total);
        // Also passes on through other totals, so that a total counts as calculated of the answer
        // even if it asks for a subtotal alone.
        if (std::ranges::any_of(asked, [&](const std::u16string& name) {
                return given_->contains(name) || ofGiven_.contains(name);
            }))
            ofGiven_.insert(total);
    }
    bool hasAllFor(const std::u16string& total) const { return !incomplete_.contains(total); }
    // Or else the field has what the form begins with.
    bool has(const std::u16string& name) const { return !given_ || given_->contains(name); }
    // What was sent, and the form can't calculate.
    bool keeps(CPDField& field, const FormString& result)
    {
        const std::u16string name{field.getFullName().units()};
        const CAS::Text sent = field.getValueKey(FormString::utf16).toText();
        // An empty field or a 0 is not worth keeping, but a word is. For data that hold all
        // answers nothing is ever incomplete, so this then returns false.
        if (!has(name) || !incomplete_.contains(name) || sent.isEmpty()
            || numberOf(field, sent) == 0.0)
            return false;
        // Where nothing is there that it is calculated of, it contradicts nothing.
        if (isOldTotal(field, sent, result.toText()) && ofGiven_.contains(name)
            && told_.insert(name).second)
            kept.push_back({field.getFullName().toText(), sent});
        return true;
    }
    void addDefaultsOf(const CPDField& total, std::map<CAS::Text, CAS::Text, TextOrder>& defaults)
    {
        // Collects what the form itself put in for fields that weren't given, as far as it went
        // into this total. Empty values and boxes that are off are left out.
        for (const std::u16string& name : asked_[std::u16string{total.getFullName().units()}])
            if (CPDField* const field = lacks(name) ? find(name) : nullptr)
                if (const auto value = GetDataText(FieldAdaptor{*field});
                    value && !value->isEmpty() && value->utf8() != "Off")
                    defaults.emplace(GetDataName(FieldAdaptor{*field}), *value);
    }

    std::vector<XFAOwnValue> kept;

private:
    CPDField* find(const std::u16string& name) const
    {
        CAS::Text text;
        text.setFromUnicode(name);
        return FindFieldByName(GetAllFields(form_, true), FormString::fromText(text.handle()));
    }
    bool lacks(const std::u16string& name) const
    {
        return !given_->contains(name) && (!asked_.contains(name) || incomplete_.contains(name));
    }

    const PDDoc form_;
    const FieldNames* const given_;
    std::map<std::u16string, FieldNames> asked_; // by the calculation of each total
    FieldNames incomplete_, ofGiven_; // those that ask for what isn't there, or is
    // Names already in `kept`: calculations may run again, and each total is listed once.
    FieldNames told_;
};

}

// Two documents without an id must not count as belonging together, so an empty id matches
// nothing. A document without a state among the open ones has none.
bool IsSentOutFor(PDDoc dataSet, PDDoc answer)
{
    const auto idOf = [](PDDoc document) {
        const DocFormState* const state = GetOpenDocuments().getDocStateForDocument(document);
        return state ? state->getWorkflowText("workflowId") : CAS::Text{};
    };
    const CAS::Text id = idOf(dataSet);
    return !id.isEmpty() && id.compare(idOf(answer)) == 0;
}

bool HasSameFields(PDDoc whole, PDDoc answer)
{
    const std::vector<FieldAdaptor> fields = CollectDataObjects(whole);
    // The counts are compared first, so looking for the fields in one direction is enough to
    // notice an additional one on either side.
    return !HasXFAForm(whole) && !HasXFAForm(answer)
        && CollectDataObjects(answer).size() == fields.size()
        && std::ranges::all_of(fields, [&](const FieldAdaptor& each) {
               CPDField* const field = each.getPDField();
               return field && FindFieldByName(GetAllFields(answer, true), field->getFullName());
           });
}

bool CalculatesOtherwise(PDDoc whole, PDDoc answer)
{
    if (HasXFAForm(whole) || HasXFAForm(answer))
        return false;
    const FormScripts own = ReadFormScripts(whole);
    FormScripts sent = ReadFormScripts(answer);
    sent.ofDocument.erase({returnScript.begin(), returnScript.end()}); // a signed one keeps it
    // The scripts of fields and those at opening must be equal, while of the document's scripts
    // the answer may lack some but have none of its own. The comparison with `includes` needs both
    // collections sorted in the same way. Lists count too, since other codes give a calculation
    // other numbers.
    return sent.ofFields != own.ofFields || sent.atOpening != own.atOpening
        || !std::ranges::includes(own.ofDocument, sent.ofDocument)
        || std::ranges::any_of(CollectDataObjects(answer), [&](const FieldAdaptor& list) {
               return HasOtherCodes(FindFieldAdaptor(whole, GetDataName(list)), list);
           });
}

// Empty, "0" and "0,00" are the same total here, and callers compare with an empty text to ask
// whether an amount is nothing.
bool IsSameTotal(const CAS::Text& first, const CAS::Text& second)
{
    const auto numberIn = [](const CAS::Text& text) -> std::optional<double> {
        const std::string all = text.utf8();
        return all.find_first_not_of("0.,") == all.npos ? 0.0 : readNumericText(all); // "0,00"
    };
    const std::optional<double> one = numberIn(first), other = numberIn(second);
    // The tolerance is taken from the first amount: at 200 it is 0.0000002, at 0 there is none.
    return isSameText(first.utf8(), second.utf8())
        || (one && other && std::abs(*one - *other) <= 1e-9 * std::abs(*one));
}

// False for a field that exists in an XFA form alone, even if that form calculates it. Where such
// fields matter, isCalculated() is asked instead.
bool IsCalculatedText(const FieldAdaptor& field)
{
    CPDField* const own = field.getPDField();
    return own && own->getType() == "Tx"_atom && HasCalculation(own->getDict());
}

bool LacksCalculationsOf(PDDoc whole, PDDoc answer)
{
    // A plain form with other fields calculates by its own scripts.
    if (HasXFAForm(whole) || HasXFAForm(answer))
        return HasXFAForm(whole) && !HasXFAForm(answer)
            && (std::ranges::none_of(CollectDataObjects(answer), IsCalculatedText)
                || !ListSentTotals(whole, answer).empty());
    CPDFieldTree* const fields = GetAllFields(answer, true);
    // One field is enough that the whole form calculates and the answer has without its script.
    // Fields that the answer doesn't have at all don't count.
    return std::ranges::any_of(CollectDataObjects(whole), [&](const FieldAdaptor& each) {
        CPDField* const field = IsCalculatedText(each)
            ? FindFieldByName(fields, each.getPDField()->getFullName())
            : nullptr;
        return field && !IsCalculatedText(FieldAdaptor{*field});
    });
}

// Goes by a sign and not by proof, as there is no whole form to compare with: read-only text
// fields, which people can't have filled in, and no calculation anywhere.
bool MayHaveLostCalculations(PDDoc answer)
{
    const std::vector<FieldAdaptor> fields = CollectDataObjects(answer);
    return !HasXFAForm(answer) && std::ranges::none_of(fields, IsCalculatedText)
        && std::ranges::any_of(fields, [](const FieldAdaptor& each) {
               CPDField* const field = each.getPDField();
               return field && field->getType() == "Tx"_atom && field->getFlags() & flagReadOnly;
           });
}

void RemoveCalculations(PDDoc answer)
{
    GetAllFields(answer, true)->forEachField(true, [](CPDField* field) {
        if (HasCalculation(field->getDict()))
            SetFieldScriptText(field, "C"_atom, {});
        return true;
    });
}

// The names are those that the whole form calculates, the values those of the answer. Fields that
// were sent empty are listed too, which the search for missing totals needs.
std::vector<XFAOwnValue> ListSentTotals(PDDoc whole, PDDoc answer)
{
    std::vector<XFAOwnValue> totals;
    for (const FieldAdaptor& each : CollectDataObjects(whole)) {
        const CAS::Text name = GetDataName(each);
        CPDField* const sent = each.isCalculated()
            ? FindFieldByName(GetAllFields(answer, true), FormString::fromText(name.handle()))
            : nullptr;
        if (sent)
            totals.push_back({name, sent->getValueKey(FormString::utf16).toText()});
    }
    return totals;
}

std::vector<XFAOwnValue> ListTotalsOfLostXFA(PDDoc answer)
{
    std::vector<XFAOwnValue> totals;
    // Names from an XFA form end with an index, as in "form[0].total[0]", and this is what tells
    // its former totals from other read-only texts.
    if (!HasXFAForm(answer))
        for (const FieldAdaptor& each : CollectDataObjects(answer))
            if (CPDField* const field = each.getPDField(); field && field->getType() == "Tx"_atom
                && field->getFlags() & flagReadOnly && !IsCalculatedText(each)
                && field->getFullName().units().ends_with(u']'))
                totals.push_back({field->getFullName().toText(),
                    field->getValueKey(FormString::utf16).toText()});
    return totals;
}

void TakeTotals(PDDoc whole, PDDoc answer, ReturnedTotals& totals, TotalsAre totalsAre)
{
    const KeptAnswers asCalculated{answer};
    for (const FieldAdaptor& each : CollectDataObjects(whole)) {
        const CAS::Text dataName = GetDataName(each);
        // Fields that change with what people choose elsewhere are treated like totals, though
        // they have no calculation.
        if (!each.isCalculated() && !totals.setByEntries.contains(std::u16string{dataName.units()}))
            continue;
        const FormString name = FormString::fromText(dataName.handle());
        CPDField* const calculated = FindFieldByName(GetAllFields(whole, true), name);
        CPDField* const field = FindFieldByName(GetAllFields(answer, true), name);
        // A row that somebody has added has no fields in the whole form, and is like the first one.
        CPDField* const alike = calculated
            ? calculated
            : FindFieldByName(
                GetAllFields(whole, true), FormString::fromText(InFirstRows(dataName).handle()));
        XFAFieldImpl* const ofRow = calculated ? nullptr : AsXFAField(each.getXFANode());
        if (!alike || !field || (!calculated && !ofRow))
            continue;
        // A row that was added exists only as an XFA node, so its value is brought into the way
        // the form shows it before it is compared with the sent text.
        const FormString sent = field->getValueKey(FormString::utf16),
                         now = calculated
            ? calculated->getValueKey(FormString::utf16)
            : FormString::fromText(
                NewASTextFromXQString(ShowXFAValue(*ofRow, GetXFARawValueText(*ofRow))).handle());
        if (now == sent)
            continue;
        // These are reported and go no further: neither the field nor the list of values gets the
        // calculated one.
        if (totals.ofOwnItems.contains(std::u16string{dataName.units()})) {
            totals.ofOtherForm.push_back({dataName, sent.toText()});
            continue;
        }
        // Told only if the amount changes. "1.250" that becomes 1250 is rewritten without being
        // listed.
        if (!saysWhatWasSent(*alike, sent, now))
            totals.replaced.push_back({dataName, sent.toText()});
        // Comes before the way out below, so values are listed even when nothing is written.
        // Whatever is in `replaced` therefore has its entry here, which ListOtherAmounts relies
        // on.
        totals.values.emplace(dataName, GetDataText(each).value_or(now.toText()));
        if (totalsAre == TotalsAre::told || IsLockedBySignature(*field))
            continue;
        field->setValueText(now);
        field->regenerateAppearances({}, false);
    }
}

namespace {

// Writing into a signed answer would change what was signed, so its totals are only told as long
// as the locks hold.
TotalsAre asSigned(PDDoc answer, TotalsAre totalsAre)
{
    return HasSignedField(answer) && !AreSignatureLocksLifted(answer) ? TotalsAre::told : totalsAre;
}

using Totals = std::map<CAS::Text, CAS::Text, TextOrder>;

std::vector<XFAOwnValue> listMissing(PDDoc whole, PDDoc answer, const Totals& calculated)
{
    std::vector<XFAOwnValue> missing = ListSentTotals(whole, answer);
    // Leaves totals that were sent empty and for which the form calculates something other than 0.
    // Those left have an entry in `calculated`, so callers may look it up without a test.
    std::erase_if(missing, [&](const XFAOwnValue& total) {
        const auto now = calculated.find(total.field);
        return !total.value.isEmpty() || now == calculated.end() || IsSameTotal(now->second, {});
    });
    return missing;
}

}

// Picks the replaced amounts that hint at another version of the form. `totals` must come from
// TakeTotals, since a replaced field without a value would throw here.
std::vector<XFAOwnValue> ListOtherAmounts(const ReturnedTotals& totals, BlankForm& whole)
{
    std::vector<XFAOwnValue> others = totals.replaced;
    if (others.empty())
        return others;
    const Totals& ofBlank = whole.getEmptyTotals();
    // Three kinds say nothing about the version: sent texts without a digit from 1 to 9, such as
    // "0,00"; totals for which the form now has a word; and amounts that the blank form has before
    // anybody fills it in.
    std::erase_if(others, [&](const XFAOwnValue& sent) {
        const CAS::Text& now = totals.values.at(sent.field);
        const auto blank = ofBlank.find(sent.field);
        return sent.value.units().find_first_of(u"123456789") == std::u16string_view::npos
            || (!now.isEmpty() && !readNumericText(now.utf8()))
            || (blank != ofBlank.end()
                && (blank->second.compare(sent.value) == 0
                    || MayBeSameAmount(FormString::fromText(blank->second.handle()),
                        FormString::fromText(sent.value.handle()))));
    });
    return others;
}

ReturnedTotals CalculateTotalsIn(BlankForm& whole, PDDoc answer, TotalsAre totalsAre)
{
    const bool mayBeOfOther = totalsAre == TotalsAre::doubted
        || (totalsAre == TotalsAre::put && !IsSentOutFor(whole.get(), answer));
    if (mayBeOfOther)
        whole.getEmptyTotals(); // while nobody's answers are in it
    // Added rows that the form can't hold would make its totals wrong, so nothing is calculated
    // and the answer stays as it is.
    std::vector<XFAOwnValue> ofAddedRows = whole.fillInAs(answer);
    if (!ofAddedRows.empty())
        return {.ofAddedRows = std::move(ofAddedRows)};
    ReturnedTotals totals = CalculateReturnedTotals(whole.get());
    // Only the findings of the calculation are kept. What it replaced was measured against the
    // filled copy, while TakeTotals compares with the answer itself and fills both lists again.
    totals.values.clear();
    totals.replaced.clear();
    // A trial that writes nothing. If it finds amounts of another version, the answer must still
    // be as it was sent.
    if (mayBeOfOther) {
        ReturnedTotals ofThis{.setByEntries = totals.setByEntries};
        TakeTotals(whole.get(), answer, ofThis, TotalsAre::told);
        std::vector<XFAOwnValue> others = ListOtherAmounts(ofThis, whole),
                                 missing = listMissing(whole.get(), answer, ofThis.values);
        // Reads `missing` before it may be moved below. With other amounts present, this list is
        // dropped with `totals`, and the missing ones are returned among the others.
        for (const XFAOwnValue& total : missing)
            totals.ofThisVersion.push_back({total.field, ofThis.values.at(total.field)});
        if (!others.empty()) {
            std::ranges::move(missing, std::back_inserter(others));
            return {.others = std::move(others)};
        }
    }
    // The second pass may write, and puts its results beside the findings kept above.
    TakeTotals(whole.get(), answer, totals, asSigned(answer, totalsAre));
    return totals;
}

ReturnedTotals CheckSentTotals(BlankForm& whole, PDDoc answer)
{
    whole.fillInAs(answer, BlankForm::Kept::locks);
    // Totals in fields that people can edit count as calculated already and keep what was sent;
    // read-only ones may still be replaced. Only the names set by entries are taken from this run.
    ReturnedTotals totals{.setByEntries
        = CalculateReturnedTotals(whole.get(), nullptr, SentTotals::areCalculated).setByEntries};
    TakeTotals(whole.get(), answer, totals, asSigned(answer, TotalsAre::put));
    // The copy is calculated once more after the comparison, because this run may replace amounts
    // that the first one left alone. Those in editable fields can have been written by hand.
    for (XFAOwnValue& total : CalculateReturnedTotals(whole.get()).replaced) {
        CPDField* const field = FindFieldByName(
            GetAllFields(whole.get(), true), FormString::fromText(total.field.handle()));
        if (field && !(field->getFlags() & flagReadOnly))
            totals.byHand.push_back(std::move(total));
    }
    return totals;
}

ReturnedTotals CalculateByOwnScripts(BlankForm& whole, PDDoc answer, SentTotals sentTotals)
{
    ReturnedTotals totals;
    if (sentTotals == SentTotals::mayBeOld)
        totals = CalculateReturnedTotals(answer);
    // Must come last: it fills the whole form with the answer as its own scripts have left it.
    totals.ofOtherVersion = ListOtherTotals(whole, answer);
    return totals;
}

std::vector<XFAOwnValue> ListOtherTotals(BlankForm& whole, PDDoc answer)
{
    whole.fillInAs(answer, BlankForm::Kept::authorValues);
    // Fields that the answer doesn't have keep the author's values in the copy. These names tell
    // the calculation which values came from a person.
    FieldNames given;
    GetAllFields(answer, true)->forEachField(true, [&](CPDField* field) {
        given.emplace(field->getFullName().units());
        return true;
    });
    ReturnedTotals byWhole = CalculateReturnedTotals(whole.get(), &given);
    std::vector<XFAOwnValue> others = std::move(byWhole.replaced);
    std::ranges::move(byWhole.ofMissing, std::back_inserter(others));
    // Also lists totals that the answer has empty and the form doesn't. A word counts as
    // something, because an optional without a number is unequal to 0.
    for (const auto& [name, total] : byWhole.values) {
        CPDField* const own
            = FindFieldByName(GetAllFields(answer, true), FormString::fromText(name.handle()));
        if (own && own->getValueKey(FormString::utf16).isEmpty() && numberOf(*own, total) != 0)
            others.push_back({name, {}});
    }
    return others;
}

namespace {

// Nothing where that isn't known.
std::optional<CAS::Text> dateAsShownBy(CPDField& field, const HostTimeRec& date)
{
    // Without a date format the field can't say how it would write the date, and no way of writing
    // is made up for it.
    const FieldScripts scripts = LoadFieldScripts(&field);
    if (scripts.category != "Date"_atom)
        return std::nullopt;
    CAS::Text text;
    FormatPDFDateToText(date, DateForm::pdf, text);
    return FormatPDFDateByScript(text, scripts.format);
}

// Empty where it has none. Texts and dates of an XFA form are those that its own scripts make.
CAS::Text totalInRow(PDFileSpec row, Atom column, const FieldAdaptor& field)
{
    // The row is asked for a number first, then for a date and then for a text. Fifteen digits
    // drop the noise of binary fractions: 0.1 + 0.2 comes out as 0.3.
    if (double number = 0; Portfolio.getCollectionItemNumber(row, column, &number))
        return CAS::Text::fromUTF8(FormatString("%.15g", number));
    CAS::Text total;
    CPDField* const own = field.getPDField();
    if (HostTimeRec date; own && Portfolio.getCollectionItemDate(row, column, &date))
        return dateAsShownBy(*own, date).value_or(total);
    if (own)
        Portfolio.getCollectionItemText(row, column, total.handle());
    return total;
}

// Must write a value in the same way as totalInRow, or equal totals would look different. Dates
// therefore go through the field's format here too.
CAS::Text totalIn(const FieldAdaptor& field)
{
    CPDField* const own = field.getPDField();
    if (!own)
        return GetDataText(field).value_or(CAS::Text{});
    const FormString sent = own->getValueKey(FormString::utf16);
    if (HostTimeRec date; field.getDateTimeValue(sent.toText(), date))
        if (const auto text = dateAsShownBy(*own, date))
            return *text;
    return ValueForScripts(*own, sent).toText();
}

// Those of a signed response that say something else than its row.
template <class Visit> void forEachOtherTotal(PDDoc response, const Visit& visit)
{
    // A response that is not a file within a data set has no row to compare with, and an unsigned
    // one is not looked at.
    const PDFileSpec row = Portfolio.getParentFile(response);
    if (!row || !HasSignedField(response))
        return;
    const PDDoc dataSet = CoreTool.getParentDocument(response);
    if (!HasXFAForm(response))
        LoadReturnedForm(dataSet); // which tells what it calculates
    const auto columns = GetColumnSubtypes(dataSet);
    const FormWriting asInTable{response};
    for (FieldAdaptor& field : CollectDataObjects(response)) {
        const auto column = columns.find(FindColumnKey(GetDataName(field)));
        if (column == columns.end() || !IsTotalOf(dataSet, field))
            continue;
        const CAS::Text total = totalInRow(row, column->first, field);
        // An empty cell says nothing and must not clear a signed total.
        if (!total.isEmpty() && !IsSameTotal(totalIn(field), total))
            visit(field, total);
    }
}

}

bool IsTotalOf(PDDoc dataSet, const FieldAdaptor& field)
{
    CPDField* const own = field.getPDField();
    // A field with its own calculation, or one of an XFA form alone, answers for itself. Others
    // may have lost the script on their way back, so the form of the data set is asked below.
    if (!own || IsCalculatedText(field))
        return field.isCalculated();
    if (own->getType() != "Tx"_atom)
        return false;
    const FieldAdaptor whole = FindFieldOfColumn(dataSet, FindColumnKey(GetDataName(field)));
    return whole && whole.isCalculated();
}

bool IsKeptAsSigned(const FieldAdaptor& field)
{
    CPDField* const own = field.getPDField();
    return own ? !CanFormChangeField(*own) : field.getXFANode()->isAccessDenied();
}

void LoadWithTotalsOfTable(PDDoc response)
{
    // A response open in a window is left alone: loading it again or changing totals would happen
    // under the eyes of whoever works in it.
    if (PeluView.findViewDoc(response))
        return;
    // The locks go first, since the totals of the table are written into signed fields afterwards.
    LiftSignatureLocks(response);
    LoadReturnedForm(response);
    forEachOtherTotal(
        response, [](FieldAdaptor& field, const CAS::Text& total) { field.setValueText(total); });
}

// Fields that are still free take the total of the table. Those that must stay as signed are
// returned with it, so the caller knows where the two differ. The field named by `corrected` is
// passed over and in neither group.
std::vector<XFAOwnValue> TakeFreeTotalsOfTable(PDDoc response, const CAS::Text& corrected)
{
    std::vector<XFAOwnValue> asSigned;
    forEachOtherTotal(response, [&](FieldAdaptor& field, const CAS::Text& total) {
        const CAS::Text name = GetDataName(field);
        if (name.compare(corrected) == 0)
            return;
        CPDField* const own = field.getPDField();
        if (!own || IsKeptAsSigned(field))
            return asSigned.push_back({name, total});
        field.setValueText(total);
        own->regenerateAppearances({}, false);
    });
    return asSigned;
}

FieldNames ListSetByEntries(PDDoc form)
{
    const xqRef context{FindDocumentContext(form, true)};
    // Plain forms, and those without a loaded context, are followed by their entries; an XFA form
    // has noted them while loading.
    if (!context || !HasXFAForm(form))
        return FindSetByEntries(form);
    FieldNames fields;
    for (const FieldAdaptor& field : CollectDataObjects(form))
        if (const XFANode& node = field.getXFANode();
            node && context->loading().isSetByEntries(*node))
            fields.emplace(GetDataName(field).units());
    return fields;
}

// Empty fields don't count, so a total that asks for given fields without any content is not
// calculated of the answer.
static bool holdsAnyOf(PDDoc form, const FieldNames& given, const FieldNames& asked)
{
    return std::ranges::any_of(asked, [&](const std::u16string& name) {
        CAS::Text text;
        text.setFromUnicode(name);
        CPDField* const field = given.contains(name)
            ? FindFieldByName(GetAllFields(form, true), FormString::fromText(text.handle()))
            : nullptr;
        return field && !field->getValueKey(FormString::utf16).isEmpty();
    });
}

ReturnedTotals CalculateReturnedTotals(PDDoc form, const FieldNames* given, SentTotals sentTotals)
{
    ReturnedTotals totals;
    // An XFA form has calculated while it was loaded, so its findings are collected here and
    // nothing runs. Several of them are taken out of the context and won't be there for a second
    // call.
    if (HasXFAForm(form)) {
        if (const xqRef context{FindDocumentContext(form, true)}) {
            totals.left = {.words = FindWordsForXFANumbers(form),
                .ofItsDay = context->loading().takeValuesOfItsDay()};
            totals.ofRemovedRows = context->loading().listRemovedAnswers();
            totals.readTwoWays = std::exchange(context->loading().uncertainAmounts, {});
            totals.besideEntries = std::exchange(context->loading().besideChoices, {});
            for (const auto& [node, sent] : context->loading().listReplacedTotals()) {
                const FieldAdaptor field{node};
                const CAS::Text before = NewASTextFromXQString(sent);
                // Sent totals of nothing are not reported, nor those that differ in their writing
                // alone.
                if (!IsSameTotal(before, {}) && !IsSameTotal(before, totalIn(field)))
                    totals.replaced.push_back({GetDataName(field), before});
            }
            totals.setByEntries = ListSetByEntries(form);
        }
        return totals;
    }
    // Comes before the calculations, which may ask for fields that depend on a choice.
    SetByEntries ofEntries = FollowEntries(form, given);
    for (const std::u16string& name : ofEntries.fields) {
        CAS::Text text;
        text.setFromUnicode(name);
        if (CPDField* const field
            = FindFieldByName(GetAllFields(form, true), FormString::fromText(text.handle())))
            totals.values.emplace(text, GetDataText(FieldAdaptor{*field}).value_or(CAS::Text{}));
    }
    totals.replaced = std::move(ofEntries.replaced);
    if (sentTotals == SentTotals::mayBeOld)
        totals.besideEntries = std::move(ofEntries.kept);
    totals.setByEntries = std::move(ofEntries.fields);
    std::optional<FieldNames> known;
    if (given && !totals.setByEntries.empty()) {
        // What follows from given entries counts as given, or totals that ask for it would seem
        // incomplete. The copy is declared out here because `part` keeps a pointer to it until the
        // end.
        known = *given;
        known->insert(totals.setByEntries.begin(), totals.setByEntries.end());
        given = &*known;
    }
    struct Sent {
        FormString field;
        CAS::Text value;
    };
    // The values are copied before anything runs; the loop at the end compares with them and may
    // put them back.
    std::vector<Sent> calculated;
    for (const FieldAdaptor& each : CollectDataObjects(form))
        if (IsCalculatedText(each))
            if (std::optional<CAS::Text> value = GetDataText(each))
                calculated.push_back({each.getPDField()->getFullName(), std::move(*value)});
    if (calculated.empty())
        return totals;
    CompleteCalcOrder(form); // programs that rewrite pages leave it out
    const CosObj formDict = GetFormDict(PDModel.getCosDoc(form));
    // Without an order and without an entry for one nothing would run, so the totals are reported
    // as they were sent.
    if (GetCalcOrderList(form).count() == 0
        && (!IsDict(formDict) || IsNull(Cos.getDictEntry(formDict, "CO"_atom)))) {
        for (const auto& [name, sent] : calculated) // of pages alone, which calculate nothing
            totals.withoutFunctions.push_back({name.toText(), sent});
        return totals;
    }
    FieldNames taken; // nobody has sent these: they may go on changing
    PartOfForm part{form, given};
    // The callback sees each result before it is put in and returns whether the field takes it.
    // What a calculation asked for is noted first, because the questions to `part` below depend on
    // it.
    totals.left = RunCalculationsOfAnswer(
        form,
        [&](CPDField& field, const FormString& result, bool asksForFields,
            const FieldNames& asked) {
            const std::u16string name{field.getFullName().units()};
            part.noteAsked(name, asked);
            totals.areOfGiven = totals.areOfGiven || (given && holdsAnyOf(form, *given, asked));
            // Once a total was taken, the value in the field is the form's own and must not be
            // judged as if a person had sent it.
            if (taken.contains(name))
                return asksForFields;
            // Nobody can write into a read-only field, so its total may be old even where the
            // caller takes the others for calculated.
            const bool mayBeOld
                = sentTotals == SentTotals::mayBeOld || field.getFlags() & flagReadOnly;
            // `keeps` stands last because it also notes a contradiction, which is right only for a
            // result that would otherwise be taken.
            const bool isTaken = mayBeOld
                && replacesSent(field, result, asksForFields, part.has(name))
                && !part.keeps(field, result);
            if (isTaken) {
                taken.insert(name);
            } else if (part.has(name) && part.hasAllFor(name) && isByHand(field, result.toText())) {
                // The amount stays but is rewritten as the form writes numbers, so that totals
                // which run later read "1.250" as 1250. It is reported if the script asked for
                // fields and found nothing in them.
                const FormString sent = field.getValueKey(FormString::utf16);
                if (mayBeOld && asksForFields && !IsSameTotal(sent.toText(), {}))
                    totals.ofNothing.push_back({field.getFullName().toText(), sent.toText()});
                field.setValueText(ReadNumberByHand(field, sent));
            }
            return isTaken;
        },
        std::move(ofEntries.withoutFunctions));
    const FieldNames& withoutFunctions = totals.left.withoutFunctions;
    const KeptAnswers asTheyWere{form};
    // Settles each total after all calculations, when later ones can no longer change it.
    for (const auto& [name, sent] : calculated) {
        CPDField* field = FindFieldByName(GetAllFields(form, true), name);
        const CAS::Text now = field ? GetDataText(FieldAdaptor{*field}).value_or(sent) : sent;
        const bool isHalf = withoutFunctions.contains(std::u16string{name.units()});
        if (isHalf)
            totals.withoutFunctions.push_back({name.toText(), sent});
        const bool wasSent = part.has(std::u16string{name.units()});
        // An unchanged total that was sent needs no word. One that wasn't sent is listed even if
        // unchanged, since it is still the form's result and not the person's.
        if (now.compare(sent) == 0 && (wasSent || isHalf || now.isEmpty()))
            continue;
        const bool isSame = saysWhatWasSent(
            *field, FormString::fromText(sent.handle()), FormString::fromText(now.handle()));
        // Puts back what was sent where the calculation lacked a function, and where the new value
        // differs but doesn't prove the sent one old, as with "free" in an editable field. Neither
        // is listed as replaced.
        if (isHalf || (wasSent && !isSame && !isOldTotal(*field, sent, now))) {
            field->setValueText(FormString::fromText(sent.handle()));
            field->regenerateAppearances({}, false);
            continue;
        }
        if (wasSent && !isSame)
            totals.replaced.push_back({name.toText(), sent});
        totals.values.emplace(GetDataName(FieldAdaptor{*field}), now);
        // Tells the caller which values of the form itself, rather than of the person, went into
        // this total.
        part.addDefaultsOf(*field, totals.defaults);
    }
    totals.ofMissing = std::move(part.kept);
    return totals;
}
