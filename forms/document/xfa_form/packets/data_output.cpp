/*
 * Takes a form's data out as text and back in, through the stylesheets that the form itself may
 * carry. Both directions find a stylesheet by its identifier, compile it and pass the text through
 * it by way of memory streams. Without one, writing is left to the caller, while reading parses
 * the input as it stands. The encoding functions turn the names used by forms into names of
 * converters and set the converter on the stream.
 */
#include "forms/document/xfa_form/packets/data_output.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xslt.h"

namespace {

// Null when no packet has one of that identifier.
std::unique_ptr<xqCompiledStylesheet> compileStylesheet(XFAAppModelImpl& appModel, xqAtom id)
{
    xqDocumentImpl* document = appModel.getXMLDocument();
    const xqElement element = document ? document->getElementByIdNS(""_xa, id) : nullptr;
    if (!element)
        return nullptr;
    xqMemoryStreamFile stylesheet;
    SaveXML(*document, stylesheet, element.get());
    // The stylesheet is compiled from its own serialised text, and saving has left the position at
    // the end of it.
    stylesheet.seek(0);
    return std::make_unique<xqCompiledStylesheet>(stylesheet);
}

}

xqString NormaliseXDPEncodingName(const xqString& given)
{
    xqString name = given;
    // Just the first underscore gives way: KSC_5601 becomes KSC-5601, which the table below turns
    // into Korean.
    if (const auto underscore = name.findChar('_'))
        name.setCharAt('-', *underscore);
    for (const auto& [known, converter] : {std::pair{"utf-16", "utf-16"},
             {"Shift-JIS", "Shift-JIS"}, {"BigFive", "BigFive"}, {"Big-5", "BigFive"},
             {"GBK", "GBK"}, {"GB18030", "GB18030"}, {"UHC", "Korean"}, {"KSC-5601", "Korean"}})
        if (name.compareNoCase(known) == 0)
            return converter;
    return xqString::getEmpty();
}

void SetXDPEncoding(xqStreamFile& stream, const xqString& given, bool isOldForm)
{
    const xqString name = NormaliseXDPEncodingName(given);
    if (const auto converter = name.isEmpty() ? nullptr : xqCharConverter::createConverter(name)) {
        converter->setNameStyle(isOldForm);
        stream.setCharConverter(converter.get());
    }
}

bool WriteTransformedData(XFAAppModelImpl& appModel, xqStreamFile& output,
    const std::function<void(xqStreamFile&)>& write)
{
    const auto stylesheet = compileStylesheet(appModel, "XFADataOutputXSL"_xa);
    // The callback has not run yet, so the caller can still write the plain text to the same
    // output.
    if (!stylesheet)
        return false;
    xqMemoryStreamFile input;
    write(input);
    input.seek(0);
    stylesheet->transform(input, output);
    return true;
}

xqDocument ReadTransformedData(XFAAppModelImpl& appModel, xqStreamFile& input)
{
    const auto stylesheet = compileStylesheet(appModel, "XFADataInputXSL"_xa);
    if (!stylesheet)
        return LoadXML(input, {.refusesReferences = true});
    xqMemoryStreamFile output;
    stylesheet->transform(input, output);
    output.seek(0);
    return LoadXML(output, {.refusesReferences = true});
}
