#pragma once

#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/layout/environment/text_drawing.h"

class XFABoxModel;
class xqTextPosn;

struct XFAInsets {
    xqMeasurement left, top, right, bottom;

    xqMeasurement getWidth() const { return left + right; } // of both together
    xqMeasurement getHeight() const { return top + bottom; }
    xqMeasureRect inset(const xqMeasureRect& rect) const; // not beyond its middle
    // As the sides are called once the object is turned by 90, 180 or 270 degrees.
    XFAInsets turned(std::int32_t degrees) const;
    bool operator==(const XFAInsets&) const = default;
};

// Between which bounds a side grows. One that doesn't has its length in both.
struct XFASizeRange {
    xqMeasurement minimum, maximum;
    bool isGrowable = false;
    bool isUnbounded = false; // the maximum then means nothing

    // A negative maximum is none.
    void set(const xqMeasurement& minimum, const xqMeasurement& maximum);
    void fix(const xqMeasurement& length) { set(length, length); }
    xqMeasurement clamp(const xqMeasurement& length) const;
    XFASizeRange lessen(const xqMeasurement& by) const; // never below 0
    xqMeasurement getLimit() const { return isUnbounded ? none : maximum; }

    static constexpr xqMeasurement none{MeasureUnit::inch, -1};
};

// What a box has read of its form node, before any turn. It never changes: the boxes of one
// template node share it, as long as their form nodes state nothing of their own.
struct XFABoxSettings final : xqObjImpl {
    XFAInsets margin, captionMargin, widgetMargin, borderMargin, widgetBorderMargin;
    xqMeasurement edgeInflation; // the thickest edge
    std::int32_t degrees = 0; // from 0 to 359

    bool operator==(const XFABoxSettings& other) const
    {
        return margin == other.margin && captionMargin == other.captionMargin
            && widgetMargin == other.widgetMargin && borderMargin == other.borderMargin
            && widgetBorderMargin == other.widgetBorderMargin
            && edgeInflation == other.edgeInflation && degrees == other.degrees;
    }
};
// Boxes whose settings are equal share them: a table has few and many cells.
xqRef<const XFABoxSettings> ReadXFABoxSettings(XFANodeImpl& formNode);
xqRef<const XFABoxSettings> ShareXFABoxSettings(const xqRef<XFABoxSettings>& own);
// In thousandths of a point, and no longer than any sum of such lengths can bear.
xqMeasurement GetXFABoxLength(const xqMeasurement& length);
XFASizeRange ReadXFASizeRange(XFANodeImpl& formNode, bool ofWidth, bool isGrowable);

