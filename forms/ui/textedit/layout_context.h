#pragma once

#include "forms/appearance/content_writer.h"
#include "forms/appearance/text_edit_attrs.h"
#include "forms/appearance/text_measuring.h"
#include "pellumo/api/pelu_support.h"

#include <optional>
#include <utility>

// Lays text out in one font, which is that of the style. Rich text loses its formatting, paragraphs
// their margins, and justified lines stay ragged.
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
    void fitSize(Fixed minSize, Fixed maxSize);
    Fixed getSize() const { return style_.fontSize; }
    FixedRect getExtent() const;
    HostText draw(const FixedRect& rect, bool multiline);
    void* takeResources(std::uint32_t& count);

    // Where a caret stands in front of that UTF-16 unit when the text is drawn in the rectangle: a
    // line of no width. And the unit nearest to a point. All text counts as left to right.
    FixedRect getCaret(std::size_t index, const FixedRect& rect) const;
    std::size_t getIndexAt(FixedPoint point, const FixedRect& rect) const;

private:
    Fixed lineHeight() const
    {
        return PeluSupport.fixedMultiply(style_.fontSize, style_.fontHeight);
    }
    Fixed descent() const { return PeluSupport.fixedMultiply(style_.fontSize, style_.fontDescent); }
    Fixed widthOf(const FormString& line) const
    {
        return PeluSupport.fixedMultiply(style_.fontSize, MeasureTextWidth(line, font_, false))
            + style_.charSpacing * GetFormStringCharCount(line);
    }
    void setFont(Atom resource);
    void breakLines();
    Fixed leftOf(const FormString& line, const FixedRect& rect) const;
    // The first cell with a character, and how many have one.
    std::pair<int, int> getFilledCells() const;
    std::vector<Fixed> getCaretStops(const FormString& line, const FixedRect& rect) const;
    Fixed firstBaseline(const FixedRect& rect) const;
    void drawLines(ContentWriter& writer, const FixedRect& rect) const;
    void drawComb(ContentWriter& writer, const FixedRect& rect) const;

    CosDoc document_;
    bool xfaDocument_;
    TextEditAttrs style_; // with the metrics of its font
    Atom fontResource_ = Atom::none;
    CosObj fontDictionary_ = nullptr;
    PDFont font_ = nullptr;
    std::optional<std::pair<Atom, Fixed>> assumedFont_;

    FormString text_;
    Fixed width_ = 0, height_ = 0;
    bool multiline_ = false;
    std::vector<FormString> lines_;
    std::vector<ContentResource> resources_;
};
