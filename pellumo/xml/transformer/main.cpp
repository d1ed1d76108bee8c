/*
 * Serves requests one after another; a compile replaces the stylesheet that later transforms use.
 * While the libraries work on a request, the loaders and error handlers that main installs send
 * read and error messages over the same socket, before the closing done or failed. A refused
 * allocation or a timer that has run out ends the process without a message, so the other side has
 * to take a closed socket for an answer.
 */
#include "pellumo/api/xslt.h"
#include "pellumo/xml/messages.h"
#include "system/work_limit.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <libxml/parser.h>
#include <libxml/uri.h>
#include <libxslt/documents.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltInternals.h>
#include <libxslt/xsltutils.h>
#include <memory>
#include <optional>
#include <string>
#include <sys/time.h>
#include <unistd.h>
#include <utility>

// Transforms for the program, which has started it with a socket as its standard input. It ends
// when that is closed, and at once when it has had its time or its memory.

namespace pellumo::xml {

namespace {

constexpr int program = STDIN_FILENO;

template <auto release> struct Release {
    template <class T> void operator()(T* object) const { release(object); }
};
using Document = std::unique_ptr<xmlDoc, Release<xmlFreeDoc>>;
// xmlFree is a variable that holds a function, so it can't be a template argument of Release; it
// is read at the moment of the call.
struct FreeText {
    void operator()(void* text) const { xmlFree(text); }
};
using Text = std::unique_ptr<char, FreeText>;

// What the library allocates. It goes on without what it doesn't get, and for long.
void* granted(void* memory)
{
    if (!memory)
        std::_Exit(1);
    return memory;
}
void* allocate(std::size_t size)
{
    return granted(os::mayAllocate(size) ? std::malloc(size) : nullptr);
}
void* reallocate(void* memory, std::size_t size)
{
    return granted(os::mayAllocate(size) ? std::realloc(memory, size) : nullptr);
}
char* duplicate(const char* text)
{
    const std::size_t size = std::strlen(text) + 1;
    return static_cast<char*>(std::memcpy(allocate(size), text, size));
}

constexpr int parseOptions
    = XML_PARSE_NOENT | XML_PARSE_DTDATTR | XML_PARSE_NOCDATA | XML_PARSE_NONET;

// Asks the program for a file in the middle of a request and waits; the answer has to be the next
// message on the socket. An empty document counts as read. On failure text is left as it was.
bool read(const char* uri, std::string& text)
{
    // Clients name files as they are called.
    const Text name(uri ? xmlURIUnescapeString(uri, 0, nullptr) : nullptr);
    if (!name || !send(program, Message::read, name.get()))
        return false;
    std::optional<Message> answer = receive(program);
    if (!answer || answer->kind != Message::document)
        return false;
    text = std::move(answer->text);
    return true;
}

void reportParserError(void*, xmlError* error)
{
    if (error->level < XML_ERR_ERROR)
        return;
    send(program, Message::error, error->message ? error->message : "",
        error->file ? error->file : "",
        {error->domain == XML_FROM_IO ? XSLTError::system : XSLTError::parser, error->code,
            error->line, error->int2});
}

void reportMessage(void*, const char* format, ...)
{
    char text[1024];
    std::va_list arguments;
    va_start(arguments, format);
    // Longer messages are cut to 1023 bytes and a closing zero.
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    send(program, Message::error, text, {}, {XSLTError::transformation});
}

xmlParserInput* loadEntity(const char* uri, const char*, xmlParserCtxt* context)
{
    std::string text;
    if (!read(uri, text))
        return nullptr;
    // The buffer takes a copy of the bytes, so text may go when this returns.
    xmlParserInputBuffer* buffer = xmlParserInputBufferCreateMem(
        text.data(), static_cast<int>(text.size()), XML_CHAR_ENCODING_NONE);
    return buffer ? xmlNewIOInputStream(context, buffer, XML_CHAR_ENCODING_NONE) : nullptr;
}

xmlDoc* loadDocument(const xmlChar* uri, xmlDict*, int, void*, xsltLoadType)
{
    const char* name = reinterpret_cast<const char*>(uri);
    std::string text;
    if (!read(name, text))
        return nullptr;
    // The name becomes the document's URL, against which relative references inside it are
    // resolved.
    return xmlReadMemory(text.data(), static_cast<int>(text.size()), name, nullptr, parseOptions);
}

// The base is that of a folder. The query tells texts of one folder apart, without which
// document('') would take the input for the stylesheet.
Document parse(const Message& message, const char* query)
{
    // Colons and slashes are kept, and read undoes the rest for names made from this base. The
    // folder "/a b/" with the query "?input" gives "/a%20b/?input".
    const Text base(reinterpret_cast<char*>(
        xmlURIEscapeStr(reinterpret_cast<const xmlChar*>(message.place.c_str()),
            reinterpret_cast<const xmlChar*>(":/"))));
    const std::string url = std::string(base ? base.get() : "") + query;
    return Document(xmlReadMemory(message.text.data(), static_cast<int>(message.text.size()),
        url.c_str(), nullptr, parseOptions));
}

using Stylesheet = std::unique_ptr<xsltStylesheet, Release<xsltFreeStylesheet>>;

Stylesheet compile(const Message& text)
{
    Document document = parse(text, "?stylesheet");
    Stylesheet stylesheet(document ? xsltParseStylesheetDoc(document.get()) : nullptr);
    if (!stylesheet)
        return nullptr;
    // Has to come before the test for errors: returning there with two owners would free the
    // document twice.
    document.release(); // the stylesheet has it now
    if (stylesheet->errors > 0)
        return nullptr;
    // Whatever the stylesheet asks for: the client counts on one character set.
    xmlFree(stylesheet->encoding);
    stylesheet->encoding = xmlStrdup(reinterpret_cast<const xmlChar*>("UTF-8"));
    return stylesheet;
}

// Stylesheets write no files and reach no network.
xsltSecurityPrefs* security()
{
    // Made on first use and shared by the contexts, which don't free it.
    static xsltSecurityPrefs* preferences = [] {
        xsltSecurityPrefs* made = xsltNewSecurityPrefs();
        for (const auto option : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                 XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
            xsltSetSecurityPrefs(made, option, xsltSecurityForbid);
        return made;
    }();
    return preferences;
}

std::optional<std::string> transform(xsltStylesheet* stylesheet, const Message& input)
{
    const Document document = parse(input, "?input");
    if (!document)
        return std::nullopt;
    const std::unique_ptr<xsltTransformContext, Release<xsltFreeTransformContext>> context(
        xsltNewTransformContext(stylesheet, document.get()));
    if (!context || xsltSetCtxtSecurityPrefs(security(), context.get()) != 0)
        return std::nullopt;
    const Document result(xsltApplyStylesheetUser(
        stylesheet, document.get(), nullptr, nullptr, nullptr, context.get()));
    xmlChar* text = nullptr;
    int size = 0;
    // A stylesheet that ends itself with xsl:message can still leave a result; only the state
    // tells, and the request then fails.
    if (!result || context->state != XSLT_STATE_OK
        || xsltSaveResultToString(&text, &size, result.get(), stylesheet) != 0)
        return std::nullopt;
    const Text owner(reinterpret_cast<char*>(text));
    // An empty result leaves a null text and size 0, which gives an empty string and not a
    // failure.
    return std::string(owner.get(), static_cast<std::size_t>(size));
}

// When it has passed, the system ends the process.
void grantTime(std::int64_t milliseconds)
{
    // 2500 becomes 2 seconds and 500000 microseconds, and the empty interval makes the timer fire
    // once. It counts processor time, so waiting for the answer to a read uses none up. 0 would
    // switch the timer off, but the program sends no request without time left.
    const itimerval left{{}, {milliseconds / 1000, milliseconds % 1000 * 1000}};
    ::setitimer(ITIMER_PROF, &left, nullptr);
}

std::int64_t timeTaken()
{
    // Multiplies before it divides: 1234567 ticks at 1000000 a second are 1234 milliseconds.
    return std::clock() * std::int64_t{1000} / CLOCKS_PER_SEC;
}

void serve()
{
    Stylesheet stylesheet;
    while (const std::optional<Message> request = receive(program)) {
        const auto [time, largestFile, unused, unusedToo] = request->numbers;
        const std::int64_t start = timeTaken();
        grantTime(time);
        os::noteFileSize(static_cast<std::uint64_t>(largestFile));
        // Made anew for each request, after the file size has been noted, and gone at the end of
        // this turn of the loop.
        const os::WorkLimit memory;
        std::optional<std::string> result;
        // Any kind but transform is taken for a compile. A compiled stylesheet gives an empty
        // result, so it is answered with done and no text.
        if (request->kind == Message::transform)
            result = transform(stylesheet.get(), *request);
        else if ((stylesheet = compile(*request)))
            result.emplace();
        // The first number is the processor time of this request alone, which the program charges
        // to its evaluation.
        send(program, result ? Message::done : Message::failed, result.value_or(""), {},
            {timeTaken() - start});
    }
}

}

}

int main()
{
    using namespace pellumo::xml;
    // Comes before any other call to the libraries: a block they got earlier would have gone past
    // the limit in allocate.
    xmlMemSetup(std::free, allocate, reallocate, duplicate);
    xmlSetExternalEntityLoader(loadEntity);
    xmlSetStructuredErrorFunc(nullptr, reportParserError);
    xsltSetGenericErrorFunc(nullptr, reportMessage);
    xsltSetLoaderFunc(loadDocument);
    serve();
    std::_Exit(0);
}
