/*
 * Receives form data that the web capture host downloads, and hands it on as a conversion.
 * ConvertFDFProc starts one for a transaction; idle calls and read completions then take turns,
 * each scheduling or starting the other, until the state leaves CONVSTATE_STARTED. The next idle
 * call closes the file and has the body imported. If the data names another form, fetchForm opens
 * a second transaction, which runs through the same reads. running() owns the conversions, and
 * end() reports the result and removes this one, which destroys it.
 */
#include "forms/document/actions/receive/web_capture.h"

#include "forms/document/actions/receive/conversion.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_writing.h"
#include "pellumo/api/pelu_support.h"

#include <vector>

namespace {

using enum ConversionState;

// One read in each idle call, so that the person can go on working.
class WebCaptureConversion : public ConversionRecord {
public:
    WebCaptureConversion(
        CaptureConversion handle, void* context, const CaptureCallbacks* callbacks, void* client)
        : ConversionRecord(requesterOf(context, callbacks, client))
        , handle_(handle)
        , context_(context)
        , callbacks_(callbacks)
        , client_(client)
        , idleService_(callbacks->idleService)
    {
        // Held until the destructor, which still needs the service to cancel an outstanding idle
        // call.
        idleService_->routines->retain(idleService_);
    }
    ~WebCaptureConversion() override;

    std::uint32_t start(CaptureTransaction transaction); // its id
    void fetchForm(const std::string& address) override;
    void reportStatus(const CaptureStatus& status) const override;

    static void CancelFDFConversion(void* record);
    static void AbortFDFConversion(void* record);

private:
    static PDDoc requesterOf(void* context, const CaptureCallbacks* callbacks, void* client)
    {
        // Static, because it runs before the base class is constructed. Without a requesting
        // document the context itself serves as one.
        const PDDoc document = callbacks->getRequestingDoc(context, client);
        return document ? document : static_cast<PDDoc>(context);
    }
    static WebCaptureConversion& of(void* record)
    {
        return *static_cast<WebCaptureConversion*>(record);
    }

    static void FDFIdleCallback(void* record);
    static void FDF_ReadCompletionCallback(char*, std::uint32_t read, bool failed, void* record);
    static void FDF_TransactionDoneCallback(
        CaptureTransaction transaction, bool failed, void* record);

    void openStream(CaptureTransaction transaction);
    void closeStream();
    void read();
    void store(std::uint32_t count);
    void scheduleIdle();
    void cancelIdle();
    void takeBody();
    void end();
    void reportState(ConversionState reached) const { reportStatus({.id = id_, .state = reached}); }
    void reportCompletion(const CaptureCompletion& completion) const;
    bool isFetchingForm() const { return kept != nullptr; }

    const CaptureConversion handle_;
    void* const context_;
    const CaptureCallbacks* callbacks_; // null once the host wants to hear no more
    void* const client_;
    CaptureIdleService* const idleService_;
    CaptureIdleCall idleCall_ = nullptr;

