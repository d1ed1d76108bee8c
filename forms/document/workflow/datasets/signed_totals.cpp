/*
 * Compares what a plain form holds with what its scripts calculate in a copy, and asks or tells
 * the user where the two differ. Signing leads to onSigning, which asks and can cancel; opening
 * leads to the idle procedures, which only tell. For a signed form, its signed revisions are
 * compared with the present values as well. The calculations run in file copies or signed
 * revisions, so the values in the open document stay as they are. Fields are matched between these
 * documents by their full names, as a field pointer belongs to one of them.
 */
#include "forms/document/workflow/datasets/signed_totals.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/file_copy.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/drawing/other_looks.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/datasets/set_by_entries.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/above/cut_texts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

namespace {

// Whatever was entered here has calculated the rest.
bool mayHaveOldTotals(PDDoc document)
{
    // A document without a workflow form gives null here, and then the unsaved changes alone
    // decide.
    const FormInWorkflow* const form = GetFormInWorkflow(document);
    return !HasUnsavedChanges(document)
        && !(form && form->getWorkflowState() == WorkflowState::keptResponse);
}

// What the page says for the value. The form's format scripts run in the copy.
CAS::Text asShown(PDDoc copy, const CAS::Text& name, const CAS::Text& value)
{
    // Stays empty if the copy has no such field or the value is empty, and then the value is
    // returned as it is. So an empty total comes back as empty text, for which describeOldTotals
    // writes the word itself.
    CAS::Text shown;
    tryHost([&] {
        CPDField* const field
            = FindFieldByName(GetAllFields(copy, true), FormString::fromText(name.handle()));
        if (field && !value.isEmpty())
            shown = field->getDisplayValue(FormString::fromText(value.handle())).toText();
    });
    return shown.isEmpty() ? value : shown;
}

// Whoever has turned that off for his own entries signs the totals all the same.
class CalculationTurnedOn {
public:
    // before_ is initialized ahead of this body, so it holds the user's setting and not the one
    // made here. The destructor puts it back, also when an exception leaves the scope.
    CalculationTurnedOn() { SetAppCalculate(true); }
    ~CalculationTurnedOn() { SetAppCalculate(before_); }
    CalculationTurnedOn(const CalculationTurnedOn&) = delete;
    CalculationTurnedOn& operator=(const CalculationTurnedOn&) = delete;

private:
    const bool before_ = GetAppCalculate();
};

// What stands there is read from the open document, what would stand there from the copy, in which
// the scripts run. An empty result means that there is nothing to ask, and onSigning relies on
// that.
std::string describeOldTotals(PDDoc document, PDDoc copy)
{
    std::string lines;
    if (!mayHaveOldTotals(document))
        return lines;
    // Has to stand before the calculation, and lasts until the function returns.
    const CalculationTurnedOn calculating;
    const ReturnedTotals totals = CalculateReturnedTotals(copy);
    // What a blank form calculates is for those who fill it in.
    const bool isFilledIn = HoldsEntries(copy); // in which no signature locks them
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        const CAS::Text name = field->getFullName().toText();
        const auto calculated = totals.values.find(name);
        if (calculated == totals.values.end())
            return true;
        const CAS::Text before = field->getValueKey(FormString::utf16).toText();
        const bool isOld = std::ranges::any_of(
            totals.replaced, [&](const XFAOwnValue& old) { return old.field.compare(name) == 0; });
        // Two kinds of fields get a line: those whose value the calculation has replaced, and
        // those that are empty although the form is filled in and a total comes out for them. With
        // entries present, an empty field that would become 12.50 is listed; in a blank form the
        // same field is passed over.
        if (isOld || (before.isEmpty() && isFilledIn && !IsSameTotal({}, calculated->second))) {
            const CAS::Text was = asShown(copy, name, before),
                            is = asShown(copy, name, calculated->second);
            // Compared as the page shows them, not as they are stored. If the format makes
            // 1,200.00 of both 1200 and 1200.00, there is no difference to ask about.
            if (was.compare(is) == 0) // as somebody has typed it, or rounded
                return true;
            // The marks are escaped because a change of direction within a name or value could
            // show the rest of the sentence in another order.
            lines += '"' + escapeDirectionMarks(name.utf8()) + "\" is "
                + (was.isEmpty() ? "empty" : '"' + escapeDirectionMarks(was.utf8()) + '"')
                + " and would be \"" + escapeDirectionMarks(is.utf8()) + "\"\n";
        }
        return true;
    });
    return lines;
}

