/*
 * Gives each stylesheet a process of its own. compile makes a record, which starts the process,
 * and asks it to compile; transform asks the same process again; release kills it. ask follows one
 * request to its last message, and the processor time is charged either from that message or, when
 * there is none, from what end measures. A record whose process has been ended stays valid but
 * answers each later request with an error.
 */
#include "pellumo/xml/xslt.h"

#include "pellumo/xml/messages.h"
#include "system/bundle.h"
#include "system/evaluation_time.h"
#include "system/work_limit.h"

#include <cerrno>
#include <chrono>
#include <csignal>
#include <memory>
#include <optional>
#include <spawn.h>
#include <string>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

using pellumo::xml::Message;
using std::chrono::milliseconds;

// A process that has compiled the stylesheet and transforms by it. Strangers' documents bring
// stylesheets along, and some functions on long texts can't be interrupted; a process always can.
struct XSLTStylesheetRecord {
    // When no socket or process can be had, the record is still made; hasStarted_ stays false and
    // ask reports that.
    XSLTStylesheetRecord()
    {
        int ends[2];
        if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            return;
        socket_ = ends[0];
        // The child has its own copy of this end after start. Ours is closed next, so that receive
        // sees the stream end when the process dies.
        start(ends[1]);
        ::close(ends[1]);
    }
    ~XSLTStylesheetRecord()
    {
        end();
        if (socket_ >= 0)
            ::close(socket_);
    }
    XSLTStylesheetRecord(const XSLTStylesheetRecord&) = delete;

    // The result; nothing when that fails, which the client has been told.
    std::optional<std::string> ask(
        Message::Kind request, const XSLTText& text, const XSLTClient& client)
    {
        if (!hasStarted_) {
            report(client, "the program that transforms XML can't be started");
            return std::nullopt;
        }
        try {
            if (std::optional<Message> last = converse(request, text, client)) {
                spend(milliseconds{last->numbers[0]});
                return last->kind == Message::done ? std::optional{std::move(last->text)}
                                                   : std::nullopt;
            }
        } catch (...) { // there is no memory for what it says
            // The conversation has stopped halfway, and what is still to come would be taken for
            // the answer to the next request, so the process can't be used again.
            end();
            throw;
        }
        end();
        report(client, "the stylesheet takes too much time or memory");
        return std::nullopt;
    }

private:
    // Its last message; none when it has had to end.
    std::optional<Message> converse(
        Message::Kind request, const XSLTText& text, const XSLTClient& client) const
    {
        // What is left goes along as the limit of the process: with 1500 milliseconds left, its
        // timer is set to 1500.
        const milliseconds left = os::EvaluationTime::left();
        if (id_ <= 0 || left.count() <= 0 || os::EvaluationTime::isUp()
            || !send(socket_, request, {text.bytes, text.size}, text.baseURL,
                {left.count(), static_cast<std::int64_t>(os::largestFileSize())}))
            return std::nullopt;
        // Serves reads and errors until another kind comes or the socket closes. Each read must
        // get an answer, since the process waits for it.
        for (;;) {
            std::optional<Message> message = pellumo::xml::receive(socket_);
            if (message && message->kind == Message::read)
                answer(message->text, client);
            else if (message && message->kind == Message::error)
                tell(*message, client);
            else
                return message;
        }
    }

    void answer(const std::string& systemId, const XSLTClient& client) const
    {
        std::string document;
        // The client may write in pieces: "ab" and then "c" are sent as "abc".
        const XSLTSink sink{&document, [](void* text, const char* bytes, std::size_t size) {
                                static_cast<std::string*>(text)->append(bytes, size);
                            }};
        const bool isRead = client.readDocument(client.data, systemId.c_str(), &sink);
        send(socket_, isRead ? Message::document : Message::noDocument, document);
    }

