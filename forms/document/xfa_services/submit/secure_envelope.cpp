/*
 * Wraps the submitted data in a new PDF that is built for the request's certificate.
 * makeSecureEnvelope creates the document, adds a cover page, has PubSecHFT build the envelope
 * around the data file and saves it to a temporary file, which the caller gets open for reading.
 * The checks on the way go through require, which raises the same error for each.
 */
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_services/submit/submit_service.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/base64.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/temp_files.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pub_sec.h"

namespace {

// In PDF units, 72 to the inch, this is 9.5 by 4 inches. The page rectangle takes 16.16 fixed
// point, so 288 is passed as 288 times 65536, or 18874368.
constexpr std::int32_t coverWidth = 684, coverHeight = 288;
constexpr std::int32_t privateTemporaryFolder = 11;
constexpr std::uint16_t saveFlags = 0x39;

void require(bool condition)
{
    if (!condition)
        ThrowEngineError(IDS_ERROR_SUBMIT_SECURE);
}

void AddEnvelopeCoverPage(PDDoc envelope)
{
    const PDPage page = PDModel.createPage(envelope, -1,
        {.left = 0, .top = coverHeight << 16, .right = coverWidth << 16, .bottom = 0});
    const AtEnd release([&] { PDModel.releasePage(page); });
    const StScriptContext scripts(envelope);
    const CES::Context context(scripts.get());
    const CES::Val box = CES::NewArray(context);
    std::int32_t index = 0;
    // Left, top, right and bottom of the whole page, here in whole units and not in fixed point.
    for (const std::int32_t side : {0, coverHeight, coverWidth, 0})
        box.at(index++).set(CES::Val::fromInt(context, side));
    const CES::Val field = CES::GetDocObject(envelope)
                               .prop("addField")
                               .call4(CES::Val::fromCString(context, "TextField"),
                                   CES::Val::fromCString(context, "text"),
                                   CES::Val::fromInt(context, PDModel.getPageNumber(page)), box);
    field.prop("value").set(
        CES::Val::fromText(context, MakeUIStringText(IDS_VUV_SUBMIT_EENVELOPE).handle()));
}

void SetEnvelopeInitialDocument(PDDoc envelope, const CAS::Text& name)
{
    const CosObj collection = PDModel.createDocCollection(envelope);
    // A view into name, passed on with its length, since PDF text may hold zero bytes.
    const std::string_view key = name.getBytes(CAS::TextFormat::pdf);
    CoreTool.setCollectionInitialDocument(
        collection, key.data(), static_cast<std::int32_t>(key.size()));
    CoreTool.setCollectionView(collection, "H"_atom);
}

CAS::File saveEnvelope(PDDoc envelope, PDDoc submitted)
{
    CAS::Path original, path;
    // Named after the submitted document without its extension: order.pdf gives "order", an
    // underscore and the suffix.
    original.fromFile(PDModel.getDocFile(submitted));
    const CAS::KnownExtensionsScope withoutExtension;
    CAS::Text name
        = CAS::Text::fromUTF8(std::string(original.getNameAsText(CAS::PathName::fileName).utf8())
            + "_" + std::string(MakeUIStringText(IDS_SECURE_SUBMIT_SUFFIX).utf8()));
    require(path.fromHostFolder(0, privateTemporaryFolder, true) == 0);
    path.fromFolderAndName(name.handle(), "pdf");
    CAS::File file;
    // tryHost turns a failure of open into a code and require turns that into an exception, so the
    // file is removed after either failure.
    try {
        PDModel.saveDoc(envelope, saveFlags, path.handle(), path.fileSystem());
        require(tryHost([&] { file.open(path, fileOpenRead); }) == 0);
    } catch (...) {
        RemoveScratchFile(path);
        throw;
    }
    return file;
}

}

CAS::File piSubmit::makeSecureEnvelope(const CAS::Path& data, const XFASubmitRequest& request)
{
    // An empty file tells the caller that no envelope was asked for.
    if (request.certificate.isEmpty())
        return {};
    const PDDoc submitted = context_.getDocument();
    // Both tables are tested first, as the last call goes through one of them.
    require(PubSecHFT && DigSigPrivHFT && DigSigPrivHFT.getDocumentState(submitted, nullptr));
    const std::string certificate = DecodeBase64(request.certificate);
    const CAS::Text name = data.getNameAsText(CAS::PathName::display);
    const CAS::Text location = data.getNameAsText(CAS::PathName::deviceIndependentText);

    const PDDoc envelope = PDModel.createDoc();
    // Closes the envelope on every way out. On success that is after saveEnvelope, since the
    // return value is made before locals are destroyed.
    const AtEnd close([&] { PDModel.closeDoc(envelope); });
    AddEnvelopeCoverPage(envelope);
    MarkAsWorkflowEnvelope(envelope);
    require(PubSecHFT.buildSecureEnvelope(name.handle(), location.handle(), certificate.data(),
        static_cast<std::int32_t>(certificate.size()), envelope));
    if (request.format == XFASubmitFormat::pdf) {
        CAS::Text key = CAS::Text::fromUTF8(data.toPathStringBuffered());
        SetEnvelopeInitialDocument(envelope, key);
    }
    return saveEnvelope(envelope, submitted);
}
