#pragma once

#include "forms/engine/xml/io/xml_loader.h"

#include <deque>
#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct XML_ParserStruct;

// Builds the nodes of a document while Expat reads it.
class xqDOMParser {
public:
    // The nodes go below the target. Large texts may stay in a stream that the caller shares.
    xqDOMParser(xqDocumentImpl& document, xqNodeImpl& target, xqStreamFile& stream,
        std::shared_ptr<xqStreamFile> shared, const XMLLoadOptions& options);
    ~xqDOMParser();

    void parseAll();
    // The address in the "xml-stylesheet" instruction; empty when there is none to apply.
    const xqString& getStylesheet() const { return stylesheet_; }
    // Relative names belong beside the file that holds them: the document, or where an entity was
    // declared. Nothing for what may not be read.
    std::optional<xqFileId> resolveReference(const xqString& name, const xqString& holder) const;

    void queueElements() { isQueueing_ = true; }
    std::optional<XMLProgressiveLoader::Loaded> nextElement();

private:
    struct Source {
        XML_ParserStruct* parser;
        xqStreamFile* stream;
    };
    struct Handlers; // what Expat calls

    // Reads one block; false at the end.
    bool parseBlock();
    void checkResult(int status);
    void setHandlers(XML_ParserStruct* parser);

    void startElement(const char* name, const char** attributes);
    void endElement();
    void addText(std::string_view text);
    void flushText();
    void loadKeptText();
    void startCDATA();
    void endCDATA();
    void addInstruction(const char* target, std::string_view data);
    void addComment(const char* text);
    void startNamespace(const char* prefix, const char* uri);
    bool readExternalEntity(
        const char* context, const char* base, const char* systemId, const char* publicId);

    xqNodeImpl& parent() const { return *open_.back(); }
    bool isWholeDocument() const { return open_.front() == document_; }
    const XMLName* nameOf(const char* triplet);

    xqDocument document_;
    std::vector<xqNode> open_; // the target first
    std::vector<Source> sources_; // external entities last
    std::shared_ptr<xqStreamFile> shared_;
    std::int64_t start_ = 0; // of the document in its stream
    XMLLoadOptions options_;

    struct NameHash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const
        {
            return std::hash<std::string_view>{}(text);
        }
    };
    std::unordered_map<std::string, const XMLName*, NameHash, std::equal_to<>> names_;
    std::unordered_map<std::string, xqString, NameHash, std::equal_to<>> blanks_;
    std::vector<std::pair<const XMLName*, xqAtom>> declarations_; // for the next element
    std::string text_; // since the last tag
    bool isCDATA_ = false;
    bool isInDoctype_ = false; // whose comments and instructions are no nodes

    // An element whose text may stay in the file, if it is nothing but text.
    bool keepsNext_ = false;
    const xqNodeImpl* kept_ = nullptr;
    std::int64_t keptStart_ = 0;
    std::size_t keptSize_ = 0; // of its start, which isn't in text_ any more

    xqString stylesheet_;
    bool isQueueing_ = false;
    std::deque<XMLProgressiveLoader::Loaded> queue_;
    bool isAtEnd_ = false;
    bool isMisnamedUTF8_ = false;
    std::exception_ptr exception_; // no exception may pass through Expat
    std::uint64_t bytesRead_ = 0;
};
