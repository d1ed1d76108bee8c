/*
 * Puts the XML reader and writer into the table of core tools, behind records that the caller
 * creates and ends. A writer needs its stream set before it writes, while a parser is handed its
 * stream with each call.
 */
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/xml/cos_xml.h"
#include "pellumo/support/support.h"

struct CosXMLWriterRecord {
    ByteStream stream = nullptr;
};

struct CosXMLParserRecord {
    char block[1 << 16];
};

namespace pellumo::cos {
namespace {

void require(bool isGiven)
{
    if (!isGiven)
        raiseError(errBadParameter);
}

void writeCosXML(CosXMLWriter writer, CosObj root)
{
    require(writer && writer->stream);
    const std::string text = writeXML(root);
    // The stream is written to only after all of the XML has been made, so objects that can't be
    // written leave it as it was.
    const auto size = static_cast<std::uint32_t>(text.size());
    if (support::writeStream(text.data(), 1, size, writer->stream) != size)
        raiseError(errFile);
}

void parseCosXML(CosXMLParser parser, ByteStream stream, CosDoc document)
{
    require(parser && stream && document && !document->file);
    parseXML(
        [&] {
            // The view points into the parser's own block, which the next read overwrites. A read
            // of no bytes gives an empty view, and so ends the XML.
            return std::string_view{
                parser->block, support::readStream(parser->block, 1, sizeof parser->block, stream)};
        },
        document);
}

}

void addXMLEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.newCosXMLWriter, [] { return new CosXMLWriterRecord; });
    table.set(CoreTool.setCosXMLWriterStream, [](CosXMLWriter writer, ByteStream stream) {
        require(writer);
        writer->stream = stream;
    });
    table.set(CoreTool.writeCosXML, writeCosXML);
    table.set(CoreTool.endCosXMLWriter, [](CosXMLWriter writer) { delete writer; });
    table.set(CoreTool.newCosXMLParser, [] { return new CosXMLParserRecord; });
    table.set(CoreTool.parseCosXML, parseCosXML);
    table.set(CoreTool.endCosXMLParser, [](CosXMLParser parser) { delete parser; });
    table.set(
        CoreTool.initFDFDocument, [](CosDoc document, std::int32_t major, std::int32_t minor) {
            require(document);
            setVersion(document, {major, minor});
        });
}

}
