/*
 * Looks through an opened document for traces of another program's work: a form that is gone,
 * scripts that are gone, or entries that may be read otherwise than they were meant. The first two
 * end in an alert. The others walk the field tree and gather names and values as XFAOwnValue,
 * which the functions that tell hand to TellXFAValues and the functions that find return to their
 * caller. Each walk keeps a DamageHeldBack alive while it reads the fields. The document itself is
 * only read here.
 */
#include "forms/document/formdata/old_totals.h"

#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/saving/notice_page.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// Also a damaged one, of which the person hears as that.
static bool holdsXFA(PDDoc document)
{
    const CosObj form = GetFormDict(PDModel.getCosDoc(document));
    return IsDict(form) && Cos.dictHasKey(form, "XFA"_atom);
}

bool AreScriptsLeftOut(PDDoc document)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    // With XFA still in the file, or with no form dictionary, the answer is no before a single
    // field is looked at.
    if (!fields || !IsDict(GetFormDict(PDModel.getCosDoc(document))) || holdsXFA(document))
        return false;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    const bool hasWrittenPages = HasNotedFormPages(document);
    bool isLeft = false;
    fields->forEachField(true, [&](CPDField* field) {
        // Written pages count for the whole document, so the first field visited settles the
        // answer. Without them the walk goes on until a field has a saved XFA value. A form in
        // which no field is visited gives false, even with written pages.
        isLeft = hasWrittenPages || HasSavedXFAValue(*field);
        return !isLeft;
    });
    return isLeft;
}

namespace {

// Programs that print to a file or make it smaller keep the words alone.
bool saysNoticeAlone(PDDoc document)
{
    // A form dictionary rules this out, so it can't be true together with AreScriptsLeftOut, which
    // requires one.
    if (PDModel.getPageCount(document) != 1 || IsDict(GetFormDict(PDModel.getCosDoc(document))))
        return false;
    const std::string text = ReadFirstPage(document);
    constexpr std::size_t leastOfNotice = 200;
    // At least 200 bytes of the page have to belong to the notice. Of 1000 bytes with 300 left
    // over, 300 + 200 fits into 1000 and the answer is yes. Of 250 with 190 left over, 390 doesn't
    // fit. Adding instead of subtracting keeps the unsigned sizes from wrapping around.
    return text.size() >= leastOfNotice
        && WithoutNotice(text).size() + leastOfNotice <= text.size();
}

}

void TellIfScriptsAreLeftOut(PDDoc document)
{
    // The lost form comes first, and the person hears one of the two messages at most. The pages
    // of the document are asked before the text of a lone page.
    if (!holdsXFA(document)
        && (std::ranges::any_of(ListFormPages(document), IsNoticePage)
            || saysNoticeAlone(document)))
        ShowEngineAlert("Another program has left out the form of this file, with all that was "
                        "filled in. Only the file from before that has it."_xq,
            EngineAlert::note);
    else if (AreScriptsLeftOut(document))
        ShowEngineAlert("Another program has left out the scripts of this form. Totals that they "
                        "have calculated stay as they are, and may be old."_xq,
            EngineAlert::note);
}

// The text fields of a plain form that hold something, but for those with one of these flags.
template <class Visit> static void visitEntries(PDDoc document, std::uint32_t leftOut, Visit visit)
{
    // An XFA form gives a null tree here, so its callers get an empty list and need no test of
    // their own.
    CPDFieldTree* const fields = HasXFAForm(document) ? nullptr : GetAllFields(document, true);
    if (!fields)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    fields->forEachField(true, [&](CPDField* field) {
        // Type and flags are tested before the value is read, since reading it is what has to be
        // avoided for the fields left out. One matching flag is enough to skip a field.
        const bool isVisited = field->getType() == "Tx"_atom && !(field->getFlags() & leftOut);
        const FormString value = isVisited ? field->getValueKey(FormString::utf16) : FormString{};
        if (!value.isEmpty())
            visit(*field, value);
        return true;
    });
}

std::vector<XFAOwnValue> FindUncertainAmounts(PDDoc document)
{
    std::vector<XFAOwnValue> amounts;
    // To ask a rich text for its value may run scripts.
    visitEntries(document, flagRichText, [&](CPDField& field, const FormString& value) {
        // The list holds the possible readings in place of the value, so that the person can
        // compare them.
        if (ClassifyForeignAmount(field, value) == ForeignAmount::uncertain)
            amounts.push_back({field.getFullName().toText(), ListReadings(field, value)});
    });
    return amounts;
}

void TellOfUncertainAmounts(PDDoc document)
{
    TellXFAValues(document, FindUncertainAmounts(document), "$$$/Dialogs/ImportData/ReadTwoWays");
}

void TellOfUnreadNumbers(PDDoc document)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    // A document without a calculation order has no next calculation that could leave a number
    // out.
    if (!fields || GetCalcOrderList(document).count() == 0)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    std::vector<XFAOwnValue> words;
    fields->forEachField(true, [&](CPDField* field) {
        // Returning true goes on to the next field; false would end the walk, as it does in
        // AreScriptsLeftOut.
        if (field->getType() != "Tx"_atom || field->getFlags() & flagReadOnly)
            return true;
        const FormString value = field->getValueKey(FormString::utf16);
        if (!value.isEmpty() && GetTypedFormat(*field) == TypedFormat::number
            && IsNoNumber(*field, value))
            words.push_back({field->getFullName().toText(), value.toText()});
        return true;
    });
    TellXFAValues(document, words, "$$$/Dialogs/ImportData/UnreadNumbers");
}

std::vector<XFAOwnValue> FindRoundedEntries(PDDoc document)
{
    std::vector<XFAOwnValue> entries;
    visitEntries(
        document, flagRichText | flagReadOnly, [&](CPDField& field, const FormString& value) {
            // The rounding is tested on the number that is meant, but the list shows the value as
            // it stands in the field. A field with a calculation of its own is passed over,
            // because its value is no entry.
            if (!HasCalculation(field.getDict())
                && RoundsTypedNumber(
                    field, GetMeantValue(field, TypedFormat::number, value).toText()))
                entries.push_back({field.getFullName().toText(), value.toText()});
        });
    return entries;
}
