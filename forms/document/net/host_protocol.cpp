#include "forms/document/net/host_protocol.h"

#include "forms/document/net/http_message.h"
#include "forms/document/net/internet_session.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/host/dialogkit/authenticate_dialog.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::uint32_t timeLimit = 300000; // milliseconds
constexpr std::int32_t firstFailingStatus = 300;

void askForLogin(const char* server, const char* realm, char** user, char** password, void*)
{
    CAuthenticateDialog dialog{nullptr};
    dialog.setServerAndRealm(
        NewASTextFromXQString(xqString(server)), NewASTextFromXQString(xqString(realm)));
    if (dialog.runModal() == okItemId)
        dialog.getCredentials(user, password);
}

bool mayFollow(const char* address, void* protocol)
{
    return static_cast<piProtocol*>(protocol)->checkAccess(
        xqString(address), piProtocol::toReach, false);
}

bool isFromPerson(PDDoc document)
{
    const ScriptCaller callers[] = {
        {"Batch"_atom, "Exec"_atom}, {"Console"_atom, "Exec"_atom}, {"App"_atom, "Init"_atom}, {}};
    // Outside all events there is no caller, and no need to load the engine.
    return ESHFT && ESHFT.getCurrentContext()
        && ESHFT.checkCallerRecord(
            ESHFT.getObjectContext(ESHFT.getDocObject(document)), callers, 0);
}

HostFile openAddress(const xqString& url, std::uint16_t mode, bool puts)
{
    const FileSystem internet = InetAxes.getFileSystem();
    const InetOpenData data{.address = url.c_str(), .method = puts ? "PUT" : nullptr};
    const Path path = PeluSupport.createPath(internet, "EFSOpenData"_atom, &data, nullptr);
    HostFile file = nullptr;
    if (path) {
        PeluSupport.openFile(internet, path, mode, &file);
        PeluSupport.releasePath(internet, path);
    }
    return file;
}

ProtocolResponse readResponse(HostFile file)
{
    ProtocolResponse response;
    char chunk[8192];
    while (const std::uint32_t count = PeluSupport.readFile(file, chunk, sizeof chunk))
        response.body.append(chunk, count);
    response.status = InetAxes.getStatusCode(file);
    if (const char* type = InetAxes.getContentType(file))
        response.contentType = type;
    return response;
}

// An address as messages show it.
std::string shown(const xqString& url)
{
    return escapeDirectionMarks(url.view());
}

std::string withStatus(const xqString& url, const ProtocolResponse& response)
{
    return shown(url) + " (" + std::to_string(response.status) + ")";
}

void requireSuccess(const ProtocolResponse& response, std::uint16_t failure, const xqString& url)
{
    if (response.status >= firstFailingStatus)
        ThrowXFAError(failure, {" " + withStatus(url, response)});
}

}

xqString piProtocol::getLocalCopy(const xqString& url)
{
    const ProtocolResponse response = fetch(url);
    xqFileId copy;
    copy.makeTemporary();
    try {
        xqStreamFile file(copy,
            {.access = xqStreamOpenMode::Access::write,
                .existence = xqStreamOpenMode::Existence::mustBeNew});
        file.writeBytes(response.body);
        file.close();
    } catch (const xqExFull&) {
        copy.remove();
        ThrowXFAError(EngineError::cannotReadFile, {copy.getName()});
    }
    return copy.getName();
}

ProtocolResponse piProtocol::fetch(const xqString& url)
{
    ProtocolResponse response = request(url, nullptr);
    requireSuccess(response, EngineError::cannotReadFile, url);
    return response;
}

void piProtocol::putFile(const xqString& localName, const xqString& url)
{
    const ProtocolRequest upload{{}, xqStreamFile(xqFileId(localName), {}).readRest()};
    requireSuccess(request(url, &upload), EngineError::cannotWriteFile, url);
}

void piProtocol::postData(std::string_view data, const xqString& url)
{
    const ProtocolRequest upload{{}, std::string(data)};
    requireSuccess(request(url, &upload, true), EngineError::cannotWriteFile, url);
}

