#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/display/line/points.h"
#include "forms/engine/text/display/wrappers/object_wrapper.h"

class xqTextFrame;

// How the glyphs of a rotated line are set; other lines have none. Drivers get the numbers.
enum class xqTextOrientation : std::uint8_t { none = 0, vertical = 4, horizontal = 5 };

// What a stretch of a line's characters has in common.
class xqTextDispRun {
public:
    xqTextDispRun() = default;
    xqTextDispRun(xqTextFrame* frame, const xqTextAttr* attr);

    // Like this one in all else. The first has no wrapper of this one's.
    xqTextDispRun withAttr(const xqTextAttr* attr) const;
    xqTextDispRun withCode(xqTextOrientation orientation) const;
    void clear() { *this = {}; }

    xqTextFrame* getFrame() const { return frame_; }
    void setFrame(xqTextFrame* frame) { frame_ = frame; }
    // Its relative values are resolved. May be null.
    const xqTextAttr* getAttr() const { return attr_.get(); }
    void setAttribute(const xqTextAttr* attr);
    const xqFontInstance& getFontInstance() const; // may be null
    xqTextOrientation getOrientation() const { return orientation_; }
    bool hasHorizontalGlyphs() const { return orientation_ != xqTextOrientation::vertical; }
    bool isRightToLeft() const;

    // The wrapper of its object, else of its font. Null in simple text, and without a font.
    xqTextDispWrapper* getWrapper() const { return object_ ? object_.get() : fontWrapper_; }
    void setWrapper(xqTextDispObjWrapper* object) { object_ = object; } // null: the font's again
    bool isObjectRun() const { return bool(object_); }
    // From then on the wrapper follows the attribute's font.
    void setFontWanted(bool wanted);
    void useUnicodeFont();
    void updateFontWrapper();

    // What shaping keeps with the run.
    xqTextDispWrapper* getWritingSystem() const;
    std::uint64_t getShapingData() const { return shapingData_; }
    void setShapingData(std::uint64_t data) const { shapingData_ = data; }

    bool standsAlone = false; // a joining letter in a cell of a comb
    bool allowsLigatures = false;
    bool isKerned = false;

private:
    xqTextOrientation orientation_ = xqTextOrientation::none;
    bool isFontWanted_ = false;
    bool usesUnicodeFont_ = false;
    xqTextFrame* frame_ = nullptr;
    xqTextAttrRef attr_;
    xqTextDispWrapper* fontWrapper_ = nullptr;
    xqRef<xqTextDispObjWrapper> object_;
    mutable xqTextDispWrapper* writingSystem_ = nullptr;
    mutable std::uint64_t shapingData_ = 0;
};

// 0 when it is absent, or there is no attribute set.
xqMeasurement GetLength(const xqTextAttr* attr, xqTextAttr::MeasureId id);
inline float GetLengthInPoints(const xqTextAttr* attr, xqTextAttr::MeasureId id)
{
    return attr && !attr->getMeasure(id).isZero() ? MeasurementToPoints(GetLength(attr, id)) : 0;
}
