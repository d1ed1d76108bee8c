/*
 * Fills answers into emptied copies of a form, to see what the form makes of them: which values
 * find no place, which are uncertain and what the totals come to. BlankForm makes such a copy once
 * and saves it, and whatever fills or calculates it opens that file anew, so nothing is left of
 * the answer before. Data goes in through the fields or through XFA's own data, as the form and
 * the kind of file decide. WholeForms keeps several such copies, made from responses and from PDFs
 * beside the data set, and picks the one whose fields and fixed values suit an answer.
 */
#include "forms/document/workflow/datasets/blank_form.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/xfa_choices.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/author_values.h"
#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/removing_answers.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/datasets/undecided_entries.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/missing_rows.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/empty_trial.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/portfolios.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

namespace {

void removeAllBut(CosObj dictionary, std::initializer_list<Atom> kept)
{
    // The keys are collected first and removed afterwards, so that the dictionary doesn't change
    // while it is being enumerated.
    std::vector<Atom> others;
    Cos.enumerateEntries(dictionary, hostCallback<[](CosObj key, CosObj, void* list) {
        static_cast<std::vector<Atom>*>(list)->push_back(Cos.getNameAtom(key));
        return true;
    }>(),
        &others);
    for (const Atom key : others)
        if (std::ranges::find(kept, key) == kept.end())
            Cos.removeDictEntry(dictionary, key);
}

void keepValuesAlone(CosObj fields, int depth)
{
    // The limit also ends a loop of Kids that lead back to their parent. The first level has depth
    // 0, and each field goes one deeper even without Kids: a hundred levels pass, and a field in
    // the next raises errBadForm.
    constexpr int deepestField = 100;
    if (depth > deepestField)
        raiseHostError(errBadForm);
    for (std::int32_t i = 0; IsArray(fields) && i < Cos.getArrayLength(fields); ++i) {
        const CosObj field = Cos.getArrayItem(fields, i);
        if (!IsDict(field))
            continue;
        // What else a field in FDF may bring along, such as flags or actions, doesn't reach the
        // import.
        removeAllBut(field, {"T"_atom, "V"_atom, "RV"_atom, "Kids"_atom});
        keepValuesAlone(Cos.getDictEntry(field, "Kids"_atom), depth + 1);
    }
}

// Other programs write amounts and dates into data as people have typed them.
void readShownValues(PDDoc form)
{
    const xqRef context{FindDocumentContext(form, true)};
    const XFAFormModel model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (!model)
        return;
    const XFAShownValues values = ReadXFAShownValues(*model);
    context->loading().uncertainAmounts = values.listUncertain();
    // followReplacedData() stands first so that it is called even where values have been read.
    // Without replaced data and without such values nothing has changed, and the form isn't
    // calculated again.
    if (!context->loading().followReplacedData().isEmpty() || !values.read.empty())
        RecalculateReturnedForm(form, {});
}

// People export it of an XFA form with viewers that know fields alone.
bool isXFDF(const CAS::Path& data)
{
    return GetInputKind(data) == InputKind::xfdf;
}

// Those drawn live have none.
bool hasFields(PDDoc form)
{
    CPDFieldTree* const fields = GetAllFields(form, true);
    return fields && fields->getTerminalField(0);
}

std::set<CAS::Text, TextOrder> listTotals(
    PDDoc form, const std::function<bool(const FieldAdaptor&)>& isWanted)
{
    std::set<CAS::Text, TextOrder> totals;
    for (const FieldAdaptor& field : CollectDataObjects(form))
        if (field.isCalculated() && isWanted(field))
            totals.insert(GetDataName(field));
    return totals;
}

SharedFDF readValues(const CAS::Path& data)
{
    SharedFDF values = OwnedFDF{XFA.convertXMLFileToPDFTree(data.fileSystem(), data.handle())};
    if (!values)
        raiseHostError(errGeneral);
    const CosObj fdf = RequireFDFDict(values.get());
    // Other entries of the FDF dictionary, such as scripts or annotations, go before anything is
    // imported.
    removeAllBut(fdf, {"Fields"_atom});
    keepValuesAlone(Cos.getDictEntry(fdf, "Fields"_atom), 0);
    return values;
}

bool isOfFields(PDDoc form, const CAS::Path& data)
{
    // XFDF goes by field names, so even an XFA form takes it through its fields if it has any.
    // Other data for an XFA form goes into its data.
    return !XFA.isXFADocument(form) || (isXFDF(data) && hasFields(form));
}

// Into a form that has come to life.
void importXFAData(PDDoc form, const CAS::Path& data, bool hasOldTotals)
{
    const xqRef context{FindDocumentContext(form, true)};
    // This has to be said before the import, as the data is merged there.
    if (context && hasOldTotals)
        context->loading().replaceSentTotals();
    if (!ImportXMLDataIntoDoc(nullptr, form, data))
        raiseHostError(errGeneral);
    readShownValues(form);
}

FilledInData fillInXFA(PDDoc form, const CAS::Path& data, bool hasOldTotals)
{
    LoadReturnedForm(form);
    // The report has to exist before the import that it is asked about afterwards.
    const XFAImportReport report{form};
    importXFAData(form, data, hasOldTotals);
    FilledInData filledIn;
    const std::vector<XFAOwnValue> unused = report.findUnused();
    const xqRef context{FindDocumentContext(form, true)};
    XFAFormModelImpl* const model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (unused.empty() || !model)
        return filledIn;
    filledIn.leftOut = MakeUIStringTextByKey("$$$/Dialogs/ImportData/Unused");
    filledIn.leftOut.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(unused)));
    // A calculated field is the form's own total if the merge has filled its data value, rather
    // than the file.
    filledIn.ownTotals = listTotals(form, [&](const FieldAdaptor& total) {
        const XFANodeImpl* const value = GetXFABoundData(total.getXFANode().get());
        return value && model->merge().hasFilled(*value);
    });
    const XFAFormNodes nodes{*model};
    const auto isFromData = [&](const XFANode& field) {
        const XFANodeImpl* const value = GetXFABoundData(field.get());
        return value && !model->merge().hasFilled(*value) && !GetXFARawValueText(*field).isEmpty();
    };
    // More values without a place than fields filled from the file mean another form: 5 unused
    // against 4 filled do, 4 against 4 don't. Both counts are signed, so they compare as they are.
    filledIn.isOfOtherForm
        = std::ssize(unused) > std::ranges::count_if(nodes.getFields(), isFromData);
    return filledIn;
}

