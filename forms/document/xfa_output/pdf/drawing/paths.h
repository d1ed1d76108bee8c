#pragma once

#include "forms/document/xfa_output/base/shapes/paths.h"
#include "forms/fields/appearance/fonts/system_fonts.h"

#include <vector>

class PDFRDriverBase;

// The path of a shape, in points, which go upwards as the page does.
class PDFPath {
public:
    struct Point {
        double x = 0, y = 0;
    };

    void moveTo(Point end) { add(0, {end}); }
    void lineTo(Point end);
    void curveTo(Point control1, Point control2, Point end);
    // Drawn from the first corner, along the top or the bottom to the other one.
    void addRect(Point corner, Point opposite);
    void close() { words_.push_back(6); }

    // False for one that reaches further than numbers of page contents do. Lines that go straight
    // across or down are cut short instead.
    bool isDrawable() const { return isDrawable_; }
    HeldContent<ContentElement> makeElement(
        std::int32_t paintOperation, const FixedMatrix& matrix = {}) const;

private:
    void add(std::int32_t kind, std::initializer_list<Point> points);

    std::vector<std::int32_t> words_;
    Point last_;
    bool isDrawable_ = true;
};

PDFPath::Point PlaceInPDF(const PDFRDriverBase& driver, const xqMeasurePoint& point);
PDFPath TraceInPDF(const PDFRDriverBase& driver, const XFAPath& path);
