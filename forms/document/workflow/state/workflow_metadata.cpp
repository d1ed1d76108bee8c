/*
 * Writes and reads what forms, data sets and returned forms say of their workflow, in two places:
 * the workflow record that DocFormState keeps, and a hidden text note on the first page. A
 * distribution fills the record from its settings and puts the data set's path into the host's
 * preferences, under a key that the record carries along. For a returned form, FindDataSetLocation
 * follows that key back to the file. WriteFormStateNote marks its note "distributed";
 * readAdhocFormState accepts only one marked "returned", turns it into a record and removes it.
 */
#include "forms/document/workflow/state/workflow_metadata.h"

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Stands before the button's name in "submitButtonInfo" when a distribution has added the button.
// Its semicolon is where GetSubmitButtonName cuts.
constexpr const char* addedButtonMark = "AUTO;";
constexpr const char* noteName = "adhocFormState";
constexpr const char* dataSetPlaces = "AdhocForms"; // of the preferences

// A form that is sent out twice has one "dataSetLocId" for both mailings.
std::string keyOfMailing(const CAS::Cab& record)
{
    // Without a workflow id this is the bare "dataSetLocId", the same key that
    // StoreDataSetLocation writes. FindDataSetLocation relies on this when it stops after one
    // look.
    return record.getText("dataSetLocId").utf8() + record.getText("workflowId").utf8();
}

HeldPage firstPage(PDDoc document)
{
    // A document without pages gives an empty HeldPage, so callers test it before they use the
    // page.
    return PDModel.getPageCount(document) > 0 ? HeldPage::own(PDModel.acquirePage(document, 0))
                                              : HeldPage{};
}

// The index of the note among the page's annotations; -1 when there is none.
int findNote(PDPage page)
{
    // The first text note with the right "NM" wins; text notes with other names are passed over.
    for (int i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        if (PDModel.getAnnotType(annotation) == "Text"_atom
            && FormString::fromCosObj(
                   Cos.getDictEntry(PDModel.getAnnotCosObj(annotation), "NM"_atom))
                    .toText()
                    .utf8()
                == noteName)
            return i;
    }
    return -1;
}

HeaderCab parseNote(PDPage page, int index)
{
    // The separator has to be the one that WriteFormStateNote uses. The index must come from
    // findNote on this page, with no annotation added or removed in between.
    HeaderCab content{";"};
    const CosObj note = PDModel.getAnnotCosObj(PDModel.getPageAnnot(page, index));
    content.parse(FormString::fromCosObj(Cos.getDictEntry(note, "Contents"_atom)).toText().utf8());
    return content;
}

struct TypeName {
    std::int32_t type;
    const char* name;
};
// These words travel in the note's "wfType". If one were changed here, notes already sent would no
// longer be understood: typeOfName answers WorkflowType::unknown for a word that it doesn't find.
constexpr TypeName typeNames[] = {
    {WorkflowType::email, "email"},
    {WorkflowType::onlineService, "hosted"},
    {WorkflowType::server, "shared"},
    {WorkflowType::unknown, "unknown"},
};

const char* nameOfType(std::int32_t type)
{
    for (const TypeName& each : typeNames)
        if (each.type == type)
            return each.name;
    return "unknown";
}

std::int32_t typeOfName(const std::string& name)
{
    for (const TypeName& each : typeNames)
        if (each.name == name)
            return each.type;
    return WorkflowType::unknown;
}

}

void RecordDataSetWorkflow(DocFormState& dataSet, CAS::Cab& distribution)
{
    CAS::Cab record;
    record.putInt("state", WorkflowState::dataSet);
    record.putText("workflowId", distribution.getText("workflowId"));
    record.putInt("workflowType", GetWorkflowType(distribution));
    // Merged, so that other entries of the data set's record stay.
    dataSet.storeWorkflowRecord(record, true);
}

