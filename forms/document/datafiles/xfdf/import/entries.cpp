/*
 * Turns attributes of XFDF elements into entries of the XML form of PDF objects.
 * ConvertXFDFAttributes looks up the attributes it is asked for and hands them to
 * ConvertXFDFAttribute, which picks a converter by local name, first from names compared in place
 * and then from the tables of words.h. What the converters write goes through AddXFDFEntry, which
 * appends to the target at once, so the order of the calls is the order of the entries. An empty
 * key makes an item of an array.
 */
#include "forms/document/datafiles/xfdf/import/converters.h"
#include "forms/document/datafiles/xfdf/values.h"
#include "forms/document/datafiles/xfdf/words.h"
#include "forms/engine/base/number_text.h"

#include <cmath>
#include <cstdlib>

namespace {

void addValue(xqAtom kind, std::string_view key, std::string_view value, xqNodeImpl& parent)
{
    AddXFDFEntry(kind, key, parent).setAttribute("VAL"_xa, InternAtom(value));
}

void addString(std::string_view key, xqAtom encoding, const xqString& text, xqNodeImpl& parent)
{
    xqElementImpl& string = AddXFDFEntry("STRING"_xa, key, parent);
    string.setAttribute("ENCODING"_xa, encoding);
    AppendText(string, text);
}

std::vector<xqString> tokensOf(const xqString& text, const xqString& separators)
{
    std::vector<xqString> tokens;
    for (std::size_t position = 0; auto token = text.nextToken(separators, position);)
        tokens.push_back(std::move(*token));
    return tokens;
}

void addColor(std::string_view key, const xqString& text, xqNodeImpl& target)
{
    // The first character, the # of #FF8000, is skipped and the rest is read as one hexadecimal
    // number. That example gives the bytes 255, 128 and 0, and so an INT of 1, a FIXED of 128/255
    // and an INT of 0.
    const long long color = std::strtoll(text.substring(1).c_str(), nullptr, 16);
    xqElementImpl& array = AddXFDFEntry("ARRAY"_xa, key, target);
    for (const int shift : {16, 8, 0})
        AddXFDFColorComponent(static_cast<std::uint8_t>(color >> shift), array);
}

void addFilter(const xqString& text, xqNodeImpl& target)
{
    // A single filter is written as a plain name. Only a text with a comma becomes an array, whose
    // names have no key and keep their order.
    if (!text.containsChar(','))
        return AddXFDFNameEntry("Filter", text, target);
    xqElementImpl& array = AddXFDFEntry("ARRAY"_xa, "Filter", target);
    for (const xqString& name : tokensOf(text, ","_xq))
        AddXFDFNameEntry("", name, array);
}

void addFlags(const xqString& text, xqNodeImpl& target)
{
    unsigned flags = 0;
    for (const xqString& word : tokensOf(text, ","_xq)) {
        // The place of a word in xfdfFlagNames is its bit: print is bit 2 and locked is bit 7, so
        // "print,locked" gives 4 + 128 = 132. A repeated word changes nothing and an unknown one
        // sets no bit.
        for (std::size_t bit = 0; bit < std::size(xfdfFlagNames); ++bit)
            flags |= unsigned{word == xfdfFlagNames[bit]} << bit;
    }
    addValue("INT"_xa, "F", std::to_string(flags), target);
}

void addWord(
    xqAtom kind, std::string_view key, XFDFWords words, const xqString& word, xqNodeImpl& target)
{
    // A word that the table lacks leaves no entry. The test is for a row and not for text, so
    // "none" among the symbols, which stands for an empty name, is still written.
    if (const auto value = FindPDFWord(words, word))
        addValue(kind, key, *value, target);
}

}

xqElementImpl& AddXFDFEntry(xqAtom kind, std::string_view key, xqNodeImpl& parent)
{
    xqElementImpl& entry = AppendElement(parent, ""_xa, kind);
    if (!key.empty())
        entry.setAttribute("KEY"_xa, InternAtom(key));
    return entry;
}

void AddXFDFTextEntry(std::string_view key, const xqString& text, xqNodeImpl& parent)
{
    // These four are left out when they are empty; under another key an empty text still gives a
    // STRING.
    if (text.isEmpty() && (key == "IRT" || key == "NM" || key == "N" || key == "CreationDate"))
        return;
    // In UTF-8 each byte of a character beyond ASCII has its high bit set, so one such byte is
    // enough to decide.
    const bool isASCII = std::ranges::none_of(text.view(), [](char c) { return c & 0x80; });
    addString(
        key == "F" && !isASCII ? "UF" : key, isASCII ? "ASCII"_xa : "Unicode"_xa, text, parent);
}

void AddXFDFHexEntry(std::string_view key, const xqString& digits, xqNodeImpl& parent)
{
    addString(key, "HEX"_xa, digits, parent);
}

