/*
 * Takes the form data of an answer from its file to a document. FDFIsHereProc sniffs the format
 * and has the data imported into the requesting document or opened as a document of its own, or
 * learns the name of another form. In that case the file moves from `received` to `kept`, a second
 * transfer is started, and PDFforFDFIsHereProc later opens what it brought and imports the kept
 * data. Both run their work inside TakeAnswer and drop the data at the end. The requesting
 * document may close at any time, so its handle is asked for anew after calls that can take long.
 */
#include "forms/document/actions/receive/conversion.h"

#include "forms/document/actions/http/efs_request.h"
#include "forms/document/actions/receive/received_data.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/template_pages.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/net/internet_session.h"
#include "forms/document/xfa_form/entries.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <vector>

namespace {

// Plain pointers that the records enter and remove themselves, so that FindConversionForDoc can
// get from FDF data back to its conversion.
std::vector<ConversionRecord*> conversions;

// Null when it is no PDF.
ViewDoc openForm(ConversionRecord& record, const DataFile& file)
{
    const ViewDoc view = PeluView.openDocFromFile(file->handle(), file->fileSystem(), nullptr);
    if (view) {
        record.hasOpenedDocument = true;
        // The document goes on using this scratch file after the record has let go of it.
        DeferTempFileDeletion(file);
    }
    return view;
}

bool mayAnswer(const ConversionRecord& record)
{
    return AreURLsAccessAllowed(
        record.requestingDoc.get(), record.addresses.first, record.addresses.last, false);
}

// The functions below answer whether the data was handled, which includes that it was refused. They
// leave in `form` the name of another form that it belongs to.

bool takeFDF(ConversionRecord& record, DataFormat format, CAS::Text& form)
{
    const SharedFDF data = OpenReceivedFDF(*record.received, format);
    if (!data)
        record.state = ConversionState::CONVSTATE_FAILED;
    // Both ends count as handled, so that FDFIsHereProc shows no further message: a failed
    // conversion has been told already, and a listener's objection is no failure and leaves the
    // state alone.
    if (!data || !AnnounceReceivedFDF(data.get()))
        return true;
    const CosObj dictionary = RequireFDFDict(data.get());
    record.data = data;

    // Only FDF itself is asked for pages, not data converted from XFDF. An array here makes a new
    // document, and a form name in the same data is then not looked at.
    if (format == formatFDF && IsArray(Cos.getDictEntry(dictionary, "Pages"_atom))) {
        const PDDoc made
            = SpawnFDFTemplatePages(record.requestingDoc.get(), data.get(), false).document;
        record.hasOpenedDocument = made && ShowSpawnedDocument(made);
        return made != nullptr;
    }
    // With a name, false does not mean failure: FDFIsHereProc sees the text and fetches that form.
    // Without a name and without a requesting document the data has nowhere to go, and false leads
    // to the message.
    form = GetFDFTargetText(dictionary);
    if (!form.isEmpty() || !record.requestingDoc.get())
        return false;
    // The leave to answer is none to bring scripts, for which the import asks.
    if (mayAnswer(record) && record.requestingDoc.get()) {
        // Has to be made before the import, since it is what the replaced entries are compared
        // with afterwards.
        const EntriesBefore entries{record.requestingDoc.get()};
        const ValueStep step{PeluView.findViewDoc(record.requestingDoc.get()), ValueStep::command};
        ImportReceivedFDF(nullptr, record.requestingDoc.get(), data,
            {.checkOrigin = true, .origin = record.addresses.last});
        if (record.requestingDoc.get())
            entries.tellOfReplaced(ReplacedBy::answer);
    }
    return true;
}

bool takeXDP(ConversionRecord& record, CAS::Text& form)
{
    const CAS::Path& xdp = *record.received;
    const DataFile pdf = ShareScratchFile(MakeTempDataFilePath(formatPDF));
    FileSystem fileSystem = pdf->fileSystem();
    Path path = pdf->handle();
    const CAS::Text frame;
    XFA.openXDPAsPDF(
        xdp.fileSystem(), xdp.handle(), form.handle(), frame.handle(), &fileSystem, &path);

    // Bytes in the scratch file mean that the XDP has yielded a PDF of its own. The name is
    // cleared then, or FDFIsHereProc would fetch a form on top of it.
    if (FileInfo info; pdf->getItemInfo(info) && info.fileSize > 0) {
        form.clear();
        const ViewDoc view = openForm(record, pdf);
        return view && ImportXDPDataIntoDoc(PeluView.getPDFDocument(view), xdp);
    }
    if (!form.isEmpty() || !record.requestingDoc.get())
        return false;
    // Tells two cases apart: a refused answer gives true, as handled, while a document that has
    // closed in the meantime gives false and so the message.
    if (!mayAnswer(record) || !record.requestingDoc.get())
        return !mayAnswer(record);
    const EntriesBefore entries{record.requestingDoc.get()};
    const bool isTaken = ImportXMLDataIntoDoc(
        nullptr, record.requestingDoc.get(), xdp, {.tellsOfRefusedValues = true});
    if (record.requestingDoc.get())
        entries.tellOfReplaced(ReplacedBy::answer);
    return isTaken;
}

void fetchNamedForm(ConversionRecord& record, const CAS::Text& form)
{
    // A relative name is resolved against the base of the requesting document, or against the
    // address of the answer when that document is gone or has no base.
    const PDDoc document = record.requestingDoc.get();
    const FormString base = document ? GetDocumentBaseURI(document) : FormString{};
    const auto address = MakeAddressAbsolute(base ? base.data() : record.responseURL, form.utf8());
    // What is not of the web is fetched by nobody, and the person told so.
    if (!address
        || (PeluViewUserInterface.canSubmitToURL(address->c_str())
            && !MayGoOnToURL(document, CAS::Text::fromBytes(address->c_str()))))
        RaiseFormDataError(FormDataError::formNotFound);
    // Must come before fetchForm: the empty `received` makes room for the PDF, and a filled `kept`
    // is the sign that a form is being fetched.
    record.kept = std::move(record.received);
    record.fetchForm(*address);
}

// Whether it was imported, or waits for the person.
bool importKeptData(const ConversionRecord& record, ViewDoc view)
{
    constexpr std::uint32_t isTemporaryFile = 0x2 | 0x8;
    const PDDoc document = PeluView.getPDFDocument(view);
    PDModel.setDocFlags(document, isTemporaryFile);
    const auto& [origin, last] = record.addresses;
    // A question with a destination is asked each time.
    const CAS::Text destination = last.compare(origin) == 0 ? CAS::Text{} : last;
    const PendingImport pending{.origin = origin, .data = record.data, .file = record.kept};
    if (record.data) {
        // When approval is not given at once, the pending import holds the data and
        // ImportPendingFDF is there to carry on, so the result is true either way.
        if (RequestImportApproval(document, pending, false, ImportPendingFDF))
            ImportReceivedFDF(view, document, record.data,
                {.checkOrigin = true, .origin = origin, .destination = destination});
        return true;
    }
    // The import runs only for an XFA document with approval, and only its failure gives false.
    return !XFA.isXFADocument(document)
        || !RequestImportApproval(document, pending, false, ImportPendingXFAData)
        || XFA.importFormData(record.kept->fileSystem(), record.kept->handle(), document);
}

void letGoOfData(ConversionRecord& record, bool isHandled)
{
    // Without its data the record is no longer found by FindConversionForDoc.
    record.data.reset();
    record.received.reset();
    record.kept.reset();
    if (!isHandled)
        record.state = ConversionState::CONVSTATE_FAILED;
}

}

