/*
 * Gives plug-ins a table of functions for web requests, which they handle as files of a remote
 * file system. Opening such a file only collects a request, into which a session's agent, accepted
 * types, timeout and login prompts can be put. The first call that needs the answer moves the
 * request into a transfer; from then on, changing it raises errBadParameter. The sessions are
 * shared by the table's functions, and opening one needs a startUp that no shutDown has matched
 * yet.
 */
#include "pellumo/net/addresses.h"
#include "pellumo/net/net.h"
#include "pellumo/net/transfer.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"

#include <cstring>
#include <map>

#define PELU_TABLE_TYPE InetAxesTable
#define PELU_ENTRIES "pellumo/api/entries/InetAxes.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::net {
namespace {

struct LoginPrompt {
    // The switch and the proc are set by separate calls, in either order; with() gives a prompt
    // once both are there.
    bool isOn = false;
    InetCredentialProc proc = nullptr;

    HTTPRequest::AskForLogin with(void* clientData) const;
};

struct Session {
    std::string agent;
    std::string acceptedTypes;
    LoginPrompt server;
    LoginPrompt proxy;
    std::uint32_t timeout = InetSendOptions{}.timeout;
};

int users = 0;
std::map<InetSession, Session> sessions;

// The text of a string that a plug-in hands over, which is wiped and freed.
std::optional<std::string> takeSecret(char* string)
{
    if (!string)
        return std::nullopt;
    // The copy comes first because its size tells how many bytes to wipe. An empty string still
    // counts as an answer, unlike null.
    std::string copy = string;
    explicit_bzero(string, copy.size());
    support::freeMemory(string);
    return copy;
}

HTTPRequest::AskForLogin LoginPrompt::with(void* clientData) const
{
    if (!isOn || !proc)
        return nullptr;
    // Holds a copy of proc rather than the LoginPrompt, so the prompt still works after the
    // session has changed or closed.
    return [proc = proc, clientData](const std::string& server, const std::string& realm) {
        char* strings[2] = {};
        proc(server.c_str(), realm.c_str(), &strings[0], &strings[1], clientData);
        const auto user = takeSecret(strings[0]);
        // Both are taken before either is tested, so that a user name that comes without a
        // password is wiped and freed, too.
        const auto password = takeSecret(strings[1]);
        return user && password ? std::optional{Login{*user, *password}} : std::nullopt;
    };
}

class RequestFile : public RemoteFile {
public:
    RequestFile(const PathRecord& path, std::uint16_t mode)
    {
        request_.address = path.file.string();
        request_.method = path.isPut ? "PUT" : "";
        if (mode & fileOpenWrite)
            request_.body.emplace();
    }
    ~RequestFile() override
    {
        // The transfer is shared and may have other holders, so dropping the pointer need not end
        // it; hence the explicit call.
        if (transfer_)
            transfer_->close();
    }

    static RequestFile& of(HostFile file)
    {
        auto* request = file ? dynamic_cast<RequestFile*>(file->remote.get()) : nullptr;
        if (!request)
            raiseError(errBadParameter);
        return *request;
    }

    // Only until it is sent.
    HTTPRequest& request()
    {
        if (transfer_)
            raiseError(errBadParameter);
        return request_;
    }

    // Sends it, unless that was done.
    Transfer& transfer()
    {
        if (!transfer_)
            transfer_ = std::make_shared<Transfer>(std::move(request_));
        return *transfer_;
    }

    std::uint32_t read(char* buffer, std::uint32_t count) override
    {
        // Of 300000 bytes, reads of 200000 get 200000 and then 100000. An error is raised only
        // when a read falls short, so full portions that came before a failure can still be read.
        transfer().waitFor(count);
        const std::uint32_t read = take(buffer, count);
        if (read < count && transfer_->error())
            raiseError(transfer_->error());
        return read;
    }

