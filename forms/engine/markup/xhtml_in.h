#pragma once

#include "forms/engine/markup/markup_in.h"

#include <memory>

class xqTextResolver;

// Reads XHTML rich text: `range.replaceWithMarkup(reader)`. An element that XHTML doesn't have is
// dropped with all that is in it. Malformed text raises XMLError::malformed, and the stream's own
// errors pass through; either way, what was read stays. Lists and links are made only with a style
// sheet.
class xqMarkupXHTMLIn : public xqMarkupIn {
public:
    // Without a table the shared one. The base attributes are copied; the resolver must outlive the
    // reading.
    explicit xqMarkupXHTMLIn(const xqString& source, const xqMarkupAttr* table = nullptr,
        const xqTextAttr* baseAttr = nullptr, xqTextResolver* resolver = nullptr);
    ~xqMarkupXHTMLIn() override;

    void parse() override;
    void insertText(const xqString& text) override;

protected:
    bool applyProperty(MarkupToken id, const xqString& value) override;
    xqString getDefaultTypeface() const override { return "Arial"_xq; }

private:
    friend class xqMarkupXHTMLParser;
    class Attributes;
    class StyleHandler;
    struct SubProc;

    // Lists, links and fields nest no deeper than groups; any deeper element means nothing.
    static constexpr std::size_t maxElementDepth = 1000;
    // Each change of a paragraph's format goes through all of it: only its first elements have a
    // say.
    static constexpr std::size_t maxParagraphRestyles = 100;

    enum class Spacing {
        betweenBlocks, // of old documents
        blockStart, // white space is dropped
        running, // and collapses
        spaceRun,
        verbatim, // old writers meant their line feeds
    };
    enum class Break { none, space, line };
    struct Element {
        MarkupToken id; // 0 when its content is ignored
        Spacing spacing;
    };
    // The reader of an element's content, when that has a stream of its own.
    using Nested = std::unique_ptr<xqMarkupXHTMLIn>;

    xqMarkupXHTMLIn(xqMarkupXHTMLIn& outer, std::unique_ptr<SubProc> subProc);

    Nested startElement(std::string_view name, const Attributes& attributes);
    Nested startSpan(const Attributes& attributes);
    void endElement();
    void characters(std::string_view text);
    void applySpacingRule(MarkupToken id, bool isEnd);
    void makeVerbatim();
    void readVersion(const xqString& version);
    bool readAttributes(const Attributes& attributes, StyleHandler& handler);
    bool applyElement(MarkupToken id);

    void holdBreak(Break kind);
    void insertPendingBreak(Break atLeast);
    void insertPendingTabs();
    void startParagraph(bool force);
    void saveParagraphAttr();
    void restoreAttr();
    void closeBlock();

    Nested makeStyle(StyleKind kind, const Attributes& attributes);
    Nested embedField(const xqString& reference, const Attributes& attributes);
    void finishNested();
    void insertObject(const xqTextChildStream& object, const xqTextAttr* attr);

    bool hasLegacy(int bit) const { return getLegacy().has(bit); }
    bool hasOldSpacing() const { return hasLegacy(xqTextLegacy::fieldKeepsStart); }

    xqTextResolver* const resolver_;
    const std::unique_ptr<SubProc> subProc_; // null in the outermost reader
    const std::size_t nesting_ = 0;
    std::vector<Element> elements_;
    bool firstStyleSeen_ = true;
    bool atParagraphStart_ = true;
    bool isBlockOpen_ = false; // a list or an item came last, and has no closing mark yet
    Break pendingBreak_ = Break::none;
    xqTextAttr breakAttr_;
    xqTextAttr paragraphAttr_; // for the next mark
    std::size_t pendingTabCount_ = 0;
    std::size_t restyleCount_ = 0; // in this paragraph
};