// Without a window, rows that people have added have no fields in the document. Answers with the
// values that have no place in any either.
std::vector<XFAOwnValue> fillInRows(PDDoc form, std::vector<XFAOwnValue> values)
{
    const xqRef context{FindDocumentContext(form, true)};
    XFAFormModelImpl* const model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (!model || values.empty())
        return values;
    std::vector<FormString> names;
    for (const XFAOwnValue& each : values)
        names.push_back(FormString::fromText(each.field.handle()));
    // The rows are made before the nodes are listed, or the names in them would not be found
    // below.
    MakeMissingRows(*context, names);
    const XFAFormNodes nodes{*model};
    std::set<const XFANodeImpl*> given;
    // What stays in the list goes back to the caller: names without a node, list boxes and values
    // that the field has refused.
    std::erase_if(values, [&](const XFAOwnValue& each) {
        const XFANode node = nodes.find(each.field.utf8());
        const bool isList = node && FieldAdaptor{node}.getKind() == FieldAdaptor::Kind::listBox;
        if (!node || isList)
            return false;
        given.insert(node.get());
        // A calculated field counts as placed without being written to, since the form is
        // calculated again below.
        return IsXFACalculated(*node) || SetXFAAnswer(*node, xqString{each.value.utf8()});
    });
    // The fields have to be announced before the calculation that follows from them.
    context->loading().followFields(given);
    RecalculateReturnedForm(form, {});
    return values;
}

// What an order comes to is no fee for a course, though both may be called "Total". Nor has anybody
// there seen what the form begins with.
std::vector<XFAOwnValue> takeOutTotals(PDDoc form, const std::vector<XFAOwnValue>& begun)
{
    std::vector<XFAOwnValue> totals;
    // What the form began with is emptied without being reported. Only the totals below are handed
    // back, for the caller to list as lost.
    for (const XFAOwnValue& each : begun)
        if (CPDField* const field
            = FindFieldByName(GetAllFields(form, true), FormString::fromText(each.field.handle())))
            SetGivenTexts(*field, {FormString{}});
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        if (FieldAdaptor{*field}.isCalculated() && !IsBlankValue(field->getEntry("V"_atom))) {
            // The value is read before the next line empties the field.
            totals.push_back({field->getFullName().toText(), GetToldValue(*field)});
            SetGivenTexts(*field, {FormString{}});
        }
        return true;
    });
    return totals;
}

