#include "forms/engine/base/io/stream_file.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/local_copy.h"
#include "forms/engine/base/io/url.h"
#include "forms/engine/base/messages.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr std::size_t bufferSize = 16384;

// The length of the line, without its end.
std::size_t findLineEnd(std::string_view bytes)
{
    // One piece after the other: a character that the text lacks isn't sought further for each
    // line.
    constexpr std::size_t pieceSize = 256;
    for (std::size_t start = 0; start < bytes.size(); start += pieceSize) {
        const std::string_view piece = bytes.substr(start, pieceSize);
        std::string_view line = piece;
        for (const char end : {'\n', '\r', '\0'})
            line = line.substr(0, line.find(end));
        if (line.size() < piece.size())
            return start + line.size();
    }
    return bytes.size();
}

}

xqStreamFile::xqStreamFile()
    : converter_(&GetUTF8Converter())
{
}

xqStreamFile::xqStreamFile(const xqFileId& file, const xqStreamOpenMode& mode)
    : xqStreamFile()
{
    open(file, mode);
}

xqStreamFile::xqStreamFile(std::unique_ptr<xqStreamFileImpl> source, const xqStreamOpenMode& mode)
    : xqStreamFile()
{
    mode_ = mode;
    layers_.push_back(std::move(source));
}

xqStreamFile::~xqStreamFile()
{
    try {
        finish(false);
    } catch (...) {
        abandon();
    }
}

void xqStreamFile::open(const xqFileId& file, const xqStreamOpenMode& mode)
{
    close();
    checkUTF16Access(converter_, mode);
    const xqString& name = file.getName();
    auto localCopy = std::make_unique<xqLocalCopy>();
    xqFileId local = file;
    xqStreamOpenMode localMode = mode;
    if (mode.access == xqStreamOpenMode::Access::write && name.find("://") && !IsFileUrl(name)) {
        local.makeTemporary();
        localCopy->prepareUpload(file, local.getName());
        localMode.existence = xqStreamOpenMode::Existence::any;
    } else {
        const xqString path = localCopy->resolve(file);
        local.setName(IsFileUrl(name) ? RestoreRoot(path) : path);
    }
    layers_.push_back(local.createStreamImpl(localMode));
    localCopy_ = std::move(localCopy);
    mode_ = mode;
    isEndReached_ = false;
}

void xqStreamFile::close()
{
    finish(true);
}

void xqStreamFile::finish(bool uploads)
{
    if (!isOpen())
        return;
    if (mode_.canWrite())
        flush();
    // From here on the stream is closed, whatever fails.
    position_ = end_ = 0;
    const auto localCopy = std::move(localCopy_);
    auto layers = std::move(layers_);
    layers_.clear();
    auto& source = static_cast<xqStreamFileImpl&>(*layers.front());
    const xqFileId file(source.getName());
    source.close();
    while (!layers.empty())
        layers.pop_back();
    if (localCopy && mode_.canWrite() && uploads)
        localCopy->upload();
    if (mode_.removesOnClose)
        file.remove();
}

// Closes without the bytes that can't be written. The file may still have to go.
void xqStreamFile::abandon() noexcept
{
    mode_.access = xqStreamOpenMode::Access::read;
    try {
        finish(false);
    } catch (...) {
    }
}

// Leaves nothing in the buffer: what is below stands where the stream does.
void xqStreamFile::settle()
{
    if (position_ < end_)
        top().seek({bufferStart_ + static_cast<std::int64_t>(position_)});
    else if (end_ == 0 && position_ > 0)
        top().write({buffer_.get(), position_});
    position_ = end_ = 0;
}

std::size_t xqStreamFile::readFromTop(char* buffer, std::size_t size)
{
    if (!mode_.canRead())
        raiseError(EngineError::fileIsWriteOnly);
    return top().read(buffer, size);
}

// False at the end.
bool xqStreamFile::readAhead()
{
    settle();
    if (!buffer_)
        buffer_ = std::make_unique_for_overwrite<char[]>(bufferSize);
    bufferStart_ = top().tell();
    end_ = readFromTop(buffer_.get(), mode_.isUnbuffered ? 1 : bufferSize);
    isEndReached_ = end_ == 0;
    return end_ > 0;
}