AddressChain AddressChain::of(const char* const* addresses)
{
    // For a chain of A, B, C this gives A as first and C as last. A single address becomes both,
    // and an empty or null chain leaves both empty.
    AddressChain chain;
    if (addresses && *addresses)
        chain.first.setFromUTF8(*addresses);
    for (; addresses && *addresses; ++addresses)
        chain.last.setFromUTF8(*addresses);
    return chain;
}

ConversionRecord::ConversionRecord(PDDoc requester)
    : requestingDoc(requester)
{
    conversions.push_back(this);
}

ConversionRecord::~ConversionRecord()
{
    std::erase(conversions, this);
}

void ConversionRecord::fetchForm(const std::string& address)
{
    // shared_from_this throws unless a shared_ptr owns the record, so records are not to be made
    // on the stack.
    if (!RequestPDFUsingEFSSubmit(address, shared_from_this()))
        RaiseFormDataError(FormDataError::formNotFound);
}

std::uint32_t NextConversionId()
{
    static std::uint32_t next = 0;
    return next++;
}

DataConversion* FindConversionForDoc(CosDoc data)
{
    // Null would match any record that holds no data yet, which is why `data` is tested again
    // below.
    const auto found = std::ranges::find_if(
        conversions, [&](const ConversionRecord* record) { return record->data.get() == data; });
    return data && found != conversions.end() ? *found : nullptr;
}

void FDFIsHereProc(ConversionRecord& record)
{
    bool isHandled = false;
    CAS::Text form;
    const std::int32_t error = TakeAnswer([&] {
        const DataFormat format = SniffDataFile(*record.received);
        if (format == formatFDF || format == formatXFDF)
            isHandled = takeFDF(record, format, form);
        else if (format == formatXDP)
            isHandled = takeXDP(record, form);
        if (!form.isEmpty())
            fetchNamedForm(record, form);
    });
    // The second transfer is running and needs the kept data, so nothing is dropped or reported
    // yet. After an error `kept` may be filled as well, and the record is cleaned up like any
    // other.
    if (!error && record.kept)
        return;
    letGoOfData(record, isHandled);
    if (error == FormDataErrorCode(FormDataError::formNotFound))
        CAVAlert{}.runWithMessageId(
            CAVAlert::error, AlertRecord::ok, IDS_ERROR_FDF_FORM_NF, form.handle());
    else if (error)
        ReportImportError(nullptr, error);
    else if (!isHandled)
        ReportDataNotHandled(nullptr);
}

void PDFforFDFIsHereProc(ConversionRecord& record)
{
    bool isHandled = false;
    const std::int32_t error = TakeAnswer([&] {
        // Nothing is received when the transfer ended without a single byte; that is reported like
        // a file that is no PDF.
        const ViewDoc view = record.received ? openForm(record, record.received) : nullptr;
        if (!view)
            raiseHostError(errUnreadableDoc);
        isHandled = importKeptData(record, view);
    });
    letGoOfData(record, isHandled);
    if (error)
        ReportImportError(nullptr, error);
    else if (!isHandled)
        ReportDataNotHandled(nullptr);
}