    static void tell(const Message& message, const XSLTClient& client)
    {
        const auto& [domain, code, line, column] = message.numbers;
        // The strings point into message, so a client has to copy what it wants to keep after
        // reportError.
        const XSLTError error{static_cast<XSLTError::Domain>(domain),
            static_cast<std::int32_t>(code), message.text.c_str(), message.place.c_str(),
            static_cast<std::int32_t>(line), static_cast<std::int32_t>(column)};
        client.reportError(client.data, &error);
    }

    static void report(const XSLTClient& client, const char* message)
    {
        const XSLTError error{.message = message};
        client.reportError(client.data, &error);
    }

    void start(int socket)
    {
        // The order counts: the socket first becomes the standard input, then everything above the
        // standard error is closed.
        posix_spawn_file_actions_t files;
        ::posix_spawn_file_actions_init(&files);
        ::posix_spawn_file_actions_adddup2(&files, socket, STDIN_FILENO);
        ::posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

        posix_spawnattr_t attributes;
        ::posix_spawnattr_init(&attributes);
        // One set is used twice: empty as the mask, so that the child inherits no blocked signal,
        // and then with SIGPROF as the signals put back to their default.
        sigset_t signals;
        ::sigemptyset(&signals);
        ::posix_spawnattr_setsigmask(&attributes, &signals);
        ::sigaddset(&signals, SIGPROF); // which ends it when its time is up
        ::posix_spawnattr_setsigdefault(&attributes, &signals);
        ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

        // "/opt/bin/name" leads to "/opt/bin/Frameworks/transformer".
        std::string path = os::mainBundle().executable.parent_path() / "Frameworks" / "transformer";
        char* arguments[] = {path.data(), nullptr};
        hasStarted_
            = ::posix_spawn(&id_, path.c_str(), &files, &attributes, arguments, environ) == 0;
        ::posix_spawnattr_destroy(&attributes);
        ::posix_spawn_file_actions_destroy(&files);
    }

    void end()
    {
        if (!hasStarted_ || id_ <= 0)
            return;
        ::kill(id_, SIGKILL);
        rusage usage{};
        while (::wait4(id_, nullptr, 0, &usage) < 0 && errno == EINTR) { }
        // Tells converse and end that there is no process any more; the system may give the old
        // number to another one.
        id_ = -1;
        const auto read = [](const timeval& time) {
            return milliseconds{time.tv_sec * 1000 + time.tv_usec / 1000};
        };
        // Charges only what hasn't been charged yet: 900 milliseconds of user and 100 of system
        // time, with 700 in spent_, leave 300.
        spend(read(usage.ru_utime) + read(usage.ru_stime) - spent_);
    }

    void spend(milliseconds time)
    {
        spent_ += time;
        os::EvaluationTime::spend(time);
    }

    int socket_ = -1;
    pid_t id_ = -1;
    milliseconds spent_{};
    bool hasStarted_ = false;
};

namespace pellumo::xml {
namespace {

XSLTStylesheet compile(const XSLTText* text, const XSLTClient* client)
{
    auto stylesheet = std::make_unique<XSLTStylesheetRecord>();
    // A record that failed is destroyed on return, and its process with it; otherwise the client
    // owns it until it calls release.
    return stylesheet->ask(Message::compile, *text, *client) ? stylesheet.release() : nullptr;
}

void release(XSLTStylesheet stylesheet)
{
    delete stylesheet;
}

bool transform(XSLTStylesheet stylesheet, const XSLTText* input, const XSLTSink* output,
    const XSLTClient* client)
{
    const std::optional<std::string> result = stylesheet->ask(Message::transform, *input, *client);
    // The result is written in one piece and only on success; an empty one is still a write, of
    // size 0.
    if (result)
        output->write(output->data, result->data(), result->size());
    return result.has_value();
}

}

const XSLTProcessor& getXSLTProcessor()
{
    static constexpr XSLTProcessor processor{compile, release, transform};
    return processor;
}

}
