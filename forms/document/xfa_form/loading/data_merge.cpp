/*
 * Merges a form's data with its design, takes over what other programs have written into the
 * fields, calculates again and gathers what the person should hear. mergeFormData leads through
 * it: prepareMerge sets the callbacks, mergeOrLeaveOut runs merge or falls back on an empty
 * record, and recalculateMerged runs the calculations. On the way, members such as valuesGivenUp_,
 * corrections_ and enteredValues_ fill up, and tellOfValuesGivenUp tells and empties them later.
 * Scripts run in between and may close the document, so form_.getDocument() is asked again after
 * such steps. followNewData and followMerge take up the same steps for data that come later.
 */
#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/entries.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/events/validation_messages.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/permissions.h"
#include "forms/document/xfa_form/mirror/entered_values.h"
#include "forms/document/xfa_form/mirror/entries_before_scripts.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/former_entries.h"
#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/signed_looks.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"
#include "forms/document/xfa_form/mirror/typed_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/shown_parts.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/locale/dated_texts.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/calculation/replaced_values.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "forms/xfa/template/barcodes/barcode_attributes.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/file_holes.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "system/work_limit.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>

namespace {

// Nobody has typed these values, so no test has told of them.
void noteBarcodesWithoutSymbol(XFAFormModelImpl& model)
{
    // The errors are just added to the model here. They reach the person when mergeFormData or
    // followMerge calls reportModelErrors at its end, so this has to run before that.
    VisitFormFields(&model, [&](XFANodeImpl& field) {
        XFANodeImpl* barcode = PeekXFAWidget(field);
        if (GetXFATag(barcode) != XFATag::barcode
            || GetXFAEffectivePresence(field) != XFAPresence::visible)
            return true;
        const xqString value = GetXFARawValueText(field);
        if (!CanXFABarcodeHold(*barcode, value))
            model.addError(MakeXFAError(XFAError::valueNotInBarcode,
                {value.view(), barcode->getText(XFATag::type).view()}));
        return true;
    });
}

// The amount of an empty field is 0, and decimals that a field has no room for don't count.
bool fitsResult(XFANodeImpl& field, const xqString& result)
{
    const auto amountIn = [](const xqString& text) {
        return text.isEmpty() ? std::optional(0.0) : readNumericText(text.view());
    };
    // An empty field and a result of "0" both read as 0 and fit each other, while an empty field
    // and "25" don't.
    const auto kept = amountIn(GetXFARawValueText(field)), wanted = amountIn(result);
    if (!kept || !wanted)
        return true; // texts and dates may differ from day to day
    XFANodeImpl* const content = PeekXFAChoice(&field, XFATag::value);
    const std::int32_t decimals
        = GetXFATag(content) == XFATag::decimal ? content->getInteger(XFATag::fracDigits) : -1;
    // Slightly less than one unit of the last decimal, so that cut decimals pass and a changed
    // last digit doesn't. With two decimals it is 0.0099: 10.00 fits 10.009, but not 10.01.
    // Content that is no decimal, or has a negative count of digits, gets 0, and then just a
    // billionth of the amount is allowed for rounding.
    const double unit = decimals < 0 ? 0 : 0.99 * std::pow(10, -decimals);
    return std::abs(*kept - *wanted) <= std::max(unit, 1e-9 * std::abs(*kept));
}

// Tells whether the data hold a signature element, not whether that signature holds. A form
// without a data model, or whose data have no XML node, counts as one without.
bool hasSignedData(XFAAppModelImpl& form)
{
    const XFADataModelImpl* data = GetXFADataModel(form);
    return data && data->getXMLNode() && HasDSigSignatureElement(*data->getXMLNode());
}

// As people know both.
XFAOwnValue knownValueOf(XFANodeImpl& node)
{
    return {NewASTextFromXQString(GetXFAKnownName(&node)),
        NewASTextFromXQString(TellXFAValue(node, GetXFARawValueText(node)))};
}

// The full path and the raw value, unlike knownValueOf. With the path, tellOfValuesGivenUp can
// find the field again after the calculations, and compare the raw value with what it says then,
// before callAsShown puts a name for people in place of the path.
XFAOwnValue ownValueOf(XFAFormModelImpl& model, XFANodeImpl& node)
{
    return {NewASTextFromXQString(node.getSOMExpression(&model)),
        NewASTextFromXQString(GetXFARawValueText(node))};
}

}

void XFAFormLoading::mergeFormData(bool recalculatesAll)
{
    // Scripts that run below may close the document. This reference keeps the context, and with it
    // the members of this object's form, until the method is done.
    const xqRef<piDocumentContext> held(&form_);
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel(), true);
    if (!model)
        return;
    os::WorkLimit limit;
    try {
        prepareMerge(*model);
        const bool isWhole = mergeOrLeaveOut(*model);
        // Null once a script of the merge has closed the document. What follows would write into
        // its fields.
        if (!form_.getDocument())
            return;
        // These values and the sent answers are put back before the calculations, which then start
        // from them. Rows come before values, since a value needs the row in which it stands.
        lockedValues_.keep(form_);
        if (keepsAnswers) {
            sentAnswers_.putRowsBack();
            sentAnswers_.restore(false);
        }
        recalculateMerged(*model, recalculatesAll, isWhole);
        // The person knows that the data are missing, and need not hear it from each script.
        if (!isWhole) {
            form_.getAppModel()->clearErrorList();
            // mergeWithoutData has set keepsStoredData, so this takes back the mark of a change
            // that the emptied record and the scripts have left on the data.
            forgetOwnChanges();
        }
    } catch (const std::bad_alloc&) {
        // While the form is loading, whoever loads it has to hear of this. Later on, the form is
        // given up here and the error goes no further.
        if (form_.isLoading)
            throw;
        limit.failOuter();
        giveUp();
        return;
    }
    form_.events().reportModelErrors();
    tellRowsWithoutPlace();
}

// True when the data have been merged. False means that the form goes on with an empty record, or
// has been given up, and then mergeFormData clears the errors and recalculateMerged leaves out the
// script tests.
bool XFAFormLoading::mergeOrLeaveOut(XFAFormModelImpl& model)
{
    XFAFieldMirror& fields = form_.fields();
    setListening(model, false);
    // Runs on each way out, also when memory runs out and the exception goes on to mergeFormData.
    // Otherwise the form would stay deaf to changes of its model, and would go on as if its state
    // were being restored.
    const AtEnd end([&] {
        fields.changedItemFields.clear();
        fields.isFormStateRestored = false;
        setListening(model, true);
    });
    fields.isFormStateRestored = true;
    try {
        merge(model);
        return true;
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const xqExFull& error) {
        // Told to the person, where any other xqException passes without a word of its own. After
        // both, control goes on below to the merge without data.
        ReportEngineException(error);
    } catch (const xqException&) {
    }
    try {
        mergeWithoutData(model);
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const xqException&) {
        giveUp();
    }
    return false;
}

// As people see and hear them, where no other field of the form is called the same.
static std::vector<XFAOwnValue> callAsShown(
    std::vector<XFAOwnValue> values, const XFAFormModel& model)
{
    // Three passes: the first collects the values whose known name differs from the name of their
    // node, the second counts how many fields of the form have such a known name, and the third
    // renames where that is one. Two fields known as "Price" give 2, and both keep their full
    // path, so that people can tell them apart.
    std::map<std::string, std::size_t> uses;
    std::vector<std::pair<XFAOwnValue*, std::string>> called;
    for (XFAOwnValue& own : values)
        if (const XFANode node = FindXFAFieldNode(model.get(), xqString(own.field.utf8())))
            if (const xqString name = GetXFAKnownName(node);
                name.view() != xqString(node->getName()).view()) {
                // A pointer into values, which therefore must not grow or shrink until the last
                // loop is done.
                called.emplace_back(&own, name.view());
                // Starts at 0 because the visit below also meets this field itself. A name without
                // a double ends at 1.
                uses[called.back().second] = 0;
            }
    if (called.empty())
        return values;
    VisitFormFields(model, [&](XFANodeImpl& field) {
        if (const auto use = uses.find(std::string(GetXFAKnownName(&field).view()));
            use != uses.end())
            ++use->second;
        return true;
    });
    for (const auto& [own, name] : called)
        if (uses[name] == 1)
            own->field = CAS::Text::fromUTF8(name);
    return values;
}

