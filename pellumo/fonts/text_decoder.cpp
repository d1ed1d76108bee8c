#include "pellumo/fonts/text_decoder.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/code_space.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/encodings.h"

namespace pellumo::fonts {

using cos::Token;
using model::entryOf;

namespace {

constexpr std::int32_t bigEndian = 0;

// Some viewers write fonts that say nothing of letters. Who has a table from his codes to the
// glyphs was free to choose them: they are those of the letters.
bool numbersGlyphsByLetter(CosObj font)
{
    const CosObj glyphs = model::itemOf(entryOf(font, "DescendantFonts"_atom), 0);
    return cos::hasName(font, "Encoding", "Identity-H")
        && cos::getObjectType(entryOf(glyphs, "CIDToGIDMap"_atom)) == CosKind::stream;
}

}

TextDecoder::TextDecoder(CosObj font)
{
    if (!model::isDictionary(font)) { // some programs forget to list it
        glyphNames_.resize(256);
        return;
    }
    const CosObj encoding = entryOf(font, "Encoding"_atom);
    if (cos::hasName(font, "Subtype", "Type0") && cos::getObjectType(encoding) == CosKind::name) {
        const std::string_view name = atomName(cos::getNameAtom(encoding));
        codeSpace_ = &CodeSpace::named(name);
        isUnicode_ = name.starts_with("Uni");
    } else {
        glyphNames_ = glyphNamesOf(font);
        isOfViewers_ = !isFontProgramEmbedded(font) && !cos::hasName(font, "Subtype", "Type3");
    }
    const CosObj toUnicode = entryOf(font, "ToUnicode"_atom);
    isUnicode_ |= codeSpace_ && model::isNull(toUnicode) && numbersGlyphsByLetter(font);
    readToUnicode(cos::decodedBytes(toUnicode));
}

std::u16string TextDecoder::decode(std::string_view bytes) const
{
    if (isUnicode_)
        return decodeUnicode(bytes, bigEndian);
    std::u16string text;
    while (!bytes.empty()) {
        const std::string code{bytes.substr(0, lengthOfCode(bytes))};
        bytes.remove_prefix(code.size());
        const char32_t named = codeSpace_ ? 0 : glyphCharacter(glyphNames_[code[0] & 0xFF]);
        if (const auto found = textByCode_.find(code);
            found != textByCode_.end() && !isOtherLetter(named, found->second))
            text += found->second;
        else
            text += named && named <= 0xFFFF ? static_cast<char16_t>(named) : unknown;
    }
    return text;
}

std::size_t TextDecoder::lengthOfCode(std::string_view bytes) const
{
    return codeSpace_ ? codeSpace_->lengthOfCode(bytes) : 1;
}

// Every viewer draws a font of its own by the names of its letters, whatever the file has them
// mean. Those of an embedded one may be any.
bool TextDecoder::isOtherLetter(char32_t named, std::u16string_view meant) const
{
    return isOfViewers_ && isASCIILetterOrDigit(named) && meant.size() == 1
        && isASCIILetterOrDigit(meant.front()) && named != meant.front();
}

void TextDecoder::readToUnicode(const std::string& cmap)
{
    cos::Lexer lexer{cmap};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next())
        if (token.isKeyword("beginbfchar"))
            while ((token = lexer.next()).kind == Token::Kind::hexString)
                textByCode_[cos::decodeHexString(token.text)]
                    = decodeUnicode(cos::decodeHexString(lexer.next().text), bigEndian);
        else if (token.isKeyword("beginbfrange"))
            while ((token = lexer.next()).kind == Token::Kind::hexString)
                readRange(lexer, cos::decodeHexString(token.text));
}

// Only the last byte of a code runs; so do the texts, unless there is one for each.
void TextDecoder::readRange(cos::Lexer& lexer, std::string code)
{
    const std::string last = cos::decodeHexString(lexer.next().text);
    Token token = lexer.next();
    const bool isList = token.kind == Token::Kind::arrayStart;
    if (isList)
        token = lexer.next();
    std::u16string text = decodeUnicode(cos::decodeHexString(token.text), bigEndian);
    while (!code.empty() && !text.empty() && token.kind == Token::Kind::hexString) {
        textByCode_[code] = text;
        if (code >= last || code.back() == '\xFF')
            break;
        ++code.back();
        if (isList)
            text = decodeUnicode(cos::decodeHexString((token = lexer.next()).text), bigEndian);
        else
            ++text.back();
    }
    while (isList && token.kind == Token::Kind::hexString)
        token = lexer.next();
}

}
