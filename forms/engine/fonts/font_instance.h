#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"
#include "forms/engine/fonts/font_engine.h"

#include <memory>
#include <optional>

class xqFontItem;
class xqFontService;

// A font item at a size. xqFontItem::getScaledFontInstance shares them.
class xqFontInstanceImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 20480;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqFontInstanceImpl(xqFontItem& item, const xqMeasurement& size, bool horizontal = true,
        double horizontalScale = 1, double verticalScale = 1);

private:
    friend class xqFontInstance;

    std::shared_ptr<xqFontItem* const> item_; // points at null once the item is gone
    xqMeasurement size_;
    double horizontalScale_;
    double verticalScale_;
    double sizeInPoints_;
    bool horizontal_;
    TpxRef<TpxInstance> engineInstance_; // made when it is first asked for
};

// What text is measured and drawn with; a null one must not be asked anything. It may outlive its
// service, and has no item from then on: no names, no glyphs, and metrics of 0.
class xqFontInstance : public xqRef<xqFontInstanceImpl> {
public:
    using xqRef::xqRef;

    const xqMeasurement& getSize() const { return get()->size_; }
    double getHorizontalScale() const { return get()->horizontalScale_; }
    double getVerticalScale() const { return get()->verticalScale_; }

    xqFontItem* getFontInfo() const { return *get()->item_; }
    xqString getTypeface() const;
    bool isBold() const; // true for bold
    bool isItalic() const; // true for italic
    xqString getEncodingName() const;

    // In points. Ascent and descent fill at least the em, and the line is 1.2 em high.
    xqMeasurement getAscent() const;
    xqMeasurement getDescent() const;
    xqMeasurement getLineHeight() const;
    // 0.2 em: the line gap of text layout and the editors, and the allowance that boxes make.
    xqMeasurement getDefaultLineGap() const;
    // The font's own: what text layout calls the coarse ascent and the coarse gap.
    xqMeasurement getFontAscent() const;
    xqMeasurement getLineGap() const;

    // Nothing when the item itself lacks it.
    std::optional<TpxGlyphID> getGlyphID(char32_t character, bool horizontal = true) const;
    std::optional<TpxGlyphID> getGlyphIDForPair(
        std::u32string_view characters, bool horizontal = true) const;

    // In points; -1 for a character without a glyph.
    double getCharWidth(char32_t character, bool horizontal = true) const;
    float getCharWidthF(char32_t character, bool horizontal = true) const;
    float getGlyphWidth(TpxGlyphID glyph) const;
    // In points, growing downwards.
    std::optional<TpxBox> getGlyphBox(TpxGlyphID glyph, bool horizontal = true) const;
    TpxBox getFontBox() const; // left, bottom, right, top in ems

    // Lent; null when none can be made.
    TpxInstance getEngineInstance() const;

private:
    xqMeasurement scaledMetric(double (xqFontItem::*metric)() const) const;
    TpxMatrix getMatrix() const;
};
