/*
 * Takes returned forms into a data set. For each one, ResponseCompiler::add finds out whether the
 * answer is known, asks the person where that is doubtful, calculates missing totals, embeds a
 * copy and fills in its row. What it learns, such as columns, known answers and decisions, stays
 * in members and shapes the calls that follow. After the last form, save takes over a newer file
 * of the data set, writes the result and counts what has come in. The free functions use the same
 * calculations for single forms and for corrections.
 */
#include "forms/document/workflow/datasets/compiling.h"
#include "forms/document/workflow/datasets/locked_changes.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/import/xml_records.h"
#include "forms/document/formdata/old_totals.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/formdata/texts_outside_fields.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/readable_fields.h"
#include "forms/document/workflow/datasets/author_values.h"
#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/own_template.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/response_values.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/manager/sent_forms.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/engine/locale/clock_reads.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/tree/asked_lists.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "forms/xfa/data/model/data_model.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <sstream>
#include <utility>

namespace {

// Zero where the path yields no information, which hasRoomFor treats as an ordinary size.
std::uint64_t sizeOf(const CAS::Path& path)
{
    FileInfo file;
    return path.getItemInfo(file) ? file.fileSize : 0;
}

// The other two overloads end here, so the name goes through NameInMessage whichever of them is
// called.
CAS::Text aboutForm(CAS::Text text, const CAS::Text& name, const CAS::Text& more = {})
{
    text.fillIn({NameInMessage(name), more});
    return text;
}

CAS::Text aboutForm(UIStringId message, const CAS::Text& name)
{
    return aboutForm(MakeUIStringText(message), name);
}

CAS::Text aboutForm(const char* message, const CAS::Text& name, const CAS::Text& more = {})
{
    return aboutForm(
        MakeUIStringTextByKey(std::string{"$$$/Dialogs/AddToDataSet/"} + message), name, more);
}

// Who adds a whole folder is asked once for all of a kind.
bool acceptsForAll(std::optional<bool>& answer, const char* question, const CAS::Text& file)
{
    constexpr int yes = 1;
    // The first answer stays in the optional, and later files of the same kind get it without a
    // question. The file that the question names is just the first one concerned.
    if (!answer)
        answer = AskYesNo(nullptr, aboutForm(question, file), true) == yes;
    return *answer;
}

HostTimeRec now()
{
    CAS::Time time;
    time.setToNow();
    return time.getRecord();
}

CAS::Text idOfFile(PDDoc document)
{
    // A PDF identifier has a part that stays and one that changes when the file is written anew.
    // The second tells copies of one form apart.
    constexpr std::int32_t changingPart = 1;
    std::uint8_t bytes[256];
    const std::int32_t length = PDModel.getDocId(document, changingPart, bytes, sizeof bytes);
    // A length below zero is taken as zero, so a file without an identifier gives an empty text.
    return BytesToHexText(
        {bytes, static_cast<std::size_t>(std::clamp<std::int32_t>(length, 0, sizeof bytes))});
}

// The names and values of all fields that somebody has filled in, and what else is in the form.
std::vector<std::string> textsOfValues(PDDoc document)
{
    // Names and texts alternate, and the last entry is the digest of additions, even for an empty
    // form. hasSameValues drops that entry by its position, and digestAnswer relies on the list
    // not being empty.
    std::vector<std::string> texts;
    // A button that is not chosen says "Off", which counts as no answer.
    for (const auto& [field, value] : CollectDataValues(document))
        if (std::string text = value.text.utf8(); !text.empty() && text != "Off") {
            // Programs end lines differently, and the same text should give the same digest.
            std::ranges::replace(text, '\r', '\n');
            texts.insert(texts.end(), {field.utf8(), std::move(text)});
        }
    texts.push_back(DigestAdditions(document));
    return texts;
}

// What an XFA form says in its file's own fields, which is all that some programs leave of it. Once
// it has come to life, they say it otherwise. Empty for a form that has none.
std::string valuesOfFields(PDDoc form)
{
    // The map puts the fields in the order of their names, so the order in the field tree has no
    // influence on the digest.
    std::map<std::string, std::string> values;
    // The file is opened a second time from its path, because the open document may have come to
    // life already. If that fails, the result is empty and digestAnswer makes no marks of it.
    const CAS::Path path = GetPathOfDocument(form);
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    tryHost([&] {
        const FormFile file{PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true)};
        GetAllFields(file.get(), true)->forEachField(true, [&](CPDField* field) {
            const FieldAdaptor own{*field};
            if (std::string text = GetDataText(own).value_or(CAS::Text{}).utf8();
                !text.empty() && text != "Off")
                values.emplace(GetDataName(own).utf8(), std::move(text));
            return true;
        });
    });
    std::string all;
    // The zero characters keep a field "a" with the text "bc" apart from a field "ab" with the
    // text "c".
    for (const auto& [field, text] : values)
        all.append(field).append(1, '\0').append(text).append(1, '\0');
    return all;
}

bool areSame(
    const std::set<CAS::Text, TextOrder>& names, const std::set<CAS::Text, TextOrder>& others)
{
    // Both sets are sorted by TextOrder, so comparing them place by place is enough.
    return std::ranges::equal(
        names, others, [](const auto& a, const auto& b) { return a.compare(b) == 0; });
}

// This text and the next are keys in the workflow record of the data set. Each holds a list that
// grows by one entry and a space, and is searched as plain text.
constexpr const char* acceptedForms = "acceptedForms"; // digests
constexpr const char* idsOfSeveral = "idsOfSeveral"; // which tell nobody's answer from others

// The set is sorted, so the same names give the same digest in whatever order a form has them. The
// line break keeps neighbouring names apart.
std::string digestNames(const std::set<std::u16string>& names)
{
    std::string all;
    for (const std::u16string& name : names) {
        CAS::Text text;
        text.setFromUnicode(name);
        all += text.utf8() + '\n';
    }
    return BytesToHexText(ComputeMD5(all)).utf8();
}

// "row.item" for "row[2].item[0]"
std::set<std::u16string> withoutPlaces(const std::set<CAS::Text, TextOrder>& names)
{
    // The rows of a table fall together, so a form with three rows and one with ten give the same
    // set.
    std::set<std::u16string> plain;
    for (const CAS::Text& name : names)
        plain.insert(WithoutIndices(name.units()));
    return plain;
}

bool areOfOneWorkflow(const DocFormState& dataSet, const DocFormState& form)
{
    const CAS::Text id = dataSet.getWorkflowText("workflowId");
    // Two forms without an identifier don't count as related, although their empty texts are
    // equal.
    return !id.isEmpty() && id.compare(form.getWorkflowText("workflowId")) == 0;
}

// "P2.person.Name", as scripts name the fields of a page that they make from a template.
bool isOnAddedPage(const CAS::Text& field)
{
    const std::string name = field.utf8();
    // In "P2.person.Name" the digits end at place 2, where the dot is. "Phone" has no digit after
    // the first letter, and "P2" alone has no dot, so neither passes.
    const std::size_t end = name.find_first_not_of("0123456789", 1);
    return name.starts_with('P') && end != name.npos && end > 1 && name[end] == '.';
}

// Of fields that share a name, each has one of its own once their answers differ: "name_2".
bool isNamedApart(const CAS::Text& field, const std::set<CAS::Text, TextOrder>& names)
{
    // Each number goes that follows a "_" and reaches up to a dot or the end: "address_2.city_3"
    // becomes "address.city", while "line_2b" stays. What remains has to be a known name.
    std::string name = field.utf8();
    for (std::size_t mark = 0; (mark = name.find('_', mark)) != name.npos;) {
        const std::size_t end
            = std::min(name.find_first_not_of("0123456789", mark + 1), name.size());
        const bool isNumber = end > mark + 1 && (end == name.size() || name[end] == '.');
        if (isNumber)
            name.erase(mark, end - mark);
        else
            ++mark;
    }
    return names.contains(CAS::Text::fromUTF8(name));
}

// An XFA form shows the first record of its data.
bool hasOtherRecords(PDDoc form)
{
    const piDocumentContext* const context = FindDocumentContext(form, true);
    XFADataModelImpl* const data = context ? GetXFADataModel(*context->getAppModel()) : nullptr;
    return data && !ListXMLAnswers(static_cast<const xqElementImpl*>(data->getXMLNode())).empty();
}

CAS::Text firstOf(const CAS::Text& text, const CAS::Text& other)
{
    return text.isEmpty() ? other : text;
}

// As the clock of him who has answered has it.
std::optional<HostTimeRec> timeOfSubmission(const DocFormState& form)
{
    CAS::Time answered;
    answered.setFromString(form.getWorkflowText("submissionTime").utf8().c_str(), 1);
    // Older programs don't tell the zone of their clock.
    answered.setFromString(form.getWorkflowText("submissionDate").utf8().c_str());
    ASExtra.convertTimeToLocal(answered.handle());
    const HostTimeRec time = answered.getRecord();
    // A year up to 1970 counts as no time at all.
    return time.year > 1970 ? std::optional{time} : std::nullopt;
}

// That clock may be wrong, but not by what lies ahead.
HostTimeRec earlierOf(const std::optional<HostTimeRec>& answered, const HostTimeRec& received)
{
    // An answer dated 9:00 that was received at 10:00 keeps 9:00. One dated 11:00 gets 10:00, as
    // it can't have been written after it came.
    const bool isPast
        = answered && answered->year > 1970 && ToAnswerTime(*answered) <= ToAnswerTime(received);
    return isPast ? *answered : received;
}

HostTimeRec whenSaved(PDDoc form)
{
    FileInfo file;
    tryHost([&] { GetPathOfDocument(form).getItemInfo(file); });
    return earlierOf(file.modificationTime, now());
}

// Each value gets a column, and whoever opens the data set would wait for all of them.
bool hasTooManyValues(XFANodeImpl& data)
{
    constexpr std::size_t mostNodes = 200'000;
    // The list is also the queue of the walk: children are appended while the index moves on. It
    // stops soon after the limit, so a huge tree is not walked to its end.
    std::vector<XFANodeImpl*> nodes{&data};
    for (std::size_t i = 0; i < nodes.size() && nodes.size() <= mostNodes; ++i)
        for (XFANodeImpl* const child : nodes[i]->children())
            nodes.push_back(child);
    return nodes.size() > mostNodes;
}

