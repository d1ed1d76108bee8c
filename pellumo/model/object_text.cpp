/*
 * Turns a PDF object into UTF-8 text for showing or comparing. Names are decoded on their own,
 * numbers are written as in PDF syntax, and the bytes of strings and decoded streams are read as
 * PDF text strings. An array becomes its items' texts, joined by commas.
 */
#include "pellumo/model/object_text.h"

#include "pellumo/cos/object_writer.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/encodings.h"
#include "pellumo/ui/utf8.h"

#include <memory>

namespace pellumo::model {
namespace {

// Names are in UTF-8, but not every program knows that.
std::string nameToText(Atom name)
{
    constexpr std::int32_t utf8 = 2;
    const std::string bytes = atomName(name);
    // Only valid UTF-8 survives the round trip unchanged. A lone byte E9 doesn't, so it is read in
    // PDFDocEncoding as é and becomes C3 A9.
    const bool isUTF8 = encodeUnicode(decodeUnicode(bytes, utf8), utf8) == bytes;
    return isUTF8 ? bytes : encodeUnicode(decodeText(bytes, pdfDocEncoding), utf8);
}

}

std::string textStringToText(const std::string& bytes)
{
    // The length goes along because text in UTF-16 has zero bytes in it.
    const std::unique_ptr<HostTextRecord, DestroyText> text{
        text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size()))};
    return ui::toUTF8(text.get());
}

std::string toText(CosObj object)
{
    if (isKind(object, CosKind::name))
        return nameToText(cos::getNameAtom(object));
    if (isKind(object, CosKind::array)) {
        std::string all;
        // Arrays within the array are skipped, which also keeps an array that contains itself from
        // recursing without end: [(a) [(b)] 3] gives "a, 3".
        for (std::int32_t i = 0; i < cos::getArrayLength(object); ++i)
            if (const CosObj item = cos::getArrayItem(object, i); !isKind(item, CosKind::array))
                all += (i ? ", " : "") + toText(item);
        return all;
    }
    // Stays empty for the remaining kinds, such as null or a dictionary, and for a stream that
    // can't be opened.
    std::string bytes;
    if (isKind(object, CosKind::integer) || isKind(object, CosKind::fixed)) {
        cos::writeValue(bytes, cos::Value{object}, {}); // as some programs store amounts
        return bytes;
    }
    if (isKind(object, CosKind::stream)) { // as some programs store long values
        if (const ByteStream stream = cos::openStreamData(object, CosData::decoded)) {
            bytes = readToEnd(stream);
            support::closeStream(stream);
        }
    } else if (isKind(object, CosKind::string)) {
        std::int32_t length = 0;
        const char* start = cos::getStringBytes(object, &length);
        bytes.assign(start, static_cast<std::size_t>(length));
    }
    return textStringToText(bytes);
}

}
