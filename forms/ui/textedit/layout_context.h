#pragma once

#include "forms/appearance/content/content_writer.h"
#include "forms/appearance/text/text_edit_attrs.h"
#include "forms/util/values/cagg.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

// Lays text out in runs of one look and draws it. Paragraphs have no margins yet, and carets count
// all text as left to right.
class PLTSLayoutContext {
public:
    PLTSLayoutContext(CosDoc document, bool xfaDocument)
        : document_(document)
        , xfaDocument_(xfaDocument)
    {
    }

    void setStyle(const TextEditAttrs& style);
    void setAssumedFont(Atom font, Fixed size) { assumedFont_ = std::pair{font, size}; }
    void fill(HostText text, Fixed width, Fixed height, bool multiline);
    // Spans of a rich text, which say how they differ from the style.
    void fillRich(HostCab spans, Fixed width, Fixed height, bool multiline);
    void fitSize(Fixed minSize, Fixed maxSize);
    Fixed getSize() const { return style_.fontSize; }
    FixedRect getExtent() const;
    HostText draw(const FixedRect& rect, bool multiline);
    void* takeResources(std::uint32_t& count);

    // Where a caret stands in front of that UTF-16 unit when the text is drawn in the rectangle: a
    // line of no width. And the unit nearest to a point.
    FixedRect getCaret(std::size_t index, const FixedRect& rect) const;
    std::size_t getIndexAt(FixedPoint point, const FixedRect& rect) const;

private:
    struct Look {
        Atom fontResource = Atom::none;
        CosObj fontDictionary = nullptr;
        PDFont font = nullptr;
        Fixed size = 0;
        Fixed rise = 0; // above the baseline
        ColorSpec color;
        TextEditAttrs::Underline underline = TextEditAttrs::noUnderline;
        int lineThrough = 0; // how many lines
        TextEditAttrs::HorizontalAlign align = TextEditAttrs::left; // of the paragraph
    };
    struct Line {
        std::size_t start, end;
        Fixed size; // of the largest letters
        Fixed width; // without the blanks at its end
        Fixed drop; // of its baseline below that of the first line
    };
    class Drawing;

    // Long texts end far outside of their field, but not beyond all numbers.
    static Fixed plus(Fixed place, Fixed distance)
    {
        return static_cast<Fixed>(std::min<std::int64_t>(std::int64_t{place} + distance, 1 << 30));
    }

    Fixed lineHeight(Fixed size) const;
    Fixed descent(Fixed size) const; // negative below the baseline
    const Look& lookAt(std::size_t index) const { return looks_[lookOf_[index]]; }
    Fixed widthOf(std::size_t index) const;

    Atom findFont(const CAgg& attributes);
    void setFont(Look& look, Atom resource) const;
    CAgg getStyleAttributes() const; // as spans have them
    Look lookOfSpan(CAgg attributes);
    void clear(Fixed width, Fixed height, bool multiline);
    void append(std::u16string units, Look look);
    void setSize(Fixed size);
    void breakLines();

    Fixed textHeight() const;
    Fixed firstBaseline(const FixedRect& rect) const;
    Fixed leftOf(const Line& line, const FixedRect& rect) const;
    // The first cell with a character, and how many have one.
    std::pair<int, int> getFilledCells() const;
    std::vector<Fixed> getCaretStops(const Line& line, const FixedRect& rect) const;

    CosDoc document_;
    bool xfaDocument_;
    TextEditAttrs style_; // with the metrics of its font
    Look look_; // of text that says nothing else
    std::map<std::vector<Atom>, Atom> fonts_; // by families and style
    std::optional<std::pair<Atom, Fixed>> assumedFont_;

    Fixed width_ = 0, height_ = 0;
    bool multiline_ = false;
    std::u16string text_;
    std::vector<Fixed> widths_; // of its units, at size 1
    std::vector<std::uint32_t> lookOf_; // each of them, as an index
    std::vector<Look> looks_;
    std::vector<Line> lines_;
    std::vector<ContentResource> resources_;
};
