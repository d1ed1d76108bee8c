/*
 * Cuts an app model's XML into the pieces of a PDF form and wraps them as Cos objects.
 * WriteXDPPieces gives a nameless piece that runs up to the root's start tag, then a piece for
 * each packet it keeps. NewXFAEntry lays them out as pairs of name and stream and adds the end it
 * is given, so the streams in their order make one XML document again. New streams come from
 * NewPacketStream, which writes non-ASCII characters in text and attribute values as references.
 */
#include "forms/xfa/dom/storage/xdp_pieces.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/model/app_model.h"

#include <unicode/utf8.h>

#include <algorithm>

namespace {

// Bytes that are no valid UTF-8 give a negative character, so they pass the same test as ASCII and
// are copied unchanged. For é, the bytes C3 A9, U8_NEXT moves i by two and &#233; is appended.
void appendWithReferences(std::string& ascii, std::string_view text)
{
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        const std::int32_t start = i;
        UChar32 character = 0;
        U8_NEXT(text.data(), i, length, character);
        if (character < 0x80) // or no character at all
            ascii += text.substr(start, i - start);
        else
            ascii += "&#" + std::to_string(character) + ";";
    }
}

// Other viewers take the bytes of a packet for Latin 1, whatever it declares. Names, comments and
// the like can have no references, and stay as they are.
std::string inASCII(std::string_view xml)
{
    // The order matters: the first match wins, and the last opening is also how the first two
    // begin.
    constexpr std::pair<std::string_view, std::string_view> verbatim[]
        = {{"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}, {"<!", ">"}};
    std::string ascii;
    ascii.reserve(xml.size());
    const auto take = [&](std::size_t end) {
        const std::string_view taken = xml.substr(0, end);
        xml.remove_prefix(taken.size());
        return taken;
    };
    while (!xml.empty()) {
        appendWithReferences(ascii, take(xml.find('<')));
        const auto* const kind = std::ranges::find_if(
            verbatim, [&](const auto& each) { return xml.starts_with(each.first); });
        if (kind != std::end(verbatim)) {
            const std::size_t end = xml.find(kind->second, kind->first.size());
            ascii += take(end == xml.npos ? end : end + kind->second.size());
            continue;
        }
        // Inside a tag only quoted values get references. Each value is taken whole, so a closing
        // bracket within it doesn't end the tag.
        while (!xml.empty() && xml.front() != '>') {
            ascii += take(xml.find_first_of("\"'>"));
            if (xml.empty() || xml.front() == '>')
                break;
            const std::size_t end = xml.find(xml.front(), 1);
            // npos + 1 would wrap to 0, take nothing and keep the loop running forever; an
            // unclosed value takes the rest instead.
            appendWithReferences(ascii, take(end == xml.npos ? end : end + 1));
        }
        ascii += take(1);
    }
    return ascii;
}

}

std::vector<XDPPiece> WriteXDPPieces(
    XFAAppModelImpl& appModel, const std::function<bool(XFANodeImpl&)>& isWanted)
{
    std::vector<XDPPiece> packets;
    xqXMLSaveOptions options;
    options.hasDeclaration = false;
    const auto add = [&](std::string name, const auto& write) {
        xqMemoryStreamFile stream;
        write(stream);
        packets.push_back({std::move(name), std::string(stream.getData())});
    };

    appModel.prepareSave(false);
    // Made only after prepareSave has succeeded, so that postSave runs on every way out from here,
    // also when writing throws.
    const AtEnd putBack([&] { appModel.postSave(); });
    xqDocumentImpl& document = *appModel.getXMLDocument();
    xqElementImpl& root = *document.getDocumentElement();
    add("", [&](xqStreamFile& stream) {
        WriteXMLDeclaration(stream, {});
        // Stops at the root; what stands behind it goes into no piece.
        for (xqNodeImpl* top = document.getFirstChild(); top != &root; top = top->getNextSibling())
            SaveXML(document, stream, top, options);
        // Packets may use the prefixes that it declares.
        xqXMLSaveOptions asTag = options;
        asTag.format = xqXMLSaveOptions::Format::compact;
        // The empty copy must get a separate end tag, or the rfind below would have nothing to cut
        // off and the root would stay closed.
        asTag.closesEmptyElements = true;
        xqMemoryStreamFile tag;
        SaveXML(document, tag, root.cloneNode(false).get(), asTag);
        const std::string_view text = tag.getData();
        stream.writeText(xqString(text.substr(0, text.rfind("</"))));
    });
    for (XFANodeImpl* packet : appModel.children())
        if (const xqElementImpl* xml = packet->getXMLElement();
            xml && !xml->isMarked() && (!isWanted || isWanted(*packet)))
            add(std::string(xml->getLocalName().view()),
                [&](xqStreamFile& stream) { packet->writeXML(stream, options); });
    return packets;
}

CosObj NewPacketStream(CosDoc document, std::string_view xml)
{
    const CosObj stream = MakeCosStringOrStream(document, inASCII(xml), 0);
    Cos.putDictEntry(stream, "Type"_atom, Cos.newName(document, false, "EmbeddedFile"_atom));
    // A server that puts other data into the stream keeps this. Browsers make one of their own.
    Cos.putDictEntry(stream, "Subtype"_atom, Cos.newName(document, false, "text/xml"_atom));
    return stream;
}

CosObj NewXFAEntry(CosDoc document, const std::vector<XDPPiece>& pieces, std::string_view end,
    const std::vector<CosObj>& known)
{
    constexpr char opening[] = "xdp:xdp", closing[] = "</xdp:xdp>";
    const CosObj array = Cos.newArray(document, false, 10);
    const auto add = [&](std::string_view name, std::string_view xml) {
        const std::int32_t length = Cos.getArrayLength(array);
        // A piece takes two entries, so a length of 4 means place 2. The known streams run
        // parallel to the pieces, with the end at the place after the last; where one is missing
        // or null, a stream is made from the XML.
        const std::size_t place = static_cast<std::size_t>(length) / 2;
        Cos.putArrayItem(array, length, NewStringObject(document, name));
        Cos.putArrayItem(array, length + 1,
            place < known.size() && known[place] ? known[place] : NewPacketStream(document, xml));
    };
    for (const XDPPiece& piece : pieces)
        add(piece.name.empty() ? opening : piece.name, piece.xml + "\n");
    add(closing, end);
    return array;
}
