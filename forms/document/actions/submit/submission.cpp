#include "forms/document/actions/submit/submission.h"

#include "forms/document/actions/receive/portfolio_routes.h"
#include "forms/document/actions/submit/clicked_button.h"
#include "forms/document/actions/submit/front_ends.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/export/html_body.h"
#include "forms/document/formdata/export/required_fields.h"
#include "forms/document/formdata/sent_entries.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/xfa_form/exports/data_exchange.h"
#include "forms/document/xfa_services/submit/submit_service.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_spider.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/send_mail.h"
#include "pellumo/api/xfa.h"

#include <algorithm>

namespace {

enum class Format { ready, fdf, xfdf, html, pdf, xdp, xml, xfd, urlEncoded };

Format formatOf(std::uint32_t flags)
{
    constexpr std::pair<SubmitFlag, Format> byRank[]
        = {{submitAsPDF, Format::pdf}, {submitAsXFDF, Format::xfdf}, {submitAsHTML, Format::html},
            {submitAsXDP, Format::xdp}, {submitAsXML, Format::xml}, {submitAsXFD, Format::xfd},
            {submitURLEncoded, Format::urlEncoded}};
    for (const auto& [flag, format] : byRank)
        if (flags & flag)
            return format;
    return Format::fdf;
}

// The formats that the XFA exporter writes.
struct XFAFormat {
    Format format;
    std::int32_t code;
    DataFormat file;
    const char* contentType;
};
constexpr XFAFormat xfaFormats[] = {
    {Format::xdp, 1, formatXDP, "application/vnd.zorvik.xdp+xml"},
    {Format::xml, 2, formatXML, "application/xml"},
    {Format::xfd, 3, formatXFD, "application/vnd.zorvik.xfd+xml"},
    {Format::urlEncoded, 5, formatTabText, "application/x-www-form-urlencoded"},
};

// It goes into a header of the request, which a control character could end.
bool isSafeCharset(std::string_view name)
{
    return std::ranges::none_of(name, [](unsigned char c) { return c < 32 || c == 127; });
}

Atom GetEncodingAtomForCharset(const std::optional<std::string>& charset)
{
    for (const char* name : {"utf-8", "utf-16", "Shift-JIS", "UHC", "GBK", "BigFive"})
        if (charset && toASCIILower(*charset) == toASCIILower(name))
            return Core.atomFromString(name);
    return Atom::none;
}

bool startsWithNoCase(const char* text, std::string_view start)
{
    return CompareStringsNoCaseN(text, start.data(), start.size()) == 0;
}

// Whether a submission leaves out where the document lies: neither a path of the person's nor a
// secure address is told to those who shouldn't learn it.
bool ShouldOmitDocumentLocation(PDDoc document, const std::string& target)
{
    const HostFile file = PDModel.getDocFile(document);
    if (!file)
        return true;
    const HostMemory<char> location{PeluSupport.getFileURL(file)};
    return startsWithNoCase(location.get(), "file://")
        || (startsWithNoCase(location.get(), "https://")
            && startsWithNoCase(target.c_str(), "http://"));
}

void checkTarget(const Submission& submission)
{
    const std::string& url = submission.url;
    if (submission.isInBrowser) {
        if (submission.request.flags & submitByGet)
            RaiseFormDataError(FormDataError::submitFromPellumo);
    } else if (!submission.isMail && url.find(':') != url.npos
        && !PeluViewUserInterface.canSubmitToURL(url.c_str())) {
        RaiseFormDataError(FormDataError::submitFromBrowser);
    }
}

// False, here and below, ends the submission quietly: the person has been told, or has cancelled.
bool writeXFAData(Submission& submission, const XFAFormat& format)
{
    SubmitRequest& request = submission.request;
    if (!XFA.isXFADocument(request.pdDoc)) // whose own tests have run
        CheckRequiredFieldsBeforeSubmit(
            request.viewDoc, request.pdDoc, request.options & SubmitRequest::checkRequired);
    const CAS::Path& path = submission.placeData(format.file);
    std::vector<const char*> packets;
    if (request.packets) {
        for (const std::string& packet : *request.packets)
            packets.push_back(packet.c_str());
        packets.push_back(nullptr);
    }
    const ExportsForSubmission toServer;
    const bool isWritten = request.xfaSubmit
        ? request.xfaSubmit->writePackage(path, *request.xfaSubmitParams)
        : XFA.exportFormDataEx(path.fileSystem(), path.handle(), request.pdDoc, format.code,
            request.packets ? packets.data() : nullptr,
            request.charset ? request.charset->c_str() : nullptr);
    if (!isWritten || !submission.workflow.addMetadata(path, request.charset))
        return false;
    submission.openData();
    const bool hasChoice = format.format != Format::xfd;
    request.contentType = format.contentType
        + ("; charset=" + (hasChoice ? request.charset.value_or("utf-8") : "utf-8"));
    return true;
}

void putRequestedIds(CosDoc fdf, const SubmitRequest& request)
{
    std::int32_t index = 0;
    for (const std::string& id : {request.id0, request.id1}) {
        if (!id.empty()) {
            const CosObj string = NewStringObject(fdf, id);
            Cos.setStringHex(string, true);
            Cos.putArrayItem(GetOrCreateArrayEntry(RequireFDFDict(fdf), "ID"_atom), index, string);
        }
        ++index;
    }
}

OwnedFDF assembleFDF(const Submission& submission, Format format, const char* button)
{
    const SubmitRequest& request = submission.request;
    FormsNotificationRecord notice{.document = request.pdDoc, .exportFlags = request.flags};
    if (request.flags & submitAnnotations)
        BroadcastFormsNotification(FormsNotification::FDFWillExport, notice);
    OwnedFDF ofListener{notice.dataDocument};
    const FDFOptions options{.include = !(request.flags & submitExclude),
        .includeEmpty = (request.flags & submitEmptyFields) != 0,
        .checkRequired = (request.options & SubmitRequest::checkRequired) != 0,
        .canonicalFormat = (request.flags & submitCanonicalFormat) != 0,
        .omitFileName = request.flags & submitWithoutFileName
            || ShouldOmitDocumentLocation(request.pdDoc, submission.url),
        .encoding = submission.isMail || format == Format::xfdf
            ? "PDFDocEncoding"_atom
            : GetEncodingAtomForCharset(request.charset),
        .extraFieldName = button};
    OwnedFDF fdf
        = BuildFDF(request.viewDoc, request.pdDoc, request.fields, options, std::move(ofListener));
    if (!fdf)
        RaiseFormDataError(FormDataError::submitFailed);
    putRequestedIds(fdf.get(), request);
    return fdf;
}

bool writeXFDF(Submission& submission, CosDoc fdf)
{
    submission.request.contentType = "application/vnd.zorvik.xfdf; charset=utf-8";
    const CAS::Path& path = submission.placeData(formatXFDF);
    if (!XFA.exportAnnotsAsXFDF(path.fileSystem(), path.handle(), fdf))
        RaiseFormDataError(FormDataError::submitFailed);
    if (!submission.workflow.addMetadata(path, submission.request.charset))
        return false;
    submission.openData();
    return true;
}

void createData(Submission& submission, const CAS::Path& path)
{
    if (tryHost([&] { submission.data.open(path, fileOpenRead | fileOpenWrite | fileOpenCreate); }))
        raiseHostError(errFileOpen);
}

void writeHTML(Submission& submission, const char* button)
{
    SubmitRequest& request = submission.request;
    createData(submission, submission.placeData(formatTabText)); // people get it by mail
    request.contentType = WriteHTMLFormData(request.pdDoc, request.fields, submission.data.handle(),
        {.include = !(request.flags & submitExclude),
            .includeEmpty = (request.flags & submitEmptyFields) != 0,
            .canonicalFormat = (request.flags & submitCanonicalFormat) != 0,
            .extraPairs = button,
            .encoding = GetEncodingAtomForCharset(request.charset)});
}

bool writeData(Submission& submission, Format format, const char* button)
{
    switch (format) {
    case Format::ready:
        submission.location
            = ShareScratchFile(MakeLocationNamedTempPath(submission.request.pdDoc, formatXML));
        createData(submission, *submission.location);
        WriteAllBytes(submission.data, *submission.request.data);
        return true;
    case Format::fdf:
        WriteFDFSubmission(submission, assembleFDF(submission, format, button).get());
        return true;
    case Format::xfdf:
        return writeXFDF(submission, assembleFDF(submission, format, button).get());
    case Format::html:
        writeHTML(submission, button);
        return true;
    case Format::pdf:
        return WritePDFSubmission(submission);
    default:
        return writeXFAData(submission, *std::ranges::find(xfaFormats, format, &XFAFormat::format));
    }
}

void putIntoSecureEnvelope(Submission& submission)
{
    const SubmitRequest& request = submission.request;
    CAS::File envelope
        = request.xfaSubmit->makeSecureEnvelope(*submission.location, *request.xfaSubmitParams);
    if (!envelope.handle())
        return;
    CAS::Path path;
    path.fromFile(envelope.handle());
    submission.data = std::move(envelope);
    submission.location = ShareScratchFile(std::move(path));
}

void deliverThroughBrowser(Submission& submission)
{
    const SubmitRequest& request = submission.request;
    if (IsMarkedAsAnswer(request.url))
        AddPortfolioRoute(request.pdDoc, request.url);
    if (request.requestClient)
        PostThroughEWH(request.pdDoc, submission.url, submission.data, request.contentType,
            *request.requestClient);
    else
        SubmitToFileAddress(request.pdDoc, submission.url, submission.data, request.contentType);
}

std::optional<CapturedPage> capturedPageOf(const SubmitRequest& request)
{
    char address[505];
    const std::int32_t page = PeluView.getCurrentPageNum(PeluView.getPageView(request.viewDoc));
    if (PeluSpider.getPageSourceURL(request.pdDoc, page, address, sizeof address) < 0)
        return std::nullopt;
    return CapturedPage{address, PeluView.getModifierKeys()};
}

void deliver(Submission& submission, Format format)
{
    const SubmitRequest& request = submission.request;
    if (submission.workflow.goesToCollection())
        return submission.workflow.submitToCollection(submission.data);
    if (submission.isMail)
        return DeliverByMail(submission);
    if (submission.isInBrowser && request.viewDoc)
        return deliverThroughBrowser(submission);
    const bool byGet = request.flags & submitByGet;
    const bool hasStarted = format != Format::pdf && PeluSpider && request.viewDoc
        ? SubmitThroughPeluSpider(request.viewDoc, submission.url, submission.data,
            request.contentType, capturedPageOf(request), byGet)
        : SubmitThroughInetAxes(request.pdDoc, submission.url, submission.data, request.contentType,
            byGet, !request.viewDoc);
    if (!hasStarted)
        RaiseFormDataError(FormDataError::submitFailed);
}

}