    void readAsync(
        HostFile file, char* buffer, std::uint32_t count, InetReadProc proc, void* clientData)
    {
        // The callback keeps buffer as a plain pointer, so the memory must last until proc has
        // been called.
        transfer().whenThere(count, [=, this] {
            // Saved before take() moves it on, since proc is told where its piece begins. A
            // failure is passed to proc instead of being raised, and only if fewer than count
            // bytes came.
            const std::uint32_t position = position_;
            const std::uint32_t read = take(buffer, count);
            proc(file, buffer, position, count, read, read < count ? transfer_->error() : 0,
                clientData);
        });
    }

    std::uint32_t write(std::string_view bytes) override
    {
        // request() raises errBadParameter once the request is sent; before that, a request
        // without a body reports 0 bytes written.
        if (!request().body)
            return 0;
        request_.body->append(bytes);
        return static_cast<std::uint32_t>(bytes.size());
    }

    std::int64_t size() override
    {
        // Sends the request if need be, since the length comes with the answer. An unknown length
        // is reported as 0, like that of an empty answer.
        transfer().waitFor(0);
        return transfer_->length().value_or(0);
    }

    std::uint32_t position() const { return position_; }

private:
    std::uint32_t take(char* buffer, std::uint32_t count)
    {
        const auto read = static_cast<std::uint32_t>(transfer_->take(count).copy(buffer, count));
        position_ += read;
        return read;
    }

    HTTPRequest request_;
    std::shared_ptr<Transfer> transfer_;
    std::uint32_t position_ = 0;
};

FileSystem getFileSystem()
{
    static const RemoteFileSystem internet{"Internet",
        [](const PathRecord& path, std::uint16_t mode) -> std::unique_ptr<RemoteFile> {
            return std::make_unique<RequestFile>(path, mode);
        },
        // What is no address fails as a request, where the person is told why.
        [](const std::string& base, const std::string& address) {
            return std::optional{resolveAddress(base, address).value_or("about:invalid")};
        }};
    return internet.handle();
}

void shutDown()
{
    // A surplus call changes nothing. After two startUps, the first shutDown leaves the sessions
    // alone and the second drops them all.
    if (users > 0 && --users == 0)
        sessions.clear();
}

InetSession openSession(const char* agent, const char* const* acceptedTypes, std::int32_t)
{
    // Not set back by shutDown, so that handles from before it do not name new sessions.
    static std::uint32_t next = 0;
    if (users == 0)
        return InetSession::none;
    Session& session = sessions[InetSession{next}] = {agent};
    for (; acceptedTypes && *acceptedTypes; ++acceptedTypes)
        session.acceptedTypes
            += (session.acceptedTypes.empty() ? "" : ", ") + std::string{*acceptedTypes};
    return InetSession{next++};
}

Session& sessionOf(InetSession handle)
{
    const auto found = sessions.find(handle);
    if (found == sessions.end())
        raiseError(errBadParameter);
    return found->second;
}

void attachSession(HostFile file, InetSession handle, void* clientData)
{
    // Both lookups come before the first change, so an unknown session or a request already sent
    // leaves nothing half attached. Timeout and prompts are copied, so setting them in the session
    // later does not reach this request.
    const Session& session = sessionOf(handle);
    HTTPRequest& request = RequestFile::of(file).request();
    request.addHeader("User-Agent", session.agent);
    request.addHeader("Accept", session.acceptedTypes);
    request.timeout = session.timeout;
    request.askForLogin = session.server.with(clientData);
    request.askForProxyLogin = session.proxy.with(clientData);
}

void setRequestBodyFile(
    HostFile file, FileSystem fileSystem, Path path, InetProgressProc proc, void* clientData)
{
    HTTPRequest& request = RequestFile::of(file).request();
    request.body = readWholeFile(fileSystem, path);
    if (proc)
        request.showProgress
            = [=](std::uint32_t sent, std::uint32_t total) { proc(sent, total, clientData); };
}

void sendRequest(HostFile file, const InetSendOptions* options)
{
    RequestFile& request = RequestFile::of(file);
    if (options)
        request.request().timeout = options->timeout;
    request.transfer();
}

void readAsync(HostFile file, char* buffer, std::uint32_t position, std::uint32_t count,
    InetReadProc proc, void* clientData)
{
    RequestFile& request = RequestFile::of(file);
    // There is no seeking: after 8 bytes read in all, only position 8 is accepted.
    if (position != request.position())
        raiseError(errBadParameter);
    request.readAsync(file, buffer, count, proc, clientData);
}

const char* getContentType(HostFile file)
{
    const std::string& type = RequestFile::of(file).transfer().contentType();
    return type.empty() ? nullptr : type.c_str();
}

bool resolveURL(
    const char* base, const char* address, char* buffer, std::int32_t* size, bool* wasRelative)
{
    const auto absolute = resolveAddress(base ? base : "", address);
    // size comes in as the room in buffer and goes out as the length with the closing zero. An
    // address of 10 characters needs a size of at least 11; on failure, buffer and size stay as
    // they were.
    if (!absolute || std::ssize(*absolute) >= *size)
        return false;
    std::strcpy(buffer, absolute->c_str());
    *size = static_cast<std::int32_t>(absolute->size() + 1);
    if (wasRelative)
        *wasRelative = !hasScheme(address);
    return true;
}

}

