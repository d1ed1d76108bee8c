/*
 * Builds a document's tree from a stream with Expat. parseBlock feeds in a block, Expat calls the
 * functions of Handlers, and most of these go through guard to methods that add nodes at the
 * innermost entry of open_. sources_ stacks the parsers, one more for each external entity being
 * read. Characters gather until flushText makes a node of them, which must happen before another
 * node is added or one is closed. parseAll reads on to the end or a stylesheet reference,
 * nextElement only until it has an element.
 */
#include "forms/engine/xml/io/dom_parser.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/dtd.h"
#include "forms/engine/xml/io/encoding_map.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <algorithm>
#include <expat.h>

namespace {

constexpr char separator = '`'; // between address, local name and prefix
constexpr std::size_t largestTextInMemory = 1 << 20; // of one that may stay in its file

// Tabs don't count as blank, but empty text does.
bool isBlank(std::string_view text)
{
    return text.find_first_not_of(" \n") == std::string_view::npos;
}

// The value behind `name = "` in the data of an instruction; nothing when it isn't there.
std::optional<std::string_view> pseudoAttribute(std::string_view data, std::string_view name)
{
    // With type = "text/xsl" and the name type, the rest shrinks to the equals sign and what
    // follows, then to the quoted value, then loses its first quote and is cut at the next.
    const std::size_t found = data.find(name);
    if (found == std::string_view::npos)
        return std::nullopt;
    data.remove_prefix(found + name.size());
    const auto skip = [&](std::string_view characters) {
        // find_first_not_of gives npos when only such characters are left, and remove_prefix must
        // not go past the end.
        const std::size_t count = std::min(data.find_first_not_of(characters), data.size());
        data.remove_prefix(count);
        return count > 0;
    };
    skip(" ");
    if (!data.starts_with('='))
        return std::nullopt;
    data.remove_prefix(1);
    skip(" ");
    if (!skip("'\""))
        return std::nullopt;
    return data.substr(0, data.find_first_of("'\""));
}

// Expat gives null for what is absent, such as the name of a group or a default value; here that
// is the same as empty text.
xqAtom atomOf(const char* text)
{
    return InternAtom(text ? text : "");
}

}

// Expat takes plain functions and a pointer for them, which is the xqDOMParser in all but
// externalEntity: that one gets the Expat parser and has to ask it.
struct xqDOMParser::Handlers {
    // Errors of the engine end their handler alone; anything else ends the parsing, behind Expat's
    // back.
    template <class Body> static void guard(void* data, Body&& body)
    {
        auto& parser = *static_cast<xqDOMParser*>(data);
        // Expat may still call a few handlers after XML_StopParser, and they must not go on
        // building.
        if (parser.exception_)
            return;
        try {
            body(parser);
        } catch (const xqExFull&) {
        } catch (...) {
            parser.exception_ = std::current_exception();
            // For an error in an external entity this happens twice: the entity's parser is
            // stopped, checkResult throws again out of readExternalEntity, and the guard of
            // externalEntity, with the entity's source popped, stops the outer parser.
            XML_StopParser(parser.sources_.back().parser, XML_FALSE);
        }
    }