// Any result of the alert other than 1, the first button, counts as a refusal, so an alert that
// ends in some other way doesn't lead to a signature.
bool agreesToSign(PDDoc document, const char* reason, const std::string& lines)
{
    CAS::Text message = MakeUIStringTextByKey(reason);
    message.append(CAS::Text::fromUTF8("\n" + lines));
    message.append(MakeUIStringTextByKey("$$$/Forms/Signing/Agree"));
    // Both are variables because the record below takes just their handles: the texts have to last
    // until the alert has returned.
    const CAS::Text sign = MakeUIStringTextByKey("$$$/Forms/Signing/Sign"),
                    cancel = MakeUIStringText(IDS_CANCEL_BUTTON);
    AlertRecord question;
    question.owner = PeluView.findViewDoc(document);
    question.icon = questionIcon;
    question.message = message.handle();
    question.buttons[0] = {1, sign.handle()};
    question.buttons[1] = {1, cancel.handle()};
    return PeluView.showAlert(&question) == 1;
}

// What a total was when somebody signed it, who has not signed again.
struct SignedTotal {
    // Belongs to the open document, while `was` is read from the signed revision. isChanged thus
    // compares the present value with the signed one.
    CPDField* field;
    CAS::Text was;

    bool isChanged() const
    {
        return !IsSameTotal(was, field->getValueKey(FormString::utf16).toText());
    }
};

// Compares names because the value mostly comes from a copy. `was` plays no part, so a caller may
// pass a total that has none.
bool isOf(const SignedTotal& total, const XFAOwnValue& value)
{
    return value.field.compare(total.field->getFullName().toText()) == 0;
}

bool isAmong(const std::vector<XFAOwnValue>& values, const SignedTotal& total)
{
    return std::ranges::any_of(
        values, [&](const XFAOwnValue& value) { return isOf(total, value); });
}

bool isMissing(CPDField& total)
{
    return total.getValueKey(FormString::utf16).isEmpty();
}

// Leaves out empty totals unless `withMissing` is set. Callers set it where a total that nobody
// has calculated is worth telling, too.
std::vector<CPDField*> findTotals(PDDoc document, bool withMissing = false)
{
    std::vector<CPDField*> totals;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        if (IsCalculatedText(FieldAdaptor{*field}) && (withMissing || !isMissing(*field)))
            totals.push_back(field);
        return true;
    });
    return totals;
}

// Those that are empty, and that the form calculates.
void addMissing(std::vector<XFAOwnValue>& old, const std::vector<CPDField*>& totals,
    const ReturnedTotals& calculated)
{
    // The value that is added is empty, because that is what stands in the field. Totals that the
    // form itself would leave as good as empty are left out, and so are those that the reader
    // can't see.
    for (CPDField* const total : totals) {
        const CAS::Text name = total->getFullName().toText();
        const auto found = calculated.values.find(name);
        if (found != calculated.values.end() && isMissing(*total) && !IsSameTotal({}, found->second)
            && FieldAdaptor{*total}.isVisible(total->getDocument()))
            old.push_back({name, {}});
    }
}

// Goes through the fields of `document`: one that the signed revision lacks counts as a
// difference, while one that only the revision has isn't noticed. Signature fields are passed
// over, since signing fills them.
bool hasSameValues(PDDoc document, PDDoc asSigned)
{
    CPDFieldTree* const signedFields = GetAllFields(asSigned, true);
    bool areSame = true;
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        CPDField* const before = FindFieldByName(signedFields, field->getFullName());
        // Each field overwrites the result of the one before, so the answer depends on the walk
        // ending with the first false that is returned below.
        areSame = field->getType() == "Sig"_atom
            || (before && GetWholeValue(*before) == GetWholeValue(*field));
        return areSame;
    });
    return areSame;
}

// Who signs here is asked about totals that don't fit, unless no scripts run.
bool wasAskedAsHeSigned(CosObj signatureField)
{
    // The value may stand in a parent of the field, so it is looked up with inheritance. The kind
    // of the filter is checked before its name is read, as the entry can be missing or something
    // else.
    const CosObj signature = GetInheritedEntry(signatureField, "V"_atom);
    const CosObj maker = Cos.getDictEntry(signature, "Filter"_atom);
    return Cos.getObjectType(maker) == CosKind::name
        && Cos.getNameAtom(maker) == "Zorvik.Vantrel"_atom
        && !Cos.dictHasKey(signature, "PelluNoScripts"_atom);
}