// The lists are moved out with std::exchange as they are told, so a second call doesn't repeat
// them. It belongs after the calculations, since several lists are first compared with what the
// fields say by now.
void XFAFormLoading::tellOfValuesGivenUp()
{
    const auto [forbidden, replaced, late, isComplete] = std::exchange(changesSinceSigned_, {});
    if (!forbidden.empty())
        ShowEngineAlert(
            xqString("This file has been changed in ways that its signatures forbid, " + forbidden),
            EngineAlert::note);
    if (!replaced.empty())
        ShowEngineAlert(xqString("Signed entries of this file have been changed, " + replaced),
            EngineAlert::note);
    if (!late.empty())
        ShowEngineAlert(xqString(late), EngineAlert::note);
    if (!isComplete)
        ShowEngineAlert("This form has so many signatures that only the entries since some of them "
                        "were compared."_xq,
            EngineAlert::note);
    std::vector<XFAOwnValue> values = std::exchange(valuesGivenUp_, {});
    // The path stays for the searches below, and just the value is put into words. A field that is
    // gone keeps its raw text.
    for (XFAOwnValue& own : values)
        if (const XFANode node = FindXFAFieldNode(&form_, xqString(own.field.utf8())))
            own.value = NewASTextFromXQString(TellXFAValue(*node, xqString(own.value.utf8())));
    // Who types a total before what it is made of has corrected it.
    std::ranges::stable_partition(values, [](const XFAOwnValue& own) { return !own.corrects; });
    // Fields that nobody may fill in don't follow the data either.
    const auto kept = std::ranges::stable_partition(values, [this](const XFAOwnValue& own) {
        // Together with the next partition, this cuts values into three stretches. Take an open
        // field A, a read-only field B and a field C that a signature has locked meanwhile: A
        // comes before locked, B between locked and kept, C after kept. Where scripts aren't
        // permitted, all values land in the last stretch, since the fields then keep what they
        // have.
        const XFANode node = FindXFAFieldNode(&form_, xqString(own.field.utf8()));
        return form_.scriptsPermitted()
            && !(node && (node->isAccessDenied() || isLockedMeanwhile(node)));
    });
    // Sorts just the part before kept, so the iterators of the first partition stay right. A field
    // that isn't found counts as open.
    const auto locked
        = std::stable_partition(values.begin(), kept.begin(), [this](const auto& own) {
              const XFANode node = FindXFAFieldNode(&form_, xqString(own.field.utf8()));
              return !node || GetXFAEffectiveAccess(*node) == XFAAccess::open;
          });
    const auto tell = [this](const std::string& what, const std::vector<XFAOwnValue>& which,
                          XFAValueLength length = XFAValueLength::full) {
        if (!which.empty())
            ShowEngineAlert(
                xqString(what
                    + ListXFAValues(
                        callAsShown(which, GetXFAFormModel(form_.getAppModel())), length)
                    + "."),
                EngineAlert::note);
    };
    tell("Before this form was signed, another program had changed its data, but not its pages. "
         "What these say counts: ",
        std::exchange(signedOverData_, {}));
    tell("Another program may have put entries of this form into the data of other fields. Correct "
         "what is wrong here: ",
        std::exchange(disputed_, {}));
    tell("Another program has changed fields of this form, but not the form's data, which are "
         "shown. To keep what it wrote, type it again: ",
        {values.begin(), locked});
    // Emptied even when there is nothing to tell beside it, so that an old list doesn't turn up
    // with the values of a later merge.
    if (const auto beside = std::exchange(keptBesideGivenUp_, {}); locked != values.begin())
        tell("What it has written into these fields is kept: ", beside);
    tell("Another program has changed fields that nobody may fill in. They have what the form's "
         "data say again: ",
        {locked, kept.begin()});
    tell("Another program has changed fields of this form, which nobody may fill in, but not the "
         "form's data. The fields keep what it wrote, and an export has the data: ",
        {kept.begin(), kept.end()});
    // A result may have taken the place of a correction since it was noted. Saying that it stays
    // would then be wrong, so it is dropped, as is one whose field is gone.
    std::erase_if(corrections_, [this](const XFAOwnValue& own) {
        const XFANode node = FindXFAFieldNode(&form_, xqString(own.field.utf8()));
        return !node || !IsXFAResultOverridden(*node);
    });
    tell("Another program has changed amounts that this form calculates. They stay as it wrote "
         "them: ",
        std::exchange(corrections_, {}));
    // True where the field says today what the other program wrote, so nothing was changed that
    // people need to know. If 120 was written and the form calculates 120, the entry goes; if it
    // calculates 100, it is told.
    const auto isStillSo = [this](const XFAOwnValue& own) {
        const XFANode node = FindXFAFieldNode(&form_, xqString(own.field.utf8()));
        return !node || SaysXFAText(*node, xqString(own.value.utf8()));
    };
    std::erase_if(forbiddenCorrections_, isStillSo);
    tell("Amounts that this form calculates, and that nobody may correct, did not fit its entries, "
         "as another program has left them. The form has calculated them again: ",
        std::exchange(forbiddenCorrections_, {}));
    std::erase_if(resultsOfData_, isStillSo);
    TellXFAValues(form_.getDocument(),
        callAsShown(std::exchange(resultsOfData_, {}), GetXFAFormModel(form_.getAppModel())),
        "$$$/Dialogs/ImportData/Recalculated");
    tell("Another program has changed what is chosen in this form, but not what follows from that. "
         "The form has set it: ",
        std::exchange(setByChoices_, {}), XFAValueLength::short_);
    // While nobody watches, besideChoices keeps its content for a later call, and so does
    // uncertainAmounts below. entriesWithoutRow_ is different: it is emptied in either case.
    if (isWatched)
        tell("This form sets other values for what another program has chosen there. They stay as "
             "it wrote them: ",
            std::exchange(besideChoices, {}), XFAValueLength::short_);
    // Has to come before oldResults_ is emptied below, because it leaves out the fields that are
    // told there. The other way round, people would hear of the same field twice.
    tellOfReplacedEntries(true);
    if (const auto gone = std::exchange(entriesWithoutRow_, {}); isWatched)
        TellXFAValues(form_.getDocument(), gone, "$$$/Dialogs/ImportData/Emptied");
    if (isWatched)
        TellXFAValues(form_.getDocument(), std::exchange(uncertainAmounts, {}),
            "$$$/Dialogs/ImportData/ReadTwoWays");
    if (!oldResults_.empty() || !filledSince_.empty())
        TellOfChangesSinceSigning(std::exchange(oldResults_, {}), std::exchange(filledSince_, {}),
            areChangesInCopies_ && !SignedRevision::isWholeFile(form_.getDocument()));
}

