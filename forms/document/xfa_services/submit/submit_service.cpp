/*
 * Submits a form's data: checks whether and where it may go, then leaves the sending to
 * SubmitFormData. submit works through a second piSubmit, whose send fills an order that points
 * back to that object; writePackage and writeXDP write the data file. Security steps change the
 * live document before it is written, so submit undoes them at the end, whether or not the sending
 * worked. Nested submissions share the context, whose isSubmitting flag is put back to its former
 * value.
 */
#include "forms/document/xfa_services/submit/submit_service.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/packets/data_output.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/fields/above/submit_request.h"
#include "forms/fields/appearance/fonts/script_support.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pub_sec.h"

namespace {

void requireSubmittableState(PDDoc document)
{
    // If the state can't be asked for, because the document or one of the tables is missing, it
    // stays 0 and the submission is refused.
    std::int32_t state = 0;
    if (document && PubSecHFT && DigSigPrivHFT)
        DigSigPrivHFT.getDocumentState(document, &state);
    if (state != 3 && state != 4 && state != -1)
        ThrowEngineError(IDS_ERROR_SUBMIT_FAILED);
}

// For what would carry the plain values all the same.
void refuseEncryption(const XFASubmitRequest& request)
{
    for (const auto& dispatcher : request.securityDispatchers)
        if (const auto* cipher = dynamic_cast<EncryptDispatcher*>(dispatcher.get());
            cipher && cipher->getOperation() == XFAEncryptOperation::encrypt)
            ThrowEngineError(IDS_ERROR_SUBMIT_ENCRYPT);
}

SubmitFlag flagOf(XFASubmitFormat format)
{
    using enum XFASubmitFormat;
    // A format without a pair here raises notSubmitted, so a new one needs its pair before it can
    // be sent.
    for (const auto& [known, flag] :
        {std::pair{xfd, submitAsXFD}, {xdp, submitAsXDP}, {formdata, submitAsHTML},
            {xml, submitAsXML}, {pdf, submitAsPDF}, {urlencoded, submitURLEncoded}})
        if (format == known)
            return flag;
    ThrowEngineError(XFAError::notSubmitted);
}

void requireScriptSupport(const xqString& encoding)
{
    constexpr struct {
        const char* encoding;
        std::int32_t script;
        std::uint16_t message;
    } needs[] = {{"Shift-JIS", 1, FontError::noJapanese}, {"Shift_JIS", 1, FontError::noJapanese},
        {"Big5", 2, FontError::noTraditionalChinese}, {"UHC", 3, FontError::noKorean},
        {"GBK", 25, FontError::noSimplifiedChinese},
        {"GB18030", 25, FontError::noSimplifiedChinese}};
    // With "Big5" and script 2 not installed, noTraditionalChinese is raised. An encoding without
    // a row, such as UTF-8, passes.
    for (const auto& need : needs)
        if (encoding == need.encoding && !IsScriptSupportInstalled(need.script))
            ThrowEngineError(need.message, 1);
}

// XML is written in a few encodings only. In UTF-8 under another name, a server would garble it.
bool isWrittenAsAsked(const XFASubmitRequest& request)
{
    // For XML, the name must still be there after NormaliseXDPEncodingName; the other formats just
    // need some name.
    const bool isXML
        = request.format == XFASubmitFormat::xml || request.format == XFASubmitFormat::xdp;
    return !(isXML ? NormaliseXDPEncodingName(request.textEncoding) : request.textEncoding)
                .isEmpty();
}

// Whether the address is a script or data, and not a place.
bool leadsNowhere(PDDoc document, const CAS::Text& target)
{
    const StScriptContext scripts(document);
    return ESHFT.checkContextURLAccess(scripts.get(), document, target.handle());
}

}

std::unique_ptr<XFASubmitService> piSubmit::clone() const
{
    return std::make_unique<piSubmit>(context_);
}

void piSubmit::setExecEventPacket(XFAPacketImpl* packet)
{
    context_.execEventPacket = packet;
}

void piSubmit::submit(const XFASubmitRequest& request)
{
    const xqRef held(&context_);
    // A script of "preSign" may submit, too: each undoes what it has done itself.
    piSubmit submission(context_);
    DocFlagsGuard flags(context_.getDocument());
    // Made after submission and flags, so it runs before they are destroyed. The document is put
    // back in order while isSubmitting is still set; the former value is true if this submission
    // is nested in another. If the document was closed meanwhile, the guard is dismissed, as its
    // document is gone.
    const AtEnd end([&, wasSubmitting = std::exchange(context_.isSubmitting, true)] {
        submission.undoSecurity();
        context_.isSubmitting = wasSubmitting;
        if (!context_.getDocument())
            flags.dismiss();
    });
    submission.send(request);
}

