#include "forms/document/actions/submit/front_ends.h"

#include "forms/document/actions/http/efs_request.h"
#include "forms/document/actions/submit/request_client.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/net/internet_session.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/host_process.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_spider.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/web_link_priv.h"

namespace {

std::string readBody(CAS::File& body)
{
    std::string bytes(body.size(), '\0');
    body.seek(0);
    if (body.read(bytes.data(), body.size()) != bytes.size())
        RaiseFormDataError(FormDataError::submitFailed);
    return bytes;
}

bool fitsIntoQuery(const std::string& contentType)
{
    return contentType.starts_with("application/x-www-form-urlencoded");
}

std::string withQuery(std::string address, const std::string& query)
{
    const std::size_t end = std::min(address.size(), address.find('#'));
    if (!query.empty())
        address.insert(end, (address.find('?') < end ? "&" : "?") + query);
    return address;
}

// A request that the browser is to make.
struct BrowserRequest {
    BrowserRequest(PDDoc document, const std::string& address)
    {
        if (CoreTool.isDocInPortfolio(document))
            document = CoreTool.getPortfolioDoc(document);
        documentFile = document ? PDModel.getDocFile(document) : nullptr;
        if (!documentFile)
            RaiseFormDataError(FormDataError::submitFailed);
        CAS::Path own;
        own.fromFile(documentFile);
        referrer
            = HostMemory<char>{PeluSupport.getPathString(own.fileSystem(), own.handle(), nullptr)}
                  .get();
        target.adopt(PeluSupport.pathFromString(own.fileSystem(), address.c_str(), own.handle()),
            own.fileSystem());
        if (!target.hasPath())
            RaiseFormDataError(FormDataError::submitFailed);
        targetAddress
            = HostMemory<char>{PeluSupport.getDIPathString(target.fileSystem(), target.handle())}
                  .get();
    }

    HostFile documentFile;
    std::string referrer;
    CAS::Path target; // in the document's own file system
    std::string targetAddress;
};

}

std::string ComposeSubmitHeaderBlock(
    std::uint32_t length, const std::string& referrer, const std::string& contentType)
{
    if ((referrer + contentType).find_first_of("\r\n") != std::string::npos)
        RaiseFormDataError(FormDataError::submitFailed);
    const char* lineEnd = LacksPDFViewerVersion() ? "\r\n" : "\n";
    return "Content-Type: " + contentType + "\nContent-Length: " + std::to_string(length)
        + "\nReferer: " + referrer + "\nPellumo-Version: " + GetHostVersionText() + lineEnd
        + lineEnd;
}

bool SubmitThroughInetAxes(PDDoc document, const std::string& address, CAS::File& body,
    const std::string& contentType, bool byGet, bool silent)
{
    const FormString base = GetDocumentBaseURI(document);
    const auto target = base ? MakeAddressAbsolute(base.data(), address) : address;
    if (!target)
        return false;
    if (byGet && fitsIntoQuery(contentType))
        return StartEFSSubmission(
            document, withQuery(*target, readBody(body)), nullptr, {}, silent);
    return StartEFSSubmission(document, *target, &body, contentType, silent);
}

bool SubmitThroughPeluSpider(ViewDoc view, const std::string& address, CAS::File& body,
    const std::string& contentType, const std::optional<CapturedPage>& page, bool byGet)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    std::optional<std::string> target = address;
    std::optional<std::string> referrer = page ? std::optional{page->address} : std::nullopt;
    if (const FormString base = GetDocumentBaseURI(document)) {
        target = MakeAddressAbsolute(base.data(), address);
        if (!page)
            referrer = MakeAddressAbsolute(base.data(), GetDocFileNameText(document, false).utf8());
    } else if (page) {
        target = MakeAddressAbsolute(page->address, address);
    }
    if (!target)
        return false;

    std::string headers = "Pellumo-Version: " + GetHostVersionText() + "\r\n";
    if (referrer && PeluSpider.shouldSendReferer(referrer->c_str(), target->c_str()))
        headers += "Referer: " + *referrer + "\r\n\r\n";
    const std::int32_t keys = page ? page->modifierKeys : -1;
    if (byGet && fitsIntoQuery(contentType))
        return PeluSpider.getURL(withQuery(*target, readBody(body)).c_str(), view, headers.c_str(),
            true, page.has_value(), keys, 0);
    constexpr std::int32_t openFile = 2;
    return PeluSpider.postURL(target->c_str(), view, body.handle(), openFile, contentType.c_str(),
        headers.c_str(), page.has_value(), keys);
}

void PostThroughEWH(PDDoc document, const std::string& address, CAS::File& body,
    const std::string& contentType, AFEWHRequestClient& client)
{
    const BrowserRequest wanted{document, address};
    const EWHRequest request
        = client.createRequest(wanted.documentFile, wanted.targetAddress.c_str());
    if (!request)
        return;
    const std::string bytes = readBody(body);
    EWHPrivHFT.sendRequest(request, "POST",
        ComposeSubmitHeaderBlock(body.size(), wanted.referrer, contentType).c_str(),
        bytes.empty() ? nullptr : bytes.data(), body.size());
}

void SubmitToFileAddress(
    PDDoc document, const std::string& address, CAS::File& body, const std::string& contentType)
{
    const BrowserRequest wanted{document, address};
    if (wanted.referrer.starts_with("file:") && wanted.targetAddress.starts_with("file:")
        && WebLinkPriv)
        return WebLinkPriv.openAddress(nullptr, wanted.targetAddress.c_str(), 0, nullptr);
    // In the file system of a local document, any address would be a path on the disk.
    if (!PeluViewUserInterface.canSubmitToURL(wanted.targetAddress.c_str())) {
        if (!PeluViewUserInterface.canSubmitToURL(address.c_str())
            || !SubmitThroughInetAxes(document, address, body, contentType, false, false))
            RaiseFormDataError(FormDataError::submitFailed);
        return;
    }
    CAS::File target;
    if (tryHost([&] { target.open(wanted.target, fileOpenWrite); }))
        RaiseFormDataError(FormDataError::submitFailed);
    WriteAllBytes(target,
        ComposeSubmitHeaderBlock(body.size(), wanted.referrer, contentType) + readBody(body));
}