// With scriptsGoOn, entries that have not been told yet stay under watch for later calls. Without
// it, the watch ends: the looks and the list are emptied.
void XFAFormLoading::tellOfReplacedEntries(bool scriptsGoOn)
{
    std::vector<XFAOwnValue> replaced = FindReplacedXFAValues(enteredValues_);
    std::erase_if(replaced, [this](const XFAOwnValue& own) { // what is told of a signed form
        return std::ranges::any_of(oldResults_,
            [&](const XFAOwnValue& old) { return old.field.utf8() == own.field.utf8(); });
    });
    // Added after the filter on purpose of order: a text whose wording has changed is told even if
    // its field also stands among the old results.
    std::ranges::move(signedLooks_.takeReworded(), std::back_inserter(replaced));
    TellOfReplacedXFAEntries(replaced);
    if (const std::vector<XFAOwnValue> faded = signedLooks_.takeFaded(); !faded.empty())
        ShowEngineAlert(xqString("The scripts of this signed form have made texts so pale or small "
                                 "that nobody can read them: "
                            + ListXFAValues(faded) + "."),
            EngineAlert::note);
    if (!scriptsGoOn)
        signedLooks_ = {};
    TellXFAValues(form_.getDocument(), FindRemovedXFAValues(enteredValues_),
        "$$$/Dialogs/ImportData/RemovedRows");
    TellXFAValues(
        form_.getDocument(), FindHiddenXFAValues(enteredValues_), "$$$/Dialogs/ImportData/Hidden");
    // Asks about one entry at a time, with a list of one, whether it has just been told as
    // replaced, removed or hidden. Such an entry leaves the list, and the rest is compared again
    // next time.
    std::erase_if(enteredValues_, [scriptsGoOn](const XFAEnteredValue& entered) {
        return !scriptsGoOn || !FindReplacedXFAValues({entered}).empty()
            || !FindRemovedXFAValues({entered}).empty() || !FindHiddenXFAValues({entered}).empty();
    });
}

// What stands in a signed form counts as entered, whoever has written it.
void XFAFormLoading::watchSignedValues()
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (!model)
        return;
    // Entries that merge has listed already are passed over below; a second one for the same field
    // would tell each change twice. Results are left out, since scripts are meant to change them,
    // and so are empty fields, in which there is nothing to replace.
    std::unordered_set<const XFANodeImpl*> known;
    for (const XFAEnteredValue& entered : enteredValues_)
        known.insert(entered.field.get());
    for (const auto& [node, value] : listSignedValues(*model))
        if (!value.isEmpty() && !IsXFACalculated(*node) && !known.contains(node.get()))
            enteredValues_.push_back({node, value, false, nullptr});
}

namespace {

using FilledData = std::unordered_set<const XFANodeImpl*>;

// Where fields share their data, the first counts.
bool takeOwnValue(piDocumentContext& form, const XFAOwnValue& own, FilledData& filled)
{
    CPDField* const field = FindFieldByName(
        GetAllFields(form.getDocument(), true), FormString::fromText(own.field.handle()));
    const XFANode node = field ? form.fields().findFormNodeForField(*field) : nullptr;
    const XFANodeImpl* const data = GetXFABoundData(node.get());
    // Say two fields share one data node and the first has brought "Ann". The second counts as
    // taken too if it says "Ann". If it says "Bob", it isn't written, and stays in the caller's
    // list of what was given up.
    if (data && filled.contains(data))
        return SaysXFAValue(*field, *node);
    if (!node
        || !piFieldValueBridge(form, *field, node).pushToXFA(xqString(own.value.utf8()), true))
        return false;
    // It is no correction where the form allows none, and lasts until there is a result.
    if (XFANodeImpl* const calculate = node->peekElement(XFATag::calculate);
        calculate && calculate->getEnum<XFAOverride>(XFATag::override) == XFAOverride::error)
        ResumeXFACalculation(*node);
    // A value that the field refuses still counts as taken if its words can be kept. Otherwise the
    // data node is not noted as filled, and another field that shows it gets its turn.
    if (TakeXFARefusal(node) && !KeepXFAWords(*node, xqString(own.value.utf8())))
        return false;
    // This is null for a field without data. The test of data above keeps such fields from being
    // taken for sharers of one node.
    filled.insert(data);
    return true;
}

// Nobody is asked to save what opening the form has changed, but who does has it in the file: a
// signed one would stay as it came, with the totals from before.
void saveWithForm(PDDoc document)
{
    // A document that is signed as a whole gets no mark at all, so that it stays as its signers
    // have left it.
    if (SignedRevision::isWholeFile(document))
        return;
    PDModel.setDocFlags(document, docModified);
    PDModel.clearDocFlags(document, docModified);
}

// What counts of two values that the pages and the data had: "Ann, and not Bob".
std::vector<XFAOwnValue> listOverData(
    XFAFormModelImpl& model, const std::vector<XFAOwnValue>& values, bool XFAOwnValue::*isMeant)
{
    // Reads the data before fillGaps writes into them; afterwards both values would be the same.
    // The member pointer chooses the kind of conflict, and without one the index of the nodes
    // isn't built.
    std::vector<XFAOwnValue> list;
    if (std::ranges::none_of(values, isMeant))
        return list;
    const XFAFormNodes nodes(model);
    for (const XFAOwnValue& own : values) {
        const XFANode node = own.*isMeant ? nodes.find(own.field.utf8()) : nullptr;
        const xqString ofData = node ? GetXFARawValueText(*node) : xqString();
        // A value that fills a gap is listed only where the data had something else to give way.
        // One that fills none is listed just when it is disputed.
        if (!node || (own.fillsGap ? ofData.isEmpty() : !own.isDisputed))
            continue;
        const auto tell = [&](const xqString& value) {
            return value.isEmpty() ? std::string("empty")
                                   : std::string(TellXFAValue(*node, value).view());
        };
        // As it stands, the field counts: with "Ann" in the field and "Bob" in the data, a filled
        // gap gives "Ann, and not Bob". Without a gap to fill, the data count, and the swap turns
        // it into "Bob, and not Ann".
        std::string counts = tell(xqString(own.value.utf8())), givesWay = tell(ofData);
        if (!own.fillsGap)
            std::swap(counts, givesWay);
        list.push_back({own.field, CAS::Text::fromUTF8(counts + ", and not " + givesWay)});
    }
    return list;
}

// Where the form calculates something, and nobody may correct it. It soon does so again, and the
// words beside an amount are gone before.
std::vector<XFAOwnValue> listForbidden(
    XFAFormModelImpl& model, const std::vector<XFAOwnValue>& values)
{
    std::vector<XFAOwnValue> list;
    const XFAFormNodes nodes(model);
    for (const XFAOwnValue& own : values)
        if (const XFANode node = own.fillsGap ? nodes.find(own.field.utf8()) : nullptr;
            node && !own.value.isEmpty() && IsXFACalculated(*node) && !MayCorrectXFAResult(*node))
            list.push_back(own);
    return list;
}

// Leaves the others.
std::size_t fillGaps(piDocumentContext& form, std::vector<XFAOwnValue>& values, FilledData& filled)
{
    // The predicate does the work: it writes the value and has the entry erased if that succeeds.
    // It goes through the list in order, which decides which of several fields with the same data
    // counts. What is left in values afterwards could not or should not be taken.
    const std::size_t taken = std::erase_if(values,
        [&](const XFAOwnValue& own) { return own.fillsGap && takeOwnValue(form, own, filled); });
    if (const PDDoc document = form.getDocument(); document && taken > 0)
        saveWithForm(document);
    return taken;
}

}