// Those that say something else now, and those that say the same though their entries have changed.
// What did not fit when it was signed is the signer's own if he has agreed to that, as long as the
// form would calculate the same as then.
std::vector<SignedTotal> findDoubtfulTotals(const std::vector<CPDField*>& totals, PDDoc asSigned,
    const ReturnedTotals& now, bool wasAskedAbout)
{
    const std::vector<XFAOwnValue>& misfits = now.replaced;
    std::vector<SignedTotal> doubtful;
    CPDFieldTree* const signedFields = GetAllFields(asSigned, true);
    for (CPDField* const field : totals)
        if (CPDField* const before = FindFieldByName(signedFields, field->getFullName())) {
            // With 100 signed and 120 now, the total is doubtful because it has changed. With 100
            // in both, it is doubtful only if the present calculation has replaced it. A total
            // that the signed revision doesn't have is skipped, as there is no signed value for
            // it.
            const SignedTotal total{field, before->getValueKey(FormString::utf16).toText()};
            if (total.isChanged() || isAmong(misfits, total))
                doubtful.push_back(total);
        }
    // The signed revision is calculated only if some doubtful total is unchanged, since the step
    // below removes no others. The calculation writes into that revision, so the signed values
    // have to be read before, as the loop above does.
    if (wasAskedAbout && !std::ranges::all_of(doubtful, &SignedTotal::isChanged)) {
        const ReturnedTotals then = CalculateReturnedTotals(asSigned);
        const auto isAsThen = [&](const CAS::Text& name) {
            const auto one = then.values.find(name), other = now.values.find(name);
            return one != then.values.end() && other != now.values.end()
                && IsSameTotal(one->second, other->second);
        };
        // Somebody signed 90 where the form calculated 100, and it is still 90. If the form
        // calculates 100 now as well, the signer has agreed to that difference and the total goes.
        // If it calculates 110 now, the entries have changed since and the total stays doubtful.
        std::erase_if(doubtful, [&](const SignedTotal& total) {
            return !total.isChanged() && isAmong(then.replaced, total)
                && isAsThen(total.field->getFullName().toText());
        });
    }
    return doubtful;
}

// The form only suggests some amounts, and leaves them alone once they are there. Those are left
// for which it would suggest another one in that document: somebody has corrected them.
void keepCorrected(PDDoc document, std::vector<SignedTotal>& totals, bool asSigned)
{
    // Nobody types into a read-only field, and a total that was empty when it was signed holds no
    // correction. In a signed revision, texts that aren't numbers go as well.
    std::erase_if(totals, [&](const SignedTotal& total) {
        return total.field->getFlags() & flagReadOnly || IsSameTotal({}, total.was)
            || (asSigned && !readNumericText(total.was.utf8())); // the day's date is no correction
    });
    // The totals point to fields of the open document, but `document` is a signed revision or a
    // copy here, so its own field is found by name.
    const auto findHere = [document](const SignedTotal& total) {
        return FindFieldByName(GetAllFields(document, true), total.field->getFullName());
    };
    // The form suggests an amount only where none stands, so the fields are emptied to make it
    // suggest again. All are emptied before the one calculation, so that none is worked out from
    // the old amount of another. This changes `document`, which callers have to allow for.
    for (const SignedTotal& total : totals)
        if (CPDField* const here = findHere(total))
            here->setValueText({});
    if (!totals.empty())
        CalculateReturnedTotals(document);
    // What stays differs from the new suggestion. If 50 was signed and the signed revision
    // suggests 40, somebody has corrected it and it stays; if it suggests 50, it goes. For a copy,
    // the present value is compared instead of the signed one.
    std::erase_if(totals, [&](const SignedTotal& total) {
        CPDField* const here = findHere(total);
        return !here
            || IsSameTotal(here->getValueKey(FormString::utf16).toText(),
                asSigned ? total.was : total.field->getValueKey(FormString::utf16).toText());
    });
}

