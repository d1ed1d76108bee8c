/*
 * Turns what a source delivers into the data of a stream object, and hands such data out again,
 * stored or decoded. The stored bytes come from one of three places: a maker that hasn't run yet,
 * the document's file, or memory. `sharedBytes` settles which, so a maker runs at the first demand
 * and its encoded result then stays in memory. Asking for the data of an object that is no stream
 * raises an error, except in `decodedBytes`, which gives nothing.
 */
#include "pellumo/api/packed_data.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/pdf_file.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/support/support.h"
#include "system/evaluation_time.h"

#include <algorithm>
#include <limits>

namespace pellumo::cos {
namespace {

Stream& requiredStream(CosObj object)
{
    if (getObjectType(object) != CosKind::stream)
        raiseError(errBadParameter);
    return *streamOf(object);
}

// At most `length` bytes; with a negative length all there are.
SharedBytes readFrom(ByteStream source, std::int64_t length)
{
    char piece[1 << 14]; // apart from the result: most streams are short, and stay in memory
    BytesCollector bytes;
    std::int64_t left = length < 0 ? std::numeric_limits<std::int64_t>::max() : length;
    while (left > 0) {
        // For 20000 bytes this asks for 16384, then 3616. A source that ends early just gives a
        // shorter result.
        const auto wanted = static_cast<std::uint32_t>(std::min<std::int64_t>(left, sizeof piece));
        const std::uint32_t got = support::readStream(piece, 1, wanted, source);
        if (got == 0)
            break;
        bytes.append({piece, got});
        left -= got;
    }
    return bytes.take();
}

// The data of an open stream, and how far they were read.
struct OpenData {
    SharedBytes bytes;
    std::size_t position = 0;
};

ByteStream openBytes(SharedBytes bytes)
{
    StreamProcs procs;
    procs.read = [](void* buffer, std::uint32_t count, void* clientData) {
        auto& data = *static_cast<OpenData*>(clientData);
        const std::size_t got = std::min<std::size_t>(count, data.bytes.size() - data.position);
        data.bytes.view().copy(static_cast<char*>(buffer), got, data.position);
        data.position += got;
        return static_cast<std::uint32_t>(got);
    };
    procs.destroy = [](void* clientData) { delete static_cast<OpenData*>(clientData); };
    procs.setPosition = [](std::uint32_t position, void* clientData) {
        auto& data = *static_cast<OpenData*>(clientData);
        // Past the end becomes the end itself, or the subtraction in `read` would wrap around to a
        // huge count.
        data.position = std::min<std::size_t>(position, data.bytes.size());
    };
    procs.getLength = [](void* clientData) {
        return static_cast<std::uint32_t>(static_cast<OpenData*>(clientData)->bytes.size());
    };
    auto data = std::make_unique<OpenData>(OpenData{std::move(bytes)});
    // From here on the opened stream owns the data, and `destroy` deletes them.
    return support::newProcsStream(&procs, data.release());
}

}

std::string storedBytes(CosObj stream)
{
    return std::string{sharedBytes(stream).view()};
}

SharedBytes sharedBytes(CosObj stream)
{
    Stream& content = requiredStream(stream);
    if (content.make) {
        std::string data = content.make();
        const Atom length = internAtom("Length1");
        // Has to come before the encoding, which changes `data` in place: 5000 plain bytes give a
        // `Length1` of 5000, whatever the filter makes of them.
        if (!content.dictionary.find(length).isNull())
            content.dictionary.put(length,
                Value::integer(stream->document->serial, static_cast<std::int32_t>(data.size())));
        if (!encodeStreamData(stream, data))
            raiseError(errNotSupported, "the data can't be encoded by this filter");
        content.bytes = std::move(data);
        // Cleared only now, so that after a failed encoding the next demand makes the data anew
        // and doesn't get the old `bytes`.
        content.make = nullptr;
    }
    return content.isInFile ? stream->document->file->streamBytes(stream) : content.bytes;
}

std::string decodedBytes(CosObj stream)
{
    // Has to be asked first, since `storedBytes` raises an error for anything but a stream.
    if (getObjectType(stream) != CosKind::stream)
        return {};
    std::string data = storedBytes(stream);
    return decodeStreamData(stream, data) ? data : std::string{};
}

void makeDataLater(CosObj stream, std::function<std::string()> make)
{
    Stream& content = requiredStream(stream);
    content.make = std::move(make);
    // Otherwise the data would be passed over for those in the file.
    content.isInFile = false;
    stream->revision = stream->document->revision;
    stream->document->isDirty = true;
}

CosObj newStream(CosDoc document, bool indirect, ByteStream source, std::int64_t start, bool encode,
    CosObj attributes, CosObj parameters, std::int64_t length)
{
    if (!document)
        raiseError(errBadParameter);
    // A stream is never written directly into another object, whatever the caller asks for.
    static_cast<void>(indirect);

    const CosObj node = document->makeNode(std::make_unique<Stream>(), document->revision);
    Stream& stream = *streamOf(node);
    if (getObjectType(attributes) == CosKind::dictionary)
        enumerateEntries(
            attributes,
            [](CosObj name, CosObj value, void* clientData) {
                putDictEntry(static_cast<CosObj>(clientData), getNameAtom(name), value);
                return true;
            },
            node);
    if (getObjectType(parameters) != CosKind::null)
        putDictEntry(node, internAtom("DecodeParms"), parameters);

    // Skips the first `start` bytes by reading them, so the source needn't be able to seek: of
    // 0123456789, a start of 2 and a length of 5 leave 23456.
    readFrom(source, start);
    stream.bytes = readFrom(source, length);
    if (encode && hasFilter(node)) {
        std::string data{stream.bytes.view()};
        if (!encodeStreamData(node, data))
            raiseError(errNotSupported, "the data can't be encoded by this filter");
        stream.bytes = std::move(data);
    }
    // Counts the bytes after encoding, and overrides a `Length` that came with the attributes.
    stream.dictionary.put(internAtom("Length"),
        Value::integer(document->serial, static_cast<std::int32_t>(stream.bytes.size())));
    document->makeIndirect(node);
    document->isDirty = true;
    return node;
}

std::int64_t getStreamLength(CosObj stream)
{
    const Stream& content = requiredStream(stream);
    // Encrypted data may differ in length once decrypted, so only the others can be measured
    // without reading them. Data still to be made are made and encoded just to be counted.
    if (content.isInFile && content.fileEncryption == Encryption::Method::none)
        return static_cast<std::int64_t>(content.fileLength);
    return static_cast<std::int64_t>(
        content.isInFile || content.make ? sharedBytes(stream).size() : content.bytes.size());
}

ByteStream openStreamData(CosObj stream, CosData data)
{
    if (data == CosData::decoded && os::EvaluationTime::isUp())
        raiseError(errDecodesTooLarge);
    // Decoded data without a filter are the stored ones, so they are shared and not copied.
    if (data != CosData::decoded || !hasFilter(stream))
        return openBytes(sharedBytes(stream));
    std::string bytes = storedBytes(stream);
    // Null tells a filter that can't be undone from data that are merely empty; `decodedBytes`
    // gives an empty string for both.
    return decodeStreamData(stream, bytes) ? openBytes(std::move(bytes)) : nullptr;
}

}