// What comes next in the buffer; nothing at the end alone.
std::string_view xqStreamFile::peekBytes()
{
    if (position_ >= end_ && !readAhead())
        return {};
    return {buffer_.get() + position_, end_ - position_};
}

std::size_t xqStreamFile::readBytes(void* buffer, std::size_t size)
{
    auto* target = static_cast<char*>(buffer);
    std::size_t done = 0;
    while (done < size) {
        if (position_ >= end_ && (mode_.isUnbuffered || size - done >= bufferSize)) {
            settle();
            const std::size_t count = readFromTop(target + done, size - done);
            done += count;
            if (count > 0)
                continue;
            isEndReached_ = true;
            return done;
        }
        const std::string_view ahead = peekBytes().substr(0, size - done);
        if (ahead.empty())
            return done;
        std::memcpy(target + done, ahead.data(), ahead.size());
        position_ += ahead.size();
        done += ahead.size();
    }
    isEndReached_ = false;
    return done;
}

void xqStreamFile::writeBytes(std::string_view bytes)
{
    if (!mode_.canWrite())
        raiseError(EngineError::fileIsReadOnly);
    if (bytes.empty())
        return;
    if (end_ > 0)
        settle();
    if (!buffer_)
        buffer_ = std::make_unique_for_overwrite<char[]>(bufferSize);
    if (position_ == 0 && converter_ && converter_->isUTF16() && top().tell() == 0
        && DetectUTF16Order(bytes) == UTF16Order::unknown) {
        std::string mark;
        AppendUTF16Mark(mark, converter_->utf16Order());
        position_ = mark.copy(buffer_.get(), mark.size());
    }
    if (bytes.size() > bufferSize - position_)
        settle();
    if (bytes.size() >= bufferSize) {
        top().write(bytes);
        return;
    }
    std::memcpy(buffer_.get() + position_, bytes.data(), bytes.size());
    position_ += bytes.size();
}

std::string xqStreamFile::readRest()
{
    std::string bytes;
    std::size_t size = 0;
    do {
        bytes.resize(std::max(2 * size, bufferSize));
        size += readBytes(bytes.data() + size, bytes.size() - size);
    } while (!isEndReached_);
    bytes.resize(size);
    return bytes;
}

void xqStreamFile::copyFrom(xqStreamFile& other)
{
    const auto block = std::make_unique_for_overwrite<char[]>(bufferSize);
    while (const std::size_t count = other.readBytes(block.get(), bufferSize))
        writeBytes({block.get(), count});
}

void xqStreamFile::checkUTF16Access(
    const xqCharConverter* converter, const xqStreamOpenMode& mode) const
{
    if (converter && converter->isUTF16() && mode.canWrite() && mode.isUnbuffered)
        raiseError(EngineError::utf16NeedsBuffer);
}

void xqStreamFile::setCharConverter(const xqCharConverter* converter)
{
    checkUTF16Access(converter, mode_);
    std::unique_ptr<xqCharConverter> own;
    if (converter && converter != &GetUTF8Converter()) {
        own = xqCharConverter::createConverter(converter->getEncodingName());
        if (own) // some have two names for web pages
            own->setNameStyle(own->getCharsetName() != converter->getCharsetName());
        converter = own.get();
    }
    converter_ = converter;
    ownConverter_ = std::move(own);
}

// Text that was taken for Latin-1, or for UTF-16 in some order, may tell better.
void xqStreamFile::detectCharacterSet()
{
    const bool isOpenToMarks = converter_ && !converter_->isUTF8()
        && (converter_->getCodePage() == GetLatin1Converter().getCodePage()
            || (converter_->isUTF16() && converter_->utf16Order() == UTF16Order::unknown));
    if (!isOpenToMarks || tell() != 0)
        return;
    char start[3];
    const std::size_t count = readBytes(start, sizeof start);
    seek(0);
    const std::string_view name = DetectEncodingFromBOM({start, count});
    if (!name.empty())
        setCharConverter(xqCharConverter::createConverter(name).get());
}

