#pragma once

#include "forms/engine/xml/node.h"

#include <memory>

class xqStreamFile;

// Text, CDATA sections and comments. The data of large texts may stay in the stream it came from
// until somebody asks for it.
class xqCharacterDataImpl : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30210;

    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    const xqString& getData() const; // loads it
    xqString getNodeValue() const override { return getData(); }
    void setNodeValue(const xqString& value) override;
    // Also of read-only nodes, and no change that anybody tracks.
    void setDataIfChanged(const xqString& data);
    void appendData(std::string_view text);
    std::size_t getDataLength() const; // in bytes; loads nothing

    bool isLoaded() const { return !range_; }
    // The stream must stay open as long as the data isn't loaded.
    void setSourceRange(std::shared_ptr<xqStreamFile> stream, std::uint64_t start, std::uint64_t end);
    // Reads a part without loading the rest; the number of bytes.
    std::size_t readRange(char* buffer, std::size_t offset, std::size_t count) const;

    xqRef<xqNodeImpl> cloneNode(bool deep) const override;

private:
    friend class xqDocumentImpl;
    xqCharacterDataImpl(XMLNodeType type, xqDocumentImpl* document, const xqString& data);

    struct SourceRange {
        std::shared_ptr<xqStreamFile> stream;
        std::uint64_t start;
        std::uint64_t end;
    };
    mutable std::unique_ptr<SourceRange> range_;
};

// The target is the node's name and the data its value.
class xqProcessingInstructionImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30222;

    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }
    xqRef<xqNodeImpl> cloneNode(bool deep) const override;

private:
    friend class xqDocumentImpl;
    xqProcessingInstructionImpl(xqDocumentImpl* document, xqAtom target, const xqString& data);
};

using xqCharacterData = xqRef<xqCharacterDataImpl>;