// Empty where there is nothing to tell.
CAS::Text noteTotals(const ReturnedTotals& totals, const CAS::Text& file)
{
    CAS::Text notes;
    // The order here is that of the sentences in the note. Two lists share the message
    // "OtherForm", and each that has values gets a line of its own.
    for (const auto& [message, values] :
        {std::pair{"OldTotals", &totals.replaced}, {"Words", &totals.left.words},
            {"OfItsDay", &totals.left.ofItsDay}, {"RemovedRows", &totals.ofRemovedRows},
            {"AddedRows", &totals.ofAddedRows}, {"OtherForm", &totals.ofOtherForm},
            {"OtherForm", &totals.withoutFunctions}, {"OtherTotals", &totals.others},
            {"OtherVersion", &totals.ofOtherVersion}, {"ThisForm", &totals.ofThisForm},
            {"ThisVersion", &totals.ofThisVersion}, {"Uncertain", &totals.uncertain},
            {"ReadTwoWays", &totals.readTwoWays}, {"ByHand", &totals.byHand},
            {"BesideEntries", &totals.besideEntries}, {"Missing", &totals.ofMissing}}) {
        if (values->empty())
            continue;
        const CAS::Text note
            = aboutForm(message, file, CAS::Text::fromUTF8(ListXFAValues(*values)));
        if (!notes.isEmpty())
            notes.append(CAS::Text::fromChar('\n'));
        notes.append(note);
    }
    return notes;
}

// As its row says. Nobody else knows what such a form calculates.
bool isOfOtherForm(PDDoc dataSet, PDDoc response)
{
    // A form that was sent out for this data set is never of another form here, whatever the
    // column in its row says.
    return !IsSentOutFor(dataSet, response) && HasOtherFields(Portfolio.getParentFile(response));
}

void putIntoRow(PDDoc response, const FieldAdaptor& field, const CAS::Text& total)
{
    const auto columns = GetColumnSubtypes(CoreTool.getParentDocument(response));
    // A field without a column is passed over silently.
    if (const auto column = columns.find(FindColumnKey(GetDataName(field)));
        column != columns.end())
        SetDataCell(
            Portfolio.getParentFile(response), column->first, column->second, {total, field});
}

bool lacksTotals(PDDoc copy, PDDoc whole)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(copy);
    // A kept response or one that was calculated when it was sent has its totals, even if its
    // scripts are gone. Only for other copies are the calculations compared.
    const bool hasTotals = state
        && (state->getWorkflowState() == WorkflowState::keptResponse || IsCalculatedAsSent(*state));
    return !hasTotals && LacksCalculationsOf(whole, copy);
}

// Who takes the pages out of a form leaves behind the functions that its calculations call.
bool hasLostFunctionsOf(PDDoc whole, PDDoc copy)
{
    // One script of the whole form that the copy lacks is enough. Further scripts in the copy
    // don't matter.
    return !std::ranges::includes(
        ReadFormScripts(copy).ofDocument, ReadFormScripts(whole).ofDocument);
}

// Of a copy that has some pages of the form alone, and no field for them.
std::vector<XFAOwnValue> listTotalsOfLostPages(PDDoc whole, PDDoc copy)
{
    const auto isIn = [](PDDoc form, const FieldAdaptor& field) {
        return FindFieldByName(
            GetAllFields(form, true), FormString::fromText(GetDataName(field).handle()));
    };
    std::vector<XFAOwnValue> totals;
    const std::vector<FieldAdaptor> fields = CollectDataObjects(copy);
    // All four signs are needed: fewer pages, no XFA part, no calculated text left, and no field
    // that the whole form doesn't know. The totals that the copy lacks are then listed without
    // values, since nobody has calculated them.
    if (PDModel.getPageCount(copy) < PDModel.getPageCount(whole) && !HasXFAForm(copy)
        && std::ranges::none_of(fields, IsCalculatedText)
        && std::ranges::all_of(
            fields, [&](const FieldAdaptor& field) { return isIn(whole, field); }))
        for (const FieldAdaptor& total : CollectDataObjects(whole))
            if (IsCalculatedText(total) && !isIn(copy, total))
                totals.push_back({GetDataName(total), {}});
    return totals;
}

// Of a copy that was opened without coming to life. `byHalf` gets what its own scripts have
// calculated there, if it has lost functions for the others.
ReturnedTotals calculateTotals(DocFormState& form, PDDoc copy, PDDoc dataSet, bool isOfOtherForm,
    bool lacksItsForm, const std::vector<XFAOwnValue>& uncertain, WholeForms& wholeForms,
    ReturnedTotals& byHalf)
{
    // An answer that came without its form is calculated in the data set's own one, and its totals
    // are marked as doubted. For an XFA data set the later cases decide.
    if (lacksItsForm && !HasXFAForm(dataSet))
        return CalculateTotalsIn(wholeForms.getOwn(), copy, TotalsAre::doubted);
    // A copy with calculations of its own is tried with these first. If some of them call
    // functions that are gone, the results so far are kept in byHalf and the calculations are
    // removed, so that the cases below can fill in what is missing.
    if (!isOfOtherForm && CalculatesByItself(dataSet, copy)) {
        ReturnedTotals totals = CalculateByOwnScripts(wholeForms.getOwn(), copy,
            IsCalculatedAsSent(form) ? SentTotals::areCalculated : SentTotals::mayBeOld);
        if (totals.withoutFunctions.empty())
            return totals;
        byHalf = std::move(totals);
        RemoveCalculations(copy);
    }
    // Such a copy has its totals already. They are compared with the data set's form, if that is
    // of the same kind, has no XFA part and calculates at all; otherwise nothing is reported.
    if (IsCalculatedAsSent(form))
        return isOfOtherForm || HasXFAForm(dataSet)
                || std::ranges::none_of(CollectDataObjects(dataSet), IsCalculatedText)
            ? ReturnedTotals{}
            : CheckSentTotals(wholeForms.getOwn(), copy);
    const bool lacksCalculations = LacksCalculationsOf(dataSet, copy);
    if (isOfOtherForm) {
        std::vector<XFAOwnValue> totals = ListTotalsOfLostXFA(copy);
        if (totals.empty() && lacksCalculations)
            totals = ListSentTotals(dataSet, copy);
        // For a copy of another form, one that can calculate is looked for: findOther if totals
        // are known to be lost, findPlain if calculations merely may be. Uncertain entries rule
        // out both, since totals built on them would be uncertain, too.
        BlankForm* const own = !uncertain.empty() ? nullptr
            : !totals.empty()                     ? wholeForms.findOther(copy)
            : MayHaveLostCalculations(copy)       ? wholeForms.findPlain(copy)
                                                  : nullptr;
        if (own)
            return CalculateTotalsIn(*own, copy);
        // Without such a form the totals are named as those of another one, and this form's
        // calculations are not applied to them.
        if (!totals.empty() || lacksCalculations)
            return {.ofOtherForm = std::move(totals)};
    }
    if (lacksCalculations) {
        // Who adds answers of another collection was asked, and hears what this form calculates.
        const bool isOfCollection = !form.getWorkflowText("workflowId").isEmpty();
        const bool isDoubted = MayHaveOtherTotals(copy, dataSet, uncertain);
        // Uncertain entries or signs of other totals stop the calculation in this form. Outside a
        // collection, a list of another form does so as well, but then the other form may still be
        // found and calculate.
        if (isDoubted || (!isOfCollection && HasListsOfOtherForm(copy, dataSet))) {
            BlankForm* const own = !isDoubted ? wholeForms.findOther(copy) : nullptr;
            return own ? CalculateTotalsIn(*own, copy)
                       : ReturnedTotals{.ofOtherForm = ListSentTotals(dataSet, copy)};
        }
        ReturnedTotals totals = CalculateTotalsIn(wholeForms.getOwn(), copy);
        // Last year's form may have calculated otherwise.
        if (isOfCollection && !IsSentOutFor(dataSet, copy)) {
            // For a copy of another collection, the short list of differing totals gives way to a
            // list of all that this form has calculated, which is told under its own message.
            totals.ofThisVersion.clear();
            for (const auto& [field, total] : totals.values)
                totals.ofThisForm.push_back({field, total});
        }
        return totals;
    }
    if (HasXFAForm(form.getPDDoc())) // which is calculated when it comes to life
        return CalculateReturnedTotals(form.getPDDoc());
    // Done before the calculation, so that functions which the copy lacks are there when its
    // fields call them.
    if (IsSentOutFor(dataSet, copy))
        CopyDocumentScripts(dataSet, copy);
    ReturnedTotals totals = CalculateReturnedTotals(copy);
    if (isOfOtherForm)
        totals.ofOtherForm = listTotalsOfLostPages(dataSet, copy);
    // Only functions that the whole form still has are worth a second attempt. The others were
    // missing when the form was made, and the result stays.
    if (totals.withoutFunctions.empty()
        || (!isOfOtherForm && !hasLostFunctionsOf(dataSet, copy))) // nobody has ever had them
        return totals;
    byHalf = std::move(totals);
    RemoveCalculations(copy);
    // The second pass gets a copy without calculations, so the data set's form can supply the
    // totals. What this pass has found reaches the caller through byHalf.
    if (!isOfOtherForm)
        return calculateTotals(
            form, copy, dataSet, isOfOtherForm, lacksItsForm, uncertain, wholeForms, byHalf);
    BlankForm* const own = uncertain.empty() ? wholeForms.findOther(copy) : nullptr;
    return own ? CalculateTotalsIn(*own, copy)
               : ReturnedTotals{.ofOtherForm = byHalf.withoutFunctions};
}

// Scripts are the same in a form that has another price.
bool hasOtherPrices(PDDoc dataSet, PDDoc answer)
{
    // Scripts and values of authors are compared for two plain forms alone. If either has an XFA
    // part, the answer is no.
    return !HasXFAForm(dataSet) && !HasXFAForm(answer)
        && !FindOtherAuthorValues(dataSet, answer).empty();
}