// Who has chosen something that this form doesn't know hasn't chosen what it begins with.
void emptyChoice(CPDField* field)
{
    // A search that has found nothing may be passed on as it is: null has no type and is left
    // alone, like text fields.
    const Atom type = field ? field->getType() : Atom::none;
    if (type == "ComboBox"_atom || type == "CheckBox"_atom || type == "RadioButton"_atom)
        SetGivenTexts(*field, {});
}

FilledInData fillInFields(PDDoc form, const CAS::Path& data)
{
    ImportMisfits misfits;
    {
        // The block ends asSent before LoadReturnedForm(), so it covers the import and the emptied
        // choices alone.
        const KeptAnswers asSent{form};
        ImportFDFIntoDoc(nullptr, form, readValues(data), {.misfits = &misfits});
        for (const XFAOwnValue& choice : misfits.getRefused())
            emptyChoice(FindFieldByName(
                GetAllFields(form, true), FormString::fromText(choice.field.handle())));
    }
    // The blank fields are noted between the import and LoadReturnedForm(). A calculated field
    // among them that has a total later wasn't sent one, so that total is the form's own.
    std::set<CAS::Text, TextOrder> empty;
    if (misfits.lacksFields())
        GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
            if (IsBlankValue(field->getEntry("V"_atom)))
                empty.insert(field->getFullName().toText());
            return true;
        });
    // Counted before takeLost() hands the lost values over. With 2 answered and 5 lost this is 7.
    // If the added rows take none of the 5, 7 - 5 = 2 have a field, and 5 > 2 means another form.
    // If they take 3, 2 stay lost against 5 with a field, and the form is the same.
    std::size_t countWithField = misfits.countAnswered() + misfits.getLost().size();
    LoadReturnedForm(form); // an XFA form takes from its fields what its data don't say
    for (XFAOwnValue& value : fillInRows(form, misfits.takeLost()))
        misfits.addLost(std::move(value));
    countWithField -= misfits.getLost().size();
    const bool isOfOtherForm = misfits.getLost().size() > countWithField;
    // The totals are added to the lost values only after the comparison, which they would
    // otherwise shift.
    if (isOfOtherForm)
        for (XFAOwnValue& total : takeOutTotals(form, misfits.listKept()))
            misfits.addLost(std::move(total));
    // Described last, so that the rows filled in and the totals taken out are accounted for.
    FilledInData filledIn{.leftOut = misfits.describeLeftOut(),
        .shared = misfits.getShared(),
        .uncertain = misfits.getUncertain(),
        .begun = HasXFAForm(form) ? std::vector<XFAOwnValue>{} : misfits.listKept()};
    filledIn.isWhole = filledIn.leftOut.isEmpty();
    filledIn.isOfOtherForm = isOfOtherForm;
    if (misfits.lacksFields())
        filledIn.ownTotals = listTotals(
            form, [&](const FieldAdaptor& total) { return empty.contains(GetDataName(total)); });
    return filledIn;
}

// As the data set's form would have it: another version may have numbered the items anew.
FormString valueFor(CPDField& own, CPDField& sent, const FormString& value)
{
    // Only combo boxes are read by their items. If that reading leaves the text as it is, it is
    // rewritten like the value of any other field.
    if (sent.getType() != "ComboBox"_atom)
        return RewriteValue(own, sent, value);
    const CAS::Text text = value.toText(),
                    read = ReadChoicesAs(FieldAdaptor{own}, FieldAdaptor{sent}, text);
    return read.compare(text) == 0 ? RewriteValue(own, sent, value)
                                   : FormString::fromText(read.handle());
}

}

