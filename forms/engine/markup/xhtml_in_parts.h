#pragma once

#include "forms/engine/markup/xhtml_dialect.h"
#include "forms/engine/markup/xhtml_in.h"

// For the reader's own files.

// The attributes of an element, by their local names.
class xqMarkupXHTMLIn::Attributes {
public:
    Attributes(const char** namesAndValues, const xqMarkupAttr& table)
        : namesAndValues_(namesAndValues)
        , table_(table)
    {
    }

    std::optional<xqString> find(MarkupToken id) const;
    std::optional<std::uint32_t> findKeyword(MarkupToken id, XHTML::Keywords keywords) const;
    std::optional<std::int32_t> findInteger(MarkupToken id) const;

private:
    const char** namesAndValues_;
    const xqMarkupAttr& table_;
};

// Takes the properties of one element. The font is set once, at the end, so that no other one is
// looked for on the way.
class xqMarkupXHTMLIn::StyleHandler {
public:
    StyleHandler(xqMarkupXHTMLIn& reader, bool isParagraph)
        : isParagraph(isParagraph)
        , reader_(reader)
    {
    }

    void apply(MarkupToken id, const xqString& value);
    void finish();
    bool hasAllParagraphProperties() const;

    const bool isParagraph;
    // For lists and their items.
    bool takesBulletsOnly = false;
    std::optional<std::uint32_t> listFormat;
    std::optional<std::uint32_t> numberingMode;

private:
    xqMarkupXHTMLIn& reader_;
    unsigned paragraphProperties_ = 0;
    xqTextFontDesc font_;
};

// The list, item, link or field that a nested reader fills.
struct xqMarkupXHTMLIn::SubProc {
    SubProc(xqMarkupXHTMLIn& outer, xqRef<xqTextChildStream> object);

    xqMarkupXHTMLIn& outer;
    const xqRef<xqTextChildStream> object;
    xqTextPosn position; // in it
    xqTextAttr attr; // a style's own; of a field, those of the spans in it
};