// Another program that knows fields alone has filled in a form without data, or one that was signed
// like that: what the signature locks is as its signer has seen it.
XFAFormLoading::FilledData XFAFormLoading::takeOwnValues(XFAFormModelImpl& model)
{
    // Signed values are taken first, then the others are searched for, listed and written. The
    // lists for the person are made before fillGaps and relieved afterwards of what it could not
    // take. The result holds the data nodes that were filled from fields, without those of the
    // signed pass, and followChoices treats them as given.
    const PDDoc document = form_.getDocument();
    std::vector<XFAOwnValue> values
        = FindXFAOwnValues(document, model, XFAUnboundFields::included, lockedValues_.getNodes());
    if (std::ranges::any_of(values, &XFAOwnValue::isSigned)) {
        FilledData filled;
        for (const XFAOwnValue& own : values)
            if (own.isSigned)
                takeOwnValue(form_, own, filled);
        // After the signed values are in the data and before the second search, which asks for the
        // locked nodes. Values found earlier may be out of date where they share data with a
        // signed field.
        lockedValues_.remember(form_);
        // Others may show the same data.
        values = FindXFAOwnValues(
            document, model, XFAUnboundFields::included, lockedValues_.getNodes());
        std::erase_if(values, &XFAOwnValue::isSigned);
    }
    LeaveOutXFATotalsOfOthers(values);
    uncertainAmounts = ClearUpXFATypedAmounts(model, values);
    // Before fillGaps, which takes these entries out of values.
    if (isWatched)
        std::ranges::copy_if(values, std::back_inserter(corrections_),
            [](const XFAOwnValue& own) { return own.corrects && own.fillsGap; });
    std::vector<XFAOwnValue> overData = isWatched
        ? listOverData(model, values, &XFAOwnValue::isAsSaved)
        : std::vector<XFAOwnValue>{};
    disputed_ = isWatched ? listOverData(model, values, &XFAOwnValue::isDisputed)
                          : std::vector<XFAOwnValue>{};
    // They have been listed in disputed_ with both values. If they stayed, they would be told a
    // second time among the values given up.
    std::erase_if(values, [](const XFAOwnValue& own) { return own.isDisputed && !own.fillsGap; });
    std::vector<XFAOwnValue> ofResults
        = isWatched ? listForbidden(model, values) : std::vector<XFAOwnValue>{};
    keptBesideGivenUp_.clear();
    if (isWatched)
        std::ranges::copy_if(
            values, std::back_inserter(keptBesideGivenUp_), [](const XFAOwnValue& own) {
                return own.fillsGap && !own.corrects && !own.isRestored;
            });
    FilledData filled;
    const std::size_t taken = fillGaps(form_, values, filled);
    // After fillGaps, whatever still stands in values was not written. The lists above were made
    // in the hope that it would be, and would otherwise say that a value counts which doesn't.
    const auto isLeft = [&](const XFAOwnValue& own) { // it could not be taken
        return std::ranges::any_of(
            values, [&](const XFAOwnValue& left) { return left.field.utf8() == own.field.utf8(); });
    };
    std::erase_if(overData, isLeft);
    std::ranges::move(overData, std::back_inserter(signedOverData_));
    std::erase_if(ofResults, isLeft);
    std::ranges::move(ofResults, std::back_inserter(forbiddenCorrections_));
    std::erase_if(keptBesideGivenUp_, isLeft);
    // Added with |= because merge may have set it before, when the data were not as saved.
    // keepsFromToday reads it to tell texts that belong to former entries.
    sentAnswers_.areTotalsOld |= taken > 0;
    areChangesInCopies_ |= taken > 0;
    // The pages that were written when the form was saved may hide a part that is wanted now, or
    // cut a text.
    if (XFAFormLayout* const layout = form_.rendering().getLayout();
        layout && (taken > 0 || model.state().isAsSaved() == false) && HasOwnXFAPages(document))
        layout->haveContentsChanged = true;
    if (isWatched)
        valuesGivenUp_ = std::move(values);

    // What stands in the head or foot of a page is only there when that is laid out.
    model.state().pageMadeCallback = [this, document, &model](XFANodeImpl& pageArea) {
        // This runs during the layout, long after takeOwnValues has returned. So it asks again
        // whether the form is still in its first loading and has the same document. The next merge
        // takes it off before it can meet other nodes.
        if (wasLoadedOnce || form_.getDocument() != document)
            return;
        std::vector<XFAOwnValue> onPage
            = FindXFAOwnValuesOnPage(document, model, pageArea, lockedValues_.getNodes());
        FilledData ofPage;
        const bool hasTaken = fillGaps(form_, onPage, ofPage) > 0;
        areChangesInCopies_ |= hasTaken;
        if (hasTaken && HasOwnXFAPages(document))
            form_.rendering().getLayout()->haveContentsChanged = true;
        // A field that was laid out or found earlier is already in the list, and is told once.
        std::erase_if(onPage, [&](const XFAOwnValue& own) { // it may have been made before
            return std::ranges::any_of(valuesGivenUp_,
                [&](const XFAOwnValue& known) { return known.field.utf8() == own.field.utf8(); });
        });
        if (isWatched)
            std::ranges::move(onPage, std::back_inserter(valuesGivenUp_));
    };
    // The callback for pages fills a set of its own, so this holds just what was taken before the
    // layout.
    return filled;
}

// Wipes the mark of changes that loading has made, as long as the stored data are to be kept.
// noticeChanges, called later, then finds only changes made since. Once keepsStoredData is false,
// neither of them does anything.
void XFAFormLoading::forgetOwnChanges()
{
    XFAAppModelImpl* appModel = keepsStoredData ? form_.getAppModel() : nullptr;
    if (XFADataModelImpl* data = appModel ? GetXFADataModel(*appModel) : nullptr)
        data->clearModified();
}

// Goes one way: a change of the data ends keepsStoredData, and nothing here sets it again.
void XFAFormLoading::noticeChanges()
{
    XFAAppModelImpl* appModel = keepsStoredData ? form_.getAppModel() : nullptr;
    if (XFADataModelImpl* data = appModel ? GetXFADataModel(*appModel) : nullptr)
        keepsStoredData = !data->isModified();
}

// Runs before each merge of mergeFormData, also for a model that was merged before. Services and
// lockedResult are therefore set only where they are missing, while the other settings are written
// anew.
void XFAFormLoading::prepareMerge(XFAFormModelImpl& model)
{
    form_.fields().resetFieldSync();
    isMergePending = false;
    if (XFAFormLayout* layout = form_.rendering().getLayout())
        layout->clearPages();
    if (!model.getSubmitService())
        InstallXFAWebServices(form_);
    if (!model.getValidateService())
        if (const auto validation = NewXFAValidation(form_))
            model.setValidateService(*validation);
    model.settings.runScripts = XFARunScripts::client;
    if (!form_.configLocale.isEmpty())
        model.settings.rootLocale = form_.configLocale;
    // An empty address leaves the one that is known already, which the next line passes on to the
    // model.
    if (const xqString address = form_.getSubmitURL(false); !address.isEmpty())
        form_.serverURL = address;
    model.settings.serverTarget = form_.serverURL;
    model.settings.validatesBeforeSubmit = form_.checks().isTrigger("preSubmit");
    model.settings.scriptChangesField
        = [this](XFANodeImpl& field) { NoteXFAEntryBeforeScript(form_.getDocument(), field); };
    // Works in two steps: the call notes the entries as they are, and the function it returns
    // compares them later. It has to be asked for before the scripts run.
    model.settings.watchEntries = [this] {
        return [entries = EntriesBefore{form_.getDocument()}] {
            entries.tellOfReplaced(ReplacedBy::scriptsAfterSending);
        };
    };
    model.settings.validatesBeforeExecute = form_.checks().isTrigger("preExecute");
    model.settings.digestService = &form_.getPKI();
    model.merge().requirePlaces = std::bind_front(RequireXFARowPlaces, std::ref(form_));
    // The test for signed rows stands first, before the move is noted and values that hang on the
    // rows are dropped.
    model.merge().requireMovable
        = [this](XFAFormInstanceManagerImpl& manager, std::size_t from, std::size_t end) {
              RequireXFARowsUnsigned(form_, manager, from, end);
              form_.fields().movedRows().note(manager, from);
              DropValuesOfRows();
              ForgetGoneAutoFillValues(PeluView.findViewDoc(form_.getDocument()));
          };
    // Once for each open document, and not before the person has changed anything.
    if (!model.queues().lockedResult)
        model.queues().lockedResult = [this, isTold = false](
                                          XFANodeImpl& field, const xqString& result) mutable {
            // The flag isTold lives in the function itself, which is why lockedResult isn't
            // replaced by later merges: a new one would tell again. While the form loads, or
            // nobody watches, view is null and the flag stays down, so the note isn't used up.
            const ViewDoc view = isTold || !wasLoadedOnce || !isWatched
                ? nullptr
                : PeluView.findViewDoc(form_.getDocument());
            if (!view || fitsResult(field, result))
                return;
            // Set before the note is shown, so that a calculation that runs meanwhile doesn't
            // bring a second one.
            isTold = true;
            const xqString caption = GetNodeCaptionText(&field);
            CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Locked/Calculation");
            message.replaceCString("%1",
                NewASTextFromXQString(caption.isEmpty() ? field.getText(XFATag::name) : caption));
            ShowNoteText(view, message);
        };
    model.queues().keepsFromToday = std::bind_front(&XFAFormLoading::keepsFromToday, this);
    // Called when the saved state has been applied: what is locked, and the answers that came with
    // the form, can be read from that moment on, before scripts change them.
    model.settings.stateAppliedCallback = [this] {
        form_.permissions().refresh();
        lockedValues_.remember(form_);
        if (keepsAnswers)
            sentAnswers_.remember(*GetXFAFormModel(form_.getAppModel()));
    };
    if (XFADataModelImpl* data = model.getDataModel())
        data->setIgnoreDataDescription(
            PeluView.getBoolPref("FormsPrefs", "IgnoreDataSchema", false));
}

