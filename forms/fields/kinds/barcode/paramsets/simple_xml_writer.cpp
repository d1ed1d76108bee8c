/*
 * Builds XML line by line in a draft that replaces the target on close. A start tag waits in line_
 * without its end until the next call shows whether the element has content. Calls must be nested
 * properly and finish with close, or the target isn't replaced.
 */
#include "forms/fields/kinds/barcode/paramsets/simple_xml_writer.h"

#include "forms/util/files/file_writing.h"
#include "pellumo/api/pelu_support.h"

#include <utility>

namespace {

// Control characters that XML can't hold are left out.
std::string escaped(std::string_view text, bool isAttribute)
{
    std::string result;
    for (const char c : text) {
        const bool isSpace = c == '\t' || c == '\n' || c == '\r';
        if (c == '&')
            result += "&amp;";
        else if (c == '<')
            result += "&lt;";
        else if (c == '>')
            result += "&gt;";
        else if (c == '"')
            result += "&quot;";
        else if (isSpace && isAttribute) // a reader would make a blank of it
            result += "&#" + std::to_string(c) + ";";
        else if (isSpace || static_cast<unsigned char>(c) >= ' ')
            result += c;
    }
    return result;
}

}

CSimpleXMLWriter::CSimpleXMLWriter(const CAS::Path& path)
    : draft_(path)
    , line_(R"(<?xml version="1.0" encoding="UTF-8"?>)")
{
    file_.open(draft_.path(), fileOpenWrite | fileOpenCreate);
    // Empties line_, or the first element would take the declaration for a start tag and add a
    // bracket to it.
    flushLine();
}

void CSimpleXMLWriter::openElement(std::string name, std::initializer_list<Attribute> attributes)
{
    endStartTag();
    line_.assign(openElements_.size(), '\t').append("<").append(name);
    for (const auto& [key, value] : attributes)
        line_.append(" ").append(key).append("=\"").append(escaped(value, true)).append("\"");
    openElements_.push_back(std::move(name));
}

void CSimpleXMLWriter::writeText(std::string_view text)
{
    endStartTag();
    // Only the first line of a longer text is indented; its own line breaks stay.
    line_.assign(openElements_.size(), '\t').append(escaped(text, false));
    flushLine();
}

void CSimpleXMLWriter::closeElement()
{
    // An empty line_ means that content was written, so a closing tag is due; otherwise the
    // element closes itself.
    if (line_.empty())
        line_.assign(openElements_.size() - 1, '\t').append("</" + openElements_.back() + ">");
    else
        line_ += "/>";
    openElements_.pop_back();
    flushLine();
}

void CSimpleXMLWriter::close()
{
    flushLine();
    file_.close();
    draft_.commit();
}

void CSimpleXMLWriter::endStartTag()
{
    if (line_.empty())
        return;
    line_ += '>';
    flushLine();
}

void CSimpleXMLWriter::flushLine()
{
    // With nothing but line breaks the search yields npos, and adding 1 wraps to 0 and erases
    // everything.
    line_.erase(line_.find_last_not_of("\r\n") + 1);
    WriteAllBytes(file_, std::exchange(line_, {}) + '\n');
}
