#pragma once

#include "forms/engine/base/xq_string.h"

// Goes through an XML text. A name in a namespace is the namespace, "`" and the local name. No
// external entity is ever fetched.
class xqTextXMLParser {
public:
    static constexpr char namespaceSeparator = '`';

    virtual ~xqTextXMLParser() = default;

    // Raises XMLError::malformed when the text is malformed. What a handler throws ends it, and
    // comes out here.
    void parse(const xqString& text);

protected:
    // The attributes are names and values in turn, and null at the end.
    virtual void startElement(const char* name, const char** attributes) = 0;
    virtual void endElement(const char* name) = 0;
    virtual void characters(std::string_view text) = 0;
};