// An amount that came with an answer is that of its own day. A text follows what was entered.
bool XFAFormLoading::keepsFromToday(
    XFANodeImpl& field, const xqString& result, const std::function<std::string()>& calculateAgain)
{
    // Noted even when the result is not kept, because noteChangesSinceSigning has to tell results
    // that follow the day from those that follow entries alone. True as the result of this method
    // means that the field keeps what it has.
    datedResults_.insert(&field);
    const FormInWorkflow* const state = GetFormInWorkflow(form_.getDocument());
    if (!keepsAnswers && !(state && state->getWorkflowState() == WorkflowState::keptResponse))
        return false;
    const xqString present = GetXFARawValueText(field);
    // Only for results that are no amounts: a text such as a summary follows the entries when
    // those have changed since. An amount stays, even when the totals are old.
    if (keepsAnswers && sentAnswers_.areTotalsOld && !readNumericText(result.view())
        && IsOfOtherEntries(present.view(), result.view(), calculateAgain))
        return false;
    const auto amountIn
        = [](const xqString& text) { return readNumericText(text.isEmpty() ? "0" : text.view()); };
    // An empty field counts as 0, so empty beside a result of 25 is missing, while 20 beside 25 is
    // not, and neither is a text.
    const bool isMissing = amountIn(present) == 0.0 && amountIn(result).value_or(0) != 0;
    const CAS::Text name = NewASTextFromXQString(GetXFAKnownName(&field));
    const bool isNoted = std::ranges::any_of(
        valuesOfItsDay_, [&](const XFAOwnValue& known) { return known.field.compare(name) == 0; });
    // For an answer, just a missing amount is noted, and only while nobody watches. For a response
    // kept in a workflow, each difference between the field and today's result is noted. A field
    // comes into the list once, with the value that it keeps.
    if (!isNoted && (keepsAnswers ? isMissing && !isWatched : !IsSameXFAText(present, result)))
        valuesOfItsDay_.push_back({name, NewASTextFromXQString(present)});
    return true;
}

// Where fields stand on the pages, this comes when they have their values.
void XFAFormLoading::tellRowsWithoutPlace()
{
    if (form_.getDocument() && form_.needsDynamicRender(true))
        form_.fields().tellRowsWithoutPlace();
}

void XFAFormLoading::setListening(XFAFormModelImpl& model, bool listens)
{
    // Removed in either case and then added, so that listening twice doesn't make the form hear
    // each change twice.
    const auto set = [&](xqPeerImpl& source) {
        source.removePeer(&form_);
        if (listens)
            source.addPeer(&form_);
    };
    set(model);
    if (XFADataModelImpl* data = model.getDataModel())
        set(data->getDataWindow());
}

// The order carries this method: the data are merged, values of other programs are taken, and what
// the person should hear is noted, all before the initialize scripts run. After them, lists get
// their items back and choices are followed. A step moved across runInitializeEvents would compare
// with, or overwrite, what scripts have set.
void XFAFormLoading::merge(XFAFormModelImpl& model)
{
    XFAFieldMirror& fields = form_.fields();
    // True for the first loading of the document alone. Imports and later merges skip the
    // comparison with what other programs have left, since by then the fields are this form's own.
    const bool isOpening = form_.isLoading && !wasLoadedOnce;
    model.state().restoresUse = isOpening;
    model.state().keepsPages = isOpening && !form_.needsDynamicRender(true);
    model.state().dataOrigin = !isImporting ? XFAFormState::Origin::form
        : keepsAnswers                      ? XFAFormState::Origin::answer
                                            : XFAFormState::Origin::file;
    const bool isStill
        = DigSigPrivHFT && DigSigPrivHFT.isDynamicContentSuppressed(form_.getDocument());
    model.state().restoresOutdated = isStill;
    // The initialize scripts are held back here and run further down, when values from the fields
    // are in the data, so that they see those.
    model.doMerge({.createsData = form_.adjustsData,
        .runsInitialize = false,
        .restoresState = true,
        .forcesRestore = isRestoring || isStill});
    CompleteShortXFAValues(model, isOpening ? form_.getDocument() : nullptr);
    // Where the fields stand on fixed pages, former entries are just searched for what has lost
    // its row. Otherwise they are also carried over into the new form.
    const bool areOnPages = isOpening && !form_.usesZazoFormLayout();
    if (const XFANode outdated = model.state().outdatedForm)
        entriesWithoutRow_ = areOnPages ? FindXFAEntriesWithoutRow(model, *outdated)
                                        : KeepFormerXFAEntries(model, *outdated);
    // Before anything is taken from the fields below, so that the comparison with the signed state
    // sees the file as it came.
    if (isOpening && isWatched && HasSignedField(form_.getDocument()))
        changesSinceSigned_ = FindXFAChangesSinceSigned(form_, model);
    if (const XFANode outdated = model.state().outdatedForm; isOpening && outdated)
        KeepFormerXFAParts(model, *outdated);
    if (model.state().keepsPages)
        ShowXFAPartsOnPages(form_.getDocument(), model);
    std::optional<XFATypedElsewhere> typed;
    if (isOpening)
        typed.emplace(form_.getDocument(), model);
    std::vector<XFANode> shownParts;
    if (isOpening && model.state().isAsSaved() != true)
        shownParts = ShowFilledXFAParts(model, true);
    else if (isImporting)
        shownParts = ShowFilledXFAParts(model);
    fields.collectChangedItemFields();
    // The callback of an earlier merge would work with values from before. takeOwnValues sets a
    // new one where it is called.
    model.state().pageMadeCallback = nullptr;
    // isAsSaved() is an optional, and the tests in this method differ: == false asks for a known
    // no, != true takes in the unknown as well, and !isAsSaved() is true when nothing is known.
    if (isOpening)
        sentAnswers_.areTotalsOld |= model.state().isAsSaved() == false;
    FilledData taken;
    if (isOpening && !form_.usesZazoFormLayout())
        taken = takeOwnValues(model);
    // Others may have left out what the form was saved with, since they have no use for it.
    mayHaveCorrections_ = typed
        && (typed->mayHaveCorrected()
            || (!model.state().isAsSaved()
                && FormerRevision::hasDataOfThisProgram(form_.getDocument())));
    const bool hasOtherChoices = typed && typed->mayHaveOtherChoices();
    if (typed) {
        if (!model.state().isAsSaved())
            RestoreSavedXFACorrections(form_.getDocument(), model);
        // After the saved corrections are back, so that these count as known and aren't reported
        // as newly made elsewhere.
        keepCorrections(model, *typed);
        const XFAShownValues values
            = ReadXFAShownValues(model, std::bind_front(&XFATypedElsewhere::notationOf, &*typed));
        std::ranges::move(values.listUncertain(), std::back_inserter(uncertainAmounts));
        // A value read anew in a locked field would be undone by the copy that was made before, so
        // the copy is renewed.
        if (std::ranges::any_of(
                values.read, [this](const XFANode& read) { return isLockedMeanwhile(read); }))
            lockedValues_.remember(form_);
    }
    if (keepsAnswers && isOpening) // otherwise the layout has calculated already
        sentAnswers_.remember(model); // with these
    // Noted when the fields' values are in and before scripts run. recalculateMerged hands this
    // list to noteChangesSinceSigning, which compares it with the results.
    if (isOpening)
        signedValues_ = listSignedValues(model);
    if (isWatched && !keepsAnswers && (isOpening || isImporting))
        enteredValues_ = ListXFAEnteredValues(model, typed ? &*typed : nullptr);
    if (isOpening && isWatched && HasSignedField(form_.getDocument()))
        signedLooks_ = XFASignedLooks{model, form_.needsDynamicRender(true)};
    // With a layout, the fields just listen. Without one, a later merge exchanges values with
    // them, but the first one, or one that restores, shows everything. The widgets of parts shown
    // above follow after this.
    fields.syncFields(form_.rendering().getLayout() ? XFAFieldSync::listen
            : wasLoadedOnce && !isRestoring         ? XFAFieldSync::exchange
                                                    : XFAFieldSync::showAll);
    ShowXFAWidgets(shownParts);
    if (XFAFormLayout* const layout = form_.rendering().getLayout();
        layout && !shownParts.empty() && HasOwnXFAPages(form_.getDocument()))
        layout->haveContentsChanged = true;
    if (isOpening)
        drawWhatOthersLeft();
    // The values before the scripts. If a field with a date from elsewhere still has the same text
    // in followChoices, no script has replaced it, and it counts as given.
    OtherDates dates;
    for (const XFANode& field : typed&& model.state().isAsSaved() == false
            ? XFAFormNodes{model}.getFields()
            : std::vector<XFANode>{})
        if (typed->hasOtherDate(*field))
            dates.emplace(field.get(), GetXFARawValueText(*field));
    model.runInitializeEvents();
    // A browser goes on to show the item that was chosen here.
    const auto mayBeOfOtherChoice = [&](XFANodeImpl& list) {
        // A list is restored if it is empty or its data differ from what was saved. One whose
        // choice is unchanged keeps the items that the scripts have just given it.
        return hasOtherChoices
            && (GetXFARawValueText(list).isEmpty() || !typed->hasDataAsSaved(list));
    };
    if (isOpening)
        for (const XFANode& list : model.state().restoreLists(mayBeOfOtherChoice))
            fields.syncChoiceListItems(*list, true);
    if (typed)
        followChoices(model, *typed, taken, dates);
}

