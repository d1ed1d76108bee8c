#include "forms/engine/xml/character_data.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/messages.h"

#include <algorithm>
#include <string>

namespace {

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

const xqString& xqCharacterDataImpl::getData() const
{
    if (!range_)
        return data_;
    std::string bytes(getDataLength(), '\0');
    if (readRange(bytes.data(), 0, bytes.size()) < bytes.size())
        ThrowEngineMessage(xqMessage(16649, range_->stream->getFileName()));
    data_ = xqString(bytes);
    range_ = nullptr;
    return data_;
}

void xqCharacterDataImpl::setNodeValue(const xqString& value)
{
    checkWritable();
    markDirty();
    range_ = nullptr;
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

std::size_t xqCharacterDataImpl::getDataLength() const
{
    return range_ ? range_->end - range_->start : data_.length();
}

void xqCharacterDataImpl::setSourceRange(
    std::shared_ptr<xqStreamFile> stream, std::uint64_t start, std::uint64_t end)
{
    range_ = std::make_unique<SourceRange>(std::move(stream), start, std::max(start, end));
}

std::size_t xqCharacterDataImpl::readRange(
    char* buffer, std::size_t offset, std::size_t count) const
{
    if (!buffer)
        ThrowEngineError(16479);
    const std::size_t length = getDataLength();
    if (offset >= length)
        return 0;
    count = std::min(count, length - offset);
    if (!range_)
        return data_.view().copy(buffer, count, offset);
    range_->stream->seek(xqStreamPos{static_cast<std::int64_t>(range_->start + offset)});
    return range_->stream->readBytes(buffer, count);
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
