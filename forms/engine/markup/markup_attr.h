#pragma once

#include "forms/engine/base/xq_string.h"

#include <unordered_map>

// What a keyword means. One id stands for the same in all markup languages; 0 is none.
using MarkupToken = std::uint32_t;

namespace Token {
enum : MarkupToken {
    ignored = 1,
    paragraphEnd = 18,
    hexCharacter = 23,
    unicodeCharacter = 24,
    lineBreak = 36,
    textIndent = 73,
    marginLeft = 74,
    marginRight = 75,
    spaceBefore = 77,
    spaceAfter = 78,
    fontSize = 82,
    bold = 94,
    boldEnd = 95,
    italic = 96,
    italicEnd = 97,
    lineThrough = 98,
    lineThroughEnd = 100,
    underline = 102,
    underlineDouble = 103,
    underlineWords = 104,
    underlineDoubleWords = 105,
    underlineEnd = 107,
    shiftDown = 130,
    shiftUp = 131,
    justify = 133,
    justifyAll = 134,
    alignLeft = 135,
    alignCenter = 136,
    alignRight = 137,
    alignTop = 146,
    alignMiddle = 147,
    alignBottom = 148,
    tab = 149,
    tabInterval = 150,
    tabStop = 151,
    tabLeft = 153,
    tabCenter = 154,
    tabRight = 155,
    tabDecimal = 156,
};
}

// The keywords of a markup language, whatever their ASCII case, and its few special characters.
class xqMarkupAttr {
public:
    // 0 is a character that the language doesn't have.
    struct Syntax {
        char groupOpen = 0;
        char groupClose = 0;
        char prefix = 0; // of keywords
        char suffix = 0;
        bool supportsGroups = true;
        bool hasParagraphFormats = true;
        std::int32_t sizeScale = 2; // sizes and shifts are written in such parts of a point
    };

    virtual ~xqMarkupAttr() = default;

    const Syntax& getSyntax() const { return syntax_; }
    virtual bool recognise(const xqString& text) const = 0; // as one in this language
    virtual bool isDelimiter(char c) const; // which ends a keyword and its value
    virtual std::u32string_view getWhitespace() const;

    // A keyword that takes a value is written without the suffix.
    void add(MarkupToken id, const xqString& keyword, bool takesValue);
    void addKeyword(MarkupToken id, const xqString& keyword); // one that is only read
    MarkupToken getId(const xqString& keyword) const;
    const xqString& getText(MarkupToken id) const; // as it is written; empty when there is none
    // Takes a keyword that it knows from the front of "li-360", and leaves the value.
    virtual MarkupToken matchKeyword(xqString& text) const;

protected:
    explicit xqMarkupAttr(const Syntax& syntax)
        : syntax_(syntax)
    {
    }

private:
    Syntax syntax_;
    std::unordered_map<xqString, MarkupToken> ids_; // by keywords in lower case
    std::unordered_map<MarkupToken, xqString> texts_;
};

class xqMarkupXHTMLAttr final : public xqMarkupAttr {
public:
    xqMarkupXHTMLAttr();
    bool recognise(const xqString& text) const override;
    std::u32string_view getWhitespace() const override;
};

class xqMarkupRtfAttr final : public xqMarkupAttr {
public:
    xqMarkupRtfAttr();
    bool recognise(const xqString& text) const override;
};

const xqMarkupXHTMLAttr& GetXHTMLMarkupAttr();
const xqMarkupRtfAttr& GetRtfMarkupAttr();
