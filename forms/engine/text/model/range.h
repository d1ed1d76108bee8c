#pragma once

#include "forms/engine/graphics/colour.h"
#include "forms/engine/text/model/position.h"

#include <vector>

class xqMarkupIn;

// A span of a stream, from where a selection began to where its caret is. It follows all edits, and
// grows over what is inserted at either end. An unattached one is empty and does nothing.
class xqTextRange {
public:
    enum class End { anchor, focus, start, end };

    xqTextRange() = default;
    explicit xqTextRange(xqTextStream* stream, std::size_t anchor = 0, std::size_t focus = textEnd)
    {
        setSpan(stream, anchor, focus);
    }
    void setWhole(xqTextStream* stream) { setSpan(stream, 0, textEnd); }
    void setSpan(xqTextStream* stream, std::size_t anchor, std::size_t focus);

    xqTextStream* getStream() const { return anchor_.getStream(); }
    std::size_t getLength() const { return getEnd().getIndex() - getStart().getIndex(); }
    bool isEmpty() const { return getLength() == 0; }
    bool isEqual(const xqTextRange& other) const;

    // Whoever moves an end calls `normalise` afterwards.
    xqTextPosn& getAnchor() { return anchor_; }
    xqTextPosn& getFocus() { return focus_; }
    xqTextPosn& getStart() { return isForward() ? anchor_ : focus_; }
    xqTextPosn& getEnd() { return isForward() ? focus_ : anchor_; }
    xqTextPosn& getPosn(End end);
    const xqTextPosn& getAnchor() const { return anchor_; }
    const xqTextPosn& getFocus() const { return focus_; }
    const xqTextPosn& getStart() const { return isForward() ? anchor_ : focus_; }
    const xqTextPosn& getEnd() const { return isForward() ? focus_ : anchor_; }
    const xqTextPosn& getPosn(End end) const
    {
        return const_cast<xqTextRange*>(this)->getPosn(end);
    }
    void normalise();

    // The end stays in its stream.
    void setPosn(End end, const xqTextPosnBase& position);
    void setAnchor(const xqTextPosnBase& position) { setPosn(End::anchor, position); }
    void setFocus(const xqTextPosnBase& position) { setPosn(End::focus, position); }
    void setStart(const xqTextPosnBase& position) { setPosn(End::start, position); }
    void setEnd(const xqTextPosnBase& position) { setPosn(End::end, position); }
    void setPosnIndex(End end, std::size_t index);
    void setStartIndex(std::size_t index) { setPosnIndex(End::start, index); }
    void setEndIndex(std::size_t index) { setPosnIndex(End::end, index); }
    // True when they overlap or touch. For different streams `out` stays as it is.
    bool unionWith(const xqTextRange& other, xqTextRange& out) const;

    std::size_t countItemsOfKind(TextItemKind kind) const;
    std::size_t countChars() const { return countItemsOfKind(TextItemKind::text); }
    std::size_t countParagraphs() const { return countItemsOfKind(TextItemKind::paragraph); }

    xqString getText(bool fieldsAsText = false) const;
    xqTextStream& copyToStream(xqTextStream& target) const;
    void writeMarkup(xqTextMarkupBase& writer, const xqTextAttr* baseAttr = nullptr,
        bool relative = false, bool fieldsAsText = false) const;
    void deleteText(bool raw = false);
    void replaceText(const xqString& text, bool raw = false);
    void replaceWithChar(char32_t character, bool raw = false);
    void replaceWithStream(const xqTextStream& source, bool raw = false);
    void replaceWithMarkup(xqMarkupIn& reader);

    void getTextAttr(xqTextAttr& out) const; // what all of it has in common
    // Paragraph attributes go to whole paragraphs, unless it is to be exact. On an empty range the
    // others become the typing attribute.
    void setTextAttr(const xqTextAttr& attr, bool exact = false);
    // Directly: without asking the style, as a list is asked, whether it wants to do it itself.
    bool wrapInStyle(
        const xqTextNestedStream& style, bool directly = false, const xqTextAttr* attr = nullptr);
    // By half an inch when no step is given.
    bool increaseIndent(const xqMeasurement* step = nullptr);
    bool decreaseIndent(const xqMeasurement* step = nullptr);

    bool selectWord(bool useBreaks = false, bool tabCheck = false); // false when it stays empty
    bool selectLine();
    bool selectParagraph();
    // Over the links at its ends. Mode 1 leaves an empty range alone, 2 also one inside one link.
    void expandToAtomic(int mode = 0);
    bool extendForDelete(bool forward, bool byDisplay = false, bool combiningMode = false);
    void validate() { }

    bool getSelectionRects(std::vector<xqMeasureRect>& rects) const;
    xqTextPosn posnAtChars(std::ptrdiff_t count) const;
    xqTextRange subRangeByChars(std::ptrdiff_t start, std::ptrdiff_t length) const;

private:
    bool isForward() const { return anchor_.getIndex() <= focus_.getIndex(); }
    bool indent(const xqMeasurement* step, bool outdent);

    xqTextPosn anchor_;
    xqTextPosn focus_;
};

// A range with the colours that it is shown in.
class xqTextHighlight {
public:
    xqTextHighlight() = default; // white and black
    xqTextHighlight(const xqGfxColour& first, const xqGfxColour& second, xqTextStream* stream)
        : range_(stream)
        , first_(first)
        , second_(second)
    {
    }

    const xqTextRange& getRange() const { return range_; }
    const xqGfxColour& getTextColour() const { return first_; }
    const xqGfxColour& getBackgroundColour() const { return second_; }
    void setRange(const xqTextRange& range) { range_ = range; }
    void setTextColour(const xqGfxColour& colour) { first_ = colour; }
    void setBackgroundColour(const xqGfxColour& colour) { second_ = colour; }

private:
    xqTextRange range_;
    xqGfxColour first_{255, 255, 255, 255};
    xqGfxColour second_{0, 0, 0, 255};
};
