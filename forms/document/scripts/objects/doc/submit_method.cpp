#include "forms/document/scripts/objects/doc/submit_method.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/scripts/above/xfa_scripts.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/scripts/objects/doc/data_arguments.h"
#include "forms/document/scripts/objects/doc/doc_methods.h"
#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cctype>

namespace {

// Formats that the XFA exporter writes.
constexpr std::uint32_t xfaFormats = submitAsXDP | submitAsXML | submitAsXFD | submitURLEncoded;

std::uint32_t xfaFormatOf(std::string_view name)
{
    constexpr std::pair<std::string_view, SubmitFlag> formats[] = {{"XDP", submitAsXDP},
        {"XML", submitAsXML}, {"XFD", submitAsXFD}, {"URLENCODED", submitURLEncoded}};
    for (const auto& [known, flag] : formats)
        if (known == name)
            return flag;
    return 0;
}

struct Arguments : SubmitChoices {
    FormString url;
    ScriptValue fields = nullptr;
    ScriptValue password = nullptr;
    ScriptObject javaScript = nullptr;
    ScriptObject packets = nullptr;
    const char* charset = nullptr;
    ScriptObject xml = nullptr;
    ScriptValue permanentId = nullptr;
    ScriptValue instanceId = nullptr;
    bool checkRequired = true;
    bool setIdLater = false;

    explicit Arguments(const ScriptCall& call)
    {
        call.parse({{"cURL", url, Parameter::required}, {"bFDF", asFDF}, {"bEmpty", emptyFields},
            {"aFields", fields}, {"bGet", byGet}, {"bAnnotations", annotations}, {"bXML", asXFDF},
            {"bIncrChanges", appendSaves}, {"bPDF", asPDF}, {"bCanonical", canonical},
            {"bExclNonUserAnnots", ownAnnotationsOnly}, {"bExclFKey", withoutFileName},
            {"cPassword", password}, {"bEmbedForm", embedForm}, {"oJavaScript", javaScript},
            {"cSubmitAs", format}, {"bInclNMKey", annotationNames}, {"aPackets", packets},
            {"cCharset", charset}, {"oXML", xml}, {"cPermID", permanentId}, {"cInstID", instanceId},
            {"bCheckReqdFields", checkRequired}, {"bSetDocIDLater", setIdLater}});
    }
};

CAS::Text allowedURL(const ScriptCall& call, const FormString& text)
{
    CAS::Text url = text.toText();
    if (url.isEmpty())
        FailScriptCall(ScriptError::refusedArgument);
    const URLAccess kind = url.utf8().starts_with("mailto:") ? URLAccess::mail : URLAccess::network;
    if (!ESHFT.checkURLAccess(call.document(), kind, url.handle(), true, true)
        || ESHFT.checkContextURLAccess(call.context(), call.document(), url.handle()))
        FailScriptCall(ScriptError::notAllowed);
    return url;
}

char HexPairToByte(unsigned char first, unsigned char second)
{
    const auto digit = [](int c) { return std::isalpha(c) ? std::tolower(c) - 'a' + 10 : c - '0'; };
    return static_cast<char>(digit(first) * 16 + digit(second));
}

std::string decodeId(ScriptValue id)
{
    if (!id)
        return {};
    if (!IsSafeString(id))
        FailScriptCall(ScriptError::notAllowed);
    std::string bytes;
    for (std::string_view text = ESHFT.toCString(id, true); text.size() > 1; text.remove_prefix(2))
        bytes += HexPairToByte(text[0], text[1]);
    return bytes;
}

CAgg readScripts(const ScriptCall& call, ScriptObject object)
{
    CAgg scripts;
    if (object)
        ScriptValueToCAgg(scripts, ESHFT.newObjectValue(call.context(), true, object));
    scripts.makeSelfContained(); // reading streams runs scripts
    return scripts;
}

void takeXMLBody(ScriptObject xml, SubmitRequest& request)
{
    const std::string_view className = ESHFT.getObjectHandleData(xml);
    if (className != "XFAObject" && className != "XMLData")
        return;
    if (!SaveScriptNodeAsXML(xml, request.data.emplace()))
        FailScriptCall(ScriptError::wrongType, "oXML");
    request.contentType = "application/xml; charset=\"utf-8\"";
}

bool isInWorkflow(PDDoc document)
{
    const FormInWorkflow* state = GetFormInWorkflow(document);
    return state && state->getWorkflowState() == WorkflowState::distributedForm;
}

// A submission does not make the document look changed. Its answer may close it.
class Submission {
public:
    explicit Submission(const ScriptCall& call)
        : call_(call)
        , flags_(call.document())
    {
    }
    ~Submission()
    {
        if (!call_.isAlive())
            flags_.dismiss();
        else if (scripts_)
            Cos.releaseObject(scripts_);
    }