    // Changes when the named form is fetched: the host sees that transfer under an id of its own.
    std::uint32_t id_ = NextConversionId();
    CaptureTransaction followUp_ = nullptr;
    CaptureStream stream_ = nullptr;
    std::int64_t expected_ = 0; // when the server has told
    CAS::File file_;
    char buffer_[8194];
};

// Never destroyed: at exit the host may be gone.
std::vector<std::shared_ptr<WebCaptureConversion>>& running()
{
    static auto& conversions = *new std::vector<std::shared_ptr<WebCaptureConversion>>;
    return conversions;
}

WebCaptureConversion::~WebCaptureConversion()
{
    closeStream();
    // Must come before the service is released, and keeps the idle call from reaching a destroyed
    // conversion.
    cancelIdle();
    if (followUp_)
        PeluSpider.closeTransaction(followUp_);
    idleService_->routines->release(idleService_);
    PeluSpider.releaseConversion(handle_);
}

std::uint32_t WebCaptureConversion::start(CaptureTransaction transaction)
{
    // The last address, after redirections, is what a relative form name is resolved against when
    // the requesting document offers no base.
    addresses = AddressChain::of(PeluSpider.getTransactionURLChain(transaction));
    responseURL = addresses.last.utf8();
    openStream(transaction);
    scheduleIdle();
    return id_;
}

void WebCaptureConversion::openStream(CaptureTransaction transaction)
{
    stream_ = PeluSpider.getTransactionStream(transaction);
    // Zero stands for an unknown length; then only a short read ends the body.
    if (!PeluSpider.getStreamLength(stream_, &expected_))
        expected_ = 0;
}

void WebCaptureConversion::closeStream()
{
    if (stream_)
        PeluSpider.closeStream(std::exchange(stream_, nullptr));
    file_.close();
}

void WebCaptureConversion::scheduleIdle()
{
    idleCall_
        = idleService_->routines->schedule(idleService_, hostCallback<FDFIdleCallback>(), this, 0);
}

void WebCaptureConversion::cancelIdle()
{
    if (idleCall_)
        idleService_->routines->cancel(idleService_, std::exchange(idleCall_, nullptr));
}

void WebCaptureConversion::read()
{
    PeluSpider.readStreamAsync(
        stream_, buffer_, sizeof buffer_, hostCallback<FDF_ReadCompletionCallback>(), this);
}

void WebCaptureConversion::FDFIdleCallback(void* record)
{
    WebCaptureConversion& self = of(record);
    // Clears idleCall_ before a new call can be scheduled, as scheduleIdle overwrites it.
    self.cancelIdle();
    if (self.state == CONVSTATE_STARTED)
        return self.read();
    // The file has to be closed before takeBody has it opened for reading, and before the second
    // transfer opens file_ anew.
    self.closeStream();
    if (self.state == CONVSTATE_DONE)
        self.takeBody();
    // An open follow-up keeps the conversion alive until its transaction is done. Otherwise end()
    // destroys `self`, so nothing may come after it.
    if (!self.followUp_ || self.state == CONVSTATE_FAILED || self.isAborted())
        self.end();
}

void WebCaptureConversion::takeBody()
{
    reportState(CONVSTATE_RECEIVED);
    // The host may cancel during the progress call above, so the state is asked for only now.
    if (isAborted())
        return;
    // An empty body never creates a file. For the named form that is an error, which
    // PDFforFDFIsHereProc reports; for the data itself there is simply nothing to import.
    if (isFetchingForm())
        PDFforFDFIsHereProc(*this);
    else if (received)
        FDFIsHereProc(*this);
}

void WebCaptureConversion::end()
{
    using enum CaptureCompletion::Result;
    // Failure goes before an abort, and an abort before an opened document, so the host hears one
    // result even when several apply.
    if (state == CONVSTATE_FAILED) {
        reportStatus({.id = id_,
            .fields = CaptureStatus::hasState | CaptureStatus::hasError,
            .state = state,
            .error = errConversionFailed});
        reportCompletion({.result = failed, .error = errConversionFailed});
    } else {
        reportState(state);
        reportCompletion({.result = isAborted() ? aborted
                : hasOpenedDocument             ? openedDocument
                                                : finished});
    }
    // Drops the owning pointer. The comparison uses only the address, and no member may be touched
    // afterwards.
    std::erase_if(running(), [this](const auto& each) { return each.get() == this; });
}

void WebCaptureConversion::store(std::uint32_t count)
{
    // True for the first bytes of each transfer, since fetchNamedForm has moved the earlier file
    // to `kept`. That also decides the type of the scratch file.
    if (!received) {
        received
            = ShareScratchFile(MakeTempDataFilePath(isFetchingForm() ? formatPDF : formatUnknown));
        file_.open(*received, fileOpenWrite | fileOpenCreate);
    }
    WriteAllBytes(file_, {buffer_, count});
    CaptureStatus status{.id = id_,
        .fields = CaptureStatus::hasState | CaptureStatus::hasBytesRead,
        .bytesRead = count,
        .bytesExpected = static_cast<std::uint32_t>(expected_),
        .state = CONVSTATE_RECEIVING};
    if (expected_)
        status.fields |= CaptureStatus::hasBytesExpected;
    reportStatus(status);
}

void WebCaptureConversion::FDF_ReadCompletionCallback(
    char*, std::uint32_t read, bool failed, void* record)
{
    WebCaptureConversion& self = of(record);
    // A read that does not fill the 8194 bytes ends the body, as does reaching the announced
    // length. With no length told, a body of exactly 8194 bytes needs a second read, which brings
    // 0. A cancelled conversion keeps its state when the read succeeds.
    if (failed || (read > 0 && tryHost([&] { self.store(read); })))
        self.state = CONVSTATE_FAILED;
    else if (!self.isAborted() && (read < sizeof buffer_ || self.file_.size() == self.expected_))
        self.state = CONVSTATE_DONE;
    // Also after the last read: the import and the end happen in the idle call, not inside the
    // completion callback.
    self.scheduleIdle();
}

void WebCaptureConversion::fetchForm(const std::string& address)
{
    followUp_ = PeluSpider.openTransaction(handle_, address.c_str(), 0, 0, 0, 0, 0, 0);
    // Set before the reports, so that a cancel arriving during one of them is not overwritten. It
    // also takes back CONVSTATE_DONE, so that the idle call reads again.
    state = CONVSTATE_STARTED;
    // Finishes the data's transfer under the old id before the form's transfer appears under a new
    // one.
    reportState(CONVSTATE_DONE);
    id_ = NextConversionId();
    reportStatus({.id = id_,
        .fields
        = CaptureStatus::hasState | CaptureStatus::hasAddress | CaptureStatus::hasTransferKind,
        .address = address.c_str(),
        .state = CONVSTATE_STARTED,
        .transferKind = CaptureStatus::followUp});
    PeluSpider.setTransactionDoneProc(
        followUp_, 0, hostCallback<FDF_TransactionDoneCallback>(), this);
}

void WebCaptureConversion::FDF_TransactionDoneCallback(
    CaptureTransaction transaction, bool failed, void* record)
{
    WebCaptureConversion& self = of(record);
    if (failed || PeluSpider.transactionFailed(transaction)) {
        // followUp_ stays set for the destructor to close; the aborted state is what lets the idle
        // call end the conversion.
        self.state = CONVSTATE_ABORTED;
        self.scheduleIdle();
    } else {
        // The stream is taken while followUp_ is still open. Clearing followUp_ then tells the
        // idle call that no further transaction is awaited.
        self.openStream(transaction);
        PeluSpider.closeTransaction(std::exchange(self.followUp_, nullptr));
        self.read();
    }
    PeluSpider.finishCallback(transaction);
}

void WebCaptureConversion::reportStatus(const CaptureStatus& status) const
{
    if (callbacks_)
        callbacks_->progress(context_, client_, &status);
}

void WebCaptureConversion::reportCompletion(const CaptureCompletion& completion) const
{
    if (callbacks_)
        callbacks_->complete(context_, client_, &completion);
}

void WebCaptureConversion::CancelFDFConversion(void* record)
{
    // Only marks the state. The conversion goes away in the next idle call, because a read may
    // still be writing into its buffer.
    of(record).state = CONVSTATE_ABORTED;
}

void WebCaptureConversion::AbortFDFConversion(void* record)
{
    CancelFDFConversion(record);
    // Reported before the callbacks are dropped; the later reports from end() then reach nobody,
    // and the host does not hear of completion twice.
    of(record).reportCompletion({.result = CaptureCompletion::aborted});
    of(record).callbacks_ = nullptr;
}

void* ConvertFDFProc(CaptureTransaction transaction, CaptureConversion handle, void* context,
    const CaptureCallbacks* callbacks, void* client, std::uint32_t* id, std::uint32_t,
    std::int32_t* error)
{
    std::shared_ptr<WebCaptureConversion> conversion;
    const bool hasFailed = tryHost([&] {
        conversion = std::make_shared<WebCaptureConversion>(handle, context, callbacks, client);
        *id = conversion->start(transaction);
        // Keeps the conversion alive after this function returns, as the host gets only a plain
        // pointer.
        running().push_back(conversion);
    });
    if (hasFailed) {
        *error = errConversionNotStarted;
        // A conversion that exists gives the handle back in its destructor. If its construction
        // failed, no destructor runs and the handle is released here, so it is released once
        // either way.
        if (!std::exchange(conversion, nullptr)) // which would have given it back
            PeluSpider.releaseConversion(handle);
    }
    PeluSpider.finishCallback(transaction);
    return conversion.get();
}

}

void RegisterWebCaptureHandlers()
{
    if (!PeluSpider)
        return;
    constexpr const char* handlers[][3] = {{"application/vnd.fdf", "FDF", "ZRVKPFORM:FDF"},
        {"application/vnd.zorvik.xfdf", "XFDF", "ZRVKPFORM:XFDF"},
        {"application/vnd.zorvik.xdp+xml", "XDP", "ZRVKPFORM:XDP"}};
    for (const auto& [mediaType, format, id] : handlers)
        PeluSpider.registerContentHandler(mediaType, format, id, hostCallback<ConvertFDFProc>(),
            hostCallback<WebCaptureConversion::CancelFDFConversion>(),
            hostCallback<WebCaptureConversion::AbortFDFConversion>(), 0);
}

void EndAllWebCaptureConversions()
{
    // The destructors close streams and cancel idle calls, but report no completion to the host.
    running().clear();
}
