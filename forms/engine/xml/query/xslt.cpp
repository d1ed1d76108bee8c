/*
 * Compiles XSLT stylesheets and runs them through a processor that CoreTool provides behind an
 * interface of plain function pointers. The constructor compiles and keeps the result in Compiled;
 * transformToBytes runs it on an input, and transform writes those bytes to a stream. A Run
 * gathers what the processor reports and decides which files it may read, one Run for the
 * compilation and a new one for each transformation. A failed compilation doesn't throw: its
 * messages wait in Compiled until the first transformation raises them.
 */
#include "forms/engine/xml/query/xslt.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/xslt.h"

namespace {

// Null without CoreTool. Only the constructor checks for this; the other callers hold a
// stylesheet, which can't exist unless the processor was found.
const XSLTProcessor* processor()
{
    return CoreTool
        ? static_cast<const XSLTProcessor*>(CoreTool.getFrameworkProc()(xsltInterfaceName))
        : nullptr;
}

std::string readAll(xqStreamFile& stream)
{
    // Starts from the beginning, wherever the stream stood before.
    stream.seek(0);
    return stream.readRest();
}

// The sink points to the string, which has to outlive it and stay in place.
XSLTSink sinkOf(std::string& text)
{
    return {&text, [](void* data, const char* bytes, std::size_t size) {
                static_cast<std::string*>(data)->append(bytes, size);
            }};
}

// What one run has to say, and what it may read.
class Run {
public:
    explicit Run(bool readsFiles)
        : readsFiles_(readsFiles)
    {
    }

    // The client carries this Run's address as its data, so the Run must not move or end while the
    // processor uses the client.
    XSLTClient client()
    {
        return {this,
            [](void* data, const char* systemId, const XSLTSink* sink) {
                return static_cast<Run*>(data)->read(systemId, *sink);
            },
            [](void* data, const XSLTError* error) { static_cast<Run*>(data)->record(*error); }};
    }

    bool readsFiles() const { return readsFiles_; }
    std::int32_t getCode() const { return code_; }
    const std::string& getText() const { return text_; }

private:
    bool read(const char* systemId, const XSLTSink& sink) const
    {
        try {
            const xqFileId file{xqString(systemId)};
            if (file.isEmpty() || !MayReadReference(file, readsFiles_, 1))
                return false;
            xqStreamFile stream(file, {});
            const std::string text = readAll(stream);
            sink.write(sink.data, text.data(), text.size());
            return true;
        } catch (...) {
            // Exceptions stop here instead of passing through the processor that made the call.
            return false; // the processor says what is missing
        }
    }

    // The first error counts: what follows comes of it. Messages of the processor come in pieces.
    void record(const XSLTError& error)
    {
        // Once a code is set, later errors are dropped. An error with a code that comes after
        // message text is dropped too, so the code then stays 0.
        if (code_ || (!text_.empty() && error.code) || text_.size() > maximumLength)
            return;
        code_ = error.code;
        constexpr int firstText = 30608; // those of the parser's errors follow by their codes
        // Code 4 looks up resource 30612, for instance. The range keeps the sum below 65,536, so
        // the cast loses nothing.
        const xqString known = error.code > 0 && error.code < 0x1000
            ? xqString::fromResource(static_cast<std::uint16_t>(firstText + error.code))
            : xqString();
        // Only messages of the transformation are appended; the other branches replace the text.
        if (error.domain == XSLTError::transformation)
            text_ += error.message;
        else if (!known.isEmpty())
            text_ = known;
        else
            text_ = std::string(
                        error.domain == XSLTError::system ? "System Error (" : "Parsing Error (")
                + std::to_string(error.code) + "):\n    systemID:  '" + error.systemId
                + "'\n    publicID:  ''\n    line:      " + std::to_string(error.line)
                + "\n    column:    " + std::to_string(error.column) + "\n";
        if (text_.size() > maximumLength)
            text_.resize(maximumLength);
    }

    static constexpr std::size_t maximumLength = 299;

    bool readsFiles_;
    std::int32_t code_ = 0;
    std::string text_;
};

[[noreturn]] void fail(const Run& run)
{
    ThrowEngineMessage(xqMessage::collecting(XMLError::transformationFailed)
                           .addIntParam(run.getCode())
                           .addParam(run.getText()));
}

}

struct xqCompiledStylesheet::Compiled {
    explicit Compiled(bool readsFiles)
        : run(readsFiles)
    {
    }
    ~Compiled()
    {
        if (stylesheet)
            processor()->release(stylesheet);
    }

    // Outlives the compilation because fail() needs its code and text later, and transformToBytes
    // its right to read files.
    Run run;
    XSLTStylesheet stylesheet = nullptr;
};

// Empty for streams that aren't files, which leaves relative references without a base.
std::string GetStreamBaseURL(const xqStreamFile& stream)
{
    if (stream.getImplKind() != xqStreamFileImpl::Kind::file)
        return {};
    xqFileId file(stream.getFileName());
    // Asked before the name is resolved, and used at the end to decide on the scheme.
    const bool exists = file.exists();
    if (file.isRelative())
        file.resolveFullName();
    xqString url = file.getDevicePath();
    url.replaceAll("\\", "/");
    // Without the final slash, resolving a relative reference would replace the last part of the
    // path instead of adding to it.
    if (url.lastChar() != '/')
        url.appendChar('/');
    if (exists && !url.findNoCase("file:///"))
        url = ConcatStrings("file://"_xq, url);
    return std::string(url);
}

xqCompiledStylesheet::xqCompiledStylesheet(xqStreamFile& stylesheet)
{
    const std::string baseURL = GetStreamBaseURL(stylesheet);
    compiled_ = std::make_unique<Compiled>(IsLocalFile(stylesheet));
    const std::string text = readAll(stylesheet);
    // Only points into text and baseURL, so both must live until compile returns.
    const XSLTText source{text.data(), text.size(), baseURL.c_str()};
    const XSLTClient client = compiled_->run.client();
    if (const XSLTProcessor* xslt = processor())
        compiled_->stylesheet = xslt->compile(&source, &client);
}

// Defined here because destroying a unique_ptr needs the complete type of Compiled.
xqCompiledStylesheet::~xqCompiledStylesheet() = default;

std::string xqCompiledStylesheet::transformToBytes(xqStreamFile& input) const
{
    // Also the way out if there was no processor; the code is then 0 and the text empty.
    if (!compiled_->stylesheet)
        fail(compiled_->run);
    const std::string baseURL = GetStreamBaseURL(input);
    const std::string text = readAll(input);
    const XSLTText source{text.data(), text.size(), baseURL.c_str()};
    std::string result;
    const XSLTSink sink = sinkOf(result);
    // The input may choose what the stylesheet reads, so both must be files.
    Run run(IsLocalFile(input) && compiled_->run.readsFiles());
    const XSLTClient client = run.client();
    if (!processor()->transform(compiled_->stylesheet, &source, &sink, &client))
        fail(run);
    return result;
}

void xqCompiledStylesheet::transform(xqStreamFile& input, xqStreamFile& output) const
{
    // The whole result exists before the output is touched, so a failed transformation writes
    // nothing.
    const std::string result = transformToBytes(input);
    // Comes before the change of converter, so that earlier output isn't still waiting when it
    // happens.
    output.flush();
    output.setCharConverter(&GetUTF8Converter());
    output.writeBytes(result);
    // An empty result also gets its line end.
    if (!result.ends_with('\n')) // the processor's own
        output.writeBytes("\n");
}