ProtocolResponse piProtocol::getResponse(const ProtocolRequest& message, const xqString& url)
{
    ProtocolResponse response = request(url, &message);
    if (response.status < firstFailingStatus)
        return response;
    // It has been reached, whatever the error is called.
    xqExFull error(EngineError::serverUnreachable,
        MakeXFAError(EngineError::requestFailed, {withStatus(url, response)}).getMessageText());
    if (!response.body.empty())
        error.appendMessages(xqExFull(EngineError::requestFailed, xqString(response.body)), true);
    throw error;
}

ProtocolResponse piProtocol::request(const xqString& url, const ProtocolRequest* message, bool puts)
{
    const std::uint16_t failure
        = message ? EngineError::cannotWriteFile : EngineError::cannotReadFile;
    if (!IsWebAddress(url))
        ThrowXFAError(failure, {shown(url)});
    checkAccess(url, toReach, true);
    const InetSession session = openSession();
    const HostFile file = session == InetSession::none
        ? nullptr
        : openAddress(url, message ? fileOpenRead | fileOpenWrite : fileOpenRead, puts);
    if (!file)
        ThrowXFAError(failure, {shown(url)});
    const AtEnd close([&] { PeluSupport.closeFile(file); });

    bool isWritten = true;
    const std::int32_t refused = tryHost([&] {
        InetAxes.attachSession(file, session, nullptr);
        InetAxes.setRedirectProc(file, hostCallback<mayFollow>(), this);
        if (!message)
            return;
        if (!message->headerText.empty())
            InetAxes.setRequestHeaders(file, NormalizeLineEnds(message->headerText).c_str());
        const std::string& body = message->body;
        isWritten
            = PeluSupport.writeFile(file, body.data(), static_cast<std::uint32_t>(body.size()))
            == body.size();
    });
    if (refused || !isWritten)
        ThrowXFAError(failure, {shown(url)});
    ProtocolResponse response;
    if (tryHost([&] { response = readResponse(file); }))
        ThrowXFAError(EngineError::cannotReadFile, {shown(url)});
    return response;
}

InetSession piProtocol::openSession()
{
    if (!HasInternet())
        return InetSession::none;
    if (session_ != InetSession::none || InetAxes.startUp() != 0)
        return session_;
    session_
        = InetAxes.openSession("Mozilla/3.0 (compatible; Spider 1.0; Windows)", allMediaTypes, 5);
    if (session_ == InetSession::none)
        return session_;
    InetAxes.setSessionOption(session_, true);
    InetAxes.setCredentialProc(session_, hostCallback<askForLogin>());
    InetAxes.setCredentialOption(session_, true);
    InetAxes.setCredentialProcAlt(session_, hostCallback<askForLogin>());
    const InetSendOptions options{.timeout = timeLimit};
    InetAxes.setSessionOptions(session_, &options);
    return session_;
}

std::uint32_t piProtocol::checkAccess(
    const xqString& url, std::uint32_t purpose, std::uint32_t raises)
{
    if ((purpose == toReadReference && !xqFileId(url).isLocal()) || askHostAccess(url, purpose))
        return true;
    if (raises)
        ThrowXFAError(XFAError::untrustedAddress, {shown(url)});
    return false;
}

bool piProtocol::askHostAccess(const xqString& url, std::uint32_t purpose) const
{
    const PDDoc document = getDocument();
    if (purpose == toReadReference && !isFromPerson(document))
        return false;
    CAS::Cab question = CAS::Cab::create();
    question.putText("URL", NewASTextFromXQString(url));
    return PeluViewUserInterface.openURLWithParams(
        document, static_cast<std::int32_t>(purpose), question.handle());
}

PDDoc piProtocol::getDocument() const
{
    return document_ || !ESHFT ? document_ : ESHFT.getObjectDoc(ESHFT.getCurrentTargetObject());
}

piProtocol& GetHostProtocol()
{
    if (!dynamic_cast<piProtocol*>(LookupProtocol({})))
        RegisterProtocol(std::make_unique<piProtocol>());
    return static_cast<piProtocol&>(*LookupProtocol({}));
}

bool IsWebAddress(const xqString& url)
{
    return url.substring(0, 7).compareNoCase("http://") == 0
        || url.substring(0, 8).compareNoCase("https://") == 0;
}
