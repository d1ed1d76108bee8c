/*
 * Keeps the workflow record of a document in its XMP metadata, with a cabinet in DocFormState as
 * the working copy. The first access through workflowCab() fills the cabinet from the document;
 * getters read from it, and each setter changes it and then has writeWorkflowMetadata write the
 * whole record back. The table of known properties decides what is read into the cabinet and how
 * it is converted. Properties of the workflow namespace that aren't in the table stay untouched in
 * the document when the record is written, but go when it is removed.
 */
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/values/cab_entries.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr std::string_view workflowNamespace = "http://ns.pellumo.example/adhocwf/1.0/";
// Read only for "submitURL"; writing or removing the workflow record leaves this namespace alone.
constexpr std::string_view onlineNamespace = "http://ns.pellumo.example/vhwf/1.0/";

struct WorkflowProperty {
    std::string_view name;
    CabType type;
};
// The type says how takeProperty converts the text from the metadata. A name that is missing here
// is foreign: it isn't read into the cabinet, and ListForeignWorkflowProperties lists it.
constexpr WorkflowProperty workflowProperties[] = {
    {"version", CabType::text},
    {"state", CabType::integer},
    {"initiator", CabType::text},
    {"recipientsId", CabType::text},
    {"dataSetLocId", CabType::text},
    {"dataSetName", CabType::text},
    {"emailSubjId", CabType::text},
    {"emailMsgId", CabType::text},
    {"isEnvelope", CabType::boolean},
    {"allowMismatchedForms", CabType::boolean},
    {"acceptedForms", CabType::text},
    {"idsOfSeveral", CabType::text},
    {"workflowType", CabType::integer},
    {"destUrl", CabType::text},
    {"workflowId", CabType::text},
    {"respondent", CabType::text},
    {"respondentName", CabType::text},
    {"submissionTime", CabType::text},
    {"submissionDate", CabType::text},
    {"dataCollectionState", CabType::integer},
    {"submissionId", CabType::text},
    {"identityId", CabType::text},
    {"documentId", CabType::text},
    {"quickBooksCompanyFile", CabType::text},
    {"allowAnonymous", CabType::boolean},
    {"distributionMethod", CabType::integer},
    {"submitButtonInfo", CabType::text},
    {"accessLevel", CabType::integer},
    {"submissionVersion", CabType::text},
    {"certFieldName", CabType::text},
    {"workflowInfoUrl", CabType::text},
    {"formContent", CabType::text},
    {"formLook", CabType::text},
    {"formScripts", CabType::text},
    {"withoutScripts", CabType::boolean},
    {"blankFormId", CabType::text},
    {"formerIds", CabType::text},
};

const WorkflowProperty* findWorkflowProperty(std::string_view name)
{
    const auto* found = std::ranges::find(workflowProperties, name, &WorkflowProperty::name);
    return found == std::end(workflowProperties) ? nullptr : found;
}

// Earlier versions wrote some characters so, but never in addresses, where "%20%" may be a blank
// and the start of the next character. The order is part of the format.
CAS::Text unescapeWorkflowText(std::string_view value)
{
    CAS::Text text = CAS::Text::fromUTF8(value);
    // Each replacement works on the result of those before it. As "%25%" comes first, "%25%0D%"
    // turns into "%0D%" and then into a carriage return; with "%25%" last it would end otherwise.
    for (const auto& [escape, character] : std::initializer_list<std::pair<const char*, char>>{
             {"%25%", '%'},
             {"%0D%", '\r'},
             {"%0A%", '\n'},
             {"%20%", ' '},
             {"%22%", '"'},
             {"%5C%", '\\'},
         })
        text.replaceCString(escape, CAS::Text::fromChar(character));
    return text;
}

XMPMetadata readMetadata(PDDoc document)
{
    // The namespaces are registered once per process, before the first packet is parsed.
    static const bool registered = [] {
        RegisterXMPNamespace(workflowNamespace, "adhocwf");
        RegisterXMPNamespace(onlineNamespace, "vhwf");
        return true;
    }();
    static_cast<void>(registered);
    XMPMetadata metadata;
    const std::string packet = CAS::Text::own(PDMetadata.getDocXMP(document)).utf8();
    // A document without metadata gives an empty object. A packet that can't be parsed raises
    // XMP_Error.
    if (!packet.empty())
        metadata.parse(packet);
    return metadata;
}

