#include "pellumo/xml/xslt.h"

#include "pellumo/script/limits.h"
#include "system/evaluation_time.h"
#include "system/memory_limit.h"

#include <csignal>
#include <cstdarg>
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
#include <string>
#include <utility>

namespace pellumo::xml {

namespace {

template <auto release> struct Release {
    template <class T> void operator()(T* object) const { release(object); }
};
using Document = std::unique_ptr<xmlDoc, Release<xmlFreeDoc>>;
struct FreeText {
    void operator()(void* text) const { xmlFree(text); }
};
using Text = std::unique_ptr<char, FreeText>;

// While a stylesheet runs. Once it has had its share of time or memory, it ends at its next step.
class Watch {
public:
    explicit Watch(xsltTransformContext& context)
        : context_(context)
        , outer_(std::exchange(current, this))
    {
        static const bool isInstalled
            = xmlMemSetup(std::free, allocate, reallocate, duplicate) == 0;
        static_cast<void>(isInstalled);
        // Some functions on long texts can't be interrupted.
        sigevent event{};
        event.sigev_notify = SIGEV_THREAD;
        event.sigev_notify_function = endProcess;
        hasGuard_ = ::timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &guard_) == 0;
        const auto seconds
            = std::chrono::duration_cast<std::chrono::seconds>(os::EvaluationTime::limit);
        const itimerspec wait{{}, {seconds.count() + graceSeconds, 0}};
        if (hasGuard_)
            ::timer_settime(guard_, 0, &wait, nullptr);
    }
    ~Watch()
    {
        if (hasGuard_)
            ::timer_delete(guard_);
        current = outer_;
    }
    Watch(const Watch&) = delete;

    static bool hasStopped() { return current && current->hasStopped_; }

private:
    static constexpr std::time_t graceSeconds = 15;
    // The library ends well when it gets no memory for a text or a set of nodes, which are all that
    // grows fast; smaller pieces it always gets.
    static constexpr std::size_t large = 1 << 20;

    static void endProcess(sigval)
    {
        pellumo::script::lastGuard()("a stylesheet was stopped: it took too long");
        std::_Exit(1);
    }

    static bool mayTake(std::size_t size)
    {
        if (!current)
            return true;
        if (!current->hasStopped_ && (!os::mayAllocate(size) || os::EvaluationTime::isUp()))
            current->stop();
        return !current->hasStopped_ || size < large;
    }
    void stop()
    {
        hasStopped_ = true;
        context_.state = XSLT_STATE_STOPPED;
        context_.opLimit = context_.xpathCtxt->opLimit = 1;
        context_.opCount = context_.xpathCtxt->opCount = 2;
    }

    static void* allocate(std::size_t size) { return mayTake(size) ? std::malloc(size) : nullptr; }
    static void* reallocate(void* memory, std::size_t size)
    {
        return mayTake(size) ? std::realloc(memory, size) : nullptr;
    }
    static char* duplicate(const char* text)
    {
        return mayTake(std::strlen(text) + 1) ? ::strdup(text) : nullptr;
    }

    static inline thread_local Watch* current = nullptr;

    xsltTransformContext& context_;
    Watch* const outer_;
    timer_t guard_{};
    bool hasGuard_ = false;
    bool hasStopped_ = false;
};

constexpr int parseOptions
    = XML_PARSE_NOENT | XML_PARSE_DTDATTR | XML_PARSE_NOCDATA | XML_PARSE_NONET;

// libxml2 and libxslt know only one error handler and one loader in the whole process. These stand
// in while a client is served.
class Service {
public:
    explicit Service(const XSLTClient& client)
        : client_(client)
        , outer_(std::exchange(current, this))
        , outerEntityLoader_(xmlGetExternalEntityLoader())
    {
        xmlSetExternalEntityLoader(loadEntity);
        xmlSetStructuredErrorFunc(nullptr, reportParserError);
        xsltSetGenericErrorFunc(nullptr, reportMessage);
        xsltSetLoaderFunc(loadDocument);
    }
    ~Service()
    {
        xsltSetLoaderFunc(nullptr);
        xsltSetGenericErrorFunc(nullptr, nullptr);
        xmlSetStructuredErrorFunc(nullptr, nullptr);
        xmlSetExternalEntityLoader(outerEntityLoader_);
        current = outer_;
    }

    static bool read(const char* uri, std::string& text)
    {
        const XSLTSink sink{&text, [](void* data, const char* bytes, std::size_t size) {
                                static_cast<std::string*>(data)->append(bytes, size);
                            }};
        // Clients name files as they are called.
        const Text name(uri ? xmlURIUnescapeString(uri, 0, nullptr) : nullptr);
        return name && current->client_.readDocument(current->client_.data, name.get(), &sink);
    }

private:
    static void report(const XSLTError& error)
    {
        if (Watch::hasStopped())
            return; // what it misses now tells nothing
        current->client_.reportError(current->client_.data, &error);
    }