    static void start(void* data, const char* name, const char** attributes)
    {
        guard(data, [&](xqDOMParser& parser) { parser.startElement(name, attributes); });
    }
    static void end(void* data, const char*)
    {
        guard(data, [](xqDOMParser& parser) { parser.endElement(); });
    }
    static void text(void* data, const char* text, int length)
    {
        guard(data, [&](xqDOMParser& parser) {
            parser.addText({text, static_cast<std::size_t>(length)});
        });
    }
    static void cdataStart(void* data)
    {
        guard(data, [](xqDOMParser& parser) { parser.startCDATA(); });
    }
    static void cdataEnd(void* data)
    {
        guard(data, [](xqDOMParser& parser) { parser.endCDATA(); });
    }
    static void instruction(void* data, const char* target, const char* text)
    {
        guard(data, [&](xqDOMParser& parser) { parser.addInstruction(target, text); });
    }
    static void comment(void* data, const char* text)
    {
        guard(data, [&](xqDOMParser& parser) { parser.addComment(text); });
    }
    // Called for an entity whose declaration nobody reads.
    static void skippedEntity(void* data, const char* name, int isParameterEntity)
    {
        guard(data, [&](xqDOMParser& parser) {
            // The reference stays in the text as it was written: nbsp becomes "&nbsp;".
            if (!isParameterEntity)
                parser.addText("&" + std::string(name) + ";");
        });
    }
    static int unknownEncoding(void* data, const char* name, XML_Encoding* encoding)
    {
        auto& parser = *static_cast<xqDOMParser*>(data);
        // Returning 0 makes Expat fail. For another spelling of UTF-8 that is intended: parseBlock
        // sees the flag and starts over with the name Expat knows.
        parser.isMisnamedUTF8_ = xqCharConverter::codePageFromName(name) == 65001;
        return !parser.isMisnamedUTF8_ && MapUnknownEncoding(name, *encoding);
    }
    static void doctypeStart(void* data, const char*, const char*, const char*, int)
    {
        // While this is set, comments and instructions are dropped instead of becoming nodes.
        static_cast<xqDOMParser*>(data)->isInDoctype_ = true;
    }
    static void doctypeEnd(void* data) { static_cast<xqDOMParser*>(data)->isInDoctype_ = false; }
    static void namespaceStart(void* data, const char* prefix, const char* uri)
    {
        guard(data, [&](xqDOMParser& parser) { parser.startNamespace(prefix, uri); });
    }
    static void declaration(void* data, const char* version, const char* encoding, int)
    {
        guard(data, [&](xqDOMParser& parser) {
            // External entities and fragments have declarations of their own.
            if (version && parser.sources_.size() == 1 && parser.isWholeDocument())
                parser.document_->setSource(
                    parser.document_->getSourceName(), encoding ? encoding : "", 0);
        });
    }

    static void elementDeclaration(void* data, const char* name, XML_Content* model)
    {
        guard(data, [&](xqDOMParser& parser) {
            xqDTDElementImpl& element = parser.document_->ensureDTDSchema().declareElement(
                atomOf(name), DTDContentType(model->type), DTDQuantifier(model->quant));
            addParticles(element, *model, 0);
        });
        // The model is the handler's to free. Outside guard this happens even when the declaration
        // throws or is skipped.
        XML_FreeContentModel(static_cast<xqDOMParser*>(data)->sources_.back().parser, model);
    }
    // Nobody nests groups this deeply but to fill the stack.
    static void addParticles(xqDTDElementImpl& parent, const XML_Content& model, int depth)
    {
        // The outermost group has depth 0, so a group 500 levels down is still added, but without
        // its children.
        for (unsigned i = 0; i < model.numchildren && depth < 500; ++i) {
            const XML_Content& child = model.children[i];
            addParticles(parent.addParticle(atomOf(child.name), DTDContentType(child.type),
                             DTDQuantifier(child.quant)),
                child, depth + 1);
        }
    }
    static void attributeDeclaration(void* data, const char* element, const char* attribute,
        const char* type, const char* value, int isRequired)
    {
        // In Expat's terms a required attribute with a value is #FIXED, and one without a value is
        // #REQUIRED.
        guard(data, [&](xqDOMParser& parser) {
            parser.document_->ensureDTDSchema().declareAttribute(
                atomOf(element), atomOf(attribute), atomOf(type), atomOf(value), isRequired != 0);
        });
    }

    static int externalEntity(XML_Parser expat, const char* context, const char* base,
        const char* systemId, const char* publicId)
    {
        // Stays false when reading the entity throws, and Expat then fails the outer document too.
        bool isRead = false;
        guard(XML_GetUserData(expat), [&](xqDOMParser& parser) {
            isRead = parser.readExternalEntity(context, base, systemId, publicId);
        });
        return isRead;
    }
};

