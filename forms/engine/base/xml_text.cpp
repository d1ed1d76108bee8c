#include "forms/engine/base/xml_text.h"

#include "forms/engine/base/unicode.h"

#include <charconv>
#include <string>

namespace {

void appendReference(std::string& text, char32_t codePoint)
{
    char digits[8];
    const auto end
        = std::to_chars(digits, digits + sizeof digits, static_cast<std::uint32_t>(codePoint), 16);
    text.append("&#x").append(digits, end.ptr) += ';';
}

// How the character is written wherever it stands for itself; null when as it is.
const char* markupFor(char32_t c, XMLTextContext context)
{
    const bool isAttribute = context != XMLTextContext::content;
    switch (c) {
    case '&':
        return "&amp;";
    case '<':
        return "&lt;";
    case '\r':
        return "&#xD;";
    case '>':
        return isAttribute ? nullptr : "&gt;";
    case '\t':
        return isAttribute ? "&#x9;" : nullptr;
    case '\n':
        return isAttribute ? "&#xA;" : nullptr;
    case '"':
        return context == XMLTextContext::quotedAttribute ? "&quot;" : nullptr;
    case '\'':
        return context == XMLTextContext::apostropheAttribute ? "&apos;" : nullptr;
    default:
        return nullptr;
    }
}

bool isInRange(char32_t c, const XMLEscapes& escapes)
{
    return c != 0 && (escapes.low || escapes.high) && c >= escapes.low
        && (escapes.high == 0 || c <= escapes.high);
}

}

bool IsXMLChar(char32_t c) noexcept
{
    return (c >= 0x20 && c <= 0xD7FF) || c == '\t' || c == '\n' || c == '\r'
        || (c >= 0xE000 && c <= 0xFFFD) || (c >= 0x10000 && c <= 0x10FFFF);
}

void AppendXMLCharRef(xqString& text, char32_t codePoint)
{
    std::string reference;
    appendReference(reference, codePoint);
    text.append(reference);
}

xqString EscapeXMLText(const xqString& text, XMLTextContext context, const XMLEscapes& escapes)
{
    const auto isReferred = [&](char32_t c) {
        return isInRange(c, escapes)
            || (!escapes.references.isEmpty() && escapes.references.containsCodePoint(c));
    };
    bool changes = false;
    bool hasInvalid = false;
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        changes = changes || markupFor(c, context) || isReferred(c);
        hasInvalid = hasInvalid || (!IsXMLChar(c) && !isInRange(c, escapes));
    }
    if (!changes && !hasInvalid)
        return text;

    std::string result;
    result.reserve(text.length() + text.length() / 8 + 32);
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        if (!escapes.kept.isEmpty() && escapes.kept.containsCodePoint(c))
            AppendUTF8Char(result, c);
        else if (hasInvalid && !IsXMLChar(c))
            continue;
        else if (const char* markup = markupFor(c, context))
            result += markup;
        else if (isReferred(c))
            appendReference(result, c);
        else
            AppendUTF8Char(result, c);
    }
    return xqString(std::string_view(result));
}

xqString PlainTextToXHTML(const xqString& text, bool withDeclaration)
{
    std::string result = withDeclaration ? "<?xml version=\"1.0\"?>" : "";
    result.append("<body xmlns=\"").append(xhtmlNamespace).append("\"><p>");

    std::size_t spaces = 0; // the run that isn't written yet
    const auto closeSpaces = [&] {
        if (spaces > 1) {
            result += "<span style=\"xfa-spacerun:yes\">";
            while (--spaces > 0)
                result += "&#160;";
            result += " </span>";
        } else if (spaces == 1) {
            result += ' ';
        }
        spaces = 0;
    };
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        if (c == ' ') {
            ++spaces;
            continue;
        }
        closeSpaces();
        if (!IsXMLChar(c))
            continue;
        if (c == '\t')
            result += "<span style=\"xfa-tab-count:1\">&#160;</span>";
        else if (c == '\n')
            result += "</p><p>";
        else if (const char* markup = markupFor(c, XMLTextContext::content))
            result += markup;
        else
            AppendUTF8Char(result, c);
    }
    closeSpaces();
    return xqString(result + "</p></body>");
}
