/*
 * Sends form data over the host's internet layer, or fetches a PDF, and passes the answer on by
 * its kind. A request opens a session, sends, then reads piece by piece into a scratch file, each
 * read being scheduled and completed by a callback. Once the last piece is there, the answer is
 * imported, opened, shown as text or reported. All requests live in one list and remove themselves
 * from it; the host holds their addresses as callback data, so destruction has to withdraw the
 * callbacks first.
 */
#include "forms/document/actions/http/efs_request.h"

#include "forms/document/actions/http/answer_kinds.h"
#include "forms/document/actions/http/request_progress.h"
#include "forms/document/actions/receive/conversion.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/open/named_forms.h"
#include "forms/document/net/internet_session.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/authenticate_dialog.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/host_process.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <list>

namespace {

// Requests overlap, and the last one to end puts back the cursor that the first one has found.
std::shared_ptr<WaitCursor> shareWaitCursor()
{
    static std::weak_ptr<WaitCursor> shown;
    // A first request makes the cursor and keeps it; a second one, overlapping it, gets the same
    // object. The weak pointer doesn't hold it, so it goes with the last request and the next one
    // starts afresh.
    auto cursor = shown.lock();
    shown = cursor = cursor ? cursor : std::make_shared<WaitCursor>();
    return cursor;
}

CAS::Text errorTextOf(std::int32_t error)
{
    CAS::Text text;
    PeluSupport.getErrorText(error, text.handle());
    return text;
}

// Lives in the list of requests and must not be copied or moved, because the host's callbacks
// carry its address. Each way to an end leads to DestroyEFSRequest, directly or through
// destroyLater.
class EFSRequest {
public:
    // With a conversion it is a download.
    EFSRequest(std::string address, PDDoc document, bool quiet,
        std::shared_ptr<ConversionRecord> conversion)
        : address_(std::move(address))
        , document_(document)
        , quiet_(quiet)
        , conversion_(std::move(conversion))
    {
    }
    EFSRequest(const EFSRequest&) = delete;
    ~EFSRequest();

    // From then on it destroys itself.
    bool start(CAS::File* body, const std::string& contentType);

private:
    // Cancelling depends on this: only during "reading" does the host hold the buffer, so only
    // then must the request wait for a completion before it goes.
    enum class State { handling, readScheduled, reading, finished };

    bool openSession();
    bool open(bool hasBody);
    void attachBody(CAS::File& body, const std::string& contentType);
    void scheduleRead(std::int32_t delay);
    void ReadEFSResponse();
    void OnEFSResponseChunk(std::uint32_t read, std::int32_t error);
    void storeChunk(std::string_view bytes);
    void takeResponse();
    void showPlainText() const;
    void HandleEFSFormData();
    void reportUnshown(const CAS::Text& reason, bool isAnswerLost = false);
    void fail(const CAS::Text& reason);
    void stopListening();
    void destroyLater();
    void DestroyEFSRequest();
    void EFSCancelCheckProc();
    void CancelEFSRequest();

    static void EFSViewClosingProc(ViewDoc view, void* request);
    static void EFSCredentialProc(
        const char* server, const char* realm, char** user, char** password, void* request);
    static bool EFSRedirectProc(const char* address, void* request);
    static void EFSUploadProgressProc(std::uint32_t sent, std::uint32_t total, void* request);
    static void readCompleted(HostFile, char*, std::uint32_t, std::uint32_t, std::uint32_t read,
        std::int32_t error, void* request);

    // Turns a member function into a plain callback whose data is the request. Each step yields
    // its own procedure, which together with the request's address identifies it for withdrawal.
    template <void (EFSRequest::*step)()> static void run(void* request)
    {
        (static_cast<EFSRequest*>(request)->*step)();
    }
    template <void (EFSRequest::*step)()> static auto procOf() { return hostCallback<run<step>>(); }

    bool isDownload() const { return conversion_ != nullptr; }
    // A submission falls silent once its document has closed; a download doesn't, and speaks up
    // unless it was started quiet.
    bool isQuiet() const { return quiet_ || (!isDownload() && document_.hasClosed()); }
    ViewDoc view() const
    {
        // Looked up afresh at each use, as the view may have closed since the last one.
        return document_.get() ? PeluView.findViewDoc(document_.get()) : nullptr;
    }
    const char* contentType() const { return InetAxes.getContentType(request_.handle()); }
    ResponseType responseType() const
    {
        return ClassifyResponseType(contentType() ? contentType() : "");
    }

