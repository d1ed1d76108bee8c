/*
 * Opens a form from its source text, builds the box of a node by name and prints its measures in
 * points, as short strings to compare. The constructor completes the environment with the model
 * and the barcode resolver before a box can be made.
 */
#pragma once

#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/testing.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"

#include <cmath>

namespace XFATesting {

inline xqMeasurement points(double count)
{
    return {MeasureUnit::inch, std::llround(count * 1000)};
}

// Knows only the barcodes that the engine draws.
struct Resolver final : XFABarcodeResolver {
    xqMeasurement getModuleWidth(const xqString&, Bound) const override { return {}; }
};

// Boxes of an open form, without the layout of its pages.
struct Boxes : Form {
    // Members are destroyed in reverse order, so the environment goes before the services whose
    // addresses it holds.
    LayoutFonts fonts;
    XFAImageService images{nullptr};
    XFALayoutEnv env{{.fonts = &fonts, .images = &images}, nullptr};
    xqRef<Resolver> resolver = makeRef<Resolver>();

    explicit Boxes(const std::string& content)
        : Form(content)
    {
        env.setFormModel(&model());
        env.barcodeResolver = resolver.get();
    }
    XFABoxModel make(const std::string& name) { return CreateXFABoxModel(at(name), env, false); }

    static std::string print(const xqMeasureRect& rect)
    {
        const auto rounded = [](const xqMeasurement& length) {
            return std::round(length.toUnits(MeasureUnit::point) * 10) / 10;
        };
        std::ostringstream text;
        text << rounded(rect.x0()) << ',' << rounded(rect.y0()) << ' ' << rounded(rect.getWidth())
             << 'x' << rounded(rect.getHeight());
        return text.str();
    }
    // Size, content and caption.
    static std::string print(const XFABoxModel& box)
    {
        // This relies on an extent that starts at 0,0: of "0,0 72x20" the first four characters
        // are cut off, which leaves "72x20".
        return print(box->getNominalExtent()).substr(4) + " | " + print(box->getContentExtent())
            + (box->hasCaption() ? " | " + print(box->getCaptionExtent()) : "");
    }
};

}