void XFAFormLoading::followChoices(XFAFormModelImpl& model, const XFATypedElsewhere& typed,
    const FilledData& taken, const OtherDates& dates)
{
    const std::optional<bool> isAsSaved = model.state().isAsSaved();
    // With data as they were saved and nothing taken from the fields, no choice can have been made
    // elsewhere. A form signed by others isn't changed to follow one.
    if ((isAsSaved == true && taken.empty()) || IsSignedByOthers(form_.getDocument()))
        return;
    // True as soon as the state of the data is known at all, be it yes or no. Otherwise isGiven
    // may still raise it while FollowXFAChoices asks, which is why it is captured by reference and
    // read only after that call.
    bool isOfOthers = isAsSaved || !taken.empty() || typed.mayHaveCorrected();
    // The maker of a new form may have chosen something, too, and set what he wants beside it.
    const auto isGiven = [&](XFANodeImpl& field) {
        const XFADataNodeImpl* const data = GetXFABoundData(&field);
        if (!data)
            return false;
        const auto date = dates.find(&field);
        if (taken.contains(data) || typed.hasOtherData(field)
            || (date != dates.end() && date->second == GetXFARawValueText(field)))
            return isOfOthers = true;
        // For a form without a known state: a value that the merge has not filled in, and that
        // differs from its design, was chosen by somebody. A design with "A" and data with "B"
        // makes the field given; "A" in both does not.
        XFANodeImpl* const design = static_cast<XFAProtoableNodeImpl&>(field).getProto();
        return !isAsSaved && !model.merge().hasFilled(*data) && design
            && GetXFARawValueText(*design) != GetXFARawValueText(field);
    };
    if (keepsAnswers) {
        sentAnswers_.putRowsBack();
        sentAnswers_.restore(false);
    }
    XFAGivenEntries given{isGiven};
    given.mayBringRows = taken.empty() && !typed.mayHaveAny();
    // No trace of another program was found, so the data are taken as whole: what they name stays
    // as it is, and they replace what the form had.
    if (!isAsSaved && given.mayBringRows) { // the maker's own data are whole
        given.isNamed = isInData;
        given.replaceAll = true;
    }
    XFASetByChoices choices = FollowXFAChoices(form_, model, given);
    // Scripts may have removed a row that is then made again. The watch has to move to the new
    // node, or it would follow one that is no longer in the form.
    for (XFAEnteredValue& entered : enteredValues_)
        if (const auto again = choices.renewed.find(entered.field.get());
            again != choices.renewed.end())
            entered.field = again->second;
    // The number of rows now follows the choices. Without this, putRowsBack in keepSentAnswers
    // would bring back the number from the answer.
    for (const XFANode& manager : choices.ofRows)
        sentAnswers_.leaveRows(*manager);
    if (isAsSaved || keepsAnswers)
        noteBesideChoices(choices.kept);
    // Stands after the note of kept amounts, because isEmpty doesn't look at those: choices can
    // leave amounts beside them without setting anything.
    if (choices.isEmpty() || !form_.getDocument())
        return;
    if (XFAFormLayout* const layout = form_.rendering().getLayout();
        layout && !choices.ofRows.empty() && HasOwnXFAPages(form_.getDocument()))
        layout->haveContentsChanged = true;
    areChangesInCopies_ = true;
    saveWithForm(form_.getDocument());
    for (const XFANode& field : choices.set) {
        // The remembered answer gets the new value, or keepSentAnswers would restore the former
        // one after the calculations. The field also leaves the watched entries, since it now has
        // what scripts set and nobody's entry.
        sentAnswers_.replace(*field);
        std::erase_if(
            enteredValues_, [&](const XFAEnteredValue& old) { return old.field == field; });
        if (isWatched && isOfOthers)
            setByChoices_.push_back(knownValueOf(*field));
    }
}

void XFAFormLoading::noteBesideChoices(const std::vector<XFANode>& fields)
{
    // Emptied first: each call replaces the list, so that it speaks of the latest choices alone.
    besideChoices.clear();
    for (const XFANode& field : fields)
        besideChoices.push_back(knownValueOf(*field));
}

// What followChoices does for the opening, for data that come later. It tells the person nothing
// of what was set and marks no change to be saved; both are left to the caller, who gets the
// choices back.
XFASetByChoices XFAFormLoading::followData(const XFAGivenEntries& given)
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    if (!model || IsSignedByOthers(form_.getDocument()))
        return {};
    XFASetByChoices choices = FollowXFAChoices(form_, *model, given);
    if (XFAFormLayout* const layout = form_.getDocument() ? form_.rendering().getLayout() : nullptr;
        layout && !choices.ofRows.empty() && HasOwnXFAPages(form_.getDocument()))
        layout->haveContentsChanged = true;
    for (const XFANode& manager : choices.ofRows)
        sentAnswers_.leaveRows(*manager);
    if (keepsAnswers)
        noteBesideChoices(choices.kept);
    for (const XFANode& field : choices.set)
        sentAnswers_.replace(*field);
    return choices;
}

XFASetByChoices XFAFormLoading::followFields(const std::set<const XFANodeImpl*>& given)
{
    // A field that was given empty is named but not given: no script fills it, yet nothing follows
    // from it either. A field outside the set is neither, and may be set.
    const auto isNamed = [&](XFANodeImpl& field) { return given.contains(&field); };
    const auto isGiven = [&](XFANodeImpl& field) {
        return isNamed(field) && !GetXFARawValueText(field).isEmpty();
    };
    return followData({isGiven, isNamed});
}

