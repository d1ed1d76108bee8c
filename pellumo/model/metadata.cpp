#include "pellumo/api/pd_metadata.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"

#include <memory>

// The XMP of a document is what its catalog's stream holds: the document information stands beside
// it and isn't kept in step.

namespace pellumo::model {

HostText getDocXMP(PDDoc document)
{
    constexpr std::int16_t bigEndian = 0, utf8 = 2;
    const CosObj metadata = entryOf(cos::getDocRoot(document->cosDocument), "Metadata"_atom);
    const ByteStream stream = isKind(metadata, CosKind::stream)
        ? cos::openStreamData(metadata, CosData::decoded)
        : nullptr;
    if (!stream)
        return text::newText();
    // Small files can hold endless ones, which say nothing then.
    constexpr std::size_t longest = 20'000'000;
    std::string xmp;
    char buffer[0x4000];
    while (const std::size_t part = xmp.size() > longest ? 0 : stream->read(buffer, sizeof buffer))
        xmp.append(buffer, part);
    support::closeStream(stream);
    if (xmp.size() > longest)
        return text::newText();
    const bool isUTF16 = xmp.starts_with("\xFE\xFF");
    if (isUTF16 || xmp.starts_with("\xEF\xBB\xBF"))
        xmp.erase(0, isUTF16 ? 2 : 3);
    return text::newTextFromStringN(
        xmp.data(), static_cast<std::int32_t>(xmp.size()), isUTF16 ? bigEndian : utf8);
}

void setDocXMP(PDDoc document, HostText xmp)
{
    constexpr std::int16_t utf8 = 2;
    const CosDoc objects = document->cosDocument;
    const std::string bytes = text::getTextUnicode(xmp, utf8);
    const CosObj attributes = cos::newDictionary(objects, false, 2);
    cos::putDictEntry(attributes, "Type"_atom, cos::newName(objects, false, "Metadata"_atom));
    cos::putDictEntry(attributes, "Subtype"_atom, cos::newName(objects, false, "XML"_atom));
    const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> source{
        support::openMemoryReadStream(bytes.data(), bytes.size()), support::closeStream};
    // As it is: programs that know nothing of PDF look for it in the file.
    const CosObj stream = cos::newStream(objects, true, source.get(), 0, false, attributes,
        cos::getNullObject(), static_cast<std::int64_t>(bytes.size()));
    cos::putDictEntry(cos::getDocRoot(objects), "Metadata"_atom, stream);
}

}