// The amounts and dates among the totals that somebody has approved.
std::vector<SignedTotal> findApproved(const std::vector<SignedTotal>& totals, PDDoc asSigned)
{
    // Remains empty for a revision that is certified but not signed by others, as that approves no
    // amounts.
    std::vector<SignedTotal> approved;
    if (!IsSignedByOthers(asSigned))
        return approved;
    const auto isNumber
        = [](const SignedTotal& total) { return !!readNumericText(total.was.utf8()); };
    // Of the changed totals that can be seen, numbers count unless they were zero: 250 gets in, 0
    // doesn't. Whether it is a number has to be tested first, because a text without a number
    // would also compare as unequal to zero.
    std::ranges::copy_if(totals, std::back_inserter(approved), [&](const SignedTotal& total) {
        const std::string was = total.was.utf8();
        return total.isChanged() && FieldAdaptor{*total.field}.isVisible(total.field->getDocument())
            && (isNumber(total) ? readNumericText(was) != 0.0 : saysAmount(was));
    });
    // A text that the calculation replaces even in the signed revision changes by itself, so its
    // change says nothing against what was approved. Numbers aren't affected, and if there are
    // only numbers the calculation is spared.
    if (!std::ranges::all_of(approved, isNumber)) { // such as the date of the day
        const ReturnedTotals now = CalculateReturnedTotals(asSigned);
        std::erase_if(approved, [&](const SignedTotal& total) {
            return !isNumber(total) && isAmong(now.replaced, total);
        });
    }
    return approved;
}

// The fields, such as the price of an item, that a program without scripts has left as they were
// for the former choice. They follow the present one with the next entry, as totals do.
std::vector<CPDField*> followWithNextEntry(PDDoc document, const FieldNames& setByEntries)
{
    // The fields that are found are returned whether or not they can follow, as callers also need
    // them to tell what is old.
    std::vector<CPDField*> fields;
    for (const std::u16string& name : setByEntries) {
        CAS::Text text;
        text.setFromUnicode(name);
        if (CPDField* const field
            = FindFieldByName(GetAllFields(document, true), FormString::fromText(text.handle())))
            fields.push_back(field);
    }
    // One field that the form may not change is enough to leave all of them as they are. Otherwise
    // a function is merely stored here, and no value changes until it is called.
    if (!fields.empty()
        && std::ranges::all_of(fields, [](CPDField* field) { return CanFormChangeField(*field); }))
        GetDocScriptState(document, true)->followFormerEntries
            = [document] { FollowEntries(document, nullptr); };
    return fields;
}

void tellOfOtherLooks(void* opened)
{
    // Taken off before the early return, so that it isn't left registered for a closed document
    // and the message comes once.
    PeluView.unregisterIdleProc(hostCallback<tellOfOtherLooks>(), opened);
    const PDDoc document = static_cast<PDDoc>(opened);
    const ViewDoc view = PeluView.findViewDoc(document);
    // The document may have been closed between registration and this call. The view is looked up
    // first, so the file is asked for only if there still is one.
    if (!view || !PDModel.getDocFile(document)) // it was closed
        return;
    if (const CAS::Text message = DescribeSignedLooks(document); !message.isEmpty())
        ShowNoteText(view, message);
}

