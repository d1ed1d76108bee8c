/*
 * Draws a widget as authors of the form see it. The colour of the label is chosen first, which
 * also draws the frame where one is wanted; then come the name in the middle, an error of a
 * barcode beneath it, and the tab number in the upper left corner, each over what was drawn
 * before. LabelDrawing holds the drawing context for all the labels of one widget.
 */
#include "forms/document/pageview/drawing/authoring_box.h"

#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/pages/tab_order.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

constexpr HostColor rgb(Fixed red, Fixed green, Fixed blue)
{
    return {ColorSpec::rgb, {red, green, blue}};
}
constexpr HostColor black = rgb(0, 0, 0);
constexpr HostColor blue = rgb(0, 0, fixedOne);
constexpr HostColor white = rgb(fixedOne, fixedOne, fixedOne);

// Draws white text on labels.
class LabelDrawing {
public:
    LabelDrawing(PageView pageView, const HostColor& color)
        : pageView_(pageView)
        , context_(PeluViewUserInterface.acquirePageViewContext(pageView))
        , font_(PeluViewUserInterface.getUIFont(pixelHeight, 0))
        , color_(color)
    {
    }
    ~LabelDrawing() { PeluViewUserInterface.releasePageViewContext(pageView_, context_); }
    // A copy would release the same context a second time.
    LabelDrawing(const LabelDrawing&) = delete;
    LabelDrawing& operator=(const LabelDrawing&) = delete;

    DevicePoint measure(const CAS::Text& text) const
    {
        DevicePoint size;
        PeluViewUserInterface.measureText(context_, text.handle(), font_, &size.x, &size.y);
        return size;
    }

    // What doesn't fit is cut off, just before the right edge.
    void draw(DeviceRect rect, const CAS::Text& text) const
    {
        // The colours are set twice: first the label's own for the background, then white for the
        // text.
        PeluViewUserInterface.setDrawColors(context_, color_, color_);
        PeluViewUserInterface.fillRect(context_, rect);
        PeluViewUserInterface.setDrawColors(context_, white, white);
        // Comes after the filling, so the background keeps its full width and only the text ends
        // one pixel earlier.
        --rect.right;
        PeluViewUserInterface.pushClip(context_, rect);
        PeluViewUserInterface.drawText(context_, text.handle(), font_, rect.left + 1, rect.top);
        PeluViewUserInterface.popClip(context_);
    }

private:
    static constexpr std::int32_t pixelHeight = -11;

    PageView pageView_;
    DrawContext context_;
    UIFont font_;
    HostColor color_;
};

HostColor toHostColor(const ColorSpec& color)
{
    HostColor result{color.space};
    std::copy(std::begin(color.components), std::end(color.components), result.components);
    return result;
}

void drawFrame(PageView pageView, PDAnnot annotation, CWidget* widget)
{
    // Takes the border colour, BC in the widget's MK, if there is one. Whatever isn't RGB is set
    // to that space before the frame is drawn.
    ColorSpec color{ColorSpec::transparent};
    if (const CosObj look = widget ? widget->getMK() : Cos.getNullObject(); IsDict(look))
        color = GetColorArray(Cos.getDictEntry(look, "BC"_atom));
    if (!color.isSpace(ColorSpec::rgb))
        color.set(ColorSpec::rgb);
    constexpr int width = 2;
    DrawAnnotFrame(pageView, annotation, color, width, false);
}

// Selected widgets and those of required fields have a colour of their own; others have a frame.
HostColor drawFrameAndChooseLabel(
    PageView pageView, PDAnnot annotation, CPDField* field, CWidget* widget)
{
    // Being selected comes before being required. Both return before drawFrame, so such widgets
    // have only the coloured label.
    if (PeluViewUserInterface.isAnnotSelected(PeluView.getPageViewDoc(pageView), annotation))
        return blue;
    if (field && IsRequiredField(field))
        return toHostColor(GetFormsColorPreference(FormsColorPreference::RequiredFieldHLColor));
    drawFrame(pageView, annotation, widget);
    return black;
}

// In the middle of the widget, and never larger.
DeviceRect placeName(const DeviceRect& box, const DevicePoint& size)
{
    DeviceRect label = InsetIntRect(box, 2, 2);
    const std::int32_t width = label.right - label.left;
    const std::int32_t height = label.bottom - label.top;
    // Leaves two pixels more than the text needs when there is room: draw starts one pixel in from
    // the left and cuts one off at the right. For a box 100 wide and a text of 40, the label is
    // first 96 wide, then loses (96 - 40 - 1) / 2 = 27 on each side, which leaves 42. A text that
    // doesn't fit gets the whole inner box.
    return InsetIntRect(label, size.x < width ? (width - size.x - 1) / 2 : 0,
        size.y < height ? (height - size.y) / 2 : 0);
}

}

void DrawAuthoringBox(PageView pageView, PDAnnot annotation, CPDField* field, CWidget* widget)
{
    // The argument is evaluated before the constructor runs, so the frame is drawn before any
    // label.
    const LabelDrawing label{
        pageView, drawFrameAndChooseLabel(pageView, annotation, field, widget)};
    const DeviceRect box = PeluView.getAnnotRect(pageView, annotation);
    const CAS::Text name = field ? field->getFullName().toText() : CAS::Text();
    const DeviceRect nameRect = placeName(box, label.measure(name));
    label.draw(nameRect, name);

    // The cast gives null for a null widget too. A barcode widget must come with its field, which
    // is used here without a check.
    if (auto* barcode = dynamic_cast<CBarcodeWidget*>(widget))
        if (const CAS::Text problem
            = barcode->getEncodingError(field->getValueKey(FormString::pdfText));
            !problem.isEmpty()) {
            const auto [width, height] = label.measure(problem);
            // Centred under the name, and not held within the box: with the name from 20 to 62 and
            // a problem 60 wide, it starts at (20 + 62 - 60) / 2 = 11.
            const std::int32_t left = (nameRect.left + nameRect.right - width) / 2;
            const std::int32_t top = nameRect.bottom;
            label.draw({left, top, left + width, top + height}, problem);
        }

    if (IsInTabOrderMode(PeluView.getPageViewDoc(pageView))) {
        const PDPage page = FindAnnotPageInView(pageView, annotation);
        // A fixed label, 19 wide and 14 high. One is added because the numbers count from zero.
        label.draw({box.left + 1, box.top + 1, box.left + 20, box.top + 15},
            CAS::Text::fromInt(GetWidgetTabNumber(page, annotation) + 1));
    }
}
