#pragma once

#include "forms/engine/markup/xhtml_dialect.h"

#include <list>

// An element that is being written. What has no keyword in the table, or no value, is left out.
class xqMarkupXHTMLElement {
public:
    xqMarkupXHTMLElement(MarkupToken id, const xqMarkupAttr& table)
        : id_(id)
        , table_(table)
    {
    }

    bool hasChildren() const { return !children_.empty() || !content_.isEmpty(); }
    xqMarkupXHTMLElement& addChild(MarkupToken id);
    xqMarkupXHTMLElement& wrapContent(MarkupToken id); // in a child, which is returned
    void addContent(std::string_view markup); // as it is to stand in the file
    void addSpaceRun(std::size_t count);
    void addTabs(std::size_t count);

    void setAttribute(MarkupToken id, const xqString& value, bool hasPrefix = false);
    template <class Value> const xqString& getKeyword(XHTML::Keywords keywords, Value value) const
    {
        return table_.getText(XHTML::findKeyword(keywords, static_cast<std::uint32_t>(value)));
    }
    void addProperty(MarkupToken id, const xqString& value); // one that stays

    // How the formatting of text is put.
    struct Format {
        MeasureUnit unit; // of margins and indents
        bool roundsFontSizes;
        bool isParagraph;
    };
    // Replaces the formatting by `changes`: what leads from the attributes `around` the element to
    // those `inside` it.
    void setFormat(const xqTextAttr& changes, const xqTextAttr& around, const xqTextAttr& inside,
        const Format& format);
    bool hasFormat() const { return !format_.isEmpty() || direction_ != xqTextAttr::neutral; }
    void removeLastChild() { children_.pop_back(); }

    void serialise(xqString& text, bool lineFeedInParagraphs) const;

private:
    const MarkupToken id_;
    const xqMarkupAttr& table_;
    xqString attributes_;
    std::uint32_t direction_ = xqTextAttr::neutral;
    xqString format_;
    xqString properties_;
    xqString content_; // before its first child
    std::list<xqMarkupXHTMLElement> children_;
    xqString tail_; // between it and the next child of its parent
};