// And not made by the merge.
bool XFAFormLoading::isInData(XFANodeImpl& field)
{
    const XFADataNodeImpl* const data = GetXFABoundData(&field);
    return data && !XFAFormModelImpl::require(field).merge().hasFilled(*data);
}

XFASetByChoices XFAFormLoading::followReplacedData()
{
    const auto isGiven = [&](XFANodeImpl& field) {
        return isInData(field) && !GetXFARawValueText(field).isEmpty();
    };
    // Differs from followFields in the last value, replaceAll: fields are judged by whether the
    // data have them, and these data stand in the place of the former ones.
    return followData({isGiven, isInData, true});
}

// Goes through the fields once and sorts results that others have written: into
// forbiddenCorrections_, into corrections_ when they may stay, or into resultsOfData_ when the
// data alone say them. The marks of corrections are set whether or not anybody watches, since the
// calculations after this depend on them; just the lists are for the person.
void XFAFormLoading::keepCorrections(XFAFormModelImpl& model, const XFATypedElsewhere& typed)
{
    const XFAFormNodes nodes(model);
    const PDDoc document = form_.getDocument();
    const bool isSigned = HasSignedField(document);
    // No field of the document notes what the data of a live form said when it was saved.
    const bool haveOthersWrittenResults = form_.needsDynamicRender(true)
        && model.state().isAsSaved() == false && model.state().haveResultsChanged();
    const auto isWrittenResult = [&](XFANodeImpl& node) {
        return haveOthersWrittenResults
            ? IsXFACalculated(node) && GetXFABoundData(&node) && !GetXFARawValueText(node).isEmpty()
            : IsXFAResultChangedInData(document, model, node);
    };
    const auto findForbidden = [&](const XFANode& node) -> xqString {
        if (!isSigned)
            return typed.findForbiddenCorrection(*node);
        // Who has signed the form hears of all in its data that it has calculated again.
        return IsXFACalculated(*node) && !MayCorrectXFAResult(*node) && !isLockedMeanwhile(node)
            ? FindXFAResultTypedElsewhere(document, model, *node)
            : xqString();
    };
    // takeOwnValues has listed some of these with the full text that was typed. They are found by
    // path here, so that the same field doesn't come in again with the amount alone.
    std::set<std::string> known; // with all their words
    for (const XFAOwnValue& own : forbiddenCorrections_)
        known.insert(own.field.utf8());
    for (const XFANode& node : nodes.getFields()) {
        const xqString text = isWatched ? findForbidden(node) : xqString();
        if (const CAS::Text name = NewASTextFromXQString(node->getSOMExpression(&model));
            !text.isEmpty() && !known.contains(name.utf8()))
            forbiddenCorrections_.push_back({name, NewASTextFromXQString(text)});
        if (!IsXFAResultOverridden(*node) && typed.hasCorrected(*node)) {
            MarkXFAEntry(*node);
            if (isWatched)
                corrections_.push_back(ownValueOf(model, *node));
        } else if (isWatched && !isSigned && text.isEmpty() && isWrittenResult(*node)) {
            // Noted with what the data say now. tellOfValuesGivenUp drops it if the calculation
            // comes to the same, so only a result that has changed is told.
            resultsOfData_.push_back(ownValueOf(model, *node));
        }
    }
}

// Another program may have drawn anything on the pages, or nothing, and a bad download have cut off
// what was drawn. Some say so in the form; and whoever checks a signature of the data takes what
// the pages show for signed. Only the form knows what each widget shows: the part of a long text,
// the symbol of a value. What a signature of the whole document covers stays.
void XFAFormLoading::drawWhatOthersLeft()
{
    const PDDoc document = form_.getDocument();
    const bool needsAppearances = FormNeedsAppearances(PDModel.getCosDoc(document))
        || PDModel.getDocFlags(document) & docHasHoles;
    // Nothing is drawn anew in a document with a signed field. In others it takes a reason: the
    // form asks for it, parts of the file are missing, or the data are signed.
    if (HasSignedField(document) || (!needsAppearances && !hasSignedData(*form_.getAppModel())))
        return;
    const DocFlagsGuard openingIsNoChange{document};
    // The request is taken out because it is met here or by the layout; left in, it would ask for
    // the same work again at the next opening. The guard above keeps this from counting as a
    // change by the person.
    if (needsAppearances)
        Cos.removeDictEntry(GetFormDict(PDModel.getCosDoc(document)), "NeedAppearances"_atom);
    if (form_.needsDynamicRender(true))
        return;
    if (XFAFormLayout* const layout = form_.rendering().getLayout();
        layout && HasOwnXFAPages(document)) {
        // The layout writes these pages itself, so marking its contents is enough, and going
        // through the single fields would do the work twice.
        layout->haveContentsChanged = true;
        return;
    }
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        const XFANode node = form_.fields().findFormNodeForField(*field);
        // When the form asked for it, each field is drawn, even one without a node in the form.
        // When only the data are signed, fields that show none of them are left alone.
        if (needsAppearances || (node && HasXFAFieldData(*node))) {
            field->regenerateAppearances({}, false);
            // Boxes and radio buttons choose among several looks by a state, which has to fit the
            // looks that were just made.
            if (auto* buttons = dynamic_cast<CChkBxBasedField*>(field))
                buttons->refreshAppearanceStates();
        }
        return true;
    });
}

// With an empty record in place of the one that can't be merged. The document's fields go on
// showing what the file has.
void XFAFormLoading::mergeWithoutData(XFAFormModelImpl& model)
{
    // Set before the record is emptied, so that the emptying isn't taken for a change of the
    // stored data. forgetOwnChanges relies on it.
    keepsStoredData = true;
    model.state().pageMadeCallback = nullptr;
    // The children are removed from a snapshot, since removing them from the list that is being
    // walked would upset the walk. Just the first record is emptied.
    if (XFADataModelImpl* data = model.getDataModel(); data && data->getDataWindow().isDefined())
        if (const XFANode record = data->getDataWindow().getRecord(0))
            for (const XFANode& child : record->children().snapshot())
                child->remove();
    model.doMerge({.createsData = form_.adjustsData, .runsInitialize = !wasLoadedOnce});
    form_.fields().syncFields(XFAFieldSync::listen);
}

// Pairs of node and value for fields with data, in a signed document that somebody watches, and an
// empty list otherwise. An empty list makes noteChangesSinceSigning and watchSignedValues do
// nothing.
XFAFormLoading::SignedValues XFAFormLoading::listSignedValues(XFAFormModelImpl& model) const
{
    SignedValues values;
    const PDDoc document = form_.getDocument();
    if (!isWatched || !document || !HasSignedField(document))
        return values;
    // A total that a browser has lost from the data is still what the pages say.
    const auto shownTotal = [&](const XFANode& node) -> xqString {
        XFAFieldImpl* const total = IsXFACalculated(*node) ? AsXFAField(node) : nullptr;
        CPDField* const field = total ? FindFieldByName(GetAllFields(document, true),
                                    NewFormStringFromXQString(node->getSOMExpression(&model)))
                                      : nullptr;
        // Read only from a field that holds a value saved by the form, since another text in it
        // would not be the total that was signed.
        return field && HoldsSavedXFAValue(*field)
            ? ReadXFATypedAmount(*total, XQStringFromFormString(GetWholeValue(*field)))
            : xqString();
    };
    const XFAFormNodes nodes{model};
    for (const XFANode& node : nodes.getFields())
        if (GetXFABoundData(node.get())) {
            const xqString value = GetXFARawValueText(*node);
            values.emplace_back(node, value.isEmpty() ? shownTotal(node) : value);
        }
    return values;
}

