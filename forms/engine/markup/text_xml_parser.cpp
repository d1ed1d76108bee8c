#include "forms/engine/markup/text_xml_parser.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <exception>
#include <memory>

#define XML_DTD // as the library was built; its header hides the limits otherwise
#include <expat.h>

namespace {

// Beyond this many bytes, entities may make a text a hundred times as long and no more. Expat's own
// 8 MB would let a few lines become a million runs.
constexpr unsigned freeExpansion = 16 * 1024;

struct Parse {
    xqTextXMLParser& handler;
    XML_Parser parser;
    std::exception_ptr thrown;
};

// No exception may pass through Expat, which may call once more after it was stopped.
template <class Call> void guarded(void* data, Call call)
{
    Parse& parse = *static_cast<Parse*>(data);
    try {
        if (!parse.thrown)
            call(parse.handler);
    } catch (...) {
        parse.thrown = std::current_exception();
        XML_StopParser(parse.parser, XML_FALSE);
    }
}

}

void xqTextXMLParser::parse(const xqString& text)
{
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> owner(
        XML_ParserCreateNS("UTF-8", namespaceSeparator), XML_ParserFree);
    const XML_Parser parser = owner.get();
    if (!parser)
        throw xqExMemory();
    XML_SetBillionLaughsAttackProtectionActivationThreshold(parser, freeExpansion);
    Parse state{*this, parser};
    XML_SetUserData(parser, &state);
    XML_SetStartElementHandler(parser, [](void* data, const char* name, const char** attributes) {
        guarded(data, [&](xqTextXMLParser& self) { self.startElement(name, attributes); });
    });
    XML_SetEndElementHandler(parser, [](void* data, const char* name) {
        guarded(data, [&](xqTextXMLParser& self) { self.endElement(name); });
    });
    XML_SetCharacterDataHandler(parser, [](void* data, const char* piece, int length) {
        guarded(data, [&](xqTextXMLParser& self) {
            self.characters({piece, static_cast<std::size_t>(length)});
        });
    });
    // What a document type would define, if it were fetched. Word processors write these two.
    XML_SetSkippedEntityHandler(parser, [](void* data, const char* name, int isParameter) {
        guarded(data, [&](xqTextXMLParser& self) {
            if (const std::string_view entity = name;
                !isParameter && (entity == "nbsp" || entity == "shy"))
                self.characters(entity == "nbsp" ? "\u00A0" : "\u00AD");
        });
    });

    const XML_Status status
        = XML_Parse(parser, text.c_str(), static_cast<int>(text.length()), XML_TRUE);
    if (state.thrown)
        std::rethrow_exception(state.thrown);
    if (status == XML_STATUS_OK)
        return;
    const int code = XML_GetErrorCode(parser);
    ThrowEngineMessage(xqMessage::collecting(XMLError::malformed)
                           .addParam(xqString::fromResource(
                               static_cast<std::uint16_t>(XMLError::malformed + code)))
                           .addIntParam(code)
                           .addIntParam(XML_GetCurrentLineNumber(parser))
                           .addIntParam(XML_GetCurrentColumnNumber(parser)));
}