void RecordDistributedForm(DocFormState& form, CAS::Cab& distribution, const CAS::Path& dataSetPath)
{
    constexpr std::int32_t emailAddress = 3;
    const std::int32_t type = GetWorkflowType(distribution);
    // Starts from the present record, so that entries not set below, such as "submitButtonInfo",
    // outlast the distribution.
    CAS::Cab record = form.copyWorkflowRecord();
    record.putInt("state", WorkflowState::distributedForm);
    // One call does both halves: it stores the path in the preferences and answers the key that
    // the form takes along.
    record.putText("dataSetLocId", StoreDataSetLocation(form, dataSetPath));
    record.putText("dataSetName", GetFileName(dataSetPath));
    record.putInt("workflowType", type);
    record.putInt("distributionMethod", distribution.getInt("distributionMethod", 0));
    record.putText("workflowId", distribution.getText("workflowId"));
    if (type != WorkflowType::email)
        record.putText("destUrl", distribution.getText("workspaceURL"));
    record.putText("initiator", CAS::Text::own(PeluView.getIdentityText(emailAddress)));
    record.putBool("allowAnonymous", distribution.getBool("allowAnonymous", false));
    if (type == WorkflowType::onlineService)
        record.putInt("accessLevel", distribution.getInt("accessLevel", 1));
    for (const char* onlyForAuthor : {"recipientsId", "emailSubjId", "emailMsgId"})
        record.removeKey(onlyForAuthor);
    // Replaces the record instead of merging. A merge would copy the entries into the old record,
    // where the three keys just removed would still stand.
    form.storeWorkflowRecord(record, false);
}

CAS::Text StoreDataSetLocation(DocFormState& form, const CAS::Path& dataSetPath)
{
    constexpr std::int32_t changingPart = 1;
    std::uint8_t id[256];
    const std::int32_t length = PDModel.getDocId(form.getPDDoc(), changingPart, id, sizeof id);
    // The length is cut to the buffer's size, so that no bytes behind the array are read. An id of
    // the two bytes 0x12 0x34 gives the key "1234dataSetLocId".
    CAS::Text key = BytesToHexText({id, std::min<std::size_t>(length, sizeof id)});
    key.append(CAS::Text::fromBytes("dataSetLocId"));
    PeluViewUserInterface.setPrefText(
        dataSetPlaces, key.utf8().c_str(), MakeRecordPath(dataSetPath).handle());
    return key;
}

CAS::Path FindDataSetLocation(const DocFormState& returnedForm)
{
    const auto placeOf = [](const std::string& key) {
        return ParseRecordPath(CAS::Text::own(PeluView.getPrefText(dataSetPlaces, key.c_str())));
    };
    const CAS::Cab record = returnedForm.copyWorkflowRecord();
    const CAS::Text workflowId = record.getText("workflowId");
    // First the file chosen for an earlier answer to this mailing, as RememberDataSetLocation has
    // noted it.
    CAS::Path place = placeOf(keyOfMailing(record));
    if (place.hasPath() || workflowId.isEmpty())
        return place;
    // Next the path that the workflow store has for this workflow id. A workflow that isn't found
    // leaves the place empty for the last attempt.
    if (const CAS::Cab workflow = GetWorkflowStore().findWorkflowRecord(workflowId);
        workflow.handle())
        place = ParseRecordPath(workflow.getText("dataSetPath"));
    // Last the key without the workflow id, which holds the path from the distribution.
    return place.hasPath() ? place : placeOf(record.getText("dataSetLocId").utf8());
}

// Uses the key that FindDataSetLocation tries first, so the choice goes before the workflow
// store's path from then on.
void RememberDataSetLocation(const DocFormState& returnedForm, const CAS::Path& chosen)
{
    const CAS::Cab record = returnedForm.copyWorkflowRecord();
    if (!record.getText("dataSetLocId").isEmpty()) // forms without one have nothing in common
        PeluViewUserInterface.setPrefText(
            dataSetPlaces, keyOfMailing(record).c_str(), MakeRecordPath(chosen).handle());
}

CAS::Text GetSubmitButtonName(const DocFormState& state, bool addedOnly)
{
    const std::string reference = state.getWorkflowText("submitButtonInfo").utf8();
    CAS::Text name;
    // "AUTO;form1.Send" gives "form1.Send". A plain "form1.Send" is answered as it is, or as an
    // empty name when only added buttons count.
    if (const std::size_t mark = reference.find(addedButtonMark); mark != std::string::npos)
        name.setFromUTF8(reference.substr(reference.find(';') + 1));
    else if (!addedOnly)
        name.setFromUTF8(reference);
    return name;
}