// Stores the form as a copy that begins with the bytes of its file, so that a signature stays good.
// What a signed form calculates is in the table alone.
ReturnedTotals storeForm(DocFormState& form, PDDoc dataSet, const AddedResponse& response,
    bool isOfOtherForm, WholeForms& wholeForms)
{
    const CAS::Text& name = response.name;
    const PDDoc sent = form.getPDDoc();
    const bool isSigned = HasSignedField(sent);
    TempFilePath copy;
    ReturnedTotals byTemplate;
    // For two XFA forms, the copy comes with the totals of its own template, and byTemplate says
    // what these were.
    if (HasXFAForm(dataSet) && HasXFAForm(sent))
        copy = CalculateByOwnTemplate(dataSet, sent, byTemplate);
    if (isOfOtherForm) { // whose fields this form may not have
        copy = {};
        // What the template says about another version is still worth telling. The copy and its
        // totals are given up, and the form is stored as it was sent.
        byTemplate = {.ofOtherVersion = std::move(byTemplate.ofOtherVersion)};
    }
    if (response.lacksItsForm && !byTemplate.replaced.empty())
        if (auto others = ListOtherAmounts(byTemplate, wholeForms.getOwn()); !others.empty()) {
            copy = {};
            byTemplate = {.others = std::move(others)};
        }
    // A signed form is saved from the sent one even if the template has made a copy, because that
    // copy has other bytes.
    if (!copy.path().hasPath() || isSigned)
        if (const std::int32_t error = copy.saveDoc(sent, GetFileName(GetPathOfDocument(sent))))
            raiseHostError(error);
    const FormFile stored{copy.path()};
    DocFormState* state = GetOpenDocuments().getDocStateForDocument(stored.get());
    if (!state)
        raiseHostError(errGeneral);
    // It is known again when somebody saves it as a file of its own.
    CAS::Cab record = CAS::Cab::create();
    record.putInt("state", WorkflowState::keptResponse);
    record.putBool("withoutScripts", false); // from now on it has its totals
    if (state->getWorkflowText("submissionId").isEmpty())
        record.putText("submissionId", name);
    state->storeWorkflowRecord(record, true);
    if (!isSigned)
        RemoveReturnScript(stored.get());
    std::vector<XFAOwnValue> uncertain = FindUncertainValues(stored.get(), dataSet);
    std::vector<XFAOwnValue> readTwoWays = FindUncertainAmounts(sent);
    ReturnedTotals totals;
    // For an unsigned form this runs before the copy is embedded, so that the totals are stored in
    // it. For a signed one it runs afterwards, with the locks lifted, and its results reach the
    // table without touching the embedded file.
    const auto calculate = [&] {
        ReturnedTotals byHalf;
        totals = calculateTotals(form, stored.get(), dataSet, isOfOtherForm, response.lacksItsForm,
            uncertain, wholeForms, byHalf);
        // Merging keeps what totals has already, so a value from the complete calculation wins
        // over one from the half that ran first.
        totals.values.merge(byHalf.values);
        std::ranges::move(byHalf.replaced, std::back_inserter(totals.replaced));
        // Another version is looked for only if no other message explains why totals may differ,
        // or the same fact would be told twice.
        if (totals.ofOtherVersion.empty() && totals.ofThisForm.empty() && totals.ofOtherForm.empty()
            && totals.others.empty()
            && (hasOtherPrices(dataSet, stored.get())
                || (isOfOtherForm && CalculatesByItself(dataSet, stored.get()))))
            totals.ofOtherVersion = ListOtherTotals(wholeForms.getOwn(), stored.get());
    };
    if (!isSigned) {
        calculate();
        // Checked again after the check in add, as calculating may have put long texts into many
        // fields.
        if (IsOutOfProportion(stored.get()))
            raiseHostError(errDecodesTooLarge);
    }
    // Appending leaves the sent bytes at the beginning of the file. A signature needs that, and
    // hasFileOf recognizes a returned file by it.
    PDModel.saveDoc(stored.get(), appendChanges, nullptr, nullptr);
    const PDFileSpec file = PDModel.newEmbeddedFile(
        PDModel.getCosDoc(dataSet), PDModel.getDocFile(stored.get()), Atom::none);
    if (!PutEmbeddedFile(
            dataSet, FormString::fromText(name.handle()), PDModel.getEmbeddedFileCosObj(file)))
        raiseHostError(errGeneral);
    if (isSigned) {
        LiftSignatureLocks(stored.get());
        calculate();
    }
    std::erase_if(uncertain,
        [&](const XFAOwnValue& value) { return response.undecided.contains(value.field); });
    totals.uncertain = std::move(uncertain);
    std::ranges::move(readTwoWays, std::back_inserter(totals.readTwoWays));
    // Where the template has something to say, it takes the place of what was calculated here. Its
    // empty lists replace nothing.
    if (!byTemplate.others.empty())
        totals.others = std::move(byTemplate.others);
    if (!byTemplate.ofOtherVersion.empty())
        totals.ofOtherVersion = std::move(byTemplate.ofOtherVersion);
    if (!byTemplate.values.empty()) {
        totals.values = std::move(byTemplate.values);
        totals.replaced = std::move(byTemplate.replaced);
    }
    return totals;
}

}

// What people write shrinks to a quarter when it is packed, and a table to a tenth. Fields may
// share one long text, which the response file and its export would have for each of them.
bool IsOutOfProportion(PDDoc form, std::uint64_t size)
{
    // A file of 100,000 bytes may hold 3,000,000 units of text: 1,000,000 and twenty for each
    // byte. From 4,950,000 bytes on, the limit stays at 100,000,000.
    constexpr std::uint64_t always = 1'000'000, forEachByte = 20, most = 100'000'000;
    RequireReadableFields(form, SharedLists::areRead);
    // A size of zero means that the caller doesn't know it, and that of the form's file is taken.
    // If this is unknown as well, the fixed allowance alone remains.
    if (FileInfo file; size == 0 && GetPathOfDocument(form).getItemInfo(file))
        size = file.fileSize;
    std::uint64_t length = 0;
    for (const FieldAdaptor& field : CollectDataObjects(form))
        if (const std::optional<CAS::Text> text = GetDataText(field))
            length += text->utf16Length();
    return length > std::min(always + forEachByte * size, most);
}

// The clock is moved by the time of the answer less the present, which is negative for an answer
// from the past. The cast keeps that difference signed. Without a time of receipt, the one at
// which the file was saved counts.
DayOfAnswer::DayOfAnswer(PDDoc form, const std::optional<HostTimeRec>& received)
    : clock_{calculationClockAhead,
        ToAnswerTime(received ? *received : whenSaved(form)) - std::int64_t{ToAnswerTime(now())}}
{
}

// The result is empty where nothing was calculated here: a signed response takes its totals from
// the table, and a form that was calculated when it was sent keeps its own. For the others the
// result holds a note about the totals that changed, and those whose functions are gone.
CompletedForm CompleteReturnedForm(PDDoc form)
{
    // A certified one may not even say that it is kept there.
    if (Portfolio.getParentFile(form) && HasSignedField(form)) {
        LoadWithTotalsOfTable(form);
        return {};
    }
    LiftSignatureLocks(form);
    // Values that another program has written into the file have to be loaded before totals are
    // calculated from them.
    if (XFA.isXFADocument(form) && XFAStoredValues{form}.wereFilledInElsewhere())
        LoadReturnedForm(form);
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(form);
    if (!state || IsCalculatedAsSent(*state))
        return {};
    ReturnedTotals totals = CalculateReturnedTotals(form);
    CompletedForm completed;
    // Taken out once their results are in, so that they don't run again without the functions that
    // they call.
    if (!totals.withoutFunctions.empty())
        RemoveCalculations(form);
    // The list is emptied before noteTotals sees it. Otherwise the note would name these totals as
    // well, which the caller gets separately.
    for (XFAOwnValue& total : std::exchange(totals.withoutFunctions, {}))
        completed.withoutFunctions.emplace_back(std::move(total.field), std::move(total.value));
    completed.note = noteTotals(totals, GetFileName(GetPathOfDocument(form)));
    return completed;
}

void OpenReturnedForm(PDDoc form)
{
    LoadReturnedForm(form);
}

// One blank form serves all calls, and opening it anew replaces its document. What form, openAnew
// and openWith return is therefore good only until the next call.
TotalsOfCopies::TotalsOfCopies(PDDoc form)
    : blank_{std::make_unique<BlankForm>(form)}
{
}

// Defined here because unique_ptr needs the complete BlankForm to delete it.
TotalsOfCopies::~TotalsOfCopies() = default;

bool TotalsOfCopies::hasAnswers(PDDoc form)
{
    // A plain form that is locked counts as an answer even if no field is filled in.
    return XFA.isXFADocument(form) ? XFAStoredValues{form}.hasAnswers()
                                   : HasFilledFields(form) || IsLockedAnswer(form);
}

PDDoc TotalsOfCopies::form() const
{
    return blank_->get();
}

PDDoc TotalsOfCopies::openAnew(const std::function<void(PDDoc)>& fillIn)
{
    blank_->open();
    // The entries are made before the form is loaded. In openWith the data are in first, and so
    // the form is recalculated after the entries instead.
    if (fillIn)
        fillIn(blank_->get());
    LoadReturnedForm(blank_->get());
    return blank_->get();
}

PDDoc TotalsOfCopies::openWith(const CAS::Path& data, const std::function<void(PDDoc)>& fillIn)
{
    blank_->fillIn(data, true);
    if (fillIn) {
        fillIn(blank_->get());
        RecalculateReturnedForm(blank_->get(), {});
    }
    return blank_->get();
}

CAS::Text TotalsOfCopies::complete(PDDoc copy)
{
    // A copy with totals of its own gives no note, but its values still go into the blank form, so
    // that a caller may read them there.
    if (!lacksTotals(copy, blank_->get())) {
        blank_->fillInAs(copy);
        return {};
    }
    return noteTotals(CalculateTotalsIn(*blank_, copy), GetFileName(GetPathOfDocument(copy)));
}

CopyTotals TotalsOfCopies::calculate(PDDoc copy)
{
    CopyTotals totals;
    // The map stays empty for a copy that has its totals. For others it gets all values that were
    // calculated, by the names of their fields.
    if (!lacksTotals(copy, blank_->get()))
        blank_->fillInAs(copy); // for whoever asks the form
    else
        for (const auto& [field, value] : CalculateTotalsIn(*blank_, copy, TotalsAre::told).values)
            totals.emplace(field.units(), value.units());
    return totals;
}

bool CalculatesByItself(PDDoc dataSet, PDDoc answer)
{
    // Having other calculations is not enough: a copy that lacks some of the data set's can't be
    // relied on for its totals.
    return CalculatesOtherwise(dataSet, answer) && !LacksCalculationsOf(dataSet, answer);
}

void TellOtherTotals(PDDoc dataSet, PDDoc response)
{
    if (isOfOtherForm(dataSet, response) && LacksCalculationsOf(dataSet, response))
        return; // nobody has calculated any
    ReturnedTotals totals;
    if (HasXFAForm(dataSet) && HasXFAForm(response)) {
        CalculateByOwnTemplate(dataSet, response, totals);
    } else if (CalculatesByItself(dataSet, response) || hasOtherPrices(dataSet, response)) {
        BlankForm whole{dataSet};
        totals.ofOtherVersion = ListOtherTotals(whole, response);
    }
    // The calculation may have filled other lists, too. Only the totals of the other version are
    // passed on, so the note says nothing else.
    const ReturnedTotals others{.ofOtherVersion = std::move(totals.ofOtherVersion)};
    if (const CAS::Text note = noteTotals(others, GetFileName(GetPathOfDocument(response)));
        !note.isEmpty())
        ShowNoteText(nullptr, note);
}

