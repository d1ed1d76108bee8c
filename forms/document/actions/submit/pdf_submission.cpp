#include "forms/document/actions/submit/submission.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_services/submit/submit_service.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/document_ids.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <map>

// The copy that is sent gets things that the open document must not keep. Each is put into the
// document for the time of the save.

namespace {

class RequestedScripts {
public:
    explicit RequestedScripts(PDDoc document)
        : document_(document)
    {
    }
    RequestedScripts(const RequestedScripts&) = delete;
    ~RequestedScripts()
    {
        for (const auto& entry : replaced_)
            tryHost([&] {
                put(entry.first, entry.second);
                if (!IsNull(entry.second))
                    Cos.releaseObject(entry.second);
            });
    }

    // Names and scripts, in turns.
    void add(CosObj pairs)
    {
        if (!IsArray(pairs))
            return;
        tree_ = PDModel.createNameTree(document_, "JavaScript"_atom);
        const std::vector<CosObj> items = GetArrayItems(pairs);
        for (std::size_t i = 1; i < items.size(); i += 2)
            if (isString(items[i - 1]) && isString(items[i]))
                add(items[i - 1], CAS::Text::fromCosObject(items[i]));
    }

private:
    static bool isString(CosObj object) { return Cos.getObjectType(object) == CosKind::string; }

    void add(CosObj nameString, const CAS::Text& script)
    {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(nameString, &length);
        const std::string name{bytes, bytes + length};
        const CosObj former = PDModel.getNameTreeEntry(tree_, bytes, length);
        if (replaced_.emplace(name, former).second && !IsNull(former))
            Cos.acquireObject(former);
        put(name,
            PDModel.getActionCosObj(NewJavaScriptAction(PDModel.getCosDoc(document_), script)));
    }

    void put(const std::string& name, CosObj action) const
    {
        PDModel.removeNameTreeEntry(tree_, name.data(), static_cast<std::int32_t>(name.size()));
        if (!IsNull(action))
            PDModel.putNameTreeEntry(
                tree_, NewStringObject(PDModel.getCosDoc(document_), name), action);
    }

    PDDoc document_;
    PDNameTree tree_ = nullptr;
    std::map<std::string, CosObj> replaced_;
};

// The piece belongs to the document's own identifier.
class RemovedPiece {
public:
    explicit RemovedPiece(PDDoc document)
        : catalog_(Cos.getDocRoot(PDModel.getCosDoc(document)))
    {
        const CosObj pieces = Cos.getDictEntry(catalog_, "PieceInfo"_atom);
        if (IsDict(pieces) && (piece_ = GetDictValueOfType(pieces, key(), CosKind::dictionary))) {
            Cos.acquireObject(*piece_);
            Cos.removeDictEntry(pieces, key());
        }
    }
    RemovedPiece(const RemovedPiece&) = delete;
    ~RemovedPiece()
    {
        if (piece_)
            tryHost([&] {
                Cos.putDictEntry(GetOrCreateDictEntry(catalog_, "PieceInfo"_atom), key(), *piece_);
                Cos.releaseObject(*piece_);
            });
    }

private:
    static Atom key() { return "ZRVK_RTC"_atom; }

    CosObj catalog_;
    std::optional<CosObj> piece_;
};

void saveAsSubmitted(const SubmitRequest& request, const CAS::Path& path)
{
    const HiddenPasswords withoutPasswords{request.pdDoc};
    piDocumentContext* context = FindDocumentContext(request.pdDoc, true);
    const bool isLinearized = !context || !context->needsDynamicRender(true);
    if (!context || !request.xfaSubmit || !request.xfaSubmit->hasEncryptedData())
        return SaveDocumentCopy(request.pdDoc, path, isLinearized);
    const piCosDocument::SubmittedPackets packets{*context};
    SaveDocumentCopy(request.pdDoc, path, isLinearized);
}

bool saveSubmittedCopy(Submission& submission, const CAS::Path& path)
{
    const SubmitRequest& request = submission.request;
    const DocFlagsGuard flags{request.pdDoc};
    RequestedScripts scripts{request.pdDoc};
    if (IsDict(request.javaScript))
        scripts.add(Cos.getDictEntry(request.javaScript, "Doc"_atom));

    std::optional<RequestedDocIds> ids;
    std::optional<RemovedPiece> piece;
    if (!request.keepDocumentIds) {
        ids.emplace(request);
        if (!request.id0.empty())
            piece.emplace(request.pdDoc);
    }

    const AtEnd unmark{[&] { tryHost([&] { submission.workflow.markAsBeingFilledIn(); }); }};
    if (!submission.workflow.markAsReturned())
        return false;
    saveAsSubmitted(request, path);
    return true;
}

}

RequestedDocIds::RequestedDocIds(const SubmitRequest& request)
{
    if (request.id0.empty() && request.id1.empty())
        return;
    document_ = request.pdDoc;
    permanent_ = GetDocIdBytes(document_, DocIdPart::permanent);
    changing_ = GetDocIdBytes(document_, DocIdPart::changing);
    set(request.id0.empty() ? permanent_ : request.id0,
        request.id1.empty() ? changing_ : request.id1);
}

RequestedDocIds::~RequestedDocIds()
{
    if (document_)
        tryHost([&] { set(permanent_, changing_); });
}

void RequestedDocIds::set(const std::string& permanent, const std::string& changing) const
{
    CoreTool.setDocIds(PDModel.getCosDoc(document_), changing.data(), permanent.data(),
        static_cast<std::int32_t>(changing.size()), static_cast<std::int32_t>(permanent.size()));
}

void SaveDocumentCopy(PDDoc document, const CAS::Path& path, bool linearized)
{
    constexpr std::uint16_t wholeCopy = 0xA0 | SaveParams::full | SaveParams::copy;
    SaveParams params{.flags = wholeCopy, .path = path.handle(), .fileSystem = path.fileSystem()};
    if (linearized)
        params.flags |= SaveParams::linearized;
    PDModel.saveWithParams(document, &params);
}

bool WritePDFSubmission(Submission& submission)
{
    SubmitRequest& request = submission.request;
    CheckRequiredFieldsBeforeSubmit(
        request.viewDoc, request.pdDoc, request.options & SubmitRequest::checkRequired);
    if (request.xfaSubmit)
        request.xfaSubmit->applySecurity(*request.xfaSubmitParams);
    request.contentType = "application/pdf";
    if (!saveSubmittedCopy(submission, submission.placeData(formatPDF)))
        return false;
    if (tryHost([&] { submission.openData(); }))
        RaiseFormDataError(FormDataError::submitFailed);
    return true;
}
