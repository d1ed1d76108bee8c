#include "pellumo/net/stand_ins/web_capture.h"

#include "pellumo/net/addresses.h"
#include "pellumo/net/transfer.h"
#include "pellumo/support/whole_file.h"
#include "pellumo/view/view.h"

#include <cstring>
#include <map>

#define PELU_TABLE_TYPE PeluSpiderTable
#define PELU_ENTRIES "pellumo/api/entries/PeluSpider.def"
#include "pellumo/core/table_builder.inc"

namespace {

struct ContentHandler {
    CaptureConvertProc convert;
    CaptureStopProc cancel;
    CaptureStopProc abort;
};

}

struct CaptureTransactionRecord {
    std::shared_ptr<pellumo::net::Transfer> transfer;
    int holds = 1; // of whoever has opened it, and of a routine that is called with it
};

struct CaptureStreamRecord {
    std::shared_ptr<pellumo::net::Transfer> transfer;
};

struct CaptureConversionRecord {
    std::shared_ptr<pellumo::net::Transfer> transfer; // so that it counts as running
    ContentHandler handler;
    PDDoc document;
    void* handlersRecord = nullptr;
};

struct CaptureIdleCallRecord {
    IdleProc routine;
    void* clientData;
};

namespace pellumo::net {
namespace {

std::map<std::string, ContentHandler> handlers; // by media type

constexpr CaptureIdleService::Routines idleRoutines{
    .retain = [](CaptureIdleService*) {},
    .release = [](CaptureIdleService*) {},
    .schedule =
        [](CaptureIdleService*, IdleProc routine, void* clientData, std::int32_t) {
            view::registerIdleProc(routine, clientData, 0);
            return new CaptureIdleCallRecord{routine, clientData};
        },
    .cancel =
        [](CaptureIdleService*, CaptureIdleCall call) {
            view::unregisterIdleProc(call->routine, call->clientData);
            delete call;
        },
};
CaptureIdleService idleService{&idleRoutines};

void showStatus(void*, void* client, const CaptureStatus* status)
{
    webCapture().reports.push_back(std::to_string(status->id) + " "
        + std::to_string(static_cast<int>(status->state))
        + (status->fields & CaptureStatus::hasAddress ? std::string{" "} + status->address : ""));
    const auto conversion = static_cast<CaptureConversion>(client);
    if (webCapture().onStatus)
        webCapture().onStatus([&] { conversion->handler.cancel(conversion->handlersRecord); },
            [&] { conversion->handler.abort(conversion->handlersRecord); });
}

constexpr CaptureCallbacks callbacks{
    .complete =
        [](void*, void*, const CaptureCompletion* completion) {
            webCapture().reports.push_back("= " + std::to_string(completion->result));
        },
    .progress = showStatus,
    .getRequestingDoc
    = [](void*, void* client) { return static_cast<CaptureConversion>(client)->document; },
    .idleService = &idleService,
};

bool hasFailed(const Transfer& transfer)
{
    return transfer.status() == 0 || transfer.status() >= 400;
}

void release(CaptureTransaction transaction)
{
    if (--transaction->holds == 0)
        delete transaction;
}

// What no handler takes would become a page.
void convert(const std::shared_ptr<Transfer>& transfer, PDDoc document)
{
    const std::string& type = transfer->contentType();
    const auto found = handlers.find(type.substr(0, type.find(';')));
    if (!document || hasFailed(*transfer) || found == handlers.end())
        return;
    ++webCapture().openConversions;
    const auto conversion = new CaptureConversionRecord{transfer, found->second, document};
    std::uint32_t id = 0;
    std::int32_t error = 0;
    if (void* record = found->second.convert(new CaptureTransactionRecord{transfer}, conversion,
            nullptr, &callbacks, conversion, &id, 0, &error))
        conversion->handlersRecord = record;
}

bool capture(HTTPRequest request, const char* headers, ViewDoc view)
{
    if (!isWebAddress(request.address))
        return false;
    request.addHeaderLines(headers);
    const auto transfer = std::make_shared<Transfer>(std::move(request));
    transfer->whenThere(0, [=] { convert(transfer, view::getPDFDocument(view)); });
    return true;
}

bool postURL(const char* address, ViewDoc view, HostFile body, std::int32_t,
    const char* contentType, const char* headers, bool, std::int32_t)
{
    HTTPRequest request{address, readWholeFile(body)};
    request.addHeader("Content-Type", contentType);
    return capture(std::move(request), headers, view);
}

std::int32_t getPageSourceURL(PDDoc, std::int32_t, char* buffer, std::int32_t size)
{
    const std::string& source = webCapture().pageSource;
    if (source.empty() || std::ssize(source) >= size)
        return -1;
    std::strcpy(buffer, source.c_str());
    return static_cast<std::int32_t>(source.size());
}

bool shouldSendReferer(const char* referrer, const char* target)
{
    return isWebAddress(referrer)
        && (originOf(referrer).starts_with("http:") || originOf(target).starts_with("https:"));
}

void readStreamAsync(
    CaptureStream stream, char* buffer, std::uint32_t size, CaptureReadProc proc, void* clientData)
{
    stream->transfer->whenThere(size, [=] {
        const auto read
            = static_cast<std::uint32_t>(stream->transfer->take(size).copy(buffer, size));
        proc(buffer, read, read < size && stream->transfer->error(), clientData);
    });
}

void setTransactionDoneProc(
    CaptureTransaction transaction, std::int32_t, CaptureDoneProc proc, void* clientData)
{
    transaction->transfer->whenThere(0, [=] {
        ++transaction->holds;
        proc(transaction, transaction->transfer->status() == 0, clientData);
    });
}

CaptureTransaction openTransaction(CaptureConversion, const char* address, std::intptr_t,
    std::intptr_t, std::intptr_t, std::intptr_t, std::intptr_t, std::intptr_t)
{
    return new CaptureTransactionRecord{std::make_shared<Transfer>(HTTPRequest{address})};
}

}

WebCapture& webCapture()
{
    static WebCapture capture;
    return capture;
}

void switchOnWebCapture()
{
    TableBuilder<PeluSpiderTable> table{0x10000};
    table.set(PeluSpider.registerContentHandler,
        [](const char* type, const char*, const char*, CaptureConvertProc convert,
            CaptureStopProc cancel, CaptureStopProc abort, std::int32_t) {
            handlers[type] = {convert, cancel, abort};
        });
    table.set(PeluSpider.postURL, postURL);
    table.set(PeluSpider.getURL,
        [](const char* address, ViewDoc view, const char* headers, bool, bool, std::int32_t,
            std::int32_t) { return capture({address}, headers, view); });
    table.set(PeluSpider.getPageSourceURL, getPageSourceURL);
    table.set(PeluSpider.shouldSendReferer, shouldSendReferer);
    table.set(PeluSpider.adjustWidgetCursor,
        [](void*, PDAnnot, PageView, std::int16_t, std::int16_t) { return false; });

    table.set(PeluSpider.openTransaction, openTransaction);
    table.set(PeluSpider.setTransactionDoneProc, setTransactionDoneProc);
    table.set(PeluSpider.finishCallback, release);
    table.set(PeluSpider.closeTransaction, release);
    table.set(PeluSpider.transactionFailed,
        [](CaptureTransaction transaction) { return hasFailed(*transaction->transfer); });
    table.set(PeluSpider.getTransactionURLChain,
        [](CaptureTransaction transaction) { return transaction->transfer->addressChain(); });
    table.set(PeluSpider.getTransactionStream, [](CaptureTransaction transaction) {
        return new CaptureStreamRecord{transaction->transfer};
    });

    table.set(PeluSpider.getStreamLength, [](CaptureStream stream, std::int64_t* length) {
        *length = stream->transfer->length().value_or(0);
        return stream->transfer->length().has_value();
    });
    table.set(PeluSpider.readStreamAsync, readStreamAsync);
    table.set(PeluSpider.closeStream, [](CaptureStream stream) {
        stream->transfer->close();
        delete stream;
    });
    table.set(PeluSpider.releaseConversion, [](CaptureConversion conversion) {
        --webCapture().openConversions;
        delete conversion;
    });
}

}