// In fields beside the one that is corrected.
static bool hasOtherOwnItems(PDDoc whole, PDDoc answer, const CAS::Text& corrected)
{
    return std::ranges::any_of(CollectDataValues(answer), [&](const auto& value) {
        return value.first.compare(corrected) != 0
            && !FindChoicesNotOffered(
                FindFieldAdaptor(whole, value.first), value.second.field, value.second.text)
                    .isEmpty();
    });
}

// The typed value is entered in a whole form that holds the answer, which then recalculates, and
// the totals go back into the response. False means that the form didn't take the value. True is
// also the result where no form was found or rows had no place, after a note about it.
bool CorrectByForm(PDDoc dataSet, PDDoc response, const CAS::Text& name, const CAS::Text& typed)
{
    const auto tell = [&](const ReturnedTotals& totals) {
        if (const CAS::Text note = noteTotals(totals, GetFileName(GetPathOfDocument(response)));
            !note.isEmpty())
            ShowNoteText(nullptr, note);
    };
    WholeForms forms{dataSet};
    BlankForm* const own
        = isOfOtherForm(dataSet, response) ? forms.findOther(response) : &forms.getOwn();
    // The totals of this response can't be calculated, so they are named for the person and stay
    // as they are.
    if (!own) {
        ReturnedTotals totals{.ofOtherForm = ListTotalsOfLostXFA(response)};
        if (totals.ofOtherForm.empty())
            totals.ofOtherForm = ListSentTotals(dataSet, response);
        tell(totals);
        return true;
    }
    BlankForm& whole = *own;
    ReturnedTotals totals{.ofAddedRows = whole.fillInAs(response)};
    // Rows for which the form has no place would be missing from its sums, so none of its totals
    // is used.
    if (!totals.ofAddedRows.empty()) {
        tell(totals);
        return true;
    }
    const FieldAdaptor field = FindFieldAdaptor(whole.get(), name);
    DocFormState* const state = GetOpenDocuments().getDocStateForDocument(whole.get());
    if (!field || !state)
        return true;
    state->setWorkflowState(WorkflowState::keptResponse); // whose other totals stay
    // An item that only the answer's version offers can't be chosen in this form. The field is
    // emptied instead, and the totals that follow from it are marked as depending on such an item.
    const bool isOwnItem = IsOwnItem(field, FindFieldAdaptor(response, name), typed);
    // Stands before the entry and the recalculation, because the loop below asks it about lists
    // that were used meanwhile.
    const AskedLists asked;
    if (!SetFieldValueFromText(whole.get(), name, isOwnItem ? CAS::Text{} : typed))
        return false;
    RecalculateReturnedForm(whole.get(), field);
    totals.setByEntries = ListSetByEntries(whole.get());
    if (isOwnItem)
        totals.ofOwnItems = totals.setByEntries;
    // Totals that rest on a choice unknown to this form can't be taken as they are. In an XFA form
    // this is assumed of every calculated field, in others of those for which a list was asked.
    if (isOwnItem || hasOtherOwnItems(whole.get(), response, name))
        for (const FieldAdaptor& total : CollectDataObjects(whole.get()))
            if (std::u16string own{GetDataName(total).units()};
                total.isCalculated() && (HasXFAForm(whole.get()) || asked.haveAnyFor(own)))
                totals.ofOwnItems.insert(std::move(own));
    // Who has signed the answer sees the correction in it, and what follows from that.
    TakeTotals(whole.get(), response, totals, TotalsAre::put);
    tell({.ofOtherForm = std::move(totals.ofOtherForm)});
    // A total under a signature lock goes into the table, and a message tells the person so. Each
    // entry in replaced needs one in values, or at() throws.
    for (const XFAOwnValue& total : totals.replaced)
        if (CPDField* const own = FindFieldByName(
                GetAllFields(response, true), FormString::fromText(total.field.handle()));
            own && IsLockedBySignature(*own)) {
            putIntoRow(response, FieldAdaptor{*own}, totals.values.at(total.field));
            CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Locked/Calculation");
            message.replaceCString("%1", total.field);
            ShowNoteText(nullptr, message);
        }
    return true;
}

void UpdateSignedTotals(PDDoc dataSet, PDDoc response)
{
    // Other answers are left alone: this is for signed XFA answers in an XFA data set, whose
    // totals are kept in the table.
    if (!HasXFAForm(dataSet) || !HasXFAForm(response) || !HasSignedField(response))
        return;
    ReturnedTotals totals;
    CalculateByOwnTemplate(dataSet, response, totals);
    for (const auto& [name, value] : CollectDataValues(response))
        if (value.field.isCalculated() && value.field.isReadOnly()) {
            const auto other = totals.values.find(name);
            putIntoRow(
                response, value.field, other == totals.values.end() ? value.text : other->second);
        }
}

CompletedTotals CompleteReturnedData(
    PDDoc form, const std::set<std::u16string>& given, const CAS::Text& file)
{
    ReturnedTotals totals = CalculateReturnedTotals(form, &given);
    // Nobody has calculated the totals of a form that he has left empty.
    if (!totals.areOfGiven && std::ranges::none_of(totals.values, [](const auto& total) {
            // A total such as "0.00" or an empty one has no digit from 1 to 9. If all are like
            // that and none comes from given values, the caller gets the note without totals.
            return total.second.units().find_first_of(u"123456789") != std::u16string_view::npos;
        }))
        return {.note = noteTotals(totals, file)};
    CompletedTotals completed{{totals.values.begin(), totals.values.end()},
        {totals.defaults.begin(), totals.defaults.end()}, noteTotals(totals, file)};
    // These names tell the caller which totals stood there with another value or were missing.
    for (const auto* const values : {&totals.replaced, &totals.ofMissing})
        for (const XFAOwnValue& total : *values)
            completed.old.emplace(total.field.units());
    return completed;
}

CAS::Text GetShortName(PDDoc form)
{
    constexpr std::size_t longestName = 32;
    return ShortenFileNameForDisplay(GetPathOfDocument(form), longestName);
}

void NoteOwnValues(PDDoc form, const CAS::Text& file, InputReports& reports)
{
    if (!XFA.isXFADocument(form))
        return;
    XFAStoredValues stored{form};
    // Measured before the search for values, which would otherwise go through an oversized tree
    // first. Over the limit, the whole form is refused with an error.
    if (XFADataModelImpl* const data = stored.getData(); data && hasTooManyValues(*data))
        raiseHostError(errFileTooLarge);
    std::vector<XFAOwnValue> values = stored.findOwnValues();
    std::erase_if(values, [](const XFAOwnValue& own) { return own.fillsGap; });
    reports.addOwnValues(file, values);
}

CAS::Text GetSubmissionId(const DocFormState& form)
{
    const CAS::Text id = form.getWorkflowText("submissionId");
    // Without a submission identifier, that of the file is used. Several answers may share it,
    // which is why identify adds digests where hasOwnId says no.
    return id.isEmpty() ? idOfFile(form.getPDDoc()) : id;
}

CAS::Text AddDigest(CAS::Text id, const MD5Digest& digest)
{
    // The result is "id-digest", or the digest alone if the identifier is empty.
    if (!id.isEmpty())
        id.append(CAS::Text::fromChar('-'));
    id.append(BytesToHexText(digest));
    return id;
}

CAS::Text GetIdWithBytes(const DocFormState& form)
{
    return AddDigest(GetSubmissionId(form), DigestReturnedFile(GetPathOfDocument(form.getPDDoc())));
}

void MarkAsAdded(DocFormState& form, bool hadChanges)
{
    const std::uint32_t state = form.getWorkflowState();
    const bool isOld = form.getWorkflowText("version").utf8() == "1.0";
    // A returned form of version 1.0, and one that is merely distributed, are marked only if they
    // have an ad hoc state. Other returned forms are marked in any case.
    const bool isReturned = state == WorkflowState::returnedForm && !isOld;
    const bool mayBeReturned
        = state == WorkflowState::returnedForm || state == WorkflowState::distributedForm;
    if (!isReturned && !(mayBeReturned && form.readAdhocFormState()))
        return;
    form.setWorkflowState(WorkflowState::finished);
    // With unsaved changes from before, saving here would also write those of the person, so the
    // mark waits for his own saving.
    if (!hadChanges)
        PDModel.saveDoc(form.getPDDoc(), appendChanges, nullptr, nullptr);
}

// hadChanges_ is read before add changes the document itself. It tells save later whether unsaved
// work of the person is in there, in which case the file is not written for him.
ResponseCompiler::ResponseCompiler(DocFormState& dataSet)
    : dataSet_{dataSet}
    , document_{dataSet.getPDDoc()}
    , hadChanges_{HasUnsavedChanges(document_)}
    , columns_{GetColumnSubtypes(document_)}
    , removed_{ListRemovedResponses(document_)}
    , takenFiles_{document_}
    , size_{sizeOf(GetPathOfDocument(document_))}
{
    // Without a window, fields of an XFA form are known by their columns alone.
    if (HasXFAForm(document_)) {
        for (const auto& [key, subtype] : columns_)
            if (const CAS::Text name = GetDataNameOfColumn(key); !name.isEmpty())
                fieldNames_.insert(name);
    } else {
        fieldNames_ = CollectDataNames(document_);
    }
}

// Each look at the table and each correction reads or writes all that is attached to its answers.
// Nobody takes all of the room there is for that: the next ones have half of the rest, and those of
// ordinary size always come in.
bool ResponseCompiler::hasRoomFor(std::uint64_t size) const
{
    // Up to 1 MiB always passes. An empty data set takes a form of up to 512 MiB, and one that has
    // grown to 768 MiB takes 128 MiB. The total is compared first, so the subtraction can't wrap
    // around.
    constexpr std::uint64_t ordinary = 1 << 20, most = 1 << 30;
    return size <= ordinary || (size_ < most && size <= (most - size_) / 2);
}