    const std::string address_;
    const WatchedDocument document_;
    const bool quiet_;
    // Null for a submission, and thereby what tells the two kinds of request apart.
    const std::shared_ptr<ConversionRecord> conversion_;

    State state_ = State::handling;
    bool hasStartedInternet_ = false;
    InetSession session_ = InetSession::none;
    CAS::File request_;
    char buffer_[8192];
    std::uint32_t received_ = 0; // the file of an HTML answer holds more
    // Empty until the first piece is stored; afterwards it is handed on to whoever takes the
    // answer.
    DataFile responsePath_;
    CAS::File response_;
    RequestProgress progress_;
    std::shared_ptr<WaitCursor> cursor_;
};

// Never destroyed: at exit the host may be gone.
std::list<EFSRequest>& requests()
{
    // A list leaves its other elements where they are when one is added or removed, which the
    // addresses held by the host rely on.
    static auto& running = *new std::list<EFSRequest>;
    return running;
}

EFSRequest::~EFSRequest()
{
    // Callbacks are withdrawn first, since they would otherwise be run with a dead request. Then
    // the file closes before the session that it is attached to, and the internet layer is shut
    // down last.
    stopListening();
    for (const auto proc : {procOf<&EFSRequest::ReadEFSResponse>(),
             procOf<&EFSRequest::HandleEFSFormData>(), procOf<&EFSRequest::DestroyEFSRequest>()})
        PeluView.unregisterIdleProc(proc, this);
    request_.close();
    if (session_ != InetSession::none)
        InetAxes.closeSession(session_);
    if (hasStartedInternet_)
        InetAxes.shutDown();
}

void EFSRequest::DestroyEFSRequest()
{
    // Destroys the very object that it is called on, so callers must return without touching a
    // member.
    requests().remove_if([this](const EFSRequest& each) { return &each == this; });
}

void EFSRequest::destroyLater()
{
    // Leaves the destruction to a later callback, because the functions on the stack, and the host
    // beneath them, are still working with this request.
    PeluViewUserInterface.scheduleCallback(procOf<&EFSRequest::DestroyEFSRequest>(), this, 0);
}

void EFSRequest::stopListening()
{
    PeluView.unregisterIdleProc(procOf<&EFSRequest::EFSCancelCheckProc>(), this);
    PeluView.unregisterNotification(
        HostNotification::willCloseViewDoc, extensionID, hostCallback<EFSViewClosingProc>(), this);
}

// After false the request no longer exists. True means only that it was sent and the first read is
// scheduled; how it ends shows later.
bool EFSRequest::start(CAS::File* body, const std::string& contentType)
{
    bool isSent = false;
    // Runs on each way out, after the result has been set. Anything but a sent request is
    // destroyed here, so the early returns need no cleanup of their own.
    const AtEnd giveUp{[&] {
        if (!isSent) {
            progress_.showText(IDS_FORM_SUBMIT_CONNECTFAILED);
            DestroyEFSRequest();
        }
    }};
    if (!openSession() || !open(body != nullptr))
        return false;
    if (body)
        attachBody(*body, contentType);
    tryHost([&] {
        const InetSendOptions options;
        InetAxes.sendRequest(request_.handle(), &options);
        cursor_ = shareWaitCursor();
        scheduleRead(60);
        // Set last, so a host error in sending or scheduling also counts as not sent.
        isSent = true;
    });
    return isSent;
}

bool EFSRequest::openSession()
{
    // Remembered so that the destructor shuts down only what was really started.
    hasStartedInternet_ = HasInternet() && InetAxes.startUp() == 0;
    if (hasStartedInternet_)
        session_
            = InetAxes.openSession(isDownload() ? "RequestPDF" : "PeluForms", allMediaTypes, 0);
    if (session_ == InetSession::none)
        return false;
    InetAxes.setSessionOption(session_, true);
    InetAxes.setCredentialProc(session_, hostCallback<EFSCredentialProc>());
    InetAxes.setCredentialOption(session_, true);
    InetAxes.setCredentialProcAlt(session_, hostCallback<EFSCredentialProc>());
    return true;
}

bool EFSRequest::open(bool hasBody)
{
    const FileSystem internet = InetAxes.getFileSystem();
    if (!internet)
        return false;
    const std::string withoutFragment = address_.substr(0, address_.find('#'));
    const auto path = CAS::Path::own(
        PeluSupport.createPath(internet, "Cstring"_atom, withoutFragment.c_str(), nullptr),
        internet);
    // Only a request that shows progress listens for cancelling and for the closing of its view.
    if (progress_.begin(
            view(), isDownload() ? IDS_FORM_SUBMIT_DOWNLOAD : IDS_FORM_SUBMIT_PREPARE)) {
        PeluView.registerNotification(HostNotification::willCloseViewDoc, extensionID,
            hostCallback<EFSViewClosingProc>(), this);
        PeluView.registerIdleProc(procOf<&EFSRequest::EFSCancelCheckProc>(), this, 30);
    }
    // A body needs the file open for writing as well; a failure to open is reported only by the
    // return value, and start cleans up.
    if (tryHost(
            [&] { request_.open(path, hasBody ? fileOpenRead | fileOpenWrite : fileOpenRead); }))
        return false;
    // These need the handle of the opened file, so they can't come earlier. Session and redirect
    // check must be in place before the request is sent.
    InetAxes.attachSession(request_.handle(), session_, this);
    InetAxes.setRedirectProc(request_.handle(), hostCallback<EFSRedirectProc>(), this);
    return true;
}

void EFSRequest::attachBody(CAS::File& body, const std::string& contentType)
{
    CAS::Path path;
    path.fromFile(body.handle());
    const HostFile request = request_.handle();
    // The host gets the body's path, not its open file, and reports progress to this request while
    // it uploads.
    InetAxes.setRequestBodyFile(
        request, path.fileSystem(), path.handle(), hostCallback<EFSUploadProgressProc>(), this);
    InetAxes.addRequestHeader(request, "Content-Type", contentType.c_str());
    InetAxes.addRequestHeader(request, "Content-Length", std::to_string(body.size()).c_str());
    InetAxes.addRequestHeader(request, "Pellumo-Version", GetHostVersionText().c_str());
}

void EFSRequest::scheduleRead(std::int32_t delay)
{
    PeluViewUserInterface.scheduleCallback(procOf<&EFSRequest::ReadEFSResponse>(), this, delay);
    // Until the callback runs, the host has no hold on the buffer, so a cancel may destroy the
    // request at once.
    state_ = State::readScheduled;
}

void EFSRequest::ReadEFSResponse()
{
    PeluView.setCursor(GetCursorByIndex(1));
    const std::int32_t error = tryHost([&] {
        if (!isDownload())
            progress_.showWaiting();
        // Set before the call, so that from the moment the host may write into the buffer a cancel
        // waits for the completion.
        state_ = State::reading;
        // Reads on from the number of bytes stored so far, at most 8192 at a time.
        InetAxes.readAsync(request_.handle(), buffer_, received_, sizeof buffer_,
            hostCallback<readCompleted>(), this);
    });
    if (error)
        fail(MakeUIStringText(MessageForNetworkError(error)));
}

void EFSRequest::readCompleted(HostFile, char*, std::uint32_t, std::uint32_t, std::uint32_t read,
    std::int32_t error, void* request)
{
    static_cast<EFSRequest*>(request)->OnEFSResponseChunk(read, error);
}

// Checks for a network error, then for an HTTP error, and only then stores the bytes, so an error
// page is not taken for the answer. Either error ends the request.
void EFSRequest::OnEFSResponseChunk(std::uint32_t read, std::int32_t error)
{
    state_ = State::handling;
    progress_.stopTicking();
    if (error)
        return fail(MakeUIStringText(MessageForNetworkError(error)));
    if (const std::int32_t message
        = MessageForHTTPStatus(InetAxes.getStatusCode(request_.handle())))
        return fail(MakeUIStringText(message));
    if (received_ == 0 && !isDownload())
        progress_.showText(IDS_FORM_SUBMIT_RECEIVE);
    if (const std::int32_t notStored = tryHost([&] { storeChunk({buffer_, read}); }))
        return fail(errorTextOf(notStored));
    // A full buffer means that more may follow. An answer of 20000 bytes comes as 8192, 8192 and
    // 3616, and the short piece ends it; one of exactly 8192 bytes takes a second read that brings
    // nothing.
    if (read == sizeof buffer_) {
        progress_.showReceived(received_, request_.size());
        return scheduleRead(0);
    }

    state_ = State::finished;
    // From here on neither the cancel check nor a closing view reaches the request while it deals
    // with its answer.
    stopListening();
    progress_.showComplete();
    if (!isDownload())
        progress_.showText(IDS_FORM_SUBMIT_DONE);
    progress_.end();
    // The file is closed before the answer is passed on, because those who take it open it again
    // by its path.
    response_.close();
    takeResponse();
}

void EFSRequest::storeChunk(std::string_view bytes)
{
    // The first piece settles the name and opens the file. This happens for an empty piece too, so
    // a path exists even when nothing was received.
    if (!responsePath_) {
        // Under the name of a PDF, it is opened as nothing else whatever it holds.
        const bool isHTML = responseType() == ResponseType::html;
        const bool isPDF = isDownload() || responseType() == ResponseType::pdf;
        responsePath_ = ShareScratchFile(
            MakeTempDataFilePath(isPDF ? formatPDF : formatUnknown, isHTML ? "htm" : nullptr));
        response_.open(*responsePath_, fileOpenWrite | fileOpenCreate);
        if (isHTML)
            WriteAllBytes(response_, "<!-- saved from url=(0014)about:internet -->\r\n");
    }
    WriteAllBytes(response_, bytes);
    // Also the offset of the next read, so the line put in front of HTML must not count: after two
    // full pieces it is 16384.
    received_ += static_cast<std::uint32_t>(bytes.size());
}

// Decides what becomes of a complete answer. Each branch ends by destroying the request later or
// by scheduling the step that does. The quiet case comes first, so no message box appears for it.
void EFSRequest::takeResponse()
{
    if (isQuiet())
        return destroyLater();
    // An empty answer to a submission is no failure: it gets the plain message that the form was
    // sent.
    if (!isDownload() && received_ == 0)
        return reportUnshown({});
    if (!contentType())
        return reportUnshown(MakeUIStringText(IDS_UNKNOWN_CONTENT_TYPE));
    switch (responseType()) {
    case ResponseType::formData:
        // Scheduled rather than called, so that the import starts after the host's read callback
        // has returned.
        return PeluViewUserInterface.scheduleCallback(
            procOf<&EFSRequest::HandleEFSFormData>(), this, 0);
    case ResponseType::pdf:
        if (isDownload())
            return HandleEFSFormData();
        // An unreadable document brings a mere note, any other error a warning that the answer is
        // lost; both say that the form was sent.
        if (const std::int32_t error = tryHost([&] { OpenExtractedForm(responsePath_); }))
            return reportUnshown(errorTextOf(error), error != errUnreadableDoc);
        return destroyLater();
    case ResponseType::plainText:
        tryHost([&] { showPlainText(); });
        return destroyLater();
    default:
        CAS::Text reason = MakeUIStringText(IDS_CANNOT_HANDLE_CONTENT_TYPE);
        reason.replaceCString("%sCONT_TYPE%", CAS::Text::fromBytes(contentType()));
        return reportUnshown(reason);
    }
}

void EFSRequest::showPlainText() const
{
    char start[1024];
    CAS::File file;
    file.open(*responsePath_, fileOpenRead);
    CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Says/Server");
    // Shows at most the first 1024 bytes, and as many as were really read, since the buffer has no
    // closing zero.
    message.replaceCString("%1", CAS::Text::fromUTF8({start, file.read(start, sizeof start)}));
    CAVAlert{view()}.run(CAVAlert::note, AlertRecord::ok, message.handle());
}

void EFSRequest::HandleEFSFormData()
{
    // Servers also give an error page the type that was asked for.
    if (!isDownload() && !isQuiet()
        && !(SniffDataFile(*responsePath_) & (formatFDF | formatXFDF | formatXDP)))
        return reportUnshown(MakeUIStringText(IDS_VUV_29455));
    // Set up only after the check above, as reportUnshown already arranges the destruction.
    const AtEnd end{[&] { destroyLater(); }};
    // Asked again because the document may have closed between the scheduling and this call.
    if (isQuiet())
        return;
    if (isDownload()) {
        // Moved into the conversion, which thereby holds the file itself and doesn't depend on
        // this request.
        conversion_->received = std::move(responsePath_);
        return PDFforFDFIsHereProc(*conversion_);
    }
    const auto conversion = std::make_shared<ConversionRecord>(document_.get());
    conversion->received = std::move(responsePath_);
    conversion->responseURL = address_;
    // Read while the request is still open, as the chain belongs to its handle.
    conversion->addresses = AddressChain::of(InetAxes.getURLChain(request_.handle()));
    FDFIsHereProc(*conversion);
}

// By then a submission has done its work: who took it for a failure would send the form twice.
void EFSRequest::reportUnshown(const CAS::Text& reason, bool isAnswerLost)
{
    // A download has sent no form, so here the missing answer is a plain failure.
    if (isDownload())
        return fail(reason);
    CAS::Text message = MakeUIStringText(IDS_DIST_FORM_SEND_COMPLETE);
    if (!reason.isEmpty()) {
        message.append(CAS::Text::fromBytes(" "));
        message.append(reason);
    }
    CAVAlert{view()}.run(
        isAnswerLost ? CAVAlert::warning : CAVAlert::note, AlertRecord::ok, message.handle());
    destroyLater();
}

// The end for errors after sending. Listening stops before the message box opens, so a cancel
// can't destroy the request beneath it, and the destruction is put off until the callers have
// returned.
void EFSRequest::fail(const CAS::Text& reason)
{
    state_ = State::finished;
    stopListening();
    progress_.end();
    CAS::Text message = MakeUIStringText(IDS_SUBMIT_ERROR);
    message.replaceCString("%sERROR%", reason);
    CAVAlert{view()}.run(CAVAlert::warning, AlertRecord::ok, message.handle());
    destroyLater();
}

void EFSRequest::EFSCancelCheckProc()
{
    void* data = nullptr;
    if (const TestProc isCancelled = PeluView.getCancelProc(&data);
        isCancelled && isCancelled(data))
        CancelEFSRequest();
}

void EFSRequest::CancelEFSRequest()
{
    progress_.end();
    // With no read under way nobody else uses the buffer, and the destructor withdraws a read that
    // is only scheduled. During one, the request must stay until the host has let go of it.
    if (state_ != State::reading)
        return DestroyEFSRequest();
    stopListening();
    InetAxes.abortRead(request_.handle()); // its completion ends the request
}

void EFSRequest::EFSViewClosingProc(ViewDoc view, void* request)
{
    // Takes away only the display, and only if it is in the view that closes; the transfer itself
    // goes on.
    if (RequestProgress& progress = static_cast<EFSRequest*>(request)->progress_;
        progress.isShownIn(view))
        progress.end();
}

bool EFSRequest::EFSRedirectProc(const char* address, void* request)
{
    const auto& self = *static_cast<const EFSRequest*>(request);
    // An address that the server redirects to is judged anew, since the permission given for the
    // first one says nothing about it.
    return MayGoOnToURL(self.document_.get(), CAS::Text::fromBytes(address));
}

void EFSRequest::EFSUploadProgressProc(std::uint32_t sent, std::uint32_t total, void* request)
{
    static_cast<EFSRequest*>(request)->progress_.showSent(sent, total);
}

void EFSRequest::EFSCredentialProc(
    const char* server, const char* realm, char** user, char** password, void* request)
{
    const auto& self = *static_cast<const EFSRequest*>(request);
    // A quiet request shows no dialog; name and password then stay untouched, as they do when the
    // user dismisses it.
    if (self.isQuiet())
        return;
    const auto textOf = [](const char* utf8) {
        return CAS::Text::fromBytes(utf8, CAS::TextFormat::unicode, CAS::unicodeUTF8);
    };
    CAuthenticateDialog dialog{self.view()};
    dialog.setServerAndRealm(textOf(server), textOf(realm));
    if (dialog.runModal() == okItemId)
        dialog.getCredentials(user, password);
}

}

bool StartEFSSubmission(PDDoc document, const std::string& address, CAS::File* body,
    const std::string& contentType, bool quiet)
{
    // On failure start has already taken the new entry out of the list, so nothing is left to tidy
    // up here.
    return requests().emplace_back(address, document, quiet, nullptr).start(body, contentType);
}

bool RequestPDFUsingEFSSubmit(
    const std::string& address, std::shared_ptr<ConversionRecord> conversion)
{
    // Fetched before the pointer is moved: within the call below, the order in which the arguments
    // are evaluated would not be certain.
    const PDDoc document = conversion->requestingDoc.get();
    return requests()
        .emplace_back(address, document, false, std::move(conversion))
        .start(nullptr, {});
}

void DestroyAllEFSRequests()
{
    // Each destructor withdraws its request's callbacks and closes its session.
    requests().clear();
}