// Sorts its findings into three lists. `others` has totals that don't fit the present entries or
// are missing, `replaced` those that differ from what was signed or from what the form suggests,
// and `recalculated` the remaining approved ones that have changed. They are filled in that order,
// and a total already in an earlier list isn't put into a later one.
void tellOfChangedTotals(void* opened)
{
    PeluView.unregisterIdleProc(hostCallback<tellOfChangedTotals>(), opened);
    const PDDoc document = static_cast<PDDoc>(opened);
    if (!PeluView.findViewDoc(document) || !PDModel.getDocFile(document)) // it was closed
        return;
    std::vector<XFAOwnValue> others, replaced, recalculated;
    tryHost([&] {
        // Who has only certified a form wants others to complete it, and its totals with that.
        const bool isCertifiedAlone = !IsSignedByOthers(document);
        const std::vector<CPDField*> totals = findTotals(document, isCertifiedAlone);
        if (totals.empty())
            return;
        FileCopy copy;
        ReturnedTotals calculated;
        std::vector<SignedTotal> doubtful, corrected, approved;
        for (const CosObj signatureField : FindSignedFields(document)) {
            const SignedRevision revision{document, signatureField};
            // Passed over are signatures whose revision can't be had or is the present document,
            // those whose signer has signed again, and those since which no value has changed.
            // wereTotalsAskedAbout uses the same conditions the other way round, so the two have
            // to be changed together.
            if (!revision.get() || revision.get() == document
                || DigSigPrivHFT.hasSignedAgain(document, signatureField)
                || hasSameValues(document, revision.get()))
                continue;
            // Opened and calculated for the first signature that gets this far, and shared by the
            // later ones. That way missing totals are added once, too.
            if (!copy) {
                copy = OpenFileCopy(document);
                if (!copy)
                    return;
                calculated = CalculateReturnedTotals(copy.get());
                if (isCertifiedAlone && HoldsEntries(document))
                    addMissing(others, totals, calculated);
            }
            std::vector<SignedTotal> ofSigner = findDoubtfulTotals(
                totals, revision.get(), calculated, wasAskedAsHeSigned(signatureField));
            // All doubtful totals are copied before the list is cut down to the changed ones,
            // because the unchanged ones are still needed when all signatures have been gone
            // through.
            std::ranges::copy(ofSigner, std::back_inserter(doubtful));
            std::ranges::move(findApproved(ofSigner, revision.get()), std::back_inserter(approved));
            std::erase_if(ofSigner, [](const SignedTotal& total) { return !total.isChanged(); });
            // Has to be the last use of the revision: it empties fields there, and the two calls
            // above still calculate from the signed values.
            keepCorrected(revision.get(), ofSigner, true);
            std::ranges::move(ofSigner, std::back_inserter(corrected));
        }
        // A price is told only if the calculation has replaced it, and with the value it has now.
        // The total built for the comparison needs no signed value.
        for (CPDField* const price : followWithNextEntry(document, calculated.setByEntries))
            if (isAmong(calculated.replaced, {price, {}}))
                others.push_back({price->getFullName().toText(),
                    price->getValueKey(FormString::utf16).toText()});
        // A total that is doubtful under two signatures is in the list twice. Both are removed
        // here, and `others` gets it once, with the value that didn't fit.
        for (const XFAOwnValue& misfit : calculated.replaced)
            if (std::erase_if(
                    doubtful, [&](const SignedTotal& total) { return isOf(total, misfit); }))
                others.push_back(misfit);
        // What is left fits the calculation, so it is compared with what the form would suggest in
        // the copy. If no signature needed a copy, the lists are empty, and nothing below uses it.
        if (copy)
            keepCorrected(copy.get(), doubtful, false);
        std::ranges::move(doubtful, std::back_inserter(corrected));
        // If several signers had different values for one total, the first that is met is told.
        for (const SignedTotal& total : corrected)
            if (!isAmong(others, total) && !isAmong(replaced, total))
                replaced.push_back({total.field->getFullName().toText(), total.was});
        for (const SignedTotal& total : approved)
            if (!isAmong(others, total) && !isAmong(replaced, total)
                && !isAmong(recalculated, total))
                recalculated.push_back({total.field->getFullName().toText(), total.was});
        for (std::vector<XFAOwnValue>* const told : {&others, &replaced, &recalculated})
            for (XFAOwnValue& total : *told)
                total.value = asShown(copy.get(), total.field, total.value);
    });
    TellXFAValues(document, others, "$$$/Forms/Signed/OtherTotals");
    TellXFAValues(document, replaced, "$$$/Forms/Signed/Corrected");
    TellXFAValues(document, recalculated, "$$$/Forms/Signed/Recalculated");
}

// Who signs here is asked about totals that don't fit, and what others add later is told by itself,
// until the signer has signed that, too.
bool wereTotalsAskedAbout(PDDoc document)
{
    // One such signature is enough to keep tellOfOldTotals quiet. The second condition covers what
    // tellOfChangedTotals takes up, so that a document isn't reported by both.
    return std::ranges::any_of(FindSignedFields(document), [&](CosObj field) {
        const SignedRevision revision{document, field};
        if (!revision.get()) // others have written the file anew since, and may have changed it
            return false;
        return wasAskedAsHeSigned(field)
            || (revision.get() != document && !DigSigPrivHFT.hasSignedAgain(document, field)
                && !hasSameValues(document, revision.get()));
    });
}