// The form is identified, compared with what is known, stored and entered in the table, in that
// order, with questions in between. The result is known for a repetition and refused where a rule
// or the person turns it down. A response may leave with another name than it came with. Errors
// are thrown if it is out of proportion, or if storing one from a folder fails.
AddResult ResponseCompiler::add(DocFormState& form, AddedResponse& response)
{
    const CAS::Text file
        = firstOf(response.shownName, GetFileName(GetPathOfDocument(form.getPDDoc())));
    const int kind = form.refreshState();
    // One that its sender has protected can't be filled in any more, which nobody wants here. One
    // with a few boxes is not offered to be filled in, and has answers all the same.
    const bool hasFields = HasFieldsAnywhere(form.getPDDoc());
    const bool hasAnswers = hasFields && (!form.canFillIn() || !HasXFAForm(form.getPDDoc()));
    if ((kind != FormKind::pdfForm && kind != FormKind::xfaForm && !hasAnswers)
        || IsPortfolio(form.getPDDoc())) {
        reports.add(hasFields || IsPortfolio(form.getPDDoc())
                ? aboutForm(IDS_COMPILEDATA_INVALID_DATA, file)
                : aboutForm("HasNoFields", file));
        return AddResult::refused;
    }
    const bool isFromFolder = response.file.has_value();
    // A file that was dealt with before ends here, before its values are read and digested.
    if (isFromFolder && takenFiles_.find(*response.file) != TakenFiles::State::isNew)
        return AddResult::known;
    if (IsOutOfProportion(form.getPDDoc(), response.size))
        raiseHostError(errDecodesTooLarge);
    // Goes before hasOwnId and identify, which depend on its result: if the identifier turns out
    // to be shared, this very form is already told apart by its bytes.
    noteIdOfSeveral(form);
    const bool isKnownByBytes = !response.isExport && !hasOwnId(form);
    const CAS::Text id = isKnownByBytes || response.name.isEmpty() ? identify(form) : CAS::Text{};
    if (response.name.isEmpty())
        response.name = id;
    // A form that carries the identifier of a response is treated as that response, whatever name
    // its caller has given.
    if (const CAS::Text known = findSubmission(form); !known.isEmpty())
        response.name = known;
    bool isKnown = PDModel.isEmbeddedFileValid(FindResponse(document_, response.name));
    const CAS::Text copy = id.isEmpty() ? GetSubmissionId(form) : id;
    const std::string wholeName = file.utf8(); // perhaps with its folder
    const CAS::Text ownName = CAS::Text::fromUTF8(wholeName.substr(wholeName.rfind('/') + 1));
    const CorrectedAnswers::Former former = correctedAnswers_.find(form, copy, ownName);
    // A former answer that is merely possible serves for the notes further below. It doesn't lend
    // its name, and neither does any former answer to a file from a folder.
    const bool mayBeCorrected
        = !former.name.isEmpty() && former.kind != CorrectedAnswers::Former::possible;
    if (mayBeCorrected && !isFromFolder) {
        response.name = former.name;
        isKnown = true;
    }
    const bool wasRemoved = !isKnown && removed_.contains(response.name.utf8());
    Answer answer = digestAnswer(form, response.name);
    answer.isExport = response.isExport;
    if (!IsAsSent(form))
        std::ranges::move(ListMarksOfCopy(form, copy), std::back_inserter(answer.copies));
    if (isFromFolder && !IsAsSent(form))
        answer.replaced = takenFiles_.responsesOf(response.file->name);
    // Where no identifier can be relied on, the file is remembered by its bytes, so that the same
    // one is recognized when it comes again.
    if (isKnownByBytes && !(answer.hasTexts && hasIdOfCopy(form))) {
        if (!isFromFolder)
            answer.file = ToAnswerFile(GetPathOfDocument(form.getPDDoc()));
        answer.bytes = BytesToHexText(ComputeMD5(id.utf8())).utf8();
    }
    // By its bytes it is known again where its identifier turns out to be that of several, and
    // where others may say the same. The response itself may be written anew.
    const auto wordOfBytes = [&] {
        return std::string{copyWord}
        + BytesToHexText(ComputeMD5(identifyByBytes(form).utf8())).utf8();
    };
    if (!isKnownByBytes && !response.isExport && form.getWorkflowText("submissionId").isEmpty())
        answer.copies.push_back(wordOfBytes());
    // Built for the first form that gets this far and then kept. Each added answer is entered
    // below, so repetitions within one run are found as well.
    if (!knownAnswers_)
        knownAnswers_.emplace(document_);
    const bool isSentAgain = IsAsSent(form) && !knownAnswers_->knowsFileOf(answer);
    // Many programs leave each copy the identifier of the form that they fill. In a poll, equal
    // files that lie beside each other may be of several people.
    const bool isVote = isFromFolder && !IsAsSent(form) && !answer.hasTexts;
    const KnownAnswer* same = knownAnswers_->find(answer, !hasRefused_ && !isVote);
    if (same && isVote && isOfFolder(same->id))
        same = nullptr;
    const auto isFileAgain = [&] {
        return knownAnswers_->knowsFileOf({.identities = {wordOfBytes()}, .sender = answer.sender});
    };
    const bool isLaterCopy = former.kind == CorrectedAnswers::Former::likely
        && !(isKnownByBytes && answer.hasTexts && isFileAgain());
    // The values match those of a row, but there are signs that the file is a different one. Two
    // people may have answered alike, so the person is asked before it is dismissed.
    bool isEqualFile = same && same->row
        && (isLaterCopy || knownAnswers_->isOfOtherFile(answer)
            || (isKnown && !isFromFolder && !answer.hasTexts && !IsAsSent(form)
                && !hasFileOf(form.getPDDoc(), response.name) && !isFileAgain()));
    // A file there comes in without a question: it may be the only one of another person.
    if (!same && !isFromFolder) {
        same = knownAnswers_->findEqualFile(answer);
        isEqualFile = same != nullptr;
    }
    if (isEqualFile && acceptsForAll(addsEqualFiles_, "EqualFile", file)) {
        // With a free name and no match left, the steps below treat the answer as new.
        response.name = GetFreeResponseName(document_, response.name);
        isKnown = false;
        same = nullptr;
    }
    // What somebody has put there since it was archived, he means anew.
    const bool isPutAgain = same && !same->row && isFromFolder && response.file->seen >= same->end;
    // A submission in the form in which it was sent remains a repetition even then, and ends with
    // the message below.
    if (isPutAgain && !IsAsSent(form))
        same = nullptr;
    const bool mayBeNews = !IsAsSent(form) && !form.getWorkflowText("submissionId").isEmpty();
    // An answer is known if it matches a row, or if the response of its name has equal values. The
    // second is not enough for a changed submission or a file that replaces an earlier one.
    // Comparing values opens stored responses, so it comes last.
    if ((same && same->row)
        || (isKnown && !mayBeNews && answer.replaced.empty()
            && hasSameValues(form, response.name))) {
        // Noted although nothing is added, so that the file is not examined again the next time.
        noteFile(response, same ? same->id : IdOfResponse(response.name));
        if (!isFromFolder)
            reports.add(aboutForm(IDS_ERROR_DATA_ALREADY_IN_DATASET, file));
        else if (isSentAgain) { // whose file has a name that says nothing
            const CAS::Text sender = firstOf(firstOf(answer.name, answer.email), file);
            reports.addNote(aboutForm("SentAgain", sender), sender);
        }
        return AddResult::known;
    }
    // From here on, a match has no row in the table any more.
    if (same && isFromFolder) {
        if (!isPutAgain) // or it would be deleted
            noteFile(response, same->id);
        reports.add(aboutForm("RepeatsRemoved", file));
        return AddResult::known;
    }
    const std::uint64_t size
        = response.size ? response.size : sizeOf(GetPathOfDocument(form.getPDDoc()));
    // Only answers that would really come in are measured, so a repetition doesn't cause a message
    // about room.
    if (!hasRoomFor(size)) {
        reports.add(aboutForm("NoRoom", file));
        return AddResult::refused;
    }
    if ((isKnown || wasRemoved) && isFromFolder) {
        // Nobody is asked about files from a folder. They get a name of their own beside the
        // earlier response.
        response.name = nameLaterFile(response);
    } else if (isKnown || wasRemoved || same) {
        // One that is known is a corrected answer, or another person's who has filled in a copy of
        // the same file. So it mostly is with another form, about which he is asked below.
        constexpr int yes = 1;
        // The cases go from the most specific to the general one. Most questions are put once for
        // all files of their kind, while a submission that returns with other values is asked
        // about each time.
        const auto isWanted = [&] {
            if (!isKnown)
                return acceptsForAll(addsRemoved_, "WasRemoved", file);
            const bool isSent = !form.getWorkflowText("submissionId").isEmpty();
            // Whose program has changed the look of his answer, or somebody has commented on it.
            if (!isSent && hasSameValues(form, response.name, Comparison::fieldsAlone))
                return acceptsForAll(addsCopies_, "SameValues", file);
            if (!isSent && mayBeCorrected)
                return acceptsForAll(addsCorrected_, "SameIdOfFile", file);
            if (!isSent) // programs that save many files in a second may give all one identifier
                return hasOtherFields(form, CollectDataNames(form.getPDDoc()))
                    || acceptsForAll(addsOtherValues_, "SameIdOfOther", file);
            return AskYesNo(nullptr, aboutForm("KnownWithOtherValues", file), true) == yes;
        };
        if (!isWanted()) {
            reports.add(aboutForm("NotAdded", file));
            hasRefused_ = true;
            return AddResult::refused;
        }
        response.name = GetFreeResponseName(document_, response.name);
    }
    // What was sent then is in the table: this is what somebody has made of it since.
    if (isKnown)
        answer.time.reset();
    const ScopedPermissionGrant grant{document_, permissionDocument, modifyOperation};
    // The collection is asked about first, and a no there spares the question about fields.
    // acceptsFieldsOf also sets hasOtherFields_, on which the columns, the totals and the row
    // depend below.
    if (!acceptsCollectionOf(form) || !acceptsFieldsOf(form, response))
        return AddResult::refused;
    addMissingColumns();
    std::vector<XFAOwnValue> wereLocked;
    ReturnedTotals totals;
    if (const std::int32_t error = tryHost([&] {
            reports.addFormDoubts(file, form.getPDDoc(),
                !hasOtherFields_ || areOfOneWorkflow(dataSet_, form) ? document_ : nullptr);
            reports.addTotals(
                "OutsideFields", file, ListTextsOverEmptyFields(form.getPDDoc(), document_));
            wereLocked = ListChangedLockedValues(form.getPDDoc());
            // Before it is saved, and gets the looks that it lacks.
            reports.addValues("ImportData/SharedCodes", file, FindSharedChoices(form.getPDDoc()));
            reports.addValues("ImportData/Fractions", file, FindRoundedEntries(form.getPDDoc()));
            totals = storeForm(form, document_, response,
                hasOtherFields_ && !areOfOneWorkflow(dataSet_, form), wholeForms_);
        })) {
        if (isFromFolder) // its caller remembers it, and tells the file's own name
            raiseHostError(error);
        reports.addFailure(file, error);
        return AddResult::refused;
    }

    const CosObj collection = PDModel.getCollection(document_);
    // In a PDF collection this entry names the attachment that is shown first. The first response
    // sets it, and later ones leave it alone.
    if (!Cos.dictHasKey(collection, "D"_atom)) {
        const auto name = response.name.getBytes(CAS::TextFormat::markedUTF16);
        CoreTool.setCollectionInitialDocument(
            collection, name.data(), static_cast<std::int32_t>(name.size()));
    }

    const PDFileSpec row = FindResponse(document_, response.name);
    if (GetResponseFileName(row).compare(ownName) != 0)
        NoteArrivedFileName(row, ownName);
    const CAS::Text email = form.getWorkflowText("respondent");
    const CAS::Text name = form.getWorkflowText("respondentName");
    if (columns_.contains(Core.atomFromString(hasOtherFieldsColumn)))
        SetTextCell(
            row, hasOtherFieldsColumn, MakeUIStringText(hasOtherFields_ ? IDS_YES : IDS_NO));
    SetTextCell(row, respondentNameColumn,
        firstOf(firstOf(name, email), MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)));
    const HostTimeRec arrived = response.received ? *response.received : whenSaved(form.getPDDoc());
    // The sender's own clock counts only for an answer with a submission time that still applies.
    // Others get the time at which they came.
    const HostTimeRec received = answer.time ? earlierOf(timeOfSubmission(form), arrived) : arrived;
    Portfolio.setCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &received);
    SetTextCell(row, respondentEmailColumn, email);
    // Asked before the answer itself is added to the known ones, or it might be found as its own
    // twin.
    const PDFileSpec twin = knownAnswers_->findTwin(answer);
    const PDFileSpec other = twin ? twin
        : former.name.isEmpty()   ? nullptr
                                  : FindResponse(document_, former.name);
    // Who answers each year writes much of the same again.
    const bool isOfOtherYear = other && !twin && former.kind == CorrectedAnswers::Former::possible
        && (HasOtherFields(other) != hasOtherFields_ || !IsForCollectionOf(other, answer));
    if (other && !isOfOtherYear) {
        const CAS::Text otherFile = GetResponseFileName(other),
                        person = CorrectedAnswers::findPerson(form.getPDDoc(), other);
        constexpr int mostInSentences = 3;
        // The first three get a sentence each. From the fourth on, the pairs are gathered under
        // one message, so a large folder doesn't produce hundreds of sentences.
        if (++twins_ <= mostInSentences) {
            std::string named = "'" + NameInMessage(otherFile).utf8() + "'";
            if (!person.isEmpty())
                named.append(" (").append(NameInMessage(person).utf8()).append(")");
            reports.addNote(
                aboutForm(twin ? "Twin" : "LaterVersion", file, CAS::Text::fromUTF8(named)));
        } else {
            constexpr std::size_t mostPairs = 1'000;
            const CAS::Text pair = CAS::Text::fromUTF8(file.utf8() + " (" + otherFile.utf8()
                + (person.isEmpty() ? "" : ", " + person.utf8()) + ")");
            reports.addNote(
                aboutForm(twin ? "OtherTwin" : "OtherLaterVersion", pair), pair, mostPairs);
        }
    }
    knownAnswers_->add(response.name, answer, ToAnswerTime(received));
    if (columns_.contains(Core.atomFromString(accountingResultColumn)))
        SetTextCell(row, accountingResultColumn, MakeUIStringText(IDS_QB_RESULT_NOT));
    for (const XFAOwnValue& total : totals.ofThisVersion)
        response.ownTotals.erase(total.field); // which is named already
    // The values may refer to fields of the form that openOther has opened, which lasts until its
    // next call. They are used up within this one.
    const DataValues values = ReadAnswer(form.getPDDoc(),
        wholeForms_.openOther(
            form.getPDDoc(), hasOtherFields_ && !areOfOneWorkflow(dataSet_, form)));
    // A plain form with just the known names can't bring new columns, and the search for them is
    // skipped.
    const bool mayHaveMore
        = HasXFAForm(form.getPDDoc()) || !areSame(CollectDataNames(form.getPDDoc()), fieldNames_);
    const bool isWhole
        = !mayHaveMore || AddColumnsOfRows(document_, form.getPDDoc(), values, columns_);
    NoteValuesLeftOut(document_, row, values, columns_, isWhole);
    std::vector<XFAOwnValue> notOffered;
    for (const auto& [field, sent] : values) {
        CPDField* const buttons = sent.field.getPDField();
        CPDField* const own = buttons && HasItems(*buttons)
            ? FindFieldAdaptor(document_, field).getPDField()
            : nullptr;
        if (own && HaveOtherNumbers(*own, *buttons))
            reports.addOtherNumbers({std::u16string{field.units()}});
        // A total that was calculated here takes the place of the one that was sent.
        const auto total = totals.values.find(field);
        const DataValue value{
            total == totals.values.end() ? sent.text : total->second, sent.field, sent.reader};
        if (response.ownTotals.contains(field) && !IsSameTotal(value.text, {}))
            totals.ofThisVersion.push_back({field, value.text});
        const auto column = columns_.find(FindColumnKey(field));
        // A value without a column stays in the embedded form, and NoteValuesLeftOut has noted it
        // above.
        if (column == columns_.end())
            continue;
        // One cell that can't be written doesn't keep the others from being filled in.
        tryHost([&] { SetDataCell(row, column->first, column->second, value); });
        if (sent.field.getKind() == FieldAdaptor::Kind::text || response.undecided.contains(field))
            continue;
        CAS::Text choices = FindChoicesNotOffered(
            FindFieldOfColumn(document_, column->first), sent.field, sent.text);
        if (!choices.isEmpty())
            notOffered.push_back({field, std::move(choices)});
    }
    reports.addValues("AddToDataSet/NotOffered", file, notOffered);
    // The next forms may be corrections of this answer, and find it here.
    correctedAnswers_.add(response.name);
    // These totals are reported by version, so that many answers of one version can share a
    // message. The list is emptied to keep them out of the note below.
    if (!totals.ofOtherVersion.empty())
        reports.addOtherVersion(
            file, DigestVersion(form.getPDDoc()), std::exchange(totals.ofOtherVersion, {}));
    if (const CAS::Text note = noteTotals(totals, file); !note.isEmpty())
        reports.addNote(note, file);
    size_ += size;
    // A list that exists is kept up to date. If there is none yet, findSubmission builds it from
    // the data set, which has the new name by then.
    if (knownNames_)
        knownNames_->append(response.name.utf8()).append("\n");
    haveArrived_ = isFromFolder;
    noteFile(response, IdOfResponse(response.name), true);
    // Entries here tell save that there is something to store and to count.
    counted_.push_back({.id = response.name, .date = MakeRecordDate(received)});
    if (!IsOfWhollyOtherForm(document_, row)) { // or its sender has yet to answer this one
        counted_.back().name = name;
        counted_.back().email = email;
    }
    if (!wereLocked.empty())
        reports.addNote(
            aboutForm("Locked", file, CAS::Text::fromUTF8(ListXFAValues(wereLocked))), file);
    reports.addFileDoubts(file, form.getPDDoc());
    if (hasOtherRecords(form.getPDDoc()))
        reports.add(aboutForm("OneOfRecords", file));
    return AddResult::added;
}