void installInetAxesTable()
{
    TableBuilder<InetAxesTable> table{0x90000};
    table.set(InetAxes.getFileSystem, getFileSystem);
    table.set(InetAxes.startUp, [] { return ++users, 0; });
    table.set(InetAxes.shutDown, shutDown);
    table.set(InetAxes.resolveURL, resolveURL);

    table.set(InetAxes.openSession, openSession);
    // An unknown session is ignored here, whereas the setters below raise errBadParameter through
    // sessionOf().
    table.set(InetAxes.closeSession, [](InetSession session) { sessions.erase(session); });
    table.set(InetAxes.setSessionOption,
        [](InetSession session, bool on) { sessionOf(session).server.isOn = on; });
    table.set(InetAxes.setCredentialProc, [](InetSession session, InetCredentialProc proc) {
        sessionOf(session).server.proc = proc;
    });
    table.set(InetAxes.setCredentialOption,
        [](InetSession session, bool on) { sessionOf(session).proxy.isOn = on; });
    table.set(InetAxes.setCredentialProcAlt,
        [](InetSession session, InetCredentialProc proc) { sessionOf(session).proxy.proc = proc; });
    table.set(InetAxes.setSessionOptions, [](InetSession session, const InetSendOptions* options) {
        sessionOf(session).timeout = options->timeout;
    });

    table.set(InetAxes.setRequestHeaders, [](HostFile file, const char* lines) {
        RequestFile::of(file).request().addHeaderLines(lines);
    });
    table.set(InetAxes.setRedirectProc, [](HostFile file, InetRedirectProc proc, void* data) {
        RequestFile::of(file).request().mayChangeOrigin
            = [=](const std::string& address) { return proc(address.c_str(), data); };
    });
    table.set(InetAxes.attachSession, attachSession);
    table.set(InetAxes.setRequestBodyFile, setRequestBodyFile);
    table.set(InetAxes.addRequestHeader, [](HostFile file, const char* name, const char* value) {
        RequestFile::of(file).request().addHeader(name, value);
    });
    table.set(InetAxes.sendRequest, sendRequest);
    table.set(InetAxes.readAsync, readAsync);
    // Goes through transfer(), as do the status, the content type and the chain, so each of these
    // calls sends a request that was still open to changes.
    table.set(InetAxes.abortRead, [](HostFile file) { RequestFile::of(file).transfer().abort(); });
    table.set(InetAxes.getStatusCode,
        [](HostFile file) { return RequestFile::of(file).transfer().status(); });
    table.set(InetAxes.getContentType, getContentType);
    table.set(InetAxes.getURLChain,
        [](HostFile file) { return RequestFile::of(file).transfer().addressChain(); });
}

}