// Its own scripts may have calculated as it was opened.
void tellOfOldTotals(void* opened)
{
    PeluView.unregisterIdleProc(hostCallback<tellOfOldTotals>(), opened);
    const PDDoc document = static_cast<PDDoc>(opened);
    if (!PeluView.findViewDoc(document) || !PDModel.getDocFile(document)
        || !mayHaveOldTotals(document))
        return;
    std::vector<XFAOwnValue> old, beside;
    // Stands outside the lambda, as its counterpart does below: the early returns leave only the
    // lambda, so the end is still reached and decides whether anything is told.
    ESHFT.beginAnswerOfStranger();
    tryHost([&] {
        if (!HoldsEntries(document) // what a blank form calculates is for those who fill it in
            || wereTotalsAskedAbout(document))
            return;
        std::vector<CPDField*> totals = findTotals(document, true);
        const FileCopy copy
            = totals.empty() && !MayFollowEntries(document) ? nullptr : OpenFileCopy(document);
        if (!copy)
            return;
        // May be null, and then the totals are taken as ones that may be old.
        const DocFormState* const state = GetOpenDocuments().getDocStateForDocument(document);
        ReturnedTotals calculated = CalculateReturnedTotals(copy.get(), nullptr,
            state && IsCalculatedAsSent(*state) ? SentTotals::areCalculated : SentTotals::mayBeOld);
        // Added to the totals because the filter below drops whatever isn't among them.
        std::ranges::copy(
            followWithNextEntry(document, calculated.setByEntries), std::back_inserter(totals));
        old = std::move(calculated.replaced);
        std::ranges::move(calculated.ofNothing, std::back_inserter(old));
        // The copy comes from the file, while the open document may have been calculated since. If
        // the file has 80 and the document already has 100, the old 80 is dropped, as the user
        // doesn't see it any more.
        std::erase_if(old, [&](const XFAOwnValue& total) {
            return std::ranges::none_of(totals, [&](CPDField* field) {
                return isOf({field, {}}, total)
                    && IsSameTotal(total.value, field->getValueKey(FormString::utf16).toText());
            });
        });
        addMissing(old, totals, calculated);
        for (XFAOwnValue& total : old)
            total.value = asShown(copy.get(), total.field, total.value);
        // Comes after asShown because it leaves something else chosen in the copy, where the
        // format scripts run.
        beside = FindPricesOfOtherItems(copy.get(), calculated.besideEntries);
    });
    if (!ESHFT.endAnswerOfStranger()) {
        TellXFAValues(document, old, "$$$/Forms/Signed/OldTotals");
        TellXFAValues(document, beside, "$$$/Dialogs/ImportData/OldPrices");
    }
}

void onSigning(const SignatureEvent* event, void*)
{
    const PDDoc document = event->document;
    std::string otherLooks, oldTotals;
    tryHost([&] {
        KeepLooks(document);
        // For a form with a document context the text comes from here. An XFA form, or a document
        // without a file, leaves at the return below, so it is never asked about old totals.
        if (const piDocumentContext* const form = FindDocumentContext(document))
            otherLooks = DescribeXFAOtherNumbers(*form);
        if (HasXFAForm(document) || !PDModel.getDocFile(document))
            return;
        if (const FileCopy copy = OpenFileCopy(document)) {
            otherLooks = DescribeOtherLooks(document, copy.get());
            TellOfCutTextsOfOthers(document, copy.get());
            oldTotals = describeOldTotals(document, copy.get());
        }
    });
    // At most two questions, and a refusal of the first spares the second. Where there is no text,
    // nothing is asked. A refusal of either leads on to the cancelling below.
    if ((otherLooks.empty() || agreesToSign(document, "$$$/Forms/Signing/OtherLooks", otherLooks))
        && (oldTotals.empty() || agreesToSign(document, "$$$/Forms/Signing/OldTotals", oldTotals)))
        return LeaveNoLooksToViewers(document);
    DigSigPrivHFT.cancelSigning(document);
    ShowAlertText(
        PeluView.findViewDoc(document), MakeUIStringTextByKey("$$$/Forms/Signing/NotSigned"));
}

}

void ListenToSignersOfTotals()
{
    if (DigSigHFT)
        DigSigHFT.registerEventCallback(
            SignatureEvent::willSign, hostCallback<onSigning>(), nullptr, 0);
}

void WatchSignedTotals(PDDoc document)
{
    if (!IsSignedPlainForm(document))
        return;
    // Registered rather than called, because the messages need the view of the document, which the
    // procedures look up when they run.
    PeluView.registerIdleProc(hostCallback<tellOfOtherLooks>(), document, 0);
    PeluView.registerIdleProc(hostCallback<tellOfChangedTotals>(), document, 0);
}

void WatchOldTotals(PDDoc document)
{
    // Null if the document has no fields, and `damage` below needs a tree to refer to.
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    // A form without a calculation order can still have prices that scripts set for a chosen item,
    // so either is reason enough.
    if (GetCalcOrderList(document).count() > 0 || MayFollowEntries(document))
        PeluView.registerIdleProc(hostCallback<tellOfOldTotals>(), document, 0);
}