bool ResponseCompiler::knows(DocFormState& form)
{
    // Looks without adding anything. The known answers are read afresh, so this doesn't depend on
    // earlier calls of add.
    return !findSubmission(form).isEmpty()
        || KnownAnswers{document_}.find(digestAnswer(form, GetSubmissionId(form)));
}

// For a file whose name another one has had before: the same in all programs that gather.
CAS::Text ResponseCompiler::nameLaterFile(const AddedResponse& response) const
{
    constexpr std::size_t enough = 8;
    // For "id" and a digest that begins with 1a2b3c4d the name is "id[1a2b3c4d]", and
    // "id[1a2b3c4d-2]" if that is taken or was removed. hasSameValues and hasFileOf find such
    // responses by the "[". The response must have a file.
    const std::string start = response.name.utf8() + "[" + response.file->digest.substr(0, enough);
    for (int time = 1;; ++time) {
        const CAS::Text name = CAS::Text::fromUTF8(
            start + (time > 1 ? "-" + std::to_string(time) : std::string{}) + "]");
        if (!PDModel.isEmbeddedFileValid(FindResponse(document_, name))
            && !removed_.contains(name.utf8()))
            return name;
    }
}

// Some programs leave a form the identifier that all have got. The file itself tells these apart:
// its values may be those of somebody else, too.
CAS::Text ResponseCompiler::identify(DocFormState& form)
{
    return hasOwnId(form) ? GetSubmissionId(form) : identifyByBytes(form);
}

CAS::Text ResponseCompiler::identifyByBytes(DocFormState& form)
{
    CAS::Text id = GetSubmissionId(form);
    // If the file can't be read, the plain identifier has to do, without any digest.
    if (!tryHost([&] { id = GetIdWithBytes(form); }))
        return id;
    std::string values;
    for (const std::string& text : textsOfValues(form.getPDDoc()))
        values.append(text).append(1, '\0');
    // The whole reads "id-bytes-values", with one digest for the file and one for what its fields
    // say.
    return AddDigest(std::move(id), ComputeMD5(values));
}

bool ResponseCompiler::hasOwnId(const DocFormState& form)
{
    // A submission identifier is enough by itself. That of a file counts only if it is neither the
    // blank form's nor one that several people share.
    return !form.getWorkflowText("submissionId").isEmpty()
        || (hasIdOfCopy(form) && !hasIdOfSeveral(form));
}

// Which may still be that of all that were saved in one second.
bool ResponseCompiler::hasIdOfCopy(const DocFormState& form)
{
    const CAS::Text copy = GetIdOfCopy(form.getPDDoc());
    return !copy.isEmpty() && !isOfBlankForm(form, copy);
}

// So it is where a website fills many copies of a file that isn't the one which was sent out, and
// leaves each its identifier.
bool ResponseCompiler::hasIdOfSeveral(const DocFormState& form) const
{
    const std::string id = GetIdOfCopy(form.getPDDoc()).utf8();
    // The test for an empty identifier is needed because an empty text would be found in any list.
    return HasDocIdOfItsSecond(form.getPDDoc())
        || (!id.empty() && dataSet_.getWorkflowText(idsOfSeveral).utf8().find(id) != id.npos);
}

