/*
 * Makes the Encoding dictionaries and ToUnicode maps of a few named encodings and files them in a
 * resource dictionary under their names. All of them come from the table codePageEncodings, which
 * findEncoding searches. The Add functions put a new object under the name, while the GetOrAdd
 * functions look there first, which is how fonts come to share one object. GetCodePageGlyphNames
 * reads the same differences for callers that build a font from an installed one.
 */
#include "forms/fields/appearance/fonts/code_page_encodings.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"

#include <algorithm>
#include <cctype>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <sstream>
#include <string>

namespace {

// One-byte codes, both ends included, for the code space of a CMap.
struct CodeRange {
    std::uint8_t first, last;
};
// Codes after the first stand for the characters after `character`: with 0x41 to 0x43 and U+0041,
// the code 0x43 is U+0043.
struct UnicodeRange {
    std::uint8_t first, last;
    char16_t character; // of the first code
};

#include "forms/fields/appearance/fonts/code_page_tables.inc"

// `differences` is a text of words, such as "128 Euro 130 quotesinglbase": a number sets the code,
// and the glyph names after it take that code and the ones following. Without `baseEncoding` the
// dictionary gets no BaseEncoding, and without `unicode` there is no ToUnicode map.
struct CodePageEncoding {
    CachedAtom name;
    CachedAtom* baseEncoding;
    const char* differences;
    std::span<const CodeRange> codes;
    std::span<const UnicodeRange> unicode;
};

CachedAtom winAnsi{"WinAnsiEncoding"};

CodePageEncoding codePageEncodings[] = {
    {{"PDFDocEncoding"}, nullptr, pdfDocDifferences, {}, {}},
    {{"WinCP1250"}, &winAnsi, winCP1250Differences, winCP1250Codes, winCP1250Unicode},
    {{"WinCP1251"}, &winAnsi, winCP1251Differences, winCP1251Codes, winCP1251Unicode},
    {{"WinCP1252"}, &winAnsi, winCP1252Differences, winCP1252Codes, winCP1252Unicode},
    {{"WinCP1253"}, &winAnsi, winCP1253Differences, winCP1253Codes, winCP1253Unicode},
    {{"WinCP1254"}, &winAnsi, winCP1254Differences, {}, {}}, // for page contents alone
};

// Null for a name that isn't in the table.
CodePageEncoding* findEncoding(Atom name)
{
    const auto found = std::ranges::find_if(
        codePageEncodings, [&](CodePageEncoding& encoding) { return encoding.name == name; });
    return found == std::end(codePageEncodings) ? nullptr : found;
}

// Calls `visit` with each number as a code and with each other word as a glyph name.
template <class Visit> void readDifferences(const char* differences, Visit&& visit)
{
    std::istringstream words{differences};
    for (std::string word; words >> word;) {
        // The first character is enough to tell, and reading with >> yields no empty word. The
        // cast is needed because isdigit is undefined for negative values. For "128 Euro" the
        // visitor gets 128 with "128", then -1 with "Euro".
        const bool isCode = std::isdigit(static_cast<unsigned char>(word[0])) != 0;
        visit(isCode ? std::atoi(word.c_str()) : -1, word);
    }
}

// The dictionary is created as an indirect object, so that several fonts can refer to it; the
// names and numbers in it are direct. Numbers and names go into Differences in the order of the
// text, on which their meaning depends.
CosObj newEncodingDictionary(CosDoc document, const CodePageEncoding& encoding)
{
    const CosObj dictionary = Cos.newDictionary(document, true, 3);
    Cos.putDictEntry(dictionary, "Type"_atom, Cos.newName(document, false, "Encoding"_atom));
    const CosObj items = GetOrCreateArrayEntry(dictionary, "Differences"_atom);
    readDifferences(encoding.differences, [&](int code, const std::string& name) {
        Cos.insertArrayItem(items, Cos.getArrayLength(items),
            code >= 0 ? Cos.newInteger(document, false, code)
                      : Cos.newNameFromString(document, false, name.c_str()));
    });
    if (encoding.baseEncoding)
        Cos.putDictEntry(
            dictionary, "BaseEncoding"_atom, Cos.newName(document, false, *encoding.baseEncoding));
    return dictionary;
}

// Cuts a line after 255 characters, which vsnprintf still ends with a zero. The attribute lets the
// compiler check the values against the format, which is the second parameter.
[[gnu::format(printf, 2, 3)]] void appendLine(std::string& text, const char* format, ...)
{
    char line[256];
    va_list values;
    va_start(values, format);
    std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    text.append(line).append("\n");
}

std::string toUnicodeCMap(const CodePageEncoding& encoding)
{
    constexpr std::size_t longestBlock = 100; // more ranges in one are no CMap
    const char* name = encoding.name.name;
    std::string text = "/CIDInit /ProcSet findresource begin\n"
                       "12 dict begin\n"
                       "begincmap\n"
                       "/CIDSystemInfo\n"
                       "<<\n";
    appendLine(text, "/Registry (%s)", name);
    appendLine(text, "/Ordering (%s)", name);
    text += "/Supplement 0\n"
            ">> def\n";
    appendLine(text, "/CMapName /%s def", name);
    appendLine(text, "%d begincodespacerange", static_cast<int>(encoding.codes.size()));
    // Two digits for a one-byte code, and four below for a UTF-16 unit. The number of digits tells
    // a reader how many bytes are meant, so leading zeros have to stay.
    for (const CodeRange& range : encoding.codes)
        appendLine(text, "<%.2X> <%.2X>", range.first, range.last);
    text += "endcodespacerange\n"
            "\n";
    // Writes the ranges in blocks, each with its own count before it: 250 ranges would give blocks
    // of 100, 100 and 50.
    for (auto rest = encoding.unicode; !rest.empty();) {
        const auto block = rest.first(std::min(rest.size(), longestBlock));
        appendLine(text, "%d beginbfrange", static_cast<int>(block.size()));
        for (const UnicodeRange& range : block)
            appendLine(text, "<%.2X> <%.2X> <%.4X>", range.first, range.last, range.character);
        text += "endbfrange\n";
        rest = rest.subspan(block.size());
    }
    return text
        + "endcmap\n"
          "CMapName currentdict /CMap defineresource pop\n"
          "end\n"
          "end\n";
}

// Gives the null object also when the category is missing or is no dictionary.
CosObj lookup(CosObj resources, Atom category, Atom name)
{
    const CosObj known = Cos.getDictEntry(resources, category);
    return IsDict(known) ? Cos.getDictEntry(known, name) : Cos.getNullObject();
}

}

