/*
 * Holds the keywords of a language in two maps: from keyword to id for reading, and from id to
 * finished text for writing.
 */
#include "forms/engine/markup/markup_attr.h"

#include "forms/engine/base/unicode.h"
#include "pellumo/api/ascii.h"

bool xqMarkupAttr::isDelimiter(char c) const
{
    return !isASCIILetterOrDigit(c) && std::string_view("\"'*-").find(c) == std::string_view::npos;
}

std::u32string_view xqMarkupAttr::getWhitespace() const
{
    // Converted once and kept, so the returned view stays valid.
    static const std::u32string characters = UTF8ToUCS4(xqString::getWhitespaceSet());
    return characters;
}

void xqMarkupAttr::add(MarkupToken id, const xqString& keyword, bool takesValue)
{
    addKeyword(id, keyword);
    texts_[id] = xqString()
                     .appendChar(syntax_.prefix)
                     .append(keyword)
                     .appendChar(takesValue ? '\0' : syntax_.suffix);
}

void xqMarkupAttr::addKeyword(MarkupToken id, const xqString& keyword)
{
    // A keyword added again takes the new id. Lookups must lower the case in the same way.
    ids_[xqString(keyword).toLowerRange()] = id;
}

MarkupToken xqMarkupAttr::getId(const xqString& keyword) const
{
    const auto found = ids_.find(xqString(keyword).toLowerRange());
    return found == ids_.end() ? 0 : found->second;
}

const xqString& xqMarkupAttr::getText(MarkupToken id) const
{
    const auto found = texts_.find(id);
    return found == texts_.end() ? xqString::getEmpty() : found->second;
}

MarkupToken xqMarkupAttr::matchKeyword(xqString& text) const
{
    // The keyword ends at the last character that is neither digit nor minus: "li-360" gives "li".
    // An apostrophe stands alone, as the hex digits after it may be letters.
    const std::size_t length
        = text.view().starts_with('\'') ? 1 : text.view().find_last_not_of("0123456789-") + 1;
    const MarkupToken id = getId(text.substring(0, length));
    if (id != 0)
        text.remove(0, length);
    return id;
}