xqDOMParser::xqDOMParser(xqDocumentImpl& document, xqNodeImpl& target, xqStreamFile& stream,
    std::shared_ptr<xqStreamFile> shared, const XMLLoadOptions& options)
    : document_(&document)
    , open_{&target}
    , shared_(std::move(shared))
    , options_(options)
{
    XML_Parser parser = XML_ParserCreateNS(nullptr, separator);
    if (!parser)
        throw xqExMemory();
    sources_.push_back({parser, &stream});
    // The stream needn't stand at its beginning, while Expat counts bytes from the first it is
    // given; start_ turns its positions into those of the stream.
    start_ = stream.tell();
    // A document that is itself a local file may refer to local files, whatever the option says.
    options_.allowsLocalFiles = options_.allowsLocalFiles || IsLocalFile(stream);
    setHandlers(parser);
    if (isWholeDocument())
        document.setSource(stream.getFileName(), {}, 0);
}

xqDOMParser::~xqDOMParser()
{
    // After an error or an early stop, elements still stand here and must not stay marked as open.
    for (const xqNode& node : open_)
        node->setOpen(false);
    for (const Source& source : sources_)
        XML_ParserFree(source.parser);
}

// Needs the source in sources_ already. The parser of an external entity takes its handlers over
// from its parent and doesn't come through here.
void xqDOMParser::setHandlers(XML_Parser parser)
{
    // Expat hands this back as the base in externalEntity, where relative references start from
    // it.
    XML_SetBase(parser, sources_.back().stream->getFileName().c_str());
    XML_SetUserData(parser, this);
    // Adds the prefix to a name as its third part; without it nameOf couldn't make the qualified
    // name.
    XML_SetReturnNSTriplet(parser, 1);
    XML_SetElementHandler(parser, Handlers::start, Handlers::end);
    XML_SetCdataSectionHandler(parser, Handlers::cdataStart, Handlers::cdataEnd);
    XML_SetCharacterDataHandler(parser, Handlers::text);
    XML_SetProcessingInstructionHandler(parser, Handlers::instruction);
    XML_SetCommentHandler(parser, Handlers::comment);
    XML_SetXmlDeclHandler(parser, Handlers::declaration);
    XML_SetStartNamespaceDeclHandler(parser, Handlers::namespaceStart);
    XML_SetExternalEntityRefHandler(parser, Handlers::externalEntity);
    XML_SetSkippedEntityHandler(parser, Handlers::skippedEntity);
    XML_SetUnknownEncodingHandler(parser, Handlers::unknownEncoding, this);
    XML_SetDoctypeDeclHandler(parser, Handlers::doctypeStart, Handlers::doctypeEnd);
    XML_SetElementDeclHandler(parser, Handlers::elementDeclaration);
    XML_SetAttlistDeclHandler(parser, Handlers::attributeDeclaration);
    if (options_.readsParameterEntities)
        XML_SetParamEntityParsing(parser, XML_PARAM_ENTITY_PARSING_UNLESS_STANDALONE);
}

void xqDOMParser::parseAll()
{
    // A stylesheet reference has stopped Expat for good, so no block may follow it.
    while (stylesheet_.isEmpty() && parseBlock()) { }
    if (isWholeDocument())
        document_->setSource(
            document_->getSourceName(), document_->getDeclaredEncoding(), bytesRead_);
}

// Returns whether more may come. Only a short read is the end: a document of exactly 65536 bytes
// takes two calls with the larger size, the second giving Expat 0 bytes as the final block.
bool xqDOMParser::parseBlock()
{
    // A copy, since handlers called from XML_ParseBuffer push and pop sources_ for external
    // entities.
    const Source source = sources_.back();
    // Whoever takes one element after the other waits for the first.
    const std::size_t size = isQueueing_ ? 4096 : 64 * 1024;
    void* buffer = XML_GetBuffer(source.parser, static_cast<int>(size));
    if (!buffer)
        throw xqExMemory();
    const std::size_t count = source.stream->readBytes(buffer, size);
    bytesRead_ += count;
    const int status = XML_ParseBuffer(source.parser, static_cast<int>(count), count < size);
    // Expat knows UTF-8 by this name alone, and many write "utf8". Nothing was made of the first
    // block yet, since nothing may stand before the character set.
    if (std::exchange(isMisnamedUTF8_, false) && XML_ParserReset(source.parser, "UTF-8")) {
        // The reset has dropped the handlers. Expat doesn't reset the parser of an external
        // entity; there the failed status goes on to checkResult.
        setHandlers(source.parser);
        source.stream->seek(start_);
        bytesRead_ = 0;
        return true;
    }
    checkResult(status);
    return count == size;
}