BlankForm::BlankForm(PDDoc dataSet)
{
    // The copy keeps the file name of the data set, and all that follows is done to the copy.
    if (const std::int32_t error = copy_.saveDoc(dataSet, GetFileName(GetPathOfDocument(dataSet))))
        raiseHostError(error);
    open();
    // Holds until the constructor ends, so it covers the removal of the answers and the saving
    // too.
    const ScopedPermissionGrant grant{get(), permissionDocument, modifyOperation};
    Portfolio.removeNameTree(get(), "EmbeddedFiles"_atom);
    Portfolio.removeDocCollection(get());
    LoadReturnedForm(get());
    const KeptAnswers none{get()};
    DocFormState* const state = GetOpenDocuments().getDocStateForDocument(get());
    // Listed before RemoveAnswers(), which takes away the answers that these totals follow from.
    // The data set is asked whether it is a portfolio, since the copy has just ceased to be one.
    const std::vector<XFAOwnValue> lostTotals
        = state && !IsPortfolio(dataSet) && HasFilledFields(get()) ? ListTotalsOfLostXFA(get())
                                                                   : std::vector<XFAOwnValue>{};
    RemoveAnswers(get());
    // They follow from the answers of whoever has filled in this file, and nothing calculates them
    // anew.
    for (const XFAOwnValue& total : lostTotals)
        if (CPDField* const field = FindFieldByName(
                GetAllFields(get(), true), FormString::fromText(total.field.handle())))
            SetGivenTexts(*field, {FormString{}});
    if (!HasXFAForm(get()) && ChangesLists(ReadFormScripts(get())))
        ESHFT.fillLists(get());
    // What others fill in here is no correction of an answer that this was made from.
    if (state)
        state->setWorkflowText("formerIds", {});
    // open() reads this file again each time, so whatever is to hold for later answers has to be
    // done before this line.
    PDModel.saveDoc(get(), writeAnew, nullptr, nullptr);
}

// Drops all that was done to the form since the constructor saved it. A document got from get()
// earlier belongs to the file that is closed here and must not be used any more.
void BlankForm::open()
{
    form_.reset();
    form_.emplace(copy_.path());
}

// What the calculated fields show while nothing is filled in, by data name, with an empty text for
// those that show nothing. The first call opens the form anew and so drops an answer filled in
// before; later calls return the kept map and leave the form alone.
const std::map<CAS::Text, CAS::Text, TextOrder>& BlankForm::getEmptyTotals()
{
    if (emptyTotals_)
        return *emptyTotals_;
    open();
    LoadReturnedForm(get());
    const EmptyTrial trial;
    CalculateReturnedTotals(get());
    // Set only after the calculation, so that a failure there leaves nothing half done to be
    // returned by the next call.
    emptyTotals_.emplace();
    for (const FieldAdaptor& total : CollectDataObjects(get()))
        if (total.isCalculated())
            emptyTotals_->emplace(GetDataName(total), GetDataText(total).value_or(CAS::Text{}));
    return *emptyTotals_;
}

// Leaves the filled form open, to be had from get() until something opens it anew. The undecided
// entries are dealt with last, when the data is in.
FilledInData BlankForm::fillIn(
    const CAS::Path& data, bool hasOldTotals, const std::vector<XFAOwnValue>& undecided)
{
    open();
    FilledInData filledIn = isOfFields(get(), data) ? fillInFields(get(), data)
                                                    : fillInXFA(get(), data, hasOldTotals);
    KeepUndecidedEntries(get(), undecided);
    return filledIn;
}

// Imports the data as fillIn() does, but to learn which choices and amounts can't be told for
// sure. The source form and the hint at another version go to the comparison, not into the form.
UncertainAnswers BlankForm::findUncertain(
    const CAS::Path& data, const SourceForm& source, bool areOfOtherVersion)
{
    open();
    ImportMisfits misfits;
    if (areOfOtherVersion)
        misfits.setOtherVersion();
    if (isOfFields(get(), data)) {
        {
            // The totals of the empty form are calculated first, and the trial ends with its
            // block, before the import.
            const EmptyTrial trial; // of what people without scripts send
            CalculateReturnedTotals(get());
        }
        {
            const KeptAnswers asSent{get()};
            ImportFDFIntoDoc(
                nullptr, get(), readValues(data), {.source = &source, .misfits = &misfits});
        }
        if (!isXFDF(data))
            misfits.compareFields(get());
        // Calculated again, now with the imported values, before the uncertain ones are listed.
        CalculateReturnedTotals(get());
        return {misfits.listUncertainChoices(), misfits.getUncertain()};
    }
    LoadReturnedForm(get());
    const XFAImportReport report{get()};
    importXFAData(get(), data, true);
    ReadXFAChoices(get(), data, report, misfits);
    // Only choices are returned here. The uncertain amounts of an XFA form are left by
    // readShownValues() in the loading of its context.
    return {.choices = misfits.listUncertainChoices()};
}

