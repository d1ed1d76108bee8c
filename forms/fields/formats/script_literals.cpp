/*
 * Writes texts as double-quoted script literals and reads literals back out of a script's
 * arguments, leaving their escapes to DecodeScriptStringEscapes.
 */
#include "forms/fields/formats/script_literals.h"

#include "forms/host/script_engine/string_escapes.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/numbers.h"

std::u16string QuoteForScript(std::u16string_view text)
{
    std::u16string literal = u"\"";
    for (const char16_t unit : text) {
        if (unit < u' ' || unit == u'\u2028' || unit == u'\u2029') {
            const std::string escape = FormatString("\\u%04X", unit);
            literal.append(escape.begin(), escape.end());
            continue;
        }
        if (unit == u'"' || unit == u'\\')
            literal += u'\\';
        literal += unit;
    }
    return literal + u'"';
}

std::u16string QuoteFieldNames(std::span<const FormString> names)
{
    std::u16string list;
    // Even an empty name adds its two quotes, so the list is empty only before the first name.
    for (const FormString& name : names)
        list.append(list.empty() ? u"" : u", ").append(QuoteForScript(name.units()));
    return list;
}

std::vector<FormString> ReadScriptStrings(std::u16string_view script)
{
    std::vector<FormString> strings;
    for (std::size_t at = 0; (at = script.find_first_of(u"\"')]", at)) != script.npos; ++at) {
        const char16_t quote = script[at];
        if (quote == u')' || quote == u']')
            break;
        const std::size_t start = ++at;
        // An escape is skipped as a pair, so \" doesn't close the literal. A backslash at the very
        // end can carry the position past the size, hence the >= below.
        while (at < script.size() && script[at] != quote)
            at += script[at] == u'\\' ? 2 : 1;
        if (at >= script.size())
            break;
        CAS::Text body;
        body.setFromUnicode(script.substr(start, at - start));
        strings.push_back(
            DecodeScriptStringEscapes(FormString::fromText(body.handle())).as(FormString::pdfText));
    }
    return strings;
}