void SetSubmitButtonName(DocFormState& state, const CAS::Text& name, bool wasAdded)
{
    state.setWorkflowText("submitButtonInfo",
        wasAdded ? CAS::Text::concat(CAS::Text::fromBytes(addedButtonMark), name) : name);
}

FormStateNote ReadFormStateNote(const DocFormState& state)
{
    FormStateNote note;
    // What was read before a host error stays in the note, so the initiator may be there without
    // the button.
    tryHost([&] {
        const HeldPage page = firstPage(state.getPDDoc());
        const int index = page ? findNote(page.get()) : -1;
        if (index < 0)
            return;
        note.initiator = parseNote(page.get(), index).entries().getText("initiator");
        // The button's name comes from the workflow record, not from the note, and counts whether
        // or not a distribution added it.
        const CAS::Text button = GetSubmitButtonName(state, false);
        if (!button.isEmpty())
            note.submitButton = FindFieldByName(
                GetAllFields(state.getPDDoc(), true), FormString::fromText(button.handle()));
    });
    return note;
}

void WriteFormStateNote(DocFormState& state, CAS::Cab& distribution)
{
    // Forms that need dynamic rendering get no note.
    const piDocumentContext* form = FindDocumentContext(state.getPDDoc());
    if (form && form->needsDynamicRender(true))
        return;
    const HeldPage page = firstPage(state.getPDDoc());
    if (!page)
        return;
    HeaderCab content{";"};
    content.entries().putText("wfState", CAS::Text::fromBytes("distributed"));
    content.entries().putText("initiator", distribution.getText("initiatorEmail"));
    content.entries().putText(
        "wfType", CAS::Text::fromBytes(nameOfType(GetWorkflowType(distribution))));
    content.entries().putText("workflowId", distribution.getText("workflowId"));

    // A note from an earlier distribution is written over, so the page doesn't collect several of
    // them.
    const int index = findNote(page.get());
    constexpr std::int32_t atEnd = -2;
    constexpr FixedRect hardlyThere{0, 0, 0x64, 0x64};
    const PDAnnot note = index >= 0
        ? PDModel.getPageAnnot(page.get(), index)
        : PDModel.createPageAnnot(page.get(), atEnd, "Text"_atom, hardlyThere);
    // Adds the hidden flag and keeps the others that a reused note may have.
    PDModel.setAnnotFlags(note, PDModel.getAnnotFlags(note) | annotHidden);
    const CosObj dictionary = PDModel.getAnnotCosObj(note);
    // findNote knows the note by this name alone, so without it the next distribution would add a
    // second one.
    PutTextEntry(dictionary, "NM"_atom, FormString::plain(noteName));
    CAS::Text text = CAS::Text::fromUTF8(content.serialize());
    PutTextEntry(dictionary, "Contents"_atom, FormString::fromText(text.handle()));
}

bool DocFormState::readAdhocFormState()
{
    const HeldPage page = firstPage(document_);
    const int index = page ? findNote(page.get()) : -1;
    if (index < 0)
        return false;
    // The parsed entries are held apart from the annotation and stay usable after its removal
    // below.
    HeaderCab content = parseNote(page.get(), index);
    CAS::Cab& note = content.entries();
    if (note.getText("wfState").utf8() != "returned")
        return false;
    // With the note gone, a second call finds nothing and answers false, so the record is made
    // once.
    PDModel.removePageAnnot(page.get(), index);
    CAS::Cab record;
    record.putInt("state", WorkflowState::returnedForm);
    record.putInt("workflowType", typeOfName(note.getText("wfType").utf8()));
    // Each pair is the key in the record and the name in the note. Empty values are left out,
    // since the merge would put them over entries that the record already has.
    for (const auto& [key, source] : std::initializer_list<std::pair<const char*, const char*>>{
             {"respondentName", "respondentName"},
             {"respondent", "respondentEmail"},
             {"workflowId", "workflowId"},
         })
        if (const CAS::Text text = note.getText(source); !text.isEmpty())
            record.putText(key, text);
    storeWorkflowRecord(record, true);
    // A failed save isn't reported: the record is already in the open document, and the answer is
    // still true.
    tryHost([&] { PDModel.saveDoc(document_, 0, nullptr, nullptr); });
    return true;
}