// Takes the values over from the fields of an open document instead of a data file. Returns those
// that have no place in the form even after rows were added, which can only be some in an XFA
// form.
std::vector<XFAOwnValue> BlankForm::fillInAs(PDDoc sent, Kept kept)
{
    open();
    // Compared before any field is filled: afterwards the form would have the values of the
    // answer, and no difference would be left.
    const AuthorValues authorValues
        = kept == Kept::authorValues ? FindOtherAuthorValues(get(), sent) : AuthorValues{};
    std::vector<XFAOwnValue> ofAddedRows;
    const bool isXFA = HasXFAForm(get());
    {
        const KeptAnswers asSent{get()};
        GetAllFields(sent, true)->forEachField(true, [&](CPDField* field) {
            // Signatures aren't taken over, and neither are values of the author that the answer
            // has otherwise: there the form keeps its own.
            if (field->getType() == "Sig"_atom
                || authorValues.contains(field->getFullName().toText()))
                return true;
            CPDField* const own = FindFieldByName(GetAllFields(get(), true), field->getFullName());
            if (own) {
                // An unchanged value is handed over as the object under V, a rewritten one as
                // text. An XFA form gets the text as it was sent.
                const FormString sentText = field->getValueKey(FormString::utf16),
                                 text = isXFA ? sentText : valueFor(*own, *field, sentText);
                const bool isTaken = text == sentText
                    ? SetGivenValue(*own, field->getEntry("V"_atom)).empty()
                    : SetGivenTexts(*own, {text}).empty();
                // An empty result means that the field has taken the value. A choice that was
                // refused is emptied, or the form's own first choice would pass for the answer.
                if (!isTaken)
                    emptyChoice(own);
                // A field that could be filled in when it was sent can be filled in here too,
                // unless the locks are to be kept. The reverse isn't done: a field locked in the
                // answer stays as the form has it.
                if (!isXFA && kept != Kept::locks && !(field->getFlags() & flagReadOnly))
                    own->setFlags(CPDField::clearFlags, flagReadOnly);
            } else if (isXFA && !IsBlankValue(field->getEntry("V"_atom))) {
                ofAddedRows.push_back({field->getFullName().toText(), GetToldValue(*field)});
            }
            return true;
        });
    }
    // Rows can be added only to the loaded form, so this comes after the fields and before
    // fillInRows().
    LoadReturnedForm(get());
    return fillInRows(get(), std::move(ofAddedRows));
}

BlankForm& WholeForms::getOwn()
{
    if (!own_)
        own_ = std::make_unique<BlankForm>(dataSet_);
    return *own_;
}

// Holds for the plain forms and the XFA forms separately, so there may be ten of each. Each of
// them is a saved copy that stays open.
static constexpr std::size_t mostVersions = 10;

// The prices are read from the emptied copy, so the class has to declare form before prices.
WholeForms::Version::Version(PDDoc answer)
    : form{answer}
    , prices{ListAuthorValues(form.get())}
{
}

// Each field of the copy needs a counterpart here, sought by its name in the first rows, since
// added rows have none of their own. Fields that only this form has don't matter. Where the form
// has a price, the copy must have the same text or what may be the same amount.
bool WholeForms::Version::isFormOf(PDDoc copy)
{
    CPDFieldTree* const fields = GetAllFields(form.get(), true);
    return !HasListsOfOtherForm(copy, form.get()) && AreInOneLanguage(copy, form.get())
        && GetAllFields(copy, true)->forEachField(true, [&](CPDField* field) {
               const FormString value = field->getValueKey(FormString::utf16);
               const auto price = prices.find(field->getFullName().toText());
               const CAS::Text inFirstRow = InFirstRows(field->getFullName().toText());
               return FindFieldByName(fields, FormString::fromText(inFirstRow.handle()))
                   && (price == prices.end() || price->second.compare(value.toText()) == 0
                       || MayBeSameAmount(FormString::fromText(price->second.handle()), value));
           });
}

// All at once, since several may have the fields of a copy.
void WholeForms::listPlain()
{
    // The list exists from here on, even if it stays empty, so the files are gone through only
    // once.
    plain_.emplace();
    std::vector<CAS::Path> files = ListResponsesOfOtherForms(dataSet_);
    std::ranges::move(ListPDFsBeside(GetPathOfDocument(dataSet_)), std::back_inserter(files));
    std::vector<std::pair<FormScripts, std::string>> known;
    for (const CAS::Path& file : files)
        tryHost([&] {
            // Each file has its own tryHost(), so one that fails doesn't end the search. A return
            // goes on to the next file.
            const FormFile form{file};
            if (plain_->size() == mostVersions || HasXFAForm(form.get())
                || std::ranges::none_of(CollectDataObjects(form.get()), IsCalculatedText))
                return;
            std::pair own{ReadFormScripts(form.get()), DigestLists(form.get())};
            // Left out of the comparison, so that two files that differ in this script alone count
            // as one form.
            own.first.ofDocument.erase({returnScript.begin(), returnScript.end()});
            if (std::ranges::find(known, own) != known.end())
                return;
            known.push_back(std::move(own));
            plain_->emplace_back(form.get());
        });
}