void writeMetadata(PDDoc document, const XMPMetadata& metadata)
{
    CAS::Text packet = CAS::Text::fromUTF8(metadata.serialize());
    // The grant has to be alive while setDocXMP runs, and ends with this function.
    const ScopedPermissionGrant grant{document, permissionDocument, modifyOperation};
    PDMetadata.setDocXMP(document, packet.handle());
}

// False for a value that isn't of the property's type, or is longer than any that a form is sent
// with: the tracker keeps them, for all later runs.
bool takeProperty(CAS::Cab& record, const WorkflowProperty& property, const xqString& value)
{
    // Counted in bytes of UTF-8, not in characters. A value of exactly 10'000 bytes is still
    // taken.
    constexpr std::size_t longest = 10'000;
    if (value.view().size() > longest)
        return false;
    const std::string key{property.name};
    // Addresses are taken as they stand: unescaping would turn "a%20%41b" into "a 41b".
    if (property.name == "destUrl" || property.name == "workflowInfoUrl") {
        CAS::Text address;
        address.setFromUTF8(value);
        record.putText(key, address);
    } else if (property.type == CabType::text)
        record.putText(key, unescapeWorkflowText(value));
    else if (property.type == CabType::integer)
        record.putInt(key, static_cast<std::int32_t>(std::strtol(value.c_str(), nullptr, 10)));
    else if (value == "true" || value == "false")
        record.putBool(key, value == "true");
    else
        return false;
    return true;
}

}

// Loads the record on the first call and answers the same cabinet afterwards. The setters call it
// before they change anything, because writing an unloaded cabinet would drop the known properties
// that the document already has.
const CAS::Cab& DocFormState::workflowCab() const
{
    if (metadata_ != Metadata::notLoaded)
        return workflowCab_;
    // Set before the reading starts, so a document that can't be read counts as having no record
    // and isn't read again with each call.
    metadata_ = Metadata::missing;
    workflowCab_.ensure();
    tryHost([&] {
        try {
            const XMPMetadata metadata = readMetadata(document_);
            hasServiceSubmitURL_ = metadata.getProperty(onlineNamespace, "submitURL");
            for (const xqAtom name : metadata.listProperties(workflowNamespace)) {
                const WorkflowProperty* property = findWorkflowProperty(name.view());
                const XMPNode* node = metadata.getProperty(workflowNamespace, name.view());
                // A foreign property also makes the record present, while a known one with a
                // refused value doesn't.
                if (!property || takeProperty(workflowCab_, *property, node->value))
                    metadata_ = Metadata::present;
            }
        } catch (const XMP_Error&) { // what can't be read says nothing
        }
    });
    return workflowCab_;
}

void DocFormState::writeWorkflowMetadata()
{
    XMPMetadata metadata;
    try {
        // Read afresh, since the cabinet holds only known workflow properties. All other metadata
        // of the document has to come from here to be written back.
        metadata = readMetadata(document_);
    } catch (const XMP_Error&) { // what can't be read is of no use to others either
    }
    // A version that the document already states is kept, even over one in the cabinet; "1.1" is
    // for records that start here.
    CAS::Text version = CAS::Text::fromBytes("1.1");
    if (const XMPNode* stated = metadata.getProperty(workflowNamespace, "version"))
        version.setFromUTF8(stated->value);
    workflowCab_.putText("version", version);
    // Known properties are deleted first, so that a key no longer in the cabinet, or one whose
    // text has become empty, also leaves the document. Foreign ones are passed over.
    for (const xqAtom name : metadata.listProperties(workflowNamespace))
        if (findWorkflowProperty(name.view()))
            metadata.deleteProperty(workflowNamespace, name.view());
    // The cabinet's own type of each entry decides how it is written. Booleans become "true" or
    // "false", the only words that takeProperty reads back.
    for (const auto& [key, type] : ListCabEntries(workflowCab_.handle())) {
        if (type == CabType::boolean)
            metadata.setProperty(
                workflowNamespace, key, workflowCab_.getBool(key, false) ? "true" : "false");
        else if (type == CabType::integer)
            metadata.setInteger(workflowNamespace, key, workflowCab_.getInt(key, 0));
        else if (const CAS::Text text = workflowCab_.getText(key); !text.isEmpty())
            metadata.setProperty(workflowNamespace, key, xqString{std::string_view{text.utf8()}});
    }
    metadata_ = Metadata::present;
    writeMetadata(document_, metadata);
}