void AddXFDFNumberEntry(std::string_view key, const xqString& text, xqNodeImpl& parent)
{
    const double value = ParseEngineNumber(text);
    // The limit of 2 to the power of 63 keeps the cast to 64 bits in range. So 2.0 becomes an INT
    // of 2, while 0.5, or a whole number that is too large, becomes a FIXED with its text
    // unchanged. NaN fails the comparisons and goes the same way.
    if (std::abs(value) < 0x1p63 && value == std::trunc(value))
        addValue("INT"_xa, key, std::to_string(static_cast<std::int64_t>(value)), parent);
    else
        addValue("FIXED"_xa, key, text, parent);
}

void AddXFDFNameEntry(std::string_view key, std::string_view name, xqNodeImpl& parent)
{
    addValue("NAME"_xa, key, name, parent);
}

void AddXFDFBoolEntry(std::string_view key, xqAtom value, xqNodeImpl& parent)
{
    // Only "yes" counts as true; an empty or unknown value gives false.
    addValue("BOOL"_xa, key, value == "yes"_xa ? "true" : "false", parent);
}

void AddXFDFNumberArrayEntry(std::string_view key, const xqString& text, xqNodeImpl& parent)
{
    xqElementImpl& array = AddXFDFEntry("ARRAY"_xa, key, parent);
    // Long lists of points are broken into lines.
    for (xqString& number : tokensOf(text, ",;"_xq))
        AddXFDFNumberEntry("", number.trimBlank(), array);
}

void AddXFDFColorComponent(std::uint8_t component, xqNodeImpl& parent)
{
    // The ends of the range are the whole numbers 0 and 1. What lies between is a fraction, such
    // as 51 / 255 = 0.2.
    if (component == 0 || component == 255)
        addValue("INT"_xa, "", component ? "1" : "0", parent);
    else
        addValue("FIXED"_xa, "", xqString().assignDouble(component / 255.0, 6, false), parent);
}

void ConvertXFDFAttribute(const xqAttrImpl* attribute, xqNodeImpl& target)
{
    if (!attribute || attribute->isNamespaceDeclaration())
        return;
    const std::string_view name = attribute->getLocalName().view();
    const xqString value = attribute->getValueAtom();
    std::optional<std::string_view> key;
    // The names compared here win over the tables. That matters for opacity, which the numbers
    // table has too: here it stays a FIXED as it was written, where the table would make an INT of
    // 1. Further down, each lookup sets key anew until one finds a row, so a new word should stand
    // in just one of those tables. A name found nowhere is dropped.
    if (name == "checksum")
        AddXFDFHexEntry("CheckSum", value, target);
    else if (name == "encoding")
        addWord("NAME"_xa, "E", xfdfWords::soundEncodings, value, target);
    else if (name == "filter")
        addFilter(value, target);
    else if (name == "flags")
        addFlags(value, target);
    else if (name == "justification")
        addWord("INT"_xa, "Q", xfdfWords::justifications, value, target);
    else if (name == "mimetype")
        AddXFDFNameEntry("Subtype", value, target);
    else if (name == "opacity")
        addValue("FIXED"_xa, "CA", value, target);
    else if (name == "replyType")
        addWord("NAME"_xa, "RT", xfdfWords::replyTypes, value, target);
    else if (name == "style")
        addWord("NAME"_xa, "S", xfdfWords::styles, value, target);
    else if (name == "symbol")
        addWord("NAME"_xa, "Sy", xfdfWords::symbols, value, target);
    else if (name == "width")
        AddXFDFNumberEntry("W", value, target);
    else if ((key = FindPDFWord(xfdfWords::texts, name))
        || (key = FindPDFWord(xfdfWords::fileDates, name)))
        AddXFDFTextEntry(*key, value, target);
    else if ((key = FindPDFWord(xfdfWords::numbers, name)))
        AddXFDFNumberEntry(*key, value, target);
    else if ((key = FindPDFWord(xfdfWords::numberLists, name)))
        AddXFDFNumberArrayEntry(*key, value, target);
    else if ((key = FindPDFWord(xfdfWords::names, name)))
        AddXFDFNameEntry(*key, value, target);
    else if ((key = FindPDFWord(xfdfWords::booleans, name)))
        AddXFDFBoolEntry(*key, attribute->getValueAtom(), target);
    else if ((key = FindPDFWord(xfdfWords::colors, name)))
        addColor(*key, value, target);
}

void ConvertXFDFAttributes(
    const xqElementImpl& element, std::initializer_list<xqAtom> names, xqNodeImpl& target)
{
    // The entries follow the order of names, not that of the attributes in the element. A missing
    // attribute comes back as null and is passed over.
    for (const xqAtom name : names)
        ConvertXFDFAttribute(element.getAttributeNodeNS(""_xa, name), target);
}
