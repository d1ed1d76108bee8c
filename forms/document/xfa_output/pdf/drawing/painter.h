#pragma once

#include "forms/document/xfa_output/pdf/drawing/paths.h"

#include <map>
#include <string>

// Paints paths in the looks that a form gives its shapes. What can't be drawn is left out, and the
// log says so.
class PDFPainter {
public:
    explicit PDFPainter(PDFRDriverBase& driver)
        : driver_(driver)
    {
    }
    void forget() { hatches_.clear(); } // what it has made for a document

    // A matrix is for the path and for all that is painted along it and inside.

    // Nothing for a line that isn't seen.
    void stroke(const PDFPath& path, const XFAEdge& edge, const FixedMatrix& matrix = {},
        bool isLine = false);
    void fill(const PDFPath& path, XFARGB colour, const FixedMatrix& matrix = {});
    // Gradients run through the area, and round ones from its middle as far as the radius.
    struct Area {
        PDFPath::Point leftBottom, rightTop;
        double radius = 0;
    };
    void fill(const PDFPath& path, const XFAFillShape& fill, const Area& area,
        const FixedMatrix& matrix = {});

    // The dashes of a line, as the device has them for its style; none for a solid one. In points.
    DashPattern makeDashPattern(XFAStroke stroke, double thickness) const;
    // The same for a field's border; the null object for a line that isn't dashed.
    CosObj makeDashArray(XFAStroke stroke, double thickness) const;

private:
    void fill(const PDFPath& path, const ContentColor& colour, const FixedMatrix& matrix);
    ContentColor colourOf(XFARGB colour);
    ContentColor hatchOf(const XFAFillShape& fill);

    PDFRDriverBase& driver_;
    HeldContent<ContentColorSpace> rgb_;
    // By the top of their pages and the contents of their cells.
    std::map<std::pair<double, std::string>, HeldContent<ContentElement>> hatches_;
};