BlankForm* WholeForms::findPlain(PDDoc copy)
{
    if (!plain_)
        listPlain();
    BlankForm* found = nullptr;
    std::map<CAS::Text, CAS::Text, TextOrder> totals;
    for (Version& known : *plain_) {
        if (!HasSameFields(known.form.get(), copy) || !known.isFormOf(copy))
            continue;
        ReturnedTotals own = CalculateTotalsIn(known.form, copy, TotalsAre::told);
        if (!own.withoutFunctions.empty()) // an answer that has lost them, too
            continue;
        // Several forms may fit. If one comes to a total of 240 and the next to 260, nothing tells
        // which is right, and the answer is null. If their totals agree, it doesn't matter which
        // is taken, and the last one is.
        if (found
            && !std::ranges::equal(own.values, totals, [](const auto& one, const auto& other) {
                   return one.first.compare(other.first) == 0
                       && IsSameTotal(one.second, other.second);
               }))
            return nullptr;
        found = &known.form;
        totals = std::move(own.values);
    }
    return found;
}

// Goes from cheap to costly: plain forms, XFA forms that are open already, then the responses and
// the PDFs beside the data set, which may have to be opened first.
BlankForm* WholeForms::findOther(PDDoc copy)
{
    if (BlankForm* const plain = findPlain(copy))
        return plain;
    for (Version& known : others_)
        if (known.isFormOf(copy))
            return &known.form;
    for (const CAS::Path& path : ListResponsesOfOtherForms(dataSet_))
        if (BlankForm* const own = findIn(ResponseNameOfPath(path).utf8(), path, copy))
            return own;
    for (const CAS::Path& path : ListPDFsBeside(GetPathOfDocument(dataSet_)))
        if (BlankForm* const own = findIn(path.toPathString(), path, copy))
            return own;
    return nullptr;
}

BlankForm* WholeForms::findIn(const std::string& name, const CAS::Path& file, PDDoc copy)
{
    // A name is looked at once, whether it fits or not. A form that didn't fit an earlier copy is
    // among others_, where findOther() has tried it before.
    if (others_.size() == mostVersions || !seen_.insert(name).second)
        return nullptr;
    bool isFound = false;
    tryHost([&] {
        const FormFile form{file};
        // The order matters: a template is noted only for an XFA form, and a version is made only
        // for a new template. It stays in others_ even if it doesn't fit this copy, as it may fit
        // a later one.
        isFound = HasXFAForm(form.get())
            && templates_.insert(ReadFormScripts(form.get()).xfaTemplate).second
            && others_.emplace_back(form.get()).isFormOf(copy);
    });
    // Only if the whole chain held is the last version the one just added.
    return isFound ? &others_.back().form : nullptr;
}

bool HasLostXFA(PDDoc answer)
{
    return !HasXFAForm(answer)
        && !GetAllFields(answer, true)->forEachField(true, [](CPDField* field) {
               return !field->getFullName().units().ends_with(u']'); // "Order[0].Name[0]"
           });
}

// The document belongs to the version that was found, and the caller must not close it. It holds
// this answer until the same version is filled or calculated anew.
PDDoc WholeForms::openOther(PDDoc answer, bool isOfOtherForm)
{
    BlankForm* const own = isOfOtherForm && HasLostXFA(answer) ? findOther(answer) : nullptr;
    if (!own)
        return nullptr;
    own->fillInAs(answer);
    return own->get();
}

DataValues ReadAnswer(PDDoc answer, PDDoc own)
{
    DataValues values = CollectDataValues(answer);
    if (!own)
        return values;
    // Totals stay as they were sent, and so do words that the form can't read.
    for (const auto& [name, read] : CollectDataValues(own)) {
        const auto sent = values.find(name);
        if (sent == values.end())
            continue;
        // A total keeps the text that was sent and only gets the form's field as its reader. Other
        // values are replaced by what the form reads, unless that is empty: "abc" that reads as
        // nothing stays "abc". A sent "Off" gives way even to an empty text.
        if (read.field.isCalculated())
            sent->second.reader = read.field;
        else if (!read.text.isEmpty() || sent->second.text.utf8() == "Off")
            sent->second = read;
    }
    return values;
}