void xqDOMParser::checkResult(int status)
{
    // Comes before the status, since Expat itself would only report that it was stopped.
    if (exception_)
        std::rethrow_exception(exception_);
    // After a stylesheet reference the status is an error as well, but a wanted one.
    if (status == XML_STATUS_OK || !stylesheet_.isEmpty())
        return;
    const Source& source = sources_.back();
    // The code is added to the number of the general message, so code 4 has its text at malformed
    // + 4. Without such a text Expat's own serves. Expat counts columns from 0, hence the + 1.
    const XML_Error code = XML_GetErrorCode(source.parser);
    const xqString text = xqString::fromResource(
        static_cast<std::uint16_t>(XMLError::malformed + static_cast<int>(code)));
    ThrowEngineMessage(xqMessage::collecting(XMLError::malformed)
                           .addParam(text.isEmpty() ? XML_ErrorString(code) : text.c_str())
                           .addIntParam(static_cast<int>(code))
                           .addIntParam(XML_GetCurrentLineNumber(source.parser))
                           .addIntParam(XML_GetCurrentColumnNumber(source.parser) + 1)
                           .addParam(source.stream->getFileName()));
}

// From "urn:a", "item" and "p", joined by the separator, comes the name "p:item" in "urn:a".
// Without a prefix the third part is missing; without a namespace the text is just the local name.
// Results are kept under the whole text, as the same names come again and again.
const XMLName* xqDOMParser::nameOf(const char* triplet)
{
    const std::string_view text(triplet);
    if (const auto known = names_.find(text); known != names_.end())
        return known->second;
    std::string_view uri;
    std::string_view local = text;
    std::string qualified;
    if (const std::size_t end = text.find(separator); end != std::string_view::npos) {
        uri = text.substr(0, end);
        local = text.substr(end + 1);
        if (const std::size_t prefix = local.find(separator); prefix != std::string_view::npos) {
            qualified = std::string(local.substr(prefix + 1)) + ":";
            local = local.substr(0, prefix);
        }
    }
    qualified += local;
    const XMLName* name = GetXMLName(InternAtom(uri), InternAtom(qualified));
    names_.emplace(text, name);
    return name;
}

// Expat calls this before the start of the element that has the declaration, and leaves xmlns out
// of that element's attributes. So declarations_ holds it until startElement.
void xqDOMParser::startNamespace(const char* prefix, const char* uri)
{
    flushText();
    const std::string_view name = prefix ? prefix : "";
    if (name == "xml")
        return;
    const std::string qualified = name.empty() ? "xmlns" : "xmlns:" + std::string(name);
    declarations_.emplace_back(GetXMLName(""_xa, InternAtom(qualified)), atomOf(uri));
}

void xqDOMParser::startElement(const char* name, const char** attributes)
{
    // The text so far stands before this element and belongs to the present parent.
    flushText();
    // The end tag closes something, even when an error keeps the element out of the tree.
    open_.push_back(open_.back());
    const XMLName* elementName = nameOf(name);
    xqElementImpl& element = document_->createElementIn(parent(), elementName);
    open_.back() = &element;
    for (const auto& [declaration, uri] : declarations_)
        element.addAttribute(declaration, uri);
    declarations_.clear();
    // Names and values alternate up to a null. A repeated identifier costs the element its
    // attribute here, while registerElement would give it a suffix.
    for (; *attributes; attributes += 2) {
        const XMLName* attributeName = nameOf(attributes[0]);
        const xqAtom value = InternAtom(attributes[1]);
        // The first element of an identifier keeps it.
        if (document_->isIdAttribute(*elementName, *attributeName)
            && document_->isIdRegistered(value))
            continue;
        element.addAttribute(attributeName, value);
    }
    const XML_Parser parser = sources_.back().parser;
    element.setSourceLine(XML_GetCurrentLineNumber(parser));
    element.setOpen(true);
    // The element is queued at its start tag, before its content is read. open_ holds the target
    // and the element itself at least, so a child of the target gets 0.
    if (isQueueing_)
        queue_.push_back({&element, open_.size() - 2});
    if (std::exchange(keepsNext_, false)) {
        kept_ = &element;
        // The first byte behind the start tag, counted from start_: for a tag of 6 bytes at 100
        // that is 106.
        keptStart_ = XML_GetCurrentByteIndex(parser) + XML_GetCurrentByteCount(parser);
    }
}