bool DocFormState::hasWorkflowRecord() const
{
    // Called for its effect: metadata_ has its answer only after the loading.
    workflowCab();
    return metadata_ == Metadata::present;
}

bool DocFormState::hasServiceSubmitURL() const
{
    workflowCab();
    return hasServiceSubmitURL_;
}

std::uint32_t DocFormState::getWorkflowState() const
{
    // 0 when the record has no state, as with the other integers.
    return static_cast<std::uint32_t>(getWorkflowInt("state"));
}

void DocFormState::setWorkflowState(std::uint32_t state)
{
    setWorkflowInt("state", static_cast<std::int32_t>(state));
}

std::int32_t DocFormState::getWorkflowType() const
{
    return getWorkflowInt("workflowType");
}

CAS::Text DocFormState::getWorkflowText(const char* key) const
{
    return workflowCab().getText(key);
}

std::int32_t DocFormState::getWorkflowInt(const char* key) const
{
    return workflowCab().getInt(key, 0);
}

bool DocFormState::getWorkflowBool(const char* key) const
{
    return workflowCab().getBool(key, false);
}

// Each call rewrites the document's metadata. For several entries at once, storeWorkflowRecord
// needs one write.
void DocFormState::setWorkflowText(const char* key, const CAS::Text& text)
{
    workflowCab();
    workflowCab_.putText(key, text);
    writeWorkflowMetadata();
}

void DocFormState::setWorkflowInt(const char* key, std::int32_t value)
{
    workflowCab();
    workflowCab_.putInt(key, value);
    writeWorkflowMetadata();
}

CAS::Cab DocFormState::copyWorkflowRecord() const
{
    return workflowCab();
}

void DocFormState::storeWorkflowRecord(const CAS::Cab& record, bool merge)
{
    // Needed without a merge too: this is where hasServiceSubmitURL_ gets read, and once
    // writeWorkflowMetadata has set metadata_ to present, workflowCab() returns early.
    workflowCab();
    if (!merge)
        workflowCab_ = CAS::Cab::create();
    // A record without a cabinet adds nothing; without a merge it leaves just the version.
    if (record.handle())
        ASExtra.copyCabInto(workflowCab_.handle(), record.handle());
    writeWorkflowMetadata();
}

void DocFormState::removeWorkflowRecord()
{
    // Taken out before the properties are deleted, to be written back at the end: the button is
    // still in the form when the workflow is gone.
    const CAS::Text submitButton = getWorkflowText("submitButtonInfo");
    XMPMetadata metadata = readMetadata(document_);
    // Deletes foreign properties as well, unlike writeWorkflowMetadata.
    for (const xqAtom name : metadata.listProperties(workflowNamespace))
        metadata.deleteProperty(workflowNamespace, name.view());
    writeMetadata(document_, metadata);
    workflowCab_ = CAS::Cab::create();
    metadata_ = Metadata::missing;
    // Writing the name back makes a new record of button and version, so hasWorkflowRecord()
    // answers true again in this case.
    if (!submitButton.isEmpty())
        setWorkflowText("submitButtonInfo", submitButton);
}

CAS::Text ListForeignWorkflowProperties(const DocFormState& state)
{
    std::string lines;
    tryHost([&] {
        try {
            // Goes to the document itself, because the cabinet never receives foreign properties.
            // A property "colour" with the value "red" gives the line "colour: red".
            const XMPMetadata metadata = readMetadata(state.getPDDoc());
            for (const xqAtom name : metadata.listProperties(workflowNamespace))
                if (!findWorkflowProperty(name.view()))
                    lines += std::string{name.view()} + ": "
                        + metadata.getProperty(workflowNamespace, name.view())->value.c_str()
                        + "\n";
        } catch (const XMP_Error&) { // what can't be read says nothing
        }
    });
    return CAS::Text::fromUTF8(lines);
}

void MarkAsWorkflowEnvelope(PDDoc envelope)
{
    // A document without a state is left unmarked, without an error.
    DocFormState* state = GetOpenDocuments().getDocStateForDocument(envelope);
    if (!state)
        return;
    CAS::Cab record;
    record.putBool("isEnvelope", true);
    // Merged, so that the mark joins what the record already says.
    state->storeWorkflowRecord(record, true);
}
