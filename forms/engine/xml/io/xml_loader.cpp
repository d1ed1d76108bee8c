/*
 * Turns XML streams into documents, at once or element by element, and decides which outside files
 * may be drawn in. The calls for whole documents meet in load, which parses the source and, if
 * that names a stylesheet, parses the transformed result in its place. A shared owner of the
 * stream is passed along only where texts may stay in the file.
 */
#include "forms/engine/xml/io/xml_loader.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/dom_parser.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <utility>

bool strictExternalEntities = false;

namespace {

// The document of the source, or what its stylesheet makes of it.
xqDocument load(
    xqStreamFile& stream, std::shared_ptr<xqStreamFile> owned, const XMLLoadOptions& options)
{
    const xqDocument document = xqDocumentImpl::create();
    const XMLTrackingPause pause(*document);
    xqDOMParser parser(*document, *document, stream, std::move(owned), options);
    parser.parseAll();
    if (parser.getStylesheet().isEmpty())
        return document;

    const std::optional<xqFileId> stylesheet
        = parser.resolveReference(parser.getStylesheet(), document->getSourceName());
    if (!stylesheet)
        ThrowEngineMessage(xqMessage::collecting(XMLError::transformationFailed)
                               .addIntParam(0)
                               .addParam(parser.getStylesheet()));
    xqStreamFile stylesheetStream(*stylesheet, {});
    xqMemoryStreamFile result;
    xqCompiledStylesheet(stylesheetStream).transform(stream, result);
    result.seek(0);
    // The result ends with this call, so it gets no shared owner and no text can stay in it. If it
    // names a stylesheet itself, it is transformed in turn.
    return load(result, nullptr, {.readsParameterEntities = options.readsParameterEntities});
}

}

bool IsLocalFile(const xqStreamFile& stream)
{
    return stream.getImplKind() == xqStreamFileImpl::Kind::file && !stream.isOfAddress()
        && xqFileId(stream.getFileName()).isLocal();
}

bool MayReadReference(const xqFileId& file, bool isFromLocalFile, std::uint32_t flags)
{
    if (file.isLocal() && !isFromLocalFile)
        return false;
    // A missing local file is refused at once, a missing remote one only under
    // strictExternalEntities. Otherwise the latter skips the second access check below.
    const bool exists = file.exists();
    if (!exists && (file.isLocal() || strictExternalEntities))
        return false;
    if (file.isLocal() && !LookupProtocol({}))
        return true; // there is nobody who could forbid it
    return file.checkAccess(2, flags) && (!exists || file.checkAccess(0, flags));
}

xqDocument LoadXML(xqStreamFile& stream, const XMLLoadOptions& options)
{
    return load(stream, nullptr, options);
}

xqDocument LoadXMLFile(const xqFileId& file, const XMLLoadOptions& options)
{
    const auto stream = std::make_shared<xqStreamFile>(file, xqStreamOpenMode{});
    // Passed once to be read and once to be held, since texts left in the file need it after this
    // call.
    return load(*stream, stream, options);
}

xqElement ParseXMLFragment(
    xqDocumentImpl& document, xqStreamFile& stream, const XMLLoadOptions& options)
{
    const XMLTrackingPause pause(document);
    const xqElement container = document.createElementNS(""_xa, "dummy"_xa);
    // The container isn't put into the tree, so the document's own children stay as they are and
    // the caller finds the new nodes below the returned element.
    xqDOMParser(document, *container, stream, nullptr, options).parseAll();
    return container;
}

XMLProgressiveLoader::XMLProgressiveLoader(
    std::shared_ptr<xqStreamFile> stream, const XMLLoadOptions& options)
    : document_(xqDocumentImpl::create())
    , parser_(std::make_unique<xqDOMParser>(*document_, *document_, *stream, stream, options))
{
    parser_->queueElements();
}

XMLProgressiveLoader::~XMLProgressiveLoader() = default;

std::optional<XMLProgressiveLoader::Loaded> XMLProgressiveLoader::nextLoadedElement()
{
    const XMLTrackingPause pause(*document_);
    return parser_->nextElement();
}
