#include "forms/document/actions/receive/browser_data.h"

#include "forms/document/actions/receive/portfolio_routes.h"
#include "forms/document/actions/receive/received_data.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/formdata/open/data_file_opening.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/web/url.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/ewh_priv.h"
#include "pellumo/api/handlers.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/web_link_priv.h"

namespace {

// A delivery has the record of an import that waits, since it may have to.
using Delivery = PendingImport;

// The address of the form that the data names; empty when that is this document, or none.
std::string otherFormOf(CosObj fdfDict, PDDoc document)
{
    const CosObj named = Cos.getDictEntry(fdfDict, "F"_atom);
    if (IsNull(named))
        return {};
    const PDFileSpec file = PDModel.fileSpecFromCosObj(named);
    if (!PDModel.isFileSpecValid(file))
        RaiseFormDataError(FormDataError::badFDF);
    CAS::Path own;
    own.fromFile(PDModel.getDocFile(document));
    const auto form = CAS::Path::own(
        PDModel.acquireFileSpecPath(file, own.handle()), PDModel.getFileSpecFileSystem(file));
    const auto addressOf = [](const CAS::Path& path) {
        return path.getNameAsText(CAS::PathName::deviceIndependentText).utf8();
    };
    return addressOf(form) == addressOf(own) ? "" : addressOf(form);
}

void waitForOtherForm(
    ViewDoc view, const Delivery& delivery, CosDoc data, const std::string& address)
{
    DataFile file = delivery.file;
    if (delivery.kind == formatXFDF) {
        file = ShareScratchFile(MakeTempDataFilePath(formatFDF));
        SaveFDFToFile(data, *file);
    }
    AddExpectedForm(nullptr, address, file, {}, delivery.requestURL);
    const auto frame = GetDictValueOfType(RequireFDFDict(data), "Target"_atom, CosKind::string);
    const WebLinkParams parameters{.frame = frame ? Cos.getStringBytes(*frame, nullptr) : nullptr};
    if (WebLinkPriv)
        WebLinkPriv.openAddress(view, address.c_str(), 0, &parameters);
}

// Whether it was handled, which includes that it was refused.
bool takeFDF(ViewDoc view, const Delivery& delivery)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    const SharedFDF data = OpenReceivedFDF(*delivery.file, delivery.kind);
    if (!data || !AnnounceReceivedFDF(data.get()))
        return true;
    const CosObj dictionary = RequireFDFDict(data.get());
    if (IsArray(Cos.getDictEntry(dictionary, "Pages"_atom))) {
        const PDDoc made = SpawnFDFTemplatePages(document, data.get(), false).document;
        if (made)
            OpenDocumentInBrowser(made);
        return made != nullptr;
    }
    if (const std::string other = otherFormOf(dictionary, document); !other.empty()) {
        waitForOtherForm(view, delivery, data.get(), other);
    } else if (!IsMarkedAsAnswer(delivery.requestURL)
        || AreURLsAccessAllowed(document, delivery.requestURL, delivery.responseURL, false)) {
        // The leave to answer is none to bring scripts, for which the import asks.
        ImportReceivedFDF(
            view, document, data, {.checkOrigin = true, .origin = delivery.requestURL});
    }
    return true;
}

void ImportReceivedData(ViewDoc view, const Delivery& delivery)
{
    if (!view)
        return;
    ReportImportError(view, tryHost([&] {
        if (!takeFDF(view, delivery))
            ReportDataNotHandled(view);
    }));
}

void ImportPendingFDFResponse(PDDoc document)
{
    if (const auto delivery = TakePendingImport(document, ImportPendingFDFResponse))
        ImportReceivedData(PeluView.findViewDoc(document), *delivery);
}

void openXDP(ViewDoc view, const Delivery& delivery)
{
    OpenXDPData(
        view, delivery.file, delivery.isFromBrowser, delivery.requestURL, delivery.responseURL);
}

void OpenPendingXDPResponse(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (const auto delivery = TakePendingImport(document, OpenPendingXDPResponse))
        ReportImportError(view, tryHost([&] { openXDP(view, *delivery); }));
}

// Data from the host of the shown document needs no leave to be looked at.
bool mayTakeFDF(PDDoc document, PDDoc shown, Delivery delivery)
{
    const HostMemory<char> own{PeluSupport.getFileURL(PDModel.getDocFile(shown))};
    delivery.origin = delivery.responseURL.isEmpty() ? delivery.requestURL : delivery.responseURL;
    if (CompareURLs(own.get(), delivery.origin.utf8().c_str(), compareHost) == URLComparison::equal)
        return true;
    return RequestImportApproval(document, std::move(delivery), false, ImportPendingFDFResponse)
        && RequestURLAccess(document, CAS::Text::fromBytes(own.get()), false, nullptr, {});
}

void takeDelivery(ViewDoc view, std::string_view bytes)
{
    Delivery delivery{.kind = SniffDataKind(bytes.substr(0, sniffedBytes)),
        .isFromBrowser = true,
        .requestURL = CAS::Text::own(EWHPrivHFT.getRequestURL(view)),
        .responseURL = CAS::Text::own(EWHPrivHFT.getResponseURL(view))};
    const PDDoc shown = PeluView.getPDFDocument(view);
    const PDDoc document
        = IsPortfolio(shown) ? TakePortfolioRoute(shown, delivery.requestURL) : shown;
    view = document ? PeluView.findViewDoc(document) : nullptr;
    if (!view)
        return;
    if (!(delivery.kind & (formatFDF | formatXFDF | formatXDP)))
        RaiseFormDataError(FormDataError::badFDF);
    delivery.file = ShareScratchFile(MakeTempDataFilePath(delivery.kind));
    WriteWholeFile(*delivery.file, bytes);

    const bool isMarked = IsMarkedAsAnswer(delivery.requestURL);
    if (delivery.kind == formatXDP) {
        delivery.origin = delivery.requestURL;
        if (isMarked || RequestImportApproval(document, delivery, false, OpenPendingXDPResponse))
            openXDP(view, delivery);
    } else if (isMarked || mayTakeFDF(document, shown, delivery)) {
        ImportReceivedData(view, delivery);
    }
}

bool FDFDataHandler(void*, const char* bytes, std::uint32_t length, ViewDoc view)
{
    if (!EWHPrivHFT || !PeluView.getPDFDocument(view))
        return false;
    const std::int32_t error = TakeAnswer([&] { takeDelivery(view, {bytes, length}); });
    ReportImportError(view, error);
    return !error;
}

}

void RegisterFDFDataHandler()
{
    const DataHandler handler{.receive = hostCallback<FDFDataHandler>()};
    PeluView.registerDataHandler("FDF"_atom, &handler, nullptr);
}