// The geometry of one laid-out object, and the base of all kinds of boxes. Its top left corner is
// at 0,0; the layout node has its place. Lengths are in thousandths of a point.
//
// An object can be turned by 90, 180 or 270 degrees. Who uses a box sees it turned. Who makes one
// sees it upright: all protected members are as if there were no turn, and this class alone turns
// what comes in and goes out. So nothing is turned twice, however often the size changes.
class XFABoxModelLayoutImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 31490;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObj::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // Reads the node and measures; nothing for a node that has no box. It is held from then on.
    void layout(XFANodeImpl& formNode);
    void relayout(); // from the start, with the same node
    virtual void resetLayout(); // to how it was made
    XFANodeImpl* getFormNode() const { return formNode_.get(); } // null before the first layout

    // Rectangles. One that the object lacks is all 0.

    xqMeasureRect getNominalExtent() const { return {{}, {}, getWidth(), getHeight()}; }
    const xqMeasurement& getWidth() const { return isQuarterTurned() ? height_ : width_; }
    const xqMeasurement& getHeight() const { return isQuarterTurned() ? width_ : height_; }
    xqMeasureRect getInflatedExtent() const; // with the edges, for drawing anew
    xqMeasureRect getMarginExtent() const; // along which the border is drawn
    xqMeasureRect getContentExtent() const { return turn(getContentRect()); }
    xqMeasureRect getWidgetExtent() const { return turn(getWidgetRect()); }
    xqMeasureRect getCaptionExtent() const { return turn(getCaptionRect()); }
    virtual xqMeasurement getCaptionHeight() const { return getCaptionExtent().getHeight(); }
    XFAInsets getWidgetMargins() const { return settings().widgetMargin.turned(getTurn()); }

    std::int32_t getRotation() const { return settings().degrees; } // any angle
    bool isRotated() const { return getTurn() != 0; } // by one that changes the geometry
    // Where a turned content or caption is drawn from, from the corner of its rectangle.
    xqMeasurePoint getContentOrigin() const;
    xqMeasurePoint getCaptionOrigin() const;

    // New sizes. Kinds whose content decides ignore some of them.

    void setSize(const xqMeasurement& width, const xqMeasurement& height);
    void setWidth(const xqMeasurement& width);
    // The margins come on top. Only what holds other objects takes it.
    virtual void setContentSize(const xqMeasurement& width, const xqMeasurement& height);
    bool isWidthGrowable() const { return turnedRange(true).isGrowable; }
    bool isHeightGrowable() const { return turnedRange(false).isGrowable; }
    // Measures again what grows, after its text has changed; with `full`, as one whole object.
    virtual void relayoutGrowable(bool /* full */) { }

    // Content and caption. A box without them has none of all this.

    virtual bool hasTextContent() const { return false; }
    virtual xqString getContentText(const char* /* format */) const { return {}; }
    virtual bool hasCaption() const { return false; }
    virtual xqString getCaptionText(const char* /* format */) const { return {}; }
    // False when something was left out.
    virtual bool drawContent(const XFATextDrawing&) { return true; }
    virtual bool drawCaption(const XFATextDrawing&) { return true; }
    virtual bool isContentOverflowing() const { return false; }
    virtual bool isCaptionOverflowing() const { return false; }
    virtual std::int32_t getDisplayMarker() const { return 0; }

    // Its text shows other objects, and so is to be measured anew after any change.
    virtual bool hasResolvedReferences() const { return false; }
    virtual bool isSplitPiece() const { return false; }
    virtual bool hasPageBreak() const { return false; } // in its text
    // It was measured by what the template brings, not by its content.
    virtual bool hasRenderedContent() const { return false; }

    // Cuts it at or above that height, between two lines. What lies below is in the new box; an
    // empty one when it can't be cut, and nothing has changed then. Forced, it is cut right there.
    virtual XFABoxModel split(const xqMeasurement& height, bool isForced = false);

protected:
    // The steps of `layout`, after the settings are read.

    virtual bool readsGrowability() const { return false; } // else it has a fixed size
    virtual void readSizeAttributes(); // into width, height and their ranges
    virtual void prepare() { } // makes texts, pictures, symbols
    virtual void place() { } // puts caption and content into the ranges, and sets the size

    // What the setters above come to. As it stands: fixes both ranges, or one, and places.
    virtual void resize(const xqMeasurement& width, const xqMeasurement& height);
    virtual void resizeWidth(const xqMeasurement& width);
    virtual void resizeHeight(const xqMeasurement& height);

    // Inside the upright frame from 0,0 to width,height.
    virtual xqMeasureRect getContentRect() const; // less margins and widget margins
    virtual xqMeasureRect getWidgetRect() const { return {}; }
    virtual xqMeasureRect getCaptionRect() const { return {}; }
    xqMeasureRect getFrame() const { return {{}, {}, width_, height_}; }

    const XFABoxSettings& settings() const; // all 0 before the first layout
    // For the pieces of a cut object: its own copy, without these sides.
    void clearMargins(bool atTop, bool atBottom);
    // The distances of the text from its widget's border, above and below.
    void scaleWidgetMargin(double factor);
    void restoreSettings(); // those of the whole object
    void adoptPiece(const XFABoxModelLayoutImpl& upper); // its node and what it has read of it

    xqMeasurement width_, height_;
    XFASizeRange widthRange_, heightRange_;

private:
    std::int32_t getTurn() const; // 0, 90, 180 or 270
    bool isQuarterTurned() const { return getTurn() % 180 != 0; }
    const XFASizeRange& turnedRange(bool ofWidth) const
    {
        return ofWidth != isQuarterTurned() ? widthRange_ : heightRange_;
    }
    xqMeasureRect turn(const xqMeasureRect& upright) const;
    xqMeasurePoint originOf(const xqMeasureRect& upright) const;

    XFANode formNode_;
    xqRef<const XFABoxSettings> settings_;
};

// A draw, field, subform, area, content area, page area or exclusion group.
bool HasXFABox(const XFANodeImpl& formNode);
