#pragma once

#include "forms/host/files/file.h"
#include "forms/host/files/replacement.h"

#include <string>
#include <string_view>
#include <vector>

// Writes XML in UTF-8, a tag or a text a line, indented with tabs. The file gets its name when it
// is closed. What fails raises a host error.
class CSimpleXMLWriter {
public:
    using Attribute = std::pair<std::string_view, std::string_view>;

    explicit CSimpleXMLWriter(const CAS::Path& path);

    void openElement(std::string name, std::initializer_list<Attribute> attributes = {});
    void writeText(std::string_view text);
    void closeElement();
    void close();

private:
    void endStartTag();
    void flushLine();

    CAS::Replacement draft_;
    CAS::File file_;
    std::vector<std::string> openElements_;
    std::string line_; // between calls, a start tag without its end or nothing
};