void ResponseCompiler::noteIdOfSeveral(const DocFormState& form)
{
    if (!form.getWorkflowText("submissionId").isEmpty() || !hasOwnId(form))
        return;
    const CAS::Text id = GetIdOfCopy(form.getPDDoc());
    const PDFileSpec known = FindResponse(document_, id);
    // It takes two answers to show that an identifier is shared: one that is stored under it, and
    // this one, which isOfSomebodyElse ascribes to another person. From then on the data set's
    // record has it for later runs, too.
    if (!PDModel.isEmbeddedFileValid(known)
        || !CorrectedAnswers::isOfSomebodyElse(form.getPDDoc(), known))
        return;
    CAS::Cab record;
    record.putText(idsOfSeveral,
        CAS::Text::fromUTF8(dataSet_.getWorkflowText(idsOfSeveral).utf8() + id.utf8() + ' '));
    dataSet_.storeWorkflowRecord(record, true);
}

// Whether it is that of a form which was sent out, and so of everybody's copy.
bool ResponseCompiler::isOfBlankForm(const DocFormState& form, const CAS::Text& id)
{
    const auto isBlankOf = [&](const CAS::Text& workflowId) {
        // The blank form of a workflow is opened once at most, and its identifiers are kept. On
        // later calls the record is empty, so nothing is appended twice. A form that can't be read
        // adds no identifier.
        const auto [blank, isNew] = blankIds_.try_emplace(workflowId.utf8());
        const CAS::Cab record
            = isNew ? GetWorkflowStore().findWorkflowRecord(workflowId) : CAS::Cab{};
        const CAS::Path path
            = record.handle() ? ParseRecordPath(record.getText("formFilePath")) : CAS::Path{};
        if (path.hasPath() && path.isFile())
            tryHost([&] {
                const FormFile file{
                    PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
                blank->second = idOfFile(file.get()).utf8();
            });
        if (record.handle())
            blank->second += ' ' + record.getText(mendedFormsInRecord).utf8();
        return blank->second.find(id.utf8()) != std::string::npos;
    };
    // The data set's own record is searched first, which opens no file. The identifier must not be
    // empty, as it would be found in any text; both callers see to that.
    return dataSet_.getWorkflowText("blankFormId").utf8().find(id.utf8()) != std::string::npos
        || isBlankOf(dataSet_.getWorkflowText("workflowId"))
        || isBlankOf(form.getWorkflowText("workflowId"));
}

// The response that this one is a copy of: services that keep folders in step leave some there, as
// "day_ID (1).xfdf", and people save a response as a file of its own.
CAS::Text ResponseCompiler::findSubmission(const DocFormState& form)
{
    constexpr std::size_t shortestId = 16;
    const std::string id = form.getWorkflowText("submissionId").utf8();
    // A short identifier might be part of another response's name by mere chance.
    if (id.size() < shortestId)
        return {};
    if (!knownNames_) {
        // Each name stands between line breaks, the first one too, so its beginning and end can be
        // found around any match.
        knownNames_ = "\n";
        for (const CAS::Text& name : ListResponses(document_))
            knownNames_->append(name.utf8()).append("\n");
        // Removed responses are listed as well, so that a copy of one is recognized and add can
        // ask whether it is wanted again.
        for (const std::string& name : removed_)
            knownNames_->append(name).append("\n");
    }
    const std::size_t found = knownNames_->find(id);
    if (found == knownNames_->npos)
        return {};
    // In "\nday_ID\nother\n" a match for "ID" lies within the first line, and the result is
    // "day_ID".
    const std::size_t start = knownNames_->rfind('\n', found) + 1;
    return CAS::Text::fromUTF8(
        std::string_view{*knownNames_}.substr(start, knownNames_->find('\n', found) - start));
}

Answer ResponseCompiler::digestAnswer(DocFormState& form, const CAS::Text& name)
{
    std::string values;
    for (const std::string& text : textsOfValues(form.getPDDoc()))
        values.append(text).append(1, '\0');
    // Removes the last separator. There is always one, since textsOfValues ends with a digest even
    // for an empty form.
    values.pop_back();
    // The prefix says whose values these are, so equal values of two people give different
    // digests. It reads values at the moment of the call: once the texts of the file's fields are
    // put there below, it digests those.
    const auto digestWith = [&](std::string whose) {
        return BytesToHexText(ComputeMD5(whose.append(1, '\0').append(values))).utf8();
    };
    Answer answer;
    answer.values = digestWith({});
    // Two texts or more count as telling one person from another. Ticks, or a single text, may
    // well be the same for several.
    answer.hasTexts = std::ranges::count_if(CollectDataObjects(form.getPDDoc()),
                          [&](const FieldAdaptor& field) {
                              return field.getKind() == FieldAdaptor::Kind::text && field.isFilled()
                                  && IsForPeople(form.getPDDoc(), field);
                          })
        > 1;
    answer.fields = withoutPlaces(CollectDataNames(form.getPDDoc()));
    const CAS::Text collection = GetPlainWorkflowId(form.getWorkflowText("workflowId"));
    // Left empty for an answer of the data set's own collection.
    if (collection.compare(GetPlainWorkflowId(dataSet_.getWorkflowText("workflowId"))) != 0)
        answer.collection = collection.utf8();
    answer.email = form.getWorkflowText("respondent");
    answer.name = form.getWorkflowText("respondentName");
    answer.sender = AnswerSender::of(answer.name, answer.email);
    if (!answer.email.isEmpty())
        answer.contents.push_back(
            digestWith(RespondentKey(answer.email) + " " + answer.name.utf8()));
    const CAS::Text submission = form.getWorkflowText("submissionId");
    const bool isSent = IsAsSent(form);
    if (isSent)
        if (const std::optional<HostTimeRec> time = timeOfSubmission(form))
            answer.time = ToAnswerTime(*time);
    // People also send the file by itself, to be sure.
    const CAS::Text copy
        = isSent ? form.getWorkflowText("documentId") : GetIdOfCopy(form.getPDDoc());
    // An identifier that several share is used only together with something that tells the person:
    // a submission, or enough texts.
    const bool tellsPerson = isSent || answer.hasTexts || !hasIdOfSeveral(form);
    if (!copy.isEmpty() && !isOfBlankForm(form, copy) && tellsPerson)
        (isSent ? answer.contents : answer.identities).push_back(digestWith(copy.utf8()));
    if (isSent || submission.isEmpty())
        answer.identities.push_back(digestWith((isSent ? submission : name).utf8()));
    // Other programs may leave out the XFA part when they save it again.
    const bool hasXFA = HasXFAForm(form.getPDDoc());
    if (!isSent && (hasXFA || HasLostXFA(form.getPDDoc()))) {
        values = valuesOfFields(form.getPDDoc());
        const auto wordOf = [&](std::string_view whose, const char* part) {
            return std::string{copyWord} + digestWith(std::string{whose} + part);
        };
        // A copy with its XFA part is marked "whole" and looks for "fields"; one that has lost it
        // does the reverse. So the two find each other in whichever order they come.
        const char* const own = hasXFA ? " whole" : " fields";
        const char* const other = hasXFA ? " fields" : " whole";
        if (!values.empty()) {
            answer.copies = {wordOf(name.utf8(), own), wordOf({}, own)};
            answer.otherCopy = wordOf(name.utf8(), other);
            answer.otherTwin = wordOf({}, other);
        }
    }
    return answer;
}

// As the response of that name, or one that has come in beside it. What people have said is
// remembered, and this is for what the table says now. Thousands may have one identifier.
bool ResponseCompiler::hasSameValues(
    DocFormState& form, const CAS::Text& name, Comparison comparison) const
{
    const auto read = [&](PDDoc document) {
        std::vector<std::string> texts = textsOfValues(document);
        if (comparison == Comparison::fieldsAlone)
            texts.pop_back();
        return texts;
    };
    const std::vector<std::string> values = read(form.getPDDoc());
    const std::string own = name.utf8();
    // Each comparison opens and loads a stored form, so ten with a fitting name are the most.
    // Other names don't use up the count.
    int left = 10;
    return std::ranges::any_of(ListResponses(document_), [&](const CAS::Text& each) {
        const std::string other = each.utf8();
        if ((other != own && !other.starts_with(own + "[")) || left-- <= 0)
            return false;
        const FormFile stored{GetResponsePath(document_, each)};
        LoadReturnedForm(stored.get());
        return read(stored.get()) == values;
    });
}

// Under that name, or beside it. A response begins with the bytes of the file that has come.
bool ResponseCompiler::hasFileOf(PDDoc form, const CAS::Text& name) const
{
    constexpr std::uint32_t largestForm = 1u << 25; // others are known by their identifiers alone
    const auto read = [](const CAS::Path& path) {
        const auto file = CAS::File::readAll(path, largestForm);
        return std::string{reinterpret_cast<const char*>(file.data()), file.size()};
    };
    // XFA forms count as found without being read. For others, a file that can't be read leaves
    // the answer at no.
    bool isFound = HasXFAForm(form); // which is written anew
    if (!isFound)
        tryHost([&] {
            const std::string own = read(GetPathOfDocument(form)), start = name.utf8() + "[";
            int left = 10;
            isFound = std::ranges::any_of(ListResponses(document_), [&](const CAS::Text& each) {
                // The stored file may be longer than the one that has come, as changes were
                // appended to it, so its beginning is compared.
                return (each.compare(name) == 0 || each.utf8().starts_with(start)) && left-- > 0
                    && read(GetResponsePath(document_, each)).starts_with(own);
            });
        });
    return isFound;
}

bool ResponseCompiler::hasOtherFields(
    const DocFormState& form, const std::set<CAS::Text, TextOrder>& names) const
{
    // Names that are exactly the same settle the matter without a look at workflows or scripts.
    return !areSame(names, fieldNames_) && !isSameForm(form, names);
}

// People add rows to an XFA form, open and close parts of it, and add pages to others.
bool ResponseCompiler::isSameForm(
    const DocFormState& form, const std::set<CAS::Text, TextOrder>& names) const
{
    const bool isOfWorkflow = areOfOneWorkflow(dataSet_, form);
    // Another program may have left out the XFA part, and kept the fields of all rows.
    if (HasXFAForm(document_) && withoutPlaces(names) == withoutPlaces(fieldNames_))
        return true;
    // Two XFA forms may differ in their rows, so being of one workflow or having the same scripts
    // is enough.
    if (HasXFAForm(document_) && HasXFAForm(form.getPDDoc()))
        return isOfWorkflow || ReadFormScripts(document_) == ReadFormScripts(form.getPDDoc());
    // A plain form must be of the same workflow and have every field of the data set. Each further
    // field has to lie on an added page or be one of several that once shared a name.
    return isOfWorkflow && std::ranges::includes(names, fieldNames_, TextOrder{})
        && std::ranges::all_of(names, [&](const CAS::Text& name) {
               return fieldNames_.contains(name) || isOnAddedPage(name)
                   || isNamedApart(name, fieldNames_);
           });
}

bool ResponseCompiler::hasAccepted(const std::set<std::u16string>& other) const
{
    return dataSet_.getWorkflowText(acceptedForms).utf8().find(digestNames(other))
        != std::string::npos;
}

void ResponseCompiler::noteAccepted(const std::set<std::u16string>& other)
{
    CAS::Cab record;
    // The list is kept in the data set, so a form that was accepted once is not asked about in
    // later runs.
    record.putText(acceptedForms,
        CAS::Text::fromUTF8(
            dataSet_.getWorkflowText(acceptedForms).utf8() + digestNames(other) + ' '));
    dataSet_.storeWorkflowRecord(record, true);
}

// Many use the same form each year, and last year's answers lie in the same folder.
bool ResponseCompiler::acceptsCollectionOf(const DocFormState& form)
{
    const std::string own = GetPlainWorkflowId(dataSet_.getWorkflowText("workflowId")).utf8();
    const std::string other = GetPlainWorkflowId(form.getWorkflowText("workflowId")).utf8();
    // Without an identifier on either side there is nothing to compare, and the fields decide
    // alone.
    if (own.empty() || other.empty() || own == other)
        return true;
    constexpr int yes = 1;
    const CAS::Text file = GetFileName(GetPathOfDocument(form.getPDDoc()));
    const std::set<std::u16string> collection{{other.begin(), other.end()}};
    // Each collection is asked about once. A yes is also written into the data set and found there
    // by hasAccepted the next time, while a no lasts only as long as this compiler.
    const auto [accepted, isNew] = otherCollections_.try_emplace(other, hasAccepted(collection));
    if (isNew && !accepted->second) {
        accepted->second = AskYesNo(nullptr, aboutForm("OtherCollection", file), true) == yes;
        if (accepted->second)
            noteAccepted(collection);
    }
    if (!accepted->second)
        reports.add(aboutForm("NotOfCollection", file));
    return accepted->second;
}

bool ResponseCompiler::acceptsFieldsOf(DocFormState& form, const AddedResponse& response)
{
    const std::set<CAS::Text, TextOrder> names = CollectDataNames(form.getPDDoc());
    hasOtherFields_ = hasOtherFields(form, names);
    const bool isAsked = hasOtherFields_ || !response.otherForm.empty();
    if (!isAsked || dataSet_.getWorkflowBool("allowMismatchedForms"))
        return true;
    const CAS::Text shortName = firstOf(response.shownName, GetShortName(form.getPDDoc()));
    // The key exists but allows nothing, so somebody has refused such forms once and for all. They
    // are turned down without a question.
    if (dataSet_.copyWorkflowRecord().hasKey("allowMismatchedForms")) {
        reports.add(aboutForm(IDS_ERROR_FIELD_MISMATCH, shortName));
        return false;
    }
    const std::set<std::u16string> other
        = response.otherForm.empty() ? withoutPlaces(names) : response.otherForm;
    // Forms with the same fields get the same decision. No value in the entry means that the
    // question was closed without an answer, which lets nothing in either but is told as
    // undecided.
    if (const auto known = otherForms_.find(other); known != otherForms_.end()) {
        if (!known->second)
            reports.add(aboutForm("Undecided", shortName));
        else if (!*known->second)
            reports.add(aboutForm(IDS_ERROR_FIELD_MISMATCH, shortName));
        return known->second.value_or(false);
    }
    if (hasAccepted(other))
        return true;
    constexpr int closed = 0, yes = 1;
    bool isForAll = false;
    CAS::Text question = MakeUIStringText(IDS_ADDTODATASET_ALLOW_MISMATCHED_FORM);
    question.replaceCString("%1", NameInMessage(shortName));
    const int answer = AskWithTwoButtons(
        nullptr, question, IDS_YES, IDS_NO, questionIcon, &isForAll, IDS_DONT_ASK_AGAIN);
    if (answer == closed) {
        // Kept for this run alone and not written into the data set, so the question comes up
        // again later.
        otherForms_.emplace(other, std::nullopt);
        reports.add(aboutForm("Undecided", shortName));
        return false;
    }
    const bool isAllowed = answer == yes;
    otherForms_.emplace(other, isAllowed);
    if (isAllowed)
        noteAccepted(other);
    // The answer then holds for all other forms, whatever their fields are, also in later runs.
    if (isForAll) {
        CAS::Cab record;
        record.putBool("allowMismatchedForms", isAllowed);
        dataSet_.storeWorkflowRecord(record, true);
    }
    return isAllowed;
}

void ResponseCompiler::addMissingColumns()
{
    const auto add
        = [&](const char* key, UIStringId label, Atom subtype, std::int32_t order, bool isVisible) {
              const Atom column = Core.atomFromString(key);
              // The insertion tests for the column and remembers it in one step, so a column is
              // added to the table once at most.
              if (!columns_.emplace(column, subtype).second)
                  return false;
              AddColumn(document_, {column, MakeUIStringText(label), subtype, order, isVisible});
              return true;
          };
    // The column comes with the first form that has other fields. All responses present by then
    // get a "no", and the new one is not among them yet.
    if (hasOtherFields_
        && add(hasOtherFieldsColumn, IDS_ADDTODATASET_HAS_DIFF_FIELDS, "S"_atom, -1, true))
        for (const CAS::Text& name : ListResponses(document_))
            SetTextCell(
                FindResponse(document_, name), hasOtherFieldsColumn, MakeUIStringText(IDS_NO));
    const CWorkflowInfo* workflow
        = GetWorkflowStore().getWorkflowInfo(dataSet_.getWorkflowText("workflowId"));
    // Names are hidden only where the workflow is known and allows anonymous answers.
    const bool showsNames = !workflow || !workflow->allowsAnonymous();
    add(receivedDateColumn, IDS_SHAREDWF_RECEIVED_DATE, "D"_atom, -10, true);
    add(respondentNameColumn, IDS_SHAREDWF_RESPONDENT_NAME, "S"_atom, -11, showsNames);
    add(respondentEmailColumn, IDS_SHAREDWF_RESPONDENT_EMAIL, "S"_atom, -9, false);
    if (const Atom answer = Core.atomFromString(answerColumn);
        columns_.emplace(answer, "S"_atom).second)
        AddColumn(document_,
            {answer, MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/Answer"), "S"_atom, -13,
                false});
}

bool ResponseCompiler::isOfFolder(const std::string& response) const
{
    // files_ has what this run has noted and save hasn't yet written into the data set, so both
    // places are searched.
    return takenFiles_.hasFileOf(response)
        || std::ranges::find(files_, response, &NotedFile::response) != files_.end();
}

void ResponseCompiler::noteFile(const AddedResponse& response, const std::string& id, bool isAdded)
{
    // Forms that didn't come from a folder have no file to remember. The note reaches the data set
    // only when save calls noteTakenFiles.
    if (response.file)
        files_.push_back({*response.file, id, isAdded});
}

// But for those of responses that another program has been quicker to add.
void ResponseCompiler::noteTakenFiles(const std::vector<CAS::Text>& added)
{
    std::set<std::string> ids;
    for (const CAS::Text& name : added)
        ids.insert(IdOfResponse(name));
    for (const auto& [file, response, isAdded] : files_)
        if (!isAdded || ids.contains(response))
            NoteTakenFile(document_, file, response);
}

// True means that the data set has no changes which the person still has to save. If he had some
// before, nothing is written here, and the new responses are saved together with them.
bool ResponseCompiler::save()
{
    if (counted_.empty()) {
        if (!hadChanges_
            && (!files_.empty() || (knownAnswers_ && knownAnswers_->haveRowsChanged())))
            saveDoubles();
        // One that waits for an answer to its question has changed nothing that the person would
        // have to save: what he adds next is saved by itself.
        if (!hadChanges_)
            PDModel.clearDocFlags(document_, docModified);
        return !hadChanges_;
    }
    // Held until the function returns, so taking over the newer file and writing the result are
    // one step for other programs.
    const DataSetLock lock{document_}; // other programs may be gathering, too
    std::vector<CAS::Text> added;
    for (const RecordedResponse& response : counted_)
        added.push_back(response.id);
    const bool isNewer = !hadChanges_
        && (haveArrived_ ? TakeOverNewerFileWithArrived(document_, added)
                         : TakeOverNewerFile(document_, added));
    {
        // Follows the take-over, so that the rows which came with the newer file are taken into
        // account in the order and the marks.
        const ScopedPermissionGrant grant{document_, permissionDocument, modifyOperation};
        PutRowsLast(document_, added);
        MarkLatestAnswers(document_);
        noteTakenFiles(added);
    }
    // Changes can be appended to the file that was opened. After another one was taken over, the
    // whole file is written.
    if (!hadChanges_)
        PDModel.saveDoc(document_, isNewer ? writeAnew : appendChanges, nullptr, nullptr);
    // Comes after saving: if that fails with an error, nothing has been counted.
    countResponses();
    return !hadChanges_;
}

// What is remembered of them can wait on a full disk, and is no change that the person has made.
void ResponseCompiler::saveDoubles()
{
    constexpr std::uint32_t needsSaving = 2;
    // An error is not passed on. The document then keeps its flags, and what was remembered is
    // still in it.
    if (tryHost([&] {
            const DataSetLock lock{document_};
            const bool isNewer = TakeOverNewerFile(document_);
            const ScopedPermissionGrant grant{document_, permissionDocument, modifyOperation};
            MarkLatestAnswers(document_);
            noteTakenFiles({});
            PDModel.saveDoc(document_, isNewer ? writeAnew : appendChanges, nullptr, nullptr);
        }))
        PDModel.clearDocFlags(document_, docModified | needsSaving);
}

void ResponseCompiler::countResponses()
{
    // The list is emptied first, so a second call of save can't count the same responses again.
    const std::vector<RecordedResponse> responses = std::exchange(counted_, {});
    TrackedDataSet* const open = dataSet_.dataSet.get();
    // With unsaved changes, the responses are in memory only. They wait in the open data set and
    // are not counted here.
    if (hadChanges_ && open && open->responses)
        open->uncounted.insert(open->uncounted.end(), responses.begin(), responses.end());
    else
        CountSavedResponses(dataSet_, responses);
}

void CountSavedResponses(
    const DocFormState& dataSet, const std::vector<RecordedResponse>& responses)
{
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    // An archive, or a data set without a workflow, has no count to update.
    if (!workflowId.isEmpty() && dataSet.getWorkflowState() != WorkflowState::archive)
        GetWorkflowStore().recordResponses(workflowId, responses);
}
