#pragma once

#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "system/bundle.h"

#include <sstream>

namespace XFATesting {

// A line for each piece: its class, its name, its place on the page and its size, in points. What
// is hidden has no place.
//
//     page 1
//     pageArea P 0,0 200x300
//       contentArea body 10,10 180x280
inline std::string printLayout(const XFALayout& layout)
{
    std::ostringstream text;
    const auto points
        = [](const xqMeasurement& length) { return length.toUnits(MeasureUnit::point); };
    const auto print = [&](const auto& self, XFALayoutNodeImpl& node, std::size_t depth) -> void {
        const xqMeasurePoint place = node.getAbsolutePosition();
        const std::string_view name = node.getName().view();
        text << std::string(2 * depth, ' ') << node.getFormNode()->getClassName().view()
             << (name.empty() ? "" : " ") << name;
        if (!TakesUpXFARoom(*node.getFormNode())) {
            text << " hidden\n";
            return;
        }
        text << ' ' << points(place.x) << ',' << points(place.y) << ' ' << points(node.getWidth())
             << 'x' << points(node.getHeight()) << '\n';
        for (XFALayoutNodeImpl* child : node.children())
            self(self, *child, depth + 1);
    };
    for (std::size_t index = 0; index < layout.getPageCount(); ++index) {
        text << "page " << index + 1 << '\n';
        print(print, *layout.getPage(index), 0);
    }
    return text.str();
}

// The fonts of the machine, for a form that is shown.
struct LayoutFonts final : XFAFontService {
    LayoutFonts()
        : XFAFontService(nullptr,
            {{.options{{"language", "PDF"}, {"supportsFontEmbedding", "1"},
                  {"supportsFontSubsetting", "1"}, {"supportsFontLinking", "1"}},
                 .supportedEncodings{"ISO-8859-1", "UTF-8", "UTF-16"},
                 .supportedTechnologies{"TrueType", "Type1", "CID"}},
                XFAFontConfiguration{.destination = "PDF"}})
    {
    }
    xqFontItem* registerDeviceFont(const XFADeviceFont&) override { return nullptr; }
};

// A page set of one endless page of 200 by 300 points, whose content area has margins of 10.
inline const std::string smallPages
    = "<pageSet><pageArea name='P'><contentArea name='body' x='10pt' y='10pt' w='180pt' h='280pt'/>"
      "<medium stock='custom' short='200pt' long='300pt'/></pageArea></pageSet>";

// What the product says of the device for which it renders forms.
struct OutputDevice : Document {
    OutputDevice()
        : Document(*os::findResource(os::mainBundle(), "zorvikpdf.xdc"), NewXDCModelFactory())
    {
    }
};

// A form that is open and laid out.
struct LaidOutForm : Form {
    LayoutFonts fonts;
    XFAImageService images{nullptr};
    std::shared_ptr<XFAFormLayout> layout;

    explicit LaidOutForm(
        const std::string& content, const std::string& data = {}, const Options& options = plain())
        : Form(content, data, options)
        , layout(XFAFormLayout::create({.fonts = &fonts, .images = &images}, xfa.get()))
    {
        images.outputSettings
            = {.grayPolarity = true, .colourOutputA = true, .colourOutputB = true};
        layout->createLayoutPseudoModel(false);
        layout->runLayout(true);
    }
    std::string print() const { return printLayout(*layout); }
    // What the form looks like when it is laid out from nothing.
    std::string printAfresh() const
    {
        layout->runLayout(true);
        return print();
    }
};

}