void xqDOMParser::endElement()
{
    // Comes before pop_back, while the element is still the parent for its text.
    flushText();
    open_.back()->setOpen(false);
    open_.pop_back();
}

void xqDOMParser::addText(std::string_view text)
{
    // Line ends, references and other character sets read otherwise than they stand in the file.
    int offset = 0;
    int size = 0;
    const char* input
        = kept_ ? XML_GetInputContext(sources_.back().parser, &offset, &size) : nullptr;
    // An ampersand rules the piece out: the one that "&amp;" stands for would match the first of
    // its five bytes in the file and be counted as one.
    const bool isAsItStands = input && text.find('&') == text.npos
        && std::string_view(input, static_cast<std::size_t>(size))
               .substr(static_cast<std::size_t>(offset))
               .starts_with(text);
    if (!isAsItStands)
        loadKeptText();
    else if (keptSize_ + text_.size() + text.size() > largestTextInMemory) {
        // With 1048000 bytes in text_ and 1000 more coming, 1049000 is above the limit of 1048576:
        // from here on the bytes are only counted, and text_ stays empty.
        keptSize_ += text_.size() + text.size();
        text_.clear();
        return;
    }
    text_ += text;
}

// For text that isn't kept after all, or not as a whole.
void xqDOMParser::loadKeptText()
{
    kept_ = nullptr;
    if (keptSize_ == 0)
        return;
    // The counted pieces matched the file byte for byte from keptStart_ on, so one read brings
    // them all back. They came before what is in text_ and go in front of it.
    std::string text(std::exchange(keptSize_, 0), '\0');
    const std::int64_t position = shared_->tell(); // where the parser goes on
    shared_->seek(start_ + keptStart_);
    text.resize(shared_->readBytes(text.data(), text.size()));
    shared_->seek(position);
    text_.insert(0, text);
}

// One run of characters is one node, in however many pieces it came.
void xqDOMParser::flushText()
{
    // In a handler, this is where the markup that ends the text begins.
    const std::int64_t end = kept_ ? XML_GetCurrentByteIndex(sources_.back().parser) : 0;
    // Text of any size may stay in the file, but only if it fills the range: between 106 and 5106
    // there must be 5000 bytes. Anything there that gave no text makes the numbers differ.
    const bool staysInFile = kept_ == &parent()
        && end - keptStart_ == static_cast<std::int64_t>(keptSize_ + text_.size());
    if (!staysInFile)
        loadKeptText();
    // Only the first run of text in the element is kept; what follows goes to memory.
    kept_ = nullptr;
    if (std::exchange(keptSize_, 0) == 0 && text_.empty())
        return;
    // Sections back to back, the usual way to write "]]>" inside them, become one node.
    xqNodeImpl* last = parent().getLastChild();
    if (isCDATA_ && last && last->getNodeType() == XMLNodeType::cdataSection) {
        static_cast<xqCharacterDataImpl*>(last)->appendData(text_);
    } else if (isCDATA_) {
        document_->createTextIn(parent(), xqString(text_), XMLNodeType::cdataSection);
    } else if (!text_.empty() && text_.size() <= 64 && isBlank(text_)) {
        // The indentation of a file is a few texts.
        auto blank = blanks_.find(text_);
        if (blank == blanks_.end())
            blank = blanks_.emplace(text_, xqString(text_)).first;
        document_->createTextIn(parent(), blank->second);
    } else {
        // text_ is empty here when the text was only counted. A node whose text stays in the file
        // gets just the range, in positions of the stream.
        xqCharacterDataImpl& node
            = document_->createTextIn(parent(), staysInFile ? xqString() : xqString(text_));
        if (staysInFile)
            node.setSourceRange(shared_, static_cast<std::uint64_t>(start_ + keptStart_),
                static_cast<std::uint64_t>(start_ + end));
    }
    text_.clear();
}

