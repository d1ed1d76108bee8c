#include "pellumo/xml/xslt.h"

#include <cstdarg>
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

constexpr int parseOptions = XML_PARSE_NOENT | XML_PARSE_DTDATTR | XML_PARSE_NOCDATA | XML_PARSE_NONET;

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
        return xmlReadMemory(text.data(), static_cast<int>(text.size()), name, nullptr, parseOptions);
    }

    static inline Service* current = nullptr;

    const XSLTClient& client_;
    Service* outer_;
    xmlExternalEntityLoader outerEntityLoader_;
};

// The base is that of a folder. The query tells texts of one folder apart, without which document('')
// would take the input for the stylesheet.
Document parse(const XSLTText& text, const char* query)
{
    const Text base(reinterpret_cast<char*>(xmlURIEscapeStr(
        reinterpret_cast<const xmlChar*>(text.baseURL), reinterpret_cast<const xmlChar*>(":/"))));
    const std::string url = std::string(base ? base.get() : "") + query;
    return Document(xmlReadMemory(
        text.bytes, static_cast<int>(text.size), url.c_str(), nullptr, parseOptions));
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

bool transform(XSLTStylesheet handle, const XSLTText* input, const XSLTSink* output,
    const XSLTClient* client)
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
    const Document result(xsltApplyStylesheetUser(
        stylesheet, document.get(), nullptr, nullptr, nullptr, context.get()));
    if (!result || context->state != XSLT_STATE_OK)
        return false;
    xmlChar* text = nullptr;
    int size = 0;
    if (xsltSaveResultToString(&text, &size, result.get(), stylesheet) != 0)
        return false;
    output->write(output->data, reinterpret_cast<const char*>(text), static_cast<std::size_t>(size));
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
