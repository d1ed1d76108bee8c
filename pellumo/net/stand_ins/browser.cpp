#include "pellumo/net/stand_ins/browser.h"

#include "pellumo/api/ewh_priv.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/transfer.h"
#include "pellumo/support/file_record.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <limits>
#include <map>

#define PELU_TABLE_TYPE EWHPrivHFTTable
#define PELU_ENTRIES "pellumo/api/entries/EWHPrivHFT.def"
#include "pellumo/core/table_builder.inc"

struct EWHRequestRecord {
    std::string address;
    const EWHClientProcs* procs;
    void* client;
    std::shared_ptr<pellumo::net::Transfer> transfer = nullptr;
};

namespace pellumo::net {
namespace {

constexpr std::size_t everything = std::numeric_limits<std::size_t>::max();

std::map<Atom, std::pair<DataHandler, void*>> dataHandlers;
std::map<std::string, std::string> downloads;
struct {
    std::string requestURL;
    std::string responseURL;
} delivery;

ViewDoc findByAddress(const std::string& address)
{
    std::pair<const std::string&, ViewDoc> search{address, nullptr};
    view::enumViewDocs(
        [](ViewDoc shown, void* data) {
            auto& [wanted, found] = *static_cast<decltype(search)*>(data);
            const PDDoc document = view::getPDFDocument(shown);
            if (isShownByBrowser(document) && browserAddressOf(document) == wanted)
                found = shown;
            return !found;
        },
        &search);
    return search.second;
}

void deliverAnswer(Transfer& transfer, const std::string& requestURL, const std::string& referrer)
{
    const ViewDoc document = findByAddress(referrer);
    if (!document || transfer.error() || !transfer.contentType().starts_with("application/vnd."))
        return; // the browser shows it itself
    const char* const* last = transfer.addressChain();
    while (last[1])
        ++last;
    deliverFromBrowser(document, transfer.take(everything), requestURL, *last);
}

class PostedFile : public RemoteFile {
public:
    explicit PostedFile(std::string address)
        : address_(std::move(address))
    {
    }

    std::uint32_t read(char*, std::uint32_t) override { return 0; }
    std::int64_t size() override { return std::ssize(written_); }
    std::uint32_t write(std::string_view bytes) override
    {
        written_ += bytes;
        return static_cast<std::uint32_t>(bytes.size());
    }
    std::int32_t close() override
    {
        catchError([&] { post(); }); // what is no request is not sent
        return 0;
    }

private:
    void post() const
    {
        constexpr std::string_view emptyLine = "\r\n\r\n", referer = "Referer: ";
        const std::size_t end = written_.find(emptyLine);
        if (end == written_.npos)
            return;
        HTTPRequest request{address_, written_.substr(end + emptyLine.size())};
        request.addHeaderLines(written_.substr(0, end));
        std::string referrer;
        for (const std::string& header : request.headers)
            if (header.starts_with(referer))
                referrer = header.substr(referer.size());
        const auto transfer = std::make_shared<Transfer>(std::move(request));
        transfer->whenThere(everything, [transfer, referrer, address = address_] {
            deliverAnswer(*transfer, address, referrer);
        });
    }

    const std::string address_;
    std::string written_;
};

const RemoteFileSystem& browserFiles()
{
    static const RemoteFileSystem files{"Browser",
        [](const PathRecord& path, std::uint16_t mode) -> std::unique_ptr<RemoteFile> {
            const std::string address = path.file.string();
            if (mode != fileOpenWrite || !isWebAddress(address))
                raiseError(errNotSupported);
            return std::make_unique<PostedFile>(address);
        },
        resolveAddress};
    return files;
}

EWHRequest createRequest(
    HostFile documentFile, const char* address, const EWHClientProcs* procs, void* client)
{
    return documentFile && documentFile->path.remote == &browserFiles()
        ? new EWHRequestRecord{address, procs, client}
        : nullptr;
}

void sendRequest(EWHRequest request, const char* method, const char* headers, const char* body,
    std::uint32_t size)
{
    HTTPRequest http{request->address};
    if (std::string_view{method} == "POST")
        http.body.emplace(std::string_view{body, size});
    http.addHeaderLines(headers);
    request->transfer = std::make_shared<Transfer>(std::move(http));
    request->transfer->whenThere(everything, [request] {
        const auto [address, procs, client, transfer] = std::move(*request);
        const std::string& text = transfer->statusText();
        const std::string bytes = transfer->take(everything);
        procs->status(transfer->status(), text.data(), text.size(), 0, 0, client);
        procs->data(bytes.data(), bytes.size(), 0, client);
        procs->done(transfer->error() != 0, client, nullptr);
    });
}

void releaseRequest(EWHRequest request)
{
    if (request->transfer)
        request->transfer->close();
    delete request;
}

HostText newText(const std::string& utf8)
{
    return text::newTextFromString(utf8.c_str(), 2);
}

}

void switchOnBrowser()
{
    TableBuilder<EWHPrivHFTTable> table{0x90000};
    table.set(EWHPrivHFT.createRequest, createRequest);
    table.set(EWHPrivHFT.sendRequest, sendRequest);
    table.set(EWHPrivHFT.releaseRequest, releaseRequest);
    table.set(EWHPrivHFT.getFileSourceURL,
        [](HostText posixPath) { return newText(downloads[ui::toUTF8(posixPath)]); });
    table.set(EWHPrivHFT.getRequestURL, [](ViewDoc) { return newText(delivery.requestURL); });
    table.set(EWHPrivHFT.getResponseURL, [](ViewDoc) { return newText(delivery.responseURL); });
}

void moveIntoBrowser(PDDoc document, const std::string& address)
{
    const HostFile file = model::getDocFile(document);
    file->fileSystem = browserFiles().handle();
    file->path = {address, &browserFiles()};
}

bool isShownByBrowser(PDDoc document)
{
    const HostFile file = document ? model::getDocFile(document) : nullptr;
    return file && file->path.remote;
}

std::string browserAddressOf(PDDoc document)
{
    return model::getDocFile(document)->path.file;
}

bool deliverFromBrowser(ViewDoc document, std::string_view bytes, const std::string& requestURL,
    const std::string& responseURL)
{
    const auto [handler, clientData] = dataHandlers["FDF"_atom];
    delivery = {requestURL, responseURL};
    return handler.receive && view::callOut([&] {
        return handler.receive(
            clientData, bytes.data(), static_cast<std::uint32_t>(bytes.size()), document);
    });
}

void noteDownload(const std::string& posixPath, const std::string& address)
{
    downloads[posixPath] = address;
}

void registerDataHandler(Atom name, const DataHandler* handler, void* clientData)
{
    dataHandlers[name] = {*handler, clientData};
}

}
