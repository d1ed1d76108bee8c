#include "forms/engine/xml/character_data.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/messages.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

namespace {

struct SourceRange {
    std::shared_ptr<xqStreamFile> stream;
    std::uint64_t start;
    std::uint64_t end;
};

// Few texts stay on disk; the many others needn't have room for this.
std::unordered_map<const xqCharacterDataImpl*, SourceRange>& sourceRanges()
{
    static auto& ranges = *new std::unordered_map<const xqCharacterDataImpl*, SourceRange>;
    return ranges;
}

const XMLName* nameOf(XMLNodeType type)
{
    static const XMLName* const text = GetPlainXMLName("#text"_xa);
    static const XMLName* const comment = GetPlainXMLName("#comment"_xa);
    return type == XMLNodeType::comment ? comment : text;
}

}

xqCharacterDataImpl::xqCharacterDataImpl(XMLNodeType type, Owner& owner, const xqString& data)
    : xqNodeImpl(type, owner, nameOf(type))
    , data_(data)
{
}

bool xqCharacterDataImpl::isKindOf(xqClassId id) const
{
    return id == classId || id == getClassId() || (id == textClassId && isText())
        || xqNodeImpl::isKindOf(id);
}

xqClassId xqCharacterDataImpl::getClassId() const
{
    return getNodeType() == XMLNodeType::comment ? commentClassId
        : getNodeType() == XMLNodeType::text     ? textClassId
                                                 : cdataSectionClassId;
}

xqNode xqCharacterDataImpl::copyAlone(Owner& owner) const
{
    return new xqCharacterDataImpl(getNodeType(), owner, getData());
}

void xqCharacterDataImpl::load()
{
    std::string bytes(getDataLength(), '\0');
    if (readRange(bytes.data(), 0, bytes.size()) < bytes.size())
        ThrowEngineMessage(xqMessage(EngineError::cannotReadFile, getSourceFile()));
    data_ = xqString(bytes);
    forgetRange();
}

void xqCharacterDataImpl::forgetRange()
{
    if (isOnDisk_)
        sourceRanges().erase(this);
    isOnDisk_ = false;
}

void xqCharacterDataImpl::setNodeValue(const xqString& value)
{
    checkWritable();
    markDirty();
    forgetRange();
    data_ = value;
}

void xqCharacterDataImpl::setDataIfChanged(const xqString& data)
{
    if (getData() != data)
        data_ = data;
}

void xqCharacterDataImpl::appendData(std::string_view text)
{
    checkWritable();
    markDirty();
    getData();
    data_.append(text);
}

std::size_t xqCharacterDataImpl::getRangeLength() const
{
    const SourceRange& range = sourceRanges().at(this);
    return range.end - range.start;
}

void xqCharacterDataImpl::setSourceRange(
    std::shared_ptr<xqStreamFile> stream, std::uint64_t start, std::uint64_t end)
{
    sourceRanges()[this] = {std::move(stream), start, std::max(start, end)};
    isOnDisk_ = true;
}

std::size_t xqCharacterDataImpl::readRange(
    char* buffer, std::size_t offset, std::size_t count) const
{
    if (!buffer)
        ThrowEngineError(EngineError::internal);
    const std::size_t length = getDataLength();
    if (offset >= length)
        return 0;
    count = std::min(count, length - offset);
    if (!isOnDisk_)
        return data_.view().copy(buffer, count, offset);
    const SourceRange& range = sourceRanges().at(this);
    // Somebody may still be reading the stream.
    const std::int64_t position = range.stream->tell();
    range.stream->seek(static_cast<std::int64_t>(range.start + offset));
    const std::size_t read = range.stream->readBytes(buffer, count);
    range.stream->seek(position);
    return read;
}

xqString xqCharacterDataImpl::getSourceFile() const
{
    return isOnDisk_ ? sourceRanges().at(this).stream->getFileName() : xqString();
}

bool xqCharacterDataImpl::isWhitespace() const
{
    const auto isBlank = [](std::string_view text) {
        return text.find_first_not_of(" \t\n\r") == std::string_view::npos;
    };
    if (!isOnDisk_)
        return isBlank(data_.view());
    std::array<char, 256> piece;
    for (std::size_t offset = 0; offset < getRangeLength(); offset += piece.size()) {
        if (!isBlank({piece.data(), readRange(piece.data(), offset, piece.size())}))
            return false;
    }
    return true;
}

xqProcessingInstructionImpl::xqProcessingInstructionImpl(
    Owner& owner, xqAtom target, const xqString& data)
    : xqNodeImpl(XMLNodeType::processingInstruction, owner, GetPlainXMLName(target))
    , data_(data)
{
}

xqNode xqProcessingInstructionImpl::copyAlone(Owner& owner) const
{
    return new xqProcessingInstructionImpl(owner, getTarget(), data_);
}

void xqProcessingInstructionImpl::setNodeValue(const xqString& value)
{
    checkWritable();
    markDirty();
    data_ = value;
}
