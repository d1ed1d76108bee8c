#pragma once

#include <cstdint>
#include <istream>

namespace pkg {

// What a parser finds. Each call returns 0 to go on or -1 to stop.
class IXMLParser_EventHandler {
public:
    virtual ~IXMLParser_EventHandler() = default;
    // Names without prefixes. The attributes are names and values in turn, then a null.
    virtual std::int32_t startElement(const char* name, const char** attributes) = 0;
    virtual std::int32_t endElement(const char* name) = 0;
    virtual std::int32_t characters(const char* text, std::uint32_t length) = 0;
};

// Clients of packages that want extended properties bring a parser along.
class IXMLParser {
public:
    virtual ~IXMLParser() = default;
    virtual void setEventHandler(IXMLParser_EventHandler& handler) = 0;
    virtual void setInputStream(std::istream& stream) = 0;
    virtual void parse() = 0;
};

}
