#include "forms/document/formdata/import/referenced_pdfs.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/net/internet_session.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::uint32_t pieceSize = 8194;

// Empty when the document is not of the web.
std::string webBaseOf(PDDoc document)
{
    if (!document)
        return {};
    if (std::string own = GetDocFileNameText(document, true).utf8(); IsFetchableURL(own))
        return own;
    const std::string base{GetDocumentBaseURI(document).bytes()};
    return IsFetchableURL(base) ? base : "";
}

CAS::Path findLocalFile(
    PDDoc document, CosObj fileSpecification, const CAS::Text& name, CAS::Path base)
{
    const FileSystem fileSystem
        = PDModel.getFileSpecFileSystem(PDModel.fileSpecFromCosObj(fileSpecification));
    if (const HostFile file = document ? PDModel.getDocFile(document) : nullptr)
        base.fromFile(file);
    return MakeDIPath(name, base.fileSystem() == fileSystem ? base : CAS::Path{}, fileSystem);
}

std::string allowedAddress(PDDoc document, std::string address, const std::string& base)
{
    char buffer[pieceSize];
    if (std::int32_t size = sizeof buffer;
        !base.empty() && InetAxes.resolveURL(base.c_str(), address.c_str(), buffer, &size, nullptr))
        address = buffer;
    CAS::Text text = CAS::Text::fromUTF8(address);
    CAS::Cab question = CAS::Cab::create();
    question.putText("URL", text);
    if (!PeluViewUserInterface.openURLWithParams(document, 0, question.handle()))
        RaiseFormDataError(FormDataError::formNotFound);
    return address;
}

bool mayFollow(const char* address, void* document)
{
    return MayGoOnToURL(static_cast<PDDoc>(document), CAS::Text::fromBytes(address));
}

// The conversion, which may be null, hears how it is getting on.
DataFile download(PDDoc document, const std::string& address, const DataConversion* conversion)
{
    const FileSystem internet = InetAxes.getFileSystem();
    const CAS::Path place
        = CAS::Path::own(PeluSupport.createPath(internet, "Cstring"_atom,
                             address.substr(0, address.find('#')).c_str(), nullptr),
            internet);
    CAS::File request;
    if (!place.hasPath() || tryHost([&] { request.open(place, fileOpenRead); }))
        RaiseFormDataError(FormDataError::formNotFound);
    InetAxes.attachSession(request.handle(), GetFormsInternetSession(), nullptr);
    InetAxes.setRedirectProc(request.handle(), hostCallback<mayFollow>(), document);
    const DataFile path = NewTempFile();
    CAS::File file;
    file.open(*path, fileOpenWrite | fileOpenCreate);

    const std::uint32_t id = conversion ? NextConversionId() : 0;
    const auto report = [&](CaptureStatus status, int fields) {
        status.id = id;
        status.fields |= fields;
        if (conversion)
            conversion->reportStatus(status);
    };
    using enum ConversionState;
    report({.address = address.c_str(), .transferKind = CaptureStatus::followUp},
        CaptureStatus::hasAddress | CaptureStatus::hasTransferKind);
    const std::int32_t error = tryHost([&] {
        char piece[pieceSize];
        for (std::uint32_t count = pieceSize;
             count == pieceSize && !(conversion && conversion->isAborted());) {
            count = request.read(piece, pieceSize);
            WriteAllBytes(file, {piece, count});
            const std::uint32_t size = request.size();
            report({.bytesRead = count, .bytesExpected = size, .state = CONVSTATE_RECEIVING},
                CaptureStatus::hasBytesRead | (size ? CaptureStatus::hasBytesExpected : 0));
        }
    });
    if (error || file.size() == 0) {
        report({.state = CONVSTATE_FAILED, .error = errConversionFailed}, CaptureStatus::hasError);
        RaiseFormDataError(FormDataError::formNotFound);
    }
    report({.state = CONVSTATE_DONE}, 0);
    return path;
}

OwnedPDDoc openFile(const CAS::Path& path)
{
    OwnedPDDoc document;
    if (!path.hasPath() || tryHost([&] {
            document.reset(PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true));
        }))
        raiseHostError(errNoTemplate);
    return document;
}

}

void ClosePDDoc::operator()(PDDoc document) const
{
    PDModel.closeDoc(document);
}

ReferencedPDF OpenReferencedPDF(PDDoc document, CosDoc data, CosObj fileSpecification,
    const CAS::Path& dataFile, const std::string& origin)
{
    const CAS::Text name = GetFileSpecNameText(fileSpecification, true, false);
    if (name.isEmpty())
        return {};
    const DataConversion* conversion = FindConversionForDoc(data);
    std::string base = webBaseOf(document);
    // What was inside an envelope, or has waited for the person, has no conversion.
    if (base.empty() && !conversion && PeluViewUserInterface.canSubmitToURL(origin.c_str()))
        base = origin;
    if (!conversion && (!InetAxes || (base.empty() && !IsFetchableURL(name.utf8())))) {
        const CAS::Path path = findLocalFile(document, fileSpecification, name, dataFile);
        // Its pages are then in the document, which may be sent anywhere. Whoever opens an FDF by
        // itself wants the form that it names.
        const bool isOwnForm
            = !document && name.compare(GetFDFTargetText(RequireFDFDict(data))) == 0;
        if (!isOwnForm && path.hasPath()
            && !MayReadFile(document, path.getNameAsText(CAS::PathName::deviceIndependentText)))
            RaiseFormDataError(FormDataError::formNotFound);
        return {openFile(path)};
    }

    if (!InetAxes)
        RaiseFormDataError(FormDataError::formNotFound);
    if (conversion && conversion->isAborted())
        return {nullptr, true};
    if (conversion && base.empty())
        base = conversion->responseURL;
    const DataFile file
        = download(document, allowedAddress(document, name.utf8(), base), conversion);
    if (conversion && conversion->isAborted())
        return {nullptr, true};
    ReferencedPDF fetched{openFile(*file), true};
    DeferTempFileDeletion(file);
    return fetched;
}