xqString xqStreamFile::readLine()
{
    detectCharacterSet();
    if (converter_ && converter_->isUTF16())
        return readUTF16Line();

    std::string start; // of a line that the buffer doesn't hold whole
    for (;;) {
        const std::string_view ahead = peekBytes();
        const std::string_view piece = ahead.substr(0, findLineEnd(ahead));
        position_ += piece.size();
        if (piece.size() == ahead.size() && !ahead.empty()) {
            start += piece;
            continue;
        }
        if (!start.empty())
            start += piece;
        const xqString line(start.empty() ? piece : start, converter_);
        if (ahead.empty())
            return line;
        if (buffer_[position_++] == '\r') {
            const std::string_view next = peekBytes();
            if (!next.empty() && (next[0] == '\n' || next[0] == '\0'))
                ++position_;
        }
        return line;
    }
}

xqString xqStreamFile::readUTF16Line()
{
    const bool isBigEndian = converter_->utf16Order() == UTF16Order::bigEndian;
    std::string line;
    bool isAfterReturn = false;
    char unit[2];
    while (readBytes(unit, 2) == 2) {
        const char high = unit[isBigEndian ? 0 : 1];
        const char low = unit[isBigEndian ? 1 : 0];
        if (high == 0 && (low == '\n' || low == 0))
            break;
        if (isAfterReturn) {
            seek({-2, xqStreamPos::Origin::current});
            break;
        }
        isAfterReturn = high == 0 && low == '\r';
        if (!isAfterReturn)
            line.append(unit, 2);
    }
    return line.empty() ? xqString() : xqString(line, converter_);
}

void xqStreamFile::readAllText(xqString& text)
{
    for (bool isFirst = true; !isEndReached_ || isFirst; isFirst = false) {
        const xqString line = readLine();
        if (isEndReached_ && line.isEmpty())
            return;
        if (!isFirst)
            text.appendChar('\n');
        text.append(line);
    }
}

void xqStreamFile::writeText(std::string_view text, bool endsLine)
{
    if (!converter_ || converter_->isUTF8()) {
        writeBytes(text);
        if (endsLine)
            writeBytes("\n");
        return;
    }
    std::string line(text);
    if (endsLine)
        line += '\n';
    writeBytes(
        line.starts_with("\xEF\xBB\xBF") ? line : converter_->convert(GetUTF8Converter(), line));
}

std::int64_t xqStreamFile::tell()
{
    return (end_ > 0 ? bufferStart_ : top().tell()) + static_cast<std::int64_t>(position_);
}

void xqStreamFile::seek(const xqStreamPos& position)
{
    using Origin = xqStreamPos::Origin;
    if (end_ > 0 && position.origin != Origin::end) {
        const std::int64_t target = position.origin == Origin::current
            ? static_cast<std::int64_t>(position_) + position.offset
            : position.offset - bufferStart_;
        if (target >= 0 && target < static_cast<std::int64_t>(end_)) {
            position_ = static_cast<std::size_t>(target);
            isEndReached_ = false;
            return;
        }
    }
    settle();
    top().seek(position);
    isEndReached_ = false;
}

void xqStreamFile::flush()
{
    settle();
    top().flush();
}

void xqStreamFile::setSize(const xqStreamPos& size)
{
    if (!mode_.canWrite())
        raiseError(EngineError::fileIsReadOnly);
    settle();
    top().setSize(size);
}

void xqStreamFile::pushTransformer(std::unique_ptr<xqStreamFileTransformer> transformer)
{
    settle();
    transformer->attach(isOpen() ? &top() : nullptr);
    layers_.push_back(std::move(transformer));
}

void xqStreamFile::popTransformer()
{
    if (layers_.size() < 2)
        return;
    settle();
    layers_.pop_back();
}

bool xqStreamFile::isOfAddress() const
{
    return localCopy_ && localCopy_->isRemote();
}

xqString xqStreamFile::getFileName() const
{
    return isOpen() ? source().getName() : xqString();
}

// Raises EngineError::internal when the stream isn't open.
xqStreamFileTransformer& xqStreamFile::top() const
{
    if (!isOpen())
        ThrowEngineError(EngineError::internal);
    return *layers_.back();
}

xqStreamFileImpl& xqStreamFile::source() const
{
    top();
    return static_cast<xqStreamFileImpl&>(*layers_.front());
}

void xqStreamFile::raiseError(std::uint16_t messageId) const
{
    ThrowEngineMessage(xqMessage(messageId, getFileName()));
}