void piSubmit::send(XFASubmitRequest request)
{
    // The request comes by value because its format may change here. The order below points to
    // that copy and to this object, so both must last until SubmitFormData returns.
    const PDDoc document = context_.getDocument();
    requireSubmittableState(document);
    // Goes by the format as asked for: formdata is checked even if it becomes urlencoded right
    // after.
    if (request.embedsPDF || request.format == XFASubmitFormat::pdf
        || request.format == XFASubmitFormat::formdata)
        refuseEncryption(request);
    // There are no fields on its pages to take the values from.
    if (request.format == XFASubmitFormat::formdata && context_.usesZazoFormLayout())
        request.format = XFASubmitFormat::urlencoded;
    context_.getAppModel()->clearErrorList();
    // The request's own address goes before the form's server.
    const xqString target = request.target.isEmpty() ? context_.serverURL : request.target;
    if (target.isEmpty())
        ThrowEngineText("The form was not submitted: it has no address to send its data to.");

    SubmitRequest order{.viewDoc = PeluView.findViewDoc(document),
        .pdDoc = document,
        .options = SubmitRequest::workflowMail,
        .flags = flagOf(request.format),
        .url = NewASTextFromXQString(target),
        .packets = std::vector<std::string>(request.packetNames.begin(), request.packetNames.end()),
        .xfaSubmit = this,
        .xfaSubmitParams = &request};
    // Ends without an error, unlike the other checks.
    if (!MaySubmitTo(document, order.url))
        return;
    if (leadsNowhere(document, order.url))
        ThrowEngineText("The form was not submitted: nothing can be sent to this address.");
    requireScriptSupport(request.textEncoding);
    // Otherwise the order names no charset, rather than one that the data isn't written in.
    if (isWrittenAsAsked(request))
        order.charset = request.textEncoding.view();
    // Events swallow host errors, and then nobody would hear that nothing was sent.
    if (const std::int32_t error = tryHost([&] { SubmitFormData(order); }))
        ShowHostErrorAlert(context_.getDocument() ? order.viewDoc : nullptr, error);
}

bool piSubmit::writePackage(const CAS::Path& path, const XFASubmitRequest& request)
{
    // Stays false for formats that aren't written here, pdf among them, and if an error cuts the
    // work short.
    bool isWritten = false;
    ReportingEngineErrors([&] {
        if (request.format == XFASubmitFormat::xdp) {
            isWritten = writeXDP(path, request);
            return;
        }
        // Must come before the export, which writes the document as it stands then. writeXDP calls
        // applySecurity itself, since it has to collect the packets first.
        applySecurity(request);
        if (request.format == XFASubmitFormat::xfd)
            isWritten = ExportDataXFD(context_, path);
        else if (request.format == XFASubmitFormat::urlencoded)
            isWritten = ExportURLEncoded(context_, path, request.textEncoding);
        else if (request.format == XFASubmitFormat::xml)
            isWritten = ExportDataXML(context_, path, request.textEncoding);
    });
    if (isWritten)
        PeluSupport.setFileTypeCreator(path.fileSystem(), path.handle(), "TEXT", "PLMO");
    return isWritten;
}

bool piSubmit::writeXDP(const CAS::Path& path, const XFASubmitRequest& request)
{
    const XFAAppModel appModel = context_.getAppModel();
    // Those who get it needn't know in whose folder the form lies.
    const XDPExportOptions options{request.packetNames,
        request.embedsPDF ? xqString()
                          : GetDocumentPathText(
                              context_.getDocument(), GetPathOfDocument(context_.getDocument()))};
    // A document that has no file to be named by is embedded, too.
    if (options.href.isEmpty() && IsXDPPacketSelected(options.packetNames, "pdf"_xa, false))
        refuseEncryption(request);
    std::vector<XFANode> packets = context_.collectXDPPackets(options);
    // One that has a parent isn't added here, so it can't get into the list twice this way.
    if (const XFANode& event = context_.execEventPacket; event && !event->getParent()
        && IsXDPPacketSelected(options.packetNames, "execEvent"_xa, false))
        packets.push_back(event);
    // What is signed or encrypted must stand in the document.
    for (const XFANode& packet : packets) {
        if (packet->getParent())
            continue;
        // The node and its XML are put in one by one, and the undo step takes both out. It is
        // recorded before those of applySecurity and so runs after them, when encrypted pieces are
        // gone again.
        appModel->appendChild(*packet, XFAValidate::no);
        const xqNode xml = appModel->getXMLNode()->appendChild(packet->getXMLNode());
        undoSteps_.push_back([packet, xml] {
            packet->remove();
            if (xml->getParentNode())
                xml->getParentNode()->removeChild(xml.get());
        });
    }
    // Gets the list itself and may change it: encrypted pieces replace their originals and a new
    // signature may join. The writing below must therefore come after it.
    applySecurity(request, &packets, IsXDPPacketSelected(options.packetNames, "pdf"_xa, true));

    xqStreamFile stream(xqFileId::fromHostPath(path.fileSystem(), path.handle()),
        {.access = xqStreamOpenMode::Access::write});
    const bool isWritten = context_.writeXDPPackets(stream, packets,
        !IsXDPPacketSelected(options.packetNames, "*"_xa, false), request.textEncoding);
    // Closed before returning, so the file is complete when writePackage sets its type.
    stream.close();
    return isWritten;
}