CosObj LookupDREncoding(CosObj resources, Atom name)
{
    return lookup(resources, "Encoding"_atom, name);
}

CosObj AddDREncoding(CosObj resources, Atom name)
{
    CosObj dictionary = Cos.getNullObject();
    const CodePageEncoding* encoding = findEncoding(name);
    // An unknown name skips the host calls, counts as no error and leaves the null object in
    // place. After an error the dictionary may exist without being in the resources, so it isn't
    // returned.
    const std::int32_t error = !encoding ? 0 : tryHost([&] {
        const CosObj encodings = GetOrCreateDictEntry(resources, "Encoding"_atom);
        dictionary = newEncodingDictionary(Cos.getObjectDoc(resources), *encoding);
        Cos.putDictEntry(encodings, name, dictionary);
    });
    return error ? Cos.getNullObject() : dictionary;
}

CosObj GetOrAddDREncoding(CosObj resources, Atom name)
{
    const CosObj known = LookupDREncoding(resources, name);
    // Anything but the null object counts as known, whatever its type.
    return IsNull(known) ? AddDREncoding(resources, name) : known;
}

CosObj LookupDRToUnicode(CosObj resources, Atom name)
{
    return lookup(resources, "ToUnicode"_atom, name);
}

// Gives the null object for an encoding without Unicode ranges, such as "WinCP1254". Host errors
// aren't caught here as they are in AddDREncoding; newInstalledFont has a tryHost around its call
// for this.
CosObj AddDRToUnicode(CosObj resources, Atom name)
{
    const CodePageEncoding* encoding = findEncoding(name);
    if (!encoding || encoding->unicode.empty())
        return Cos.getNullObject();
    const CosObj maps = GetOrCreateDictEntry(resources, "ToUnicode"_atom);
    const CosObj map = NewContentStream(Cos.getObjectDoc(resources), toUnicodeCMap(*encoding));
    Cos.putDictEntry(maps, name, map);
    return map;
}

CosObj GetOrAddDRToUnicode(CosObj resources, Atom name)
{
    const CosObj known = LookupDRToUnicode(resources, name);
    return IsNull(known) ? AddDRToUnicode(resources, name) : known;
}

GlyphNames GetCodePageGlyphNames(Atom name)
{
    GlyphNames names{};
    const CodePageEncoding* encoding = findEncoding(name);
    // An encoding without a base, like "PDFDocEncoding", gives no names at all, since the result
    // is read as differences from WinAnsiEncoding.
    if (!encoding || !encoding->baseEncoding)
        return names;
    std::size_t code = 0;
    // With "128 Euro 130 quotesinglbase", Euro goes to 128 and the count moves on to 129 before
    // the next number sets it to 130. A code above 255 would make at() throw.
    readDifferences(encoding->differences, [&](int newCode, const std::string& glyph) {
        if (newCode >= 0)
            code = static_cast<std::size_t>(newCode);
        else
            names.at(code++) = Core.getAtomString(Core.atomFromString(glyph.c_str()));
    });
    return names;
}