// The address goes on in UTF-8: in an encoding that loses characters it could turn into another one
// than the person has allowed.
Submission::Submission(SubmitRequest& request)
    : request(request)
    , workflow(request.viewDoc, request.pdDoc)
    , url(request.url.utf8())
    , isMail(SendMail && url.starts_with("mailto:"))
    , isInBrowser(!request.viewDoc || PeluView.isViewDocExternal(request.viewDoc))
{
}

const CAS::Path& Submission::placeData(DataFormat format)
{
    location = ShareScratchFile(!isMail ? MakeTempDataFilePath(format)
            : isInBrowser               ? MakeLocationNamedTempPath(request.pdDoc, format)
                                        : MakeDocNamedTempPath(request.pdDoc, format, true));
    return *location;
}

void Submission::openData()
{
    if (tryHost([&] { data.open(*location, fileOpenRead); }))
        raiseHostError(errFileOpen);
}

bool MaySubmitTo(PDDoc document, const CAS::Text& url)
{
    return !(document && ESHFT.isDocBlockedFromNetwork(document))
        && ESHFT.checkURLAccess(document, URLAccess::network, url.handle(), true, false);
}

void SubmitFormData(SubmitRequest& request)
{
    if (request.viewDoc && PeluView.isViewDocDead(request.viewDoc))
        request.viewDoc = nullptr;
    if (request.viewDoc)
        LearnSentAutoFillEntries(request.viewDoc);
    for (CosObj* object : {&request.fields, &request.javaScript})
        if (!*object)
            *object = Cos.getNullObject();

    if (request.charset && !isSafeCharset(*request.charset))
        request.charset.reset();

    const bool isReady = request.data && !request.contentType.empty();
    if (isReady)
        request.flags = 0;
    Format format = isReady ? Format::ready : formatOf(request.flags);

    Submission submission{request};
    if (WorkflowReturn& workflow = submission.workflow; workflow.goesToCollection()) {
        if (workflow.isOwnWorkflow())
            return ShowAlertByCode(request.viewDoc, IDS_ERROR_NO_SUB_ALLOWED);
        // The form says where that is, and it came from somebody else.
        if (!MaySubmitTo(request.pdDoc, workflow.getCollectionURL()))
            return;
        format = workflow.needsWholeForm() ? Format::pdf
            : workflow.isXFAForm()         ? Format::xml
                                           : Format::xfdf;
    }
    if (!submission.workflow.isReturn())
        checkTarget(submission);

    FormString button;
    if (request.viewDoc && format != Format::pdf && format != Format::ready)
        button = format == Format::html
            ? DescribeClickedButton(request.viewDoc, request.flags & submitCoordinates)
            : GetClickedButtonName(request.viewDoc);
    {
        const EditPause pause{request.viewDoc};
        const ReplacedEntries::Writing writing{request.pdDoc};
        if (!writeData(submission, format, button.isEmpty() ? nullptr : button.data()))
            return;
    }
    const bool isOwnScript = request.options & SubmitRequest::fromScript && !request.requireMailUI;
    if (!MaySendEntries(request.pdDoc,
            isOwnScript             ? SentEntries::own
                : submission.isMail ? SentEntries::told
                                    : SentEntries::asked))
        return;
    submission.data.seek(0);
    if (request.xfaSubmit)
        putIntoSecureEnvelope(submission);
    deliver(submission, format);
}