    CosObj hold(CAgg scripts)
    {
        const CosObj object = scripts.asCosObj(PDModel.getCosDoc(call_.document()));
        if (!IsNull(object))
            Cos.acquireObject(scripts_ = object);
        return object;
    }

    // False when a required field has no value.
    bool run(SubmitRequest& request) const
    {
        const std::int32_t error = tryHost([&] {
            if (RunXFAPreSubmit(request.pdDoc, isInWorkflow(request.pdDoc)) && call_.isAlive())
                SubmitFormData(request);
            if (call_.isAlive())
                RunXFAPostSubmit(request.pdDoc, false);
        });
        if (error && error != FormDataErrorCode(FormDataError::requiredField))
            raiseHostError(error);
        return !error;
    }

private:
    const ScriptCall& call_;
    DocFlagsGuard flags_;
    CosObj scripts_ = nullptr;
};

}

std::uint32_t SubmitChoices::flags() const
{
    const std::string_view name = format ? format : "";
    std::uint32_t bits = xfaFormatOf(name);
    const auto add = [&](bool wanted, SubmitFlag flag) { bits |= wanted ? flag : SubmitFlag{}; };
    if (asPDF || name == "PDF") {
        bits |= submitAsPDF;
    } else if (asXFDF || name == "XFDF") {
        bits |= submitAsXFDF;
    } else if (asFDF && name != "HTML") {
        add(appendSaves, submitAppendSaves);
    } else if (!bits) {
        bits |= submitAsHTML;
        add(byGet, submitByGet);
    }
    add(embedForm, submitEmbeddedForm);
    add(withoutFileName, submitWithoutFileName);
    add(ownAnnotationsOnly, submitOwnAnnotationsOnly);
    add(annotationNames, submitAnnotationNames);
    add(emptyFields, submitEmptyFields);
    add(annotations, submitAnnotations);
    add(canonical, submitCanonicalFormat);
    return bits;
}

void DocMethods::submitForm(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const Arguments arguments{call};
    if (arguments.password)
        FailScriptCall(ScriptError::refusedArgument, "cPassword");
    SubmitRequest request{.options = SubmitRequest::fromScript,
        .flags = arguments.flags(),
        .url = allowedURL(call, arguments.url),
        .charset = arguments.charset ? std::optional<std::string>{arguments.charset} : std::nullopt,
        .id0 = decodeId(arguments.permanentId),
        .id1 = decodeId(arguments.instanceId),
        .keepDocumentIds = arguments.setIdLater};
    if (arguments.checkRequired)
        request.options |= SubmitRequest::checkRequired;
    CAgg scripts = readScripts(call, arguments.javaScript);
    if (request.flags & submitAsXML && arguments.xml)
        takeXMLBody(arguments.xml, request);
    const FieldNames names = request.flags & (xfaFormats | submitAsPDF)
        ? FieldNames{}
        : ReadFieldNames(arguments.fields);
    if (request.flags & submitAsXDP)
        request.packets = MakePacketNameList(arguments.packets);

    Submission submission{call};
    const FieldNameList fields{call, names};
    request.viewDoc = call.findView();
    request.pdDoc = call.document();
    request.fields = fields.get();
    request.javaScript = submission.hold(std::move(scripts));
    std::optional<StExecEvent> asBatch;
    if (ESHFT.isPrivilegedContext(call.context()))
        asBatch.emplace(call.context(), "Batch"_atom);
    request.requireMailUI = !call.isFromBatchOrConsole();
    call.answer(submission.run(request));
}
