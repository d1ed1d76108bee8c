#pragma once

#include "forms/engine/markup/engine_out.h"

#include <memory>

class xqMarkupXHTMLElement;
class xqStyle;

// Writes XHTML rich text: `range.writeMarkup(writer)`, then `getResult`. It is well-formed whatever
// the text holds; characters that XML forbids are left out.
class xqMarkupXHTMLOut : public xqMarkupEngineOut {
public:
    // Without a table the shared one. Margins and indents are written in the unit. What equals the
    // base attributes isn't written, with full styles only what equals the defaults too.
    explicit xqMarkupXHTMLOut(const xqMarkupAttr* table = nullptr,
        MeasureUnit unit = MeasureUnit::point, const xqTextAttr* baseAttr = nullptr,
        bool fullStyles = false, bool lineFeedInParagraphs = false, bool fieldsAsContent = false,
        bool roundsFontSizes = false);
    ~xqMarkupXHTMLOut() override;

    void begin() override;
    void finish() override;
    const xqString& getResult() override { return result_; } // of the last walk

    void insertText(const xqString& text) override;
    void applyAttr(const xqTextAttr& attr) override;
    void insertParagraph(char32_t mark = 0) override;
    xqTextField* insertField(const xqTextField& field) override;
    void insertRange(const xqTextNestedStream& source, std::size_t start, std::size_t length,
        bool fieldsAsText = false, const xqTextAttr* attr = nullptr) override;
    bool forceParagraph() const override { return true; }

    // For a part of a text that is shown behind the rest of it: a list that it begins within has
    // the numbers that it has there.
    bool continuesLists = false;

private:
    using Element = xqMarkupXHTMLElement;

    // What is known of the body, a list, an item, a link or a field.
    struct Context {
        Element* container = nullptr;
        // What takes text: a paragraph, or an object's own element up to its first mark. Null
        // between paragraphs.
        Element* open = nullptr;
        bool isInline = false;
        xqTextAttr inherited; // in force around the open element
        xqTextAttr written; // in force in it
        xqTextAttr character; // of what comes next
        bool isMarkPending = false;
        bool endsWithBreak = false;
    };

    void ensureBody();
    Element& ensureParagraphStyle();
    void writeOwnStyle();
    void keepMarkHeight();
    void closeParagraph();
    Element& addStyledSpan();
    void writeCharacters(Element& target, const xqString& text, bool startsLine);
    Element* openStyleElement(const xqStyle& style, std::size_t start);
    void writeObject(Element& element, bool isInline, const xqTextAttr& inherited,
        const xqTextAttr& content, const std::function<void()>& walk);

    const MeasureUnit unit_;
    const bool fullStyles_;
    const bool lineFeedInParagraphs_;
    const bool fieldsAsContent_;
    const bool roundsFontSizes_;
    xqTextAttr base_; // completed with the defaults
    std::unique_ptr<Element> root_; // null until there is content
    Context context_;
    xqString result_;
};