// Who has filled in a signed form without its scripts has left the results of before, and they may
// put today's date where somebody has signed without any. A copy gets the amounts as they are now,
// and the texts that follow from entries alone; dates that somebody has signed stay in it. A form
// that its author has certified blank is to be filled in, and has no date yet that anybody relies
// on.
void XFAFormLoading::noteChangesSinceSigning(const SignedValues& before)
{
    const PDDoc document = form_.getDocument();
    // Decides how much is told: with a signature of others, fields filled since are told too, and
    // changed texts in any case. Without one, texts are told only if some entry was filled in and
    // still stands, which means that the form wasn't blank.
    const bool tellsWhatIsFilled = !before.empty() && IsSignedByOthers(document);
    const auto isAnswer = [](const auto& each) {
        const auto& [node, value] = each;
        return node->getModel() && !value.isEmpty() && !IsXFACalculated(*node)
            && IsSameXFAText(value, GetXFARawValueText(*node)) && !IsXFAFieldUnfilled(*node);
    };
    const bool tellsTexts = tellsWhatIsFilled || std::ranges::any_of(before, isAnswer);
    bool isAnyOld = false;
    for (const auto& [node, value] : before) {
        // A node without a model has left the form, for example with a removed row, and has no
        // value to compare.
        if (!node->getModel())
            continue;
        const xqString now = GetXFARawValueText(*node);
        const auto note = [&](std::vector<XFAOwnValue>& values, const xqString& text) {
            values.push_back(
                {NewASTextFromXQString(GetXFAKnownName(node.get())), NewASTextFromXQString(text)});
        };
        // Amounts are judged by fitsResult and the rest by its text. 100 before and 120 now is
        // old; "Ann" and "Bob" is not old, but other.
        const bool isOld = !fitsResult(*node, value);
        const bool isOther = !IsSameXFAText(value, now) && !IsSameXFAValue(*node, value, now);
        const bool isOfEntries = IsXFACalculated(*node) && !datedResults_.contains(node.get());
        // Under a signature of others, a text that depends on the day doesn't make the pages old,
        // because the signed date should stay in copies. An amount that no longer fits does so in
        // any case.
        isAnyOld |= isOld || (isOther && (isOfEntries || !tellsWhatIsFilled));
        // A value that was there before goes into oldResults_ as it was. One that was empty goes
        // into filledSince_ as it is now, unless it is 0, which a sum of nothing gives without
        // anybody's doing.
        if (!value.isEmpty() && (isOld || (isOther && tellsTexts)))
            note(oldResults_, value);
        else if (tellsWhatIsFilled && value.isEmpty() && !now.isEmpty()
            && readNumericText(now.view()) != 0.0)
            note(filledSince_, now);
    }
    datedResults_.clear();
    areChangesInCopies_ |= isAnyOld;
    if (isAnyOld)
        saveWithForm(document);
}

void XFAFormLoading::recalculateMerged(XFAFormModelImpl& model, bool all, bool tests)
{
    // Holds back the events until the method is done, so that they meet the final values and not
    // those between two rounds of calculation.
    const XFAEventDispatch::Hold hold(form_.events());
    const auto validation
        = model.areValidationsEnabled() ? NewXFAValidation(form_, XFATests::scriptsAlone) : nullptr;
    // The script tests stay off when the data could not be merged; they would complain of entries
    // that are merely missing.
    if (validation)
        validation->scriptTestEnabled &= tests;
    // Taken out of the state, so that the former form is used for this calculation and not again
    // by a later one.
    const XFANode outdated = std::exchange(model.state().outdatedForm, nullptr);
    std::optional<XFAReplacedValues> replaced;
    const PDDoc document = form_.getDocument();
    const bool isUncertain = !outdated && std::exchange(mayHaveCorrections_, false);
    // Has to exist before the calculations run, because the two functions below take from it what
    // these have replaced.
    if (outdated || isUncertain)
        replaced.emplace();
    model.runCalculations(all, validation.get());
    if (isUncertain && form_.getDocument()) {
        const std::vector<XFANode> kept
            = KeepUncertainXFACorrections(document, model, *replaced, isWatched);
        if (isWatched)
            for (const XFANode& node : kept)
                corrections_.push_back(ownValueOf(model, *node));
        // A second round, since other results depend on what was put back. If a line calculated as
        // 100 is set back to a corrected 90, a sum over it has to go down by 10 as well.
        if (!kept.empty())
            model.runCalculations(false, validation.get());
    }
    if (outdated && form_.getDocument()
        && KeepFormerXFACorrections(form_.getDocument(), model, *outdated, *replaced))
        model.runCalculations(false, validation.get());
    if (keepsAnswers)
        keepSentAnswers();
    // After the sent answers are back, or their values would look like changes since the
    // signature. The list is used up, so later calculations compare nothing.
    if (form_.getDocument())
        noteChangesSinceSigning(std::exchange(signedValues_, {}));
    if (tests && form_.getDocument())
        noteBarcodesWithoutSymbol(model);
    if (XFANodeImpl* const root = model.getFormRoot())
        model.state().noteFirstUse(*root);
    // Only at the first opening of unchanged data do the fields get back how they were used when
    // the form was saved; otherwise the scripts have just decided that for other entries.
    if (form_.isLoading && !wasLoadedOnce && model.state().isAsSaved() == true) {
        model.state().restoreLaterUse();
        ShowXFAPartsAsSaved(model);
    }
}

// What was left empty is calculated from them. No answer is due any more: prices and dates may be
// others today.
void XFAFormLoading::keepSentAnswers()
{
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel());
    // Called twice. The first puts the answers in place and drops their pending calculations, so
    // that the run between fills in just what was empty. The second puts back what that run has
    // changed after all, and leaves nothing due.
    const auto restore = [&] {
        sentAnswers_.restore(true);
        model->queues().dropCalculations(
            [this](const XFANodeImpl& field) { return sentAnswers_.has(field); });
    };
    if (!model)
        return;
    const XFAEventDispatch::Hold hold(form_.events());
    const auto validation = model->areValidationsEnabled()
        ? NewXFAValidation(form_, XFATests::scriptsAlone)
        : nullptr;
    // Before the values, which need their rows.
    sentAnswers_.putRowsBack();
    restore();
    model->runCalculations(false, validation.get());
    restore();
}

void XFAFormLoading::followNewData()
{
    // The form's own notes of changes tell only the first, which may have been one of its loading.
    PDModel.setDocFlags(form_.getDocument(), docModified);
    // Both are set before postLoad: these data are the form's own now and no longer those stored
    // in the file, and a merge is due.
    keepsStoredData = false;
    isMergePending = true;
    postLoad(false);
    if (!form_.getDocument())
        return;
    if (!form_.getFormModel())
        ShowNewValues(form_);
    ForgetGoneAutoFillValues(PeluView.findViewDoc(form_.getDocument()));
    if (HasOwnXFAPages(form_.getDocument())) // they have as much room as the former texts took
        if (XFAFormLayout* const layout = form_.rendering().getLayout())
            layout->haveContentsChanged = true;
    // After the merge and the new values, for the fields that the steps before have not written.
    // The changes are applied last, when fields and data agree.
    form_.fields().syncUnwrittenFields();
    form_.applyDataChanges(false);
}

// For a model that has been merged already by somebody else: it does the second half of
// mergeFormData, from the fields on. Since the rows may all have moved, they are noted as a whole
// before the fields are matched again.
void XFAFormLoading::followMerge()
{
    const xqRef<piDocumentContext> held(&form_);
    const XFAFormModel model = GetXFAFormModel(form_.getAppModel(), true);
    isMergePending = false;
    form_.fields().movedRows().noteAll();
    // Set before the call, so that the fields are matched anew with the nodes of the merge and
    // then show their values.
    form_.fields().isSyncPending = true;
    form_.fields().syncFields(XFAFieldSync::showAll);
    // Before the calculations, as in mergeFormData, so that results are made from the locked
    // values.
    lockedValues_.keep(form_);
    recalculateMerged(*model, true, true);
    if (!form_.getDocument())
        return;
    if (form_.isInteractiveForm())
        if (XFAFormLayout* layout = form_.rendering().getLayout())
            layout->requestFullRelayout();
    form_.events().reportModelErrors();
    tellRowsWithoutPlace();
    form_.applyDataChanges(false);
}