    static void reportParserError(void*, xmlError* error)
    {
        if (error->level < XML_ERR_ERROR)
            return;
        report({.domain = error->domain == XML_FROM_IO ? XSLTError::system : XSLTError::parser,
            .code = error->code,
            .message = error->message ? error->message : "",
            .systemId = error->file ? error->file : "",
            .line = error->line,
            .column = error->int2});
    }

    static void reportMessage(void*, const char* format, ...)
    {
        char text[1024];
        std::va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(text, sizeof(text), format, arguments);
        va_end(arguments);
        report({.message = text});
    }

    static xmlParserInput* loadEntity(const char* uri, const char*, xmlParserCtxt* context)
    {
        std::string text;
        if (!read(uri, text))
            return nullptr;
        xmlParserInputBuffer* buffer = xmlParserInputBufferCreateMem(
            text.data(), static_cast<int>(text.size()), XML_CHAR_ENCODING_NONE);
        return buffer ? xmlNewIOInputStream(context, buffer, XML_CHAR_ENCODING_NONE) : nullptr;
    }

    static xmlDoc* loadDocument(const xmlChar* uri, xmlDict*, int, void*, xsltLoadType)
    {
        const char* name = reinterpret_cast<const char*>(uri);
        std::string text;
        if (!read(name, text))
            return nullptr;
        return xmlReadMemory(
            text.data(), static_cast<int>(text.size()), name, nullptr, parseOptions);
    }

    static inline Service* current = nullptr;

    const XSLTClient& client_;
    Service* outer_;
    xmlExternalEntityLoader outerEntityLoader_;
};

// The base is that of a folder. The query tells texts of one folder apart, without which
// document('') would take the input for the stylesheet.
Document parse(const XSLTText& text, const char* query)
{
    const Text base(reinterpret_cast<char*>(xmlURIEscapeStr(
        reinterpret_cast<const xmlChar*>(text.baseURL), reinterpret_cast<const xmlChar*>(":/"))));
    const std::string url = std::string(base ? base.get() : "") + query;
    return Document(
        xmlReadMemory(text.bytes, static_cast<int>(text.size), url.c_str(), nullptr, parseOptions));
}

XSLTStylesheet compile(const XSLTText* text, const XSLTClient* client)
{
    const Service service(*client);
    Document document = parse(*text, "?stylesheet");
    xsltStylesheet* stylesheet = document ? xsltParseStylesheetDoc(document.get()) : nullptr;
    if (!stylesheet)
        return nullptr;
    document.release(); // the stylesheet has it now
    if (stylesheet->errors > 0) {
        xsltFreeStylesheet(stylesheet);
        return nullptr;
    }
    // Whatever the stylesheet asks for: the client counts on one character set.
    xmlFree(stylesheet->encoding);
    stylesheet->encoding = xmlStrdup(reinterpret_cast<const xmlChar*>("UTF-8"));
    return reinterpret_cast<XSLTStylesheet>(stylesheet);
}

void release(XSLTStylesheet stylesheet)
{
    xsltFreeStylesheet(reinterpret_cast<xsltStylesheet*>(stylesheet));
}

// Stylesheets write no files and reach no network.
xsltSecurityPrefs* security()
{
    static xsltSecurityPrefs* preferences = [] {
        xsltSecurityPrefs* made = xsltNewSecurityPrefs();
        for (const auto option : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                 XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
            xsltSetSecurityPrefs(made, option, xsltSecurityForbid);
        return made;
    }();
    return preferences;
}

bool transform(
    XSLTStylesheet handle, const XSLTText* input, const XSLTSink* output, const XSLTClient* client)
{
    const Service service(*client);
    auto* stylesheet = reinterpret_cast<xsltStylesheet*>(handle);
    const Document document = parse(*input, "?input");
    if (!document)
        return false;
    const std::unique_ptr<xsltTransformContext, Release<xsltFreeTransformContext>> context(
        xsltNewTransformContext(stylesheet, document.get()));
    if (!context || xsltSetCtxtSecurityPrefs(security(), context.get()) != 0)
        return false;
    const os::EvaluationTime time;
    const os::MemoryLimit memory;
    Document result;
    xmlChar* text = nullptr;
    int size = 0;
    bool hasStopped = false, isDone = false;
    {
        const Watch watch(*context);
        result.reset(xsltApplyStylesheetUser(
            stylesheet, document.get(), nullptr, nullptr, nullptr, context.get()));
        isDone = result && context->state == XSLT_STATE_OK
            && xsltSaveResultToString(&text, &size, result.get(), stylesheet) == 0;
        hasStopped = Watch::hasStopped();
    }
    if (hasStopped) {
        xmlFree(text);
        const XSLTError error{.message = "the stylesheet takes too much time or memory"};
        client->reportError(client->data, &error);
        return false;
    }
    if (!isDone)
        return false;
    output->write(
        output->data, reinterpret_cast<const char*>(text), static_cast<std::size_t>(size));
    xmlFree(text);
    return true;
}

}

const XSLTProcessor& getXSLTProcessor()
{
    static constexpr XSLTProcessor processor{compile, release, transform};
    return processor;
}

}