void xqDOMParser::startCDATA()
{
    // Comes before the flag is set, so that the text ahead of the section becomes an ordinary text
    // node.
    flushText();
    isCDATA_ = true;
}

void xqDOMParser::endCDATA()
{
    // Comes before the flag is cleared, or the section's content would become ordinary text.
    flushText();
    isCDATA_ = false;
}

void xqDOMParser::addInstruction(const char* target, std::string_view data)
{
    if (isInDoctype_)
        return;
    flushText();
    const std::string_view name(target);
    // Kept positions count in the document's own stream, so this needs shared_ and doesn't work
    // inside an external entity. It holds for the next element that starts.
    if (name == "KeepOnDisk" && shared_ && sources_.size() == 1)
        keepsNext_ = true;
    if (options_.appliesStylesheet && name == "xml-stylesheet"
        && pseudoAttribute(data, "type") == "text/xsl") {
        if (const auto reference = pseudoAttribute(data, "href");
            reference && !reference->empty()) {
            stylesheet_ = xqString(*reference);
            // Ends the parsing without an exception, and the instruction itself doesn't enter the
            // tree.
            XML_StopParser(sources_.back().parser, XML_FALSE);
            return;
        }
    }
    parent().appendChild(document_->createProcessingInstruction(InternAtom(name), xqString(data)));
}

void xqDOMParser::addComment(const char* text)
{
    if (isInDoctype_)
        return;
    flushText();
    parent().appendChild(document_->createComment(text));
}

// Gives an absolute name or nothing. The name is made absolute before MayReadReference is asked,
// since a relative one gets its place only from the holder.
std::optional<xqFileId> xqDOMParser::resolveReference(
    const xqString& name, const xqString& holder) const
{
    if (options_.refusesReferences)
        return std::nullopt;
    xqFileId file(name);
    if (file.isRelative())
        file.makeAbsolute(xqFileId(holder));
    if (!MayReadReference(file, options_.allowsLocalFiles))
        return std::nullopt;
    return file;
}

// False refuses the entity, and with it the document.
bool xqDOMParser::readExternalEntity(
    const char* context, const char* base, const char* systemId, const char* publicId)
{
    // Positions now count in the entity. What keptSize_ counted isn't lost: the next addText or
    // flushText finds kept_ null and loads it.
    kept_ = nullptr;
    const std::optional<xqFileId> file
        = systemId ? resolveReference(systemId, base) : std::optional<xqFileId>();
    if (!file)
        return false;

    xqStreamFile stream(*file, {});
    XML_Parser parser = XML_ExternalEntityParserCreate(sources_.back().parser, context, nullptr);
    if (!parser)
        throw xqExMemory();
    sources_.push_back({parser, &stream});
    XML_SetBase(parser, stream.getFileName().c_str());
    // Declared after stream and so destroyed before it, also when parseBlock throws: no source is
    // left that points to a closed stream.
    struct Pop {
        xqDOMParser& self;
        ~Pop()
        {
            XML_ParserFree(self.sources_.back().parser);
            self.sources_.pop_back();
        }
    } const pop{*this};
    // The whole entity is read within the outer parser's call, so its nodes go to the place of the
    // reference.
    while (parseBlock()) { }
    if (xqDTDSchemaImpl* schema = document_->getDTDSchema())
        schema->setExternalIds(systemId, publicId ? publicId : "");
    return true;
}

std::optional<XMLProgressiveLoader::Loaded> xqDOMParser::nextElement()
{
    // A block may bring many elements or none, so this reads on only while the queue is empty.
    // Elements come out in the order of their start tags.
    while (queue_.empty() && !isAtEnd_)
        isAtEnd_ = !parseBlock();
    if (queue_.empty())
        return std::nullopt;
    XMLProgressiveLoader::Loaded next = std::move(queue_.front());
    queue_.pop_front();
    return next;
}
