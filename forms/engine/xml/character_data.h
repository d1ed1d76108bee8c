#pragma once

#include "forms/engine/xml/node.h"

#include <memory>

class xqStreamFile;

// Texts, CDATA sections and comments. The data of large texts may stay in the stream it came from
// until somebody asks for it.
class xqCharacterDataImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30210;
    // Texts are of this class, and CDATA sections of both.
    static constexpr xqClassId textClassId = 30211;
    static constexpr xqClassId cdataSectionClassId = 30212;
    static constexpr xqClassId commentClassId = 30213;

    ~xqCharacterDataImpl() override { forgetRange(); }
    bool isKindOf(xqClassId id) const override;
    xqClassId getClassId() const override;

    // Loads it.
    const xqString& getData() const
    {
        if (isOnDisk_)
            const_cast<xqCharacterDataImpl*>(this)->load();
        return data_;
    }
    xqString getNodeValue() const override { return getData(); }
    void setNodeValue(const xqString& value) override;
    // Also of read-only nodes, and no change that anybody tracks.
    void setDataIfChanged(const xqString& data);
    void appendData(std::string_view text);
    // In bytes; loads nothing.
    std::size_t getDataLength() const { return isOnDisk_ ? getRangeLength() : data_.length(); }

    bool isLoaded() const { return !isOnDisk_; }
    // The bytes from start to end are the data. The stream must stay open as long as they aren't
    // loaded.
    void setSourceRange(
        std::shared_ptr<xqStreamFile> stream, std::uint64_t start, std::uint64_t end);
    // The file that it isn't loaded from yet; empty for memory and for loaded data.
    xqString getSourceFile() const;
    bool isWhitespace() const; // or empty; loads nothing
    // Reads a part without loading the rest; the number of bytes.
    std::size_t readRange(char* buffer, std::size_t offset, std::size_t count) const;

private:
    friend class xqDocumentImpl;
    friend class xqNodeImpl;
    xqCharacterDataImpl(XMLNodeType type, Owner& owner, const xqString& data);
    xqNode copyAlone(Owner& owner) const override;

    std::size_t getRangeLength() const;
    void load();
    void forgetRange();

    xqString data_;
};

// The target is the node's name and the data its value.
class xqProcessingInstructionImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30222;

    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqAtom getTarget() const { return getNodeName(); }
    const xqString& getData() const { return data_; }
    xqString getNodeValue() const override { return data_; }
    void setNodeValue(const xqString& value) override;

private:
    friend class xqDocumentImpl;
    xqProcessingInstructionImpl(Owner& owner, xqAtom target, const xqString& data);
    xqNode copyAlone(Owner& owner) const override;

    xqString data_;
};

using xqCharacterData = xqRef<xqCharacterDataImpl>;
using xqProcessingInstruction = xqRef<xqProcessingInstructionImpl>;
