#pragma once

#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/content/layout_object.h"

#include <optional>
#include <vector>

// Places objects one after another: from top to bottom, or in lines, which are then aligned. Set up
// how before the first object comes. Only `layout` aligns. It knows its size at any time: adding an
// object, and taking the last one away again, look at no other line.
class FlowContainer {
public:
    enum class Mode { topToBottom, leftToRight, rightToLeft };
    Mode mode = Mode::topToBottom;
    bool wraps = true;
    // Each run of equally aligned objects for itself; a line ends where the next one couldn't stand
    // behind it. Else the first object of a line decides for all.
    bool alignsRuns = false;
    XFAHAlign defaultHAlign = XFAHAlign::left;
    XFAVAlign vAlign = XFAVAlign::top; // of all lines together

    // A negative maximum is none; one that the minimum reaches is the size.
    void setWidthRange(const xqMeasurement& minimum, const xqMeasurement& maximum);
    void setHeightRange(const xqMeasurement& minimum, const xqMeasurement& maximum);
    xqMeasurement getWidth() const { return width_.fit(contentWidth_); }
    xqMeasurement getHeight() const { return height_.fit(contentHeight_); }

    std::size_t getCount() const { return items_.size(); }
    // The first object of a line can stand apart from where the line begins, unless it is aligned.
    void add(XFALayoutObj object, std::optional<XFAHAlign> alignment, xqMeasurement indent = {});
    void removeLast(); // there must be one
    bool isLastBesideOthers() const { return lines_.back().count > 1; }
    void clear();
    // Gives all objects their final places.
    void layout();

private:
    struct Range {
        xqMeasurement minimum;
        xqMeasurement maximum{MeasureUnit::inch, -1};

        xqMeasurement fit(const xqMeasurement& length) const;
    };
    struct Line {
        std::size_t first = 0;
        std::size_t count = 0;
        xqMeasurement width, height; // with the indent
        xqMeasurement indent;
    };
    struct Placing { // of an object, with what it found
        std::optional<XFAHAlign> alignment;
        Line lineBefore;
        xqMeasurement widthBefore, heightBefore; // of the content
        bool hasNewLine;
    };
    void align(std::size_t line, const xqMeasurement& width);

    Range width_, height_;
    std::vector<XFALayoutObj> items_;
    std::vector<Line> lines_;
    std::vector<Placing> placings_;
    xqMeasurement contentWidth_, contentHeight_;
};
